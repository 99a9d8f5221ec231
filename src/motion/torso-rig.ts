import { Matrix4 } from 'three'
import type { BoneGroups, RigBones } from '../renderer/rig/rig'
import { localName, namespaceOf } from '../skeleton/bone-names'
import type { BoneRecord } from '../skeleton/frames'
import { perSide, SIDES, type Side, sideOf } from '../skeleton/sides'

/** A limb of two long bones as indices into the bone list. An arm is one as well: its hand is the foot. */
export interface LimbBones {
  /** Begins with the hip joint. */
  readonly thigh: readonly number[]
  /** Begins with the knee. */
  readonly shin: readonly number[]
  /** Begins with the ankle. */
  readonly foot: readonly number[]
}

/** One leg, each list from the highest joint down. */
export interface LegBones extends LimbBones {
  /** The root of the toes. */
  readonly ball?: number
}

/** Her rig by role, as indices into the bone list. */
export interface TorsoRig {
  /** The nearest ancestor that is in the list, or -1. */
  readonly par: readonly number[]
  /** Every index, parents first. */
  readonly order: readonly number[]
  /** Spine up to the chest, neck and head, lowest first. */
  readonly chain: readonly number[]
  readonly chest: number
  readonly clav: Readonly<Partial<Record<Side, number>>>
  readonly arms: Readonly<Record<Side, ReadonlySet<number>>>
  /** Arms whose shoulder, elbow and wrist are known, fingers with the hand. */
  readonly reaches: readonly LimbBones[]
  /** From a bone that hangs loose beside the chain to the bone of the chain that carries it. */
  readonly anchor: ReadonlyMap<number, number>
  readonly hips?: number
  /** A side is there only with its thigh, shin and foot. */
  readonly legs: Readonly<Partial<Record<Side, LegBones>>>
  /** From a bone of a limb to those of a second rig that bear its name. */
  readonly mirror: ReadonlyMap<number, readonly number[]>
}

/** Bone names in lower case, without their rig's prefix. */
const NAMES = Object.freeze({
  spine: /^(c_)?spine_?0?\d+(\.x)?$|^(c_)?(upper)?chest(\.x)?$|^spine$/,
  neck: /^(c_)?(sub)?neck(_0?\d)?(_twist_\d)?(\.x)?$/,
  arm: /arm|elbow|wrist|hand/,
  armour: /armou?r/,
  collarbone: /shoulder|clavicle|collar/,
  /** A bone beside a spine joint that follows its bend; the digits name the joint. */
  bend: /^c_spine_0?(\d+)_bend/,
  /** Loose bones of these names belong to her lower body. */
  lower: /thigh|leg|knee|foot|toe|tail|root|hip|pelvis/,
  thigh: /thigh|upleg|upperleg/,
  shin: /(^|_|left|right)(leg|shin|calf|lowerleg)(_(stretch|twist)(_?\d)?)?([._][lr])?$|knee/,
  foot: /foot|toe|ankle/,
  ball: /^(toes_01|c_toes_ring1)[._][lr]$/,
})

/** Two joints this close in height (metres) count as level. */
const LEVEL = 1e-6

interface Joint {
  readonly i: number
  /** Lower case. A bone of another rig begins with a character that no pattern can match at its start. */
  readonly name: string
  /** Part of her own rig, not of one that armour or clothes bring along. */
  readonly own: boolean
  readonly side: Side | null
  /** Height at rest in the armature's space, metres. */
  readonly y: number
}

/** Maps a rig by role, from its bones' names and their rest. Throws, saying what is missing, without a trunk. */
export function mapTorso(
  bones: readonly BoneRecord[],
  rig: { readonly bones: RigBones; readonly boneGroups: BoneGroups },
): TorsoRig {
  const places = new Map(bones.map(({ node }, i) => [node as object, i]))
  const place = (node: object | null) => (node ? places.get(node) : undefined)
  const chest = place(rig.bones.chest)
  if (chest === undefined) throw new Error('no chest bone')
  const hips = place(rig.bones.hips)

  const par = bones.map(({ node }) => parentIn(places, node))
  const order = parentsFirst(par)
  const joints = readJoints(bones, chest, heights(bones, par, order))
  const floor = hips === undefined ? Number.NEGATIVE_INFINITY : joints[hips].y

  const [neck, head] = [place(rig.bones.neck), place(rig.bones.head)]
  const chain = joints
    .filter(({ i, name, y }) => {
      const spine = i === chest || NAMES.spine.test(name)
      if (spine) return y <= joints[chest].y + LEVEL && y > floor - LEVEL
      return i === neck || i === head || NAMES.neck.test(name)
    })
    .sort((a, b) => a.y - b.y)
  if (!chain.length) throw new Error('no spine')

  const arms = perSide((side) => {
    const arm = armOf(joints, side, floor, rig.boneGroups, place)
    // Hands may hang below her hips, and are known by where they hang from.
    for (const i of order) if (arm.has(par[i])) arm.add(i)
    return arm
  })
  const clav = perSide(
    (side) =>
      joints.find(
        ({ i, name, own, side: its }) =>
          own &&
          its === side &&
          NAMES.collarbone.test(name) &&
          !NAMES.armour.test(name) &&
          !arms[side].has(i),
      )?.i,
  )
  const reaches = SIDES.flatMap((side) => reachOf(side, rig, place) ?? [])
  const taken = new Set([...chain.map(({ i }) => i), clav.l, clav.r, ...arms.l, ...arms.r])
  const loose = joints.filter(
    ({ i, name, own, y }) =>
      own && par[i] < 0 && !taken.has(i) && y > floor + LEVEL && !NAMES.lower.test(name),
  )
  const legs = perSide((side) => legOf(joints.filter((joint) => joint.own && joint.side === side)))
  return {
    par,
    order,
    chain: chain.map(({ i }) => i),
    chest,
    clav,
    arms,
    reaches,
    anchor: new Map(
      loose.flatMap((joint) => {
        const carrier = carrierOf(joint, chain)
        return carrier ? [[joint.i, carrier.i]] : []
      }),
    ),
    hips,
    legs,
    mirror: namesakes(bones, joints, [legs.l, legs.r, ...reaches]),
  }
}

