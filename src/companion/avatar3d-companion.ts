import { type DueEvent, type EventReaction, queueEvent, takeEvent } from './event-reactions'
import type { ClipTable } from './motion-names'
import {
  type ClipRules,
  considerReply,
  type PendingReaction,
  type ReactionClip,
  type ReplyContext,
  takeReaction,
} from './reaction-slot'
import { RecentTurns } from './recent-turns'
import {
  commandWalk,
  type Destination,
  pauseWalk,
  type StagePlace,
  stepWalk,
  type WalkOptions,
  type WalkStep,
} from './stage-walk'

/**
 * Her body in a conversation: at most one reaction at a time, taken from what her reply says.
 * Never waits for the decision service. Times are page time in ms.
 */
export class CompanionController {
  /** Moods of her replies show in her body. Moves that were promised or asked for always do. */
  reactions = true
  /** The host's switch for conversational gestures. */
  gestures = true
  pendingReaction: PendingReaction | null = null
  pendingEvent: EventReaction | null = null
  /** When she last reacted. */
  reactionAt = Number.NEGATIVE_INFINITY
  /** The exchange she last reacted to. */
  reactionKey = ''
  lastReactionClip = ''
  readonly reactedTurns = new RecentTurns()
  /** Turns whose reply moves her no more. */
  readonly performedTurns = new RecentTurns()
  /** Somebody else moves her until then. */
  pauseUntil = 0

  // Her walks about a desktop's stage.

  /** She goes after the pointer. */
  follow = false
  /** She comes to the pointer once. */
  come = false
  /** She was asked to come closer, and looks at whoever asked. */
  cameraFocus = false
  roam: 'walk-around' | 'run-around' | null = null
  /** Where she strolls to next, and when she sets off. */
  route: StagePlace | null = null
  routePauseUntil = 0
  destination: Destination | null = null
  walking = false
  /** Units a second, as the steps are asked for. */
  speed = 0
  velocityX = 0
  velocityY = 0
  /** Her heading, radians: 0 comes towards the viewer, a positive one goes to the left of the screen. */
  yaw = 0
  /** The last step; 0 before the first. */
  at = 0

  constructor(readonly random: () => number = Math.random) {}

  /** Reads what her reply to a line of the user's makes her do. `suggestion` is the decision service's. */
  consider(user: string, reply: string, suggestion: string | null, now: number, context: ReplyContext): void {
    considerReply(this, user, reply, suggestion, now, context)
  }

  /** Hands out the reaction that is due: "action:" and a word, "action:clip:" and an id, or a clip id for a mood. */
  takeReaction(
    now: number,
    clips: ClipTable<ReactionClip>,
    blocked = false,
    rules: ClipRules = {},
  ): string | null {
    return takeReaction(this, now, clips, blocked, rules)
  }

  /** Somebody has moved her for this turn already. */
  performed(turn: string): void {
    if (!turn) return
    if (this.pendingReaction?.turnID === turn) this.pendingReaction = null
    this.performedTurns.add(turn)
  }

  queueEvent(kind: string, now: number, count: number | null = null): EventReaction | null {
    return queueEvent(this, kind, now, count)
  }

  takeEvent(now: number, blocked = false): DueEvent {
    return takeEvent(this, now, blocked)
  }

  /** Starts a walk, ends one, or both. A word about where she stands also ends a pause. */
  command(action: string): void {
    commandWalk(this, action)
  }

  /** The user has taken hold of her. */
  pause(now: number): void {
    pauseWalk(this, now)
  }

  /** One frame of her walk. */
  step(now: number, options: WalkOptions): WalkStep {
    return stepWalk(this, now, options)
  }
}
