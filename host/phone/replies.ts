import { classifyBody } from '../../src/body/body-intent'
import { MOTION, OF_OTHERS } from '../../src/body/body-phrases'
import { consentOf } from '../../src/body/consent'
import { asksToHoldPose, asksToRelax } from '../../src/body/let-go'
import { DETAIL } from '../../src/body/pose-words'
import { langOf, worded } from '../../src/body/sentence'
import { askedMotion, asksToStand, GOING_ON } from '../../src/companion/asked-motion'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { walkAsked } from '../../src/companion/step-back'
import { garmentWishes } from '../../src/looks/garment-wishes'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { poseCalled } from '../called-pose'
import { feelingOf } from '../feelings'
import { isAllWorn } from '../wishes'
import { type Line, saidOf, wordsOf } from '../words'
import { ANSWERS, DOING, isForeign, LISTENING, SPEAKS } from './answers'
import { inEnglish, withChineseNames } from './chinese'

/** What she answers to a line, and what she does with it. */
export interface Reply {
  readonly say: string
  /** One after the other. */
  readonly commands?: readonly AvatarCommand[]
  readonly face?: ExpressionName
  /** Her words alone move her. */
  readonly promises?: true
  /** She leaves the pose that she is in. */
  readonly rests?: true
  /** She puts down what she holds. */
  readonly drops?: true
}

/** As it is before the language is chosen. */
type Answer = Omit<Reply, 'say'> & { readonly say: Line }

export const NOTHING_TO_WEAR: Line = [
  'I have nothing but my fur to wear. It goes with everything!',
  '我只有这身毛，配什么都好看！',
]

const HOLD =
  /\bhold it\b|^hold that\W*$|\b(?:hold|stay|stand|keep) (?:still|where you are|like (?:this|that))\b|^stay\W*$|\bfreeze\b|\bdon't move\b/i
const COMES =
  /^(?:please )?come\b(?! on\b)|\b(?:can|could|will|would) you come\b|\bcome (?:here|over|near|to me)\b|\b(?:closer|zoom in(?! on your (?!face|eyes|head|hair|smile))|close-?up|(?:show me|see) your face)\b/i
