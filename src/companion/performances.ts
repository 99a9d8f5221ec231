import { pickOne } from './reaction-slot'

const KEPT = 6
const RECENT = 300_000 // ms

/** A clip that she was asked for, and when (page time, ms). */
export interface Performance {
  readonly id: string
  readonly at: number
}

/** The latest clips that she was asked for. Moods are not among them. */
export class Performances {
  private readonly list: Performance[] = []

  constructor(
    private readonly now: () => number,
    private readonly random: () => number,
  ) {}

  note(clip: string): void {
    if (!clip) return
    this.list.push({ id: clip, at: this.now() })
    if (this.list.length > KEPT) this.list.shift()
  }

  /** The latest one, while it is recent enough to be meant by "another". */
  last(): Performance | null {
    const last = this.list.at(-1)
    return last && this.now() - last.at < RECENT ? last : null
  }

  /** One of the clips that she hasn't played lately, if there is one. */
  pickFresh<Clip extends { readonly id: string }>(pool: readonly Clip[]): Clip | null {
    const known = new Set(this.list.map(({ id }) => id))
    const last = this.list.at(-1)?.id
    const fresh = pool.filter(({ id }) => !known.has(id))
    const others = pool.filter(({ id }) => id !== last)
    return pickOne([fresh, others, pool].find((clips) => clips.length > 0) ?? [], this.random)
  }
}
