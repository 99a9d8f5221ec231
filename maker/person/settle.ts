import { BufferAttribute, BufferGeometry, Matrix4, Vector3 } from 'three'
import { type HitPointInfo, MeshBVH } from 'three-mesh-bvh'
import { smoothstep } from '../forms/curve'
import type { ShapeOffsets } from '../gltf/model'
import { type Mesh, smoothNormals, vertexCount } from '../mesh/mesh'
import type { SkinWeights } from '../rig/weights'

/** A surface that bones carry. */
export interface Carried {
  readonly mesh: Mesh
  readonly weights?: SkinWeights
}

/** How cloth falls. Lengths are metres, times seconds; shares are of one step or one round. */
const CLOTH = Object.freeze({
  gravity: 9.8,
  steps: 90,
  step: 1 / 60,
  rounds: 6,
  /** Of what a thread is too long, and too short, so much comes back in a round. */
  stretched: 0.9,
  pressed: 0.85,
  drag: 0.1,
  fastest: 2,
  /** It lies so far off her. With less she comes through between its vertices. */
  off: 0.01,
  /**
   * Of what hangs farther off her than this so much is drawn back in a step: a knitted shirt clings, and doesn't stand off
   * like card. At once, it would sink in wherever she is hollow.
   */
  clings: 0.017,
  drawn: 0.3,
  /** So much of its sliding over her is held up. */
  grip: 0.3,
  /** She is felt from so far off. */
  near: 0.08,
  /** Its own vertices are too far apart for finer folds than this. */
  blur: 0.017,
})

/** A number for each place on her at rest. */
type At = (x: number, y: number, z: number) => number

/** Turns of its normals that are too slight to see. */
const UNTURNED = 0.03

/**
 * Where a garment comes to lie by its weight as she holds a pose: offsets of its vertices at rest, with which her bones
 * carry it there. What is sewn on apart, as its hems are, goes along.
 * @param held How much of it goes with her bones alone, 0 to 1, by its place at rest.
 * @param bodies What it lies on.
 * @param changes What the pose does to each joint of her skeleton, from rest, in the model's space.
 * @param ridesUp By how much it is pushed together upwards there, 0 to 1, by its place at rest.
 */
export function settled(
  garment: Carried,
  held: At,
  bodies: readonly Carried[],
  changes: readonly Matrix4[],
  ridesUp: At = () => 0,
): ShapeOffsets {
  const knit = unpicked(garment.mesh)
  const carriers = knit.vertices.map((v) => carrierOf(garment, v, changes))
  const holds = knit.rest.map(({ x, y, z }) => held(x, y, z))
  const posed = bodyOf(bodies, changes)
  const lie = lyingOn(posed)
  const goal = knit.rest.map((point, i) => point.clone().applyMatrix4(carriers[i]!))
  const fallen = fall(shortened(knit, ridesUp), goal, holds, lie)
  const toRest = carriers.map((carrier) => carrier.clone().invert())
  const raw = fallen.map((point, i) => point.applyMatrix4(toRest[i]!).sub(knit.rest[i]!))
  const offsets = knit.rest.map((_, i) => evened(knit, raw, i))
  // Evened out it may have sunk into her again.
  offsets.forEach((offset, i) => {
    if (holds[i] === 1 || !knit.isCloth[i]) return
    const point = offset.add(knit.rest[i]!).applyMatrix4(carriers[i]!)
    lie(point, 0.95 * CLOTH.off)
    point.applyMatrix4(toRest[i]!).sub(knit.rest[i]!)
  })
  const sewnOn = knit.rest.map((_, i) => (knit.isCloth[i] ? offsets[i]! : evened(knit, offsets, i)))
  for (const trim of trimsOf(knit)) {
    if (trim.some((i) => holds[i]! > 0)) continue
    const places = trim.map((i) => sewnOn[i]!.clone().add(knit.rest[i]!).applyMatrix4(carriers[i]!))
    letDown(trim.map((i) => knit.rest[i]!), places, posed) // biome-ignore format: one call
    trim.forEach((i, k) => {
      sewnOn[i] = places[k]!.applyMatrix4(toRest[i]!).sub(knit.rest[i]!)
    })
  }
  return laidBack(knit, sewnOn)
}

