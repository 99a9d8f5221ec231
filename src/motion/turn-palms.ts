import { MathUtils, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { HandModel } from '../hands/fingers/hand-anatomy'
import { rollAbout } from '../hands/turns'
import {
  forearmCorrection,
  forearmShown,
  forearmTurn,
  newReading,
  supination,
} from '../hands/wrists/forearm-turn'
import type { TwistChain } from '../hands/wrists/twist-chains'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Frame, Frames } from '../skeleton/frames'
import { type Namesake, namesakesOf, turnBone } from './namesakes'

/** From a space down to one of its bones: indices into the bone list, and what isn't in it as it rests. */
type Path = readonly (number | Matrix4)[]

/** A bone that takes its share of the hand's roll. */
interface Follower {
  readonly index: number
  readonly share: number
  readonly rel: Quaternion
}

/** One of her arms, as the hand of a clip is turned on it. */
export interface PalmArm {
  readonly model: HandModel
  readonly hand: number
  /** From the space that the whole arm lies in; null where there is none. */
  readonly paths: { readonly shoulder: Path; readonly elbow: Path; readonly hand: Path } | null
  readonly chain: Pick<TwistChain, 'axis' | 'rel'> | null
  readonly followers: readonly Follower[]
  /** From a bone that turns to those of a second rig that bear its name. */
  readonly namesakes: ReadonlyMap<number, readonly Namesake[]>
}

/** Her arms, read once. */
export function palmArms({ options, bones, handLayer }: Avatar3D): PalmArm[] {
  const list = options?.bones ?? []
  const places = new Map<Object3D, number>(list.map(({ node }, i) => [node, i]))
  return (handLayer?.primary ?? []).flatMap((model) => {
    const hand = places.get(model.hand)
    if (hand === undefined) return []
    const [upper, fore] = [bones.upperArm[model.side], bones.lowerArm[model.side]]
    const space =
      upper && fore && places.has(upper) && places.has(fore) ? sharedSpace(model.hand, upper, fore) : null
    const pathTo = (node: Object3D) => pathFrom(space!, node, places)
    const paths = space && { shoulder: pathTo(upper!), elbow: pathTo(fore!), hand: pathTo(model.hand) }
    const chain = handLayer?.arms.find((arm) => arm.hand === model)?.chains?.fore ?? null
    const followers = paths && chain ? followersOf(chain, fore!, model.hand, places) : null
    const flat = paths?.shoulder.length === 1 && paths.elbow.length === 1 && paths.hand.length === 1
    const turning = [hand, ...(followers ?? []).map(({ index }) => index)]
    return [
      {
        model,
        hand,
        paths,
        chain: followers && chain,
        followers: followers ?? [],
        namesakes: new Map(flat ? turning.map((index) => [index, namesakesOf(list, index, places)]) : []),
      },
    ]
  })
}

/** The nearest node above the hand that is also above both other joints. */
function sharedSpace(hand: Object3D, upper: Object3D, fore: Object3D): Object3D | null {
  const above = (node: Object3D) => {
    const found = new Set<Object3D>()
    node.traverseAncestors((ancestor) => found.add(ancestor))
    return found
  }
  const [overUpper, overFore] = [above(upper), above(fore)]
  return [...above(hand)].find((node) => overUpper.has(node) && overFore.has(node)) ?? null
}

function pathFrom(space: Object3D, node: Object3D, places: ReadonlyMap<Object3D, number>): Path {
  const path: (number | Matrix4)[] = []
  for (let at: Object3D | null = node; at && at !== space; at = at.parent) {
    path.unshift(places.get(at) ?? at.matrix.clone())
  }
  return path
}

/** The forearm's twist bones, when they lie beside the hand. */
function followersOf(
  { ref, end, bones }: TwistChain,
  fore: Object3D,
  hand: Object3D,
  places: ReadonlyMap<Object3D, number>,
): Follower[] | null {
  if (ref !== fore || end !== hand) return null
  const followers = bones.flatMap(({ node, share, rel }) => {
    const index = places.get(node)
    return index === undefined || node.parent !== hand.parent ? [] : [{ index, share, rel }]
  })
  return followers.length === bones.length ? followers : null
}

const [shoulder, elbow, wrist] = [new Vector3(), new Vector3(), new Vector3()]
const [above, own, turn, frame, roll] = Array.from({ length: 5 }, () => new Quaternion())
const along = new Vector3()
const reading = newReading()

/**
 * Turns a hand back by `degrees` about its own length, eases it into what its forearm can do, and gives the
 * forearm's twist bones their shares, in place. The wrist stays where it is, and so does every finger.
 */
export function turnPalmBack(arm: PalmArm, pose: Frame[], degrees: number): void {
  const { model, hand, paths, followers } = arm
  const before = pose[hand]
  const turnTo = (index: number, rotation: Quaternion) =>
    turnBone(pose, index, rotation, arm.namesakes.get(index) ?? [])
  along.copy(model.knuckles.middle).normalize().applyQuaternion(before.q)
  // A left hand was left turned the other way round.
  own.setFromAxisAngle(along, -supination(model.side) * degrees * MathUtils.DEG2RAD).multiply(before.q)
  if (!paths) {
    turnTo(hand, own.normalize())
    return
  }
  place(paths.shoulder, pose, shoulder, turn)
  place(paths.elbow, pose, elbow, frame)
  place(paths.hand, pose, wrist, turn)
  // What lies above the hand, so that its own rotation can be taken into the arm's space and back.
  above.copy(turn).multiply(turn.copy(before.q).invert())
  own.premultiply(above)
  const read = forearmTurn(model, { shoulder, elbow, wrist, hand: own }, reading)
  const fix = read.weight > 0 ? forearmCorrection(read, model.side, forearmShown(read.deg), 0) : 0
  own.premultiply(turn.setFromAxisAngle(read.axis, fix * MathUtils.DEG2RAD)).normalize()

  if (arm.chain && elbow.distanceToSquared(wrist) > 0) {
    const line = read.axis
    turn.setFromUnitVectors(along.copy(arm.chain.axis).applyQuaternion(frame), line)
    frame.premultiply(turn)
    roll.copy(own).multiply(turn.copy(frame).multiply(arm.chain.rel).invert())
    const rolled = rollAbout(roll, line)
    for (const { index, share, rel } of followers) {
      roll
        .setFromAxisAngle(line, share * rolled * MathUtils.DEG2RAD)
        .multiply(frame)
        .multiply(rel)
      turnTo(index, roll.premultiply(turn.copy(above).invert()).normalize())
    }
  }
  turnTo(hand, own.premultiply(above.invert()))
}

const matrix = new Matrix4()
const scale = new Vector3()

/** Where a path ends in a pose, and how it is turned there. */
function place(path: Path, pose: Frames, at: Vector3, turned: Quaternion): void {
  matrix.identity()
  for (const step of path) matrix.multiply(typeof step === 'number' ? pose[step].m : step)
  matrix.decompose(at, turned, scale)
}
