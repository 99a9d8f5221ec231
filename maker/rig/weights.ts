import type { Sculpture } from '../forms/field'
import { type Mesh, neighbours, vertexCount } from '../mesh/mesh'

/** For each vertex four joints (places in the skeleton's list) and how much each carries; the shares sum to 1. */
export interface SkinWeights {
  readonly joints: Uint16Array
  readonly shares: Float32Array
}

/** How fast a form's pull fades with distance: at this many metres further away it is 1/e. */
const FADE = 0.009
/** Smoothing rounds over the net; each spreads a weight by about half an edge. */
const SMOOTHING = 40

/**
 * How much each bone carries each vertex (rows of `bones.length` numbers that sum to 1), from how near the
 * vertex lies to the bone's forms, smoothed over the surface so that joints bend instead of breaking.
 */
export function formWeights(mesh: Mesh, body: Sculpture, bones: readonly string[]): Float32Array {
  const owner = body.forms.map((form) => bones.indexOf(form.bone!))
  const distances = new Float64Array(owner.length)
  const weights = new Float32Array(vertexCount(mesh) * bones.length)
  for (let i = 0; i < vertexCount(mesh); i++) {
    body.formDistances(
      ...(mesh.positions.subarray(i * 3, i * 3 + 3) as unknown as [number, number, number]),
      distances,
    )
    const row = weights.subarray(i * bones.length, (i + 1) * bones.length)
    const nearest = Math.min(...distances)
    distances.forEach((d, form) => {
      const bone = owner[form]
      row[bone] = Math.max(row[bone], Math.exp((nearest - d) / FADE))
    })
    const sum = row.reduce((a, b) => a + b)
    for (let b = 0; b < row.length; b++) row[b] /= sum
  }
  return smoothOver(mesh, weights, bones.length, SMOOTHING)
}

/** Evens out values over the surface: `size` numbers a vertex, each pulled towards its neighbours' mean. */
export function smoothOver(mesh: Mesh, values: Float32Array, size: number, rounds: number): Float32Array {
  const around = neighbours(mesh)
  let [now, next] = [Float32Array.from(values), new Float32Array(values.length)]
  for (let round = 0; round < rounds; round++) {
    around.forEach((ring, i) => {
      for (let b = 0; b < size; b++) {
        let sum = 0
        for (const j of ring) sum += now[j * size + b]
        const own = now[i * size + b]
        next[i * size + b] = ring.length ? 0.35 * own + (0.65 * sum) / ring.length : own
      }
    })
    ;[now, next] = [next, now]
  }
  return now
}

/** Keeps each vertex's four strongest bones out of rows of `size` weights. */
export function strongestFour(weights: Float32Array, size: number): SkinWeights {
  const count = weights.length / size
  const joints = new Uint16Array(count * 4)
  const shares = new Float32Array(count * 4)
  for (let i = 0; i < count; i++) {
    const row = weights.subarray(i * size, (i + 1) * size)
    const best = [...row.keys()].sort((a, b) => row[b] - row[a]).slice(0, 4)
    const sum = best.reduce((total, b) => total + row[b], 0)
    best.forEach((bone, k) => {
      if (row[bone] / sum < 1e-3) return
      joints[i * 4 + k] = bone
      shares[i * 4 + k] = row[bone] / sum
    })
  }
  return { joints, shares: toWhole(shares) }
}

/** Shares in steps of 1/65535, as they are stored, that still sum to exactly 1. */
function toWhole(shares: Float32Array): Float32Array {
  for (let i = 0; i < shares.length; i += 4) {
    let rest = 1
    for (let k = 3; k > 0; k--) {
      shares[i + k] = Math.round(shares[i + k] * 65535) / 65535
      rest -= shares[i + k]
    }
    shares[i] = rest
  }
  return shares
}
