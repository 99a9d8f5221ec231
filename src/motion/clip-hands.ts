import { MathUtils, Quaternion, Vector3 } from 'three'
import {
  type ForearmFollow,
  followTurn,
  forearmCorrection,
  forearmShown,
  forearmTurn,
  newReading,
} from '../hands/wrists/forearm-turn'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Frames } from '../skeleton/frames'
import type { Sides } from '../skeleton/sides'
import { type ArmTriple, armTriples, readForearm } from './arm-triples'
import type { ClipRetargeting, PreparedClip } from './clip'
import { readBone } from './keyframes'
import { turnBone } from './namesakes'
import type { HandCorrections } from './slots'
import { type PalmArm, palmArms, turnPalmBack } from './turn-palms'

/** How clips say that their hands were calibrated, and the degrees that each hand was left turned by. */
const CALIBRATIONS: ReadonlyMap<unknown, number> = new Map([
  ['authored-palm-forward-and-normal', 142],
  ['donor-palm-thumb-and-normal', 0],
])

/**
 * Brings the hands of clips that were made on other bodies into what her forearms can do, keyframe by keyframe.
 * Does nothing until she has hands of her own.
 */
export class ClipHands implements HandCorrections {
  private triples: readonly ArmTriple[] | null = null
  private palms: readonly PalmArm[] | null = null
  private readonly offsets = new WeakMap<PreparedClip, Sides<Float64Array>>()

  constructor(private readonly avatar: Avatar3D) {}

  palmTurn(retargeting: ClipRetargeting | undefined): number | null {
    return CALIBRATIONS.get(retargeting?.wristReference) ?? null
  }

  measure(clip: PreparedClip): void {
    this.turnPath(clip)
  }

  turnPalms(pose: Frames, clip: PreparedClip): Frames {
    if (!this.avatar.handLayer) return pose
    this.palms ??= palmArms(this.avatar)
    const turned = [...pose]
    for (const arm of this.palms) turnPalmBack(arm, turned, clip.palm ?? 0)
    return turned
  }

  foldHands(pose: Frames, clip: PreparedClip, index: number): Frames {
    const offsets = this.turnPath(clip)
    if (!offsets) return pose
    const folded = [...pose]
    for (const arm of this.arms()) {
      const { side } = arm.model
      const read = readForearm(arm, pose, reading)
      if (read.weight <= 0) continue
      const degrees = forearmCorrection(read, side, forearmShown(read.deg), offsets[side][index])
      if (!degrees) continue
      turn.setFromAxisAngle(read.axis, degrees * MathUtils.DEG2RAD)
      turnBone(folded, arm.hand, turn.multiply(pose[arm.hand].q), arm.namesakes)
    }
    return folded
  }

  private arms(): readonly ArmTriple[] {
    if (!this.avatar.handLayer) return []
    this.triples ??= armTriples(this.avatar)
    return this.triples
  }

  /**
   * What is added to each hand's correction at every keyframe, degrees: worked out along the whole clip, so that a
   * keyframe folds the same way whichever is read first.
   */
  private turnPath(clip: PreparedClip): Sides<Float64Array> | null {
    const arms = this.arms()
    if (!arms.length) return null
    let offsets = this.offsets.get(clip)
    if (!offsets) {
      const count = clip.frames.length
      offsets = { l: new Float64Array(count), r: new Float64Array(count) }
      for (const arm of arms) followHand(arm, clip, offsets[arm.model.side])
      this.offsets.set(clip, offsets)
    }
    return offsets
  }
}

const reading = newReading()
const turn = new Quaternion()

const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const hand = new Quaternion()
const unused = new Quaternion()

function followHand(arm: ArmTriple, clip: PreparedClip, out: Float64Array): void {
  let before: ForearmFollow | null = null
  // A loop's first keyframe follows on from its last.
  for (let lap = 0; lap < (clip.loop ? 2 : 1); lap++) {
    for (let index = 0; index < out.length; index++) {
      readBone(clip, index, arm.shoulder, shoulder, unused)
      readBone(clip, index, arm.elbow, elbow, unused)
      readBone(clip, index, arm.hand, wrist, hand)
      const { deg, weight } = forearmTurn(arm.model, { shoulder, elbow, wrist, hand }, reading)
      const off = followTurn(reading, forearmShown(deg), before)
      before = weight > 0 ? { raw: deg, weight, off } : null
      out[index] = off
    }
  }
}
