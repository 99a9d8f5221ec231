import { lerp } from '../../skeleton/easing'
import { SIDES, type Side } from '../../skeleton/sides'

export const DEG = Math.PI / 180

/** The whole body about its pelvis: to her left, forwards, towards her left side. */
export interface BodyAngles {
  turn: number
  lean: number
  tilt: number
}

/** Chest on pelvis, or head on chest: forwards, to her left, sideways to her left. */
export interface TrunkAngles {
  flex: number
  twist: number
  lat: number
}

/** One arm and one leg. A positive angle means the same on both sides. */
export interface SideAngles {
  /** The collarbone's outer end: up, forwards. */
  clavicle: { elev: number; prot: number }
  /**
   * How far the arm is raised from hanging; where to (0 forwards, 90 out to her side,
   * 180 backwards, negative across her body); turned outwards about its length.
   */
  shoulder: { raise: number; plane: number; rot: number }
  elbow: { flex: number }
  /** The palm turned from her thigh towards facing back; bent to the palm; bent to the thumb. */
  wrist: { pron: number; flex: number; dev: number }
  /** The thigh forwards; out to her side; turned outwards about its length. */
  hip: { flex: number; abd: number; rot: number }
  knee: { flex: number }
  /** Toes outwards; toes up; sole inwards. */
  ankle: { abd: number; dorsi: number; inv: number }
}

/**
 * A pose as the angles that an anatomist would name, in degrees, the same for every rig.
 * All zero she stands upright, arms down, palms to her thighs. Key order is part of the
 * format: kept poses are compared as text.
 */
export interface JointAngles {
  /** How far the pelvis is from its rest place, in the model's space (metres). */
  root: [x: number, y: number, z: number]
  body: BodyAngles
  spine: TrunkAngles
  neck: TrunkAngles
  l: SideAngles
  r: SideAngles
}

/** Any of the angles of a pose; what is missing is left to whoever reads it. */
export type SomeAngles = {
  readonly [Part in 'body' | 'spine' | 'neck']?: Readonly<Partial<JointAngles[Part]>>
} & { readonly [S in Side]?: { readonly [J in keyof SideAngles]?: Readonly<Partial<SideAngles[J]>> } }

/** The names of all angles. */
export const ANGLES = Object.freeze({
  body: ['turn', 'lean', 'tilt'],
  spine: ['flex', 'twist', 'lat'],
  neck: ['flex', 'twist', 'lat'],
  side: {
    clavicle: ['elev', 'prot'],
    shoulder: ['raise', 'plane', 'rot'],
    elbow: ['flex'],
    wrist: ['pron', 'flex', 'dev'],
    hip: ['flex', 'abd', 'rot'],
    knee: ['flex'],
    ankle: ['abd', 'dorsi', 'inv'],
  },
} as const)

export function zeroAngles(): JointAngles {
  return {
    root: [0, 0, 0],
    body: { turn: 0, lean: 0, tilt: 0 },
    spine: { flex: 0, twist: 0, lat: 0 },
    neck: { flex: 0, twist: 0, lat: 0 },
    l: zeroSide(),
    r: zeroSide(),
  }
}

function zeroSide(): SideAngles {
  return {
    clavicle: { elev: 0, prot: 0 },
    shoulder: { raise: 0, plane: 90, rot: 0 },
    elbow: { flex: 0 },
    wrist: { pron: 0, flex: 0, dev: 0 },
    hip: { flex: 0, abd: 0, rot: 0 },
    knee: { flex: 0 },
    ankle: { abd: 0, dorsi: 0, inv: 0 },
  }
}

export function cloneAngles({ root, body, spine, neck, l, r }: JointAngles): JointAngles {
  return {
    root: [...root],
    body: { ...body },
    spine: { ...spine },
    neck: { ...neck },
    l: cloneSide(l),
    r: cloneSide(r),
  }
}

function cloneSide({ clavicle, shoulder, elbow, wrist, hip, knee, ankle }: SideAngles): SideAngles {
  return {
    clavicle: { ...clavicle },
    shoulder: { ...shoulder },
    elbow: { ...elbow },
    wrist: { ...wrist },
    hip: { ...hip },
    knee: { ...knee },
    ankle: { ...ankle },
  }
}

