import { MathUtils } from 'three'
import { perSide, SIDES } from '../../skeleton/sides'
import type { FootReading } from './foot-reading'
import type { FootState } from './foot-state'
import type { Footing, FootingOptions } from './footing'
import { type FootHeights, overNatural } from './measures'
import { FOOTING } from './tuning'

/** Metres, scaled. */
const LIMITS = Object.freeze({
  /** A foot that is being lifted is off the floor from here on. */
  off: 0.008,
  /** Heel or ball is off the floor when it is so much higher than the other. */
  rolled: 0.001,
})
/** A foot falls from this share of the speed at which one rises. */
const FALL = 1 / 4

/**
 * Finds which of the source's feet stand on the floor, and on what. `dt` is in seconds. A source that
 * floats moves up and down as a whole, so its feet are measured against the lower one.
 */
export function readContact(footing: Footing, { float, key }: FootingOptions, dt: number): void {
  const { feet, natural } = footing
  // Only a clip may have a floor of its own.
  const over = perSide((side) =>
    float || !key.startsWith('clip:') ? overNatural(natural, side, feet[side].src) : overLowest(feet[side]),
  )
  const lowest = perSide((side) => {
    const { heel, ball, edge } = overNatural(natural, side, feet[side].src)
    return Math.min(heel, ball, edge)
  })
  const floated = float ? Math.min(over.l.heel, over.l.ball, over.r.heel, over.r.ball) : 0
  // Under a kneeling leg a foot lies lower than any stands.
  const base = Math.max(0, Math.min(lowest.l, lowest.r))
  for (const side of SIDES) {
    const { heel, ball, edge } = over[side]
    const heights = { heel: heel - floated, ball: ball - floated, edge: edge - floated }
    feet[side].above = Math.max(0, lowest[side] - base)
    readFoot(footing.unit, feet[side], heights, floated, dt)
  }
}

/** A clip's own floor is known under heel and ball only. */
function overLowest({ src, lowA, lowB }: FootState): FootHeights {
  const heel = src.y - lowA
  const ball = src.ball ? src.ball.y - lowB : heel
  return { heel, ball, edge: Math.min(heel, ball) }
}

function readFoot(
  unit: number,
  foot: FootState,
  { heel, ball, edge }: FootHeights,
  floated: number,
  dt: number,
): void {
  const { src, prevSrc, prevY } = foot
  // Without what set the source on the floor, which is no movement of the foot.
  const y = Math.min(src.y, src.ball?.y ?? src.y) - floated - foot.dy
  const speed = dt > 0 && prevY !== null ? (y - prevY) / dt : 0
  const rising = speed > FOOTING.RISE * unit
  foot.falling = speed < -FOOTING.RISE * FALL * unit
  foot.up = Math.min(heel, ball, edge)
  if (foot.up > FOOTING.CONTACT * unit || (rising && foot.up > LIMITS.off * unit)) foot.on = false
  else if (foot.up < (FOOTING.CONTACT / 2) * unit && !rising) foot.on = true

  if (!src.ball) foot.kind = 'heel'
  else if (heel > ball + LIMITS.rolled * unit) foot.kind = 'ball'
  else if (ball > heel + LIMITS.rolled * unit) foot.kind = 'heel'
  foot.prevY = y
  foot.speed = dt > 0 ? Math.hypot(src.x - prevSrc.x, src.y - prevSrc.y, src.z - prevSrc.z) / dt : 0
}

/**
 * Takes this frame's reading of a foot, `dy` metres above the source's own. A source may stand on a floor of its
 * own, but not far from hers: what it has higher is in the air, what it has lower is on its way through.
 */
export function takeReading(
  { natural, unit, keyChanged }: Footing,
  foot: FootState,
  src: FootReading,
  dy: number,
): void {
  const stands = natural.feet[foot.side]
  const ball = src.ball?.y ?? src.y
  const off = FOOTING.CONTACT * unit
  const floorOf = (low: number, now: number, hers: number) =>
    MathUtils.clamp(keyChanged ? now : Math.min(low, now), hers - off, hers + off)
  foot.lowA = floorOf(foot.lowA, src.y, stands.y)
  foot.lowB = floorOf(foot.lowB, ball, stands.ball?.y ?? stands.y)
  foot.prevSrc = foot.src
  foot.src = src
  foot.dy = dy
  foot.lift = Math.max(0, -dy)
}
