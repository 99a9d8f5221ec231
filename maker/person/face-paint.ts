import { bell, clamp, knots, mix, smoothstep } from '../forms/curve'
import { hash, noise } from '../forms/noise'
import { mix3, type Vec3 } from '../forms/vec3'
import type { Picture } from '../gltf/png'
import { paintMesh, spreadPaint } from '../mesh/bake'
import { EYE_ROWS, isUpperLid, isUpperLip, lidShare, MOUTH_ROWS, POCKET_ROWS } from './face-rings'
import type { HeadField } from './head-field'
import { type HeadMesh, SEAM } from './head-mesh'
import { type HeadPart, Sheets } from './head-part'

/** Skin and make-up; sRGB, 0..1. */
export interface FacePalette {
  readonly skin: Vec3
  readonly blush: Vec3
  readonly lip: Vec3
  readonly lipDark: Vec3
  readonly liner: Vec3
  readonly lidShadow: Vec3
  readonly brow: Vec3
  readonly scalp: Vec3
  readonly freckle: Vec3
}

type Knots = readonly (readonly [number, number])[]

/** A brow by its share from the inner to the outer end; head millimetres. */
export interface BrowShape {
  readonly from: number
  readonly to: number
  readonly height: Knots
  readonly thickness: Knots
}

/** Where hair begins, head millimetres. */
export interface ScalpLines {
  /** Its edge over her forehead and temples: a height by the place across. */
  readonly forehead: Knots
  /** Its parting: a place across by how far ahead it is. Skin shows less and less between the hair to the hindmost one. */
  readonly parting: Knots
}

/** What is painted on one face. */
export interface FaceColours {
  readonly palette: FacePalette
  readonly brow: BrowShape
  readonly scalp: ScalpLines
}

/** The head's map ends here; below it lies plain skin for the rest of the body. */
const PLAIN_SKIN = 0.95
/** Heights that the map's top and this line stand for, head millimetres. */
const TOP = 122
const HEIGHT = 308
/** Over which way from the lips' parting the map closes up again, millimetres: sooner, it would squeeze their red. */
const GAP_FADES = 12

/** A place on the map that shows nothing but her skin's own colour. */
export const PLAIN_SKIN_UV = [0.5, (1 + PLAIN_SKIN) / 2] as const

/** Two numbers a vertex: wrapped round the head, wider in front, with the lips drawn apart. */
export function headUvs({ positions, marks, rings }: HeadMesh, mouthHalfWidth: number): Float32Array {
  const uvs = new Float32Array(marks.length * 2)
  const lips = new Map<string, { u: number; line: number; gap: number }>()
  const down = (y: number) => (TOP - y) / HEIGHT
  marks.forEach(({ part, column, row, side }, v) => {
    const [x, y, z] = [positions[v * 3]!, positions[v * 3 + 1]!, positions[v * 3 + 2]!]
    const up = isUpperLip(column) ? 1 : -1
    if (part === 'pocket') {
      // The mouth's lining lies behind its own piece of lip, however deep it goes.
      const { u, line, gap } = lips.get(`${column},${side}`)!
      uvs.set([u, down(line + up * gap * 0.72 * (1 - row / POCKET_ROWS.length))], v * 2)
      return
    }
    const turn = Math.atan2(x, z - SEAM) / Math.PI
    const u = 0.5 + 0.5 * turn * (1.6 - 0.6 * Math.abs(turn))
    // Both lips meet on one line: open a gap between them, in which the lining has its place.
    const share = Math.min(1, Math.abs(x) / (mouthHalfWidth + 0.5))
    const gap = z > 50 && part !== 'neck' ? 4.2 * Math.sqrt(1 - share * share) : 0
    const line = rings.parting(x)
    if (part === 'mouth' && row === 0) lips.set(`${column},${side}`, { u, line, gap })
    const above = part === 'mouth' ? up : Math.sign(y - line)
    const away = part === 'mouth' && row === 0 ? 0 : y - line
    uvs.set([u, down(y + above * gap * Math.exp(-Math.abs(away) / GAP_FADES))], v * 2)
  })
  return uvs
}

/** What the paint knows of a place on the skin. */
const VALUES = ['x', 'y', 'z', 'lip', 'lipSide', 'lid', 'lidShare', 'lidSide'] as const

