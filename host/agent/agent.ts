import { namesClothes } from '../../src/body/clothes-words'
import { langOf, worded } from '../../src/body/sentence'
import { normalizeRequest, withoutName } from '../../src/companion/normalize-request'
import type { MenuCatalogue } from '../../src/stage/menus'
import { spelledRight } from '../mind/spelling'
import { VERBS } from '../mind/verbs'
import { announce } from './announce'
import { type Answer, answer, wordsFor } from './answers'
import { libraryPose } from './choose'
import {
  deedsOf,
  isRefused,
  isWish,
  lastWish,
  move,
  nameOf,
  oneLook,
  type ToolCall,
  type Wish,
} from './deeds'
import { changed, goneOn, nameAsked, POSED } from './follow-up'
import { hear, LEANING, type Part, THEN } from './hear'
import { TOLD } from './listen'
import { passedOn } from './pass-on'
import { sumIn } from './work-out'

/** What the agent knows when a line comes. */
export interface Situation {
  readonly name: string
  /** Null for who has nothing to offer, or isn't there yet. */
  readonly menu: MenuCatalogue | null
  /** What it made of the lines before, the newest last. */
  readonly thoughts: readonly Thought[]
  /** Her page has asked something, and waits for a yes or a no. */
  readonly asked: boolean
}

/** What the agent makes of a line. */
export interface Thought extends Answer {
  /** What she says in a call as she begins; empty for talk. */
  readonly announces: string
  /** One after the other. */
  readonly deeds: readonly ToolCall[]
  /** What she says once they are under way, to what else the line asks. */
  readonly besides: string
  /** The line itself. */
  readonly heard: string
}

export const NOTHING: Thought = {
  say: '',
  announces: '',
  deeds: [],
  besides: '',
  heard: '',
  topic: '',
  offers: [],
  task: 'think',
}

/**
 * Stands in for the app's agent and its voice model: what she says to a line, and what she does. It chooses from what
 * her page offers, and hands on the user's own words where a tool takes words.
 */
export async function think(typed: string, situation: Situation): Promise<Thought> {
  return { ...(await thoughtOn(typed, situation)), heard: typed }
}

async function thoughtOn(typed: string, situation: Situation): Promise<Thought> {
  const said = withoutName(typed, situation.name).replace(CALL, '')
  // Names aren't to be spelled right.
  const passed = passedOn(said)
  if (passed) {
    const { say, rest, greets } = passed
    const asked = rest ? await think(rest, situation) : NOTHING
    // Who greets somebody waves.
    const thought = greets && asked.deeds.length === 0 ? await think('wave', situation) : asked
    if (thought.deeds.length > 0) return { ...thought, say: '', besides: say }
    // "Say hi to my brother and give him a thumbs up."
    return { ...NOTHING, say: thought.topic ? `${say} ${thought.say}` : say }
  }
  const line = afterSecondThoughts(await spelledRight(said))
  const next = await goneOn(line, situation)
  if (next.length > 0) return doing(next, line, '')
  const last = situation.thoughts.at(-1) ?? NOTHING
  const subject = line.length <= SHORT && isWish(last) ? (last.deeds.at(-1)?.tool ?? 'talk') : undefined
  const parts = await withOnePose(await hear(line, subject), line)
  return (await answerToHer(parts, line, situation)) ?? carryOut(withReason(parts, line), line, situation)
}

/** "Sit, no wait, stand": only the last of it holds. "The red one, no wait, blue" still needs its beginning. */
function afterSecondThoughts(line: string): string {
  const rest = line.replace(SECOND_THOUGHTS, '')
  return rest.split(/\s/).length > 1 || VERBS.has(normalizeRequest(rest)) ? rest : line
}
const SECOND_THOUGHTS =
  /^.+?\b(?:no,? (?:wait|actually)|wait,? (?:no|actually)|actually,? no|scra(?:tch|p) that|never ?mind(?=[,.!]| just)|forget (?:it|that)(?=[,.!]| just))\b[\s,.!…]*(?:(?:leave|forget) (?:it|that)[\s,.!…]*)?(?:just )?(?=\S)/i

/** 来，拍张照 asks nobody to come. */
const CALL = /^来+[，,！!] ?(?=.)/

/** Characters of a line that may leave open what it is about. Who tells a story says it all. */
const SHORT = 60

/** What a yes or a no comes to after she has asked or proposed something; null where it answers nothing. */
async function answerToHer(
  [{ topic }, ...others]: readonly Part[],
  line: string,
  situation: Situation,
): Promise<Thought | null> {
  if (others.length > 0 || !/^(?:yes|no)$/.test(topic)) return null
  if (situation.asked) return { ...NOTHING, deeds: await deedsOf({ want: 'keep', line }, situation) }
  const [offer] = situation.thoughts.at(-1)?.offers ?? []
  return offer && topic === 'yes' ? doing([move(offer)], line, '') : null
}

