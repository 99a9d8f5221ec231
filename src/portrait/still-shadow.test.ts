/*
 * Checks when a shadow counts as out of date, using a made-up character with one joint, one fold
 * and one light. Each case lets the shadow be drawn, changes something and asks again, with times
 * passed in by hand.
 */
import { Bone, DirectionalLight, Group, Vector3, WebGLRenderTarget } from 'three'
import { expect, it } from 'vitest'
import { StillShadow } from './still-shadow'

function resting() {
  const joint = new Bone()
  const fold = new Vector3(0, 0.5, 0)
  const light = new DirectionalLight()
  light.shadow.map = new WebGLRenderTarget()
  const avatar = {
    model: new Group().add(joint),
    options: { selection: {} },
    clearance: { forEachFold: (visit: (at: Vector3) => void) => visit(fold) },
  }
  const shadow = new StillShadow(avatar as never)
  // Joints are read through their world matrices, so without this update a turned joint would seem
  // unmoved.
  const isStale = (now: number) => {
    avatar.model.updateMatrixWorld(true)
    return shadow.isStale(light, now)
  }
  return { joint, fold, light, avatar, isStale }
}

type Resting = ReturnType<typeof resting>

it.each<[string, (her: Resting) => unknown]>([
  ['a joint only turns', ({ joint }) => joint.rotateX(0.05)],
  ['a fold of her skirt falls', ({ fold }) => fold.setY(0.497)],
  ['the light goes round her', ({ light }) => light.position.setX(0.01)],
  ['she wears something else', ({ avatar }) => Object.assign(avatar.options, { selection: {} })],
  ['its map was lost', ({ light }) => Object.assign(light.shadow, { map: null })],
])('stays while she rests, and is drawn anew when %s', (_, change) => {
  const her = resting()
  expect([0, 16, 33].map(her.isStale)).toEqual([true, false, false])
  change(her)
  // Only 50 ms after the drawing at 0, under the limit of 200, so the change alone must bring this
  // answer.
  expect(her.isStale(50)).toBe(true)
})

it('follows small moves before they add up, and a face that moves without joints', () => {
  const { joint, isStale } = resting()
  isStale(0)
  // Distance counts from the last drawing, not the last frame: 0.8, 1.6, then 2.4 mm passes the
  // limit of 2, and the fourth frame is back at 0.8.
  const drawn = [1, 2, 3, 4].map((frame) => {
    joint.position.x += 0.0008
    return isStale(frame * 16)
  })
  expect(drawn).toEqual([false, false, true, false])
  expect(isStale(300)).toBe(true)
})
