import { clamp, smoothstep } from '../forms/curve'
import type { Field } from '../forms/field'
import { adaptiveNet } from '../mesh/adaptive-net'
import { excerpt, fieldNormals, type Mesh, trianglesWhere, vertexCount } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { heatWeights } from '../rig/heat-weights'
import type { Joint } from '../rig/skeleton'
import { bodyCores } from './body-cores'
import { type BodyShape, NAVEL } from './body-field'
import { toHand } from './hand-joints'
import type { HeadField } from './head-field'
import { belowNeckLine } from './head-mesh'

/** Cells of the body's net, metres: everywhere, on palms and feet, on fingers and toes. */
const CELL = { body: 0.0119, palm: 0.00595, finger: 0.002975 }
/** Triangles that hands and feet keep; the fine net is only needed to part fingers and toes. */
const FINE_TRIANGLES = 8600
/** Below this lies the foot, and ahead of this its toes, metres. */
const FOOT = { height: 0.05, toes: 0.1 }
/** How far her skin goes on beneath the head's edge, millimetres of the head. */
const OVERLAP = 20

export interface BodySkin {
  readonly mesh: Mesh
  readonly normals: Float64Array
  /** Rows of one number a joint. */
  readonly weights: Float32Array
}

/** Her skin below the head, with its weights; it ends just beneath the head's lower edge. */
export async function buildBody(
  field: Field,
  shape: BodyShape,
  head: HeadField,
  joints: readonly Joint[],
): Promise<BodySkin> {
  const hand = (x: number, y: number, z: number) =>
    Math.abs(x) > 0.3 ? toHand(shape.hand, Math.abs(x), y, z)[0] : -200
  const edge = CELL.body * 256
  const whole = adaptiveNet(field, {
    corner: [-edge / 2 - 0.0013, -0.3, -edge / 2],
    edge,
    depth: 10,
    cell: (x, y, z) => {
      const along = hand(x, y, z)
      const atNavel = Math.hypot(x, y - NAVEL[1], z - NAVEL[2]) < 0.018
      if (along > 76 || atNavel || (y < FOOT.height && z > FOOT.toes)) return CELL.finger
      return along > -10 || y < FOOT.height ? CELL.palm : CELL.body
    },
  })
  const fine = (v: number) => whole.positions[v * 3 + 1]! < FOOT.height || hand(...at(whole, v)) > 0
  const others = trianglesWhere(whole, (...corners) => !corners.every(fine)).length / 3
  const keep = Uint8Array.from({ length: vertexCount(whole) }, (_, v) => (fine(v) ? 0 : 1))
  const { mesh } = await simplify(whole, {
    triangles: others + FINE_TRIANGLES,
    keep,
    details: { values: Float32Array.from(fieldNormals(field, whole.positions), (n) => n * 0.4), size: 3 },
  })
  const weights = personWeights(mesh, shape, joints)

  const { origin, scale } = head.shape
  const beneath = (v: number) => {
    const [x, y, z] = at(mesh, v).map((c, k) => ((c - origin[k]!) / scale) * 1000) as [number, number, number]
    return y > -230 && Math.hypot(x, z) < 90 ? -belowNeckLine(x, y, z) : -1000
  }
  const normals = fieldNormals(field, mesh.positions)
  for (let v = 0; v < vertexCount(mesh); v++) {
    // Just under the head's skin, deeper the further it goes on.
    const under = beneath(v)
    const depth = under > -3 ? 0.0005 + clamp(under, 0, OVERLAP) * 0.0002 : 0
    for (let k = 0; k < 3; k++) mesh.positions[v * 3 + k]! -= normals[v * 3 + k]! * depth
  }
  const seen = excerpt(
    mesh.positions,
    trianglesWhere(mesh, (...corners) => corners.some((v) => beneath(v) < OVERLAP)),
  )
  const pick = (values: Float32Array | Float64Array, size: number) =>
    Array.from(seen.source).flatMap((v) => [...values.subarray(v * size, (v + 1) * size)])
  return {
    mesh: seen.mesh,
    normals: Float64Array.from(pick(normals, 3)),
    weights: Float32Array.from(pick(weights, joints.length)),
  }
}

/** Weights for any skin or close cloth on her. The neck is shared out by height alone, on the head as on the body. */
export function personWeights(mesh: Mesh, shape: BodyShape, joints: readonly Joint[]): Float32Array {
  const names = joints.map((joint) => joint.name)
  const weights = heatWeights(mesh, bodyCores(joints, shape.marks), names)
  for (let v = 0; v < vertexCount(mesh); v++) {
    const [x, y, z] = at(mesh, v)
    const share = smoothstep(1.385, 1.425, y) * smoothstep(0.09, 0.06, Math.abs(x))
    if (!share) continue
    const row = weights.subarray(v * names.length, (v + 1) * names.length)
    for (let b = 0; b < row.length; b++) row[b]! *= 1 - share
    for (const [bone, part] of neckShares(y, z)) row[names.indexOf(bone)]! += part * share
  }
  return weights
}

/** Who carries the neck at a height; the chin lies further ahead and belongs to the head much earlier. */
export function neckShares(y: number, z: number): readonly (readonly [string, number])[] {
  const height = y + 0.45 * (z + 0.02)
  const neck = smoothstep(1.375, 1.435, height)
  const middle = smoothstep(1.42, 1.465, height)
  const skull = smoothstep(1.45, 1.5, height)
  return [
    ['spine_05.x', 1 - neck],
    ['neck.x', neck - neck * middle],
    ['subneck_twist_1.x', neck * middle * (1 - skull)],
    ['head.x', neck * middle * skull],
  ]
}

/** Weights for the head's own skin: all the skull's but for the neck. */
export function headWeights(mesh: Mesh, joints: readonly Joint[]): Float32Array {
  return weighed(mesh, joints, ([, y, z]) => neckShares(y, z))
}

/** Weights for hair: it turns with the head, and what reaches the shoulders rather stays with them. */
export function hairWeights(mesh: Mesh, joints: readonly Joint[]): Float32Array {
  return weighed(mesh, joints, ([, y]) => {
    const resting = 0.75 * smoothstep(1.475, 1.36, y)
    return [
      ['head.x', 1 - resting],
      ['spine_05.x', resting],
    ]
  })
}

function weighed(
  mesh: Mesh,
  joints: readonly Joint[],
  shares: (point: readonly [number, number, number]) => readonly (readonly [string, number])[],
): Float32Array {
  const names = joints.map((joint) => joint.name)
  const weights = new Float32Array(vertexCount(mesh) * names.length)
  for (let v = 0; v < vertexCount(mesh); v++)
    for (const [bone, share] of shares(at(mesh, v))) weights[v * names.length + names.indexOf(bone)]! += share
  return weights
}

const at = (mesh: Mesh, v: number) =>
  [mesh.positions[v * 3]!, mesh.positions[v * 3 + 1]!, mesh.positions[v * 3 + 2]!] as const
