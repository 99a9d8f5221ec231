import { approach, smoothstep } from '../../skeleton/easing'
import { isRecord } from '../../skeleton/record'
import type { ChannelWeights } from './face-channels'

/** A small face gesture that she makes unasked. Times in seconds. */
export interface IdleGesture {
  readonly id: string
  /** Face channel to weight at the height of the gesture, 0..1. */
  readonly channels: ChannelWeights
  readonly seconds: number
  /** Its chance relative to the others. */
  readonly weight: number
  readonly attack: number
  readonly release: number
  /** These of its channels beat, dipping by up to `depth`. */
  readonly pulse?: { readonly hz: number; readonly depth: number; readonly channels: readonly string[] }
}

export interface IdleFaceSpec {
  /** Between two gestures, seconds. */
  readonly every: readonly [lo: number, hi: number]
  readonly gestures: readonly IdleGesture[]
}

export interface IdleFaceFrame {
  readonly channels: ChannelWeights
  readonly active: boolean
  readonly id?: string
}

const NOTHING: IdleFaceFrame = Object.freeze({ channels: Object.freeze({}), active: false })

const LONGEST_STEP = 100 // ms
/** A fade begins with the frame that asks for it: at rest the one before is long ago, and her head would jump. */
const FIRST_STEP = 1000 / 60
const SETTLED = 4 // seconds that the face must have been free before a gesture
const FADE = Object.freeze({ out: 90, in: 60 }) // time constants, ms
const GONE = 0.01

/** Plays small unprompted face gestures while nothing else wants her face. Times in ms. */
export class AvatarIdleFace {
  private readonly random: () => number
  private spec: IdleFaceSpec | null = null
  private running: { readonly gesture: IdleGesture; readonly start: number } | null = null
  private lastId: string | null = null
  private gain = 0
  private wasQuiet = false
  private lastFrame: number | null = null
  private next = Number.POSITIVE_INFINITY

  constructor({ random = Math.random }: { random?: () => number } = {}) {
    this.random = random
  }

  get active(): boolean {
    return this.running !== null
  }

  /** Takes a character's gestures, or none. The first comes one interval after `now`. */
  configure(spec: IdleFaceSpec | null, now = 0): void {
    this.spec = spec
    this.running = null
    this.lastId = null
    this.gain = 0
    this.lastFrame = null
    this.next = spec ? now + this.interval(spec) : Number.POSITIVE_INFINITY
  }

  /** This frame's gesture. `quiet` while something else owns her face. */
  frame(now: number, { quiet = false }: { quiet?: boolean } = {}): IdleFaceFrame {
    const { spec } = this
    if (!spec) return NOTHING
    const longest = quiet === this.wasQuiet ? LONGEST_STEP : FIRST_STEP
    const step = Math.min(longest, Math.max(0, now - (this.lastFrame ?? now)))
    this.lastFrame = now
    this.wasQuiet = quiet

    if (quiet) this.next = Math.max(this.next, now + 1000 * Math.min(SETTLED, spec.every[0]))
    else if (!this.running && now >= this.next) this.start(spec, now)
    if (!this.running) return NOTHING

    const { gesture, start } = this.running
    const t = (now - start) / 1000
    this.gain = approach(this.gain, quiet ? 0 : 1, step, quiet ? FADE.out : FADE.in)
    if (t >= gesture.seconds || (quiet && this.gain < GONE)) {
      this.running = null
      this.gain = 0
      this.next = Math.max(this.next, now + this.interval(spec))
      return NOTHING
    }
    return { channels: weightsAt(gesture, t, this.gain), active: true, id: gesture.id }
  }

  /** What its gesture comes to at a later time, if nothing else wants her face until then. */
  ahead(now: number): ChannelWeights {
    return this.running
      ? weightsAt(this.running.gesture, (now - this.running.start) / 1000, this.gain)
      : NOTHING.channels
  }

  private start(spec: IdleFaceSpec, now: number): void {
    const gesture = this.pick(spec.gestures)
    this.running = { gesture, start: now }
    this.lastId = gesture.id
    this.gain = 1
  }

