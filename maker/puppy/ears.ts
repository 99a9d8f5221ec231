import { clamp, mix, pathThrough, smoothstep } from '../forms/curve'
import { add, along, cross, normalize, sub, type Vec3 } from '../forms/vec3'
import { type Loft, loft } from '../mesh/loft'

const DEGREE = Math.PI / 180

/** The middle of her left ear from its root down to its tip. */
const PATH: readonly Vec3[] = [
  [0.07, 0.372, 0.052],
  [0.1, 0.391, 0.06],
  [0.1275, 0.374, 0.071],
  [0.137, 0.338, 0.081],
  [0.1425, 0.298, 0.088],
  [0.148, 0.256, 0.092],
]
const THICKNESS: readonly Vec3[] = [0.013, 0.012, 0.0095, 0.008, 0.007, 0.005].map((half) => [half, 0, 0])

/** How far down the ear a row lies (0 root, 1 tip): rows lie closer together towards the rounded tip. */
export const earDepth = (v: number): number => 1 - (1 - v) ** 1.5

/** One ear: a bent leaf, cupped towards the head and turned forward so that it shows from the front. */
export function ear(side: 1 | -1): Loft {
  return loft((u, v) => earPoint(side, u * 2 * Math.PI, earDepth(v)), { around: 20, along: 24, closed: true })
}

/** Which way the hairs of an ear lie: down its length. */
export function earGrain(side: 1 | -1, t: number): Vec3 {
  const [x, y, z] = normalize(sub(pathThrough(PATH, t + 0.01), pathThrough(PATH, t - 0.01)))
  return [x * side, y, z]
}

/** Which way the outside of an ear faces, so far down its length. */
export function earFacing(side: 1 | -1, t: number): Vec3 {
  const [x, y, z] = cross(earBreadth(t), earGrain(1, t))
  return [x * side, y, z]
}

/** From her left ear's back edge to its front one. */
const earBreadth = (t: number): Vec3 =>
  normalize(along([mix(-0.25, -0.62, smoothstep(0.1, 0.6, t)), 0.06, 1], earGrain(1, t)))

/** Her ear's front and back edge, so far down its length. */
export const earRim = (side: 1 | -1, t: number): Vec3[] => [0, Math.PI].map((turn) => earPoint(side, turn, t))

function earPoint(side: 1 | -1, turn: number, t: number): Vec3 {
  const [across, out] = [earBreadth(t), earFacing(1, t)]
  const round = Math.sqrt(clamp(1 - clamp((t - 0.38) / 0.62) ** 2.15))
  const halfWidth = mix(0.031, 0.0475, smoothstep(0, 0.55, t)) * round
  const half = pathThrough(THICKNESS, t)[0] * round ** 0.7
  const [x, y] = [Math.cos(turn), Math.sin(turn)]
  const ripple = 0.0022 * Math.sin(x * 3.2 + t * 5) * smoothstep(0.2, 0.6, t) * round * round
  const lift = half * y * Math.sqrt(1 - 0.35 * x * x) - 0.24 * halfWidth * x * x + ripple
  const point = add(add(pathThrough(PATH, t), across, halfWidth * x), out, lift)
  return [point[0] * side, point[1], point[2]]
}

/** How an ear moves with her face. Degrees about its root. */
interface EarPose {
  /** Out to the side and up. */
  readonly lift?: number
  /** Towards the back of her head. */
  readonly back?: number
}

// Raised ears go back a little: turned ahead, they would bare their undersides.
const EAR_SHAPES: ReadonlyMap<string, EarPose> = new Map([
  ['browOuterUp', { lift: 23, back: 4 }],
  ['eyeWide', { lift: 14 }],
  ['browDown', { lift: 6, back: 24 }],
  ['noseSneer', { lift: 8, back: 20 }],
  // A flick by itself, at a sound or a fly.
  ['earFlick', { lift: 46, back: 12 }],
])
/** Both ears at once. */
const EARS_TOGETHER: ReadonlyMap<string, EarPose> = new Map([
  ['browInnerUp', { lift: 3, back: 32 }],
  ['Eye.low.lid', { back: 16 }],
  ['Eye.shock', { back: 8 }],
  // Down from where raised brows take them: in a fright pricked ears are glad, and in surprise her wide eyes prick them.
  ['Brow.surprised', { lift: -60 }],
  ['Brow.angry', { lift: 24, back: -24 }],
  ['Brow.sad.up', { lift: 3, back: 12 }],
  ['Brow.low', { lift: 14, back: -30 }],
  ['Mth.Puc-1', { back: 22 }],
  ['Mth.Sml.Cls.2', { lift: -3, back: 36 }],
])
const ROOT: Vec3 = [0.1, 0.388, 0.055]
/** How far down it a raised ear folds, and how much less its lower part rises: stiff, it would stand out like a plank. */
const FOLD = 0.45
const HANGS = { lift: 0.9, back: 0.6 } as const

/** How far each face shape moves a point of an ear, which lies `t` down its length. */
export function followEar(side: 1 | -1, point: Vec3, t: number): [string, Vec3][] {
  const move = (pose: EarPose) => earTurn(side, point, t, pose)
  const half = side > 0 ? 'Left' : 'Right'
  return [
    ...[...EAR_SHAPES].map(([name, pose]): [string, Vec3] => [name + half, move(pose)]),
    ...[...EARS_TOGETHER].map(([name, pose]): [string, Vec3] => [name, move(pose)]),
  ]
}

function earTurn(side: 1 | -1, [x, y, z]: Vec3, t: number, { lift = 0, back = 0 }: EarPose): Vec3 {
  const at: Vec3 = [x * side, y, z]
  const fold = pathThrough(PATH, FOLD)
  const [above, below] = [smoothstep(0, FOLD, t), smoothstep(FOLD * 0.7, FOLD * 1.6, t)]
  const risen = (point: Vec3) => raised(point, ROOT, lift * above)
  // What hangs below the fold goes along, and hangs on.
  const hung = raised(risen(at), risen(fold), -HANGS.lift * lift * below)
  const gone = (point: Vec3) => drawnBack(point, ROOT, back * above)
  const to = drawnBack(gone(hung), gone(risen(fold)), -HANGS.back * back * below)
  return [(to[0] - at[0]) * side, to[1] - y, to[2] - z]
}

/** A point of her left ear, raised round another one: out to the side and up, by so many degrees. */
function raised([x, y, z]: Vec3, about: Vec3, degrees: number): Vec3 {
  const [s, c] = [Math.sin(degrees * DEGREE), Math.cos(degrees * DEGREE)]
  const [dx, dy] = [x - about[0], y - about[1]]
  return [about[0] + dx * c - dy * s, about[1] + dx * s + dy * c, z]
}

/** A point of an ear, turned round another one towards the back of her head, by so many degrees. */
function drawnBack([x, y, z]: Vec3, about: Vec3, degrees: number): Vec3 {
  const [s, c] = [Math.sin(degrees * DEGREE), Math.cos(degrees * DEGREE)]
  const [dy, dz] = [y - about[1], z - about[2]]
  return [x, about[1] + dy * c - dz * s, about[2] + dy * s + dz * c]
}