/**
 * "We're off to the beach, get changed" tells for what, and "no, blue" that it's about what she has just put on. "You'll
 * freeze, where's your coat?" asks for no answer.
 */
function withReason(parts: readonly Part[], line: string): readonly Part[] {
  const isOfClothes = ({ want, topic }: Part) => OF_CLOTHES.test(want) || /clothes$/.test(topic)
  const wishes = parts.filter(({ want }) => OF_CLOTHES.test(want))
  if (wishes.length !== 1) return parts
  const [wish] = wishes
  const isOnly = parts.every((part) => isOfClothes(part) || (part.want === 'talk' && !waits(part)))
  if (!isOnly && (!IT.test(wish.line) || namesClothes(wish.line))) return parts
  return parts.flatMap((part) => (part === wish ? { ...part, line } : isOfClothes(part) ? [] : part))
}
/** "Those shoes are awful. Is that new? Change them." "We're off to the beach, get changed and give me a twirl." */
const IT = /\b(?:it|them|em)\b|^(?:go |please )*(?:and )?get (?:changed|dressed|ready)\W*$/i
const OF_CLOTHES = /^(?:look|restyle|pick|other|earlier)$/

async function carryOut(parts: readonly Part[], line: string, situation: Situation): Promise<Thought> {
  const lang = langOf(line)
  if (parts.every((part) => isHeld(part, situation)))
    return { ...NOTHING, say: worded(lang, ...wordsFor('stop')) }
  // "What's that one called?" sounds much like "another one".
  const name =
    parts.every(({ want }) => want === 'talk' || LEANING.has(want)) && (await nameAsked(line, situation))
  if (name) return { ...NOTHING, say: name }
  const asks: Part[] = []
  const found: ToolCall[] = []
  for (const part of parts.filter((one) => !isHeld(one, situation))) {
    const { want, topic } = part
    const deeds = want === 'talk' ? [] : await toolsFor({ want, line: part.line }, situation, found)
    const isPlain = want === 'talk' && topic !== 'unable'
    found.push(...deeds)
    if (deeds.length === 0) asks.push(isPlain ? part : { ...part, topic: reasonAgainst(part, situation) })
  }
  if (found.length === 0) return { ...NOTHING, ...(await answerAll(inOne(asks, line), situation)) }
  // "Turn around, I want to see the back" names one move twice.
  const deeds = oneLook(found.filter((deed, i) => i === 0 || nameOf(deed) !== nameOf(found[i - 1]!)))
  // "He wasn't looking, one more" tells why.
  const isReason = ({ topic }: Part) => TOLD.test(topic) && parts.some(({ want }) => LEANING.has(want))
  const questions = asks.filter((ask) => waits(ask) && !isReason(ask))
  const answers = questions.length > 0 ? await answerAll(questions, situation) : NOTHING
  const besides = sumIn(line, lang) || answers.say
  return doing(THEN.test(line) ? deeds : forPhoto(deeds), line, besides)
}

/** "A grey one", of what she hasn't got. */
const ONE = /\bones?[.!?]*$/i

/** "Smile, but keep your eyes closed" changes what the line itself has `begun` with. */
function toolsFor(
  wish: Wish,
  situation: Situation,
  begun: readonly ToolCall[],
): Promise<readonly ToolCall[]> {
  const isLeft = ONE.test(wish.line) && lastWish(situation)?.deeds.at(-1)?.isRefused
  if (wish.want === 'look' && isLeft) return changed({ ...wish, want: 'restyle' }, situation)
  if (!LEANING.has(wish.want)) return deedsOf(wish, situation)
  const thoughts = [...situation.thoughts, ...(begun.length > 0 ? [{ ...NOTHING, deeds: begun }] : [])]
  return changed(wish, { ...situation, thoughts })
}

function doing(deeds: readonly ToolCall[], line: string, besides: string): Thought {
  const lang = langOf(line)
  const [{ says, tool }] = deeds
  const isQuiet = deeds.some(({ tells }) => tells)
  // "Put a dress on and curtsy": that it's only a bow is said as well.
  const others = deeds.slice(isQuiet ? 0 : 1).flatMap((deed) => (deed.says ? worded(lang, ...deed.says) : []))
  return {
    ...NOTHING,
    say: isQuiet ? '' : worded(lang, ...(says ?? wordsFor(tool))),
    announces: says && !isQuiet ? worded(lang, ...says) : announce(line),
    deeds,
    besides: [...others, besides].filter(Boolean).join(' '),
  }
}

/** "Sit on the floor, legs out" is one pose, told more closely. */
const LIMB =
  /^(?:your |the |both )?(?:legs?|feet|foot|knees?|arms?|hands?|elbows?|chin|head|back|shoulders?|eyes)\b|^[双两]?[手腿脚]/i

