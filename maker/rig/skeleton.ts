import type { Vec3 } from '../forms/vec3'

export type { Vec3 }

/** One joint of a character at rest. */
export interface Joint {
  /** The authored bone name: poses, clips and the page's layers find the bone by it. */
  readonly name: string
  /** The parent joint's name, or null for one that hangs from the armature itself. */
  readonly parent: string | null
  /** Where it sits at rest: model space, metres. */
  readonly at: Vec3
  /** Its rest orientation in model space (unit quaternion x, y, z, w). Without one its axes are the model's. */
  readonly turn?: readonly [number, number, number, number]
  /** What the page finds on its node. */
  readonly extras?: Readonly<Record<string, unknown>>
}

/** A joint's place in the list. Throws when it isn't there: what it is to carry would hang from another. */
export function jointIndex(joints: readonly Joint[], name: string): number {
  const index = joints.findIndex((joint) => joint.name === name)
  if (index < 0) throw new Error(`The skeleton has no joint "${name}"`)
  return index
}

/** The joints of the left side (names ending in ".l") and after each its mirror image (".r"). */
export function bothSides(left: readonly Joint[]): Joint[] {
  return left.flatMap((joint) => [joint, mirrored(joint)])
}

function mirrored(joint: Joint): Joint {
  const [x, y, z] = joint.at
  const right: Joint = {
    name: rightName(joint.name),
    parent: joint.parent && rightName(joint.parent),
    at: [-x, y, z],
  }
  if (!joint.turn) return right
  const [a, b, c, w] = joint.turn
  return { ...right, turn: [a, -b, -c, w] }
}

/** "fore_paw.l" becomes "fore_paw.r"; a name of the middle stays. */
export function rightName(name: string): string {
  return name.replace(/\.l$/, '.r')
}
