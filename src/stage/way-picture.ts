import { clamp, easedAt, smoothstep, unit } from '../skeleton/easing'
import type { Rect } from './glide'

/** The picture may go on closing in for so long after she has arrived, ms. */
const AFTERWARDS = 1000

/** It never opens faster, however soon she needs the room; ms. */
const FASTEST = 300

/** Air about her as she passes, in parts of the picture. */
const AIR = 0.03

/** How the picture moves while she is on her way from pose to pose. Times in ms from its beginning. */
export interface WayPicture {
  readonly from: Rect
  /** Its widest, when it is open so far, when it begins to close in, and when it has arrived. */
  readonly widest: number
  readonly opened: number
  readonly closes: number
  readonly ends: number
  /** Where its middle comes by, evenly in time until she arrives. */
  readonly middles: readonly Middle[]
  readonly duration: number
}

type Middle = readonly [x: number, y: number]

/**
 * Plans it so that it holds all that she passes: it opens once and closes in once, each as slowly as that allows.
 * @param boxes What she fills on her way, evenly in time and without its ends, in the unit of both pictures.
 */
export function planPicture(from: Rect, to: Rect, boxes: readonly Rect[], duration: number): WayPicture {
  const ends = duration + AFTERWARDS
  const times = boxes.map((_, i) => (duration * (i + 1)) / (boxes.length + 1))
  const widths = boxes.map(({ w, h }) => Math.max(w, (h * to.w) / to.h) / (1 - 2 * AIR))
  const widest = Math.max(from.w, to.w, ...widths)
  let opened = from.w < widest ? duration : 0
  let closes = 0
  for (const [i, width] of widths.entries()) {
    if (width > from.w) opened = Math.min(opened, times[i] / easedAt((width - from.w) / (widest - from.w)))
    if (width <= to.w) continue
    const latest = easedAt((widest - width) / (widest - to.w))
    closes = Math.max(closes, (times[i] - latest * ends) / (1 - latest))
  }
  opened = Math.max(FASTEST, opened)
  const way = { from, widest, opened, closes: Math.max(opened, closes), ends, duration }
  const [start, end] = [middleOf(from), middleOf(to)]
  const passed = boxes.map((box, i): Middle => {
    const w = widthAt(way, to.w, times[i]) * (1 - 2 * AIR)
    const share = smoothstep(times[i] / duration)
    const x = start[0] + (end[0] - start[0]) * share
    const y = start[1] + (end[1] - start[1]) * share
    return [holding(x, w, box.x, box.w), holding(y, (w * to.h) / to.w, box.y, box.h)]
  })
  return { ...way, middles: [start, ...passed, end] }
}

/**
 * The picture at a time, on its way to one that may still change a little.
 * @param room How much wider it is than planned until she arrives, in parts of its width.
 */
export function pictureAt(way: WayPicture, to: Rect, time: number, room = 0): Rect {
  const left = 1 - smoothstep((time - way.duration) / AFTERWARDS)
  const w = widthAt(way, to.w, time) * (1 + left * room)
  const h = (w * to.h) / to.w
  const middles = [...way.middles.slice(0, -1), middleOf(to)]
  const place = unit(time / way.duration) * (middles.length - 1)
  return { x: along(middles, place, 0) - w / 2, y: along(middles, place, 1) - h / 2, w, h }
}

function widthAt(
  { from, widest, opened, closes, ends }: Omit<WayPicture, 'middles'>,
  to: number,
  time: number,
): number {
  const open = from.w + (widest - from.w) * smoothstep(time / opened)
  return open + (to - open) * smoothstep((time - closes) / (ends - closes))
}

const middleOf = ({ x, y, w, h }: Rect): Middle => [x + w / 2, y + h / 2]

/** The nearest middle of a stretch of this size that holds another one. */
const holding = (middle: number, size: number, start: number, length: number): number =>
  length < size ? clamp(middle, start + length - size / 2, start + size / 2) : start + length / 2

/** A smooth line through all middles, at rest at both ends. */
function along(middles: readonly Middle[], place: number, axis: 0 | 1): number {
  const last = middles.length - 1
  const i = Math.min(Math.floor(place), last - 1)
  const at = (k: number): number => middles[k < 0 ? -k : k > last ? 2 * last - k : k][axis]
  const t = place - i
  const [a, b] = [at(i), at(i + 1)]
  const [leaves, arrives] = [(b - at(i - 1)) / 2, (at(i + 2) - a) / 2]
  return a + (b - a) * smoothstep(t) + t * (1 - t) * (leaves * (1 - t) - arrives * t)
}
