import { bell, clamp, curveThrough, smoothstep } from '../forms/curve'
import { gradient } from '../forms/field'
import { add, dot, length, mix3, scale, sub, type Vec3 } from '../forms/vec3'
import { NOSE, near } from './forms'
import {
  aboveLips,
  CORNER_ANGLE,
  lipLineHeight,
  MOUTH_CORNER,
  muzzleAngle,
  muzzleSurface,
  PLAIN_BODY,
} from './lips'

/**
 * A face shape as a field: how far the point of the resting face moves at full weight.
 * `side` says on which lip a point of the lip line lies: 1 the upper, -1 the lower, 0 for points off the line.
 * Skin, lips, the inside of the mouth and freckles all move by the same fields, so nothing comes apart.
 */
export type ShapeField = (point: Vec3, side: number) => Vec3

const STILL: Vec3 = [0, 0, 0]

/** The same movement on both halves of her face: sideways values point away from the middle. */
const outwards = ([x]: Vec3, [out, up, ahead]: Vec3): Vec3 => [out * clamp(x / 0.006, -1, 1), up, ahead]

/* ---- jaw ---- */

const JAW = { swing: (39 * Math.PI) / 180, drop: 0.013, back: 0.003, narrow: 0.22 }
/** Inside the muzzle: the jaw's pull fades with the distance from here, before it reaches the throat. */
const JAW_CENTRE: Vec3 = [0, 0.2492, 0.1696]

/** How far the bare jaw carries a point that is wholly its own. */
export function jawSwing([x, y, z]: Vec3, amount = 1): Vec3 {
  const [dy, dz] = [y - MOUTH_CORNER[1], z - MOUTH_CORNER[2]]
  const [c, s] = [Math.cos(JAW.swing), Math.sin(JAW.swing)]
  const grown = 1 - Math.exp(-Math.hypot(dy * 0.6, dz) / 0.026)
  return scale(
    [
      -x * JAW.narrow * grown,
      dy * c - dz * s - dy - JAW.drop * grown,
      dy * s + dz * c - dz - JAW.back * grown,
    ],
    amount,
  )
}

/**
 * How much of a point belongs to the jaw. It depends on the angle around the corner of the mouth: all of it
 * under the lip, nothing above it, and a slow change behind the corner, so that only the slit itself jumps.
 */
export function jawShare(point: Vec3, side: number): number {
  const height = aboveLips(point)
  const ahead = point[2] - MOUTH_CORNER[2]
  const angle = Math.atan2(side ? side * Math.max(Math.abs(height), 1e-7) : height, -ahead)
  const away = length([point[0] * 0.9, point[1] - JAW_CENTRE[1], (point[2] - JAW_CENTRE[2]) * 0.8])
  return (1 - smoothstep(-2.75, -0.25, angle)) * (1 - smoothstep(0.04, 0.085, away))
}

/** What takes the bow out of her closed lower lip, by angle: an open one hangs in an even curve. */
const STRAIGHTEN = Array.from({ length: 65 }, (_, i) => {
  const angle = (i / 64) * CORNER_ANGLE
  const even = 0.2359 + 0.0166 * (i / 64) ** 1.7
  return sub(muzzleSurface(angle, even), muzzleSurface(angle, lipLineHeight(angle)))
})

function straighten(point: Vec3, amount: number): Vec3 {
  const angle = muzzleAngle(point[0], point[2])
  const at = Math.min(63.999, (Math.abs(angle) / CORNER_ANGLE) * 64)
  const i = Math.floor(at)
  const whole = mix3(STRAIGHTEN[i], STRAIGHTEN[i + 1], at - i)
  const share = amount * bell(aboveLips(point), 0.012)
  return [whole[0] * Math.sign(angle) * share, whole[1] * share, whole[2] * share]
}

const jawOpen: ShapeField = (point, side) => {
  const share = jawShare(point, side)
  const pinch = near(point, MOUTH_CORNER, 0.022)
  const corner = outwards(point, [-0.002 * pinch, 0.0012 * pinch, 0])
  if (share <= 0) return corner
  const even = straighten(point, share)
  return add(add(corner, even), jawSwing(add(point, even), share))
}

/* ---- mouth ---- */

/** 1 on and just below the lower lip, 0 on the upper one. */
const lowerLip = (point: Vec3, side: number, reach: number): number => {
  const height = aboveLips(point)
  if (side > 0 || (side === 0 && height > 0)) return 0
  return bell(height, reach) * frontShare(point)
}
const upperLip = (point: Vec3, side: number, reach: number): number => {
  const height = aboveLips(point)
  if (side < 0 || (side === 0 && height <= 0)) return 0
  return bell(height, reach) * frontShare(point)
}
/** 1 in front, 0 at the corners, where both lips must stay together. */
const frontShare = ([x, , z]: Vec3): number =>
  z < MOUTH_CORNER[2] - 0.012 ? 0 : 1 - smoothstep(0.45, 0.95, Math.abs(muzzleAngle(x, z)) / CORNER_ANGLE)

