import { normalizeRequest } from '../../src/companion/normalize-request'
import type { ArmPlace, CatalogueEntry, HandShape, PoseDecision } from '../../src/poses/made-pose'
import type { PoseEdit } from '../../src/poses/word-edits'
import { handPlaces, handsIn } from './hand-words'

type Words<T> = readonly (readonly [RegExp, T])[]

const find = <T>(words: Words<T>, line: string): T | undefined =>
  words.find(([pattern]) => pattern.test(line))?.[1]

const AMOUNTS: Words<string> = [
  [/\b(little|bit|slightly|touch|tad)\b/, 'little'],
  [/\b(lot|much|far|high|way)\b/, 'lot'],
]

const AUTHORED_SHAPES: Words<HandShape> = [
  [/\bfists?\b/, 'fist'],
  [/\bpeace\b|\bvictory sign\b/, 'peace'],
  [/\bthumbs?[- ]up\b/, 'thumbsup'],
  [/^point\b(?!.*\b(toes|yourself)\b)/, 'point'],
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
  [/\bopen (your |her )?(left |right )?hands?\b|\bspread (your |her )?fingers\b/, 'open'],
  [/\brelax (your |her )?(left |right )?(hands?|fingers)\b/, 'relaxed'],
]

const WAYS: Words<string> = [
  [/\b(raise|lift|higher|up|bend)\b/, 'up'],
  [/\b(lower|drop|down)\b/, 'down'],
  [/\b(forwards?|front|ahead)\b/, 'forward'],
  [/\b(back|backwards?)\b/, 'back'],
  [/\b(out|outwards?|wider|apart|away)\b/, 'out'],
  [/\b(in(?! (the|front|your))|inwards?|closer|together)\b/, 'in'],
]

const TURNS: Words<string> = [
  [/\b(tilt|lean|bend)\b.*\bleft\b/, 'tiltLeft'],
  [/\b(lean|bend)\b.*\bright\b/, 'tiltRight'],
  [/\btilt\b(?!.*\b(back|forward|up|down))/, 'tiltRight'],
  [/\bleft\b/, 'left'],
  [/\bright\b/, 'right'],
  [/\b(raise|lift|higher|up|back|backwards?|sky|ceiling)\b/, 'up'],
  [/\b(lower|drop|down|forwards?|over|floor|ground|feet|toes)\b/, 'down'],
]

const STANCES: Words<string> = [
  [/\b(lean|stand)\b.*\bwall\b/, 'wall'],
  [/\bsit\b.*\b(chair|stool|seat)\b|\btake a seat\b/, 'seated'],
  [/\b(feet|legs) wide apart\b|\bspread (your |her )?(feet|legs)\b/, 'wide'],
  [/\buncross\w* (your |her )?(ankles?|feet|legs?)\b/, 'natural'],
  [/\bweight\b.*\bleft\b/, 'weight_left'],
  [/\bweight\b.*\bright\b/, 'weight_right'],
  [/\bcross\w* (your |her )?right (ankle|foot|leg)\b/, 'cross_right'],
  [/\bcross\w* (your |her )?(left )?(ankles?|feet|legs?)\b/, 'cross_left'],
  [/\blunge\b.*\bright\b|\bright\b.*\blunge\b/, 'lunge_right'],
  [/\blunge\b/, 'lunge_left'],
  [/\bsquat\b/, 'squat'],
  [/\bstand (normally|naturally|relaxed|up straight|straight)\b|^straighten up\b/, 'natural'],
]

/** Crossed legs are told of whoever stands: someone who sits would have to get up for them. */
const CROSSES = /cross/

