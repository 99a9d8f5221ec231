import type { AngleRange } from '../../skeleton/angles'
import { EasedMove } from '../../skeleton/eased-move'
import type { Side } from '../../skeleton/sides'
import type { GestureEntry } from '../gestures/gesture-entry'
import { isGreeting } from '../gestures/meaning-gestures'
import { type Carriage, MANNERS, type Manner, mannerOf, SAD } from './manners'

/** A clause as her head takes it. */
export type HeadPhrase = Pick<GestureEntry, 'gesture' | 't0' | 't1' | 'apex' | 'text' | 'side'>

/** How she bears herself at one moment. Degrees, except where it says otherwise. */
export interface HeadBearing {
  /** To her left, chin down, and to her right shoulder. */
  turn: number
  nod: number
  tilt: number
  /** Her trunk: forward, to her left, and towards her right side. */
  lean: number
  twist: number
  bow: number
  /** -1 to 1. */
  brow: number
  /** Where her eyes go from whom she talks to: parts of the way there, to her left and up. */
  lookX: number
  lookY: number
}

/** Seconds. */
const TIME = Object.freeze({
  /** Her head sets out a little before the phrase. */
  ahead: 0.12,
  /** Words come about this much before their sound. */
  heard: 0.5,
  /** The eyes go first. */
  eyes: 0.09,
  saccade: 0.06,
  /** A move takes this long, and longer for each degree. */
  move: 0.34,
  degree: 0.028,
  most: 0.85,
  /** Between two moves while one phrase goes on. */
  hold: [1.1, 2] as AngleRange,
  /** Phrases that follow each other faster share one. */
  apart: 0.6,
  /** She looks into it before she answers, and this far into her first words. */
  thinks: [0.3, 0.75] as AngleRange,
  glance: [0.45, 0.85] as AngleRange,
  /** Whoever has asked waits for an answer. */
  waits: 1.6,
  home: 1,
  /** Up to a stress and back from it. */
  strike: 0.2,
  recoil: 0.42,
})
/** Whoever consoles takes this much longer over everything. */
const SLOW = 1.8
/** How much of the head's turn and tilt the trunk makes: it bows the other way. */
const TRUNK = Object.freeze({ twist: 0.35, bow: -0.3 })
/** Where her eyes go: before an answer, beside whom she talks to, to the hand that counts, and down in sorrow. */
const LOOKS = Object.freeze({
  thinks: { x: 0.34, y: 0.14 },
  aside: { x: 0.26, y: -0.04 },
  hand: { x: 0.3, y: -0.24 },
  down: { x: 0.08, y: -0.26 },
})
/** How far her head goes along as she thinks, degrees. */
const THINKS = Object.freeze({ turn: 8, nod: -4, tilt: 3, brow: 0.3 })

const CHANNELS = ['turn', 'nod', 'tilt', 'lean', 'twist', 'bow', 'brow', 'lookX', 'lookY'] as const
type Channel = (typeof CHANNELS)[number]
const HEAD = ['turn', 'nod', 'tilt', 'lean', 'twist', 'bow', 'brow'] as const

type HeadGoal = Pick<HeadBearing, 'turn' | 'nod' | 'tilt' | 'lean' | 'brow'>

/**
 * What her words do with her head: each phrase has a bearing of its own, to which eyes, head and trunk go one after
 * the other. Before an answer she looks away, and on its point she is back. Times are seconds of the page's clock.
 */
