/** A colour as the eye compares it: CIE L*a*b* under D65, with chroma and hue. */
export interface Lab {
  /** Lightness, 0 to 100. */
  readonly L: number
  readonly a: number
  readonly b: number
  /** Chroma. */
  readonly C: number
  /** Hue, degrees from 0 to below 360. */
  readonly h: number
}

const COLOUR = /^#[0-9a-f]{6}$/i
const MOST_KEPT = 4096 // colours
/** Between colours of which one can't be read. */
export const FARTHEST = 100

const kept = new Map<string, Lab | null>()

/** "#rrggbb" as Lab; null for any other text. The thresholds of taste are set for these very figures. */
export function labOf(colour: string): Lab | null {
  if (!COLOUR.test(colour)) return null
  const [red, green, blue] = [1, 3, 5].map((at) =>
    linear(Number.parseInt(colour.slice(at, at + 2), 16) / 255),
  )
  const x = shaped((0.4124 * red! + 0.3576 * green! + 0.1805 * blue!) / 0.95047)
  const y = shaped(0.2126 * red! + 0.7152 * green! + 0.0722 * blue!)
  const z = shaped((0.0193 * red! + 0.1192 * green! + 0.9505 * blue!) / 1.08883)
  const [a, b] = [500 * (x - y), 200 * (y - z)]
  const h = (Math.atan2(b, a) * 180) / Math.PI
  return { L: 116 * y - 16, a, b, C: Math.hypot(a, b), h: h < 0 ? h + 360 : h }
}

/** The same, worked out once for each colour. */
export function lab(colour: string): Lab | null {
  const known = kept.get(colour)
  if (known !== undefined) return known
  const value = labOf(colour)
  if (kept.size < MOST_KEPT) kept.set(colour, value)
  return value
}

/** How different two colours look; about 2 can just be told apart. */
export function deltaE(one: string, other: string): number {
  const [p, q] = [lab(one), lab(other)]
  return p && q ? Math.hypot(p.L - q.L, p.a - q.a, p.b - q.b) : FARTHEST
}

/** Degrees between two hues, 0 to 180. */
export function hueGap(one: number, other: number): number {
  const gap = Math.abs(one - other) % 360
  return gap > 180 ? 360 - gap : gap
}

const linear = (v: number) => (v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4)
const shaped = (t: number) => (t > 0.008856 ? Math.cbrt(t) : 7.787 * t + 16 / 116)