const ARMS: Words<ArmPlace> = [
  [/\barms?\b.*\b(to the sides?|sideways|wide|apart)\b|\b(spread|open) (your |her )?arms\b/, 'side'],
  [/^(put |hold |stretch )?(your |both )*arms out$/, 'side'],
  [/\b(reach|stretch)\b.*\b(up|sky|ceiling)\b|\barms? (straight )?(up|in the air)\b/, 'reach'],
  [/\bhands? (up|in the air)$/, 'wave'],
  [/\b(stretch|hold)\b.*\barms?\b.*\b(out|forwards?)\b/, 'forward'],
  [/\barms?\b.*\b(hang|relax)\w*\b|\b(relax|drop|uncross|unfold|straighten)\b.*\b(arm|elbow)s?\b/, 'relaxed'],
  [/^(?!.*\braise)(?=.*\bbend\b).*\b(arm|elbow)s?\b/, 'open'],
  [/\b(put|take|bring) (your |her )?(left |right |both )?(arms?|hands?) (back )?down$/, 'relaxed'],
  [/\blower (your |her )?(left |right |both )?(arms?|hands?)( all the way)?$/, 'relaxed'],
  [/\bhands? in (your |her )?lap\b/, 'lap'],
  [/\bhands? (on|to) (your |her |the )?hips?\b/, 'hip'],
  [/\bhands? behind (your |her )?head\b/, 'head'],
]

const RAISES = /\b(?:raise|lift|put up) (?:your |her )?(?:left |right |both )?(arm|hand)s?\b/

