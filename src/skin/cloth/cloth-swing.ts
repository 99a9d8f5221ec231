import { type Matrix4, Vector3 } from 'three'
import { CAPSULE, type ClothBody } from './cloth-body'
import type { ClothShape } from './cloth-shape'
import { type ClothSheet, nearest } from './cloth-sheet'
import { passesThrough } from './passes-through'

/** How cloth behaves. Lengths are metres, times seconds; shares are of one step. */
export const CLOTH = Object.freeze({
  gravity: 9.8,
  /** Standing, it keeps the shape it was cut in, as on a spring of this frequency (radians a second). */
  shape: 16,
  /**
   * While she stands each part goes so much of the way to her side that what lies above it is off its cut: below a knee
   * that pushes it out it hangs straight. Not up: what has rucked up falls at once.
   */
  follows: 0.92,
  /** Of its speed beside hers the air takes so much in a second: still air would hold its hem back as she dances. */
  drag: 9,
  /** So much of its speed each part takes on from those about it: it doesn't tremble. */
  rubs: 0.3,
  /** No part of it goes faster than this, metres a second: what a limb has caught would fly off. */
  fastest: 5,
  /** Of what it is stretched down and aslant so much comes back. With more aslant it can't sink into her lap. */
  stretched: 0.95,
  sheared: 0.006,
  /**
   * Of what it is bent on its way down so much comes back. With a fifth of it, its hem lay about her knees like torn paper
   * and it stood beside her drawn-up legs in strips.
   */
  straightens: 0.2,
  /**
   * It is never longer than its own length by more than this share. It gives way for a moment as she draws up a knee or
   * kicks: with less the knee came through, and bared her thighs.
   */
  longest: 0.7,
  /**
   * Nor wider by more than this. Up to there its folds open, and nothing pulls them back: else it stands over her crossed
   * legs like a bowl.
   */
  widest: 1,
  /**
   * So much of its sliding over her, and over the floor, is held up. With half as much over her, its hem slipped off her
   * knees as she got up from the floor. While she stands it slides freely: what the way there has folded stuck to her legs.
   */
  grip: 0.7,
  floorGrip: 0.3,
  /**
   * On the floor each row lies so much higher than the one below it, up to so much in all: what folds over there lies on
   * top of its hem. All at one height, its layers showed through one another in shreds. Beneath her they are pressed flat:
   * as high as elsewhere there, it leapt out from under her.
   */
  heaps: 0.003,
  heap: 0.024,
  /**
   * What comes down on the floor spreads from her middle by so much of how far it would sink in within a step, beyond what
   * it does while it only lies there (metres). Else its hem folds in under her in lumps; with more it is drawn off her knees.
   */
  spreads: 0.3,
  lies: 0.001,
  /** It may go so far into the floor beneath her, where it is drawn flat: else she would press it out to her sides. */
  under: 0.02,
  /** Once it is free so much of that is left after a step: at once, it would hop. */
  rises: 0.99,
  /** One that is held gives way to others so many times less. */
  heavy: 10,
  /** Under her hands it lies nearer to her by so much of how far it keeps off. With all of it she shows beside them. */
  pressed: 0.5,
  /** What a limb has come through goes back through the limb at this speed, metres a second. */
  back: 4,
  /** How far it keeps off the garment under it, and from where on it has nothing to do with it. */
  over: 0.02,
  lost: 0.12,
  /** It comes out of that by so much at a time at most: where the garment under it is folded, it would leap to and fro. */
  lift: 0.008,
  /** In one step a joint meets only the limbs that it is within so far of, to each side, as the step begins. */
  reach: 0.03,
})

const point = new Vector3()

/** Two joints that keep their distance. */
interface Threads {
  readonly ends: Uint16Array
  readonly lengths: Float32Array
  readonly stretched: number
  readonly pressed: number
}

/** One garment's cloth, which swings, falls and lies on her from step to step. Nothing here allocates. */
export class ClothSwing {
  /** Where each joint of the sheet lies: four numbers, like its place at rest. */
  readonly joints: Float32Array
  /** Where it is drawn to in this step: its goal, or on the way there. */
  private aim: Float32Array
  private readonly onTheWay: Float32Array
  /** The speed of each joint: four numbers, like its place. */
  private readonly speeds: Float32Array
  /** Where each was before the step, and in the fourth number how far it may go into the floor. */
  private readonly before: Float32Array
  /** How easily each joint gives way to another that pulls at it: not at all those that go with her. */
  private readonly ease: Float32Array
  /** How far from its goal each joint lay after the last frame. */
  private readonly beside: Float32Array
  private readonly threads: readonly Threads[]
  /** The first joint that hangs; those before it go with her. */
  private readonly first: number
  private isOdd = false
  private under: ClothSwing | null = null
  private near: Uint16Array = new Uint16Array()
  /** Which joints may meet a limb in this step, by their places among the numbers; limb by limb, up to these ends. */
  private meets = new Uint16Array()
  private meetEnds = new Uint16Array()
  /** Whether her arms press on each in this step. */
  private readonly isPressed: Uint8Array
  /** Whether each is on its way back through a leg in this step. */
  private readonly isCrossing: Uint8Array

