import type { ArmPlace, PoseDecision } from '../../src/poses/written/pose-in-words'
import type { PoseEdit } from '../../src/poses/written/word-edits'
import { AMOUNTS, amountOf, find, TURNS, type Words, wayOf } from './line-words'

/** What was asked of her pose last, for the line after it. */
export interface LastWish {
  readonly line: string
  /** In small steps; none when numbers or a stance tell it. */
  readonly edits: readonly PoseEdit[]
}

const SAID_FIRST = "(?:(?:and|now|yes|no|ok|okay|just|still|even|that's|it's),? )*"
const HOW_MUCH = '(?:(?:a )?(?:(?:tiny|little) )?(?:little|bit|touch|tad|lot)|much|slightly)'

/** Only how much: "a bit more". */
const MORE = new RegExp(`^${SAID_FIRST}(?:${HOW_MUCH} )*(?:more|deeper|further|again)(?: like that)?$`)
const LESS = new RegExp(`^${SAID_FIRST}(?:${HOW_MUCH} )*less(?: of that)?$`)
const TOO = /\b(not so|not that|too) (much|deep|far)\b/
/** What is wrong with how high something is says where it is to go. */
const TOO_HIGH = /\b(too|not (quite )?(so|that)) high$|\bnot low enough$/
const TOO_LOW = /\b(too|not (quite )?(so|that)) low$|\bnot high enough$/
const INTENSITIES: Words<'more' | 'less'> = [
  [MORE, 'more'],
  [LESS, 'less'],
  [TOO, 'less'],
]

/** Only where to, and nothing of what: "a bit higher", "up a bit". */
const WHERE = new RegExp(
  `^${SAID_FIRST}(?:${HOW_MUCH} )*(?:further )?(?:${[
    'higher|lower|(?:come )?(?:up|down)|forwards?|back|backwards?|out|outwards?|wider|apart|in|inwards?|(?:closer )?together',
    '(?:to (?:the|your) )?(?:left|right)|to the side',
  ].join('|')})(?: (?:${HOW_MUCH}|more|further))*$`,
)

const OPPOSITES: ReadonlyMap<string, string> = new Map(
  [
    ['up', 'down'],
    ['forward', 'back'],
    ['out', 'in'],
    ['left', 'right'],
    ['tiltLeft', 'tiltRight'],
    ['lower', 'raise'],
  ].flatMap(([a, b]) => [
    [a, b],
    [b, a],
  ]),
)

/** The way further on for an arm that was told where to go. */
const ONWARDS: Readonly<Partial<Record<ArmPlace, string>>> = {
  forward: 'forward',
  offer: 'forward',
  side: 'out',
  low: 'up',
  reach: 'up',
  diagonal: 'up',
  wave: 'up',
  relaxed: 'down',
}

/** Whether a line asks for more or less of what was asked before it. */
export const moreOrLess = (line: string): 'more' | 'less' | undefined => find(INTENSITIES, line)

/** Whether a line says only where to: "a bit higher". */
export const saysWhere = (line: string): boolean => WHERE.test(line)

const PART_NAMES: ReadonlyMap<string, string> = new Map([
  ['leftHand', 'left hand'],
  ['rightHand', 'right hand'],
  ['bothHands', 'hands'],
  ['leftFoot', 'left foot'],
  ['rightFoot', 'right foot'],
  ['bothFeet', 'feet'],
  ['head', 'head'],
])
const LIMB =
  /\b(?:(?:left|right|both) )?(?:hands?|arms?|elbows?|fists?|fingers|foot|feet|legs?|knees?|heels|ankles?|head|chin)\b/
const IT =
  /^(put|take|bring|lift|raise|lower|drop|move|turn|tilt|open|close|straighten|stretch|bend|relax|cross|uncross) (it|them)\b/
const LETS_GO = /^let go of\b/
/** Where else a hand goes, and nothing of which: "now behind your head", "and the other on your hip". */
const ELSEWHERE =
  /^(?:(?:and|now|then|put) )*(?:(the |your )?other (?:one |hand )?)?((?:on|behind|over|under|against) (?:your|the) .+)$/
const BOTH = /^(?:(?:and|now|with|use|do) )*(?:your )?both(?: hands| arms| of them)?$/
const OTHER =
  /^(?:(?:and|now|then|do|the|same|with|your|use) )*(other|left|right)(?: (?:one|hand|arm|foot|leg|side|way))?(?: (?:too|as well|instead))*$/
/** Waved with the hand that the wish before left free. */
const WAVES = /^wave with (?:the|your) other(?: one| hand)?$/
const OTHER_HAND = /\b(other|left|right) hand\b/
const IN_PLACE = /\b(with|use|instead|way)\b(?!.*\b(too|as well)$)/
/** A hand goes there that nobody named: the one of that side. */
const ON_LEG = /^(?:touch|grab|hold|reach)\b.* (left|right) (?:knee|shin|ankle|foot)$/
const OF_LEGS = /\b(foot|feet|legs?|knees?)\b/

