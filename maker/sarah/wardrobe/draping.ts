import { Quaternion, Vector3 } from 'three'
import { unit } from '../../../src/skeleton/easing'
import type { HangingSpec, SheetSpec } from '../../../src/skin/cloth/clearance-config'
import { CAPSULE } from '../../../src/skin/cloth/cloth-body'
import { ClothSheet, FARTHEST } from '../../../src/skin/cloth/cloth-sheet'
import { type DrapedPose, packed, pelvisIn } from '../../../src/skin/cloth/draped-poses'
import { LegCarriers, type LegJoints } from '../../../src/skin/cloth/leg-carriers'
import type { Vec3 } from '../../forms/vec3'
import type { Piece } from '../../gltf/model'
import { draped, type Wearer } from '../../person/drape'
import { CLEARANCE } from '../clearance'
import { SKELETON } from '../skeleton'

/** Where a leg's thigh, shin and foot lead. */
type Leg = readonly [thigh: Vec3, shin: Vec3, foot: Vec3]

/** How she sits, kneels or squats, seen from before her: her left is +x. */
interface Pose {
  /** How high her hip joints are, metres, and how far her pelvis leans ahead and to her right, degrees. */
  readonly hips: number
  readonly leans?: number
  readonly tilts?: number
  readonly left: Leg
  readonly right: Leg
  readonly isOnStool?: boolean
  /** How high the hem of a skirt is that she draws down over her knees, metres. */
  readonly hem?: number
  /** So many times its width its folds open between her knees. */
  readonly opens?: number
  /** She lets it fall between her legs. */
  readonly falls?: boolean
  /** What is too long of it lies on the floor about her. */
  readonly pools?: boolean
  readonly isOnFeet?: boolean
}

const mirrored = (leg: Leg): Leg => leg.map(([x, y, z]): Vec3 => [-x, y, z]) as unknown as Leg
const both = (...left: Leg) => ({ left, right: mirrored(left) })

/** Flat on the floor, and with its sole up. */
const [FLAT, SOLE_UP]: Vec3[] = [
  [0.05, -0.45, 0.89],
  [0, -0.2, -0.98],
]

/**
 * The poses in which her skirt and her coat are laid on her as she is made. They are how she holds herself on the page when she
 * is asked for them; in between, cloth goes with her legs from the nearest. Those to her other side follow by themselves.
 */
export const POSES: readonly Pose[] = [
  // On a stool: knees together, apart, and one knee over the other.
  { hips: 0.58, ...both([0.01, -0.22, 0.97], [-0.07, -0.94, -0.33], FLAT), isOnStool: true },
  { hips: 0.58, ...both([0.26, -0.23, 0.94], [-0.25, -0.94, -0.23], [0.38, -0.45, 0.81]), isOnStool: true },
  { hips: 0.6, left: [[0.05, 0.02, 1], [0.25, -0.88, 0.42], [0.26, -0.4, 0.88]], right: [[0.3, -0.33, 0.9], [-0.31, -0.89, -0.33], FLAT], isOnStool: true },
  // On one knee, on both, and on her heels.
  { hips: 0.48, left: [[0, -1, 0], [-0.11, 0.14, -0.98], [0, -0.79, -0.61]], right: [[-0.09, 0.07, 0.99], [0.07, -1, 0.04], FLAT] },
  { hips: 0.48, falls: true, pools: true, ...both([0, -1, -0.04], [-0.1, 0.08, -0.99], SOLE_UP) },
  { hips: 0.31, leans: -16, falls: true, pools: true, ...both([0.07, -0.57, 0.82], [-0.06, 0.05, -1], SOLE_UP) },
  // In a squat, and in a crouch with her knees wide, through which she sits down and gets up: in folds it bared them on the way.
  { hips: 0.25, leans: -9, hem: 0.08, falls: true, opens: 5, isOnFeet: true, ...both([0.21, 0.45, 0.87], [-0.2, -0.85, -0.48], FLAT) },
  { hips: 0.3, leans: 12, hem: 0.08, isOnFeet: true, ...both([0.4, 0.3, 0.86], [-0.25, -0.84, -0.48], FLAT) },
  // On the floor: legs out, cross-legged, both knees up, one knee up, legs to one side.
  { hips: 0.11, opens: 1, leans: -30, ...both([0.1, -0.05, 0.98], [0.1, -0.1, 0.98], [0.1, 0.81, 0.56]) },
  { hips: 0.1, leans: -24, hem: 0.02, falls: true, opens: 3, left: [[0.46, 0.45, 0.77], [-0.52, -0.54, 0.66], [-0.39, -0.19, 0.9]], right: [[-0.75, 0.41, 0.51], [0.81, -0.49, 0.31], [0.82, -0.19, 0.55]] },
  { hips: 0.1, leans: -32, hem: 0.05, ...both([0.02, 0.86, 0.5], [0.08, -0.9, 0.42], FLAT) },
  { hips: 0.11, leans: -22, hem: 0.02, left: [[0.1, 0, 0.99], [0.08, -0.13, 0.99], [0.17, 0.83, 0.53]], right: [[-0.15, 0.61, 0.78], [0.2, -0.84, 0.5], FLAT] },
  { hips: 0.13, leans: -32, tilts: 13, hem: 0.02, left: [[-0.04, 0.48, 0.88], [0.76, -0.64, 0.03], [0.75, -0.45, 0.49]], right: [[-0.76, 0.17, 0.63], [0.8, -0.32, 0.51], [0.56, -0.06, 0.83]] },
] // biome-ignore format: a row each

