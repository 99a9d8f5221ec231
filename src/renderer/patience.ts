/**
 * Whatever may never answer is waited for by one rule: for so long as the phone is awake, and no longer. Whoever waits
 * has a way on without it, and tries again when it is next needed.
 */

/** What a sleep can count as at most. */
const SLICE = 1000 // ms
/** How long no byte of any file may come. One alone may well be silent: on a slow line it waits behind the others. */
const SILENCE = 8000 // ms awake

export interface Timers {
  later(run: () => void, ms: number): number
  cancel(timer: number): void
}

const TIMERS: Timers = {
  later: (run, ms) => Number(setTimeout(run, ms)),
  cancel: (timer) => clearTimeout(timer),
}

interface Wait {
  readonly timers?: Timers
  /** Gives another number at each sign of life. The time counts from the last one. */
  readonly pulse?: () => number
}

/**
 * Calls back after so many ms in which the phone was awake, and gives a function that calls it off.
 * One long timer would be over as soon as the phone wakes up, before anything could go on.
 */
export function afterAwake(
  ms: number,
  callback: () => void,
  { timers = TIMERS, pulse = () => 0 }: Wait = {},
): () => void {
  let left = ms
  let beat = pulse()
  let timer: number
  const wait = () => {
    const slice = Math.min(SLICE, left)
    timer = timers.later(() => {
      left = beat === pulse() ? left - slice : ms
      beat = pulse()
      if (left > 0) wait()
      else callback()
    }, slice)
  }
  wait()
  return () => timers.cancel(timer)
}

/** What the work comes to. Rejects with the message when that takes more than so many ms awake. */
export async function withinAwake<T>(ms: number, work: Promise<T>, message: string, how?: Wait): Promise<T> {
  let cancel = () => {}
  const late = new Promise<never>((_, reject) => {
    cancel = afterAwake(ms, () => reject(new Unanswered(message)), how)
  })
  try {
    return await Promise.race([work, late])
  } finally {
    cancel()
  }
}

/** Nothing is known to be wrong with what was asked for: it may come the next time. */
export class Unanswered extends Error {}

/** Bytes and answers that have come, of all files together. */
let heard = 0

/** Something that comes over the line and tells nothing on its way. Rejects when all is silent for too long. */
export const unlessSilent = <T>(coming: Promise<T>): Promise<T> =>
  withinAwake(SILENCE, coming, 'A file of hers never arrived.', { pulse: () => heard })

/**
 * Fetches a file whole, as `fetch` does otherwise. It asks once more for one that is lost on the way or never comes: for
 * one lost picture she wouldn't come at all, and without the list of her colours her look would forget them.
 */
export const request: typeof fetch = (...file) => fetchWhole(...file).catch(() => fetchWhole(...file))

async function fetchWhole(...[address, init]: Parameters<typeof fetch>): Promise<Response> {
  const givenUp = new AbortController()
  const file = fetch(address, { ...init, signal: givenUp.signal })
  try {
    return await unlessSilent(file.then(receive))
  } catch (error) {
    givenUp.abort()
    throw error
  }
}

/** Gives an answer once all of it is here. Its copy tells of each piece that comes. */
async function receive(response: Response): Promise<Response> {
  heard++
  const copy = response.ok && response.clone().body?.getReader()
  if (copy) for (let piece = await copy.read(); !piece.done; piece = await copy.read()) heard++
  return response
}
