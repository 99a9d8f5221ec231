import { Matrix4, Quaternion, type Vector3 } from 'three'

/** How far a limb may be pulled longer than it is before its end falls short of the target. */
const STRETCH = 1.28

export interface LimbBones {
  /** Rest directions of the upper and lower bone, model space, with their lengths (metres). */
  readonly upper: Vector3
  readonly lower: Vector3
  /** Where the middle joint points when the limb folds, at rest (unit vector, model space). */
  readonly bend: Vector3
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
 */
export function foldLimb(
  bones: LimbBones,
  root: Vector3,
  target: Vector3,
  carrier: Quaternion,
  swivel: number,
): LimbPose {
  const a = bones.upper.length()
  const b = bones.lower.length()
  const rest = bones.upper.clone().add(bones.lower).normalize()
  const reach = target.clone().sub(root)
  const distance = Math.max(Math.abs(a - b) + 1e-4, Math.min(reach.length(), (a + b) * STRETCH))
  const along = reach.normalize()
  const stretch = Math.max(1, distance / (a + b - 1e-5))

  // The bend is carried along with the swing, so an elbow that points back under her points down ahead of her.
  const hanging = rest.clone().applyQuaternion(carrier)
  const swing = new Quaternion().setFromUnitVectors(hanging, along)
  const bend = bones.bend.clone().applyQuaternion(carrier).applyQuaternion(swing)
  if (swivel) bend.applyAxisAngle(along, swivel)
  bend.addScaledVector(along, -bend.dot(along)).normalize()

  const upperLength = a * stretch
  const lowerLength = b * stretch
  const shift = (upperLength ** 2 - lowerLength ** 2 + distance ** 2) / (2 * distance)
  const out = Math.sqrt(Math.max(0, upperLength ** 2 - shift ** 2))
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

/** The turn that takes one direction to another and keeps the hinge's axis on the hinge's axis. */
function turnBetween(from: Vector3, fromSide: Vector3, to: Vector3, toSide: Vector3): Quaternion {
  const rest = frame(from, fromSide)
  return new Quaternion().setFromRotationMatrix(frame(to, toSide).multiply(rest.transpose()))
}

function frame(along: Vector3, side: Vector3): Matrix4 {
  const y = along.clone().normalize()
  const x = side.clone().addScaledVector(y, -side.dot(y)).normalize()
  return new Matrix4().makeBasis(x, y, x.clone().cross(y))
}