export class TalkingHead {
  /** The same object in every frame. */
  readonly bearing: HeadBearing = {
    turn: 0,
    nod: 0,
    tilt: 0,
    lean: 0,
    twist: 0,
    bow: 0,
    brow: 0,
    lookX: 0,
    lookY: 0,
  }
  private readonly moves: Readonly<Record<Channel, EasedMove>>
  private readonly coming: HeadPhrase[] = []
  private readonly random: () => number
  /** Which way she went last: 1 is to her left. */
  private way = 1
  private manner: Manner | null = null
  private movedAt = Number.NEGATIVE_INFINITY
  /** When she moves on though the phrase does not: at once where she speaks without one, as words may never come. */
  private nextAt = Number.NEGATIVE_INFINITY
  /** Until then she stays as she is without a word. */
  private staysUntil = 0
  /** Until then she looks away before an answer. */
  private thinksUntil = 0
  private eyesBackAt = Number.POSITIVE_INFINITY
  /** Where her head goes once her eyes are there. */
  private next: (HeadGoal & { readonly at: number; readonly slow: boolean }) | null = null
  /** The word that her chin drops on, and how far; null once she has struck it. */
  private stress: { readonly at: number; readonly size: number } | null = null
  private readonly strike = new EasedMove()

  constructor({ random }: { random: () => number }) {
    this.random = random
    this.moves = Object.fromEntries(CHANNELS.map((name) => [name, new EasedMove()])) as typeof this.moves
  }

  clear(): void {
    this.coming.length = 0
    this.manner = null
    this.next = null
    this.nextAt = Number.NEGATIVE_INFINITY
    this.thinksUntil = 0
    this.stress = null
    this.strike.clear()
    for (const name of CHANNELS) this.moves[name].clear()
  }

  /** She was cut off at `t`: what she would still have said moves nothing. */
  cutOff(t: number): void {
    this.coming.length = 0
    this.thinksUntil = 0
    this.staysUntil = t
  }

  /** Takes a clause, as soon as it is known at `now`. `sorrow` is how sad a thing they talk about, 0 to 1. */
  hear(phrase: HeadPhrase, now: number, sorrow: number): void {
    const after = this.coming.findLastIndex(({ t0 }) => t0 <= phrase.t0)
    this.coming.splice(after + 1, 0, phrase)
    if (this.manner === null && this.coming.length === 1 && phrase.gesture !== 'none') {
      this.think(phrase.t0, now, sorrow)
    }
  }

  /** The first words of an answer are here: she looks for the others. Whom she greets she looks in the eye. */
  answer(text: string, now: number, sorrow: number): void {
    if (this.manner === null && this.coming.length === 0 && !isGreeting(text)) {
      this.think(now + TIME.heard, now, sorrow)
    }
  }

  /** Her bearing at `t`. `speaks` until a moment after her last word. */
  step(t: number, speaks: boolean, sorrow: number): HeadBearing {
    const { coming } = this
    if (t >= this.thinksUntil) {
      let due: HeadPhrase | null = null
      while (coming.length > 0 && coming[0].t0 - TIME.ahead <= t) due = coming.shift()!
      if (due) this.take(due, t, sorrow)
      else if (speaks && t >= this.nextAt) this.shift(t, sorrow)
      else if (!speaks && coming.length === 0 && t >= this.staysUntil && this.manner) this.goHome(t)
    }
    const { next } = this
    if (next && t >= next.at) this.go(next, t, next.slow)
    if (t >= this.eyesBackAt) this.look(0, 0, t)
    for (const name of CHANNELS) this.bearing[name] = this.moves[name].at(t)
    this.bearing.nod += this.struck(t)
    return this.bearing
  }

  /** Looks for the answer, a little longer than it takes until its first word. */
  private think(t0: number, now: number, sorrow: number): void {
    this.way = this.random() < 0.5 ? 1 : -1
    this.manner = 'tells'
    this.thinksUntil = Math.max(now, t0) + this.draw(TIME.thinks)
    this.eyesBackAt = this.thinksUntil - TIME.eyes
    const sad = sorrow > SAD
    const { x, y } = sad ? LOOKS.down : LOOKS.thinks
    this.look(this.way * x, y, now, false)
    this.next = {
      turn: this.way * THINKS.turn * (sad ? 0.4 : 1),
      nod: sad ? -THINKS.nod : THINKS.nod,
      tilt: this.way * THINKS.tilt,
      lean: -1,
      brow: THINKS.brow,
      at: now + TIME.eyes,
      slow: sad,
    }
  }

