import { Vector3 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BodySegment } from './body-segment'
import type { BodyVolumes } from './pose-collide'

/** A place on her skin: beside one capsule, so far along its axis, and out from there. */
export interface BodySpot {
  readonly segment: BodySegment
  /** The capsule's place in the volumes. */
  readonly capsule: number
  /** The fraction of its axis. */
  readonly t: number
  /** The way out of her, told for the anatomical position. */
  readonly normal: Vector3
  /** How far from the axis her skin is there (metres). */
  readonly depth: number
}

/** How far to her front, up, and out to the spot's side. */
type FrontUpOut = readonly [front: number, up: number, out: number]

interface Entry {
  /** A kind of limb segment, a segment of the trunk, or one of the spine that rigs number differently. */
  readonly on: string
  readonly t: number
  readonly way: FrontUpOut
}

/** Spots of the trunk and the head. */
const MIDDLE: ReadonlyMap<string, Entry> = new Map([
  ['belly', { on: 'waist', t: 0.5, way: [1, 0, 0] }],
  ['chest', { on: 'chest', t: 0.5, way: [1, 0, 0] }],
  ['heart', { on: 'chest', t: 0.7, way: [1, 0, 0] }],
  ['lowerBack', { on: 'pelvis', t: 0.5, way: [-1, 0.3, 0] }],
  ['back', { on: 'chest', t: 0.5, way: [-1, 0, 0] }],
  ['chin', { on: 'head', t: 0, way: [1, -2, 0] }],
  ['mouth', { on: 'head', t: 0, way: [1, -0.6, 0] }],
  ['nose', { on: 'head', t: 0, way: [1, -0.13, 0] }],
  ['face', { on: 'head', t: 0.45, way: [1, 0, 0] }],
  ['forehead', { on: 'head', t: 0.85, way: [1, 0.25, 0] }],
  ['headTop', { on: 'head', t: 1, way: [0, 1, 0] }],
  ['backOfHead', { on: 'head', t: 0.55, way: [-1, 0, 0] }],
  ['neck', { on: 'neck', t: 0.5, way: [1, 0, 0] }],
  ['nape', { on: 'neck', t: 0.5, way: [-1, 0, 0] }],
])

/** Spots of the trunk and the head that she has on either side. Across the hips `t` is from the middle outwards. */
const FLANKS: ReadonlyMap<string, Entry> = new Map([
  ['hip', { on: 'pelvis', t: 1, way: [0, 0.35, 1] }],
  ['waist', { on: 'waist', t: 1, way: [0, 0, 1] }],
  ['cheek', { on: 'head', t: 0, way: [0.5, -0.8, 1] }],
  ['ear', { on: 'head', t: 0.5, way: [0, 0, 1] }],
  ['brow', { on: 'head', t: 1, way: [0.75, 0.12, 0.65] }],
])

const LIMBS: ReadonlyMap<string, Entry> = new Map([
  ['shoulder', { on: 'upperArm', t: 0.1, way: [1, 0.8, 0.2] }],
  // Its front, low down: a hand can't lie flat on the outside of the other arm.
  ['upperArm', { on: 'upperArm', t: 0.75, way: [1, 0, 0] }],
  ['elbow', { on: 'upperArm', t: 1, way: [-1, 0, 0] }],
  ['forearm', { on: 'forearm', t: 0.5, way: [0, 0, 1] }],
  ['hand', { on: 'hand', t: 0.45, way: [0, 0, -1] }],
  ['thigh', { on: 'thigh', t: 0.55, way: [1, 0, 0] }],
  ['innerThigh', { on: 'thigh', t: 0.45, way: [0, 0, -1] }],
  ['knee', { on: 'thigh', t: 1, way: [1, 0, 0] }],
  ['shin', { on: 'shin', t: 0.5, way: [1, 0, 0] }],
  ['foot', { on: 'foot', t: 0.6, way: [0, 1, 0] }],
  ['toes', { on: 'foot', t: 1, way: [0.4, 1, 0] }],
])

/** What of a part does the touching. */
const TOUCHING: ReadonlyMap<string, Entry> = new Map([
  ['hand', { on: 'hand', t: 0.45, way: [0, 0, -1] }],
  // With her palm up.
  ['backOfHand', { on: 'hand', t: 0.3, way: [0, 0, 1] }],
  // The tips: a hand's rod ends there.
  ['finger', { on: 'hand', t: 1, way: [0.35, -1, 0] }],
  ['elbow', { on: 'upperArm', t: 1, way: [-1, 0, 0] }],
  ['knee', { on: 'thigh', t: 1, way: [1, 0, 0] }],
  ['foot', { on: 'foot', t: 0.5, way: [0, -1, 0] }],
])
const TOUCHING_HEAD: Entry = { on: 'head', t: 0.5, way: [1, 0, 0] }

/** A name such as "knee.l" as its word and its side. */
export function splitSide(name: string): { word: string; side: Side | null } {
  const side = SIDES.find((end) => name.endsWith(`.${end}`))
  return side ? { word: name.slice(0, -2), side } : { word: name, side: null }
}

/** A spot on her body by its name, or null when there is none. On the trunk, one without a side is on her left. */
export function findSpot(volumes: BodyVolumes, name: string): BodySpot | null {
  const { word, side } = splitSide(name)
  const middle = MIDDLE.get(word)
  if (middle) return place(volumes, name, middle, null)
  const flank = FLANKS.get(word)
  if (flank) return place(volumes, name, flank, side ?? 'l')
  const limb = LIMBS.get(word)
  return limb && side ? place(volumes, name, limb, side) : null
}

/** The place on one of her parts that touches her body, or null for a part that doesn't. */
export function findTouching(volumes: BodyVolumes, part: string): BodySpot | null {
  const { word, side } = splitSide(part)
  if (word === 'head') return place(volumes, part, TOUCHING_HEAD, null)
  const entry = TOUCHING.get(word)
  return entry && side ? place(volumes, part, entry, side) : null
}

function place(
  volumes: BodyVolumes,
  spot: string,
  { on, t, way }: Entry,
  side: Side | null,
): BodySpot | null {
  const { byName, spineNames, L, U, F } = volumes.body
  const names: Readonly<Record<string, string | undefined>> = {
    waist: spineNames[0],
    chest: spineNames.at(-2) ?? spineNames[0],
    neck: byName.has('neck') ? 'neck' : 'head',
  }
  const name = names[on] ?? on
  const segment = byName.get(name) ?? byName.get(`${name}.${side}`)
  const capsule = volumes.capsules.findIndex(({ seg }) => seg === segment?.name)
  if (!segment || capsule < 0) return null
  const [front, up, out] = way
  const normal = new Vector3()
    .addScaledVector(F, front)
    .addScaledVector(U, up)
    .addScaledVector(L, side === 'r' ? -out : out)
    .normalize()
  const depth = volumes.body.skin.get(spot) ?? volumes.capsules[capsule].r
  return { segment, capsule, t: along(on, name, t, side), normal, depth }
}

/** A trunk capsule runs from her right to her left, and a head that stands in for a neck begins at it. */
function along(on: string, name: string, t: number, side: Side | null): number {
  if (side === 'r' && (name === 'pelvis' || on === 'waist')) return 1 - t
  return on === 'neck' && name === 'head' ? 0 : t
}
