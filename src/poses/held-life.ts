import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { forwardOf, kneeSide, moveAbout, solveLeg, worldOf } from '../motion/feet/leg-solver'
import { lengthsOf, type WalkingRig } from '../motion/feet/measures'
import { PoseDraft } from '../motion/feet/pose-draft'
import { leftOf, positionOf } from '../motion/feet/put-on-legs'
import type { LimbBones } from '../motion/torso-rig'
import { smoothstep } from '../skeleton/easing'
import { type Frames, PoseScratch } from '../skeleton/frames'
import { otherSide, perSide, SIDES, type Side, type Sides } from '../skeleton/sides'
import type { Holds, Steadiness } from './solve/pose-holds'

interface Sway {
  /** How far her hips drift to either side, metres, and tilt as they do, degrees. */
  readonly hips: number
  readonly tilt: number
  /** How far her chest and what rests on nothing give, degrees. */
  readonly chest: number
  readonly limbs: number
  readonly pace: number
}

const SWAY: Readonly<Record<Steadiness, Sway>> = Object.freeze({
  standing: { hips: 0.013, tilt: 1.2, chest: 1, limbs: 1.2, pace: 1 },
  // On one foot she is never quite in balance, and always on her way back to it.
  balancing: { hips: 0.011, tilt: 0.5, chest: 1.6, limbs: 2.2, pace: 1.8 },
  seated: { hips: 0, tilt: 0, chest: 1.2, limbs: 1.1, pace: 0.9 },
  lying: { hips: 0, tilt: 0, chest: 0, limbs: 1.2, pace: 0.8 },
})

/** How far a breath straightens her back and lifts her collarbones, degrees, and how long it takes, seconds. */
const BREATH = Object.freeze({ chest: 0.6, collarbones: 1.4, lasts: 4.3 })
/** How much of what turns below it her neck takes back: she keeps her eyes on what she looks at. */
const LEVEL = 0.7
/**
 * Her knees stay soft by this share of her legs' length: a locked one would snap as it gives. Her hips change from one
 * leg to the other over so many metres.
 */
const KNEES = Object.freeze({ soft: 1e-3, change: 1e-3 })
/** A hand this low lies on the floor, and a knee this high rests on nothing, metres. */
const LIES = 0.06
const RAISED = 0.2
/** She comes to life while she settles in a pose, seconds. */
const SETTLES = 2.5

/** Slow waves that never meet: how long each one lasts, seconds, and its part of a drift. */
const WAVES = [
  [7.3, 0.65],
  [4.1, 0.35],
] as const

/** Where something drifts to, -1 to 1. Nothing that has a `way` of its own moves along with the rest. */
function drift(seconds: number, way: number): number {
  let sum = 0
  for (const [lasts, size] of WAVES) sum += size * Math.sin((2 * Math.PI * seconds) / lasts + 1.9 * way)
  return sum
}

/**
 * Keeps her alive in a pose that she holds: she breathes, her weight drifts over her feet, her back and her arms give.
 * What rests on the floor or on herself stays where it rests. Everything is in the armature's space: metres, y up.
 */
export class HeldLife {
  private readonly draft: PoseDraft
  private readonly scratch = new PoseScratch()
  private readonly arms: Sides<LimbBones>
  /** Which joint carries each hand; null for one that never moves, undefined for a free one. */
  private readonly hands: Sides<number | null | undefined>
  /** A hand that rests on the other arm comes after it. */
  private readonly order: readonly Side[]
  /** Her bones as the pose has them. */
  private readonly still: readonly Matrix4[]
  private readonly left: Vector3
  private readonly up: Vector3
  private readonly ahead: Vector3
  /** Level ones, to her left and ahead. */
  private readonly aside: Vector3
  private readonly forth: Vector3
  private readonly legs: Sides<{ readonly bones: readonly number[]; readonly length: number }>
  /** How her hips are moved, and each joint above them. */
  private readonly hips = new Matrix4()
  private readonly links: ReadonlyMap<number, Matrix4>

