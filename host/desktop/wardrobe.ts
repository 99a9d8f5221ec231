import type { BodyPlan } from '../../src/body/body-plan'
import type { Deeds } from '../../src/body/deeds'
import { noteMadePose, noteMyPose, noteOwnPose } from '../../src/body/pose-deeds'
import { rulesPlan } from '../../src/body/rules-plan'
import type { Stylist } from '../../src/body/stylist'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { LOOK_SUGGESTIONS, lookCommand, stylingLabel } from '../../src/looks/look-command'
import { LOOK_PARTS } from '../../src/looks/look-parts'
import { LookPreview, type NewLook, type SavedLook } from '../../src/looks/look-preview'
import { bodyPoses } from '../../src/options/hand-behind-back'
import type { LookSelection } from '../../src/options/look-selection'
import { REFRESH } from '../../src/options/panel-elements'
import type { StoreReply } from '../../src/page/bridge'
import { renderStats } from '../../src/page/render-stats'
import { prepareTryOn, showsClothes } from '../../src/page/try-on-load'
import { POSE_LIBRARY } from '../../src/poses/written/pose-library'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { isRecord } from '../../src/skeleton/record'
import type { PanelHost } from '../../src/stage/avatar-panel'
import type { AskedOfPose } from '../poses/compose'
import { desktopStylist } from './desktop-stylist'
import type { HerWindow } from './her-window'
import { PoseShelf } from './pose-shelf'
import type { Posture } from './posing'

const PICTURE = Object.freeze({ width: 96, height: 144 }) // pixels
/** A picture with less in it shows nothing of her, or only her outline. */
const PROPER = Object.freeze({ coverage: 0.02, deviation: 4 })

/** What is asked of her clothes. */
const OF_CLOTHES: ReadonlySet<BodyPlan['kind']> = new Set([
  'look',
  'restyle',
  'show',
  'pick',
  'suggest',
  'consent',
])
/** Takes back whatever was changed last. */
const UNDO = /^(?:undo|go back|take (?:it|that) back)\b/i
/** Poses that are chosen in the panel. */
const POSE = /^(?:body-pose:library|my-pose:apply):/

/** A line, with what it asks of her body or her clothes; without a plan it is about anything else. */
export interface Heard {
  readonly line: string
  readonly plan: BodyPlan | null
}

/** Her looks and poses on the desktop, as the panel of them asks for them. */
export class Wardrobe implements PanelHost {
  /** What the try-on said last. */
  message = ''
  private readonly looksOn: LookPreview
  private readonly shelf: PoseShelf
  private readonly stylist: Stylist
  private mine: readonly SavedLook[] = []

  constructor(
    private readonly her: HerWindow,
    private readonly slug: string,
    private readonly usual: Readonly<Record<string, unknown>>,
    private readonly lookKey: string,
    private readonly changed: () => void,
  ) {
    const say = (message: string) => {
      this.message = message
      changed()
    }
    this.shelf = new PoseShelf(
      her,
      slug,
      (call) => this.store(call),
      (news) => say(news ?? this.message),
    )
    this.looksOn = new LookPreview({
      getAvatar: () => her.avatar,
      getSlug: () => slug,
      defaults: () => usual,
      prepare: (avatar, selection, valid) => prepareTryOn(her, avatar, selection, valid),
      apply: (avatar, selection, prepared) => {
        try {
          prepared.commit()
          avatar.options?.select({ ...selection })
          void avatar.poseDirector?.refit()
        } finally {
          prepared.dispose()
          this.refresh()
        }
      },
      persist: async (_, selection) => this.keep(selection),
      saveMine: (avatar, look) => this.save(avatar, look),
      release: (avatar) => {
        if (!showsClothes(avatar, false) || this.shelf.studio.state.busy) this.shelf.release()
      },
      changed: ({ message, preview, provider, notes }) => {
        const about = preview ? [...notes, stylingLabel(provider)] : []
        say(message || about.join(' '))
      },
    })
    this.stylist = desktopStylist({
      looks: this.looksOn,
      poses: this.shelf.studio,
      getAvatar: () => her.avatar,
      catalogue: () => LOOK_PARTS.lookCatalogue(her.avatar, slug),
      savedLooks: () => this.mine,
      wearPreset: (body) => {
        this.wearPose(body)
        return true
      },
      say,
    })
  }

  /** What was done to her lately, in words or in the panel. */
  get deeds(): Deeds {
    return this.stylist.deeds
  }

  /** Reads My Looks and My Poses. */
  async open(): Promise<void> {
    await this.shelf.open()
    const { value } = await this.ask({ method: 'looks-list' })
    this.mine = Array.isArray(value) ? value.filter((look) => isRecord(look) && isRecord(look.selection)) : []
    this.changed()
  }

