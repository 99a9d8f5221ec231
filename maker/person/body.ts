import { clamp, mix, smoothstep } from '../forms/curve'
import type { Field } from '../forms/field'
import { distance, dot, mix3, normalize, pointAt, sub, type Vec3 } from '../forms/vec3'
import { adaptiveNet } from '../mesh/adaptive-net'
import { excerpt, fieldNormals, isClosed, type Mesh, trianglesWhere, vertexCount } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { heatWeights } from '../rig/heat-weights'
import { type Joint, jointIndex } from '../rig/skeleton'
import { bodyCores } from './body-cores'
import type { BodyShape } from './body-field'
import type { HairChain } from './hair'
import { toHand } from './hand-joints'
import type { HeadField } from './head-field'
import { belowNeckLine } from './head-mesh'

/** Cells of the body's net, metres: everywhere, on elbows, palms and feet, on fingers and toes, and where fingers part. */
const CELL = { body: 0.0119, palm: 0.00595, finger: 0.002975, web: 0.0014875 }
/** How far about her elbow's bone and her kneecap the point of the bend is made of small cells, metres. */
const POINT = 0.042
/** Where fingers lie so close that a wider net would grow them together, millimetres from the wrist. */
const WEBS = { from: 94, to: 134 }
/** Triangles that hands and feet keep; the fine net is only needed to part fingers and toes. */
const FINE_TRIANGLES = 7500
/** How much the turns of her skin count when triangles are given up: her feet are mostly in shoes. */
const WORTH = { hand: 0.42, foot: 0.22 }
/**
 * Elbows and knees bend as far before their joint as past it, metres, and a wrist from here to there, millimetres towards
 * the fingertips. Warmth alone bends them only past the joint: an elbow ended blunt, without its point, and a hand held up
 * stood on its arm like on a ball.
 */
const BEND = { elbow: 0.047, knee: 0.065, wrist: [-32, 48] } as const
/**
 * Between her thighs her pelvis holds so much of her skin: from so far beside her middle inwards, from so far below her hip
 * joints upwards, and in front of there, metres. With none, both thighs drew it along and folded it over itself as she
 * squatted, and what she wears there; with all, it hung out beneath her. Her seat goes with her thighs.
 */
const GROIN = { held: 0.8, beside: [0.08, 0.01], below: [0.15, 0.07], ahead: [-0.06, 0] } as const
/** How far her skin goes on beneath the head's edge, millimetres of the head. */
const OVERLAP = 12

export interface BodySkin {
  readonly mesh: Mesh
  readonly normals: Float64Array
  /** Rows of one number a joint. */
  readonly weights: Float32Array
}

/** Her skin below the head, with its weights; it ends just beneath the head's lower edge. */
export async function buildBody(
  field: Field,
  shape: BodyShape,
  head: HeadField,
  joints: readonly Joint[],
): Promise<BodySkin> {
  const hand = (x: number, y: number, z: number) =>
    Math.abs(x) > 0.3 ? toHand(shape.hand, Math.abs(x), y, z)[0] : -200
  const { elbow, knee } = shape.marks
  const [, ankle] = shape.marks.ankle
  const inFoot = (y: number) => y < ankle * 0.7
  const edge = CELL.body * 256
  const whole = adaptiveNet(field, {
    corner: [-edge / 2 - 0.0013, -0.3, -edge / 2],
    edge,
    depth: 11,
    // Hands blend so many forms that their field is no true distance.
    slack: 2.6,
    cell: (x, y, z) => {
      const along = hand(x, y, z)
      const atNavel = z > 0.03 && Math.hypot(x, y - shape.navel) < 0.018
      const inToes = inFoot(y) && z > shape.marks.ball[2]
      if (along > WEBS.from && along < WEBS.to) return CELL.web
      if (along > 76 || atNavel || inToes) return CELL.finger
      // Her neck's outline bends there as she turns her head.
      const onNeck = y > 1.435 && Math.abs(x) < 0.065
      const onElbow = Math.hypot(Math.abs(x) - elbow[0], y - elbow[1], z - elbow[2] + 0.02) < POINT
      const onKnee = Math.hypot(Math.abs(x) - knee[0], y - knee[1], z - knee[2] - 0.045) < POINT
      return along > -10 || inFoot(y) || onElbow || onKnee || onNeck ? CELL.palm : CELL.body
    },
  })
  if (!isClosed(whole)) throw new Error('Her skin has a hole.')
  const fine = (v: number) => inFoot(whole.positions[v * 3 + 1]!) || hand(...at(whole, v)) > 0
  const worth = (turn: number, i: number) =>
    turn * (inFoot(whole.positions[i - (i % 3) + 1]!) ? WORTH.foot : WORTH.hand)
  const others = trianglesWhere(whole, (...corners) => !corners.every(fine)).length / 3
  const keep = Uint8Array.from({ length: vertexCount(whole) }, (_, v) => (fine(v) ? 0 : 1))
  const { mesh } = await simplify(whole, {
    triangles: others + FINE_TRIANGLES,
    keep,
    details: { values: Float32Array.from(fieldNormals(field, whole.positions), worth), size: 3 },
  })
  const weights = personWeights(mesh, shape, joints)

  const { origin, scale } = head.shape
  const beneath = (v: number) => {
    const [x, y, z] = at(mesh, v).map((c, k) => ((c - origin[k]!) / scale) * 1000) as [number, number, number]
    return y > -230 && Math.hypot(x, z) < 90 ? -belowNeckLine(x, y, z) : -1000
  }
  const normals = fieldNormals(field, mesh.positions)
  for (let v = 0; v < vertexCount(mesh); v++) {
    // Just under the head's skin, deeper the further it goes on.
    const under = beneath(v)
    const depth = under > -3 ? 0.0005 + clamp(under, 0, OVERLAP) * 0.0002 : 0
    for (let k = 0; k < 3; k++) mesh.positions[v * 3 + k]! -= normals[v * 3 + k]! * depth
  }
  const seen = excerpt(
    mesh.positions,
    trianglesWhere(mesh, (...corners) => corners.some((v) => beneath(v) < OVERLAP)),
  )
  const pick = (values: Float32Array | Float64Array, size: number) =>
    Array.from(seen.source).flatMap((v) => [...values.subarray(v * size, (v + 1) * size)])
  return {
    mesh: seen.mesh,
    normals: Float64Array.from(pick(normals, 3)),
    weights: Float32Array.from(pick(weights, joints.length)),
  }
}

