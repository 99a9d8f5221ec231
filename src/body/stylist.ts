import type { Decision, DecisionRequest } from '../companion/decisions'
import type { LookCatalogue } from '../looks/look-parts'
import type { LookPreview, SavedLook } from '../looks/look-preview'
import type { LookRecord } from '../looks/look-record'
import { type LookRules, rulesFor } from '../looks/look-rules'
import type { LookPlace } from '../looks/put-back'
import type { LookContext } from '../looks/try-on'
import type { PoseStudio, PoseVia } from '../poses/studio/pose-studio'
import { isOfHerArms, standsByLegs } from '../poses/written/in-her-seat'
import { poseById } from '../poses/written/pose-library'
import type { Avatar3D } from '../renderer/avatar3d'
import { actOut } from './act-out'
import { ACT_POSE } from './acted-feelings'
import type { ActEntry } from './acts'
import type { AheadJob } from './ahead-job'
import type { BodyPlan, Subject } from './body-plan'
import {
  changeAhead,
  dressFor,
  newLook,
  type OnComing,
  restyle,
  staysAsSheIs,
  wantsClothes,
  withoutGone,
} from './change-look'
import { Deeds, TALKED_ABOUT } from './deeds'
import { type FashionShow, fashionShow } from './fashion-show'
import type { Lately } from './follow-up'
import { goBack } from './go-back'
import { putRight, wearKnown, wearPicked } from './known-look'
import { meansAnother, meansNextLook } from './named-change'
import type { PlanContext } from './rules-plan'
import { poseFor, strikePose } from './strike-pose'
import { CANCELLED, type StyleResult } from './style-result'
import { answerOffer, type StyleOffer, suggestedBefore, suggestStyle } from './suggest-style'
import { takePhoto } from './take-photo'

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

export interface StylistOptions {
  readonly looks: LookPreview
  readonly poses: PoseStudio
  readonly decide: Decide
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  catalogue(): LookCatalogue | null
  /** One of her own body poses; the empty id is her usual stance. */
  wearPreset(id: string): boolean
  /** Has her stand up for good, whatever pose she is in. */
  getUp(): void
  /** My Looks, the newest first. */
  savedLooks(): readonly SavedLook[]
  /** Puts what she wears into My Looks, by the name that the user gives it, if any. Gives the name that it got. */
  saveWorn(name: string): Promise<string | null>
  /** A line of a show, said as it happens. */
  say(text: string): void
  /** Holds a felt expression; false where she doesn't. */
  face(name: string, ms: number): boolean
  /** Has her make a face that somebody asks for: in a pose for as long as that lasts. False where she doesn't. */
  askedFace(name: string): boolean
  /** She makes a face, and doesn't only feel something. */
  makesFace(): boolean
  /** Lets go of the face that she makes. */
  relax(): void
  accent(act: ActEntry): Promise<void>
  /** Between the looks of a show. */
  flourish(): Promise<void>
  /** A photo as a data URL. */
  snapshot(ofFace: boolean): Promise<string | null>
  /** The id it is kept under. */
  savePhoto(png: string): Promise<string | null>
  readonly taste: TasteMemory
  context(): { readonly conversation: readonly string[]; readonly music: string }
  /** A companion suggests only when asked. */
  level(): 'companion' | 'lively'
  /** Milliseconds. */
  now(): number
  /** The time of day where the user is. */
  clock(): Date
  sleep(ms: number): Promise<void>
}

interface RunWith {
  readonly job?: AheadJob | null
  readonly via?: PoseVia
  /** Only of new clothes; all else comes of itself. */
  readonly comes?: OnComing
}

const OFFERS_AGAIN = 600_000 // ms
const REMEMBERED = 4 // looks of each kind that a question carries
const DESCRIPTION = 300 // characters
const REMEMBERED_LOOKS = 24
const TAGS = 8

/**
 * Carries out what was asked of her clothes and her body, and says what became of it. It changes nothing by itself:
 * every change follows a request, or a yes to an offer. The newest request wins, and an older one ends in silence.
 */
export class Stylist {
  readonly deeds = new Deeds()
  lastSuggestAt: number
  /** From the wish for a show until she waits for the user's pick. */
  inShow = false
  private show: FashionShow | null = null
  /** The latest show that she no longer waits in, though one of its looks may be liked best after all. */
  private aside: FashionShow | null = null
  /** All that she has had on and took off again, shows included, the newest last. */
  worn: readonly LookPlace[] = []
  /** What she wore before the latest way back, and nothing since: "put it on again" means that. */
  undone: LookPlace | null = null
  /** The latest wish for clothes, where it came to nothing. */
  missed: { readonly plan: BodyPlan; readonly at: number } | null = null
  /** When the user's latest line came, and that for which she changes her clothes, ms. */
  heardAt = Number.POSITIVE_INFINITY
  private dressedFor = 0
  /** She may have to change for a pose first, and another is asked for meanwhile. */
  private posesAsked = 0
  /** They rise with every change that is begun. */
  private readonly serials: Record<Subject, number> = { clothes: 0, body: 0 }
  /** She is in the pose of a feeling that she has acted out. */
  acts = false
  private offer: StyleOffer | null = null
  private readonly offeredToSave = new Map<'pose' | 'act', number>()

