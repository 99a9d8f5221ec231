import { Worker } from 'node:worker_threads'
import type { Work } from './work'

/** A worker doesn't learn TypeScript from the thread that starts it. */
const START = `import('tsx/esm/api').then(({ tsImport }) => tsImport('./work.ts', ${JSON.stringify(import.meta.url)}))`

/** Does long work on another core. */
export const apart = <Name extends keyof Work>(
  name: Name,
  ...given: Parameters<Work[Name]>
): Promise<Awaited<ReturnType<Work[Name]>>> =>
  new Promise((resolve, reject) =>
    new Worker(START, { eval: true, execArgv: [], workerData: [name, given] })
      .once('message', resolve)
      .once('error', reject)
      .once('exit', (code) => reject(new Error(`The work was left with ${code}.`))),
  )
