import { readdirSync } from 'node:fs'
import { changesMeant } from '../poses/change'
import { namedIn, partIn } from '../poses/known'
import { forgetOld } from './kept'
import { chancesOf } from './mind'
import { examplesOf } from './read-examples'
import { wantsOf } from './wants'

// All examples are read once, ahead of the first who talks to her: it takes a while, on every core.
const files = readdirSync(new URL('examples', import.meta.url)).map((file) => file.replace('.txt', ''))
for (const learned of [wantsOf, namedIn, partIn, changesMeant]) await learned('hello')
for (const file of files.filter((name) => !/^(?:wants|talk|lines|pose-changes)$/.test(name)))
  await chancesOf('hello', { examples: examplesOf(file) })
await forgetOld()
process.exit()
