import { Matrix4, Vector3 } from 'three'
import type { HipEnvelope } from '../../renderer/slots'
import { type BoneRecord, type Frame, type Frames, parts } from '../../skeleton/frames'
import { SIDES, type Side } from '../../skeleton/sides'
import { armBones, openingOf } from '../arm-bones'
import { fingerTurns } from '../fingers/resting-hand'
import { PosedBones } from '../posed-bones'
import { swingArm } from '../swing-arm'
import { type ArmBody, ArmSamples, type SampleDensity, type Surroundings } from './arm-samples'
import { isInEnvelope } from './hip-envelope'
import { CARRIER, type RestHull } from './rest-hull'

/** Openings that are tried, degrees from the vertical. */
const OPEN = Object.freeze({ least: 6, most: 30, step: 0.5 })
/** So many openings in a row must be clear: an arm needs room to sway in. */
const IN_A_ROW = 3
/** How often the last step is halved to find where clearance begins. */
const HALVINGS = 6
/** Openings closer than this are the same, degrees. */
const SAME = 1e-4
const DENSITY: SampleDensity = { capsule: 9, forearm: 7, upper: [0.6, 0.8, 1] }

/** What her arms rest against. The same object as long as she wears the same. */
export interface RestConfig extends ArmBody {
  readonly hull: RestHull
  /** What her hands are led round while she moves: there a resting hand would be pushed. */
  readonly envelope?: HipEnvelope | null
}

/** How an arm rests. Its opening in degrees, the clearance in metres beyond the margins. */
export type RestingArm = {
  readonly open: number
  /** False when not even the widest opening is clear: it is taken all the same. */
  readonly cleared: boolean
  readonly clearance: number
  /** The part of the arm that is nearest to her. */
  readonly part: string
}

/** What became of one arm. `was` is how far it was open, degrees. */
export type RestStanceReport = RestingArm & { readonly was: number }

/**
 * A stance with relaxed hands and each arm opened just as far as her hips and her clothes need, turned about its
 * shoulder in her frontal plane. An arm that was held out farther comes in.
 * @param found May know what looking for an opening comes to.
 */
export function restStance(
  bones: readonly BoneRecord[],
  stance: Frames,
  config: RestConfig,
  found: (side: Side, find: () => RestingArm) => RestingArm,
): { readonly frames: Frames; readonly report: Readonly<Partial<Record<Side, RestStanceReport>>> } {
  const frames = relaxHands(bones, stance, config)
  const posed = new PosedBones(bones).read(frames)
  const surroundings = hullIn(posed, config)
  const [around] = surroundings
  const arms = armBones(posed)
  const report: Partial<Record<Side, RestStanceReport>> = {}
  for (const side of SIDES) {
    const own = arms[side].find(({ scope }) => !scope)
    if (!own) continue
    const samples = new ArmSamples(own, arms[side], config, DENSITY)
    samples.read(posed.matrices)
    const resting = found(side, () => {
      const opening = leastOpening(samples, surroundings)
      const { gap, part } = samples.clearance(opening.open, around)
      return { ...opening, clearance: gap, part }
    })
    const { open } = resting
    report[side] = { was: openingOf(own, posed.matrices), ...resting }
    for (const arm of arms[side]) {
      const more = open - openingOf(arm, posed.matrices)
      if (Math.abs(more) > SAME) swingArm(posed, arm, more, frames)
    }
  }
  return { frames, report }
}

function relaxHands(bones: readonly BoneRecord[], stance: Frames, { hands, shape }: RestConfig): Frame[] {
  const turns = new Map(hands.flatMap((hand) => [...fingerTurns(hand, shape)]))
  return bones.map(({ node }, i) => {
    const turn = turns.get(node)
    if (!turn) return stance[i]
    const { p, s, residual } = stance[i]
    return parts(new Matrix4().compose(p, turn, s).multiply(residual))
  })
}

/** The hull and the envelope where a pose has her pelvis. */
function hullIn({ bones, matrices }: PosedBones, { hull, envelope }: RestConfig): Surroundings[] {
  const carrier = bones.findIndex(({ name }) => name === CARRIER)
  const toRest = new Matrix4().copy(matrices[carrier]).invert().premultiply(bones[carrier].world)
  const at = new Vector3()
  const around: Surroundings = {
    distance(x, y, z, cap) {
      at.set(x, y, z).applyMatrix4(toRest)
      return hull.distance(at.x, at.y, at.z, cap)
    },
  }
  if (!envelope) return [around]
  const { envelope: shape, restWorld } = envelope
  const bone = bones.findIndex(({ name }) => name === shape.bone)
  const toLoaded = new Matrix4().copy(matrices[bone]).invert().premultiply(restWorld)
  // The bones alone stay out of it: it has room for the flesh about them.
  const outside: Surroundings = {
    distance: (x, y, z, cap = 0) =>
      isInEnvelope(shape, at.set(x, y, z).applyMatrix4(toLoaded)) ? Number.NEGATIVE_INFINITY : cap,
  }
  return [around, outside]
}

function leastOpening(
  samples: ArmSamples,
  surroundings: readonly Surroundings[],
): Pick<RestingArm, 'open' | 'cleared'> {
  const isClear = (degrees: number) => surroundings.every((around) => samples.isClear(degrees, around))
  const { least, most, step } = OPEN
  const room = (IN_A_ROW - 1) * step
  let clear = 0
  for (let degrees = least; degrees <= most + room; degrees += step) {
    clear = isClear(degrees) ? clear + 1 : 0
    if (clear < IN_A_ROW) continue
    let open = degrees - room
    let shut = Math.max(least, open - step)
    for (let i = 0; i < HALVINGS && open > least; i++) {
      const middle = (shut + open) / 2
      if (isClear(middle)) open = middle
      else shut = middle
    }
    return { open, cleared: true }
  }
  return { open: most, cleared: false }
}
