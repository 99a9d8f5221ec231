import { parentPort, workerData } from 'node:worker_threads'
import { meaningsOf } from './meaning'
import { Net } from './net'

/** What takes so long that it's done apart. */
const WORK = { read: meaningsOf, learn: Net.learn }
export type Work = typeof WORK

const [name, given] = workerData as [keyof Work, unknown[]]
const work = WORK[name] as (...given: unknown[]) => unknown
parentPort!.postMessage(await work(...given))
