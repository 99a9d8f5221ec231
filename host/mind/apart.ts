import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { Work } from './work'

/** A worker doesn't learn TypeScript from the thread that starts it. */
const START = `import('tsx/esm/api').then(({ tsImport }) => tsImport('./work.ts', '${import.meta.url}'))`

/** As many as there are cores. Each is started once it's needed, and lent to one job at a time. */
const free: (Worker | null)[] = Array(availableParallelism()).fill(null)
const waiting: ((worker: Worker) => void)[] = []

/** Does long work on another core. What is asked for first is begun first; what comes of it is the same on any machine. */
export async function apart<Name extends keyof Work>(
  name: Name,
  ...given: Parameters<Work[Name]>
): Promise<Awaited<ReturnType<Work[Name]>>> {
  const worker =
    free.length > 0
      ? (free.pop() ?? new Worker(START, { eval: true, execArgv: [] }))
      : await new Promise<Worker>((lend) => waiting.push(lend))
  worker.ref()
  worker.postMessage([name, given])
  const [result] = await once(worker, 'message')
  // One that has nothing to do keeps no process going.
  worker.unref()
  const next = waiting.shift()
  if (next) next(worker)
  else free.push(worker)
  return result
}
