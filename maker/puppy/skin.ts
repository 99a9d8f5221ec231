import { clamp, mix, pathThrough, smoothstep } from '../forms/curve'
import { distance, dot, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { eachPoint, fieldNormals, type Mesh, vertexCount } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { slit } from '../mesh/slit'
import { gridLines, meshField } from '../mesh/surface-nets'
import { jointIndex } from '../rig/skeleton'
import { formWeights, type SkinWeights, strongestFour } from '../rig/weights'
import type { Carriers } from './coat'
import { ear } from './ears'
import { FACE_SHAPES, jawShare, type ShapeField } from './face-shapes'
import { COLLAR, EYE, NOSE, near, TAIL } from './forms'
import { BODY_FIELD, CORNER_ANGLE, LIP_SLIT, lipPoint, PLAIN_BODY } from './lips'
import { SKELETON } from './skeleton'

export const BONES = SKELETON.map((joint) => joint.name)
export const bone = (name: string): number => jointIndex(SKELETON, name)

/** How many triangles are left of the skin's fine net. */
const TRIANGLES = 16_400

/** Her skin from nose to tail in one piece, and what carries it. */
export interface Skin {
  readonly mesh: Mesh
  readonly normals: Float64Array
  /** Rows of one weight a bone. */
  readonly weights: Float32Array
  /** 1 on the upper lip's edge, -1 on the lower one's, else 0. */
  readonly side: Int8Array
}

export async function modelSkin(): Promise<Skin> {
  const grid = [
    gridLines(-0.16, 0.16, 0.0042, [{ from: -0.075, to: 0.075, cell: 0.0023 }]),
    gridLines(-0.008, 0.47, 0.0042, [
      { from: 0.215, to: 0.35, cell: 0.0023 },
      { from: 0, to: 0.03, cell: 0.0026 },
    ]),
    gridLines(-0.23, 0.235, 0.0042, [
      { from: 0.135, to: 0.22, cell: 0.0023 },
      { from: 0.05, to: 0.075, cell: 0.003 },
    ]),
  ] as const
  const { mesh, side } = slit(meshField(BODY_FIELD, grid), LIP_SLIT)
  const weights = formWeights(mesh, PLAIN_BODY, BONES)
  const normals = fieldNormals(BODY_FIELD, mesh.positions)
  const thin = await simplify(mesh, {
    triangles: TRIANGLES,
    details: visibleDetails(mesh, side, normals, weights),
  })
  const pick = <T extends Float32Array | Float64Array | Int8Array>(all: T, size: number, out: T): T => {
    thin.source.forEach((from, to) => {
      out.set(all.subarray(from * size, (from + 1) * size), to * size)
    })
    return out
  }
  const count = vertexCount(thin.mesh)
  const skin = {
    mesh: thin.mesh,
    normals: pick(normals, 3, new Float64Array(count * 3)),
    weights: pick(weights, BONES.length, new Float32Array(count * BONES.length)),
    side: pick(side, 1, new Int8Array(count)),
  }
  hangJaw(skin)
  hangTail(skin)
  return skin
}

/** Waves this long (metres) must survive thinning: flat places keep vertices about 1 cm apart, for touches to find. */
const WAVE = 0.024

/** What thinning must keep besides the form: shading, the opening mouth, and vertices everywhere. */
function visibleDetails(mesh: Mesh, side: Int8Array, normals: Float64Array, weights: Float32Array) {
  const size = 12
  const values = new Float32Array(vertexCount(mesh) * size)
  const [jawOpen, smile] = [FACE_SHAPES.get('jawOpen')!, FACE_SHAPES.get('mouthSmileLeft')!]
  eachPoint(mesh, (point, i) => {
    const onHead = headShare(weights, i) > 0.5
    const move = (shape: ShapeField) => (onHead ? scale(shape(point, side[i]), 25) : [0, 0, 0])
    const onMuzzle = point[2] > 0.155 && point[1] > 0.2 && point[1] < 0.29 // fine grooves
    const shading = onMuzzle ? 1.1 : onHead ? 0.4 : 0.25
    const waves = point.map((v) => (onHead ? 0.25 : 0.6) * Math.sin((v * 2 * Math.PI) / WAVE))
    values.set([...scale(pointAt(normals, i), shading), ...move(jawOpen), ...move(smile), ...waves], i * size)
  })
  return { values, size }
}

const weightOf = (weights: Float32Array, vertex: number, names: readonly string[]): number =>
  names.reduce((sum, name) => sum + weights[vertex * BONES.length + bone(name)], 0)

/** How much of a vertex belongs to her head, jaw included. */
export const headShare = (weights: Float32Array, vertex: number) =>
  weightOf(weights, vertex, ['head.x', 'jaw.x'])

const both = (...names: string[]) => names.flatMap((name) => [`${name}.l`, `${name}.r`])
const FORE = both('fore_02', 'fore_paw', 'fore_tip')
const HIND = both('hind_02', 'hind_paw', 'hind_tip')
const UPPER = both('fore_01', 'hind_01', 'fore_02', 'hind_02')

export const carriersOf = (weights: Float32Array, vertex: number): Carriers => ({
  limbs: weightOf(weights, vertex, UPPER),
  foreFeet: weightOf(weights, vertex, FORE),
  hindFeet: weightOf(weights, vertex, HIND),
  tailTip: weightOf(weights, vertex, ['c_tail_03.x']),
})

/** Hands the jaw's share of the head's skin to the jaw's own joint. */
function hangJaw({ mesh, weights, side }: Skin): void {
  const [head, jaw] = [bone('head.x'), bone('jaw.x')]
  eachPoint(mesh, (point, i) => {
    const whole = weights[i * BONES.length + head]
    if (whole < 0.01) return
    const share = jawShare(point, side[i])
    weights[i * BONES.length + jaw] = whole * share
    weights[i * BONES.length + head] = whole * (1 - share)
  })
}

const TAIL_JOINTS = ['c_tail_01.x', 'c_tail_02.x', 'c_tail_03.x'].map(bone)
const TAIL_POINTS = Array.from({ length: 61 }, (_, i) => pathThrough(TAIL, i / 60))

/** Shares her tail's skin out evenly along it: carried by the nearest joint it would bend in places, like a pipe. */
function hangTail({ mesh, weights }: Skin): void {
  eachPoint(mesh, (point, i) => {
    const row = weights.subarray(i * BONES.length, (i + 1) * BONES.length)
    const whole = TAIL_JOINTS.reduce((sum, joint) => sum + row[joint], 0)
    if (whole < 0.01) return
    const along = nearestTo(point, TAIL_POINTS) / (TAIL_POINTS.length - 1)
    const middle = clamp(along * 3 - 0.5, 0, 2) // 0 half-way down the first joint's piece, 2 half-way down the last one's
    TAIL_JOINTS.forEach((joint, k) => {
      row[joint] = whole * clamp(1 - Math.abs(middle - k))
    })
  })
}

/** Which of some points lies nearest. */
export function nearestTo(point: Vec3, points: readonly Vec3[]): number {
  let best = 0
  points.forEach((other, i) => {
    if (distance(other, point) < distance(points[best], point)) best = i
  })
  return best
}

/** All of a mesh carried by bones in fixed shares. */
export function carried(
  count: number,
  shares: (vertex: number) => Readonly<Record<string, number>>,
): SkinWeights {
  const rows = new Float32Array(count * BONES.length)
  for (let i = 0; i < count; i++)
    for (const [name, share] of Object.entries(shares(i))) rows[i * BONES.length + bone(name)] = share
  return strongestFour(rows, BONES.length)
}

/* ---- how her fur lies ---- */

/** Length in millimetres and lie of the fur that each bone's flesh wears; without an entry it is short and lies back. */
const FUR: Readonly<Record<string, readonly [length: number, lie: Vec3]>> = {
  'neck.x': [5.6, [0, -1, -0.25]],
  'spine_02.x': [6, [0, -1, -0.25]],
  'spine_01.x': [5.8, [0, -0.45, -0.9]],
  'root.x': [5.8, [0, -0.45, -0.9]],
  'c_tail_01.x': [6, [0, 0.75, -0.6]],
  'c_tail_02.x': [6.5, [0, 1, 0]],
  'c_tail_03.x': [7, [0, 1, 0.3]],
  fore_01: [5.4, [0, -1, -0.15]],
  fore_02: [4.4, [0, -1, -0.15]],
  fore_paw: [3.2, [0, -1, -0.15]],
  fore_tip: [3, [0, -1, -0.15]],
  hind_01: [5.8, [0, -1, -0.15]],
  hind_02: [4.4, [0, -1, -0.15]],
  hind_paw: [3.2, [0, -1, -0.15]],
  hind_tip: [3, [0, -1, -0.15]],
}
const HEAD_LENGTH = 4.6

/** The way hairs lean at a vertex, along the skin, and how long they are, in metres. */
export function furAt({ mesh, normals, weights }: Skin, vertex: number): { lean: Vec3; length: number } {
  const [point, normal] = [pointAt(mesh.positions, vertex), pointAt(normals, vertex)]
  let length = 0
  let lie: Vec3 = [0, 0, 0]
  BONES.forEach((name, i) => {
    const share = weights[vertex * BONES.length + i]
    if (share < 1e-3) return
    const [long, way] = FUR[name] ?? FUR[name.replace(/\.[lr]$/, '')] ?? [HEAD_LENGTH, fromNose(point)]
    length += share * long
    lie = [lie[0] + way[0] * share, lie[1] + way[1] * share, lie[2] + way[2] * share]
  })
  const onHead = headShare(weights, vertex)
  if (onHead > 0.3) length = mix(length, faceFur(point, length), smoothstep(0.3, 0.8, onHead))
  length *= roomUnderEars(point)
  // Short where her medal rests, or it would sink in when she sits up.
  length *= 1 - 0.5 * near(point, [0, 0.155, 0.085], 0.034) * (1 - onHead)
  const fromCollar = sub(point, COLLAR.centre)
  // On her throat a little longer: the strap slides off it as she rears up, and bare skin was a shaved ring.
  const pressed = mix(0.12, 0.27, smoothstep(0.2, 0.7, normalize(fromCollar)[2]))
  if (onHead < 0.7 && Math.hypot(...fromCollar) < 0.12)
    length *= mix(pressed, 1, smoothstep(0.009, 0.017, Math.abs(dot(fromCollar, COLLAR.up))))
  length *= mix(0.1, 1, smoothstep(0.0016, 0.01, point[1]))
  // Where hairs would stand straight up, their lean has no direction worth keeping: it fades instead of swirling.
  const flat = sub(lie, scale(normal, dot(lie, normal)))
  const size = Math.max(Math.hypot(...flat), 0.5 * Math.hypot(...lie), 1e-6)
  return { lean: scale(flat, 1 / size), length: length / 1000 }
}

/** The insides of her ears, as points. */
const EARS = ([1, -1] as const).flatMap((side) => {
  const { positions } = ear(side).mesh
  return Array.from({ length: positions.length / 3 }, (_, i) => pointAt(positions, i))
})

/** Fur under the ears lies pressed down, or it would come out through them: 1 away from them. */
function roomUnderEars(point: Vec3): number {
  if (Math.abs(point[0]) < 0.07 || point[1] < 0.24) return 1
  const free = EARS.reduce((least, other) => Math.min(least, distance(point, other)), 1)
  return mix(0.3, 1, smoothstep(0.004, 0.02, free))
}

const LIP_LINE = Array.from({ length: 41 }, (_, i) => lipPoint((i / 20 - 1) * CORNER_ANGLE))
/** How the hairs of her head lie: away from the nose and a little down. */
export function fromNose(point: Vec3): Vec3 {
  const [x, y, z] = normalize(sub(point, [0, NOSE[1] + 0.01, NOSE[2]]))
  return normalize([x, y - 0.55, z])
}

const CHIN: Vec3 = [0, 0.222, 0.19]

/** Velvet on the muzzle, the chin and around the eyes, none at the lips, a ruff on the cheeks. */
function faceFur(point: Vec3, usual: number): number {
  const toEye = distance([Math.abs(point[0]), point[1], point[2]], EYE.centre)
  let toLip = Math.min(...LIP_LINE.map((lip) => distance(point, lip)))
  if (point[2] > 0.19 && point[1] > 0.2425 && point[1] < NOSE[1])
    toLip = Math.min(toLip, Math.abs(point[0]) + 0.0008)
  const toMuzzle = Math.min(distance(point, NOSE), distance(point, CHIN))
  let length = mix(1.3, usual, smoothstep(0.02, 0.085, toMuzzle))
  length = Math.min(length, mix(2.2, 9, smoothstep(EYE.radius * 1.05, EYE.radius * 1.55, toEye)))
  length = Math.min(length, mix(0.15, 9, smoothstep(0.0012, 0.026, toLip)))
  return length + 1.4 * near(point, [0.115, 0.25, 0.085], 0.03)
}
