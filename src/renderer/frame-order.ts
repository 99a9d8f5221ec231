import type { TalkOutput } from '../talk/gestures/talking-trunk'
import type { Avatar3D } from './avatar3d'
import { draw } from './draw'
import { faceStage } from './face/face-stage'
import type { FrameState } from './frame-state'
import { noteHands } from './hand-notes'
import { keepSound } from './rig/sound-bones'
import type { ViewRect } from './view/camera'
import { contentView } from './view/content-fit'
import { aimOf } from './view/frame-aim'

/** Milliseconds that the last drawn frame spent in each phase; `layers` holds the seven after it. */
export interface RenderPhases {
  layers: number
  layerMotion: number
  layerClear: number
  layerPre: number
  layerTalk: number
  layerHands: number
  layerGuards: number
  layerView: number
  face: number
  extras: number
  draw: number
}

/** A body step that ran ahead of its frame. */
export interface PreparedMotionFrame {
  readonly now: number
  readonly reduce: boolean
  /** Her body's pace said how: it may have been spared this one. Pictures of her have none. */
  readonly isPaced?: boolean
}

const STILL: FrameState = Object.freeze({ reduce: false, gaze: Object.freeze({ x: 0, y: 0 }) })
/** Her height on screen in pixels when nobody has said it yet. */
const USUAL_HEIGHT = 1200

/**
 * Draws one frame: every layer in its order, each on top of what the body's step wrote.
 * Nothing is drawn, and the last picture stays, until she and what she wears are there.
 */
export function render(
  avatar: Avatar3D,
  now: number,
  asked: FrameState = STILL,
  part: ViewRect | null = null,
): HTMLCanvasElement {
  if (avatar.disposed || !avatar.model) return avatar.canvas
  if (part?.projectedHeight && !part.snapshot) avatar.projectedHeight = part.projectedHeight
  if (!isResident(avatar, asked, part)) return avatar.canvas
  const { pace, poseDirector: director, performerRig: performer } = avatar
  const reduce = asked.reduce === true
  startClock(avatar)

  avatar.headAttachments?.restore()
  if (performer) return perform(avatar, performer, now)
  const isPaced = isPrepared(avatar, now, reduce) && avatar.preparedMotionFrame?.isPaced === true
  if (!isPrepared(avatar, now, reduce)) stepBody(avatar, now, reduce)
  avatar.preparedMotionFrame = null
  lap(avatar, 'layerMotion')

  const posed = director?.renderState(asked, now) ?? asked
  const rests = isPaced && pace.rests(now)
  let talking: TalkOutput | null
  if (isPaced) {
    if (!rests) pace.take(now, shapeBody(avatar, now, posed))
    talking = pace.show(now)
  } else {
    pace.forget()
    talking = shapeBody(avatar, now, posed)
  }
  keepSound(avatar)
  lap(avatar, 'layerGuards')

  const state = aimOf(avatar, posed, talking)
  if (avatar.cameraApproach) avatar.camera = avatar.cameraApproach.camera
  const view = part ?? contentView(avatar, state, now)
  avatar.applyView(view)
  lap(avatar, 'layerView')
  closeLayers(avatar)

  faceStage(avatar, now, state, view)
  keepSound(avatar)
  avatar.scene.updateMatrixWorld()
  lap(avatar, 'face')

  avatar.clearance?.update(now)
  // So soft that nobody sees it a frame late.
  if (!rests) avatar.floorShade?.follow(avatar.clearance)
  avatar.hangingHair?.update(now)
  avatar.hairContact?.update(now)
  avatar.appearance?.portrait?.beforeRender()
  avatar.volumeSkin?.beforeRender()
  avatar.hipCorrective?.beforeRender()
  avatar.armShape?.beforeRender()
  avatar.clothOcclusion?.beforeRender()
  lap(avatar, 'extras')

  draw(avatar)
  pace.putBack()
  lap(avatar, 'draw')
  return avatar.canvas
}

/** All that shapes her body after its step, each layer on top of the one before. Gives what her talk asks of her head. */
function shapeBody(avatar: Avatar3D, now: number, posed: FrameState): TalkOutput | null {
  const { handLayer: hands, talkLayer: talk, poseDirector: director } = avatar
  const reduce = posed.reduce === true
  hands?.restore()
  noteHands(avatar, 'M')
  if (!talk?.untouched(now)) avatar.clearance?.hands(now)
  director?.enforceClearance(now)
  noteHands(avatar, 'P')
  lap(avatar, 'layerClear')

  hands?.preGuards(now)
  noteHands(avatar, 'A')
  lap(avatar, 'layerPre')

  const talking = talk?.apply(now, posed) ?? null
  noteHands(avatar, 'B')
  lap(avatar, 'layerTalk')

  hands?.apply(now, reduce)
  noteHands(avatar, 'C')
  lap(avatar, 'layerHands')

  if (hands?.enabled) {
    if (hands.leave) avatar.inertia?.reset()
    else avatar.inertia?.apply(now)
    hands.guards(now)
  }
  return talking
}

/** Steps the body ahead of its frame, so that moods and faces see it; the frame then doesn't step it again. */
export function prepareMotionFrame(avatar: Avatar3D, now: number, reduce = false, isPaced = false): void {
  if (isPaced && avatar.pace.rests(now)) avatar.root.updateMatrixWorld()
  else stepBody(avatar, now, reduce)
  avatar.preparedMotionFrame = { now, reduce, isPaced }
}

function stepBody({ options }: Avatar3D, now: number, reduce: boolean): void {
  options?.update(now, reduce)
  options?.applyHeldProp()
}

function isPrepared({ preparedMotionFrame: ready }: Avatar3D, now: number, reduce: boolean): boolean {
  return ready?.now === now && ready.reduce === reduce
}

/** Asks for the textures and meshes of this frame without waiting, and tells whether she can be drawn. */
function isResident(avatar: Avatar3D, state: FrameState, view: ViewRect | null): boolean {
  const { resources, performerRig, performerRenderBudget: budget } = avatar
  if (!resources) return true
  const height = view?.projectedHeight ?? state.projectedHeight ?? avatar.projectedHeight ?? USUAL_HEIGHT
  const wanted =
    performerRig && budget
      ? resources.update(budget.textures, budget.texturePixels)
      : resources.update(avatar.options?.selection.performance ?? 'balanced', height)
  // The layer keeps its own error and tries again.
  wanted.catch(ignore)
  return resources.ready
}

const ignore = (): void => {}

function perform(avatar: Avatar3D, performer: { update(now: number): void }, now: number): HTMLCanvasElement {
  performer.update(now)
  avatar.renderer.render(avatar.scene, avatar.camera)
  return avatar.canvas
}

/** The running frame's clock readings: frames never nest. */
const clock = { started: 0, lapped: 0 }

function startClock(avatar: Avatar3D): void {
  avatar.renderPhases ??= {
    layers: 0,
    layerMotion: 0,
    layerClear: 0,
    layerPre: 0,
    layerTalk: 0,
    layerHands: 0,
    layerGuards: 0,
    layerView: 0,
    face: 0,
    extras: 0,
    draw: 0,
  }
  clock.started = performance.now()
  clock.lapped = clock.started
}

function lap(avatar: Avatar3D, phase: keyof RenderPhases): void {
  const now = performance.now()
  avatar.renderPhases![phase] = now - clock.lapped
  clock.lapped = now
}

function closeLayers(avatar: Avatar3D): void {
  avatar.renderPhases!.layers = clock.lapped - clock.started
}
