import { Euler, MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { type BoneRecord, type Frames, mixFrame, type PoseScratch } from '../skeleton/frames'
import { SIDES } from '../skeleton/sides'
import type { PreparedClip } from './clip'
import { forwardOf, kneeSide, solveLeg, worldOf } from './feet/leg-solver'
import { rowsToMatrix } from './keyframes'
import type { LegBones, TorsoRig } from './torso-rig'

/** How much of a talking clip's own posture she takes: its spine leans, its shoulders roll in. */
const SHARE = Object.freeze({ spine: 0.12, collarbone: 0.05 })
/** How far a talking clip may move her from her stance. All of them are approached softly. */
const LIMIT = Object.freeze({
  /** Of her pelvis, degrees about the vertical and away from it. */
  turn: 10,
  tilt: 2.5,
  /** Of her pelvis, over the floor, metres. */
  shift: 0.03,
  /** Of her trunk from the vertical, degrees, unless her stance leans more; and the softness of its end. */
  upright: 10,
  soft: 3,
})
/** Her pelvis follows the clip's in about this time; after a gap it starts anew, seconds. */
const SHIFT = Object.freeze({ ease: 0.3, gap: 0.5 })
/** Keyframes that a clip's mean is made of. */
const SAMPLES = 150

/** What a talking clip over her stance is blended from, for one moment. */
export interface TalkingMoment {
  /** The stance she talks from. */
  readonly base: Frames
  /** 0 to 1: how much of the clip's sway her lower body takes. */
  readonly legs: number
  /** Page time, ms. */
  readonly now: number
  /** Spread over her spine, under neck and head; and how much of it shows, 0 to 1. */
  readonly bend?: TrunkBend
  readonly bent?: number
}

/** Radians: forwards, to her left, and towards her right side. */
export interface TrunkBend {
  lean: number
  turn: number
  bow: number
}

interface Placement {
  readonly p: Vector3
  readonly q: Quaternion
}

/** `value` itself up to half of the limit, then ever closer to the limit. */
export function softly(value: number, limit: number): number {
  const half = limit / 2
  return value <= half ? value : limit - half * Math.exp(-(value - half) / half)
}

/**
 * Keeps her body her own while a talking clip drives her arms. The clips were made on other figures: with
 * a leaning spine, shoulders rolled in, a pushed head, and each on another spot. She takes their arms and a
 * little of their sway; her feet, her height and her posture stay those of her stance.
 */
export class TalkingTorso {
  /** Hips and legs, with the legs of a second rig. */
  private readonly lowerBones: readonly number[]
  private readonly means = new WeakMap<PreparedClip, ReadonlyMap<number, Placement>>()
  /** The chain's first neck bone, else its last: the trunk ends there. */
  private readonly trunkEnd: number
  private readonly armRoots: ReadonlyMap<'l' | 'r', readonly number[]>
  private talkShift: { x: number; z: number; t: number } | null = null

  // Matrices in her armature's space, used again in every frame.
  private readonly B: Matrix4[] = []
  private readonly P: Matrix4[] = []
  private readonly L: Matrix4[] = []
  private readonly target: (Matrix4 | null)[]
  private readonly room: readonly Matrix4[]

  constructor(
    bones: readonly BoneRecord[],
    private readonly rig: TorsoRig,
    private readonly scratch: PoseScratch,
  ) {
    const { legs, mirror, hips, chain, par, arms, clav } = rig
    const hers = [legs.l, legs.r].flatMap((leg) => (leg ? [...leg.thigh, ...leg.shin, ...leg.foot] : []))
    const whole = hips !== undefined && legs.l && legs.r
    this.lowerBones = whole ? [...new Set([hips, ...hers, ...hers.flatMap((i) => mirror.get(i) ?? [])])] : []
    this.trunkEnd = chain.find((i) => /neck/i.test(bones[i].name)) ?? chain[chain.length - 1]
    this.armRoots = new Map(
      SIDES.map((side) => [
        side,
        [...arms[side]].filter((i) => !arms[side].has(par[i]) && (par[i] < 0 || par[i] !== clav[side])),
      ]),
    )
    this.target = bones.map(() => null)
    this.room = bones.map(() => new Matrix4())
  }

  /** `base` with its hips and legs moved as the clip's move about their own mean. */
  lowerOf(base: Frames, pose: Frames, clip: PreparedClip): Frames {
    const moved = [...base]
    for (const [i, mean] of this.lowerMean(clip)) {
      const { p, q, s, residual } = base[i]
      to.copy(p).add(pose[i].p).sub(mean.p)
      turn.copy(q).multiply(turnB.copy(mean.q).invert()).multiply(pose[i].q).normalize()
      moved[i] = this.scratch.next().setParts(to, turn, s, residual)
    }
    return moved
  }

  /** A talking pose as she shows it, on hips and legs that follow `lower`. */
  keepTorso(pose: Frames, lower: Frames, { base, legs, now, bend, bent = 1 }: TalkingMoment): Frames {
    if (base.length !== pose.length) return pose
    const { rig, B, P, target } = this
    worldOf(rig, base, B)
    worldOf(rig, pose, P)
    target.fill(null)
    pelvis.identity()
    clipPelvis.identity()
    stancePelvis.identity()
    if (rig.hips !== undefined) {
      stancePelvis.copy(B[rig.hips])
      clipPelvis.copy(P[rig.hips])
      pelvis.copy(clipPelvis)
      if (this.lowerBones.length > 0) {
        this.placePelvis(this.swaying(base, lower, legs), rig.hips, now)
        this.hangLegs()
      }
    }
    carry.copy(clipPelvis).invert().premultiply(pelvis)
    rig.par.forEach((above, i) => {
      if (above < 0 && !target[i]) this.put(i, matrix.multiplyMatrices(carry, P[i]))
    })
    this.placeSpine()
    if (bend) this.bendSpine(bend, bent)
    this.placeArms()
    for (const [i, link] of rig.anchor) this.follow(i, link)
    this.straighten()
    return this.frames(pose)
  }

  private put(i: number, m: Matrix4): Matrix4 {
    const place = this.room[i].copy(m)
    this.target[i] = place
    return place
  }

  /** Her stance's lower body as far on the way to the clip's as she follows it. Fills `L`. */
  private swaying(base: Frames, lower: Frames, share: number): Matrix4[] {
    const k = MathUtils.clamp(share || 0, 0, 1)
    if (k === 0 || lower.length !== base.length) return worldOf(this.rig, base, this.L)
    const pose = [...base]
    for (const i of this.lowerBones) pose[i] = mixFrame(base[i], lower[i], k, this.scratch.next())
    return worldOf(this.rig, pose, this.L)
  }

  /** Turns, tilts and moves her pelvis a little as the clip's, always at her stance's height. */
  private placePelvis(L: readonly Matrix4[], hips: number, now: number): void {
    const { B } = this
    B[hips].decompose(from, turnB, scale)
    L[hips].decompose(to, turnL, scale)
    turnL.multiply(turnB.invert())
    if (turnL.w < 0) turnL.set(-turnL.x, -turnL.y, -turnL.z, -turnL.w)
    turn.set(0, turnL.y, 0, turnL.w).normalize()
    tilt.copy(turnL).multiply(turnB.copy(turn).invert())
    limitTurn(turn, LIMIT.turn)
    limitTurn(tilt, LIMIT.tilt)
    pelvis.makeRotationFromQuaternion(tilt.multiply(turn))
    const move = this.eased(to.x - from.x, to.z - from.z, now)
    pelvis.setPosition(from.x + move.x, from.y, from.z + move.z)
    pelvis.multiply(matrix.makeTranslation(-from.x, -from.y, -from.z)).multiply(B[hips])
  }

  private eased(x: number, z: number, now: number): Vector3 {
    const t = now / 1000
    const gap = this.talkShift ? t - this.talkShift.t : Number.POSITIVE_INFINITY
    if (!this.talkShift || gap < 0 || gap > SHIFT.gap) this.talkShift = { x, z, t }
    else {
      const share = 1 - Math.exp(-gap / SHIFT.ease)
      this.talkShift.x += (x - this.talkShift.x) * share
      this.talkShift.z += (z - this.talkShift.z) * share
      this.talkShift.t = t
    }
    moved.set(this.talkShift.x, 0, this.talkShift.z)
    const length = moved.length()
    return length > 1e-9 ? moved.multiplyScalar(softly(length, LIMIT.shift) / length) : moved
  }

  /** Hangs her legs from the moved pelvis down to where the clip's sway has her feet, on her floor. */
  private hangLegs(): void {
    const { rig, B, L, target } = this
    const legs = rig.legs as Record<'l' | 'r', LegBones>
    const floated = Math.min(
      ...SIDES.flatMap((side) =>
        legs[side].foot.slice(0, 2).map((i) => L[i].elements[13] - B[i].elements[13]),
      ),
    )
    const forward = forwardOf(L, legs)
    carry.copy(stancePelvis).invert().premultiply(pelvis)
    for (const side of SIDES) {
      const leg = legs[side]
      for (const i of [...leg.thigh, ...leg.shin, ...leg.foot]) {
        this.put(i, matrix.multiplyMatrices(carry, B[i]))
      }
      to.setFromMatrixPosition(L[leg.foot[0]])
      const ankle = solveLeg(this.room, leg, from.copy(to).setY(to.y - floated), kneeSide(B, leg) ?? forward)
      ankle.sub(to)
      for (const i of leg.foot) {
        this.put(i, matrix.makeTranslation(ankle.x, ankle.y, ankle.z).multiply(L[i]))
      }
    }
    for (const [i, others] of rig.mirror) {
      const own = target[i]
      if (!own) continue
      correction.copy(B[i]).invert().premultiply(own)
      for (const other of others) this.put(other, matrix.multiplyMatrices(correction, B[other]))
    }
  }

  /** Spine, neck and head as her stance has them on the pelvis, with a little of the clip's bend. */
  private placeSpine(): void {
    const { B, P } = this
    toStance.copy(stancePelvis).invert()
    toClip.copy(clipPelvis).invert()
    for (const i of this.rig.chain) {
      const own = stanceSide.multiplyMatrices(toStance, B[i])
      const clips = clipSide.multiplyMatrices(toClip, P[i])
      this.put(i, mixPlace(own, clips, SHARE.spine).premultiply(pelvis))
    }
  }

  /** Each joint of her trunk turns its part, with all that is above it. */
  private bendSpine({ lean, turn: twist, bow }: TrunkBend, share: number): void {
    const { target, trunkEnd } = this
    const { chain } = this.rig
    const joints = chain.indexOf(trunkEnd)
    if (joints < 1 || (!lean && !twist && !bow)) return
    const part = share / joints
    turn.setFromEuler(angles.set(lean * part, twist * part, bow * part))
    for (let k = 0; k < joints; k++) {
      from.setFromMatrixPosition(target[chain[k]]!)
      correction.makeRotationFromQuaternion(turn).setPosition(from)
      correction.multiply(matrix.makeTranslation(-from.x, -from.y, -from.z))
      for (let i = k; i < chain.length; i++) target[chain[i]]!.premultiply(correction)
    }
  }

  /** The clip drives her arms, from collarbones that stay nearly hers. */
  private placeArms(): void {
    const { rig, B, P, target } = this
    const { chest, clav } = rig
    toStance.copy(B[chest]).invert()
    toClip.copy(P[chest]).invert()
    for (const side of SIDES) {
      const collarbone = clav[side]
      const from = collarbone ?? chest
      if (collarbone !== undefined) {
        const own = stanceSide.multiplyMatrices(toStance, B[collarbone])
        const clips = clipSide.multiplyMatrices(toClip, P[collarbone])
        this.put(collarbone, mixPlace(own, clips, SHARE.collarbone).premultiply(target[chest]!))
      }
      for (const i of this.armRoots.get(side)!) this.follow(i, from)
    }
  }

  /** Carries a bone as the clip has it with another one that has its place. */
  private follow(i: number, carrier: number): void {
    correction.copy(this.P[carrier]).invert().premultiply(this.target[carrier]!)
    this.put(i, matrix.multiplyMatrices(correction, this.P[i]))
  }

  /** Brings a trunk that leans too far back towards the vertical. */
  private straighten(): void {
    const { rig, B, target, trunkEnd } = this
    const foot = rig.chain[0]
    const stance = lean(B[foot], B[trunkEnd])
    const leant = lean(target[foot]!, target[trunkEnd]!)
    const free = Math.max(LIMIT.upright, stance + LIMIT.soft) - LIMIT.soft
    const kept = free + LIMIT.soft * (1 - Math.exp(-(leant - free) / LIMIT.soft))
    if (leant <= free || leant - kept < 0.01) return
    // `to` is the trunk, which `lean` has left there.
    moved.set(to.z, 0, -to.x).normalize()
    from.setFromMatrixPosition(target[foot]!)
    turn.setFromAxisAngle(moved, (kept - leant) * MathUtils.DEG2RAD)
    correction.makeRotationFromQuaternion(turn).setPosition(from)
    correction.multiply(matrix.makeTranslation(-from.x, -from.y, -from.z))
    const turned = (i: number) => target[i]?.premultiply(correction)
    rig.chain.forEach(turned)
    for (const side of SIDES) {
      const collarbone = rig.clav[side]
      if (collarbone !== undefined) turned(collarbone)
      this.armRoots.get(side)!.forEach(turned)
    }
    for (const i of rig.anchor.keys()) turned(i)
  }

  /** The pose with every placed bone at its place, and every other one as it hangs. */
  private frames(pose: Frames): Frames {
    const { rig, target, room, scratch } = this
    const shown = [...pose]
    for (const i of rig.order) {
      const above = rig.par[i]
      if (!target[i]) room[i].multiplyMatrices(room[above], pose[i].m)
      else if (above < 0) shown[i] = scratch.next().set(room[i])
      else shown[i] = scratch.next().set(matrix.copy(room[above]).invert().multiply(room[i]))
    }
    return shown
  }

  private lowerMean(clip: PreparedClip): ReadonlyMap<number, Placement> {
    const known = this.means.get(clip)
    if (known) return known
    const step = Math.max(1, Math.floor(clip.frames.length / SAMPLES))
    const frames = clip.frames.filter((_, k) => k % step === 0)
    const mean = new Map(this.lowerBones.map((i) => [i, meanPlacement(frames, clip.indices[i] * 12)]))
    this.means.set(clip, mean)
    return mean
  }
}

const pelvis = new Matrix4()
const stancePelvis = new Matrix4()
const clipPelvis = new Matrix4()
const toStance = new Matrix4()
const toClip = new Matrix4()
const stanceSide = new Matrix4()
const clipSide = new Matrix4()
const carry = new Matrix4()
const correction = new Matrix4()
const matrix = new Matrix4()
const from = new Vector3()
const to = new Vector3()
const moved = new Vector3()
const scale = new Vector3()
const turnB = new Quaternion()
const turnL = new Quaternion()
const turn = new Quaternion()
const tilt = new Quaternion()

const angles = new Euler(0, 0, 0, 'YXZ')
const NO_TURN = new Quaternion()

/** Cuts a turn to its limit in degrees, in place. */
function limitTurn(q: Quaternion, limit: number): void {
  const angle = 2 * Math.atan2(Math.hypot(q.x, q.y, q.z), Math.abs(q.w)) * MathUtils.RAD2DEG
  if (angle > 0.01) q.slerp(NO_TURN, 1 - softly(angle, limit) / angle)
}

/** How far the way from one bone to another leans from the vertical, degrees. Leaves that way in `to`. */
function lean(lowest: Matrix4, highest: Matrix4): number {
  to.setFromMatrixPosition(highest).sub(from.setFromMatrixPosition(lowest))
  return Math.atan2(Math.hypot(to.x, to.z), to.y) * MathUtils.RAD2DEG
}

/** A placement part of the way from one to another, in the other's size. Good until the next call. */
function mixPlace(a: Matrix4, b: Matrix4, t: number): Matrix4 {
  a.decompose(from, turnB, scale)
  b.decompose(to, turnL, scale)
  return mixed.compose(from.lerp(to, t), turnB.slerp(turnL, t), scale)
}

const mixed = new Matrix4()

function meanPlacement(frames: readonly Float32Array[], at: number): Placement {
  const p = new Vector3()
  const q = new Quaternion(0, 0, 0, 0)
  const first = new Quaternion()
  frames.forEach((frame, k) => {
    rowsToMatrix(frame, at).decompose(to, turn, scale)
    if (k === 0) first.copy(turn)
    const sign = first.dot(turn) < 0 ? -1 : 1
    p.add(to)
    q.set(q.x + sign * turn.x, q.y + sign * turn.y, q.z + sign * turn.z, q.w + sign * turn.w)
  })
  return { p: p.divideScalar(frames.length), q: q.normalize() }
}
