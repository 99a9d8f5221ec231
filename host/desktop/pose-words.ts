import type { ArmPlace, CatalogueEntry, HandShape, PoseDecision } from '../../src/poses/made-pose'
import type { PoseEdit } from '../../src/poses/word-edits'

type Words<T> = readonly (readonly [RegExp, T])[]

const find = <T>(words: Words<T>, line: string): T | undefined =>
  words.find(([pattern]) => pattern.test(line))?.[1]

const AMOUNTS: Words<string> = [
  [/\b(little|bit|slightly|touch|tad)\b/, 'little'],
  [/\b(lot|much|far|high|way)\b/, 'lot'],
]

const SPOTS: Words<string> = [
  [/\b(fold|cross)\w* (your|her) arms\b|\barms (folded|crossed)\b/, 'foldedArms'],
  [/\b(on|to) (your |her |the )?hips?\b/, 'hips'],
  [/\b(on|to) (your |her )?waist\b/, 'waist'],
  [/\b(on|to) (your |her )?(belly|tummy|stomach)\b/, 'belly'],
  [/\b(on|to|over) (your |her )?heart\b/, 'heart'],
  [/\b(on|to) (your |her )?chest\b/, 'chest'],
  [/\bbehind (your |her )?head\b/, 'backOfHead'],
  [/\b(on|to) (your |her )?head\b/, 'headTop'],
  [/\b(on|to) (your |her )?forehead\b/, 'forehead'],
  [/\b(on|to|over) (your |her )?mouth\b/, 'mouth'],
  [/\b(on|to|over) (your |her )?eyes\b/, 'eyes'],
  [/\b(on|to) (your |her )?(cheek|face)\b/, 'cheek'],
  [/\b(on|to) (your |her )?chin\b/, 'chin'],
  // Upright she doesn't reach down to her knees: her hands would hang in the air above them.
  [/\b(on|to) (your |her )?(thighs?|legs?|lap|knees?)\b/, 'sameThigh'],
  [/\b(on|to|behind) (your |her )?back\b/, 'lowerBack'],
]

const AUTHORED_SHAPES: Words<HandShape> = [
  [/\bfists?\b/, 'fist'],
  [/\bpeace\b|\bvictory sign\b/, 'peace'],
  [/\bthumbs?[- ]up\b/, 'thumbsup'],
  [/\bpoint\b.*\b(finger|at me)\b/, 'point'],
]

/** Where the arm goes that shows a sign. */
const SHOWN: Readonly<Partial<Record<HandShape, ArmPlace>>> = {
  peace: 'wave',
  thumbsup: 'offer',
  point: 'forward',
}

const SHAPES: Words<string> = [
  // For hands that her artist made no such shape for.
  ...AUTHORED_SHAPES.map(([words, shape]) => [words, shape === 'thumbsup' ? 'thumbsUp' : shape] as const),
  [/\bopen (your |her )?(left |right )?hands?\b|\bspread (your |her )?fingers\b/, 'open'],
  [/\brelax (your |her )?(left |right )?(hands?|fingers)\b/, 'relaxed'],
]

const WAYS: Words<string> = [
  [/\b(raise|lift|higher|up)\b/, 'up'],
  [/\b(lower|drop|down)\b/, 'down'],
  [/\b(forwards?|front)\b/, 'forward'],
  [/\b(back|backwards?)\b/, 'back'],
  [/\b(out|outwards?|wider|apart|away)\b/, 'out'],
  [/\b(in|inwards?|closer|together)\b/, 'in'],
]

const TURNS: Words<string> = [
  [/\btilt\b.*\bleft\b/, 'tiltLeft'],
  [/\btilt\b.*\bright\b/, 'tiltRight'],
  [/\bleft\b/, 'left'],
  [/\bright\b/, 'right'],
  [/\b(raise|lift|higher|up|back|backwards?)\b/, 'up'],
  [/\b(lower|drop|down|forwards?)\b/, 'down'],
]

const STANCES: Words<string> = [
  [/\b(lean|stand)\b.*\bwall\b/, 'wall'],
  [/\bsit\b.*\b(chair|stool|seat)\b|\btake a seat\b/, 'seated'],
  [/\b(feet|legs) wide apart\b/, 'wide'],
  [/\bweight\b.*\bleft\b/, 'weight_left'],
  [/\bweight\b.*\bright\b/, 'weight_right'],
  [/\bcross\w* (your |her )?right (ankle|foot|leg)\b/, 'cross_right'],
  [/\bcross\w* (your |her )?(left )?(ankles?|feet|legs?)\b/, 'cross_left'],
  [/\blunge\b.*\bright\b|\bright\b.*\blunge\b/, 'lunge_right'],
  [/\blunge\b/, 'lunge_left'],
  [/\bsquat\b/, 'squat'],
  [/\bstand (normally|naturally|relaxed)\b/, 'natural'],
]

const ARMS: Words<ArmPlace> = [
  [/\barms?\b.*\b(to the sides?|sideways|wide)\b|\bspread (your |her )?arms\b/, 'side'],
  [/\b(reach|stretch)\b.*\bup\b|\barms? in the air\b/, 'reach'],
  [/\b(stretch|hold)\b.*\barms?\b.*\b(out|forwards?)\b/, 'forward'],
  [/\barms?\b.*\b(hang|relax)\w*\b|\b(relax|drop|uncross|unfold)\b.*\barms?\b/, 'relaxed'],
  [/\b(put|take|bring) (your |her )?(left |right |both )?(arms?|hands?) (back )?down[.!]?$/, 'relaxed'],
  [/\blower (your |her )?(left |right |both )?(arms?|hands?)[.!]?$/, 'relaxed'],
  [/\b(raise|lift) (your |her )?(left |right |both )?arms?[.!]?$/, 'diagonal'],
  [/\b(raise|lift|put up) (your |her )?(left |right |both )?hands?[.!]?$/, 'wave'],
  [/\bhands? in (your |her )?lap\b/, 'lap'],
  [/\bhands? (on|to) (your |her |the )?hips?\b/, 'hip'],
  [/\bhands? behind (your |her )?head\b/, 'head'],
]

