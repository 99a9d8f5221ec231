import { Matrix3, Matrix4, type Object3D, Vector3 } from 'three'
import { isTop, unitOf } from '../renderer/rig/in-metres'
import { type BoneRecord, parentSpace } from '../skeleton/frames'
import { isRecord } from '../skeleton/record'
import {
  type ClipGesture,
  type ClipPack,
  type ClipRetargeting,
  type Corner,
  type Keyframe,
  PoseCache,
  type PreparedClip,
} from './clip'

const LIMITS = Object.freeze({
  keyframes: [2, 900],
  fps: [1, 120],
  /** Seconds. */
  gestureBlend: [0.1, 2],
  /** Exclusive, for every number of a keyframe and of the bounds. */
  value: 10000,
})

/** Seconds of a lap's end that ease into its start, unless the clip says less. */
const LOOP_BLEND = 0.2
/** Metres a second: steps slower than this are on the spot, faster ones are a mistake. */
const TRAVEL_SPEED = [0.01, 20] as const
/** Metres that a root may end from where it began before it counts as drifting. */
const DRIFT = 0.05
/** A finger's number that changes by no more than this keeps still. */
const FINGER_CHANGE = 0.002

/** Checks what every clip file must be before anything of it is used. */
export function checkPack(file: unknown, id: string, bones: number): asserts file is ClipPack {
  const pack = isRecord(file) ? file : {}
  const valid =
    pack.version === 1 &&
    pack.id === id &&
    Array.isArray(pack.bones) &&
    pack.bones.length === bones &&
    new Set(pack.bones).size === bones &&
    Array.isArray(pack.frames) &&
    within(pack.frames.length, LIMITS.keyframes) &&
    within(pack.fps, LIMITS.fps)
  if (!valid) throw new Error('Invalid motion clip')
}

/**
 * Fits a checked pack to her rig. The clip plays on the spot: a root that drifts away over the clip
 * is held back, unless the clip's steps carry her.
 */
export function prepareClip(
  pack: ClipPack,
  bones: readonly BoneRecord[],
  greeting: boolean,
  fileSpace: Matrix4 | null,
): PreparedClip {
  const columns = new Map(pack.bones.map((name, column) => [name, column]))
  const indices = bones.map(({ name }) => {
    const column = columns.get(name)
    if (column === undefined) throw new Error('Motion does not match this avatar')
    return column
  })
  const frames = pack.frames.map((frame) => readKeyframe(frame, bones.length))
  if (fileSpace) toModelSpace(frames, indices, bones, fileSpace)
  const retargeting: ClipRetargeting = isRecord(pack.retargeting) ? pack.retargeting : {}
  const speed = Number.isFinite(retargeting.forwardSpeed) ? retargeting.forwardSpeed! : 0
  const travels = speed > TRAVEL_SPEED[0]
  const drift = travels || retargeting.stationaryRoot ? null : removeDrift(frames, indices, bones)
  const bounds = readBounds(pack.bounds, drift)
  const gesture = greeting ? readGesture(pack) : null
  return {
    id: pack.id,
    frames,
    indices,
    fps: pack.fps,
    loop: Boolean(pack.loop),
    bounds: gesture ? null : bounds,
    gesture,
    loopBlendSeconds: within(retargeting.loopBlendSeconds, [0, LOOP_BLEND])
      ? retargeting.loopBlendSeconds
      : LOOP_BLEND,
    animatesFingers: animatesFingers(frames, pack.bones),
    forwardSpeed: travels && speed < TRAVEL_SPEED[1] ? speed : 0,
    palm: null,
    upright: null,
    cache: new PoseCache(),
    rawCache: new PoseCache(),
  }
}

/** Whether a bone is one of a hand's fingers, by its name. */
export function isFinger(name: string): boolean {
  return /index|middle|ring|pinky|thumb/i.test(name) && !/toe/i.test(name)
}

function readKeyframe(frame: Keyframe, bones: number): Float32Array {
  const valid =
    (Array.isArray(frame) || frame instanceof Float32Array) &&
    frame.length === bones * 12 &&
    areCoordinates(frame)
  if (!valid) throw new Error('Invalid motion transform')
  return frame instanceof Float32Array ? frame : Float32Array.from(frame)
}

/** Brings keyframes from the space of her file's topmost bones into the model's: metres, y up. */
function toModelSpace(
  frames: readonly Float32Array[],
  indices: readonly number[],
  bones: readonly BoneRecord[],
  fileSpace: Matrix4,
): void {
  const unit = unitOf(fileSpace)
  const metres = new Matrix4().makeScale(1 / unit, 1 / unit, 1 / unit)
  const own = new Matrix4()
  for (const [i, { node }] of bones.entries()) {
    const standsAlone = isTop(node)
    const at = 12 * indices[i]
    for (const frame of frames) {
      if (standsAlone) {
        own.fromArray([...frame.subarray(at, at + 12), 0, 0, 0, 1]).transpose()
        own.premultiply(fileSpace).multiply(metres).transpose()
        frame.set(own.elements.slice(0, 12), at)
      } else for (const place of [3, 7, 11]) frame[at + place] *= unit
    }
  }
}