/** Her face's colours: skin, blush, lips, liner, brows, and the scalp that shows between her hair. */
export function paintFace(
  head: HeadField,
  mesh: HeadMesh,
  uvs: Float32Array,
  colours: FaceColours,
  size: number,
): Picture {
  const values = new Float64Array(mesh.marks.length * VALUES.length)
  const rim = new Map<string, number>()
  mesh.marks.forEach(({ part, column, row, side }, v) => {
    if (part === 'mouth' && row === 0) rim.set(`${column},${side}`, v)
    // The mouth's lining goes on in the colour of its lip: darker paint would show in the corners as crumbs.
    const at = 3 * (part === 'pocket' ? rim.get(`${column},${side}`)! : v)
    const [x, y, z] = [mesh.positions[at]!, mesh.positions[at + 1]!, mesh.positions[at + 2]!]
    const lip = part === 'mouth' ? MOUTH_ROWS[row]! : part === 'pocket' ? 0 : 4
    const lid = part === 'eye' ? EYE_ROWS[row]! : part === 'lidEdge' ? -1 - row : 14
    const onLip = part === 'mouth' || part === 'pocket'
    const onLid = part === 'eye' || part === 'lidEdge'
    values.set(
      [
        x,
        head.unsqueeze(y),
        z,
        lip,
        onLip && !isUpperLip(column) ? -1 : 1,
        lid,
        onLid ? lidShare(column) : 0.5,
        onLid && !isUpperLid(column) ? -1 : 1,
      ],
      v * VALUES.length,
    )
  })
  const face = new FacePaint(colours)
  const pixels = new Uint8Array(size * size * 4)
  const painted = new Uint8Array(size * size)
  const place = new Float64Array(VALUES.length)
  paintMesh({ mesh, uvs }, size, pixels, painted, (corners, shares, out) => {
    const [a, b, c] = [corners[0]!, corners[1]!, corners[2]!]
    for (let k = 0; k < place.length; k++)
      place[k] =
        shares[0]! * values[a * place.length + k]! +
        shares[1]! * values[b * place.length + k]! +
        shares[2]! * values[c * place.length + k]!
    const colour = face.at(place as unknown as Place)
    for (let k = 0; k < 3; k++) out[k] = 255 * clamp(colour[k]!)
    out[3] = 255
  })
  spreadPaint(size, pixels, painted, MARGIN)
  const plain = [...colours.palette.skin.map((v) => Math.round(v * 255)), 255]
  for (let at = 0; at < size * size; at++)
    if (at >= Math.ceil(size * PLAIN_SKIN) * size || !pixels[at * 4 + 3]) pixels.set(plain, at * 4)
  return { width: size, height: size, pixels }
}

/** Pixels that colour is carried on beyond the skin's map, so that smaller copies don't bleed. */
const MARGIN = 12

type Place = readonly [
  x: number,
  y: number,
  z: number,
  lip: number,
  lipSide: number,
  lid: number,
  lidShare: number,
  lidSide: number,
]

const FRECKLES = Array.from({ length: 64 }, (_, i) => ({
  x: 3 + Math.abs(hash(i, 0, 21) + hash(i, 1, 21) - 1) * 38,
  y: -19 + (hash(i, 2, 21) + hash(i, 3, 21) - 1) * 11,
  radius: 0.35 + 0.45 * hash(i, 4, 21),
  strength: 0.4 + 0.6 * hash(i, 5, 21),
}))

class FacePaint {
  readonly #palette: FacePalette
  readonly #brow: BrowShape
  readonly #browHeight: (share: number) => number
  readonly #browThickness: (share: number) => number
  readonly #hairEdge: (x: number) => number
  readonly #parting: (z: number) => number
  readonly #partingEnd: number
  /** Skin that turns away from the light, redder, and that catches it: they model the face where lamps leave it flat. */
  readonly #shadow: Vec3
  readonly #light: Vec3
  #colour: Vec3 = [0, 0, 0]