/** Where a point of the skin goes when it slides by `offset` without leaving the surface. */
function slide(point: Vec3, offset: Vec3): Vec3 {
  const { field } = PLAIN_BODY
  const depth = field(...point)
  let at = add(point, offset)
  for (let i = 0; i < 4; i++) {
    const up = gradient(field, ...at)
    at = add(at, up, (depth - field(...at)) / Math.max(dot(up, up), 0.3))
  }
  return sub(at, point)
}

/** How the line between her lips bends: heights in metres from the middle (first) to the corner (last). */
interface LipBend {
  readonly rise: readonly number[]
  /** How far the corner moves out to the side. */
  readonly out?: number
  /** How far above and below the line the skin goes along. */
  readonly reach?: number
}

/** Bends both lips along the muzzle. It is the part in front that tells from afar: her corners lie at the sides. */
const bendLips =
  ({ rise, out = 0, reach = 0.017 }: LipBend): ShapeField =>
  (point) => {
    const t = point[2] < 0.12 ? 9 : Math.abs(muzzleAngle(point[0], point[2])) / CORNER_ANGLE
    const share = bell(aboveLips(point), reach) * bell(Math.max(0, t - 1), 0.28)
    if (share < 2e-3) return STILL
    const up = curveThrough(rise, Math.min(t, 1))
    return slide(point, outwards(point, [out * t * share, up * share, 0]))
  }

const smilingLips = bendLips({ rise: [-0.0025, -0.004, 0.004, 0.0125, 0.015], out: 0.006, reach: 0.02 })

/** The lips hang in a deep curve between raised corners, and the cheeks swell under the eyes. */
const mouthSmile: ShapeField = (point, side) => {
  const cheek = near(point, [0.078, 0.268, 0.135], 0.026)
  return add(smilingLips(point, side), outwards(point, [0.004 * cheek, 0.006 * cheek, 0.005 * cheek]))
}

const mouthFrown = bendLips({ rise: [0.0098, 0.0105, -0.0005, -0.0135, -0.0175], out: -0.001 })

const mouthStretch: ShapeField = (point) => {
  const corner = near(point, MOUTH_CORNER, 0.026)
  return outwards(point, [0.0095 * corner, -0.0025 * corner, -0.007 * corner])
}

/** Takes the bow out of her lips: a line, and a little more. */
const mouthPress = bendLips({ rise: [-0.001, 0.0095, 0.007, -0.006, -0.016], out: 0.006, reach: 0.013 })

/** A small mouth pushed forward. */
const mouthPucker: ShapeField = (point) => {
  const corner = near(point, MOUTH_CORNER, 0.03)
  const lips = near(point, [0, 0.24, 0.205], 0.026)
  const narrow = aside(point)
  return outwards(point, [-0.016 * corner - 0.011 * narrow, -0.002 * corner, 0.0075 * corner + 0.009 * lips])
}

/** The corners come in, the chin drops a little and the lower lip loses its bow: a round mouth. */
const mouthFunnel: ShapeField = (point, side) => {
  const corner = near(point, MOUTH_CORNER, 0.03)
  const jaw = jawShare(point, side) * bell(muzzleAngle(point[0], point[2]), 0.75)
  const upper = upperLip(point, side, 0.01)
  const round = outwards(point, [
    -0.014 * corner - 0.007 * aside(point),
    0.0024 * upper - 0.0115 * jaw,
    0.006 * corner + 0.003 * upper,
  ])
  return add(round, straighten(point, jaw))
}

const archedLip = bendLips({ rise: [0.0115, 0.0145, 0.002, -0.015, -0.024] })
const hangingLip = bendLips({ rise: [0.003, 0.003, -0.002, -0.012, -0.024] })

/**
 * What keeps a mouth that drops open from smiling: its upper lip arches, and its corners hang. The round mouth and the
 * jaw that come with it both straighten the lower lip, which would end in a point like a beak.
 */
const agape: ShapeField = (point, side) => {
  const jaw = jawShare(point, side)
  return add(mix3(archedLip(point, side), hangingLip(point, side), jaw), straighten(point, -0.4 * jaw))
}

/** 1 on the lips half-way to the corners, as they are seen from the front. */
const aside = (point: Vec3): number =>
  bell(aboveLips(point), 0.016) * near(point, [0.032, 0.24, 0.193], 0.024)

/** The lips press together and the chin firms up: nothing passes through anything, whatever the jaw does. */
const mouthClose: ShapeField = (point) => {
  const lips = bell(aboveLips(point), 0.01) * frontShare(point)
  const chin = near(point, [0, 0.224, 0.192], 0.02)
  return [0, 0.0028 * chin, -0.002 * lips]
}

const mouthRollLower: ShapeField = (point, side) => {
  const lip = lowerLip(point, side, 0.008)
  return [0, 0.0008 * lip, -0.0042 * lip]
}

/** A slit in front, just wide enough for the tongue. */
const tongueOut: ShapeField = (point, side) => {
  const middle = bell(muzzleAngle(point[0], point[2]), 0.42)
  const lower = lowerLip(point, side, 0.013) * middle
  return [0, -0.0052 * lower, -0.0008 * lower]
}

