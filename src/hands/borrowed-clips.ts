import { Matrix4, Vector3 } from 'three'
import { isChosen } from '../options/artist-gate'
import type { Avatar3D } from '../renderer/avatar3d'
import { type Frames, LASTING, mix, parts } from '../skeleton/frames'
import { jointedBlend } from '../skeleton/jointed-blend'
import type { Side, Sides } from '../skeleton/sides'
import { newPose, poseOf } from './arm'
import type { AvatarHands } from './avatar3d-hands'
import { type BonePoses, restoreBones } from './fingers/bone-poses'
import type { HandRequest } from './fingers/hand-shapes'
import { choosesHand } from './fingers/hand-source'
import { wristGuard } from './guards/arm-guards'
import { foldedSpan, moveWrist } from './move-wrist'

/**
 * Leaves the touched bones `k` of the way from how they stood to where they are now, joint by joint: blended
 * bone by bone, his flattened arms would shrink on the way.
 */
export function mixJointed({ avatar, touched }: AvatarHands, from: BonePoses, k: number): void {
  const { options, motion } = avatar
  const target: Frames = options!.bones.map(({ node }) => parts(node.matrix))
  const start = [...target]
  touched.forEach(({ node, index }, i) => {
    start[index] = parts(new Matrix4().compose(from.placeOf(i), from.turnOf(i), node.scale))
  })
  const loose = start.map((frame, i) => (frame === target[i] ? frame : parts(mix(frame, target[i], k))))
  restoreBones(touched, jointedBlend(motion?.skeleton, start, target, k, loose, LASTING))
}

/** Whether he needs fingers under a clip that shows whole: its timing and its body stay the clip's. */
export function fingerFallback(avatar: Avatar3D): boolean {
  const clip = avatar.motion?.active
  if (!avatar.traits.borrowedClips || !clip?.untouched) return false
  return !clip.clip.animatesFingers && !choosesHand(avatar, 'l', 'r')
}

/** Her voice counts as heard for this long, seconds. */
const SPEAKING = 1.1

/** The shapes that go with what is being said, for hands whose clip has none. */
export function spokenShapes({ talkLayer: talk }: Avatar3D, now: number): Sides<HandRequest | null> {
  const t = now / 1000
  const clause = talk?.meaning.find(({ t0, t1 }) => t0 <= t && t <= t1)
  const headings = talk?.shapes.sample(t, {
    speaking: t - talk.lastVoice < SPEAKING,
    clause: clause ? { gesture: clause.gesture, question: /\?\s*$/.test(clause.text) } : null,
  })
  const asked = (side: Side) => {
    const shape = headings?.[side]?.shape
    return shape ? { shape, weight: 1 } : null
  }
  return { l: asked('l'), r: asked('r') }
}

/** Whether his authored stance, which has no fingers of its own, shows now. */
export function standsWithoutFingers(hands: AvatarHands): boolean {
  const { options, traits } = hands.avatar
  const body = options?.selection.body
  const stance = traits.fingerlessStance
  return stance !== undefined && hands.idle() && (!isChosen(body) || body === stance)
}

/** In lengths of his arm. */
const CLEAR = Object.freeze({ behind: -0.04, ramp: 0.02, head: 0.3 })

const pose = newPose()
const goal = new Vector3()
const away = new Vector3()

/**
 * Keeps his talking hands before his shoulders, away from his head and within what an elbow folds, where the
 * blend of two clips carries them elsewhere. Poses and clips that he was asked for stay as authored.
 */
export function talkClearance(hands: AvatarHands): void {
  const { avatar } = hands
  const { head } = avatar.bones
  const body =
    avatar.traits.borrowedClips && avatar.motion?.active?.talk ? avatar.talkLayer?.bodyFrame() : null
  if (!body || !head) return
  const { up, fwd, mid, arm: length } = body
  const least = CLEAR.behind * length
  const ahead = () => away.subVectors(goal, mid).dot(fwd)
  for (const arm of hands.arms) {
    const { shoulder, elbow, wrist } = poseOf(arm, pose)
    goal.copy(wrist)
    const back = least - ahead()
    const ramp = CLEAR.ramp * length
    if (back > 0) goal.addScaledVector(fwd, back < ramp ? (back * back) / (2 * ramp) : back - ramp / 2)

    away.setFromMatrixPosition(head.matrixWorld)
    pushOut(goal, away, CLEAR.head * length, fwd)
    const folded = foldedSpan(shoulder.distanceTo(elbow), elbow.distanceTo(wrist))
    pushOut(goal, shoulder, folded, fwd)

    const left = least - ahead()
    if (left > 0) {
      goal.addScaledVector(fwd, left)
      unfoldSideways(goal, shoulder, folded, fwd, up)
    }
    if (goal.distanceToSquared(wrist) > 1e-10) moveWrist(arm, goal, true)
  }
}

const line = new Vector3()

/** Moves a point that is too near to another straight away from it. */
function pushOut(point: Vector3, from: Vector3, least: number, otherwise: Vector3): void {
  line.subVectors(point, from)
  if (line.length() >= least) return
  if (line.lengthSq() < 1e-12) line.copy(otherwise)
  point.copy(from).addScaledVector(line.normalize(), least)
}

/** The same, but keeping how far ahead the point is. */
function unfoldSideways(point: Vector3, from: Vector3, least: number, fwd: Vector3, up: Vector3): void {
  line.subVectors(point, from)
  if (line.length() >= least) return
  const ahead = line.dot(fwd)
  line.addScaledVector(fwd, -ahead)
  if (line.lengthSq() < 1e-12) line.copy(up).negate()
  line.setLength(Math.sqrt(Math.max(0, least * least - ahead * ahead)))
  point.copy(from).addScaledVector(fwd, ahead).add(line)
}

/** His talking clips can keep a wrist bent too far after all else. */
export function finalVozaWrist(hands: AvatarHands): void {
  const { traits, motion } = hands.avatar
  if (!traits.borrowedClips || !motion?.active?.talk) return
  for (const arm of hands.arms) wristGuard(hands, arm)
}
