/*
 * Pins down the arithmetic that decides which rectangle of her picture the screen shows: a free
 * area, a waist-up card, a head that moves away, pinch and pan, a close-up and a photo. Rectangles
 * are in logical pixels or in fractions of the screen or frame, depending on the function. The
 * stateful helpers, ArmRoom and HeadFollow, are stepped through simulated frames whose clock must
 * run on from one stretch to the next.
 */
import { describe, expect, it } from 'vitest'
import { closeupView } from './closeup-view'
import { frameCast } from './compositor'
import { findFigure, keepCrop, panned, WHOLE, zoomedIn } from './crop'
import type { Rect } from './glide'
import { HeadFollow } from './head-follow'
import { areaView, readArea } from './stage-area'
import { ArmRoom, bustInArea, bustView } from './waist-up'

const rounded = ({ x, y, w, h }: Rect) => [x, y, w, h].map((side) => Math.round(side * 10) / 10)
const rect = (x: number, y: number, w: number, h: number): Rect => ({ x, y, w, h })

describe('her part of the stage', () => {
  const image = { width: 1000, height: 2000 }
  const all = rect(0, 0, 1000, 2000)

  it('shrinks her just enough, with her feet on its floor', () => {
    // The area ends at pixel 500 across and 1000 down, and 30 pixels stay clear at its edges. Her
    // 1800 units of height get 940 pixels, a scale of 0.522, so the view is 1000 / 0.522 = 1914.9
    // wide. Her right side at 700 lands on pixel 470.
    const view = areaView(all, rect(0, 0, 0.5, 0.5), rect(300, 100, 400, 1800), image)
    expect(rounded(view)).toEqual([-200, 42.6, 1914.9, 3829.8])
    expect(((1900 - view.y) * image.width) / view.w).toBeCloseTo(970)
  })

  it('leaves her where she already fits, and never enlarges her', () => {
    expect(areaView(all, rect(0, 0, 1, 0.97), rect(400, 900, 200, 900), image)).toBe(all)
  })

  // An area reaching past the screen is cut to it: from -1 with width 3 it ends at 2, which leaves
  // 0 to 1.
  it.each([
    [rect(0, 0, 1, 1), null],
    [rect(0.2, 0.2, 0, 0.5), null],
    [rect(0.2, Number.NaN, 0.5, 0.5), null],
    [rect(-1, 0.1, 3, 0.5), rect(0, 0.1, 1, 0.5)],
  ])('reads %o', (asked, area) => {
    expect(readArea(asked)).toEqual(area)
  })
})

describe('waist-up', () => {
  const layout = { bounds: [400, 100, 300, 1000], faceBounds: [480, 110, 140, 140] } as const

  it('puts her chin on the line of the card', () => {
    const view = bustView(layout, { width: 500, height: 500 }, 0.5)!
    expect(rounded(view)).toEqual([380, 82, 340, 340])
    // The card is half the screen each way, so the whole view is 340 / 0.5 = 680 wide and starts
    // at 380 - 0.25 * 680 = 210.
    const stage = bustInArea(view, rect(0.25, 0.5, 0.5, 0.5))
    expect(rounded(stage)).toEqual([210, -258, 680, 680])
  })

  it('keeps her shoulders in a narrow card, and shows all of a figure on four legs', () => {
    expect(bustView(layout, { width: 100, height: 500 }, 0)!.w).toBeCloseTo(1.08 * 300)
    expect(bustView({ ...layout, bounds: [300, 500, 500, 600] }, { width: 500, height: 500 }, 0.5)).toBeNull()
  })
})

it('a waist-up view steps back for a hand that a clip raises, and comes closer again', () => {
  const room = new ArmRoom()
  const view = rect(100, 0, 300, 600)
  const raised = { left: 40, right: 380, top: 0, bottom: 900, crown: 10, seconds: 0.5 }
  const settle = (ahead: readonly (typeof raised)[], from: number) => {
    let shown = view
    for (let now = from; now < from + 2000; now += 16) shown = room.widen(view, ahead, 0.4, now)
    return shown
  }
  const wide = settle([raised], 0)
  expect(wide.x).toBeLessThan(35)
  // Her right hand at 380 already fits, so that edge stays and the room is added on the left.
  expect(wide.x + wide.w).toBeCloseTo(400)
  expect(wide.w / wide.h).toBeCloseTo(0.5)
  // Her chin stays on its line.
  expect((240 - wide.y) / wide.h).toBeCloseTo(0.4)
  expect(settle([], 2000)).toEqual(view)
  expect(room.easing).toBe(false)
})

