import { answersOf, type Line } from '../mind/read-examples'

/**
 * Her answer to talk about a topic, another one than those `told` if she has any. A kind of topic without answers has
 * those of its topic. What is only told is answered by what she feels at it.
 */
export function answerTo(topic: string, told: string, feeling: string): Line {
  const talk = answersOf('talk')
  const [lines] = [
    answersOf('listening')[feeling],
    ...[topic, topic.split(' ')[0], 'news'].map((about) => talk[`chat ${about}`]),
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
