import type { Mesh } from 'three'
import { attributeNumbers, moveVertices } from './fitted-geometry'

/**
 * Moves a garment's vertices out along their normals, by metres that depend on where they were modelled.
 * Unlike a hole in the skin it leaves her whole where a motion lifts the hem. Once per geometry: one that is
 * marked, by this or by whoever made it, fits.
 */
export function easeGarment(mesh: Mesh, easeAt: (x: number, y: number, z: number) => number): void {
  const { attributes, userData } = mesh.geometry
  const { position, normal } = attributes
  if (!position?.count || !normal || userData.avatarGarmentFit) return
  const places = attributeNumbers(position)
  let vertices = 0
  for (let i = 0; i < position.count; i++) {
    const at = i * 3
    const ease = easeAt(places[at], places[at + 1], places[at + 2])
    if (ease === 0) continue
    places[at] += ease * normal.getX(i)
    places[at + 1] += ease * normal.getY(i)
    places[at + 2] += ease * normal.getZ(i)
    vertices++
  }
  moveVertices(mesh, places)
  userData.avatarGarmentFit = { version: 1, vertices }
}
