import { turnBetween } from '../body/body-turn'
import { type JointAngles, lerpAngles } from '../body/joint-angles'
import type { PosedBody } from '../solve/posed-body'
import { standFoot } from './free-foot'
import { hold, holdUnder } from './hand-hold'
import { ON_HANDS, overLegs, PASSING, type PassingPose, type PassingTrunk, passing } from './passing-poses'
import { ankle, end, placed, type Stop } from './way-stops'

/** So far she turns to her left on her way to each seat (degrees). Turned aside, she shows the outside of her skirt as it lifts. */
const TURNS = Object.freeze({
  besideHeels: -35,
  kneesUp: -50,
  onHeel: -21,
  overHand: -17,
  behindFoot: -28,
  kneesIn: -50,
})

/** On her left thigh, her feet beside her. */
const ASIDE = Object.freeze({
  /** She is tilted farther, and her knee is bent farther (degrees). */
  tilt: 15,
  knee: 90,
  /** So far she turns back for each degree that she comes up: the hand that she pushes herself up with stays where it is. */
  turn: 0.3,
  /** So much of the way up is done when her hand has her weight. */
  leant: 0.8,
})

/** Her upper back is no higher when she lies (heights of the body). */
const LYING = 0.1

/** From both knees to the floor beside her heels, and with both knees up together from there: apart, they opened her skirt. */
export function offHerKnees(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const { hands } = PASSING.besideHeels
  const beside = placed(posed, passing(PASSING.besideHeels, turn + TURNS.besideHeels), from, 'knee')
  const stops: Stop[] = [
    { angles: from, bears: 'thighs' },
    { angles: beside, bears: 'seat', hands },
  ]
  if (lies(posed, to) === 'side') return [...stops, end(to)]
  const kneesUp = placed(posed, passing(PASSING.kneesTogether, turn + TURNS.kneesUp), beside, 'seat')
  return [...stops, ...onHerSeat(posed, kneesUp, to, hands)]
}

/** Whether she lies or sits on her left thigh, her feet beside her. */
export const isAside = ({ body, l }: JointAngles): boolean =>
  body.tilt > ASIDE.tilt && l.knee.flex > ASIDE.knee

/** From there until she sits beside her feet, which stay down, over the hand that was on the floor before. */
export function offHerSide(posed: PosedBody, low: JointAngles): Stop[] {
  const { hands } = PASSING.besideHeels
  const turn = low.body.turn - ASIDE.turn * low.body.tilt
  const beside = placed(posed, passing(PASSING.besideHeels, turn), low, 'seat')
  const stops: Stop[] = [
    { angles: low, bears: 'seat' },
    { ...end(beside), hands },
  ]
  if (lies(posed, low)) {
    const angles = placed(posed, partlyUp(posed, low, beside, ASIDE.leant), low, 'seat')
    stops.splice(1, 0, { angles, bears: 'seat', hands })
  }
  posed.set(low)
  const place = holdUnder(posed, 'l')
  for (const { angles } of stops.slice(1)) hold(posed, angles, 'l', place, 1)
  return stops
}

/** A share of the way up from her side. The arm that lay over her is down already, or it would cross her face. */
export function partlyUp(
  { volumes: { body } }: PosedBody,
  low: JointAngles,
  up: JointAngles,
  share: number,
): JointAngles {
  const begun = lerpAngles(low, up, share)
  const { shoulder, elbow } = up.r
  return {
    ...begun,
    body: turnBetween(body, low.body, up.body, share),
    r: { ...begun.r, shoulder, elbow },
  }
}

/**
 * From one knee to the floor behind that foot, which turns in under the other leg, and from there with both knees up
 * together: while one lay and the other stood, her skirt hung open between them. The foot before her stays, and a hand behind her bears her from the heel down to her seat and up again.
 */
export function offOneKnee(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const { hands } = PASSING.behindFoot
  const foot = ankle(posed, from, 'l')
  const next = (pose: PassingPose, by: number) => {
    const angles = placed(posed, passing(pose, turn + by), from, 'knee')
    standFoot(posed, angles, 'l', foot)
    return angles
  }
  const onHeel = next(PASSING.onHeel, TURNS.onHeel)
  const overHand = next(PASSING.overHand, TURNS.overHand)
  const behind = next(PASSING.behindFoot, TURNS.behindFoot)
  const kneesIn = placed(posed, passing(PASSING.kneesIn, turn + TURNS.kneesIn), behind, 'seat')
  return [
    { angles: from, bears: 'knee' },
    { angles: onHeel, bears: 'knee' },
    { angles: overHand, bears: 'knee', hands },
    { angles: behind, bears: 'seat', hands },
    ...onHerSeat(posed, kneesIn, to, hands),
  ]
}

/** From one seat on the floor to another. Onto her back she lets herself down on both hands, onto her side with her feet drawn up. */
export function onHerSeat(
  posed: PosedBody,
  from: JointAngles,
  to: JointAngles,
  hands?: PassingTrunk['hands'],
): Stop[] {
  const [was, gets] = [from, to].map((angles) => lies(posed, angles))
  const start: Stop = { angles: from, bears: 'seat', hands }
  const over = was && gets ? null : (was ?? gets)
  if (!over) return [start, end(to)]
  const legs = lerpAngles(from, to, 0.5)
  const angles =
    over === 'back'
      ? overLegs(ON_HANDS, legs, legs.body.turn)
      : placed(posed, passing(PASSING.drawnUp, (was ? to : from).body.turn), from, 'seat')
  const leant = over === 'back' ? (hands ?? ON_HANDS.hands) : PASSING.drawnUp.hands
  return [start, { angles, bears: 'seat', hands: leant }, end(to)]
}

/** What she lies on; null when she sits. */
export function lies(posed: PosedBody, angles: JointAngles): 'back' | 'side' | null {
  posed.set(angles)
  if (posed.trunkHeights().upper - posed.volumes.body.floor > LYING * posed.volumes.body.height) return null
  return Math.abs(angles.body.tilt) > 45 ? 'side' : 'back'
}
