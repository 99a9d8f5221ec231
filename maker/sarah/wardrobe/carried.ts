import { smoothstep } from '../../forms/curve'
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
 * so that neither knee shows and neither leg comes through; above that it goes with the skin. Behind her it also
 * heeds the shins: when she kneels it comes to lie on her calves instead of standing out below her.
 */
export const asSkirt =
  (top: number, rounds: number): Carried =>
  (cloth, body) => {
    const weights = transferWeights(body, cloth, rounds)
    const size = SKELETON.length
    const bones = ['l', 'r'].map((side) =>
      ['c_thigh_twist_2', 'c_leg_stretch'].map((name) => boneIndex(`${name}.${side}`)),
    )
    const isLeg = SKELETON.map(({ name }) => /thigh|leg|foot|toes/.test(name))
    for (let v = 0; v < vertexCount(cloth); v++) {
      const [x, y, z] = pointAt(cloth.positions, v)
      const sheet = smoothstep(top, top - 0.16, y)
      if (!sheet) continue
      // Lower down the seat is the nearest skin behind, but no longer carries anything.
      const free = smoothstep(top - 0.06, top - 0.24, y)
      const row = weights.subarray(v * size, (v + 1) * size)
      for (let b = 0; b < size; b++) row[b]! *= 1 - (isLeg[b] ? sheet : free)
      const carried = 1 - row.reduce((sum, share) => sum + share, 0)
      const toLeft = smoothstep(-0.12, 0.12, x)
      const toShin = 0.34 * smoothstep(0.04, -0.1, z) * smoothstep(0.8, 0.58, y)
      bones.forEach(([thigh, shin], side) => {
        const share = carried * (side ? 1 - toLeft : toLeft)
        row[thigh!]! += share * (1 - toShin)
        row[shin!]! += share * toShin
      })
    }
    return weights
  }

function boneIndex(name: string): number {
  const index = SKELETON.findIndex((joint) => joint.name === name)
  if (index < 0) throw new Error(`She has no bone "${name}"`)
  return index
}
