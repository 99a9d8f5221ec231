import type { Side } from '../../skeleton/sides'
import type { GestureEntry } from '../gestures/gesture-entry'
import { isGesture } from '../gestures/meaning-gestures'
import { type Languages, languagesOf } from '../lists/list-languages'
import type { ListMarker } from '../lists/list-marker'
import { listMarker } from '../lists/list-markers'
import { speechSeconds } from './clause-timing'
import { type Clause, clauses, wordsOf } from './clauses'
import {
  type CountedList,
  type GestureAnswer,
  listCandidate,
  listState,
  localIndex,
  newList,
  planClause,
  ruloConfirms,
} from './gesture-plan'
import type { SpeechPlace } from './her-speech'
import type { SpeechTiming, TalkFeed } from './talk-feed'

/** When a number that she says live is shown, seconds. */
export const LIVE_COUNT = Object.freeze({
  /** Its apex comes this much before the word. */
  lead: 0.05,
  /** No count peaks sooner after it was placed. */
  soonest: 0.15,
  /** A text that ends on a number word may go on for this long. */
  tail: 0.3,
})

/** Seconds. */
const CLAUSE = Object.freeze({
  /** From its last word's arrival to the gesture's start. */
  wait: 0.25,
  shortest: 0.6,
  /** How far into it the gesture peaks. */
  apex: 0.35,
  /** What she still says goes on for at least so long after each word: the next one may come with its sound. */
  goesOn: 0.9,
  /** A hand that is told late has this long for its way. */
  rise: 0.4,
})
/** An open clause of fewer words waits for more. */
const SHORT = 3
/** Characters that tell the languages she speaks. */
const LANGUAGE = 600
/** So many clauses back a text is read again: a count that goes on is known by the numbers before. */
const BACK = 8

const ENDED = /[,;:.!?。！？，；：、،؛؟।\n]\s*$/u

/** A list that she counts, with the last count placed: the talk layer's own copy where it has one. */
export interface Counting {
  readonly list: CountedList
  last: GestureEntry | null
}

interface LiveTurn extends Counting {
  readonly name: string
  list: CountedList
  /** The character up to which its clauses have their gestures. */
  doneAt: number
  /** Where reading begins: from its start each time, a long reply took ever longer. */
  from: number
  /** A clause that was counted before it was complete. */
  early: { start: number; end: number; readonly entry: GestureEntry } | null
  timing: SpeechTiming | null
  /** A text that ends on a number word and may go on, and when that word has been said. */
  tail: { readonly text: string; readonly at: number } | null
  segment: string | null
  base: number
  langs: Languages
}

const newTurn = (name: string, side: Side): LiveTurn => ({
  name,
  list: newList(side),
  last: null,
  doneAt: 0,
  from: 0,
  early: null,
  timing: null,
  tail: null,
  segment: null,
  base: 0,
  langs: null,
})

/**
 * Gives each clause of her live words its gesture, once, as soon as the clause has arrived. One that
 * counts is shown as its number is said, ahead of the words after it.
 */
export class LiveWords {
  private turn = newTurn('', 'r')

  constructor(private readonly feed: TalkFeed) {}

  reset(): void {
    this.turn = newTurn('', 'r')
  }

  /** A turn's whole text so far. */
  text(name: string, text: string, timing: SpeechTiming | null, place: SpeechPlace | null): void {
    const { feed } = this
    if (name !== this.turn.name) {
      this.begin(name, place)
      feed.talk()?.answers(text)
    }
    const { turn } = this
    if (place) {
      turn.segment = place.segment
      turn.base = place.base
    }
    turn.tail = null
    if (timing?.spans.length) {
      turn.timing = timing
      feed.clock.meet(timing)
    }
    const langs = languagesOf(text.slice(-LANGUAGE))
    // An English sentence says nothing against the language of those before.
    if (langs && (langs.size > 0 || !turn.langs)) turn.langs = langs
    this.read(text, place?.final === true)
  }

  /** A text that waited on its number word long enough is complete. */
  tick(): void {
    const { tail } = this.turn
    if (!tail || this.feed.now() - tail.at < LIVE_COUNT.tail) return
    this.turn.tail = null
    this.read(tail.text, true)
  }

