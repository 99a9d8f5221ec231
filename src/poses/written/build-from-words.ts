import type { Avatar3DOptions } from '../../options/avatar3d-options'
import { poseBlocked } from '../../options/hand-behind-back'
import { outwards, SIDES, type Side, sideOf } from '../../skeleton/sides'
import { alongHer, type BodyNumbers, placeBody } from '../body/body-numbers'
import type { BodySurface } from '../body/body-surface'
import type { FingerCurls } from '../body/pose-edit'
import type { EditablePose } from '../body/turned-pose'
import { moveHand } from '../solve/limb-moves'
import { placeHandOnBody } from '../solve/place-hand'
import { type ArmKind, armLength, placeArm } from './arm-kinds'
import { stanceNumbers } from './body-stances'
import { takeGeometry } from './pose-in-numbers'
import type { ArmPlace, MadeArm, MadeBody, MadePoseSpec } from './pose-in-words'
import { layAgain } from './word-edits'

/** What a pose in words is built on. */
export interface Builder {
  readonly options: Avatar3DOptions
  readonly surface: BodySurface
  readonly natural: EditablePose
  /** The pose she is in or on her way to. */
  readonly current: EditablePose
  /** The same if words put her there: her arms stay as they had them while she changes her stance. */
  readonly told: EditablePose | null
}

/** Arms that go onto her, by the place that their hands lie on. */
const ON_HER: ReadonlyMap<ArmPlace, string> = new Map([
  ['head', 'backOfHead'],
  ['hip', 'hips'],
  ['lap', 'sameThigh'],
  ['waist', 'waist'],
])

const ARM = /^(clavicle|upperArm|forearm|hand)/

/** A hand that nothing is asked of: nearly open. */
const LOOSE: FingerCurls = [0.15, 0.08, 0.13, 0.18, 0.22]

/** The pose that a few words tell. Throws, in words for the user, for a body that she can't take. */
export function buildFromWords(builder: Builder, { body, arms }: MadePoseSpec): EditablePose {
  let pose = bodyIn(builder, body)
  // A stance says nothing of her fingers: they may still lie flat on the floor of the pose before.
  if (body.kind === 'stance') pose = { ...pose, fingers: { l: LOOSE, r: LOOSE } }
  if (body.kind === 'stance' && body.id !== 'natural' && builder.told) {
    const kept = SIDES.filter((side) => arms[side].place === 'keep')
    pose = withArms(builder.surface, pose, builder.told, kept)
  }
  for (const side of SIDES) pose = putArm(builder.surface, pose, side, arms[side])
  return pose
}

/** The numbers of a body that is told in numbers. */
export function bodyNumbersOf(body: MadeBody): BodyNumbers | null {
  if (body.kind === 'numbers') return body.geometry
  return body.kind === 'stance' ? stanceNumbers(body.id, body.amount) : null
}

function bodyIn({ options, surface: { skeleton }, natural, current }: Builder, body: MadeBody): EditablePose {
  switch (body.kind) {
    case 'keep':
      return current
    case 'stance':
      return placeBody(skeleton, natural, stanceNumbers(body.id, body.amount))
    case 'numbers':
      return takeGeometry(skeleton, natural, body.geometry)
    case 'authored': {
      const pose = options.poses.get(body.id)
      if (!pose || poseBlocked(body.id, options)) throw new Error('That body pose is unavailable')
      return skeleton.read(options.targetFor(pose))
    }
  }
}

/** A pose with arms of another one; their hands go on resting where they did. */
function withArms(
  surface: BodySurface,
  pose: EditablePose,
  from: EditablePose,
  sides: readonly Side[],
): EditablePose {
  const isOne = (name: string) => ARM.test(name) && sides.some((side) => sideOf(name) === side)
  const ofSides = <T>(values: Readonly<Partial<Record<Side, T>>> = {}) =>
    Object.fromEntries(Object.entries(values).filter(([side]) => sides.includes(side as Side)))
  const arms = Object.fromEntries(Object.entries(from.rotations).filter(([name]) => isOne(name)))
  const posed = {
    ...pose,
    rotations: { ...pose.rotations, ...arms },
    contacts: ofSides(from.contacts),
    fingers: { ...pose.fingers, ...ofSides(from.fingers) },
  }
  return layAgain({ skeleton: surface.skeleton, surface }, posed)
}

/** An arm hangs best as it does by nature, which is how a segment without a turn is. */
function hanging(pose: EditablePose, side: Side): EditablePose {
  const others = Object.entries(pose.rotations).filter(([name]) => !ARM.test(name) || sideOf(name) !== side)
  const { [side]: _, ...contacts } = pose.contacts ?? {}
  return { ...pose, rotations: Object.fromEntries(others), contacts }
}

function putArm(surface: BodySurface, given: EditablePose, side: Side, arm: MadeArm): EditablePose {
  const { skeleton } = surface
  const { place, hand, offset } = arm
  const spot = ON_HER.get(place)
  let pose = given
  if (spot) pose = placeHandOnBody(skeleton, pose, side, spot, surface)
  else if (place === 'relaxed') pose = hanging(pose, side)
  else if (place !== 'keep') pose = placeArm(skeleton, pose, side, place as ArmKind, hand === 'thumbsup')
  if (offset.some((way) => way !== 0)) {
    const [out, up, ahead] = offset
    const by = alongHer(skeleton, [out * outwards(side), up, ahead]).multiplyScalar(armLength(skeleton, side))
    pose = moveHand(skeleton, pose, side, by)
  }
  const opens = hand === 'natural' || (hand === 'keep' && place !== 'keep' && place !== 'hip')
  if (opens) return { ...pose, fingers: { ...pose.fingers, [side]: LOOSE } }
  if (hand === 'keep') return pose
  // Her artist's hand is laid over the frames.
  const { [side]: _, ...fingers } = pose.fingers ?? {}
  return { ...pose, fingers }
}
