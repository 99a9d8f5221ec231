/**
 * One value on its way to a goal. It sets off and arrives without a jerk, in just the time it was given, and goes on
 * from its present speed when a new goal comes half-way. A spring would leap off and creep in. Times are seconds of one
 * clock.
 */
export class EasedMove {
  /** A polynomial of the time since `start`. */
  private readonly c = new Float64Array(6)
  private start = 0
  private seconds = 0
  goal = 0

  at(t: number): number {
    const u = Math.max(0, t - this.start)
    if (u >= this.seconds) return this.goal
    const { c } = this
    return c[0] + u * (c[1] + u * (c[2] + u * (c[3] + u * (c[4] + u * c[5]))))
  }

  /** Sets off at `t` and is there after so many seconds. */
  go(goal: number, t: number, seconds: number): void {
    const { c } = this
    const u = t - this.start
    const moves = u < this.seconds
    const value = this.at(t)
    const speed = moves ? c[1] + u * (2 * c[2] + u * (3 * c[3] + u * (4 * c[4] + u * 5 * c[5]))) : 0
    const push = moves ? 2 * c[2] + u * (6 * c[3] + u * (12 * c[4] + u * 20 * c[5])) : 0
    const way = goal - value
    const s = seconds
    c[0] = value
    c[1] = speed
    c[2] = push / 2
    c[3] = (20 * way - 12 * speed * s - 3 * push * s * s) / (2 * s ** 3)
    c[4] = (-30 * way + 16 * speed * s + 3 * push * s * s) / (2 * s ** 4)
    c[5] = (12 * way - 6 * speed * s - push * s * s) / (2 * s ** 5)
    this.start = t
    this.seconds = s
    this.goal = goal
  }

  /** It is at 0, at once. */
  clear(): void {
    this.seconds = 0
    this.goal = 0
  }
}
