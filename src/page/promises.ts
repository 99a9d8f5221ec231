import type { BodyResult } from '../body/body-route'
import { readConcepts } from '../body/pose-concepts'
import { verifiedResult } from '../body/result-lines'
import { isCertain } from '../body/sentence-reader'
import { clausesOf } from '../companion/clauses'
import { longestName, motionWords, type NamedClip, namedClip } from '../companion/motion-names'
import { isDance, type RigAction } from '../companion/rig-action'
import { walkAsked } from '../companion/step-back'
import { agentAction, automaticAction, getUp, isBegun, noteMotion, sits } from './agent'
import { rowOf } from './call'
import type { Piece } from './exchange'
import type { Page } from './page'
import { uuid } from './uuid'

/** What she stays in when she says that she takes it: no clip, which would end. */
const POSTURES: ReadonlyMap<string, string> = new Map([
  ['action:sit', 'sit down'],
  ['action:stand', 'stand up'],
])

const GAITS: ReadonlyMap<string, string> = new Map([
  ['walk:walk-around', 'walk'],
  ['walk:run-around', 'run'],
])

/**
 * Her reply is one more road on which a wish of the user's reaches her. She keeps its promise unless the wish was
 * answered on another road, or is about to be. False when nothing came of it.
 */
export function keepPromise(page: Page, promised: RigAction, promise: string, upright: boolean): boolean {
  const action = onTheSpot(page, promised)
  const { latest } = page.call.exchange
  if (latest && page.call.errands.begin(latest, 'call')) return false
  if (action === 'stay' || action.startsWith('walk:')) return keepWalk(page, action.replace('walk:', ''))
  const posture = postureIn(page, action, promise)
  if (posture) return takePosture(page, posture)
  const clip = page.avatar?.motion?.clips.get(action.replace(/^motion:/, ''))
  if (!clip) {
    if (action.startsWith('pose:') && isAnswered(page, null)) return false
    automaticAction(page, action)
    return true
  }
  if (isAnswered(page, clip)) return false
  noteMotion(page, clip.id)
  if (upright) getUp(page)
  agentAction(page, action).catch(() => {}) // Something newer has replaced it.
  return true
}

/** There is no way to go about a phone, but she can run where she stands. */
function onTheSpot({ avatar }: Page, action: RigAction): RigAction {
  const clips = avatar?.motion?.clips
  const clip = clips && namedClip(GAITS.get(action) ?? '', clips)
  return clip ? `motion:${clip.slice('clip:'.length)}` : action
}

/** Once for the user's words. Where she was asked to go and can't, she has to take her promise back. */
function keepWalk(page: Page, walk: string): boolean {
  const { call } = page
  // "Come sit with me" has her sit, and no more.
  if (isAnswered(page, null)) return false
  const ids = call.exchange.pieces.toReversed().flatMap(({ id }) => [id, rowOf(id)])
  const { ok, text } = call.walks.walkTurn(walk, ids)
  const isAsked = call.exchange.pieces.some((piece) => walkAsked(piece.text, { last: null }) !== null)
  if (!ok && isAsked) call.tellHer(verifiedResult('motion', { ok, text }))
  return ok
}

/** The words for a posture that an action comes to; empty for anything else. */
function postureIn({ avatar, instinct }: Page, action: RigAction, promise: string): string {
  const named = POSTURES.get(promise)
  if (named) return named
  const [sits] = POSTURES.keys()
  return avatar && action === instinct?.actionFor(sits, avatar) ? POSTURES.get(sits)! : ''
}

/** Has the body route put her into it, unless the user's words have. False when she is there already. */
function takePosture(page: Page, words: string): boolean {
  const { call, studios } = page
  if (isAnswered(page, null) || sits(page) === (words === POSTURES.get('action:sit'))) return false
  const { latest } = call.exchange
  // Her own word for it is less than what the user asked for: "sit down and cross your legs".
  const heard = latest && studios.route?.handOff({ turnId: latest.id }, latest.text)
  void Promise.resolve(heard).then((done) => {
    const turnId = (!done && latest?.id) || `promise-${uuid()}`
    return isFruitless(done) ? studios.route?.handOff({ turnId }, words) : done
  })
  return true
}

/** Whether the user's wish has moved her, or will: a promise adds only what the same words ask for besides. */
function isAnswered(page: Page, clip: NamedClip | null): boolean {
  const { call, studios } = page
  if (clip && isBegun(page, clip)) return true
  return call.exchange.pieces.some(({ id, text }) => {
    const result = studios.route?.resultFor(id)
    if (result && isFruitless(result)) return false
    const done = studios.route?.turns.kind(id) ?? null
    // "Can we stand up" is left to what she says of it.
    const plan = studios.route?.isMeantForHer(text) ? studios.route.rules(text) : null
    const kind = done ?? plan?.kind ?? 'motion'
    if (kind === 'motion' && done === null) return false
    // "Wave and strike a pose" has her stand there waving.
    return clip === null || plan?.library === clip.id || !isNamed(clip, besidePose(page, { id, text }))
  })
}

/** Nothing has come of it, and nothing newer took its place: what she says herself may still save it. */
const isFruitless = (result: BodyResult | null | undefined): boolean =>
  !result || (result.ok === false && !result.text?.endsWith('cancelled'))

/** Whether the pose that the user has asked for is all that names a clip: "do the bow pose" wants no bow after it. */
export function isPosed(page: Page, clip: NamedClip): boolean {
  const { pieces } = page.call.exchange
  const names = (text: string) => isNamed(clip, text)
  // "Make a heart with your hands" was one wish, and a pose has answered it; party clothes are no dance.
  const isOne = ({ id, text }: Piece) => {
    const kind = page.studios.route?.turns.kind(id) ?? 'motion'
    return kind !== 'motion' && clausesOf(text).length === 1
  }
  if (pieces.length > 0 && pieces.every((piece) => isOne(piece) && !names(piece.text))) return true
  return pieces.some(({ text }) => names(text)) && !pieces.some((piece) => names(besidePose(page, piece)))
}

/** What the user's words ask for besides the pose that answers them: the jump of a "star jump" is none by itself. */
function besidePose({ studios: { route } }: Page, { id, text }: Piece): string {
  const plan = route?.rules(text)
  const kind = route?.turns.kind(id) ?? (plan && isCertain(plan) ? plan.kind : null)
  // Of what she has in no pose, a clip may still do a part.
  return kind === 'pose' && !plan?.made ? readConcepts(text).rest : text
}

const isNamed = (clip: NamedClip, text: string): boolean =>
  longestName(motionWords(text), clip) !== '' || (isDance(clip) && /danc|跳.{0,3}舞/i.test(text))
