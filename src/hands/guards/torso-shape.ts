import { Matrix4, type Object3D, Vector3 } from 'three'
import { measured, nodesOf } from '../../renderer/kept-measures'

/** A point of her trunk's skin in the model's space (metres), and the bone that carries it. */
export interface TorsoSample {
  readonly point: Vector3
  readonly bone: Object3D
}

/** A slice through her trunk, in the model's space as measured. */
type TorsoSlice = {
  /** Height of its middle. */
  readonly y: number
  readonly cx: number
  readonly cz: number
  /** How far her skin is from the centre, all around, from +x towards +z. */
  readonly r: readonly number[]
  /** The place among the model's nodes of the bone that it moves with. */
  readonly bone: number
}

/** All that is measured of a trunk. */
type Trunk = { readonly spacing: number; readonly slices: readonly TorsoSlice[] }

type TorsoBand = TorsoSlice & { readonly carrier: Carrier }

/** A bone that slices move with. */
interface Carrier {
  readonly bone: Object3D
  /** The bone's matrix in the model's space as measured. */
  readonly rest: Matrix4
  /** From where it was measured to where it is now, in the model's space, and back. */
  readonly fromRest: Matrix4
  readonly toRest: Matrix4
}

const BANDS = 12
const SECTORS = 24
const LEAST = Object.freeze({ samples: 200, perBand: 40, sectors: SECTORS / 3, bands: 4 })
/** The shares of all samples, by height, that the slices lie between. */
const ENDS = [0.01, 0.995] as const
/** A radius this much longer than both beside it is a strap or a button. */
const SPIKE = 1.35
/** How far before her skin its direction is read, metres. */
const UNDER_SKIN = 0.004

/**
 * Her trunk as slices of radii, each carried by the torso bone under it. Tells how deep a point of the world
 * lies in her, and where a line leaves her. Measured once; `update` brings it to where she is.
 */
export class TorsoShape {
  /** Too little of her trunk could be measured otherwise, and every point counts as outside. */
  readonly ok: boolean
  private readonly bands: readonly TorsoBand[]
  private readonly spacing: number
  private readonly carriers: readonly Carrier[]
  private readonly toModel = new Matrix4()

  constructor(
    private readonly model: Object3D,
    samples: () => readonly TorsoSample[],
  ) {
    this.toModel.copy(model.matrixWorld).invert()
    const nodes = nodesOf(model)
    const { spacing, slices } = measured(model, 'trunk', () => sliced(samples(), nodes))
    const carriers = new Map<number, Carrier>()
    const carrierOf = (bone: number) => {
      const known = carriers.get(bone) ?? newCarrier(nodes[bone], this.toModel)
      carriers.set(bone, known)
      return known
    }
    this.spacing = spacing
    this.bands = slices.map((slice) => ({ ...slice, carrier: carrierOf(slice.bone) }))
    this.carriers = [...carriers.values()]
    this.ok = this.bands.length >= LEAST.bands
    this.update()
  }

  /** Takes the slices to where their bones are now. Before the questions of a frame. */
  update(): void {
    this.toModel.copy(this.model.matrixWorld).invert()
    for (const { bone, rest, fromRest, toRest } of this.carriers) {
      toRest.multiplyMatrices(this.toModel, bone.matrixWorld).invert().premultiply(rest)
      fromRest.copy(toRest).invert()
    }
  }

  /**
   * How deep a point of the world lies in her, in metres; 0 outside. `margin` thickens her (metres).
   * Writes the way out of her into `out`, a unit direction, when the point is inside.
   */
  depth(point: Vector3, margin = 0, out: Vector3 = ignored): number {
    if (!this.ok) return 0
    inModel.copy(point).applyMatrix4(this.toModel)
    let weight = 0
    let inside = 0
    for (const band of this.bands) {
      const share = this.within(band)
      if (share <= 0) continue
      weight += share
      inside += share * (radius(band, at) + margin - Math.sqrt(at.x * at.x + at.z * at.z))
    }
    if (inside <= 0) return 0
    this.leave(way)
    if (way.lengthSq() < 1e-12) return 0
    out.copy(way).transformDirection(this.model.matrixWorld)
    // Past the outermost slices' middles she ends softly.
    return (inside / weight) * Math.min(1, weight) * scaleOf(this.model)
  }

  /** How much a slice counts at the height of `inModel`. Leaves that point, seen from the slice's middle, in `at`. */
  private within(band: TorsoBand): number {
    at.copy(inModel).applyMatrix4(band.carrier.toRest)
    at.x -= band.cx
    at.z -= band.cz
    return 1 - Math.abs(at.y - band.y) / this.spacing
  }

  /** The way out of her from `inModel`, in the model's space. */
  private leave(way: Vector3): void {
    way.set(0, 0, 0)
    for (const band of this.bands) {
      const share = this.within(band)
      const distance = Math.sqrt(at.x * at.x + at.z * at.z)
      if (share <= 0 || distance <= 1e-9) continue
      at.set(at.x / distance, 0, at.z / distance).transformDirection(band.carrier.fromRest)
      way.addScaledVector(at, share)
    }
  }

