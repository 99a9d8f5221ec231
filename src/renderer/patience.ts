/**
 * Whatever may never answer is waited for by one rule: for so long as the phone is awake, and no longer. Whoever waits
 * has a way on without it, and tries again when it is next needed.
 */

/** What a sleep can count as at most. */
const SLICE = 1000 // ms
/** How long no byte of any file may come. One alone may well be silent: on a slow line it waits behind the others. */
const SILENCE = 8000 // ms awake
/** So long a part of the code that was given up isn't waited for again: whoever else needs it goes on without it at once. */
const GIVEN_UP = 10_000 // ms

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

const NEVER_CAME = 'A file of hers never arrived.'

/** Bytes and answers that have come, of all files together. */
let heard = 0
export const bytesHeard = (): number => heard

declare global {
  /** Ends the address of each part of the code that is asked for; the build writes it there. Undefined until one was lost. */
  var partTry: string | undefined
}

/** Two may be lost in one moment. */
let losses = 0

/** Something that comes over the line and tells nothing on its way. Rejects when all is silent for too long. */
export const unlessSilent = <T>(coming: Promise<T>): Promise<T> =>
  withinAwake(SILENCE, coming, NEVER_CAME, { pulse: bytesHeard }).catch((error) => {
    // A browser asks for a script only once, be it lost or silent: the next try needs another address.
    globalThis.partTry = `?${Date.now()}.${++losses}`
    throw error
  })

/**
 * Fetches a file whole, as `fetch` does otherwise. It asks once more for one that is lost on the way, never comes or makes
 * the server stumble: for one lost picture she wouldn't come at all. Rejects only when the file can't be reached.
 */
export const request: typeof fetch = async (address, init) => {
  const first = await fetchWhole(address, init).catch(() => null)
  if (first && first.status < 500) return first
  // Else a browser that had the file sent ahead still waits for that one, and the second ask never leaves it.
  return fetchWhole(address, { ...init, cache: 'reload' }).catch(unreachable)
}

/** What to fail with when an answer brings no file. A server that stumbles may have it the next time. */
export const lacking = ({ status }: Response, message: string): Error =>
  status < 500 ? new Error(message) : new Unanswered(message)

/**
 * A list of what she has, as it is now; null when there is none. One that is torn is asked for anew, since the browser may
 * have kept it so, and may be whole the next time.
 * @param message To fail with when the server gives another answer.
 */
export async function requestList(address: string | URL, message: string): Promise<unknown> {
  for (const cache of ['no-cache', 'reload'] as const) {
    const response = await request(address, { cache })
    if (response.status === 404) return null
    if (!response.ok) throw lacking(response, message)
    const list = await response.json().catch(() => undefined)
    if (list !== undefined) return list
  }
  throw new Unanswered('A list of hers is damaged.')
}

/** The browser's own words for it, such as "Load failed", are for the log. */
function unreachable(cause: unknown): never {
  throw cause instanceof Unanswered ? cause : new Unanswered(NEVER_CAME, { cause })
}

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

/** Gives an answer once all of it is here, and hears each piece that comes. A clone of it would have all copied once more. */
async function receive(response: Response): Promise<Response> {
  heard++
  const reader = response.ok && response.body?.getReader()
  if (!reader) return response
  const pieces: Uint8Array[] = []
  let length = 0
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    heard++
    pieces.push(piece.value)
    length += piece.value.length
  }
  const whole = new Uint8Array(length)
  let at = 0
  for (const piece of pieces) {
    whole.set(piece, at)
    at += piece.length
  }
  return Object.assign(response, readers(whole))
}

/** The ways to read an answer that is here. The browser's own would copy all of it twice more, before her first picture. */
function readers(file: Uint8Array<ArrayBuffer>): Pick<Response, 'arrayBuffer' | 'blob' | 'text' | 'json'> {
  const text = async () => new TextDecoder().decode(file)
  return {
    arrayBuffer: async () => file.buffer,
    blob: async () => new Blob([file]),
    text,
    json: async () => JSON.parse(await text()),
  }
}

/**
 * A part of the page's code, which comes when it is first needed. One that is lost or never comes is asked for once more,
 * and again by whoever needs it a while later.
 */
export function part<Code>(load: () => Promise<Code>): () => Promise<Code> {
  let here: Promise<Code> | null = null
  let lostAt = Number.POSITIVE_INFINITY
  const ask = () => unlessSilent(load())
  return () => {
    if (performance.now() - lostAt > GIVEN_UP) here = null
    here ??= ask()
      .catch(ask)
      .catch((error) => {
        lostAt = performance.now()
        return unreachable(error)
      })
    return here
  }
}
