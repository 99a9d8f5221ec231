import type { Side } from '../../skeleton/sides'
import type { GestureEntry } from '../gestures/gesture-entry'
import { endOf } from '../gestures/gesture-queue'
import { isGesture } from '../gestures/meaning-gestures'
import { isPronoun } from '../lists/english-chinese-lists'
import { type Languages, languagesOf } from '../lists/list-languages'
import type { ListMarker } from '../lists/list-marker'
import { listMarker } from '../lists/list-markers'
import { speechSeconds } from './clause-timing'
import { type Clause, clauses, wordsOf } from './clauses'
import {
  type CountedList,
  type GestureAnswer,
  isComplete,
  LIST,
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
  /** What she still says goes on for so long after each word: the next one may come after a pause, and late. */
  goesOn: 1.2,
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
/** From an item's number to the end of its sentence. A mark right after the number, as in "Third.", ends nothing. */
const ITEM = /^[^\p{L}\p{N}]*[\p{L}\p{N}](?:[^.!?。！？؟।\n]|\.(?!\s|$))*(?:[!?。！？؟।\n]|\.(?=\s|$))/u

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
  /** Where a clause starts that surely counts, and had its gesture before it was complete. */
  early: number | null
  /** The character after the last number counted, and whether that surely belongs to a list. */
  item: { readonly at: number; readonly sure: boolean } | null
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
  item: null,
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
    const final = place?.final === true
    this.read(text, final)
    // A final text has no new words.
    if (!final) this.holdCount(text)
  }

  /** A number word that was waited on long enough counts. Its clause may still go on, as in "the fourth one". */
  tick(): void {
    const { tail } = this.turn
    if (!tail || this.feed.now() - tail.at < LIVE_COUNT.tail) return
    this.turn.tail = null
    this.read(tail.text, false, true)
  }

  /** Another turn: a fresh one, unless the same segment of her speech goes on into it after an interjection. */
  private begin(name: string, place: SpeechPlace | null): void {
    const { turn } = this
    if (!place || !turn.name || place.segment !== turn.segment) {
      this.turn = newTurn(name, this.feed.hand())
      return
    }
    const shift = place.base - turn.base
    const early = turn.early === null ? null : turn.early + shift
    const item = turn.item && { ...turn.item, at: Math.max(0, turn.item.at + shift) }
    const doneAt = Math.max(0, turn.doneAt + shift)
    const from = Math.max(0, turn.from + shift)
    this.turn = { ...turn, name, doneAt, from, early, item, timing: null, tail: null }
  }

  private read(text: string, final: boolean, waited = false): void {
    const { turn } = this
    const ended = final || waited || ENDED.test(text)
    const said = this.cut(text)
    said.forEach((clause, index) => {
      if (clause.start < turn.doneAt) return
      const short = wordsOf(clause.text) < SHORT
      const open = index === said.length - 1 && !final && (!ended || waited || short)
      if (open && !this.countsAlready(clause, text, ended)) return
      const first = turn.doneAt === 0
      turn.doneAt = clause.end
      this.liveClause(clause, first, text)
      turn.early = open && turn.last?.strong ? clause.start : null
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
    if (!across || across.start === early || isPronoun(text, doneAt)) return said
    // A short clause had its gesture, and now counts as the beginning of the words after it. Those are still new.
    return cutFrom(doneAt)
  }

  /**
   * More words came: the number of the item that they belong to stays up. A hand that sank between two of them
   * would spring back with the next item.
   */
  private holdCount(text: string): void {
    const { feed, turn } = this
    const { last, item, list, timing } = turn
    const now = feed.now()
    if (!last || !item?.sure || endOf(last) < now) return
    const said = Math.max(now, feed.clock.wordAt(text.length, timing) ?? now)
    const sentence = ITEM.exec(text.slice(item.at))
    if (sentence && isComplete(list)) last.t1 = Math.min(last.t1, said)
    else if (!sentence || this.mayFollow(item.at + sentence[0].length)) {
      last.t1 = Math.max(last.t1, said + CLAUSE.goesOn)
    }
    last.hold = last.t1 - last.apex
  }

  /** Whether the next item may still come after the last one's sentence, which ended at a character. */
  private mayFollow(end: number): boolean {
    const { list, doneAt } = this.turn
    // She may explain an item before she comes to the next one that she announced.
    if (list.n > 0 && list.total > list.n) return list.since < LIST.open
    // Otherwise the sentence after it tells, once it has a gesture of its own.
    return doneAt <= end
  }

  /** Whether an open clause already holds a whole list word. */
  private countsAlready({ text, run }: Clause, said: string, ended: boolean): boolean {
    const { turn } = this
    const { near, open, sure } = listState(turn.list)
    const marker = listMarker(text, { listing: near, open, sure, langs: turn.langs, run })
    if (!marker) return false
    const atEnd = marker.at + marker.len >= text.length
    if (!atEnd || ended || marker.ends) return true
    // A word that is still being said may yet be the first of "one day". Where words come late, so does the next.
    const now = this.feed.now()
    const { startMs = 0, endMs = 0 } = turn.timing?.spans.at(-1) ?? {}
    const next = now + (endMs - startMs) / 1000
    turn.tail = { text: said, at: Math.max(next, this.feed.clock.wordAt(said.length, turn.timing) ?? now) }
    return false
  }

  /** Places a clause's gesture. */
  private liveClause(clause: Clause, first: boolean, said: string): void {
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
      // "Then" goes on with a list only where there is one.
      const sure = plan.marker?.kind === 'next' ? turn.item?.sure === true : entry.strong
      turn.item = { at: start + at + (plan.marker?.len ?? 0), sure }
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