  constructor(readonly host: StylistOptions) {
    this.lastSuggestAt = suggestedBefore(host.now())
  }

  /** Does what a plan asks. Null for what others carry out. */
  async run(asked: BodyPlan, { job = null, via = 'said', comes }: RunWith = {}): Promise<StyleResult | null> {
    const isOfClothes = asked.kind === 'look' || asked.kind === 'restyle'
    const plan = isOfClothes ? withoutGone(this, asked) : asked
    const known = wearKnown(this, plan)
    if (isOfClothes && !known && wantsClothes(this, plan))
      return goBack(this, { ...plan, prompt: 'change back' })
    const stays = isOfClothes ? staysAsSheIs(this, plan, known !== null) : null
    if (stays) {
      job?.drop()
      return stays
    }
    if (known) {
      job?.drop()
      comes?.(true)
      return known()
    }
    switch (plan.kind) {
      case 'look':
      case 'restyle': {
        const change = plan.kind === 'look' ? newLook : restyle
        const result = await change(this, plan, job, comes)
        return putRight(this, plan, result) ?? result
      }
      case 'show':
        return fashionShow(this, plan)
      case 'pick':
        return wearPicked(this, plan)
      case 'back':
        if (meansNextLook(this, plan)) return newLook(this, { ...plan, kind: 'look', another: true }, job)
        return meansAnother(this, plan)
          ? restyle(this, { ...plan, kind: 'restyle', another: true }, job)
          : goBack(this, plan)
      case 'pose': {
        const pose = ++this.posesAsked
        const dressed = await dressFor(this, plan)
        if (pose !== this.posesAsked) {
          job?.drop()
          return CANCELLED
        }
        const posed = await strikePose(this, plan, job, via)
        return dressed?.ok === false ? { ...posed, text: `${dressed.text} ${posed.text}`.trim() } : posed
      }
      case 'act':
        return actOut(this, plan, job)
      case 'photo':
        return takePhoto(this, plan)
      case 'suggest':
        return suggestStyle(this, { asked: true, lang: plan.lang, prompt: plan.prompt })
      case 'consent':
        return answerOffer(this, plan)
      default:
        return null
    }
  }

  /** Makes a plan unseen, to be shown once the user's last word confirms it. Null where that isn't possible. */
  ahead(plan: BodyPlan): AheadJob | null {
    const { kind, preset, mine, mineMissing, act = '', prompt } = plan
    if (kind === 'look' || kind === 'restyle') return changeAhead(this, plan)
    if (preset !== undefined || mine !== undefined || mineMissing) return null
    const entry = kind === 'act' ? poseById(ACT_POSE.get(act) ?? '') : poseFor(plan)
    const { poses } = this.host
    // In her seat, or in a lunge, it is another pose, and not known before she is in it.
    const { sits, written } = poses
    if (plan.mirrors || (entry && isOfHerArms(entry.id) && (sits || (written && standsByLegs(written)))))
      return null
    if (entry) return poses.ahead({ spec: entry.solve, raw: entry.spec, prompt })
    return kind === 'pose' ? poses.ahead({ prompt }) : null
  }

  /**
   * Notes that her look is about to change. Of a show that waited for it the user may still pick a look.
   * @param since When it was asked for, ms: in a menu that is now, whatever was said before.
   */
  dress({ isSaved = false, since = this.heardAt } = {}): void {
    if (this.showing?.ready) this.leaveShow()
    else if (this.aside?.isPicked) this.aside = null
    this.undone = null
    this.dressedFor = since
    const { looks } = this.host
    const before = looks.place()
    this.hasWorn(before)
    this.deeds.note({
      kind: 'look',
      before,
      isSaved,
      at: this.host.now(),
      shows: () => looks.state.busy || this.inShow || !looks.isAt(before),
      undo: () => looks.back(before),
    })
  }

  /** A later line may mean it, whatever she wears then. */
  hasWorn(place = this.host.looks.place()): void {
    this.worn = [...this.worn, place].slice(-REMEMBERED_LOOKS)
  }

  /** Whether she has changed her clothes for the user's latest line. */
  isDressedForIt(): boolean {
    return this.dressedFor === this.heardAt
  }

