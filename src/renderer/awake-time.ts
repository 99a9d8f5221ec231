/** What a sleep can count as at most. */
const SLICE = 1000 // ms

/**
 * Calls back after so many ms in which the phone was awake, and gives a function that calls it off.
 * One long timer would be over as soon as the phone wakes up, before anything could go on.
 */
export function afterAwake(ms: number, callback: () => void): () => void {
  let left = ms
  let timer: ReturnType<typeof setTimeout>
  const wait = () => {
    const slice = Math.min(SLICE, left)
    left -= slice
    timer = setTimeout(left > 0 ? wait : callback, slice)
  }
  wait()
  return () => clearTimeout(timer)
}

/** What the work comes to. Rejects with the message when that takes more than so many ms awake. */
export async function withinAwake<T>(ms: number, work: Promise<T>, message: string): Promise<T> {
  let cancel = () => {}
  const late = new Promise<never>((_, reject) => {
    cancel = afterAwake(ms, () => reject(new Error(message)))
  })
  try {
    return await Promise.race([work, late])
  } finally {
    cancel()
  }
}