/** Lengths of what is tied to a garment, metres: so far down it hangs free, and so near it lies. */
const HANGS = Object.freeze({ below: 0.035, off: 0.003, even: 0.012 })

/** Lays on her what hangs from a garment by its upper end: that stays where it is. */
function letDown(rest: readonly Vector3[], places: readonly Vector3[], body: Body): void {
  const top = Math.max(...rest.map(({ y }) => y))
  const out = new Vector3()
  const offs = places.map((point) => {
    const off = body.off(point)
    if (off !== null) out.add(body.out)
    return off ?? Number.POSITIVE_INFINITY
  })
  out.normalize()
  places.forEach((point, i) => {
    const { y } = rest[i]!
    // Its underside lies on her, and what is over it goes along: each by itself, it would be crumpled.
    let [sum, shares] = [0, 0]
    rest.forEach((other, k) => {
      const under = offs.reduce(
        (least, off, n) => (Math.abs(rest[n]!.y - other.y) < HANGS.even ? Math.min(least, off) : least),
        offs[k]!,
      )
      const share = Math.exp(-0.5 * ((other.y - y) / HANGS.even) ** 2)
      if (!Number.isFinite(under)) return
      sum += share * under
      shares += share
    })
    if (shares) point.addScaledVector(out, smoothstep(0, HANGS.below, top - y) * (HANGS.off - sum / shares))
  })
}

/**
 * What smooths a part of a garment out as she holds a pose: offsets of its vertices at rest, like those of `settled`.
 * @param slack How far it gives way, 0 to 1, by its place at rest.
 */
export function smoothedOut(
  garment: Carried,
  slack: At,
  rounds: number,
  changes: readonly Matrix4[],
): ShapeOffsets {
  const knit = unpicked(garment.mesh)
  const carriers = knit.vertices.map((v) => carrierOf(garment, v, changes))
  const gives = knit.rest.map(({ x, y, z }) => slack(x, y, z))
  const beside = knit.rest.map((): number[] => [])
  for (const [from, to] of knit.threads) {
    beside[from]!.push(to)
    beside[to]!.push(from)
  }
  let places = knit.rest.map((point, i) => point.clone().applyMatrix4(carriers[i]!))
  for (let round = 0; round < rounds; round++)
    places = places.map((point, i) => {
      if (!gives[i]) return point
      const middle = beside[i]!.reduce((sum, k) => sum.add(places[k]!), new Vector3())
      return point.clone().lerp(middle.divideScalar(beside[i]!.length), gives[i]! / 2)
    })
  return laidBack(
    knit,
    places.map((point, i) => point.clone().applyMatrix4(carriers[i]!.clone().invert()).sub(knit.rest[i]!)),
  )
}

/** A garment as one net: its vertices are doubled where its picture is cut open. */
export interface Knit {
  /** For each vertex of the garment its knot, and for each knot one of its vertices. */
  readonly knots: Uint32Array
  readonly vertices: readonly number[]
  readonly rest: readonly Vector3[]
  readonly triangles: Uint32Array
  readonly threads: readonly (readonly [from: number, to: number, length: number])[]
  /** Whether a knot belongs to the garment's largest piece, and not to something sewn onto it. */
  readonly isCloth: readonly boolean[]
  /** For each knot its piece. */
  readonly pieces: readonly number[]
}

/** What is sewn on in one place is no wider than this, metres. */
const TRIM = 0.15

function trimsOf({ pieces, isCloth, rest }: Knit): number[][] {
  const found = new Map<number, number[]>()
  pieces.forEach((piece, i) => {
    if (!isCloth[i]) found.set(piece, [...(found.get(piece) ?? []), i])
  })
  return [...found.values()].filter((knots) => {
    const first = rest[knots[0]!]!
    return knots.every((i) => rest[i]!.distanceTo(first) < TRIM)
  })
}

/** Vertices nearer to each other than this are one, metres. */
const ONE = 5e-5

