import { longestName, motionWords, type NamedClip } from '../companion/motion-names'
import { isDance, type RigAction } from '../companion/rig-action'
import { agentAction, automaticAction, getUp } from './agent'
import type { Page } from './page'
import { uuid } from './uuid'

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
  const posture = postureIn(page, action, promise)
  if (posture) return takePosture(page, posture)
  const clip = page.avatar?.motion?.clips.get(action.replace(/^motion:/, ''))
  if (!clip) {
    if (action.startsWith('pose:') && isAnswered(page, null)) return false
    automaticAction(page, action)
    return true
  }
  if (isAnswered(page, clip)) return false
  claimMotion(page)
  if (upright) getUp(page)
  agentAction(page, action).catch(() => {}) // Something newer has replaced it.
  return true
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
  const { avatar, call, studios } = page
  const { footing, current } = avatar?.options ?? {}
  const isSeat = words === POSTURES.get('action:sit')
  if (isAnswered(page, null) || (footing && current && footing.sits(current) === isSeat)) return false
  const { latest } = call.exchange
  // Her own word for it is less than what the user asked for: "sit down and cross your legs".
  const heard = latest && studios.route?.handOff({ turnId: latest.id }, latest.text)
  void Promise.resolve(heard).then(
    (done) => done ?? studios.route?.handOff({ turnId: latest?.id ?? `promise-${uuid()}` }, words),
  )
  return true
}

/** Whether the user's wish has moved her, or will: a promise adds only what the same words ask for besides. */
function isAnswered({ call, studios, instinct }: Page, clip: NamedClip | null): boolean {
  const { route } = studios
  const isDone = clip !== null && clip.id === instinct?.lastPerformed()?.id
  return call.exchange.pieces.some(({ id, text }) => {
    const done = route?.turns.kind(id) ?? null
    const kind = done ?? route?.rules(text)?.kind ?? 'motion'
    if (kind === 'motion' && done === null) return false
    return clip === null || !isNamed(clip, text) || (kind === 'motion' && isDone)
  })
}

const isNamed = (clip: NamedClip, text: string): boolean =>
  longestName(motionWords(text), clip) !== '' || (isDance(clip) && /danc|跳.{0,3}舞/i.test(text))

/** The other roads find the user's words answered. */
export function claimMotion({ call, studios }: Page): void {
  for (const { id } of call.exchange.pieces) studios.route?.turns.claim(id, 'motion')
}

/** Whether the user's words have her do this motion already. The agent's first call for it is about the same words. */
export function isBegun({ avatar, call, instinct, studios }: Page, id: string): boolean {
  const { latest } = call.exchange
  const clips = avatar?.motion?.clips
  const [asked, done] = [clips?.get(id), clips?.get(instinct?.lastPerformed()?.id ?? '')]
  if (!latest || !asked || !done || studios.route?.turns.kind(latest.id) !== 'motion') return false
  return (asked === done || (isDance(asked) && isDance(done))) && call.exchange.call('motion')
}