it('follows her head into the part of the screen that is free, and goes back with her', () => {
  const follow = new HeadFollow()
  const view = rect(0, 0, 1000, 2000)
  const free = rect(0, 100, 500, 500)
  const head = (top: number) => ({ left: 450, right: 550, top, bottom: top + 100 })
  const settle = (top: number, from: number) => {
    let shown = view
    for (let now = from; now < from + 3000; now += 16) {
      shown = follow.keepHeadIn(view, head(top), 500, free, now)
    }
    return shown
  }
  expect(settle(400, 0)).toBe(view)
  const seated = settle(1500, 3000)
  // Half a pixel per unit puts her head at 750 to 800, while the free part ends at 600 less 10 of
  // air. The view moves 210 pixels, or 420 units, and her chin comes to 590.
  expect((1600 - seated.y) / 2).toBeCloseTo(590)
  expect(follow.easing).toBe(false)
  // Identity matters here: once the offset is back at zero, the given view itself is returned.
  expect(settle(400, 6000)).toBe(view)
})

it('leaves a view where it has brought it, once somebody takes that in hand', () => {
  const follow = new HeadFollow()
  const seated = { left: 450, right: 550, top: 1500, bottom: 1600 }
  const free = rect(0, 100, 500, 500)
  const shown = follow.keepHeadIn(rect(0, 0, 1000, 2000), seated, 500, free, 0)
  expect(follow.isAway).toBe(true)
  follow.handOver()
  // Handing over clears the offset; if it stayed, it would be added again to a view that already
  // contains it.
  expect(follow.keepHeadIn(shown, seated, 500, free, 16).y).toBeCloseTo(shown.y)
})

it('has her in a new view from its first frame on, and as high as if she stood', () => {
  const view = rect(0, 0, 1000, 2000)
  const free = rect(0, 0, 500, 1000)
  const seated = { left: 250, right: 350, top: 1500, bottom: 1600 }
  const shown = new HeadFollow().keepHeadIn(view, seated, 500, free, 0, { x: 200, y: -1300 })
  // The way home alone brings her head to pixels 100 to 150, inside the free part, so no further
  // push is added.
  expect([shown.x, shown.y]).toEqual([-200, 1300])
})

describe('a zoom', () => {
  it('keeps the point between the fingers, and stops at its limits', () => {
    // The held point keeps its place: 0.125 + 0.25 * 0.5 = 0.25 across, and 0.375 + 0.75 * 0.5 =
    // 0.75 down.
    const closer = zoomedIn(WHOLE, 2, 0.25, 0.75)
    expect(closer).toEqual(rect(0.125, 0.375, 0.5, 0.5))
    expect(zoomedIn(closer, 100, 0.5, 0.5).w).toBe(1 / 8)
    expect(keepCrop(zoomedIn(closer, 0.5, 0.5, 0.5))).toBeNull()
  })

  it("pans until the frame's edge is in the middle of the screen", () => {
    const close = rect(0.3, 0.3, 0.25, 0.25)
    // A crop 0.25 wide stops at -0.125, where its middle lies on the frame's edge at 0.
    expect(keepCrop(panned(close, 9, -9))).toEqual(rect(-0.125, 0.875, 0.25, 0.25))
  })

  it('is brought back to her where it shows nothing of her', () => {
    const her = [
      { x: 0.5, y: 0.1 },
      { x: 0.5, y: 0.5 },
      { x: 0.5, y: 0.9 },
    ]
    const flesh = { x: 0.05, y: 0.02 }
    const beside = rect(0.7, 0.4, 0.1, 0.15)
    const found = findFigure(beside, her, flesh)
    expect(found.x).toBeLessThan(0.5)
    expect(found.x + found.w).toBeGreaterThan(0.5)
    // HeldView.find compares by identity, so a copy would start a new glide though she is in view.
    expect(findFigure(found, her, flesh)).toBe(found)
  })
})

it('a close-up leaves room for her hair, also where she lies', () => {
  const picture = { width: 1000, height: 1000 }
  const upright = closeupView([400, 100, 100, 100], { x: 450, y: 60 }, picture)
  expect(upright.y).toBeLessThan(54)
  expect(upright.x + upright.w / 2).toBeCloseTo(450)
  const lying = closeupView([400, 100, 100, 100], { x: 560, y: 150 }, picture)
  expect(lying.x + lying.w).toBeGreaterThan(566)
})

it('the camera of a photo never leaves the stage that the cast stands on', () => {
  const photo = { width: 1080, height: 1350 }
  expect(frameCast([rect(0, 0, 720, 900)], { width: 720, height: 900 }, photo)).toEqual(rect(0, 0, 720, 900))
  // The photo's shape is 0.8, so a stage 600 wide gives a height of 750, and the spare 150 is
  // split evenly above and below.
  expect(frameCast([rect(0, 0, 600, 900)], { width: 600, height: 900 }, photo)).toEqual(rect(0, 75, 600, 750))
})
