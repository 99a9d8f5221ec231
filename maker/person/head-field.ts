import { knots, mix, smoothstep, tabled } from '../forms/curve'
import { type Field, smoothMax, smoothMin } from '../forms/field'
import { ellipsoid, slice } from '../forms/solids'
import type { Vec3 } from '../forms/vec3'

type Knots = readonly (readonly [number, number])[]

/**
 * A head as drawn silhouettes and soft lumps. Head millimetres: the origin lies between the eyes, above the ear
 * canals; x to her left, y up, z ahead. One half is given and mirrored.
 *
 * Everything below the eyes is authored long and then squeezed: `lowerFace` is the share of its height that stays.
 */
export interface HeadShape {
  /** Where the origin lies in the model (metres), and how many real millimetres a head millimetre is. */
  readonly origin: Vec3
  readonly scale: number
  readonly lowerFace: number
  readonly mask: {
    readonly halfWidth: Knots
    readonly front: Knots
    readonly centre: Knots
    readonly back: number
    readonly exponent: number
  }
  /** Pushed out of the face: x, y, height, reach across, reach upwards. */
  readonly lumps: readonly (readonly [number, number, number, number, number])[]
  readonly cranium: { readonly centre: Vec3; readonly radii: Vec3; readonly blend: number }
  readonly jaw: { readonly height: number; readonly rise: number; readonly slope: number }
  readonly nose: {
    readonly front: Knots
    readonly halfWidth: Knots
    readonly wing: { readonly centre: Vec3; readonly radii: Vec3 }
    readonly nostril: { readonly centre: Vec3; readonly radii: Vec3 }
  }
  readonly eye: EyeShape
  readonly mouth: MouthShape
}

export interface EyeShape {
  readonly centre: Vec3
  readonly radius: number
  readonly iris: number
  /** How far the lids lie off the eyeball. */
  readonly lid: number
  /** Corners seen from the eye's centre: inner, then outer. */
  readonly corners: readonly [readonly [number, number], readonly [number, number]]
  readonly upper: LidArc
  readonly lower: LidArc
}

/** A lid's margin: how far it rises from the line between the corners, where it peaks, how full it is. */
export interface LidArc {
  readonly height: number
  readonly peak: number
  readonly fullness: number
}

export interface MouthShape {
  readonly halfWidth: number
  readonly parting: Knots
  readonly upperBorder: Knots
  readonly lowerBorder: Knots
  /** How far the upper and the lower lip stand out. */
  readonly fullness: readonly [number, number]
  readonly groove: number
}

export interface HeadField {
  readonly shape: HeadShape
  /** The skin with closed lids, in head millimetres. */
  readonly skin: Field
  /** The same without the lids' balls: what the rings round the eye rest on. */
  readonly withoutLids: Field
  /** The skin in the model's space, metres. */
  readonly field: Field
  /** From an authored height to the squeezed one, and back. */
  readonly squeeze: (y: number) => number
  readonly unsqueeze: (y: number) => number
  /** The front of the face at a place, read along z. */
  readonly frontAt: (x: number, y: number, field?: Field) => number
}

/** A silhouette by height, ready for millions of questions. */
const line = (points: Knots) => tabled(knots(points), -130, 110, 0.25)

/** How gently the squeeze sets in below the eyes, millimetres. */
const SQUEEZE_ONSET = 9

