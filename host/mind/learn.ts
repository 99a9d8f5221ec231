import { readdirSync } from 'node:fs'
import { namedIn, partIn } from '../poses/known'
import { forgetOld } from './kept'
import { Mind } from './mind'
import { examplesOf } from './read-examples'
import { wantsOf } from './wants'

/** Reads all examples once, ahead of the first who talks to her: it takes a while, on every core. */
const mind = await Mind.open()
const files = readdirSync(new URL('examples', import.meta.url)).filter(
  (file) => !/^(?:wants|talk)\./.test(file),
)
const choices = files.map((file) => {
  const examples = examplesOf(file.replace('.txt', ''))
  return { options: Object.fromEntries(Object.keys(examples).map((option) => [option, ''])), examples }
})
await Promise.all(
  ['hello', '你好'].flatMap((hello) => [
    wantsOf(hello),
    namedIn(hello),
    partIn(hello),
    ...choices.map((choice) => mind.chances(hello, choice)),
  ]),
)
await forgetOld()
