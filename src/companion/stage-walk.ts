import { clamp } from '../skeleton/easing'
import { isSpatialAction } from './avatar-intent'
import type { CompanionController } from './avatar3d-companion'
import { angleBetween, turnTowards } from './heading'
import { stageDestinations } from './stage-destinations'

/** A place on her stage: from the left margin to the right one, and from the far end to the near one, 0..1. */
export interface StagePlace {
  readonly x: number
  readonly y: number
}

/** A place that she walks to. */
export interface Destination extends StagePlace {
  /** Reached once she is that large (1) or that small (-1), wherever she is by then. */
  readonly size?: 1 | -1
  /** The way back out of a close-up, which she never cuts short. */
  readonly home?: boolean
}

/** Where she stands, where the pointer is, and what she may walk on: screen pixels or any other unit. */
export interface WalkOptions {
  readonly cursorX?: number
  readonly cursorY?: number
  readonly anchorX?: number
  readonly anchorY?: number
  readonly minX?: number
  readonly maxX?: number
  readonly minY?: number
  readonly maxY?: number
  /** Hers, in the same unit. */
  readonly height?: number
  readonly blocked?: boolean
  /** Motion is reduced. */
  readonly reduce?: boolean
  /** The pointer is known. */
  readonly seen?: boolean
  /** The point of the floor under a point of the area. */
  worldPoint?(x: number, y: number): { readonly x: number; readonly z: number }
  /** How fast her stride carries her, floor units a second; 0 goes by her height. */
  readonly strideSpeed?: number
  /** Her heading is a direction of travel, and somebody else turns her body: it changes at once. */
  readonly projected?: boolean
  readonly stopRadius?: number
}

export interface WalkStep {
  /** This frame's travel. */
  readonly dx: number
  readonly dy: number
  readonly walking: boolean
  /** Her heading, radians: 0 comes down the area, a positive one goes to its left. */
  readonly yaw: number
  /** The speed of her walk clip that fits. */
  readonly gaitRate: number
  readonly arrived: boolean
}

/** Turning rates, radians a second: while she walks, and on the spot, where steps carry her round. */
export const TURN = Object.freeze({ walk: 2.8, spot: 1.6 })
export const LONGEST_STEP = 0.05 // seconds: a stall doesn't throw her across the screen
/** Time constant of her speed, seconds. */
export const PACE_EASE = 0.16

const MANUAL = 3000 // ms that she stays where the user has put her
const SET_OFF = 14 // units beyond the stop radius before she follows again
const BRAKING = 2.5 // of the distance left, a second
const WIDEST_TURN = Math.PI / 4 // she goes no further while more of the turn is left
const ROUTES = 8 // candidates for where to stroll next
const REST = Object.freeze({ walk: 750, run: 200 }) // ms between strolls

/** Starts what an action asks for and ends everything else. */
export function commandWalk(her: CompanionController, action: string): void {
  her.pendingReaction = null
  if (action === 'stay') her.reactions = false
  her.come = action === 'come'
  her.cameraFocus = action === 'closer'
  her.follow = action === 'follow'
  her.roam = action === 'walk-around' || action === 'run-around' ? action : null
  her.route = null
  her.routePauseUntil = 0
  her.destination = Object.hasOwn(stageDestinations, action) ? { ...stageDestinations[action] } : null
  halt(her)
  if (isSpatialAction(action)) her.pauseUntil = 0
}

/** The user moves her by hand. She goes on following and coming afterwards, but not strolling. */
export function pauseWalk(her: CompanionController, now: number): void {
  her.pauseUntil = now + MANUAL
  her.cameraFocus = false
  her.pendingReaction = null
  her.roam = null
  her.route = null
  her.destination = null
  halt(her)
}

export function halt(her: CompanionController): void {
  her.walking = false
  her.speed = 0
  her.velocityX = 0
  her.velocityY = 0
}

