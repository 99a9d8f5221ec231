import { answersOf, type Line } from '../mind/read-examples'

/** Something told of which it isn't clear that it is no sorrow. */
export const MIXED = 'news mixed'
const SORROW = /^(?:concern|sad|shock|angry)$/

/**
 * Her answer to talk about a topic, another one than those `told` if she has any. What is only told, without an answer of
 * its own, is met with what she feels at it where that can't hurt.
 */
export function answerTo(topic: string, told: string, feeling: string): Line {
  const talk = answersOf('talk')
  const [lines] = [
    topic === 'news' ? [] : talk[`chat ${topic}`],
    topic === MIXED && !SORROW.test(feeling) ? [] : answersOf('listening')[feeling],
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
