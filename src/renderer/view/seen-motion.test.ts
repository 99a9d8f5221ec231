import { Bone, Group, PerspectiveCamera, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { SeenMotion } from './seen-motion'

/** Of a window where she is a hundred points a metre; points. */
const [WIDE, HIGH] = [100, 200]

/**
 * Whether she is slow after each picture, for a hand that goes so many metres between two; or else a fold of her skirt, or
 * the camera turns by so much (radians).
 */
function watch(steps: readonly number[], interval: number, { turn = 0, folds = false } = {}): boolean[] {
  const hand = new Bone()
  const model = new Group().add(hand)
  const fold = new Vector3()
  const clearance = { forEachFold: (visit: (at: Vector3) => void) => visit(fold) }
  const camera = new PerspectiveCamera(90, 0.5)
  camera.position.z = 1
  const seen = new SeenMotion()
  return steps.map((step, frame) => {
    const moving = folds ? fold : hand.position
    moving.x += step
    camera.rotation.y += turn
    model.updateMatrixWorld()
    camera.updateMatrixWorld()
    seen.see({ model, camera, clearance } as never, 1000 + frame * interval, WIDE, HIGH)
    return seen.isSlow
  })
}

it('is slow from the second picture on between which nothing went further than a point for each display frame', () => {
  const [still, slow, fast] = [0, 0.009, 0.02]
  expect(watch([still, slow, slow, fast, slow, slow], 1000 / 60)).toEqual([
    false,
    true,
    true,
    false,
    false,
    true,
  ])
  // The same speeds at half the rate.
  expect(watch([still, 2 * slow, 2 * slow, 2 * fast], 1000 / 30)).toEqual([false, true, true, false])
})

it('shows the start of a gesture in time: a hand that speeds up is slow no more before it is fast', () => {
  expect(watch([0, 0.002, 0.002, 0.006, 0.01], 1000 / 60)).toEqual([false, true, true, true, false])
})

it('sees her skirt swing on, and the camera turn about her', () => {
  expect(watch([0, 0, 0, 0.02], 1000 / 60, { folds: true })).toEqual([false, true, true, false])
  expect(watch([0, 0, 0, 0], 1000 / 60, { turn: 0.05 }).at(-1)).toBe(false)
})
