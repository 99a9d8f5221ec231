import type { AskInstinct } from '../companion/decisions'
import type { PreparedLook } from '../options/avatar3d-appearance'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'

export interface BuiltinLook {
  readonly id: string
  readonly name?: string
  readonly selection: LookSelection
  readonly swatches: readonly string[]
}

/** A look kept in My Looks. */
export interface SavedLook {
  readonly id: string
  readonly name: string
  readonly selection: LookSelection
}

/** Composes looks and tries them on her. */
export interface LookPreview {
  /** The open try-on; it has a recipe while a look is on show. */
  readonly session: { readonly recipe?: object } | null
  readonly state: { readonly busy: boolean; readonly preview: boolean; readonly message: string }
  /** Composes a fresh ranking and shows its first look. An empty prompt is a surprise. */
  another(request: { readonly prompt: string }): Promise<void>
  /** The look on show becomes hers and goes to My Looks. */
  keep(): Promise<void>
  /** Puts back what she wore before the try-on. */
  undo(): Promise<void>
  wear(look: BuiltinLook | SavedLook, options: { readonly label: string }): Promise<boolean>
  builtins(): readonly BuiltinLook[]
  /** The id of the look she wears, or the empty text. */
  wearing(looks: readonly (BuiltinLook | SavedLook)[]): string
  /** Drops the session and leaves her as she is. */
  abandon(): void
}

/** A look on its way into My Looks. */
export interface NewLook {
  readonly name: string
  readonly selection: LookSelection
  readonly recipe: object
}

export interface LookPreviewOptions {
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  getSlug(): string
  /** Her usual look, as it is written. */
  defaults(): Readonly<Record<string, unknown>>
  readonly decide: AskInstinct
  /** Loads a look's colours unseen; fails once `valid` says that nobody wants them. */
  prepare(avatar: Avatar3D, selection: LookSelection, valid: () => boolean): Promise<PreparedLook>
  /** Puts a prepared look on, and disposes of the preparation. */
  apply(avatar: Avatar3D, selection: LookSelection, prepared: PreparedLook): void
  /** Something else takes her body over. */
  release(): void
  /** The app keeps this look for her. Fails when she is no longer the one on the stage. */
  persist(avatar: Avatar3D, selection: LookSelection): Promise<void>
  /** Null when she is no longer the one on the stage; fails with a message for the user. */
  saveMine(avatar: Avatar3D, look: NewLook): Promise<{ readonly id: string; readonly name: string } | null>
  changed(state: LookPreview['state']): void
  /** More for the question that ranks looks. */
  extra(): Readonly<Record<string, unknown>>
  remember(kind: 'liked' | 'passed', recipe: object): void
}
