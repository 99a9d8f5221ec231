/** A point or direction in the model's rest space: metres, y up, facing +z, her left is +x. */
export type Point = readonly [x: number, y: number, z: number]

export interface Bone {
  readonly name: string
  /** The bone it hangs from; null when it is a direct child of the armature. */
  readonly parent: string | null
  /** Rest matrix in model space, column-major. Its y axis runs along the bone. */
  readonly world: readonly number[]
}

/** Where a person's joints are. Sides are given for her left and mirrored. */
export interface Joints {
  /** Pelvis, the five spine joints from the sacrum up, neck, half-way up the neck, base of the skull, crown. */
  readonly trunk: readonly Point[]
  readonly clavicle: Point
  readonly shoulder: Point
  readonly elbow: Point
  readonly wrist: Point
  readonly hip: Point
  readonly knee: Point
  readonly ankle: Point
  /** The ball of the foot, and the tip of the toes. */
  readonly ball: Point
  readonly toe: Point
  readonly eye: Point
  /** Per finger, thumb first: its three joints and its tip, and the roll of its bones in degrees. */
  readonly fingers: readonly {
    readonly name: string
    readonly points: readonly Point[]
    readonly roll: number
  }[]
}

const TRUNK = [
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
 * The bones of a person: 44 body bones, every one a direct child of the armature, then the bones that really
 * hang from a parent: fingers, toes and eyes. Helpers follow the bone they help. The order is the order of the
 * nodes, which other tables of the character are indexed by.
 */
export function personSkeleton(joints: Joints): Bone[] {
  const body: Bone[] = []
  const hanging: Bone[] = []
  TRUNK.forEach((name, i) => {
    const from = joints.trunk[i]!
    const to = joints.trunk[i + 1]!
    body.push(bone(name, null, from, to, FORWARD))
    // The bend helper sits half-way up its vertebra, where the trunk's skin is weighted to it.
    const helper = /^spine_(\d+)/.exec(name)
    if (helper) body.push(bone(`c_spine_${helper[1]}_bend.x`, null, between(from, to, 0.5), to, FORWARD))
  })
  for (const side of [1, -1] as const) {
    const at = (point: Point): Point => [point[0] * side, point[1], point[2]]
    const end = side === 1 ? '.l' : '.r'
    const chain = (from: Point, to: Point, front: Point, parts: readonly (readonly [string, number])[]) => {
      for (const [name, share] of parts)
        body.push(bone(name + end, null, at(between(from, to, share)), at(to), at(front)))
    }
    const { clavicle, shoulder, elbow, wrist, hip, knee, ankle, ball, toe, eye } = joints
    chain(clavicle, shoulder, FORWARD, [['shoulder', 0]])
    chain(shoulder, elbow, FORWARD, [
      ['c_arm_twist', 0],
      ['c_arm_twist_2', 1 / 3],
      ['c_arm_stretch', 2 / 3],
    ])
    chain(elbow, wrist, FORWARD, [
      ['c_forearm_stretch', 0],
      ['c_forearm_twist_2', 1 / 3],
      ['c_forearm_twist', 2 / 3],
    ])
    const middle = joints.fingers.find((finger) => finger.name === 'middle')!.points[0]!
    chain(wrist, middle, FORWARD, [['hand', 0]])
    chain(hip, knee, FORWARD, [
      ['c_thigh_twist', 0],
      ['c_thigh_twist_2', 1 / 3],
      ['c_thigh_stretch', 2 / 3],
    ])
    chain(knee, ankle, FORWARD, [
      ['c_leg_stretch', 0],
      ['c_leg_twist_2', 1 / 3],
      ['c_leg_twist', 2 / 3],
    ])
    chain(ankle, ball, UP, [['foot', 0]])

    for (const { name, points, roll } of joints.fingers)
      for (let i = 0; i < 3; i++) {
        const parent = i ? `${name}${i}${end}` : `hand${end}`
        const front = turned(FORWARD, difference(points[i + 1]!, points[i]!), roll)
        hanging.push(bone(`${name}${i + 1}${end}`, parent, at(points[i]!), at(points[i + 1]!), at(front)))
      }
    hanging.push(bone(`toes_01${end}`, `foot${end}`, at(ball), at(toe), UP))
    const ahead: Point = [eye[0], eye[1], eye[2] + 0.02]
    hanging.push(bone(`c_eye${end}`, 'head.x', at(eye), at(ahead), UP))
  }
  return [...body, ...hanging]
}

const FORWARD: Point = [0, 0, 1]
const UP: Point = [0, 1, 0]

/** A bone at `from` whose y axis points at `to` and whose z axis is as near to `front` as it can be. */
function bone(name: string, parent: string | null, from: Point, to: Point, front: Point): Bone {
  const y = unit(difference(to, from))
  const x = unit(cross(y, front))
  const z = cross(x, y)
  return { name, parent, world: [...x, 0, ...y, 0, ...z, 0, ...from, 1] }
}

/** `v` turned about `axis` by `degrees` (Rodrigues). */
function turned(v: Point, axis: Point, degrees: number): Point {
  const k = unit(axis)
  const a = (degrees * Math.PI) / 180
  const side = cross(k, v)
  const along = (k[0] * v[0] + k[1] * v[1] + k[2] * v[2]) * (1 - Math.cos(a))
  const part = (i: 0 | 1 | 2) => v[i] * Math.cos(a) + side[i] * Math.sin(a) + k[i] * along
  return [part(0), part(1), part(2)]
}

function between(a: Point, b: Point, t: number): Point {
  return [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t, a[2] + (b[2] - a[2]) * t]
}

function difference(a: Point, b: Point): Point {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
}

function cross(a: Point, b: Point): Point {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
}

function unit(v: Point): Point {
  const length = Math.hypot(...v)
  return [v[0] / length, v[1] / length, v[2] / length]
}
