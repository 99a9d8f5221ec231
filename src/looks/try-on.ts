import type { AskInstinct } from '../companion/decisions'
import type { LookQuestion } from '../companion/instinct-protocol'
import type { PreparedLook } from '../options/avatar3d-appearance'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import type { LookCatalogue } from './look-catalogue'
import type { LookRecord } from './look-record'
import type { LookRules } from './look-rules'

/** Who ordered a batch of looks. */
export interface StylingProvider {
  readonly source: 'local' | 'rulo' | 'saved'
  /** Why the order is local; empty when the decision service ranked. */
  readonly reason: string
  /** How many looks were composed. */
  readonly candidates: number
  readonly latencyMs?: number
  /** Look ids in the service's order. */
  readonly ranking?: readonly string[]
}

/** Looks in the order in which to try them. */
export interface LookRanking {
  readonly ranked: readonly LookRecord[]
  /** For the user. */
  readonly notes: readonly string[]
  readonly rules: LookRules | null
  /** Null when nothing could be composed. */
  readonly provider: StylingProvider | null
}

/** More for the question that ranks looks: her taste, what the user liked, what she wears. */
export type LookContext = Partial<Pick<LookQuestion, 'taste' | 'current' | 'liked' | 'passed'>>

/** What looks to rank. */
export interface RankRequest {
  /** The user's words; empty for a surprise. */
  readonly prompt?: string
  /** The same with what else was heard in them, for the look engine and the service. Nobody reads it to the user. */
  readonly meant?: string
  /** Looks to rank instead of new ones, with their notes. */
  readonly looks?: readonly LookRecord[]
  readonly notes?: readonly string[]
  readonly extra?: LookContext
}

/** An open try-on. */
export interface TryOn {
  readonly avatar: Avatar3D
  /** All that she had on when it began. */
  readonly original: LookSelection
  /** The looks being tried, with what came with them. */
  ranked: readonly LookRecord[]
  prompt: string
  meant: string
  notes: readonly string[]
  rules: LookRules | null
  provider: StylingProvider | null
  /** The place of the look last tried; -1 before the first. */
  index: number
  /** The look on show as she wears it; null before the first. */
  recipe: LookRecord | null
}

/** What the host shows of the try-on. */
export interface TryOnState {
  readonly open: boolean
  readonly busy: boolean
  /** A look is on show that nobody has kept yet. */
  readonly preview: boolean
  readonly saving: boolean
  readonly prompt: string
  readonly title: string
  readonly message: string
  readonly provider: StylingProvider | null
  readonly notes: readonly string[]
  /** The place of the look on show, from 1. */
  readonly position: number
  readonly total: number
}

/** A look kept in My Looks. */
export interface SavedLook {
  readonly id: string
  readonly name: string
  /** The words that it was made for. */
  readonly asked?: string
  readonly selection: LookSelection
}

/** A look on its way into My Looks. */
export interface NewLook {
  /** At most 60 characters. */
  readonly name: string
  readonly selection: LookSelection
  readonly recipe: {
    readonly prompt: string
    readonly tags: readonly string[]
    readonly palette: readonly string[]
    readonly source: 'rulo' | 'rules'
  }
}

/** What the try-on needs of its host. */
export interface LookPreviewOptions {
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  getSlug?(): string
  catalogue?(avatar: Avatar3D, slug: string): LookCatalogue
  /** How the artist dresses her, as it is written; null when nobody says. */
  defaults?(): Readonly<Record<string, unknown>> | null
  /** Without it looks keep their local order. */
  readonly decide?: AskInstinct
  /** Loads a look's colours unseen; fails once `valid` says that nobody wants them. */
  prepare(avatar: Avatar3D, selection: LookSelection, valid: () => boolean): Promise<PreparedLook>
  /** Has her stand up to show what she puts on, above all when it is new; done once she stands. */
  standUp?(isNew: boolean, valid: () => boolean): Promise<void>
  /** Puts a prepared look on, and disposes of the preparation. */
  apply(avatar: Avatar3D, selection: LookSelection, prepared: PreparedLook): void
  /** Runs once a look is on. */
  reveal?(avatar: Avatar3D, recipe: LookRecord, valid: () => boolean): Promise<void>
  /** Something else takes her body over. */
  release?(avatar: Avatar3D): void
  /** The app keeps this look for her. Fails when she is no longer the one on the stage. */
  persist(avatar: Avatar3D, selection: LookSelection): Promise<void>
  /** Null when nothing was stored; fails with a message for the user. */
  saveMine?(avatar: Avatar3D, look: NewLook): Promise<{ readonly id: string; readonly name: string } | null>
  changed?(state: TryOnState): void
  /** For the looks' random numbers. The time in milliseconds when left out. */
  seed?(): number
  extra?(avatar: Avatar3D): LookContext
  remember?(kind: 'liked' | 'passed', look: LookRecord): void
}