  /**
   * @param goal Where its own cut and her skin want each joint, and in the fourth number how firmly.
   * @param held Rows that go with her.
   * @param off How far it keeps off her body, metres.
   * @param shape Tells how far she stands.
   */
  constructor(
    readonly sheet: ClothSheet,
    readonly goal: Float32Array,
    held: number,
    private readonly off: number,
    private readonly shape: Pick<ClothShape, 'upright'>,
  ) {
    const { length } = sheet.rest
    this.joints = sheet.rest.slice()
    this.aim = goal
    this.onTheWay = new Float32Array(length)
    this.speeds = new Float32Array(length)
    this.before = new Float32Array(length)
    this.beside = new Float32Array(length)
    this.ease = new Float32Array(length / 4)
    this.isPressed = new Uint8Array(length / 4)
    this.isCrossing = new Uint8Array(length / 4)
    this.first = held * sheet.columns
    const { stretched, sheared, straightens } = CLOTH
    const { pressed, bent } = sheet.spec
    this.threads = [
      this.weave([[1, 0]], 0, pressed), // biome-ignore format: pairs
      this.weave([[0, 1]], stretched, pressed), // biome-ignore format: pairs
      this.weave([[1, 1], [-1, 1]], sheared, sheared), // biome-ignore format: pairs
      this.weave([[0, 2]], straightens, straightens), // biome-ignore format: pairs
      this.weave([[2, 0]], 0, bent), // biome-ignore format: pairs
    ]
  }

  /** From where it is wanted, whatever it has been through. */
  startOver(): void {
    this.joints.set(this.aim)
    this.speeds.fill(0)
    this.before.fill(0)
    this.isOdd = false
  }

  /**
   * Until it settles it is drawn to so much of the way, 0 to 1, from where it would hang if she stood to its goal.
   * @param carried Takes what lies about her pelvis at rest to where it is now.
   */
  lead(share: number, carried: Matrix4): void {
    const { goal, onTheWay, first } = this
    const { rest } = this.sheet
    this.aim = onTheWay
    onTheWay.set(goal)
    for (let at = 4 * first; at < goal.length; at += 4) {
      point.fromArray(rest, at).applyMatrix4(carried)
      onTheWay[at] = point.x + (goal[at] - point.x) * share
      onTheWay[at + 1] = point.y + (goal[at + 1] - point.y) * share
      onTheWay[at + 2] = point.z + (goal[at + 2] - point.z) * share
      onTheWay[at + 3] = 1 + (goal[at + 3] - 1) * share
    }
  }

  /** After a frame's steps; answers how far the farthest joint has gone beside its goal in that frame, metres. */
  settle(): number {
    const { beside, goal, joints } = this
    this.aim = goal
    let farthest = 0
    for (let i = 0; i < joints.length; i++) {
      if (i % 4 === 3) continue
      const off = joints[i] - goal[i]
      farthest = Math.max(farthest, Math.abs(off - beside[i]))
      beside[i] = off
    }
    return farthest
  }

  /** Whether a leg has come through it. */
  get isTorn(): boolean {
    return this.isCrossing.includes(1)
  }

  /** Instead of a frame's steps: all of it goes along with its goals. */
  rest(): void {
    const { beside, goal, speeds, joints } = this
    for (let i = 0; i < joints.length; i++) if (i % 4 !== 3) joints[i] = goal[i] + beside[i]
    speeds.fill(0)
  }

