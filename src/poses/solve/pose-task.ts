import { SIDES } from '../../skeleton/sides'
import { ANGLES, type BodyAngles, type JointAngles, type SideAngles, zeroAngles } from '../body/joint-angles'
import type { BodyVolumes } from '../body/pose-collide'
import { clampToROM, type RangeMove, relaxedAngles } from '../body/pose-rom'
import { allContacts, findTouches, type GroundTouch, type Touch } from './pose-contacts'
import { type Clavicles, PARAMS, type Parameter, toVector } from './pose-parameters'
import type { PoseSpec } from './pose-spec'
import { slackOf } from './resting-pairs'

/** Everything that solving one pose on one body needs and that stays the same while it is solved. */
export interface PoseTask {
  /** How far the spec asked joints past what a person can do. */
  readonly asked: readonly RangeMove[]
  /** The pose as asked, within the ranges, in the solver's numbers. */
  readonly prior: Float64Array
  readonly bodyPrior: Readonly<BodyAngles>
  readonly clavicles: Clavicles
  /** How firmly each number is held to what was asked. */
  readonly weights: Float64Array
  readonly touches: readonly Touch[]
  readonly onGround: readonly GroundTouch[]
  /** How much deeper than at rest each pair of the volumes may lie in each other (metres). */
  readonly slack: Float64Array
  /** The floor's height along her up axis (metres). */
  readonly floor: number
  /** How far she is off the floor (metres), or null when she isn't in the air. */
  readonly airborne: number | null
  /** Her weight must lie over what bears her. */
  readonly balance: boolean
}

/** How high the middle of her knees is on a chair, by their height when she stands. */
const KNEES_ON_CHAIR = 1.02

/** Kneeling on the shins, the feet are pointed (degrees). */
const POINTED = -40

/** How firmly an angle is held to the one asked for, and to the relaxed one when none was asked for. */
const HOLD = {
  root: 0.02,
  turn: { asked: 3, free: 1.5 },
  lean: { asked: 3, free: 2.2 },
  tilt: { asked: 3, free: 2.2 },
  spine: { asked: 2, free: 2 },
  neck: { asked: 2, free: 1 },
  leg: { asked: 1.8, free: 0.45 },
  other: { asked: 1.1, free: 0.45 },
}
/** Sitting, crouching and kneeling, she leans as her balance needs. */
const SEATED_LEAN = 1.1
/** Sitting, she hardly tilts by more than asked: her crossed legs would tip her onto one hip, with a knee in the air. */
const SEATED_TILT = 12
/** Squatting, and on her heels, she sits as deep as her knees are told to fold: her weight folds them past what is comfortable. */
const LADEN_KNEE = 9

/** What a spec asks of a body. `scale` is her height over 1.7 m. Throws for contacts that make no sense. */
export function setup(spec: PoseSpec, volumes: BodyVolumes, scale: number): PoseTask {
  const { body } = volumes
  const support = spec.support ?? 'stand'
  const { angles, moved } = clampToROM(askedAngles(spec))
  const { floor } = body
  const seat = support === 'sit_chair' ? chairHeight(volumes) : floor
  const touches = findTouches(allContacts(spec), { volumes, scale, floor, seat })
  const onGround = touches.filter((touch) => touch.kind === 'ground')
  const air = support === 'air'
  const held = air || support.startsWith('lie_') || touches.some(({ contact }) => contact.on === 'wall')
  return {
    asked: moved,
    prior: toVector(angles, scale),
    bodyPrior: angles.body,
    clavicles: { l: askedClavicle(spec, 'l'), r: askedClavicle(spec, 'r') },
    weights: Float64Array.from(PARAMS, (parameter) => weightOf(parameter, spec, isSeated(support))),
    touches,
    onGround,
    slack: slackOf(volumes, touches, scale),
    floor,
    airborne: air ? (spec.airborne ?? 0) * scale : null,
    balance: !held && onGround.length > 0,
  }
}

/** A seat on which her thighs lie level: as much below her knees as they are thick. */
function chairHeight({ body, capsules }: BodyVolumes): number {
  const { rest, U, floor } = body
  const knees = (rest.l.knee.dot(U) + rest.r.knee.dot(U)) / 2
  const thigh = capsules.find(({ seg }) => seg === 'thigh.l')?.r ?? 0
  return floor + (knees - floor) * KNEES_ON_CHAIR - thigh
}

/** The relaxed stance with the spec's angles laid over it. */
function askedAngles({ angles = {}, support, feet }: PoseSpec): JointAngles {
  const asked = relaxedAngles(zeroAngles)
  for (const part of ['body', 'spine', 'neck'] as const) overlay(asked[part], angles[part], ANGLES[part])
  for (const side of SIDES) {
    for (const joint of JOINTS) overlay(asked[side][joint], angles[side]?.[joint], ANGLES.side[joint])
    const pointed = support === 'kneel' && feet?.[side] !== 'toes'
    if (pointed && !isGiven(angles[side]?.ankle, 'dorsi')) asked[side].ankle.dorsi = POINTED
  }
  return asked
}

const JOINTS = Object.keys(ANGLES.side) as (keyof SideAngles)[]

type Given = Readonly<Partial<Record<string, number>>> | undefined

function overlay(joint: object, given: Given, axes: readonly string[]): void {
  for (const axis of axes) if (isGiven(given, axis)) Object.assign(joint, { [axis]: given?.[axis] })
}

/** A kept pose may hold anything: what is no number leaves the joint relaxed. */
const isGiven = (given: Given, axis: string): boolean => Number.isFinite(given?.[axis])

function askedClavicle({ angles }: PoseSpec, side: 'l' | 'r'): SideAngles['clavicle'] {
  const given = angles?.[side]?.clavicle
  return { elev: Number(given?.elev) || 0, prot: Number(given?.prot) || 0 }
}

const isSeated = (support: string): boolean => /^(sit_|crouch|kneel)/.test(support)

function weightOf(
  { part, joint, axis }: Parameter,
  { angles = {}, support }: PoseSpec,
  seated: boolean,
): number {
  if (part === 'root') return HOLD.root
  if (!joint) {
    if (axis === 'tilt' && support?.startsWith('sit_')) return SEATED_TILT
    const hold = part === 'body' ? HOLD[axis as 'turn' | 'lean' | 'tilt'] : HOLD[part as 'spine' | 'neck']
    if (isGiven(angles[part as 'body'], axis)) return hold.asked
    return seated && axis === 'lean' ? SEATED_LEAN : hold.free
  }
  const laden = support === 'crouch' || support === 'kneel'
  if (joint === 'knee' && laden && isGiven(angles[part as 'l']?.knee, axis)) return LADEN_KNEE
  const hold = joint === 'hip' || joint === 'knee' ? HOLD.leg : HOLD.other
  const names = axis === 'u' || axis === 'v' ? ['raise', 'plane'] : [axis]
  return names.some((name) => isGiven(angles[part as 'l']?.[joint], name)) ? hold.asked : hold.free
}
