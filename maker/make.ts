/**
 * Makes the character folders: `npm run characters`, with names to make only some of them.
 *   --out FOLDER   where they go (character/ unless told otherwise)
 *   --workers N    how many parts are made at the same time (one a core unless told otherwise)
 *   --again        make everything anew, even what is up to date
 */
import { fork } from 'node:child_process'
import { mkdir, rm } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { chosen } from './chosen'
import { Ledger, makingKey } from './freshness'
import { RECIPES, type Recipe, type RecipePart } from './recipe'

const MAKER = dirname(fileURLToPath(import.meta.url))

interface Job {
  readonly recipe: Recipe
  readonly part: RecipePart
  readonly key: string
  /** Settles when its files lie there; false when it failed. */
  made?: Promise<boolean>
}

/** What a worker tells while it makes a part. */
export type WorkerMessage = { readonly step: string } | { readonly files: readonly string[] }

async function main(): Promise<void> {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { out: { type: 'string' }, workers: { type: 'string' }, again: { type: 'boolean' } },
  })
  const out = resolve(values.out ?? join(MAKER, '..', 'character'))
  await mkdir(out, { recursive: true })
  const ledger = new Ledger(out)
  const jobs: Job[] = []
  for (const recipe of chosen(RECIPES, ({ name }) => name, positionals)) {
    const keys = new Map<string, string>()
    for (const part of recipe.parts) {
      const own = await makingKey(join(MAKER, part.module))
      const key = [own, ...(part.after ?? []).map((name) => keys.get(name))].join(' ')
      keys.set(part.name, key)
      if (values.again || !ledger.isFresh(title(recipe, part), key)) jobs.push({ recipe, part, key })
    }
  }
  if (!jobs.length) return console.log('All characters are up to date.')
  const started = performance.now()
  const say = (text: string) =>
    console.log(`${((performance.now() - started) / 1000).toFixed(1).padStart(5)} s  ${text}`)
  const make = async ({ recipe, part, key }: Job): Promise<boolean> => {
    const name = title(recipe, part)
    const earlier = jobs.filter((job) => job.recipe === recipe && part.after?.includes(job.part.name))
    let files: readonly string[]
    try {
      if ((await Promise.all(earlier.map((job) => job.made))).includes(false))
        throw new Error('what it needs was not made')
      ledger.begin(name)
      files = await makeApart(part, join(out, recipe.name), (step) => say(`${name}: ${step}`))
    } catch (error) {
      // The other parts are still worth having.
      say(`${name}: ${(error as Error).message}`)
      process.exitCode = 1
      return false
    }
    const paths = files.map((file) => `${recipe.name}/${file}`)
    for (const file of ledger.finish(name, key, paths)) await rm(join(out, file), { force: true })
    say(`${name}: done, ${files.length} ${files.length === 1 ? 'file' : 'files'}`)
    return true
  }
  // Parts that wait for others come last: whatever they wait for has then been begun.
  jobs.sort((a, b) => Number(Boolean(a.part.after)) - Number(Boolean(b.part.after)))
  let next = 0
  const worker = async () => {
    for (let job = jobs[next++]; job; job = jobs[next++]) {
      job.made = make(job)
      await job.made
    }
  }
  const hands = Math.min(jobs.length, Number(values.workers) || availableParallelism())
  await Promise.all(Array.from({ length: hands }, worker))
}

const title = (recipe: Recipe, part: RecipePart) => `${recipe.name}/${part.name}`

/** Makes one part in a process of its own, which writes the files itself. */
function makeApart(
  part: RecipePart,
  folder: string,
  tell: (step: string) => void,
): Promise<readonly string[]> {
  return new Promise((done, fail) => {
    const child = fork(join(MAKER, 'worker.ts'), [
      join(MAKER, part.module),
      folder,
      ...(part.piece ? [part.piece] : []),
    ])
    let files: readonly string[] | undefined
    child.on('message', (message: WorkerMessage) => {
      if ('step' in message) tell(message.step)
      else files = message.files
    })
    child.on('error', fail)
    // Not on "exit": what it told last may still be on its way then.
    child.on('close', (code) =>
      files && code === 0 ? done(files) : fail(new Error(`${part.module} failed`)),
    )
  })
}

await main()
