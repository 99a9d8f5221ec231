import { BufferGeometry, Float32BufferAttribute, Mesh, PlaneGeometry } from 'three'
import type { GLTF } from 'three/addons/loaders/GLTFLoader.js'
import { expect, it } from 'vitest'
import { readShadowShapes, shadowShapeOf } from './shadow-shapes'
import { drawUncovered } from './uncovered-triangles'

/** A sheet with 8 triangles between 9 vertices, and two of its corners' triangles as its shadow's shape. */
async function sheet() {
  const mesh = new Mesh(new PlaneGeometry(2, 2, 2, 2))
  const shape = new BufferGeometry().setIndex([0, 6, 2, 6, 8, 2])
  shape.setAttribute('position', mesh.geometry.attributes.position)
  const json = {
    meshes: [
      { name: 'Sheet', primitives: [] },
      { name: 'Sheet_Shadow', primitives: [], extras: { avatarShadowOf: 'Sheet' } },
    ],
  }
  const associations = new Map([[mesh, { meshes: 0 }]])
  await readShadowShapes({
    parser: { json, associations, loadGeometries: async () => [shape] },
  } as never as GLTF)
  return mesh
}

/** How many triangles the mesh's shadow is drawn with; afterwards the mesh must have its own again. */
function drawnInShadow(mesh: Mesh): number {
  const { geometry } = mesh
  const { index, drawRange } = geometry
  // A copy, because the hook changes the count in this same object.
  const range = { ...drawRange }
  // The hooks read just the fifth argument, the geometry.
  const pass = [null, null, null, null, geometry, null, null] as unknown as Parameters<Mesh['onBeforeShadow']>
  mesh.onBeforeShadow(...pass)
  // An untouched range counts to infinity, so the index bounds it: 6 / 3 = 2 triangles.
  const drawn = Math.min(geometry.index!.count, geometry.drawRange.count) / 3
  mesh.onAfterShadow(...pass)
  expect(geometry.index).toBe(index)
  expect(geometry.drawRange).toEqual(range)
  return drawn
}

it('draws a shadow with the shape made for it, without what her clothes cover', async () => {
  const mesh = await sheet()
  expect(drawnInShadow(mesh)).toBe(2)
  // Both triangles have a corner at x = 1, beyond 0.5, so neither is covered whole.
  const lowerHalf = { min: [-2, -2, -1], max: [0.5, 2, 1] } as const
  drawUncovered([lowerHalf], shadowShapeOf(mesh)!)
  expect(drawnInShadow(mesh)).toBe(2)
  drawUncovered([{ ...lowerHalf, max: [2, 2, 1] }], shadowShapeOf(mesh)!)
  expect(drawnInShadow(mesh)).toBe(0)
})

it('draws it with the mesh itself once that has other vertices', async () => {
  const mesh = await sheet()
  // Twelve vertices against the shape's nine: the hook leaves the sheet's own 24 indices in place.
  mesh.geometry.setAttribute('position', new Float32BufferAttribute(new Float32Array(3 * 12), 3))
  expect(drawnInShadow(mesh)).toBe(8)
})