  constructor({ palette, brow, scalp }: FaceColours) {
    this.#palette = palette
    const [r, g, b] = palette.skin
    this.#shadow = [r * 0.94, g * 0.67, b * 0.65]
    this.#light = [mix(r, 1, 0.7), mix(g, 1, 0.42), mix(b, 1, 0.42)]
    this.#brow = brow
    this.#browHeight = knots(brow.height)
    this.#browThickness = knots(brow.thickness)
    this.#hairEdge = knots(scalp.forehead)
    this.#parting = knots(scalp.parting)
    this.#partingEnd = scalp.parting[0]![0]
  }

  at([across, y, z, lip, lipSide, lid, share, lidSide]: Place): Vec3 {
    const p = this.#palette
    const x = Math.abs(across)
    const front = smoothstep(20, 55, z)
    const edge = this.#hairEdge(across)
    const hidden = Math.max(scalp(x, y, z), 0.5 * front * this.#roots(x, y, edge))
    const covered = this.#parted(across, y, z, edge, hidden)
    if (covered > 0.94) return p.scalp
    const cloud = (noise(x * 0.09 + 3, y * 0.09, z * 0.05) - 0.5) * 1.4
    this.#colour = [
      p.skin[0] * (1 + 0.012 * cloud * front),
      p.skin[1] * (1 + 0.02 * cloud * front),
      p.skin[2],
    ]

    const spot = (cx: number, cy: number, sx: number, sy: number) =>
      Math.exp(-0.5 * (((x - cx) / sx) ** 2 + ((y - cy) / sy) ** 2))
    const flush = 0.24 * spot(41, -26, 13, 10) + 0.18 * spot(0, -32, 10, 6) + 0.09 * spot(0, -90, 12, 7)
    this.#lay(p.blush, front * (flush + 0.1 * spot(20, -18, 14, 6)))
    const hollows =
      0.05 * spot(50, -44, 9, 11) +
      0.08 * spot(17, 4, 5, 8) +
      0.09 * spot(14, -20, 5, 12) +
      0.22 * spot(0, -74.5, 9, 2.6) +
      0.12 * spot(0, -47, 3, 3)
    // The neck goes on in plain skin.
    this.#lay(this.#shadow, hollows * smoothstep(-20, 10, z) * smoothstep(-112, -92, y))
    const heights =
      0.2 * spot(0, -12, 4, 17) +
      0.24 * spot(0, -30, 4, 3.6) +
      0.3 * spot(43, -13, 10, 4.5) +
      0.16 * spot(0, 38, 22, 14) +
      0.22 * spot(0, -89, 7, 5)
    this.#lay(this.#light, front * heights)
    if (z > 50 && y < -6 && y > -36) this.#lay(p.freckle, 0.28 * freckles(x, y) * smoothstep(9, 14, x))
    if (z > 78) this.#nose(x, y, z)
    this.#lay(this.#shadow, 0.3 * front * smoothstep(edge - 14, edge, y) ** 2)
    // Warmer than roots under hair: thin on skin, those turn grey.
    this.#lay(mix3(p.scalp, p.freckle, 0.5), sideburn(x, y, z))
    this.#lay(p.scalp, covered)
    this.#browAt(x, y)
    if (lid < 13) this.#lids(lid, share, lidSide > 0)
    if (lip < 1.35) this.#lips(x, lip, lipSide > 0)
    return this.#colour
  }