export function unpicked(mesh: Mesh): Knit {
  const found = new Map<string, number>()
  const vertices: number[] = []
  const knots = Uint32Array.from({ length: vertexCount(mesh) }, (_, v) => {
    const key = mesh.positions
      .slice(v * 3, v * 3 + 3)
      .map((at) => Math.round(at / ONE))
      .join()
    const knot = found.get(key) ?? vertices.push(v) - 1
    found.set(key, knot)
    return knot
  })
  const rest = vertices.map((v) => new Vector3().fromArray(mesh.positions, v * 3))
  const triangles = mesh.triangles.map((v) => knots[v]!)
  const threads = new Map<string, [number, number, number]>()
  const piece = rest.map((_, i) => i)
  const pieceOf = (i: number): number => {
    while (piece[i] !== i) i = piece[i] = piece[piece[i]!]!
    return i
  }
  triangles.forEach((from, t) => {
    const to = triangles[t % 3 === 2 ? t - 2 : t + 1]!
    if (from === to) return
    threads.set(`${Math.min(from, to)},${Math.max(from, to)}`, [from, to, rest[from]!.distanceTo(rest[to]!)])
    piece[pieceOf(from)] = pieceOf(to)
  })
  const sizes = new Map<number, number>()
  for (let i = 0; i < rest.length; i++) sizes.set(pieceOf(i), (sizes.get(pieceOf(i)) ?? 0) + 1)
  const [cloth] = [...sizes].reduce((a, b) => (b[1] > a[1] ? b : a))
  const isCloth = rest.map((_, i) => pieceOf(i) === cloth)
  const pieces = rest.map((_, i) => pieceOf(i))
  return { knots, vertices, rest, triangles, threads: [...threads.values()], isCloth, pieces }
}

/** Where cloth is pushed together its threads are as much less high. */
function shortened(knit: Knit, ridesUp: At): Knit {
  const threads = knit.threads.map(([from, to]) => {
    const [a, b] = [knit.rest[from]!, knit.rest[to]!]
    const share = ridesUp((a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2)
    return [from, to, Math.hypot(a.x - b.x, (1 - share) * (a.y - b.y), a.z - b.z)] as const
  })
  return { ...knit, threads }
}

/** What her bones do to a vertex. */
export function carrierOf({ weights }: Carried, vertex: number, changes: readonly Matrix4[]): Matrix4 {
  const blend = new Matrix4().multiplyScalar(0)
  for (let k = vertex * 4; k < vertex * 4 + 4; k++) {
    const share = weights!.shares[k]!
    if (share)
      changes[weights!.joints[k]!]!.elements.forEach((e, n) => {
        blend.elements[n]! += e * share
      })
  }
  return blend
}

/** Puts a point so far off her if it is nearer, and draws it back if it hangs. Tells which way is off her where it lies on her. */
type Lie = (point: Vector3, off: number) => Vector3 | null

function lyingOn(body: Body): Lie {
  return (point, off) => {
    point.y = Math.max(point.y, body.floor)
    const away = body.off(point)
    if (away === null) return null
    const { out } = body
    if (away > CLOTH.clings) point.addScaledVector(out, CLOTH.drawn * (CLOTH.clings - away))
    if (away >= off) return null
    point.addScaledVector(out, off - away)
    point.y = Math.max(point.y, body.floor)
    return out
  }
}

/** What a garment lies on, as she holds a pose. */
export interface Body {
  /** What she sits or lies on. Her clothes are pressed flat between. */
  readonly floor: number
  /** How far off her a point near her is, less than 0 within her; `out` then leads off her there. */
  off(point: Vector3): number | null
  readonly out: Vector3
}

export function bodyOf(bodies: readonly Carried[], changes: readonly Matrix4[]): Body {
  const places: number[] = []
  const triangles: number[] = []
  for (const body of bodies) {
    const first = places.length / 3
    for (const v of body.mesh.triangles) triangles.push(first + v)
    for (let v = 0; v < vertexCount(body.mesh); v++)
      places.push(
        ...new Vector3().fromArray(body.mesh.positions, v * 3).applyMatrix4(carrierOf(body, v, changes)),
      )
  }
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(Float32Array.from(places), 3))
  const normals = smoothNormals({
    positions: Float64Array.from(places),
    triangles: Uint32Array.from(triangles),
  })
  const floor = triangles.reduce((least, v) => Math.min(least, places[v * 3 + 1]!), Number.POSITIVE_INFINITY)
  geometry.setIndex(triangles)
  // The tree sorts them in place.
  const tree = new MeshBVH(geometry)
  const corners = geometry.index!
  const hit: HitPointInfo = { point: new Vector3(), distance: 0, faceIndex: 0 }
  const corner = new Vector3()
  const out = new Vector3()
  return {
    floor,
    out,
    off(point) {
      if (!tree.closestPointToPoint(point, hit, 0, CLOTH.near)) return null
      out.set(0, 0, 0)
      for (let k = 0; k < 3; k++) out.add(corner.fromArray(normals, corners.getX(hit.faceIndex * 3 + k) * 3))
      out.normalize()
      return corner.subVectors(point, hit.point).dot(out)
    },
  }
}

