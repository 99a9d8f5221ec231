import { Quaternion, type Vector3 } from 'three'
import { orientForearm } from '../../hands/rest/lay-arm'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { outwards, type Side } from '../../skeleton/sides'
import { alongHer } from '../body/body-numbers'
import { armOf, reach } from '../body/reach'
import { type EditablePose, TurnedPose } from '../body/turned-pose'
import { palmRotation } from '../solve/place-hand'

type OutUpForward = readonly [out: number, up: number, forward: number]

/** Where an arm's hand and elbow go from the shoulder, in lengths of the arm. */
const ARM_KINDS = {
  reach: [
    [0.32, 0.87, 0.07],
    [0.7, 0.35, 0.18],
  ],
  open: [
    [0.26, -0.47, 0.46],
    [0.12, -0.8, -0.11],
  ],
  wave: [
    [0.46, 0.36, 0.34],
    [0.73, -0.26, 0.15],
  ],
  offer: [
    [0.43, -0.46, 0.49],
    [0.52, -0.74, 0.08],
  ],
  side: [
    [0.9, -0.04, 0.12],
    [0.5, -0.34, 0.04],
  ],
  diagonal: [
    [0.66, 0.6, 0.14],
    [0.7, 0.08, 0.14],
  ],
  forward: [
    [0.13, -0.18, 0.86],
    [0.42, -0.48, 0.32],
  ],
  shrug: [
    [0.46, -0.12, 0.46],
    [0.6, -0.57, 0.02],
  ],
  low: [
    [0.65, -0.65, 0.13],
    [0.4, -0.52, -0.2],
  ],
} as const satisfies Readonly<Record<string, readonly [OutUpForward, OutUpForward]>>

export type ArmKind = keyof typeof ARM_KINDS

/** Where the palm looks, and the fingers where they don't go on from the forearm. Other hands go with their forearm. */
const PALMS: Readonly<
  Partial<Record<ArmKind, { readonly looks: OutUpForward; readonly fingers?: OutUpForward }>>
> = {
  open: { looks: [0, 1, 0] },
  offer: { looks: [0, 1, 0] },
  shrug: { looks: [0, 1, 0] },
  wave: { looks: [0, 0, 1], fingers: [0, 1, 0] },
}

/** A thumb points up from a hand that lies on its edge. */
const THUMB_UP: { readonly looks: OutUpForward; readonly fingers: OutUpForward } = {
  looks: [-1, 0, 0],
  fingers: [0, 0, 1],
}

/** Where an arm goes: lengths of the arm from its shoulder, and directions, in the skeleton's space. */
export interface ArmGoal {
  readonly wrist: Vector3
  /** Where the elbow points. */
  readonly elbow: Vector3
  /** Where the palm looks, and the fingers; a hand without it goes with its forearm. */
  readonly palm?: { readonly looks: Vector3; readonly fingers: Vector3 | null }
}

/** Puts an arm where its kind has it, its palm open to where it belongs. */
export function placeArm(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  kind: ArmKind,
  thumbUp = false,
): EditablePose {
  const way = ([out, up, ahead]: OutUpForward) => alongHer(skeleton, [out * outwards(side), up, ahead])
  const [hand, elbow] = ARM_KINDS[kind]
  const palm = thumbUp ? THUMB_UP : PALMS[kind]
  const looks = palm && { looks: way(palm.looks), fingers: palm.fingers ? way(palm.fingers) : null }
  return layArm(skeleton, pose, side, { wrist: way(hand), elbow: way(elbow), palm: looks })
}

/** Puts an arm somewhere; its palm turns there as far as wrist and forearm let it. */
export function layArm(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  { wrist, elbow, palm }: ArmGoal,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const arm = armOf(side)
  const goal = wrist.clone().multiplyScalar(armLength(skeleton, side)).add(turned.joint(arm.upper))
  reach(turned, side, arm, goal, elbow)
  if (palm) {
    const along = turned.along(arm.lower)
    const wished = palmRotation(turned, side, palm.fingers ?? along, palm.looks.clone().negate())
    const { forearm, hand } = orientForearm(turned.turn(arm.lower), new Quaternion(), wished, along)
    turned.set(arm.lower, forearm)
    turned.set(arm.end, hand)
  }
  const { [side]: _, ...contacts } = pose.contacts ?? {}
  return { ...turned.done(), contacts }
}

/** From shoulder to wrist along the bones, metres. */
export function armLength({ byName }: PoseSkeleton, side: Side): number {
  const { upper, lower, end } = armOf(side)
  const [shoulder, elbow, wrist] = [upper, lower, end].map((name) => byName.get(name)!.pivot)
  return shoulder.distanceTo(elbow) + elbow.distanceTo(wrist)
}
