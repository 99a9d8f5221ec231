import { type Matrix4, Vector3 } from 'three'
import { lerp } from '../../skeleton/easing'
import type { ClothBody } from './cloth-body'
import { leaveCloth, nearestJoints } from './cloth-layers'
import { ClothOnLimbs, LIMBS } from './cloth-on-limbs'
import type { ClothShape } from './cloth-shape'
import type { ClothSheet } from './cloth-sheet'
import { bendsOf, keepLengths, pull, shift, type Threads, unbend, weave } from './cloth-threads'
import { inStep } from './cloth-time'
import { PinnedHem } from './pinned-hem'

/** How cloth behaves. Lengths are metres, times seconds; shares are of one `STEP`. */
const CLOTH = Object.freeze({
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
  /** Of what it is stretched down, and aslant in two steps, so much comes back. With more aslant it can't sink into her lap. */
  stretched: 0.95,
  sheared: 0.012,
  /**
   * Of what it is pressed together on its way down so much comes back. Round her nothing does: what she has no room for
   * there stood up as folds with nothing in them, came through the cloth about them, and gaped over her thighs.
   */
  pressed: 0.12,
  /**
   * A joint may lie so far beside the middle of its neighbours, and of what it lies farther so much comes back: cloth falls
   * in wide folds. With more it crumpled like paper where it lay on the floor, and sank in between her drawn-up knees.
   * Off the floor it may bend more sharply on its way down: else it stood out from her knees on a chair, and its hem curled.
   */
  soft: 0.004,
  softer: 0.012,
  unbends: 0.4,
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
  /** A skirt that she sleeps in, by more than this: as wide there, it was a smooth sack from her hips to her feet. */
  widestLying: 0.35,
  /** So much of its sliding over the floor is held up. */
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
  /** Once it is free it rises out of the floor by so much of that: at once, it would hop. */
  rises: 0.01,
  /** One that is held gives way to others so many times less. */
  heavy: 10,
})

/** A step as long as two others, seconds. */
const LONG = 1 / 90

