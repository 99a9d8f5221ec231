import { clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { scale, type Vec3 } from '../forms/vec3'
import { SurfaceFill } from '../mesh/surface-fill'
import { EYE_ROWS, isUpperLid, isUpperLip, type LidPose, lidShare, lipShare, POCKET_ROWS } from './face-rings'
import type { HeadField } from './head-field'
import type { HeadMark, HeadMesh } from './head-mesh'

/**
 * One face shape, as a sculptor says it for her left half: millimetres of the head, x outwards.
 * A name ending in "Left" gets a twin on the right; any other moves both halves.
 */
export interface FaceMove {
  /**
   * The weight at which the face looks as described; 1 unless given. Offsets go straight, lids and jaws round:
   * a shape that is only ever worn by half is right where it is seen, and may overshoot beyond.
   */
  readonly wornAt?: number
  /** Other shapes that are part of this one, with their weights: what makes a face uneven. */
  readonly with?: Readonly<Record<string, number>>
  /** Degrees the jaw opens. */
  readonly jaw?: number
  /** How far the upper teeth come down, millimetres: at rest they stand so high that barely parted lips hide them. */
  readonly teeth?: number
  /** Where a lip's point goes: its share of the way from the middle to the corner, and which lip. */
  readonly lips?: (share: number, upper: boolean) => Vec3
  /** How much of the upper and of the lower lip's red is rolled into the mouth, 0..1. */
  readonly roll?: readonly [upper: number, lower: number]
  /**
   * Where along the mouth her lips do so, from -1 in her right corner to 1 in her left one, and how far to each side.
   * All along it unless given.
   */
  readonly lipsAt?: readonly [middle: number, reach: number]
  readonly lids?: LidPose
  /** Where the brow goes: at even steps from its inner end to its outer one. */
  readonly brow?: readonly Vec3[]
  /** Soft pushes on the skin around: place on the face, reach, and how far. */
  readonly pushes?: readonly Push[]
  /** Where the tongue's tip goes from behind the upper teeth, on top of what the jaw does. */
  readonly tongue?: Vec3
}

export interface Push {
  readonly at: readonly [x: number, y: number]
  readonly reach: readonly [across: number, up: number]
  readonly move: Vec3
}

/** Offsets of every vertex, three numbers each, in head millimetres. */
export type Offsets = Float64Array

/** The lips' rows that are moved exactly; the skin beyond follows. */
const LIP_ROWS = 9
/** How far rolled lips go back, millimetres. */
const ROLLED_IN = 1.6
/** How far the two halves of a face shape run into each other at the mouth and between the brows, millimetres. */
const MIDDLE = { mouth: 7, brows: 13 }
/** How far the tongue's middle rises for each millimetre that its tip comes out. */
const TONGUE_ARCH = 0.16
/** How much of the jaw's way the tongue's root goes: all of it, and the floor of the mouth would cover the tongue. */
const TONGUE_ROOT = 0.3
/**
 * What is left of a tongue's width when it comes out by its whole `reach` (millimetres): it stretches, all but its
 * root. Were only the tip slim, the rest would show beside it in the corners of the mouth.
 */
const TONGUE_OUT = { width: 0.68, reach: 36, root: 0.3, tip: 0.74 }
/**
 * The brow's ends and height, how far above it the skin comes along, and where below it the skin stays: at the
 * lid, and at the root of the nose. Millimetres.
 */
const BROW = { from: 12, to: 54, height: 23, above: 19, lid: 10.5, nose: -8 }

export class FaceShapes {
  readonly #head: HeadField
  readonly #mesh: HeadMesh
  readonly #moves: ReadonlyMap<string, FaceMove>
  readonly #around: SurfaceFill
  readonly #jaw: Float64Array
  /** The vertices at which the lips part. */
  readonly #rim: ReadonlyMap<string, number>

  constructor(head: HeadField, mesh: HeadMesh, moves: Readonly<Record<string, FaceMove>>) {
    this.#head = head
    this.#mesh = mesh
    this.#moves = new Map(Object.entries(moves))
    this.#around = new SurfaceFill(
      mesh,
      this.#mask((v, at) => this.#lip(v) !== null || this.#still(v, at)),
    )
    this.#jaw = this.#jawShares()
    this.#rim = new Map(
      mesh.marks.flatMap((mark, v) =>
        mark.part === 'mouth' && mark.row === 0 ? [[rimKey(mark), v] as const] : [],
      ),
    )
  }

  /** Each shape's offsets for the head's own skin. */
  skin(): Map<string, Offsets> {
    return this.#bothSides((move) => this.#skinOffsets(move), this.#mesh.positions)
  }

  /** Offsets of a part whose points are a function of how the lids stand. Only shapes with lids are given. */
  withLids(points: (pose: LidPose) => Float64Array): Map<string, Offsets> {
    const rest = points({})
    return this.#bothSides((move) => {
      if (!move.lids) return null
      return points(move.lids).map((v, i) => v - rest[i]!)
    }, rest)
  }

  /** Offsets of a part that hangs from the jaw. `tongue` says how much of the tongue's own way a point of it goes. */
  withJaw(points: Float64Array, tongue?: (point: Vec3) => number): Map<string, Offsets> {
    return this.#bothSides((move) => {
      if (!move.jaw && !move.tongue && !move.teeth) return null
      const offsets = new Float64Array(points.length)
      for (let i = 0; i < points.length; i += 3) {
        const point = [points[i]!, points[i + 1]!, points[i + 2]!] as const
        const way = move.tongue ?? [0, 0, 0]
        const share = tongue?.(point) ?? 0
        const hangs = tongue ? mix(TONGUE_ROOT, 1, share ** 3) : 1
        // It comes out over the lower lip, not through it.
        const over = TONGUE_ARCH * Math.max(0, way[2]) * 4 * share * (1 - share)
        const stretched = smoothstep(0, TONGUE_OUT.root, share) * clamp(way[2] / TONGUE_OUT.reach)
        // Broad to the tip inside, it would come out as a strap that is cut off.
        const end = smoothstep(TONGUE_OUT.tip, 1, share)
        const round = Math.sqrt(Math.max(0, 1 - 0.55 * end * end))
        const out: Vec3 = [
          point[0] * mix(1, TONGUE_OUT.width * round, stretched),
          point[1] + way[1] * share ** 2 + over,
          point[2] + way[2] * share,
        ]
        offsets.set(
          opened(out, (move.jaw ?? 0) * hangs).map((v, k) => v - point[k]!),
          i,
        )
      }
      return offsets
    }, points)
  }

  /** Offsets of the upper teeth, which come down to be seen. */
  withTeeth(points: Float64Array): Map<string, Offsets> {
    return this.#bothSides(
      ({ teeth }) => (teeth ? points.map((_, i) => (i % 3 === 1 ? -teeth : 0)) : null),
      points,
    )
  }

  /** Offsets of loose points that lie on the skin, such as the hairs of a brow. */
  onSkin(points: Float64Array, skin: ReadonlyMap<string, Offsets>): Map<string, Offsets> {
    const anchors = nearestVertices(points, this.#mesh)
    const found = new Map<string, Offsets>()
    for (const [name, offsets] of skin) {
      const carried = new Float64Array(points.length)
      anchors.forEach((near, i) => {
        for (const [vertex, share] of near)
          for (let k = 0; k < 3; k++) carried[i * 3 + k]! += share * offsets[vertex * 3 + k]!
      })
      if (carried.some((v) => Math.abs(v) > 0.05)) found.set(name, carried)
    }
    return found
  }

  #bothSides(offsets: (move: FaceMove) => Offsets | null, points: Float64Array): Map<string, Offsets> {
    const found = new Map<string, Offsets>()
    for (const [name, move] of this.#moves) {
      const whole = joined(offsets(move), move, found)
      if (!whole) continue
      const [twin] = rightTwin(name)
      if (!twin) {
        found.set(name, whole)
        continue
      }
      const left = whole.map((v, i) => v * leftShare(points[i - (i % 3)]!, points[i - (i % 3) + 1]!))
      found.set(name, left)
      found.set(
        twin,
        whole.map((v, i) => v - left[i]!),
      )
    }
    return found
  }

  #skinOffsets(move: FaceMove): Offsets {
    const { positions, marks, rings } = this.#mesh
    const offsets = new Float64Array(positions.length)
    if (move.lips || move.roll) {
      marks.forEach((mark, v) => {
        const lip = this.#lip(v)
        const here = lip ? besideOf(move.lipsAt, mark.side * lip.share) : 0
        if (lip && move.lips)
          offsets.set(scale(sided(move.lips(lip.share, lip.upper), mark.side), here), v * 3)
        if (mark.part === 'mouth' && lip && move.roll) {
          const share = here * move.roll[lip.upper ? 0 : 1]
          const rim = this.#rim.get(rimKey(mark))!
          for (let k = 0; k < 3; k++)
            offsets[v * 3 + k]! += share * (positions[rim * 3 + k]! - positions[v * 3 + k]!)
          // The last of the red goes out of sight behind the other lip.
          offsets[v * 3 + 2]! -= share * ROLLED_IN * (1 - lip.share ** 2)
        }
      })
      this.#around.spread(offsets, 3)
    }
    for (const [v, mark] of marks.entries()) {
      const place = [Math.abs(positions[v * 3]!), positions[v * 3 + 1]!, positions[v * 3 + 2]!] as const
      const free = this.#besideOpenings(v)
      for (const push of move.pushes ?? []) {
        const share = pushShare(push, place) * free
        for (let k = 0; k < 3; k++) offsets[v * 3 + k]! += share * push.move[k]! * (k ? 1 : mark.side)
      }
      if (move.brow) {
        const way = this.#alongBone(browWay(move.brow, place), place)
        for (let k = 0; k < 3; k++) offsets[v * 3 + k]! += way[k]! * (k ? 1 : mark.side)
      }
      if (move.lids && (mark.part === 'eye' || mark.part === 'lidEdge')) {
        const at = (pose: LidPose) =>
          mark.part === 'eye'
            ? rings.eye(mark.column, mark.row, pose)
            : rings.lidEdge(mark.column, mark.row as 0 | 1, pose)
        const [rest, moved] = [at({}), at(move.lids)]
        for (let k = 0; k < 3; k++) offsets[v * 3 + k]! += (moved[k]! - rest[k]!) * (k ? 1 : mark.side)
      }
      if (move.jaw) {
        const from = [0, 1, 2].map((k) => positions[v * 3 + k]! + offsets[v * 3 + k]!) as unknown as Vec3
        const open = opened(from, move.jaw * this.#jaw[v]!)
        for (let k = 0; k < 3; k++) offsets[v * 3 + k]! += open[k]! - from[k]!
      }
    }
    this.#linePocket(offsets, move.jaw ?? 0)
    return offsets
  }

  /** A brow slides over the bone: straight down it would stand out over the eye as a ledge. */
  #alongBone([dx, dy, dz]: Vec3, [x, y]: Vec3): Vec3 {
    if (Math.abs(dy) < 0.05) return [dx, dy, dz]
    const front = (height: number) => this.#head.frontAt(x, height)
    return [dx, dy, dz + front(y + dy) - front(y)]
  }

  /** The mouth's lining follows the lips at its rim and the bones of the jaws further in. */
  #linePocket(offsets: Offsets, jaw: number): void {
    const { positions, marks } = this.#mesh
    marks.forEach((mark, v) => {
      if (mark.part !== 'pocket') return
      const lip = this.#rim.get(rimKey(mark))!
      const depth = smoothstep(-1, POCKET_ROWS.length - 2, mark.row)
      const point = [positions[v * 3]!, positions[v * 3 + 1]!, positions[v * 3 + 2]!] as const
      const lower = isUpperLip(mark.column) ? 0 : 1
      // The floor of the mouth sinks less towards the throat, or it would come out under the jaw.
      const bone = opened(point, jaw * lower * mix(1, 0.4, smoothstep(2, POCKET_ROWS.length - 2, mark.row)))
      for (let k = 0; k < 3; k++)
        offsets[v * 3 + k] = offsets[lip * 3 + k]! * (1 - depth) + (bone[k]! - point[k]!) * depth
    })
  }

  /** How much of the jaw's turn each vertex makes: all of it at the chin, none at the nose and the neck. */
  #jawShares(): Float64Array {
    const shares = new Float64Array(this.#mesh.marks.length)
    const given = this.#mask((v, [x, y, z]) => {
      const lip = this.#lip(v)
      if (lip) shares[v] = lipJawShare(lip.share, lip.upper)
      else if (this.#still(v, [x, y, z])) shares[v] = 0
      else if (y < this.#chinTop && y > this.#chinBottom && z > 38) shares[v] = 1
      else return false
      return true
    })
    new SurfaceFill(this.#mesh, given).spread(shares, 1)
    return shares.map((share) => Math.min(1, Math.max(0, share)))
  }

  get #chinTop(): number {
    return this.#head.squeeze(-78)
  }

  get #chinBottom(): number {
    return this.#head.squeeze(-106)
  }

  #mask(test: (vertex: number, at: Vec3) => boolean): Uint8Array {
    const { marks, positions } = this.#mesh
    return Uint8Array.from(marks, (_, v) =>
      test(v, [Math.abs(positions[v * 3]!), positions[v * 3 + 1]!, positions[v * 3 + 2]!]) ? 1 : 0,
    )
  }

  /** Where on the lips a vertex lies, or null. */
  #lip(vertex: number): { share: number; upper: boolean } | null {
    const { part, column, row } = this.#mesh.marks[vertex]!
    if (part !== 'pocket' && !(part === 'mouth' && row < LIP_ROWS)) return null
    return { share: lipShare(column), upper: isUpperLip(column) }
  }

  /** What the mouth never moves: eyes, nose, skull and neck. */
  #still(vertex: number, [x, y, z]: Vec3): boolean {
    const { part } = this.#mesh.marks[vertex]!
    if (part === 'neck' || part === 'eye' || part === 'lidEdge') return true
    return y > -8 || z < -8 || y < -104 || (x < 11 && y > -41 && z > 84)
  }

  /** 0 at the lids' margins, 1 on the skin away from them, so that pushes never tear an eye open. */
  #besideOpenings(vertex: number): number {
    const { part, row, column } = this.#mesh.marks[vertex]!
    if (part === 'lidEdge' || part === 'pocket') return 0
    if (part !== 'eye') return 1
    const corner = Math.abs(2 * lidShare(column) - 1) ** 4
    return smoothstep(isUpperLid(column) ? 1.5 : 1, 8.5 - 3 * corner, EYE_ROWS[row]!)
  }
}

