import { MathUtils, Matrix4 } from 'three'
import { type BoneTable, clearanceReport, type HeadBall } from '../../hands/rest/body-clearance'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES } from '../../skeleton/sides'
import { type BodyNumbers, type FootPlace, legLength, placeBody, type Triple } from '../body/body-numbers'
import type { EditablePose } from '../body/turned-pose'
import type { GeneratedGeometry } from '../written/pose-in-numbers'

/** How far her legs stay apart when they are as they were told, and when they had to be moved, metres. */
const APART = Object.freeze({ told: 0.003, moved: 0.004 })
const TRIES = 1000
/** Feet farther behind each other than this keep their order, in legs. */
const ROW = 0.06
/** How far one try goes from what was told: legs, and degrees for the roll. */
const SPREAD = Object.freeze({ pelvis: [0.2, 0.15, 0.16], roll: 12, foot: [0.16, 0, 0.2], knee: 0.3 })
/** Where hips and feet may be at all. */
const ROOM = Object.freeze({
  pelvis: [
    [-0.3, 0.3],
    [-0.6, 0.02],
    [-0.4, 0.3],
  ],
  aside: 0.65,
  ahead: [-0.45, 0.7],
  roll: 15,
  knee: 0.6,
} as const)
/** What a knee and a degree of roll count beside a leg's length of way. */
const PRICE = Object.freeze({ knee: 0.08, roll: 1 / 80 })

/** Numbers whose legs don't go through each other, and how far they had to be moved, metres. */
export interface FittedLegs {
  readonly geometry: GeneratedGeometry
  readonly distance: number
}

/**
 * Finds the legs nearest to those told that are clear of each other. Which foot is left, which ahead and how high
 * each is stays as told. The same numbers always get the same answer. Throws when there are none near.
 */
export function fitLegs(
  skeleton: PoseSkeleton,
  natural: EditablePose,
  head: HeadBall,
  told: GeneratedGeometry,
): FittedLegs {
  const apart = (numbers: BodyNumbers): number => {
    try {
      return clearanceReport(legTable(skeleton, placeBody(skeleton, natural, numbers)), head).legs
    } catch {
      return Number.NEGATIVE_INFINITY
    }
  }
  if (apart(told) >= APART.told) return { geometry: told, distance: 0 }
  const random = seeded(JSON.stringify(told))
  let best: { readonly geometry: GeneratedGeometry; readonly cost: number } | null = null
  for (let i = 0; i < TRIES; i++) {
    const geometry = tryNear(told, random)
    const cost = costOf(told, geometry)
    // The dear test comes last.
    if ((best && cost >= best.cost) || !inRoom(told, geometry) || apart(geometry) < APART.moved) continue
    best = { geometry, cost }
  }
  if (!best) {
    throw new Error(
      'The generated leg positions have no nearby reachable, non-intersecting solution. Increase knee clearance or use a smaller step.',
    )
  }
  return { geometry: best.geometry, distance: Math.sqrt(best.cost) * legLength(skeleton) }
}

const LEG_BONES = [
  ['thigh', 'c_thigh_twist'],
  ['shin', 'c_leg_stretch'],
  ['foot', 'foot'],
] as const

/** Only her legs, as clearances take a body. */
function legTable(skeleton: PoseSkeleton, pose: EditablePose): BoneTable {
  const solved = skeleton.solve(pose)
  return new Map(
    SIDES.flatMap((side) =>
      LEG_BONES.map(
        ([segment, bone]) =>
          [`${bone}.${side}`, new Matrix4().setPosition(solved.get(`${segment}.${side}`)!.pivot)] as const,
      ),
    ),
  )
}

function tryNear(told: GeneratedGeometry, random: () => number): GeneratedGeometry {
  const near = (at: Triple, spread: readonly number[]): Triple => {
    const [x, y, z] = at.map((v, i) => (spread[i] ? v + (random() - 0.5) * spread[i] : v))
    return [x, y, z]
  }
  const foot = ({ position, pitch, kneeOut }: FootPlace): FootPlace => ({
    position: near(position, SPREAD.foot),
    pitch,
    // Knees that go outwards make room.
    kneeOut: MathUtils.clamp(kneeOut + (random() - 0.25) * SPREAD.knee, 0, ROOM.knee),
  })
  const pelvis = near(told.pelvis, SPREAD.pelvis)
  const roll = MathUtils.clamp(told.torso[2] + (random() - 0.5) * SPREAD.roll, -ROOM.roll, ROOM.roll)
  const torso: Triple = [told.torso[0], told.torso[1], roll]
  return { ...told, pelvis, torso, leftFoot: foot(told.leftFoot), rightFoot: foot(told.rightFoot) }
}

function inRoom(told: BodyNumbers, { pelvis, leftFoot, rightFoot }: BodyNumbers): boolean {
  const [wasAside, , wasAhead] = gap(told.leftFoot, told.rightFoot)
  const [aside, , ahead] = gap(leftFoot, rightFoot)
  if (aside * wasAside <= 0 || (Math.abs(wasAhead) > ROW && ahead * wasAhead <= 0)) return false
  const within = (value: number, [least, most]: readonly [number, number]) => value >= least && value <= most
  return (
    pelvis.every((value, i) => within(value, ROOM.pelvis[i])) &&
    [leftFoot, rightFoot].every(
      ({ position: [x, , z] }) => Math.abs(x) <= ROOM.aside && within(z, ROOM.ahead),
    )
  )
}

const gap = (a: FootPlace, b: FootPlace): Triple => [
  a.position[0] - b.position[0],
  a.position[1] - b.position[1],
  a.position[2] - b.position[2],
]

function costOf(told: BodyNumbers, found: BodyNumbers): number {
  const way = (a: Triple, b: Triple) => a.reduce((sum, v, i) => sum + (v - b[i]) ** 2, 0)
  const foot = (a: FootPlace, b: FootPlace) =>
    way(a.position, b.position) + PRICE.knee * (a.kneeOut - b.kneeOut) ** 2
  return (
    way(told.pelvis, found.pelvis) +
    foot(told.leftFoot, found.leftFoot) +
    foot(told.rightFoot, found.rightFoot) +
    ((told.torso[2] - found.torso[2]) * PRICE.roll) ** 2
  )
}

/** Numbers from 0 to 1 that are always the same for a text. */
function seeded(text: string): () => number {
  let seed = 2166136261
  for (let i = 0; i < text.length; i++) seed = Math.imul(seed ^ text.charCodeAt(i), 16777619) >>> 0
  return () => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
    return seed / 2 ** 32
  }
}
