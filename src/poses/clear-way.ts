import { SIDES } from '../renderer/rig/sides'
import { blankKinematics } from './body-kinematics'
import { type JointAngles, lerpAngles, lerpSide, swungArm } from './joint-angles'
import type { BodyVolumes } from './pose-collide'

/** How far one arm strays from the straight way in the middle of it (degrees). */
interface ArmDetour {
  readonly forward: number
  readonly out: number
  readonly elbow: number
}

interface Detour {
  readonly l: ArmDetour
  readonly r: ArmDetour
  /** How much earlier the left arm goes than the right; negative when the right one does. */
  readonly lead: number
  /** The same for the legs. */
  readonly legLead: number
  /** How far both legs open (degrees). */
  readonly legs: number
}

const NONE: ArmDetour = Object.freeze({ forward: 0, out: 0, elbow: 0 })
const STRAIGHT: Detour = Object.freeze({ l: NONE, r: NONE, lead: 0, legLead: 0, legs: 0 })

/** What a detour may gain in one step: first with both arms alike, then with one of them. */
const STEPS: readonly Partial<Detour>[] = Object.freeze([
  ...armSteps((arm) => ({ l: arm, r: arm })),
  ...armSteps((arm) => ({ l: arm })),
  ...armSteps((arm) => ({ r: arm })),
  { lead: 0.8 },
  { lead: -0.8 },
  { legLead: 0.8 },
  { legLead: -0.8 },
  { legs: 12 },
])

const SEARCH = Object.freeze({
  /** Places looked at on the way. */
  places: 30,
  rounds: 4,
  /** Parts that graze each other by less than this are left alone (metres). */
  clear: 0.01,
  /** A step must save this much, summed over the places (metres). */
  gain: 0.005,
})

/** A way through joint angles, and how much longer it is than the straight one (degrees of one joint). */
export interface ClearWay {
  readonly longer: number
  /** The pose at an eased part of the way, 0 to 1. */
  readonly at: (e: number) => JointAngles
}

/**
 * The way from one pose to another on which no part of her goes through another, or the least. Most ways are
 * straight. Elsewhere an arm goes round, or the arms go one after the other, as a person folds them. What lies
 * in each other at either end may do so all along.
 */
export function clearWay(volumes: BodyVolumes, from: JointAngles, to: JointAngles): ClearWay {
  const collide = collider(volumes, from, to)
  let best = { detour: STRAIGHT, ...collide(STRAIGHT) }
  for (let round = 0; round < SEARCH.rounds && best.worst > SEARCH.clear; round++) {
    const start = best
    for (const step of STEPS) {
      const detour = further(start.detour, step)
      const found = collide(detour, best.sum - SEARCH.gain)
      if (found.sum < best.sum - SEARCH.gain) best = { detour, ...found }
      if (best.worst <= SEARCH.clear) break
    }
    if (best === start) break
  }
  const { detour } = best
  const strays = [detour.l, detour.r].flatMap(({ forward, out, elbow }) => [forward, out, elbow])
  return {
    longer: Math.max(...strays.map(Math.abs)),
    at: (e) => angleAt(from, to, e, detour),
  }
}

function armSteps(of: (arm: ArmDetour) => Partial<Detour>): Partial<Detour>[] {
  return [
    { ...NONE, out: 30 },
    { ...NONE, forward: 25 },
    { ...NONE, elbow: -30 },
    { ...NONE, forward: 25, out: 25 },
    { ...NONE, elbow: 30 },
    { ...NONE, forward: -25 },
  ].map(of)
}

function further({ l, r, lead, legLead, legs }: Detour, step: Partial<Detour>): Detour {
  const sum = (a: ArmDetour, b = NONE) => ({
    forward: a.forward + b.forward,
    out: a.out + b.out,
    elbow: a.elbow + b.elbow,
  })
  return {
    l: sum(l, step.l),
    r: sum(r, step.r),
    lead: lead + (step.lead ?? 0),
    legLead: legLead + (step.legLead ?? 0),
    legs: legs + (step.legs ?? 0),
  }
}

/** Tells how deep her parts go into each other on a way (metres): at the worst place, and in all. */
function collider(volumes: BodyVolumes, from: JointAngles, to: JointAngles) {
  const { body } = volumes
  const pose = blankKinematics(body.segments)
  const capsules = volumes.pose(pose)
  const inside = (angles: JointAngles) => volumes.penetrations(volumes.pose(body.fk(angles, pose), capsules))
  const ends = new Map<string, number>()
  for (const { a, b, depth } of [...inside(from), ...inside(to)]) {
    const pair = `${a} ${b}`
    ends.set(pair, Math.max(depth, ends.get(pair) ?? 0))
  }
  // A way that is worse than one already known needn't be followed to its end.
  return (detour: Detour, most = Number.POSITIVE_INFINITY) => {
    let worst = 0
    let sum = 0
    for (let i = 1; i < SEARCH.places && sum <= most; i++) {
      for (const { a, b, depth } of inside(angleAt(from, to, i / SEARCH.places, detour))) {
        const more = Math.max(0, depth - (ends.get(`${a} ${b}`) ?? 0))
        worst = Math.max(worst, more)
        sum += more
      }
    }
    return { worst, sum }
  }
}

function angleAt(from: JointAngles, to: JointAngles, e: number, detour: Detour): JointAngles {
  const angles = lerpAngles(from, to, e)
  if (detour === STRAIGHT) return angles
  const stray = 4 * e * (1 - e)
  for (const side of SIDES) {
    const sign = side === 'l' ? 1 : -1
    const arm = lerpSide(from[side], to[side], paced(e, sign * detour.lead))
    const leg = lerpSide(from[side], to[side], paced(e, sign * detour.legLead))
    const { forward, out, elbow } = detour[side]
    angles[side] = {
      ...leg,
      hip: { ...leg.hip, abd: leg.hip.abd + detour.legs * stray },
      clavicle: arm.clavicle,
      shoulder: swungArm(arm.shoulder, forward * stray, out * stray),
      elbow: { flex: Math.max(0, arm.elbow.flex + elbow * stray) },
      wrist: arm.wrist,
    }
  }
  return angles
}

/** Starts and arrives together with the rest, but is ahead of it in between, or behind for a negative lead. */
function paced(e: number, lead: number): number {
  return lead < 0 ? e ** (1 - lead) : 1 - (1 - e) ** (1 + lead)
}
