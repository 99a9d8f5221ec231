import { Euler, Matrix4, Vector3 } from 'three'
import { clamp } from '../../skeleton/easing'
import type { Point } from './clearance-config'
import type { ClothSheet } from './cloth-sheet'
import type { LegJoints } from './leg-carriers'

/** How she held herself as clothes were laid on her: seen from before her, her hips in the middle and the floor at 0. */
export interface DrapedPose {
  /** How high her hip joints are, metres. */
  readonly hips: number
  /** How far her pelvis leans ahead and to her right, degrees. */
  readonly leans: number
  readonly tilts: number
  /** Where her left thigh, her right thigh, her left and her right shin lead. */
  readonly lines: readonly Point[]
}

const RADIANS = Math.PI / 180
/** Places are told in steps of a millimetre from the joint above, which fit a byte. */
const UNIT = 0.001
const FARTHEST = 127

/** What her pelvis does in such a pose to what lies about it at rest. */
export function pelvisIn({ hips, leans, tilts }: DrapedPose, [left, right]: readonly LegJoints[]): Matrix4 {
  const { x, y, z } = new Vector3().addVectors(left[0], right[0]).divideScalar(2)
  return new Matrix4()
    .makeRotationFromEuler(new Euler(leans * RADIANS, 0, tilts * RADIANS, 'ZXY'))
    .setPosition(0, hips, 0)
    .multiply(new Matrix4().makeTranslation(-x, -y, -z))
}

/** Joints of a sheet as text, without its first row, which goes with her pelvis. */
export function packed(joints: Float32Array, { columns, rest }: ClothSheet, pelvis: Matrix4): string {
  const row = 4 * columns
  const steps = new Int8Array(3 * (joints.length / 4 - columns))
  const above = firstRow(rest, row, pelvis)
  for (let at = row, i = 0; at < joints.length; at += 4)
    for (let k = 0; k < 3; k++) {
      const place = (at + k) % row
      const step = clamp(Math.round((joints[at + k] - above[place]) / UNIT), -FARTHEST, FARTHEST)
      above[place] += step * UNIT
      steps[i++] = step
    }
  return btoa(String.fromCharCode(...new Uint8Array(steps.buffer)))
}

/** Writes them back. */
export function unpacked(text: string, { columns, rest }: ClothSheet, pelvis: Matrix4): Float32Array {
  const row = 4 * columns
  const letters = atob(text)
  const joints = new Float32Array(rest.length)
  joints.set(firstRow(rest, row, pelvis))
  for (let at = row, i = 0; at < joints.length; at += 4)
    for (let k = at; k < at + 3; k++)
      joints[k] = joints[k - row] + ((letters.charCodeAt(i++) << 24) >> 24) * UNIT
  return joints
}

const point = new Vector3()

function firstRow(rest: Float32Array, row: number, pelvis: Matrix4): Float32Array {
  const first = rest.slice(0, row)
  for (let at = 0; at < row; at += 4) point.fromArray(first, at).applyMatrix4(pelvis).toArray(first, at)
  return first
}
