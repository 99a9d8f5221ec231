import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { Work } from './work'

/** A worker doesn't learn TypeScript from the thread that starts it. */
const START = `import('tsx/esm/api').then(({ tsImport }) => tsImport('./work.ts', '${import.meta.url}'))`

/** Does long work on another core. */
export async function apart<Name extends keyof Work>(
  name: Name,
  ...given: Parameters<Work[Name]>
): Promise<Awaited<ReturnType<Work[Name]>>> {
  const [result] = await once(
    new Worker(START, { eval: true, execArgv: [], workerData: [name, given] }),
    'message',
  )
  return result
}
