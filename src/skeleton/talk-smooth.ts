/** The longest step a spring takes at once (seconds), so that a stalled frame never throws it off. */
const LONGEST_STEP = 0.25

/** From this damping ratio on, the critically damped solution is used. */
const CRITICAL = 0.999

/**
 * A damped spring that follows a target without a step in value or speed, whatever the frame rate.
 * Critically damped it never overshoots: a jump is followed to 5 % after 4.7 / omega seconds.
 */
export class Spring {
  x: number
  /** Speed, per second. */
  v = 0
  /** Until it was reset or stepped once, the next step snaps to its target. */
  ready = false

  constructor(
    /** Radians per second. */
    public omega = 18,
    value = 0,
    /** Damping ratio; below 1 it overshoots a little and settles. */
    readonly zeta = 1,
  ) {
    this.x = value
  }

  reset(value: number): number {
    this.x = value
    this.v = 0
    this.ready = true
    return value
  }

  /** Follows the target for `dt` seconds. */
  step(target: number, dt: number): number {
    if (!this.ready) return this.reset(target)
    const time = Math.min(LONGEST_STEP, Math.max(0, dt))
    const [offset, speed] = decay(this.x - target, this.v, time, this.omega, this.zeta)
    this.x = target + offset
    this.v = speed
    return this.x
  }
}

/** Springs by key, each made when it is first needed. */
export class Springs {
  readonly map = new Map<string, Spring>()

  constructor(readonly omega = 18) {}

  /** Follows the key's target for `dt` seconds; a key's first step is the target itself. */
  step(key: string, target: number, dt: number, omega = this.omega): number {
    const spring = this.springFor(key)
    spring.omega = omega
    return spring.step(target, dt)
  }

  reset(key: string, value: number): number {
    return this.springFor(key).reset(value)
  }

  has(key: string): boolean {
    return this.map.has(key)
  }

  clear(): void {
    this.map.clear()
  }

  private springFor(key: string): Spring {
    let spring = this.map.get(key)
    if (!spring) {
      spring = new Spring(this.omega)
      this.map.set(key, spring)
    }
    return spring
  }
}

/**
 * Offset and speed, after `t` seconds, of a damped oscillator that comes to rest at 0.
 * Solved exactly, so a step may be of any length. The answer is good until the next call.
 */
export function decay(
  x0: number,
  s0: number,
  t: number,
  omega: number,
  zeta = 1,
): readonly [x: number, v: number] {
  if (zeta >= CRITICAL) {
    const fade = Math.exp(-omega * t)
    const c = s0 + omega * x0
    left[0] = (x0 + c * t) * fade
    left[1] = (c - omega * (x0 + c * t)) * fade
    return left
  }
  const damped = omega * Math.sqrt(1 - zeta * zeta)
  const fade = Math.exp(-zeta * omega * t)
  const b = (s0 + zeta * omega * x0) / damped
  const cos = Math.cos(damped * t)
  const sin = Math.sin(damped * t)
  left[0] = fade * (x0 * cos + b * sin)
  left[1] = fade * ((b * damped - zeta * omega * x0) * cos - (x0 * damped + zeta * omega * b) * sin)
  return left
}

const left: [x: number, v: number] = [0, 0]

/** 0 to 1 with neither speed nor acceleration at either end. */
export function smoother(u: number): number {
  if (u <= 0) return 0
  if (u >= 1) return 1
  return u * u * u * (u * (u * 6 - 15) + 10)
}

/**
 * A smooth curve through [time, value] keys in rising time order.
 * Every key is a turning point or a pause; the end values hold beyond the keys.
 */
export function keyed(keys: readonly (readonly [time: number, value: number])[], t: number): number {
  const first = keys[0]
  if (t <= first[0]) return first[1]
  let [ta, ya] = first
  for (const [tb, yb] of keys) {
    if (t <= tb) return ya + (yb - ya) * smoother((t - ta) / Math.max(1e-9, tb - ta))
    ta = tb
    ya = yb
  }
  return ya
}
