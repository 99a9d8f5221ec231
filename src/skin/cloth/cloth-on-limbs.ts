import { CAPSULE, type ClothBody } from './cloth-body'
import type { ClothSheet } from './cloth-sheet'
import { shift } from './cloth-threads'
import { inStep } from './cloth-time'
import { liesBeside, passesThrough } from './passes-through'

/** How cloth meets her. Lengths are metres, times seconds. */
export const LIMBS = Object.freeze({
  /**
   * So much of its sliding over her is held up in a step. With more it stays rucked up on her thighs and stands out from
   * her knees. While she stands it slides freely: what the way there has folded stuck to her legs.
   */
  grip: 0.1,
  /** And so much while her legs are on their way: else it slips off a knee that she folds, and bares it. */
  clings: 0.3,
  /** It may go so far into the floor beneath her, where it is drawn flat: else she would press it out to her sides. */
  under: 0.02,
  /** Under her hands it lies nearer to her by so much of how far it keeps off. With all of it she shows beside them. */
  pressed: 0.5,
  /** What a limb has come through goes back through the limb at this speed, metres a second. */
  back: 4,
  /** In one step a joint meets only the limbs that it is within so far of, to each side, as the step begins. */
  reach: 0.03,
})

/** One garment's cloth as it meets her body and her arms. Nothing here allocates from step to step. */
export class ClothOnLimbs {
  /** Which joints may meet a limb in this step, by their places among the numbers; limb by limb, up to these ends. */
  private meets = new Uint16Array()
  private meetEnds = new Uint16Array()
  /** How far down and up each row of the sheet reaches: a limb is near few of them. */
  private readonly lows: Float32Array
  private readonly highs: Float32Array
  /** Whether her arms press on each in this step. */
  private readonly isPressed: Uint8Array
  /** Whether each is on its way back through a leg in this step. */
  private readonly isCrossing: Uint8Array
  /** Whether each lay on her in the last step while her legs were on their way. */
  readonly isCarried: Uint8Array

  /**
   * @param joints Where each joint of the sheet lies, and `before` where it lay before the step: four numbers each. Both
   * are written. In the fourth of the second it notes how far what is beneath her may go into the floor.
   * @param first The first joint that hangs.
   * @param off How far it keeps off her body, metres.
   */
  constructor(
    private readonly sheet: ClothSheet,
    private readonly joints: Float32Array,
    private readonly before: Float32Array,
    private readonly first: number,
    private readonly off: number,
  ) {
    this.lows = new Float32Array(sheet.rows)
    this.highs = new Float32Array(sheet.rows)
    this.isPressed = new Uint8Array(joints.length / 4)
    this.isCrossing = new Uint8Array(joints.length / 4)
    this.isCarried = new Uint8Array(joints.length / 4)
  }

  /** Whether a leg has come through it. */
  get isTorn(): boolean {
    return this.isCrossing.includes(1)
  }

  /** Finds out which joints are near which limb: most are near one or none. */
  approach({ now, arms, inward }: ClothBody): void {
    const { joints } = this
    const limbs = now.length / CAPSULE
    if (this.meetEnds.length !== limbs) {
      this.meetEnds = new Uint16Array(limbs)
      this.meets = new Uint16Array((limbs * joints.length) / 4)
    }
    const { meets, meetEnds, lows, highs, sheet } = this
    const row = 4 * sheet.columns
    this.measureRows()
    let found = 0
    for (let limb = 0, c = 0; limb < limbs; limb++, c += CAPSULE) {
      meetEnds[limb] = found
      // What she doesn't wear.
      if (!now[c + 3]) continue
      const arm = (3 * (c - arms)) / CAPSULE
      if (c >= arms && !inward[arm] && !inward[arm + 1] && !inward[arm + 2]) continue
      const far = Math.max(now[c + 3], now[c + 7]) + this.off + LIMBS.reach
      const left = Math.min(now[c], now[c + 4]) - far
      const right = Math.max(now[c], now[c + 4]) + far
      const low = Math.min(now[c + 1], now[c + 5]) - far
      const high = Math.max(now[c + 1], now[c + 5]) + far
      const back = Math.min(now[c + 2], now[c + 6]) - far
      const front = Math.max(now[c + 2], now[c + 6]) + far
      for (let r = this.first / sheet.columns; r < sheet.rows; r++) {
        if (highs[r] < low || lows[r] > high) continue
        for (let at = r * row; at < (r + 1) * row; at += 4) {
          const y = joints[at + 1]
          if (y < low || y > high) continue
          const x = joints[at]
          if (x < left || x > right) continue
          const z = joints[at + 2]
          if (z >= back && z <= front) meets[found++] = at
        }
      }
      meetEnds[limb] = found
    }
  }

