import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { deepFreeze } from '../../options/artist-gate'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { HandModel } from './hand-anatomy'
import { type DigitJoint, emptyShape, FINGERS, type Finger, SHAPES, type ShapeAngles } from './hand-shapes'
import { compose, constrain, measureJoint } from './joint-angles'

/** The shape of hands that hang at rest. */
export const REST_SHAPE: Readonly<ShapeAngles> = SHAPES.relaxed

/** Fingers that hang as her artist has them in Natural, on either hand as on the first; the usual ones where she has none. */
export function restShapeOf(
  { traits, options }: Pick<Avatar3D, 'traits' | 'options'>,
  hand: HandModel | undefined,
): Readonly<ShapeAngles> {
  if (!traits.ownRestingFingers || !options || !hand) return REST_SHAPE
  const shape = emptyShape()
  for (const joint of hand.joints) {
    const i = options.bones.findIndex(({ node }) => node === joint.node)
    if (i >= 0) measureJoint(joint, shape[joint.finger]![joint.kind]!, options.idle[i].q)
  }
  return shape
}

/** The most that breathing and drifting curl a resting hand beyond its shape, degrees. */
const CURL = Object.freeze({ mcp: 5.2, pip: 5.04, dip: 3.41, thumb: 2.82 })
const DIP_SHARE = 2 / 3

/** The most closed that a resting hand of this shape ever gets. */
export function mostCurled(shape: Readonly<ShapeAngles> = REST_SHAPE): ShapeAngles {
  const curled = structuredClone(shape) as ShapeAngles
  const bend = (angles: DigitJoint | undefined, degrees: number) => {
    if (angles?.flex !== undefined) angles.flex += degrees
  }
  for (const finger of FINGERS) {
    const joints = curled[finger]
    if (!joints) continue
    if (finger === 'thumb') {
      bend(joints.mcp, CURL.thumb)
      bend(joints.ip, CURL.thumb)
      continue
    }
    bend(joints.mcp, CURL.mcp)
    bend(joints.pip, CURL.pip)
    if (joints.dip) joints.dip.flex = (joints.dip.flex ?? DIP_SHARE * (joints.pip?.flex ?? 0)) + CURL.dip
  }
  return curled
}

/** The own rotation of every finger bone that a shape names, within what the joint can do. */
export function fingerTurns({ joints }: HandModel, shape: Readonly<ShapeAngles>): Map<Object3D, Quaternion> {
  const turns = new Map<Object3D, Quaternion>()
  let bent: Finger | null = null
  let bend = 0
  const angles: DigitJoint = {}
  for (const joint of joints) {
    const wanted = shape[joint.finger]?.[joint.kind]
    if (!wanted) continue
    const turn = compose(joint, wanted, new Quaternion())
    constrain(joint, measureJoint(joint, angles, turn), bent === joint.finger ? bend : null)
    if (joint.kind === 'pip') {
      bent = joint.finger
      bend = angles.flex!
    }
    turns.set(joint.node, compose(joint, angles, turn))
  }
  return turns
}

/** A part of a hand with its skin: everything within `radius` of a line in the hand bone's space. Metres. */
export interface HandCapsule {
  readonly from: Vector3
  readonly to: Vector3
  readonly radius: number
  /** "palm", or a finger with the number of its bone, such as "index2". */
  readonly part: string
}

/** Skin about the bones where it can't be measured, metres, for a palm this wide at the knuckles. */
const RADII = deepFreeze({
  palmWidth: 0.075,
  palm: 0.0135,
  thumb: [0.0115, 0.0105, 0.0095],
  finger: [0.0092, 0.0082, 0.0075],
})

/** How much larger or smaller a hand is than the one that usual thicknesses are given for. */
export const handScale = ({ palmWidth }: HandModel): number =>
  palmWidth > 0 ? palmWidth / RADII.palmWidth : 1

/** A hand in a shape: its palm as a line from the wrist to each knuckle, and each bone of its fingers. */
export function handCapsules(
  hand: HandModel,
  shape: Readonly<ShapeAngles>,
  thickness: ReadonlyMap<Object3D, number>,
): HandCapsule[] {
  const turns = fingerTurns(hand, shape)
  const scale = handScale(hand)
  return FINGERS.flatMap((finger) => {
    const places: Vector3[] = []
    const bones: Object3D[] = []
    const at = new Matrix4()
    const joints = hand.fingers[finger] ?? []
    for (const { node, kind, q0 } of joints) {
      at.multiply(new Matrix4().compose(node.position, turns.get(node) ?? q0, node.scale))
      if (kind === 'meta') continue
      places.push(new Vector3().setFromMatrixPosition(at))
      bones.push(node)
    }
    const last = joints.at(-1)
    if (!last) return []
    places.push(last.dir.clone().multiplyScalar(last.length).applyMatrix4(at))
    const usual = finger === 'thumb' ? RADII.thumb : RADII.finger
    const capsules = bones.map((bone, i) => ({
      from: places[i],
      to: places[i + 1],
      radius: thickness.get(bone) ?? usual[Math.min(i, usual.length - 1)] * scale,
      part: `${finger}${i + 1}`,
    }))
    if (finger === 'thumb') return capsules
    const palm = thickness.get(hand.hand) ?? RADII.palm * scale
    return [{ from: new Vector3(), to: places[0], radius: palm, part: 'palm' }, ...capsules]
  })
}