/** Moves her on towards her goal. `now` is page time, ms. */
export function stepWalk(her: CompanionController, now: number, options: WalkOptions): WalkStep {
  const {
    anchorX = 0,
    anchorY = 0,
    height = 500,
    strideSpeed = 0,
    projected = false,
    stopRadius = 4,
  } = options
  const dt = her.at ? clamp((now - her.at) / 1000, 0, LONGEST_STEP) : 0
  her.at = now
  const goal = goalOf(her, now, options)
  const offsetX = goal.x - anchorX
  const offsetY = goal.y - anchorY
  const distance = Math.hypot(offsetX, offsetY)
  const active = goal.active && Number.isFinite(distance + height)
  const radius = her.destination ? stopRadius : clamp(0.06 * height, 18, 40)
  const slack = her.walking || her.destination ? 0 : SET_OFF
  her.walking = active && distance > radius + slack

  const from = options.worldPoint?.(anchorX, anchorY) ?? { x: anchorX, z: anchorY }
  const to = options.worldPoint?.(goal.x, goal.y) ?? { x: goal.x, z: goal.y }
  const heading = her.walking ? Math.atan2(from.x - to.x, to.z - from.z) : 0
  her.yaw = turnTowards(her.yaw, heading, projected ? Math.PI : TURN.walk * dt)
  const turnLeft = angleBetween(her.yaw, heading)

  if (her.walking && turnLeft <= WIDEST_TURN) {
    const left = Math.hypot(to.x - from.x, to.z - from.z) * Math.max(0, 1 - radius / distance)
    const wanted = Math.min(strideSpeed || cruise(her, height), BRAKING * left) * (1 - turnLeft / WIDEST_TURN)
    her.speed += (wanted - her.speed) * (1 - Math.exp(-dt / PACE_EASE))
  } else her.speed = 0
  her.velocityX = -Math.sin(her.yaw) * her.speed
  her.velocityY = Math.cos(her.yaw) * her.speed

  const arrived = active && !her.walking
  if (arrived) arrive(her, now)
  return {
    dx: her.velocityX * dt,
    dy: her.velocityY * dt,
    walking: her.walking,
    yaw: her.yaw,
    gaitRate: strideSpeed ? her.speed / strideSpeed : 1,
    arrived,
  }
}

/** Where she is going, within the area; not active while she must or may stay. */
function goalOf(
  her: CompanionController,
  now: number,
  options: WalkOptions,
): { x: number; y: number; active: boolean } {
  const { cursorX = 0, cursorY = 0, blocked = false, reduce = false, seen = true } = options
  const { minX = -Infinity, maxX = Infinity, minY = -Infinity, maxY = Infinity } = options
  const bounded = Number.isFinite(maxX - minX + maxY - minY) && minX <= maxX && minY <= maxY
  if (her.roam && bounded) her.route ??= nextRoute(her, options as Required<WalkOptions>)
  const place = bounded ? (her.destination ?? her.route) : null
  const x = place ? minX + place.x * (maxX - minX) : clamp(cursorX, minX, maxX)
  const y = place ? minY + place.y * (maxY - minY) : clamp(cursorY, minY, maxY)
  const resting = her.roam !== null && now < her.routePauseUntil
  const wanted = place !== null || ((her.follow || her.come) && seen)
  return { x, y, active: wanted && !blocked && !reduce && !resting && now >= her.pauseUntil }
}

/** The farthest of a few points, so that a stroll takes her somewhere. */
function nextRoute(
  { random }: CompanionController,
  {
    minX,
    maxX,
    minY,
    maxY,
    anchorX = 0,
    anchorY = 0,
  }: WalkOptions & Record<'minX' | 'maxX' | 'minY' | 'maxY', number>,
): StagePlace {
  const away = ({ x, y }: StagePlace) =>
    Math.hypot(minX + x * (maxX - minX) - anchorX, minY + y * (maxY - minY) - anchorY)
  const anywhere = () => ({ x: 0.06 + 0.88 * random(), y: 0.06 + 0.88 * random() })
  return Array.from({ length: ROUTES }, anywhere).reduce((a, b) => (away(b) > away(a) ? b : a))
}

const cruise = ({ roam }: CompanionController, height: number): number =>
  roam === 'run-around' ? clamp(0.7 * height, 80, 340) : clamp(0.28 * height, 40, 190)

function arrive(her: CompanionController, now: number): void {
  her.come = false
  her.destination = null
  if (!her.route) return
  her.route = null
  her.routePauseUntil = now + (her.roam === 'run-around' ? REST.run : REST.walk)
}
