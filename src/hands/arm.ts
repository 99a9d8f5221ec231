import { type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { nameOf } from '../skeleton/frames'
import type { BoundSkin } from './bound-skin'
import type { HandModel } from './fingers/hand-anatomy'
import { HandPoints } from './fingers/hand-points'
import { HAND_RANGES } from './fingers/joint-angles'
import { type ArmMemory, newMemory } from './guards/arm-memory'
import { type ShoulderSkinRange, shoulderRange } from './shoulder-skin'
import { rootsOf } from './turn-group'
import { worldPlace, worldTurn } from './turns'
import type { ArmPose } from './wrists/forearm-turn'
import { type TwistChains, twistChains } from './wrists/twist-chains'
import { type WristFrame, type WristRest, wristFrame, wristRest } from './wrists/wrist'
import { type ForearmRing, forearmRings, safeWristRange, type WristSkinRange } from './wrists/wrist-skin'

/** The arm that a hand hangs from, as the guards move it. */
export interface Arm {
  readonly hand: HandModel
  readonly shoulder: Object3D
  readonly elbow: Object3D
  readonly wrist: Object3D
  /** What turns about each joint, as `turnGroup` takes it. */
  readonly fromShoulder: readonly Object3D[]
  readonly fromElbow: readonly Object3D[]
  readonly fromWrist: readonly Object3D[]
  /** The bones that go along when the hand is turned on its forearm, each by its share. */
  readonly followers: readonly { readonly roots: readonly Object3D[]; readonly share: number }[]
  readonly wristRef: WristRest
  readonly chains: TwistChains | null
  /** What her skin and her clothes take; null where that can't be measured. Measured when first asked for. */
  readonly safeWrist: WristSkinRange | null
  readonly safeShoulder: ShoulderSkinRange | null
  /** What must stay out of her body. */
  readonly handPoints: HandPoints
  memory: ArmMemory
}

/** How much of a hand's turn the forearm's helpers take until the roll is spread, by their names. */
const FOLLOWERS = [
  ['twist_2', 0.45],
  ['twist', 0.85],
] as const

/** Reads an arm as it rests, or gives null where the rig has none on that side. */
export function readArm(avatar: Avatar3D, hand: HandModel, skins: readonly BoundSkin[]): Arm | null {
  const { bones, boneGroups } = avatar
  const { side } = hand
  const [shoulder, elbow] = [bones.upperArm[side], bones.lowerArm[side]]
  if (!shoulder || !elbow) return null
  const fingers = [boneGroups.hand[side], boneGroups.finger[side]]
  const forearm = [boneGroups.lowerArm[side], ...fingers]
  const chains = twistChains(avatar, side, hand.hand)
  const pose = poseOf({ shoulder, elbow, wrist: hand.hand }, newPose())
  const wristSkin = measure('wrist', () => {
    const twists = chains?.fore?.bones ?? []
    const rings = forearmRings(skins, {
      elbow,
      wrist: hand.hand,
      forearm: boneGroups.lowerArm[side],
      handGroup: fingers.flat(),
      twists: twists.map(({ node }) => node),
    })
    const shares = twists.map(({ share }) => share)
    return rings.length ? safeWristRange(rings, boundFrame(hand, rings[0]), shares, HAND_RANGES.wrist) : null
  })
  const shoulderSkin = measure('shoulder', () =>
    shoulderRange(skins, { shoulder, elbow, moving: [boneGroups.upperArm[side], ...forearm].flat() }),
  )
  return {
    hand,
    shoulder,
    elbow,
    wrist: hand.hand,
    fromShoulder: rootsOf(boneGroups.upperArm[side], ...forearm),
    fromElbow: rootsOf(...forearm),
    fromWrist: rootsOf(...fingers),
    followers: boneGroups.lowerArm[side].flatMap((node) => {
      const share = FOLLOWERS.find(([part]) => nameOf(node).includes(part))?.[1]
      return share ? [{ roots: [node], share }] : []
    }),
    wristRef: wristRest(hand, pose.elbow, pose.wrist, pose.hand),
    chains,
    get safeWrist() {
      return wristSkin()
    },
    get safeShoulder() {
      return shoulderSkin()
    },
    handPoints: new HandPoints(hand),
    memory: newMemory(),
  }
}

/** The wrist's axes in the space that her skin was bound in. */
function boundFrame(hand: HandModel, ring: ForearmRing): WristFrame {
  const { flexAxis, devAxis } = wristFrame(hand)
  return { flexAxis: flexAxis.applyQuaternion(ring.handQ), devAxis: devAxis.applyQuaternion(ring.handQ) }
}

/** A measure of her skin, taken once. A hand whose skin can't be measured goes without. */
function measure<T>(what: string, take: () => T | null): () => T | null {
  let taken: T | null | undefined
  return () => {
    if (taken !== undefined) return taken
    try {
      taken = take()
    } catch (error) {
      console.warn(`3D hands: ${what} skin`, error instanceof Error ? error.message : error)
      taken = null
    }
    return taken
  }
}

/** A place to read an arm into, frame after frame. */
export const newPose = (): ArmPose => ({
  shoulder: new Vector3(),
  elbow: new Vector3(),
  wrist: new Vector3(),
  hand: new Quaternion(),
})

/** An arm in the world, as its bones stand. */
export function poseOf(arm: Pick<Arm, 'shoulder' | 'elbow' | 'wrist'>, out: ArmPose): ArmPose {
  worldPlace(arm.shoulder, out.shoulder)
  worldPlace(arm.elbow, out.elbow)
  worldPlace(arm.wrist, out.wrist)
  worldTurn(arm.wrist, out.hand)
  return out
}