const point = new Vector3()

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
  /** What ties its joints to their neighbours. */
  private readonly round: Threads
  private readonly down: Threads
  private readonly hem: PinnedHem
  private readonly aslant: Threads
  private readonly bends: Uint16Array
  private readonly limbs: ClothOnLimbs
  /** The first joint that hangs; those before it go with her. */
  private readonly first: number
  private isOdd = false
  private under: ClothSwing | null = null
  private near: Uint16Array = new Uint16Array()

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
    off: number,
    private readonly shape: Pick<ClothShape, 'upright' | 'stands' | 'leans' | 'low'>,
  ) {
    const { length } = sheet.rest
    this.joints = sheet.rest.slice()
    this.aim = goal
    this.onTheWay = new Float32Array(length)
    this.speeds = new Float32Array(length)
    this.before = new Float32Array(length)
    this.beside = new Float32Array(length)
    this.ease = new Float32Array(length / 4)
    this.first = held * sheet.columns
    this.limbs = new ClothOnLimbs(sheet, this.joints, this.before, this.first, off)
    this.round = weave(sheet, this.first, [[1, 0]])
    this.down = weave(sheet, this.first, [[0, 1]])
    this.hem = new PinnedHem(sheet, this.down)
    this.aslant = weave(sheet, this.first, [[1, 1], [-1, 1]]) // biome-ignore format: pairs
    this.bends = bendsOf(sheet, this.first)
  }

  /** From where it is wanted, whatever it has been through. */
  startOver(): void {
    this.joints.set(this.aim)
    this.hem.loosen(Number.POSITIVE_INFINITY)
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

  /** Takes up its hem, or lets it down, towards one height where it hangs free. */
  level(floor: number): void {
    this.hem.level(this.joints, this.speeds, floor)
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
    return this.limbs.isTorn
  }

  /** Instead of a frame's steps: all of it goes along with its goals. */
  rest(): void {
    const { beside, goal, speeds, joints } = this
    for (let i = 0; i < joints.length; i++) if (i % 4 !== 3) joints[i] = goal[i] + beside[i]
    speeds.fill(0)
  }

  /** Goes on from where it was laid, at rest. */
  takeUp(joints: Float32Array): void {
    this.startOver()
    this.joints.set(joints)
    this.settle()
  }

  /**
   * One step of so many seconds.
   * @param share So much of their way to where they are wanted the held rows go.
   * @param under The garment that it lies over.
   */
  step(seconds: number, share: number, body: ClothBody, floor: number, under: ClothSwing | null): void {
    const { sheet, joints, before, ease, round, down, limbs, first } = this
    if (under && under !== this.under) this.near = nearestJoints(sheet, under.sheet)
    this.under = under
    if (body.isMoving || this.shape.stands === 1) this.hem.loosen(seconds)
    this.carry(seconds, share)
    this.fall(seconds)
    // Nothing comes so near, through or aslant so soon that every other short step wouldn't do.
    const isLong = seconds > LONG
    this.isOdd = isLong || !this.isOdd
    if (this.isOdd) limbs.approach(body)
    const back = (share: number) => inStep(share, seconds)
    // While she is on her feet its cut keeps it square, and nearly smooth.
    const isFree = this.shape.stands === 1
    pull(down, back(CLOTH.stretched), back(CLOTH.pressed), joints, ease)
    if (this.isOdd && !isFree) pull(this.aslant, back(CLOTH.sheared), back(CLOTH.sheared), joints, ease)
    if (this.isOdd || !isFree) {
      const down = lerp(CLOTH.softer, CLOTH.soft, this.shape.low)
      unbend(this.bends, CLOTH.soft, down, back(CLOTH.unbends), joints, ease, sheet.columns, limbs.isCarried)
    }
    limbs.yield(body, seconds)
    if (this.isOdd) limbs.untangle(body, isLong ? seconds : 2 * seconds)
    limbs.leave(body, this.shape.upright, seconds)
    if (under) leaveCloth(joints, before, first, this.near, under.joints, under.sheet)
    this.land(floor, back(CLOTH.floorGrip))
    // Last of all, so that nothing can stretch it: rather a limb comes through for a moment.
    // A coat would be drawn in over her shoes, and they came through.
    const lies = sheet.isClosed ? this.shape.leans : 0
    const widest = CLOTH.widest + (CLOTH.widestLying - CLOTH.widest) * lies
    keepLengths(round, widest, joints, ease, sheet.columns)
    keepLengths(down, CLOTH.longest, joints, ease, sheet.columns)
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
    const rubs = inStep(CLOTH.rubs, seconds)
    const sunk = 1 - inStep(CLOTH.rises, seconds)
    const follows = CLOTH.follows * this.shape.upright
    for (let at = 4 * this.first, held = top; at < joints.length; at += 4, held += 4) {
      if (held === top + row) held = top
      const firm = aim[at + 3]
      ease[at >> 2] = 1 / (1 + CLOTH.heavy * firm)
      const spring = firm * CLOTH.shape * CLOTH.shape * seconds
      // The first and the last of a row lean on each other, a row apart: that does no harm.
      const below = at + row < joints.length ? row : 0
      const next = at + 4 < joints.length ? 4 : 0
      for (let i = at; i < at + 3; i++) {
        const about = (speeds[i - 4] + speeds[i + next] + speeds[i - row] + speeds[i + below]) / 4
        before[i] = joints[i]
        speeds[i] += rubs * (about - speeds[i])
        const hangs = i === at + 1 ? 0 : follows * (joints[i - row] - aim[i - row])
        const hers = speeds[held + i - at]
        speeds[i] = hers + (speeds[i] - hers + spring * (aim[i] + hangs - joints[i])) * keep
        joints[i] += speeds[i] * seconds
      }
      joints[at + 1] -= Math.max(0, 1 - firm) * CLOTH.gravity * seconds * seconds
      before[at + 3] *= sunk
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

  private land(floor: number, grip: number): void {
    const { before, joints } = this
    const row = 4 * this.sheet.columns
    const opposite = 4 * (this.sheet.columns >> 1)
    const middleX = (joints[0] + joints[opposite]) / 2
    const middleZ = (joints[2] + joints[opposite + 2]) / 2
    for (let at = 4 * this.first; at < joints.length; at += 4) {
      const aboveHem = Math.floor((joints.length - 1 - at) / row)
      const heap = (1 - before[at + 3] / LIMBS.under) * Math.min(aboveHem * CLOTH.heaps, CLOTH.heap)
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
      joints[at] -= grip * (joints[at] - before[at])
      joints[at + 2] -= grip * (joints[at + 2] - before[at + 2])
    }
  }
}
