import { avatarIntent, isSpatialAction } from './avatar-intent'
import { isChinese, normalizeRequest, withoutHesitation } from './normalize-request'
import { oneOf, phrases } from './phrases'

/** What happened to her last. It decides what a bare "go back" means. */
export type LastChange = 'move' | 'look'

export const LAST = Object.freeze({ move: 'move', look: 'look' }) satisfies Record<string, LastChange>

export interface AskedWalk {
  /** "back", "closer", "come", "follow", "stay", "walk-around", "run-around", or "go-" and a place. */
  readonly action: string
  /** She was asked not to. */
  readonly negated: boolean
}

/** "Go back" and nothing more: after a move she steps back, after a new look she gets the old one. */
const GO_BACK = /^(?:(?:go|get) back(?: again)?|退?回去(?:一点儿?|点儿?|一些)?)$/

/** A clause of these words tells only how far she is to go: "go back a little more", "take a few steps back". */
const STEPPING: ReadonlySet<string> = new Set(
  [
    'go get move step stand walk scoot back take make steps away off up further farther far way right',
    'a an one two three few couple of tiny wee little bit touch some more much even again now still just please',
    'from me the camera screen no i said then and so but oh hey love dear',
  ].flatMap((words) => words.split(' ')),
)
const AWAY = /\b(?:back|away|further|farther)\b/
/** So far nobody goes back to an earlier look. */
export const HOW_FAR =
  '(?:a (?:(?:little|tiny|wee|good) )?(?:bit|little|touch|step|way)|a (?:few|couple of) \\w+|some|more|much|further|farther|far|way|\\w+ steps?)'
/** Something of her is out of the picture. */
export const TO_SEE = oneOf(
  "(?:can(?:'t|not| not| only| barely| hardly)?|could|until i|till? i|to) see",
  'see (?:\\w+ ){0,3}(?:of you|your|whole|full|feet|shoes|legs|toes?)',
  'head to toe|cut off|(?:too|so|that|very|a bit) (?:close|near)',
)
const SOME = phrases(`${HOW_FAR}|steps?`)
const SEES = phrases(TO_SEE)
/** Where a step ends and something else begins. "And dance" is another wish, which nobody may miss. */
const CLAUSES =
  /[,.;!?]+ *| (?=(?:so|until|till?|to|because|cause|cos) (?:that )?(?:i|we|my|see)\b|and let me\b)/i

/** Whether a line has her go farther away, whatever it says about that. */
function asksForDistance(said: string): boolean {
  const isToSee = SEES.test(said)
  return said.split(CLAUSES).some((text) => {
    const clause = normalizeRequest(text)
    const words = clause.split(/[^a-z']+/)
    const isStep = words.length > 1 && AWAY.test(clause) && words.every((word) => STEPPING.has(word))
    return isStep && (isToSee || SOME.test(clause))
  })
}

const DONT = new RegExp(
  [
    "^(?:(?:please|pls|and|but|so|oh|ok|okay|no)[,，]? )*(?:don't|dont|do not|never|not) (?:you )?(?:dare )?",
    '^[请你]*(?:不要|别|不用|不能|不许|不准)再?',
  ].join('|'),
)
const ENDS_ON_DONT = /(?:\b(?:don't|dont|do not|never)|不要|别|不用)[\s,，.…-]*$/i

/** Whether a line asks her to step back. */
export function stepBack(line: string, { last }: { readonly last: LastChange | null }): 'back' | null {
  const said = withoutHesitation(line)
  if (GO_BACK.test(normalizeRequest(said))) return last === LAST.move ? 'back' : null
  return avatarIntent(said) === 'back' || asksForDistance(said) ? 'back' : null
}

/** "Ok go back a bit and dance". "Go back to work" is somewhere else. */
const GOES_BACK =
  /(?<=^(?:(?:no|ok|okay|now|and|please|(?:can|could) you|you can),? )*)(?:go back(?: to (?:normal|where you were))?|back to normal)(?=(?: (?:a (?:little )?bit|a little|some|more|again|now|please))*(?:\W*$|,? (?:and|then)\b|, ))/i

/** A line after a move: where "go back" begins it, in words that can't mean her last look. */
export const withStepBack = (line: string): string => line.replace(GOES_BACK, 'step back')

/** The line ends on a "don't", which turns the next one around. */
export const negated = (line: string): boolean => ENDS_ON_DONT.test(line)

/** The walk that a line asks for. `prior` is the line that this one continues, or the empty text. */
export function walkAsked(
  line: string,
  { last, prior = '' }: { readonly last: LastChange | null; readonly prior?: string },
): AskedWalk | null {
  const said = withoutHesitation(line)
  const action = walkIn(said, last)
  if (action) return { action, negated: negated(prior) }
  const request = normalizeRequest(said)
  const refused = request.replace(DONT, '')
  const left = refused !== request && refused ? walkIn(refused, last) : null
  return left ? { action: left, negated: true } : null
}

function walkIn(said: string, last: LastChange | null): string | null {
  if (stepBack(said, { last })) return 'back'
  const action = avatarIntent(said)
  return action && action !== 'back' && isSpatialAction(action) ? action : null
}

const WALKING: ReadonlyMap<string, string> = new Map([
  ['closer', 'coming closer'],
  ['back', 'stepping back'],
  ['come', 'coming over to your cursor'],
  ['follow', 'following your cursor'],
  ['walk-around', 'walking around the screen'],
  ['run-around', 'running around the screen'],
  ['stay', 'staying where she is'],
])
const PLACES: ReadonlyMap<string, string> = new Map([
  ['top', 'top of the screen'],
  ['bottom', 'bottom of the screen'],
  ['left', 'left side of the screen'],
  ['right', 'right side of the screen'],
  ['center', 'middle of the screen'],
])

/** What she is doing on a walk, as words: "stepping back". */
export function walking(action: string): string {
  if (!action.startsWith('go-')) return WALKING.get(action) ?? 'moving'
  const place = action.slice('go-'.length)
  return `walking to the ${PLACES.get(place) ?? `${place.replace('-', ' ')} corner`}`
}

const LINES = Object.freeze({
  en: Object.freeze({ done: 'Okay, stepping back.', refused: 'I can’t step back right now.' }),
  zh: Object.freeze({ done: '好的，我往后退。', refused: '我现在退不了。' }),
})

/** What she says about a step back that was typed, in the language of the line that asked. */
export const stepLine = (done: boolean, asked: string): string =>
  LINES[isChinese(asked) ? 'zh' : 'en'][done ? 'done' : 'refused']
