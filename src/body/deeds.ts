import type { LookPlace } from '../looks/put-back'
import type { LookSelection } from '../options/look-selection'
import type { LastPose } from './pose-choice'
import type { Language } from './sentence'

/** One thing that was done to her, by whoever asked for it. */
interface Done {
  /** Whether it still shows on her, or is on its way. */
  shows(): boolean
  /** Takes it back. True when she is as she was before it. */
  undo(): boolean | Promise<boolean>
}

export interface WalkDeed extends Done {
  readonly kind: 'walk'
}

/** A change to how she looks or stands. */
interface Change extends Done {
  /** When it began, ms. */
  readonly at: number
}

export interface LookDeed extends Change {
  readonly kind: 'look'
  /** What she wore. */
  readonly before: LookPlace
}

export interface PoseDeed extends Change {
  readonly kind: 'pose'
  /** What it was chosen for, when it was asked for in words: "another pose" goes on from there. */
  readonly chosen: LastPose | null
  /** What she says to "save it" when the pose is kept already; empty for one that can be saved. */
  kept(lang?: Language): string
}

export type Deed = WalkDeed | LookDeed | PoseDeed
type DeedOf<Kind> = Extract<Deed, { readonly kind: Kind }>

const REMEMBERED = 16 // deeds

/**
 * What was done to her lately: what "go back", "save it" and "another" mean. A deed is noted as it begins, so that "go
 * back" ends one that is still on its way. What came to nothing doesn't show.
 */
export class Deeds {
  /** The newest last. */
  private all: readonly Deed[] = []

  note<Noted extends Deed>(deed: Noted): Noted {
    this.all = [...this.all, deed].slice(-REMEMBERED)
    return deed
  }

  /** Nothing came of it. */
  forget(deed: Deed): void {
    this.all = this.all.filter((one) => one !== deed)
  }

  /** She wears again what she wore before that deed: no later one counts either. */
  forgetLooksSince(deed: Deed | undefined): void {
    const first = deed ? this.all.indexOf(deed) : -1
    this.all = this.all.filter(({ kind }, place) => kind !== 'look' || place < first)
  }

  /** All looks of a try-on were put back at once. */
  forgetTryOn(): void {
    this.forgetLooksSince(this.all.findLast((deed) => deed.kind === 'look' && !deed.before.tryOn))
  }

  /** The latest that still shows, of the kinds named. Null without one. */
  latest<Kind extends Deed['kind']>(...kinds: readonly Kind[]): DeedOf<Kind> | null {
    const isNamed = (deed: Deed): deed is DeedOf<Kind> => (kinds as readonly string[]).includes(deed.kind)
    return this.all.filter(isNamed).findLast((deed) => deed.shows()) ?? null
  }

  /** What she wore before what she wears now, the newest first. */
  get earlierLooks(): readonly LookSelection[] {
    return this.all.flatMap((deed) => (deed.kind === 'look' ? [deed.before.selection] : [])).toReversed()
  }

  /** The pose last chosen for the user's words, whether or not she is still in it. */
  get lastPose(): LastPose | null {
    return this.all.flatMap((deed) => (deed.kind === 'pose' && deed.chosen) || []).at(-1) ?? null
  }
}