  ready = () => this.her.avatar.options !== null

  catalogue() {
    const { options } = this.her.avatar
    return options && { poses: bodyPoses(options), current: { pose: options.selection.body } }
  }

  looks() {
    const { looksOn, mine } = this
    const { avatar } = this.her
    const builtins = looksOn.builtins()
    if (builtins.length === 0) return null
    const catalogue = LOOK_PARTS.lookCatalogue(avatar, this.slug)
    const saved = mine.map((look) => ({ ...look, id: `mine:${look.id}` }))
    return {
      builtins,
      mine: mine.map((look) => ({ ...look, swatches: LOOK_PARTS.lookSwatches(catalogue, look.selection) })),
      wearing: looksOn.wearing([...builtins, ...saved]),
      previewing: looksOn.session?.recipe != null,
      busy: looksOn.state.busy,
    }
  }

  poses = () => this.shelf.state()

  canDescribe = () => this.looks() !== null

  async body({ prompt }: { readonly prompt: string }) {
    await this.looksOn.another(lookCommand(prompt) ?? { prompt })
    return { ok: this.looksOn.session?.recipe != null, text: this.message }
  }

  async action(name: string): Promise<void> {
    const [, kind, id = ''] = /^(look:wear|my-look:wear|my-look:remove|pose):(.*)$/s.exec(name) ?? ['', name]
    const { looksOn, shelf } = this
    if (POSE.test(name)) noteMadePose(this.stylist)
    if (await shelf.act(name)) return
    switch (kind) {
      case 'look:another':
        return looksOn.another()
      case 'look:keep':
        return looksOn.keep()
      case 'look:undo':
        return looksOn.undo()
      case 'look:save-mine':
        return looksOn.session ? looksOn.keep() : this.saveWorn()
      case 'look:wear':
        return this.wear(looksOn.builtins().find((look) => look.id === id))
      case 'my-look:wear':
        return this.wear(this.mine.find((look) => look.id === id))
      case 'my-look:remove':
        await this.ask({ method: 'looks-remove', id })
        return this.open()
      case 'appearance-reset':
        looksOn.abandon()
        return this.choose(this.usual)
      case 'pose':
        noteOwnPose(this.stylist, { id })
        return this.wearPose(id)
    }
  }

  /** Reads a line once, for whoever does something about it. */
  hear(line: string): Heard {
    const { motion } = this.her.avatar
    const made = this.poses()
    const { lastPose } = this.deeds
    const plan = rulesPlan(line, {
      ...this.stylist.planContext(),
      clips: [...(motion?.clips.values() ?? [])],
      preview: made?.canSave ? 'pose' : this.looksOn.session?.recipe ? 'look' : lastPose && 'pose',
      poseChoices: {
        last: lastPose,
        presets: this.catalogue()?.poses,
        mine: made?.mine,
        // Without joints to pose there is no library for her.
        library: made ? POSE_LIBRARY : [],
      },
    })
    return { line, plan }
  }

  /** Keeps the pose or the look that is on offer when a line asks for that, and says so. Null for any other line. */
  async keepOffered({ plan }: Heard): Promise<string | null> {
    if (plan?.kind !== 'save') return null
    const isLook = plan.target === 'look'
    if (isLook ? !this.looks() : !this.poses()?.canSave) return null
    await this.action(isLook ? 'look:save-mine' : 'my-pose:save')
    return this.message
  }

  /** Takes back what was changed last, her pose or her clothes, and says so. Null for a line about anything else. */
  async goBack({ line, plan }: Heard): Promise<string | null> {
    const isAsked = UNDO.test(line) || plan?.kind === 'back' || plan?.kind === 'discard'
    if (!isAsked || !this.deeds.latest('look', 'pose')) return null
    const back = await this.stylist.run({ kind: 'back', prompt: line, index: plan?.index })
    return back?.text ?? null
  }

  /**
   * Changes her clothes as a line asks, and says so. Null for a line about anything else.
   * @param isOfClothes It is known to be about them, as "a floral blouse for a picnic" is.
   */
  async dress({ line, plan: heard }: Heard, isOfClothes = false): Promise<string | null> {
    // What the panel suggests can be typed as well.
    const prompt = LOOK_SUGGESTIONS.find((look) => look.toLowerCase() === normalizeRequest(line))
    if (prompt && this.looks()) return (await this.body({ prompt })).text
    if (!this.looks()) return null
    const isHeard = heard && OF_CLOTHES.has(heard.kind) && heard.explicit !== false
    // "Red dress and high heels" tells only by its meaning that she is to wear them.
    const plan = isHeard ? heard : isOfClothes && { kind: 'look' as const, prompt: line }
    if (!plan) return null
    return (await this.stylist.run(plan, { via: 'typed' }))?.text ?? null
  }

