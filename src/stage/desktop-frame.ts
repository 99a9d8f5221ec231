import type { Avatar3D } from '../renderer/avatar3d'
import type { FrameState } from '../renderer/frame-state'
import type { ImagePoint } from '../renderer/view/camera'
import { breathing } from './breath'
import { frameExpression } from './frame-face'

/** How far she looks after the pointer at the window's edge. */
const GAZE = Object.freeze({ x: 0.6, y: 0.35 })
const AHEAD = Object.freeze({ x: 0, y: 0 })
const CALM = Object.freeze({ smile: 0, sad: 0, surprise: 0, anger: 0 })

export interface DesktopFrame {
  /** Where the pointer is, on the screen as `rect`. */
  readonly pointer: ImagePoint | null
  /** Her window. */
  readonly rect: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'> | null
  readonly reduce?: boolean
  /** What else is known of this frame, such as her voice. */
  readonly signal?: Partial<FrameState>
}

/** What a desktop window asks of one frame. She looks after the pointer when her look says so. */
export function presentationState(
  { options, motion }: Avatar3D,
  now: number,
  { pointer, rect, reduce = false, signal = {} }: DesktopFrame,
): FrameState {
  const following = options?.enabled('followCursor') === true
  const clip = motion?.expression(now, reduce, signal.speaking === true) ?? {}
  return {
    ...signal,
    reduce,
    gaze: following && pointer && rect ? gazeAt(pointer, rect) : AHEAD,
    audienceContact: !following,
    breathe: breathing(now),
    expression: frameExpression(clip, [], CALM, {}),
  }
}

function gazeAt(pointer: ImagePoint, { left, top, width, height }: NonNullable<DesktopFrame['rect']>) {
  if (!(width > 0 && height > 0)) return AHEAD
  const side = (share: number): number => Math.min(1, Math.max(-1, 2 * share - 1))
  return {
    x: GAZE.x * side((pointer.x - left) / width),
    y: -GAZE.y * side((pointer.y - top) / height),
  }
}
