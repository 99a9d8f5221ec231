import { BODY_STANCES } from '../../src/poses/written/body-stances'
import type { ArmPlace, CatalogueEntry, HandShape, PoseDecision } from '../../src/poses/written/pose-in-words'
import { moreOrLess } from './follow-ups'
import { handsIn } from './hand-words'
import { AMOUNTS, find, type Words } from './line-words'

/** Signs of a hand, by the words for them. */
export const SIGNS: Words<HandShape> = [
  [/\bfists?\b|^flex\b/, 'fist'],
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

/** What is said of the legs of somebody who stands: nobody gets up to spread them. */
const LEGS: Words<string> = [
  // By a bit they go from where they are.
  [
    /^(?!.*\b(bit|little|slightly)\b).*(\b(feet|legs) (wide )?apart\b|\b(spread|open) (your |her )?(feet|legs)\b)/,
    'wide',
  ],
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
  [/\bstand (normally|naturally|relaxed|up straight|straight|tall)\b|^straighten up\b/, 'natural'],
]

const ARMS: Words<ArmPlace> = [
  [/^(have |take |do )?(a )?(good |big |long |little )?stretch$/, 'reach'],
  [/^(turn )?(your )?((left|right) )?palms? (facing )?up(wards)?$/, 'offer'],
  [
    /\bshow\b.*\b(palms?|hands?)\b|\bpalms? (out|forwards?|(to|towards) me)\b|\bhigh[- ]five\b|^flex\b/,
    'wave',
  ],
  [/^shake (my )?hands?\b/, 'offer'],
  [/\b(hand|arm)s? (up )?to shoulder (height|level)$/, 'side'],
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
  [/\barms?\b.*\b(hang|relax)\w*\b|\b(relax|drop|uncross|unfold)\b.*\b(arm|elbow)s?\b/, 'relaxed'],
  [/\b(uncross|unfold)\b.*\bhands?\b|\b(arms?|hands?) (down )?(by|at) your sides?$/, 'relaxed'],
  [/^(?!.*\braise)(?=.*\bbend\b).*\b(arm|elbow)s?\b/, 'open'],
  [/^((put|take|bring) )?(your |her )?(left |right |both )?(arms?|hands?) (back )?down$/, 'relaxed'],
  [/\blower (your |her )?(left |right |both )?(arms?|hands?)( all the way)?$/, 'relaxed'],
  [/\bhands? in (your |her )?lap\b/, 'lap'],
  [/\bhands? (on|to) (your |her |the )?hips?\b/, 'hip'],
  [/\bhands? behind (your |her )?head\b/, 'head'],
]

/** One that goes to a place on her isn't just raised. */
const RAISES =
  /^(?!.* to your )(?:.*\b)?(?:raise|lift|put up) (?:your |her )?(?:left |right |both )?(arm|hand)s?\b/

/** How high an arm is that was raised so far: 0 at her hips and 1 at her shoulders. */
const RAISED: ReadonlyMap<string, readonly [place: ArmPlace, height: number]> = new Map([
  ['little', ['low', 0.1]],
  ['hand', ['wave', 1.4]],
  ['arm', ['diagonal', 1.7]],
  ['lot', ['reach', 2]],
])
const NEAR = 0.15

/** Where a line raises an arm to. One that is up there already goes further in small steps. */
function raised(line: string, height: number, stands: boolean): ArmPlace | undefined {
  const limb = RAISES.exec(line)?.[1]
  const amount = find(AMOUNTS, line)
  // From her lap it would go aside instead of up.
  if (amount === 'little' && !stands) return undefined
  const [place, level] = (limb && RAISED.get(amount ?? limb)) || []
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
  /** The foot that she holds up while she stands on the other one. */
  readonly lifted: 'leftFoot' | 'rightFoot' | null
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
  const sign = find(SIGNS, line)
  const hand = sign && handShapes.includes(sign) ? sign : undefined
  const where = line.replace(WITH, '')
  const shown = hand === 'point' ? find(POINTS, where) : hand && SHOWN[hand]
  const told = handsIn(line)
  // One hand is enough for a sign.
  const part =
    !shown || told !== 'bothHands' || /\bboth\b/.test(line)
      ? told
      : /\bleft\b/.test(where)
        ? 'leftHand'
        : 'rightHand'
  // She doesn't point across herself.
  if (hand === 'point' && (part === 'leftHand' ? /\bright\b/ : /\bleft\b/).test(where)) return null
  const [left, right] = [part !== 'rightHand', part !== 'leftHand']
  const height = Math.max(left ? hands.left : -1, right ? hands.right : -1)
  const place = find(ARMS, line) ?? shown ?? raised(line, height, stands)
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
