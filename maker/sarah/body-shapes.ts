import { Matrix4, Vector3 } from 'three'
import { bell, clamp, mix, smoothstep } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'
import type { Piece, ShapeOffsets, Surface } from '../gltf/model'
import { eachPoint } from '../mesh/mesh'
import type { Stance } from '../person/posing'
import type { SkinWeights } from '../rig/weights'
import { changesInto } from './changes-into'
import { fingers } from './hands'
import { LANDMARKS } from './landmarks'
import { NATURAL, SHIFTED } from './poses'
import { SKELETON } from './skeleton'

/** How much a point belongs to an arm, 0 to 1. Her arms rest in an A, beside which skirts and coats have room. */
function onArm([x, y]: Vec3): number {
  const [shoulder, elbow] = [LANDMARKS.shoulder, LANDMARKS.elbow]
  const slope = (elbow[0] - shoulder[0]) / (shoulder[1] - elbow[1])
  const arm = shoulder[0] + slope * (shoulder[1] - y)
  return smoothstep(arm - 0.11, arm - 0.06, Math.abs(x)) * smoothstep(1.36, 1.3, y)
}

/**
 * Her chest comes forward and widens, her belly a little, her shoulders rise. From ahead only what widens and rises is
 * seen: with half of it nobody saw her breathe on a phone. Her head stays, and so do her forearms: what her hands rest
 * on doesn't breathe with her.
 */
function breath(point: Vec3): Vec3 {
  const [x, y, z] = point
  const side = Math.abs(x)
  const trunk = 1 - onArm(point)
  const chest = bell(y - 1.28, 0.13)
  const belly = bell(y - 1.08, 0.09)
  const shoulder = smoothstep(1.12, 1.36, y) * smoothstep(LANDMARKS.elbow[0], LANDMARKS.shoulder[0], side)
  const belowHead = smoothstep(1.5, 1.44, y) * (1 - smoothstep(1.39, 1.43, y) * smoothstep(0.1, 0.05, side))
  return [
    0.008 * chest * trunk * clamp(x / 0.1, -1, 1),
    0.016 * shoulder * belowHead * mix(0.5, 1, smoothstep(0.05, 0.13, side)),
    (0.012 * chest + 0.006 * belly) * smoothstep(-0.02, 0.06, z) * trunk * belowHead,
  ]
}

/** Her eyes stay on what they look at. */
const HEAD: ReadonlyMap<string, Stance> = new Map([
  [
    'headTurn',
    {
      turns: {
        head: [
          [[0, 1, 0], 7],
          [[1, 0, 0], 2.5],
        ],
      },
    },
  ],
  [
    'headTilt',
    {
      turns: {
        head: [
          [[0, 0, 1], 6],
          [[0, 1, 0], -3],
        ],
      },
    },
  ],
])
/** They only open, and settle again: a hand may be resting on something. */
const FINGERS: ReadonlyMap<string, Stance> = new Map([
  [
    'fingersLeft',
    {
      ends: fingers('l', {
        index: [-8, -10, -6],
        middle: [-4, -6, -4],
        ring: [-1, -2, -1],
        pinky: [1, 2, 1],
        thumb: [-7, -4, -2],
      }),
    },
  ],
  [
    'fingersRight',
    {
      ends: fingers('r', {
        index: [0, -1, 0],
        middle: [-4, -5, -3],
        ring: [-8, -9, -5],
        pinky: [-10, -11, -6],
        thumb: [-5, -6, -3],
      }),
    },
  ],
])

/** Coarser than a face's: smooth and slow as they are, nobody sees a quarter of a millimetre, and they pack well. */
const STEP = { body: 2 ** -11, head: 2 ** -12 } // metres

/** A piece of her or of her wardrobe with what moves it by itself. Skin with as many shapes shares a program. */
export function alive(piece: Piece): Piece {
  if (/^Base_/.test(piece.name)) return withShapes(piece, inTrunk, posed(FINGERS, STEP.body))
  if (/^Hed_Hair/.test(piece.name)) return withShapes(piece, inTrunk, posed(HEAD, STEP.body))
  if (piece.name === 'Ac_Jewels') return withShapes(piece, inTrunk, posed(HEAD, STEP.head))
  if (/^Hed_/.test(piece.name)) return withShapes(piece, shifting(STEP.head), posed(HEAD, STEP.head))
  return withShapes(piece, inTrunk)
}

type Shapes = (surface: Surface) => [string, ShapeOffsets][]

const withShapes = (piece: Piece, ...kinds: Shapes[]): Piece => ({
  ...piece,
  surfaces: piece.surfaces.map((surface) => ({
    ...surface,
    shapes: new Map([...(surface.shapes ?? []), ...kinds.flatMap((kind) => kind(surface))]),
  })),
  inner: piece.inner && withShapes(piece.inner, ...kinds),
})

