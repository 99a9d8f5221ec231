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

/** She has made a face that she was asked for. */
export interface FaceDeed extends Done {
  readonly kind: 'face'
  readonly name: string
}

/** One that others of its kind may follow: "another one" is one of these. */
interface Change extends Done {
  /** When it began, ms. */
  readonly at: number
}

/** She has danced, waved or jumped. Nothing of it is left to take back. */
export interface MotionDeed extends Change {
  readonly kind: 'motion'
  readonly clip: string
}

/** She has had her picture taken. */
export interface PhotoDeed extends Change {
  readonly kind: 'photo'
}

export interface LookDeed extends Change {
  readonly kind: 'look'
  /** What she wore. */
  readonly before: LookPlace
  /** It is one of My Looks. */
  readonly isSaved: boolean
}

export interface PoseDeed extends Change {
  readonly kind: 'pose'
  /** What it was chosen for, when it was asked for in words: "another pose" goes on from there. */
  readonly chosen: LastPose | null
  /** She has only taken it to have her picture taken: nobody asked for it. */
  readonly isForPhoto?: true
  /** What she says to "save it" when the pose is kept already; empty for one that can be saved. */
  kept(lang?: Language): string
}

export type Deed = WalkDeed | FaceDeed | MotionDeed | PhotoDeed | LookDeed | PoseDeed
type DeedOf<Kind> = Extract<Deed, { readonly kind: Kind }>

export type Changed = Exclude<Deed, WalkDeed | FaceDeed>

const REMEMBERED = 16 // deeds
/** So long after a deed a line may be about it: "the blue one", "another one", "I liked the first one better". */
export const TALKED_ABOUT = 120_000 // ms

/** What of her can be liked better than something before it, whatever photos were taken meanwhile. */
export const isAsked = (deed: Deed): deed is LookDeed | PoseDeed =>
  deed.kind === 'look' || (deed.kind === 'pose' && !deed.isForPhoto)

/**
 * What was done to her lately: what "go back", "save it", "another" and "the first one" mean. A deed is noted as it
 * begins, so that "go back" ends one that is still on its way. What came to nothing doesn't show.
 */
export class Deeds {
  /** The newest last. */
  private all: readonly Deed[] = []

  note<Noted extends Deed>(deed: Noted): Noted {
    this.all = [...this.all, deed].slice(-REMEMBERED)
    return deed
  }

  /** Notes what is over by itself. */
  pass(deed: Pick<MotionDeed, 'kind' | 'at' | 'clip'> | Pick<PhotoDeed, 'kind' | 'at'>): void {
    this.note({ ...deed, shows: () => false, undo: () => false })
  }

  /** Nothing came of it. */
  forget(deed: Deed): void {
    this.all = this.all.filter((one) => one !== deed)
  }

  /** Takes a deed back, and with it all of its kind that came later. True when she is as she was before it. */
  async undo(deed: Deed): Promise<boolean> {
    const isBack = await deed.undo()
    if (isBack) this.forgetSince(deed.kind, deed)
    return isBack
  }

  /** All looks of a try-on were put back at once. */
  forgetTryOn(): void {
    const worn = this.all.findLast((deed) => deed.kind === 'look' && !deed.before.tryOn)
    this.forgetSince('look', worn)
  }

  /** The latest that still shows, of the kinds named. Null without one. */
  latest<Kind extends Deed['kind']>(...kinds: readonly Kind[]): DeedOf<Kind> | null {
    const isNamed = (deed: Deed): deed is DeedOf<Kind> => (kinds as readonly string[]).includes(deed.kind)
    return this.all.filter(isNamed).findLast((deed) => deed.shows()) ?? null
  }

  /** The latest look or pose that somebody asked for and that still shows. */
  get latestAsked(): LookDeed | PoseDeed | null {
    return this.all.filter(isAsked).findLast((deed) => deed.shows()) ?? null
  }

  /**
   * What "undo that" means, whatever it was. Once she has taken a pose or clothes since, a step is no longer the last
   * thing done, though she still stands where it took her.
   */
  get latestDone(): Deed | null {
    const latest = this.latest('walk', 'face', 'look', 'pose')
    const isOld = latest?.kind === 'walk' && this.all.slice(this.all.indexOf(latest)).some(isAsked)
    return isOld ? null : latest
  }

  /** The first change of her clothes that is remembered, though others came over it. Null without one. */
  get firstLook(): LookDeed | null {
    return this.all.find((deed) => deed.kind === 'look') ?? null
  }

  /**
   * What she has done one after the other of the latest kind, the newest last, while a line may still be about it.
   * She may have left a pose since; clothes that she no longer wears don't count.
   * @param counts what there is to compare, when it isn't all of it
   */
  recent(now: number, counts: (deed: Deed) => boolean = () => true): readonly Changed[] {
    const walked = this.all.findLastIndex(({ kind }) => kind === 'walk')
    const done = this.all.filter(
      (deed, i): deed is Changed =>
        deed.kind !== 'walk' &&
        deed.kind !== 'face' &&
        counts(deed) &&
        (deed.kind !== 'look' || deed.shows()) &&
        // "A little more", after a wave and a step closer, means the step.
        (deed.kind !== 'motion' || i > walked),
    )
    const run: Changed[] = []
    let later = now
    for (const deed of done.toReversed()) {
      if (later - deed.at >= TALKED_ABOUT || (run[0] && run[0].kind !== deed.kind)) break
      run.unshift(deed)
      later = deed.at
    }
    return run
  }

  /** What she wore before what she wears now, the newest first. */
  get earlierLooks(): readonly LookSelection[] {
    return this.all.flatMap((deed) => (deed.kind === 'look' ? [deed.before.selection] : [])).toReversed()
  }

  /** The pose last chosen for the user's words, whether or not she is still in it. */
  get lastPose(): LastPose | null {
    return this.all.flatMap((deed) => (deed.kind === 'pose' && deed.chosen) || []).at(-1) ?? null
  }

  private forgetSince(kind: Deed['kind'], first: Deed | undefined): void {
    const from = first ? this.all.indexOf(first) : -1
    this.all = this.all.filter((deed, place) => deed.kind !== kind || place < from)
  }
}
