import type { Side } from '../../renderer/rig/sides'
import type { JointAngles } from '../body/joint-angles'
import type { PosedBody } from '../solve/posed-body'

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
    return posed.lowestOf(foot) - posed.volumes.body.floor
  }
  const low = heightWith(0, 0)
  if (low >= height) return
  const slopes = [heightWith(BEND.probe, 0), heightWith(0, BEND.probe)].map(
    (high) => (high - low) / BEND.probe,
  )
  const steep = Math.hypot(...slopes)
  const bend = Math.min(BEND.most, (height - low) / steep)
  heightWith((bend * slopes[0]) / steep, (bend * slopes[1]) / steep)
}