/** Weights for her skin. The neck is shared out by height alone, on the head as on the body, and what two bones of a limb carry, along it. */
function personWeights(mesh: Mesh, shape: BodyShape, joints: readonly Joint[]): Float32Array {
  const weights = heatWeights(mesh, bodyCores(joints, shape.marks), joints)
  const neck = neckShares(joints)
  const [, base] = placeOf(joints, 'neck.x')
  const hinges = hingesOf(shape).map(({ bones, past }) => ({
    past,
    sides: ['l', 'r'].map((side) => bones.map((bone) => jointIndex(joints, `${bone}.${side}`))),
  }))
  const pelvis = jointIndex(joints, 'root.x')
  const thighs = joints.flatMap(({ name }, i) => (name.startsWith('c_thigh') ? [i] : []))
  for (let v = 0; v < vertexCount(mesh); v++) {
    const [x, y, z] = at(mesh, v)
    const row = weights.subarray(v * joints.length, (v + 1) * joints.length)
    for (const { past, sides } of hinges) {
      const [upper, lower] = sides[x > 0 ? 0 : 1] as [number, number]
      const both = row[upper]! + row[lower]!
      row[lower] = both * past([Math.abs(x), y, z])
      row[upper] = both - row[lower]!
    }
    const between = smoothstep(...GROIN.beside, Math.abs(x)) * smoothstep(...GROIN.ahead, z)
    const atGroin = GROIN.held * between * smoothstep(...GROIN.below, shape.marks.hip[1] - y)
    for (const thigh of thighs) {
      const held = atGroin * row[thigh]!
      row[thigh]! -= held
      row[pelvis]! += held
    }
    const share = smoothstep(base - 0.027, base + 0.013, y) * smoothstep(0.09, 0.06, Math.abs(x))
    if (!share) continue
    for (let b = 0; b < row.length; b++) row[b]! *= 1 - share
    for (const [bone, part] of neck([x, y, z])) row[jointIndex(joints, bone)]! += part * share
  }
  return weights
}

/** Two bones that meet in a joint, and how far past it a place on her left lies, from 0 to 1. */
interface Hinge {
  readonly bones: readonly [upper: string, lower: string]
  readonly past: (point: Vec3) => number
}

function hingesOf({ marks, hand }: BodyShape): Hinge[] {
  const along = (from: Vec3, joint: Vec3, to: Vec3, reach: number) => {
    const line = normalize(sub(to, from))
    return (point: Vec3) => smoothstep(-reach, reach, dot(sub(point, joint), line))
  }
  const { shoulder, elbow, wrist, hip, knee, ankle } = marks
  return [
    { bones: ['c_arm_stretch', 'c_forearm_stretch'], past: along(shoulder, elbow, wrist, BEND.elbow) },
    { bones: ['c_thigh_stretch', 'c_leg_stretch'], past: along(hip, knee, ankle, BEND.knee) },
    {
      bones: ['c_forearm_twist', 'hand'],
      past: (point) => smoothstep(...BEND.wrist, toHand(hand, ...point)[0]),
    },
  ]
}

