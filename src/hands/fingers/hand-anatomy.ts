import { type Bone, MathUtils, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { nameOf } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'
import { makeUnit, squareTo } from '../turns'
import { chainsOf, handSide, rigPrefix } from './finger-chains'
import type { Finger, ShapeJoint } from './hand-shapes'

/** One joint of a finger. Its axes are unit vectors in the bone's own frame at rest. */
export interface HandJoint {
  readonly node: Bone
  readonly finger: Finger
  /** "meta" is a bone within the palm, which keeps still. */
  readonly kind: ShapeJoint | 'meta'
  /** The bone's own rotation at rest. */
  readonly q0: Quaternion
  /** Where the bone points. */
  readonly dir: Vector3
  /** A positive turn curls the finger towards the palm; of the thumb's "cmc" it takes the thumb across it. */
  readonly flex: Vector3
  /**
   * A positive turn takes the finger away from the middle one, and the middle one towards the index;
   * of the thumb's "cmc" it lifts the thumb out of the palm's plane.
   */
  readonly spread: Vector3
  /** Which way a positive twist turns about `dir`: thumbs turn their pads to the fingers on either hand. */
  readonly twist: 1 | -1
  /** Degrees that the bone is bent against the one before it at rest; 0 for the thumb's "cmc". */
  readonly restFlex: number
  /** Metres to the next joint, or to the fingertip. */
  readonly length: number
}

/** A joint that fingers bend in. */
export type MovingJoint = HandJoint & { readonly kind: ShapeJoint }

/** A hand as its rig's rest pose gives it. Places and directions are in the hand bone's space, metres. */
export interface HandModel {
  readonly hand: Bone
  readonly side: Side
  /** The prefix of its rig's bone names; empty for her own rig. */
  readonly scope: string
  /** Unit, out of the palm. */
  readonly palmNormal: Vector3
  /** Where the fingers leave the palm. */
  readonly knuckles: Readonly<Record<'index' | 'middle' | 'pinky', Vector3>> & {
    readonly ring: Vector3 | null
  }
  /** Wrist to middle knuckle. */
  readonly palmLength: number
  /** Index to pinky knuckle. */
  readonly palmWidth: number
  readonly fingers: Readonly<Partial<Record<Finger, readonly HandJoint[]>>>
  /** All joints that move, finger by finger. */
  readonly joints: readonly MovingJoint[]
}

/** Each finger's plane of bending leans by this much (degrees), so that curled tips gather at the thumb's root. */
const LEAN = Object.freeze({ index: -2, middle: 3, ring: 8, pinky: 14 })
/** A thumb that rests bent by more than this (degrees) goes on bending in the plane it has. */
const BENT_THUMB = 10
/** The length of a thumb's last bone where the rig doesn't say, metres. */
const THUMB_TIP = 0.02
/** A last bone is this much of the one before it, or of this length where that has none (metres). */
const TIP = Object.freeze({ share: 0.8, length: 0.016 })

/**
 * Every hand of a character whose fingers can be told apart. Read from the pose that her rig was loaded
 * in, whatever she has been posed in since. Hands without index, middle and pinky are left out, with a word.
 */
export function handsOf({ model, options }: Pick<Avatar3D, 'model' | 'options'>): HandModel[] {
  const rests = new Map<Object3D, Matrix4>(options?.bones.map(({ node, rest }) => [node, rest.m]))
  const restOf = (bone: Object3D) => rests.get(bone) ?? bone.matrix.clone()
  const hands: HandModel[] = []
  const unusable: string[] = []
  model?.traverse((node) => {
    const side = handSide(node)
    if (!side) return
    const hand = readHand(node as Bone, side, restOf)
    if (hand) hands.push(hand)
    else unusable.push(nameOf(node))
  })
  if (unusable.length) {
    console.warn('3D hands:', `no index, middle and pinky fingers on ${unusable.join(', ')}`)
  }
  return hands
}

/** A finger's bone in the hand's space at rest. */
interface Place {
  readonly node: Bone
  readonly position: Vector3
  readonly rotation: Quaternion
  /** Where the bone points, and how far its next joint is; 0 for the last one. */
  readonly dir: Vector3
  readonly reach: number
  /** Metres from the bone before. */
  readonly step: number
}

/** Reads one hand, or gives null when index, middle or pinky are missing. */
function readHand(hand: Bone, side: Side, restOf: (bone: Bone) => Matrix4): HandModel | null {
  const chains = new Map([...chainsOf(hand)].map(([finger, bones]) => [finger, placeBones(bones, restOf)]))
  const long = [...chains].filter(([finger]) => finger !== 'thumb')
  const first = long.every(([, places]) => places.length > 3) ? 1 : 0
  const knuckle = (finger: Finger) => chains.get(finger)?.[first].position
  const [index, middle, pinky] = [knuckle('index'), knuckle('middle'), knuckle('pinky')]
  if (!index || !middle || !pinky) return null

  const across = index.clone().sub(pinky)
  const palmNormal = makeUnit(across.clone().cross(middle))
  if (palmSide(chains, first, palmNormal, middle, side) < 0) palmNormal.negate()
  const palm: Palm = {
    normal: palmNormal,
    across,
    middle,
    index,
    centre: index
      .clone()
      .add(middle)
      .add(pinky)
      .multiplyScalar(0.75 / 3),
  }
  const fingers = Object.fromEntries(
    [...chains].map(([finger, places]) => [finger, jointsOf(finger, places, palm, side, restOf)]),
  )
  return {
    hand,
    side,
    scope: rigPrefix(hand),
    palmNormal,
    knuckles: { index, middle, pinky, ring: knuckle('ring') ?? null },
    palmLength: middle.length(),
    palmWidth: across.length(),
    fingers,
    joints: Object.values(fingers)
      .flat()
      .filter((joint): joint is MovingJoint => joint.kind !== 'meta'),
  }
}

interface Palm {
  readonly normal: Vector3
  /** From the pinky's knuckle to the index finger's. */
  readonly across: Vector3
  readonly middle: Vector3
  readonly index: Vector3
  readonly centre: Vector3
}

function placeBones(bones: readonly Bone[], restOf: (bone: Bone) => Matrix4): Place[] {
  const above = new Matrix4()
  return bones.map((node, i) => {
    const rest = restOf(node)
    const next = bones[i + 1]
    // The last bone points the way that it was come to.
    const offset = new Vector3().setFromMatrixPosition(next ? restOf(next) : rest)
    const dir = offset.lengthSq() > 0 ? offset.clone().normalize() : new Vector3(0, 1, 0)
    above.multiply(rest)
    const position = new Vector3()
    const rotation = new Quaternion()
    above.decompose(position, rotation, new Vector3())
    return {
      node,
      position,
      rotation,
      dir: dir.applyQuaternion(rotation),
      reach: next ? offset.length() : 0,
      step: Math.hypot(...rest.elements.slice(12, 15)),
    }
  })
}

/** Positive when the normal points out of the palm: that is where fingers rest bent to, or the thumb lies. */
function palmSide(
  chains: ReadonlyMap<Finger, readonly Place[]>,
  first: number,
  normal: Vector3,
  middle: Vector3,
  side: Side,
): number {
  let bend = 0
  for (const [finger, places] of chains) {
    if (finger !== 'thumb') bend += places.at(-1)!.position.dot(normal) - places[first].position.dot(normal)
  }
  const thumb = chains.get('thumb')
  if (Math.abs(bend) < 1e-4 && thumb) bend = thumb.at(-1)!.position.dot(normal) - middle.dot(normal)
  if (Math.abs(bend) < 1e-6) return side === 'l' ? 1 : -1
  return bend
}

function jointsOf(
  finger: Finger,
  places: readonly Place[],
  palm: Palm,
  side: Side,
  restOf: (bone: Bone) => Matrix4,
): HandJoint[] {
  const kinds = kindsOf(finger, places.length)
  const curl = curlOf(finger, places, kinds, palm)
  const away = awayOf(finger, places, kinds, palm)
  const joints: HandJoint[] = []
  places.forEach((place, i) => {
    const { node, dir, rotation } = place
    const towards = squareTo(curl.clone(), dir)
    const flex = makeUnit(dir.clone().cross(towards))
    const spread = towards.clone()
    if (away && spread.clone().cross(dir).dot(away) < 0) spread.negate()
    const before = i ? places[i - 1].dir : makeUnit(place.position.clone())
    const restFlex = Math.atan2(before.clone().cross(dir).dot(flex), before.dot(dir)) * MathUtils.RAD2DEG
    const own = rotation.clone().invert()
    const axes =
      kinds[i] === 'cmc'
        ? { ...thumbAxes(place, palm), restFlex: 0 }
        : { flex: flex.applyQuaternion(own), spread: spread.applyQuaternion(own), restFlex }
    joints.push({
      node,
      finger,
      kind: kinds[i],
      q0: new Quaternion().setFromRotationMatrix(rotationOf(restOf(node))),
      dir: dir.clone().applyQuaternion(own),
      twist: side === 'l' ? 1 : -1,
      ...axes,
      length: place.reach || (joints.at(-1)?.length ?? 0) * TIP.share || TIP.length,
    })
  })
  return joints
}

const rotationOf = (matrix: Matrix4): Matrix4 => new Matrix4().extractRotation(matrix)

function kindsOf(finger: Finger, bones: number): HandJoint['kind'][] {
  const thumb = ['cmc', 'mcp', 'ip'] as const
  const long = ['mcp', 'pip', 'dip'] as const
  const kinds = finger === 'thumb' ? thumb : bones > 3 ? (['meta', ...long] as const) : long
  return Array.from({ length: bones }, (_, i) => kinds[i] ?? 'dip')
}

/** Where a finger curls to. */
function curlOf(
  finger: Finger,
  places: readonly Place[],
  kinds: readonly HandJoint['kind'][],
  { normal, across, centre }: Palm,
): Vector3 {
  if (finger !== 'thumb') {
    const radial = squareTo(squareTo(across.clone(), normal), places[kinds.indexOf('mcp')].dir)
    const lean = LEAN[finger] * MathUtils.DEG2RAD
    return normal.clone().multiplyScalar(Math.cos(lean)).addScaledVector(radial, Math.sin(lean))
  }
  const [root, knuckle] = places
  const last = places.at(-1)!
  const tip = last.position.clone().addScaledVector(last.dir, last.step || THUMB_TIP)
  const base = makeUnit(knuckle.position.clone().sub(root.position))
  const end = makeUnit(tip.sub(knuckle.position))
  if (base.angleTo(end) > BENT_THUMB * MathUtils.DEG2RAD) return squareTo(end, base)
  return squareTo(centre.clone().sub(root.position), root.dir)
}

/** Where a finger goes when it is spread; a thumb isn't. */
function awayOf(
  finger: Finger,
  places: readonly Place[],
  kinds: readonly HandJoint['kind'][],
  { normal, middle, index }: Palm,
): Vector3 | null {
  if (finger === 'thumb') return null
  const knuckle = finger === 'middle' ? index : places[kinds.indexOf('mcp')].position
  return squareTo(knuckle.clone().sub(middle), normal)
}

/** The thumb's root swings across the palm and out of it, in its bone's own frame. */
function thumbAxes(
  { position, dir, rotation }: Place,
  { normal, centre }: Palm,
): Pick<HandJoint, 'flex' | 'spread'> {
  const out = squareTo(normal.clone(), dir)
  const spread = makeUnit(dir.clone().cross(out))
  const inwards = squareTo(centre.clone().sub(position), dir)
  const flex = out.clone()
  if (flex.clone().cross(dir).dot(inwards) < 0) flex.negate()
  const own = rotation.clone().invert()
  return { flex: flex.applyQuaternion(own), spread: spread.applyQuaternion(own) }
}
