import {
  addCurl,
  blendShapes,
  ensureCurl,
  type Finger,
  SHAPES,
  shapeAngles,
} from '../hands/fingers/hand-shapes'
import { unit } from '../skeleton/easing'
import { SIDES } from '../skeleton/sides'
import { smoother } from '../skeleton/talk-smooth'
import type { AvatarTalk } from './avatar-talk'
import type { BodyFrame } from './body-frame'
import { shrugShoulder } from './gestures/beat-arm'
import { strokeCurve } from './gestures/beat-strokes'
import { clauseAt, isQuestion, type QueuedGesture } from './gestures/gesture-entry'
import { gesturePlace } from './gestures/gesture-places'
import { COUNT, endOf } from './gestures/gesture-queue'
import { type GestureId, SHAPE_OF } from './gestures/meaning-gestures'
import { fingerDrift } from './gestures/shape-scheduler'
import { GONE, type TalkingHand } from './gestures/talking-hand'
import type { TalkOutput } from './gestures/talking-trunk'
import type { TalkFrame } from './talk-frame'
import { STRENGTH } from './talk-modes'

/** The way up to a gesture's apex and down from its hold, seconds. */
const WAY = Object.freeze({
  procedural: Object.freeze({ rise: 0.5, fall: 0.6 }),
  /** A clip moves her arms already: the gesture takes over slowly. */
  motion: Object.freeze({ rise: 0.8, fall: 0.9 }),
})
/** The gestures that move an arm while a clip does: they would say nothing without it. */
const MOTION_ARM: readonly GestureId[] = ['count', 'chest']
/** A weight below this shows nothing. */
const SLIGHT = 0.01
/** How quickly a hand goes over to a gesture and follows its place, a second. */
const OMEGA = Object.freeze({ weight: 10, place: 9 })
/** Degrees that a shrug lifts a shoulder, and what it does to her head (radians). */
const SHRUG = Object.freeze({ lift: 9, roll: 0.0175, pitch: 0.01 })

/** What of her talking a frame's gestures are laid over. */
export interface GestureScene {
  readonly body: BodyFrame
  /** How much she is talking, 0 to 1. */
  readonly presence: number
  /** How much her talking clip holds her hands up, 0 to 1. */
  readonly held: number
  /** Only counts are shown: everything else is the clip's. */
  readonly countsOnly: boolean
}

/** Places the frame's gestures on her arms and asks for the shape of each hand. */
export function meaningFrame(
  talk: AvatarTalk,
  frame: TalkFrame,
  scene: GestureScene,
  output: TalkOutput,
): void {
  claimHands(talk, frame.t, scene.countsOnly)
  const clause = clauseAt(talk.meaning, frame.t)
  const shapes = talk.shapes.sample(frame.t, {
    speaking: scene.presence > 0.05,
    clause: clause ? { gesture: clause.gesture, question: isQuestion(clause) } : null,
  })
  for (const side of SIDES) {
    const hand = talk.hands[side]
    moveArm(talk, hand, frame, scene, output)
    const talking = shapes[side]?.shape ?? 'relaxed'
    if (talking !== hand.talking) talk.avatar.inertia?.mark('staggered')
    hand.talking = talking
    shapeHand(talk, hand, frame, scene)
  }
}

/** How far a gesture is at `t`, 0 to 1. */
function weightAt(talk: AvatarTalk, entry: QueuedGesture, t: number): number {
  if (talk.mode === 'off') return 0
  const { rise, fall } = wayOf(talk, entry)
  const up = smoother((t - (entry.apex - rise)) / rise)
  return up * (1 - smoother((t - endOf(entry)) / fall)) * STRENGTH[talk.mode].meaning
}

function wayOf(
  { style }: AvatarTalk,
  { gesture, rise = COUNT.rise }: QueuedGesture,
): { rise: number; fall: number } {
  if (gesture !== 'count') return style === 'motion' ? WAY.motion : WAY.procedural
  countWay.rise = Math.min(COUNT.rise, Math.max(COUNT.quick, rise))
  return countWay
}

const countWay = { rise: COUNT.rise as number, fall: COUNT.fall as number }

/** Drops the gestures that have fallen. */
export function trimQueue(talk: AvatarTalk, t: number): void {
  const { meaning } = talk
  let kept = 0
  for (const entry of meaning) if (endOf(entry) + wayOf(talk, entry).fall > t) meaning[kept++] = entry
  meaning.length = kept
}

/** Gives each hand the gesture it makes now: the first that asks for it, but a number before all others. */
function claimHands(talk: AvatarTalk, t: number, countsOnly: boolean): void {
  const { hands, meaning, clipLeads } = talk
  hands.l.claim = hands.r.claim = null
  hands.l.claimed = hands.r.claimed = 0
  for (const entry of meaning) {
    const { gesture, side } = entry
    const counts = gesture === 'count'
    if (countsOnly && !counts) continue
    const weight = weightAt(talk, entry, t)
    if (weight <= SLIGHT) continue
    if (t >= entry.apex) entry.fired = true
    if (clipLeads && !MOTION_ARM.includes(gesture)) continue
    if (gesturePlace(gesture)?.hands === 'both') {
      claim(hands.l, entry, weight)
      claim(hands.r, entry, weight)
    } else claim(hands[side], entry, weight)
  }
}

