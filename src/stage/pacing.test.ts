/*
 * Checks how often a character is drawn, through a whole `FrameLoop` and through the pure
 * functions behind its pace. The loop tests get their parts from `stage`, which ties a loop to a
 * simulated display and records draws and errors; they schedule it, let the display's clock run on
 * and count. No real time passes, so the counts don't depend on the machine. The last tests feed
 * `renderCadence` and `frameDue` fixed loads and times.
 */
import { describe, expect, it } from 'vitest'
import { type FrameClock, FrameLoop, type FrameLoopHost } from './frame-loop'
import { type FrameSignals, frameDue, renderCadence } from './pacing'
import type { Quality } from './quality'

const STILL: FrameSignals = {
  interacting: false,
  talking: false,
  speaking: false,
  moving: false,
  face: false,
  call: false,
  gesture: 0,
  slow: false,
}

/** A display and its timers on a clock of their own: callbacks come on the next refresh, timers a little late. */
class Display implements FrameClock {
  time = 1000
  callbacks = 0
  private handle = 0
  private frames = new Map<number, (now: number) => void>()
  private timers = new Map<number, { at: number; run: () => void }>()

  constructor(readonly hz: number) {}

  now = () => this.time
  requestFrame = (run: (now: number) => void) => {
    this.frames.set(++this.handle, run)
    return this.handle
  }
  cancelFrame = (handle: number) => void this.frames.delete(handle)
  later = (run: () => void, ms: number) => {
    this.timers.set(++this.handle, { at: this.time + ms + 0.4, run })
    return this.handle
  }
  cancel = (handle: number) => void this.timers.delete(handle)

  /**
   * At each refresh the earlier timers run first, in order of time, then the frame callbacks. A
   * timer sets the clock to its own moment, so a frame it asks for still makes the coming refresh.
   */
  run(ms: number): void {
    const interval = 1000 / this.hz
    const end = this.time + ms
    // The 1e-6 skips a refresh that the start falls on: at 60 Hz a run from 1000 begins at 1016.7.
    for (
      let refresh = Math.ceil(this.time / interval + 1e-6) * interval;
      refresh < end;
      refresh += interval
    ) {
      for (const [handle, timer] of [...this.timers].sort(([, a], [, b]) => a.at - b.at)) {
        if (timer.at >= refresh) continue
        this.time = timer.at
        this.timers.delete(handle)
        timer.run()
      }
      this.time = refresh
      const due = [...this.frames.values()]
      // Emptied before the callbacks run, so a frame requested from within one waits for the next
      // refresh.
      this.frames.clear()
      for (const callback of due) {
        this.callbacks++
        callback(refresh)
      }
    }
    this.time = end
  }
}

function stage(
  hz: number,
  quality: Quality,
  signals: Partial<FrameSignals> = {},
  host: Partial<FrameLoopHost> = {},
) {
  const display = new Display(hz)
  const draws: number[] = []
  const errors: unknown[] = []
  const loop = new FrameLoop(
    display,
    {
      awake: () => true,
      tick: () => {},
      load: () => ({ ...STILL, ...signals, quality, characterId: null }),
      draw: (now) => void draws.push(now),
      untilBlink: () => Number.POSITIVE_INFINITY,
      failed: (error) => void errors.push(error),
      paused: () => {},
      ...host,
    },
    0,
  )
  return { display, draws, errors, loop }
}

/** How many refreshes lie between the frames, once the display's beat is known. */
const gaps = (draws: number[], hz: number) =>
  new Set(
    draws
      .slice(1)
      .map((time, index) => Math.round(((time - draws[index]) * hz) / 1000))
      .slice(5),
  )

