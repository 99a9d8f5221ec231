import { normalizeRequest } from '../../src/companion/normalize-request'
import { BODY_STANCES } from '../../src/poses/body-stances'
import type { ArmPlace, CatalogueEntry, HandShape, PoseDecision } from '../../src/poses/made-pose'
import type { PoseEdit } from '../../src/poses/word-edits'
import { moreOrLess } from './follow-ups'
import { handPlaces, handsIn } from './hand-words'
import { AMOUNTS, amountOf, find, TURNS, type Words, wayOf } from './line-words'

const AUTHORED_SHAPES: Words<HandShape> = [
  [/\bfists?\b/, 'fist'],
  [/\bpeace\b|\bvictory sign\b/, 'peace'],
  [/\bthumbs?[- ]up\b/, 'thumbsup'],
  [/^point\b(?!.*\b(toes|at your \w+|yourself)$)/, 'point'],
]

/** Where she points, once the hand that does it is left out. */
const POINTS: Words<ArmPlace> = [
  [/\b(up|sky|ceiling)\b/, 'reach'],
  [/\b(left|right|sideways|side)\b/, 'side'],
  [/\b(down|floor|ground)\b/, 'low'],
  [/^/, 'forward'],
]
const WITH = /\b(with )?(your |the )?(left |right )?(hand|arm|finger)\b/

/** Where the arm goes that shows a sign. */
const SHOWN: Readonly<Partial<Record<HandShape, ArmPlace>>> = {
  peace: 'wave',
  thumbsup: 'offer',
}

const SHAPES: Words<string> = [
  // For hands that her artist made no such shape for.
  ...AUTHORED_SHAPES.map(([words, shape]) => [words, shape === 'thumbsup' ? 'thumbsUp' : shape] as const),
  [/\bopen (your |her )?(left |right )?(hands?|fists?)\b|\bspread (your |her )?fingers\b/, 'open'],
  [/\brelax (your |her )?(left |right )?(hands?|fingers)\b/, 'relaxed'],
]

/** What is said of the legs of somebody who stands: nobody gets up to spread them. */
const LEGS: Words<string> = [
  [/\b(feet|legs) (wide )?apart\b|\b(spread|open) (your |her )?(feet|legs)\b/, 'wide'],
  [/\buncross\w* (your |her )?(ankles?|feet|legs?)\b/, 'natural'],
  [/\bweight\b.*\bleft\b/, 'weight_left'],
  [/\bweight\b.*\bright\b/, 'weight_right'],
  [/\bcross\w* (your |her )?right (ankle|foot|leg)\b/, 'cross_right'],
  [/\bcross\w* (your |her )?(left )?(ankles?|feet|legs?)\b/, 'cross_left'],
]

const STANCES: Words<string> = [
  [/\b(lean|stand)\b.*\bwall\b/, 'wall'],
  [/\bsit\b.*\b(chair|stool|seat)\b|\btake a seat\b/, 'seated'],
  [/\blunge\b.*\bright\b|\bright\b.*\blunge\b/, 'lunge_right'],
  [/\blunge\b/, 'lunge_left'],
  [/\bsquat\b/, 'squat'],
  [/\bstand (normally|naturally|relaxed|up straight|straight)\b|^straighten up\b/, 'natural'],
]

const ARMS: Words<ArmPlace> = [
  [/\barms?\b.*\b(to the sides?|sideways|wide|apart)\b|\b(spread|open) (your |her )?arms\b/, 'side'],
  [
    /^((put|hold|stretch|extend) (out )?)?(your |both )*arms out$|^(stretch|extend) (out )?(your |both )*arms$/,
    'side',
  ],
  [
    /^((stretch|hold|put|raise) )?(your |both )*arms? (out )?(forwards?|ahead|(to|in) (the )?front( of you)?)$/,
    'forward',
  ],
  [/\b(reach|stretch)\b.*\b(up|sky|ceiling)\b|\barms? (straight )?(up|in the air)\b/, 'reach'],
  [/\bhands? (up|in the air)$|^wave\b.*\bleft (hand|arm)$/, 'wave'],
  [
    /\b(stretch|hold|extend|put)\b.*\barms?\b.*\b(out|forwards?)\b|^(stretch|extend|hold) (out )?.*\barm$/,
    'forward',
  ],
  [/^(hold|put|reach|stretch) (?=.*\bout\b).*\bhands?( out)?$|^give me your .*hand$/, 'offer'],
  [
    /\b(take|get|move|remove|pull) (your |both )*(left |right )?hands? (away|off|from)\b|^hands? off\b/,
    'relaxed',
  ],
  [/\barms?\b.*\b(hang|relax)\w*\b|\b(relax|drop|uncross|unfold|straighten)\b.*\b(arm|elbow)s?\b/, 'relaxed'],
  [/^(?!.*\braise)(?=.*\bbend\b).*\b(arm|elbow)s?\b/, 'open'],
  [/^((put|take|bring) )?(your |her )?(left |right |both )?(arms?|hands?) (back )?down$/, 'relaxed'],
  [/\blower (your |her )?(left |right |both )?(arms?|hands?)( all the way)?$/, 'relaxed'],
  [/\bhands? in (your |her )?lap\b/, 'lap'],
  [/\bhands? (on|to) (your |her |the )?hips?\b/, 'hip'],
  [/\bhands? behind (your |her )?head\b/, 'head'],
]

