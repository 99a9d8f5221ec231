/*
 * Drives the stage and a companion controller together on a made-up page clock and checks where
 * she is drawn. Before each test a new stage is placed by a fit and calibrated with a stub
 * character. `send` gives an order and its destination, and `walk` then steps frame by frame,
 * moving on the shared `now` that later calls continue from. Expectations read either her place as
 * shares of the stage or the projected fit in screen pixels.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { CompanionController } from './avatar3d-companion'
import { AvatarStudioStage, type StagedAvatar } from './studio-stage'
import type { StageStep, StageStepOptions } from './walk-on-stage'

const SURFACE = { x: 100, y: 50, width: 1200, height: 800 }
/**
 * Puts image x 200, the middle of both boxes, at screen x 700, halfway between 100 and 1300, so
 * she starts at a share of 0.5.
 */
const FIT = { x: 500, y: 50, scale: 1 }
const LAYOUT = { bounds: [100, 30, 200, 740], faceBounds: [150, 40, 100, 100] } as const
const FRAME = 1000 / 60 // ms

let her: CompanionController
let stage: AvatarStudioStage
let crown: number
let now: number

beforeEach(() => {
  // Not 0, because the stage reads a last step at 0 as no step yet.
  now = 1000
  crown = 30
  her = new CompanionController(() => 0.9)
  stage = new AvatarStudioStage(FIT, LAYOUT, SURFACE)
  stage.calibrate({
    restBounds: { min: { y: 0 }, max: { y: 1.7 } },
    studioDistance: 4,
    // Agrees with the layout: her feet are at 30 + 740 = 770, 740 / 1.7 is about 435 pixels a
    // metre, and 0.85 / 4 is about 0.21.
    studioProjection: () => ({ ground: { x: 200, y: 770 }, pixelsPerUnit: 435, groundDepth: 0.21 }),
    orbit: { yaw: 0, pitch: 0 },
    crownProjection: () => ({ x: 200, y: crown }),
  } as unknown as StagedAvatar)
})

function send(action: string): void {
  // Asked first, since `destination` also notes where she stands as the home that a later `back`
  // returns to.
  const place = stage.destination(action, SURFACE)
  her.command(action)
  her.destination = place
}

/** Lets her walk until she stands, or for so long; gives every step. */
function walk(seconds = 60, options: StageStepOptions = {}): StageStep[] {
  const steps: StageStep[] = []
  for (const end = now + 1000 * seconds; now < end; now += FRAME) {
    steps.push(stage.step(her, now, SURFACE, options))
    // The first steps may pass no time, so they can't end the walk. Breaking here leaves `now`
    // unmoved, and the next walk opens with a step of zero length.
    if (steps.length > 2 && !steps.at(-1)?.walking && Math.abs(stage.facingYaw) < 0.01) break
  }
  return steps
}

/** Against her own stride. */
const fastest = (steps: readonly StageStep[]) => Math.max(...steps.map(({ gaitRate }) => gaitRate))

const foot = () => {
  const { x, y, scale } = stage.project(SURFACE)
  return { x: x + 200 * scale, y: y + 770 * scale }
}

it('stands where she was before the stage had her', () => {
  expect(stage.project(SURFACE)).toMatchObject({ x: 500, scale: 1 })
  expect(stage.project(SURFACE).y).toBeCloseTo(50, 3)
})

describe('a walk', () => {
  it('turns her first, ends at the place, and never outruns her stride', () => {
    send('go-upper-right')
    const start = foot()
    // The first step has no earlier time to measure from, so its stride is zero.
    expect(stage.step(her, now, SURFACE).moving).toBe(false)
    const steps = walk()
    const setsOff = steps.findIndex(({ moving }) => moving)
    // Yaw is negative to the right, and she sets off only once nearly on course.
    expect(steps[setsOff].yaw).toBeLessThan(-1)
    expect(fastest(steps)).toBeLessThan(1.16)
    expect(her.destination).toBeNull()
    expect(Math.hypot(stage.x - 0.96, stage.y - 0.04)).toBeLessThan(0.05)
    expect(foot().x).toBeGreaterThan(start.x + 200)
    expect(stage.size()).toBeLessThan(0.45)
  })

  it('waits under reduced motion, and goes on in steps of a frame after a stall', () => {
    send('go-left')
    walk(1, { reduce: true })
    expect([stage.x, her.destination]).toEqual([0.5, { x: 0.04, y: 0.5 }])
    walk(2)
    const before = stage.x
    // The stage caps a step at `LONGEST_STEP`, so these five seconds don't become one long stride.
    now += 5000
    stage.step(her, now, SURFACE)
    expect(before - stage.x).toBeLessThan(0.02)
  })
})