  /** `since` is when she came to the pose, ms. */
  constructor(
    private readonly rig: WalkingRig,
    readonly pose: Frames,
    private readonly holds: Holds,
    private readonly since: number,
  ) {
    const { legs, reaches, chain, chest } = rig
    this.draft = new PoseDraft(rig)
    this.arms = { l: reaches[0], r: reaches[1] }
    const still = worldOf(rig, pose)
    this.still = still
    this.links = new Map(chain.map((i) => [i, new Matrix4()]))
    this.up = positionOf(still[chest]).sub(positionOf(still[rig.hips])).normalize()
    this.left = positionOf(still[legs.l.thigh[0]]).sub(positionOf(still[legs.r.thigh[0]]))
    this.left.addScaledVector(this.up, -this.left.dot(this.up)).normalize()
    this.ahead = new Vector3().crossVectors(this.left, this.up)
    this.forth = forwardOf(still, legs)
    this.aside = leftOf(this.forth)
    this.legs = perSide((side) => {
      const { thigh, shin, foot } = legs[side]
      const [upper, lower] = lengthsOf(still, legs[side])
      return { bones: [...thigh, ...shin, ...foot], length: upper + lower }
    })

    const onOther = (side: Side) => rig.arms[otherSide(side)].has(holds.hands[side] ?? -1)
    // Folded arms go with her chest.
    const folded = onOther('l') && onOther('r')
    const lies = (side: Side) => still[this.arms[side].foot[0]].elements[13] < LIES
    this.hands = perSide((side) => (folded ? chest : lies(side) ? null : holds.hands[side]))
    this.order = onOther('l') ? ['r', 'l'] : SIDES
  }

  /** The pose as she is in it at this moment (ms): good until the next call. */
  at(now: number): Frames {
    const seconds = (now - this.since) / 1000
    const share = smoothstep(seconds / SETTLES)
    if (share === 0) return this.pose
    const { draft, holds, hips } = this
    const sway = SWAY[holds.steadiness]
    const t = seconds * sway.pace
    const [limbs, chest] = [share * sway.limbs, share * sway.chest]
    const breath = (share * (1 - Math.cos((2 * Math.PI * seconds) / BREATH.lasts))) / 2
    const side = share * drift(t, 0)
    const tilt = sway.tilt * side
    draft.take(this.pose)
    hips.identity()
    if (sway.hips > 0) {
      this.moveHips(sway.hips * side, 0.5 * share * sway.hips * drift(t, 1), tilt)
      this.sinkOnLegs(share)
      this.placeLegs(limbs, t)
    } else this.swayKnees(limbs, t)
    if (chest > 0) {
      const pitch = 0.7 * chest * drift(t, 2) - BREATH.chest * breath
      this.bendTrunk(pitch, chest * drift(t, 3), 0.6 * chest * drift(t, 4) - 1.6 * tilt, tilt)
    }
    this.placeArms(limbs, t, chest > 0 ? BREATH.collarbones * breath : 0)
    return draft.frames(this.scratch.begin())
  }

  /** To her left and ahead, metres; the left one up, degrees. */
  private moveHips(aside: number, forth: number, tilt: number): void {
    const { rig, still, hips } = this
    from.setFromMatrixPosition(still[rig.legs.l.thigh[0]])
    from.lerp(to.setFromMatrixPosition(still[rig.legs.r.thigh[0]]), 0.5)
    to.copy(from).addScaledVector(this.aside, aside).addScaledVector(this.forth, forth)
    hips.makeRotationFromQuaternion(this.turned(0, 0, tilt))
    moveAbout(from, to, hips)
  }

  /** Lets her hips down until the feet that bear her are in reach. */
  private sinkOnLegs(share: number): void {
    const { rig, still, hips, holds, legs } = this
    let sinks = 0
    for (const side of SIDES) {
      if (holds.feet[side] !== null) continue
      const { thigh, foot } = rig.legs[side]
      from.setFromMatrixPosition(still[thigh[0]]).applyMatrix4(hips)
      to.setFromMatrixPosition(still[foot[0]])
      const beside = Math.hypot(from.x - to.x, from.z - to.z)
      const longest = legs[side].length * (1 - KNEES.soft * share)
      const over = from.y - to.y - Math.sqrt(Math.max(0, longest ** 2 - beside ** 2))
      sinks = (sinks + over + Math.hypot(sinks - over, KNEES.change * share)) / 2
    }
    hips.elements[13] -= sinks
    this.draft.keep(rig.hips).premultiply(hips)
  }

  private placeLegs(gives: number, t: number): void {
    const { rig, holds, hips } = this
    // One that rests on the other comes after it.
    const order: readonly Side[] = holds.feet.l ? ['r', 'l'] : SIDES
    for (const side of order) {
      const leg = rig.legs[side]
      const rests = holds.feet[side]
      this.carry(this.legs[side].bones, hips)
      if (rests !== undefined) this.rest(leg, rests)
      else this.swing(leg, this.turned(0.5 * gives * drift(t, side === 'l' ? 5 : 6), 0, 0))
    }
  }

  /** Turns raised knees about the line from hip to ankle: her foot stays, and so does what she sits or lies on. */
  private swayKnees(gives: number, t: number): void {
    const { rig, still, holds } = this
    for (const side of SIDES) {
      const { thigh, shin, foot } = rig.legs[side]
      if (holds.feet[side] !== null || still[shin[0]].elements[13] < RAISED) continue
      from.setFromMatrixPosition(still[thigh[0]])
      axis.setFromMatrixPosition(still[foot[0]]).sub(from).normalize()
      turn.setFromAxisAngle(axis, gives * MathUtils.DEG2RAD * drift(t, side === 'l' ? 5 : 6))
      bendAt(move.identity(), from, turn)
      this.carry(thigh, move)
      this.carry(shin, move)
    }
  }

