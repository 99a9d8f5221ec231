import type { AngleRange } from '../../skeleton/angles'
import { clamp } from '../../skeleton/easing'
import { SIDES } from '../../skeleton/sides'
import { cloneAngles, type JointAngles, type SideAngles } from './joint-angles'

/** How far a joint was moved to bring it into its range. */
export interface RangeMove {
  /** The axis in words, such as "left elbow". */
  readonly joint: string
  /** Degrees. */
  readonly by: number
}

/** What human joints do, in degrees. */
export const ROM = Object.freeze({
  spine: { flex: [-25, 80], twist: [-45, 45], lat: [-35, 35] },
  neck: { flex: [-45, 45], twist: [-70, 70], lat: [-40, 40] },
  clavicle: { elev: [-5, 35], prot: [-20, 25] },
  shoulder: { rot: [-70, 90] },
  elbow: { flex: [0, 150] },
  wrist: { pron: [-80, 80], flex: [-70, 80], dev: [-30, 20] },
  /** Flexion and abduction also hang together: see `hipFlex` and `hipAbd`. */
  hip: { flex: [-30, 120], abd: [-30, 45], rot: [-45, 45] },
  knee: { flex: [0, 150] },
  ankle: { dorsi: [-65, 30], inv: [-15, 35], abd: [-20, 20] },
}) satisfies Readonly<Record<string, Readonly<Record<string, AngleRange>>>>

/** How far a ball joint rises in each plane (both degrees), straight lines between the points. */
export const CONE = Object.freeze({
  shoulder: [
    [-180, 60],
    [-135, 45],
    [-90, 40],
    [-60, 110],
    [-30, 165],
    [0, 180],
    [90, 180],
    [135, 120],
    [180, 60],
  ],
}) satisfies Readonly<Record<string, readonly (readonly [plane: number, raise: number])[]>>

/** Moves below this are rounding (degrees). */
const LISTED = 0.01

/** The most a ball joint can be raised in a plane. */
export function maxRaise(joint: keyof typeof CONE, plane: number): number {
  const points = CONE[joint]
  const at = wrapPlane(plane)
  const next = Math.max(
    1,
    points.findIndex(([to]) => at <= to),
  )
  const [from, low] = points[next - 1]
  const [to, high] = points[next]
  return low + ((high - low) * (at - from)) / (to - from)
}

/** A bent knee slackens the muscles behind the thigh, and the hip then folds further. */
export function hipFlex(knee: number): AngleRange {
  return [ROM.hip.flex[0], 90 + 30 * clamp(knee / 60, 0, 1)]
}

/** A folded hip opens further to the side than a straight one. */
export function hipAbd(flex: number): AngleRange {
  return [ROM.hip.abd[0], 45 + 20 * clamp(flex / 90, 0, 1)]
}

/**
 * The nearest pose that a person can take, and what had to move for it. The body's own turn
 * and its place have no range.
 */
export function clampToROM(asked: JointAngles): { angles: JointAngles; moved: RangeMove[] } {
  const angles = cloneAngles(asked)
  const moved: RangeMove[] = []
  const hold: Hold = (joint, axis, [lower, upper], label) => {
    const wanted = Number(joint[axis]) || 0
    const value = clamp(wanted, lower, upper)
    joint[axis] = value
    const by = Math.abs(value - wanted)
    if (by > LISTED) moved.push({ joint: label, by: Number(by.toFixed(2)) })
  }
  for (const axis of ['flex', 'twist', 'lat'] as const) {
    hold(angles.spine, axis, ROM.spine[axis], `spine ${axis}`)
    hold(angles.neck, axis, ROM.neck[axis], `neck ${axis}`)
  }
  for (const side of SIDES) holdSide(angles[side], side === 'l' ? 'left' : 'right', hold)
  return { angles, moved }
}

/** What of a pose lies outside the human ranges by more than `tolerance` degrees. */
export function romViolations(angles: JointAngles, tolerance = 0.5): RangeMove[] {
  return clampToROM(angles).moved.filter(({ by }) => by > tolerance)
}

/** How she stands when nothing is asked of her, laid over the angles of `zero`. */
export function relaxedAngles(zero: () => JointAngles): JointAngles {
  const angles = zero()
  for (const side of SIDES) {
    const { shoulder, elbow, wrist, hip, ankle } = angles[side]
    Object.assign(shoulder, { raise: 9, plane: 75, rot: 5 })
    elbow.flex = 14
    wrist.flex = 6
    Object.assign(hip, { flex: 0, abd: 3, rot: 6 })
    ankle.abd = 4
  }
  return angles
}

type Hold = <Axis extends string>(
  joint: Record<Axis, number>,
  axis: Axis,
  range: AngleRange,
  label: string,
) => void

function holdSide(
  { clavicle, shoulder, elbow, wrist, hip, knee, ankle }: SideAngles,
  name: string,
  hold: Hold,
): void {
  for (const axis of ['elev', 'prot'] as const)
    hold(clavicle, axis, ROM.clavicle[axis], `${name} clavicle ${axis}`)
  hold(elbow, 'flex', ROM.elbow.flex, `${name} elbow`)
  hold(knee, 'flex', ROM.knee.flex, `${name} knee`)
  for (const axis of ['pron', 'flex', 'dev'] as const)
    hold(wrist, axis, ROM.wrist[axis], `${name} wrist ${axis}`)
  for (const axis of ['dorsi', 'inv', 'abd'] as const)
    hold(ankle, axis, ROM.ankle[axis], `${name} ankle ${axis}`)
  hold(shoulder, 'rot', ROM.shoulder.rot, `${name} shoulder rotation`)
  pointUpwards(shoulder)
  hold(shoulder, 'raise', [0, maxRaise('shoulder', shoulder.plane)], `${name} shoulder elevation`)
  hold(hip, 'rot', ROM.hip.rot, `${name} hip rotation`)
  hold(hip, 'flex', hipFlex(knee.flex), `${name} hip flexion`)
  hold(hip, 'abd', hipAbd(hip.flex), `${name} hip abduction`)
}

/** Writes an arm lowered in one plane as the same arm raised in the opposite one. */
function pointUpwards(shoulder: SideAngles['shoulder']): void {
  shoulder.plane = wrapPlane(Number(shoulder.plane) || 0)
  if (!(shoulder.raise < 0)) return
  shoulder.raise = -shoulder.raise
  shoulder.plane = wrapPlane(shoulder.plane + 180)
}

/** The same direction within -180 (left out) to 180. */
function wrapPlane(plane: number): number {
  const wrapped = ((((plane + 180) % 360) + 360) % 360) - 180
  return wrapped === -180 ? 180 : wrapped
}
