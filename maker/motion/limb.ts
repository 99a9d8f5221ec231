import { Matrix4, Quaternion, type Vector3 } from 'three'

/**
 * How early a limb that straightens slows its middle joint, as a share of its length squared. A true hinge would
 * snap into its last degrees; here the bones give by a few millimetres instead.
 */
const SOFTNESS = 0.01

export interface LimbBones {
  /** Rest directions of the upper and lower bone, model space, with their lengths (metres). */
  readonly upper: Vector3
  readonly lower: Vector3
  /** Where the middle joint points when the limb folds, at rest (unit vector, model space). */
  readonly bend: Vector3
  /** What easing adds to the bend at rest, so that it can be left out everywhere. */
  readonly give: number
}

/** Measures a limb at rest; `bend` says where its middle joint points when it folds, should it be straight. */
export function limbBones(root: Vector3, middle: Vector3, end: Vector3, bend: Vector3): LimbBones {
  const upper = middle.clone().sub(root)
  const lower = end.clone().sub(middle)
  const along = end.clone().sub(root).normalize()
  const out = upper.clone().addScaledVector(along, -upper.dot(along))
  const length = upper.length() + lower.length()
  const bent = out.length() / length
  return {
    upper,
    lower,
    bend: bent > 0.01 && out.dot(bend) > 0 ? out.normalize() : bend.clone(),
    give: eased(bent ** 2) - bent,
  }
}

/** The square root, without its sudden start: it comes in gently from below zero. */
function eased(square: number): number {
  return Math.sqrt((square + Math.hypot(square, SOFTNESS)) / 2)
}

export interface LimbPose {
  readonly middle: Vector3
  readonly end: Vector3
  /** Turns from rest, model space. */
  readonly upper: Quaternion
  readonly lower: Quaternion
}

/**
 * Folds a limb of two bones so that its end comes to `target`, or as near as it reaches.
 * @param root where the limb hangs from, model space
 * @param carrier the turn from rest of the body part that carries it
 * @param swivel turns the middle joint about the line from root to end, radians
 * @param stretch how many times its length the limb may be pulled to before its end falls short of the target
 */
export function foldLimb(
  bones: LimbBones,
  root: Vector3,
  target: Vector3,
  carrier: Quaternion,
  swivel: number,
  stretch: number,
): LimbPose {
  const a = bones.upper.length()
  const b = bones.lower.length()
  const rest = bones.upper.clone().add(bones.lower).normalize()
  const reach = target.clone().sub(root)
  const distance = Math.max(Math.abs(a - b) + 1e-4, Math.min(reach.length(), (a + b) * stretch))
  const along = reach.normalize()

  // The bend is carried along with the swing, so an elbow that points back under her points down ahead of her.
  const hanging = rest.clone().applyQuaternion(carrier)
  const swing = new Quaternion().setFromUnitVectors(hanging, along)
  const bend = bones.bend.clone().applyQuaternion(carrier).applyQuaternion(swing)
  if (swivel) bend.applyAxisAngle(along, swivel)
  bend.addScaledVector(along, -bend.dot(along)).normalize()

  const shift = (a ** 2 - b ** 2 + distance ** 2) / (2 * distance)
  const size = (a + b) ** 2
  const out = (a + b) * (eased((a ** 2 - shift ** 2) / size) - bones.give)
  const middle = root.clone().addScaledVector(along, shift).addScaledVector(bend, out)
  const end = root.clone().addScaledVector(along, distance)
  const restSide = bones.bend.clone().cross(rest)
  const side = bend.clone().cross(along)
  return {
    middle,
    end,
    upper: turnBetween(bones.upper, restSide, middle.clone().sub(root), side),
    lower: turnBetween(bones.lower, restSide, end.clone().sub(middle), side),
  }
}

/** The turn that takes one direction to another and keeps a second one, such as a hinge's axis, as near as it can. */
export function turnBetween(from: Vector3, fromSide: Vector3, to: Vector3, toSide: Vector3): Quaternion {
  const rest = frame(from, fromSide)
  return new Quaternion().setFromRotationMatrix(frame(to, toSide).multiply(rest.transpose()))
}

function frame(along: Vector3, side: Vector3): Matrix4 {
  const y = along.clone().normalize()
  const x = side.clone().addScaledVector(y, -side.dot(y)).normalize()
  return new Matrix4().makeBasis(x, y, x.clone().cross(y))
}