/** Shapes that keep her alive where no clip moves her, played like those of her face. */
const inTrunk: Shapes = (surface) => {
  const breathed = new Float64Array(surface.mesh.positions.length)
  eachPoint(surface.mesh, (point, i) => {
    breathed.set(coarse(breath(point), STEP.body), i * 3)
  })
  return [
    ['bodyBreath', { positions: breathed, ...flat(surface.shapes, breathed.length) }],
    ...shifting(STEP.body)(surface),
  ]
}

/**
 * Takes her weight over to the other leg, hands, head and all, as she stands by herself: on skin that her bones carry into
 * that stance, the offset does what other bones would. A skirt hangs from her hips, and doesn't tilt with them.
 */
const shifting =
  (step: number): Shapes =>
  ({ mesh, weights, shapes }) => {
    const shifted = new Float64Array(mesh.positions.length)
    eachPoint(mesh, (point, i) => {
      shifted.set(coarse(shift(point, weights!, i), step), i * 3)
    })
    return [['naturalShift', { positions: shifted, ...flat(shapes, shifted.length) }]]
  }

function shift(point: Vec3, { joints, shares }: SkinWeights, i: number): Vec3 {
  const [here, there] = [NATURALLY, OVER].map((bones) => {
    const blend = new Matrix4().multiplyScalar(0)
    for (let k = i * 4; k < i * 4 + 4; k++)
      bones[joints[k]!]!.elements.forEach((e, n) => {
        blend.elements[n]! += e * shares[k]!
      })
    return blend
  })
  const rest = new Vector3(...point)
  const moved = rest.clone().applyMatrix4(there!).applyMatrix4(here!.invert()).sub(rest)
  const over = -HIPS_OVER * smoothstep(0.06, 0.92, point[1])
  const hangs = smoothstep(0.96, 0.86, point[1]) * shareOf(PELVIS, joints, shares, i)
  // Its hem stays behind by a little only: left with her feet, a skirt stood aside as in a wind.
  const hung = -HIPS_OVER * smoothstep(-0.9, 0.92, point[1])
  // Nobody sees her go ahead or back, and it would weigh as much as the rest.
  return [mix(clamp(moved.x, over, 0), hung, hangs), mix(moved.y, 0, hangs), 0]
}

/** How much of a point one joint carries, 0 to 1. */
function shareOf(joint: number, joints: ArrayLike<number>, shares: ArrayLike<number>, i: number): number {
  let sum = 0
  for (let k = i * 4; k < i * 4 + 4; k++) if (joints[k] === joint) sum += shares[k]!
  return sum
}

const PELVIS = SKELETON.findIndex(({ name }) => name === 'root.x')

/** Turned so little, it shines as before. Shapes of one surface all have normals, or none has. */
const flat = (shapes: Surface['shapes'], length: number) =>
  [...(shapes?.values() ?? [])].some(({ normals }) => normals) ? { normals: new Float64Array(length) } : {}

/** Moves a surface as its bones would carry it into a stance. */
const posed =
  (stances: ReadonlyMap<string, Stance>, step: number): Shapes =>
  ({ mesh, weights, shapes }) =>
    [...stances].map(([name, stance]) => {
      const moves = boneMoves(stance)
      const positions = new Float64Array(mesh.positions.length)
      eachPoint(mesh, (point, i) => {
        const moved = new Vector3()
        for (let k = i * 4; k < i * 4 + 4; k++)
          moved.addScaledVector(moves[weights!.joints[k]!]!(point), weights!.shares[k]!)
        positions.set(coarse(moved.toArray(), step), i * 3)
      })
      return [name, { positions, ...flat(shapes, positions.length) }]
    })

/** How each joint of her skeleton moves a point on the way from rest into a stance. An eye goes along, and doesn't turn. */
function boneMoves(stance: Stance): ((point: Vec3) => Vector3)[] {
  const changes = changesInto(stance)
  return SKELETON.map(({ name, at }, i) => {
    const isEye = /^c_eye\./.test(name)
    return (point) => {
      const from = new Vector3(...(isEye ? at : point))
      return from.clone().applyMatrix4(changes[i]!).sub(from)
    }
  })
}

const NATURALLY = changesInto(NATURAL)
const OVER = changesInto(SHIFTED)
const HIPS_OVER = NATURAL.root![0] - SHIFTED.root![0]

const coarse = (offset: Vec3, step: number): Vec3 =>
  offset.map((v) => Math.round(v / step) * step) as unknown as Vec3
