/** The page's clock and its timers, ms. */
export interface Clock {
  now(): number
  later(run: () => void, ms: number): number
  cancel(timer: number): void
}

/** An operation's value, or null when it fails or takes longer. What comes later is dropped. */
export function bounded<Value>(operation: Promise<Value>, ms: number, clock: Clock): Promise<Value | null> {
  return new Promise((done) => {
    const timer = clock.later(() => done(null), ms)
    const settle = (value: Value | null) => {
      clock.cancel(timer)
      done(value)
    }
    operation.then(settle, () => settle(null))
  })
}
