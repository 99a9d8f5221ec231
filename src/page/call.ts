import { GOING_ON } from '../companion/asked-motion'
import type { CaptionRow } from '../companion/caption-row'
import { withoutName } from '../companion/normalize-request'
import type { HerSpeech } from '../talk/words/her-speech'
import type { TranscriptSegments, UserSegment } from '../talk/words/transcript-segments'
import { messageOf, post } from './bridge'
import { Errands } from './errands'
import { Exchange } from './exchange'
import type { Page } from './page'
import { rewritten } from './rewritten'
import { callTime, StepReader } from './step-reader'
import { Walks } from './walks'

const LINE = 700 // characters of a line for the voice model
const CONTEXT_LINE = 400 // characters of a line of the conversation
/** Her hands follow a line of hers so far: a quarter of an hour of speech. Each clause takes its time. */
const GESTURED = 15_000 // characters
/** Her body is made ready for what the user asks only while she herself is silent this long, ms. */
const SILENCE = 400

/**
 * A voice call as her page follows it: every caption goes to whoever reads it, in a fixed order.
 * Nobody's failure keeps the others from hearing it.
 */
export class Call {
  on = false
  /** A task that the call handed off is under way. */
  working = false
  /** Rises with every new line of the user, and only then: what she says first in a call answers none. */
  turn = 0
  /** The latest segment of the user's words that settled. */
  lastHeard: Pick<UserSegment, 'id' | 'text'> | null = null
  readonly exchange = new Exchange()
  readonly errands: Errands
  readonly walks: Walks
  readonly segments: TranscriptSegments | null
  readonly herSpeech: HerSpeech | null

  private calls = 0
  /** The user's newest row, and when it began and was last heard. */
  private userRow = { id: '', start: Number.NaN, end: Number.NaN }
  /** Her newest line, and how often a line of this turn was rewritten instead of going on. */
  private said = { turn: 0, text: '', rewrites: 0 }
  private chat = { user: '', assistant: '' }
  private readonly steps: StepReader

  constructor(private readonly page: Page) {
    const { herSpeech, segments } = page.collaborators
    this.walks = new Walks(page)
    this.errands = new Errands(page)
    this.steps = new StepReader((row, before) => {
      if (this.on && !this.walks.done(row.id) && this.walks.asksBack(row.text, before)) {
        this.walks.stepBack([row.id, this.segmentOf(row.id)])
      }
    })
    this.herSpeech =
      herSpeech?.({
        feed: (turn, text, timing, segment) => page.talkFeed?.text(turn, text, timing, segment),
      }) ?? null
    this.segments =
      segments?.({
        partial: (id, words, { continues }) => this.heardPartial(id, words, continues),
        final: (segment) => this.heardWordsFinal(segment),
      }) ?? null
  }

  /** Told again of a call that is on, it stays the same call: its rows keep their ids, and what they asked for is done. */
  start(): void {
    if (this.on) return
    this.on = true
    this.calls++
    this.forget()
    attempt(() => this.page.instinct?.start())
    attempt(() => this.page.avatar?.talkLayer?.preload())
  }

  end(): void {
    this.on = false
    this.forget()
    for (const reader of [this.page.instinct, this.herSpeech, this.page.talkFeed, this.segments])
      attempt(() => reader?.reset())
    this.page.voice.endCall()
    this.page.studios.voice = null
  }

  /** One caption event. Its order matters: a step back is read before the same words settle as a request. */
  transcript(event: CaptionRow): void {
    if (!this.on) return
    const said = String(event.text ?? '')
    const text = event.role === 'user' ? this.spokenTo(said) : said
    const row = { ...event, id: this.rowId(event.id), text }
    if (row.role === 'user' && row.id) {
      if (row.id !== this.userRow.id) this.turn++
      this.userRow = { id: row.id, start: callTime(row.start_ms), end: callTime(row.end_ms) }
    }
    if (row.role === 'assistant') this.exchange.answer(callTime(row.start_ms))
    attempt(() => this.page.instinct?.receive(row))
    attempt(() => this.steps.heardStep(row))
    if (row.role === 'user' || row.role === 'assistant') this.chat[row.role] = said
    const { final, text: heard = '' } = this.segments?.rows.get(row.id) ?? {}
    if (row.role === 'user') {
      attempt(() => this.segments?.update(row.id, final ? rewritten(heard, text) : text))
    }
    if (row.role === 'assistant' && typeof event.text === 'string') this.talkText(row)
  }

