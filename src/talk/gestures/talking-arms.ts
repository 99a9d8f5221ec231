import type { AvatarHands } from '../../hands/avatar3d-hands'
import { unit } from '../../skeleton/easing'
import { SIDES } from '../../skeleton/sides'
import type { AvatarTalk } from '../avatar-talk'
import { meaningFrame } from '../meaning-frame'
import type { TalkFrame } from '../talk-frame'
import { beatArm } from './beat-arm'
import { GONE } from './talking-hand'

/** A talking wrist keeps this much less of its bend. */
const CALM = 0.45
/** A clip at this weight holds her hands up. */
const HELD = 0.5
/** A cat's arms are legs: they beat less. */
const CAT = 0.6
/** Less presence than this shows nowhere. */
const SLIGHT = 0.01

/** Puts beats and gestures on her arms and shapes her hands. `presence` is how much she is talking, 0 to 1. */
export function moveArms(talk: AvatarTalk, frame: TalkFrame, presence: number): void {
  const { avatar, style, trunk } = talk
  const { handLayer: hands } = avatar
  const whole = style === 'clips'
  // Over a whole clip only a number is shown.
  const works = whole ? talk.countUp(frame.t) : presence > SLIGHT || gestures(talk)
  const body = hands && frame.free && works ? talk.bodyFrame() : null
  if (!hands || !body) {
    for (const side of SIDES) talk.hands[side].letGo(avatar)
    return
  }
  hands.dirty = true
  const clip = whole ? 1 : unit(talk.clipSpring.x)
  if (!whole) calmWrists(talk, hands, clip * presence)
  meaningFrame(talk, frame, { body, presence, held: unit(clip / HELD), countsOnly: whole }, trunk.output)
  // A clip that leads her arms has strokes of its own.
  if (whole || talk.clipLeads) return
  for (const side of SIDES) {
    const { arm } = talk.hands[side]
    if (arm) beatArm(arm, trunk.beats[side], body, talk.cat ? CAT : 1)
  }
}

/** A gesture is to come, or a hand still comes down from one. */
function gestures({ meaning, hands }: AvatarTalk): boolean {
  return meaning.length > 0 || hands.l.weight.x > GONE || hands.r.weight.x > GONE
}

/** The wrists of a talker mostly follow. */
function calmWrists(talk: AvatarTalk, hands: AvatarHands, talking: number): void {
  for (const hand of hands.primary) {
    const calm = CALM * talking * (1 - talk.restShare(hand.side))
    if (calm > 0.002) hands.calmWrist(hand, 1 - calm)
  }
}
