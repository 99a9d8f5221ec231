import { clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { type Field, gradient } from '../forms/field'
import { hash, noise } from '../forms/noise'
import { add, cross, distance, dot, mix3, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { BRIGHTEST, type HairColours, LENGTHS, SOLID, WISPS } from './hair-picture'
import { type HeadPart, Sheets } from './head-part'

/**
 * Hair as guides: each is a path of the same number of points from the parting to the tips, in head millimetres.
 * Between neighbouring guides lies a sheet on which locks are laid like roof tiles.
 */
export interface HairSheet extends LooseHair {
  /** On which side of the parting it falls: 1 is her left. */
  readonly side: 1 | -1
  /** How many locks lie side by side. */
  readonly locks: number
  /** How far down its foremost guide fine hairs grow before it, by share of its way. */
  readonly hairline: number
}

/** Single strands that lie along guides. */
export interface LooseHair {
  readonly guides: readonly (readonly Vec3[])[]
  /** How much of its guides' length the hair has, across them. */
  readonly lengths: readonly number[]
  readonly strands: number
  /** Of a strand, millimetres. */
  readonly width: number
}

/** Joints that hair hangs from, one below the other. Metres, in the model's space. */
export interface HairChain {
  readonly joints: readonly string[]
  /** Where each joint is, and where the hair ends. */
  readonly points: readonly Vec3[]
}

export interface HairStyle {
  readonly sheets: readonly HairSheet[]
  /** What lies on her skin and goes with it: swinging, it would show from her other side as a whisker. */
  readonly onSkin: readonly LooseHair[]
  /** From her face round her right side, her nape and her left side. */
  readonly chains: readonly HairChain[]
  readonly colours: HairColours
  /** How far a lock swings from side to side, millimetres, and how often over its length. */
  readonly wave: number
  readonly waves: number
}

/** A lock of the mass: a strip of the sheet that is joined to its neighbours until it hangs free and ends in a point. */
interface Lock {
  /** Between which lines down the sheet it grows, 0..1. */
  readonly between: readonly [number, number]
  /** Where on its way from the parting it begins, hangs free and ends. */
  readonly way: readonly [from: number, free: number, to: number]
  /** How far off the sheet its two edges and its middle lie, millimetres. */
  readonly lift: (t: number) => readonly [number, number, number]
  /** How far its tip turns aside, millimetres. */
  readonly aside: number
  readonly tone: number
  readonly columns: number
  /** Steps until it hangs free, and from there. */
  readonly steps: readonly [number, number]
}

/** A thin lock by itself, which fades out to its edges and ends. */
interface Strand {
  /** Its places across the sheet where it begins and ends, about 0..1. */
  readonly at: readonly [from: number, to: number]
  readonly way: readonly [from: number, to: number]
  readonly steps: number
  readonly tone: number
}

/** Tufts of fine hairs that grow out of her forehead and temples before a sheet and sweep back into it. */
const HAIRLINE = {
  /** So many over the whole way down. */
  tufts: 128,
  steps: 3,
  /** How far each goes down with the sheet's edge, by share of the way down. */
  sweep: [0.07, 0.14],
  /** How far before the edge they begin and behind it they end, and how wide they are, millimetres. */
  out: [1, 13],
  over: 5,
  width: 7,
  /** How wide the picture of fine hairs is on her, millimetres. */
  picture: 60,
} as const
/** How much of a sheet lies down on her forehead, from its edge on. */
const RIM = 0.06
/** Over which share of its way down hair rises from the parting to its full height. */
const PARTING = 0.05
/**
 * Where locks begin to hang free of each other, by share of the way from the parting to the tips. From 0.6 on they were a
 * fringe of splinters wherever her hair bent.
 */
const FREE = 0.72
/** How much of that way a lock's tip takes at least: over her shoulder, where locks are short, they would end sawn off. */
const TIP = 0.18
/** What her locks lie on fills the gaps between them, and shows as their inside below her chin. */
const LAYERS = [
  { inner: true, count: 0.88 },
  { inner: false, count: 1 },
] as const
/** How many pictures of single hairs lie side by side across a sheet. */
const STREAKS = 2.8
/** A loose strand, millimetres. */
const STRAND = { thick: 3, lift: 2.4 }

/**
 * Hair as a part of the head, with the light that it turns to instead of its own folds. `cores` says what carries each
 * vertex: the middle of its lock, which moves as one, on the side of the parting that it grows on. Head millimetres.
 */
export type HairPart = HeadPart & { readonly normals: Float64Array; readonly cores: Float64Array }

/**
 * All of her hair: the mass, the strands that lie loose on it, and those on her skin. Strands fade out to their edges and
 * ends. `solid` is what hair may not sink into: head, neck and clothes, in head millimetres.
 */
export function hair(
  style: HairStyle,
  solid: Field,
): { readonly mass: HairPart; readonly strands: HairPart; readonly onSkin: HairPart } {
  const brush = new Brush(style, solid)
  style.sheets.forEach((sheet, s) => {
    const random = (i: number, k: number) => hash(i, k, s + 40)
    const length = (at: number) => curveThrough(sheet.lengths, at)
    for (const { inner, count } of LAYERS) {
      const locks = Math.round(sheet.locks * count)
      const key = inner ? 30 : 0
      // Locks of all widths: even ones would look like a ridged shell.
      const line = (i: number) =>
        i === 0 ? 0 : i === locks ? 1 : (i + (random(i, key) - 0.5) * 0.85) / locks
      // The foremost lock rolls in to her face: one below it would show as a wedge beside it.
      for (let i = inner ? 1 : 0; i < locks; i++) {
        const between = [line(i), line(i + 1)] as const
        const end = length((between[0] + between[1]) / 2) * (0.9 + 0.1 * random(i, key + 1))
        // The last one is shared with the other side's hair.
        const edge = (k: number) => (inner ? 0 : k === locks ? 1 : 2 * random(k, key + 2))
        brush.lock(sheet, {
          between,
          way: inner
            ? [mix(0.44, 0.36, smoothstep(0.1, 0.35, between[0])), end - 0.15, end - 0.02]
            : [0, FREE, end],
          lift: (t) => {
            const loose = hanging(t)
            const deep = inner ? mix(-2, -5, loose) : 3.5 * loose
            const arched = loose * (0.8 + 4.5 * random(i, key + 3))
            const roll = i === 0 && !inner ? rolled(t) : edge(i) * loose
            return [deep + roll, deep + edge(i + 1) * loose, deep + arched]
          },
          aside: 12 * (random(i, key + 4) - 0.5),
          tone: (inner ? 0.72 : 0.95) + 0.1 * random(i, key + 5),
          columns: inner ? 3 : 5,
          steps: inner ? [5, 5] : [20, 9],
        })
      }
    }
    brush.hairline(sheet, random)
    for (let i = 0; i < sheet.strands; i++) {
      // More of them along her face, where some stray onto her forehead.
      const root = ((i + random(i, 7)) / sheet.strands) ** 1.6
      const from = 0.02 + 0.2 * random(i, 8)
      brush.strand(sheet, {
        at: [root, root + 0.14 * (random(i, 12) - 0.6)],
        way: [from, from + 0.25 + 0.2 * random(i, 9)],
        steps: 7,
        tone: 1.03 + 0.09 * random(i, 11),
      })
    }
  })
  style.onSkin.forEach((patch, s) => {
    const random = (i: number, k: number) => hash(i, k, s + 42)
    for (let i = 0; i < patch.strands; i++) {
      const at = (i + 0.2 + 0.6 * random(i, 7)) / patch.strands
      const length = curveThrough(patch.lengths, at)
      brush.strandOnSkin(patch, {
        at: [at, at],
        way: [0.02 + 0.3 * random(i, 8), length * (0.62 + 0.38 * random(i, 9))],
        steps: Math.round(lengthOf(patch.guides[0]!) / 20),
        tone: 1.06 + 0.1 * random(i, 11),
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
  add(core: Vec3, point: Vec3, normal: Vec3): void {
    this.sheets.points.push(...point)
    this.#normals.push(...normal)
    this.#cores.push(...core)
  }

  part(): HairPart {
    const { mesh, uvs, colours } = this.sheets
    const [normals, cores] = [this.#normals, this.#cores].map((list) => Float64Array.from(list))
    return { mesh, uvs, colours, normals: normals!, cores: cores! }
  }
}

interface Place {
  point: Vec3
  readonly normal: Vec3
  readonly across: Vec3
  /** How far apart things are that lie 1 apart across the sheet, millimetres. */
  readonly apart: number
}

class Brush {
  readonly #style: HairStyle
  readonly #solid: Field
  readonly #mass = new Growing()
  readonly #loose = new Growing()
  readonly #onSkin = new Growing()

  constructor(style: HairStyle, solid: Field) {
    this.#style = style
    this.#solid = solid
  }

  parts() {
    return { mass: this.#mass.part(), strands: this.#loose.part(), onSkin: this.#onSkin.part() }
  }

  /** Hair doesn't begin along a line. */
  hairline(sheet: HairSheet, random: (i: number, k: number) => number): void {
    const { sheets } = this.#loose
    const { steps, out, over, sweep, width, picture } = HAIRLINE
    const tufts = Math.round(HAIRLINE.tufts * sheet.hairline)
    for (let i = 0; i < tufts; i++) {
      const root = sheet.hairline * ((i + random(i, 50)) / tufts)
      const along = mix(...sweep, random(i, 52))
      const { apart } = this.#place(sheet, 0, root, 0)
      const before = mix(...out, random(i, 51) ** 2)
      const line = Array.from({ length: steps + 1 }, (_, k) => {
        const share = k / steps
        const at = mix(-before, over, 1 - (1 - share) ** 1.3) / apart
        const t = root + along * share
        const place =
          at < 0
            ? this.#place(sheet, at, t, -4, 0, 0.3, 1)
            : this.#place(sheet, at, t, 0.8 + 3.5 * hanging(t) + rolled(t), 0, undefined, snug(at, t))
        return { ...place, share }
      })
      const first = random(i, 53)
      line.forEach(({ point, normal, share }, k) => {
        const way = sub(line[Math.min(steps, k + 1)]!.point, line[Math.max(0, k - 1)]!.point)
        const side = normalize(cross(way, normal))
        for (const x of [-0.5, 0.5]) {
          this.#loose.add(point, add(point, side, x * width), normal)
          sheets.uvs.push(toAndFro(first + (x * width) / picture), mix(WISPS, 1, share))
          const t = root + along * share
          const light = FINE * rooted(t) * mix(0.48, 1, smoothstep(0, 0.4, t))
          sheets.colours.push(light, light, light, share < 1 ? 1 : 0)
        }
      })
      // Seen from either side.
      for (const flip of [true, false]) sheets.sheet(steps + 1, 2, { flip })
    }
  }

  lock(sheet: HairSheet, { between, way, lift, aside, tone, columns, steps }: Lock): void {
    const [start, free, end] = way
    const [joined, loose] = steps
    const { sheets } = this.#mass
    const middle = (between[0] + between[1]) / 2
    const tip = Math.min(free, end - TIP)
    const rows = Array.from({ length: joined + loose + 1 }, (_, i) => {
      // Neighbours step alike while they are joined: else there would be cracks between them.
      const t =
        i < joined
          ? mix(start, free, growing(i / joined))
          : mix(free, end, 1 - (1 - (i - joined) / loose) ** 1.4)
      const share = clamp((t - tip) / (end - tip))
      // A little wider than its place, or light would come through between neighbours; and full almost to its end:
      // thinner than a pixel it breaks into dots.
      const wide = 1.04 * (1 - share ** 2)
      const [first, last, high] = lift(t)
      const swing = smoothstep(0.36, 0.62, t) * this.#style.wave
      return Array.from({ length: columns }, (_, k) => {
        const x = (2 * k) / (columns - 1) - 1
        const at = mix(middle, between[x < 0 ? 0 : 1], Math.abs(x) * wide)
        const foremost = between[0] === 0 && k === 0
        const turn = at * 3 + t * this.#style.waves * 2 * Math.PI
        const up = mix(x < 0 ? first : last, high, 1 - x * x)
        const place = this.#place(
          sheet,
          at,
          t,
          mix(high, up, Math.min(1, wide)) + Math.cos(turn) * 0.06 * swing,
          Math.sin(turn) * swing + aside * share * share + (foremost ? uneven(t, sheet.side) : 0),
          // Along her face it comes out of the skin. Its tip stays off her as a whole, or it would end blunt.
          foremost ? mix(mix(-1, 1, smoothstep(0.35, 0.5, t)), 2 + high, share) : undefined,
          snug(at, t),
        )
        return { ...place, at, t, x, rise: high - (x < 0 ? first : last) }
      })
    })
    for (let k = 0; k < columns; k++) settle(rows.map((row) => row[k]!))
    // A tip goes on the way its lock came, wherever a shoulder pushed it.
    const core = (columns - 1) / 2
    const [upper, lower] = [rows.at(-5)![core]!, rows.at(-3)![core]!]
    const onwards = scale(sub(lower.point, upper.point), 1 / (lower.t - upper.t))
    for (const row of rows.slice(-2)) {
      const off = sub(add(lower.point, onwards, row[core]!.t - lower.t), row[core]!.point)
      for (const place of row) place.point = add(place.point, off)
    }
    const spine = rows.map((row) => row[core]!.point)
    // What hangs free goes one way: of a lock that turns aside, the tip alone would stay on her chest.
    const ahead = spine[joined + Math.round(loose / 2)]![2]
    for (const [i, row] of rows.entries()) {
      const carried: Vec3 = [spine[i]![0], spine[i]![1], ahead]
      // Where it is joined to its neighbours it moves as they do: light came through between them.
      const own = smoothstep(joined, joined + loose / 2, i)
      for (const { point, normal, across, apart, at, t, x, rise } of row) {
        const half = (apart * (between[1] - between[0])) / 2
        const slope = (-sheet.side * 0.9 * x * rise * smoothstep(0.05, 0.5, t)) / half
        this.#mass.add(mix3(point, carried, own), point, normalize(add(normal, across, slope)))
        sheets.uvs.push(toAndFro(at * STREAKS), (t / end) * SOLID)
        const groove = mix(1, 0.88, x * x * smoothstep(0.05, 0.5, t))
        const aged = mix(1, 1.12, smoothstep(0.5, 1, t / end))
        const light =
          (mix(1, tone, smoothstep(start, start + 0.3, t)) * aged * groove * rooted(t)) / BRIGHTEST
        sheets.colours.push(light, light, light)
      }
    }
    sheets.sheet(rows.length, columns, { flip: sheet.side > 0 })
  }

  /** Lays a strand over the locks. */
  strand(sheet: HairSheet, strand: Strand): void {
    const line = this.#along(strand, (at, t, up) => {
      const swing = smoothstep(0.36, 0.62, t) * this.#style.wave
      const turn = at * 3 + t * this.#style.waves * 2 * Math.PI
      return this.#place(sheet, at, t, up + 4 * hanging(t), Math.sin(turn) * swing, undefined, snug(at, t))
    })
    this.#draw(this.#loose, line, sheet, strand)
  }

  strandOnSkin(patch: LooseHair, strand: Strand): void {
    const line = this.#along(strand, (at, t, up) => this.#place(patch, at, t, up, 0, undefined, 1))
    this.#draw(this.#onSkin, line, patch, strand)
  }

  #along({ at, way, steps }: Strand, place: (at: number, t: number, up: number) => Place) {
    const line = Array.from({ length: steps + 1 }, (_, i) => {
      // Closer together over the crown, where the hair turns most.
      const t = mix(...way, (i / steps) ** 1.12)
      const up = mix(-2, STRAND.lift, smoothstep(way[0], way[0] + 0.25, t))
      return { ...place(mix(...at, smoothstep(...way, t)), t, up), t }
    })
    settle(line)
    return line
  }

  #draw(
    into: Growing,
    line: readonly (Place & { t: number })[],
    { guides, width: full }: LooseHair,
    strand: Strand,
  ): void {
    const { steps } = strand
    // A tip goes on the way its lock came, wherever a shoulder pushed it.
    const [before, last] = [line[steps - 2]!.point, line[steps - 1]!.point]
    line[steps]!.point = mix3(line[steps]!.point, add(last, sub(last, before)), 0.7)
    const chance = hash(Math.round(strand.at[0] * 1e4), 400, 3)
    const long = lengthOf(guides[0]!) / LONGEST
    line.forEach(({ point, normal, across, t }, i) => {
      const share = (i / steps) ** 1.12
      const way = normalize(sub(line[Math.min(steps, i + 1)]!.point, line[Math.max(0, i - 1)]!.point))
      const up = normalize(add(normal, way, -dot(normal, way)))
      const side = normalize(cross(way, up))
      const wide = scale(side, dot(side, across) < 0 ? -1 : 1)
      // Over the crown they shine as one.
      const smooth = mix(2.4, 0.55, smoothstep(0.1, 0.4, t))
      // They end in points, some early and slender, some late.
      const taper = mix(0.45, 0.75, (chance * 7) % 1)
      const tip = 1 - clamp((share - taper) / (1 - taper)) ** 2
      const width = full * mix(0.12, 1, smoothstep(0, 0.25, share)) * mix(0.05, 1, tip)
      const thick =
        STRAND.thick * Math.min(1, width / 14) * mix(0.06, 1, smoothstep(0.06, 0.6, share)) * mix(0.1, 1, tip)
      for (const x of [-1, 0, 1]) {
        const y = 1 - Math.abs(x)
        into.add(
          point,
          add(add(point, wide, (x * width) / 2), up, (y * 0.5 - x * x * 0.35) * thick),
          normalize(add(add(scale(normal, smooth), wide, x * 0.45), up, 0.15 + 0.5 * y)),
        )
        into.sheets.uvs.push(0.7 * chance + (width / 100) * ((x + 1) / 2), long * t * LENGTHS)
        const light = (strand.tone * mix(0.82, 1.03, y) * rooted(t)) / BRIGHTEST
        into.sheets.colours.push(
          light,
          light,
          light,
          y * smoothstep(0, 0.16, share) * smoothstep(1, 0.85, share),
        )
      }
    })
    into.sheets.sheet(steps + 1, 3)
  }

  /**
   * A place on the sheet, `lift` above it and `aside` along it, pushed out of whatever it would sink into. `least` is how
   * far off her it stays, and `snug` how much of what is farther it comes down to that, 0..1.
   */
  #place(sheet: LooseHair, at: number, t: number, lift: number, aside = 0, least?: number, snug = 0): Place {
    const here = this.#on(sheet, at, t)
    const [left, right] = [at < 0 ? at - 0.02 : Math.max(0, at - 0.02), Math.min(Math.max(1, at), at + 0.02)]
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
    if (snug > 0) point = add(point, fromHead, snug * Math.min(0, clearance - this.#solid(...point)))
    return { point, normal, across, apart: distance(span, [0, 0, 0]) / (right - left) }
  }

  /** A point of the sheet; below 0 and above 1 it goes on beyond its edges. */
  #on(sheet: LooseHair, at: number, t: number): Vec3 {
    const edge = clamp(at)
    if (at !== edge) return sub(scale(this.#on(sheet, edge, t), 2), this.#on(sheet, 2 * edge - at, t))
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

/** Smooths a way but for its ends: else it would show where a shoulder pushed it aside. */
function settle(way: readonly { point: Vec3 }[]): void {
  for (let round = 0; round < 2; round++) {
    const points = way.map(({ point }) => point)
    for (let i = 1; i < way.length - 1; i++)
      way[i]!.point = mix3(points[i]!, mix3(points[i - 1]!, points[i + 1]!, 0.5), 0.5)
  }
}

/** The picture shows hair of this length, millimetres. */
const LONGEST = 330

const lengthOf = (way: readonly Vec3[]) =>
  way.slice(1).reduce((sum, point, i) => sum + distance(point, way[i]!), 0)

/** Lays a picture across a sheet, again and again and without a seam: what is packed can't point beyond its edges. */
const toAndFro = (across: number) => 1 - Math.abs((across % 2) - 1)

/** Steps of 0..1 that grow: over her crown, where the hair turns most, they are shorter. */
const growing = (share: number) => mix(share, share ** 2, 0.75)

/** How freely hair hangs, by its way from the parting. */
const hanging = (t: number) => smoothstep(0.12, 0.6, t)

/** What is left of the light between the roots along the parting. */
const rooted = (t: number) => mix(0.66, 1, smoothstep(0, 0.1, t))

/** How far the foremost lock's edge has rolled inwards to her face, millimetres. */
const rolled = (t: number) => -11 * smoothstep(0.3, 0.55, t)

/** How far the edge along her forehead strays from its line, millimetres. */
const uneven = (t: number, side: number) =>
  10 * (noise(26 * t, 0, side + 5) - 0.5) * smoothstep(0.02, 0.06, t) * smoothstep(0.5, 0.35, t)

/** How closely hair lies on her head: along the parting, where it has its roots, and along her forehead. */
const snug = (at: number, t: number) =>
  Math.max(
    smoothstep(0.45, 0.3, t) * clamp(1 - at / RIM),
    clamp(1 - t / PARTING) ** 2 * mix(0.25, 1, smoothstep(0.45, 0.1, at)) * smoothstep(0.7, 0.45, at),
  )

/** The light of the fine hairs on her forehead. */
const FINE = 1.05 / BRIGHTEST
