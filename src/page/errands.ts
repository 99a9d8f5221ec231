import { mayBeAboutHer } from '../body/body-hint'
import { type BodyPlan, type PlanKind, SUBJECT, type Subject, wishOf } from '../body/body-plan'
import type { BodyResult, Via } from '../body/body-route'
import { lateAnswer } from '../body/late-answer'
import { opensOnly, ordersHer } from '../body/order-form'
import { verifiedResult } from '../body/result-lines'
import { askedIn, withMarks } from '../body/said-clauses'
import { sentenceOf } from '../body/sentence'
import { isCertain } from '../body/sentence-reader'
import { afterTalk } from '../body/small-talk'
import { arrived } from '../body/take-photo'
import { askedMotion, GOING_ON } from '../companion/asked-motion'
import { clausesOf } from '../companion/clauses'
import type { RigAction } from '../companion/rig-action'
import { walkAsked } from '../companion/step-back'
import { agentAction, automaticAction, noteMotion, notePerformed, playing } from './agent'
import type { Piece } from './exchange'
import { askedFace } from './face-commands'
import { lastChange } from './last-change'
import type { Page } from './page'
import { sleep } from './sleep'
import { moved } from './walks'

const CHECK_EVERY = 100 // ms
/** So long a pose shows before she does the next thing. */
const POSE_SHOWS = 1200 // ms
const FACES: readonly string[] = ['smile', 'laugh']
const WALKS: readonly string[] = ['closer', 'come', 'back', 'left', 'right']
const STAND = 'stand up'
const OVER: BodyResult = Object.freeze({ handled: true, cancelled: true })

/** What one order comes to. */
type Deed =
  | { readonly kind: 'walk' | 'motion' | 'face'; readonly what: string }
  | { readonly kind: 'plan'; readonly plan: BodyPlan }
  /** Only the decision service may know, when its turn has come. */
  | { readonly kind: 'vague' }

type Order = Deed & {
  readonly text: string
  /** It takes the place of one that was said before it. */
  readonly isInstead?: boolean
}

/** What the other roads ask about: the agent's call for a motion is about the same words. */
export type Wish = 'walk' | Subject | PlanKind

interface Step {
  readonly order: Order
  readonly turn: string
  /** Somebody has asked what became of it, and asks for the next one of its kind after that. */
  isAnswered: boolean
}

/** Things that the user asks for in one breath: she does them in their order, on whatever road they are heard. */
export class Errands {
  private latest: Errand | null = null

  constructor(private readonly page: Page) {}

  /** Begins what a line asks for. Null where that is less than two things. Heard again, it goes on with what is new. */
  begin(piece: Piece, via: Via): Errand | null {
    const orders = ordersIn(this.page, piece.text)
    if (this.latest?.id === piece.id) this.latest.add(orders)
    else if (orders.length < 2 && !orders[0]?.isInstead) return null
    else this.latest = new Errand(this.page, piece.id, via, orders, (errand) => errand === this.latest)
    return this.latest
  }

  /** What becomes of a wish that came in the same words. Null when it is a new one. */
  answer(wish: Wish): Promise<BodyResult> | null {
    const { latest, page } = this
    return latest && page.call.exchange.pieces.some(({ id }) => id === latest.id) ? latest.answer(wish) : null
  }

  /** Something else is asked for: what is left of them isn't wanted any more. */
  drop(): void {
    this.latest = null
  }
}

class Errand {
  private readonly steps: Step[] = []
  private readonly done: Promise<void>
  /** What she went on to by herself when the motion before had ended. */
  private begun: RigAction | null = null

  constructor(
    private readonly page: Page,
    readonly id: string,
    private readonly via: Via,
    orders: readonly Order[],
    private readonly isLatest: (errand: Errand) => boolean,
  ) {
    this.add(orders)
    this.done = this.run()
  }

  /** More of them, when the line has grown meanwhile. */
  add(orders: readonly Order[]): void {
    for (const order of orders.slice(this.steps.length)) {
      const place = this.steps.length
      this.steps.push({ order, turn: place === 0 ? this.id : `${this.id}+${place}`, isAnswered: false })
    }
  }

  /** What there is to say of it all: of the last change to her, or else of the first thing that she does. */
  result(): Promise<BodyResult> {
    const step = this.steps.findLast(({ order }) => order.kind === 'plan') ?? this.steps[0]
    return this.tell(step)
  }

