import { MathUtils, type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { localName } from '../../skeleton/bone-names'
import type { BoneRecord } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'

/** A helper bone that takes part of a limb's roll. */
export interface TwistBone {
  readonly node: Object3D
  /** Its rest rotation, seen from `ref`. */
  readonly rel: Quaternion
  /** 0 to 1. */
  readonly share: number
}

/** The bones along a limb that turn its skin evenly from one end to the other. */
export interface TwistChain {
  /** Its frame counts as unturned. */
  readonly ref: Object3D
  /** Turned all the way. */
  readonly end: Object3D
  /** The joints that the limb runs between. */
  readonly from: Object3D
  readonly to: Object3D
  /** The limb's direction at rest, unit, in the frame of `ref`. */
  readonly axis: Vector3
  /** The rest rotation of `end`, seen from `ref`. */
  readonly rel: Quaternion
  readonly bones: readonly TwistBone[]
  /** The roll of the frame before, degrees: a roll that passes half a turn goes on. */
  last: number
}

export interface TwistChains {
  readonly fore: TwistChain | null
  readonly upper: TwistChain | null
  /** The bones at the elbow can roll without carrying what lies beyond it. */
  readonly acrossElbow: boolean
}

/** An end bone that begins this near to the limb's root (a share of its length) shares evenly. */
const AT_ROOT = 0.2

/** The part of the roll that a twist bone takes, by how far along the limb it begins: 1 where `endAt` is. */
export function twistShare(at: number, endAt = 1): number {
  return MathUtils.clamp(at / Math.max(0.001, endAt), 0, 1)
}

/** In how many steps the skin of a limb turns. */
export function stepsOf(chain: TwistChain): number {
  return 1 + chain.bones.filter(({ share }) => share > 0.001).length
}

/** Finds the twist bones of one arm, or null where the rig has no arm there. */
export function twistChains(
  { bones, boneGroups, options, traits }: Pick<Avatar3D, 'bones' | 'boneGroups' | 'options' | 'traits'>,
  side: Side,
  hand: Object3D,
): TwistChains | null {
  const elbow = bones.lowerArm[side]
  const shoulder = bones.upperArm[side]
  if (!elbow || !shoulder || !options) return null
  const records = new Map<Object3D, BoneRecord>(options.bones.map((record) => [record.node, record]))
  const collarbone = options.bones.find(({ name }) => isCollarbone(name, side))?.node
  const stretch = boneGroups.upperArm[side].find((node) =>
    /arm_stretch/.test(localName(records.get(node)?.name ?? '')),
  )
  const fore = chainOf(records, elbow, hand, boneGroups.lowerArm[side], [elbow, hand])
  const span = [shoulder, elbow] as const
  const upper =
    collarbone && stretch && stretch !== shoulder
      ? chainOf(records, collarbone, stretch, boneGroups.upperArm[side], span)
      : // A flattened rig has no stretch bone that can be used.
        traits.flattenedArms
        ? chainOf(records, shoulder, elbow, boneGroups.upperArm[side], span)
        : null
  const acrossElbow =
    fore !== null &&
    upper !== null &&
    !carries(elbow, hand) &&
    !(stretch && (carries(stretch, elbow) || carries(stretch, hand)))
  return { fore, upper, acrossElbow }
}

/** A collarbone's authored name, with or without its rig's prefix. */
export const isCollarbone = (name: string, side: Side): boolean =>
  /(?:^|:)(?:c_)?shoulder\.[lr]$/.test(name) && name.endsWith(side)

function carries(above: Object3D, node: Object3D): boolean {
  for (let at = node.parent; at; at = at.parent) if (at === above) return true
  return false
}

function chainOf(
  records: ReadonlyMap<Object3D, BoneRecord>,
  ref: Object3D,
  end: Object3D,
  members: readonly Object3D[],
  [from, to]: readonly [Object3D, Object3D],
): TwistChain | null {
  const restOf = (node: Object3D) => {
    const record = records.get(node)
    if (!record) return null
    const [place, turn] = [new Vector3(), new Quaternion()]
    record.world.decompose(place, turn, new Vector3())
    return { place, turn }
  }
  const [first, last, unturned, turned] = [from, to, ref, end].map(restOf)
  if (!first || !last || !unturned || !turned) return null
  const line = last.place.clone().sub(first.place)
  const length = line.length()
  if (length < 1e-6) return null
  line.divideScalar(length)

  const along = (place: Vector3) => place.clone().sub(first.place).dot(line) / length
  const endAt = end === to ? 1 : along(turned.place)
  const toRef = unturned.turn.clone().invert()
  return {
    ref,
    end,
    from,
    to,
    axis: line.clone().applyQuaternion(toRef),
    rel: toRef.clone().multiply(turned.turn),
    bones: members.flatMap((node) => {
      const rest = node === ref || node === end ? null : restOf(node)
      if (!rest) return []
      const share = endAt > AT_ROOT ? twistShare(along(rest.place), endAt) : 0.5
      return [{ node, rel: toRef.clone().multiply(rest.turn), share }]
    }),
    last: 0,
  }
}