/** How much of what the lips do reaches a place along the mouth. */
const besideOf = (at: FaceMove['lipsAt'], place: number): number =>
  at ? Math.exp(-(((place - at[0]) / at[1]) ** 2)) : 1

const rimKey = ({ column, side }: HeadMark) => `${column},${side}`

const HINGE: readonly [y: number, z: number] = [-13, 6]
/** How far the hinge itself slides forward for each degree: without it the chin would sink into the neck. */
const SLIDE = 0.42

/** A point after the jaw has opened by `degrees`. */
function opened([x, y, z]: Vec3, degrees: number): Vec3 {
  const angle = (degrees * Math.PI) / 180
  const [dy, dz] = [y - HINGE[0], z - HINGE[1]]
  return [
    x,
    HINGE[0] + dy * Math.cos(angle) - dz * Math.sin(angle),
    HINGE[1] + dy * Math.sin(angle) + dz * Math.cos(angle) + SLIDE * degrees,
  ]
}

/** The upper lip stays with the skull; towards the corners both give way alike. */
function lipJawShare(share: number, upper: boolean): number {
  return upper ? 0.36 * share ** 3.2 : 0.36 + 0.64 * Math.max(0, 1 - share ** 2.6) ** 0.85
}

function pushShare({ at, reach }: Push, [x, y, z]: Vec3): number {
  const away = ((x - at[0]) / reach[0]) ** 2 + ((y - at[1]) / reach[1]) ** 2
  return Math.exp(-away) * smoothstep(10, 45, z)
}