  /**
   * Where the line from a point inside her leaves her skin within `reach` metres, and which way her skin faces
   * there; null when it doesn't.
   */
  surface(from: Vector3, dir: Vector3, reach = 0.5): { point: Vector3; normal: Vector3 } | null {
    const line = dir.clone().normalize()
    const along = (distance: number) => from.clone().addScaledVector(line, distance)
    if (this.depth(from) === 0 || this.depth(along(reach)) > 0) return null
    let [inside, outside] = [0, reach]
    for (let i = 0; i < 24; i++) {
      const middle = (inside + outside) / 2
      if (this.depth(along(middle)) > 0) inside = middle
      else outside = middle
    }
    const normal = line.clone()
    this.depth(along(Math.max(0, outside - UNDER_SKIN)), 0, normal)
    return { point: along(outside), normal }
  }
}

const ignored = new Vector3()
const inModel = new Vector3()
const at = new Vector3()
const way = new Vector3()

const scaleOf = ({ matrixWorld: { elements: e } }: Object3D): number => Math.hypot(e[0], e[1], e[2])

/** How far her skin is from a slice's middle, towards a point. */
function radius({ r }: TorsoBand, { x, z }: Vector3): number {
  const turns = Math.atan2(z, x) / (2 * Math.PI)
  const f = (turns - Math.floor(turns)) * SECTORS
  const k = Math.floor(f) % SECTORS
  return r[k] + (r[(k + 1) % SECTORS] - r[k]) * (f - Math.floor(f))
}

function newCarrier(bone: Object3D, toModel: Matrix4): Carrier {
  const rest = toModel.clone().multiply(bone.matrixWorld)
  return { bone, rest, fromRest: new Matrix4(), toRest: new Matrix4() }
}

function sliced(samples: readonly TorsoSample[], nodes: readonly Object3D[]): Trunk {
  if (samples.length <= LEAST.samples) return { spacing: 0, slices: [] }
  const heights = Float64Array.from(samples, ({ point }) => point.y).sort()
  const [bottom, top] = ENDS.map((share) => heights[Math.floor(share * heights.length)])
  const spacing = (top - bottom) / BANDS
  return { spacing, slices: stack(samples, bottom, spacing, nodes) }
}

/** The slices from the bottom up. Where too little of her skin shows, those above and below fill in. */
function stack(
  samples: readonly TorsoSample[],
  bottom: number,
  spacing: number,
  nodes: readonly Object3D[],
): TorsoSlice[] {
  const layers: TorsoSample[][] = Array.from({ length: BANDS }, () => [])
  for (const sample of samples) layers[Math.floor((sample.point.y - bottom) / spacing)]?.push(sample)
  const made = layers.map((layer, i) => slice(layer, bottom + (i + 0.5) * spacing, nodes))
  return made.flatMap((band, i) => {
    if (band) return [band]
    const below = made.slice(0, i).findLastIndex((other) => other !== null)
    const above = made.findIndex((other, k) => k > i && other !== null)
    if (below < 0 || above < 0) return []
    return [between(made[below]!, made[above]!, (i - below) / (above - below))]
  })
}

function between(a: TorsoSlice, b: TorsoSlice, t: number): TorsoSlice {
  const mix = (from: number, to: number) => from + (to - from) * t
  return {
    y: mix(a.y, b.y),
    cx: mix(a.cx, b.cx),
    cz: mix(a.cz, b.cz),
    r: a.r.map((radius, k) => mix(radius, b.r[k])),
    bone: t < 0.5 ? a.bone : b.bone,
  }
}

function slice(layer: readonly TorsoSample[], y: number, nodes: readonly Object3D[]): TorsoSlice | null {
  if (layer.length < LEAST.perBand) return null
  const middle = (of: (point: Vector3) => number) => {
    let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (const { point } of layer) {
      least = Math.min(least, of(point))
      most = Math.max(most, of(point))
    }
    return (least + most) / 2
  }
  const [cx, cz] = [middle(({ x }) => x), middle(({ z }) => z)]
  const farthest: (number | null)[] = Array(SECTORS).fill(null)
  for (const { point } of layer) {
    const [dx, dz] = [point.x - cx, point.z - cz]
    const sector = Math.round((Math.atan2(dz, dx) / (2 * Math.PI)) * SECTORS + SECTORS) % SECTORS
    farthest[sector] = Math.max(farthest[sector] ?? 0, Math.sqrt(dx * dx + dz * dz))
  }
  if (farthest.filter((found) => found !== null).length < LEAST.sectors) return null
  return { y, cx, cz, r: cutSpikes(closed(farthest)), bone: nodes.indexOf(mostFrequent(layer)) }
}

/** Fills sectors without a sample from those on either side. */
function closed(radii: readonly (number | null)[]): number[] {
  const seek = (from: number, way: 1 | -1) => {
    let steps = 0
    while (radii[(from + way * steps + SECTORS) % SECTORS] === null) steps++
    return { steps, radius: radii[(from + way * steps + SECTORS) % SECTORS]! }
  }
  return radii.map((known, k) => {
    if (known !== null) return known
    const [back, on] = [seek(k, -1), seek(k, 1)]
    return back.radius + ((on.radius - back.radius) * back.steps) / (back.steps + on.steps)
  })
}

function cutSpikes(radii: number[]): number[] {
  radii.forEach((own, k) => {
    const beside = Math.max(radii[(k + SECTORS - 1) % SECTORS], radii[(k + 1) % SECTORS])
    if (own > SPIKE * beside) radii[k] = beside
  })
  return radii
}

function mostFrequent(layer: readonly TorsoSample[]): Object3D {
  const counts = new Map<Object3D, number>()
  for (const { bone } of layer) counts.set(bone, (counts.get(bone) ?? 0) + 1)
  return [...counts].reduce((best, next) => (next[1] > best[1] ? next : best))[0]
}