/** On a stool: how high her hem hangs, how wide it is, and how far its top is ahead of her hips and under them. Metres. */
const STOOL = Object.freeze({ hem: 0.24, radius: 0.17, ahead: 0.09, under: 0.115 })

const { pelvis: PELVIS, legs: LEGS, body: BODY, sheets: SHEETS } = CLEARANCE.hanging!
/** Without what she doesn't always wear. */
const LIMBS = BODY.filter(({ worn }) => !worn)
/** Kneecaps reach from a thigh to its shin. */
const KNEES = LIMBS.flatMap(({ boneA, boneB }, i) =>
  boneA.startsWith('c_thigh') && boneB.startsWith('c_leg') ? [i] : [],
)

const jointAt = (bone: string): Vector3 => new Vector3(...SKELETON.find(({ name }) => name === bone)!.at)
const REST = [LEGS.l, LEGS.r].map((leg) => leg.map(jointAt) as unknown as LegJoints) as [LegJoints, LegJoints]

/** What hangs from her hips as it lies in each of those poses, for the page. */
export function withDraped(pieces: readonly Piece[]): HangingSpec {
  const sheets = SHEETS.map((spec) => new ClothSheet(spec, verticesOf(spec, pieces)))
  const found = POSES.map((pose) => laidIn(pose, sheets))
  return {
    ...CLEARANCE.hanging!,
    poses: POSES.map(told),
    sheets: SHEETS.map((spec, i) => ({
      ...spec,
      draped: {
        columns: sheets[i]!.columns,
        places: found.map((joints, k) => packed(joints[i]!, sheets[i]!, pelvisIn(told(POSES[k]!), REST))),
      },
    })),
  }
}

/** Where each sheet lies in a pose. Over a skirt that falls in folds a coat crumpled: it is laid over one that is drawn smooth. */
export function laidIn(pose: Pose, sheets: readonly ClothSheet[]): readonly Float32Array[] {
  if (!pose.falls) return draped(sheets, wearerIn(pose))
  const { falls, opens, pools, ...smooth } = pose
  const [, ...coats] = draped(sheets, wearerIn(smooth))
  return [...draped(sheets.slice(0, 1), wearerIn(pose)), ...coats]
}

/** What the page knows her pose by. */
const told = ({ hips, leans = 0, tilts = 0, left, right }: Pose): DrapedPose => ({
  hips,
  leans,
  tilts,
  lines: [left[0], right[0], left[1], right[1]],
})

