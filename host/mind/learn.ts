import { readdirSync } from 'node:fs'
import { namedIn, partIn } from '../poses/known'
import { forgetOld } from './kept'
import { chancesOf } from './mind'
import { choiceOf } from './read-examples'
import { wantsOf } from './wants'

/** Reads all examples once, ahead of the first who talks to her: it takes a while, on every core. */
const files = readdirSync(new URL('examples', import.meta.url)).map((file) => file.replace('.txt', ''))
for (const learned of [wantsOf, namedIn, partIn]) await learned('hello')
for (const file of files.filter((name) => !/^(?:wants|talk|lines)$/.test(name)))
  await chancesOf('hello', choiceOf(file))
await forgetOld()
process.exit()
