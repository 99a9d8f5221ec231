import { clamp, mix, smoothstep } from '../forms/curve'
import { noise } from '../forms/noise'
import { add, mix3, normalize, pointAt, type Vec3 } from '../forms/vec3'
import type { Look, ShapeOffsets, Surface } from '../gltf/model'
import { type Picture, toSrgb } from '../gltf/png'
import { type FlatMesh, layFlat } from '../mesh/atlas'
import { paintMesh, spreadPaint } from '../mesh/bake'
import { excerpt, type Mesh, trianglesWhere } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { PALETTE } from './coat'

/** A piece of her that wears fur. Lists hold one entry a vertex. */
export interface FurSheet {
  readonly surface: Omit<Surface, 'look' | 'colours' | 'uvs'>
  /** The way the hairs lean (along the skin, at most 1) and their length in metres. */
  readonly hair: readonly { readonly lean: Vec3; readonly length: number }[]
  /** How open it lies to the light: 1 in the open, towards 0 in folds. */
  readonly openness: ArrayLike<number>
  readonly paint: (place: Place) => Paint
  readonly detail?: number
  /** The same mesh as it is when most of it shows, if that isn't at rest: hairs are painted evenly on this one. */
  readonly spread?: Mesh
  /** The same mesh laid flat, if that takes no cuts: where cuts cross a sharp border of colours, specks show. */
  readonly unrolled?: Mesh
}

/** How a place is painted. */
export interface Paint {
  readonly colour: Vec3
  /** How deep inside her cream and dark markings it lies, in metres; outside them negative. */
  readonly cream: number
  readonly dark?: number
  /** How much of the light fine creases take, 0..1: those that lie between vertices. */
  readonly crease?: number
}

/** A place between three vertices. */
export interface Place {
  readonly point: Vec3
  readonly normal: Vec3
  /** The value at this place of something given for every vertex. */
  readonly blend: (values: ArrayLike<number>) => number
}

/** Her coat's picture, pixels: at 2048 a side it shows no more, and is what she waits for the longest. */
const COAT = { size: 1440, gutter: 6 }
/** Hairs as they are painted: how wide one is and how long it shows, in metres. They gather in tufts. */
const HAIR = { width: 0.00072, length: 0.0038, steps: 6 }
const TUFT = { width: 0.0022, length: 0.0065, steps: 4 }

/** How strongly shade takes red, green and blue: on cream it is warm, on her honey it would turn red. */
const SHADE = { cream: [0.64, 0.88, 1.16], honey: [0.88, 0.88, 0.88] } as const

export interface Furry {
  readonly flat: FlatMesh
  readonly sheet: FurSheet
}

/**
 * Lays all sheets on one picture and paints it: her markings, shade, and in the alpha channel where hairs are
 * (1) and where gaps between them (0). Hairs are worked out from the place on her body, so seams don't show.
 */
export function paintCoat(sheets: readonly FurSheet[]): { furry: Furry[]; picture: Picture } {
  const { size, gutter } = COAT
  const requests = sheets.map(({ surface, spread, unrolled, detail }) => {
    return { mesh: unrolled ?? spread ?? surface.mesh, detail }
  })
  const flats = layFlat(requests, { size, gutter })
  const pixels = new Uint8Array(size * size * 4)
  const painted = new Uint8Array(size * size)
  const furry = flats.map((flat, i) => ({ flat, sheet: sheets[i] }))
  for (const { flat, sheet } of furry) paintSheet(flat, sheet, size, pixels, painted)
  spreadPaint(size, pixels, painted, gutter)
  // What stays free is her coat's colour: its smaller versions mix it in, and left black it was specks round her shut eyes.
  const free = PALETTE.coat.map(toSrgb)
  for (let at = 0; at < painted.length; at++) if (!painted[at]) pixels.set(free, at * 4)
  return { furry, picture: { width: size, height: size, pixels } }
}

