/*
 * Walks planned ways of the picture in steps of a 60th of a second. Each box must lie inside the
 * picture at its own moment, the width may turn from opening to closing but not back again, and no
 * step may jump. The way has to begin exactly at the first picture and end exactly at the last.
 */
import { expect, it } from 'vitest'
import type { Rect } from './glide'
import { pictureAt, planPicture } from './way-picture'

const FRAME = 1000 / 60
const rect = (x: number, y: number, w: number, h: number): Rect => ({ x, y, w, h })
const standing = rect(0, 0, 400, 800)
const upright = rect(100, 30, 200, 740)

it.each([
  [
    'arms that swing up',
    rect(0, -100, 500, 1000),
    [upright, rect(-100, 30, 600, 740), rect(-150, 30, 700, 740)],
  ],
  [
    'two wide moments',
    standing,
    [upright, rect(-50, 200, 500, 570), upright, rect(-40, 200, 490, 570), upright],
  ],
  ['a way to lie down', rect(-200, -400, 800, 1600), [rect(60, 200, 300, 570), rect(-100, 500, 500, 270)]],
  ['a step aside', standing, [rect(20, 30, 200, 740), rect(-90, 30, 260, 740), upright]],
])('holds %s, opens once at most, closes in once at most, and never jumps', (_, to, boxes) => {
  // Puts the boxes 500 ms apart, as planPicture spaces them: three boxes give 2000 ms and moments
  // at 500, 1000 and 1500.
  const duration = 500 * (boxes.length + 1)
  const way = planPicture(standing, to, boxes, duration)
  for (const [i, box] of boxes.entries()) {
    const { x, y, w, h } = pictureAt(way, to, 500 * (i + 1))
    expect(Math.min(box.x - x, box.y - y, x + w - box.x - box.w, y + h - box.y - box.h)).toBeGreaterThan(0)
  }
  let last = pictureAt(way, to, 0)
  expect(last).toEqual(standing)
  let turns = 0
  let opens = true
  for (let time = 0; time <= way.ends; time += FRAME) {
    const next = pictureAt(way, to, time)
    const grows = next.w - last.w
    expect(Math.max(Math.abs(grows), Math.abs(next.x - last.x))).toBeLessThan(0.04 * last.w)
    // Changes up to 0.01 count as standing still. `opens` starts true, so a way that only closes
    // in has one turn already.
    if (Math.abs(grows) > 0.01 && grows > 0 !== opens) {
      opens = !opens
      turns++
    }
    last = next
  }
  expect(turns).toBeLessThan(2)
  expect(pictureAt(way, to, way.ends)).toEqual(to)
})
