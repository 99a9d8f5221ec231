import { asksForFace, personalFeeling } from './acted-feelings'
import { asksHer } from './asks-her'
import { mayBeAboutHer } from './body-hint'
import { classifyBody, type Studio } from './body-intent'
import { type BodyPlan, fromWords, type PlanKind, poseSettled, SUBJECT } from './body-plan'
import type { BodyRouteOptions } from './body-route'
import { combine, type HeardDecision, ruloPlan } from './body-rulo'
import { namesClothes } from './clothes-words'
import { picksOne } from './late-answer'
import { namedFace } from './named-face'
import { presetFromKey, presetOptions, saidName } from './own-poses'
import { asksNothing } from './plan-phrases'
import { choosePose, type PoseChoice } from './pose-choice'
import { conceptsOf, isClose } from './pose-concepts'
import { type PlanContext, rulesPlan } from './rules-plan'
import { saidOfClothes } from './said-of-clothes'
import { withItsName } from './save-discard'
import { sentenceOf, toldByRules } from './sentence'
import { chosenIn } from './show-picks'
import { isTalk } from './small-talk'
import { SpokenOf } from './spoken-of'
import { asksWhatBecame } from './what-became'
import { wishIn } from './wish-in-line'

/** Undefined when the service was never asked. */
type Known = HeardDecision | null | undefined | Promise<HeardDecision | null>

const ANSWERS: readonly PlanKind[] = ['pick', 'consent', 'save', 'discard', 'back']
const ANSWER = 8 // words
const OF_THEMSELVES = /\b(?:i|we) (?:look|looked|wear|wore)\b/i
const OF_WORDS =
  /\b(?:tell|sing|read) (?:me|us|another|a)\b|\b(?:joke|riddle|poem|fairy ?tale)\b|[讲说](?:一?个|点)|笑话|故事|唱/i
/** "It's brown, but actually leave it." */
const LEAVES_IT =
  /^(?:(?:no|but|actually|just|please|ok(?:ay)?|and),? )*(?:leave|keep) (?:it|that|them)(?: (?:like that|as it is|on|so))?[ .!]*$/i
/** "Look furious" is no pose of her body. */
const LOOKS = /^(?:(?:now|and|ok(?:ay)?|just|please),? )*look [\w-]+[ .!]*$/i
const QUESTION_STANDS = 180_000 // ms

/** Reads sentences as plans: by the rules, by the decision service, and with what is on show around her. */
export class SentenceReader {
  /** What she has asked whether to save, when, and in which of the user's turns. */
  private question: {
    readonly about: Studio
    readonly at: number
    readonly turn: number
    readonly lines: number
  } | null = null
  /** The user's lines so far, and the newest: two roads may bring the same. */
  private lines = 0
  private newest = ''

  private readonly spokenOf: SpokenOf
  /** When she was last asked for a story, a joke or a song. */
  private toldAt = Number.NEGATIVE_INFINITY

  constructor(private readonly host: BodyRouteOptions) {
    this.spokenOf = new SpokenOf(host.now)
  }

  /** Hears a line of the user's, whoever answers it. */
  overhear(line: string): void {
    if (line !== this.newest) {
      this.lines++
      this.host.stylist.heardAt = this.host.now()
    }
    this.newest = line
    this.spokenOf.hear(line)
    if (OF_WORDS.test(line)) this.toldAt = this.host.now()
  }

  /** What a line asks of her, with what is meant in the place of "them" or "it". */
  named(line: string): string {
    // "Where did the coat go?" wants none.
    return asksWhatBecame(line) ? line : wishIn(this.spokenOf.named(line))
  }

  /** A wish for other clothes has been met, or has come to nothing. */
  dressed(ok: boolean): void {
    this.spokenOf.refused = !ok
  }

  /** She has answered, and may have asked whether to save what she shows. */
  asks(about: Studio | null): void {
    this.question = about && { about, at: this.host.now(), turn: this.host.count(), lines: this.lines }
  }

  /**
   * The plan of a finished sentence. `known` gives what the service has said of it already, if anything.
   * @param isHers Whoever hands it on knows that it is about her.
   */
  async plan(line: string, known: () => Known, isHers = false): Promise<BodyPlan | null> {
    const text = this.named(line)
    const rules = this.rules(text, isHers)
    if (!this.host.rulo() || (rules && isCertain(rules))) return rules
    const said = await known()
    const decision = said === undefined ? await this.ask(text, isHers) : said
    const heard = ruloPlan(text, decision)
    const plan = combine(rules, heard && this.isOfFace(text, heard) ? null : heard)
    if (!plan || !fromWords(plan) || (plan.explicit && (isHers || this.host.poses.writes()))) return plan
    // A mere "lean" or "split" that nobody confirmed is no reason to invent a pose,
    // and nobody hears that none can be written here who never asked for one.
    return plan.source === 'rules' || !this.host.poses.writes() ? null : plan
  }

  /**
   * Whether what sounds like a wish for other clothes is about the face that she makes, or is to make in her pose: "a touch
   * less", "now the look that goes with it: stern".
   */
  private isOfFace(text: string, { kind, slots }: BodyPlan): boolean {
    if (kind === 'pose') return LOOKS.test(text) && namedFace(text) !== null
    if (SUBJECT[kind] !== 'clothes' || namesClothes(text) || slots?.colour || slots?.garment) return false
    const latest = this.host.stylist.deeds.latest('face', 'look', 'pose')?.kind
    return (
      (latest === 'face' && kind === 'restyle') ||
      ((latest === 'pose' || latest === 'face') && namedFace(text) !== null)
    )
  }

