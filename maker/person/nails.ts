import { add, cross, distance, dot, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { loft } from '../mesh/loft'
import { insideOut, type Mesh, smoothNormals } from '../mesh/mesh'
import type { BodyShape } from './body-field'
import { fingerPoints, fromHand } from './hand-joints'

/** How much of the fingertip's round a nail covers, radians to each side. */
const HALF_ARC = 0.92
/** How much of the fingertip's round a nail's end goes along with, 0..1. */
const TIP_ROUND = 0.9
/** Out of the back of the hand; the thumb's points aside. */
const BACK: Vec3 = [0, 1, 0]
const THUMB_BACK: Vec3 = [0.1, 0.55, 0.8]

export interface Nail {
  readonly mesh: Mesh
  readonly normals: Float64Array
  /** The bone that carries it. */
  readonly bone: string
}

/** The nails of her left hand: small curved plates on the last joint of each finger. */
export function nails({ hand, fingers, thumb }: BodyShape): Nail[] {
  const tips = [
    {
      name: 'thumb',
      points: thumb.points,
      radius: thumb.radii[3]!,
      before: thumb.radii[2]!,
      size: 12.5,
      back: THUMB_BACK,
    },
    ...fingers.map((finger) => ({
      name: finger.name,
      points: fingerPoints(finger),
      radius: finger.radii[3],
      before: finger.radii[2],
      size: 10.5,
      back: BACK,
    })),
  ]
  return tips.map(({ name, points, radius, before, size, back }) => {
    const [joint, tip] = [points[2]!, points[3]!]
    const along = normalize(sub(tip, joint))
    const length = distance(tip, joint)
    const up = normalize(add(back, along, -dot(back, along)))
    const side = cross(along, up)
    const plate = loft(
      (u, v) => {
        // Narrower at both ends, and sunk into the skin along its sides and root.
        const wide = Math.sqrt(Math.max(0, 1 - Math.abs(2 * v - 1) ** 3.4))
        const turn = (2 * u - 1) * HALF_ARC * (0.5 + 0.5 * wide)
        const lift = u === 0 || u === 1 || v === 0 ? 0 : 1
        const round = add(scale(up, Math.cos(turn)), side, Math.sin(turn))
        const beyond = (v - 0.74) * size
        // Towards its end it follows the fingertip down, or it would stand out like a beak.
        const drop = 1 - Math.sqrt(1 - (TIP_ROUND * Math.max(0, beyond / radius)) ** 2)
        const thicker = ((before - radius) * Math.max(0, -beyond)) / length
        return fromHand(hand, add(add(tip, along, beyond), round, radius * (1.06 - drop) + thicker + lift))
      },
      { around: 4, along: 5, behind: fromHand(hand, joint) },
    ).mesh
    const normals = smoothNormals(plate)
    const middle = fromHand(hand, tip)
    const facing = sub([plate.positions[36]!, plate.positions[37]!, plate.positions[38]!], middle)
    const out = dot([normals[36]!, normals[37]!, normals[38]!], facing) > 0
    const mesh = out ? plate : insideOut(plate)
    return { mesh, normals: smoothNormals(mesh), bone: `${name}3.l` }
  })
}
