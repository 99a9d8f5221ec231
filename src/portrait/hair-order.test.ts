/*
 * Checks that hair triangles are laid out from the farthest on, that sorting waits for time and
 * turning, and that no triangle gets lost. A helper circles a camera about a head at the origin
 * and passes the clock in, so no real time is needed.
 */
import { BufferGeometry, Float32BufferAttribute, Group, Mesh, PerspectiveCamera } from 'three'
import { expect, it, vi } from 'vitest'
import { noRig } from '../renderer/rig/rig'
import { HairOrder } from './hair-order'

/** Three triangles one behind the other, called by how far ahead of her head they lie. */
function strands() {
  const corners = [0, 1, -1].flatMap((z) => [0, 0, z, 1, 0, z, 0, 1, z])
  const geometry = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(corners, 3))
    .setIndex([0, 1, 2, 3, 4, 5, 6, 7, 8])
  const mesh = new Mesh(geometry)
  // As a layer that moves it would: it has to be asked vertex by vertex.
  const measured = vi.fn(Mesh.prototype.getVertexPosition)
  mesh.getVertexPosition = measured as typeof mesh.getVertexPosition
  const drawn = () => [0, 3, 6].map((at) => geometry.attributes.position.getZ(geometry.index!.getX(at)))
  return { mesh, measured, drawn }
}

/**
 * The profile names no hair settings, so the usual 65 ms and 0.00015 apply.
 */
function seenFrom(order: HairOrder, degrees: number, now: number): boolean {
  const { bones } = noRig()
  bones.head = new Group()
  const camera = new PerspectiveCamera()
  const angle = (degrees * Math.PI) / 180
  camera.position.set(5 * Math.sin(angle), 0, 5 * Math.cos(angle))
  camera.lookAt(0, 0, 0)
  camera.updateMatrixWorld()
  return order.sortHair({ bones, renderProfile: { clothPass: 1 } }, camera, now)
}

it('draws the far strands first from wherever she is seen, and measures them once', () => {
  const { mesh, measured, drawn } = strands()
  const order = new HairOrder(mesh)
  expect(seenFrom(order, 0, 0)).toBe(true)
  expect(drawn()).toEqual([-1, 0, 1])
  // Kept as a number, because the list of calls grows in place.
  const { length } = measured.mock.calls
  // Too soon, and then too little.
  expect(seenFrom(order, 180, 20)).toBe(false)
  // Half a degree moves the unit direction by about 0.0087, squared 0.000076: under the threshold.
  expect(seenFrom(order, 0.5, 1000)).toBe(false)
  expect(seenFrom(order, 180, 1000)).toBe(true)
  expect(drawn()).toEqual([1, 0, -1])
  expect(measured).toHaveBeenCalledTimes(length)
})

it('draws every strand from wherever she is seen', () => {
  const { mesh, drawn } = strands()
  const order = new HairOrder(mesh)
  for (let degrees = 0; degrees < 360; degrees += 7) {
    seenFrom(order, degrees, degrees * 1000)
    // Sorting the answer drops the order, so this fails only if a triangle is missing or doubled.
    expect(drawn().sort()).toEqual([-1, 0, 1])
  }
})
