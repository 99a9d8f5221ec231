import { Euler, MathUtils, Quaternion, Vector3 } from 'three'
import { EASE, NECK_SHARE, REACH } from '../../src/renderer/face/pose-head'
import { wrapAngle } from '../../src/skeleton/angles'
import { approach } from '../../src/skeleton/easing'
import type { Figure, Posture, Puppet } from './puppet'

const UP = new Vector3(0, 1, 0)

/**
 * What the page does to a clip: in every frame it turns her head to whoever watches, as far as that goes and a little
 * late. Her ears go along, so that she reaches farther to the sides than the clip alone.
 */
export class Watching {
  /** Where a joint is carried by her neck, and by her head. */
  private readonly carried: readonly (readonly boolean[])[]
  private readonly joints: readonly number[]
  private readonly turns = [new Quaternion(), new Quaternion()]
  private readonly pivots = [new Vector3(), new Vector3()]
  private aim: { yaw: number; pitch: number } | null = null

  /**
   * @param from where the viewer is, degrees to her left
   * @param orbit how much of that is his own turning of the view, degrees: her head nods about an axis of the stage,
   * not of his picture
   */
  constructor(
    figure: Figure,
    { neck, head }: Pick<Puppet, 'neck' | 'head'>,
    private readonly from: number,
    private readonly orbit: number,
  ) {
    this.joints = [figure.find(neck), figure.find(head)]
    this.carried = this.joints.map((joint) => {
      const on: boolean[] = []
      for (const [i, parent] of figure.parent.entries()) on.push(i === joint || (on[parent] ?? false))
      return on
    })
  }

  /** The next keyframe, `elapsed` ms after the one before. */
  next(posture: Posture, elapsed: number): void {
    const [neck, head] = this.joints as [number, number]
    const front = this.seen(new Vector3(0, 0, 1).applyQuaternion(posture.turn[head]))
    const yaw = MathUtils.clamp(
      wrapAngle(MathUtils.degToRad(this.orbit) - Math.atan2(front.x, front.z)),
      -REACH.yaw,
      REACH.yaw,
    )
    const pitch = MathUtils.clamp(Math.asin(MathUtils.clamp(front.y, -1, 1)), -REACH.pitch, REACH.pitch)
    this.aim = {
      yaw: approach(this.aim?.yaw ?? yaw, yaw, elapsed, EASE.yaw),
      pitch: approach(this.aim?.pitch ?? pitch, pitch, elapsed, EASE.pitch),
    }
    for (const [i, share] of [NECK_SHARE, 1 - NECK_SHARE].entries())
      this.turns[i].setFromEuler(new Euler(this.aim.pitch * share, this.aim.yaw * share, 0, 'YXZ'))
    this.pivots[0].copy(this.seen(posture.at[neck].clone()))
    this.pivots[1].copy(this.seen(posture.at[head].clone()))
  }

  /** Where a place on a joint is in the picture, metres: the viewer is ahead. Changes what it is given. */
  place(place: Vector3, joint: number): Vector3 {
    this.seen(place)
    // Head first: its turn is about where the clip has it, and the neck then carries both.
    for (const i of [1, 0])
      if (this.carried[i][joint]) place.sub(this.pivots[i]).applyQuaternion(this.turns[i]).add(this.pivots[i])
    return place.applyAxisAngle(UP, MathUtils.degToRad(-this.orbit))
  }

  private seen(place: Vector3): Vector3 {
    return place.applyAxisAngle(UP, MathUtils.degToRad(this.orbit - this.from))
  }
}
