import { namesClothes } from '../../src/body/clothes-words'
import { corrected } from '../../src/body/corrected'
import { asksByName } from '../../src/body/saved-looks'
import { langOf, worded } from '../../src/body/sentence'
import { asksWhatBecame } from '../../src/body/what-became'
import { asksWhichIsBetter } from '../../src/body/which-is-better'
import { withoutName } from '../../src/companion/normalize-request'
import type { MenuCatalogue } from '../../src/stage/menus'
import { type Answer, answer, wordsFor } from './answers'
import {
  askPage,
  clothesIn,
  deedsOf,
  lacks,
  lastDone,
  look,
  move,
  nameOf,
  type ToolCall,
  upFirst,
  wantOf,
  whatSheWears,
} from './deeds'
import { keptFace, onlyTells, wantsMore } from './faces'
import { hear, LEANING, type Part } from './hear'
import { agrees } from './yes'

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
  /** What of her clothes the line only remarks on: "fix it" may come next. */
  readonly clothes?: string
}

export const NOTHING: Thought = {
  say: '',
  announces: '',
  deeds: [],
  besides: '',
  topic: '',
  offers: [],
  task: 'think',
  chance: 0,
  heard: '',
}

/** What she answers to a wish that she can't meet, by its kind. */
const REASONS: ReadonlyMap<string, string> = new Map([
  ['look', 'furry'],
  ['restyle', 'furry'],
  ['show', 'furry'],
  ['motion drop', 'empty'],
  ['motion aside', 'aside'],
])
/** Talk that waits for an answer, whatever else the line asks for. */
const WAITS =
  /^(?:joke|story(?! (?:mine|talk|stay)\b)|say|luck|facts|likes|opinion|plans|real(?! (?:listening|memory|missed|role|told)\b)|name(?! (?:nick|yours)\b)|wellbeing(?! (?:back|body|boring)\b)|day|abilities|aside|call|clothes|empty|foreign|furry|naked|task|turn|unable|who)\b/
/** Less surely it is a remark, and an answer to it would come out of nowhere. */
const SURELY = 0.6

/** What she can tell more of: "another one". */
const TOLD = /^(?:joke|story (?:tale|facts|riddle))/

/**
 * Stands in for the app's agent and its voice model: what she says to a line, and what she does. It chooses from what
 * her page offers, and hands on the user's own words where a tool takes words.
 */
export async function think(typed: string, situation: Situation): Promise<Thought> {
  const line = corrected(withoutName(typed, situation.name))
  const last = situation.thoughts.at(-1)
  const heard = await hear(line, {
    done: lastDone(last ? [last] : []).map(wantOf),
    lacks: (want) => lacks(want, situation.menu),
    wearsSaved: (words) => asksByName(words, situation.menu?.studio.looks.mine ?? []),
  })
  // Without "hey Sarah" nobody knows "what is up" for a hello.
  const isTalk = heard.length === 1 && heard[0].want === 'talk'
  const parts = isTalk ? [{ want: 'talk', line: corrected(typed) }] : heard
  const isTold = parts.some(({ want }) => want === 'talk')
  const all = await Promise.all(
    parts.map((part) => meet({ ...part, want: wantNow(part, isTold, last) }, situation)),
  )
  const isAsked = all.some(({ deeds }) => deeds.some(({ tool }) => tool === 'look'))
  // What she has on is seen once she has changed.
  const wishes = all.filter(({ deeds: [deed] }) => deed && !(isAsked && deed.tool === 'question'))
  const talk = all.filter(({ deeds }) => deeds.length === 0)
  const question = talk.find(({ topic, chance }) => chance > SURELY && WAITS.test(topic))
  const [offer] = last?.offers ?? []
  const isYes = (wishes.length === 0 && talk[0].topic === 'yes') || (agrees(line) && parts.every(saysNoMore))
  if (isYes && (situation.asked || offer))
    return { ...NOTHING, deeds: [situation.asked ? look(worded(langOf(line), 'yes', '好')) : move(offer)] }
  // What sounds like a wish in a story is none.
  if (wishes.length === 0)
    return question?.topic === 'unable'
      ? (talk.find(({ topic }) => topic !== 'unable') ?? question)
      : (question ?? talk[0])
  const [{ announces, deeds }, ...others] = wishes
  const excuses = others.filter(({ topic }) => topic.endsWith('instead'))
  // As she is to look in a photo she looks before it.
  const asked = wishes
    .flatMap((wish) => wish.deeds)
    .toSorted((a, b) => Number(a.tool === 'photo') - Number(b.tool === 'photo'))
  return {
    ...NOTHING,
    announces,
    say: deeds[0].tells ? '' : announces,
    deeds: await upFirst(asked, line, situation),
    besides: [...excuses.map((excuse) => excuse.announces), question?.say].filter(Boolean).join(' '),
  }
}

