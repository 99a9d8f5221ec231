/*
 * Leans a two-joint figure, lets its one hanging bone swing, and checks the angle at which that
 * bone ends up. Postures built from a lean go through `settled` for the resting place or `trail`
 * for the motion on the way, and the resulting turns are read back as degrees. The last cases
 * compare that resting turn with the one `hangStill` gives directly.
 */
import { MathUtils, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { hangStill } from '../../src/motion/hanging'
import type { Baked } from './bake'
import { figureOf, type Posture, type Sway } from './puppet'
import { settled, trail } from './trail'

/** A lock that lies on a chest. */
const figure = (more: Partial<Sway> = {}) =>
  figureOf(
    [
      { name: 'chest', parent: null, at: [0, 1, 0] },
      { name: 'lock', parent: 'chest', at: [0, 1.4, 0.1] },
    ],
    {
      lock: {
        joints: ['lock'],
        tip: [0, 1.2, 0.1],
        sway: { rate: 0.5, damping: 1.3, weight: 1, limit: 130, off: [0, 0, 1], ...more },
      },
    },
  )
const FIGURE = figure()

/** Bent forwards by so many degrees. */
const bent = (degrees: number): Posture => {
  // Both joints get the same turn, so the lock starts out carried stiffly by the chest; unswung,
  // it would be off plumb by the whole lean.
  const turn = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), MathUtils.degToRad(degrees))
  const at = FIGURE.rest.map(([x, y, z]) => new Vector3(x, y, z))
  return { at, turn: [turn, turn.clone()], swell: [1, 1], standing: {} }
}

/** How far from straight down the lock hangs, degrees. */
const offPlumb = ({ turn }: Posture) =>
  MathUtils.radToDeg(new Vector3(0, -1, 0).applyQuaternion(turn[1]!).angleTo(new Vector3(0, -1, 0)))

test.each([
  ['upright it lies as it was combed', 0, 0],
  ['it hangs off a chest that bends over it', 70, 0],
  ['it rests on a chest that leans back', -40, 40],
])('%s', (_, lean, expected) => {
  const still = offPlumb(settled(FIGURE, bent(lean)))
  // The angle has no sign: leaning back by -40 and staying on the chest reads as 40.
  expect(Math.abs(still - expected)).toBeLessThan(14)
})

test('it comes late when she bows, and hangs still before she begins', () => {
  const frames = [0, 20, 40, 60, 60, 60].map(bent)
  const { frames: shown }: Baked = trail(FIGURE, { fps: 30, frames }, false)
  expect(offPlumb(shown[0]!)).toBeLessThan(1)
  expect(shown).toHaveLength(frames.length)
  // Frame 3 is the first at 60 degrees, only 0.1 s after the bow starts at 30 fps.
  const [late, settledIn] = [offPlumb(shown[3]!), offPlumb(settled(FIGURE, bent(60)))]
  expect(late).toBeGreaterThan(settledIn + 10)
})

test('on a shoulder it lies until she leans far enough for it to slip', () => {
  const caught = figure({ slips: { joint: 'chest', from: 20, to: 40 } })
  expect(offPlumb(settled(caught, bent(18)))).toBeCloseTo(18, 0)
  expect(offPlumb(settled(caught, bent(60)))).toBeLessThan(14)
})

test('like a curtain, a lock turns outwards on its way off her neck', () => {
  const curtain = figure({ opens: 60 })
  const opened = (lean: number) => {
    const { turn } = settled(curtain, bent(lean))
    // Bending forwards turns about x and leaves this axis alone, so only an outward turn shows
    // here.
    return MathUtils.radToDeg(Math.asin(new Vector3(1, 0, 0).applyQuaternion(turn[1]!).z))
  }
  expect(opened(0)).toBeCloseTo(0, 0)
  expect(opened(80)).toBeGreaterThan(50)
})

test.each([-60, 15, 50, 110])(
  'hair that the page hangs lies where it comes to rest, leaning by %s',
  (lean) => {
    const hair = { rate: 0.5, weight: 1, limit: 130, off: [0, 0, 1], opens: 60 } as const
    const slips = { joint: 'chest', from: 20, to: 40 }
    const { at, turn } = settled(figure({ ...hair, slips }), bent(lean))
    const chest = turn[0]!
    // The bone is tip minus joint: 1.2 - 1.4 = -0.2 in y.
    const hung = hangStill({ ...hair, slips, bone: [0, -0.2, 0] }, chest, chest, at[1]!.y)
    // Compares whole turns, so a twist about the lock's length counts too.
    expect(MathUtils.radToDeg(hung.angleTo(turn[1]!))).toBeLessThan(1)
  },
)