/** How high an arm is that was raised so far: 0 at her hips and 1 at her shoulders. A little goes in small steps. */
const RAISED: ReadonlyMap<string, readonly [place: ArmPlace, height: number]> = new Map([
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

const TOO = /\b(not so|too) (much|deep|far|high|low)\b/

const INTENSITIES: Words<'more' | 'less'> = [
  [
    /^((and|now|yes|ok|okay|no),? )*(just |still |even )?((a )?(little|tiny|bit|touch|tad|lot|much)( bit)? )*(more|deeper|further|again)( like that)?$/,
    'more',
  ],
  [/^((and|now|yes|ok|okay|no),? )*((a )?(little|bit|touch|tad|lot|much)( bit)? )*less( of that)?$/, 'less'],
  [TOO, 'less'],
]

/** Only where to, and nothing of what: "a bit higher". */
const WHERE =
  /^((and|now|yes|ok|okay|no),? )*(just |still |even )?((a )?(little|bit|touch|tad|lot|much)( bit)? )*(further )?(higher|lower|up|down|forwards?|back|backwards?|out|outwards?|in|inwards?|(to the )?(left|right))$/

/** What was moved before, by no name of its own: "lower it again". */
const IT = /^((raise|lift|lower|drop) (it|them)|(put|move|turn) (it|them) (up|down|forwards?|back|out|in))\b/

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
  reach: 'up',
  diagonal: 'up',
  wave: 'up',
  relaxed: 'down',
}

/** Whether a line asks for more or less of what was asked before it. */
export const moreOrLess = (line: string): 'more' | 'less' | undefined => find(INTENSITIES, line)

/** "Put it down", said of a limb that was moved before, with its name. */
export function named(line: string, [before]: readonly PoseEdit[]): string {
  const [, side, limb] = /^(left|right|both)(Hand|Foot|Feet)/.exec(before?.part ?? '') ?? []
  if (!limb || !/^put (it|them) (back )?down$/.test(line)) return line
  const [one, two] = limb === 'Hand' ? ['arm', 'arms'] : ['foot', 'feet']
  return side === 'both' ? `put your ${two} down` : `put your ${side} ${one} down`
}

/** Whether a line says only where to: "a bit higher". */
export const saysWhere = (line: string): boolean => WHERE.test(line)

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
 * The next steps after some, for a line that says no more than "a bit more", "less" or "higher". Empty for any other
 * line, and after steps that have no more or less.
 */
export function furtherEdits(before: readonly PoseEdit[], line: string): PoseEdit[] {
  const wish = moreOrLess(line)
  const where = WHERE.test(line) || IT.test(line) ? line : null
  if (!wish && !where) return []
  const said = TOO.test(line) ? undefined : find(AMOUNTS, line)
  return before.flatMap((edit): PoseEdit[] => {
    const { action = '', direction = '' } = edit
    const amount = said ?? edit.amount
    if (action === 'lower' || action === 'raise') {
      const turned = where ? find(WAYS, line) === (action === 'lower' ? 'up' : 'down') : wish === 'less'
      return [{ ...edit, amount, action: turned ? OPPOSITES.get(action) : action }]
    }
    if (action === 'place') {
      if (where) return [{ part: edit.part, action: 'move', direction: find(WAYS, line), amount }]
      // Hands that lie on her can't lie there more: her chest opens to them.
      return [{ part: 'torso', action: 'turn', direction: wish === 'less' ? 'down' : 'up', amount }]
    }
    if (action !== 'move' && action !== 'turn') return []
    const onwards = where && find(action === 'turn' ? TURNS : WAYS, line)
    return [
      { ...edit, amount, direction: onwards ?? (wish === 'less' ? OPPOSITES.get(direction) : direction) },
    ]
  })
}

/** How she is when a line is read: some of them ask for something else of whoever sits, or has a hand up. */
export interface Posture {
  readonly stands: boolean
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
  { stands, hands }: Posture,
): PoseDecision | null {
  const stance = stands || !CROSSES.test(line) ? find(STANCES, line) : undefined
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
  const arm = find(ARMS, line) ?? shown ?? raised(line, height)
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
export function poseEdits(line: string, { apart }: Pick<Posture, 'apart'>): PoseEdit[] {
  const amount = find(AMOUNTS, line)
  const shape = find(SHAPES, line)
  if (shape) return [{ part: handsIn(line), action: 'fingers', spot: shape }]
  const places = handPlaces(line)
  if (places.length) return places
  // Down on them, not with them: that is a whole pose.
  if (/\bon (one|a|both|your) knees?\b/.test(line)) return []
  const feet = feetIn(line)
  if (/\btip ?toes?\b|\b(on|point) (your |her )?toes\b/.test(line)) return [{ part: feet, action: 'tiptoe' }]
  if (/\b(crouch|squat|bend your knees|get lower)\b/.test(line))
    return [{ part: 'body', action: 'lower', amount }]
  if (/\b(stand|balance) on (your |her )?(left|right) (leg|foot)\b/.test(line))
    return [{ part: feet === 'leftFoot' ? 'rightFoot' : 'leftFoot', action: 'move', direction: 'up' }]
  const turn = find(TURNS, line)
  if (/\b(head|look|nod|chin)\b/.test(line) && turn)
    return [{ part: 'head', action: 'turn', direction: turn, amount }]
  const limb = /\b(hand|arm|foot|feet|leg|knee|toe|heel)s?\b/.exec(line)?.[1]
  if (limb) {
    const direction = find(WAYS, line)
    if (!direction) return []
    const isArm = /hand|arm/.test(limb)
    if (isArm) return [{ part: handsIn(line), action: 'move', direction, amount }]
    if (/^put\b.*\bdown$/.test(line)) return [{ part: feet, action: 'flat' }]
    if (/^turn\b/.test(line)) return [{ part: feet, action: 'turn', direction, amount }]
    const step: PoseEdit = { part: feet, action: 'move', direction, amount }
    if (!/\btogether\b/.test(line)) return [step]
    // As many small ones as they need, for they mustn't pass each other.
    const steps = Math.max(0, Math.round((apart - TOGETHER.apart) / TOGETHER.step))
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
  /[,;.] ?(?:and |then )*|\b(?:and )?then\b|\band (?=(?:raise|lift|lower|put|look|turn|lean|bend|tilt|point|touch|cross|stretch|make|cover|stand)\b)/
const FILLER = /^(|yes|no|ok|okay|now|and|good|great|nice)$/

/** What a line asks for, one by one and without politeness: "Raise your left arm and look up, please" has two. */
export const wishesIn = (line: string): string[] =>
  normalizeRequest(line)
    .split(NEXT)
    .map((wish) => normalizeRequest(wish).replace(/^now /, ''))
    .filter((wish) => !FILLER.test(wish))