  private pick(gestures: readonly IdleGesture[]): IdleGesture {
    const others = gestures.filter(({ id }) => id !== this.lastId)
    const pool = others.length > 0 ? others : gestures
    let roll = this.random() * pool.reduce((sum, { weight }) => sum + weight, 0)
    for (const gesture of pool) {
      roll -= gesture.weight
      if (roll <= 0) return gesture
    }
    return pool.at(-1)!
  }

  private interval({ every: [lo, hi] }: IdleFaceSpec): number {
    return 1000 * (lo + (hi - lo) * this.random())
  }
}

function weightsAt(gesture: IdleGesture, t: number, gain: number): ChannelWeights {
  const { channels, seconds, attack, release, pulse } = gesture
  const envelope = smoothstep(t / attack) * smoothstep((seconds - t) / release) * gain
  const beat = pulse ? 1 - pulse.depth * (0.5 - 0.5 * Math.cos(2 * Math.PI * pulse.hz * t)) : 1
  return Object.fromEntries(
    Object.entries(channels).map(([channel, peak]) => [
      channel,
      peak * envelope * (pulse?.channels.includes(channel) ? beat : 1),
    ]),
  )
}

const MOST_GESTURES = 16
const MOST_CHANNELS = 24
const GESTURE_ID = /^[a-z0-9_-]{1,40}$/
const CHANNEL_NAME = /^[A-Za-z0-9_.:-]{1,64}$/

/** Reads a character's `idleFace` block. Nothing when it is malformed; a malformed gesture alone is left out. */
export function parseIdleFace(block: unknown): IdleFaceSpec | null {
  if (!isRecord(block) || !Array.isArray(block.every) || !Array.isArray(block.gestures)) return null
  if (block.gestures.length > MOST_GESTURES) return null
  const lo = number(block.every[0], 1, 600)
  const hi = lo === null ? null : number(block.every[1], lo, 600)
  if (lo === null || hi === null) return null
  const gestures = block.gestures.map(parseGesture).filter((gesture) => gesture !== null)
  return gestures.length > 0 ? { every: [lo, hi], gestures } : null
}

function parseGesture(from: unknown): IdleGesture | null {
  if (!isRecord(from) || typeof from.id !== 'string' || !GESTURE_ID.test(from.id)) return null
  const seconds = number(from.seconds, 0.2, 10)
  const channels = parseChannels(from.channels)
  if (seconds === null || channels === null) return null
  const fade = Math.min(0.3, seconds / 3)
  const pulse = parsePulse(from.pulse, channels)
  return {
    id: from.id,
    channels,
    seconds,
    weight: number(from.weight, 0.01, 100) ?? 1,
    attack: number(from.attack, 0.05, 5) ?? fade,
    release: number(from.release, 0.05, 5) ?? fade,
    ...(pulse && { pulse }),
  }
}

function parseChannels(from: unknown): ChannelWeights | null {
  if (!isRecord(from)) return null
  const entries = Object.entries(from)
  if (entries.length === 0 || entries.length > MOST_CHANNELS) return null
  const channels: [string, number][] = []
  for (const [name, value] of entries) {
    const weight = number(value, 0, 1)
    if (weight === null || !CHANNEL_NAME.test(name)) return null
    channels.push([name, weight])
  }
  return Object.fromEntries(channels)
}

function parsePulse(from: unknown, channels: ChannelWeights): IdleGesture['pulse'] | null {
  if (!isRecord(from) || !Array.isArray(from.channels)) return null
  const hz = number(from.hz, 0.2, 12)
  const depth = number(from.depth, 0, 1)
  const names: unknown[] = from.channels
  const known = names.filter((name) => typeof name === 'string' && Object.hasOwn(channels, name)) as string[]
  if (hz === null || depth === null || known.length !== names.length) return null
  return { hz, depth, channels: known }
}

const number = (value: unknown, min: number, max: number): number | null =>
  typeof value === 'number' && value >= min && value <= max ? value : null
