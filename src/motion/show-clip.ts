import type { Box3 } from 'three'
import { blendBones, keeperOf } from '../options/avatar3d-pose-transition'
import { IDLE_PAUSE } from '../options/body-step'
import { footingFor, type ShowOptions, stepping } from '../options/stance'
import { smoothstep } from '../skeleton/easing'
import { type Frames, kept, parts } from '../skeleton/frames'
import { smoother } from '../skeleton/talk-smooth'
import { showArm } from './arm-gesture'
import type { Avatar3DMotion, MotionAction } from './avatar3d-motion'
import { blendHands } from './blend-hands'
import { clipSeconds } from './clip'
import { landing, liftedFoot } from './feet/clip-feet'
import { showSeated } from './in-seat'
import { blendPoses, keyframe, overlay, rawFrame, sampleClip } from './keyframes'
import type { TalkingTorso } from './talking-torso'

/** Milliseconds. */
export const BLEND = Object.freeze({
  /** From what she was doing into a clip played whole, and from her bounds into the clip's. */
  in: 350,
  untouched: 500,
  /** A clip that waited on its first pose takes so long to its full pace. */
  pace: 350,
  /** From one talking clip to the next. */
  talkJoin: 550,
  /** From her stance into the first talking clip. */
  talkStart: 800,
})
/** How long a clip waits for her last steps after the time they should have taken, ms. */
const LATE_STEPS = 1000
/** A lap's end eases into its start for at most this share of the lap. */
const LONGEST_SEAM = 1 / 4

/** What a kind of clip gives the frame: the pose, and what her feet are told about it. */
interface Shown extends ShowOptions {
  pose: Frames
}

/** One moment of a clip by itself. `position` is its place among the keyframes, null on a way back. */
export interface Moment {
  now: number
  /** Clip time, seconds. */
  seconds: number
  pose: Frames
  position: number | null
}

/** Shows the playing clip's frame for this time. True while it plays on. */
export function showClip(player: Avatar3DMotion, action: MotionAction, now: number): boolean {
  const { options } = player
  if (action.goal && !action.untouched) awaitSteps(player, action, now)
  if (action.setsOff !== null) gatherPace(action, action.setsOff, now)
  const length = clipSeconds(action.clip)
  const end = action.arm?.to ?? length
  const elapsed = player.elapsed(now)
  const finished = !action.loop && action.until === null && elapsed >= end
  if (finished && (action.gesture || action.arm || action.seat)) {
    options.show(action.from, now)
    player.finish(now, { immediate: !action.midway })
    return false
  }

  player.scratch.begin()
  // The last keyframe shows exactly, however late the frame comes.
  const moment = momentOf(player, action, now, finished ? length : elapsed)
  const { pose, ...feet } = blendIn(player, action, moment)
  options.show(overlay(pose, action.hands), now, {
    key: `clip:${action.id}:${action.start}`,
    swivel: !action.talk,
    float: action.untouched,
    travels: options.isTravelClip(action.id),
    ...feet,
  })
  options.nextPlaybackAt = now + IDLE_PAUSE
  frameClip(player, action, now)
  if (finished) player.finish(now)
  return !finished
}

/** Holds a clip on its first pose until her feet are there. */
function awaitSteps({ options }: Avatar3DMotion, action: MotionAction, now: number): void {
  const late = now - action.start - (action.span ?? BLEND.in)
  if (late < 0) return
  if (late < LATE_STEPS && footingFor(options)?.onTheWay()) action.clockAt = action.setsOff = now
  else action.goal = null
}

/** Lets a clip that waited set off from a standstill: all at once, her legs would lag behind its first steps. */
function gatherPace(action: MotionAction, setsOff: number, now: number): void {
  const since = now - setsOff
  if (since <= 0) return
  action.clockAt = since < BLEND.pace ? now - since ** 2 / (2 * BLEND.pace) : setsOff + BLEND.pace / 2
  if (since >= BLEND.pace) action.setsOff = null
}

