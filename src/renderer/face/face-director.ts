import { approach, clamp } from '../../skeleton/easing'
import { besideSpeech, SpeechPresence } from '../../skeleton/speech-presence'
import { addChannels, type ChannelWeights, type FaceWeights } from './face-channels'
import {
  type BoundFacePart,
  EXPRESSIONS,
  type ExpressionName,
  type FaceFrame,
  type FaceMood,
  type HasChannel,
  isExpression,
  resolveExpression,
  sustainOf,
} from './felt-expressions'

/** The shortest time between two changes of the leading expression, ms. */
export const DWELL = 1100

const RENEWAL = 0.6 // of the expression's hold
const LETTING_GO = 500 // ms that a relaxed expression still leads
const LONGEST_STEP = 100 // ms: a pause never makes the face jump
const GONE = 0.01

/** What becomes of an expression that is made for somebody to see, and not only felt. */
const MADE = Object.freeze({
  /** The level that it settles to. */
  sustain: 0.85,
  /** What would only flash by stays so long, ms: an eye opens again, her mouth keeps its shape. */
  eye: 1800,
})

/** Time constants of the level, ms: a quick onset, an unhurried settling, the release. */
const EASE = Object.freeze({ onset: 150, settle: 750, release: 420 })

interface ShowSettings {
  readonly intensity?: number
  /** Made for somebody to see: so long (ms) unless something else is shown or it is let go, and hardly fainter after a while. */
  readonly madeFor?: number
  /** Character id, for rigs with recipes of their own. */
  readonly character?: string
}

interface Request extends ShowSettings {
  readonly name: ExpressionName
  readonly has: HasChannel
}

interface Lead {
  readonly name: ExpressionName
  readonly start: number
  until: number
}

/** A live expression. */
export interface ExpressionLevel {
  /** The eased strength now, 0..1. */
  level: number
  readonly parts: readonly BoundFacePart[]
  readonly isMade: boolean
  /** ms */
  start: number
  readonly sustain: number
  /** No two showings are the same size. */
  readonly gain: number
}

/** Shows one felt expression at a time, with the timing of a real face. Times in ms. */
export class FaceDirector {
  readonly levels = new Map<ExpressionName, ExpressionLevel>()
  /** While authoring a face: channels that take these values whatever is felt. */
  raw: ChannelWeights | null = null

  private lead: Lead | null = null
  private waiting: Request | null = null
  private readonly lastStart = new Map<ExpressionName, number>()
  private lastFrame: number | null = null
  private readonly speech = new SpeechPresence()

  constructor(private readonly random: () => number = Math.random) {}

  get active(): boolean {
    return this.raw !== null || this.waiting !== null || this.levels.size > 0
  }

  /**
   * Asks for an expression. False when there is none of that name or the rig can show nothing of it;
   * true also when it renews the one that leads, waits for it, or came too soon after its last showing.
   */
  show(name: string, now: number, has: HasChannel, settings: ShowSettings = {}): boolean {
    const { intensity = 1, character, madeFor = 0 } = settings
    const isMade = madeFor > 0
    if (!isExpression(name)) return false
    const parts = resolveExpression(name, has, { character })
    if (parts.length === 0) return false

    const spec = EXPRESSIONS[name]
    const lead = this.leading(now)
    // Somebody looks at it: a laugh would wipe it off her face, and only bad news may.
    if (!isMade && this.makes(now) && spec.family !== 'sorrow') return true
    const before = this.levels.get(name)
    if (lead?.name === name && !isMade) {
      lead.until = Math.min(lead.start + spec.max, Math.max(lead.until, now + RENEWAL * spec.hold))
      this.waiting = null
      return true
    }
    if (lead && lead.name !== name && now - lead.start < DWELL) {
      this.waiting = { name, has, ...settings }
      return true
    }
    if (!isMade && now - (this.lastStart.get(name) ?? Number.NEGATIVE_INFINITY) < spec.rest) return true

    this.waiting = null
    this.lastStart.set(name, now)
    this.lead = { name, start: now, until: now + (madeFor || spec.hold) }
    const gain = intensity * (0.88 + 0.24 * this.random())
    this.levels.set(name, {
      // It grows from what shows already, of whatever size that is.
      level: before && isMade ? (before.level * before.gain) / (gain || 1) : (before?.level ?? 0),
      parts,
      isMade,
      start: now,
      sustain: isMade ? MADE.sustain : sustainOf(name, character),
      gain,
    })
    return true
  }

  /** Lets go early. An expression that only just began is left to play. */
  relax(now: number): void {
    this.waiting = null
    if (this.lead && now - this.lead.start > DWELL) {
      this.lead.until = Math.min(this.lead.until, now + LETTING_GO)
    }
  }