  /** The plan by the words alone. */
  rules(line: string, isHers = false): BodyPlan | null {
    const text = this.named(line)
    const context = { ...this.context(), isHers }
    const { showing, shown = [] } = context
    // Who likes one of several best needs no order for it, and whoever hands a line on may leave that out.
    const pick = (said: string): BodyPlan | null => {
      const index = showing === 'show' ? chosenIn(sentenceOf(said), shown) : null
      return index === null ? null : { ...toldByRules(sentenceOf(said)), kind: 'pick', index }
    }
    const whole = this.newest.includes(line) ? this.newest : line
    if (isHers && LEAVES_IT.test(this.named(whole)))
      return { ...toldByRules(sentenceOf(line)), kind: 'consent', answer: 'no' }
    if (!this.host.before()) {
      const read = rulesPlan(text, context)
      // "Give me a filthy look", in a pose.
      const wish: BodyPlan | null =
        read && this.isOfFace(text, read) ? { ...toldByRules(sentenceOf(text)), kind: 'pose' } : read
      const plan = pick(line) ?? this.whereSheSits(wish) ?? (isHers ? pick(whole) : null)
      return plan?.kind === 'save' ? { ...plan, prompt: withItsName(plan.prompt ?? '', whole) } : plan
    }
    const intent = classifyBody(text, context)
    return intent && { ...intent, source: 'rules', explicit: true }
  }

  /** Nobody gets up to make a heart: in her seat a clip of the same does it, where she has one. */
  private whereSheSits(plan: BodyPlan | null): BodyPlan | null {
    const { concepts = [], preset } = plan ?? {}
    const { host } = this
    if (!plan || preset === undefined || !host.poses.sits || !concepts.length || !concepts.every(isClose))
      return plan
    const shows = (name: string) => concepts.every((one) => conceptsOf(name).includes(one))
    const clip = host.clips().find(({ id, label = id }) => shows(label))
    const { prompt, lang, source } = plan
    return clip
      ? { kind: 'motion', prompt, lang, source, explicit: true, follows: true, clip: clip.id }
      : plan
  }

  /**
   * Whether a line of a call is more than talk: it has the form of an order, answers her, or is all about what she has
   * just done.
   */
  isMeantForHer(text: string): boolean {
    if (asksHer(text)) return true
    if (text.split(' ').length > ANSWER || OF_THEMSELVES.test(text)) return false
    const plan = this.rules(text)
    if (plan?.follows === true || ANSWERS.includes(plan?.kind ?? 'motion')) return true
    return saidOfClothes(text, this.asking() === 'look') !== null
  }

  /** The pose that answers words, whatever else they may mean. Null when none of hers does. */
  pose(words: string): PoseChoice | null {
    return choosePose(words, this.context().poseChoices)
  }

  /** What the decision service makes of a sentence. Plain chat and the user's own news are never put to it. */
  async ask(text: string, isHers = false): Promise<HeardDecision | null> {
    const { host } = this
    const sentence = sentenceOf(text)
    if (!host.rulo() || personalFeeling(text) || asksNothing(sentence) || picksOne(sentence)) return null
    if (!isHers && (!mayBeAboutHer(text) || isTalk(sentence) || asksForFace(sentence))) return null
    const { presets } = host.poseChoices()
    const decision = await host
      .decide({
        kind: 'body',
        text,
        poses: { ...presetOptions(presets), ...host.poseLibrary },
        showing: host.stylist.planContext().showing ?? this.preview() ?? '',
      })
      .catch(() => null)
    if (decision?.kind !== 'body') return null
    const own = presetFromKey(decision.pose, presets)
    return own ? { ...decision, pose: '', preset: own.id, presetLabel: saidName(own) } : decision
  }

  /** What is on show and on offer, and what she can choose from. */
  context(): PlanContext {
    const { host } = this
    const { presets, mine, current } = host.poseChoices()
    return {
      clips: host.clips(),
      preview: this.preview(),
      // A change in words has to be written.
      holding: host.holding() && host.poses.writes(),
      asking: this.asking(),
      ...host.stylist.planContext(),
      // "The other one" is another joke then.
      ...(this.isAside() && { preview: null, fresh: null, latest: null, moves: [] }),
      poseChoices: {
        presets,
        mine,
        current,
        last: host.stylist.deeds.lastPose,
        isAll: !host.poses.writes(),
        ...(!host.poses.supported() && { library: [] }),
      },
    }
  }

  /** Whether she has told something since she did anything. */
  private isAside(): boolean {
    const done = this.host.stylist.deeds.recent(this.host.now()).at(-1)
    return done !== undefined && this.toldAt > done.at
  }

  /** Only the next thing that the user says can answer her. */
  private asking(): Studio | null {
    const { question, host } = this
    if (!question || host.now() - question.at >= QUESTION_STANDS) return null
    const isNext = host.count() <= question.turn + 1 && this.lines <= question.lines + 1
    return isNext ? question.about : null
  }

  /** What she shows that is new, or that nobody has kept yet: of two, what was made last. */
  private preview(): Studio | null {
    const { looks, stylist } = this.host
    const isNew = looks.session?.recipe != null || stylist.planContext().fresh === 'look'
    if (!isNew) return stylist.deeds.latest('pose') && 'pose'
    return stylist.deeds.latest('look', 'pose')?.kind ?? 'look'
  }
}

/** Whether the words alone settle what she does. */
export const isCertain = (plan: BodyPlan): boolean => plan.explicit === true && poseSettled(plan)
