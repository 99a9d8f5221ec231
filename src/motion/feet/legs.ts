import { Matrix4, Quaternion, Vector3 } from 'three'
import { wrapAngle } from '../../options/angles'
import { type Frame, type Frames, movedBy, parts } from '../../options/frames'
import type { Side } from '../../renderer/rig/sides'
import type { TorsoRig } from '../torso-rig'
import type { FootState } from './foot-state'
import type { Footing } from './footing'
import { forwardOf, kneeSide, type LegLengths, solveLeg } from './leg-solver'
import { lengthsOf } from './measures'

/** Frames moved up (metres): only bones that hang from no other change. */
export function lift({ rig }: Footing, frames: Frames, dy: number): Frames {
  return frames.map((frame, i) => (rig.par[i] < 0 ? raised(frame, dy) : frame))
}

const rise = new Vector3()

/** A frame that hangs from no other bone, moved up (metres). */
export function raised(frame: Frame, dy: number): Frame {
  return movedBy(frame, rise.set(0, dy, 0))
}

/** Moves world matrices up, metres. In place. */
export function raiseWorld(world: readonly Matrix4[], dy: number): void {
  for (const { elements } of world) elements[13] += dy
}

const target = new Vector3()

/**
 * The source's frames with her pelvis lowered (metres) and the legs of these sides solved to where
 * their feet are drawn. `world` holds the source's matrices and is changed with them.
 */
export function poseLegs(
  footing: Footing,
  source: Frames,
  world: readonly Matrix4[],
  sides: readonly Side[],
  low: number,
): Frames {
  const forward = forwardOf(world, footing.legs)
  const frames = low ? lift(footing, source, -low) : source
  if (low) raiseWorld(world, -low)
  const old = new Map<number, Matrix4>()
  for (const side of sides) {
    const foot = footing.feet[side]
    const { thigh, shin, foot: sole } = foot.leg
    for (const i of [...thigh, ...shin, ...sole]) old.set(i, world[i].clone())
    const { x, y, z, yaw } = foot.drawn!
    const pole = kneePole(world, foot, forward)
    const turn = wrapAngle(yaw - foot.src.yaw)
    solveLeg(world, foot.leg, target.set(x, y, z), pole, turn, legLengths(footing, foot, world))
  }
  return framesFrom(footing.rig, frames, world, old)
}

const arc = new Quaternion()
const before = new Vector3()
const after = new Vector3()

/**
 * Where a drawn leg's knee points: as in the source, turned with the line from hip to ankle. Unturned, the
 * knee would flip over where a raised foot comes before it.
 */
function kneePole(world: readonly Matrix4[], { leg, drawn }: FootState, forward: Vector3): Vector3 {
  const side = kneeSide(world, leg)
  if (!side) return forward
  const { x, y, z } = drawn!
  after.setFromMatrixPosition(world[leg.thigh[0]])
  before.setFromMatrixPosition(world[leg.foot[0]]).sub(after).normalize()
  after.subVectors(target.set(x, y, z), after).normalize()
  return side.applyQuaternion(arc.setFromUnitVectors(before, after))
}

const inverse = new Matrix4()

/**
 * Frames for a body of which some bones were moved; `before` holds the matrices they had. The others
 * keep their frames and follow their parents. In place in `world`.
 */
export function framesFrom(
  { par, order, mirror }: TorsoRig,
  frames: Frames,
  world: readonly Matrix4[],
  before: ReadonlyMap<number, Matrix4>,
): Frames {
  const changed = new Set(before.keys())
  for (const [i, old] of before) {
    // Armour over her leg moves exactly as the leg does.
    for (const copy of mirror.get(i) ?? []) {
      world[copy].premultiply(inverse.copy(old).invert()).premultiply(world[i])
      changed.add(copy)
    }
  }
  const posed = [...frames]
  for (const i of order) {
    const parent = world[par[i]]
    if (changed.has(i)) posed[i] = parts(parent ? inverse.copy(parent).invert().multiply(world[i]) : world[i])
    else if (parent) world[i].multiplyMatrices(parent, frames[i].m)
  }
  return posed
}

/** Natural's legs, or the source's own once it has got this foot back. */
function legLengths(
  { natural, release }: Footing,
  { side, leg, hold }: FootState,
  world: readonly Matrix4[],
): LegLengths {
  const [thigh, shin] = natural.legs[side]
  if (!release || hold.mode !== 'carried') return natural.legs[side]
  const own = lengthsOf(world, leg)
  return [thigh + (own[0] - thigh) * hold.settled, shin + (own[1] - shin) * hold.settled]
}
