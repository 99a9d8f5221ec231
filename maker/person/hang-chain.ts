import { Matrix4, Vector3 } from 'three'
import type { ShapeOffsets } from '../gltf/model'
import { type Body, bodyOf, type Carried, carrierOf, laidBack, unpicked } from './settle'

/** How a chain falls. Lengths are metres, times seconds. */
const FALL = Object.freeze({ gravity: 9.8, steps: 240, step: 1 / 120, rounds: 24, drag: 0.04, off: 0.005 })

interface Link {
  readonly knots: readonly number[]
  readonly middle: Vector3
}

/**
 * Where a chain that hangs across her by its ends comes to lie as she holds a pose: offsets of its vertices at rest, with
 * which her bones carry it there. Its links keep their shape.
 * @param held What it hangs by, by its place at rest: that goes with her bones alone.
 */
export function hungChain(
  chain: Carried,
  held: (x: number, y: number, z: number) => boolean,
  bodies: readonly Carried[],
  changes: readonly Matrix4[],
): ShapeOffsets {
  const knit = unpicked(chain.mesh)
  const carriers = knit.vertices.map((v) => carrierOf(chain, v, changes))
  const pieces = new Map<number, number[]>()
  knit.pieces.forEach((piece, i) => {
    pieces.set(piece, [...(pieces.get(piece) ?? []), i])
  })
  const links = [...pieces.values()]
    .filter((knots) => !knots.some((i) => held(...knit.rest[i]!.toArray())))
    .map((knots): Link => ({ knots, middle: middleOf(knots.map((i) => knit.rest[i]!)) }))
    .toSorted((a, b) => a.middle.x - b.middle.x)
  const rest = links.map(({ middle }) => middle)
  const taken = links.map(({ knots }) =>
    middleOf(knots.map((i) => knit.rest[i]!.clone().applyMatrix4(carriers[i]!))),
  )
  const posed = bodyOf(bodies, changes)
  const fallen = fall(rest, taken, posed)
  const still = bodyOf(
    bodies,
    changes.map(() => new Matrix4()),
  )
  const offsets = knit.rest.map(() => new Vector3())
  links.forEach(({ knots, middle }, n) => {
    const turn = frameOf(fallen, n, posed).multiply(frameOf(rest, n, still).invert())
    for (const i of knots) {
      const place = knit.rest[i]!.clone().sub(middle).applyMatrix4(turn).add(fallen[n]!)
      offsets[i]!.copy(place.applyMatrix4(carriers[i]!.clone().invert()).sub(knit.rest[i]!))
    }
  })
  return laidBack(knit, offsets)
}

const middleOf = (points: readonly Vector3[]): Vector3 =>
  points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length)

/** Lets a row of points fall that hang together, and by both ends from where her bones have taken them. */
function fall(rest: readonly Vector3[], taken: readonly Vector3[], body: Body): Vector3[] {
  const lengths = rest.slice(1).map((point, i) => point.distanceTo(rest[i]!))
  const points = taken.map((point) => point.clone())
  const before = taken.map((point) => point.clone())
  const way = new Vector3()
  const last = points.length - 1
  for (let step = 0; step < FALL.steps; step++) {
    points.forEach((point, i) => {
      way.subVectors(point, before[i]!).multiplyScalar(1 - FALL.drag)
      before[i]!.copy(point)
      if (i > 0 && i < last) point.add(way).addScaledVector(DOWN, FALL.gravity * FALL.step ** 2)
    })
    for (let round = 0; round < FALL.rounds; round++) {
      lengths.forEach((length, i) => {
        const [a, b] = [points[i]!, points[i + 1]!]
        way.subVectors(b, a)
        const over = way.length() - length
        way.setLength(over)
        const shares = [i > 0 ? 1 : 0, i + 1 < last ? 1 : 0] as const
        const all = shares[0] + shares[1] || 1
        a.addScaledVector(way, shares[0] / all)
        b.addScaledVector(way, -shares[1] / all)
      })
      for (const point of points.slice(1, -1)) {
        const off = body.off(point)
        if (off !== null && off < FALL.off) point.addScaledVector(body.out, FALL.off - off)
      }
    }
  }
  return points
}

const DOWN = new Vector3(0, -1, 0)

/** How a link lies: along the chain, and flat on her. */
function frameOf(points: readonly Vector3[], n: number, body: Body): Matrix4 {
  const along = new Vector3()
    .subVectors(points[Math.min(n + 1, points.length - 1)]!, points[Math.max(0, n - 1)]!)
    .normalize()
  const out = body.off(points[n]!) === null ? new Vector3(0, 0, 1) : body.out.clone()
  const across = new Vector3().crossVectors(out, along).normalize()
  return new Matrix4().makeBasis(along, across, new Vector3().crossVectors(along, across))
}
