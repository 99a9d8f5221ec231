import type { LookSelection } from '../options/look-selection'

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