/**
 * How the skin at a place follows its brow. Between the brows it gives way less. Below, it is squeezed evenly down
 * to the lid: anything steeper would fold into a ledge.
 */
function browWay(brow: readonly Vec3[], [x, y, z]: Vec3): Vec3 {
  const along = (x - BROW.from) / (BROW.to - BROW.from)
  const between = smoothstep(BROW.from, 0, x)
  const off = y - BROW.height
  const still = mix(BROW.lid, BROW.nose, smoothstep(20, 8, x))
  const near = off > 0 ? Math.exp(-((off / BROW.above) ** 2)) : clamp((y - still) / (BROW.height - still))
  const share = near * smoothstep(1.5, 1, along) * smoothstep(20, 45, z)
  const way = (k: 0 | 1 | 2) => {
    const ends = brow.map((at) => at[k])
    return share * curveThrough(ends, along)
  }
  return [way(0) * clamp(x / BROW.from), way(1) * mix(1, 0.62, between), way(2) * mix(1, 0.3, between)]
}

/** A shape's own offsets and those of its other shapes, at full weight. */
function joined(own: Offsets | null, move: FaceMove, found: ReadonlyMap<string, Offsets>): Offsets | null {
  const parts = Object.entries(move.with ?? {}).flatMap(([name, weight]) => {
    const offsets = found.get(name)
    return offsets ? [{ offsets, weight }] : []
  })
  const size = own?.length ?? parts[0]?.offsets.length
  if (!size) return null
  const whole = new Float64Array(size)
  for (const { offsets, weight } of own ? [{ offsets: own, weight: 1 }, ...parts] : parts)
    for (let i = 0; i < size; i++) whole[i]! += (offsets[i]! * weight) / (move.wornAt ?? 1)
  return whole
}