/** `neck` is the rest of the body in the model's space (metres): the head grows out of it. */
export function headField(shape: HeadShape, neck: Field): HeadField {
  const { mask, nose, cranium, jaw, eye } = shape
  const halfWidth = line(mask.halfWidth)
  const front = line(mask.front)
  const centre = line(mask.centre)
  const noseFront = line(nose.front)
  const noseWidth = line(nose.halfWidth)
  const squeeze = (y: number) =>
    y + (1 - shape.lowerFace) * SQUEEZE_ONSET * Math.log1p(Math.exp(-y / SQUEEZE_ONSET))
  const unsqueeze = tabled(inverse(squeeze, -230, 60), -220, 130, 0.25)

  const bust = (x: number, y: number, z: number) => {
    const k = shape.scale / 1000
    return neck(x * k + shape.origin[0], y * k + shape.origin[1], z * k + shape.origin[2]) / k
  }

  const build =
    (lids: boolean): Field =>
    (x0, y0, z) => {
      const x = Math.abs(x0)
      const y = unsqueeze(y0)
      const middle = centre(y)
      const ahead = z - middle
      let d = slice(x, ahead, halfWidth(y), ahead > 0 ? front(y) - middle : mask.back, mask.exponent)
      if (z > 0) {
        let height = 0
        for (const [cx, cy, rise, sx, sy] of shape.lumps)
          height += rise * Math.exp(-0.5 * (((x - cx) / sx) ** 2 + ((y - cy) / sy) ** 2))
        d -= 0.9 * height * smoothstep(0, 45, z)
      }
      d = smoothMax(d, (y - 74) * 0.8, 40)
      d = smoothMin(d, around(x, y, z, cranium.centre, cranium.radii), cranium.blend)
      const under = jaw.height + jaw.rise * x * x + jaw.slope * Math.max(0, 64 - z) * smoothstep(80, 10, z)
      d = smoothMax(d, (under - y) * 0.82, 17)
      if (z > 40) {
        const base = 74
        let n = slice(x, z - base, noseWidth(y), noseFront(y) - base, 2)
        n = smoothMax(smoothMax(n, -46 - y, 6), y - 26, 10)
        d = smoothMin(d, n, 12)
        d = smoothMin(d, around(x, y, z, nose.wing.centre, nose.wing.radii), 7)
        d = smoothMax(d, -around(x, y, z, nose.nostril.centre, nose.nostril.radii), 2.2)
      }
      if (lids) {
        const r = eye.radius + eye.lid
        d = smoothMin(d, Math.hypot(x - eye.centre[0], y0 - eye.centre[1], z - eye.centre[2]) - r, 4)
      }
      return smoothMin(d, bust(x, y0, z), 14)
    }
  const skin = build(true)
  const k = 1000 / shape.scale
  const [ox, oy, oz] = shape.origin
  return {
    shape,
    skin,
    withoutLids: build(false),
    field: (x, y, z) => skin((x - ox) * k, (y - oy) * k, (z - oz) * k) / k,
    squeeze,
    unsqueeze,
    frontAt: (x, y, field = skin) => {
      let z = 125
      for (let i = 0; i < 200 && z > -20; i++) {
        const d = field(x, y, z)
        if (d < 2e-3) break
        z -= Math.max(d * 0.6, 1e-3)
      }
      return z
    },
  }
}

/** Points from head millimetres into the model's space, in place. */
export function toModel(shape: HeadShape, points: Float64Array): Float64Array {
  for (let i = 0; i < points.length; i++) points[i] = (points[i]! * shape.scale) / 1000 + shape.origin[i % 3]!
  return points
}

const around = (x: number, y: number, z: number, centre: Vec3, radii: Vec3) =>
  ellipsoid(x - centre[0], y - centre[1], z - centre[2], radii[0], radii[1], radii[2])

/** The inverse of a rising function, read off a table and drawn on straight beyond it. */
function inverse(f: (v: number) => number, from: number, to: number): (value: number) => number {
  const step = 0.5
  const table = Float64Array.from({ length: (to - from) / step + 1 }, (_, i) => f(from + i * step))
  const last = table.length - 1
  return (value) => {
    if (value <= table[0]!) return from + value - table[0]!
    if (value >= table[last]!) return to + value - table[last]!
    let [low, high] = [0, last]
    while (high - low > 1) {
      const middle = (low + high) >> 1
      if (table[middle]! <= value) low = middle
      else high = middle
    }
    return from + step * mix(low, high, (value - table[low]!) / (table[high]! - table[low]!))
  }
}