  /** Finds out how far down and up each row reaches. */
  private measureRows(): void {
    const { joints, lows, highs } = this
    const { rows, columns } = this.sheet
    for (let r = 0, at = 1; r < rows; r++) {
      let low = Number.POSITIVE_INFINITY
      let high = Number.NEGATIVE_INFINITY
      for (const end = at + 4 * columns; at < end; at += 4) {
        if (joints[at] < low) low = joints[at]
        if (joints[at] > high) high = joints[at]
      }
      lows[r] = low
      highs[r] = high
    }
  }

  /** Brings cloth that a leg has come through back round it, row by row from the hole to the hem. */
  untangle({ now, isLeg }: ClothBody, seconds: number): void {
    const { meets, meetEnds, isCrossing, joints } = this
    const { columns, isClosed } = this.sheet
    const row = 4 * columns
    isCrossing.fill(0)
    for (let limb = 0, c = 0; limb < isLeg.length; limb++, c += CAPSULE) {
      if (!isLeg[limb]) continue
      for (let next = limb ? meetEnds[limb - 1] : 0; next < meetEnds[limb]; next++) {
        const at = meets[next]
        const isLast = (at + 4) % row === 0
        if (at + row >= joints.length || (isLast && !isClosed)) continue
        const beside = isLast ? at + 4 - row : at + 4
        if (liesBeside(now, c, joints, at, beside, at + row, beside + row)) continue
        const passes =
          passesThrough(now, c, joints, at, beside, at + row) ||
          passesThrough(now, c, joints, beside, beside + row, at + row)
        // Where the leg leaves her clothes what hangs below is astray; where it comes back in, what hangs above.
        if (passes > 0) this.bringBack(now, c, at + row, beside + row, -row, seconds)
        else if (passes < 0) this.bringBack(now, c, at, beside, row, seconds)
      }
    }
  }

  /** Takes two neighbours through a limb, square to it, to the side where those of another row lie. */
  private bringBack(
    limbs: Float32Array,
    c: number,
    one: number,
    other: number,
    toRow: number,
    seconds: number,
  ): void {
    const { isCrossing, joints } = this
    const dx = limbs[c + 4] - limbs[c]
    const dy = limbs[c + 5] - limbs[c + 1]
    const dz = limbs[c + 6] - limbs[c + 2]
    let x = joints[one + toRow] + joints[other + toRow] - joints[one] - joints[other]
    let y = joints[one + toRow + 1] + joints[other + toRow + 1] - joints[one + 1] - joints[other + 1]
    let z = joints[one + toRow + 2] + joints[other + toRow + 2] - joints[one + 2] - joints[other + 2]
    const along = (x * dx + y * dy + z * dz) / (dx * dx + dy * dy + dz * dz)
    x -= along * dx
    y -= along * dy
    z -= along * dz
    const way = (LIMBS.back * seconds) / Math.sqrt(x * x + y * y + z * z + 1e-9)
    if (!isCrossing[one >> 2]) shift(joints, one, way, x, y, z)
    if (!isCrossing[other >> 2]) shift(joints, other, way, x, y, z)
    isCrossing[one >> 2] = 1
    isCrossing[other >> 2] = 1
  }

