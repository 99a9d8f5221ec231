import type { MotionAction, PlayOptions } from '../../motion/avatar3d-motion'
import { clipSeconds, type PreparedClip } from '../../motion/clip'
import { unit } from '../../skeleton/easing'
import { copy, type Frames } from '../../skeleton/frames'
import type { AvatarTalk } from '../avatar-talk'
import { otherPending } from '../body-owner'
import { clauseAt, isQuestion } from '../gestures/gesture-entry'
import { SAD } from '../head/manners'
import type { TalkFrame } from '../talk-frame'
import { STRENGTH } from '../talk-modes'
import { clauseKind, type Tone } from '../talk-motions'
import { TURN_BREAKS } from '../turn-breaks'
import { HEARD } from '../voice-times'
import { type ArmMoment, type ClipSegment, clipWindow, poseAt, SEGMENT } from './clip-phrases'
import { chooseSegment, joinBlend, matchCost, VARIETY } from './motion-graph'
import { TRAVELS } from './talk-clips'

/**
 * The clip that she talks with at part strength over her stance: started at her words, led from phrase
 * to phrase, held between turns, stopped when something else takes her body.
 */

/** What she talks with in the procedural style, by tone. All of them may also play whole. */
export const TALK_CLIPS: Readonly<Record<Tone, readonly string[]>> = Object.freeze({
  calm: [
    'talk-with-hands-open',
    'stand-and-chat',
    'talk-with-left-hand-raised',
    'talk-with-left-hand-on-hip',
  ],
  excited: ['talk-passionately', 'talk-with-hands-open', 'talk-with-left-hand-raised'],
  angry: ['stand-talking-angry', 'talk-passionately'],
})

/** Seconds. */
const TIMES = Object.freeze({
  /** Less of a clip left than this, and the next one is fetched. */
  ending: 0.45,
  /** From her stance into her first clip. */
  fromStance: 0.8,
  /** The clause that she will be in by the time a phrase shows. */
  ahead: 0.3,
  /** For the frames that a join takes to begin. */
  margin: 0.04,
  /** The clip stays held this long after her last word. */
  stance: TURN_BREAKS.STANCE_MS / 1000,
  /** Taken for a clip that tells no length. */
  unknown: 4,
})
/** Quiet hands, for somebody who is sad: anything else would be heartless. */
const GENTLE: readonly string[] = ['listening-gesture']
/** A clip below this weight isn't seen. */
const UNSEEN = 0.02
/** How much of the clip's sway her legs follow. */
const TALK_LEGS = 0.5
/** A cat's arms are legs: she moves them less. */
const CAT = 0.7
/** How often a clip that is already read is preferred: reading one drops frames. */
const PREFERS_READY = 0.8

/** Her base clip, if one is playing. */
function playing({ avatar: { motion } }: AvatarTalk): MotionAction | null {
  return motion?.active?.talk ? motion.active : null
}

/** Starts, chains and stops her base clip for this frame. */
export function keepBaseClip(talk: AvatarTalk, frame: TalkFrame): void {
  const { motion } = talk.avatar
  const { t, now, free, talking } = frame
  if (!motion) return
  if (free && talking && talk.replies && !talk.pending) goOn(talk, frame)
  const clip = playing(talk)
  if (!clip) talk.phrase = null
  if (free && talk.phrase && !talk.pending && clip && runsOut(talk, talk.phrase, clip, now)) {
    advance(talk, talk.phrase, frame)
  }
  if (!clip) return
  const done = t - talk.lastVoice > TIMES.stance && talk.clipSpring.x < UNSEEN
  if ((free && !done) || otherPending(talk)) return
  dropClip(talk, now)
  talk.avatar.inertia?.mark('synchronized')
}

/** Blends her back to her stance, out of any talking clip. */
export function dropClip(talk: AvatarTalk, now: number): void {
  // Stopping would cancel the clip that somebody else has asked for. It takes over as soon as it has loaded.
  if (playing(talk) && !otherPending(talk)) talk.avatar.motion?.stop({ now })
  talk.clip = null
  talk.phrase = null
  talk.stance = null
}

/** She is talking: there must be a clip that runs. */
function goOn(talk: AvatarTalk, { t, now }: TalkFrame): void {
  const motion = talk.avatar.motion!
  if (!motion.active) {
    // Natural is read afresh, with her feet where they are now.
    talk.stance = null
    startClip(talk, t)
    return
  }
  const clip = playing(talk)
  if (!clip) return
  if (clip.rate === 0) motion.setPlaybackRate(talk.style === 'motion' ? 1 : talk.rate, now)
  else if (talk.style === 'procedural') {
    const end = clip.until ?? clipSeconds(clip.clip)
    if (end - motion.elapsed(now) < TIMES.ending) startClip(talk, t)
  }
}