  /** Degrees: forwards, to her left, to her right; and how far her hips are tilted below. */
  private bendTrunk(pitch: number, yaw: number, roll: number, tilt: number): void {
    const { rig, draft, still, links } = this
    const joints = rig.chain.indexOf(rig.chest) + 1
    const back = -LEVEL / Math.max(1, rig.chain.length - joints)
    move.copy(this.hips)
    for (let at = 0; at < rig.chain.length; at++) {
      const i = rig.chain[at]
      const bends =
        at < joints
          ? this.turned(pitch / joints, yaw / joints, roll / joints)
          : this.turned(back * pitch, back * yaw, back * (roll + tilt))
      bendAt(move, from.setFromMatrixPosition(still[i]), bends)
      links.get(i)!.copy(move)
      draft.keep(i).premultiply(move)
    }
    for (const [i, link] of rig.anchor) draft.keep(i).premultiply(links.get(link)!)
  }

  /** How far what rests on nothing gives, and how far her collarbones are lifted, degrees. */
  private placeArms(gives: number, t: number, lift: number): void {
    const { rig, arms, draft, still, links, hands } = this
    const chest = links.get(rig.chest)!
    for (const side of this.order) {
      const arm = arms[side]
      const out = side === 'l' ? 1 : -1
      const collarbone = rig.clav[side]
      move.copy(chest)
      if (collarbone !== undefined) {
        bendAt(move, from.setFromMatrixPosition(still[collarbone]), this.turned(0, 0, out * lift))
        draft.keep(collarbone).premultiply(move)
      }
      // A lifted collarbone takes the shoulder along and doesn't turn the arm.
      from.setFromMatrixPosition(still[arm.thigh[0]])
      to.copy(from).applyMatrix4(move).sub(from.applyMatrix4(chest))
      move.makeTranslation(to).multiply(chest)
      this.carry(rig.arms[side], move)
      const rests = hands[side]
      if (rests !== undefined) this.rest(arm, rests)
      else {
        const way = side === 'l' ? 7 : 8
        const aside = out * 0.4 * gives * (1 + drift(t, way + 2))
        this.swing(arm, this.turned(gives * drift(t, way), 0, aside))
      }
    }
  }

  private carry(bones: Iterable<number>, by: Matrix4): void {
    for (const i of bones) this.draft.keep(i).premultiply(by)
  }

  /** Turns a free limb in its root, and its middle joint by as much again. */
  private swing({ thigh, shin, foot }: LimbBones, by: Quaternion): void {
    const { world } = this.draft
    bendAt(move.identity(), from.setFromMatrixPosition(world[thigh[0]]), by)
    this.carry(thigh, move)
    bendAt(move, from.setFromMatrixPosition(world[shin[0]]), by)
    this.carry(shin, move)
    this.carry(foot, move)
  }

  /** Leaves a hand or a foot on what carries it: the limb gives way. */
  private rest(limb: LimbBones, carrier: number | null): void {
    const { still, ahead } = this
    const { world } = this.draft
    carried.identity()
    if (carrier !== null) carried.copy(still[carrier]).invert().premultiply(world[carrier])
    to.setFromMatrixPosition(still[limb.foot[0]]).applyMatrix4(carried)
    solveLeg(world, limb, to, kneeSide(world, limb) ?? ahead)
    for (const i of limb.foot) world[i].multiplyMatrices(carried, still[i])
  }

  /** Degrees: forwards, to her left, the left side up. Good until the next call. */
  private turned(pitch: number, yaw: number, roll: number): Quaternion {
    axis.set(0, 0, 0).addScaledVector(this.left, pitch)
    axis.addScaledVector(this.up, yaw).addScaledVector(this.ahead, roll)
    const angle = axis.length()
    return turn.setFromAxisAngle(angle > 0 ? axis.divideScalar(angle) : axis, angle * MathUtils.DEG2RAD)
  }
}

/** Adds to a movement a turn about a joint, which is given where it was before the movement. */
function bendAt(movement: Matrix4, joint: Vector3, by: Quaternion): void {
  joint.applyMatrix4(movement)
  bent.makeRotationFromQuaternion(by)
  moveAbout(joint, joint, bent)
  movement.premultiply(bent)
}

const from = new Vector3()
const to = new Vector3()
const axis = new Vector3()
const turn = new Quaternion()
const move = new Matrix4()
const bent = new Matrix4()
const carried = new Matrix4()
