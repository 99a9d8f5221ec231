import type { Side } from '../../renderer/rig/sides'
import type { JointAngles } from '../body/joint-angles'
import type { PosedBody } from '../solve/posed-body'

/** How far her toes go on beyond the ball (shares of the way there from the heel). */
const TOES = 0.45

/** Degrees. */
const BEND = Object.freeze({ probe: 2, most: 20 })

/** Bends the leg of a foot that bears nothing until it is so high over the floor (metres), where it is lower. In place. */
export function liftFoot(posed: PosedBody, angles: JointAngles, side: Side, height: number): void {
  const foot = posed.capsule(`foot.${side}`)
  const { hip, knee } = angles[side]
  const heightWith = (flex: number, fold: number) => {
    angles[side] = {
      ...angles[side],
      hip: { ...hip, flex: hip.flex + flex },
      knee: { flex: Math.max(0, knee.flex + fold) },
    }
    posed.set(angles)
    const [heel, ball] = [posed.height(foot.a), posed.height(foot.b)]
    return Math.min(heel, ball + TOES * Math.min(0, ball - heel)) - foot.r - posed.volumes.body.floor
  }
  const low = heightWith(0, 0)
  if (low >= height) return
  const slopes = [heightWith(BEND.probe, 0), heightWith(0, BEND.probe)].map(
    (high) => (high - low) / BEND.probe,
  )
  const steep = Math.hypot(...slopes) || 1
  const bend = Math.min(BEND.most, (height - low) / steep)
  heightWith((bend * slopes[0]) / steep, (bend * slopes[1]) / steep)
}