/** `elapsed` is clip time (seconds), which in a loop goes on from lap to lap. */
export function momentOf(player: Avatar3DMotion, action: MotionAction, now: number, elapsed: number): Moment {
  const { clip, loop, loopReturn, reverse, untouched } = action
  const length = clipSeconds(clip)
  const wayBack = (loopReturn?.duration ?? 0) / 1000
  const lap = loop ? elapsed % (length + wayBack) : elapsed
  if (loopReturn && lap >= length) {
    const pose = loopReturn.sample(smoothstep((lap - length) / wayBack))
    return { now, seconds: lap, pose: overlay(pose, action.authoredHands), position: null }
  }
  const time = reverse ? length - lap : lap
  const read = untouched ? rawFrame : keyframe
  let pose = sampleClip(player.skeleton, clip, time, (index) => read(player, clip, index), player.scratch)
  const seam = Math.min(clip.loopBlendSeconds, length * LONGEST_SEAM)
  if (loop && !loopReturn && seam > 0 && time > length - seam) {
    const start = keyframe(player, clip, 0)
    pose = blendPoses(player, pose, start, smoothstep((time - length + seam) / seam))
  }
  // Not with the keyframes, which are kept while she changes her clothes.
  if (player.layers.hipContact?.hipContactClip(action.id)) pose = player.layers.hipContact.apply(pose, 1)
  return { now, seconds: lap, pose: overlay(pose, action.authoredHands), position: time * clip.fps }
}

function blendIn(player: Avatar3DMotion, action: MotionAction, moment: Moment): Shown {
  if (action.arm) return { pose: gesturingArm(player, action, moment) }
  if (action.gesture) return { pose: greeting(player, action, moment) }
  if (action.seat) return { pose: showSeated(player, action, action.seat, moment) }
  if (action.untouched) return untouched(player, action, moment)
  if (action.base) return { pose: talking(player, action, action.base, moment) }
  return whole(player, action, moment)
}

/** One arm of the clip over the stance she was in. */
function gesturingArm(player: Avatar3DMotion, action: MotionAction, { pose, seconds }: Moment): Frames {
  const arm = action.arm!
  const { clip, from } = action
  const nearest = Math.min(clip.frames.length - 1, Math.round(arm.from * clip.fps))
  arm.start ??= kept(overlay(keyframe(player, clip, nearest), action.authoredHands))
  return showArm(player, from, pose, arm, armWeight(arm, seconds))
}

/** How far a one-arm gesture is in, 0 to 1. */
export function armWeight(arm: NonNullable<MotionAction['arm']>, seconds: number): number {
  return smoothstep((seconds - arm.from) / arm.in) * smoothstep((arm.to - seconds) / arm.out)
}

/** The greeting's arm on her own shoulder; the rest of her as she was. */
function greeting(player: Avatar3DMotion, action: MotionAction, { now, pose, seconds }: Moment): Frames {
  const { clip, from, loop } = action
  const { mask, corrections } = action.gesture!
  const { blendIn, blendOut } = clip.gesture!
  const placed = from.map((frame, i) => {
    if (!mask[i]) return frame
    const correction = corrections[i]
    return correction ? parts(correction.clone().multiply(pose[i].m)) : pose[i]
  })
  const out = loop ? 1 : smoothstep((clipSeconds(clip) - seconds) / blendOut)
  // Only the first lap raises the arm.
  const share = smoothstep(player.elapsed(now) / blendIn) * out
  const blended = blendPoses(player, from, placed, share)
  return blended.map((frame, i) => (mask[i] ? frame : from[i]))
}

/** A talking clip exactly as authored, out of the one before it or of what she was doing. */
function untouched(player: Avatar3DMotion, action: MotionAction, { now, pose, seconds }: Moment): Shown {
  action.span ??= action.blend ?? BLEND.untouched
  const u = smoother((now - action.start) / action.span)
  if (u >= 1) {
    action.prev = null
    return { pose, release: true }
  }
  const source = action.prev ? playingOn(player, action.prev, now) : action.from
  action.goal ??= landing(player, action, seconds)
  return { pose: blendPoses(player, source, pose, u), goal: action.goal }
}

/** The clip that fades out, on its own clock. */
function playingOn(player: Avatar3DMotion, action: MotionAction, now: number): Frames {
  const seconds = clockOf(action, now)
  const held = action.loop ? seconds : Math.min(seconds, clipSeconds(action.clip))
  return momentOf(player, action, now, held).pose
}

/** Clip time on an action's own clock, seconds. It waits until the clock has begun. */
export function clockOf({ seconds, clockAt, rate, until }: MotionAction, now: number): number {
  return Math.min(until ?? Infinity, seconds + (Math.max(0, now - clockAt) / 1000) * rate)
}

