import type { CaptionRow } from '../../src/companion/caption-row'
import type { SpokenWord } from './reply-voice'
import type { StageLink } from './stage-link'

/** One side's line of a call as it grows: on the screen, and as the caption rows that her page reads. */
export class Caption {
  private text = ''
  private readonly start: number

  /** `now` is the call's clock, ms. */
  constructor(
    readonly id: string,
    private readonly role: 'user' | 'assistant',
    private readonly line: HTMLElement,
    private readonly stage: StageLink,
    private readonly now: () => number,
  ) {
    this.start = now()
  }

  /** The whole line so far, which may correct what was heard before. */
  hear(text: string): void {
    if (text === this.text) return
    this.send(text, {})
  }

  /** One more word of hers, with its place in her speech. */
  add({ word, startMs, endMs }: SpokenWord): void {
    this.send(this.text + word, {
      delta: word,
      delta_start_ms: this.start + startMs,
      delta_end_ms: this.start + endMs,
    })
  }

  private send(text: string, delta: Partial<CaptionRow>): void {
    this.text = text
    this.line.textContent = text
    this.line.scrollIntoView({ block: 'end' })
    const { id, role, start } = this
    const row: CaptionRow = { id, role, text, start_ms: start, end_ms: this.now(), ...delta }
    this.stage.call('transcript', row)
  }
}
