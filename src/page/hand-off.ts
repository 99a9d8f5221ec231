import type { BodyPlan } from '../body/body-plan'
import type { BodyResult } from '../body/body-route'
import { corrected } from '../body/corrected'
import { type Control, controlOf } from '../body/result-lines'
import { askedMotion, asksToStand } from '../companion/asked-motion'
import type { NamedClip } from '../companion/motion-names'
import { isDance } from '../companion/rig-action'
import { walkAsked } from '../companion/step-back'
import { agentAction, getUp, noteMotion } from './agent'
import { messageOf } from './bridge'
import { rowOf } from './call'
import { lastChange } from './last-change'
import type { Page } from './page'
import { type MotionResult, markPerformed, moved, notMoved } from './walks'

const TEXT = 700 // characters

/** What a hand-off may play, besides single clips. */
const HANDED_MOTIONS: readonly string[] = ['dance', 'wave', 'random-dance', 'random-motion', 'another']
/** A motion begun this recently still counts as the one that was asked for, ms. */
const RECENT = 15_000
const EARLIER_LINES = 6

/** What the voice model hears of a turn it handed off. */
export interface HandOffAnswer {
  readonly handled: true
  readonly cancelled: boolean
  readonly control: Control
  /** Empty when there is nothing to say, or nothing that she hasn't said already. */
  readonly text: string
}

/**
 * Carries out a turn that the voice model handed off, and waits for it.
 * Null when the turn is not hers. Never fails.
 */
export async function handOff(page: Page, words: string, rowId: string): Promise<HandOffAnswer | null> {
  const result = await carryOut(page, page.call.spokenTo(words), page.call.rowHandedOff(rowId))
  if (!result) return null
  const { cancelled = false, kind, text = '', isTold = false } = result
  return { handled: true, cancelled, control: controlOf(kind), text: isTold ? '' : text.slice(0, TEXT) }
}

async function carryOut(page: Page, words: string, rowId: string): Promise<BodyResult | null> {
  const { call, studios } = page
  const { route } = studios
  if (!page.avatar) return null
  const row = rowOf(rowId)
  const turn = call.segmentOf(row)
  // The voice model may have reworded the line.
  const { text = words } = call.exchange.pieces.find(({ id }) => id === turn) ?? {}
  const errand = call.errands.begin({ id: turn, text }, 'call')
  if (errand) return errand.result()
  const ids = [...new Set([turn, row])].filter(Boolean)
  const { lastHeard } = call
  const continues = call.segments?.rows.get(row)?.continues === true && lastHeard?.id !== turn
  const prior = continues ? (lastHeard?.text ?? '') : ''
  const asked = walkAsked(words, { last: lastChange(page), prior })
  const walk = () => asked && call.walks.walkTurn(asked.action, ids, asked.negated)
  if (asked?.action === 'back') return walk() ?? null
  const result = await waitFor(() => route?.handOff({ turnId: turn }, call.walks.meant(words)) ?? null)
  if (result?.handled) return result
  if (asked) return walk() ?? null
  const motion = motionAsked(page, words, row)
  return motion ? playAsked(page, motion, ids, asksToStand(words)) : null
}

async function waitFor(result: () => Promise<BodyResult | null> | null): Promise<BodyResult | null> {
  try {
    return await result()
  } catch {
    return null
  }
}

/** The motion that a line asks for. The row's own new words tell best: the model may have reworded them. */
function motionAsked({ avatar, call, studios }: Page, words: string, row: string): string | null {
  const clips = avatar?.motion?.clips
  if (!clips?.size) return null
  const rows = call.segments?.rows
  const { text = '', said = '' } = rows?.get(row) ?? {}
  const others = [...(rows?.values() ?? [])].filter(({ id }) => id !== row).reverse()
  const earlier = [said, ...others.map((other) => other.text)].filter(Boolean).slice(0, EARLIER_LINES)
  const fresh = corrected((text.startsWith(said) ? text.slice(said.length) : text).trim())
  const asked =
    (fresh && askedMotion(fresh, clips, earlier)) ||
    askedMotion(corrected(words), clips, earlier) ||
    motionOf(studios.route?.rules(fresh || words))
  return asked && (HANDED_MOTIONS.includes(asked) || /^clip:./.test(asked)) ? asked : null
}

/** The motion that a plan follows up: "another one" after a dance. Null for any other plan. */
export const motionOf = (plan: BodyPlan | null | undefined): string | null =>
  plan?.kind === 'motion' && plan.follows ? (plan.clip ? `clip:${plan.clip}` : 'another') : null

/** Plays a motion that was asked for in words. Null when the turn is a look's or a pose's. */
export async function playAsked(
  page: Page,
  motion: string,
  ids: readonly string[],
  upright: boolean,
): Promise<MotionResult | null> {
  const { avatar, instinct, studios } = page
  const turns = studios.route?.turns
  const player = avatar?.motion
  if (!avatar || !player) return notMoved('she is not ready to move yet')
  const claims = ids.map((id) => turns?.kind(id) ?? 'motion')
  if (claims.some((kind) => kind !== 'motion')) return null
  if (isAtIt(page, ids)) return moved('She is already doing it')

  // A clip that is named may come again, a dance is another one each time.
  const last = motion.startsWith('clip:') ? null : (instinct?.lastPerformed()?.id ?? null)
  const action = instinct?.actionFor(`action:${motion}`, avatar, last) ?? ''
  if (!action.startsWith('motion:')) return notMoved('she has no motion like that')
  const id = action.slice('motion:'.length)
  noteMotion(page, id)
  for (const turn of ids) {
    turns?.claim(turn, 'motion')
    markPerformed(page, turn)
  }
  if (upright) getUp(page)
  try {
    await agentAction(page, action)
  } catch (error) {
    return notMoved(messageOf(error))
  }
  const clip: NamedClip = player.clips.get(id) ?? { id }
  return moved(`She is ${isDance(clip) ? 'dancing' : 'moving'} now: ${clip.label || id}`)
}

/** This turn's motion has been begun, by another road or by her own reply. */
function isAtIt({ avatar, instinct, studios }: Page, ids: readonly string[]): boolean {
  if (ids.some((id) => studios.route?.turns.kind(id) === 'motion')) return true
  const begun = instinct?.lastPerformed()?.at ?? Number.NEGATIVE_INFINITY
  const player = avatar?.motion
  const moving = player?.active != null || player?.pending != null || performance.now() - begun < RECENT
  return moving && ids.some((id) => instinct?.companion.performedTurns.has(id))
}
