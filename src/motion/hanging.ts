import { MathUtils, Quaternion, Vector3 } from 'three'

type Direction = readonly [x: number, y: number, z: number]

/** How something hangs loosely from a joint, such as an ear or a lock of hair. */
export interface Hanging {
  /** Its own swinging, hertz: lower is heavier and later. */
  readonly rate: number
  /** How much it hangs towards the floor, as a share of gravity. */
  readonly weight: number
  /** How far it may leave its own pose, degrees. */
  readonly limit: number
  /** Where what it lies on at rest faces: it can be lifted off that way, and not pushed in. A direction at rest. */
  readonly off?: Direction
  /** How far it turns about its own length on the way from where it lies to hanging free, to her left. Degrees. */
  readonly opens?: number
  /** It lies there until this joint leans over that way so far, and hangs freely from the second angle on. Degrees. */
  readonly slips?: { readonly joint: string; readonly from: number; readonly to: number }
}

/** Hair on a joint of its own, as the model says it on the joint. */
export interface HangingHair extends Hanging {
  readonly off: Direction
  /** From the joint to the hair's end at rest, model space, metres. */
  readonly bone: Direction
}

export const GRAVITY = 9.81
/** What trails on the floor lies this high on it, metres: an ear is broad, and lies on its fold. */
const LIES = 0.033
/** How much of its swing is left to what lies on something that it hasn't slipped off: hair would swing through her neck. */
const CAUGHT = 0.1
/** Upside down nothing holds it: how far down the joint's own upwards points, as a cosine. */
const HEAD_FIRST = Object.freeze({ from: 0.3, to: 0.7 })
/** What has swung so far hangs free, radians. */
const HANGS = 1.1

const STILL = new Quaternion()

// Her hair hangs anew in every frame of a way from pose to pose.
const hung = new Quaternion()
const swung = new Quaternion()
const between = new Quaternion()
const first = new Vector3()
const second = new Vector3()
const end = new Vector3()
const lying = new Vector3()
const pulled = new Vector3()
const facing = new Vector3()

/** What its spring pulls with, for each metre (1/s²). */
export const springOf = ({ rate }: Hanging): number => (2 * Math.PI * rate) ** 2

/**
 * How much of its weight pulls it off what it lies on, 0..1, while the joint that it slips by is turned so from rest.
 * Only that way: on her side hair stays put.
 */
export function freed({ slips, off }: Hanging, joint: Quaternion): number {
  if (!slips || !off) return 1
  const over = first
    .set(...off)
    .normalize()
    .applyQuaternion(joint)
  const lean = MathUtils.radToDeg(Math.asin(MathUtils.clamp(-over.y, -1, 1)))
  const up = second.set(0, 1, 0).applyQuaternion(joint)
  return Math.max(
    MathUtils.smoothstep(lean, slips.from, slips.to),
    MathUtils.smoothstep(-up.y, HEAD_FIRST.from, HEAD_FIRST.to),
  )
}

/** How much of its swing is left to what is `free` of what it lies on, both 0..1. */
export const swingLeft = (free: number): number => MathUtils.lerp(CAUGHT, 1, free)

/**
 * Turns what hangs at `height` over the floor from where its pose has it to where it has swung, or a share of that:
 * `wanted` and `reached` are the ways from its joint to its end. `posed` is its turn from rest, and is changed.
 */
export function swing(
  hanging: Hanging,
  posed: Quaternion,
  wanted: Vector3,
  reached: Vector3,
  share: number,
  height: number,
): Quaternion {
  const away = turnBetween(wanted, reached)
  const limit = MathUtils.degToRad(hanging.limit)
  const angle = away.angleTo(STILL)
  // Softly held back near the limit, so that it never stops dead.
  const allowed = angle < 1e-6 ? 1 : (limit * Math.tanh(angle / limit)) / angle
  swung.slerpQuaternions(STILL, away, allowed * share)
  if (hanging.opens) posed.premultiply(opened(posed, hanging.opens, swung.angleTo(STILL)))
  end.copy(wanted).applyQuaternion(swung)
  return posed.premultiply(height + end.y < LIES ? turnBetween(wanted, laid(end, height)) : swung)
}

/**
 * How hair is turned from rest once it hangs still: `carrier` is the turn of what carries it, `leaning` of the joint
 * that it slips by. Good until the next call.
 */
export function hangStill(
  hair: HangingHair,
  carrier: Quaternion,
  leaning: Quaternion,
  height: number,
): Quaternion {
  const free = freed(hair, leaning)
  const wanted = lying.set(...hair.bone).applyQuaternion(carrier)
  const reached = pulled.copy(wanted)
  reached.y -= (GRAVITY * hair.weight * free) / springOf(hair)
  reached.setLength(wanted.length())
  const off = facing.set(...hair.off).applyQuaternion(carrier)
  const least = wanted.dot(off)
  if (reached.dot(off) < least) {
    // It slides down on what it lies on.
    const along = Math.sqrt(Math.max(0, wanted.lengthSq() - least ** 2))
    reached.projectOnPlane(off).setLength(along).addScaledVector(off, least)
  }
  return swing(hair, hung.copy(carrier), wanted, reached, swingLeft(free), height)
}

/** A turn about what hangs down at rest, once it has swung off what it lay on by so much, radians. */
function opened(posed: Quaternion, degrees: number, off: number): Quaternion {
  const angle = MathUtils.degToRad(degrees * MathUtils.smoothstep(off, 0, HANGS))
  return between.setFromAxisAngle(first.set(0, -1, 0).applyQuaternion(posed), angle)
}

/** Good until the next call. */
export function turnBetween(from: Vector3, to: Vector3): Quaternion {
  return between.setFromUnitVectors(first.copy(from).normalize(), second.copy(to).normalize())
}

/** Folds a bone that would go through the floor out over it the way it leans already. */
function laid(bone: Vector3, height: number): Vector3 {
  const length = bone.length()
  const drop = Math.min(length, Math.max(0, height - LIES))
  return bone
    .setY(0)
    .setLength(Math.sqrt(length ** 2 - drop ** 2))
    .setY(-drop)
}
