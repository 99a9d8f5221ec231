import { Caption } from './captions'
import type { Lines } from './lines'
import type { StageLink } from './stage-link'

/** A call on this phone: its clock, and both sides' words as captions while they are said. */
export class PhoneCall {
  private readonly begun = performance.now()
  private readonly ticking: ReturnType<typeof setInterval>
  private rows = 0
  /** The user's line that still grows. */
  private yours: Caption | null = null

  /** `told` gets the time of the call every second, as "1:05". */
  constructor(
    private readonly stage: StageLink,
    private readonly lines: Lines,
    told: (time: string) => void,
  ) {
    const tell = () => {
      const seconds = Math.floor(this.now() / 1000)
      told(`${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`)
    }
    tell()
    this.ticking = setInterval(tell, 1000)
    stage.call('call', true)
  }

  /** What the user has said of this line so far. */
  hearYou(text: string): void {
    this.yours ??= this.caption('user')
    this.yours.hear(text)
  }

  /** The user's line is over; gives its row. */
  endYours(): string {
    const row = this.yours?.id ?? ''
    this.yours = null
    return row
  }

  /** A new line of hers. */
  hers(): Caption {
    return this.caption('assistant')
  }

  end(): void {
    clearInterval(this.ticking)
    this.stage.call('call', false)
  }

  private caption(role: 'user' | 'assistant'): Caption {
    const line = this.lines.add(role === 'user' ? 'yours' : 'hers', '')
    return new Caption(`${role}-${++this.rows}`, role, line, this.stage, () => this.now())
  }

  private now(): number {
    return performance.now() - this.begun
  }
}