function claim(hand: TalkingHand, entry: QueuedGesture, weight: number): void {
  const { claim: earlier } = hand
  if (earlier) {
    if (entry.gesture !== 'count') return
    // Between two numbers the later one shows, at the height that the hand already has.
    const keeps = earlier.gesture === 'count' && earlier.apex > entry.apex
    hand.claimed = Math.max(hand.claimed, weight)
    if (keeps) return
  } else hand.claimed = weight
  hand.claim = entry
}

function moveArm(
  talk: AvatarTalk,
  hand: TalkingHand,
  { t, dt }: TalkFrame,
  { body }: GestureScene,
  { head }: TalkOutput,
): void {
  const { avatar } = talk
  const { claim: entry, claimed } = hand
  const counts = (entry?.gesture ?? hand.last) === 'count'
  hand.weight.omega = counts ? COUNT.omega : OMEGA.weight
  if (!hand.weight.ready) hand.weight.reset(0)
  const weight = unit(hand.weight.step(claimed, dt))
  if (entry !== hand.served) avatar.inertia?.mark('staggered')
  hand.served = entry
  if (entry) {
    hand.last = entry.gesture
    hand.shape = shapeOf(entry)
  }
  const place = hand.last && gesturePlace(hand.last)
  const { arm, shoulder } = hand
  if (!place || !arm) return
  if (weight <= GONE) {
    if (!entry) hand.last = null
    hand.reach.letGo()
    return
  }
  if (place.shrugs) {
    if (shoulder) shrugShoulder(arm, shoulder, SHRUG.lift * weight, body.up)
    head.roll += SHRUG.roll * weight * (hand.side === 'l' ? 1 : -1)
    head.pitch -= SHRUG.pitch * weight
  }
  const omega = counts ? COUNT.omega : OMEGA.place
  // A clip keeps the hand's own turn. But a number must face the viewer to be read, and a palm her chest to lie on it.
  const faces = counts || !place.wrist || !talk.clipLeads
  const torso = avatar.handLayer?.torso ?? null
  const turned = hand.reach.apply(arm, { place, weight, omega, faces, counts }, { t, dt, body, torso })
  if (turned) avatar.handLayer?.wristGuard(arm.hand)
}

function shapeOf({ gesture, count = 1 }: QueuedGesture): keyof typeof SHAPES | null {
  if (gesture !== 'count') return SHAPE_OF[gesture]
  return COUNTS[Math.min(COUNTS.length, Math.max(1, Math.floor(count))) - 1]
}

const COUNTS = ['count1', 'count2', 'count3', 'count4', 'count5'] as const

const drift: Partial<Record<Finger, number>> = {}

/** Asks the hand layer for a hand's shape: that of her words, under that of its gesture. */
function shapeHand(
  talk: AvatarTalk,
  hand: TalkingHand,
  { t }: TalkFrame,
  { presence, held }: GestureScene,
): void {
  const { avatar } = talk
  const { side, angles, shape } = hand
  const weight = unit(hand.weight.x)
  if (presence < SLIGHT && weight < SLIGHT) {
    hand.letGo(avatar)
    return
  }
  // An arm at rest hangs as close as a relaxed hand allows: no other shape may be brought to her thigh.
  const rest = Math.min(1, 3 * talk.restShare(side))
  blendShapes(
    avatar.handLayer?.restShape ?? SHAPES.relaxed,
    shapeAngles(hand.talking),
    Math.min(held, 1 - rest),
    angles,
  )
  if (shape && weight > GONE) blendShapes(angles, shapeAngles(shape), weight, angles)
  const counts = hand.last === 'count'
  const free = presence * (1 - (counts ? 1 : 0.6) * weight) * (1 - rest)
  addCurl(
    angles,
    fingerDrift((at) => opening(talk, side, at), t, free, drift),
  )
  const shows = counts && weight > 0.5
  // Four and five are told by straight fingers.
  const straight = shows && (shape === 'count4' || shape === 'count5')
  if (!straight) ensureCurl(angles)
  avatar.handLayer?.request(side, {
    angles,
    weight: Math.min(1, Math.max(presence, weight)),
    still: shows,
    straight,
  })
  hand.asked = true
}

const stroke = { prep: 0, stroke: 0 }

/** How far the strokes of a hand open it at `t`. */
function opening({ planner }: AvatarTalk, side: TalkingHand['side'], t: number): number {
  let open = 0
  for (const beat of planner.strokes) {
    if (beat.side !== side && beat.side !== 'both') continue
    strokeCurve(beat, t, stroke)
    open += Math.max(0, stroke.stroke) * (0.6 + 0.4 * beat.strength)
  }
  return open
}
