/**
 * Makes the character folders: `npm run characters`, with names to make only some of them.
 *   --out FOLDER   where they go (character/ unless told otherwise)
 *   --workers N    how many parts are made at the same time (one a core unless told otherwise)
 *   --again        make everything anew, even what is up to date
 */
import { fork } from 'node:child_process'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { makingKey, missingFiles } from './freshness'
import { RECIPES, type Recipe, type RecipePart } from './recipe'

const MAKER = dirname(fileURLToPath(import.meta.url))

interface Job {
  readonly recipe: Recipe
  readonly part: RecipePart
  readonly key: string
  /** Settles when its files lie there; false when it failed. */
  made?: Promise<boolean>
}

/** What the last run made: for each part the key it was made from and its files. */
type Ledger = Record<string, { readonly key: string; readonly files: readonly string[] }>

/** What a worker tells while it makes a part. */
export type WorkerMessage = { readonly step: string } | { readonly files: readonly string[] }

async function main(): Promise<void> {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { out: { type: 'string' }, workers: { type: 'string' }, again: { type: 'boolean' } },
  })
  const out = resolve(values.out ?? join(MAKER, '..', 'character'))
  const ledgerFile = join(out, '.made.json')
  const readLedger = (): Promise<Ledger> => readFile(ledgerFile, 'utf8').then(JSON.parse, () => ({}))
  const ledger = await readLedger()
  const jobs: Job[] = []
  for (const recipe of chosen(positionals)) {
    const keys = new Map<string, string>()
    for (const part of recipe.parts) {
      const own = await makingKey(join(MAKER, part.module))
      const key = [own, ...(part.after ?? []).map((name) => keys.get(name))].join(' ')
      keys.set(part.name, key)
      const made = ledger[title(recipe, part)]
      const fresh = made?.key === key && !(await missingFiles(join(out, recipe.name), made.files))
      if (values.again || !fresh) jobs.push({ recipe, part, key })
    }
  }
  if (!jobs.length) return console.log('All characters are up to date.')
  const started = performance.now()
  const say = (text: string) =>
    console.log(`${((performance.now() - started) / 1000).toFixed(1).padStart(5)} s  ${text}`)
  const make = async ({ recipe, part, key }: Job): Promise<boolean> => {
    const name = title(recipe, part)
    const folder = join(out, recipe.name)
    const earlier = jobs.filter((job) => job.recipe === recipe && part.after?.includes(job.part.name))
    let files: readonly string[]
    try {
      if ((await Promise.all(earlier.map((job) => job.made))).includes(false))
        throw new Error('what it needs was not made')
      files = await makeApart(part, folder, (step) => say(`${name}: ${step}`))
    } catch (error) {
      // The other parts are still worth having.
      say(`${name}: ${(error as Error).message}`)
      process.exitCode = 1
      return false
    }
    const stale = (ledger[name]?.files ?? []).filter((file) => !files.includes(file))
    await Promise.all(stale.map((file) => rm(join(folder, file), { force: true })))
    // Read anew: another run may have made other parts meanwhile.
    const entries = { ...(await readLedger()), [name]: { key, files } }
    await writeFile(ledgerFile, JSON.stringify(entries, null, 1))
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
  await mkdir(out, { recursive: true })
  const hands = Math.min(jobs.length, Number(values.workers) || availableParallelism())
  await Promise.all(Array.from({ length: hands }, worker))
}

function chosen(names: readonly string[]): readonly Recipe[] {
  if (!names.length) return RECIPES
  return names.map((name) => {
    const recipe = RECIPES.find((other) => other.name === name)
    if (!recipe)
      throw new Error(`No recipe is called "${name}". There are: ${RECIPES.map((r) => r.name).join(', ')}`)
    return recipe
  })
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
    child.on('exit', (code) => (files && code === 0 ? done(files) : fail(new Error(`${part.module} failed`))))
  })
}

await main()
