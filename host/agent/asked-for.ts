import { HUE } from '../../src/body/clothes-words'
import { PIECE } from '../../src/looks/garment-wishes'
import { clausesOf, endsSentence, seamsIn } from './seams'

const NAMES = new RegExp(`\\b(?:${PIECE})\\b`, 'i')
const COLOURS = new RegExp(`\\b(?:${HUE})\\b`, 'i')
const ONE = '\\b(?:it|them|ones?)\\b'
/** "Put it on", "a red one". A piece that is named before is enough. */
const OPEN = new RegExp(`^(?!.*\\b(?:${PIECE})\\b.*${ONE}).*${ONE}`, 'is')
/** "With those". */
const POINTS = /\b(?:that|this|those|these)\b(?=\W*$| (?:on|in|off|with|back|again|please)\b)/i

const ORDERS =
  /\b(?:please|pls|(?:can|could|would|will|do|have) (?:you|u|ya|we|i)|put|give|make it|change|take|swap|show|let me|keep|leave|want(?:ed)?|prefer|(?:say|think|reckon) .*would (?:be|look|suit|go))\b/i
/** Says what is or can't be, and not what is to be: "you can't wear plimsolls with it". */
const STATES = new RegExp(
  [
    '^(?:(?:and|but|so|because|cos|though|although|oh|ooh|ah|well|yes|yeah|no|now|ok|okay|right|haha?)\\b,? ?)*',
    // "In white it would be a scandal".
    '(?:(?:in|with|for|on) (?:\\w+ ){1,3}?)?',
    '(?:it|that|this|they|those|these|we|he|she|there|you|i|my \\w+|your \\w+)',
    "(?:['’](?:s|re|m|ve|ll)\\b| (?:is|are|am|was|were|would be|has|had|looks?|looked|suits?|makes?|liked?|loved?|can(?:not|['’]?t)",
    "|could(?:n['’]t| not| never)|do(?:es)?n['’]?t|didn['’]?t|should (?:say|think|imagine)|see|know|never|always|only)\\b)",
  ].join(''),
  'i',
)
/** Words that may only add to the clause before: "strappy heels please, nude or gold". */
const ADDED = 3

export const namesPiece = (words: string): boolean => NAMES.test(words)

/** Whether a wish for clothes is said again: "I said off", "no, I meant the dress". */
export const insists = (clause: string): boolean => INSISTS.test(clause)
const INSISTS = new RegExp(
  `\\bi (?:said|meant?|asked (?:for|you)) (?!to (?:my|him|her|them)\\b)(?:[\\w-]+ ){0,4}(?:off|it|${PIECE}|${HUE})\\W*$`,
  'i',
)

/** Whether words need others to be understood. */
export const isOpen = (words: string): boolean => OPEN.test(words) || POINTS.test(words)

/**
 * The words of a wish for clothes that ask for them, without the talk around: of "you can't wear plimsolls with it, find
 * some court shoes" her page might hear the plimsolls. All of them where what asks names neither a piece nor a colour: then the
 * others tell.
 *
 * @param isTalk Whether a clause by itself wants nothing.
 */
export async function askedFor(line: string, isTalk: (clause: string) => Promise<boolean>): Promise<string> {
  const seams = seamsIn(line)
  const clauses = clausesOf(line, seams)
  const talk = await Promise.all(clauses.map(isTalk))
  const asks: boolean[] = []
  for (const [i, clause] of clauses.entries()) {
    const isAdded = asks[i - 1] && !endsSentence(seams[i - 1]) && clause.split(' ').length <= ADDED
    asks.push(ORDERS.test(clause) || (!STATES.test(clause) && (isAdded || !talk[i])))
  }
  const words = clauses.reduce((all, clause, i) => {
    if (!asks[i]) return all
    return all ? `${all}${asks[i - 1] ? seams[i - 1].text : ', '}${clause}` : clause
  }, '')
  return (namesPiece(words) || COLOURS.test(words)) && !isOpen(words) ? words : line
}