type Shares = (point: Vec3) => readonly (readonly [bone: string, share: number])[]

/** Who carries the neck at a place; the chin lies further ahead and belongs to the head much earlier. */
function neckShares(joints: readonly Joint[]): Shares {
  const [low, half, high] = ['neck.x', 'subneck_twist_1.x', 'head.x'].map(
    (name) => placeOf(joints, name)[1],
  ) as [number, number, number]
  return ([, y, z]) => {
    const height = y + 0.45 * (z + 0.02)
    const neck = smoothstep(low - 0.037, low + 0.023, height)
    const middle = smoothstep(half - 0.042, half + 0.028, height)
    const skull = smoothstep(high - 0.047, high + 0.033, height)
    return [
      ['spine_05.x', 1 - neck],
      ['neck.x', neck * (1 - middle)],
      ['subneck_twist_1.x', neck * middle * (1 - skull)],
      ['head.x', neck * middle * skull],
    ]
  }
}

/** Weights for the head's own skin: all the skull's but for the neck. */
export function headWeights(mesh: Mesh, joints: readonly Joint[]): Float32Array {
  return weighed(mesh, joints, neckShares(joints))
}

/** How sharply locks at her nape belong to one side or the other: her hair parts there as she bows. */
const PARTS = 3

/**
 * Weights for hair whose locks lie at the points of `cores`: it turns with the head, and below hangs from the two
 * chains of joints that it lies between.
 */
export function hairWeights(
  cores: Mesh,
  joints: readonly Joint[],
  chains: readonly HairChain[],
): Float32Array {
  const [, , middle] = placeOf(joints, 'head.x')
  /** How far round her head from her nape a place lies: up to half a turn, and below 0 on her right. */
  const about = ([x, , z]: Vec3) => Math.atan2(x, middle - z)
  return weighed(cores, joints, (core) => {
    const [, y] = core
    const turns = chains.map(({ points }) => about(passing(points, y)))
    const turn = about(core)
    const next = turns.findIndex((other) => other > turn)
    const [left, right] = next < 0 ? [turns.length - 1, turns.length - 1] : [next, Math.max(0, next - 1)]
    const share = clamp((turn - turns[right]!) / Math.max(1e-6, turns[left]! - turns[right]!))
    // Where the two go apart, over her shoulder, a lock goes with one of them: borne by both, it crumpled.
    const [one, other] = [chains[left]!.points, chains[right]!.points]
    const parted = distance(passing(one, y), passing(other, y)) / Math.max(1e-6, distance(one[0]!, other[0]!))
    const atNape = one[0]![0] > 0 && other[0]![0] < 0
    const taken = clamp(0.5 + (share - 0.5) * Math.max(atNape ? PARTS : 1, parted))
    return [
      ...hung(chains[left]!, y, taken),
      ...hung(chains[right]!, y, 1 - taken),
      ['head.x', 1 - mix(turnsAt(chains[right]!, 0, y), turnsAt(chains[left]!, 0, y), taken)],
    ]
  })
}

/** How much of a chain's joints carries what lies beside them at a height. */
const hung = (chain: HairChain, y: number, share: number) =>
  chain.joints.map((joint, i) => {
    const below = i + 1 < chain.joints.length ? turnsAt(chain, i + 1, y) : 0
    return [joint, share * (turnsAt(chain, i, y) - below)] as const
  })

/** Hair bends softly, over two pieces: so much of what lies at a height hangs from that joint or one below it. */
function turnsAt({ points }: HairChain, i: number, y: number): number {
  const reach = points[0]![1] - points[1]![1]
  return smoothstep(points[i]![1] + reach, points[i]![1] - reach, y)
}

/** Where a chain passes a height. */
function passing(points: readonly Vec3[], y: number): Vec3 {
  const i = clamp(
    points.findLastIndex((point) => point[1] > y),
    0,
    points.length - 2,
  )
  const [above, below] = [points[i]!, points[i + 1]!]
  return mix3(above, below, clamp((above[1] - y) / (above[1] - below[1])))
}

function weighed(mesh: Mesh, joints: readonly Joint[], shares: Shares): Float32Array {
  const size = joints.length
  const weights = new Float32Array(vertexCount(mesh) * size)
  for (let v = 0; v < vertexCount(mesh); v++)
    for (const [bone, share] of shares(at(mesh, v))) weights[v * size + jointIndex(joints, bone)]! += share
  return weights
}

const placeOf = (joints: readonly Joint[], name: string) => joints[jointIndex(joints, name)]!.at

const at = (mesh: Mesh, v: number) => pointAt(mesh.positions, v)