const RAISES = /\b(?:raise|lift|put up) (?:your |her )?(?:left |right |both )?(arm|hand)s?\b/

/** How high an arm is that was raised so far: 0 at her hips and 1 at her shoulders. */
const RAISED: ReadonlyMap<string, readonly [place: ArmPlace, height: number]> = new Map([
  ['little', ['low', 0.1]],
  ['hand', ['wave', 1.4]],
  ['arm', ['diagonal', 1.7]],
  ['lot', ['reach', 2]],
])
const NEAR = 0.15

/** Where a line raises an arm to. One that is up there already goes further in small steps. */
function raised(line: string, height: number): ArmPlace | undefined {
  const limb = RAISES.exec(line)?.[1]
  const [place, level] = (limb && RAISED.get(find(AMOUNTS, line) ?? limb)) || []
  return level && height < level - NEAR ? place : undefined
}

/** How she is when a line is read: some of them ask for something else of whoever sits, or has a hand up. */
export interface Posture {
  readonly stands: boolean
  /** She sits so low that a hanging hand would be in the floor. */
  readonly low: boolean
  /** She leans against a wall. */
  readonly leans: boolean
  /** Between her feet, metres. */
  readonly apart: number
  /** The height of a free hand, from 0 at her hips to 1 at her shoulders. */
  readonly hands: Readonly<Record<'left' | 'right', number>>
}

/** What a line asks of her whole pose: a stance, arms by themselves, a shape of her hands. Null for anything else. */
export function poseDecision(
  line: string,
  catalogue: readonly CatalogueEntry[],
  handShapes: readonly HandShape[],
  { stands, low, leans, hands }: Posture,
): PoseDecision | null {
  const legs = stands ? find(LEGS, line) : undefined
  const stance =
    find(STANCES, line) ?? (legs && leans && BODY_STANCES.has(`wall_${legs}`) ? `wall_${legs}` : legs)
  const entry = catalogue.findLast(({ body, description }) => {
    if (body.kind === 'stance') return body.id === stance
    // Her own poses go by their names, such as "Standing 4".
    const [name] = description.toLowerCase().split(';')
    return name.includes(' ') && line.includes(name)
  })
  const sign = find(AUTHORED_SHAPES, line)
  const hand = sign && handShapes.includes(sign) ? sign : undefined
  const where = line.replace(WITH, '')
  const shown = hand === 'point' ? find(POINTS, where) : hand && SHOWN[hand]
  const told = handsIn(line)
  // One hand is enough for a sign.
  const part = !shown || told !== 'bothHands' ? told : /\bleft\b/.test(where) ? 'leftHand' : 'rightHand'
  // She doesn't point across herself.
  if (hand === 'point' && (part === 'leftHand' ? /\bright\b/ : /\bleft\b/).test(where)) return null
  const [left, right] = [part !== 'rightHand', part !== 'leftHand']
  const height = Math.max(left ? hands.left : -1, right ? hands.right : -1)
  const place = find(ARMS, line) ?? shown ?? raised(line, height)
  const arm = place === 'relaxed' && low ? 'lap' : place
  const intensity = moreOrLess(line)
  if (!entry && !arm && !hand && !intensity) return null
  return {
    ...(entry && { body: entry.id }),
    ...(intensity && { intensity }),
    ...(left && { ...(arm && { leftArm: arm }), ...(hand && { leftHand: hand }) }),
    ...(right && { ...(arm && { rightArm: arm }), ...(hand && { rightHand: hand }) }),
  }
}