  answer(wish: Wish): Promise<BodyResult> | null {
    const step = this.steps.find(({ order, isAnswered }) => !isAnswered && meant(order, wish) === wish)
    if (!step) return null
    step.isAnswered = true
    return this.tell(step)
  }

  private async tell({ order, turn }: Step): Promise<BodyResult> {
    const { route } = this.page.studios
    if (!route || (order.kind !== 'plan' && order.kind !== 'vague')) return moved('She is doing it now')
    return Promise.race([route.resultOf(turn), this.done.then(() => route.resultFor(turn) ?? OVER)])
  }

  private async run(): Promise<void> {
    // Whoever began it asks for its result first.
    await null
    for (let place = 0; place < this.steps.length; place++) {
      const [step, next] = this.steps.slice(place)
      const goesOn = this.isWanted() && (await this.take(step, next).catch(() => false))
      if (!goesOn) return
    }
  }

  /** Nothing follows once the user has asked for something else. */
  private isWanted(): boolean {
    const { page, id } = this
    const { latest } = page.call.exchange
    return this.isLatest(this) && (!latest || latest.id === id || ordersIn(page, latest.text).length === 0)
  }

  /** Does one of them. True once `next` may follow. */
  private async take({ order, turn }: Step, next?: Step): Promise<boolean> {
    const { page, via } = this
    const { call, studios } = page
    switch (order.kind) {
      case 'face':
        // In a call it was noted as it was heard.
        askedFace(page, order.what)
        return true
      case 'walk': {
        const { ok, text } = call.walks.walkTurn(order.what, [turn])
        if (!ok) call.tellHer(verifiedResult('motion', { ok, text }))
        return true
      }
      case 'motion':
        return this.perform(order.what, next)
      default: {
        const plan = order.kind === 'plan' ? order.plan : await studios.route?.plan(order.text)
        if (!plan && via === 'call' && OF_HER_BODY.test(order.text))
          call.tellHer(verifiedResult('pose', { ok: false, text: cannot(order.text) }))
        if (!plan || plan.kind === 'motion' || !studios.route) return true
        await studios.route.run(plan, { turn, via })
        if (studios.route.resultFor(turn)?.text?.endsWith('cancelled')) return false
        if (SUBJECT[plan.kind] === 'body' && studios.stylist) {
          await arrived(studios.stylist)
          await sleep(POSE_SHOWS)
        }
        return true
      }
    }
  }

  /**
   * Plays the clip that a motion comes to. True when it was played to its end. Another motion follows at once: where she
   * sits she would get up for each.
   */
  private async perform(motion: string, next?: Step): Promise<boolean> {
    const { page } = this
    const player = page.avatar?.motion
    const action = this.begun ?? actionOf(page, motion)
    if (!player || !action) return true
    const id = clipOf(action)
    if (!id) {
      automaticAction(page, action)
      return true
    }
    noteMotion(page, id)
    if (this.begun) {
      notePerformed(page, id)
      await playing(page, id)
    } else await agentAction(page, action)
    this.begun = null
    const clip = player.active
    const then = next?.order.kind === 'motion' ? actionOf(page, next.order.what) : null
    if (then && clipOf(then)) {
      player.prepare(clipOf(then)).catch(() => {}) // She does without it.
      page.moods.goOn(() => {
        this.begun = this.isWanted() ? then : null
        return this.begun && clipOf(then)
      })
    }
    while (clip && player.active === clip) await sleep(CHECK_EVERY)
    return player.lastFinished === clip
  }
}

const actionOf = ({ avatar, instinct }: Page, motion: string): RigAction | null =>
  (avatar && instinct?.actionFor(`action:${motion}`, avatar)) ?? null

/** The clip of an action; empty for one without. */
const clipOf = (action: RigAction): string => /^motion:(.*)$/.exec(action)?.[1] ?? ''

/** What an order is to those who ask about a wish. Nobody knows yet what a vague one is. */
function meant(order: Order, wish: Wish): Wish | null {
  if (order.kind === 'vague') return wish === 'clothes' || wish === 'body' ? wish : null
  if (order.kind === 'plan') return wishOf(order.plan.kind)
  return order.kind === 'face' ? null : order.kind
}

