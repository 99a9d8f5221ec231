import type { PoseEdit } from '../../src/poses/written/word-edits'
import type { Posture } from './pose-words'

/** Where a hand can be told to go on her, by the words for it. */
interface Place {
  readonly words: string
  readonly spot: string
  /** The same place on the side that isn't the hand's. */
  readonly across?: string
}

const PLACES: readonly Place[] = [
  { words: 'back of (?:your |the )?(?:head|neck)', spot: 'backOfHead' },
  { words: 'hips?', spot: 'hips' },
  { words: 'waist|sides?', spot: 'waist' },
  { words: 'ribs', spot: 'ribs' },
  { words: 'belly|tummy|stomach', spot: 'belly' },
  { words: 'heart', spot: 'heart' },
  { words: 'chest', spot: 'chest' },
  { words: 'head|hair', spot: 'headTop' },
  { words: 'forehead', spot: 'forehead' },
  { words: 'face', spot: 'face' },
  { words: 'eyes?', spot: 'eyes' },
  { words: 'mouth|lips|nose', spot: 'mouth' },
  { words: 'cheeks?|ears?', spot: 'cheek' },
  { words: 'chin', spot: 'chin' },
  { words: 'neck|throat', spot: 'neck' },
  { words: 'knees?', spot: 'sameKnee', across: 'otherKnee' },
  { words: 'thighs?|legs?|lap', spot: 'sameThigh', across: 'otherThigh' },
  { words: 'shoulders?', spot: 'otherShoulder' },
  { words: 'elbows?', spot: 'otherElbow' },
  { words: '(?:upper )?arms?', spot: 'otherUpperArm' },
  { words: 'forearms?|wrists?', spot: 'otherForearm' },
  { words: 'back', spot: 'lowerBack' },
]
const READ = PLACES.map((place) => ({
  ...place,
  said: new RegExp(
    `\\b(on|onto|to|over|behind|against|before|in front of|touch|cover|rub|pat|scratch|cup|stroke|grab|hold(?!.*\\b(?:up|out|high|still|straight)\\b))(?: both)?(?: your| her| the)?(?: (left|right|other))? (${place.words})\\b`,
  ),
}))
const TOUCHES = /^(touch|cover|rub|pat|scratch|cup|stroke|grab|hold)$/
const BEFORE = /^(before|in front of)$/
/** She has two of these, and as many hands. */
const PAIRS = /^(hips|sides|eyes|cheeks|ears|thighs|legs|knees|shoulders|elbows|arms)$/

const FOLDS = /\b(fold|cross)\w* (your |her )?arms\b|\barms (folded|crossed)\b/
/** A whole palm would cover her face: a fingertip is enough. */
const TIPPED =
  /\b(?:touch|tap|scratch|poke|point (?:at|to)|finger (?:on|to))(?: your| her)?(?: (left|right))? (nose|mouth|lips|chin|forehead|cheek|ear)\b/

/** A hand lower than this hangs, from 0 at her hips to 1 at her shoulders. */
const HANGS = 0.1

type Hands = 'leftHand' | 'rightHand' | 'bothHands'

/** The hands or arms that a line is about. Without a word on which, one of them is her right one. */
export function handsIn(line: string): Hands {
  const [, side] = /\b(left|right) (?:hand|arm|palm|finger|fist|elbow|thumb)/.exec(line) ?? []
  if (side) return side === 'left' ? 'leftHand' : 'rightHand'
  if (/\bboth (hands|arms)\b/.test(line)) return 'bothHands'
  return /\b(hand|arm|palm|fist|elbow|five|shake hands)\b/.test(line) ? 'rightHand' : 'bothHands'
}

/** Reads where a line puts her hands, such as "touch your nose". Empty when it names no place on her. */
export function handPlaces(line: string, { stands, hands }: Pick<Posture, 'stands' | 'hands'>): PoseEdit[] {
  if (FOLDS.test(line)) return [{ part: 'bothHands', action: 'place', spot: 'foldedArms' }]
  if (/^salute\b/.test(line)) return [{ part: 'rightHand', action: 'place', spot: 'forehead' }]
  const hang = hands.left < HANGS && hands.right < HANGS
  if (/\b(hands|palms) together\b/.test(line) || (hang && /\bhands closer\b/.test(line)))
    return [{ part: 'bothHands', action: 'place', spot: 'belly' }]
  const [tipped, ofSide, feature] = TIPPED.exec(line) ?? []
  if (tipped) {
    const told = handsIn(line)
    const part = told === 'leftHand' || (told === 'bothHands' && ofSide === 'left') ? 'leftHand' : 'rightHand'
    return [{ part, action: 'touch', spot: feature === 'lips' ? 'mouth' : feature }]
  }
  for (const { said, spot, across } of READ) {
    const [found, way = '', side, name = ''] = said.exec(line) ?? []
    if (!found) continue
    const rest = line.replace(found, '')
    const told = /\b(hand|arm|palm|finger)s?\b/.test(rest)
    if (!told && !TOUCHES.test(way)) continue
    const part = told ? handsIn(rest) : nearestTo(side, name, spot)
    const crosses = side === 'other' || (side && told && part !== `${side}Hand`)
    const behind = way === 'behind' && spot === 'headTop' ? 'backOfHead' : spot
    const place = (crosses && across) || behind
    const edit: PoseEdit = { part, action: 'place', spot: place }
    if (!place.endsWith('Knee')) return [...held(place, part, hands), edit, ...moved(way, place, part)]
    // She doesn't reach her knees upright: sitting she leans over to them, standing all of her bends.
    if (stands) return []
    const lean: PoseEdit = {
      part: 'torso',
      action: 'turn',
      direction: 'down',
      amount: crosses ? 'lot' : 'some',
    }
    const turn: PoseEdit = {
      part: 'torso',
      action: 'turn',
      direction: part === 'leftHand' ? 'right' : 'left',
    }
    return crosses ? [lean, turn, edit] : [lean, edit]
  }
  return []
}

/** An arm that hangs comes before her first, for her other hand doesn't reach its wrist. */
function held(place: string, part: Hands, { left, right }: Posture['hands']): PoseEdit[] {
  if (place !== 'otherForearm' || (part === 'leftHand' ? right : left) > HANGS) return []
  return [{ part: part === 'leftHand' ? 'rightHand' : 'leftHand', action: 'place', spot: 'belly' }]
}

/** Hands behind her back lie low, one at her cheek holds her jaw or its elbow would be up, and her heart is on her left. */
function moved(way: string, place: string, part: Hands): PoseEdit[] {
  if (BEFORE.test(way)) return [{ part, action: 'move', direction: 'forward', amount: 'some' }]
  if (place === 'lowerBack') return [{ part, action: 'move', direction: 'down', amount: 'lot' }]
  if (place === 'cheek') return [{ part, action: 'move', direction: 'down', amount: 'little' }]
  if (place !== 'heart' || part !== 'rightHand') return []
  return [{ part, action: 'move', direction: 'in', amount: 'little' }]
}

/** The hand that touches something of hers when none is named. An arm is touched from the other side. */
function nearestTo(side: string | undefined, name: string, spot: string): Hands {
  if (PAIRS.test(name)) return 'bothHands'
  const far = spot.startsWith('other') ? 'right' : 'left'
  return side === far ? 'leftHand' : 'rightHand'
}
