import { Matrix4, Quaternion, Vector3 } from 'three'
import { mix3, type Vec3 } from '../forms/vec3'
import { bothSides, type Joint } from '../rig/skeleton'

/** Where a person's joints are: model space, metres. Sides are given for her left and mirrored. */
export interface Landmarks {
  /** Pelvis, the five spine joints from the sacrum up, neck, half-way up the neck, base of the skull, crown. */
  readonly trunk: readonly Vec3[]
  readonly clavicle: Vec3
  readonly shoulder: Vec3
  readonly elbow: Vec3
  readonly wrist: Vec3
  readonly hip: Vec3
  readonly knee: Vec3
  readonly ankle: Vec3
  /** The ball of the foot, and the tip of the toes. */
  readonly ball: Vec3
  readonly toe: Vec3
  readonly eye: Vec3
  /** Per finger, thumb first: its three joints and its tip, and the roll of its bones in degrees. */
  readonly fingers: readonly {
    readonly name: string
    readonly points: readonly Vec3[]
    readonly roll: number
  }[]
}

/** The bones up the middle of a person, from the pelvis to the head. */
export const TRUNK: readonly string[] = [
  'root.x',
  'spine_01.x',
  'spine_02.x',
  'spine_03.x',
  'spine_04.x',
  'spine_05.x',
  'neck.x',
  'subneck_twist_1.x',
  'head.x',
]

/**
 * The joints of a person: 44 of the body, every one hanging from the armature itself, then those that really
 * have a parent: fingers, toes and eyes. A bone's y axis runs along it. Helpers follow the bone they help. The
 * order is the order of the nodes, which other tables of the character are indexed by.
 */
export function personSkeleton(marks: Landmarks): Joint[] {
  const trunk: Joint[] = []
  TRUNK.forEach((name, i) => {
    const from = marks.trunk[i]!
    const to = marks.trunk[i + 1]!
    trunk.push(bone(name, null, from, to, FORWARD))
    // The bend helper sits half-way up its vertebra, where the trunk's skin is weighted to it.
    const helper = /^spine_(\d+)/.exec(name)
    if (helper) trunk.push(bone(`c_spine_${helper[1]}_bend.x`, null, mix3(from, to, 0.5), to, FORWARD))
  })

  const { clavicle, shoulder, elbow, wrist, hip, knee, ankle, ball, toe, eye } = marks
  const palm = marks.fingers.find((finger) => finger.name === 'middle')!.points[0]!
  const limbs = [
    bone('shoulder.l', null, clavicle, shoulder, FORWARD),
    ...chain(shoulder, elbow, ['c_arm_twist.l', 'c_arm_twist_2.l', 'c_arm_stretch.l']),
    ...chain(elbow, wrist, ['c_forearm_stretch.l', 'c_forearm_twist_2.l', 'c_forearm_twist.l']),
    bone('hand.l', null, wrist, palm, FORWARD),
    ...chain(hip, knee, ['c_thigh_twist.l', 'c_thigh_twist_2.l', 'c_thigh_stretch.l']),
    ...chain(knee, ankle, ['c_leg_stretch.l', 'c_leg_twist_2.l', 'c_leg_twist.l']),
    bone('foot.l', null, ankle, ball, UP),
  ]
  const ends = marks.fingers.flatMap(({ name, points, roll }) =>
    [0, 1, 2].map((i) => {
      const front = new Vector3(...FORWARD)
      front.applyAxisAngle(difference(points[i + 1]!, points[i]!).normalize(), (roll * Math.PI) / 180)
      const parent = i ? `${name}${i}.l` : 'hand.l'
      return bone(`${name}${i + 1}.l`, parent, points[i]!, points[i + 1]!, front.toArray())
    }),
  )
  ends.push(bone('toes_01.l', 'foot.l', ball, toe, UP))
  // The page turns an eye every way, and its lids up and down only.
  for (const name of ['c_eye.l', 'c_eyelid.l'])
    ends.push(bone(name, 'head.x', eye, [eye[0], eye[1], eye[2] + 1], UP))
  return [...trunk, ...bothSides(limbs), ...bothSides(ends)]
}

const FORWARD: Vec3 = [0, 0, 1]
const UP: Vec3 = [0, 1, 0]

/** Bones that share a limb's length evenly, all pointing at its end. */
function chain(from: Vec3, to: Vec3, names: readonly string[]): Joint[] {
  return names.map((name, i) => bone(name, null, mix3(from, to, i / names.length), to, FORWARD))
}

/** A bone at `from` whose y axis points at `to` and whose z axis is as near to `front` as it can be. */
function bone(name: string, parent: string | null, from: Vec3, to: Vec3, front: Vec3): Joint {
  const y = difference(to, from).normalize()
  const x = new Vector3().crossVectors(y, new Vector3(...front)).normalize()
  const z = new Vector3().crossVectors(x, y)
  const turn = new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y, z))
  return { name, parent, at: from, turn: [turn.x, turn.y, turn.z, turn.w] }
}

function difference(a: Vec3, b: Vec3): Vector3 {
  return new Vector3(...a).sub(new Vector3(...b))
}