/** A clip has hundreds of thousands of numbers, and `every` takes eight times as long over a typed array. */
function areCoordinates(values: ArrayLike<unknown>): boolean {
  for (let i = 0; i < values.length; i++) if (!isCoordinate(values[i])) return false
  return true
}

/**
 * Takes out how far the body ends from where it began, bit by bit over the clip. Gives the drift
 * in the model's space (metres), or null when there was none. Height stays: she may jump and crouch.
 */
function removeDrift(
  frames: readonly Float32Array[],
  indices: readonly number[],
  bones: readonly BoneRecord[],
): Vector3 | null {
  const outermost = outermostBones(bones)
  const named = bones.findIndex(({ name }) => /^root/i.test(name))
  if (named < 0) return null
  const anchor = outermost[named]
  const first = translation(frames[0], indices[anchor])
  const drift = translation(frames.at(-1)!, indices[anchor]).sub(first)
  drift.applyMatrix3(new Matrix3().setFromMatrix4(parentSpace(bones[anchor]))).setY(0)
  if (drift.length() <= DRIFT) return null

  const roots = new Set(outermost)
  for (const root of roots) {
    const toRoot = new Matrix3().setFromMatrix4(parentSpace(bones[root])).invert()
    const own = drift.clone().applyMatrix3(toRoot)
    const at = indices[root] * 12
    frames.forEach((frame, k) => {
      const share = k / (frames.length - 1)
      frame[at + 3] -= own.x * share
      frame[at + 7] -= own.y * share
      frame[at + 11] -= own.z * share
    })
  }
  return drift
}

/** For each bone, the highest of its ancestors that is a bone of the list, or itself. */
function outermostBones(bones: readonly BoneRecord[]): number[] {
  const places = new Map<Object3D, number>(bones.map(({ node }, i) => [node, i]))
  return bones.map(({ node }, i) => {
    let outermost = i
    node.traverseAncestors((ancestor) => {
      outermost = places.get(ancestor) ?? outermost
    })
    return outermost
  })
}

function translation(frame: Float32Array, column: number): Vector3 {
  const at = column * 12
  return new Vector3(frame[at + 3], frame[at + 7], frame[at + 11])
}

/** The clip's bounds, widened by where it lay before its drift was taken out. */
function readBounds(bounds: unknown, drift: Vector3 | null): [min: Corner, max: Corner] | null {
  if (bounds === undefined) return null
  if (!isBox(bounds)) throw new Error('Invalid motion bounds')
  const [min, max] = bounds
  const back = drift ? drift.toArray() : [0, 0, 0]
  const widened = (corner: Corner, pick: (...values: number[]) => number): Corner => [
    pick(corner[0], corner[0] - back[0]),
    pick(corner[1], corner[1] - back[1]),
    pick(corner[2], corner[2] - back[2]),
  ]
  return [widened(min, Math.min), widened(max, Math.max)]
}

function isBox(value: unknown): value is [min: Corner, max: Corner] {
  if (!Array.isArray(value) || value.length !== 2) return false
  const [min, max] = value
  const isCorner = (corner: unknown) =>
    Array.isArray(corner) && corner.length === 3 && corner.every(isCoordinate)
  return isCorner(min) && isCorner(max) && min.every((least: number, axis: number) => least <= max[axis])
}

function readGesture({ gesture, bones }: ClipPack): ClipGesture {
  const valid =
    isRecord(gesture) &&
    gesture.version === 1 &&
    (gesture.side === 'l' || gesture.side === 'r') &&
    bones.includes(gesture.anchor) &&
    within(gesture.blendIn, LIMITS.gestureBlend) &&
    within(gesture.blendOut, LIMITS.gestureBlend)
  if (!valid) throw new Error('Invalid portrait gesture')
  return { ...gesture }
}

function animatesFingers(frames: readonly Float32Array[], bones: readonly string[]): boolean {
  const [first, ...others] = frames
  return bones.some((name, column) => {
    if (!isFinger(name)) return false
    const at = column * 12
    return others.some((frame) => {
      for (let k = at; k < at + 12; k++) {
        if (Math.abs(frame[k] - first[k]) > FINGER_CHANGE) return true
      }
      return false
    })
  })
}

/** False for anything but a finite number. */
function within(value: unknown, [least, greatest]: readonly number[]): value is number {
  return typeof value === 'number' && value >= least && value <= greatest
}

function isCoordinate(value: unknown): boolean {
  return typeof value === 'number' && Math.abs(value) < LIMITS.value
}
