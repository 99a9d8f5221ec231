import type { AheadJob } from '../body/ahead-job'
import type { PreparedLook } from '../options/avatar3d-appearance'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import { type BuiltinLook, builtinLooks } from './builtin-looks'
import { another, generate, rank } from './compose-try-on'
import { keep, wear } from './keep-look'
import { lookAhead } from './look-ahead'
import { type LookCatalogue, lookCatalogue } from './look-catalogue'
import { lookPart, looksAlike, sameLook, scopeOf } from './look-keys'
import { BY_HAND } from './look-record'
import { type LookRules, type Part, rulesFor } from './look-rules'
import { back, type LookPlace, placeOf, undo } from './put-back'
import { type Presentation, tryList, tryNext } from './try-next'
import type { LookPreviewOptions, LookRanking, RankRequest, SavedLook, TryOn, TryOnState } from './try-on'
import { garmentsOf } from './worn-garments'

export type { BuiltinLook } from './builtin-looks'
export type { LookPreviewOptions, NewLook, SavedLook } from './try-on'

/** True while the action that it was made for is the newest, and she is still the one on screen. */
export type Valid = () => boolean

/**
 * The try-on of looks. Only keeping a look and wearing a built-in or saved one change the look that the app keeps
 * for her. The newest action wins: what it overtakes ends in silence, and lets go of all it had prepared.
 */
export class LookPreview {
  /** The open try-on, or null. */
  session: TryOn | null = null
  state: TryOnState = {
    open: false,
    busy: false,
    preview: false,
    saving: false,
    prompt: '',
    title: 'New look',
    message: '',
    provider: null,
    notes: [],
    position: 0,
    total: 0,
  }
  /** Signatures and visual keys of the looks that went on lately, newest last. */
  readonly shown = new WeakMap<Avatar3D, readonly string[]>()
  /** Rises with every action. */
  serial = 0

  constructor(readonly host: LookPreviewOptions) {}

  /** The next look of the ranking. With words, empty ones too, or at its end, the first of a fresh ranking. */
  another(request: { readonly prompt?: string } = {}): Promise<void> {
    return another(this, request)
  }

  /** Composes and ranks looks, and tries on the first. */
  generate(request: RankRequest = {}): Promise<void> {
    return generate(this, request)
  }

  /** Looks in the order in which to try them. Shows nothing. */
  rank(avatar: Avatar3D, request: RankRequest = {}): Promise<LookRanking> {
    return rank(this, avatar, request)
  }

  /** Makes a look unseen, to be shown when the user's last word confirms it. Null when she can't be dressed now. */
  ahead(request: RankRequest = {}): AheadJob | null {
    return lookAhead(this, request)
  }

  /** Tries on a look of a given list; true when that very look is on show. */
  async present(list: Presentation): Promise<boolean> {
    if (this.dressable) this.host.release?.(this.dressable)
    return tryList(this, list)
  }

  /** Tries on the next look of the ranking. */
  async showNext(): Promise<void> {
    if (this.session) this.host.release?.(this.session.avatar)
    await tryNext(this)
  }

  /** What she wears now, to go back to. */
  place(): LookPlace {
    return placeOf(this)
  }

  /** Whether she wears what she wore then. */
  isAt({ selection }: LookPlace): boolean {
    const avatar = this.host.getAvatar()
    return avatar !== null && looksAlike(selection, avatar.options?.selection ?? {}, this.rules(avatar))
  }

  /** Back to what she wore, and to its try-on. True when that is on. */
  back(to: LookPlace): Promise<boolean> {
    return back(this, to)
  }

  /** Puts back all that she wore before the try-on. */
  undo(): Promise<void> {
    return undo(this)
  }

  /** The look on show goes to My Looks and becomes the one that the app keeps for her. */
  keep(options: { readonly name?: string } = {}): Promise<void> {
    return keep(this, options)
  }

  /** Wears a built-in or saved look for good; true when it is on. */
  wear(look: BuiltinLook | SavedLook, options: { readonly label?: string } = {}): Promise<boolean> {
    return wear(this, look, options)
  }

  builtins(avatar = this.host.getAvatar()): readonly BuiltinLook[] {
    if (!avatar?.options) return []
    // Written by hand in a file of the app: the look functions take only the texts out of it.
    const defaults = (this.host.defaults?.() ?? null) as LookSelection | null
    return builtinLooks(this.catalogue(avatar), defaults)
  }

  /** The id of the first of these looks that she wears, or the empty text. */
  wearing(looks: readonly (BuiltinLook | SavedLook)[], avatar = this.host.getAvatar()): string {
    if (!avatar?.options) return ''
    // Built-in looks name the face that she has by herself.
    const selection = { expression: 'neutral', ...avatar.options.selection }
    const rules = this.rules(avatar)
    return looks.find((look) => sameLook(look.selection, selection, rules, scopeOf(look)))?.id ?? ''
  }

  /** Ends the try-on and leaves her as she is: something else decides now what she wears. */
  abandon(): void {
    this.serial++
    if (this.session) this.host.release?.(this.session.avatar)
    this.close()
  }

