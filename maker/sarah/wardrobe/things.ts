import { add, type Vec3 } from '../../forms/vec3'
import { joinMeshes, type Mesh, mirroredMesh, smoothNormals } from '../../mesh/mesh'
import { type Cloth, pair } from '../../person/garment'
import type { Bar } from '../../person/grasp'
import { fromHand } from '../../person/hand-joints'
import { block, cord } from '../../person/trims'
import { HAND } from '../landmarks'
import { HEAD } from '../shape'

/** Small rings with a drop, at the lobes of her ears. */
export function earrings(): Cloth {
  const at = (x: number, y: number, z: number): Vec3 => [
    HEAD.origin[0] + (x * HEAD.scale) / 1000,
    HEAD.origin[1] + (y * HEAD.scale) / 1000,
    HEAD.origin[2] + (z * HEAD.scale) / 1000,
  ]
  const ring = Array.from({ length: 14 }, (_, i): Vec3 => {
    const turn = (i / 14) * 2 * Math.PI
    return at(65.6 + 0.8 * Math.cos(turn), -35 - 6 * Math.cos(turn), -5 + 6 * Math.sin(turn))
  })
  const drop = cord([at(66, -40, -5), at(66, -45, -5), at(66, -50, -5)], {
    radius: (t) => 0.0011 + 0.0024 * Math.sin(Math.PI * t ** 1.6),
    sides: 7,
  })
  return pair(joinMeshes([cord(ring, { radius: () => 0.0009, sides: 5, closed: true }), drop]))
}

/** A rifle's grip as it lies in the right hand. */
export const GRIP: Bar = { at: [72, -26, -4], half: [15.5, 15.5], round: 15.5, slant: 0.32 }
/** Its fore-end as it lies in the left palm. */
export const FORE_END: Bar = { at: [68, -36, 0], half: [21, 22], round: 7, slant: 0.45 }

/** Where the fore-end's middle and the butt are: how far ahead of the grip's middle and above it, metres. */
export const RIFLE = { foreEnd: [0.3, 0.067], butt: [-0.252, 0.035] } as const

/** A short rifle, lying in her right hand at rest as it does when she holds it. */
export function rifle(): Cloth {
  const { along, thumb, back } = HAND
  const grip = fromHand(HAND, GRIP.at)
  const at = (ahead: number, up: number, side = 0): Vec3 =>
    add(add(add(grip, along, ahead), thumb, up), back, side)
  const box = (ahead: number, up: number, half: Vec3, round = 0.004) =>
    block(at(ahead, up), [thumb, back, along], [half[0], half[1], half[2]], round)
  const tube = (from: Vec3, to: Vec3, radius: number, sides = 9) =>
    cord([from, to], { radius: () => radius, sides })
  const left: Mesh[] = [
    box(0.06, 0.065, [0.026, 0.017, 0.13], 0.006), // receiver
    box(...RIFLE.foreEnd, [0.022, 0.019, 0.115], 0.007), // fore-end
    tube(at(0.38, 0.072), at(0.55, 0.072), 0.0085),
    tube(at(0.53, 0.072), at(0.58, 0.072), 0.0125),
    box(-0.15, 0.062, [0.014, 0.012, 0.09]), // stock
    box(RIFLE.butt[0] + 0.013, RIFLE.butt[1], [0.055, 0.015, 0.013], 0.005),
    cord([at(0.012, 0.045), at(0, 0), at(-0.018, -0.05)], { radius: () => 0.0155, sides: 8 }), // grip
    cord([at(0.02, 0.036), at(0.034, 0.012), at(0.068, 0.012), at(0.084, 0.036)], {
      radius: () => 0.0032,
      sides: 5,
    }), // trigger guard
    cord([at(0.045, 0.042), at(0.043, 0.03), at(0.049, 0.018)], { radius: () => 0.0028, sides: 5 }), // trigger
    cord([at(0.105, 0.04), at(0.115, -0.03), at(0.135, -0.085)], { radius: () => 0.0165, sides: 6 }), // magazine
    box(0.08, 0.102, [0.007, 0.008, 0.12], 0.002), // rail
    tube(at(0.02, 0.126), at(0.14, 0.126), 0.016, 10), // scope
    box(0.08, 0.112, [0.006, 0.007, 0.02], 0.002),
  ]
  const right = mirroredMesh(joinMeshes(left))
  return { mesh: right, normals: smoothNormals(right) }
}

/** A small bag at her right hip, its strap over the shoulder. */
export function bag(): Cloth {
  const axes = [
    [0, 0, 1],
    [0, 1, 0],
    [1, 0, 0],
  ] as const
  const strap: readonly Vec3[] = [
    [-0.225, 0.95, 0.07],
    [-0.2, 1.1, 0.075],
    [-0.165, 1.28, 0.07],
    [-0.135, 1.425, 0.01],
    [-0.165, 1.3, -0.1],
    [-0.2, 1.1, -0.085],
    [-0.225, 0.95, -0.06],
  ]
  const mesh = joinMeshes([
    block([-0.235, 0.88, 0.005], axes, [0.1, 0.07, 0.028], 0.012),
    block([-0.262, 0.905, 0.005], axes, [0.102, 0.042, 0.006], 0.004),
    cord(strap, { radius: () => 0.007, sides: 5 }),
  ])
  return { mesh, normals: smoothNormals(mesh) }
}