function parentIn(places: ReadonlyMap<object, number>, node: BoneRecord['node']): number {
  for (let above = node.parent; above; above = above.parent) {
    const place = places.get(above)
    if (place !== undefined) return place
  }
  return -1
}

function parentsFirst(par: readonly number[]): number[] {
  const depth = (i: number): number => (par[i] < 0 ? 0 : 1 + depth(par[i]))
  const depths = par.map((_, i) => depth(i))
  return par.map((_, i) => i).sort((a, b) => depths[a] - depths[b])
}

function heights(bones: readonly BoneRecord[], par: readonly number[], order: readonly number[]): number[] {
  const world: Matrix4[] = []
  for (const i of order) {
    world[i] = par[i] < 0 ? bones[i].rest.m : new Matrix4().multiplyMatrices(world[par[i]], bones[i].rest.m)
  }
  return world.map(({ elements }) => elements[13])
}

function readJoints(bones: readonly BoneRecord[], chest: number, y: readonly number[]): Joint[] {
  const scope = namespaceOf(bones[chest].name)
  return bones.map(({ name: full }, i) => {
    const own = namespaceOf(full) === scope
    const name = own ? full.slice(scope.length).toLowerCase() : `\0${full.toLowerCase()}`
    return { i, name, own, side: sideOf(name), y: y[i] }
  })
}

function armOf(
  joints: readonly Joint[],
  side: Side,
  floor: number,
  { upperArm, lowerArm, hand, finger }: BoneGroups,
  place: (node: object) => number | undefined,
): Set<number> {
  const grouped = [upperArm, lowerArm, hand, finger]
    .flatMap((group) => group[side])
    .map(place)
    .filter((i) => i !== undefined)
  const named = joints.filter(
    ({ name, side: its, y }) => its === side && y > floor && NAMES.arm.test(name) && !NAMES.armour.test(name),
  )
  // A gauntlet hangs below her hips, as her hand does, and is of her arm all the same.
  const hers = new Set(grouped.map((i) => joints[i].name))
  const second = joints.filter(({ own, name }) => !own && hers.has(localName(name)))
  return new Set([...grouped, ...[...named, ...second].map(({ i }) => i)])
}

function reachOf(
  side: Side,
  { bones, boneGroups }: { readonly bones: RigBones; readonly boneGroups: BoneGroups },
  place: (node: object | null) => number | undefined,
): LimbBones | undefined {
  const segment = (joint: object | null, others: readonly object[]) => [
    ...new Set([joint, ...others].map(place).filter((i) => i !== undefined)),
  ]
  const thigh = segment(bones.upperArm[side], boneGroups.upperArm[side])
  const shin = segment(bones.lowerArm[side], boneGroups.lowerArm[side])
  const foot = segment(bones.hand[side], [...boneGroups.hand[side], ...boneGroups.finger[side]])
  return thigh.length && shin.length && foot.length ? { thigh, shin, foot } : undefined
}

/** The bone of the chain that a loose bone moves with: a strand of hair with her head, a collar with her chest. */
function carrierOf(loose: Joint, chain: readonly Joint[]): Joint | undefined {
  const bend = NAMES.bend.exec(loose.name)?.[1]
  const bent = bend && new RegExp(`^(c_)?spine_0?${bend}(\\.x)?$`)
  return (
    (bent ? chain.find(({ name }) => bent.test(name)) : undefined) ??
    chain.findLast(({ y }) => y <= loose.y + LEVEL)
  )
}

function legOf(joints: readonly Joint[]): LegBones | undefined {
  const fromTop = [...joints].sort((a, b) => b.y - a.y)
  const named = (pattern: RegExp) => fromTop.filter(({ name }) => pattern.test(name))
  const thigh = named(NAMES.thigh)
  const shin = named(NAMES.shin).filter((joint) => !thigh.includes(joint))
  const foot = named(NAMES.foot)
  if (!thigh.length || !shin.length || !foot.length) return undefined
  const index = ({ i }: Joint) => i
  return {
    thigh: thigh.map(index),
    shin: shin.map(index),
    foot: foot.map(index),
    ball: foot.find(({ name }) => NAMES.ball.test(name))?.i,
  }
}

function namesakes(
  bones: readonly BoneRecord[],
  joints: readonly Joint[],
  limbs: readonly (LimbBones | undefined)[],
): Map<number, number[]> {
  const others = new Map<string, number[]>()
  for (const { i, own } of joints) {
    if (own) continue
    const name = localName(bones[i].name).toLowerCase()
    others.set(name, [...(others.get(name) ?? []), i])
  }
  const hers = limbs.flatMap((limb) => (limb ? [...limb.thigh, ...limb.shin, ...limb.foot] : []))
  return new Map(
    hers.flatMap((i) => {
      const copies = others.get(joints[i].name)
      return copies ? [[i, copies]] : []
    }),
  )
}