  /**
   * One step of so many seconds.
   * @param share So much of their way to where they are wanted the held rows go.
   * @param under The garment that it lies over.
   */
  step(seconds: number, share: number, body: ClothBody, floor: number, under: ClothSwing | null): void {
    if (under && under !== this.under) this.near = this.nearestOf(under.sheet)
    this.under = under
    this.carry(seconds, share)
    this.fall(seconds)
    // Nothing comes so near so soon that every other step wouldn't do.
    this.isOdd = !this.isOdd
    if (this.isOdd) this.approach(body)
    for (let i = 0; i < this.threads.length; i++) this.pull(this.threads[i])
    this.yield(body, seconds)
    this.untangle(body, seconds)
    this.leave(body)
    if (under) this.cover(under)
    this.land(floor)
    // Last of all, so that nothing can stretch it: rather a limb comes through for a moment.
    const [round, down] = this.threads
    this.hold(round, CLOTH.widest)
    this.hold(down, CLOTH.longest)
    this.measure(seconds)
  }

  /** Takes the held rows along. */
  private carry(seconds: number, share: number): void {
    const { aim, speeds, joints } = this
    for (let i = 0; i < 4 * this.first; i++) {
      const way = (aim[i] - joints[i]) * share
      joints[i] += way
      speeds[i] = way / seconds
    }
  }

  /** Lets all others go on as they went, and fall. */
  private fall(seconds: number): void {
    const { speeds, before, aim, ease, joints } = this
    const { columns } = this.sheet
    const row = 4 * columns
    const top = 4 * this.first - row
    const keep = Math.exp(-CLOTH.drag * seconds)
    const follows = CLOTH.follows * this.shape.upright
    for (let at = 4 * this.first; at < joints.length; at += 4) {
      const firm = aim[at + 3]
      ease[at >> 2] = 1 / (1 + CLOTH.heavy * firm)
      const held = at % row
      const spring = firm * CLOTH.shape * CLOTH.shape * seconds
      // The first and the last of a row lean on each other, a row apart: that does no harm.
      const below = at + row < joints.length ? row : 0
      const next = at + 4 < joints.length ? 4 : 0
      for (let i = at; i < at + 3; i++) {
        const about = (speeds[i - 4] + speeds[i + next] + speeds[i - row] + speeds[i + below]) / 4
        before[i] = joints[i]
        speeds[i] += CLOTH.rubs * (about - speeds[i])
        const hangs = i === at + 1 ? 0 : follows * (joints[i - row] - aim[i - row])
        const hers = speeds[top + held + i - at]
        speeds[i] = hers + (speeds[i] - hers + spring * (aim[i] + hangs - joints[i])) * keep
        joints[i] += speeds[i] * seconds
      }
      joints[at + 1] -= Math.max(0, 1 - firm) * CLOTH.gravity * seconds * seconds
      before[at + 3] *= CLOTH.rises
    }
  }

  /** How fast each has gone in the step. */
  private measure(seconds: number): void {
    const { speeds, before, joints } = this
    for (let at = 4 * this.first; at < joints.length; at += 4) {
      const x = (joints[at] - before[at]) / seconds
      const y = (joints[at + 1] - before[at + 1]) / seconds
      const z = (joints[at + 2] - before[at + 2]) / seconds
      const calm = Math.min(1, CLOTH.fastest / Math.sqrt(x * x + y * y + z * z + 1e-9))
      speeds[at] = calm * x
      speeds[at + 1] = calm * y
      speeds[at + 2] = calm * z
    }
  }

  /** Out of the garment under it, by the joints of that one's that it lies nearest to. */
  private cover({ joints: inner, sheet: { columns, rows, isClosed } }: ClothSwing): void {
    const { near, before, joints } = this
    for (let i = this.first, at = 4 * this.first; at < joints.length; i++, at += 4) {
      const x = joints[at]
      const y = joints[at + 1]
      const z = joints[at + 2]
      let best = near[i]
      let least = Number.POSITIVE_INFINITY
      const row = Math.floor(best / columns)
      const column = best % columns
      for (let r = Math.max(0, row - 1); r <= Math.min(rows - 1, row + 1); r++) {
        for (let k = column - 1; k <= column + 1; k++) {
          const c = isClosed ? (k + columns) % columns : Math.min(columns - 1, Math.max(0, k))
          const j = r * columns + c
          const ox = inner[4 * j] - x
          const oy = inner[4 * j + 1] - y
          const oz = inner[4 * j + 2] - z
          const off = ox * ox + oy * oy + oz * oz
          if (off >= least) continue
          least = off
          best = j
        }
      }
      near[i] = best
      const r = Math.floor(best / columns)
      const c = best % columns
      const left = 4 * (r * columns + (isClosed ? (c + 1) % columns : Math.min(columns - 1, c + 1)))
      const right = 4 * (r * columns + (isClosed ? (c + columns - 1) % columns : Math.max(0, c - 1)))
      const above = 4 * (Math.max(0, r - 1) * columns + c)
      const below = 4 * (Math.min(rows - 1, r + 1) * columns + c)
      const ax = inner[left] - inner[right]
      const ay = inner[left + 1] - inner[right + 1]
      const az = inner[left + 2] - inner[right + 2]
      const bx = inner[above] - inner[below]
      const by = inner[above + 1] - inner[below + 1]
      const bz = inner[above + 2] - inner[below + 2]
      const nx = ay * bz - az * by
      const ny = az * bx - ax * bz
      const nz = ax * by - ay * bx
      const size = Math.sqrt(nx * nx + ny * ny + nz * nz)
      if (size < 1e-9) continue
      const out =
        ((x - inner[4 * best]) * nx + (y - inner[4 * best + 1]) * ny + (z - inner[4 * best + 2]) * nz) / size
      if (out >= CLOTH.over || out < -CLOTH.lost || least > CLOTH.lost * CLOTH.lost) continue
      const push = Math.min(CLOTH.lift, CLOTH.over - out) / size
      shift(joints, at, push, nx, ny, nz)
      shift(before, at, push, nx, ny, nz)
    }
  }