/** As on the page, where they are told by her garment's name. */
export const verticesOf = ({ garment }: SheetSpec, pieces: readonly Piece[]): number[] => {
  const vertices: number[] = []
  for (const { name, surfaces } of pieces)
    for (const { mesh } of name === garment ? surfaces : [])
      for (let i = 0; i < mesh.positions.length; i += 3) {
        const [x, y, z] = mesh.positions.subarray(i, i + 3)
        if (Math.hypot(x!, z!) <= FARTHEST) vertices.push(x!, y!, z!)
      }
  return vertices
}

/** Takes her from standing, where her pelvis is then, into a pose. */
export function wearerIn(pose: Pose): Wearer {
  const known = told(pose)
  const pelvis = pelvisIn(known, REST)
  const carriers = new LegCarriers(REST)
  const carried = (way: Vector3) => way.transformDirection(pelvis)
  const ahead = carried(new Vector3(0, 0, 1))
  const straight = [0, 1].flatMap((part) =>
    REST.map((leg) => carried(leg[part + 1]!.clone().sub(leg[part]!))),
  )
  const lines = known.lines.map((line) => new Vector3(...line).normalize())
  const ends = LIMBS.flatMap(({ boneA, a, radiusA, boneB, b, radiusB }) => [
    { bone: boneA, at: a, radius: radiusA },
    { bone: boneB, at: b, radius: radiusB },
  ])
  const place = ({ bone, at: [x, y, z] }: (typeof ends)[number], share: number): Vector3 => {
    const [side, name, foot] = x > 0 ? ([0, 'l', pose.left[2]] as const) : ([1, 'r', pose.right[2]] as const)
    const point = new Vector3(x, y, z)
    if (bone === PELVIS) return point.applyMatrix4(pelvis)
    if (bone.startsWith('c_thigh')) return point.applyMatrix4(carriers.matrices[1 + side]!)
    const shin = carriers.matrices[3 + side]!
    point.applyMatrix4(shin)
    if (bone !== LEGS[name][2]) return point
    const ankle = REST[side]![2].clone().applyMatrix4(shin)
    const now = jointAt(`toes_01.${name}`).applyMatrix4(shin).sub(ankle).normalize()
    const turn = new Quaternion().setFromUnitVectors(
      now,
      swung(now, new Vector3(...foot).normalize(), ahead, share),
    )
    return point.sub(ankle).applyQuaternion(turn).add(ankle)
  }
  const middle = REST[0][0].clone().add(REST[1][0]).multiplyScalar(0.5).applyMatrix4(pelvis)
  const lowest = middle.y - STOOL.under
  return {
    size: LIMBS.length * CAPSULE,
    pose: (share, cones) => {
      carriers.update(
        pelvis,
        lines.map((line, i) => swung(straight[i]!, line, ahead, share)),
      )
      ends.forEach((end, i) => {
        place(end, share).toArray(cones, 4 * i)
        cones[4 * i + 3] = end.radius
      })
    },
    knees: KNEES,
    stand: (rest) => new Vector3(...rest).applyMatrix4(pelvis).toArray(),
    middle: middle.toArray(),
    shins: lines[2]!.clone().add(lines[3]!).multiplyScalar(0.5).toArray(),
    folded: [foldOf(straight[0]!, lines[0]!), foldOf(straight[1]!, lines[1]!)],
    ...(pose.isOnStool && { seat: { at: [0, lowest, STOOL.ahead], radius: STOOL.radius } }),
    opens: pose.opens,
    falls: pose.falls,
    pools: pose.pools,
    isOnFeet: pose.isOnFeet,
    hem: pose.hem ?? (pose.isOnStool ? STOOL.hem : undefined),
  }
}

/** How far a thigh is folded, 0 to 1. */
const foldOf = (straight: Vector3, line: Vector3): number => unit((straight.angleTo(line) - 0.5) / 0.8)

/** So much of a limb's way from one direction to another. From behind her it comes past her front. */
function swung(from: Vector3, to: Vector3, ahead: Vector3, share: number): Vector3 {
  const past = from.clone().add(to).addScaledVector(ahead, 0.5).normalize()
  return past
    .multiplyScalar(2 * share * (1 - share))
    .addScaledVector(from, (1 - share) ** 2)
    .addScaledVector(to, share ** 2)
    .normalize()
}
