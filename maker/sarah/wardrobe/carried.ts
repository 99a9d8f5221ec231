import { mix, smoothstep } from '../../forms/curve'
import { pointAt } from '../../forms/vec3'
import { type Mesh, vertexCount } from '../../mesh/mesh'
import type { BodySkin } from '../../person/body'
import { transferWeights } from '../../rig/transfer-weights'
import { SKELETON } from '../skeleton'

/** How a garment moves with her: rows of one share a bone for each of its vertices. */
export type Carried = (cloth: Mesh, body: BodySkin) => Float32Array

/** Close cloth goes with the skin beneath; more rounds even out more, for what hangs looser. */
export const withSkin =
  (rounds: number): Carried =>
  (cloth, body) =>
    transferWeights(body, cloth, rounds)

/** A thing that one bone carries. */
export const withBone =
  (name: string): Carried =>
  (cloth) => {
    const weights = new Float32Array(vertexCount(cloth) * SKELETON.length)
    const bone = boneIndex(name)
    for (let v = 0; v < vertexCount(cloth); v++) weights[v * SKELETON.length + bone] = 1
    return weights
  }

/**
 * Cloth that hangs free of the legs from `top` down (metres). It follows the thighs as one sheet between them,
 * so that neither knee shows and neither leg comes through; above that it goes with the skin.
 */
export const asSkirt =
  (top: number, rounds: number): Carried =>
  (cloth, body) => {
    const weights = transferWeights(body, cloth, rounds)
    const size = SKELETON.length
    const [pelvis, left, right] = ['root.x', 'c_thigh_twist_2.l', 'c_thigh_twist_2.r'].map(boneIndex)
    const arms = SKELETON.map(({ name }) => /arm|hand|shoulder|thumb|index|middle|ring|pinky/.test(name))
    for (let v = 0; v < vertexCount(cloth); v++) {
      const [x, y] = pointAt(cloth.positions, v)
      const row = weights.subarray(v * size, (v + 1) * size)
      const hanging = smoothstep(top, top - 0.1, y) * (Math.abs(x) > 0.27 ? 0 : 1)
      if (!hanging) continue
      const thighs = smoothstep(top, 0.76, y)
      const toLeft = smoothstep(-0.13, 0.13, x)
      for (let b = 0; b < size; b++) row[b]! *= arms[b] ? 0 : 1 - hanging
      row[pelvis!]! += hanging * (1 - thighs)
      row[left!]! += hanging * mix(0, thighs, toLeft)
      row[right!]! += hanging * mix(thighs, 0, toLeft)
    }
    return weights
  }

function boneIndex(name: string): number {
  const index = SKELETON.findIndex((joint) => joint.name === name)
  if (index < 0) throw new Error(`She has no bone "${name}"`)
  return index
}
