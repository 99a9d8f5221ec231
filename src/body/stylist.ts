import type { Decision, DecisionRequest } from '../companion/decisions'
import type { LookCatalogue } from '../looks/look-parts'
import type { LookPreview } from '../looks/look-preview'
import type { PoseStudio } from '../poses/pose-studio'
import type { Avatar3D } from '../renderer/avatar3d'

/** Carries out looks, shows, acts and photos, and remembers the user's taste. */
export interface Stylist {
  /** The fashion show that waits for the user's pick. */
  readonly showing: object | null
  /** Ends a show under way. */
  stop(): void
  /** What the decision service ranks looks with. */
  extra(): Readonly<Record<string, unknown>>
  remember(kind: 'liked' | 'passed', recipe: object): void
}

/** Puts one question; null leaves the choice to the local rules. */
export type Decide = (request: DecisionRequest) => Promise<Decision | null>

/** What the user liked or passed over. */
export interface TasteEntry {
  readonly title?: string
  readonly description?: string
  readonly tags?: readonly string[]
}

export interface TasteMemory {
  /** Short texts, newest first. */
  recent(): { readonly liked: readonly string[]; readonly passed: readonly string[] }
  add(kind: 'liked' | 'passed', entry: TasteEntry): void
}

/** What opens an acted feeling: the first of the clips that she has, else a beat of the stage. */
export interface ActInfo {
  readonly clips?: readonly string[]
  readonly beat?: string
}

export interface StylistOptions {
  readonly looks: LookPreview
  readonly poses: PoseStudio
  readonly decide: Decide
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  catalogue(): LookCatalogue | null
  /** One of her own body poses; the empty id is her usual stance. */
  wearPreset(id: string): boolean
  /** A line of a show, said as it happens. */
  say(text: string): void
  /** Holds a felt expression; false where she doesn't. */
  face(name: string, ms: number): boolean
  accent(act: string, info: ActInfo): Promise<void>
  /** Between the looks of a show. */
  flourish(): Promise<void>
  /** A photo as a data URL. */
  snapshot(): Promise<string | null>
  /** The id it is kept under. */
  savePhoto(png: string): Promise<string | null>
  readonly taste: TasteMemory
  context(): { readonly conversation: readonly string[]; readonly music: string }
  /** A companion suggests only when asked. */
  level(): 'companion' | 'lively'
}
