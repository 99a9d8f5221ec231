import { verifiedResult } from '../body/result-lines'
import { askedMotion, motionAfter, motionBefore, ordersIn } from '../companion/asked-motion'
import { longestName, motionWords, type NamedClip } from '../companion/motion-names'
import { isDance, type RigAction } from '../companion/rig-action'
import { walkAsked } from '../companion/step-back'
import { agentAction, automaticAction, getUp, sits } from './agent'
import { rowOf } from './call'
import type { Piece } from './exchange'
import type { Page } from './page'
import { sleep } from './sleep'
import { uuid } from './uuid'

const CHECK_EVERY = 100 // ms

/** What she stays in when she says that she takes it: no clip, which would end. */
const POSTURES: ReadonlyMap<string, string> = new Map([
  ['action:sit', 'sit down'],
  ['action:stand', 'stand up'],
])

/**
 * Her reply is one more road on which a wish of the user's reaches her. She keeps its promise unless the wish was
 * answered on another road, or is about to be. False when nothing came of it.
 */
export function keepPromise(page: Page, action: RigAction, promise: string, upright: boolean): boolean {
  if (doFirst(page)) return true
  if (action === 'stay' || action.startsWith('walk:')) {
    const walks = keepWalk(page, action.replace('walk:', ''))
    if (walks) void goOn(page, nextOrder(page))
    return walks
  }
  const posture = postureIn(page, action, promise)
  if (posture) return takePosture(page, posture) || doRest(page)
  const clip = page.avatar?.motion?.clips.get(action.replace(/^motion:/, ''))
  if (!clip) {
    if (action.startsWith('pose:') && isAnswered(page, null)) return false
    automaticAction(page, action)
    return true
  }
  if (isAnswered(page, clip)) return false
  noteMotion(page, clip.id)
  if (upright) getUp(page)
  const next = nextOrder(page)
  agentAction(page, action)
    .then(async () => (await playsOut(page)) && goOn(page, next))
    .catch(() => {}) // Something newer has replaced it.
  return true
}

/** Whether she plays her clip to its end. */
async function playsOut({ avatar }: Page): Promise<boolean> {
  const motion = avatar?.motion
  const clip = motion?.active
  if (!clip) return false
  while (motion.active === clip) await sleep(CHECK_EVERY)
  return motion.lastFinished === clip
}

/** What the user's words ask for after the first, told once. Null when they have brought more than a motion already. */
function nextOrder({ call, studios }: Page): Piece | null {
  const { latest } = call.exchange
  if (!latest || (studios.route?.turns.kind(latest.id) ?? 'motion') !== 'motion') return null
  const [, text] = ordersIn(latest.text) ?? []
  return text && call.exchange.call('next') ? { id: latest.id, text } : null
}

/** "Wave and then sit down": she has waved. Nothing follows once the user has asked for something else. */
async function goOn(page: Page, next: Piece | null): Promise<void> {
  const { avatar, call, studios } = page
  const { latest } = call.exchange
  const clips = avatar?.motion?.clips
  if (!next || !clips) return
  const { id, text } = next
  const { route } = studios
  if (latest && latest.id !== id && (askedMotion(latest.text, clips) || route?.rules(latest.text))) return
  const poses = route?.rules(text)?.kind === 'pose'
  if (poses) await route.handOff({ turnId: `${id}-next` }, text)
  perform(page, (poses ? motionAfter : askedMotion)(text, clips))
}

/** Once for the user's words. Where she was asked to go and can't, she has to take her promise back. */
function keepWalk(page: Page, walk: string): boolean {
  const { call, avatar } = page
  const clips = avatar?.motion?.clips ?? new Map()
  const after = call.exchange.pieces.map(({ text }) => motionAfter(text, clips)?.replace('come', 'closer'))
  // "Come sit with me" has her sit, and no more.
  if (isAnswered(page, null) && !after.includes(walk)) return false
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
  void Promise.resolve(heard).then(
    (done) => done ?? studios.route?.handOff({ turnId: latest?.id ?? `promise-${uuid()}` }, words),
  )
  return true
}

/** "Come closer and wave": the first of two comes first, also where her reply names only the second. */
function doFirst(page: Page): boolean {
  const first = orderedMotion(page, motionBefore)
  return first !== null && page.call.exchange.call('first') && perform(page, first)
}

/** "Sit down and wave": she sits already, or soon will. */
export const doRest = (page: Page): boolean => perform(page, orderedMotion(page, motionAfter))

const orderedMotion = ({ avatar, call }: Page, read: typeof motionAfter): string | null =>
  avatar?.motion ? read(call.exchange.latest?.text ?? '', avatar.motion.clips) : null

/** Plays the clip that a motion of the user's words comes to, once. */
function perform(page: Page, motion: string | null): boolean {
  const { avatar, instinct } = page
  const promise = `action:${motion}`
  const action = motion && avatar && instinct?.actionFor(promise, avatar)
  if (!action || !/^(?:motion|walk):/.test(action) || postureIn(page, action, promise)) return false
  return keepPromise(page, action, promise, false)
}

/** Whether the user's wish has moved her, or will: a promise adds only what the same words ask for besides. */
function isAnswered(page: Page, clip: NamedClip | null): boolean {
  const { call, studios } = page
  if (clip && isBegun(page, clip)) return true
  return call.exchange.pieces.some(({ id, text }) => {
    const done = studios.route?.turns.kind(id) ?? null
    const plan = studios.route?.rules(text)
    const kind = done ?? plan?.kind ?? 'motion'
    if (kind === 'motion' && done === null) return false
    // "Wave and strike a pose" has her stand there waving.
    return clip === null || plan?.library === clip.id || !isNamed(clip, text)
  })
}

const isNamed = (clip: NamedClip, text: string): boolean =>
  longestName(motionWords(text), clip) !== '' || (isDance(clip) && /danc|跳.{0,3}舞/i.test(text))

/** She moves for the user's words: the other roads find them answered. */
export function noteMotion({ call, studios }: Page, clip: string): void {
  call.exchange.moves.add(clip)
  for (const { id } of call.exchange.pieces) studios.route?.turns.claim(id, 'motion')
}

/** Whether she has begun a clip for the user's latest words, or another dance for "dance". */
export function isBegun({ avatar, call }: Page, clip: NamedClip): boolean {
  const begun = [...call.exchange.moves].map((id) => avatar?.motion?.clips.get(id))
  return begun.some((one) => one && (one.id === clip.id || (isDance(one) && isDance(clip))))
}
