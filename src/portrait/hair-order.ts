import { type Camera, Matrix4, type Mesh, type Object3D, SkinnedMesh, Vector3 } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { withSkinningBatch } from '../skin/skinning-batch'
import { type SweepCache, sweepVertices } from '../skin/sweep-vertices'

/** Steps of depth that triangles are sorted into: under a millimetre for a head of hair. */
const BINS = 512

/** How far the chest may turn against the head (a matrix element) and move (of its distance) before hair that rests on it counts as bent. */
const HAIR_CONTACT_BEND = 0.012
const HAIR_CONTACT_REACH = 0.015

/** For those whose quality level says nothing. */
const USUAL = Object.freeze({ hairSortMs: 65, hairSortTurn: 0.00015, hairBendMs: 400 })

/** The vertex attribute of hair that the torso pushes away. */
const CONTACT = 'avatarHairRest'

const toHead = new Matrix4()
const chest = new Matrix4()
const view = new Matrix4()
const direction = new Vector3()
const point = new Vector3()

/**
 * The order in which a mesh's triangles are drawn: the farthest first, because strands let through what is
 * behind them. Measured once in the head's space; turning her sorts anew, but measures nothing.
 */
export class HairOrder {
  /** When it was sorted last, milliseconds. */
  lastAt = Number.NEGATIVE_INFINITY
  readonly geometry: Mesh['geometry']
  /** The triangles as the model has them. */
  private readonly source: ArrayLike<number>
  private readonly positions: Float32Array
  /** The middle of each triangle in the head's space. */
  private readonly centers: Float32Array
  private readonly z: Float32Array
  private readonly counts = new Uint32Array(BINS)
  private readonly offsets = new Uint32Array(BINS)
  /** Where the camera was, seen from the head, at the last sort. */
  private readonly direction = new Vector3()
  private readonly contact = new Matrix4()
  private measured = false
  private bentAt = Number.NEGATIVE_INFINITY
  private readonly sweep: SweepCache = {}

  constructor(readonly mesh: Mesh) {
    this.geometry = mesh.geometry
    const { index, attributes } = this.geometry
    this.source = index!.array.slice()
    this.positions = new Float32Array(attributes.position.count * 3)
    this.centers = new Float32Array(index!.count)
    this.z = new Float32Array(index!.count / 3)
  }

  /** Sorts the mesh for this camera if it has to be, and answers whether it did. */
  sortHair(
    { bones, renderProfile }: Pick<Avatar3D, 'bones' | 'renderProfile'>,
    camera: Camera,
    now: number,
  ): boolean {
    const {
      hairSortMs = USUAL.hairSortMs,
      hairSortTurn = USUAL.hairSortTurn,
      hairBendMs = USUAL.hairBendMs,
    } = renderProfile
    const head: Object3D = bones.head ?? this.mesh
    toHead.copy(head.matrixWorld).invert()
    const touched = this.geometry.hasAttribute(CONTACT) && bones.chest !== null
    if (touched) chest.multiplyMatrices(toHead, bones.chest!.matrixWorld)
    const bent = touched && now - this.bentAt >= hairBendMs && isBent(chest, this.contact)
    direction.setFromMatrixPosition(camera.matrixWorld).applyMatrix4(toHead).normalize()
    const turned = direction.distanceToSquared(this.direction) >= hairSortTurn
    if (this.measured && (now - this.lastAt < hairSortMs || !(bent || turned))) return false
    if (!this.measured || bent) {
      this.measure()
      this.contact.copy(chest)
      this.bentAt = now
    }
    this.direction.copy(direction)
    this.lastAt = now
    this.sort(view.multiplyMatrices(camera.matrixWorldInverse, head.matrixWorld))
    return true
  }

  /** Finds the triangles' middles where they are drawn. Reads `toHead`. */
  private measure(): void {
    const { mesh, positions, centers, source } = this
    if (mesh instanceof SkinnedMesh) mesh.skeleton.update()
    const matrix = view.multiplyMatrices(toHead, mesh.matrixWorld)
    if (!sweepVertices(mesh, matrix, positions, this.sweep)) {
      withSkinningBatch(mesh, () => {
        for (let vertex = 0, at = 0; at < positions.length; vertex++, at += 3) {
          const { x, y, z } = mesh.getVertexPosition(vertex, point).applyMatrix4(matrix)
          positions[at] = x
          positions[at + 1] = y
          positions[at + 2] = z
        }
      })
    }
    for (let at = 0; at < centers.length; at += 3) {
      const a = source[at] * 3
      const b = source[at + 1] * 3
      const c = source[at + 2] * 3
      for (let k = 0; k < 3; k++)
        centers[at + k] = (positions[a + k] + positions[b + k] + positions[c + k]) / 3
    }
    this.measured = true
  }

  /** Counts the triangles at each depth, and lays them out from the farthest on. */
  private sort({ elements: e }: Matrix4): void {
    const { z, centers, counts, offsets, source } = this
    let lowest = Number.POSITIVE_INFINITY
    let highest = Number.NEGATIVE_INFINITY
    for (let t = 0; t < z.length; t++) {
      const at = t * 3
      // Rounded as `z` keeps it: the farthest triangle would else lie before the first step, and be lost.
      const depth = Math.fround(e[2] * centers[at] + e[6] * centers[at + 1] + e[10] * centers[at + 2])
      z[t] = depth
      if (depth < lowest) lowest = depth
      if (depth > highest) highest = depth
    }
    const scale = (BINS - 1) / Math.max(1e-6, highest - lowest)
    counts.fill(0)
    for (let t = 0; t < z.length; t++) {
      z[t] = Math.min(BINS - 1, Math.floor((z[t] - lowest) * scale))
      counts[z[t]]++
    }
    offsets[0] = 0
    for (let bin = 1; bin < BINS; bin++) offsets[bin] = offsets[bin - 1] + counts[bin - 1]
    const index = this.geometry.index!
    const drawn = index.array
    let changed = false
    for (let t = 0; t < z.length; t++) {
      const to = offsets[z[t]]++ * 3
      for (let k = 0; k < 3; k++) {
        const vertex = source[t * 3 + k]
        changed ||= drawn[to + k] !== vertex
        drawn[to + k] = vertex
      }
    }
    if (changed) index.needsUpdate = true
  }
}

/** Only whole triangles that are drawn at one go have an order of their own. */
export function isSortable({ geometry: { index, groups } }: Mesh): boolean {
  return index !== null && index.count % 3 === 0 && groups.length <= 1
}

function isBent({ elements: now }: Matrix4, { elements: then }: Matrix4): boolean {
  const reach = Math.hypot(now[12], now[13], now[14]) * HAIR_CONTACT_REACH
  return now.some((value, i) => Math.abs(value - then[i]) > (i >= 12 && i < 15 ? reach : HAIR_CONTACT_BEND))
}
