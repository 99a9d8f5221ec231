import type { Side } from '../../skeleton/sides'
import type { PoseSpec } from '../solve/pose-spec'

/**
 * How far thumb, index, middle, ring and pinky are closed: 0 is the rig's flat hand, 1 its fist. `parted` opens a gap
 * between middle and ring finger, 1 as wide as it goes.
 */
export type FingerCurls = readonly [
  thumb: number,
  index: number,
  middle: number,
  ring: number,
  pinky: number,
  parted?: number,
]

/** The curls of each hand that a pose has any for. */
export type HandCurls = Readonly<Partial<Record<Side, FingerCurls>>>

export const FINGER_SHAPES: Readonly<Record<string, FingerCurls>> = Object.freeze({
  open: [0, 0, 0, 0, 0],
  spread: [0, 0, 0, 0, 0],
  parted: [0, 0, 0, 0, 0, 1],
  relaxed: [0.3, 0.2, 0.25, 0.3, 0.38],
  fist: [1, 1, 1, 1, 1],
  point: [0.85, 0, 1, 1, 1],
  peace: [0.9, 0, 0, 1, 1],
  thumbsUp: [0, 1, 1, 1, 1],
  rock: [0.85, 0, 1, 1, 0],
  callMe: [0, 1, 1, 1, 0],
  gun: [0, 0, 1, 1, 1],
  three: [0.9, 0, 0, 0, 1],
  four: [0.95, 0, 0, 0, 0],
  ok: [0.62, 0.62, 0.05, 0.05, 0.08],
  claw: [0.5, 0.55, 0.55, 0.55, 0.55],
  cup: [0.35, 0.4, 0.42, 0.45, 0.5],
})

/** A hand that lies on her, fingers nearly straight: as they hang they would go through her clothes. */
const RESTING: FingerCurls = [0.25, 0.2, 0.17, 0.13, 0.12]
/** Where she is broad enough for a whole hand. */
const BROAD = /^(hip|thigh|knee|shin|belly|heart|backOfHead)\b/
/** Round an arm all fingers bend alike: as they hang the little one would stand off it. */
const HOLDING: FingerCurls = [0.2, 0.17, 0.16, 0.15, 0.12]
const ARM = /^(upperArm|elbow|forearm)\b/
/** A hand that she props herself on: flat, but for fingers that reach down as far as its palm. */
export const PROPPED: FingerCurls = [0, 0.04, 0.04, 0.04, 0.03]
const GROUND = /^(floor|seat)$/
/** A hand that stands on its fingertips. */
const ON_TIPS: FingerCurls = [0.25, 0.16, 0.12, 0.15, 0.2]

/** The curls that a shape's name or five numbers stand for, or null for anything else. */
export function fingerCurls(value: unknown): FingerCurls | null {
  if (typeof value === 'string') return Object.hasOwn(FINGER_SHAPES, value) ? FINGER_SHAPES[value] : null
  if (!Array.isArray(value) || value.length !== 5 || !value.every(Number.isFinite)) return null
  const [thumb, index, middle, ring, pinky] = value.map((curl: number) => Math.min(1, Math.max(0, curl)))
  return [thumb, index, middle, ring, pinky]
}

/** The curls of each hand that a pose gives a shape, or lays on her. */
export function curlsOf({ fingers, contacts = [] }: Pick<PoseSpec, 'fingers' | 'contacts'>): HandCurls {
  const rests = (side: Side) => {
    const { on = '', style } = contacts.find(({ part, gap }) => part === `hand.${side}` && !gap) ?? {}
    if (style === 'tips') return ON_TIPS
    if (GROUND.test(on)) return PROPPED
    if (ARM.test(on)) return HOLDING
    return BROAD.test(on) ? RESTING : null
  }
  const [l, r] = [fingerCurls(fingers?.l) ?? rests('l'), fingerCurls(fingers?.r) ?? rests('r')]
  return { ...(l && { l }), ...(r && { r }) }
}