  /** Which joint of the garment under it each lies nearest to. */
  private nearestOf({ rest }: ClothSheet): Uint16Array {
    const own = this.sheet.rest
    return Uint16Array.from({ length: own.length / 4 }, (_, joint) => nearest(own, 4 * joint, rest, 4))
  }

  private weave(ways: readonly (readonly [number, number])[], stretched: number, pressed: number): Threads {
    const { rows, columns, isClosed, rest } = this.sheet
    const ends: number[] = []
    for (const [across, down] of ways) {
      for (let row = 0; row + down < rows; row++) {
        for (let column = 0; column < columns; column++) {
          const other = column + across
          if (!isClosed && (other < 0 || other >= columns)) continue
          const [a, b] = [row * columns + column, (row + down) * columns + ((other + columns) % columns)]
          if (b >= this.first || a >= this.first) ends.push(a, b)
        }
      }
    }
    const lengths = Float32Array.from({ length: ends.length / 2 }, (_, i) => {
      const [a, b] = [4 * ends[2 * i], 4 * ends[2 * i + 1]]
      return Math.hypot(rest[a] - rest[b], rest[a + 1] - rest[b + 1], rest[a + 2] - rest[b + 2])
    })
    return { ends: Uint16Array.from(ends), lengths, stretched, pressed }
  }

  private pull({ ends, lengths, stretched, pressed }: Threads): void {
    const { ease, joints } = this
    for (let i = 0; i < lengths.length; i++) {
      const one = ends[2 * i]
      const other = ends[2 * i + 1]
      const a = 4 * one
      const b = 4 * other
      const x = joints[b] - joints[a]
      const y = joints[b + 1] - joints[a + 1]
      const z = joints[b + 2] - joints[a + 2]
      const length = Math.sqrt(x * x + y * y + z * z)
      if (length < 1e-6) continue
      const over = length - lengths[i]
      const pull = ((over > 0 ? stretched : pressed) * over) / length
      const shareA = (pull * ease[one]) / (ease[one] + ease[other])
      const shareB = pull - shareA
      shift(joints, a, shareA, x, y, z)
      shift(joints, b, -shareB, x, y, z)
    }
  }

  /** Lets no thread be longer than its own length by more than a share of it, from the top down. */
  private hold({ ends, lengths }: Threads, most: number): void {
    const { ease, joints } = this
    const { columns } = this.sheet
    for (let i = 0; i < lengths.length; i++) {
      const one = ends[2 * i]
      const other = ends[2 * i + 1]
      const a = 4 * one
      const b = 4 * other
      const x = joints[b] - joints[a]
      const y = joints[b + 1] - joints[a + 1]
      const z = joints[b + 2] - joints[a + 2]
      const limit = (1 + most) * lengths[i]
      const square = x * x + y * y + z * z
      if (square <= limit * limit) continue
      const back = 1 - limit / Math.sqrt(square)
      const isBelow = other - one >= columns
      const shareA = isBelow || !ease[one] ? 0 : ease[other] ? back / 2 : back
      const shareB = back - shareA
      shift(joints, a, shareA, x, y, z)
      shift(joints, b, -shareB, x, y, z)
    }
  }