/** A line with what it takes from the one before it: "put it down", "now the other one", "not that high". */
export function inFull(said: string, last: LastWish): string {
  const line = said.replace(TOO_HIGH, 'lower').replace(TOO_LOW, 'higher')
  const [, side] = OTHER.exec(line) ?? []
  const part = last.edits[0]?.part ?? ''
  const [, other, place] = ELSEWHERE.exec(line) ?? []
  const free = part === 'leftHand' ? 'rightHand' : 'leftHand'
  if (place && /Hands?$/.test(part)) return `put your ${PART_NAMES.get(other ? free : part)} ${place}`
  // Her clip of it would take the hand that is busy along.
  if (WAVES.test(line) && /Hand$/.test(part)) return `raise your ${PART_NAMES.get(free)}`
  if (BOTH.test(line)) return `${last.line.replace(/\b(left|right|one) /, '')} with both hands`
  // The knee that was touched stays the one to touch.
  const [, knee] = ON_LEG.exec(last.line) ?? []
  if (knee && OTHER_HAND.test(line)) return `${last.line} with your ${OPPOSITES.get(knee)} hand`
  if (side && (OF_LEGS.test(last.line) || !OF_LEGS.test(line))) return otherSide(last.line, side)
  const limb = PART_NAMES.get(part) ?? LIMB.exec(last.line)?.[0]
  if (!limb) return line
  if (LETS_GO.test(line)) return /hand/.test(limb) ? `put your ${limb} down` : line
  return line.replace(IT, (_, verb, one) => `${verb} your ${one === 'it' ? limb : both(limb)}`)
}

/** Whether a line wants the last wish from another hand in place of the first: "now with the other hand". */
export const wantsInstead = (line: string): boolean => OTHER.test(line) && IN_PLACE.test(line)

/** Both of a limb: two that were moved one after the other are "them". */
const both = (limb: string): string =>
  limb
    .replace(/^(left|right) /, '')
    .replace(/^foot$/, 'feet')
    .replace(/^(hand|arm|elbow|fist|leg|knee)$/, '$1s')

/** The same wish for the other side of her, or for the one named. */
function otherSide(line: string, side: string): string {
  const [said] = /\b(?:left|right)\b/.exec(line) ?? []
  if (said) return said === side ? line : line.replace(/\b(left|right)\b/g, (word) => OPPOSITES.get(word)!)
  // Without a word on it she used her right one.
  if (side === 'right') return line
  if (/^(?:turn|tilt|lean|twist|look|bend)\b/.test(line)) return `${line} to the left`
  const limb = /\b(?:hand|arm|elbow|fist|foot|leg|knee)\b/
  return limb.test(line) ? line.replace(limb, 'left $&') : `${line} with your left hand`
}

/** What a decision about her arms would be in small steps, to go on from. */
export function stepsOf({ leftArm, rightArm }: PoseDecision): PoseEdit[] {
  const steps =
    leftArm === rightArm
      ? ([['bothHands', leftArm]] as const)
      : ([
          ['leftHand', leftArm],
          ['rightHand', rightArm],
        ] as const)
  return steps.flatMap(([part, place]): PoseEdit[] => {
    if (!place || place === 'keep') return []
    const direction = ONWARDS[place]
    return [direction ? { part, action: 'move', direction } : { part, action: 'place' }]
  })
}

/**
 * The next steps after a wish, for a line that says no more than "a bit more", "less" or "higher". Empty for any other
 * line, and after steps that have no more or less.
 */
export function furtherEdits(last: LastWish, line: string): PoseEdit[] {
  const wish = moreOrLess(line)
  const where = WHERE.test(line) ? line : null
  if (!wish && !where) return []
  const size = find(AMOUNTS, line)
  // "A bit more" of what went a bit goes as far again.
  const isSized = !TOO.test(line) && size !== undefined && size !== find(AMOUNTS, last.line)
  return last.edits.flatMap((edit): PoseEdit[] => {
    const { action = '', direction = '' } = edit
    const amount = isSized ? amountOf(line, edit.part) : (edit.amount ?? amountOf('', edit.part))
    const way = where ? wayOf(line, edit.part) : undefined
    if (action === 'lower' || action === 'raise') {
      const turned = where ? way === (action === 'lower' ? 'up' : 'down') : wish === 'less'
      return [{ ...edit, amount, action: turned ? OPPOSITES.get(action) : action }]
    }
    if (action === 'tiptoe') return way === 'down' ? [{ ...edit, action: 'flat' }] : []
    if (action === 'place' || action === 'touch') {
      if (where) return [{ part: edit.part, action: 'move', direction: way, amount }]
      // Hands that lie on her can't lie there more: her chest opens to them.
      return [{ part: 'torso', action: 'turn', direction: wish === 'less' ? 'down' : 'up', amount }]
    }
    if (action !== 'move' && action !== 'turn') return []
    if (where) return [{ ...edit, amount, direction: action === 'turn' ? find(TURNS, line) : way }]
    return [{ ...edit, amount, direction: wish === 'less' ? OPPOSITES.get(direction) : direction }]
  })
}
