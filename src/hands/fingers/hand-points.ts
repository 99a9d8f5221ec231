import { Vector3 } from 'three'
import { worldPlace } from '../turns'
import type { HandJoint, HandModel } from './hand-anatomy'

/** A point of a hand, and how far her body has to stay away from it (metres). */
export interface HandPoint {
  readonly at: Vector3
  readonly margin: number
}

/** Metres from the bones to the hand's skin. */
const MARGIN = Object.freeze({ wrist: 0.018, knuckle: 0.016, joint: 0.012, tip: 0.01 })
const OUTWARDS = ['index', 'middle', 'ring', 'pinky', 'thumb'] as const

/** A fingertip in the world. World matrices must be up to date. */
export function fingertip({ node, dir, length }: HandJoint, out: Vector3): Vector3 {
  return out.copy(dir).multiplyScalar(length).applyMatrix4(node.matrixWorld)
}

/** The points of one hand that must stay out of her body: wrist, knuckles, joints and fingertips. */
export class HandPoints {
  readonly points: readonly HandPoint[]
  private readonly fingers: readonly (readonly HandJoint[])[]

  constructor(private readonly hand: HandModel) {
    this.fingers = OUTWARDS.flatMap((finger) => {
      const joints = hand.fingers[finger]?.filter(({ kind }) => kind !== 'meta')
      return joints ? [joints] : []
    })
    const margins = this.fingers.flatMap((joints) => [
      ...joints.map(({ finger }, i) => (i || finger === 'thumb' ? MARGIN.joint : MARGIN.knuckle)),
      MARGIN.tip,
    ])
    this.points = [MARGIN.wrist, ...margins].map((margin) => ({ at: new Vector3(), margin }))
  }

  /** Brings the points to where the hand is now. */
  update(): readonly HandPoint[] {
    const { points } = this
    let i = 0
    worldPlace(this.hand.hand, points[i++].at)
    for (const joints of this.fingers) {
      for (const { node } of joints) worldPlace(node, points[i++].at)
      fingertip(joints[joints.length - 1], points[i++].at)
    }
    return points
  }
}
