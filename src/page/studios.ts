import type { BodyRoute, PlanVoice } from '../body/body-route'
import { noteOwnPose } from '../body/pose-deeds'
import type { Stylist } from '../body/stylist'
import type { LookCatalogue, LookParts } from '../looks/look-parts'
import type { LookPreview, SavedLook } from '../looks/look-preview'
import { poseBlocked } from '../options/hand-behind-back'
import type { PoseStudio } from '../poses/studio/pose-studio'
import type { PoseLibrary } from '../poses/written/pose-library'
import { withinAwake } from '../renderer/patience'
import { type MenuCatalogue, menuCatalogue } from '../stage/menus'
import { messageOf, post, store, tellUser } from './bridge'
import { choose, resetLook } from './choose'
import { makeLookPreview, makePoseStudio, makeRoute, makeStylist } from './make-studios'
import { loadMyLooks, saveWorn, wearListed } from './my-looks'
import type { Page } from './page'
import { studioMenu } from './studio-menu'
import { Taste } from './taste'

/** How long she stays away for what the app keeps. */
const PATIENCE = 3000 // ms awake

/**
 * Her looks and poses as the menus, the agent and the call choose them. Until she has loaded,
 * and for good where their makers are missing, the studios are null and what needs them answers false.
 */
export class Studios {
  looks: LookPreview | null = null
  poses: PoseStudio | null = null
  stylist: Stylist | null = null
  route: BodyRoute | null = null
  readonly poseLibrary: PoseLibrary | null
  readonly lookParts: LookParts | null

  /** My Looks, as the app last gave them, the newest first. */
  mine: readonly SavedLook[] = []
  readonly taste: Taste
  /** How the plan under way was asked for. */
  voice: PlanVoice | null = null
  private readonly told = { look: '', pose: '' }
  /** The app has no menus before it is told that she is ready, and then gets them all. */
  private isOpen = false
  private saving: Promise<boolean> | null = null

  constructor(private readonly page: Page) {
    const { poseLibrary = null, lookParts = null } = page.collaborators
    this.poseLibrary = poseLibrary
    this.lookParts = lookParts
    this.taste = new Taste(page.address.slug)
  }

  /**
   * She has loaded: makes the studios, and reads what the app keeps for her. Never fails for a store,
   * and doesn't wait long for one: what comes later shows in the menus then.
   */
  async open(): Promise<void> {
    this.looks = makeLookPreview(this.page)
    this.poses = makePoseStudio(this.page)
    this.stylist = makeStylist(this.page)
    this.route = makeRoute(this.page)
    const kept = Promise.all([loadMyLooks(this.page), this.poses?.refresh(), this.taste.load()])
    try {
      await withinAwake(PATIENCE, kept, 'The stores don’t answer')
    } catch (error) {
      post('warning', { message: messageOf(error) })
      kept.then(() => this.tellMenus())
    }
    this.isOpen = true
  }

  /** Null before she is here. */
  catalogue(): MenuCatalogue | null {
    return menuCatalogue(this.page.avatar, () => studioMenu(this.page))
  }

  /** Lets the app's menus show what she wears and holds now. */
  tellMenus(): void {
    if (this.isOpen) post('look', { catalogue: this.catalogue() })
  }

  /** Null before she is here, and where nobody composes looks. */
  lookCatalogue(): LookCatalogue | null {
    const { avatar, address } = this.page
    return avatar?.options ? (this.lookParts?.lookCatalogue(avatar, address.slug) ?? null) : null
  }

  /** Changes one thing about her look; an automatic choice is not kept by the app. */
  choose(kind: string, value: unknown, { automatic = false } = {}): boolean {
    return choose(this.page, kind, value, automatic)
  }

  /** Notes that somebody is about to put her into one of her own body poses, for "go back". */
  noteOwnPose(id: string): void {
    const { label } = this.page.avatar?.options?.poses.get(id) ?? {}
    if (this.stylist) noteOwnPose(this.stylist, { id, label })
  }

  /** One of her own body poses; the empty id is her usual stance. */
  wearBuiltInPose(id: string): boolean {
    const options = this.page.avatar?.options
    if (!options || (id && (options.poses.get(id)?.group !== 'body' || poseBlocked(id, options))))
      return false
    return this.choose('body', id)
  }

  /** Back to her usual look; false before she is here. */
  resetLook(): boolean {
    this.forgetWishes()
    return resetLook(this.page)
  }

  /** Back to how the artist made her. What the user keeps in My Looks and My Poses stays. */
  restoreArtistDefaults(): void {
    this.forgetWishes()
    this.releasePoseControl()
    this.poses?.rest()
    if (resetLook(this.page)) {
      tellUser("Back to the artist's defaults. My Looks and My Poses are unchanged.")
    }
  }

  /** Nothing that was asked of her before comes any more, however late it is understood. */
  private forgetWishes(): void {
    this.stylist?.dress() // what she wears can still be had back
    this.route?.giveWay('clothes')
    this.route?.giveWay('body')
    this.stylist?.stop()
    this.looks?.abandon()
  }

  /** Ends the try-on; true when there was one and it is over. */
  async endTryOn(how: 'keep' | 'undo'): Promise<boolean> {
    const { looks } = this
    if (!looks?.session) return false
    if (how === 'undo' && this.stylist) await this.stylist.putBack()
    else await looks[how]()
    this.tellMenus()
    return looks.session === null
  }

  /** "builtin:" or "mine:" and an id. */
  wearLook(ref: string): Promise<boolean> {
    return wearListed(this.page, ref)
  }

  /** Keeps the look on show, or else the one she wears, in My Looks. Pressed again meanwhile, it saves just once. */
  async saveLook(): Promise<boolean> {
    if (this.looks?.session?.recipe) return this.endTryOn('keep')
    this.saving ??= this.saveWorn().finally(() => {
      this.saving = null
    })
    return this.saving
  }

  private async saveWorn(): Promise<boolean> {
    const name = await saveWorn(this.page)
    tellUser(name === null ? 'Could not save this look.' : `Saved as “${name}”.`)
    return name !== null
  }

  async removeLook(id: string): Promise<boolean> {
    const reply = await store({ method: 'looks-remove', slug: this.page.address.slug, id })
    if (!reply.ok) {
      tellUser(reply.error || 'Could not remove this look.')
      return false
    }
    await loadMyLooks(this.page)
    this.tellMenus()
    tellUser('Removed from My Looks.')
    return true
  }

  /** Something else takes her body over. */
  releasePoseControl(): void {
    this.poses?.release()
    this.page.avatar?.poseDirector?.release()
  }

  /** New clothes are on their way: a pose that is still in the making ends, one that she is in stays under them. */
  endPosing(): void {
    if (this.poses?.state.busy) this.releasePoseControl()
  }

  /** A pose or a look is being made on her: nothing automatic may move her. */
  bodyHeld(): boolean {
    const { looks, poses, stylist, page } = this
    return (
      poses?.state.busy === true ||
      poses?.held != null ||
      page.avatar?.poseDirector?.held?.body === 'anatomical' ||
      looks?.session?.recipe != null ||
      looks?.state.busy === true ||
      stylist?.showing != null
    )
  }

  /** Tells the user a line of hers, unless a studio has just said the same. */
  answer(text: string): void {
    if (!Object.values(this.told).includes(text)) tellUser(text)
  }

  /** Tells the user what a studio has to say, each message once until it says another or none. */
  notice(studio: 'look' | 'pose', message: string): void {
    if (message === this.told[studio]) return
    this.told[studio] = message
    tellUser(message)
  }
}
