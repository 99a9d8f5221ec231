import { Euler, MathUtils, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { modelMatrix } from '../../options/authored-pose'
import { approach } from '../../skeleton/easing'
import { type Frames, parts } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import type { FrameState } from '../frame-state'
import { herRotation } from '../rig/facing'
import { takeTurnsOff, worldRotation } from '../rig/world-turn'
import { aimEyes } from './aim-eyes'

/** Where the eyes look on the picture, -1..1: to the viewer's right and up. */
export interface EyeGaze {
  readonly x: number
  readonly y: number
}

/** Her head's widest aim, radians. */
export const REACH = Object.freeze({ yaw: 0.55, pitch: 0.35 })
/** The head's aim for a full gaze without a target, radians. */
const GAZE = Object.freeze({ yaw: 0.46, pitch: 0.28 })
/** Her head is no higher while she lies, by how high it is at rest. */
const LYING = 0.5
/** From here on a lid is shut. */
const SHUT = 0.8
/** Farther off her front is what she has to look round at, radians. */
const ROUND = 1
/** Of what lies off her front, how much the head takes over when she doesn't mind the viewer. */
const CASUAL = 0.65
/** How much of the head's turn the eyes give back while it settles. */
const SETTLING = 0.6
/** The eyes' full turn when they follow a target by face shapes, radians. */
const EYE_REACH = 0.5

/** Time constants, ms. The eyes are there at once and the head follows. */
export const EASE = Object.freeze({ yaw: 180, pitch: 210, roll: 140, reduced: 1 })

/** How much of the head's turn the neck makes. */
export const NECK_SHARE = 0.4
const EYE_TURN = Object.freeze({ yaw: 0.18, pitch: 0.12 }) // radians for a full gaze by eye bones
const LEAN = 0.06 // radians
const SWAY = 0.05 // radians
const BREATH = Object.freeze({ one: 0.0025, deepest: 2, pitch: 0.006 })

/** Her head's turn towards what she looks at, radians. */
export interface Aim {
  readonly yaw: number
  readonly pitch: number
}

const AHEAD: Aim = Object.freeze({ yaw: 0, pitch: 0 })
const STRAIGHT: EyeGaze = Object.freeze({ x: 0, y: 0 })

const turn = new Euler(0, 0, 0, 'YXZ')
const rotation = new Quaternion()
const front = new Vector3()
const direction = new Vector3()
const aimPoint = new Vector3()
const sideways = new Vector3()

/**
 * Turns chest, neck, head and eyes for this frame, each on top of what the body's pose gives it.
 * Answers where the eyes look, for rigs whose eyes move by face shapes. `elapsed` in ms.
 * World matrices are the frame's to refresh.
 */
export function poseHead(
  avatar: Avatar3D,
  now: number,
  elapsed: number,
  state: FrameState,
  target: Vector3 | null,
  eyeOffset: EyeGaze,
): EyeGaze {
  const { bones, smooth, headAttachments: hair } = avatar
  const locked = hasHelmet(avatar)
  const idle = state.reduce || state.bodyMotion === false || locked || avatar.options?.heldProp() ? 0 : 1
  if (state.cameraFocus || hair) measureUnturned(avatar)

  const gaze = { x: limit(state.gaze?.x, 1), y: limit(state.gaze?.y, 1) }
  const toTarget = target && offsetTo(avatar, target, state.cameraFocus === true)
  const offset = toTarget && restsHead(avatar, state, toTarget) ? AHEAD : toTarget
  smooth.focus = state.cameraFocus && !locked && offset !== AHEAD ? target : null
  turnHead(avatar, now, elapsed, state, { gaze, offset, locked, idle })
  bendChest(avatar, now, state, idle)

  const eyes = bones.head ? eyesWithHead(smooth, gaze, offset, state.look) : gaze
  // Eyes that look by face shapes are turned too: straight again, after the target of a frame before.
  const byShapes = avatar.channels.has('eyeLookOutLeft')
  turn.set(byShapes ? 0 : -eyes.y * EYE_TURN.pitch, byShapes ? 0 : eyes.x * EYE_TURN.yaw, 0)
  for (const eye of [bones.eye.l, bones.eye.r]) if (eye) avatar.applyWorldRotation(eye, turn)
  if (hair) {
    avatar.model?.updateMatrixWorld(true)
    hair.apply()
  }
  if (target) aimEyes(avatar, strayed(avatar, target, eyeOffset, state.look))
  return eyes
}

/**
 * A pose that she will be in, with her head turned towards whoever she looks at, which is no part of the pose; and where
 * its aim will be by then, `elapsed` ms after it was `from`. Over a somersault her head turns from one side to the other
 * to keep the viewer in sight.
 */
export function headAhead(
  avatar: Avatar3D,
  frames: Frames,
  from: Aim,
  elapsed: number,
): { aim: Aim; frames: Frames } {
  const place = headPlaceIn(avatar, frames)
  if (!place) return { aim: from, frames }
  const { bones, smooth, options } = avatar
  const stands = new Quaternion().setFromRotationMatrix(place)
  const aim = aimAhead(avatar, place, from, elapsed)
  const { headYaw, headPitch, headRoll, gazeYaw, gazePitch } = smooth
  turn.set(
    (smooth.pitchSign ?? 1) * (headPitch - gazePitch + aim.pitch),
    headYaw - gazeYaw + aim.yaw,
    headRoll,
  )
  rotation.setFromEuler(turn).multiply(stands).premultiply(stands.invert())
  const records = options!.bones
  const turned = frames.map((frame, i) =>
    records[i].node === bones.head
      ? parts(new Matrix4().makeRotationFromQuaternion(rotation).premultiply(frame.m))
      : frame,
  )
  return { aim, frames: turned }
}

/** `head` is where it will be in her model's space, and is used up. */
function aimAhead(avatar: Avatar3D, head: Matrix4, from: Aim, elapsed: number): Aim {
  const { smooth, headReferencePoint, headForward, model } = avatar
  if (!smooth.focus || !headReferencePoint || !headForward || !model) return from
  head.premultiply(model.matrixWorld)
  front.copy(headForward).transformDirection(head)
  direction.subVectors(smooth.focus, aimPoint.copy(headReferencePoint).applyMatrix4(head))
  const wanted = reachable(between(front, direction), 1)
  return {
    yaw: approach(from.yaw, wanted.yaw, elapsed, EASE.yaw),
    pitch: approach(from.pitch, wanted.pitch, elapsed, EASE.pitch),
  }
}

/** Where her head is in a pose, in her model's space. */
function headPlaceIn({ bones, options }: Avatar3D, frames: Frames): Matrix4 | null {
  const records = options!.bones
  const head = records.findIndex(({ node }) => node === bones.head)
  return head < 0 ? null : modelMatrix(records, frames, head)
}

/**
 * Whether she lies and leaves her head where it is. Asleep it would turn after whoever walks round her, and looking back
 * over her shoulder she would lie on her hair.
 */
function restsHead(
  { headCenter, restHeadCenter }: Avatar3D,
  { expression }: FrameState,
  { yaw }: Aim,
): boolean {
  if (!headCenter || !restHeadCenter || headCenter.y > LYING * restHeadCenter.y) return false
  const { eyeBlinkLeft = 0, eyeBlinkRight = 0 } = expression?.channels ?? {}
  return Math.abs(yaw) > ROUND || Math.min(eyeBlinkLeft, eyeBlinkRight) > SHUT
}

function hasHelmet({ options }: Avatar3D): boolean {
  return options?.outfitFor(options.selection)?.headClearance === 'helmet'
}

/**
 * Takes last frame's turns off again. Measured on a head that is already turned, an aim
 * would correct itself for ever and swing.
 */
function measureUnturned(avatar: Avatar3D): void {
  const { bones, headReferencePoint, headAttachments, model } = avatar
  takeTurnsOff(avatar)
  // Bringing every bone up to date is dear, and only hung hair needs it: the head sees to itself.
  if (headAttachments) model?.updateMatrixWorld(true)
  if (headReferencePoint && bones.head) {
    avatar.headCenter = bones.head.localToWorld((avatar.headCenter ?? new Vector3()).copy(headReferencePoint))
  }
  headAttachments?.capture()
}

/** How far a target lies off her front: yaw to her left, pitch down. Radians, however far. */
function offsetTo(avatar: Avatar3D, target: Vector3, cameraFocus: boolean): Aim {
  const { headCenter, headForward, bones } = avatar
  if (!headCenter) return AHEAD
  const byHead = cameraFocus && headForward && bones.head
  if (byHead) front.copy(headForward).applyQuaternion(worldRotation(bones.head!, rotation))
  else front.set(0, 0, 1).applyQuaternion(herRotation(avatar, rotation))
  direction.subVectors(target, headCenter)
  const { yaw, pitch } = between(front, direction)
  return { yaw, pitch: byHead ? pitch : downward(direction) }
}

const between = (from: Vector3, to: Vector3): Aim => ({
  yaw: MathUtils.euclideanModulo(heading(to) - heading(from) + Math.PI, 2 * Math.PI) - Math.PI,
  pitch: downward(to) - downward(from),
})

const heading = ({ x, z }: Vector3): number => Math.atan2(x, z)
const downward = ({ x, y, z }: Vector3): number => Math.atan2(-y, Math.hypot(x, z))

interface HeadTurn {
  readonly gaze: EyeGaze
  readonly offset: Aim | null
  readonly locked: boolean
  readonly idle: number
}

function turnHead(
  avatar: Avatar3D,
  now: number,
  elapsed: number,
  state: FrameState,
  { gaze, offset, locked, idle }: HeadTurn,
): void {
  const { bones, smooth } = avatar
  // A target's pitch counts downwards, a gaze on the picture upwards.
  const sign = offset ? 1 : -1
  if (smooth.pitchSign && smooth.pitchSign !== sign) smooth.gazePitch = -smooth.gazePitch
  smooth.pitchSign = sign

  const tau = (usual: number): number => (state.reduce ? EASE.reduced : usual)
  const wanted = offset ? reachable(offset, state.cameraFocus ? 1 : CASUAL) : gazeAim(gaze)
  const asked = locked ? undefined : state.head
  if (locked) {
    smooth.gazeYaw = 0
    smooth.gazePitch = 0
    smooth.headRoll = 0
  } else {
    smooth.gazeYaw = approach(smooth.gazeYaw, wanted.yaw, elapsed, tau(EASE.yaw))
    smooth.gazePitch = approach(smooth.gazePitch, wanted.pitch, elapsed, tau(EASE.pitch))
  }

  // Slow waves whose periods never meet: she is alive, and nobody can tell a rhythm.
  const t = now / 1000
  const drift = {
    yaw: idle * (0.012 * Math.sin(0.37 * t) + 0.01 * Math.sin(0.11 * t)),
    // The same way whichever way a pitch counts: a target that comes or goes moves nothing.
    pitch: sign * idle * 0.008 * Math.sin(0.29 * t + 1.3),
    roll: idle * 0.006 * Math.sin(0.19 * t + 0.7),
  }
  smooth.headYaw = smooth.gazeYaw + drift.yaw + (asked?.yaw ?? 0)
  smooth.headPitch = smooth.gazePitch + drift.pitch + (asked?.pitch ?? 0)
  smooth.headRoll = approach(smooth.headRoll, drift.roll + (asked?.roll ?? 0), elapsed, tau(EASE.roll))

  const share = (bone: Object3D, part: number): void => {
    turn.set(sign * smooth.headPitch * part, smooth.headYaw * part, smooth.headRoll * part)
    avatar.applyWorldRotation(bone, turn)
  }
  if (bones.neck) share(bones.neck, NECK_SHARE)
  // In a flattened rig the neck doesn't carry the head, which then turns all the way by itself.
  if (bones.head) share(bones.head, isAncestor(bones.neck, bones.head) ? 1 - NECK_SHARE : 1)
}

const gazeAim = ({ x, y }: EyeGaze): Aim => ({ yaw: x * GAZE.yaw, pitch: y * GAZE.pitch })

const reachable = ({ yaw, pitch }: Aim, gain: number): Aim => ({
  yaw: limit(yaw * gain, REACH.yaw),
  pitch: limit(pitch * gain, REACH.pitch),
})

function isAncestor(bone: Object3D | null, of: Object3D): boolean {
  for (let node = of.parent; node; node = node.parent) if (node === bone) return true
  return false
}

function bendChest(avatar: Avatar3D, now: number, { breathe, torso }: FrameState, idle: number): void {
  const { chest } = avatar.bones
  if (!chest) return
  const breath = limit(((breathe || 1) - 1) / BREATH.one, BREATH.deepest)
  const lean = limit(torso?.lean, LEAN)
  const sway = limit(torso?.sway, SWAY)
  const drift = idle * 0.006 * Math.sin((0.23 * now) / 1000)
  turn.set(lean - breath * BREATH.pitch * idle, drift + sway / 2, -sway)
  avatar.applyWorldRotation(chest, turn)
}

/**
 * The eyes lead and settle back as the head arrives. At a target they keep what the head has not turned yet, and stay
 * there whatever else turns it.
 */
function eyesWithHead(
  head: Avatar3D['smooth'],
  gaze: EyeGaze,
  offset: Aim | null,
  look: EyeGaze = STRAIGHT,
): EyeGaze {
  if (offset) {
    return {
      x: limit((offset.yaw - head.headYaw + look.x) / EYE_REACH, 1),
      y: limit((head.headPitch - offset.pitch + look.y) / EYE_REACH, 1),
    }
  }
  return {
    x: limit(gaze.x - (SETTLING * head.gazeYaw) / GAZE.yaw, 1),
    y: limit(gaze.y - (SETTLING * head.gazePitch) / GAZE.pitch, 1),
  }
}

/** The target moved by her small eye movements, and by where she looks aside, along the camera's right and up. */
function strayed(
  { camera, headCenter }: Avatar3D,
  target: Vector3,
  { x, y }: EyeGaze,
  look: EyeGaze = STRAIGHT,
): Vector3 {
  const distance = headCenter ? target.distanceTo(headCenter) : 0
  sideways.setFromMatrixColumn(camera.matrixWorld, 0)
  aimPoint.copy(target).addScaledVector(sideways, distance * (x + look.x))
  sideways.setFromMatrixColumn(camera.matrixWorld, 1)
  return aimPoint.addScaledVector(sideways, distance * (y + look.y))
}

const limit = (value = 0, most: number): number => MathUtils.clamp(value || 0, -most, most)