  /** Another turn: a fresh one, unless the same segment of her speech goes on into it after an interjection. */
  private begin(name: string, place: SpeechPlace | null): void {
    const { turn } = this
    if (!place || !turn.name || place.segment !== turn.segment) {
      this.turn = newTurn(name, this.feed.hand())
      return
    }
    const shift = place.base - turn.base
    const early = turn.early && {
      ...turn.early,
      start: turn.early.start + shift,
      end: turn.early.end + shift,
    }
    const doneAt = Math.max(0, turn.doneAt + shift)
    const from = Math.max(0, turn.from + shift)
    this.turn = { ...turn, name, doneAt, from, early, timing: null, tail: null }
  }

  private read(text: string, final: boolean): void {
    const { turn } = this
    const ended = final || ENDED.test(text)
    const said = this.cut(text)
    said.forEach((clause, index) => {
      if (clause.start < turn.doneAt) {
        this.grow(clause)
        return
      }
      const open = index === said.length - 1 && !final && (!ended || wordsOf(clause.text) < SHORT)
      if (open && !this.countsAlready(clause, text, ended)) return
      const first = turn.doneAt === 0
      turn.doneAt = clause.end
      const entry = this.liveClause(clause, first, text)
      turn.early = open && entry ? { start: clause.start, end: clause.end, entry } : null
    })
    const done = said.filter(({ end }) => end <= turn.doneAt)
    if (done.length > BACK) turn.from = done[done.length - BACK].start
  }

  /** The turn's clauses. */
  private cut(text: string): Clause[] {
    const { doneAt, from, early, langs } = this.turn
    const cutFrom = (at: number) =>
      clauses(text.slice(at), { max: Number.POSITIVE_INFINITY, langs }).map((clause) => ({
        ...clause,
        start: clause.start + at,
        end: clause.end + at,
      }))
    const said = cutFrom(from)
    const across = said.find(({ start, end }) => start < doneAt && end > doneAt)
    if (!across || across.start === early?.start) return said
    // A short clause had its gesture, and now counts as the beginning of the words after it. Those are still new.
    return cutFrom(doneAt)
  }

  /** A clause that was counted early has more words now. */
  private grow({ start, end, text }: Clause): void {
    const { early } = this.turn
    if (!early || early.start !== start || end <= early.end) return
    early.end = end
    const { entry } = early
    // A hand that sank between two words would spring back with the next one.
    entry.t1 = Math.max(entry.t1, entry.t0 + speechSeconds(text), this.feed.now() + CLAUSE.goesOn)
    entry.hold = entry.t1 - entry.apex
  }

  /** Whether an open clause already holds a whole list word. */
  private countsAlready({ text, run }: Clause, said: string, ended: boolean): boolean {
    const { turn } = this
    const { near, open, sure } = listState(turn.list)
    const marker = listMarker(text, { listing: near, open, sure, langs: turn.langs, run })
    if (!marker) return false
    const atEnd = marker.at + marker.len >= text.length
    if (!atEnd || ended || marker.ends) return true
    // A word that is still being said may yet be the first of "one day".
    const now = this.feed.now()
    turn.tail = { text: said, at: Math.max(now, this.feed.clock.wordAt(said.length, turn.timing) ?? now) }
    return false
  }

