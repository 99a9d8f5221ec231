import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import type { Frames } from '../../skeleton/frames'
import { turnOf } from '../../skeleton/frames'
import { perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { LegBones, TorsoRig } from '../torso-rig'
import { type FootReading, flat, footOf, headingAxes, type Leg, soleEdge } from './foot-reading'
import type { Footing } from './footing'
import { forwardOf, type LegLengths, worldOf } from './leg-solver'
import { FOOTING } from './tuning'

/** A rig that stands on two feet. */
export interface WalkingRig extends TorsoRig {
  readonly hips: number
  readonly legs: Sides<LegBones>
}

export function walks(rig: TorsoRig): rig is WalkingRig {
  return rig.hips !== undefined && rig.legs.l !== undefined && rig.legs.r !== undefined
}

/** How she stands by herself. Metres. */
export interface Natural {
  /** Heights of her hips bone and, as a mean, of her ankles. */
  readonly hip: number
  readonly ankle: number
  readonly legs: Sides<LegLengths>
  /** From her middle to the farther ankle, over the floor. */
  readonly wide: number
  readonly feet: Sides<FootReading>
  readonly soles: Sides<Quaternion>
}

/** Measures her in her natural stance, in which both feet stand flat. */
export function measureStance(rig: WalkingRig, stance: Frames): { legs: Sides<Leg>; natural: Natural } {
  const world = worldOf(rig, stance)
  const forward = forwardOf(world, rig.legs)
  const legs = perSide((side) => ({
    ...rig.legs[side],
    ahead: forward.clone().transformDirection(world[rig.legs[side].thigh.at(-1)!].clone().invert()),
    heading: headingAxes(world, rig.legs[side]),
    edge: soleEdge(world, rig.legs[side]),
  }))
  const feet = perSide((side) => footOf(world, legs[side]))
  const [x, hip, z] = world[rig.hips].elements.slice(12)
  const natural = {
    hip,
    ankle: (feet.l.y + feet.r.y) / 2,
    legs: perSide((side) => lengthsOf(world, legs[side])),
    wide: Math.max(flat(feet.l, { x, z }), flat(feet.r, { x, z })),
    feet,
    soles: perSide((side) => turnOf(world[legs[side].foot[0]], new Quaternion())),
  }
  return { legs, natural }
}

/** Her size against the legs that all lengths were tuned on. */
export function legScale({ legs: { l, r } }: Natural): number {
  return (l[0] + l[1] + r[0] + r[1]) / 2 / FOOTING.LEG || 1
}

const hip = new Vector3()
const knee = new Vector3()
const ankle = new Vector3()

export function lengthsOf(world: readonly Matrix4[], { thigh, shin, foot }: LegBones): LegLengths {
  hip.setFromMatrixPosition(world[thigh[0]])
  knee.setFromMatrixPosition(world[shin[0]])
  ankle.setFromMatrixPosition(world[foot[0]])
  return [hip.distanceTo(knee), knee.distanceTo(ankle)]
}

/** Heights of a foot's parts over where each of them stands, metres. */
export interface FootHeights {
  readonly heel: number
  readonly ball: number
  /** The edge of its sole goes deepest when a foot points down or lies on its side. */
  readonly edge: number
}

export function overNatural({ feet }: Natural, side: Side, foot: FootReading): FootHeights {
  const natural = feet[side]
  const heel = foot.y - natural.y
  const ball = foot.ball && natural.ball ? foot.ball.y - natural.ball.y : heel
  return { heel, ball, edge: foot.edge }
}

/** How high a foot's lowest part is over where Natural has it. */
export function footFloor(natural: Natural, side: Side, foot: FootReading): number {
  const { heel, ball, edge } = overNatural(natural, side, foot)
  return Math.min(heel, ball, edge)
}

/**
 * How high a pose stands over Natural's floor, by the heel or the ball of its lower foot: on tiptoe a made pose has her
 * toes straight down through the floor, which bends them. One she doesn't stand in has its own floor: whoever kneels
 * lays the back of her feet on it.
 */
export function floorOf(natural: Natural, pelvis: number, feet: Sides<FootReading>): number {
  if (isLow(natural, pelvis)) return 0
  const heights = SIDES.map((side) => overNatural(natural, side, feet[side]))
  return Math.min(...heights.flatMap(({ heel, ball }) => [heel, ball]))
}

/** Whether hips at this height over the floor are too low for standing: she sits, kneels or lies. */
export function isLow(natural: Natural, hips: number, share: number = FOOTING.SIT): boolean {
  return hips - natural.ankle < share * (natural.hip - natural.ankle)
}

/** How high her pelvis is at the end of her way down; null on any other one. */
export function endsLow({ natural, plan }: Footing): number | null {
  const last = plan?.ends?.last
  return last && isLow(natural, last.pelvis) ? last.pelvis : null
}

const up = new Vector3()
const back = new Quaternion()

/** How far a foot turned like `sole` is from standing flat, whatever its heading: radians. */
export const tilt = (sole: Quaternion, flat: Quaternion): number =>
  Math.acos(
    MathUtils.clamp(up.set(0, 1, 0).applyQuaternion(back.copy(flat).invert()).applyQuaternion(sole).y, -1, 1),
  )

/** What one pose says about her legs. Heights over the floor that the armature stands on. */
export interface PoseReading {
  readonly feet: Sides<FootReading>
  /** How each foot is turned. */
  readonly soles: Sides<Quaternion>
  /** Her hip joints. */
  readonly hips: Sides<Vector3>
  /** The height of her hips bone. */
  readonly pelvis: number
  /** How high the pose stands over Natural's floor. */
  readonly floor: number
}

export function readPose(
  rig: WalkingRig,
  legs: Sides<Leg>,
  natural: Natural,
  world: readonly Matrix4[],
): PoseReading {
  const feet = perSide((side) => footOf(world, legs[side]))
  const pelvis = world[rig.hips].elements[13]
  return {
    feet,
    soles: perSide((side) => turnOf(world[legs[side].foot[0]], new Quaternion())),
    hips: perSide((side) => new Vector3().setFromMatrixPosition(world[legs[side].thigh[0]])),
    pelvis,
    floor: floorOf(natural, pelvis, feet),
  }
}