describe('the frame loop', () => {
  it('sleeps between the frames of a resting character', () => {
    const { display, draws, loop } = stage(60, 'minimal')
    loop.schedule()
    display.run(10_000)
    // Idle at Minimal is 4 frames a second, about 40 in ten seconds. The display refreshes some
    // 600 times meanwhile, so callbacks this close to the draws mean the loop slept on timers.
    expect(draws.length).toBeGreaterThanOrEqual(39)
    expect(draws.length).toBeLessThanOrEqual(42)
    expect(display.callbacks).toBeLessThanOrEqual(draws.length + 2)
  })

  // Speaking at Minimal is 24 a second, 2.5 refreshes at 60 Hz, hence a mix of 2 and 3. Balanced's
  // 60 becomes every frame on the 60 Hz display, but every second refresh at 120 Hz.
  it.each([
    { hz: 60, quality: 'minimal', doing: { speaking: true }, refreshes: [2, 3] },
    { hz: 60, quality: 'balanced', doing: { moving: true }, refreshes: [1] },
    { hz: 120, quality: 'balanced', doing: { moving: true }, refreshes: [2] },
    { hz: 120, quality: 'quality', doing: { interacting: true }, refreshes: [1] },
  ] as const)('spreads frames evenly over a $hz Hz display at $quality: $refreshes', (run) => {
    const { display, draws, loop } = stage(run.hz, run.quality, run.doing)
    loop.schedule()
    display.run(4000)
    expect([...gaps(draws, run.hz)].sort()).toEqual([...run.refreshes])
  })

  it('wakes for a blink, and a repaint ends a sleep', () => {
    let blink = 1100
    const { display, draws, loop } = stage(
      60,
      'minimal',
      {},
      {
        untilBlink: (now) => Math.max(0, blink - now),
        load: (now) => ({ ...STILL, face: now > blink - 20, quality: 'minimal', characterId: null }),
      },
    )
    loop.schedule()
    display.run(130)
    // Resting frames lie 250 ms apart, so one this soon after the start comes from the blink.
    expect(draws.some((time) => Math.abs(time - 1100) < 20)).toBe(true)
    blink = Number.POSITIVE_INFINITY
    display.run(100)
    const before = draws.length
    loop.repaint()
    display.run(20)
    expect(draws.length).toBe(before + 1)
  })

  it('leaves a scrolling list the display, for three seconds after the last word of it', () => {
    const { display, draws, loop } = stage(60, 'balanced', { talking: true })
    // Talking would take all of some 180 refreshes in three seconds; under 33 draws is about ten a
    // second. `busy(false)` is never called, so the hold must run out by itself.
    loop.busy(true)
    loop.schedule()
    display.run(3000)
    expect(draws.length).toBeLessThan(33)
    display.run(1000)
    expect(draws.length).toBeGreaterThan(80)
  })

  it('tells the first failing frame and goes on at ten a second', () => {
    let tries = 0
    const { display, errors, loop } = stage(
      60,
      'balanced',
      { moving: true },
      {
        draw: () => {
          tries++
          throw new Error('lost')
        },
      },
    )
    loop.schedule()
    display.run(5000)
    expect(errors).toHaveLength(1)
    // Five seconds at ten a second make about 50 tries; every refresh would make 300.
    expect(tries).toBeGreaterThan(40)
    expect(tries).toBeLessThan(60)
  })

  it('stops when nobody can see her and starts again with a frame', () => {
    let awake = true
    const { display, draws, loop } = stage(60, 'minimal', {}, { awake: () => awake })
    loop.schedule()
    display.run(500)
    awake = false
    loop.pause()
    const before = draws.length
    display.run(5000)
    expect(draws.length).toBe(before)
    awake = true
    loop.repaint()
    display.run(20)
    expect(draws.length).toBe(before + 1)
  })
})

it('governs dense rigs at Minimal only, and only while they speak', () => {
  const fps = (characterId: string, quality: Quality, doing: Partial<FrameSignals>) =>
    renderCadence({ ...STILL, ...doing, quality, characterId }, 8.3).fps
  expect(fps('hugh', 'minimal', { talking: true })).toBe(20)
  expect(fps('hugh', 'minimal', { moving: true })).toBe(30)
  expect(fps('hugh', 'balanced', { talking: true })).toBe(60)
  expect(fps('sarah', 'minimal', { talking: true, moving: true })).toBe(30)
})

it('draws an idle gesture as often as it shows, and not less than at rest nor more than a face', () => {
  const fps = (doing: Partial<FrameSignals>) =>
    renderCadence({ ...STILL, ...doing, quality: 'balanced', characterId: null }, 16.7).fps
  // A gesture counts as `face`, 30 at Balanced, with idle's 8 as the floor: 2 rises to 8, 14
  // passes, 90 is cut to 30. A call lifts the floor to 15.
  expect([2, 14, 90].map((gesture) => fps({ gesture }))).toEqual([8, 14, 30])
  expect(fps({ gesture: 2, call: true })).toBe(15)
  expect(fps({ gesture: 14, face: true })).toBe(30)
  expect(fps({ gesture: 14, speaking: true })).toBe(30)
})

// `interacting` outranks `moving`, and `calmFps` applies `slow` to `talk` and `active` only, so a
// finger keeps every frame.
it.each([
  ['talks', { talking: true }, 30],
  ['moves', { moving: true }, 30],
  ['is turned by a finger', { moving: true, interacting: true }, Number.POSITIVE_INFINITY],
])('draws her half as often while she %s slowly, but for a finger', (_, doing, fps) => {
  const load = { ...STILL, ...doing, characterId: null }
  expect(renderCadence({ ...load, slow: true, quality: 'balanced' }, 16.7).fps).toBe(fps)
  expect(renderCadence({ ...load, quality: 'balanced' }, 16.7).fps).toBe(Number.POSITIVE_INFINITY)
})

it('lets a frame come half a refresh early and no earlier', () => {
  // The interval is 33.3 ms and the slack 8.3, so a frame is due from about 25.03 ms after the
  // last.
  expect(frameDue(1024, 1000, 30, 8.3)).toBeNull()
  expect(frameDue(1025.1, 1000, 30, 8.3)).not.toBeNull()
})
