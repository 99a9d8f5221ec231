import type { MotionAction } from '../../motion/avatar3d-motion'
import { clipSeconds } from '../../motion/clip'
import type { AvatarTalk } from '../avatar-talk'
import { nodOnly } from '../body-owner'
import { clauseAt, isQuestion } from '../gestures/gesture-entry'
import type { TalkFrame } from '../talk-frame'
import { CLIPS, type ClauseKind, clauseKind, nextClip, rankClips } from '../talk-motions'
import { HEARD } from '../voice-times'
import { dropClip, play } from './base-clip'

/**
 * Talking clips played whole, one after another, each chosen for what she is about to say. Nothing is
 * added to them; only their speed follows her words.
 */

interface Ranking {
  readonly t0: number
  readonly t1: number
  readonly ids: readonly string[]
}

/** Seconds. */
const KEPT = Object.freeze({ ranking: 10, boundary: 5 })
const MOST = Object.freeze({ rankings: 32, boundaries: 64, played: 12 })
/** A ranking still tells something about what she says this long after its own words, seconds. */
const STALE = 3
/** What lies this near ahead is part of the same speech, seconds. */
const SOON = 1
/** Of quiet, after which a new clause begins no new clip, seconds. */
const QUIET = 0.6

/** What is known of her coming words: where clauses begin, and which clips suit them. Seconds. */
export class ClauseMarks {
  private rankings: Ranking[] = []
  private boundaries: number[] = []

  rank(ids: readonly string[], { t0, t1 }: Omit<Ranking, 'ids'>, now: number): void {
    if (!ids.length || t1 <= t0) return
    this.rankings = this.rankings.filter((ranking) => now - ranking.t1 <= KEPT.ranking)
    this.rankings.push({ t0, t1, ids })
    if (this.rankings.length > MOST.rankings) this.rankings.shift()
  }

  boundary(at: number, now: number): void {
    if (!Number.isFinite(at)) return
    this.boundaries = this.boundaries.filter((mark) => now - mark <= KEPT.boundary)
    this.boundaries.push(at)
    if (this.boundaries.length > MOST.boundaries) this.boundaries.shift()
  }

  clear(): void {
    this.rankings = []
    this.boundaries = []
  }

  /** A clause begins after `from`, at the latest at `to`. */
  begins(from: number, to: number): boolean {
    return this.boundaries.some((mark) => mark > from && mark <= to)
  }

  /** The ranking for what she says at `t`, or for what she said just before. */
  rankingAt(t: number): readonly string[] | null {
    const covers = this.rankings.findLast(({ t0, t1 }) => t >= t0 && t <= t1)
    const near = covers ?? this.rankings.findLast(({ t0, t1 }) => t0 <= t && t1 >= t - STALE)
    return near?.ids ?? null
  }
}

/** The clips that the decision service may rank: none while there is nothing to choose. */
export function motionChoices(talk: AvatarTalk): string[] {
  if (talk.style !== 'clips' || !talk.active()) return []
  const ids = talk.clips.enabledIds()
  return ids.length > 1 ? ids : []
}

/** The clip playing now, when it shows as authored. */
function wholeClip({ avatar: { motion } }: AvatarTalk): MotionAction | null {
  const clip = motion?.active
  return clip?.talk && clip.untouched ? clip : null
}

/** Whether no layer may touch her: a talking clip shows as authored, or is about to. */
export function isUntouched(talk: AvatarTalk, now: number): boolean {
  const { motion } = talk.avatar
  const t = now / 1000
  if (talk.style !== 'clips' || !talk.active() || talk.countUp(t)) return false
  if (motion?.active) return wholeClip(talk) !== null
  if (motion?.pending != null) return talk.pending
  return talk.yielded === null && !nodOnly(talk) && t - talk.lastVoice < HEARD.settling
}

/** The clip for what she is about to say. */
function pickOriginal(talk: AvatarTalk, t: number): string | null {
  const at = t + CLIPS.lead
  const enabled = talk.clips.enabledIds()
  const ready = enabled.filter((id) => talk.avatar.motion?.clips.get(id)?.ready)
  if (ready.length < enabled.length) talk.preload()
  const clause = clauseAt(talk.meaning, at)
  const kind: ClauseKind = clause ? clauseKind(clause.gesture, talk.tone, isQuestion(clause)) : talk.kind
  const ranking = rankClips(ready.length > 1 ? ready : enabled, {
    rulo: talk.marks.rankingAt(at),
    kind,
    tone: talk.tone,
    random: talk.random,
  })
  return nextClip(ranking, talk.played)
}

function playOriginal(talk: AvatarTalk, t: number): void {
  const id = pickOriginal(talk, t)
  const { motion } = talk.avatar
  if (!id || !motion) return
  play(talk, async () => {
    const asked = {
      loop: false,
      now: t * 1000,
      // Held at its end: what comes next is chosen here.
      until: Number.MAX_SAFE_INTEGER,
      talk: true,
      untouched: true,
      blend: CLIPS.blend * 1000,
    }
    if (!(await motion.play(id, asked)) || motion.active?.id !== id) return
    talk.warp.reset()
    talk.clip = { id, started: t, blend: CLIPS.blend }
    talk.played.push(id)
    if (talk.played.length > MOST.played) talk.played.shift()
  })
}

/** Keeps whole clips going for this frame. */
export function applyClips(talk: AvatarTalk, frame: TalkFrame): void {
  const { t, now, free, talking } = frame
  const clip = wholeClip(talk)
  if (clip && !free) dropClip(talk, now)
  else if (clip && !talk.pending) goOn(talk, clip, frame)
  else if (!clip && free && !talk.pending && !talk.avatar.motion?.active) {
    if (talking && talk.replies) playOriginal(talk, t)
  }
}

function goOn(talk: AvatarTalk, clip: MotionAction, { t, now, dt }: TalkFrame): void {
  const motion = talk.avatar.motion!
  const length = clipSeconds(clip.clip)
  const elapsed = motion.elapsed(now)
  const silent = t - talk.lastVoice
  const since = t - (talk.clip?.started ?? Number.NEGATIVE_INFINITY)
  const soon = talk.marks.begins(t, t + SOON) || talk.stressTimes.some((at) => at > t && at < t + SOON)
  const atEnd = elapsed >= length - 0.001
  if (silent >= CLIPS.silence || (atEnd && silent >= HEARD.speaking && !soon)) {
    dropClip(talk, now)
    return
  }
  // The next one's crossfade ends as this one does.
  const ending = length - elapsed <= CLIPS.blend * (clip.rate || 1) + 1 / 60 && (silent < QUIET || soon)
  const clause = elapsed >= CLIPS.least * length && silent < QUIET && talk.marks.begins(t - dt, t)
  if (since >= CLIPS.blend && (atEnd || ending || clause)) playOriginal(talk, t)
  else if (!atEnd) {
    const features = talk.clips.features(clip.id)
    if (features) {
      motion.setPlaybackRate(talk.warp.step(elapsed, features.peaks, t, talk.stressTimes, dt), now)
    }
  }
}