/** Whether a part wants no more than what she has offered: "yeah, let me see it". */
const saysNoMore = ({ want, line }: Part): boolean =>
  want === 'talk' || (/^(?:look|show|motion any)\b/.test(want) && agrees(line) && !namesClothes(line))

/** What was just spoken of is to be put right. */
const FIX = /\b(?:fix|change|sort) (?:it|that|them|those)\b/i

/** What a part wants after what was said and done before it; `isTold` when another part of its line only tells something. */
function wantNow({ want, line }: Part, isTold: boolean, last?: Thought): string {
  if (last?.deeds.at(-1)?.tool === 'face' && wantsMore(line)) return 'pose change'
  const isAnswer = last?.deeds.length === 0 && /[?？]$/.test(last.say)
  return want.startsWith('act face') && onlyTells(line, isTold || isAnswer) ? 'talk' : want
}

/** What one part of a line comes to. */
async function meet(part: Part, situation: Situation): Promise<Thought> {
  const isDressed = situation.thoughts.some(({ deeds }) =>
    deeds.some(({ tool }) => tool === 'look' || tool === 'pick'),
  )
  const isOfTwo = isDressed && asksWhichIsBetter(part.line)
  const asked = situation.menu?.outfits.length ? asksWhatBecame(part.line) || (isOfTwo && part.line) : ''
  // What she did with her clothes her page knows.
  if (asked) return { ...NOTHING, topic: 'clothes', deeds: [askPage(asked)] }
  const { thoughts } = situation
  const { clothes } = thoughts.at(-1) ?? {}
  // Her page hasn't heard the remark.
  const isFix = clothes && FIX.test(part.line)
  const { want, line } = isFix ? { want: 'look', line: `change your ${clothes}` } : part
  const told = thoughts.findLast(({ topic }) => TOLD.test(topic))
  // "Another one", after a joke.
  const isMore = LEANING.has(want) && told !== undefined
  const last = lastDone(thoughts).at(-1)
  const isHeld = want === 'look keep' && last?.tool === 'face' && !clothesIn(line)
  const deeds =
    want === 'talk' || isHeld || (isMore && told === thoughts.at(-1))
      ? []
      : await deedsOf({ want, line }, situation)
  if (deeds.length === 0) {
    const reason = want === 'talk' ? undefined : (REASONS.get(want) ?? 'unable')
    const topic = isMore ? told.topic : reason
    const said = await answer(line, situation, isHeld ? 'hold' : topic)
    // "Hold it", of the face that she makes.
    if (said.topic === 'hold' && last?.tool === 'face')
      return { ...NOTHING, topic: said.topic, announces: said.say, deeds: [keptFace(last)] }
    const isOfColour = said.topic === 'clothes called' && /colou?r|颜色/i.test(line)
    return said.topic === 'clothes' || isOfColour
      ? { ...NOTHING, topic: 'clothes', deeds: [whatSheWears(line)] }
      : { ...NOTHING, ...said, clothes: clothesIn(line) }
  }
  return {
    ...NOTHING,
    deeds,
    topic: want,
    // What became of a look that is to be kept, or to be deleted, her page tells.
    announces: want === 'look keep' ? '' : worded(langOf(line), ...wordsFor(doneAs(want, deeds[0], last))),
  }
}

/** What she does for a wish that left it open: "more", after a step closer, is a step. */
function doneAs(want: string, deed: ToolCall, last?: ToolCall): string {
  const { tool } = deed
  // "The second one", of the moves that she has proposed.
  if (want === 'look pick' && tool === 'motion') return wantOf(deed)
  if (!LEANING.has(want)) return want
  // She has no other way to do a motion: "slower". In a call her page chooses what "one more" is.
  if (tool === 'motion') {
    const isSame = last !== undefined && nameOf(last) === nameOf(deed)
    return want.startsWith('pose') && isSame ? 'motion change' : 'motion again'
  }
  if (tool === 'closer' || tool === 'away') return `motion ${tool}`
  return tool === 'face' ? 'act face' : want
}
