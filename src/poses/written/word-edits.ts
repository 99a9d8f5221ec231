import type { Vector3 } from 'three'
import { Quaternion } from 'three'
import type { PoseSkeleton, Rotation } from '../../skeleton/pose-skeleton'
import { otherSide, outwards, SIDES, type Side } from '../../skeleton/sides'
import type { BodySurface } from '../body/body-surface'
import { DEG } from '../body/joint-angles'
import { FINGER_SHAPES, type FingerCurls, fingerCurls } from '../body/pose-edit'
import { about, type EditablePose, type HandContact } from '../body/turned-pose'
import { BODY_SPOTS, FINGERTIP_SPOTS, FOLDED_ARMS, TRUNK_SPOTS } from '../solve/hand-places'
import { layFoot, lowerBody, moveFoot, moveHand, straightenArm, tiptoe, turnFoot } from '../solve/limb-moves'
import { setDown } from '../solve/on-the-floor'
import { placeHandOnBody, placeHandOnTrunk, touchWithFinger } from '../solve/place-hand'
import { balance, freeFoot } from '../solve/standing-feet'

/** One small change to a pose, in words. Sides are hers; what isn't known is told back as a note. */
export interface PoseEdit {
  /** "leftHand", "bothFeet", "head", "torso" or "body". */
  readonly part?: string
  /** "place", "touch" (with a fingertip), "move", "straighten", "turn", "tiptoe", "flat", "fingers", "lower" or "raise". */
  readonly action?: string
  /** A place for a hand, or a finger shape. */
  readonly spot?: string
  readonly direction?: string
  /** "little", "some" or "lot". */
  readonly amount?: string
}

/** Metres and degrees. */
const AMOUNTS: ReadonlyMap<string, { readonly way: number; readonly angle: number }> = new Map([
  ['little', { way: 0.045, angle: 8 }],
  ['some', { way: 0.09, angle: 16 }],
  ['lot', { way: 0.17, angle: 30 }],
])
const SOME = { way: 0.09, angle: 16 }

/** Feet and the whole body go further than a hand; a hand on her trunk slides by so many metres a half-width. */
const FURTHER = Object.freeze({ foot: 1.6, body: 2.2 })
const HALF_WIDTH = 0.1

const MOST_EDITS = 8

const HANDS: ReadonlyMap<string, readonly Side[]> = new Map<string, readonly Side[]>([
  ['leftHand', ['l']],
  ['rightHand', ['r']],
  ['bothHands', SIDES],
])
const FEET: ReadonlyMap<string, readonly Side[]> = new Map<string, readonly Side[]>([
  ['leftFoot', ['l']],
  ['rightFoot', ['r']],
  ['bothFeet', SIDES],
])

/** How a turn of the head or the torso is shared out. */
type Share = readonly [segment: string, share: number]
const TURNS: ReadonlyMap<string, readonly Share[]> = new Map<string, readonly Share[]>([
  [
    'head',
    [
      ['neck', 0.35],
      ['head', 0.65],
    ],
  ],
  ['torso', [1, 2, 3, 4, 5].map((n) => [`spine${n}`, 0.2] as const)],
])

type TurnAxis = readonly [axis: 'left' | 'up' | 'forward', sign: 1 | -1]
const TURN_AXES: ReadonlyMap<string, TurnAxis> = new Map<string, TurnAxis>([
  ['left', ['up', 1]],
  ['right', ['up', -1]],
  ['up', ['left', -1]],
  ['down', ['left', 1]],
  ['tiltLeft', ['forward', -1]],
  ['tiltRight', ['forward', 1]],
])

interface Editor {
  readonly skeleton: PoseSkeleton
  readonly surface: BodySurface | null
}

/** What an edit made of a pose, or a note on why it can't be done. */
type Edited = EditablePose | string

/**
 * A pose after a few small changes, the first eight of a list. Only what they name changes, and what must follow:
 * a hand stays on a torso that turns. The result still has to be settled before it can be shown.
 */
export function applyEdits(
  skeleton: PoseSkeleton,
  given: EditablePose,
  edits: readonly PoseEdit[],
  { surface = null }: { readonly surface?: BodySurface | null } = {},
): { pose: EditablePose; notes: string[] } {
  const notes: string[] = []
  let pose = given
  for (const edit of edits.slice(0, MOST_EDITS)) {
    const edited = applyEdit({ skeleton, surface }, pose, edit)
    if (typeof edited === 'string') notes.push(edited)
    else pose = edited
  }
  return { pose: skeleton.grounded(pose), notes }
}

