import { normalizeRequest } from '../../src/companion/normalize-request'
import { chancesOf, likeliest } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { isBeyondHer } from './beyond'
import { SIDE } from './known'
import { isOne } from './on-side'

/** A small change to the pose that she is in. */
export interface PoseChange {
  /** A part of her and where it goes, or what becomes of the pose: a section of `pose-changes.txt`. */
  readonly what: string
  /** The hand or foot that is meant: the one named, the one that does something, the other one, or both. */
  readonly side: 'left' | 'right' | 'front' | 'back' | 'one' | 'other' | 'both'
  readonly amount: 'little' | 'some' | 'lot'
}

const SURE = 0.5

export const CHANGES = { examples: examplesOf('pose-changes'), learned: 'pose-changes' }

const NEXT = /[,;.!]+|\b(?:and|then|but)\b/i
const LITTLE = /\b(?:little|bit|slightly|touch|tad)\b/
const LOT = /\b(?:lot|much|far|way|all the way)\b/
/** What moves, or how. A line without any of it is about the same as the one before: "a bit higher". */
const PART =
  /\b(?:head|chin|face|nose|eyes|hand|arm|elbow|foot|feet|leg|heel|toe|knee|hip|weight|back|chest|shoulder|body|look|turn|lean|bend|twist|tilt|sink|squat|crouch)s?\b/

/** Nothing but a part of her, a way to go and how far: "left arm a bit higher". */
const STEP = new RegExp(
  `^(?:(?:${[
    'move|bring|get|put|hold|lift|raise|take|now|and|your|the|a|to|it|left|right|other|both|one',
    '(?:head|chin|hand|arm|elbow|shoulder|hip|leg|knee|foot|feet|heel|back)s?',
    'up|down|out|in|high|higher|low|lower|wider|closer|apart|together|forwards?|backwards?|sideways|side',
    'bit|little|touch|tad|slightly|some|lot|much|way|far|further|farther|more|less|too',
  ].join('|')})(?: |$))+$`,
)

/** What is left without them says as much, and is among the examples: "your elbow a bit higher" is "elbow higher". */
const FILLERS =
  /\b(?:(?:move|bring|get|put|hold|now|and|your|the|an?|bit|little|touch|tad|slightly|some|much|way)(?: |$))+/g

/** Whether a line only tells a part of her where to go: the name of no pose is meant then, however near one is. */
export const isPlainStep = (line: string): boolean => STEP.test(normalizeRequest(line))

export const namesPart = (line: string): boolean => PART.test(line.toLowerCase())

const OTHER = /\bother (?:one|hand|arm|elbow|foot|leg|knee|heel)\b/
/** "Lower it", after a wave: the hand that waves. */
const IT = /\bit\b/
const LIMB = /^(?:hand|arm|elbows|foot|leg)\b/

const OPPOSITES = [
  ['up', 'down'],
  ['out', 'in'],
  ['forward', 'back'],
  ['left', 'right'],
]

/**
 * The small changes to her pose that a line means, one after the other; null when it means anything else.
 * @param last What she was told before, for "a bit more" and "higher".
 */
export async function changesMeant(line: string, last = ''): Promise<readonly PoseChange[] | null> {
  const all: PoseChange[] = []
  const parts = line.split(NEXT).filter((words) => words.trim())
  // "Lower, bend your knees more": what names no part of her is said of the one that is named.
  const named = parts.filter(namesPart)
  for (const part of named.length > 0 ? named : parts) {
    const words = normalizeRequest(part)
    const changes = await changesIn(words, last)
    if (changes) all.push(...changes)
    // A "love" or a "thanks" asks for nothing.
    else if (/\s/.test(words)) return null
  }
  return all.length > 0 ? all : null
}

async function changesIn(words: string, last: string): Promise<readonly PoseChange[] | null> {
  const what = await wayIn(words)
  if (!what) return null
  const amount: PoseChange['amount'] = LITTLE.test(words) ? 'little' : LOT.test(words) ? 'lot' : 'some'
  const before = last && !namesPart(words) ? await changesMeant(last) : null
  if (what === 'more' || what === 'less')
    return (before ?? []).map((change) => ({
      ...change,
      amount,
      what: what === 'less' ? back(change.what) : change.what,
    }))
  const [part, ...way] = what.split(' ')
  const same = before?.map((change) => ({
    ...change,
    amount,
    what: [change.what.split(' ')[0], ...way].join(' '),
  }))
  if (same?.every((change) => Object.hasOwn(CHANGES.examples, change.what)) && part !== 'pose') return same
  const [, named] = /\b(left|right) (?:hand|arm|elbow|foot|leg|knee|heel)s?\b/.exec(words) ?? []
  const [, far] = /\b(front|back) (?:foot|leg|knee)\b/.exec(words) ?? []
  const [, towards] = /\bto (?:the|your) (left|right)\b/.exec(words) ?? []
  const any = isOne(words) || (LIMB.test(what) && IT.test(words)) ? 'one' : 'both'
  const side = ((named ?? far) as PoseChange['side'] | undefined) ?? (OTHER.test(words) ? 'other' : any)
  // For her left hand, to the left is out.
  const aside = named && towards && `${part} ${named === towards ? 'out' : 'in'}`
  return [{ what: aside ?? what, amount, side }]
}

/** The section that words belong to, whichever side they name. */
async function wayIn(words: string): Promise<string | null> {
  if (isBeyondHer(words)) return null
  const bare = words.replace(SIDE, '')
  const said = isPlainStep(words) ? [bare.replace(FILLERS, '').trim(), bare] : [bare]
  const heard = await Promise.all(said.map(async (one) => likeliest(await chancesOf(one, CHANGES))))
  const [what, chance] = heard.reduce((best, next) => (next[1] > best[1] ? next : best))
  return chance < SURE || what === 'none' ? null : what
}

/** The other way: "hand up" is "hand down". */
function back(what: string): string {
  const [there, here] =
    OPPOSITES.flatMap(([a, b]) => [
      [a, b],
      [b, a],
    ]).find(([way]) => what.endsWith(` ${way}`)) ?? []
  return there ? what.slice(0, -there.length) + here : what
}
