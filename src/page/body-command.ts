import { type BodyPlan, fromWords, type PlanKind, wishOf } from '../body/body-plan'
import type { BodyResult, BodyRoute } from '../body/body-route'
import { wearKnown } from '../body/known-look'
import { lateAnswer } from '../body/late-answer'
import { type Control, controlOf } from '../body/result-lines'
import { langOf, sentenceOf, worded } from '../body/sentence'
import { isCertain } from '../body/sentence-reader'
import { asksWhatSheWears } from '../body/small-talk'
import { namedClip } from '../companion/motion-names'
import { simplified } from '../companion/simplified'
import { walkAsked } from '../companion/step-back'
import { NOTHING_TO_DO } from '../looks/change-detail'
import { describeSelection } from '../looks/look-measure'
import { messageOf } from './bridge'
import { motionOf, playAsked } from './hand-off'
import { lastChange } from './last-change'
import type { Page } from './page'
import { uuid } from './uuid'
import { moved } from './walks'

const PROMPT = 300 // characters
const FEW_WORDS = 3

/** What each of the agent's actions may come to. The first kind is meant when the words name none. */
const BODY_TOOL: ReadonlyMap<string, readonly PlanKind[]> = new Map([
  ['look', ['look', 'restyle', 'show', 'pick', 'suggest', 'consent', 'back', 'save', 'discard']],
  ['body-pose', ['pose', 'act', 'back', 'save', 'discard']],
  ['photo', ['photo']],
])

/** What the agent hears of it. */
export type BodyAnswer = {
  readonly ok: boolean
  readonly kind: PlanKind
  readonly control: Control
  /** Begins "Done: " or "Not done: "; empty when she has said it already. */
  readonly text: string
}

/** The agent's body tool: a look, a pose or a photo from words. Fails with a message for the agent. */
export async function bodyCommand(page: Page, action: string, prompt: string): Promise<BodyAnswer> {
  const { studios } = page
  const { route } = studios
  if (!page.avatar || !route) throw new Error('The Avatar is not ready.')
  const kinds = BODY_TOOL.get(action)
  if (!kinds) throw new Error('Unknown avatar body action')
  const turn = `agent-${uuid()}`
  route.expect(turn)
  const words = simplified(prompt.slice(0, PROMPT).trim())
  const errand = page.call.on ? null : page.call.errands.begin({ id: turn, text: words }, 'pushed')
  if (errand) return answerOf(await errand.result(), kinds[0])
  // "I said go back", of where she stands.
  if (walkAsked(words, { last: lastChange(page) })?.action === 'back')
    return answerOf({ ...page.call.walks.walkTurn('back', [turn]), isTold: true }, 'motion')
  if (action === 'look' && asksWhatSheWears(sentenceOf(words)))
    return answerOf(whatSheWears(page, words), 'look')
  const read = words ? await route.plan(words, { isHers: true }).catch(() => null) : null
  const motion = motionOf(read)
  const { exchange } = page.call
  if (motion && exchange.moves.size > 0 && exchange.call('motion')) {
    return answerOf(moved('She is already doing it'), 'motion')
  }
  const played = motion && (await playAsked(page, motion, [turn], false))
  if (played) return answerOf(played, played.kind)
  const asked = read && isMeant(read, action, kinds) ? read : ownPlan(route, kinds[0], route.named(words))
  // Whoever guesses hears a wish even in "number 2".
  const isAnswer = !read || (read.source !== 'rules' && words.split(' ').length <= FEW_WORDS)
  // "The blue dress was far nicer" wants that back, if she has worn one.
  const isKnown = () =>
    action === 'look' && studios.stylist && wearKnown(studios.stylist, ownPlan(route, 'look', words)) !== null
  const answers = isAnswer ? lateAnswer(words) : null
  const plan = answers && !isKnown() ? answers : asked
  if (plan.kind === 'consent' && plan.answer === 'yes' && !studios.stylist?.offering)
    return answerOf(yesToNothing(words), 'consent')
  // "Tilt your head": what no pose of hers shows, a motion may.
  const clips = page.avatar.motion?.clips
  const isUnknown = fromWords(plan) && studios.poses?.writes() === false
  const clip = isUnknown && clips ? namedClip(words, clips) : null
  const moves = clip && (await playAsked(page, clip, [turn], false))
  if (moves) return answerOf(moves, moves.kind)
  const heard = await sameWish(page, plan)

  page.instinct?.pause()
  let failure = 'she is busy with another request.'
  if (!heard) {
    await route.run(plan, { turn, via: 'pushed' }).catch((error: unknown) => {
      failure = messageOf(error)
    })
  }
  studios.tellMenus()
  const result: Partial<BodyResult> = heard ?? route.resultFor(turn) ?? {}
  // She has changed for the rest of the line, and that is answer enough.
  const isIdle =
    studios.stylist?.isDressedForIt() && NOTHING_TO_DO.some((reason) => result.text?.endsWith(reason))
  return answerOf(isIdle ? { ...result, text: '' } : result, plan.kind, failure)
}