function paintSheet(
  flat: FlatMesh,
  sheet: FurSheet,
  size: number,
  pixels: Uint8Array,
  painted: Uint8Array,
): void {
  const { normals } = sheet.surface
  const { positions } = sheet.spread ?? sheet.surface.mesh
  const lengths = Float32Array.from(sheet.hair, ({ length }) => length)
  const leans = Float32Array.from(sheet.hair.flatMap(({ lean }) => [...lean]))
  // One place object and one lean serve all pixels: there are millions.
  const lean: [number, number, number] = [0, 0, 0]
  let [a, b, c] = [0, 0, 0]
  let near: ArrayLike<number> = []
  const value = (values: ArrayLike<number>, size = 1, k = 0) =>
    values[a * size + k] * near[0] + values[b * size + k] * near[1] + values[c * size + k] * near[2]
  const place = {
    point: [0, 0, 0] as [number, number, number],
    normal: [0, 0, 0] as [number, number, number],
    blend: value,
  }
  paintMesh(flat, size, pixels, painted, (vertices, shares, out) => {
    a = flat.source[vertices[0]]
    b = flat.source[vertices[1]]
    c = flat.source[vertices[2]]
    near = shares
    for (let k = 0; k < 3; k++) {
      place.point[k] = value(positions, 3, k)
      place.normal[k] = value(normals, 3, k)
    }
    const length = value(lengths)
    for (let k = 0; k < 3; k++) lean[k] = value(leans, 3, k)
    const look = sheet.paint(place)
    const [hair, tuft] = [streak(place.point, lean, HAIR), streak(place.point, lean, TUFT)]
    const height = clamp(0.53 + 3 * (hair - 0.5) + 1.1 * (tuft - 0.5))
    // Each hair picks its own side of a border, so that the markings interlock.
    const astray = clamp(3 * (hair - 0.5), -0.5, 0.5) * Math.min(0.007, length * 1.3)
    const cream = smoothstep(-0.0012, 0.0012, look.cream + astray)
    const dark = look.dark === undefined ? 0 : smoothstep(-0.003, 0.003, look.dark + 2 * astray)
    const furriness = smoothstep(0.0003, 0.0025, length)
    const light = mix(0.94, mix(0.6, 1.12, height), furriness)
    const open = mix(0.2, 1, value(sheet.openness)) * (1 - (look.crease ?? 0))
    for (let k = 0; k < 3; k++) {
      const colour = mix(mix(look.colour[k], PALETTE.saddle[k], dark), PALETTE.cream[k], cream)
      out[k] = toSrgb(colour * open ** mix(SHADE.honey[k], SHADE.cream[k], cream) * light)
    }
    out[3] = Math.round(smoothstep(0.25, 0.58, height) * 255)
  })
}

/** Noise drawn out along the hairs' lie, about 0.5 in the middle: the same all along a hair, another beside it. */
function streak(
  [x, y, z]: Vec3,
  lean: readonly [number, number, number],
  { width, length, steps }: typeof HAIR,
): number {
  let sum = 0
  for (let i = 0; i < steps; i++) {
    const along = length * (i / (steps - 1) - 0.5)
    sum += noise((x + lean[0] * along) / width, (y + lean[1] * along) / width, (z + lean[2] * along) / width)
  }
  return sum / steps
}

/** The painted skin itself. */
export function skinOf({ flat, sheet }: Furry, look: Look): Surface {
  const positions = copied(
    flat.source,
    sheet.surface.mesh.positions,
    3,
    new Float64Array(flat.source.length * 3),
  )
  const mesh = { positions, triangles: flat.mesh.triangles }
  return { ...follow(flat.source, sheet), look, mesh, uvs: flat.uvs }
}

const LAYERS = 4
const WHITE: Vec3 = [1, 1, 1]
/** How much the hairs cover in the lowest layer and in the highest: they thin out towards their tips. */
const COVER = [1, 0.45] as const
/** Share of the skin's triangles that the fur keeps: its edges are soft, so that fewer don't show. */
const KEPT = 0.4
/** How far hair may slide along her (shares of the coat's picture) before it counts as a visible difference. */
const SLIDE = 0.02
/** Offsets below this (metres) don't count as a movement. */
const STILL = 2e-4
/**
 * Hairs catch light that passes the skin below them: they are shaded as if they faced more this way, up and ahead, by so
 * much. It draws a soft light along her edges. More of it towards their tips looks the same, and weighs 40 KB.
 */
const CATCHES = { light: [-0.2, 0.6, 0.77] as Vec3, share: 0.234 }
/** How dark her hairs are at their roots, red, green and blue: light that gets there has turned warm. */
const ROOTS: Vec3 = [0.8, 0.76, 0.72]
/** How far over the skin the lowest layer starts, metres: with fewer triangles it would cut through round places. */
const LIFT = 0.0003
/** Shorter hair than this (metres) is paint only: thinner sheets sink into round places, and leave scraps of skin bare. */
const SHORTEST = 0.0016

/**
 * Fur as sheets one above the other, each showing the hairs thinner and lighter than the one below. All layers are
 * one surface, its triangles listed from the skin outwards: they are see-through and must be drawn in that order.
 * For the same reason a part that stands out before others is a surface of its own, after theirs: `where` picks its
 * points. Vertices are listed hair by hair, since what is the same in all layers then packs to almost nothing.
 */