  /**
   * What she feels comes over her anew, and stays as long as if she had only just begun: until now her face hadn't the
   * shapes to show it.
   */
  beginAgain(now: number): void {
    const lead = this.leading(now)
    const felt = lead && this.levels.get(lead.name)
    if (!felt) return
    lead.until = Math.max(lead.until, now + EXPRESSIONS[lead.name].hold)
    felt.start = now
    felt.level = 0
  }

  /** Forgets everything asked for; what shows fades out. */
  clear(): void {
    this.lead = null
    this.waiting = null
    this.raw = null
    this.lastStart.clear()
  }

  /** The leading expression, if any. */
  showing(now: number): ExpressionName | undefined {
    return this.leading(now)?.name
  }

  /** Whether the leading expression is made for somebody to see. */
  makes(now: number): boolean {
    const lead = this.leading(now)
    return lead !== null && this.levels.get(lead.name)?.isMade === true
  }

  /** How much of a face that is made for somebody to see is on, 0..1. */
  get made(): number {
    let most = 0
    for (const { isMade, level } of this.levels.values()) if (isMade && level > most) most = level
    return Math.min(1, most)
  }

  /** Moves on to `now` and gives this frame's face. Call it once per drawn frame. */
  frame(now: number, speaking = false): FaceFrame {
    this.startWaiting(now)
    const step = Math.min(LONGEST_STEP, Math.max(0, now - (this.lastFrame ?? now)))
    this.lastFrame = now

    const leading = this.showing(now)
    const speech = this.speech.at(now, speaking)
    const channels: FaceWeights = new Map()
    const mood = { smile: 0, sad: 0, surprise: 0, anger: 0 }
    let presence = 0
    for (const [name, felt] of this.levels) {
      // One that has only just been asked for doesn't begin at the frame before, which at rest is long ago.
      ease(felt, name, name === leading, now, clamp(now - felt.start, 0, step))
      if (name !== leading && felt.level < GONE) {
        this.levels.delete(name)
        continue
      }
      addParts(channels, felt, now - felt.start, speech)
      raiseMood(mood, EXPRESSIONS[name].mood, felt.level * Math.min(1, felt.gain))
      presence = Math.max(presence, Math.min(1, felt.level * felt.gain))
    }
    if (!this.raw) return { channels: Object.fromEntries(channels), mood, presence }
    return { channels: { ...Object.fromEntries(channels), ...this.raw }, mood, presence: 1 }
  }

  private leading(now: number): Lead | null {
    return this.lead && now < this.lead.until ? this.lead : null
  }

  private startWaiting(now: number): void {
    if (!this.waiting || (this.lead && now - this.lead.start < DWELL)) return
    const { name, has, ...settings } = this.waiting
    this.waiting = null
    this.show(name, now, has, settings)
  }
}

function ease(felt: ExpressionLevel, name: ExpressionName, leads: boolean, now: number, step: number): void {
  const target = leads ? (now - felt.start < EXPRESSIONS[name].apex ? 1 : felt.sustain) : 0
  const tau = leads ? (target > felt.level ? EASE.onset : EASE.settle) : EASE.release
  felt.level = approach(felt.level, target, step, tau)
}

function addParts(channels: FaceWeights, felt: ExpressionLevel, age: number, speech: number): void {
  for (const part of felt.parts) {
    const left = part.mouth ? besideSpeech(speech, part.speechGain) : 1
    const strength = felt.level * felt.gain * left * beat(part, felt.isMade ? heldAge(part, age) : age)
    addChannels(channels, part.channels, strength)
  }
}

/** The age (ms) at which a part stands in one that is made: the height of its pulse holds on. */
function heldAge({ pulse, mouth }: BoundFacePart, age: number): number {
  if (!pulse) return age
  const height = (pulse[0] + pulse[1]) / 2
  return Math.min(age, Math.max(height, mouth ? height : age - MADE.eye))
}

/** How much of a part its pulse or shake lets through at this age (ms), 0..1. */
function beat({ pulse, shake }: BoundFacePart, age: number): number {
  let strength = 1
  if (pulse) {
    const [from, to] = pulse
    strength *= age < from || age > to ? 0 : Math.sin((Math.PI * (age - from)) / (to - from))
  }
  if (shake) {
    const [from, to, hertz] = shake
    const u = (age - from) / (to - from)
    const swing = 0.5 * (1 - Math.cos((2 * Math.PI * hertz * (age - from)) / 1000))
    strength *= u < 0 || u > 1 ? 0 : (1 - u) * swing
  }
  return strength
}

function raiseMood(
  mood: { -readonly [key in keyof FaceMood]: number },
  of: Partial<FaceMood>,
  by: number,
): void {
  mood.smile = Math.max(mood.smile, (of.smile ?? 0) * by)
  mood.sad = Math.max(mood.sad, (of.sad ?? 0) * by)
  mood.surprise = Math.max(mood.surprise, (of.surprise ?? 0) * by)
  mood.anger = Math.max(mood.anger, (of.anger ?? 0) * by)
}
