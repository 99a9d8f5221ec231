/*
 * Tests the mending of a square of two triangles with one bad number in it, and that a sound
 * square keeps its numbers.
 */
import { BufferGeometry, Float32BufferAttribute, Mesh } from 'three'
import { expect, it, vi } from 'vitest'
import { mendMesh } from './mend-mesh'

it('brings a broken vertex back to its neighbours, and leaves a sound mesh alone', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const square = [0, 1, 0, 1, 1, 0, 1, 2, 0, 0, 2, 0]
  const meshOf = (places: number[]) => {
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(places, 3))
    return new Mesh(geometry.setIndex([0, 1, 2, 0, 2, 3]))
  }
  for (const wrong of [Number.NaN, 1e6]) {
    // Spoils the y of the second vertex, which then takes the place of the first, the first sound
    // corner of its triangle.
    const mesh = meshOf(square.with(4, wrong))
    mendMesh(mesh)
    expect([...mesh.geometry.attributes.position.array]).toEqual([0, 1, 0, 0, 1, 0, 1, 2, 0, 0, 2, 0])
  }
  const sound = meshOf(square)
  mendMesh(sound)
  expect([...sound.geometry.attributes.position.array]).toEqual(square)
  // One warning for each broken mesh, and none for the sound one.
  expect(warn).toHaveBeenCalledTimes(2)
})