function applyEdit(editor: Editor, pose: EditablePose, edit: PoseEdit): Edited {
  const { part = '', action = '', spot = '' } = edit
  const hands = HANDS.get(part)
  const feet = FEET.get(part)
  const isPlace = TRUNK_SPOTS.has(spot) || BODY_SPOTS.has(spot) || spot === FOLDED_ARMS
  const { skeleton, surface } = editor
  if (action === 'place' && isPlace && hands)
    return each(hands, pose, (at, side) => placeHandOnBody(skeleton, at, side, spot, surface))
  if (action === 'touch' && FINGERTIP_SPOTS.has(spot) && hands) {
    const pointing = withFingers(pose, hands, FINGER_SHAPES.point)
    return each(hands, pointing, (at, side) => touchWithFinger(skeleton, at, side, spot, surface))
  }
  if (feet) return each(feet, pose, (at, side) => editFoot(skeleton, at, side, edit))
  if (action === 'move' && hands) return each(hands, pose, (at, side) => nudgeHand(editor, at, side, edit))
  if (action === 'straighten' && hands)
    return each(hands, pose, (at, side) => straightenArm(skeleton, at, side))
  if (action === 'fingers' && hands) return shapeFingers(pose, hands, edit)
  if (part === 'body' && (action === 'lower' || action === 'raise')) {
    const drop = amountOf(edit).way * FURTHER.body * (action === 'lower' ? 1 : -1)
    return layAgain(editor, lowerBody(skeleton, pose, drop))
  }
  if (action === 'turn' && TURNS.has(part)) return turnTrunk(editor, pose, edit)
  return `${action || '?'} ${part || '?'}`
}

const amountOf = ({ amount = '' }: PoseEdit) => AMOUNTS.get(amount) ?? SOME

function each(
  sides: readonly Side[],
  pose: EditablePose,
  change: (pose: EditablePose, side: Side) => Edited,
): Edited {
  let changed = pose
  for (const side of sides) {
    const next = change(changed, side)
    if (typeof next === 'string') return next
    changed = next
  }
  return changed
}

/** A direction in words, out and in as the side has them; null for an unknown one. */
function wayOf({ left, up, forward }: PoseSkeleton, side: Side, direction = ''): Vector3 | null {
  const ways: ReadonlyMap<string, readonly [Vector3, number]> = new Map([
    ['up', [up, 1]],
    ['down', [up, -1]],
    ['forward', [forward, 1]],
    ['back', [forward, -1]],
    ['out', [left, outwards(side)]],
    ['in', [left, -outwards(side)]],
  ])
  const way = ways.get(direction)
  return way ? way[0].clone().multiplyScalar(way[1]) : null
}

function editFoot(skeleton: PoseSkeleton, pose: EditablePose, side: Side, edit: PoseEdit): Edited {
  const { action, direction = '', part } = edit
  const { way, angle } = amountOf(edit)
  const { [side]: mark, ...others } = pose.feet ?? {}
  if (action === 'move') {
    const to = wayOf(skeleton, side, direction)
    if (!to) return `direction ${direction}`
    const by = to.multiplyScalar(way * FURTHER.foot)
    if (direction === 'up') {
      const lifted = moveFoot(skeleton, freeFoot(skeleton, pose, side), side, by)
      return balance(skeleton, { ...lifted, feet: { ...lifted.feet, [side]: 'lifted' } })
    }
    const moved = moveFoot(skeleton, pose, side, by)
    return direction === 'down' && mark === 'lifted' ? balance(skeleton, { ...moved, feet: others }) : moved
  }
  if (action === 'turn') {
    if (direction !== 'out' && direction !== 'in') return `direction ${direction}`
    return turnFoot(skeleton, pose, side, (direction === 'out' ? 1 : -1) * angle * DEG)
  }
  if (action === 'tiptoe') return tiptoe(skeleton, pose, side)
  if (action !== 'flat') return `${action || '?'} ${part}`
  const unmarked = { ...layFoot(skeleton, pose, side), feet: others }
  // A foot in the air comes down beside the one that bears her; of whoever sits, straight below.
  const stands = freeFoot(skeleton, unmarked, otherSide(side))
  return stands === unmarked && mark === 'lifted' ? setDown(skeleton, unmarked, side) : stands
}

/** A hand that rests on her trunk slides over it; any other one is carried. */
function nudgeHand({ skeleton, surface }: Editor, pose: EditablePose, side: Side, edit: PoseEdit): Edited {
  const { direction = '' } = edit
  const { way } = amountOf(edit)
  const resting = onTrunk(pose.contacts?.[side])
  if (resting && ['up', 'down', 'in', 'out'].includes(direction)) {
    const { fingers } = resting
    const up = direction === 'up' ? 1 : direction === 'down' ? -1 : 0
    const out = direction === 'out' ? outwards(side) : direction === 'in' ? -outwards(side) : 0
    const v = resting.v + (up * way) / trunkHeight(skeleton)
    return placeHandOnTrunk(
      skeleton,
      pose,
      side,
      { u: resting.u + (out * way) / HALF_WIDTH, v, fingers },
      surface,
    )
  }
  const to = wayOf(skeleton, side, direction)
  return to ? moveHand(skeleton, pose, side, to.multiplyScalar(way)) : `direction ${direction}`
}

