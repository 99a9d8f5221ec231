import { spelledOut, type Words } from './spelling'

let words: Words = { known: [], alike: [] }
fetch('/host/words')
  .then(async (reply) => {
    if (reply.ok) words = await reply.json()
  })
  .catch(() => {}) // All is taken as it is typed.

/** What is typed here, in whole words. */
export const typedAs = (line: string): string => spelledOut(line, words)
