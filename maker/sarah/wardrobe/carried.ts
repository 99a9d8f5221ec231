import { bell, smoothstep } from '../../forms/curve'
import { pointAt } from '../../forms/vec3'
import { type Mesh, vertexCount } from '../../mesh/mesh'
import type { BodySkin } from '../../person/body'
import { jointIndex } from '../../rig/skeleton'
import { transferWeights } from '../../rig/transfer-weights'
import { SKIRT_TOP } from '../clearance'
import { SKELETON } from '../skeleton'

/** How a garment moves with her: rows of one share a bone for each of its vertices. */
export type Carried = (cloth: Mesh, body: BodySkin) => Float32Array

/** Close cloth goes with the skin beneath; more rounds even out more, for what hangs looser. */
export const withSkin =
  (rounds: number): Carried =>
  (cloth, body) =>
    transferWeights(body, cloth, rounds)

/** What one bone carries, or a pair of things with a bone on each side. */
export const withBone =
  (left: string, right = left): Carried =>
  (cloth) => {
    const weights = new Float32Array(vertexCount(cloth) * SKELETON.length)
    const bones = [jointIndex(SKELETON, left), jointIndex(SKELETON, right)] as const
    for (let v = 0; v < vertexCount(cloth); v++)
      weights[v * SKELETON.length + bones[cloth.positions[v * 3]! > 0 ? 0 : 1]] = 1
    return weights
  }

/** Close cloth down to her hips. Below them her pelvis carries it alone: on the page it hangs and lies over her legs. */
export const asSkirt =
  (rounds: number): Carried =>
  (cloth, body) =>
    heldByPelvis(transferWeights(body, cloth, rounds), cloth, (_x, y) =>
      smoothstep(SKIRT_TOP[1], SKIRT_TOP[0], y),
    )

/**
 * How much of her trousers' fork her pelvis holds, at which height, and how far that reaches aside and up; metres. With
 * twice as much, a scrap of it comes out beneath her as she hugs her knees.
 */
const FORK_HELD = Object.freeze({ share: 0.25, height: 0.83, aside: 0.08, up: 0.07 })

/**
 * Close cloth whose fork stays at her seat. Her thighs alone would take it up with them, and as she sits cross-legged it
 * would stand in her lap, through whatever lies there.
 */
export const asTrousers =
  (rounds: number): Carried =>
  (cloth, body) =>
    heldByPelvis(hemmedEvenly(transferWeights(body, cloth, rounds), cloth), cloth, (x, y) => {
      const { share, height, aside, up } = FORK_HELD
      return share * bell(x, aside) * bell(y - height, up)
    })

/** How much of a trouser leg's hem goes with her foot, and from which height down to which that sets in; metres. */
const HEM_CARRIED = Object.freeze({ share: 0.4, from: 0.13, to: 0.03 })

/**
 * A hem goes with her foot by as much all round. By the skin beneath, its front went with her instep and its sides with
 * her shin: as she pointed her toes, it stood up in a spike.
 */
function hemmedEvenly(weights: Float32Array, cloth: Mesh): Float32Array {
  const size = SKELETON.length
  const { share, from, to } = HEM_CARRIED
  const sides = ['l', 'r'].map((side) =>
    ['c_leg_twist', 'foot', 'toes_01'].map((name) => jointIndex(SKELETON, `${name}.${side}`)),
  )
  for (let v = 0; v < vertexCount(cloth); v++) {
    const [x, y] = pointAt(cloth.positions, v)
    const row = weights.subarray(v * size, (v + 1) * size)
    const [shin, foot, toes] = sides[x > 0 ? 0 : 1] as [number, number, number]
    const both = row[shin]! + row[foot]! + row[toes]!
    row[foot] = both * share * smoothstep(from, to, y)
    row[shin] = both - row[foot]!
    row[toes] = 0
  }
  return weights
}

/** Gives her pelvis so much of each vertex's weight, 0 to 1, by where that lies. */
function heldByPelvis(weights: Float32Array, cloth: Mesh, shareAt: (x: number, y: number) => number) {
  const size = SKELETON.length
  const pelvis = jointIndex(SKELETON, 'root.x')
  for (let v = 0; v < vertexCount(cloth); v++) {
    const [x, y] = pointAt(cloth.positions, v)
    const held = shareAt(x, y)
    const row = weights.subarray(v * size, (v + 1) * size)
    for (let b = 0; b < size; b++) row[b]! *= 1 - held
    row[pelvis]! += held
  }
  return weights
}