  /** Places a clause's gesture; gives the count that grows with its clause. */
  private liveClause(clause: Clause, first: boolean, said: string): GestureEntry | null {
    const { feed, turn } = this
    const { list, langs } = turn
    const { text, start, run } = clause
    const { n, since, total } = list
    const plan = planClause(text, { index: first ? 0 : 1, list, run, langs })
    const now = feed.now()
    // Words may arrive well ahead of their sound.
    const t0 = Math.max(now + CLAUSE.wait, feed.clock.wordAt(start, turn.timing) ?? now)
    const duration = Math.max(CLAUSE.shortest, speechSeconds(text))
    const lead = plan.marker ? speechSeconds(text.slice(0, plan.marker.at)) : 0
    const entry: GestureEntry = {
      gesture: plan.gesture,
      t0,
      t1: t0 + duration,
      apex: t0 + Math.min(duration, CLAUSE.apex + lead),
      text,
    }
    if (plan.gesture === 'count') {
      const at = plan.marker?.at ?? 0
      const word = feed.clock.wordAt(start + at, turn.timing) ?? now
      entry.apex = Math.max(word - LIVE_COUNT.lead, now + LIVE_COUNT.soonest)
      entry.t0 = Math.max(now, word - lead)
      entry.t1 = Math.max(entry.apex, word) + Math.max(CLAUSE.shortest, speechSeconds(text.slice(at)))
      entry.rise = entry.apex - now
      entry.count = plan.count
      entry.side = plan.side
      entry.strong = plan.marker?.strong === true || !plan.unsure
    }
    feed.talk()?.boundary(t0)
    if (entry.gesture === 'none') feed.talk()?.says(entry)
    else feed.place(turn, [entry], Math.max(0, entry.t0 - (turn.last?.t1 ?? entry.t0)))

    const context = said.slice(0, start)
    const span = { t0, t1: t0 + duration }
    // A sure count takes no hint; only her whole clips still have to be chosen.
    if (!entry.strong) {
      const cand = entry.gesture === 'count' ? null : listCandidate(text, { langs, run })
      const next = cand ? localIndex(cand, list) : 0
      const hint = { entry, cand, list, n: list.n, next, before: { n, since, total } }
      feed.questions.ask(text, context).then((answer) => this.take(answer, hint))
    } else if (feed.talk()?.motionChoices().length) feed.questions.ask(text, context)
    feed.rank(text, span, context)
    return entry.strong && turn.last?.t0 === entry.t0 ? turn.last : null
  }

  /** What the decision service thinks of a clause, if it still comes in time. */
  private take(answer: GestureAnswer | null, { entry, cand, list, n, next, before }: Hint): void {
    const { turn, feed } = this
    const gesture = answer?.gestures[0]
    const item = answer?.items?.[0]
    const counts = gesture === 'count'
    const counted = entry.gesture === 'count'
    const now = feed.now()
    // Until then her hand is still on its way, or the clause has not been heard.
    const late = now > entry.apex
    const same = turn.list === list && list.n === n
    // It may see a list where the clause itself has no word of one.
    if (counts && !counted && !cand) return
    if (counts && same) {
      const marker = cand ?? { n: entry.count ?? 0, strong: entry.strong === true }
      if (ruloConfirms(list, marker, item)) list.confirmed = true
      if (late && !counted && (!item || item === next)) moveOn(list, next)
    }
    if (!isGesture(gesture) || gesture === entry.gesture || late || turn.list !== list) return

    const talk = feed.talk()
    const kept = talk?.meaning.find(({ t0, text }) => t0 === entry.t0 && text === entry.text)
    if (kept && kept === turn.last && !counts) turn.last = null
    // A number that was none doesn't count: the next one would be a finger too many.
    if (counted && same) Object.assign(list, before)
    if (gesture === 'none') {
      if (kept) talk?.withdraw(kept)
      return
    }
    if (counts) {
      if (!same) return
      moveOn(list, next)
      entry.count = next
      entry.side = list.side
    }
    entry.gesture = gesture
    entry.apex = Math.max(entry.apex, now + CLAUSE.rise)
    entry.t1 = Math.max(entry.t1, entry.apex + CLAUSE.rise)
    if (!kept) {
      feed.place(turn, [entry], 0)
      return
    }
    const { count, apex, side = kept.side } = entry
    Object.assign(kept, { gesture, count, apex, side, t1: Math.max(kept.t1, entry.t1) })
  }
}

/** A clause as it stood when the decision service was asked about it. */
interface Hint {
  readonly entry: GestureEntry
  /** A word of it that would count if this were surely a list, and the number it would show. */
  readonly cand: ListMarker | null
  readonly next: number
  readonly list: CountedList
  readonly n: number
  /** The list before the clause counted. */
  readonly before: Pick<CountedList, 'n' | 'since' | 'total'>
}

function moveOn(list: CountedList, n: number): void {
  list.n = n
  list.since = 0
}
