import type { PoseEdit } from '../../src/poses/written/word-edits'
import { handPlaces, handsIn } from './hand-words'
import { AMOUNTS, amountOf, find, TURNS, type Words, wayOf } from './line-words'
import { type Posture, SIGNS } from './pose-words'

const SHAPES: Words<string> = [
  // For hands that her artist made no such shape for.
  ...SIGNS.map(([words, shape]) => [words, shape === 'thumbsup' ? 'thumbsUp' : shape] as const),
  [/\bopen (your |her )?(left |right )?(hands?|fists?)\b|\bspread (your |her )?fingers\b/, 'open'],
  [/\brelax (your |her )?(left |right )?(hands?|fingers)\b/, 'relaxed'],
]

type Stance = Pick<Posture, 'apart' | 'stands' | 'hands' | 'lifted'>
/** The steps that a line asks for of one part of her, or null when it speaks of another. */
type Reading = (line: string, stance: Stance) => PoseEdit[] | null

/** Reads a wish about the pose she is in, such as "raise your left arm a little". Empty when it is none. */
export function poseEdits(line: string, stance: Stance): PoseEdit[] {
  for (const read of READINGS) {
    const edits = read(line, stance)
    if (edits) return edits
  }
  return []
}

const fingers: Reading = (line) => {
  const shape = find(SHAPES, line)
  return shape ? [{ part: handsIn(line), action: 'fingers', spot: shape }] : null
}

const placedHands: Reading = (line, posture) => {
  const places = handPlaces(line, posture)
  return places.length ? places : null
}

/** Down on them, not with them: that is a whole pose. */
const onKnees: Reading = (line) => (/\bon (one|a|both|your) knees?\b/.test(line) ? [] : null)

/** An arm stays where it points: only its elbow straightens. */
const straightArms: Reading = (line) =>
  /^straighten\b.*\b(arm|elbow)s?\b/.test(line) ? [{ part: handsIn(line), action: 'straighten' }] : null

const standing: Reading = (line, { stands, lifted }) => {
  const feet = feetIn(line, lifted)
  // On one leg there is only one foot to rise on.
  if (TIPTOE.test(line)) return [{ part: lifted ? otherFoot(lifted) : feet, action: 'tiptoe' }]
  if (FLAT.test(line)) return [{ part: feet, action: 'flat' }]
  if (/\bcrouch\b/.test(line)) return CROUCH
  if (/\b(squat|bend your knees|get lower)\b/.test(line))
    return [{ part: 'body', action: 'lower', amount: find(AMOUNTS, line) }]
  if (/\b(stand taller|rise)\b/.test(line)) return [{ part: 'body', action: 'raise', amount: 'lot' }]
  const [onLeg, , which] =
    /\b(stand|balance) on (?:your |her |one |the )?(?:(left|right|other) )?(?:leg|foot)\b/.exec(line) ?? []
  if (!stands || !onLeg) return null
  const bears = which === 'other' && lifted ? lifted : feetIn(line)
  return [{ part: otherFoot(bears), action: 'move', direction: 'up' }]
}

const head: Reading = (line) => {
  const direction = find(TURNS, line)
  if (!direction || !/\b(head|look|nod|chin)\b/.test(line)) return null
  // A head that tilts as far as one that turns would look broken.
  const amount = direction.startsWith('tilt') ? find(AMOUNTS, line) : amountOf(line, 'head')
  return [{ part: 'head', action: 'turn', direction, amount }]
}

const hands: Reading = (line) => {
  if (!/\b(hand|arm)s?\b/.test(line)) return null
  const part = handsIn(line)
  const direction = wayOf(line, part)
  return direction ? [{ part, action: 'move', direction, amount: amountOf(line, part) }] : []
}

const feet: Reading = (line, { apart, lifted }) => {
  if (!/\b(foot|feet|leg|knee|toe|heel)s?\b/.test(line)) return null
  const part = feetIn(line, lifted)
  const direction = wayOf(line, part)
  if (!direction) return []
  const action = /^(turn|rotate)\b/.test(line) ? 'turn' : 'move'
  // A foot that is lifted by as much as it steps is hardly seen to be.
  const amount = direction === 'up' ? amountOf(line, 'head') : find(AMOUNTS, line)
  const step: PoseEdit = { part, action, direction, amount }
  if (!/\btogether\b/.test(line)) return [step]
  // As many small ones as they need, for they mustn't pass each other.
  const steps = Math.max(1, Math.round((apart - TOGETHER.apart) / TOGETHER.step))
  return Array.from({ length: steps }, () => ({ ...step, amount: 'little' }))
}

const torso: Reading = (line) => {
  const direction = find(TURNS, line)
  if (!direction) return null
  const amount = find(AMOUNTS, line)
  const turn = { part: 'torso', action: 'turn', direction }
  if (/\b(torso|shoulders|chest|lean|twist)\b|^straighten your back\b/.test(line))
    return [{ ...turn, amount }]
  if (!/^(arch|slouch|hunch|bend|turn\b(?!.*\b(around|on|off|up|down)))\b/.test(line)) return null
  // Whoever bends or turns does it as far as she can.
  return [{ ...turn, amount: amount ?? (direction.startsWith('tilt') ? 'some' : 'lot') }]
}

/** The first that knows a line reads it. */
const READINGS: readonly Reading[] = [
  fingers,
  placedHands,
  onKnees,
  straightArms,
  standing,
  head,
  hands,
  feet,
  torso,
]

/** Low, with her back bent forwards; she still looks ahead. */
const CROUCH: PoseEdit[] = [
  { part: 'body', action: 'lower', amount: 'lot' },
  { part: 'torso', action: 'turn', direction: 'down', amount: 'lot' },
  { part: 'head', action: 'turn', direction: 'up', amount: 'some' },
]

/** Up on her toes; a hand on them is something else. */
const TIPTOE =
  /\btip ?toes?\b|^(lift|raise) (your |both )*heels$|^(?!.*\bhands?\b).*\b(on|point) (your |her )?toes\b/

/** Feet or heels that go down to the floor. */
const FLAT =
  /^(put|lower|drop) (your |both )*(left |right )?(foot|feet|legs?|heels?)( (back )?down)?$|^((come|go) )?(back )?down on your (heels|feet)$|\b(foot|feet|heels?) ((flat|back|down) )*(on|to) the (floor|ground)$/

/** Feet that stand side by side, and how much nearer a small step of both brings them (metres). */
const TOGETHER = Object.freeze({ apart: 0.1, step: 0.144 })

type Feet = 'leftFoot' | 'rightFoot' | 'bothFeet'

const otherFoot = (foot: Feet): Feet => (foot === 'leftFoot' ? 'rightFoot' : 'leftFoot')

/** The feet or legs that a line is about. Without a word on which, one of them is the one in the air, or her right one. */
function feetIn(line: string, lifted: Posture['lifted'] = null): Feet {
  const [, side] = /\b(left|right) (?:foot|leg|knee|toe|heel|ankle)/.exec(line) ?? []
  if (side) return side === 'left' ? 'leftFoot' : 'rightFoot'
  return /\b(foot|leg|knee|heel)\b/.test(line) ? (lifted ?? 'rightFoot') : 'bothFeet'
}