  /** The turn that her latest words belong to; between calls, the one that her next words will. */
  get saidTurn(): number {
    return this.said.turn
  }

  /** A row's id on this page. Every call numbers its rows afresh, so the app's ids come back. */
  rowId(id: unknown): string {
    return id ? `${this.calls}:${id}` : ''
  }

  /** The row that a hand-off is about: the user's newest when it names none. */
  rowHandedOff(id: unknown): string {
    return this.rowId(id) || (this.on ? this.userRow.id : '')
  }

  /** The segment of the user's words that a row is on. */
  segmentOf(row: string): string {
    return this.segments?.currentSegmentFor(row) ?? row
  }

  /** A line of the user's without her name. */
  spokenTo(line: string): string {
    return withoutName(line, this.page.avatar?.options?.data.name ?? '')
  }

  /** The latest line of each side, as context for her choices. */
  lines(): string[] {
    const { user, assistant } = this.chat
    const lines = [
      ['User', user],
      ['Her', assistant],
    ]
    return lines.flatMap(([who, text]) => (text ? `${who}: ${text.slice(0, CONTEXT_LINE)}` : []))
  }

  /** Gives the voice model something to say; false when no call is on. */
  tellHer(text: string): boolean {
    if (this.on) post('commentary', { text: text.slice(0, LINE) })
    return this.on
  }

  /** What was said belongs to one call. */
  private forget(): void {
    this.working = false
    this.steps.forget()
    this.said = { turn: this.turn, text: '', rewrites: 0 }
    this.chat = { user: '', assistant: '' }
    this.lastHeard = null
    this.exchange.forget()
    this.errands.drop()
  }

  /** Hands her words to her gestures. */
  private talkText({ text: whole, delta, delta_start_ms, delta_end_ms }: CaptionRow): void {
    const { said, turn } = this
    const text = whole.slice(0, GESTURED)
    if (said.turn !== turn) this.said = { turn, text, rewrites: 0 }
    else if (!text.startsWith(said.text)) said.rewrites++
    this.said.text = text
    attempt(() => {
      if (typeof delta === 'string') {
        const words = delta.slice(0, Math.max(0, GESTURED - whole.length + delta.length))
        this.herSpeech?.heard(String(turn), words, callTime(delta_start_ms), callTime(delta_end_ms))
      } else this.page.talkFeed?.text(`${turn}:${this.said.rewrites}`, text)
    })
  }

  private heardPartial(segment: string, words: string, continues: boolean): void {
    const { id, start, end } = this.userRow
    this.exchange.hear({ id: segment, text: words }, segment === id ? start : end)
    const ahead = performance.now() - this.page.spokeAt > SILENCE
    attempt(() => this.page.studios.route?.heardPartial(segment, words, { continues, ahead }))
  }

  private heardWordsFinal({ id, text, continues }: UserSegment): void {
    const { lastHeard } = this
    const before = continues ? (lastHeard?.text ?? '') : ''
    this.lastHeard = { id, text }
    const { route } = this.page.studios
    // "Wave", and after a breath "and then sit down".
    const isOne = lastHeard && before && GOING_ON.test(text) && !route?.turns.kind(lastHeard.id)
    const whole = isOne ? `${before} ${text}` : text
    if (route?.isMeantForHer(whole) !== false && this.errands.begin({ id, text: whole }, 'call')) return
    const walked = this.walks.done(id)
    if (walked || this.walks.asksBack(text, before)) {
      attempt(() => route?.ahead.settle(id, null))
      if (!walked) this.walks.walkTurn('back', [id, rowOf(id)])
      return
    }
    try {
      route?.heard({ id, text: this.walks.meant(text), continues }, { others: true })
    } catch (error) {
      post('warning', { message: `body words skipped: ${messageOf(error)}` })
    }
  }
}

/** The caption row that a segment is a piece of. */
export const rowOf = (segment: string): string => segment.replace(/#\d+$/, '')

/** Does it if it can be done. Late failures are dropped as well. */
function attempt(act: () => unknown): void {
  try {
    const done = act()
    if (done instanceof Promise) done.catch(() => {})
  } catch {
    // The next caption may do better.
  }
}