  /** Whether a pose was asked for in one breath with what she puts on, or since. */
  isPosedForIt(): boolean {
    const pose = this.deeds.latest('pose')
    return pose !== null && pose.at >= this.dressedFor
  }

  /** Puts back all that she wore before the try-on. */
  async putBack(): Promise<void> {
    const { looks } = this.host
    await looks.undo()
    if (!looks.session) this.deeds.forgetTryOn()
  }

  /** Ends all that is under way. */
  stop(): void {
    this.begin('clothes')
    this.forgetShow()
  }

  /** She no longer waits for a pick. */
  leaveShow(): void {
    this.aside = this.show
    this.show = null
  }

  /** None of its looks can be picked any more. */
  forgetShow(): void {
    this.aside = null
    this.show = null
  }

  /** Ends a show under way; one that waits for the user's pick goes on waiting. */
  endShow(): void {
    if (!this.inShow) return
    this.host.looks.interrupt() // or a look that is on its way would still come
    this.stop()
  }

  /** The user changes this of her by hand: what is under way ends if it would change it again. */
  giveWay(subject: Subject): void {
    this.endShow()
    if (subject === 'body') this.acts = false
    if (!this.show) this.serials[subject]++
  }

  /**
   * Begins a request about this of her: a show under way ends, and an older request about the same. New clothes end a
   * pose in the making as well, since she lets go of it for them; a pose leaves clothes that are on their way. The answer
   * tells whether nothing newer has ended this request.
   */
  begin(subject: Subject): () => boolean {
    this.inShow = false
    if (!this.show?.ready) this.show = null
    this.serials.body++
    if (subject === 'body') this.acts = false
    if (subject === 'clothes') this.serials.clothes++
    const serial = this.serials[subject]
    return () => serial === this.serials[subject]
  }

  /** The fashion show that runs, or waits for the user's pick. */
  get showing(): FashionShow | null {
    if (this.show && this.host.now() > this.show.until) this.show = null
    return this.show
  }

  set showing(show: FashionShow | null) {
    this.show = show
  }

  /** She shows looks to choose from, or has offered to change, and nobody has answered yet. */
  get awaits(): boolean {
    return this.showing !== null || this.offering !== null
  }

  /** The show whose looks can be picked: the one that waits for it, or the latest. */
  get pickable(): FashionShow | null {
    if (this.aside && this.host.now() > this.aside.until) this.aside = null
    return this.showing ?? this.aside
  }

  /**
   * Whether she asks to save a pose, or one that she has acted in. Asked after each of several, it is a nuisance; "save
   * it" works all the same.
   */
  offersToSave(kind: 'pose' | 'act'): boolean {
    const now = this.host.now()
    const isLate = now - (this.offeredToSave.get(kind) ?? Number.NEGATIVE_INFINITY) >= OFFERS_AGAIN
    if (isLate) this.offeredToSave.set(kind, now)
    return isLate
  }

  /** The style that she has offered, while an answer still counts. */
  get offering(): StyleOffer | null {
    if (this.offer && this.host.now() > this.offer.until) this.offer = null
    return this.offer
  }

  set offering(offer: StyleOffer | null) {
    this.offer = offer
  }

  /** What is on show and on offer, for reading a sentence. */
  planContext(): Pick<PlanContext, 'showing' | 'shown' | 'offering' | 'fresh' | keyof Lately> {
    const { showing, pickable, offering, deeds, host, missed } = this
    const recent = deeds.recent(host.now())
    const deed = deeds.latestAsked
    return {
      fresh: deed && host.now() - deed.at < TALKED_ABOUT ? deed.kind : null,
      latest: recent.at(-1)?.kind ?? (missed && host.now() - missed.at < TALKED_ABOUT ? 'look' : null),
      moves: recent.flatMap((deed) => (deed.kind === 'motion' ? [deed.clip] : [])),
      showing: showing?.ready ? 'show' : null,
      shown: pickable?.looks.map(({ title, paletteNames }) => ({ title, palette: paletteNames })) ?? [],
      offering: offering !== null,
    }
  }

  get rules(): LookRules | null {
    const catalogue = this.host.catalogue()
    return catalogue && rulesFor(catalogue.characterId)
  }

  /** What the decision service ranks looks with. */
  extra(): LookContext {
    const { liked, passed } = this.host.taste.recent()
    const taste = this.rules?.persona?.taste
    return {
      ...(taste && { taste }),
      liked: liked.slice(0, REMEMBERED),
      passed: passed.slice(0, REMEMBERED),
    }
  }

  remember(kind: 'liked' | 'passed', { title, description, tags }: LookRecord): void {
    const entry = { title, description: description.slice(0, DESCRIPTION), tags: tags.slice(0, TAGS) }
    this.host.taste.add(kind, entry)
  }
}
