import { BufferGeometry, Float32BufferAttribute, Mesh, PerspectiveCamera, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { gestureRate } from './gesture-rate'

/** A chest that a breath takes forward by 2 cm, so far before the camera. */
function breathing(away: number) {
  const geometry = new BufferGeometry()
  geometry.morphAttributes.position = [new Float32BufferAttribute([0, 0, 0.02], 3)]
  const camera = new PerspectiveCamera(30, 0.5)
  camera.position.z = away
  const mesh = new Mesh(geometry)
  const channels = new Map(['bodyBreath', 'shrug'].map((name) => [name, [{ mesh, index: 0 }]]))
  return { camera, channels, headCenter: new Vector3() }
}

it('asks for a picture as often as somebody would see a step between two', () => {
  const rate = (away: number, to: number, shrug = 0) =>
    gestureRate(breathing(away), { bodyBreath: 0.5 }, { bodyBreath: to, shrug, unknown: 1 }, 0.1, 700)
  const calm = rate(3.6, 0.55)
  // A millimetre in a tenth of a second, of which 0.36 points are seen.
  expect(calm).toBeCloseTo((3 * 0.363) / 0.1, 1)
  expect(rate(3.6, 0.4)).toBeCloseTo(2 * calm)
  expect(rate(3.6, 0.55, 0.05)).toBeCloseTo(2 * calm)
  expect(rate(0.9, 0.55)).toBeCloseTo(4 * calm)
  expect(rate(3.6, 0.5)).toBe(0)
})