  private take(phrase: HeadPhrase, t: number, sorrow: number): void {
    const manner = mannerOf(phrase, sorrow)
    const same = manner === this.manner && t - this.movedAt < TIME.apart
    this.staysUntil = phrase.t1 + (manner === 'asks' ? TIME.waits : 0)
    if (same) return
    if (phrase.side) this.way = sideOf(phrase.side)
    // Whoever consoles keeps her head to the side where it is.
    else if (manner !== 'consoles' && this.random() < 0.7) this.way = -this.way
    this.manner = manner
    const { stress } = MANNERS[manner]
    this.stress = { at: Math.max(phrase.apex, t + TIME.strike), size: stress * (0.8 + 0.4 * this.random()) }
    this.bear(MANNERS[manner], t, 1)
  }

  /** Nobody holds still for long, however long the phrase. */
  private shift(t: number, sorrow: number): void {
    const manner = this.manner === 'counts' ? 'tells' : (this.manner ?? (sorrow > SAD ? 'consoles' : 'tells'))
    if (manner !== 'consoles' && this.random() < 0.5) this.way = -this.way
    this.manner = manner
    this.bear(MANNERS[manner], t, t < this.staysUntil ? 0.75 : 1)
  }

  private bear(bearing: Carriage, t: number, size: number): void {
    const { way } = this
    const slow = this.manner === 'consoles'
    const tilt = (slow || this.random() < 0.65 ? way : -way) * this.draw(bearing.tilt) * size
    const turn = way * this.draw(bearing.turn) * size
    const away = this.random() < bearing.away
    if (away) {
      const { x, y } = slow ? LOOKS.down : this.manner === 'counts' ? LOOKS.hand : LOOKS.aside
      this.look(way * x, y, t, false)
      this.eyesBackAt = t + this.draw(TIME.glance)
    }
    const nod = this.draw(bearing.nod) * size
    const lean = this.draw(bearing.lean) * size
    this.next = { turn, nod, tilt, lean, brow: bearing.brow, at: t + (away ? TIME.eyes : 0), slow }
    this.nextAt = t + (slow ? SLOW : 1) * (TIME.most + this.draw(TIME.hold))
  }

  private goHome(t: number): void {
    this.manner = null
    this.next = null
    this.nextAt = Number.NEGATIVE_INFINITY
    this.look(0, 0, t)
    for (const name of HEAD) this.moves[name].go(0, t, TIME.home)
  }

  /** The farther, the longer; the head is there first and the trunk last. */
  private go({ turn, nod, tilt, lean, brow }: HeadGoal, t: number, slow: boolean): void {
    const { moves } = this
    this.next = null
    const far = Math.hypot(turn - moves.turn.goal, nod - moves.nod.goal, tilt - moves.tilt.goal)
    const seconds = Math.min(TIME.most, TIME.move + TIME.degree * far) * (slow ? SLOW : 1)
    moves.turn.go(turn, t, seconds)
    moves.nod.go(nod, t, seconds)
    moves.tilt.go(tilt, t, 1.2 * seconds)
    moves.lean.go(lean, t, 1.5 * seconds)
    moves.twist.go(turn * TRUNK.twist, t, 1.5 * seconds)
    moves.bow.go(tilt * TRUNK.bow, t, 1.5 * seconds)
    moves.brow.go(brow, t, 0.3)
    this.movedAt = t
  }

  private look(x: number, y: number, t: number, back = true): void {
    this.moves.lookX.go(x, t, TIME.saccade)
    this.moves.lookY.go(y, t, TIME.saccade)
    if (back) this.eyesBackAt = Number.POSITIVE_INFINITY
  }

  private struck(t: number): number {
    const { stress, strike } = this
    if (stress && t >= stress.at - TIME.strike) {
      strike.go(stress.size, t, TIME.strike)
      this.stress = null
    } else if (strike.goal > 0 && strike.at(t) === strike.goal) strike.go(0, t, TIME.recoil)
    return strike.at(t)
  }

  private draw([least, most]: AngleRange): number {
    return least + (most - least) * this.random()
  }
}

const sideOf = (side: Side): number => (side === 'l' ? 1 : -1)