/** Whether the words hold against the agent's choice of a tool: "my saved pose" is no look. */
const isMeant = (read: BodyPlan, action: string, kinds: readonly PlanKind[]): boolean =>
  read.follows ||
  kinds.includes(read.kind) ||
  (action !== 'photo' && read.kind !== 'motion' && isCertain(read))

function answerOf(
  result: Partial<BodyResult>,
  asked: PlanKind,
  failure = 'something else was asked for.',
): BodyAnswer {
  const { ok = false, kind = asked, text = `Not done: ${failure}`, isTold = false } = result
  return { ok, kind, control: controlOf(kind), text: isTold ? '' : text }
}

/** She has asked nothing, or too long ago. */
const yesToNothing = (words: string): BodyResult => ({
  handled: true,
  ok: true,
  text: `Done: ${worded(langOf(words), 'Yes? What would you like?', '好呀，你想要什么？')}`,
})

/** Her answer to a question about her clothes, which she keeps on. */
function whatSheWears({ avatar, studios }: Page, words: string): BodyResult {
  const catalogue = studios.stylist?.host.catalogue()
  const worn = catalogue ? describeSelection(catalogue, avatar?.options?.selection ?? {}, words) : ''
  const line =
    worn.replace(/^Wearing/, 'I’m wearing my').replace(/, ([^,]+)$/, ' and $1') || 'I’m wearing what you see.'
  const chinese = worn
    .replace(/^Wearing /, '我穿的是')
    .replaceAll(', ', '、')
    .replace(/\.$/, '。')
  return {
    handled: true,
    ok: true,
    text: `Done: ${worded(langOf(words), line, chinese || '我穿的就是你看到的这一身。')}`,
  }
}

function ownPlan(route: BodyRoute, kind: PlanKind, words: string): BodyPlan {
  const asked = { kind, source: 'agent', explicit: true } as const
  if (kind === 'photo') return words ? { ...asked, prompt: words, lang: langOf(words) } : asked
  const pose = kind === 'pose' ? route.pose(words) : null
  // English is what she speaks anyway.
  return { ...asked, prompt: words, ...(langOf(words) === 'zh' && { lang: 'zh' }), ...pose }
}

/** What became of the wish when the user's own words in the call have brought it already, or are about to. */
async function sameWish({ call, studios }: Page, { kind }: BodyPlan): Promise<BodyResult | null> {
  const { route } = studios
  const { latest } = call.exchange
  if (!route || !latest) return null
  const wish = wishOf(kind)
  const errand = call.errands.answer(wish)
  if (errand) return errand
  const heard = route.turns.kind(latest.id) ?? route.rules(latest.text)?.kind
  if (!heard || wishOf(heard as PlanKind) !== wish || !call.exchange.call(wish)) return null
  return route.handOff({ turnId: latest.id }, latest.text)
}
