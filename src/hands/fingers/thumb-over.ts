import { MathUtils, Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import type { HandModel } from './hand-anatomy'
import type { DigitJoint, Finger, ShapeAngles } from './hand-shapes'

/** How a thumb lies over curled fingers: the angles of its three joints, degrees. */
export interface ThumbOver {
  readonly cmc: Required<Pick<DigitJoint, 'flex' | 'abd' | 'twist'>>
  readonly mcp: number
  readonly ip: number
}

/** Found by eye on a hand whose thumb rests 9° out of the palm's plane; `lift` counts from that plane. */
const OVER = Object.freeze({ flex: 22, lift: 45, twist: 20, mcp: 25, ip: 45 })
/** A finger whose first two joints bend by more than this together (degrees) has the thumb over it. */
const CURLED = Object.freeze({ from: 150, over: 15 })
/** The same for how far the thumb swings across the palm: a raised thumb stays up. */
const ACROSS = Object.freeze({ from: 10, over: 15 })
/** The fingers that a thumb reaches over; to the little one it goes along the palm. */
const UNDER: readonly Finger[] = ['index', 'middle', 'ring']

/** Rigs rest their thumbs differently, and a thumb's angles count from rest. */
export function thumbOver({ fingers, palmNormal }: HandModel): ThumbOver | null {
  const root = fingers.thumb?.[0]
  if (!root) return null
  const along = new Vector3().copy(root.dir).applyQuaternion(root.q0)
  const rested = Math.asin(MathUtils.clamp(along.dot(palmNormal), -1, 1)) * MathUtils.RAD2DEG
  const { flex, lift, twist, mcp, ip } = OVER
  return { cmc: { flex, abd: lift - rested, twist }, mcp, ip }
}

/** Lays the thumb over fingers that are curled, in place, where it would otherwise go through them. */
export function layThumbOver(shape: ShapeAngles, over: ThumbOver | null): void {
  const { cmc, mcp, ip } = shape.thumb ?? {}
  const swing = cmc?.flex
  if (!over || !cmc || swing === undefined) return
  let bend = 0
  for (const name of UNDER) {
    const finger = shape[name]
    bend = Math.max(bend, (finger?.mcp?.flex ?? 0) + (finger?.pip?.flex ?? 0))
  }
  const share =
    smoothstep((bend - CURLED.from) / CURLED.over) * smoothstep((swing - ACROSS.from) / ACROSS.over)
  if (!share) return
  cmc.flex = MathUtils.lerp(swing, over.cmc.flex, share)
  cmc.abd = MathUtils.lerp(cmc.abd ?? 0, Math.max(cmc.abd ?? 0, over.cmc.abd), share)
  cmc.twist = MathUtils.lerp(cmc.twist ?? 0, over.cmc.twist, share)
  if (mcp?.flex !== undefined) mcp.flex = MathUtils.lerp(mcp.flex, over.mcp, share)
  if (ip?.flex !== undefined) ip.flex = MathUtils.lerp(ip.flex, over.ip, share)
}
