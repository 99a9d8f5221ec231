import { smoothstep } from '../forms/curve'
import type { Field } from '../forms/field'
import { add, along, cross, distance, normalize, pointAt, scale, type Vec3 } from '../forms/vec3'
import { vertexCount } from '../mesh/mesh'
import type { BodySkin } from './body'
import type { Landmarks } from './skeleton'

/** Where skin is redder: a place on her left half, how far about it, and how much. Metres, 0..1. */
type Flush = readonly [at: Vec3, reach: number, strength: number]

/** What is left of red, green and blue where she is reddest, and at the bottom of a hollow. Linear light. */
const RED: Vec3 = [0.98, 0.8, 0.78]
const HOLLOW: Vec3 = [0.9, 0.82, 0.785]
/** How far about a place the skin is looked at to tell a hollow, and from which depth to which it darkens, metres. */
const LOOK = { about: 0.016, flat: 0.0008, deep: -0.0035 } as const
/** Neither shows near the head, whose skin has a picture of its own. Metres below the neck's joint. */
const NECK = { from: -0.008, to: 0.014 } as const

/**
 * The skin's own colour below the head, one a vertex, linear: redder over joints and where it is thin, darker in the
 * hollows between muscles. In plain light, as a weak phone draws her, her form would hardly show without.
 */
export function complexion({ mesh, normals }: BodySkin, field: Field, marks: Landmarks): Float32Array {
  const flushes = flushesOf(marks)
  const [, neck] = marks.trunk.at(-4)!
  const knuckle = marks.fingers.find(({ name }) => name === 'middle')!.points[0]!
  return Float32Array.from(
    Array.from({ length: vertexCount(mesh) }, (_, v) => {
      const [x, y, z] = pointAt(mesh.positions, v)
      const shown = smoothstep(neck - NECK.from, neck - NECK.to, y)
      const red = shown * redness([Math.abs(x), y, z], flushes)
      // Between fingers all is hollow.
      const onHand = smoothstep(0.2, 0.13, distance([Math.abs(x), y, z], knuckle))
      const dark = shown * (1 - onHand) * hollowness(field, [x, y, z], pointAt(normals, v))
      return RED.map((left, k) => (1 - red * (1 - left)) * (1 - dark * (1 - HOLLOW[k]!)))
    }).flat(),
  )
}

function flushesOf({ knee, elbow, ankle, toe, ball, fingers }: Landmarks): Flush[] {
  const hand = fingers.flatMap(({ name, points }): Flush[] => [
    [points[0]!, name === 'thumb' ? 0.001 : 0.015, 0.35],
    // So wide that it fades along the finger: a narrower one looks like a red cap.
    [points[3]!, 0.026, 0.22],
  ])
  return [
    [add(knee, [0, 0, 0.045]), 0.045, 0.6],
    [add(elbow, [0.008, 0, -0.034]), 0.032, 0.6],
    [add(ankle, [0, -0.04, -0.045]), 0.03, 0.7],
    [toe, 0.035, 0.6],
    [add(ball, [-0.035, 0, 0]), 0.02, 0.5],
    ...hand,
  ]
}

function redness(point: Vec3, flushes: readonly Flush[]): number {
  let pale = 1
  for (const [at, reach, strength] of flushes)
    pale *= 1 - strength * Math.exp(-((distance(point, at) / reach) ** 2))
  return 1 - pale
}

/** 0 where the skin is flat or stands out, 1 at the bottom of a hollow. */
function hollowness(field: Field, point: Vec3, normal: Vec3): number {
  const side = normalize(along(Math.abs(normal[1]) < 0.9 ? [0, 1, 0] : [1, 0, 0], normal))
  const up = cross(normal, side)
  let sum = 0
  for (let i = 0; i < 8; i++) {
    const turn = (i * Math.PI) / 4
    const step = add(scale(side, Math.cos(turn)), up, Math.sin(turn))
    sum += field(...add(point, step, LOOK.about))
  }
  return smoothstep(LOOK.flat, LOOK.deep, sum / 8)
}