/** Whether a phrase must give way now for even the longest join to end before it does. */
function runsOut(talk: AvatarTalk, phrase: ClipSegment, clip: MotionAction, now: number): boolean {
  if (clip.id !== phrase.clip || clip.rate <= 0) return false
  const left = phrase.t1 - talk.avatar.motion!.elapsed(now)
  return left <= SEGMENT.blendMax * Math.max(1, clip.rate) + TIMES.margin
}

/** How strongly the clip should play at `t` (seconds), 0 to 1: less in a pause, not at all after her words. */
export function clipWeight(talk: AvatarTalk, t: number): number {
  if (talk.mode === 'off' || t - talk.lastVoice >= HEARD.lately) return 0
  const strength = STRENGTH[talk.mode]
  const phrases = talk.style === 'motion'
  const dip = (phrases ? 0.25 : 0.45) * talk.planner.resting(t)
  return (phrases ? strength.phrases : strength.clip) * (talk.cat ? CAT : 1) * (1 - dip)
}

/** Gives the playing clip its weight, legs and speed for this frame. */
export function weighBaseClip(talk: AvatarTalk, { t, now, dt, recent }: TalkFrame): void {
  const { motion } = talk.avatar
  const weight = talk.clipSpring.step(clipWeight(talk, t), dt)
  const clip = playing(talk)
  const legs = talk.legsSpring.step(clip && recent ? TALK_LEGS : 0, dt)
  if (talk.style === 'motion') {
    const clause = clauseAt(talk.meaning, t + TIMES.ahead)
    if (clause) talk.kind = clauseKind(clause.gesture, talk.tone, isQuestion(clause))
    talk.clips.motionNow(t)
  }
  if (!motion || !clip) return
  clip.weight = unit(weight)
  clip.legs = unit(legs)
  if (!recent && weight < UNSEEN) {
    // Left running it would come to its end, and she would go back to her pose in mid-conversation.
    if (clip.rate !== 0) motion.setPlaybackRate(0, now)
  } else if (talk.style === 'motion' && !talk.pending) {
    const features = talk.clips.features(clip.id)
    if (!features) return
    const strokes = talk.phrase?.peaks ?? features.peaks
    motion.setPlaybackRate(talk.warp.step(motion.elapsed(now), strokes, t, talk.stressTimes, dt), now)
  }
}

/** The clip that the procedural style plays next, or null. */
export function pickClip(talk: AvatarTalk): string | null {
  const { motion } = talk.avatar
  if (!motion) return null
  const candidates = TALK_CLIPS[talk.tone].filter((id) => motion.clips.has(id) && id !== TRAVELS)
  const enabled = talk.clips.enabledIds()
  const ticked = candidates.filter((id) => enabled.includes(id))
  const pool = ticked.length > 0 ? ticked : candidates
  const fresh = pool.filter((id) => id !== talk.lastClip)
  const ready = fresh.filter((id) => motion.clips.get(id)?.ready)
  const prefersReady = ready.length > 0 && talk.random() < PREFERS_READY
  const list = prefersReady ? ready : fresh.length > 0 ? fresh : pool
  return list[Math.floor(talk.random() * list.length)] ?? null
}

/** A copy of the stance she talks from: never the idle pose she may be standing in. */
export function natural({ options }: AvatarTalk): Frames {
  return options.natural().map(copy)
}

/** Starts a clip from her stance, or the next one of the procedural style, without waiting for it. */
function startClip(talk: AvatarTalk, t: number): void {
  if (talk.style === 'motion') {
    const graph = talk.clips.graphNow()
    // Nothing is read yet at the very first words of a page.
    if (!graph.length) talk.clips.preload()
    else play(talk, () => playSegment(talk, choose(talk, graph, talk.clips.motionNow(t)), t, null))
    return
  }
  const id = pickClip(talk)
  if (id) play(talk, () => playOn(talk, id, t))
}

/** Runs one play of hers. A clip that can't be played leaves her without one; her next words try again. */
export function play(talk: AvatarTalk, act: () => Promise<void>): void {
  talk.pending = true
  act()
    .catch(() => {})
    .finally(() => {
      talk.pending = false
    })
}

