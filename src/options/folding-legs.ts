import { Matrix4, Quaternion, Vector3 } from 'three'
import { type BoneRecord, type Frame, OwnFrame, parts } from '../skeleton/frames'

/** A joint that is no higher than this above the lowest one at rest bears the body, metres. */
const BEARS = 0.02

/** One joint of a leg, by its place in the list of bones. */
interface Hinge {
  readonly bone: number
  /** What it turns about, in its own space: the body's left, or its right where it folds the other way. */
  readonly axis: Vector3
  /** How far it turns for each radian that the leg folds. */
  readonly share: number
}

/** The legs of a body on all fours: hip, knee and ankle of each, or the same of a foreleg. */
export function legsOf(bones: readonly BoneRecord[]): readonly (readonly Hinge[])[] {
  const places = new Map<unknown, number>(bones.map(({ node }, i) => [node, i]))
  const rest = bones.map(({ world }) => new Vector3().setFromMatrixPosition(world))
  const floor = Math.min(...rest.map(({ y }) => y))
  const chains = bones.flatMap((_, i) => (rest[i].y < floor + BEARS ? [upFrom(bones, places, i)] : []))
  // What more than one of them hangs from is the trunk.
  const trunk = (bone: number) => chains.filter((chain) => chain.includes(bone)).length > 1
  return chains.flatMap((chain) => {
    const [top, middle, end] = chain.filter((bone) => !trunk(bone)).reverse()
    if (end === undefined) return []
    // The middle joint goes on the way that it stands out at rest: elbows back, knees ahead.
    const side = Math.sign(rest[middle].z - (rest[top].z + rest[end].z) / 2) || 1
    const hinge = (bone: number, share: number): Hinge => {
      const back = parts(bones[bone].world).q.clone().invert()
      return { bone, axis: new Vector3(-side, 0, 0).applyQuaternion(back), share }
    }
    return [[hinge(top, 1), hinge(middle, -2), hinge(end, 1)]]
  })
}

/** Folds the legs of a pose by an angle (radians) beyond what they are bent already. Their paws keep their direction. */
export function foldLegs(legs: ReturnType<typeof legsOf>, pose: Frame[], angle: number): void {
  for (const { bone, axis, share } of legs.flat()) {
    turn.makeRotationFromQuaternion(about.setFromAxisAngle(axis, angle * share))
    pose[bone] = new OwnFrame().set(turn.premultiply(pose[bone].m))
  }
}

const turn = new Matrix4()
const about = new Quaternion()

/** A bone and all that it hangs from. */
function upFrom(bones: readonly BoneRecord[], places: ReadonlyMap<unknown, number>, bone: number): number[] {
  const parent = places.get(bones[bone].node.parent)
  return parent === undefined ? [bone] : [bone, ...upFrom(bones, places, parent)]
}