const onTrunk = (contact?: HandContact) => (contact && 'v' in contact ? contact : null)

function trunkHeight(skeleton: PoseSkeleton): number {
  const middle = (kind: string) =>
    skeleton.byName
      .get(`${kind}.l`)!
      .pivot.clone()
      .lerp(skeleton.byName.get(`${kind}.r`)!.pivot, 0.5)
  return middle('thigh').distanceTo(middle('upperArm'))
}

function shapeFingers(pose: EditablePose, sides: readonly Side[], { spot, direction }: PoseEdit): Edited {
  const shape = spot ?? direction
  const curls = fingerCurls(shape)
  return curls ? withFingers(pose, sides, curls) : `fingers ${shape}`
}

const withFingers = (pose: EditablePose, sides: readonly Side[], curls: FingerCurls): EditablePose => ({
  ...pose,
  fingers: { ...pose.fingers, ...Object.fromEntries(sides.map((side) => [side, curls])) },
})

/** A finger that touched her in the pose before folds back among the others once its hand goes elsewhere. */
export function withoutTouch(pose: EditablePose, before: EditablePose): EditablePose {
  const gone = SIDES.filter((side) => {
    const [touched, touches] = [before, pose].map(({ contacts }) => 'by' in (contacts?.[side] ?? {}))
    const { [side]: curls = FINGER_SHAPES.point } = pose.fingers ?? {}
    return touched && !touches && curls === FINGER_SHAPES.point
  })
  return gone.length ? withFingers(pose, gone, FINGER_SHAPES.relaxed) : pose
}

function turnTrunk(editor: Editor, pose: EditablePose, edit: PoseEdit): Edited {
  const { part = '', direction = '' } = edit
  const turn = TURN_AXES.get(direction)
  if (!turn) return `direction ${direction}`
  const [axis, way] = turn
  const { skeleton } = editor
  const rotations: Record<string, Rotation> = { ...pose.rotations }
  for (const [segment, share] of TURNS.get(part)!) {
    if (!skeleton.byName.has(segment)) continue
    const own = new Quaternion(...(rotations[segment] ?? [0, 0, 0, 1]))
    rotations[segment] = about(skeleton[axis], way * share * amountOf(edit).angle * DEG)
      .multiply(own)
      .toArray()
  }
  const turned = { ...pose, rotations }
  return part === 'torso' ? layAgain(editor, turned) : turned
}

/** Her hands stay where they rest on her. */
export function layAgain({ skeleton, surface }: Editor, given: EditablePose): EditablePose {
  let pose = given
  for (const side of SIDES) {
    const contact = given.contacts?.[side]
    const trunk = onTrunk(contact)
    if (trunk) pose = placeHandOnTrunk(skeleton, pose, side, trunk, surface)
    else if (contact && 'by' in contact) pose = touchWithFinger(skeleton, pose, side, contact.on, surface)
    else if (contact && BODY_SPOTS.has(contact.on))
      pose = placeHandOnBody(skeleton, pose, side, contact.on, surface)
  }
  return pose
}

/** Where a hand is, for whoever puts a wish into edits. Heights run from 0 at her hips to 1 at her shoulders. */
export type HandPlace =
  | { readonly restingOn: 'trunk'; readonly height: number; readonly note: string }
  | { readonly free: true; readonly height: number }

export function describeJointed(
  skeleton: PoseSkeleton,
  pose: EditablePose,
): { leftHand: HandPlace; rightHand: HandPlace } {
  const solved = skeleton.solve(pose)
  const height = (name: string) => solved.get(name)!.pivot.dot(skeleton.up)
  const level = (kind: string) => (height(`${kind}.l`) + height(`${kind}.r`)) / 2
  const [hips, shoulders] = [level('thigh'), level('upperArm')]
  const placeOf = (side: Side): HandPlace => {
    const trunk = onTrunk(pose.contacts?.[side])
    if (trunk) {
      const note = '0 is hip level, 0.4 the waist, 0.8 the chest, 1 the shoulders'
      return { restingOn: 'trunk', height: Number(trunk.v.toFixed(2)), note }
    }
    const free = (height(`hand.${side}`) - hips) / (shoulders - hips)
    return { free: true, height: Number(free.toFixed(2)) }
  }
  return { leftHand: placeOf('l'), rightHand: placeOf('r') }
}