  /** Opens a try-on again that was ended, while its look is still on her. */
  resume(session: TryOn): void {
    this.session = session
    const { title = '' } = session.recipe ?? {}
    this.emit({ open: true, busy: false, preview: true, title, message: '' })
  }

  /** Stops work under way; the try-on stays open. */
  interrupt(): void {
    const { session } = this
    if (!session) return
    this.serial++
    this.host.release?.(session.avatar)
    const message = session.recipe
      ? 'Preview paused. Save the look or try another.'
      : 'Choose Another to try a look.'
    this.emit({ busy: false, message })
  }

  /** Lets a change by hand become part of the look on show; false without a try-on. */
  revise(edit?: () => void): boolean {
    const { session } = this
    if (!session) return false
    if (this.state.saving) return true
    this.serial++
    this.host.release?.(session.avatar)
    edit?.()
    const title = 'Your custom look'
    session.recipe = { ...(session.recipe ?? BY_HAND), title, selection: this.worn(session) }
    this.emit({ busy: false, preview: true, title, message: '' })
    return true
  }

  rules(avatar: Avatar3D): LookRules | null {
    return rulesFor(this.catalogue(avatar).characterId)
  }

  emit(patch: Partial<TryOnState>): void {
    this.state = { ...this.state, ...patch }
    this.host.changed?.(this.state)
  }

  /** Who can be dressed now: nobody without a wardrobe, and nobody while a look is being saved. */
  get dressable(): Avatar3D | null {
    const avatar = this.host.getAvatar()
    return avatar?.options && !this.state.saving ? avatar : null
  }

  catalogue(avatar: Avatar3D): LookCatalogue {
    return (this.host.catalogue ?? lookCatalogue)(avatar, this.host.getSlug?.() ?? '')
  }

  isHere(avatar: Avatar3D): boolean {
    return this.host.getAvatar() === avatar && !avatar.disposed
  }

  /** Whether more changes than her shoes and what she wears over the rest. */
  private changesOutfit(avatar: Avatar3D, from: LookSelection, to: LookSelection): boolean {
    const catalogue = this.catalogue(avatar)
    const bodyOf = (selection: LookSelection) =>
      garmentsOf(catalogue, selection)?.filter(({ part }) => DRESSES.has(part))
    const [before, after] = [bodyOf(from), bodyOf(to)]
    return !before || !after || before.length !== after.length || before.some((one) => !after.includes(one))
  }

  /** What she wears of a look now, as a look of the try-on keeps it. */
  worn({ avatar, rules }: TryOn): LookSelection {
    return lookPart(avatar.options?.selection ?? {}, rules, { generated: true })
  }

  /** Opens a try-on for her, or gives the one that is open. With nothing on show yet, it begins from what she wears now. */
  openFor(avatar: Avatar3D): TryOn {
    if (this.session?.avatar === avatar && this.session.recipe) return this.session
    this.session = {
      avatar,
      original: { ...avatar.options?.selection },
      ranked: [],
      prompt: '',
      meant: '',
      notes: [],
      rules: null,
      provider: null,
      index: -1,
      recipe: null,
    }
    return this.session
  }

  /** Ends the try-on without changing what she wears. */
  close(message = ''): void {
    this.session = null
    this.emit({ open: false, busy: false, preview: false, message })
  }

  /**
   * Runs an action as the newest. Its failure is told, unless it has been overtaken by then.
   * True when the action says so.
   */
  async act(
    avatar: Avatar3D,
    failure: string,
    action: (valid: Valid) => Promise<boolean>,
    cancelled = failure,
  ): Promise<boolean> {
    const serial = ++this.serial
    const valid = () => serial === this.serial && this.isHere(avatar)
    try {
      return await action(valid)
    } catch (error) {
      const stopped = error instanceof Error && error.message === 'cancelled'
      if (valid()) this.emit({ busy: false, message: stopped ? cancelled : failure })
      return false
    }
  }

  /**
   * Puts a selection on once its colours are there; false when something newer came meanwhile. The stance that she has
   * taken while they loaded stays, where the selection only has the one from before.
   * @param isNew somebody is to see it, and not only to have it back
   */
  async put(
    avatar: Avatar3D,
    selection: LookSelection,
    valid: Valid,
    { ready, isNew = false }: { readonly ready?: PreparedLook; readonly isNew?: boolean } = {},
  ): Promise<boolean> {
    const before = avatar.options?.selection.body
    const prepared = ready ?? (await this.host.prepare(avatar, selection, valid))
    // A dress wants to be seen whole. For a coat or other shoes nobody leaves a chair, nor for a colour any place at all.
    const worn = avatar.options?.selection ?? {}
    if (changesClothes(worn, selection))
      await this.host.standUp?.(isNew && this.changesOutfit(avatar, worn, selection), valid)
    if (!valid()) {
      prepared.dispose()
      return false
    }
    const now = avatar.options?.selection.body
    const moved = now !== before && selection.body === before
    this.host.apply(avatar, moved ? { ...selection, body: now } : selection, prepared)
    return true
  }
}

const DRESSES: ReadonlySet<Part> = new Set(['onepiece', 'top', 'bottom'])
const changesClothes = (from: LookSelection, to: LookSelection): boolean =>
  from.outfit !== to.outfit || from.garments !== to.garments
