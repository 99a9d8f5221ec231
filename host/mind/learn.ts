/**
 * Learns what people mean: `npm run learn` writes the files in `weights/` from `examples/` and from the poses' words.
 * Run it when a test says that they have grown apart. It takes a quarter of an hour and up to 5 GB of memory; with names of
 * such files it learns only those.
 */
import { readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { chosen } from '../../maker/chosen'
import { CHANGES } from '../poses/change'
import { POSE_NAMES, POSE_PARTS } from '../poses/known'
import { apart } from './apart'
import { bare } from './features'
import type { Meaning } from './meaning'
import { type Choice, examplesIn, hasMeaning, namesOf } from './mind'
import { Net } from './net'
import { examplesOf } from './read-examples'
import { ALL_WANTS } from './wants'
import { writeWeights } from './weight-file'

const FILES = [
  ...[CHANGES, POSE_PARTS, POSE_NAMES, ALL_WANTS].map((choice) => ({
    name: choice.learned,
    write: () => learn(choice),
  })),
  { name: 'meanings', write: keepMeanings },
]
for (const { write } of chosen(FILES, ({ name }) => name, process.argv.slice(2))) await write()
process.exit()

async function learn(choice: Choice & { readonly learned: string }): Promise<void> {
  const examples = await examplesIn(choice, readOnAllCores)
  console.log(`${choice.learned}: learning from ${examples.length} examples`)
  new Net(...(await apart('learn', namesOf(choice), examples))).write(choice.learned)
}

/** Other examples are weighed against whatever a question offers: what they mean is needed each time. */
async function keepMeanings(): Promise<void> {
  const names = readdirSync(new URL('examples', import.meta.url)).map((file) => file.replace('.txt', ''))
  const said = names
    .filter((name) => !/^(?:wants|talk|lines|pose-changes|no-poses)$/.test(name))
    .flatMap((name) => Object.values(examplesOf(name)).flat().map(bare))
  const texts = [...new Set(said)].filter((text) => hasMeaning(text))
  const meanings = await readOnAllCores(texts)
  const width = meanings[0].length
  const numbers = Float32Array.from(
    { length: texts.length * width },
    (_, i) => meanings[Math.floor(i / width)][i % width],
  )
  writeWeights('meanings', { words: texts, tables: [{ width, numbers, step: 0.01 }] })
}

async function readOnAllCores(sentences: readonly string[]): Promise<readonly Meaning[]> {
  const share = Math.ceil(sentences.length / availableParallelism())
  const parts = Array.from({ length: Math.ceil(sentences.length / share) }, (_, i) =>
    apart('read', sentences.slice(i * share, (i + 1) * share)),
  )
  return (await Promise.all(parts)).flat()
}
