import { anotherPerformance } from './another-performance'
import type { CompanionController } from './avatar3d-companion'
import { conversationReaction } from './conversation-reaction'
import { type ClipTable, type NamedClip, namedClip } from './motion-names'
import { replyAvatarAction } from './reply-action'

/** An installed clip, as far as reactions need it. */
export interface ReactionClip extends NamedClip {
  /** The kinds of reaction that it answers. */
  readonly reactions?: readonly string[]
  readonly requiresFreeHands?: boolean
}

/** A move that waits for its moment. Exactly one of the first three is set. */
export interface PendingReaction {
  /** A mood of her reply, for body language. */
  readonly kind: string | null
  /** A clip that was named for her to play. */
  readonly clipID: string | null
  /** "action:" and what she promised. */
  readonly action: string | null
  /** The exchange it answers. */
  readonly key: string
  readonly turnID: string
  /** How well the decision service finds each clip to fit, by clip id. */
  readonly ranking: Readonly<Record<string, number>> | null
  /** She was asked for another one, so the clip she has just played won't do. */
  readonly fresh: boolean
  /** Page time, ms. */
  readonly expires: number
}

/** What is known about a reply besides its words. */
export interface ReplyContext {
  readonly clips: ClipTable<ReactionClip>
  /** The turn of the user's that it answers. */
  readonly turnID?: string
  /** The kind of reaction that the decision service named, "none" included. */
  readonly reaction?: string | null
  readonly ranking?: Readonly<Record<string, number>> | null
  /** The last performance that she was asked for, when it is recent. */
  readonly performed?: unknown
}

/** What she holds, and which clips may be played whole without being asked for. */
export interface ClipRules {
  readonly hasProp?: boolean
  wholeOk?(clip: string): boolean
}

const LASTS = 12_000 // ms that a reaction waits at most
/** Moods are shown this far apart, ms. */
export const SPACING = 20_000

const KEY = Object.freeze({ user: 1000, reply: 2000 }) // characters

/** Clips that fit a mood, besides those whose own tags name it. */
const contextualClipTags: ReadonlyMap<string, readonly string[]> = new Map([
  ['confusion', ['confused-scratch', 'shrug']],
  ['disagreement', ['finger-wag-no']],
  ['explanation', ['stand-and-chat', 'talk-with-left-hand-raised', 'talk-with-hands-open']],
  ['encouragement', ['motivational-cheer', 'cheer-with-one-hand-up', 'half-squat-with-thumb-up']],
  [
    'celebration',
    [
      'victory-cheer',
      'cheer-with-both-hands-up',
      'cheer-with-one-hand-up',
      'victory',
      'victory-fist-pump',
      'happy-jump-female',
    ],
  ],
  ['amusement', ['funny-dancing-1', 'happy-sway-standing']],
  ['curiosity', ['short-breathe-and-look-around']],
  ['empathy', ['listening-gesture']],
])

/** Whether somebody asked for it; otherwise it is a mood. */
export const isAskedFor = (reaction: PendingReaction | null): boolean =>
  reaction !== null && (reaction.action !== null || reaction.clipID !== null)

/** Makes of a reply the reaction that waits, if it calls for one. `suggestion` is the decision service's. */
export function considerReply(
  her: CompanionController,
  user: string,
  reply: string,
  suggestion: string | null,
  now: number,
  { clips, turnID = '', reaction = null, ranking = null, performed }: ReplyContext,
): void {
  const key = `${user.slice(-KEY.user)}\n${reply.slice(0, KEY.reply)}`
  const fresh = Boolean(performed) && anotherPerformance(user, reply)
  const decided =
    replyAvatarAction(user, reply, suggestion, clips) ??
    (fresh ? (namedClip(reply, clips) ?? namedClip(user, clips) ?? 'action:another') : null)
  if (hasReacted(her, turnID, key, decided !== null)) return
  if (!decided && (!her.reactions || now - her.reactionAt < SPACING)) return

  const kind = decided ? null : conversationReaction(user, reply, reaction ?? suggestion)
  if (!decided && !kind) {
    her.pendingReaction = null
    return
  }
  const clipID = decided?.startsWith('clip:') ? decided.slice('clip:'.length) : null
  her.pendingReaction = {
    kind,
    clipID,
    action: clipID === null ? decided : null,
    key,
    turnID,
    ranking,
    fresh: fresh && decided !== null,
    expires: now + LASTS,
  }
}

/** One reply never moves her twice, but after a mood she still keeps a promise. */
function hasReacted(her: CompanionController, turn: string, key: string, decided: boolean): boolean {
  if (!turn) return key === her.reactionKey
  return her.performedTurns.has(turn) || (!decided && her.reactedTurns.has(turn))
}

/**
 * The reaction that is due: "action:" and what she promised, "action:clip:" and a named clip,
 * or a bare clip id for a mood. `blocked` holds everything back without dropping it.
 */
export function takeReaction(
  her: CompanionController,
  now: number,
  clips: ClipTable<ReactionClip>,
  blocked: boolean,
  rules: ClipRules,
): string | null {
  const pending = her.pendingReaction
  if (!pending) return null
  if (now > pending.expires || (!her.reactions && !isAskedFor(pending))) {
    her.pendingReaction = null
    return null
  }
  if (blocked || now < her.pauseUntil) return null

  her.pendingReaction = null
  const { action, clipID, turnID } = pending
  const clip = action === null ? pickClip(her, pending, clips, rules) : null
  if (action === null && !clip) return null
  her.reactionAt = now
  her.reactionKey = pending.key
  if (clip) her.lastReactionClip = clip
  if (turnID) her.reactedTurns.add(turnID)
  if (turnID && isAskedFor(pending)) her.performedTurns.add(turnID)
  return action ?? (clipID === null ? clip : `action:clip:${clip}`)
}

function pickClip(
  { lastReactionClip, random }: CompanionController,
  { kind, clipID, ranking }: PendingReaction,
  clips: ClipTable<ReactionClip>,
  { hasProp = false, wholeOk }: ClipRules,
): string | null {
  const fits = ({ id, reactions, requiresFreeHands }: ReactionClip): boolean => {
    if (hasProp && requiresFreeHands) return false
    if (kind === null) return id === clipID
    const suits = reactions?.includes(kind) || contextualClipTags.get(kind)?.includes(id)
    return suits === true && (wholeOk?.(id) ?? true)
  }
  const fitting = [...clips.values()].filter(fits).map(({ id }) => id)
  const others = fitting.filter((id) => id !== lastReactionClip)
  const pool = others.length > 0 ? others : fitting
  const worth = (id: string): number => Number(ranking?.[id]) || 0
  const best = pool.reduce((a, b) => (worth(b) > worth(a) ? b : a), pool[0])
  return best && worth(best) > 0 ? best : pickOne(pool, random)
}

/** One entry by chance, or null of none. */
export const pickOne = <Entry>(pool: readonly Entry[], random: () => number): Entry | null =>
  pool[Math.min(pool.length - 1, Math.floor(Math.max(0, random()) * pool.length))] ?? null
