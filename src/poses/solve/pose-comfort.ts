import type { AngleRange } from '../../skeleton/angles'
import { SIDES } from '../../skeleton/sides'
import { type BodyAngles, DEG, type JointAngles, type SideAngles } from '../body/joint-angles'
import { hipAbd, hipFlex, maxRaise, ROM } from '../body/pose-rom'

/** The whole body leans and tilts freely within this of what was asked (degrees). */
const LEAN = 40

/** The last part of every range is uncomfortable, and more so towards its end. */
const COMFORTABLE = 0.75
const DISCOMFORT = 3 // per radian

/** How many values `ranges` visits. */
export const RANGES = 34

/** Visits each angle with the range it is comfortable in the middle of (degrees). */
export function ranges(
  angles: JointAngles,
  asked: Readonly<BodyAngles>,
  visit: (value: number, lower: number, upper: number) => void,
): void {
  const { body, spine, neck } = angles
  visit(body.lean, asked.lean - LEAN, asked.lean + LEAN)
  visit(body.tilt, asked.tilt - LEAN, asked.tilt + LEAN)
  for (const axis of TRUNK_AXES) {
    visit(spine[axis], ROM.spine[axis][0], ROM.spine[axis][1])
    visit(neck[axis], ROM.neck[axis][0], ROM.neck[axis][1])
  }
  for (const side of SIDES) sideRanges(angles[side], visit)
}

const TRUNK_AXES = ['flex', 'twist', 'lat'] as const

function sideRanges(
  { elbow, knee, shoulder, hip, wrist, ankle }: SideAngles,
  visit: (value: number, lower: number, upper: number) => void,
): void {
  const within = (value: number, [lower, upper]: AngleRange) => visit(value, lower, upper)
  within(elbow.flex, ROM.elbow.flex)
  within(knee.flex, ROM.knee.flex)
  within(shoulder.rot, ROM.shoulder.rot)
  within(hip.rot, ROM.hip.rot)
  visit(shoulder.raise, 0, maxRaise('shoulder', shoulder.plane))
  within(hip.flex, hipFlex(knee.flex))
  within(hip.abd, hipAbd(hip.flex))
  within(wrist.pron, ROM.wrist.pron)
  within(wrist.flex, ROM.wrist.flex)
  within(wrist.dev, ROM.wrist.dev)
  within(ankle.dorsi, ROM.ankle.dorsi)
  within(ankle.inv, ROM.ankle.inv)
  within(ankle.abd, ROM.ankle.abd)
}

/**
 * How uncomfortable an angle is: 0 in the middle of its range, rising towards its ends. Not towards 0
 * where a range begins there: a straight knee and a hanging arm are at rest.
 */
export function discomfort(value: number, lower: number, upper: number): number {
  const off = value - (lower + upper) / 2
  const past = (lower === 0 ? off : Math.abs(off)) - (COMFORTABLE * (upper - lower)) / 2
  return past > 0 ? DISCOMFORT * past * DEG : 0
}
