import type { BodySurface } from './body-surface'
import { clearHands } from './clear-hands'
import { clearLegs } from './clear-legs'
import { humanJoints } from './human-joints'
import { onTheFloor } from './on-the-floor'
import type { EditablePose } from './turned-pose'

const PASSES = 5

/**
 * Makes a pose of joint turns one that she can take: human, on the floor and out of herself. Each rule may
 * disturb what another one settled, so they take turns; her hands have the last word.
 */
export function settleJointed(surface: BodySurface, given: EditablePose): EditablePose {
  const { skeleton } = surface
  let pose = given
  for (let pass = 0; pass < PASSES; pass++) {
    const human = humanJoints(skeleton, pose)
    const floor = onTheFloor(skeleton, human.pose)
    const legs = clearLegs(surface, floor.pose)
    const hands = clearHands(surface, legs.pose)
    pose = hands.pose
    const changes = human.fixed.length + floor.lifted.length + legs.moved.length + hands.moved.length
    if (pass > 0 && changes === 0) break
  }
  return { ...skeleton.grounded(clearHands(surface, pose).pose), contacts: given.contacts }
}
