import { Vector3 } from 'three'
import { clamp, smoothstep } from '../../skeleton/easing'
import type { HandEnvelope } from '../../skin/cloth/clearance-config'

/** How much wider it acts than it was authored, and how far past its ends, metres: a hand is thicker than its bones. */
const MARGIN = Object.freeze({ around: 0.014, below: 0.038, above: 0.032 })
/** It gives way over so much at both ends, metres. */
const FADE = 0.02
/** Nearer to its axis than this share of its width no way out is better than another. */
const MIDDLE = 0.001

/** How strongly it acts at a height, 0 to 1. */
export function envelopeWeight({ bottom, top }: HandEnvelope, y: number): number {
  return smoothstep((y - bottom + MARGIN.below) / FADE) * smoothstep((top + MARGIN.above - y) / FADE)
}

/** Moves a point inside it straight out to its surface. Tells whether it was inside. */
export function leaveEnvelope(envelope: HandEnvelope, point: Vector3): boolean {
  const { centerXZ } = envelope
  const [x, z] = [point.x - centerXZ[0], point.z - centerXZ[1]]
  const share = shareOf(envelope, point)
  if (share >= 1 || share < MIDDLE) return false
  point.x = centerXZ[0] + x / share
  point.z = centerXZ[1] + z / share
  return true
}

/** How far outside its surface a point is, metres; negative inside, infinite above and below it. */
export function envelopeGap(envelope: HandEnvelope, point: Vector3): number {
  const { bottom, top, radiusBottom, centerXZ } = envelope
  if (point.y <= bottom - MARGIN.below || point.y >= top + MARGIN.above) return Number.POSITIVE_INFINITY
  const share = shareOf(envelope, point)
  if (share < MIDDLE) return -radiusBottom[0]
  return Math.hypot(point.x - centerXZ[0], point.z - centerXZ[1]) * (1 - 1 / share)
}

/** Where a point is between its axis (0) and its surface (1), or beyond. */
function shareOf({ bottom, top, radiusBottom, radiusTop, centerXZ }: HandEnvelope, point: Vector3): number {
  const up = clamp((point.y - bottom) / (top - bottom), 0, 1)
  const across = radiusBottom[0] + (radiusTop[0] - radiusBottom[0]) * up + MARGIN.around
  const deep = radiusBottom[1] + (radiusTop[1] - radiusBottom[1]) * up + MARGIN.around
  return Math.hypot((point.x - centerXZ[0]) / across, (point.z - centerXZ[1]) / deep)
}

/** Whether it would push a point. */
export const isInEnvelope = (envelope: HandEnvelope, point: Vector3): boolean =>
  envelopeWeight(envelope, point.y) > 0 && leaveEnvelope(envelope, tried.copy(point))

const tried = new Vector3()
