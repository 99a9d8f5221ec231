import { answersOf, type Line } from '../mind/read-examples'

/** They may be told with joy or with sorrow: "it's her first birthday without him". */
const TOLD = /^(?:news|good-news|funny|birthday|luck|praise)\b/
export const isToldOf = (topic: string): boolean => TOLD.test(topic)
const SORROW = /^(?:concern|sad|shock|angry)$/

/**
 * Her answer to talk about a topic, another one than those `told` if she has any. What is only told, without an answer of
 * its own, is met with what she feels at it, and sorrow never with cheer.
 */
export function answerTo(topic: string, told: string, feeling: string): Line {
  const talk = answersOf('talk')
  const isSad = SORROW.test(feeling)
  const [lines] = [
    topic === 'news' || isSad ? [] : talk[`chat ${topic}`],
    answersOf('listening')[feeling],
    talk[`chat ${topic.split(' ')[0]}`],
    talk['chat news'],
  ].filter((found) => found?.length > 0)
  const fresh = lines.filter((line) => !line.some((said) => told.includes(said)))
  return pick(fresh.length > 0 ? fresh : lines)
}

/** What she says as she does something; empty for a deed whose result speaks for itself. */
export function wordsFor(tool: string): Line {
  const lines = Object.entries(answersOf('wants')).find(([want]) => want.split(' ').at(-1) === tool)?.[1]
  return lines?.length ? pick(lines) : ['', '']
}

export const pick = <Value>(values: readonly Value[]): Value =>
  values[Math.floor(Math.random() * values.length)]