/** "No, lie down", "wait, do a spin": what was asked for before it isn't wanted any more. */
const INSTEAD =
  /^(?:(?:but|like|um+|uh+|er+m?|oh),? ?)*(?:(?:no(?! way\b)|nope|nah|wait|actually|sorry|i mean)\b[ ,!]*|不[ ,!，！]+|不$)+(?:(?:just|like),? )*/i
/** "Touch your nose": one of several that she may have to pass over, but not in silence. */
const OF_HER_BODY =
  /^(?:and )?(?!rest|relax|mind|watch|keep|use)[a-z]+ (?:[a-z]+ )?your (?:[a-z]+ )?(?:nose|ears?|eyes?|eyebrows?|mouth|tongue|cheeks?|chin|hair|head|neck|shoulders?|arms?|elbows?|hands?|fingers?|belly|tummy|back|hips?|legs?|knees?|feet|foot|toes?)\b/i

const cannot = (order: string): string =>
  `I don’t know how to ${order.replace(GOING_ON, '').replace(/\byour(?:self)?\b/gi, 'my')} yet.`

/** "No way", "my goodness": so few words tell no story. */
const ASIDE = 3

/** The orders of a line, one after the other. None for a line that begins with anything else: a story may have orders in it. */
function ordersIn(page: Page, line: string): readonly Order[] {
  const said = page.call.walks.meant(afterTalk(withMarks(askedIn(sentenceOf(line)))))
  // "Never mind that, another" is one wish.
  if (page.studios.route?.rules(said)?.follows) return []
  const orders: { order: Order; from: number }[] = []
  let isInstead = false
  for (const { text: clause, from: start, to, isAfter } of clausesOf(said)) {
    const text = clause.replace(INSTEAD, '')
    const from = start + clause.length - text.length
    isInstead ||= text !== clause
    if (!text) continue
    const order =
      orders.at(-1)?.order.kind === 'plan' ? (keeping(text) ?? orderFor(page, text)) : orderFor(page, text)
    const former = isInstead && (order || ordersHer(text)) ? orders.pop() : undefined
    const last = orders.at(-1)
    if (last?.order.kind === 'plan' && !former && !isAfter && isSameWish(last.order, order)) {
      // "Put on a red dress and heels", "cross your arms and look at me".
      const whole = orderFor(page, said.slice(last.from, to))
      if (whole?.kind === 'plan') last.order = { ...whole, isInstead: last.order.isInstead }
      continue
    }
    const isAside = opensOnly(text) || (text.split(' ').length <= ASIDE && !mayBeAboutHer(text))
    if (!order && !last && !former && !isAside) return []
    if (order) orders.push({ order: { ...order, isInstead: former !== undefined }, from })
    else if (former || (last && (mayBeAboutHer(text) || OF_HER_BODY.test(text))))
      orders.push({ order: { kind: 'vague', text, isInstead: former !== undefined }, from })
    isInstead = false
  }
  return orders.map(({ order }) => order)
}

const isSameWish = (last: Order & { kind: 'plan' }, order: Order | null): boolean =>
  !order || (order.kind === 'plan' && SUBJECT[order.plan.kind] === SUBJECT[last.plan.kind])

const CALLED = / (?:as|under|called) .*/i

/** "Put on the white heels and save it": she has nothing to save yet. */
function keeping(words: string): Order | null {
  const text = words.replace(GOING_ON, '')
  const plan = lateAnswer(text.replace(CALLED, ''))
  return plan?.kind === 'save' ? { kind: 'plan', plan: { ...plan, prompt: text }, text } : null
}

function orderFor(page: Page, words: string): Order | null {
  const text = words.replace(GOING_ON, '')
  const { avatar, studios } = page
  const walk = walkAsked(text, { last: lastChange(page) })
  if (walk) {
    const isDone = !walk.negated && (WALKS.includes(walk.action) || walk.action.startsWith('go-'))
    return isDone ? { kind: 'walk', what: walk.action, text } : null
  }
  const plan = studios.route?.rules(text)
  if (plan && plan.kind !== 'motion') return isCertain(plan) ? { kind: 'plan', plan, text } : null
  const motion = avatar?.motion && askedMotion(text, avatar.motion.clips)
  if (!motion || motion.startsWith('reactions')) return null
  // The mere word is no pose to the rules, and a clip of that name is small talk.
  if (motion === 'stand' && text !== STAND) return orderFor(page, STAND)
  return { kind: FACES.includes(motion) ? 'face' : 'motion', what: motion, text }
}