/** She stands up to stretch, and sits on the floor to hug her knees. */
const ON_THE_WAY = /^her-s/
const PLAIN = /^(?:go |just )*(?:sit|lie|stand|get)(?: (?:down|up|there|on the (?:floor|ground)))*$/

/** "Kneel down and hug yourself": she holds one pose of her library, and says so of the others. */
async function withOnePose(parts: readonly Part[], line: string): Promise<readonly Part[]> {
  const poses = parts.filter(({ want, line: words }, i) => want === 'pose' && !(i > 0 && LIMB.test(words)))
  if (poses.length < 2 || THEN.test(line)) {
    const isDetail = (part: Part) => part.want === 'pose' && !poses.includes(part)
    return poses.length > 0 ? parts.filter((part) => !isDetail(part)) : parts
  }
  const words = poses.map((part) => part.line)
  const [whole, ...each] = await Promise.all([line, ...words].map(libraryPose))
  // "Sit down, cross your legs": she sits for it.
  const isOnTheWay = (i: number) => ON_THE_WAY.test(each[i]) || PLAIN.test(normalizeRequest(words[i]))
  const first = each.findIndex((pose, i) => pose && !isOnTheWay(i))
  const held = whole ? each.lastIndexOf(whole) : first
  const one = { ...poses[Math.max(0, held)], ...(held < 0 && { line: words.join(', ') }) }
  return parts.flatMap((part) => {
    const i = poses.indexOf(part)
    if (i < 0) return part
    if (i === Math.max(0, held)) return one
    const isPartOfIt = held < 0 || each[i] === each[held] || isOnTheWay(i)
    return isPartOfIt ? [] : { ...part, want: 'talk', topic: 'unable both' }
  })
}

/** "Stay like that" stops nothing that she holds. */
const isHeld = ({ want, line }: Part, situation: Situation): boolean =>
  ((want === 'stop' && HOLD.test(line)) || (want === 'change' && HOLD_IT.test(line))) &&
  POSED.has(lastWish(situation)?.deeds.at(-1)?.tool ?? 'stop')
/** No "hold it higher". */
const HOLD_IT = /\b(?:hold|keep) (?:it|that)(?: there)?(?:$|[,.!])/i
const HOLD = /\b(?:hold|stay|keep|remain|freeze|still|don't move)\b|保持|别动/i

/** As she is to look in a photo she looks before it: "take one more, but sitting down". "And smile this time" is no second one. */
const forPhoto = (deeds: readonly ToolCall[]): readonly ToolCall[] =>
  deeds
    .toSorted((a, b) => Number(a.tool === 'photo') - Number(b.tool === 'photo'))
    .filter((deed, i, all) => deed.tool !== 'photo' || nameOf(deed) !== nameOf(all[i - 1] ?? deed) || i === 0)

/** What she answers to a wish that came to nothing. */
function reasonAgainst({ want, line }: Part, situation: Situation): string {
  if (want === 'drop') return 'empty'
  // On a phone she stays in her view.
  if (want === 'aside') return want
  if (isRefused({ want, line }, situation)) return lastWish(situation)!.topic
  if (/^(?:look|restyle|pick|keep)$/.test(want) && !situation.menu?.outfits.length) return 'furry'
  // "Another one", after a joke.
  return LEANING.has(want) ? (lastWish(situation)?.topic ?? 'first') || 'unable change' : 'unable'
}

/** Talk that tells of something, or only says something nice: nobody waits for an answer before what else is asked. */
const REMARKS = /^(?:$|(?:first|news|greeting|thanks|praise|love|sorry|insult|yes|no|what|care|funny)\b)/
const waits = ({ topic }: Pick<Part, 'topic'>): boolean => !REMARKS.test(topic)

/** "Right, bed. Thanks for the chat" is one thing to answer, "how are you? Tell me a joke" is two. */
const inOne = (asks: readonly Part[], line: string): readonly Part[] => {
  const questions = asks.filter((ask) => waits(ask) && !TOLD.test(ask.topic))
  const isTalk = asks.every(({ want }) => want === 'talk')
  return isTalk && questions.length < 2 ? [{ ...(questions[0] ?? asks[0]), line }] : asks
}

/** Her answers to several questions: "glasses off and hair up" are two things that she can't do. */
async function answerAll(asks: readonly Part[], situation: Situation): Promise<Answer> {
  const questions = asks.filter(waits)
  const about = new Map((questions.length > 0 ? questions : asks.slice(0, 1)).map((ask) => [ask.topic, ask]))
  // "You all right? How was your day?" is one question.
  if (about.size > 1) about.delete('wellbeing')
  const all = await Promise.all([...about.values()].map((ask) => answer(ask, situation)))
  const topic = all.map((one) => one.topic).find(Boolean) ?? ''
  return { ...all.at(-1)!, topic, say: all.map(({ say }) => say).join(' ') }
}
