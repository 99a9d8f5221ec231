import { MathUtils, type Matrix4, Vector3 } from 'three'
import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import { FINGERS } from '../fingers/hand-shapes'

/** Where a pose has her bones, by name, in the model's space (metres). */
export type BoneTable = ReadonlyMap<string, Matrix4>

/** Her head as a ball: its centre in the head bone's space, and its radius (metres). */
export interface HeadBall {
  readonly offset: Vector3
  readonly radius: number
}

/** The head of the figure that all sizes here are given for, metres. A larger or smaller one scales them. */
export const HEAD_RADIUS = 0.135
/** How far hands and arms keep off her body, and off each other, metres. */
const MARGIN = Object.freeze({ body: 0.006, hands: 0.004 })
/** What lies in its margin by less than this touches nothing, metres. */
const TOUCH = 1e-6
/** Skin about the bones of arm and hand, metres. */
const SKIN = Object.freeze({
  wrist: 0.021,
  palm: 0.018,
  finger: 0.01,
  forearm: [0.03, 0.022] as const,
  upper: 0.031,
})
/** From the last joint to the fingertip, metres. */
const TIP = 0.016
/** The finer steps along an arm. The upper half of an upper arm lies in her chest. */
const EIGHTHS = Object.freeze({ forearm: [0, 1, 2, 3, 4, 5, 6, 7, 8], upper: [4, 5, 6, 7, 8] })

/** A part of her body: what lies within a radius that runs from one end's to the other's. Metres. */
interface Capsule {
  readonly name: string
  readonly a: Vector3
  readonly b: Vector3
  readonly ra: number
  readonly rb: number
}

interface Sample {
  readonly at: Vector3
  readonly radius: number
  readonly part: string
}

/** What touches what first. */
interface Touch {
  readonly gap: number
  readonly body: string
  readonly part: string
}

/** How much room a pose leaves beyond the margins, metres; negative where parts go into each other. */
export interface Clearance {
  readonly least: number
  readonly legs: number
  readonly hands: number
  readonly sides: Sides<Touch>
}

/**
 * How clear her hands and arms are of her body, and her legs of each other. Her body is a few capsules on its
 * bones: coarse and on the safe side, whatever she wears.
 */
export function clearanceReport(bones: BoneTable, head: HeadBall, margin: number = MARGIN.body): Clearance {
  const scale = head.radius / HEAD_RADIUS
  const body = bodyProxies(bones, head, scale)
  const arms = { l: armSamples(bones, 'l', scale), r: armSamples(bones, 'r', scale) }
  const sides = {
    l: nearest(arms.l, body, margin * scale),
    r: nearest(arms.r, body, margin * scale),
  }
  const hands = between(arms.l, arms.r) - MARGIN.hands * scale
  const legs = betweenLegs(body)
  return { least: Math.min(sides.l.gap, sides.r.gap, hands, legs), legs, hands, sides }
}

/** Throws, in words for the user, for a pose in which parts of her go through each other. */
export function assertClearance(bones: BoneTable, head: HeadBall, margin?: number): void {
  const { least, legs, hands, sides } = clearanceReport(bones, head, margin)
  if (least >= -TOUCH) return
  if (legs < -TOUCH) {
    throw new Error(
      'This stance would intersect the legs. Increase the separation or use a smaller crossing.',
    )
  }
  if (hands < -TOUCH) {
    throw new Error('This pose would overlap the hands or arms. Try wider arm placement.')
  }
  const { part, body } = sides.l.gap < sides.r.gap ? sides.l : sides.r
  throw new Error(
    `This pose would bring the ${part} into the ${body}. Try a resting stance or wider arm placement.`,
  )
}

const placeOf = (bones: BoneTable, name: string): Vector3 | null => {
  const matrix = bones.get(name)
  return matrix ? new Vector3().setFromMatrixPosition(matrix) : null
}

/** Her body less what her rig lacks. */
export function bodyProxies(bones: BoneTable, head: HeadBall, scale: number): Capsule[] {
  const capsules: Capsule[] = []
  const add = (name: string, a: Vector3, b: Vector3, ra: number, rb = ra) =>
    capsules.push({ name, a, b, ra: ra * scale, rb: rb * scale })
  const off = (point: Vector3, y: number, z: number) =>
    point.clone().add(new Vector3(0, y, z).multiplyScalar(scale))
  const skull = bones.get('head.x')
  if (skull) {
    const centre = head.offset.clone().applyMatrix4(skull)
    add('head', centre, centre, HEAD_RADIUS)
  }
  const [root, chest, neck] = ['root.x', 'spine_05.x', 'neck.x'].map((name) => placeOf(bones, name))
  if (root && chest) {
    add('abdomen', off(root, 0.015, 0.015), off(root.clone().lerp(chest, 0.45), 0, 0.01), 0.115)
    add('chest', root.clone().lerp(chest, 0.5), off(chest, 0, 0.028), 0.12, 0.133)
  }
  if (chest && neck) add('neck', chest.clone().lerp(neck, 0.65), neck, 0.047)
  const [left, right] = SIDES.map((side) => placeOf(bones, `c_thigh_twist.${side}`))
  if (left && right) add('hips', left, right, 0.094)
  for (const side of SIDES) {
    const [hip, knee, ankle] = ['c_thigh_twist', 'c_leg_stretch', 'foot'].map((name) =>
      placeOf(bones, `${name}.${side}`),
    )
    if (hip && knee) add(`thigh.${side}`, hip, knee, 0.089, 0.06)
    if (knee && ankle) add(`calf.${side}`, knee, ankle, 0.057, 0.037)
  }
  return capsules
}

