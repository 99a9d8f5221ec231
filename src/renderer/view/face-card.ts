import { Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'
import { holdFace } from '../face/hold-face'
import type { FrameState } from '../frame-state'
import { herRotation } from '../rig/facing'
import { takeTurnsOff } from '../rig/world-turn'
import type { ImageRect, Orbit } from './camera'

const BACKGROUND = '#1b1d24'
/**
 * The crop's side as a multiple of the face box's longer one, and how far down the box its middle lies. A puppy's head
 * is more than half of him: `body` is the most that the crop shows of anybody's height.
 */
const CROP = Object.freeze({ side: 2.2, middle: 0.55, body: 0.85 })
/** A frame that the graphics process left unwritten comes back black where a card never is. */
const UNWRITTEN = Object.freeze({ band: 0.4, share: 0.95 })

const AHEAD = Object.freeze({ gazeYaw: 0, gazePitch: 0, headRoll: 0 })

/** Eyes open, mouth closed, looking ahead. */
const NEUTRAL: FrameState = Object.freeze({
  reduce: true,
  gaze: { x: 0, y: 0 },
  viseme: 'sil',
  intensity: 0,
  speaking: false,
  blink: { l: 0, r: 0 },
  brow: 0,
  breathe: 0,
})

/**
 * Her face from the front as a square PNG data URL, the same whatever the stage shows. Null while
 * she can't be drawn yet. A clip under way is stopped by it.
 */
export function snapshot(
  avatar: Avatar3D,
  size = 512,
  state: Partial<FrameState> | null = null,
): string | null {
  if (avatar.disposed || !avatar.model) return null
  const now = performance.now()
  const asked = { ...NEUTRAL, ...state }
  const { currentView: stage, orbit } = avatar
  const face = holdFace(avatar)
  Object.assign(avatar.smooth, AHEAD)
  avatar.setOrbit(frontOf(avatar))
  try {
    // Framed in the pose that the card shows.
    avatar.prepareMotionFrame(now, asked.reduce)
    avatar.handLayer?.arrive()
    takeTurnsOff(avatar)
    const drawnBefore = avatar.renderer.info.render.frame
    const canvas = avatar.render(now, asked, { ...faceCrop(avatar), pixelWidth: size, pixelHeight: size })
    // Read at once: the drawing buffer is gone after the frame.
    return avatar.renderer.info.render.frame === drawnBefore ? null : cardOf(canvas, size)
  } finally {
    face.resume()
    avatar.setOrbit(orbit)
    if (stage) avatar.applyView(stage)
  }
}

/** From where she is seen from the front: some stand half turned to the viewer. */
function frontOf(avatar: Avatar3D): Orbit {
  const { x, z } = new Vector3(0, 0, 1).applyQuaternion(herRotation(avatar, new Quaternion()))
  return { yaw: Math.atan2(x, z), pitch: 0 }
}

/** A square about her face inside the image: moved, not shrunk, at its edges. */
export function faceCrop(avatar: Avatar3D): ImageRect {
  const { width, height } = avatar
  const { faceBounds, bounds } = avatar.layout()
  const [x, y, w, h] = avatar.faceBox() ?? faceBounds ?? bounds
  const side = Math.max(1, Math.min(CROP.side * Math.max(w, h), CROP.body * bounds[3], width, height))
  const inside = (start: number, length: number): number =>
    Math.min(Math.max(0, length - side), Math.max(0, start))
  return {
    x: inside(x + 0.5 * w - side / 2, width),
    y: inside(y + CROP.middle * h - side / 2, height),
    w: side,
    h: side,
  }
}

function cardOf(picture: HTMLCanvasElement, size: number): string | null {
  const card = document.createElement('canvas')
  card.width = size
  card.height = size
  const context = card.getContext('2d', { willReadFrequently: true })!
  context.fillStyle = BACKGROUND
  context.fillRect(0, 0, size, size)
  context.drawImage(picture, 0, 0, size, size)
  const rows = Math.floor(UNWRITTEN.band * size)
  if (isBlack(context.getImageData(0, size - rows, size, rows).data)) return null
  return card.toDataURL('image/png')
}

function isBlack(pixels: Uint8ClampedArray): boolean {
  let black = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (!pixels[at] && !pixels[at + 1] && !pixels[at + 2]) black++
  }
  return black > (UNWRITTEN.share * pixels.length) / 4
}
