import { parentPort } from 'node:worker_threads'
import { type Example, Judge } from './judge'
import { meaningsOf } from './meaning'
import { Net } from './net'

/** What takes so long that it's done apart. */
const WORK = {
  read: meaningsOf,
  judge: (options: readonly string[], examples: readonly Example[]) => new Judge(options, examples).learned,
  net: Net.learn,
}
export type Work = typeof WORK

parentPort!.on('message', async ([name, given]: [keyof Work, unknown[]]) => {
  const work = WORK[name] as (...given: unknown[]) => unknown
  parentPort!.postMessage(await work(...given))
})
