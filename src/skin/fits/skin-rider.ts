import { BufferAttribute, type Object3D, SkinnedMesh } from 'three'
import { nameOf } from '../../skeleton/frames'
import { attributeNumbers, hasSkin } from './fitted-geometry'
import type { SkinGrid } from './skin-grid'

/** Cloth may lie exactly on skin. Square metres. */
const CLOSEST = 1e-8

/** Her own skin, from any mesh of the same model: of several meshes of that name the largest. */
export function findBody(mesh: Object3D): SkinnedMesh | null {
  let top = mesh
  while (top.parent) top = top.parent
  let body: SkinnedMesh | null = null
  const sizeOf = ({ geometry }: SkinnedMesh) => geometry.attributes.position.count
  top.traverse((node) => {
    if (!(node instanceof SkinnedMesh) || nameOf(node) !== 'Body' || !hasSkin(node)) return
    if (!body || sizeOf(node) > sizeOf(body)) body = node
  })
  return body
}

/** Has a garment's vertices move with the skin beneath them, as far as asked. */
export class SkinRider {
  private readonly indices: Float32Array
  private readonly weights: Float32Array
  private readonly bodyIndices: Float32Array
  private readonly bodyWeights: Float32Array
  /** For each of the body's bones its place in the garment's skeleton, or -1. */
  private readonly bones: readonly number[]
  private readonly influences = new Map<number, number>()

  constructor(
    private readonly garment: SkinnedMesh,
    body: SkinnedMesh,
  ) {
    this.indices = attributeNumbers(garment.geometry.attributes.skinIndex)
    this.weights = attributeNumbers(garment.geometry.attributes.skinWeight)
    this.bodyIndices = attributeNumbers(body.geometry.attributes.skinIndex)
    this.bodyWeights = attributeNumbers(body.geometry.attributes.skinWeight)
    this.bones = body.skeleton.bones.map((bone) => garment.skeleton.bones.indexOf(bone))
  }

  /**
   * Gives a vertex this share (0 to 1) of the influences of the skin that a search of the grid has just found,
   * nearer skin counting more. Tells whether it could.
   */
  ride(vertex: number, { found, squares }: SkinGrid, count: number, share: number): boolean {
    const { influences, indices, weights } = this
    influences.clear()
    for (let at = vertex * 4; at < vertex * 4 + 4; at++) this.add(indices[at], weights[at] * (1 - share))
    let total = 0
    for (let i = 0; i < count; i++) total += 1 / Math.max(squares[i], CLOSEST)
    for (let i = 0; i < count; i++) {
      const part = share / (Math.max(squares[i], CLOSEST) * total)
      for (let at = found[i] * 4; at < found[i] * 4 + 4; at++)
        this.add(this.bones[this.bodyIndices[at]], this.bodyWeights[at] * part)
    }
    const strongest = [...influences].sort(([, a], [, b]) => b - a).slice(0, 4)
    const sum = strongest.reduce((all, [, weight]) => all + weight, 0)
    if (sum <= 0) return false
    for (let slot = 0; slot < 4; slot++) {
      const [bone, weight] = strongest[slot] ?? [0, 0]
      indices[vertex * 4 + slot] = bone
      weights[vertex * 4 + slot] = weight / sum
    }
    return true
  }

  apply(): void {
    this.garment.geometry
      .setAttribute('skinIndex', new BufferAttribute(Uint16Array.from(this.indices), 4))
      .setAttribute('skinWeight', new BufferAttribute(this.weights, 4))
  }

  private add(bone: number, weight: number): void {
    if (bone >= 0 && weight > 0) this.influences.set(bone, (this.influences.get(bone) ?? 0) + weight)
  }
}
