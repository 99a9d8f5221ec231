import { readdirSync } from 'node:fs'
import { namedIn, partIn } from '../poses/known'
import { forgetOthers } from './kept'
import { Mind } from './mind'
import { examplesOf } from './read-examples'
import { wantsOf } from './wants'

/** Reads all examples once, ahead of the first who talks to her: it takes a while. */
const mind = await Mind.open()
for (const hello of ['hello', '你好']) {
  await wantsOf(hello)
  await namedIn(hello)
  await partIn(hello)
  for (const file of readdirSync(new URL('examples', import.meta.url))) {
    const examples = examplesOf(file.replace('.txt', ''))
    const options = Object.fromEntries(Object.keys(examples).map((option) => [option, '']))
    if (!/^(?:wants|talk)\./.test(file)) await mind.chances(hello, { options, examples })
  }
}
await forgetOthers()