  /** Finds out which joints are near which limb: most are near one or none. */
  private approach({ now, arms, inward }: ClothBody): void {
    const { joints } = this
    const limbs = now.length / CAPSULE
    if (this.meetEnds.length !== limbs) {
      this.meetEnds = new Uint16Array(limbs)
      this.meets = new Uint16Array((limbs * joints.length) / 4)
    }
    const { meets, meetEnds } = this
    let found = 0
    for (let limb = 0, c = 0; limb < limbs; limb++, c += CAPSULE) {
      meetEnds[limb] = found
      const arm = (3 * (c - arms)) / CAPSULE
      if (c >= arms && !inward[arm] && !inward[arm + 1] && !inward[arm + 2]) continue
      const far = Math.max(now[c + 3], now[c + 7]) + this.off + CLOTH.reach
      const left = Math.min(now[c], now[c + 4]) - far
      const right = Math.max(now[c], now[c + 4]) + far
      const low = Math.min(now[c + 1], now[c + 5]) - far
      const high = Math.max(now[c + 1], now[c + 5]) + far
      const back = Math.min(now[c + 2], now[c + 6]) - far
      const front = Math.max(now[c + 2], now[c + 6]) + far
      for (let at = 4 * this.first; at < joints.length; at += 4) {
        const y = joints[at + 1]
        if (y < low || y > high) continue
        const x = joints[at]
        if (x < left || x > right) continue
        const z = joints[at + 2]
        if (z >= back && z <= front) meets[found++] = at
      }
      meetEnds[limb] = found
    }
  }

  /** Brings cloth that a leg has come through back round it, row by row from the hole to the hem. */
  private untangle({ now, isLeg }: ClothBody, seconds: number): void {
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
    const way = (CLOTH.back * seconds) / Math.sqrt(x * x + y * y + z * z + 1e-9)
    if (!isCrossing[one >> 2]) shift(joints, one, way, x, y, z)
    if (!isCrossing[other >> 2]) shift(joints, other, way, x, y, z)
    isCrossing[one >> 2] = 1
    isCrossing[other >> 2] = 1
  }

  /** Out of her body, which takes it along. */
  private leave({ now, moved, arms }: ClothBody): void {
    const { off, before, meets, meetEnds, isPressed, isCrossing, joints } = this
    const grip = CLOTH.grip * (1 - this.shape.upright)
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
        const radius = thick + along * thicker - (isPressed[at >> 2] ? CLOTH.pressed * off : 0)
        const square = x * x + y * y + z * z
        if (y < 0 && square < (radius + CLOTH.under) ** 2) before[at + 3] = CLOTH.under
        if (square >= radius * radius || square < 1e-10) continue
        if (isCrossing[at >> 2]) continue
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
  private yield({ now, arms, inward }: ClothBody, seconds: number): void {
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
        const push = Math.min(CLOTH.back * seconds, Math.sqrt(radius * radius - beside) - inside)
        if (push <= 0) continue
        shift(joints, at, push, inward[n], inward[n + 1], inward[n + 2])
        shift(before, at, push, inward[n], inward[n + 1], inward[n + 2])
      }
    }
  }

  private land(floor: number): void {
    const { before, joints } = this
    const row = 4 * this.sheet.columns
    const opposite = 4 * (this.sheet.columns >> 1)
    const middleX = (joints[0] + joints[opposite]) / 2
    const middleZ = (joints[2] + joints[opposite + 2]) / 2
    for (let at = 4 * this.first; at < joints.length; at += 4) {
      const aboveHem = Math.floor((joints.length - 1 - at) / row)
      const heap = (1 - before[at + 3] / CLOTH.under) * Math.min(aboveHem * CLOTH.heaps, CLOTH.heap)
      const lowest = floor - before[at + 3] + heap
      const deep = lowest - joints[at + 1]
      if (deep <= 0) continue
      if (deep > CLOTH.lies) {
        const x = joints[at] - middleX
        const z = joints[at + 2] - middleZ
        const way = (CLOTH.spreads * (deep - CLOTH.lies)) / Math.sqrt(x * x + z * z + 1e-9)
        shift(joints, at, way, x, 0, z)
        shift(before, at, way, x, 0, z)
      }
      // It doesn't spring off the floor.
      joints[at + 1] = lowest
      before[at + 1] = lowest
      joints[at] -= CLOTH.floorGrip * (joints[at] - before[at])
      joints[at + 2] -= CLOTH.floorGrip * (joints[at + 2] - before[at + 2])
    }
  }
}

/** Moves a joint by a share of a way. */
function shift(joints: Float32Array, at: number, share: number, x: number, y: number, z: number): void {
  joints[at] += share * x
  joints[at + 1] += share * y
  joints[at + 2] += share * z
}
