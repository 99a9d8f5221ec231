import { type JointAngles, lerpAngles } from '../body/joint-angles'
import type { PosedBody } from '../solve/posed-body'
import { leansOnHand } from './on-her-knees'
import { ON_HANDS, overLegs, PASSING, type PassingTrunk, passing } from './passing-poses'
import { end, placed, type Stop } from './way-stops'

/**
 * So far she turns to her left as she sits down beside her heels, as she draws her knees up from there, and as she sits
 * down behind one foot (degrees). Turned aside, she shows the outside of her skirt as it lifts.
 */
const TURNS = Object.freeze({ besideHeels: -35, kneesUp: -50, behindFoot: 12 })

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

/**
 * From one knee to the floor behind that foot, which turns in under the other leg: her knees stay low, and her skirt over
 * them. First back onto the heel, unless a hand is down already.
 */
export function offOneKnee(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const { hands } = PASSING.behindFoot
  const behind = placed(posed, passing(PASSING.behindFoot, turn + TURNS.behindFoot), from, 'knee')
  const sits = onHerSeat(posed, behind, to, hands)
  if (leansOnHand(posed, from)) return [{ angles: from, bears: 'knee' }, ...sits]
  const onHeel = placed(posed, passing(PASSING.onHeel, turn), from, 'knee')
  return [{ angles: from, bears: 'knee' }, { angles: onHeel, bears: 'knee' }, ...sits]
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
  const leant = over === 'back' ? ON_HANDS.hands : PASSING.drawnUp.hands
  return [start, { angles, bears: 'seat', hands: hands ?? leant }, end(to)]
}

/** What she lies on; null when she sits. */
function lies(posed: PosedBody, angles: JointAngles): 'back' | 'side' | null {
  posed.set(angles)
  if (posed.trunkHeights().upper - posed.volumes.body.floor > LYING * posed.volumes.body.height) return null
  return Math.abs(angles.body.tilt) > 45 ? 'side' : 'back'
}
