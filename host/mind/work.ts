import { parentPort, workerData } from 'node:worker_threads'
import { learnNet } from './learn-net'
import { readMeanings } from './meaning'

/** What takes so long that it's done apart. */
const WORK = { read: readMeanings, learn: learnNet }
export type Work = typeof WORK

const [name, given] = workerData as [keyof Work, unknown[]]
const work = WORK[name] as (...given: unknown[]) => unknown
parentPort!.postMessage(await work(...given))
