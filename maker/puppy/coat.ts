import { clamp, smoothstep } from '../forms/curve'
import { smoothMax } from '../forms/field'
import { noise } from '../forms/noise'
import { mix3, type Vec3 } from '../forms/vec3'
import { linear } from '../gltf/png'

/** Her colours, as linear light. */
export const PALETTE = {
  coat: linear('#DFA26B'),
  coatDeep: linear('#C57C46'),
  cream: linear('#F5E7D4'),
  ear: linear('#9A5E36'),
  saddle: linear('#A9683A'),
  eyeRim: linear('#3A1D14'),
  lip: linear('#5A2E26'),
  nose: linear('#2B1A18'),
  tongue: linear('#EE7C84'),
  tongueDeep: linear('#C9505F'),
  mouth: linear('#6E1F28'),
  tooth: linear('#FFF8EA'),
  pad: linear('#E08F8A'),
  freckle: linear('#A87A5E'),
  gift: linear('#E8304C'),
  shades: linear('#1B1A22'),
  tint: linear('#4A5A78'),
  collar: linear('#17959A'),
  medal: linear('#F5B83D'),
} as const

/** How much of a point each part of her carries, 0..1. */
export interface Carriers {
  readonly limbs: number
  readonly foreFeet: number
  readonly hindFeet: number
  readonly tailTip: number
}

/** A patch of cream fur, with its mirror image: centre, radii, and how softly it grows out of those before. */
type Patch = readonly [Vec3, Vec3, number]

const FACE_PATCHES: readonly Patch[] = [
  [[0, 0.243, 0.185], [0.06, 0.046, 0.07], 0.001],
  [[0, 0.212, 0.12], [0.05, 0.026, 0.075], 0.015],
  [[0, 0.33, 0.175], [0.013, 0.078, 0.06], 0.024],
  [[0, 0.285, 0.18], [0.024, 0.03, 0.05], 0.02],
  [[0.036, 0.374, 0.16], [0.0105, 0.0075, 0.03], 0.004],
]
const CHEST: Patch = [[0, 0.15, 0.09], [0.046, 0.08, 0.06], 0]
const BELLY: Patch = [[0, 0.07, -0.005], [0.045, 0.03, 0.095], 0.02]
/** The heart under her tail, low enough that its notch shows: its middle and its half width and height, metres. */
const HEART = { y: 0.121, width: 0.042, height: 0.027 }

/** How far inside the heart a point on her rump lies, in metres. */
function insideHeart([x, y]: Vec3): number {
  const across = Math.abs(x) / HEART.width
  const up = (y - HEART.y) / HEART.height - 1.3 * Math.sqrt(across)
  return 0.75 * HEART.height * (1 - Math.hypot(across, up))
}

/** How far inside the cream markings a point lies, in metres; outside them the value is negative. */
export function creamDepth(point: Vec3, carriers: Carriers): number {
  const [x, y, z] = point
  let face = -0.05
  for (const patch of FACE_PATCHES) face = smoothMax(face, insidePatch(point, patch), patch[2])
  let body = smoothMax(insidePatch(point, CHEST), insidePatch(point, BELLY), BELLY[2])
  body -= 0.035 * smoothstep(0.17, 0.68, carriers.limbs)
  if (z < -0.1 && y < 0.175) body = Math.max(body, insideHeart(point))
  if (carriers.foreFeet > 0.1) body = Math.max(body, 0.043 - y + ragged(x, z, 3))
  if (carriers.hindFeet > 0.1) body = Math.max(body, 0.038 - y + ragged(x, z, 7))
  if (carriers.tailTip > 0.3) body = Math.max(body, y - 0.258)
  return smoothMax(face, body, 0.015) + 0.006 * (noise(x * 90, y * 90, z * 90) - 0.5)
}

/** Uneven edges of her socks, in metres. */
const ragged = (x: number, z: number, seed: number) => 0.01 * (noise(x * 55, seed, z * 55) - 0.5)

function insidePatch(point: Vec3, [centre, radii]: Patch): number {
  const x = (Math.abs(point[0]) - centre[0]) / radii[0]
  const y = (point[1] - centre[1]) / radii[1]
  const z = (point[2] - centre[2]) / radii[2]
  const inner = Math.sqrt(x * x + y * y + z * z)
  if (inner < 0.05) return Math.min(radii[0], radii[1], radii[2])
  const slope = Math.sqrt((x / radii[0]) ** 2 + (y / radii[1]) ** 2 + (z / radii[2]) ** 2)
  return (inner * (1 - inner)) / slope
}

/** A darker saddle over her back, so that she is somebody from behind too. */
const SADDLE: Patch = [[0, 0.2, -0.076], [0.082, 0.062, 0.078], 0]

/** How wide the saddle's colour runs round the heart, metres: cream on honey isn't seen from afar. */
const HEART_RIM = 0.009

/** How far inside the saddle a point lies, in metres. */
export function saddleDepth(point: Vec3): number {
  const [x, y, z] = point
  const rim = z < -0.1 && y < 0.175 ? insideHeart(point) + HEART_RIM : -1
  return Math.max(insidePatch(point, SADDLE), rim) + 0.012 * (noise(x * 45, y * 45, z * 45) - 0.5)
}

/** The honey of her back and sides: deeper along the spine and on the crown. */
export function coatColour([x, y, z]: Vec3, normal: Vec3): Vec3 {
  const back = 0.55 * smoothstep(-0.1, 0.9, normal[1]) * smoothstep(0, -0.12, z - 0.06)
  const cloudy = 0.25 * noise(x * 28 + 5, y * 28, z * 28)
  const crown = 0.25 * smoothstep(0.34, 0.43, y)
  return mix3(PALETTE.coat, PALETTE.coatDeep, clamp(back + cloudy + crown))
}
