import { mix, smoothstep } from '../../forms/curve'
import { type Field, rayToSurface } from '../../forms/field'
import type { Vec3 } from '../../forms/vec3'
import { joinMeshes, smoothNormals } from '../../mesh/mesh'
import type { Cloth } from '../../person/garment'
import { cord, traced } from '../../person/trims'

/** Between her shoulders, metres ahead: what it is wound round. */
const NECK = -0.016
/** How far from there each winding lies, to the sides and ahead, how far off what is under it, and half its width; metres. */
const WINDINGS = [
  { radii: [0.082, 0.08], off: 0.03, wide: 0.026 },
  { radii: [0.1, 0.1], off: 0.012, wide: 0.027 },
] as const
/** Inside her chest, from where its height is found; metres. */
const LOW = 1.27
/** Where its two ends come out in front and where they end: metres to her left, and height. */
const ENDS = [
  { from: [-0.012, 1.41], to: [-0.05, 1.1] },
  { from: [0.016, 1.41], to: [0.048, 1.17] },
] as const
/** Half its width where it hangs, metres. */
const WIDE = 0.038
/** Its stripes, metres above each end, and half their width. */
const STRIPES = [0.03, 0.056]
const STRIPE = 0.007

/** A knitted scarf, wound twice round her neck over `over`. */
export function scarf(over: Field): Cloth {
  const wound = WINDINGS.map(({ radii: [aside, ahead], off, wide }) => {
    const path = Array.from({ length: 26 }, (_, i): Vec3 => {
      const turn = (i / 26) * 2 * Math.PI
      const [x, z] = [aside * Math.sin(turn), NECK + ahead * Math.cos(turn)]
      return [x, LOW + rayToSurface(over, [x, LOW, z], [0, 1, 0], 0.2) + off, z]
    })
    return cord(path, { radius: () => wide, sides: 8, closed: true, flat: { field: over, share: 0.6 } })
  })
  const hanging = ENDS.map(({ from, to }, i) => {
    const corners = Array.from({ length: 12 }, (_, k): Vec3 => {
      const t = k / 11
      return [mix(from[0], to[0], smoothstep(0, 0.7, t)), mix(from[1], to[1], t), 0.16]
    })
    return cord(traced(over, corners, 0.0065, 0.011 + 0.006 * i), {
      radius: (t) => WIDE * mix(0.7, 1, smoothstep(0, 0.4, t)),
      sides: 8,
      flat: { field: over, share: 0.16 },
    })
  })
  const mesh = joinMeshes([...wound, ...hanging])
  return { mesh, normals: smoothNormals(mesh) }
}

/** Two pale stripes across each end. */
export const scarfStripes = ([x, y]: Vec3): Vec3 => {
  const [left, right] = ENDS.map(({ to }) => y - to[1]) as [number, number]
  const up = x < 0 ? left : right
  return STRIPES.some((at) => Math.abs(up - at) < STRIPE) ? [1, 1, 1] : KNIT
}
/** The scarf's picture is as pale as its stripes, and darkened to the colour of its wool elsewhere. */
const KNIT: Vec3 = [0.47, 0.025, 0.035]