/** Lets it fall from where her bones have it until it lies. */
function fall({ threads }: Knit, goal: readonly Vector3[], holds: readonly number[], lie: Lie): Vector3[] {
  const places = goal.map((point) => point.clone())
  const before = goal.map((point) => point.clone())
  const speeds = goal.map(() => new Vector3())
  const way = new Vector3()
  for (let step = 0; step < CLOTH.steps; step++) {
    places.forEach((point, i) => {
      before[i]!.copy(point)
      const speed = speeds[i]!.multiplyScalar(1 - CLOTH.drag)
      speed.y -= CLOTH.gravity * CLOTH.step
      point.addScaledVector(speed.clampLength(0, CLOTH.fastest), CLOTH.step)
    })
    for (let round = 0; round < CLOTH.rounds; round++)
      for (const [from, to, length] of threads) {
        const [ease, easeTo] = [1 - holds[from]!, 1 - holds[to]!]
        if (ease + easeTo < 1e-6) continue
        way.subVectors(places[from]!, places[to]!)
        const long = way.length() || 1e-9
        const tight = long > length ? CLOTH.stretched : CLOTH.pressed
        way.multiplyScalar((tight * (long - length)) / long / (ease + easeTo))
        places[from]!.addScaledVector(way, -ease)
        places[to]!.addScaledVector(way, easeTo)
      }
    places.forEach((point, i) => {
      point.lerp(goal[i]!, holds[i] === 1 ? 1 : holds[i]! / 2)
      const out = holds[i] === 1 ? null : lie(point, CLOTH.off)
      if (out) {
        way.subVectors(before[i]!, point)
        point.addScaledVector(way.addScaledVector(out, -way.dot(out)), CLOTH.grip)
      }
      speeds[i]!.subVectors(point, before[i]!).divideScalar(CLOTH.step)
    })
  }
  return places
}

/** A knot's offset as the cloth about it has it. */
function evened({ rest, isCloth }: Knit, offsets: readonly Vector3[], knot: number): Vector3 {
  const farthest = (3 * CLOTH.blur) ** 2
  const sum = new Vector3()
  let shares = 0
  rest.forEach((there, i) => {
    const square = isCloth[i] ? there.distanceToSquared(rest[knot]!) : farthest
    if (square >= farthest) return
    const share = Math.exp(-square / (2 * CLOTH.blur ** 2))
    sum.addScaledVector(offsets[i]!, share)
    shares += share
  })
  return shares ? sum.divideScalar(shares) : sum
}

/** From knots to the garment's vertices, with what that does to its shading. */
export function laidBack({ knots, rest, triangles }: Knit, offsets: readonly Vector3[]): ShapeOffsets {
  const flat = (points: readonly Vector3[]) => Float64Array.from(points.flatMap((point) => point.toArray()))
  const before = smoothNormals({ positions: flat(rest), triangles })
  const after = smoothNormals({
    positions: flat(rest.map((at, i) => at.clone().add(offsets[i]!))),
    triangles,
  })
  const spread = (of: (knot: number, axis: number) => number) =>
    Float64Array.from({ length: knots.length * 3 }, (_, i) => of(knots[Math.floor(i / 3)]!, i % 3))
  return {
    positions: spread((knot, axis) => offsets[knot]!.getComponent(axis)),
    normals: spread((knot, axis) => {
      const turned = after[knot * 3 + axis]! - before[knot * 3 + axis]!
      return Math.abs(turned) < UNTURNED ? 0 : turned
    }),
  }
}