describe('closer and back', () => {
  it('fills the stage with her face, and lets her return to where she stood', () => {
    send('go-left')
    walk()
    const { x, y } = stage
    send('closer')
    expect(fastest(walk())).toBeLessThan(1.16)
    // A scale of 8 makes her 100 pixel face fill the height of 800; `closer` aims at 0.82 of that,
    // 6.56.
    expect(stage.size()).toBeGreaterThan(3)
    expect(100 * stage.project(SURFACE).scale).toBeLessThan(800)
    send('back')
    walk()
    expect(stage.size()).toBeCloseTo(1, 1)
    expect(Math.hypot(stage.x - x, stage.y - y)).toBeLessThan(0.15)
  })

  it('takes her up the stage step by step, and not over its end', () => {
    // Each step back takes 0.22 off the depth: 0.5, 0.28, 0.06, then held at 0.
    for (const depth of [0.28, 0.06, 0, 0]) {
      const place = stage.destination('back', SURFACE)
      expect(place?.y).toBeCloseTo(depth)
      stage.y = place?.y ?? Number.NaN
    }
  })
})

it('follows the pointer, and stands while it stays near', () => {
  her.command('follow')
  const at = { cursorX: 1100, cursorY: 450, seen: true }
  walk(10, at)
  const stood = stage.x
  expect(stood).toBeGreaterThan(0.7)
  const near = { ...at, cursorX: SURFACE.x + stood * SURFACE.width + 45 }
  expect(walk(0.5, near).some(({ walking }) => walking)).toBe(false)
  expect(walk(0.5, { ...at, cursorX: 300 }).some(({ walking }) => walking)).toBe(true)
})

it('strolls from point to point until the user takes hold of her', () => {
  her.command('walk-around')
  // Stepped directly for ten seconds, as `walk` would end once she stood facing the viewer.
  for (let i = 0; i < 600; i++, now += FRAME) stage.step(her, now, SURFACE)
  expect(stage.x).not.toBeCloseTo(0.5, 1)
  her.pause(now)
  expect([her.roam, her.walking]).toEqual([null, false])
  send('go-center')
  expect(walk(1).some(({ walking }) => walking)).toBe(true)
})

it('takes hold of her where a walk has left her', () => {
  stage.manual(FIT, SURFACE)
  send('go-upper-right')
  walk()
  const shown = stage.project(SURFACE)
  stage.manual({ ...shown, x: shown.x - 10 }, SURFACE)
  const moved = stage.project(SURFACE)
  expect([moved.x - shown.x, moved.y - shown.y, moved.scale / shown.scale].map((n) => +n.toFixed(6))).toEqual(
    [-10, 0, 1],
  )
})

it('shows her the same when she is to rest at another size', () => {
  stage.manual({ x: 0, y: -400, scale: 3 }, SURFACE)
  const shown = stage.project(SURFACE)
  // Depth takes over the threefold size, and the resting scale falls from 3 to 1.
  stage.restAt(1, SURFACE)
  expect(stage.restingScale(SURFACE)).toBeCloseTo(1)
  for (const side of ['x', 'y', 'scale'] as const)
    expect(stage.project(SURFACE)[side]).toBeCloseTo(shown[side])
  send('go-center')
  walk()
  expect(stage.project(SURFACE).scale).toBeCloseTo(1, 1)
})

it('takes a pinch as her size, a drag as her place, and a nod as neither', () => {
  stage.manual(FIT, SURFACE)
  stage.manual({ ...FIT, x: 600 }, SURFACE)
  expect(stage.project(SURFACE)).toMatchObject({ scale: 1 })
  expect(stage.project(SURFACE).x).toBeCloseTo(600, 3)
  stage.manual({ x: 700, y: 250, scale: 0.5 }, SURFACE)
  expect([stage.project(SURFACE).scale, stage.y]).toEqual([0.5, 0.5])
  const before = stage.project(SURFACE)
  // Her crown was held at the first projection after calibrating, so this new value isn't read.
  crown = 0
  expect(stage.project(SURFACE)).toEqual(before)
})
