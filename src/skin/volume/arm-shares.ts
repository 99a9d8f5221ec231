import { BufferAttribute, type Object3D, type SkinnedMesh } from 'three'
import { skinNumbers } from '../../renderer/rig/posed-vertices'
import type { BoneGroups } from '../../renderer/rig/rig'
import { smoothstep } from '../../skeleton/easing'

type Blend = readonly [low: number, high: number]

const USUAL: Blend = [0, 0.8]

/** How much arm a vertex must carry to begin to keep its volume, and to keep all of it. */
export function readArmBlend(value: unknown): Blend {
  if (!Array.isArray(value) || value.length !== 2 || !value.every(Number.isFinite)) return USUAL
  const [low, high] = value
  return low >= 0 && low < high && high <= 1 ? [low, high] : USUAL
}

/**
 * The bones whose weights count together. With all of an arm in one set, elbow and wrist keep their volume
 * as the shafts do. With a set for each segment, a vertex that two share falls back towards plain skinning,
 * so that a thick sleeve doesn't swell at the bend.
 */
export function armSets(
  { upperArm, lowerArm, hand, finger }: BoneGroups,
  bySegment: boolean,
): ReadonlySet<Object3D>[] {
  const segments = [[upperArm], [lowerArm], [hand, finger]].map((groups) =>
    groups.flatMap(({ l, r }) => [...l, ...r]),
  )
  return bySegment ? segments.map((bones) => new Set(bones)) : [new Set(segments.flat())]
}

/** For each vertex, how much of volume-preserving skinning it takes, 0 to 1: only what these sets carry does. */
export function armShares(
  { geometry, skeleton }: SkinnedMesh,
  sets: readonly ReadonlySet<Object3D>[],
  [low, high]: Blend,
): BufferAttribute {
  const { position, skinIndex, skinWeight } = geometry.attributes
  const shares = new Float32Array(position?.count ?? 0)
  if (!skinIndex || !skinWeight) return new BufferAttribute(shares, 1)
  const { indices, weights } = skinNumbers(geometry)
  const inSet = sets.map((set) => skeleton.bones.map((bone) => set.has(bone)))
  for (let vertex = 0; vertex < shares.length; vertex++) {
    let most = 0
    for (const isIn of inSet) {
      let weight = 0
      for (let slot = 4 * vertex; slot < 4 * vertex + 4; slot++)
        if (isIn[indices[slot]]) weight += weights[slot]
      if (weight > most) most = weight
    }
    if (most > low) shares[vertex] = smoothstep((most - low) / (high - low))
  }
  return new BufferAttribute(shares, 1)
}