  /** Takes the pose that a line asks for, of those that she has. Null when it asks for none of them. */
  async strike({ plan }: Heard): Promise<string | null> {
    this.message = ''
    if (plan?.kind !== 'pose') return null
    const { preset, presetLabel, library, mine, mineMissing, concepts = [] } = plan
    if (mineMissing) throw new Error('There’s no pose like that in My Poses.')
    const { stylist, shelf } = this
    if (preset !== undefined) {
      noteOwnPose(stylist, { id: preset, label: presetLabel }, { concepts, ref: `preset:${preset}` })
      this.wearPose(preset)
    } else if (library) {
      noteMadePose(stylist, { concepts, ref: `library:${library}` })
      await shelf.act(`body-pose:library:${library}`)
    } else if (mine) {
      noteMyPose(stylist, mine, { concepts, ref: `mine:${mine}` })
      await shelf.act(`my-pose:apply:${mine}`)
    } else return null
    return this.message || 'Like this?'
  }

  /** What a line asks of her pose, after what she was told last. */
  askedOfPose = (line: string, posture: Posture, last: string): Promise<AskedOfPose> =>
    this.shelf.asked(line, posture, last)

  /** Has a pose written for a line and puts her into it. Null when nobody knows one. */
  async write(line: string): Promise<string | null> {
    if (!this.poses()) return null
    const deed = noteMadePose(this.stylist)
    if (await this.shelf.write(line)) return this.message
    this.deeds.forget(deed)
    return null
  }

  /** Whether a line is about one of My Poses, and not about what goes by the same words elsewhere. */
  asksForMine = (line: string): boolean => this.shelf.asksForMine(line)

  /** Gives one of My Poses another name. */
  renamePose = (id: string, name: string): Promise<boolean> => this.shelf.studio.rename(id, name)

  /** Words changed her pose: one that is still being made would undo that. */
  leavePose(): void {
    this.shelf.leave()
    this.message = ''
    this.changed()
  }

  private async wear(look: Parameters<LookPreview['wear']>[0] | undefined): Promise<void> {
    if (look) await this.looksOn.wear(look, { label: look.name ?? '' })
  }

  /** One of her own, to stay in: by herself she would soon be in the next. */
  private wearPose(body: string): void {
    this.choose({ ...this.her.avatar.options?.selection, body, playTransitions: 'false' })
  }

  private choose(look: Readonly<Record<string, unknown>>): void {
    const { options, motion } = this.her.avatar
    this.shelf.release()
    motion?.stop()
    if (options) this.keep(options.select(look))
    this.refresh()
  }

  private keep(selection: LookSelection): void {
    localStorage.setItem(this.lookKey, JSON.stringify(selection))
  }

  private async saveWorn(): Promise<void> {
    const { avatar } = this.her
    const rules = LOOK_PARTS.rulesFor(avatar.characterId ?? this.slug)
    const selection = LOOK_PARTS.lookPart(avatar.options?.selection ?? {}, rules, { generated: true })
    const recipe = { prompt: '', tags: [], palette: [], source: 'rules' as const }
    const { name } = await this.save(avatar, { name: 'My look', selection, recipe })
    this.message = `Saved as “${name}”.`
  }

  private async save(_: Avatar3D, look: NewLook): Promise<{ id: string; name: string }> {
    const { value } = await this.ask({
      method: 'looks-save',
      look: { ...look, thumbnail: await this.picture() },
    })
    await this.open()
    return value as { id: string; name: string }
  }

  /** Her picture for the list; empty when it came out wrong. */
  private async picture(): Promise<string> {
    const picture = this.her.picture(PICTURE.width, PICTURE.height)
    if (!picture) return ''
    const { coverage, deviation } = await renderStats(picture)
    return coverage < PROPER.coverage || deviation < PROPER.deviation ? '' : picture
  }

  private async ask(call: Record<string, unknown>): Promise<{ value?: unknown }> {
    const reply = await this.store({ ...call, slug: this.slug })
    if (!reply.ok) throw new Error(reply.error)
    return reply
  }

  private async store(call: object): Promise<StoreReply> {
    const response = await fetch('/host/store', { method: 'POST', body: JSON.stringify(call) })
    return response.ok ? response.json() : { ok: false, error: 'What is kept for her can’t be reached.' }
  }

  private refresh(): void {
    dispatchEvent(new Event(REFRESH))
    this.her.repaint()
  }
}