  #lay(colour: Vec3, share: number): void {
    if (share < 1e-3) return
    const t = clamp(share)
    const c = this.#colour
    this.#colour = [mix(c[0], colour[0], t), mix(c[1], colour[1], t), mix(c[2], colour[2], t)]
  }

  /** How much hair covers a place, given what does away from her parting: roots close in on a thin line of skin. */
  #parted(across: number, y: number, z: number, edge: number, hidden: number): number {
    if (y < 60) return hidden
    const off = across - this.#parting(z)
    const roots = 0.95 * bell(off, 8) * smoothstep(edge - 4, edge + 1, y)
    const open = smoothstep(this.#partingEnd + 6, this.#partingEnd + 20, z)
    return Math.max(hidden, roots) * (1 - 0.32 * open * bell(off, 0.8))
  }

  /** Hair too fine for a shape of its own, thinning out before the edge. */
  #roots(x: number, y: number, edge: number): number {
    return smoothstep(edge - 10, edge + 4, y + 6 * (noise(x * 1.8, y * 0.2, 6) - 0.5))
  }

  #nose(x: number, y: number, z: number): void {
    // Soft all round: with a border they are two specks under her nose from afar.
    const nostril = Math.hypot((x - 4.9) / 2.9, (y + 41.1) / 1.8)
    if (z > 84) this.#lay([0.42, 0.19, 0.16], 0.75 * smoothstep(1.5, 0.2, nostril))
    const wing = Math.hypot(x - 7.8, y + 34.5) - 6.4
    const crease = Math.exp((-wing * wing) / 1.6) * smoothstep(-42, -38, y) * smoothstep(-27, -31, y)
    if (x > 9) this.#lay(this.#shadow, 0.22 * crease)
  }

  #browAt(x: number, y: number): void {
    const share = (x - this.#brow.from) / (this.#brow.to - this.#brow.from)
    if (share < -0.1 || share > 1.1 || y < 10 || y > 40) return
    const t = clamp(share)
    const off = y - this.#browHeight(t) - 0.2
    // Where it is no wider than a hair or two, gaps would leave crumbs; so would they where sorrow draws it out.
    const even = Math.max(smoothstep(0.55, 0.85, t), 0.7 * smoothstep(0.3, 0.05, t))
    const strand = mix(browStrand(x - this.#brow.from, off), 0.5, even)
    // Its border is where hairs end, each at its own place.
    const away = Math.abs(off) / (this.#browThickness(t) * 0.62) + 0.4 * (0.5 - strand)
    const ends = smoothstep(-0.1, 0.14, share + 0.1 * (strand - 0.5)) * smoothstep(1.04, 0.8, share)
    this.#lay(this.#palette.brow, (0.62 + 0.33 * strand) * smoothstep(1.25, 0.55, away) * ends)
  }

  #lids(away: number, share: number, upper: boolean): void {
    const { liner, lidShadow } = this.#palette
    const middle = Math.sqrt(Math.max(0, Math.sin(Math.PI * share)))
    // Both lids' shadows end before the corners, or a line would part them there.
    const apart = smoothstep(0, 0.35, share) * smoothstep(1, 0.8, share)
    if (upper) {
      this.#lay(lidShadow, 0.32 * smoothstep(10, 3, away) * apart)
      this.#lay(this.#shadow, 0.5 * Math.exp(-(((away - 3.4) / 0.6) ** 2)) * middle)
      const line = smoothstep(mix(0.8, 1.9, share), mix(0.3, 0.9, share), away)
      this.#lay(liner, 0.92 * line * smoothstep(0, 0.12, share))
    } else {
      this.#lay(lidShadow, 0.25 * smoothstep(4.5, 0.5, away) * apart)
      this.#lay(liner, 0.45 * smoothstep(0.9, 0.2, away) * smoothstep(0.25, 0.9, share))
    }
    if (away >= 0) return
    // Beside her nose one sees between shut lids from the side: lined, that is a black hole.
    const bare = mix3(this.#palette.skin, LID_EDGE, 0.4)
    this.#lay(upper ? mix3(bare, liner, smoothstep(0.08, 0.3, share)) : bare, 0.88)
  }

  #lips(x: number, s: number, upper: boolean): void {
    const { lip, lipDark } = this.#palette
    const red = (1 - smoothstep(0.8, 1.15, s)) * (1 - 0.45 * smoothstep(15, 21, x))
    this.#lay(lip, 0.74 * red)
    if (upper) this.#lay(lipDark, 0.16 * red)
    this.#lay(lipDark, 0.3 * smoothstep(17, 20.2, x) * smoothstep(0.9, 0.3, s))
    const shine = upper ? 0 : Math.exp(-(((s - 0.5) / 0.2) ** 2)) * smoothstep(14, 4, x)
    this.#lay([0.96, 0.68, 0.64], 0.4 * red * shine)
  }
}

/** What shows in her skin on the lower lids' edges: bare of her own tone, it lined dark faces with white. */
const LID_EDGE: Vec3 = [0.95, 0.55, 0.51]

function freckles(x: number, y: number): number {
  let strongest = 0
  for (const freckle of FRECKLES) {
    const away = (x - freckle.x) ** 2 + (y - freckle.y) ** 2
    if (away < 4) strongest = Math.max(strongest, freckle.strength * Math.exp(-away / freckle.radius ** 2))
  }
  return strongest
}

/** How much of a brow's hair covers a place, 0..1; millimetres along the brow and off its middle. */
function browStrand(along: number, off: number): number {
  return smoothstep(0.3, 0.7, noise((off - BROW_RISE * along) * 1.7, along * 0.25, 9))
}

/** How steeply a brow's painted hairs rise outwards. */
const BROW_RISE = 0.4

/** Where hair grows: behind a line from the forehead down past the temples to the nape. */
function scalp(x: number, y: number, z: number): number {
  const line =
    mix(77, 13, smoothstep(30, 70, x) * smoothstep(66, 14, z)) + 3 * (noise(x * 0.5, z * 0.3, 4) - 0.5)
  // Behind her ears and at her nape, hidden by hair that falls from higher up: lower down it would be a dark patch as she
  // sleeps on her side, and under her lobe a smudge where hair is tucked back.
  const low = mix(-15, 2, smoothstep(8, 50, x))
  // Under the skull her neck lies farther ahead than the skin behind her ears.
  const back = z - 12 * smoothstep(45, 25, x)
  // It fades out wide and smooth: drawn hair by hair, its end is a ragged patch on her neck.
  const behind = smoothstep(-34, -46, back) * smoothstep(low - 5, low + 22, y)
  return 0.95 * Math.max(smoothstep(line - 1, line + 13, y), behind)
}

/** Short fine hairs before her ears, fewer the lower they grow. */
function sideburn(x: number, y: number, z: number): number {
  if (x < 45 || z < -8 || z > 48) return 0
  const strand = noise(z * 2.2 + y * 0.7, y * 0.1, 6)
  const end = mix(-24, 0, smoothstep(8, 44, z))
  const grown = smoothstep(end, end + 26, y + 8 * (strand - 0.5)) * smoothstep(48, 41, z)
  return (0.45 + 0.5 * strand) * grown * smoothstep(45, 60, x) * smoothstep(-8, 2, z)
}

/** Half the width of a brow's hair in its middle, millimetres. */
const BROW_HAIR = 0.2

/** The brows' single hairs, lying on the skin; their colours only shade the look's own. */
export function browHairs(
  brow: BrowShape,
  count: number,
  skinAt: (x: number, y: number) => number,
): HeadPart {
  const height = knots(brow.height)
  const thickness = knots(brow.thickness)
  const across = (share: number) => mix(brow.from, brow.to, share)
  const sheets = new Sheets()
  for (const side of [1, -1])
    for (let i = 0; i < count; i++) {
      const share = 0.86 * hash(i, 0, 5) ** 0.82
      const off = hash(i, 1, 5) - 0.5
      const [x, y] = [across(share), height(share) + off * thickness(share)]
      const [before, after] = [Math.max(0, share - 0.05), Math.min(1, share + 0.05)]
      const slope = Math.atan((height(after) - height(before)) / (across(after) - across(before)))
      const rise = mix(0.9, 0.12, smoothstep(0, 0.35, share)) * (off > 0 ? 0.55 : 1)
      const converge = (off > 0 ? -0.35 : 0.25) * smoothstep(0.2, 0.6, share)
      const turn = slope + rise + converge + (hash(i, 2, 5) - 0.5) * 0.25
      const size = mix(4, 6, smoothstep(0, 0.3, share)) * mix(1, 0.5, share) * (0.8 + 0.4 * hash(i, 3, 5))
      const shade = 0.85 + 0.4 * hash(i, 4, 5)
      // Pointed at both ends: as even strokes they are a pattern of tiles.
      for (const [t, edge] of [
        [0, 0],
        [0.45, BROW_HAIR],
        [0.45, -BROW_HAIR],
        [1, 0],
      ] as const) {
        const [px, py] = [x + Math.cos(turn) * size * t, y + Math.sin(turn) * size * t - 0.4 * t * t]
        const z = skinAt(px, py) + 0.15 + 0.35 * Math.sin(Math.PI * t)
        sheets.points.push(side * (px + Math.sin(turn) * edge), py - Math.cos(turn) * edge, z)
        sheets.colours.push(shade, shade, shade)
      }
      sheets.sheet(2, 2, { flip: side < 0 })
    }
  return { mesh: sheets.mesh, colours: sheets.colours }
}