/** Reads a wish about the pose she is in, such as "raise your left arm a little". Empty when it is none. */
export function poseEdits(line: string, { apart, stands }: Pick<Posture, 'apart' | 'stands'>): PoseEdit[] {
  const amount = find(AMOUNTS, line)
  const shape = find(SHAPES, line)
  if (shape) return [{ part: handsIn(line), action: 'fingers', spot: shape }]
  const places = handPlaces(line, stands)
  if (places.length) return places
  // Down on them, not with them: that is a whole pose.
  if (/\bon (one|a|both|your) knees?\b/.test(line)) return []
  const feet = feetIn(line)
  if (/\btip ?toes?\b|^(?!.*\bhands?\b).*\b(on|point) (your |her )?toes\b/.test(line))
    return [{ part: feet, action: 'tiptoe' }]
  if (FLAT.test(line)) return [{ part: feet, action: 'flat' }]
  if (/\b(crouch|squat|bend your knees|get lower)\b/.test(line))
    return [{ part: 'body', action: 'lower', amount }]
  if (stands && /\b(stand|balance) on (your |her )?(left|right) (leg|foot)\b/.test(line))
    return [{ part: feet === 'leftFoot' ? 'rightFoot' : 'leftFoot', action: 'move', direction: 'up' }]
  const turn = find(TURNS, line)
  if (/\b(head|look|nod|chin)\b/.test(line) && turn)
    return [
      {
        part: 'head',
        action: 'turn',
        direction: turn,
        amount: turn.startsWith('tilt') ? amount : amountOf(line, 'head'),
      },
    ]
  const limb = /\b(hand|arm|foot|feet|leg|knee|toe|heel)s?\b/.exec(line)?.[1]
  if (limb) {
    const part = /hand|arm/.test(limb) ? handsIn(line) : feet
    const direction = wayOf(line, part)
    if (!direction) return []
    if (part !== feet) return [{ part, action: 'move', direction, amount: amountOf(line, part) }]
    if (/^turn\b/.test(line)) return [{ part: feet, action: 'turn', direction, amount }]
    const step: PoseEdit = { part: feet, action: 'move', direction, amount }
    if (!/\btogether\b/.test(line)) return [step]
    // As many small ones as they need, for they mustn't pass each other.
    const steps = Math.max(1, Math.round((apart - TOGETHER.apart) / TOGETHER.step))
    return Array.from({ length: steps }, () => ({ ...step, amount: 'little' }))
  }
  if (/\b(torso|shoulders|chest|lean|twist)\b/.test(line) && turn)
    return [{ part: 'torso', action: 'turn', direction: turn, amount }]
  // Whoever bends or turns does it as far as she can.
  if (/^(bend|turn\b(?!.*\b(around|on|off|up|down)))\b/.test(line) && turn)
    return [
      {
        part: 'torso',
        action: 'turn',
        direction: turn,
        amount: amount ?? (turn.startsWith('tilt') ? 'some' : 'lot'),
      },
    ]
  return /\b(stand taller|rise)\b/.test(line) ? [{ part: 'body', action: 'raise', amount: 'lot' }] : []
}

/** Feet or heels that go down to the floor. */
const FLAT =
  /^(put|lower|drop) (your |both )*(left |right )?(foot|feet|legs?|heels?)( (back )?down)?$|\b(foot|feet|heels?) ((flat|back|down) )*(on|to) the (floor|ground)$/

/** Feet that stand side by side, and how much nearer a small step of both brings them (metres). */
const TOGETHER = Object.freeze({ apart: 0.1, step: 0.144 })

/** The feet or legs that a line is about. Without a word on which, one of them is her right one. */
function feetIn(line: string): 'leftFoot' | 'rightFoot' | 'bothFeet' {
  const [, side] = /\b(left|right) (?:foot|leg|knee|toe|heel|ankle)/.exec(line) ?? []
  if (side) return side === 'left' ? 'leftFoot' : 'rightFoot'
  return /\b(foot|leg|knee|heel)\b/.test(line) ? 'rightFoot' : 'bothFeet'
}

/** Between two wishes, but not within one: "both arms and legs". */
const NEXT =
  /[,;.] ?(?:and |then )*|\b(?:and )?then\b|\band (?=(?:raise|lift|lower|put|look|turn|lean|bend|tilt|point|touch|cross|stretch|make|cover|stand)\b|your (?:left|right)\b)/
const FILLER = /^(|yes|no|ok|okay|now|and|good|great|nice)$/

/** Said before or after a wish, these change nothing of it. */
const BEFORE = /^(?:(?:ok|okay|now|and|so) )+(?=\w)/
const AFTER = /(?<=\w) (?:again|now|for me|for a (?:moment|second|minute))$/

/** What a line asks for, one by one and without politeness: "Raise your left arm and look up, please" has two. */
export function wishesIn(line: string): string[] {
  const wishes = normalizeRequest(line)
    .split(NEXT)
    .map((wish) => normalizeRequest(wish).replace(BEFORE, '').replace(AFTER, ''))
    .filter((wish) => !FILLER.test(wish))
  // "Put your left hand on your hip and your right hand on your head": the verb is said once.
  const [verb] = (wishes[0] ?? '').split(' ')
  return wishes.map((wish) => (wish.startsWith('your ') ? `${verb} ${wish}` : wish))
}
