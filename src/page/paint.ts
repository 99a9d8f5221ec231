import { standsNaturally } from '../options/artist-gate'
import { glanceOf, idleBesideLook } from '../options/look-expression'
import type { Avatar3D } from '../renderer/avatar3d'
import { fainter } from '../renderer/face/felt-expressions'
import { gestureRate } from '../renderer/face/gesture-rate'
import { parseIdleFace } from '../renderer/face/idle-face'
import type { FrameState, WorldPoint } from '../renderer/frame-state'
import { breathing } from '../stage/breath'
import { frameExpression, strongestMood } from '../stage/frame-face'
import type { Tick } from '../stage/frame-loop'
import { hasClip, isMoving } from '../stage/her-moves'
import type { FrameSignals } from '../stage/pacing'
import { post } from './bridge'
import type { Page } from './page'

const FEET_STAND = Object.freeze({ mode: 'stand' as const })
/** Her body has gone on while nobody saw her, and her feet are where it has them. */
const FEET_ANEW = Object.freeze({ mode: 'free' as const })
const AHEAD = Object.freeze({ x: 0, y: 0 })
/** So far ahead a gesture's pace is told, ms: it hardly changes from one frame to the next. */
const SOON = 60

/** What she is busy with now; picks how often she is drawn. */
export function signals(page: Page, now: number): FrameSignals {
  const avatar = page.avatar!
  const { attention } = avatar
  return {
    interacting: page.view.interacting(now),
    talking: avatar.talkLayer?.animating(now) ?? false,
    speaking: page.voiceNow.speaking || page.voice.queued(now),
    moving: isMoving(avatar, now) || page.view.following(),
    face: page.feels || attention.blinking(now) || page.shiftedWeight.moving(now),
    call: page.call.on,
    gesture: page.idleFace.active ? page.gestureRate : 0,
    slow: page.seenMotion.isSlow,
  }
}

/** Draws one frame: her body first, then her moods and faces, then the picture. */
export function paint(page: Page, now: number, tick: Tick): void {
  const avatar = page.avatar!
  const { reduce } = page
  const begun = performance.now()
  // At rest the last frame is long ago: her head would turn by all of that time at once.
  if (tick.asked && avatar.lastFrameAt) avatar.lastFrameAt = Math.max(avatar.lastFrameAt, now - tick.vsync)
  if (avatar.options) avatar.options.feet = page.unseen ? FEET_ANEW : FEET_STAND
  page.unseen = false
  avatar.onDarkStage = page.dark
  avatar.pace.isSlow = page.seenMotion.isSlow
  avatar.prepareMotionFrame(now, reduce, true)
  page.moods.direct(now, reduce)
  const posed = performance.now()

  const state = stateOf(page, avatar, now, reduce)
  const busy = signals(page, now)
  const moving = busy.moving || busy.talking || busy.interacting
  const view = page.view.choose(now, isMoving(avatar, now) || busy.talking)
  page.lastFrameState = view?.projectedHeight ? { ...state, projectedHeight: view.projectedHeight } : state
  const ready = performance.now()

  const { info } = avatar.renderer
  const before = info.render.frame
  try {
    avatar.render(now, page.lastFrameState, view)
  } finally {
    page.view.finish(info.render.frame !== before)
  }
  const done = performance.now()
  if (info.render.frame === before) return

  page.seenMotion.see(avatar, now, innerWidth, innerHeight)
  page.health.painted(now, {
    moving,
    interval: Math.max(tick.vsync, 1000 / tick.fps),
    work: done - begun,
    render: done - ready,
    size: `${avatar.width}x${avatar.height}`,
    phases: { ...avatar.renderPhases, fit: posed - begun, pre: ready - posed },
    programs: info.programs?.length ?? -1,
    textures: info.memory.textures,
  })
  page.frameCount?.drawn(now, page.voiceNow, tick.fps, tick.busy)
  if (!page.hasShown) reveal(page, avatar)
}

/** Her first frame is on the canvas: it fades in. */
function reveal(page: Page, avatar: Avatar3D): void {
  page.hasShown = true
  avatar.canvas.classList.add('shown')
  post('shown', {})
}

function stateOf(page: Page, avatar: Avatar3D, now: number, reduce: boolean): FrameState {
  const voice = page.voiceNow
  const { speaking } = voice
  page.moodFace.wear(page.moods.face, page.face, avatar.channels, now)
  const felt = [page.face.frame(now, speaking)]
  const { made } = page.face
  // The face that she makes isn't mixed with what she feels at the talk.
  if (page.instinct)
    felt.push(fainter(page.instinct.frame(now, speaking, reduce || page.call.working), 1 - made))
  const mood = strongestMood(felt)
  page.talkFrame.run(now, speaking, mood)

  const shows = felt.some((face) => Object.keys(face.channels).length > 0)
  // A pause between two words is no rest: the lick that she broke off for her reply would come back in it.
  const talks = speaking || page.voice.queued(now)
  const busy = reduce || talks || hasClip(avatar)
  const gesture = idleFace(page, avatar, now, busy || page.feels || shows)
  const stands = !busy && standsNaturally(avatar)
  const idle = page.shiftedWeight.follow(gesture, now, stands, page.view.showsLegs())
  const clip = avatar.motion?.expression(now, reduce, speaking) ?? {}
  const expression = frameExpression(clip, felt, mood, idle)
  return {
    ...voice,
    ...gaze(page, avatar, talks ? 1 : expression.presence),
    reduce,
    breathe: breathing(now),
    expression,
    fitContent: true,
    stableFitContent: true,
  }
}

function idleFace(page: Page, avatar: Avatar3D, now: number, quiet: boolean) {
  const block = avatar.motion?.idleFace ?? null
  if (block !== page.idleFaceBlock) {
    page.idleFaceBlock = block
    page.idleFace.configure(parseIdleFace(block), now)
  }
  const { channels } = page.idleFace.frame(now, { quiet })
  // One that breaks off is faster than itself.
  page.gestureRate = quiet
    ? Number.POSITIVE_INFINITY
    : gestureRate(avatar, channels, page.idleFace.ahead(now + SOON), SOON / 1000, innerHeight)
  return idleBesideLook(channels, avatar.options?.selection.expression)
}

/**
 * She looks at whoever watches or, while they write, down at the message below her. Her look's own face may take her eyes
 * elsewhere, as far as nothing she feels or says is `present`.
 */
function gaze(
  page: Page,
  avatar: Avatar3D,
  present: number,
): Pick<FrameState, 'gaze' | 'audienceContact' | 'cameraFocus' | 'lookTarget' | 'look'> {
  if (page.moods.mood !== 'listen') {
    const look = glanceOf(avatar.options?.selection ?? {}, present)
    return { gaze: AHEAD, audienceContact: true, look }
  }
  return { gaze: AHEAD, audienceContact: false, cameraFocus: true, lookTarget: belowCamera(avatar) }
}

function belowCamera({ camera, headCenter }: Avatar3D): WorldPoint {
  const { x, y, z } = camera.position
  return { x, y: y - 0.7 * (headCenter ? camera.position.distanceTo(headCenter) : 0), z }
}
