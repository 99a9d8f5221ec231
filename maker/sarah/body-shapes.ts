import { bell, clamp, mix, smoothstep } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'
import type { Piece, ShapeOffsets, Surface } from '../gltf/model'
import { eachPoint } from '../mesh/mesh'
import { LANDMARKS } from './skeleton'

/** How far a point of her resting body, or of what she wears, moves at full weight; metres. */
type BodyShape = (point: Vec3) => Vec3

/** How much a point belongs to an arm, 0 to 1. Her arms rest in an A, beside which skirts and coats have room. */
function onArm([x, y]: Vec3): number {
  const [shoulder, elbow] = [LANDMARKS.shoulder, LANDMARKS.elbow]
  const slope = (elbow[0] - shoulder[0]) / (shoulder[1] - elbow[1])
  const arm = shoulder[0] + slope * (shoulder[1] - y)
  return smoothstep(arm - 0.11, arm - 0.06, Math.abs(x)) * smoothstep(1.36, 1.3, y)
}

/**
 * Her chest comes forward and widens, her belly a little, her shoulders rise. Her head stays, and so do her
 * forearms: what her hands rest on doesn't breathe with her.
 */
const breath: BodyShape = (point) => {
  const [x, y, z] = point
  const side = Math.abs(x)
  const trunk = 1 - onArm(point)
  const chest = bell(y - 1.28, 0.13)
  const belly = bell(y - 1.08, 0.09)
  const shoulder = smoothstep(1.12, 1.36, y) * smoothstep(LANDMARKS.elbow[0], LANDMARKS.shoulder[0], side)
  const belowHead = smoothstep(1.5, 1.44, y) * (1 - smoothstep(1.39, 1.43, y) * smoothstep(0.1, 0.05, side))
  return [
    0.004 * chest * trunk * clamp(x / 0.1, -1, 1),
    0.011 * shoulder * belowHead * mix(0.45, 1, smoothstep(0.05, 0.13, side)),
    (0.011 * chest + 0.006 * belly) * smoothstep(-0.02, 0.06, z) * trunk * belowHead,
  ]
}

/** Her hips go over to her right leg, and her waist with them. Feet, hands and head stay where they are. */
const weight: BodyShape = (point) => {
  const [, y] = point
  const legs = smoothstep(0.06, 0.92, y)
  const back = smoothstep(1.42, 0.98, y)
  const share = legs * back * (1 - onArm(point))
  return [-0.024 * share, 0, 0]
}

/** Shapes that keep her body alive where no clip moves it, played like those of her face. */
const BODY_SHAPES: ReadonlyMap<string, BodyShape> = new Map([
  ['bodyBreath', breath],
  ['bodyWeight', weight],
])

/** Coarser than a face's: smooth and slow as they are, nobody sees a quarter of a millimetre, and they pack well. */
const STEP = 2 ** -12 // metres

/** A piece of her body or her wardrobe that breathes with her. */
export const breathing = (piece: Piece): Piece => ({ ...piece, surfaces: piece.surfaces.map(withBody) })

function withBody(surface: Surface): Surface {
  const { mesh } = surface
  const shapes = [...BODY_SHAPES].map(([name, shape]): [string, ShapeOffsets] => {
    const positions = new Float64Array(mesh.positions.length)
    eachPoint(mesh, (point, i) => {
      positions.set(
        shape(point).map((v) => Math.round(v / STEP) * STEP),
        i * 3,
      )
    })
    return [name, { positions }]
  })
  return { ...surface, shapes: new Map([...(surface.shapes ?? []), ...shapes]) }
}
