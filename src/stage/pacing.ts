import { FRAME_STATES, type FrameStateName, isDense, QUALITY, type Quality } from './quality'

/** Display intervals from here up belong to a display of about 64 Hz or less. */
const UNCAPPED_MS = 15.5

/** Frames a second a dense rig speaks and talks at, at Minimal. */
const DENSE_FPS = 20

/** At this rate and below, the loop sleeps on a timer instead of asking for every display frame. */
const SLEEPING_FPS = 20

/** A timer fires late by about this much, and a shorter sleep than the least one isn't worth it (ms). */
const TIMER_MARGIN = 1
const SHORTEST_SLEEP = 17

const DEFAULT_INTERVAL = 1000 / 60 // ms

/** Frames a second that slow movements are worth. */
const SLOW_FPS = 30

/** What she is busy with, as the page sees it. */
export interface FrameSignals {
  readonly interacting: boolean
  readonly talking: boolean
  readonly speaking: boolean
  readonly moving: boolean
  readonly face: boolean
  readonly call: boolean
  /** How many frames a second an idle gesture of hers is worth; 0 while she makes none. */
  readonly gesture: number
  /** Whatever of her moves, half the frames of a fast display show it as smoothly. */
  readonly slow: boolean
}

/** What she does, and who has to draw it. */
export interface FrameLoad extends FrameSignals {
  readonly quality: Quality
  readonly characterId: string | null | undefined
}

export interface Cadence {
  readonly state: FrameStateName
  /** Frames a second; infinite means every display frame. */
  readonly fps: number
  /** How often a hit mask may be read back, ms. */
  readonly maskInterval: number
}

/** How often she is drawn now. `vsync` is the display's frame interval in ms. */
export function renderCadence(load: FrameLoad, vsync: number): Cadence {
  const { quality, characterId } = load
  const state = frameState(load)
  const fps = characterFps(governedFps(state, quality, vsync), quality, characterId, state)
  return { state, fps: calmFps(fps, state, load), maskInterval: maskInterval(state, quality) }
}

/** She is drawn no more often than it shows: her hands rest between two words, and she breathes all day. */
function calmFps(
  fps: number,
  state: FrameStateName,
  { face, call, gesture, slow, quality }: FrameLoad,
): number {
  if (state === 'talk' || state === 'active') return slow ? Math.min(fps, SLOW_FPS) : fps
  if (state !== 'face' || face) return fps
  return Math.min(fps, Math.max(gesture, QUALITY[quality].fps[call ? 'listen' : 'idle']))
}

/** The most demanding state that a signal asks for. */
export function frameState(signals: FrameSignals): FrameStateName {
  const wanted: Record<FrameStateName, boolean> = {
    interact: signals.interacting,
    talk: signals.talking,
    speak: signals.speaking,
    active: signals.moving,
    face: signals.face || signals.gesture > 0,
    listen: signals.call,
    idle: true,
  }
  return FRAME_STATES.find((state) => wanted[state]) ?? 'idle'
}

/** A level's rate for a state; 60 and more become every frame of a display that has no more to give. */
export function governedFps(state: FrameStateName, quality: Quality, vsync: number): number {
  const fps = QUALITY[quality].fps[state]
  return fps >= 60 && vsync >= UNCAPPED_MS ? Number.POSITIVE_INFINITY : fps
}

export function characterFps(
  fps: number,
  quality: Quality,
  characterId: string | null | undefined,
  state: FrameStateName,
): number {
  const speaks = state === 'speak' || state === 'talk'
  return speaks && isDense(quality, characterId) ? Math.min(fps, DENSE_FPS) : fps
}

export function maskInterval(state: FrameStateName, quality: Quality): number {
  const { moving, speaking, resting } = QUALITY[quality].maskMs
  if (state === 'interact' || state === 'talk' || state === 'active') return moving
  return state === 'speak' || state === 'face' ? speaking : resting
}

/**
 * Null when no frame is due, else the time the frame counts as drawn at (ms). That time stays
 * in phase with the cadence, so a late callback doesn't push every later frame back.
 * `slack` is how early a frame may come; half a display interval spreads frames evenly.
 */
export function frameDue(now: number, last: number, fps: number, slack = 0.5): number | null {
  if (fps === Number.POSITIVE_INFINITY) return now
  const interval = 1000 / fps
  const early = Math.min(Math.max(slack, 0.5), interval / 2 - 0.5)
  const elapsed = now - last
  if (elapsed < interval - early) return null
  return now - ((elapsed + early) % interval) + early
}

/** How long the loop may sleep before its next frame (ms); 0 means: ask for a display frame now. */
export function frameWait(
  now: number,
  last: number,
  fps: number,
  margin = TIMER_MARGIN,
  shortest = SHORTEST_SLEEP,
): number {
  if (fps > SLEEPING_FPS || last <= 0) return 0
  const wait = 1000 / fps - (now - last) - margin
  return wait < shortest ? 0 : wait
}

/** Measures the display's frame interval from its callbacks. */
export interface VsyncClock {
  /**
   * The interval in ms. `hz` is the refresh rate the app gave, 0 for none. With `record` false
   * this tick follows a sleep and says nothing about the display.
   */
  tick(now: number, hz: number, record?: boolean): number
}

export function vsyncClock(size = 60): VsyncClock {
  const ring: number[] = []
  let next = 0
  let previous: number | null = null
  return {
    tick(now, hz, record = true) {
      if (record && previous !== null && now > previous) {
        ring[next] = Math.min(now - previous, 100)
        next = (next + 1) % size
      }
      previous = now
      return vsyncInterval(ring, hz)
    },
  }
}

/** Near the fastest of the recorded ticks: her own slow frames must never pass for a slow display. */
export function vsyncInterval(ticks: readonly number[], hz: number): number {
  const measured = lowTenth(ticks)
  const given = hz >= 20 && hz <= 500 ? 1000 / hz : Number.POSITIVE_INFINITY
  const interval = Math.min(measured, given)
  return Number.isFinite(interval) ? Math.max(4, interval) : DEFAULT_INTERVAL
}

const isTick = (tick: number): boolean => tick > 0 && tick < 1000

/** The fastest ticks so far, in rising order. Never emptied: what lies behind them is from an earlier call. */
const fastest: number[] = []

/** The tick that a tenth of them are faster than; infinite without any. It runs on every tick, so nothing is sorted. */
function lowTenth(ticks: readonly number[]): number {
  let count = 0
  for (const tick of ticks) if (isTick(tick)) count++
  const rank = Math.floor((count - 1) * 0.1)
  let found = 0
  for (const tick of ticks) {
    if (!isTick(tick) || (found > rank && tick >= fastest[rank])) continue
    let at = Math.min(found++, rank)
    for (; at > 0 && fastest[at - 1] > tick; at--) fastest[at] = fastest[at - 1]
    fastest[at] = tick
  }
  return found ? fastest[rank] : Number.POSITIVE_INFINITY
}
