import { Euler, MathUtils, Quaternion, Vector3 } from 'three'
import type { Values } from './pose'

/** What a part says in a channel, 0 when it says nothing. */
export type Reader = (part: string, channel: string) => number

export const reader =
  (values: Values): Reader =>
  (part, channel) =>
    values.get(`${part}.${channel}`) ?? 0

export const rad = MathUtils.degToRad

/** Degrees: down in front, to her left, up on her left. */
export function turned(pitch: number, turn: number, tilt: number): Quaternion {
  return new Quaternion().setFromEuler(new Euler(rad(pitch), rad(turn), rad(tilt), 'YXZ'))
}

export const turnOf = (value: Reader, part: string): Quaternion =>
  turned(value(part, 'pitch'), value(part, 'turn'), value(part, 'tilt'))

/** Where a part is moved to: centimetres in, metres out. */
export const shiftOf = (value: Reader, part: string): Vector3 =>
  new Vector3(value(part, 'x'), value(part, 'y'), value(part, 'z')).multiplyScalar(0.01)
