import { Quaternion, Vector3 } from 'three'
import type { BodySegment } from './body-segment'
import { DEG, type JointAngles } from './joint-angles'
import { ballQ, compose3 } from './joint-turns'

/** Where a pose has every segment, by the segment's name, in the model's space (metres). */
export interface BodyKinematics {
  /** Its turn from the anatomical position. */
  readonly P: ReadonlyMap<string, Quaternion>
  /** Its turn from its rest pose. */
  readonly D: ReadonlyMap<string, Quaternion>
  /** Where its joint is. */
  readonly at: ReadonlyMap<string, Vector3>
}

/** Room for the kinematics of any pose of these segments. */
export function blankKinematics(segments: readonly BodySegment[]): BodyKinematics {
  return {
    P: new Map(segments.map(({ name }) => [name, new Quaternion()])),
    D: new Map(segments.map(({ name }) => [name, new Quaternion()])),
    at: new Map(segments.map(({ name }) => [name, new Vector3()])),
  }
}

const turn = new Quaternion()

/** Poses the segments into `out`. No bone changes length, and an elbow or a knee only folds. */
export function fk(
  segments: readonly BodySegment[],
  angles: JointAngles,
  out: BodyKinematics,
): BodyKinematics {
  for (const segment of segments) {
    const { name, orient, place, pivot, Z } = segment
    const P = out.P.get(name)!
    const at = out.at.get(name)!
    jointTurn(segment, angles, turn)
    if (orient) P.multiplyQuaternions(out.P.get(orient.name)!, turn)
    else P.copy(turn)
    out.D.get(name)!.multiplyQuaternions(P, Z)
    if (place) carried(out, place, pivot, at)
    else at.set(pivot.x + angles.root[0], pivot.y + angles.root[1], pivot.z + angles.root[2])
  }
  return out
}

/** A place on a resting segment, carried by that segment into the pose. */
export function carried(
  { D, at }: BodyKinematics,
  { name, pivot }: BodySegment,
  point: Vector3,
  out = new Vector3(),
): Vector3 {
  return out.subVectors(point, pivot).applyQuaternion(D.get(name)!).add(at.get(name)!)
}

/** A direction told for the anatomical position, turned with a segment into the pose. */
export function turned(
  { P }: BodyKinematics,
  { name }: BodySegment,
  direction: Vector3,
  out = new Vector3(),
): Vector3 {
  return out.copy(direction).applyQuaternion(P.get(name)!)
}

/** A joint's turn from the anatomical position, against the segment it is measured from. */
function jointTurn(segment: BodySegment, angles: JointAngles, out: Quaternion): void {
  const { kind, side, sgn, axes, part } = segment
  if (!side) {
    if (kind === 'pelvis') {
      const { turn: about, lean, tilt } = angles.body
      compose3(axes, about * DEG, lean * DEG, tilt * DEG, out)
      return
    }
    const { twist, flex, lat } = kind === 'spine' ? angles.spine : angles.neck
    compose3(axes, part * twist * DEG, part * flex * DEG, part * lat * DEG, out)
    return
  }
  const { clavicle, shoulder, elbow, wrist, hip, knee, ankle } = angles[side]
  switch (kind) {
    case 'clavicle':
      compose3(axes, clavicle.elev * DEG, clavicle.prot * DEG, 0, out)
      break
    case 'upperArm':
      ballQ(axes, shoulder.raise * DEG, shoulder.plane * DEG, -sgn * shoulder.rot * DEG, out)
      break
    case 'forearm':
      out.setFromAxisAngle(axes[0], elbow.flex * DEG)
      break
    case 'hand':
      compose3(axes, wrist.pron * DEG, wrist.flex * DEG, wrist.dev * DEG, out)
      break
    case 'thigh':
      compose3(axes, hip.flex * DEG, hip.abd * DEG, hip.rot * DEG, out)
      break
    case 'shin':
      out.setFromAxisAngle(axes[0], knee.flex * DEG)
      break
    default:
      compose3(axes, ankle.abd * DEG, ankle.dorsi * DEG, ankle.inv * DEG, out)
  }
}