/**
 * The pose a fraction of the way from one to another, every angle at an even pace. An arm takes
 * the straight way between its two directions: from in front to behind it passes her side, hanging.
 */
export function lerpAngles(a: JointAngles, b: JointAngles, t: number): JointAngles {
  const [x, y, z] = a.root
  return {
    root: [lerp(x, b.root[0], t), lerp(y, b.root[1], t), lerp(z, b.root[2], t)],
    body: lerpJoint(a.body, b.body, t),
    spine: lerpJoint(a.spine, b.spine, t),
    neck: lerpJoint(a.neck, b.neck, t),
    l: lerpSide(a.l, b.l, t),
    r: lerpSide(a.r, b.r, t),
  }
}

/** One side of her a fraction of the way between two poses. */
function lerpSide(a: SideAngles, b: SideAngles, t: number): SideAngles {
  return {
    clavicle: lerpJoint(a.clavicle, b.clavicle, t),
    shoulder: lerpShoulder(a.shoulder, b.shoulder, t),
    elbow: lerpJoint(a.elbow, b.elbow, t),
    wrist: lerpJoint(a.wrist, b.wrist, t),
    hip: lerpJoint(a.hip, b.hip, t),
    knee: lerpJoint(a.knee, b.knee, t),
    ankle: lerpJoint(a.ankle, b.ankle, t),
  }
}

/** An arm a fraction of the straight way between two directions. */
export function lerpShoulder(a: Shoulder, b: Shoulder, t: number): Shoulder {
  const forward = lerp(forwardOf(a), forwardOf(b), t)
  const out = lerp(outOf(a), outOf(b), t)
  return pointed(lerpJoint(a, b, t), forward, out)
}

/** An arm swung further forwards and out to her side (degrees). */
export function swungArm(arm: Shoulder, forward: number, out: number): Shoulder {
  return pointed(arm, forwardOf(arm) + forward, outOf(arm) + out)
}

function pointed(arm: Shoulder, forward: number, out: number): Shoulder {
  const raise = Math.hypot(forward, out)
  // A hanging arm points nowhere, so there the plane stays as it was.
  return { ...arm, raise, plane: raise > 1e-6 ? Math.atan2(out, forward) / DEG : arm.plane }
}

/** The largest change of any angle between two poses (degrees), wherever the two stand. */
export function angleDistance(a: JointAngles, b: JointAngles): number {
  return Math.max(
    change(a.body, b.body),
    change(a.spine, b.spine),
    change(a.neck, b.neck),
    ...SIDES.map((side) => sideDistance(a[side], b[side])),
  )
}

function sideDistance(a: SideAngles, b: SideAngles): number {
  return Math.max(
    Math.hypot(forwardOf(a.shoulder) - forwardOf(b.shoulder), outOf(a.shoulder) - outOf(b.shoulder)),
    Math.abs(a.shoulder.rot - b.shoulder.rot),
    change(a.clavicle, b.clavicle),
    change(a.elbow, b.elbow),
    change(a.wrist, b.wrist),
    change(a.hip, b.hip),
    change(a.knee, b.knee),
    change(a.ankle, b.ankle),
  )
}

type Shoulder = SideAngles['shoulder']
type Joint<Axis extends string> = Readonly<Record<Axis, number>>

/** An arm's direction as a point that far from hanging: its part forwards, and its part out to her side. */
const forwardOf = ({ raise, plane }: Shoulder): number => raise * Math.cos(plane * DEG)
const outOf = ({ raise, plane }: Shoulder): number => raise * Math.sin(plane * DEG)

function lerpJoint<Axis extends string>(a: Joint<Axis>, b: Joint<Axis>, t: number): Record<Axis, number> {
  const mixed: Record<Axis, number> = { ...a }
  for (const axis in mixed) mixed[axis] = lerp(a[axis], b[axis], t)
  return mixed
}

function change<Axis extends string>(a: Joint<Axis>, b: Joint<Axis>): number {
  let most = 0
  for (const axis in a) most = Math.max(most, Math.abs(a[axis] - b[axis]))
  return most
}
