import type { WrittenSide } from '../../src/poses/written/written-pose'
import type { PoseChange } from './change'
import { armIn, SIDES } from './fit-part'
import { laidOver, onSameLegs } from './lay-over'
import { type ArmWay, shoulderTo, wayOf } from './point-arms'
import { type PosePart, readPoses } from './read-poses'

type Side = (typeof SIDES)[number]

const STEPS: ReadonlyMap<string, PosePart> = new Map(
  readPoses('small-steps.txt').map(({ name, part }) => [name, part]),
)
const TIMES = { little: 0.5, some: 1, lot: 2 }

/** Where an arm swings for its hand to go somewhere: forwards, up, and out to its own side. */
const WAYS: Readonly<Record<string, ArmWay>> = {
  'hand up': [0, 1, 0],
  'hand down': [0, -1, 0],
  'hand out': [0, 0, 1],
  'hand in': [0, 0, -1],
  'hand forward': [1, 0, 0],
  'hand back': [-1, 0, 0],
  'arm straight': [0, 0, 0],
}
const STRAIGHT = 3 // degrees
/** How far it swings, in lengths of her upper arm. */
const SWING = 0.36

/** Whether a change is a step from a written pose to the next. The others are about all of her. */
export const isStep = ({ what }: PoseChange): boolean => STEPS.has(what) || what in WAYS

/** The pose that she is in after a small change. Only what it names is another one; what she rests on bears her still. */
export function stepped(pose: PosePart, { what, side, amount }: PoseChange): PosePart {
  const lifted = SIDES.find((one) => pose.sides[one].foot === 'off')
  const one = what.startsWith('foot') && lifted ? lifted : 'right'
  const [ahead, behind] = SIDES.toSorted((a, b) => forwards(pose, b) - forwards(pose, a))
  const named = { front: ahead, back: behind, one, left: 'left', right: 'right', both: null }[side]
  const isMeant = (own: Side) => named === null || own === named
  const each = (of: (side: Side) => WrittenSide): PosePart['sides'] => ({
    left: isMeant('left') ? of('left') : {},
    right: isMeant('right') ? of('right') : {},
  })
  const way = WAYS[what]
  if (way) return laidOver(pose, { sides: each((own) => swung(armIn(pose.sides[own]), way, TIMES[amount])) })
  const { only, contacts: _, ...step } = STEPS.get(what)!
  const told = { ...step, sides: each((own) => step.sides[own]) }
  return only === 'adds' ? onSameLegs(added(pose, told, TIMES[amount]), pose) : laidOver(pose, told)
}

const forwards = ({ sides }: PosePart, side: Side): number => sides[side].hip?.flexion ?? 0

/** An arm that swings for its hand to go one way. Without any way to go it straightens. */
function swung(arm: WrittenSide, [forward, up, out]: ArmWay, times: number): WrittenSide {
  const by = times * SWING
  const [x, y, z] = wayOf(arm)
  const isStill = !(forward || up || out)
  const shoulder = { ...arm.shoulder, ...shoulderTo([x + by * forward, y + by * up, z + by * out]) }
  return { ...arm, shoulder, ...(isStill && { elbow: STRAIGHT }) }
}

/** One on top of the other, angle by angle; words such as "toes" replace each other. */
function added<Part extends object>(under: Part, over: object, times: number): Part {
  const entries = Object.entries(over).map(([name, value]) => {
    const own = under[name as keyof Part]
    if (typeof value === 'number') return [name, (Number(own) || 0) + times * value]
    return [name, typeof value === 'object' ? added(own ?? {}, value, times) : value]
  })
  return { ...under, ...Object.fromEntries(entries) }
}