/** One arm from the middle of its upper half to its fingertips; nothing without a hand. */
export function armSamples(bones: BoneTable, side: Side, scale: number): Sample[] {
  const samples: Sample[] = []
  const add = (at: Vector3, radius: number, part: string) =>
    samples.push({ at, radius: radius * scale, part })
  const [shoulder, elbow, wrist] = ['c_arm_twist', 'c_forearm_stretch', 'hand'].map((name) =>
    placeOf(bones, `${name}.${side}`),
  )
  if (!wrist) return samples
  add(wrist, SKIN.wrist, 'wrist')
  for (const finger of FINGERS) {
    const chain = fingerChain(bones, side, finger, wrist)
    for (let i = 1; i < chain.length; i++) {
      for (const t of [0.33, 0.67, 1]) {
        add(chain[i - 1].clone().lerp(chain[i], t), i === 1 ? SKIN.palm : SKIN.finger, finger)
      }
    }
  }
  if (!elbow) return samples
  for (const j of EIGHTHS.forearm) {
    add(elbow.clone().lerp(wrist, j / 8), MathUtils.lerp(...SKIN.forearm, j / 8), 'forearm')
  }
  if (!shoulder) return samples
  for (const j of EIGHTHS.upper) add(shoulder.clone().lerp(elbow, j / 8), SKIN.upper, 'upper arm')
  return samples
}

/** From the wrist through a finger's joints to its tip. */
function fingerChain(bones: BoneTable, side: Side, finger: string, wrist: Vector3): Vector3[] {
  const joints = [1, 2, 3].flatMap((joint) => {
    const name = `${finger}${joint}.${side}`
    return placeOf(bones, name) ?? placeOf(bones, `c_${name}`) ?? []
  })
  const last = joints.at(-1)
  if (!last) return []
  const tip = last.clone().sub(joints.at(-2) ?? wrist)
  return [wrist, ...joints, tip.setLength(TIP).add(last)]
}

const along = new Vector3()
const apart = new Vector3()

/** How far a point is from a capsule's surface, metres; negative inside. */
function capsuleDistance({ a, b, ra, rb }: Capsule, point: Vector3): number {
  along.subVectors(b, a)
  apart.subVectors(point, a)
  const t = MathUtils.clamp(apart.dot(along) / Math.max(along.lengthSq(), 1e-9), 0, 1)
  return apart.addScaledVector(along, -t).length() - MathUtils.lerp(ra, rb, t)
}

function nearest(samples: readonly Sample[], body: readonly Capsule[], margin: number): Touch {
  let touch: Touch = { gap: Number.POSITIVE_INFINITY, body: '', part: '' }
  for (const { at, radius, part } of samples) {
    for (const capsule of body) {
      const gap = capsuleDistance(capsule, at) - radius - margin
      if (gap < touch.gap) touch = { gap, body: capsule.name.replace(/\.[lr]$/, ''), part }
    }
  }
  return touch
}

function between(left: readonly Sample[], right: readonly Sample[]): number {
  let least = Number.POSITIVE_INFINITY
  for (const l of left) {
    for (const r of right) least = Math.min(least, l.at.distanceTo(r.at) - l.radius - r.radius)
  }
  return least
}

/** Where her thighs begin, they meet. */
function betweenLegs(body: readonly Capsule[]): number {
  const legs = (side: Side) => body.filter(({ name }) => name === `thigh.${side}` || name === `calf.${side}`)
  const point = new Vector3()
  let least = Number.POSITIVE_INFINITY
  for (const { name, a, b, ra, rb } of legs('l')) {
    for (let i = name === 'thigh.l' ? 2 : 0; i <= 10; i++) {
      point.lerpVectors(a, b, i / 10)
      for (const other of legs('r')) {
        least = Math.min(least, capsuleDistance(other, point) - MathUtils.lerp(ra, rb, i / 10))
      }
    }
  }
  return least
}
