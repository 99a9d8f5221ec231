import { Vector3 } from 'three'
import { blinkOf } from '../../options/look-expression'
import { unit } from '../../skeleton/easing'
import type { Avatar3D } from '../avatar3d'
import type { FrameExpression, FrameState } from '../frame-state'
import type { ViewRect } from '../view/camera'
import { type FaceWeights, setChannel } from './face-channels'
import { addBrow, addMood } from './face-moods'
import { moveMouth } from './mouth'
import { moveLids } from './move-lids'
import { type EyeGaze, poseHead } from './pose-head'
import { seatEyes } from './seat-eyes'

const FIRST_STEP = 16 // ms
const LONGEST_STEP = 120 // ms
/** Her height on screen in pixels when nobody says it: large enough to show the mouth as it is. */
const LARGE = 1600

/**
 * Shapes of feelings, on any rig, that give way when her lids or her lips close. Added to a blink, a heavy lid
 * would drag the lashes down her cheek and a wide eye stay open; in a grin no "p" or "m" would close her lips.
 */
const LIDS = /^eyes?[. ]|^eye(?:wide|squint)/i
const LIPS = /^(?:mth|mouth|smile|jaw|tongue)/i

/**
 * Lids that are a mesh of their own give way to a blink whatever the rest of her face does: the smile that lifts the
 * lower one would push it through the line of a shut eye. What lies under them goes along, or it would come through.
 * What moves her whole head still takes them all along.
 */
const EYE_MESHES: ReadonlySet<string> = new Set(['eyelids', 'eyeballs', 'catchlights'])
const MOVES_LIDS = /^(?:eye(?!blink)|brow|cheek|nose|mouth|mth)/i

const weights: FaceWeights = new Map()
const audience = new Vector3()
const watched = new Vector3()

/**
 * Gives her this frame's face: speech, blinks, head and eyes, mood, the face of her look and what
 * she feels. Contributions to one channel add up to at most 1; of several channels on one morph the
 * strongest shows. Morphs that the face doesn't own are never touched.
 */
export function faceStage(avatar: Avatar3D, now: number, asked: FrameState, view: ViewRect | null): void {
  const { state, target } = withContact(avatar, asked)
  const elapsed = avatar.lastFrameAt
    ? Math.min(LONGEST_STEP, Math.max(1, now - avatar.lastFrameAt))
    : FIRST_STEP
  avatar.lastFrameAt = now
  weights.clear()

  moveMouth(avatar, weights, state, elapsed, view?.projectedHeight ?? state.projectedHeight ?? LARGE)
  const natural = avatar.attention.sample(now, { reduce: state.reduce })
  addBlink(avatar, state.blink ?? natural.blink)

  const eyes = poseHead(avatar, now, elapsed, state, target, state.eyeOffset ?? natural.eyeOffset)
  moveLids(avatar, blinkOf(weights))
  keepTalkingHandsClear(avatar)
  const { l, r } = avatar.bones.eye
  if (!(target && l && r)) addGaze(eyes)

  addBrow(weights, state.brow)
  addMood(weights, state.expression)
  addFeelings(avatar, now, state)
  write(avatar)
  seatEyes(avatar)
}

/** Whom she looks at. A viewer's eyes are at the height of her own: the camera of a full figure is below her face. */
function withContact(avatar: Avatar3D, state: FrameState): { state: FrameState; target: Vector3 | null } {
  if (!state.audienceContact && !(state.cameraFocus && !state.lookTarget)) {
    const { lookTarget } = state
    return { state, target: lookTarget ? watched.set(lookTarget.x, lookTarget.y, lookTarget.z) : null }
  }
  avatar.camera.getWorldPosition(audience)
  if (state.audienceContact && avatar.headCenter) audience.y = avatar.headCenter.y
  return { state: { ...state, cameraFocus: true, gaze: { x: 0, y: 0 } }, target: audience }
}

function addBlink({ channels }: Avatar3D, { l, r }: { readonly l: number; readonly r: number }): void {
  if (channels.has('eyeBlinkLeft') || channels.has('eyeBlinkRight')) {
    setChannel(weights, 'eyeBlinkLeft', unit(l))
    setChannel(weights, 'eyeBlinkRight', unit(r))
  } else setChannel(weights, 'blink', unit(Math.max(l, r)))
}

/** On one connected body the chest carries the shoulders too, so the hands are checked once more after it. */
function keepTalkingHandsClear({ traits, motion, handLayer, model }: Avatar3D): void {
  if (!traits.borrowedClips || !motion?.active?.talk || !handLayer) return
  model?.updateMatrixWorld(true)
  handLayer.talkClearance()
  handLayer.finalVozaWrist()
  handLayer.armJoints?.update()
}

/** The viewer's right is her own left. */
function addGaze({ x, y }: EyeGaze): void {
  setChannel(weights, 'eyeLookOutLeft', x)
  setChannel(weights, 'eyeLookInRight', x)
  setChannel(weights, 'eyeLookInLeft', -x)
  setChannel(weights, 'eyeLookOutRight', -x)
  setChannel(weights, 'eyeLookUpLeft', y)
  setChannel(weights, 'eyeLookUpRight', y)
  setChannel(weights, 'eyeLookDownLeft', -y)
  setChannel(weights, 'eyeLookDownRight', -y)
}

/** The look's own face, then what she feels: the look clears the mood channels, which some rigs feel through. */
function addFeelings(avatar: Avatar3D, now: number, state: FrameState): void {
  const { appearance, options, channels } = avatar
  const felt = feltFace(state.expression)
  const selection = options?.selection ?? {}
  const speaking = state.speaking === true
  appearance?.expression(weights, selection, speaking, now, felt)
  const lids = 1 - blinkOf(weights)
  const lips = 1 - avatar.visemeWeights.PP
  for (const [channel, weight] of Object.entries(felt.channels)) {
    if (!channels.has(channel)) continue
    const left = LIDS.test(channel) ? lids : LIPS.test(channel) ? lips : 1
    setChannel(weights, channel, unit(weight) * left)
  }
  appearance?.face?.expression(weights, selection, speaking, now, felt)
}

const feltFace = (expression?: FrameExpression): Pick<FrameExpression, 'channels' | 'presence'> => ({
  channels: expression?.channels ?? {},
  presence: unit(expression?.presence),
})

function write({ drivenMorphs, channels }: Avatar3D): void {
  // Without iterators, which leave an object behind for each of the hundreds of shapes.
  drivenMorphs.forEach((indices, { morphTargetInfluences: influences }) => {
    if (influences)
      indices.forEach((index) => {
        influences[index] = 0
      })
  })
  const open = 1 - blinkOf(weights)
  for (const [channel, value] of weights) {
    for (const { mesh, index } of channels.get(channel) ?? []) {
      const influences = mesh.morphTargetInfluences
      if (!influences) continue
      const shown = EYE_MESHES.has(mesh.name) && MOVES_LIDS.test(channel) ? value * open : value
      influences[index] = Math.max(influences[index] ?? 0, shown)
    }
  }
}
