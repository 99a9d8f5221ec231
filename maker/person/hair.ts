import { bell, clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { type Field, gradient } from '../forms/field'
import { hash } from '../forms/noise'
import { add, cross, distance, dot, mix3, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { type Picture, toSrgb } from '../gltf/png'
import { type HeadPart, Sheets } from './head-part'

/**
 * Hair as guides: each is a path of the same number of points from the parting to the tips, in head millimetres.
 * Between neighbouring guides lies a sheet on which locks are laid like roof tiles.
 */
export interface HairSheet {
  readonly guides: readonly (readonly Vec3[])[]
  /** On which side of the parting it falls: 1 is her left. */
  readonly side: 1 | -1
  /** How much of its guides' length the hair has, across the sheet. */
  readonly lengths: readonly number[]
  readonly locks: number
  /** Thin locks that lie loose on top. */
  readonly strands: number
  /** How much of the style's wave it has. */
  readonly wave: number
}

/** Linear light at the root, half way down and at the tips. */
export type HairColours = readonly [root: Vec3, middle: Vec3, tip: Vec3]

/** Hair that hangs from a joint of its own. Metres, in the model's space. */
export interface HairStrand {
  readonly joint: string
  /** On her left or her right. */
  readonly side: 1 | -1
  /** From where down her head hands it over, and from where on the joint has it alone. */
  readonly heights: readonly [from: number, to: number]
  /** The same from back to front. */
  readonly ahead: readonly [from: number, to: number]
}

/** Hair that lies on her nape and shoulders, and falls past her neck when she bows. */
export interface HairFall {
  readonly joint: string
  /** On her left or her right. */
  readonly side: 1 | -1
  /** From where down her head hands it over, and from where on the joint has it alone. */
  readonly heights: readonly [from: number, to: number]
}

export interface HairStyle {
  readonly sheets: readonly HairSheet[]
  readonly strands: readonly HairStrand[]
  readonly falls: readonly HairFall[]
  readonly colours: HairColours
  /** How far a lock swings from side to side, millimetres, and how often over its length. */
  readonly wave: number
  readonly waves: number
}

interface Lock {
  /** Its place across the sheet, 0..1. */
  readonly at: number
  readonly from: number
  readonly to: number
  /** Millimetres. */
  readonly width: number
  readonly thick: number
  readonly lift: (t: number) => number
  readonly swing: number
  readonly phase: number
  readonly tone: number
  /** Tilted about its length, radians, so that each covers its neighbour's edge. */
  readonly tilt: number
  readonly pointed: boolean
  /** Points around its upper side, from edge to edge, and along its length. */
  readonly columns: number
  readonly steps: number
}

/** A ribbon of fine single hairs, from their roots to their ends. */
interface Wisp {
  readonly steps: number
  /** Which hairs of the picture it shows, 0..1. */
  readonly chance: number
  /** Where its two edges run: on the sheet, how far off it and at least off her skin (millimetres), and how much of it shows. */
  readonly edges: readonly [WispEdge, WispEdge]
  readonly light: number
}

type WispEdge = (share: number) => {
  readonly at: number
  readonly t: number
  readonly lift: number
  readonly clear: number
  readonly dense: number
}

/** Tufts along the front edge of a sheet. */
const HAIRLINE = 34
/** Wisps that stand off a sheet. */
const FLYAWAYS = 14
/** A lock at her nape belongs to its side by at least so much, millimetres. */
const ASIDE = 15
/** How round her head is under the parting, millimetres. */
const CROWN = 80
const UNDER = { across: 11, along: 13 }

/**
 * Hair as a part of the head, with the light that it turns to instead of its own folds. `cores` says what carries each
 * vertex: the middle of its lock, which moves as one, on the side of the parting that it grows on. Head millimetres.
 */
export type HairPart = HeadPart & { readonly normals: Float64Array; readonly cores: Float64Array }

/**
 * All of her hair: the mass, and the strands that lie loose on it, which fade out to their edges and ends.
 * `solid` is what it may not sink into: head, neck and clothes, in head millimetres. */
export function hair(
  style: HairStyle,
  solid: Field,
): { readonly mass: HairPart; readonly strands: HairPart } {
  const brush = new Brush(style, solid)
  style.sheets.forEach((sheet, s) => {
    const random = (i: number, k: number) => hash(i, k, s + 40)
    const length = (at: number) => curveThrough(sheet.lengths, at)
    if (sheet.locks) brush.under(sheet, length)
    for (let i = 0; i < sheet.locks; i++) {
      const at = i / Math.max(1, sheet.locks - 1)
      brush.lock(sheet, {
        at: clamp(at + (random(i, 0) - 0.5) * 0.3 * (i && i < sheet.locks - 1 ? 1 / sheet.locks : 0)),
        from: 0,
        to: length(at) * (0.93 + 0.07 * random(i, 1)),
        width: (1.9 + 0.5 * random(i, 2)) / sheet.locks,
        thick: 9 + 4 * random(i, 3),
        // Roots lie flat, or they would stand up along the parting.
        lift: (t) => 1.5 * smoothstep(0, 0.08, t) + 2 * random(i, 4) * smoothstep(0.15, 0.45, t),
        swing: style.wave * sheet.wave,
        phase: at * 3 + (random(i, 5) - 0.5) * 0.5,
        tone: 0.95 + 0.1 * random(i, 6),
        tilt: 0.2,
        pointed: false,
        columns: 5,
        steps: 21,
      })
    }
    for (let i = 0; sheet.locks && i < HAIRLINE; i++) {
      // They grow out of her forehead and run under the first lock: hair doesn't begin along a line.
      const root = 0.002 + (0.42 * (i + random(i, 12))) / HAIRLINE
      const out = -0.03 - 0.04 * random(i, 13)
      const run = 0.07 + 0.1 * random(i, 14)
      const edge = (width: number) => (share: number) => ({
        at: mix(out, 0.045, share ** 1.3),
        t: Math.max(0, root + run * share + width),
        lift: -4,
        clear: 0.7 + 1.5 * share,
        dense: smoothstep(0, 0.35, share),
      })
      const light = 0.82 + 0.12 * random(i, 15)
      brush.wisp(sheet, { steps: 4, chance: random(i, 16), edges: [edge(-0.045), edge(0.045)], light })
    }
    for (let i = 0; sheet.locks && i < FLYAWAYS; i++) {
      // On edge, so that they show where they stand out against what is behind her.
      const at = (i + random(i, 17)) / FLYAWAYS
      const root = 0.04 + 0.25 * random(i, 18)
      const run = 0.14 + 0.18 * random(i, 19)
      const height = 3 + 6 * random(i, 20)
      const edge = (stands: number) => (share: number) => ({
        at: clamp(at + 0.04 * (random(i, 22) - 0.5) * share),
        t: root + run * share,
        lift: mix(1, height * stands, Math.sin(Math.PI * share ** 0.7)),
        clear: 2,
        dense: 0.7 * smoothstep(0, 0.25, share) * smoothstep(1, 0.5, share),
      })
      brush.wisp(sheet, { steps: 9, chance: random(i, 21), edges: [edge(0.4), edge(1)], light: 0.75 })
    }
    for (let i = 0; i < sheet.strands; i++) {
      const at = clamp((i + 0.2 + 0.6 * random(i, 7)) / sheet.strands, 0.02, 0.98)
      const start = 0.06 + 0.28 * random(i, 8)
      brush.lock(sheet, {
        at,
        from: start,
        to: length(at) * (0.88 + 0.16 * random(i, 9)),
        width: 0.55 / sheet.strands,
        thick: 4,
        lift: (t) => mix(-2, 8, smoothstep(start, start + 0.25, t)),
        swing: style.wave * sheet.wave * 1.15,
        phase: at * 3 + (random(i, 10) - 0.5) * 1.2,
        tone: 1.06 + 0.1 * random(i, 11),
        tilt: 0,
        pointed: true,
        columns: 3,
        steps: 12,
      })
    }
  })
  return brush.parts()
}

class Growing {
  readonly sheets = new Sheets()
  readonly #normals: number[] = []
  readonly #cores: number[] = []

  /** A vertex of a lock whose middle is at `core`. */
  add({ side }: HairSheet, core: Vec3, point: Vec3, normal: Vec3): void {
    this.sheets.points.push(...point)
    this.#normals.push(...normal)
    this.#cores.push(side * Math.max(ASIDE, side * core[0]), core[1], core[2])
  }

  part(): HairPart {
    const { mesh, uvs, colours } = this.sheets
    const [normals, cores] = [this.#normals, this.#cores].map((list) => Float64Array.from(list))
    return { mesh, uvs, colours, normals: normals!, cores: cores! }
  }
}

class Brush {
  readonly #style: HairStyle
  readonly #solid: Field
  readonly #mass = new Growing()
  readonly #loose = new Growing()

  constructor(style: HairStyle, solid: Field) {
    this.#style = style
    this.#solid = solid
  }

  parts() {
    return { mass: this.#mass.part(), strands: this.#loose.part() }
  }

  /** The dark layer below the locks, through which no scalp or daylight shows. */
  under(sheet: HairSheet, length: (at: number) => number): void {
    const { sheets } = this.#mass
    for (let i = 0; i < UNDER.across; i++) {
      const at = i / (UNDER.across - 1)
      for (let j = 0; j < UNDER.along; j++) {
        const down = (j / (UNDER.along - 1)) ** 1.2
        const t = down * length(at) * mix(0.66, 0.81, smoothstep(0, 0.25, at))
        const { point, normal } = this.#place(sheet, at, t, mix(-2.5, -11, smoothstep(0.4, 0.65, t)))
        this.#mass.add(sheet, point, point, normal)
        // To and fro over the picture: spread over the whole sheet, single hairs would be as broad as locks.
        sheets.uvs.push(i % 2 ? 0.45 : 0.3, down * 0.93 * LENGTHS)
        // It shows along the front edge, where it is lit.
        const light = mix(0.78, 0.5, smoothstep(0.05, 0.25, at)) / BRIGHTEST
        sheets.colours.push(light, light, light)
      }
    }
    sheets.sheet(UNDER.across, UNDER.along, { flip: sheet.side < 0 })
  }

  /** Single hairs side by side, thinning out towards both ends. */
  wisp(sheet: HairSheet, { steps, chance, edges, light }: Wisp): void {
    const { sheets } = this.#loose
    for (let i = 0; i < steps; i++) {
      const share = i / (steps - 1)
      for (const [k, edge] of edges.entries()) {
        const { at, t, lift, clear, dense } = edge(share)
        const { point, normal } = this.#place(sheet, at, t, lift, 0, clear)
        this.#loose.add(sheet, point, point, normal)
        sheets.uvs.push(chance + k * 0.1, mix(WISPS, 1, share))
        const shade = light / BRIGHTEST
        sheets.colours.push(shade, shade, shade, dense)
      }
    }
    // Seen from either side.
    for (const flip of [true, false]) sheets.sheet(steps, 2, { flip })
  }

  lock(sheet: HairSheet, lock: Lock): void {
    const { steps } = lock
    const growing = lock.pointed ? this.#loose : this.#mass
    const { sheets } = growing
    const line = Array.from({ length: steps + 1 }, (_, i) => {
      // Closer together over the crown, where the hair turns most.
      const t = mix(lock.from, lock.to, (i / steps) ** 1.12)
      const turn = lock.phase + t * this.#style.waves * 2 * Math.PI
      const loose = smoothstep(0.36, 0.62, t) * lock.swing
      const place = this.#place(
        sheet,
        lock.at,
        t,
        lock.lift(t) + Math.cos(turn) * 0.8 * loose,
        Math.sin(turn) * loose,
      )
      return { ...place, t }
    })
    // Twice, or it would show where a shoulder pushed it aside.
    for (let round = 0; round < 2; round++) {
      const points = line.map(({ point }) => point)
      for (let i = 1; i < steps; i++)
        line[i]!.point = mix3(points[i]!, mix3(points[i - 1]!, points[i + 1]!, 0.5), 0.5)
    }
    // A tip goes on the way its lock came, wherever a shoulder pushed it.
    const [before, last] = [line[steps - 2]!.point, line[steps - 1]!.point]
    line[steps]!.point = mix3(line[steps]!.point, add(last, sub(last, before)), 0.7)
    const chance = hash(Math.round(lock.at * 1e4), Math.round(lock.thick * 100), 3)
    line.forEach(({ point, normal, across, apart, t }, i) => {
      const share = (i / steps) ** 1.12
      const way = normalize(sub(line[Math.min(steps, i + 1)]!.point, line[Math.max(0, i - 1)]!.point))
      const up = normalize(add(normal, way, -dot(normal, way)))
      const side = normalize(cross(way, up))
      const flip = dot(side, across) < 0 ? -1 : 1
      // Where locks leave the parting they lie flat, or the crown would be notched.
      const tilt = lock.tilt * smoothstep(0.1, 0.45, t)
      const [ct, st] = [Math.cos(tilt), Math.sin(tilt)]
      // Over the crown they shine as one.
      const smooth = mix(2.4, 0.55, smoothstep(0.1, 0.4, t))
      const wide = add(scale(side, flip * ct), up, -st)
      const high = add(scale(up, ct), side, flip * st)

      // Loose locks end in points, some early and slender, some late; the others were cut and close the hem.
      const taper = lock.pointed ? mix(0.45, 0.75, (chance * 7) % 1) : mix(0.5, 0.7, (chance * 7) % 1)
      const tip = 1 - (lock.pointed ? 0.7 : 0.45) * clamp((share - taper) / (1 - taper)) ** 2
      const root = lock.pointed ? smoothstep(0, 0.25, share) : 0.85 + 0.15 * smoothstep(0, 0.1, share)
      const width = clamp(apart * lock.width, 4, 30) * mix(0.12, 1, root) * mix(0.05, 1, tip)
      const thick =
        lock.thick * Math.min(1, width / 14) * mix(0.06, 1, smoothstep(0.06, 0.6, share)) * mix(0.1, 1, tip)
      // Over the crown it follows her head: flat, its edges would stand up and notch her outline.
      const round = (width ** 2 / (8 * CROWN)) * smoothstep(0.45, 0.2, t)
      for (let k = 0; k < lock.columns; k++) {
        const turn = (k / (lock.columns - 1)) * Math.PI
        const [x, y] = [-Math.cos(turn), Math.sin(turn)]
        const bend = (y * 0.5 - x * x * 0.35) * thick - round * x * x
        growing.add(
          sheet,
          point,
          add(add(point, wide, (x * width) / 2), high, bend),
          normalize(add(add(scale(normal, smooth), wide, x * 0.45), high, 0.15 + 0.5 * y)),
        )
        sheets.uvs.push(chance + (width / 90) * (k / (lock.columns - 1)), (t / lock.to) * LENGTHS)
        const light = (lock.tone * mix(0.82, 1.03, y) * mix(0.8, 1, smoothstep(0, 0.12, t))) / BRIGHTEST
        sheets.colours.push(light, light, light)
        if (lock.pointed) sheets.colours.push(y * smoothstep(0, 0.16, share) * smoothstep(1, 0.6, share))
      }
    })
    sheets.sheet(steps + 1, lock.columns)
  }

  /** A place on the sheet, `lift` above it and `aside` along it, pushed out of whatever it would sink into. */
  #place(sheet: HairSheet, at: number, t: number, lift: number, aside = 0, least?: number) {
    const here = this.#on(sheet, at, t)
    const [left, right] = [at < 0 ? at - 0.02 : Math.max(0, at - 0.02), Math.min(1, at + 0.02)]
    const span = sub(this.#on(sheet, right, t), this.#on(sheet, left, t))
    const along = sub(this.#on(sheet, at, Math.min(1, t + 0.01)), this.#on(sheet, at, Math.max(0, t - 0.01)))
    let normal = normalize(cross(span, along))
    if (dot(normal, [here[0], here[1] > 20 ? here[1] - 20 : 0, here[2] + 10]) < 0) normal = scale(normal, -1)
    const fromHead = normalize(gradient(this.#solid, ...here, 2))
    normal = normalize(mix3(normal, fromHead, smoothstep(0.5, 0.25, t)))
    const across = normalize(cross(normalize(along), normal))
    let point = add(add(here, normal, lift), across, aside)
    // Along the parting the roots come out of the skin: lying on it, they would end in steps.
    const clearance = least ?? mix(-1.5, 2 + Math.max(0, lift), smoothstep(0, 0.035, t))
    for (let round = 0; round < 3; round++) {
      const depth = clearance - this.#solid(...point)
      if (depth > 0) point = add(point, normalize(gradient(this.#solid, ...point, 0.8)), depth)
    }
    return { point, normal, across, apart: distance(span, [0, 0, 0]) / (right - left) }
  }

  /** A point of the sheet; below 0 it goes on beyond its front edge. */
  #on(sheet: HairSheet, at: number, t: number): Vec3 {
    if (at < 0) return sub(scale(this.#on(sheet, 0, t), 2), this.#on(sheet, -at, t))
    const along = (axis: 0 | 1 | 2) =>
      curveThrough(
        sheet.guides.map((guide) =>
          curveThrough(
            guide.map((point) => point[axis]),
            t,
          ),
        ),
        at,
      )
    return [along(0), along(1), along(2)]
  }
}

/** The lightest lock against the picture's own colours. Vertex colours end at 1, so the picture is that much lighter. */
const BRIGHTEST = 1.2

/** How far down a lock turns into the light from above and shines, by share of its length. */
const SHEEN = 0.24

/** Pixels a side. */
export const STRANDS_SIZE = 256

/**
 * Where the picture's lengths end and its single hairs begin, from the top. Nothing is drawn between the two, or its
 * smaller sizes would mix them.
 */
export const LENGTHS = 0.8
const WISPS = 0.9
/** Hairs that end together in a point, pixels, and how much of the length their ends take up. */
const TUFT = 17
const ENDS = 0.17

/**
 * Single hairs as light and dark streaks, from root to tip, where they end in tufts. Below lies a row of short fine
 * hairs with gaps between them, for what lies loose.
 */
export function strandPicture([root, middle, tip]: HairColours, size: number): Picture {
  const pixels = new Uint8Array(size * size * 4)
  const scale = size / STRANDS_SIZE
  const hairColour = (t: number): Vec3 =>
    t < 0.5 ? mix3(root, middle, smoothstep(0, 0.45, t)) : mix3(middle, tip, smoothstep(0.45, 1, t))
  for (let x = 0; x < size; x++) {
    const fine = hash(x, 0, 77)
    const coarse = hash(Math.floor(x / 5), 1, 77)
    const lock =
      0.5 + 0.5 * Math.sin((x / size) * 2 * Math.PI * 9 + 3 * Math.sin((x / size) * 2 * Math.PI * 2))
    const light = 0.72 + 0.28 * (0.3 * fine + 0.35 * coarse + 0.35 * lock)
    const tuft = x / scale / TUFT
    const off = Math.abs((tuft % 1) * 2 - 1)
    const end = 0.98 - ENDS * (0.25 * hash(Math.floor(tuft), 2, 77) + 0.6 * off ** 1.3 + 0.15 * fine)
    const stray = hash(x, 3, 77) > 0.6 ? 0.4 + 0.6 * hash(x, 4, 77) : 0
    for (let y = 0; y < size; y++) {
      const v = (y + 0.5) / size
      const wisp = (v - WISPS) / (1 - WISPS)
      const t = wisp < 0 ? v / LENGTHS : 0.35 * wisp
      const sheen = wisp < 0 ? 1 + 0.3 * bell(t - SHEEN - 0.03 * (coarse - 0.5), 0.07) : 1
      const cover =
        wisp < 0 ? clamp(0.5 + (end - t) * 30) : stray * smoothstep(0, 0.15, wisp) * smoothstep(1, 0.5, wisp)
      const colour = hairColour(t).map((c) => toSrgb(Math.min(1, c * BRIGHTEST * sheen)) * light)
      pixels.set([...colour.map(Math.round), Math.round(255 * cover)], (y * size + x) * 4)
    }
  }
  return { width: size, height: size, pixels }
}
