import type { SurfaceFit, SurfaceRect } from '../renderer/view/viewport-follow'
import type { CompanionController } from './avatar3d-companion'
import { angleBetween, turnTowards } from './heading'
import {
  type Destination,
  halt,
  LONGEST_STEP,
  PACE_EASE,
  type StagePlace,
  TURN,
  type WalkStep,
} from './stage-walk'
import type { AvatarStudioStage } from './studio-stage'

export interface StageStepOptions {
  /** The pointer on the screen, pixels. */
  readonly cursorX?: number
  readonly cursorY?: number
  readonly seen?: boolean
  readonly blocked?: boolean
  readonly reduce?: boolean
  /** Metres a second that her walk clip covers at its own speed; 0 goes by her height. */
  readonly strideSpeed?: number
}

export interface StageStep extends WalkStep {
  /** She changes her place in this frame. */
  readonly moving: boolean
}

/** When she has arrived: sizes as a share, distances in pixels and in parts of her height on the floor. */
const ARRIVE = Object.freeze({ size: 0.02, px: 4, near: 0.1, behind: 0.5 })
const ENTRY_EASE = 2 // seconds of travel
const STRIDE = Object.freeze({ walk: 0.5, run: 1.25 }) // of her height a second
const MOST_RATE = 1.15 // of her stride: faster, her feet would skate
const HALVINGS = 8
const ON_COURSE = 0.035 // radians of a turn that may be left when she sets off
const STILL = 1e-7 // pixels

/**
 * One frame on the stage: she turns on the spot first, then travels no farther than her stride carries her feet
 * on the screen, at any depth.
 */
export function stepStage(
  stage: AvatarStudioStage,
  her: CompanionController,
  now: number,
  surface: SurfaceRect,
  options: StageStepOptions,
): StageStep {
  const { cursorX = 0, cursorY = 0, seen = false, blocked = false, reduce = false, strideSpeed = 0 } = options
  const dt = stage.at ? Math.min(LONGEST_STEP, Math.max(0, (now - stage.at) / 1000)) : 0
  stage.at = now
  const held = blocked || reduce || now < her.pauseUntil
  if (her.destination && !held) settle(stage, her, her.destination, surface)
  const stride = strideSpeed || stage.modelHeight * STRIDE[her.roam === 'run-around' ? 'run' : 'walk']
  const { width, height } = surface
  const from = { x: stage.x, y: stage.y }
  const start = stage.project(surface)
  const walk = stage.crownStep(
    her.step(now, {
      cursorX: cursorX - surface.x,
      cursorY: cursorY - surface.y,
      anchorX: from.x * width,
      anchorY: from.y * height,
      minX: 0,
      maxX: width,
      minY: 0,
      maxY: height,
      height: stage.drawnHeight(surface),
      worldPoint: (x, y) => stage.floorAt({ x: x / width, y: y / height }, surface),
      strideSpeed: stride,
      projected: true,
      stopRadius: her.destination?.size ? 0.25 : 4,
      ...{ seen, blocked, reduce },
    }),
  )

  const floor = stage.floorAt(from, surface)
  const placeAfter = (share: number): StagePlace =>
    stage.placeAt({ x: floor.x + share * walk.dx, z: floor.z + share * walk.dy }, surface)
  const travel = (place: StagePlace) => footTravel(stage, start, stage.project(surface, place))

  const whole = travel(placeAfter(1))
  const { groundDepth, pixelsPerUnit } = stage.projection
  const goes = walk.walking && Math.hypot(whole.x, whole.y) > STILL
  const goal = goes ? Math.atan2(-whole.x, whole.y / groundDepth) : stage.facing
  if (!held) {
    const rate = stage.travelGain > 0.5 ? TURN.walk : (stage.spotTurn ?? TURN.spot)
    stage.facingYaw = turnTowards(stage.facingYaw, goal, rate * dt)
  }
  const sets = !held && walk.walking && angleBetween(stage.facingYaw, goal) < ON_COURSE
  stage.travelGain = sets ? 1 - (1 - stage.travelGain) * Math.exp(-dt / PACE_EASE) : 0

  const { facingYaw } = stage
  const strideLength =
    pixelsPerUnit *
    start.scale *
    Math.hypot(Math.sin(facingYaw), groundDepth * Math.cos(facingYaw)) *
    stride *
    dt
  const most = MOST_RATE * strideLength
  const length = (place: StagePlace) => {
    const { x, y } = travel(place)
    return Math.hypot(x, y)
  }
  let share = stage.travelGain * Math.min(1, most / Math.max(STILL, length(placeAfter(1))))
  // Near the camera a step in depth takes her foot farther than in proportion.
  if (length(placeAfter(share)) > most) {
    let least = 0
    for (let i = 0; i < HALVINGS; i++) {
      const middle = (least + share) / 2
      if (length(placeAfter(middle)) > most) share = middle
      else least = middle
    }
    share = least
  }
  const place = share > 0 ? placeAfter(share) : from
  const travelled = length(place)
  stage.x = place.x
  stage.y = place.y
  if (walk.walking) stage.entryWeight *= Math.exp((-dt * share) / ENTRY_EASE)
  return {
    ...walk,
    dx: (place.x - from.x) * width,
    dy: (place.y - from.y) * height,
    yaw: facingYaw,
    gaitRate: strideLength > 0 ? travelled / strideLength : 0,
    moving: travelled > STILL,
  }
}

/** Ends the walk to a place when she is there, or when it lies just behind her: she wouldn't turn round for it. */
function settle(
  stage: AvatarStudioStage,
  her: CompanionController,
  destination: Destination,
  surface: SurfaceRect,
): void {
  const offsetX = (destination.x - stage.x) * surface.width
  const offsetY = (destination.y - stage.y) * surface.height
  const from = stage.floorAt(stage, surface)
  const to = stage.floorAt(destination, surface)
  const heights = Math.hypot(to.x - from.x, to.z - from.z) / stage.modelHeight
  const size = stage.size() / stage.size(destination.y)
  const there =
    destination.size === 1
      ? size >= 1 - ARRIVE.size
      : destination.size === -1
        ? size <= 1 + ARRIVE.size
        : Math.hypot(offsetX, offsetY) <= ARRIVE.px || heights <= ARRIVE.near
  const heading = Math.atan2(-offsetX, offsetY / stage.projection.groundDepth)
  const passed = !destination.home && her.walking && heights < ARRIVE.behind
  if (!there && !(passed && angleBetween(heading, stage.facingYaw) > Math.PI / 2)) return
  her.destination = null
  halt(her)
}

/** How far a change of fit carries the floor under her on the screen, pixels. */
function footTravel({ projection }: AvatarStudioStage, from: SurfaceFit, to: SurfaceFit) {
  const { x, y } = projection.ground
  return {
    x: to.x + x * to.scale - from.x - x * from.scale,
    y: to.y + y * to.scale - from.y - y * from.scale,
  }
}
