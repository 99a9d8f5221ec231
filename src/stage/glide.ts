/** A rectangle from its top left; in which unit, its owner says. */
export interface Rect {
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

/** How far a glide has come, 0 to 1. Every glide of the view eases the same way. Times in ms. */
export function easeOut(elapsed: number, duration: number): number {
  const left = 1 - Math.min(1, Math.max(0, elapsed / duration))
  return 1 - left ** 3
}

export function rectBetween(from: Rect, to: Rect, share: number): Rect {
  const side = (name: keyof Rect): number => from[name] + (to[name] - from[name]) * share
  return { x: side('x'), y: side('y'), w: side('w'), h: side('h') }
}

/** A rectangle given in fractions of another, in that one's unit. */
export const inside = (outer: Rect, part: Rect): Rect => ({
  x: outer.x + part.x * outer.w,
  y: outer.y + part.y * outer.h,
  w: part.w * outer.w,
  h: part.h * outer.h,
})

/** The rectangle of which `part`, in fractions of it, is `inner`. */
export function around(inner: Rect, part: Rect): Rect {
  const [w, h] = [inner.w / part.w, inner.h / part.h]
  return { x: inner.x - part.x * w, y: inner.y - part.y * h, w, h }
}

/** The opposite of `inside`. */
export const fractionsOf = (outer: Rect, rect: Rect): Rect => ({
  x: (rect.x - outer.x) / outer.w,
  y: (rect.y - outer.y) / outer.h,
  w: rect.w / outer.w,
  h: rect.h / outer.h,
})

export const isRect = ({ x, y, w, h }: Rect): boolean => [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0