/** A talking clip at part strength over the stance she talks from: the clip drives her arms. */
function talking(player: Avatar3DMotion, action: MotionAction, base: Frames, { now, pose }: Moment): Frames {
  action.span ??= action.prev ? (action.blend ?? BLEND.talkJoin) : BLEND.talkStart
  const u = smoother((now - action.start) / action.span)
  if (u >= 1) action.prev = null
  const before = action.prev && { action: action.prev, pose: playingOn(player, action.prev, now) }

  const under = before
    ? layOver(player, before.action.base ?? base, before.pose, before.action.weight)
    : action.from
  let shown = layOver(player, under, layOver(player, base, pose, action.weight), u)
  if (player.torso) {
    // Her first clip may find her on her way home: her hips leapt there.
    const stance = before ? base : blendPoses(player, action.from, base, u)
    const lower = lowerBody(player, player.torso, action, stance, pose)
    const oldLower = before && lowerBody(player, player.torso, before.action, base, before.pose)
    const own = (ownHips(player, action) ? u : 0) + (ownHips(player, before?.action) ? 1 - u : 0)
    const legs = action.legs + (1 - action.legs) * own
    const follows = oldLower ? blendBones(player.options.bones, oldLower, lower, u, player.scratch) : lower
    const bent = before ? 1 : u
    shown = player.torso.keepTorso(shown, follows, { base: stance, legs, now, bend: action.bend, bent })
  }
  const rested = action.rest?.(shown, { base, now })
  if (rested) {
    shown = rested.frames
    action.restShare = rested.share
  }
  const onHip = palmShare(player, action) * u + palmShare(player, before?.action) * (1 - u)
  if (onHip === 0) return shown
  return player.layers.hipContact!.apply(shown, onHip, palmShare(player, action) ? pose : before!.pose)
}

/** How much of her palm a talking clip lays on her hip. */
function palmShare({ layers }: Avatar3DMotion, action: MotionAction | undefined): number {
  return action && layers.hipContact?.hipContactClip(action.id) ? action.weight : 0
}

/** `pose` at part strength over another, each hand turning the way a person turns it. */
function layOver(player: Avatar3DMotion, under: Frames, pose: Frames, share: number): Frames {
  const blended = blendPoses(player, under, pose, share)
  return blendHands(player.armTriples, under, pose, blended, share)
}

/** What her hips and legs follow while she talks. */
function lowerBody(
  player: Avatar3DMotion,
  torso: TalkingTorso,
  action: MotionAction,
  base: Frames,
  pose: Frames,
): Frames {
  return ownHips(player, action) ? pose : torso.lowerOf(base, pose, action.clip)
}

/** Some stand in the clip's own hips while their palm rests on them. */
function ownHips({ options, layers }: Avatar3DMotion, action: MotionAction | undefined): boolean {
  return (
    options.avatar.traits.hipStance === true &&
    action !== undefined &&
    layers.hipContact?.hipContactClip(action.id) === true
  )
}

/** Any other clip, all of it, out of what she was doing. */
function whole(player: Avatar3DMotion, action: MotionAction, { now, pose, position }: Moment): Shown {
  const { clip, from, start, weight } = action
  const ms = now - start
  const upright = player.straightened(clip, pose, position)
  if (clip.forwardSpeed > 0 && ms < BLEND.in) action.swing ??= liftedFoot(player, upright)
  const walkIn = action.swing && ms < BLEND.in ? { swing: action.swing, ms, pace: clip.forwardSpeed } : null
  const span = action.span ?? BLEND.in
  const share = smoothstep(ms / span) * weight
  if (action.goal && action.way) {
    const { sample, steps } = action.way
    // Where guided steps have ended, her feet only finish the last one.
    const feet = steps ? ms < span && stepping(steps, now) : { goal: action.goal }
    return { pose: sample(share), walkIn, ...feet }
  }
  return { pose: onFloor(player, from, upright, share), walkIn }
}

/** A blend that keeps to the floor: out of a seat, legs that only unfold would push her feet through it. */
export function onFloor(player: Avatar3DMotion, from: Frames, to: Frames, share: number): Frames {
  if (share <= 0 || share >= 1) return blendPoses(player, from, to, share)
  const floor = keeperOf(player.options.bones)
  return floor.between(from, to)(share, (t) => blendPoses(player, from, to, t))
}

/** Brings the renderer's framing to the clip's bounds. */
function frameClip(player: Avatar3DMotion, action: MotionAction, now: number): void {
  const { avatar } = player.options
  const { fromBounds, bounds } = action
  if (!fromBounds || !bounds || action.framed) return
  const share = smoothstep((now - action.start) / BLEND.in)
  mixBoxes(avatar.bounds, fromBounds, bounds, share)
  avatar.frame()
  action.framed = share >= 1
}

function mixBoxes(out: Box3, from: Box3, to: Box3, share: number): void {
  out.min.lerpVectors(from.min, to.min, share)
  out.max.lerpVectors(from.max, to.max, share)
}
