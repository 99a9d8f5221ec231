import { SIDES, type Side } from '../../skeleton/sides'
import { ANGLES, DEG, type JointAngles, type SideAngles } from '../body/joint-angles'

/** One number that the solver may change. */
export interface Parameter {
  readonly part: 'root' | 'body' | 'spine' | 'neck' | Side
  readonly joint?: keyof SideAngles
  readonly axis: string
}

/** The collarbones are not solved for: they follow the arms, on top of what was asked of them. */
export type Clavicles = Readonly<Record<Side, Readonly<SideAngles['clavicle']>>>

/** An arm's first two numbers: how far it is raised forwards, and out to her side. */
const SWING = ['u', 'v']

/**
 * What the numbers of a pose are. Angles are radians and the root is metres of a 1.7 m body. A shoulder
 * is a direction in place of raise and plane, because a hanging arm has no plane.
 */
export const PARAMS: readonly Parameter[] = Object.freeze([
  ...['x', 'y', 'z'].map((axis) => ({ part: 'root', axis }) as const),
  ...(['body', 'spine', 'neck'] as const).flatMap((part) => ANGLES[part].map((axis) => ({ part, axis }))),
  ...SIDES.flatMap((part) =>
    (Object.keys(ANGLES.side) as (keyof SideAngles)[])
      .filter((joint) => joint !== 'clavicle')
      .flatMap((joint) => {
        const axes = joint === 'shoulder' ? [...SWING, 'rot'] : ANGLES.side[joint]
        return axes.map((axis) => ({ part, joint, axis }))
      }),
  ),
])

/** Where each side's numbers begin. */
const FIRST_OF_SIDE = { l: 12, r: 26 }

/** How much of an arm's raise the collarbone takes on, from where on, and at most (degrees). */
const GIRDLE = { from: 30, share: 0.22, most: 28 }
const HIGHEST_CLAVICLE = 35

/** The numbers of a pose. `scale` is her height over 1.7 m. */
export function toVector(angles: JointAngles, scale: number): Float64Array {
  const { root, body, spine, neck } = angles
  const vector = new Float64Array(PARAMS.length)
  vector.set(root.map((offset) => offset / scale))
  vector.set(
    [
      body.turn,
      body.lean,
      body.tilt,
      spine.flex,
      spine.twist,
      spine.lat,
      neck.flex,
      neck.twist,
      neck.lat,
    ].map((angle) => angle * DEG),
    3,
  )
  for (const side of SIDES) {
    const { shoulder, elbow, wrist, hip, knee, ankle } = angles[side]
    const { raise, plane, rot } = shoulder
    vector.set(
      [
        raise * Math.cos(plane * DEG),
        raise * Math.sin(plane * DEG),
        rot,
        elbow.flex,
        wrist.pron,
        wrist.flex,
        wrist.dev,
        hip.flex,
        hip.abd,
        hip.rot,
        knee.flex,
        ankle.abd,
        ankle.dorsi,
        ankle.inv,
      ].map((angle) => angle * DEG),
      FIRST_OF_SIDE[side],
    )
  }
  return vector
}

/** The pose that the numbers stand for, written into `out`. */
export function toAngles(
  x: Float64Array,
  clavicles: Clavicles,
  scale: number,
  out: JointAngles,
): JointAngles {
  const { root, body, spine, neck } = out
  root[0] = x[0] * scale
  root[1] = x[1] * scale
  root[2] = x[2] * scale
  body.turn = x[3] / DEG
  body.lean = x[4] / DEG
  body.tilt = x[5] / DEG
  spine.flex = x[6] / DEG
  spine.twist = x[7] / DEG
  spine.lat = x[8] / DEG
  neck.flex = x[9] / DEG
  neck.twist = x[10] / DEG
  neck.lat = x[11] / DEG
  sideAngles(x, FIRST_OF_SIDE.l, clavicles.l, out.l)
  sideAngles(x, FIRST_OF_SIDE.r, clavicles.r, out.r)
  return out
}

function sideAngles(x: Float64Array, at: number, own: SideAngles['clavicle'], out: SideAngles): void {
  const { clavicle, shoulder, elbow, wrist, hip, knee, ankle } = out
  const forward = x[at]
  const aside = x[at + 1]
  const raise = Math.sqrt(forward * forward + aside * aside)
  shoulder.raise = raise / DEG
  shoulder.plane = raise > 1e-9 ? Math.atan2(aside, forward) / DEG : 90
  shoulder.rot = x[at + 2] / DEG
  clavicle.elev = Math.min(HIGHEST_CLAVICLE, own.elev + girdle(shoulder.raise))
  clavicle.prot = own.prot
  elbow.flex = x[at + 3] / DEG
  wrist.pron = x[at + 4] / DEG
  wrist.flex = x[at + 5] / DEG
  wrist.dev = x[at + 6] / DEG
  hip.flex = x[at + 7] / DEG
  hip.abd = x[at + 8] / DEG
  hip.rot = x[at + 9] / DEG
  knee.flex = x[at + 10] / DEG
  ankle.abd = x[at + 11] / DEG
  ankle.dorsi = x[at + 12] / DEG
  ankle.inv = x[at + 13] / DEG
}

/** How far the collarbone rises with an arm raised so far (degrees). */
const girdle = (raise: number): number =>
  Math.min(GIRDLE.most, Math.max(0, (raise - GIRDLE.from) * GIRDLE.share))