/* ---- brows, cheeks, nose ---- */

const INNER_BROW: Vec3 = [0.03, 0.368, 0.16]
const OUTER_BROW: Vec3 = [0.078, 0.365, 0.14]
const BROW: Vec3 = [0.05, 0.358, 0.15]

const browInnerUp: ShapeField = (point) => {
  const inner = near(point, INNER_BROW, 0.022)
  const outer = near(point, OUTER_BROW, 0.024)
  return [0, 0.021 * inner - 0.01 * outer, 0.004 * inner]
}

/**
 * Along her forehead: straight up, one brow alone would stand out over her skull as a lump. It ends above the eye, or
 * the shade of her socket would come out from under the lid.
 */
const browOuterUp: ShapeField = (point) => {
  const outer = near(point, [0.058, 0.372, 0.15], 0.022)
  return outer < 2e-3 ? STILL : slide(point, [0, 0.019 * outer, 0.002 * outer])
}

const browDown: ShapeField = (point) => {
  const brow = near(point, BROW, 0.026)
  const inner = near(point, [0.03, 0.352, 0.165], 0.02)
  return outwards(point, [-0.0035 * brow, -0.0075 * brow - 0.007 * inner, 0.0025 * brow + 0.006 * inner])
}

const cheekSquint: ShapeField = (point) => {
  const cheek = near(point, [0.07, 0.262, 0.14], 0.028)
  return outwards(point, [0.003 * cheek, 0.01 * cheek, 0.005 * cheek])
}

/** Her cheeks rise before the lower lids, which would lie bare over the eyeballs, like pouches. */
const happyCheeks: ShapeField = (point) => {
  const cheek = near(point, [0.062, 0.262, 0.15], 0.026)
  return outwards(point, [0.002 * cheek, 0.014 * cheek, 0.014 * cheek])
}

/** The nose wrinkles up and takes the upper lip along, off the teeth beside it. */
const noseSneer: ShapeField = (point, side) => {
  const nose = near(point, [0.012, NOSE[1], NOSE[2]], 0.022)
  const wing = near(point, [0.026, 0.262, 0.198], 0.02)
  const t = Math.abs(muzzleAngle(point[0], point[2])) / CORNER_ANGLE
  const lip = upperLip(point, side, 0.014) * bell(t - 0.36, 0.26)
  return outwards(point, [0.001 * wing, 0.006 * nose + 0.006 * wing + 0.014 * lip, -0.001 * nose])
}

const eyeWide: ShapeField = (point) => {
  const brow = near(point, BROW, 0.026)
  return [0, 0.003 * brow, 0.0005 * brow]
}

const eyeSquint: ShapeField = (point) => {
  const under = near(point, [0.066, 0.262, 0.15], 0.022)
  const brow = near(point, BROW, 0.022)
  return [0, 0.0028 * under - 0.0014 * brow, 0.001 * under]
}

const eyeBlink: ShapeField = (point) => {
  const brow = near(point, BROW, 0.024)
  return [0, -0.0016 * brow, 0]
}

/** How much of a movement belongs to her left half; both halves together give all of it. */
export const leftShare = (x: number): number => smoothstep(-0.012, 0.012, x)

function halves(name: string, shape: ShapeField): [string, ShapeField][] {
  return [
    [`${name}Left`, (point, side) => scale(shape(point, side), leftShare(point[0]))],
    [`${name}Right`, (point, side) => scale(shape(point, side), 1 - leftShare(point[0]))],
  ]
}

const nothing: ShapeField = () => STILL

/** Every shape of her face, by its channel. Lids, eyeballs, tongue and teeth add movements of their own. */
export const FACE_SHAPES: ReadonlyMap<string, ShapeField> = new Map([
  ...halves('eyeBlink', eyeBlink),
  ...halves('eyeWide', eyeWide),
  ...halves('eyeSquint', eyeSquint),
  ...['Up', 'Down', 'In', 'Out'].flatMap((way) => halves(`eyeLook${way}`, nothing)),
  ...halves('browDown', browDown),
  ...halves('browOuterUp', browOuterUp),
  ['browInnerUp', browInnerUp],
  ...halves('mouthSmile', mouthSmile),
  ...halves('mouthFrown', mouthFrown),
  ...halves('mouthPress', mouthPress),
  ...halves('mouthStretch', mouthStretch),
  ...halves('cheekSquint', cheekSquint),
  ...halves('noseSneer', noseSneer),
  ['jawOpen', jawOpen],
  ['mouthClose', mouthClose],
  ['mouthFunnel', mouthFunnel],
  ['mouthPucker', mouthPucker],
  ['mouthRollLower', mouthRollLower],
  ['tongueOut', tongueOut],
  ['Eye.happy', happyCheeks],
  ['Mth.Op-2', agape],
])

/** All face shapes of a point at once, for the parts that follow the skin. */
export function followFace(point: Vec3, side: number): Map<string, Vec3> {
  return new Map([...FACE_SHAPES].map(([name, shape]) => [name, shape(point, side)]))
}