export async function furOf(
  { flat, sheet }: Furry,
  look: Look,
  where: (point: Vec3) => boolean,
): Promise<Surface> {
  const long = (vertex: number) => sheet.hair[flat.source[vertex]].length > SHORTEST
  const wearing = trianglesWhere(
    flat.mesh,
    (a, b, c) => (long(a) || long(b) || long(c)) && where(pointAt(flat.mesh.positions, a)),
  )
  const worn = excerpt(flat.mesh.positions, wearing)
  const places = copied(worn.source, flat.uvs, 2, new Float32Array(worn.source.length * 2))
  const { mesh: base, source: kept } = await simplify(worn.mesh, {
    triangles: Math.round((worn.mesh.triangles.length / 3) * KEPT),
    details: { values: places.map((v) => v / SLIDE), size: 2 },
  })
  const from = kept.map((vertex) => worn.source[vertex])
  const source = from.map((vertex) => flat.source[vertex])
  const count = source.length
  const positions = new Float64Array(count * 3 * LAYERS)
  const colours = new Float32Array(count * 4 * LAYERS)
  const triangles = new Uint32Array(base.triangles.length * LAYERS)
  for (let layer = 0; layer < LAYERS; layer++) {
    const height = (layer + 1) / LAYERS
    source.forEach((vertex, i) => {
      const { lean, length } = sheet.hair[vertex]
      const up = add(
        pointAt(base.positions, i),
        pointAt(sheet.surface.normals, vertex),
        LIFT + length * height * (1 - 0.35 * height),
      )
      positions.set(add(up, lean, length * 0.85 * height * height), (i * LAYERS + layer) * 3)
      colours.set([...mix3(ROOTS, WHITE, height), mix(...COVER, height)], (i * LAYERS + layer) * 4)
    })
    base.triangles.forEach((vertex, t) => {
      triangles[layer * base.triangles.length + t] = vertex * LAYERS + layer
    })
  }
  const onAllLayers = (vertices: Uint32Array) =>
    Uint32Array.from({ length: count * LAYERS }, (_, i) => vertices[Math.floor(i / LAYERS)])
  const followed = follow(onAllLayers(source), sheet)
  const normals = new Float64Array(positions.length)
  for (let i = 0; i < normals.length; i += 3)
    normals.set(normalize(mix3(pointAt(followed.normals, i / 3), CATCHES.light, CATCHES.share)), i)
  const uvs = copied(onAllLayers(from), flat.uvs, 2, new Float32Array(count * LAYERS * 2))
  const shapes = followed.shapes && moving(followed.shapes)
  return { ...followed, look, mesh: { positions, triangles }, normals, colours, uvs, shapes }
}

/** The face shapes that move long hair at all, without their shading: hair hides it, and each costs memory. */
function moving(shapes: ReadonlyMap<string, ShapeOffsets>): Map<string, ShapeOffsets> {
  const moves = ({ positions }: ShapeOffsets) => Array.from(positions).some((v) => Math.abs(v) > STILL)
  return new Map(
    [...shapes].filter(([, shape]) => moves(shape)).map(([name, { positions }]) => [name, { positions }]),
  )
}

/** A sheet's normals, weights and face shapes for vertices that were copied from its own. */
function follow(source: Uint32Array, { surface }: FurSheet): Pick<Surface, 'normals' | 'weights' | 'shapes'> {
  const vectors = (all: ArrayLike<number>) => copied(source, all, 3, new Float64Array(source.length * 3))
  return {
    normals: vectors(surface.normals),
    weights: surface.weights && {
      joints: copied(source, surface.weights.joints, 4, new Uint16Array(source.length * 4)),
      shares: copied(source, surface.weights.shares, 4, new Float32Array(source.length * 4)),
    },
    shapes:
      surface.shapes &&
      new Map(
        [...surface.shapes].map(([name, { positions, normals }]) => [
          name,
          { positions: vectors(positions), normals: normals && vectors(normals) },
        ]),
      ),
  }
}

/** The rows (`size` numbers each) of some vertices, one after the other, in `out`. */
function copied<T extends Float32Array | Float64Array | Uint16Array>(
  source: Uint32Array,
  all: ArrayLike<number>,
  size: number,
  out: T,
): T {
  source.forEach((from, to) => {
    for (let k = 0; k < size; k++) out[to * size + k] = all[from * size + k]
  })
  return out
}
