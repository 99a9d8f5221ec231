import type { PixelBox } from '../renderer/view/framing'
import type { Rect } from './glide'

/** Room about her face, in parts of the face box. */
const ROOM = Object.freeze({ above: 0.18, overCrown: 0.06, beside: 0.24, below: 0.14 })
/** How much of the picture her face with its room fills. */
const FILL = 0.88

/**
 * The part of a picture of this size that shows her face with room for her hair, in logical pixels.
 * `crown` is the top of her head: above the face box while she is upright, beside it when she lies.
 */
export function closeupView(
  [x, y, w, h]: PixelBox,
  crown: { readonly x: number; readonly y: number } | null,
  picture: { readonly width: number; readonly height: number },
): Rect {
  const over = ROOM.overCrown * h
  const left = Math.min(x - ROOM.beside * w, crown ? crown.x - over : x)
  const right = Math.max(x + (1 + ROOM.beside) * w, crown ? crown.x + over : x)
  const top = Math.min(y - ROOM.above * h, crown ? crown.y - over : y)
  const bottom = Math.max(y + (1 + ROOM.below) * h, crown ? crown.y + over : y)
  const scale = FILL * Math.min(picture.width / (right - left), picture.height / (bottom - top))
  const [width, height] = [picture.width / scale, picture.height / scale]
  return { x: (left + right - width) / 2, y: (top + bottom - height) / 2, w: width, h: height }
}
