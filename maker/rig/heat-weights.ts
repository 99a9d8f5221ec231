import { clamp } from '../forms/curve'
import { add, distance, dot, pointAt, sub, type Vec3 } from '../forms/vec3'
import { type Mesh, vertexCount } from '../mesh/mesh'
import { type Joint, jointIndex } from './skeleton'

/** A line inside the body from which a bone carries the flesh around it. A bone may have several. */
export interface Core {
  readonly bone: string
  readonly from: Vec3
  readonly to: Vec3
  /** How thick the bone's own part is there, metres: flesh within counts as lying on the line. */
  readonly radius?: number
}

/** The nearest a core counts, so that flesh right on it still lets go of it at the joints. */
const LEAST_DISTANCE = 0.006 // metres
const ROUNDS = 400

/**
 * How much each bone carries each vertex (rows of one number a joint, which sum to 1): every bone warms the
 * skin nearest to it, and the warmth spreads along the skin. Joints so bend over a stretch as wide as the limb
 * is thick.
 */
export function heatWeights(mesh: Mesh, cores: readonly Core[], joints: readonly Joint[]): Float32Array {
  const count = vertexCount(mesh)
  const carriers = cores.map(({ bone }) => jointIndex(joints, bone))
  const owner = new Int32Array(count)
  const heat = new Float64Array(count)
  for (let i = 0; i < count; i++) {
    const point = pointAt(mesh.positions, i)
    let nearest = Number.POSITIVE_INFINITY
    for (const [k, core] of cores.entries()) {
      const away = coreDistance(core, point)
      if (away >= nearest) continue
      nearest = away
      owner[i] = carriers[k]
    }
    heat[i] = 1 / Math.max(nearest, LEAST_DISTANCE) ** 2
  }
  const spread = new SkinHeat(mesh, heat)
  const weights = new Float32Array(count * joints.length)
  for (const bone of new Set(owner)) {
    const warmth = spread.from(owner, bone)
    for (let i = 0; i < count; i++) weights[i * joints.length + bone] = clamp(warmth[i])
  }
  for (let i = 0; i < count; i++) {
    const row = weights.subarray(i * joints.length, (i + 1) * joints.length)
    const sum = row.reduce((a, b) => a + b)
    for (let b = 0; b < row.length; b++) row[b] /= sum
  }
  return weights
}

function coreDistance({ from, to, radius = 0 }: Core, point: Vec3): number {
  const axis = sub(to, from)
  const t = clamp(dot(sub(point, from), axis) / (dot(axis, axis) || 1))
  return distance(point, add(from, axis, t)) - radius
}

/** Steady heat on a skin that each vertex loses at its own rate: (heat - Laplacian) w = heat where it is warmed. */
class SkinHeat {
  readonly #heat: Float64Array
  readonly #area: Float64Array
  readonly #diagonal: Float64Array
  readonly #edges: Int32Array
  readonly #pull: Float64Array

  constructor(mesh: Mesh, heat: Float64Array) {
    const count = vertexCount(mesh)
    this.#heat = heat
    this.#area = new Float64Array(count)
    const pulls = new Map<number, number>()
    for (let t = 0; t < mesh.triangles.length; t += 3) {
      const corners = [0, 1, 2].map((k) => mesh.triangles[t + k])
      const points = corners.map((v) => pointAt(mesh.positions, v))
      const sides = [0, 1, 2].map((k) => distance(points[(k + 1) % 3], points[(k + 2) % 3]))
      const half = (sides[0] + sides[1] + sides[2]) / 2
      const area = Math.sqrt(
        Math.max(1e-16, half * (half - sides[0]) * (half - sides[1]) * (half - sides[2])),
      )
      corners.forEach((vertex, k) => {
        this.#area[vertex] += area / 3
        const [a, b] = [corners[(k + 1) % 3], corners[(k + 2) % 3]]
        const squares = sides.map((side) => side * side)
        const opposite = squares[(k + 1) % 3] + squares[(k + 2) % 3] - squares[k]
        const key = Math.min(a, b) * count + Math.max(a, b)
        pulls.set(key, (pulls.get(key) ?? 0) + opposite / (8 * area))
      })
    }
    this.#edges = Int32Array.from([...pulls.keys()].flatMap((key) => [Math.floor(key / count), key % count]))
    // Very blunt triangles pull the wrong way; they may not.
    this.#pull = Float64Array.from(pulls.values(), (pull) => Math.max(pull, 1e-4))
    this.#diagonal = Float64Array.from(this.#area, (area, i) => area * heat[i])
    this.#pull.forEach((pull, e) => {
      this.#diagonal[this.#edges[e * 2]] += pull
      this.#diagonal[this.#edges[e * 2 + 1]] += pull
    })
  }

  /** The warmth everywhere when only the vertices owned by `bone` are warmed (conjugate gradients). */
  from(owner: Int32Array, bone: number): Float64Array {
    const warmth = Float64Array.from(owner, (o) => (o === bone ? 1 : 0))
    const rest = this.#times(warmth)
    for (let i = 0; i < rest.length; i++)
      rest[i] = (owner[i] === bone ? this.#area[i] * this.#heat[i] : 0) - rest[i]
    const step = rest.map((v, i) => v / this.#diagonal[i])
    let energy = this.#energy(rest)
    const enough = energy * 1e-10
    for (let round = 0; round < ROUNDS && energy > enough; round++) {
      const change = this.#times(step)
      let along = 0
      for (let i = 0; i < step.length; i++) along += step[i] * change[i]
      const length = energy / along
      for (let i = 0; i < step.length; i++) {
        warmth[i] += length * step[i]
        rest[i] -= length * change[i]
      }
      const before = energy
      energy = this.#energy(rest)
      for (let i = 0; i < step.length; i++)
        step[i] = rest[i] / this.#diagonal[i] + (energy / before) * step[i]
    }
    return warmth
  }

  #energy(rest: Float64Array): number {
    let sum = 0
    for (let i = 0; i < rest.length; i++) sum += (rest[i] * rest[i]) / this.#diagonal[i]
    return sum
  }

  #times(values: Float64Array): Float64Array {
    const result = values.map((v, i) => v * this.#diagonal[i])
    for (let e = 0; e < this.#pull.length; e++) {
      const [a, b] = [this.#edges[e * 2], this.#edges[e * 2 + 1]]
      result[a] -= this.#pull[e] * values[b]
      result[b] -= this.#pull[e] * values[a]
    }
    return result
  }
}