const TOO = /\b(not so|too) (much|deep|far|high|low)\b/

const INTENSITIES: Words<'more' | 'less'> = [
  [
    /^((and|now|yes|ok|okay|no),? )*(just |still |even )?((a )?(little|tiny|bit|touch|tad|lot|much)( bit)? )*(more|deeper|further|again)( like that| please)?[.!]?$/,
    'more',
  ],
  [
    /^((and|now|yes|ok|okay|no),? )*((a )?(little|bit|touch|tad|lot|much)( bit)? )*less( of that| please)?[.!]?$/,
    'less',
  ],
  [TOO, 'less'],
]

/** Only where to, and nothing of what: "a bit higher". */
const WHERE =
  /^((and|now|yes|ok|okay|no),? )*(just |still |even )?((a )?(little|bit|touch|tad|lot|much)( bit)? )*(further )?(higher|lower|up|down|forwards?|back|backwards?|out|outwards?|in|inwards?|(to the )?(left|right))( please)?[.!]?$/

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
export const moreOrLess = (line: string): 'more' | 'less' | undefined =>
  find(INTENSITIES, line.toLowerCase().trim())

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
export function furtherEdits(before: readonly PoseEdit[], sentence: string): PoseEdit[] {
  const line = sentence.toLowerCase().trim()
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

/** What a line asks of her whole pose: a stance, arms by themselves, a shape of her hands. Null for anything else. */
export function poseDecision(
  sentence: string,
  catalogue: readonly CatalogueEntry[],
  handShapes: readonly HandShape[],
): PoseDecision | null {
  const line = sentence.toLowerCase().trim()
  const stance = find(STANCES, line)
  const entry = catalogue.findLast(({ body, description }) => {
    if (body.kind === 'stance') return body.id === stance
    // Her own poses go by their names, such as "Standing 4".
    const [name] = description.toLowerCase().split(';')
    return name.includes(' ') && line.includes(name)
  })
  const sign = find(AUTHORED_SHAPES, line)
  const hand = sign && handShapes.includes(sign) ? sign : undefined
  const arm = find(ARMS, line) ?? (hand && SHOWN[hand])
  const intensity = moreOrLess(line)
  if (!entry && !arm && !hand && !intensity) return null
  const [saidLeft, saidRight] = [/\bleft\b/.test(line), /\bright\b/.test(line)]
  const both = saidLeft === saidRight
  // One hand is enough for a sign.
  const [left, right] = [saidLeft || (both && !(hand && SHOWN[hand])), saidRight || both]
  return {
    ...(entry && { body: entry.id }),
    ...(intensity && { intensity }),
    ...(left && { ...(arm && { leftArm: arm }), ...(hand && { leftHand: hand }) }),
    ...(right && { ...(arm && { rightArm: arm }), ...(hand && { rightHand: hand }) }),
  }
}

/** Reads a wish about the pose she is in, such as "raise your left arm a little". Empty when it is none. */
export function poseEdits(sentence: string): PoseEdit[] {
  const line = sentence.toLowerCase()
  return line.split(/[,;.]|\band then\b|\bthen\b/).flatMap((clause) => readClause(clause.trim()))
}

function readClause(line: string): PoseEdit[] {
  const amount = find(AMOUNTS, line)
  const spot = find(SPOTS, line)
  const limb = /\b(hand|arm|foot|feet|leg|knee|toe|heel)s?\b/.exec(line)
  const which = /\bleft\b/.test(line) ? 'left' : /\bright\b/.test(line) ? 'right' : 'both'
  const hands = which === 'both' ? 'bothHands' : `${which}Hand`
  const feet = which === 'both' ? 'bothFeet' : `${which}Foot`
  const shape = find(SHAPES, line)
  if (shape) return [{ part: hands, action: 'fingers', spot: shape }]
  if (spot && /\b(hand|arm)s?\b/.test(line)) return [{ part: hands, action: 'place', spot }]
  if (/\btip ?toes?\b|\bon (your |her )?toes\b/.test(line)) return [{ part: feet, action: 'tiptoe' }]
  if (/\b(crouch|squat|bend your knees|get lower)\b/.test(line))
    return [{ part: 'body', action: 'lower', amount }]
  if (limb) {
    const direction = find(WAYS, line)
    if (!direction) return []
    const isArm = /hand|arm/.test(limb[1])
    if (!isArm) return [{ part: feet, action: 'move', direction, amount }]
    return [{ part: hands, action: 'move', direction, amount }]
  }
  const direction = find(TURNS, line)
  if (/\b(head|look|nod)\b/.test(line) && direction)
    return [{ part: 'head', action: 'turn', direction, amount }]
  if (/\b(torso|shoulders|chest|lean|bend|twist)\b/.test(line) && direction)
    return [{ part: 'torso', action: 'turn', direction, amount }]
  return /\b(stand (taller|straight)|rise)\b/.test(line)
    ? [{ part: 'body', action: 'raise', amount: 'lot' }]
    : []
}