/** "I can't stop laughing" and "we don't have enough milk" end nothing. */
const STOPS =
  /(?<!\b(?:\w+n't|cannot|a|the|bus|next) )\bstop\b|(?:^|\b(?:ok|okay|alright|that's|that is|it's),? )enough\b|^停/i
const WALKS: readonly (readonly [RegExp, AvatarCommand, Line])[] = [
  [COMES, { action: 'walk', walk: 'closer' }, ['Here I am.', '我来了。']],
  [STOPS, { action: 'stop' }, ['All right.', '好的。']],
]

/** What she may hold; "it" is that only while she does. */
const PUTS_DOWN =
  /\b(?:put|lay|drop|lower|let go of)(?: (?:down|away))? (?:it|that|(?:(?:the|your|that|this) (?<thing>gun|rifle|weapon|bag)))(?: (?:down|away))?$|(?:放下|收起)/i
/** "Let me see you smile". */
const SEES = /^(?:let me|i want to|can i) see you /
const WAKES = /\bwake up\b/i
const FACES_USER =
  /^(?:look (?:back )?(?:at|to)|face|turn (?:back )?(?:to|towards?)) me(?: again| now)*$|^再?看[着看]?我/
const UP = /\b(?:stand|get) up\b|站起来/i
const STANDS = /\bstand\b/i

/** Whether a line asks her to stay as she is. */
export const asksToHold = (line: string): boolean => HOLD.test(line) || asksToHoldPose(line)

/** "Good boy! Roll over", "no, wave": what comes after may be an order. */
const OPENED =
  /^(?:(?:good (?:girl|boy|dog|puppy)|well done|thanks|thank you|lol|(?:ha|he){2,}h?)(?:\s*[,.!]+\s*| (?!for\b))|no\s*[,.!]+\s*(?!thank))+(\S.*)/i

/** "Stop, that's enough lol" wants her to stop: the laugh is worth no more than a smiley. */
const LAUGHED = /^(.*\w)\W+(?:lol|lmao|(?:ha|he){2,}h?)\W*$/i

/** She says the rest of such a line. */
const SAY = /^\s*say[:,]?\s+(?!(?:hi|hello)\b)(.+)/is
const BACK =
  /\b(?:step|go|move) back\b(?! (?:to|on)\b)|(?<!\b(?:come|get|go|sit|stand) )\bback up(?: a (?:bit|little))?(?: please)?\W*$|\b(?:further|farther) away\b|\bzoom (?:back )?out\b|\b(?:back to|reset) (?:(?:the|your) )?(?:(?:normal|usual|full|whole|old|first) )?(?:view|zoom|distance)(?: please)?\W*$|\ball of you\b|^full body\b|^(?:(?:that's|you're|a bit|way) )*too close\W*$|\b(?:see|show me) your (?:(?:whole|full|entire) )?(?:body|outfit|look|shoes|feet|legs)\b(?! from behind)|往后|后退|退后/i

const DONT = /\b(?:don['’]t|do not|never)\b(?! you\b)|不要|别(?!的|人)/i
/** "Don't come closer", "don't dance". */
const refuses = (line: string): boolean =>
  walkAsked(line, { last: null })?.negated === true ||
  (DONT.test(line) && MOTION.test(line) && !TELLS.test(line))
const DONT_STOP = /\b(?:don['’]t|do not|never) stop\b/i

/** Whether a line asks her to come closer. */
export const asksCloser = (line: string): boolean => COMES.test(line) && !refuses(line)

/** Whether a line asks her to step back. */
export const asksBack = (line: string): boolean => BACK.test(line) && !SAY.test(line) && !refuses(line)

const SAVES = /\b(?:save|keep)\b.*\bpose\b|^(?:please )?save (?:it|this|that)\b/i
const ASKS_WHAT = /\bwhat (?:else )?(?:can you|you can) do\b|\bwhat do you do\b|^help\W*$/i

/** What people call a motion that her menus name otherwise. */
const MEANT: readonly (readonly [RegExp, string])[] = [
  [/\bshake (?:my )?hands?\b|握手/i, 'give'],
  [/\bdancing\b/i, 'dance'],
  [/\bkiss\b/i, 'blow a kiss'],
  [/\bcelebrate\b/i, 'cheer'],
  [/\bhigh five\b/i, 'paw up'],
  [/\b(?:play dead|turn over|(?:lie|lay|roll)(?: down)? on(?:to)? your back)\b|打滚/i, 'roll over'],
  [/\b(?:sleep|bed)\b(?! (?:well|tight))|睡觉/i, 'nap'],
  [
    /\b(?:turn (?:a?round|away)|(?:show me|turn) your back|(?:the|your) back(?= of|\W*$)|from behind)\b/i,
    'turn around, chase tail',
  ],
  [/\b(?:spin|twirl)\b|转.{0,2}[圈身]|转过去/i, 'turn around, chase tail'],
  [/\b(?:speak|bark|howl)\b/i, 'chatter'],
  [/\b(?:belly|tummy) (?:rub|tickle)s?\b/i, 'roll over'],
  [/^(?:go )?(?:fetch|catch)\b(?! (?:you|up)\b)/i, 'jump'],
]

const MAKE =
  '(?:look|be|act|make|pull|do|show|give|blow|put on|stick(?: out)?)(?: me)?(?: (?:an?|your|some)(?: best)?)? '
/** Asked for what a face does: "smile", "blow me a kiss". */
const does = (words: string): RegExp => new RegExp(`^(?:${MAKE})?(?:${words})`)
/** Asked for how a face looks: "look angry", "a sad face". "Sorry I was away" and "angry birds" ask for none. */
const looks = (words: string): RegExp =>
  new RegExp(`^${MAKE}(?:${words})(?: (?:face|at me|for me|now|again))*$|^(?:an? )?(?:${words}) face$`)
const FACES: readonly (readonly [RegExp, ExpressionName])[] = [
  [does('wink'), 'playful'],
  [does('kiss|pout'), 'pout'],
  [does('puppy eyes|cry\\b'), 'sad'],
  [does('tongue'), 'silly'],
  [does('(?:big )?laugh'), 'laugh'],
  [does('(?:big )?smile'), 'beam'],
  [does('flirt|blush'), 'flirty'],
  [does('(?:roll|raise) (?:your eyes|(?:an|your) eyebrows?)'), 'skeptical'],
  [looks('silly|funny|goofy'), 'silly'],
  [looks('happy'), 'beam'],
  [looks('angry|mad|grumpy'), 'angry'],
  [looks('sad|innocent'), 'sad'],
  [looks('guilty|sorry'), 'apologetic'],
  [looks('surprised|shocked'), 'surprise'],
  [looks('serious|strict'), 'stern'],
  [looks('disgusted'), 'disgust'],
  [looks('confused|puzzled|curious'), 'curious'],
  [looks('cute|sexy'), 'flirty'],
]
const faceIn = (request: string) => FACES.find(([words]) => words.test(request))?.[1]

/** Whether a line asks for a face by that word, and for no pose with it. */
export const asksForFace = (line: string): boolean =>
  /\bface\b/i.test(line) && faceIn(normalizeRequest(line)) !== undefined

/** "What a day" asks nothing. */
const ASKS = /^(?:what(?! an?\b)|who|why|when|where|which|how)\b|[?？吗]$/i
/** "Touch your toes", "hug me", "do a push-up". */
const OF_HER =
  /\byour(?:self)?\b|\b(?:thumbs? up|sign|high.five)\b|^(?:please )?(?:\w+ me|(?:do|play|act|sing|try)(?! you))\b|^(?:换|把|给我|帮我)/i
/** "Look left", "dim the lights", "longer nails please". */
const ORDERS = new RegExp(
  [
    '\\bplease\\W*$|^(?:look|turn|face|point|move)(?: to)?(?: the| your)? (?:left|right|up|down|away)\\b',
    '|^(?:dim|tilt|raise|lift|open|close|touch|change|turn (?:on|off)) the\\b|^pretend\\b|^[看转举闭睁]',
  ].join(''),
  'i',
)
const CAN_SHE = /^(?:can|could|will|would) you\b/i

/**
 * Stands in for the app's voice model and its agent: finds what a line asks of her in her own menus,
 * and answers in a sentence. It understands single words, no more. With `byWords` she moves by what she says, and
 * needs no command for it.
 */
export function replyTo(said: string, name: string, menu: MenuCatalogue | null, byWords: boolean): Reply {
  const lang = langOf(said)
  // What a Chinese answer promises is told by no word of her menus.
  const { say, ...rest } = answerTo(said, name, menu, byWords && lang === 'en')
  return { ...rest, say: withChineseNames(worded(lang, ...say)) }
}

function answerTo(said: string, name: string, menu: MenuCatalogue | null, byWords: boolean): Answer {
  const line = inEnglish(said).replace(DONT_STOP, 'keep')
  const order = OPENED.exec(line)?.[1] ?? LAUGHED.exec(line)?.[1]
  const answered = order && answerTo(order, name, menu, byWords)
  if (answered && Object.keys(answered).length > 1) return answered // She does something.
  const only = menu && onlyPose(said, menu)
  if (only) return { say: SHOWS, commands: [{ action: 'pose', id: only.id }] }
  const simple = simpleReply(line, menu)
  // More than a face where she has a motion for it, but for that she would leave a pose.
  const isMore = simple?.face && menu && !isPosed(menu) && clipCalled(line, menu)
  if (simple && !isMore) return simple
  const isOrder = !OF_OTHERS.test(line) && (!TELLS.test(line) || /\byou\b/i.test(line))
  const clip = menu && isOrder && clipIn(line, menu)
  const greets = GREETING.test(line)
  const hello: Line = [`Hi! I’m ${name}.`, `你好！我是${name}。`]
  if (clip && byWords && !greets) {
    const say = `Sure! I’ll show you “${clip.label}”.`
    return { say: [say, say], promises: true }
  }
  if (clip) {
    const motion = { action: 'motion', id: clip.id, commandKey: crypto.randomUUID() }
    // She would sit down again where she sat before the pose that she holds.
    const rises = asksToStand(line) || menu.studio.poses?.holding
    const commands = [...(rises ? gettingUp(menu) : []), motion]
    return { say: greets ? hello : pick(DOING), commands }
  }
  const answer = ANSWERS.find(([words]) => words.test(line))
  if (answer) return { say: answer[1] }
  const pose = menu && isOrder && best(askedIn(line), menu.poses)
  if (pose) return { say: SHOWS, commands: [{ action: 'pose', id: pose.id }] }
  if (greets) return { say: hello }
  if (isForeign(said)) return { say: SPEAKS }
  const asks = ASKS.test(line) && !CAN_SHE.test(line)
  if (asks) return { say: ['I’m not sure, to be honest. What do you think?', '说实话我也不确定，你觉得呢？'] }
  const asked = [MOTION, OF_HER, ORDERS, CAN_SHE].some((words) => words.test(line))
  const wants = isOrder && (asked || garmentWishes(line).length > 0)
  return { say: wants ? UNABLE : pick(LISTENING) }
}

/** To what needs none of her motions and poses: talk, a walk, a face. Null for anything else. */
export function simpleReply(line: string, menu: MenuCatalogue | null): Answer | null {
  const said = SAY.exec(line)
  if (said) {
    const say = said[1].charAt(0).toUpperCase() + said[1].slice(1)
    return { say: [say, say] }
  }
  if (asksToRelax(line)) {
    const say = ['Ah, that’s better.', '啊，舒服多了。'] as const
    const rises = menu && STANDS.test(line)
    return { say, commands: rises ? gettingUp(menu) : [{ action: 'stop' }], rests: true }
  }
  // She may be napping, or lie in a pose that she was asked for.
  if (WAKES.test(line))
    return { say: ['I’m awake!', '我醒啦！'], commands: [{ action: 'stop' }], rests: true }
  const consent = consentOf(line)
  if (consent) return { say: consent === 'yes' ? ['Great!', '太好了！'] : ['All right!', '好吧！'] }
  const request = normalizeRequest(line).replace(GOING_ON, '').replace(SEES, '')
  const letGo = PUTS_DOWN.exec(request)
  if (letGo && menu?.current.prop) return { say: ['There.', '放好了。'], drops: true }
  if (letGo?.groups?.thing) return { say: ['My hands are empty.', '我手里什么都没有。'] }
  if (HER_MOOD.test(line)) return { say: ['Me? I’m fine, now that you’re here!', '我吗？有你在就很好呀！'] }
  // She may look elsewhere in a pose or a move.
  if (FACES_USER.test(request)) {
    return { say: ['I’m all yours.', '我看着你呢。'], commands: [{ action: 'stop' }], rests: true }
  }
  const face = faceIn(request)
  const feeling = feelingOf(line)
  if (feeling && !face) return { say: feeling.reply }
  if (refuses(line) || asksToHold(line)) {
    return { say: ['I won’t move.', '我不动。'], commands: [{ action: 'stop' }] }
  }
  for (const [words, command, say] of WALKS) if (words.test(line)) return { say, commands: [command] }
  if (
    menu?.outfits.length === 0 &&
    (WORN.test(line) || isAllWorn(request) || classifyBody(line)?.kind === 'look')
  )
    return { say: NOTHING_TO_WEAR }
  if (menu && WORN.test(line)) return { say: wornLine(menu) }
  if (face) return { say: SHOWS, face }
  if (SAVES.test(line)) return { say: ['There’s nothing new to save right now.', '现在没有可以保存的。'] }
  if (!menu || !ASKS_WHAT.test(line)) return null
  const ideas = ideasIn(menu).slice(0, 3)
  return {
    say: [
      `Lots! Try “${ideas.map(({ label }) => label).join('”, “')}”, or look at my menus below.`,
      '很多呀！试试“跳个舞”“转个圈”“笑一个”，或者看看下面的菜单。',
    ],
  }
}

const SHOWS: Line = ['Like this?', '这样吗？']
const UNABLE: Line = [
  'I don’t know how to do that yet. Ask me what I can do!',
  '这个我还不会。问问我会什么吧！',
]

/** "Why are you sad?", "you look tired": somebody cares about her, and asks for nothing. */
export const HER_MOOD =
  /(?:\bare you|^(?:why do )?you look) (?:\w+ )?(?:sad|unhappy|angry|mad|upset|tired|sick|lonely|scared|worried|hurt)\b/i

const WORN = /\bwhat (?:are you wearing|do you have on)\b|你.{0,2}穿(?:的是|着|了)?什么(?!好)/i
const NO_CLOTHES: readonly string[] = ['skin', 'eyes', 'hair']

/** What she wears, by the parts of her whose colours show. */
function wornLine({ studio, current, textures }: MenuCatalogue): Line {
  const worn = (studio.looks.slots ?? []).filter((slot) => !NO_CLOTHES.includes(slot))
  const pieces = worn.map((slot) => {
    const colour = textures.find(({ id }) => id === current[`texture:${slot}`])?.label.toLowerCase()
    return [colour, slot.replaceAll('-', ' ')].filter(Boolean).join(' ')
  })
  return [
    `My ${new Intl.ListFormat('en-GB').format(pieces)}. Do you like it?`,
    `我穿着${new Intl.ListFormat('zh').format(pieces)}。好看吗？`,
  ]
}

/** Lines that tell or ask something. With a "you" in it, one may still want something of her. */
const TELLS =
  /^(?:(?:oh|well|so|and|but|today|yesterday),? )*(?:i|we|my|your|our|he|she|they|it|that|this|who|why|when|where|which|(?:what|how)(?! about)|the (?:[\w'-]+ ){1,8}(?:was|were|looked|had))\b/i
const GREETING =
  /^(?:say )?(?:hi|hello|hey|good (?:morning|evening|afternoon))\b|\bwho are you\b|\byour name\b|^(?:你好|嗨|早安|早上好|下午好|晚上好)|你是谁|你叫什么/i

/** She does these by herself: a "stand" or a "look" asks for none of them. */
const OWN_ACCORD = /^(?:talking|idle)$/i

/** What she may be asked for, in any order. */
function ideasIn({ clips, poses }: MenuCatalogue): readonly MenuEntry[] {
  const moves = clips.filter(({ category }) => !OWN_ACCORD.test(category))
  return (moves.length > 0 ? moves : [...poses]).sort(() => Math.random() - 0.5)
}

const ANY_MOVE = /^(?:please )?(?:do something(?: \w+)?|entertain me)\W*$/i

/** The one of her motions that a line asks for. */
export const clipIn = (line: string, menu: MenuCatalogue): MenuEntry | null => {
  const orderly = menu.clips.filter(({ category }) => !OWN_ACCORD.test(category))
  if (ANY_MOVE.test(line)) return pick(orderly)
  return clipNamed(line, menu) ?? best(askedIn(line), orderly, ({ category }) => category)
}

/** The pose that a line asks for by name, for who has no others than those of the menu. */
export const onlyPose = (line: string, { poses, studio }: MenuCatalogue): MenuEntry | undefined =>
  studio.poses ? undefined : poseCalled(line, poses)

/** The motion that a line asks for by its name, and nothing else. */
export function clipNamed(line: string, { clips }: MenuCatalogue): MenuEntry | undefined {
  const asked = askedMotion(line, new Map(clips.map((clip) => [clip.id, clip])))
  return clips.find(({ id }) => id === asked || `clip:${id}` === asked)
}

/** The motion that a line asks for by its whole name, or by what people call it. */
export function clipCalled(line: string, menu: MenuCatalogue): MenuEntry | null {
  const clip = clipIn(line, menu)
  const isWhole = clip && (clip === clipNamed(onceUp(line), menu) || saidOf(clip.label, askedIn(line)) === 1)
  return isWhole ? clip : null
}

/** What a line asks for after rising. */
const onceUp = (line: string): string => (asksToStand(line) ? line.replace(UP, '') : line)

/** What a line speaks of, as her menus call it. To rise first is no part of it. */
const askedIn = (line: string): Set<string> =>
  new Set(wordsOf(MEANT.reduce((text, [words, name]) => text.replace(words, name), onceUp(line))))

const NOT_STANDING = /sit|lie|lying|kneel|crawl|hind/i

/** After a motion she goes back to her own pose: one who sits is given another first. */
function gettingUp({ poses, current }: MenuCatalogue): AvatarCommand[] {
  const now = poses.find(({ id }) => id === current.pose)
  const standing = poses.find(({ glyph }) => glyph === 'stand')
  return now && standing && NOT_STANDING.test(now.label) ? [{ action: 'pose', id: standing.id }] : []
}

const isPosed = (menu: MenuCatalogue): boolean =>
  menu.studio.poses?.holding === true || gettingUp(menu).length > 0

/** What a line keeps her busy with before she answers. */
export function taskOf(line: string): 'think' | 'search' | 'create' {
  if (/\b(find|search|look up|where|when|who|weather|news)\b/i.test(line)) return 'search'
  return /\b(write|draw|make|invent|compose)\b/i.test(line) ? 'create' : 'think'
}

/** The entry whose label shares most with the words, and half of it at least; else one of a category that they name. */
function best<Entry extends MenuEntry>(
  asked: ReadonlySet<string>,
  entries: readonly Entry[],
  categoryOf: (entry: Entry) => string = () => '',
): Entry | null {
  // "The other hand" asks for no hand heart, and "look over there" for no roll over.
  const names = ({ label }: Entry) =>
    wordsOf(label).some((word) => asked.has(word) && !DETAIL.test(word) && word !== 'over')
  const share = (entry: Entry) => (names(entry) ? saidOf(entry.label, asked) : 0)
  const most = Math.max(0, ...entries.map(share))
  const alike = most >= 0.5 ? entries.filter((entry) => share(entry) === most) : []
  // "Give me your paw" is all of "Give paw", and all of "Paw up" too.
  const length = ({ label }: Entry) => wordsOf(label).length
  const longest = Math.max(0, ...alike.map(length))
  const found = alike.filter((entry) => length(entry) === longest)
  const related = entries.filter((entry) => wordsOf(categoryOf(entry)).some((word) => asked.has(word)))
  return pick(most < 1 && related.length > 0 ? related : found) ?? null
}

function pick<Value>(values: readonly Value[]): Value {
  return values[Math.floor(Math.random() * values.length)]
}