function leftShare(x: number, y: number): number {
  const middle = mix(MIDDLE.mouth, MIDDLE.brows, smoothstep(-10, 10, y))
  return smoothstep(-middle, middle, x)
}

const sided = ([x, y, z]: Vec3, side: number): Vec3 => [x * side, y, z]

function rightTwin(name: string): string[] {
  return name.endsWith('Left') ? [name.replace(/Left$/, 'Right')] : []
}

/** For each point the four nearest vertices of the open skin, with shares that sum to 1. */
function nearestVertices(points: Float64Array, { positions, marks }: HeadMesh): [number, number][][] {
  const open = [...marks.keys()].filter((v) => !['pocket', 'lidEdge'].includes(marks[v]!.part))
  return Array.from({ length: points.length / 3 }, (_, i) => {
    const near: [number, number][] = []
    for (const v of open) {
      let away = 0
      for (let k = 0; k < 3; k++) away += (positions[v * 3 + k]! - points[i * 3 + k]!) ** 2
      if (near.length === 4 && away >= near[3]![1]) continue
      near.push([v, away])
      near.sort((a, b) => a[1] - b[1])
      if (near.length > 4) near.pop()
    }
    const sum = near.reduce((total, [, away]) => total + 1 / (away + 0.05), 0)
    return near.map(([v, away]) => [v, 1 / (away + 0.05) / sum])
  })
}
