import type { Matrix4 } from 'three'
import { SIDES } from '../../../src/skeleton/sides'
import { clothTiltOf, type SettledSpec } from '../../../src/skin/cloth/settled-cloth'
import { smoothstep } from '../../forms/curve'
import type { Vec3 } from '../../forms/vec3'
import type { Piece, ShapeOffsets } from '../../gltf/model'
import { trianglesWhere } from '../../mesh/mesh'
import { hungChain } from '../../person/hang-chain'
import type { Stance, Turn } from '../../person/posing'
import { type Carried, settled, smoothedOut } from '../../person/settle'
import { jointIndex } from '../../rig/skeleton'
import { changesInto } from '../changes-into'
import { SKELETON } from '../skeleton'

const [ACROSS, UP, AHEAD]: [Vec3, Vec3, Vec3] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]

/** Turns ahead, degrees, of her pelvis, the small of her back and her chest, and how far her thighs are folded up. */
const bent = (pelvis: number, waist: number, chest: number, thighs: number): Stance => {
  const fold = (apart: number): Turn[] => [
    [ACROSS, -thighs],
    [UP, apart],
  ]
  return {
    turns: {
      pelvis: [[ACROSS, pelvis]],
      spine2: [[ACROSS, waist]],
      spine4: [[ACROSS, chest]],
      'thigh.l': fold(8),
      'thigh.r': fold(-8),
    },
  }
}

const onSide = (degrees: number): Stance => ({ turns: { pelvis: [[AHEAD, degrees]] } })

/** The poses in which her T-shirt is let fall as it is made. Between them it lies between what it does in them. */
const POSES: Readonly<Record<string, Stance>> = {
  shirtSits: bent(-6, 4, 4, 88),
  shirtSquats: bent(8, 12, 14, 120),
  shirtLeansBack: bent(-38, 4, 4, 55),
  shirtBows: bent(42, 12, 10, 45),
  shirtOnBack: bent(-90, 0, 0, 0),
  shirtOnLeft: onSide(-90),
  shirtOnRight: onSide(90),
}

/**
 * How it rides up there, 0 to 1, by its place at rest. In a squat her thighs push its front up to her belly: as long as it
 * is cut, it hung between them like an apron.
 */
const RIDES_UP: Readonly<Partial<Record<string, (x: number, y: number, z: number) => number>>> = {
  shirtSquats: (_x, y, z) => 0.45 * smoothstep(1.16, 1.04, y) * smoothstep(-0.05, 0.05, z),
}

const [SHIRT, TROUSERS, SKIN] = ['Fem-A_Top_Ac_Tshtt', 'Fem-A_Bot_Ac_ChnPnts_1', 'Base_Body']
const CHAIN = 'Fem-A_Bot_Ac_ChnPnts_2'
/** What it hangs by reaches up higher than this, metres. */
const HOOKED = 0.945

const CARRIERS = {
  pelvis: 'root.x',
  chest: 'spine_04.x',
  thighs: { l: 'c_thigh_twist.l', r: 'c_thigh_twist.r' },
} as const

/** What the page knows of it. */
export const SETTLED: SettledSpec = {
  garment: SHIRT,
  alongside: [CHAIN],
  ...CARRIERS,
  shapes: Object.entries(POSES).map(([shape, stance]) => {
    const changes = changesInto(stance)
    const change = (bone: string): Matrix4 => changes[jointIndex(SKELETON, bone)]!
    const { pelvis, chest, thighs } = CARRIERS
    const bearing = clothTiltOf(change(pelvis), change(chest), change(thighs.l), change(thighs.r))
    const [hips, ahead, aside] = [bearing.hips, bearing.ahead, bearing.aside].map(
      (v) => Math.round(v * 1000) / 1000,
    )
    return { shape, hips: hips!, ahead: ahead!, aside: aside! }
  }),
  sleeves: {
    l: { arm: 'c_arm_twist.l', shape: 'sleeveAheadLeft' },
    r: { arm: 'c_arm_twist.r', shape: 'sleeveAheadRight' },
  },
}

/** Its shoulders and sleeves go with her skin: it hangs from them. */
const held = (x: number, y: number): number =>
  Math.max(smoothstep(1.08, 1.24, y), smoothstep(0.17, 0.2, Math.abs(x)))

/** Gives her T-shirt and the chain on her belt the shapes in which they settle over her jeans. All others stay as they are. */
export function withSettled(pieces: readonly Piece[]): Piece[] {
  const surfacesOf = (name: string) =>
    pieces.filter((piece) => piece.name === name).flatMap((piece) => piece.surfaces)
  // What is in her jeans doesn't hold up anything, nor do her arms, which are elsewhere in these poses.
  const trunk = surfacesOf(SKIN).map((surface) => ({
    ...surface,
    mesh: {
      ...surface.mesh,
      triangles: trianglesWhere(surface.mesh, (...corners) =>
        corners.every((v) => {
          const [x, y] = surface.mesh.positions.subarray(v * 3, v * 3 + 2)
          return y! > 0.99 && Math.abs(x!) < 0.2
        }),
      ),
    },
  }))
  const bodies = [...surfacesOf(TROUSERS), ...trunk]
  const hooked = (_x: number, y: number) => y > HOOKED
  const shapesOf: Readonly<
    Record<string, (surface: Carried) => readonly (readonly [string, ShapeOffsets])[]>
  > = {
    [SHIRT]: (surface) => [
      ...Object.entries(POSES).map(([shape, stance]) => {
        const changes = changesInto(stance)
        return [shape, settled(surface, held, bodies, changes, RIDES_UP[shape])] as const
      }),
      ...flattenedCaps(surface),
    ],
    [CHAIN]: (surface) =>
      Object.entries(POSES).map(
        ([shape, stance]) => [shape, hungChain(surface, hooked, bodies, changesInto(stance))] as const,
      ),
  }
  return pieces.map((piece) => {
    const shapes = shapesOf[piece.name]
    if (!shapes) return piece
    const surfaces = piece.surfaces.map((surface) => ({ ...surface, shapes: new Map(shapes(surface)) }))
    return { ...piece, surfaces }
  })
}

/** With an arm held out ahead its deltoid turns up, and the sleeve stood on her shoulder like a ball. */
function flattenedCaps(shirt: Carried): [string, ShapeOffsets][] {
  return SIDES.map((side) => {
    const sign = side === 'l' ? 1 : -1
    const slack = (x: number, y: number, z: number) =>
      smoothstep(0.08, 0.03, Math.hypot(sign * x - 0.165, y - 1.388, 0.7 * (z + 0.012)))
    const arm: Stance = {
      turns: {
        [`upperArm.${side}`]: [
          [AHEAD, sign * -20],
          [ACROSS, -75],
        ],
      },
    }
    return [SETTLED.sleeves[side].shape, smoothedOut(shirt, slack, 30, changesInto(arm))]
  })
}
