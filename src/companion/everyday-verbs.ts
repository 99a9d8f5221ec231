import { ASKING } from './asked-motion'
import { type ClipTable, longestName, motionWords, wordsBeside } from './motion-names'

/** Words that mostly mean something else: "run a quick search", "walk you through it", "make a point of it". */
const EVERYDAY: ReadonlySet<string> = new Set([
  ...'walk run go head move step come turn stand stop stay sit lie follow'.split(' '),
  ...'jump kick box play point spin stretch shake talk chat listen bow nod exercise nap'.split(' '),
  ...'list explain agree announce declare complain'.split(' '),
  ...['work out', 'warm up', 'look around', 'make a point', 'point out', 'go through'],
])

/** What may stand beside one that is a move of hers, besides the words that only ask. */
const BESIDE: ReadonlySet<string> = new Set(
  [
    'and around across ahead away back backwards forwards here there over up down right straight still then',
    'closer nearer towards toward where wherever while bit while my in of on',
    'camera chat corner cursor desktop edge middle mouse place pointer screen side spot window',
    'left upper lower top bottom center centre',
  ].flatMap((words) => words.split(' ')),
)

/** Whether words mean the move that `name` names: an everyday verb only does with nothing but filler beside it. */
export function meansMove(words: string, name: string): boolean {
  return !EVERYDAY.has(name) || isAlone(words, name)
}

function isAlone(words: string, name: string): boolean {
  const beside = wordsBeside(motionWords(words), name).split(' ')
  return beside.every((word) => !word || BESIDE.has(word) || ASKING.has(word))
}

/**
 * The same for a clip that the words mention: "clip:" and its id. Where she only tells of things every move is an
 * everyday one: "I'm going to dance at a wedding".
 */
export function meansClip(words: string, asked: string, clips: ClipTable, tells = false): boolean {
  const clip = clips.get(asked.slice('clip:'.length))
  if (!clip) return false
  const name = longestName(motionWords(words), clip)
  return tells ? isAlone(words, name) : meansMove(words, name)
}