/** Plays a clip on from a random point where she keeps talking in place. */
async function playOn(talk: AvatarTalk, id: string, t: number): Promise<void> {
  const motion = talk.avatar.motion!
  talk.lastClip = id
  const clip = await motion.prepare(id)
  const window = windowOf(talk, id, clip)
  if (!window) return
  if (await begin(talk, id, t, window)) {
    motion.setPlaybackRate(talk.rate, t * 1000)
    talk.clip = { id, started: t, blend: null }
  }
}

function windowOf(
  talk: AvatarTalk,
  id: string,
  clip: PreparedClip,
): { offset: number; until: number | null } | null {
  const phrases = talk.clips.segments(id)
  if (phrases) return clipWindow(phrases, talk.random)
  return { offset: (talk.random() * (clipSeconds(clip) || TIMES.unknown)) / 2, until: null }
}

function choose(
  talk: AvatarTalk,
  graph: readonly ClipSegment[],
  from: ArmMoment | null,
  current: ClipSegment | null = null,
  mustContinue = false,
): ClipSegment | null {
  const { kind, tone, recent, random } = talk
  const gentle = talk.sorrow > SAD ? graph.filter(({ clip }) => GENTLE.includes(clip)) : []
  const phrases = gentle.length > 0 ? gentle : graph
  return chooseSegment(phrases, { current, from, kind, tone, recent, random, mustContinue })
}

/** Plays a phrase, joined in `blend` seconds; from her stance without one. */
async function playSegment(
  talk: AvatarTalk,
  phrase: ClipSegment | null,
  t: number,
  blend: number | null,
): Promise<void> {
  if (!phrase) return
  talk.lastClip = phrase.clip
  const window = { offset: phrase.t0, until: phrase.t1 }
  if (!(await begin(talk, phrase.clip, t, window, blend))) return
  talk.avatar.motion!.setPlaybackRate(1, t * 1000)
  talk.clip = { id: phrase.clip, started: t, blend: blend ?? TIMES.fromStance }
  talk.phrase = phrase
  remember(talk, phrase)
  talk.warp.dropPair()
}

/** Asks for a clip over her stance. True once it is hers and playing. */
async function begin(
  talk: AvatarTalk,
  id: string,
  t: number,
  { offset, until }: { offset: number; until: number | null },
  blend: number | null = null,
): Promise<boolean> {
  const { avatar, clipSpring, legsSpring, restHook } = talk
  const motion = avatar.motion!
  talk.stance ??= natural(talk)
  // The blend out of her stance is slow enough: eased twice, her arms hung through the first words.
  if (!playing(talk)) clipSpring.reset(clipWeight(talk, t))
  const options: PlayOptions = {
    loop: false,
    now: t * 1000,
    weight: unit(clipSpring.x),
    offset,
    until,
    blend: blend && blend * 1000,
    talk: true,
    base: talk.stance,
    legs: unit(legsSpring.x),
    rest: restHook,
  }
  if (!(await motion.play(id, options)) || motion.active?.id !== id) return false
  avatar.inertia?.mark('staggered')
  return true
}

/** Goes on to the next phrase: in the same clip without a seam, into another by a crossfade. */
function advance(talk: AvatarTalk, phrase: ClipSegment, { t, now }: TalkFrame): void {
  const motion = talk.avatar.motion!
  const from = armsInClip(talk, phrase, motion.elapsed(now))
  const { started = Number.NEGATIVE_INFINITY, blend } = talk.clip ?? {}
  // A second crossfade during the first would lose the pose that the first one comes from.
  const joining = t - started < (blend ?? TIMES.fromStance) + 0.05
  const next = choose(talk, talk.clips.graphNow(), from, phrase, joining)
  if (!next) return
  if (next.key === phrase.next) {
    motion.extend(next.t1, now)
    talk.phrase = next
    remember(talk, next)
  } else play(talk, () => playSegment(talk, next, t, joinBlend(matchCost(from, next.start))))
}

/** Where the clip has her arms. */
function armsInClip(talk: AvatarTalk, phrase: ClipSegment, seconds: number): ArmMoment {
  const features = talk.clips.features(phrase.clip)
  if (!features) return phrase.end
  return poseAt(features, Math.min(features.n - 1, Math.round(seconds * features.fps)))
}

function remember({ recent }: AvatarTalk, { key }: ClipSegment): void {
  recent.push(key)
  if (recent.length > VARIETY.memory) recent.shift()
}
