import { clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { type Field, smoothMax, smoothMin } from '../forms/field'
import { capsule, ellipsoid } from '../forms/solids'
import type { Vec3 } from '../forms/vec3'
import { adaptiveNet } from '../mesh/adaptive-net'
import { excerpt, fieldNormals, type Mesh, trianglesWhere } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import type { HeadShape } from './head-field'

/** Where an ear sits and how large it is; head millimetres. */
export interface EarShape {
  readonly centre: Vec3
  readonly scale: number
  /** How far it stands off the head, and how far it leans back, in radians. */
  readonly flare: number
  readonly lean: number
  /** How much further out its top is than its lobe, in radians: as the side of the head. */
  readonly tilt: number
}

const TRIANGLES = 700 // an ear

/** Her left ear in the model's space, metres. */
export async function ear(shape: HeadShape, its: EarShape): Promise<{ mesh: Mesh; normals: Float64Array }> {
  const { origin, scale } = shape
  const k = 1000 / scale
  const local = (x: number, y: number, z: number) =>
    toEar(its, (x - origin[0]) * k, (y - origin[1]) * k, (z - origin[2]) * k)
  const field: Field = (x, y, z) => (earField(...local(x, y, z)) * its.scale) / k
  const middle = its.centre.map((v, i) => v / k + origin[i]!) as unknown as Vec3
  const net = adaptiveNet(field, {
    corner: [middle[0] - 0.048, middle[1] - 0.048, middle[2] - 0.048],
    edge: 0.096,
    depth: 6,
    cell: () => 0.0015,
    slack: 2.4,
  })
  // The root inside the head is never seen.
  const depth = (v: number) =>
    local(net.positions[v * 3]!, net.positions[v * 3 + 1]!, net.positions[v * 3 + 2]!)[2]
  const seen = excerpt(
    net.positions,
    trianglesWhere(net, (...corners) => corners.some((v) => depth(v) > -4)),
  ).mesh
  const details = { values: Float32Array.from(fieldNormals(field, seen.positions), (n) => n * 0.3), size: 3 }
  const { mesh } = await simplify(seen, { triangles: TRIANGLES, details })
  return { mesh, normals: fieldNormals(field, mesh.positions) }
}

/** Into the ear's own frame: backwards, up, and out of the head. */
function toEar(
  { centre, scale, flare, lean, tilt }: EarShape,
  x: number,
  y: number,
  z: number,
): [number, number, number] {
  const [across, up, c] = [(x - centre[0]) / scale, (y - centre[1]) / scale, -(z - centre[2]) / scale]
  const a = across * Math.cos(tilt) - up * Math.sin(tilt)
  const b = across * Math.sin(tilt) + up * Math.cos(tilt)
  const back = c * Math.cos(flare) + a * Math.sin(flare)
  const out = a * Math.cos(flare) - c * Math.sin(flare)
  return [back * Math.cos(lean) - b * Math.sin(lean), back * Math.sin(lean) + b * Math.cos(lean), out]
}

/** The rolled rim and the fold inside it, as lines through the ear's plane. */
const RIM = [
  [-3, 1],
  [-5.5, 6],
  [-6.5, 13],
  [-4, 20.5],
  [3, 25.5],
  [11, 24],
  [16, 16.5],
  [17, 7],
  [14.5, -3],
  [10, -12],
] as const
const FOLD = [
  [3, 17],
  [8.5, 11],
  [10, 3],
  [8, -6],
  [4, -11.5],
] as const

const rim = polyline(RIM, 20, (t) => mix(1.2, 3.6, smoothstep(0, 0.2, t)))
const fold = polyline(FOLD, 10, () => 2.8)

function earField(u: number, v: number, w: number): number {
  const oval = (cu: number, cv: number, cw: number, ru: number, rv: number, rw: number) =>
    ellipsoid(u - cu, v - cv, w - cw, ru, rv, rw)
  let d = oval(4.5, 3, 1.5, 13.5, 23.5, 2.6)
  d = smoothMin(d, oval(1.5, -19, 1.6, 7.5, 8.5, 2.8), 6) // lobe
  d = smoothMin(d, oval(1, 0, -5, 9, 17, 8), 6) // root
  d = smoothMax(d, -oval(2, -1.5, 5.2, 6.8, 10, 4.6), 2.5) // bowl
  d = smoothMax(d, -oval(3, 20, 4.6, 6.5, 3.2, 2.6), 2) // hollow above
  d = smoothMin(d, alongLine(rim, u, v, w, 2.2), 2.2)
  d = smoothMin(d, alongLine(fold, u, v, w, 1.8), 2.2)
  return smoothMin(d, oval(-5.2, -3.5, 3, 2.6, 4.6, 2.6), 2.6) // tragus
}

function polyline(
  points: readonly (readonly [number, number])[],
  steps: number,
  height: (t: number) => number,
): Vec3[] {
  return Array.from({ length: steps + 1 }, (_, i) => {
    const t = i / steps
    const along = (axis: 0 | 1) =>
      curveThrough(
        points.map((point) => point[axis]),
        t,
      )
    return [along(0), along(1), height(clamp(t))]
  })
}

function alongLine(line: readonly Vec3[], u: number, v: number, w: number, radius: number): number {
  let nearest = Number.POSITIVE_INFINITY
  for (let i = 1; i < line.length; i++)
    nearest = Math.min(nearest, capsule(u, v, w, line[i - 1]!, line[i]!, radius, radius))
  return nearest
}
