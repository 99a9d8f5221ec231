import { Bone, Group, PerspectiveCamera } from 'three'
import { expect, it } from 'vitest'
import { SeenMotion } from './seen-motion'

/** A metre is 100 points high on this window. */
const WINDOW = { width: 100, height: 200 }

/** Whether she is slow after each picture, for a hand that goes so many metres between two. */
function watch(steps: readonly number[], interval: number, turn = 0): boolean[] {
  const hand = new Bone()
  const model = new Group().add(hand)
  const camera = new PerspectiveCamera(90, 0.5)
  camera.position.z = 1
  const seen = new SeenMotion()
  return steps.map((step, frame) => {
    hand.position.x += step
    camera.rotation.y += turn
    model.updateMatrixWorld()
    camera.updateMatrixWorld()
    seen.see(model, camera, 1000 + frame * interval, WINDOW)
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

it('sees the camera turn about her', () => {
  expect(watch([0, 0, 0, 0], 1000 / 60, 0.05).at(-1)).toBe(false)
})