  /**
   * Out of her body, which takes it along.
   * @param upright How far she stands, 0 to 1.
   */
  leave({ now, moved, arms, isMoving }: ClothBody, upright: number, seconds: number): void {
    const { off, before, meets, meetEnds, isPressed, isCrossing, isCarried, joints } = this
    const grip = inStep(isMoving ? LIMBS.clings : LIMBS.grip, seconds) * (1 - upright)
    isCarried.fill(0)
    for (let c = 0, limb = 0, next = 0; c < arms; c += CAPSULE, limb++) {
      const ax = now[c]
      const ay = now[c + 1]
      const az = now[c + 2]
      const dx = now[c + 4] - ax
      const dy = now[c + 5] - ay
      const dz = now[c + 6] - az
      const size = Math.max(dx * dx + dy * dy + dz * dz, 1e-6)
      const thick = now[c + 3] + off
      const thicker = now[c + 7] - now[c + 3]
      for (const end = meetEnds[limb]; next < end; next++) {
        const at = meets[next]
        const px = joints[at] - ax
        const py = joints[at + 1] - ay
        const pz = joints[at + 2] - az
        const along = Math.min(1, Math.max(0, (px * dx + py * dy + pz * dz) / size))
        const x = px - along * dx
        const y = py - along * dy
        const z = pz - along * dz
        const radius = thick + along * thicker - (isPressed[at >> 2] ? LIMBS.pressed * off : 0)
        const square = x * x + y * y + z * z
        if (y < 0 && square < (radius + LIMBS.under) ** 2) before[at + 3] = LIMBS.under
        if (square >= radius * radius || square < 1e-10) continue
        if (isCrossing[at >> 2]) continue
        if (isMoving) isCarried[at >> 2] = 1
        const length = Math.sqrt(square)
        const push = radius / length - 1
        shift(joints, at, push, x, y, z)
        // How it slid over her since the step began, without what leads off her.
        const sx = joints[at] - before[at] - (moved[c] + along * (moved[c + 4] - moved[c]))
        const sy = joints[at + 1] - before[at + 1] - (moved[c + 1] + along * (moved[c + 5] - moved[c + 1]))
        const sz = joints[at + 2] - before[at + 2] - (moved[c + 2] + along * (moved[c + 6] - moved[c + 2]))
        const leads = (sx * x + sy * y + sz * z) / square
        joints[at] -= grip * (sx - leads * x)
        joints[at + 1] -= grip * (sy - leads * y)
        joints[at + 2] -= grip * (sz - leads * z)
        // It doesn't spring off her.
        if (leads <= 0) continue
        shift(before, at, leads, x, y, z)
      }
    }
  }

  /** To her arms, which press it onto her legs: it never comes to lie over them. */
  yield({ now, arms, inward }: ClothBody, seconds: number): void {
    const { before, meets, meetEnds, isPressed, joints } = this
    isPressed.fill(0)
    let limb = arms / CAPSULE
    let next = limb ? meetEnds[limb - 1] : 0
    for (let c = arms, n = 0; c < now.length; c += CAPSULE, limb++, n += 3) {
      const dx = now[c + 4] - now[c]
      const dy = now[c + 5] - now[c + 1]
      const dz = now[c + 6] - now[c + 2]
      const size = Math.max(dx * dx + dy * dy + dz * dz, 1e-6)
      for (const end = meetEnds[limb]; next < end; next++) {
        const at = meets[next]
        const px = joints[at] - now[c]
        const py = joints[at + 1] - now[c + 1]
        const pz = joints[at + 2] - now[c + 2]
        const along = Math.min(1, Math.max(0, (px * dx + py * dy + pz * dz) / size))
        const x = px - along * dx
        const y = py - along * dy
        const z = pz - along * dz
        const radius = now[c + 3] + along * (now[c + 7] - now[c + 3])
        const inside = x * inward[n] + y * inward[n + 1] + z * inward[n + 2]
        const beside = x * x + y * y + z * z - inside * inside
        if (beside >= radius * radius) continue
        isPressed[at >> 2] = 1
        const push = Math.min(LIMBS.back * seconds, Math.sqrt(radius * radius - beside) - inside)
        if (push <= 0) continue
        shift(joints, at, push, inward[n], inward[n + 1], inward[n + 2])
        shift(before, at, push, inward[n], inward[n + 1], inward[n + 2])
      }
    }
  }
}
