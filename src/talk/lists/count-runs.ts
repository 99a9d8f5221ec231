import { isPronoun } from './english-chinese-lists'
import { numberOf, spotOf } from './lex-markers'
import { perLanguage, scriptIds } from './list-languages'
import { digits } from './list-marker'
import { runPatterns } from './list-patterns'

/** A number of a count that is said as it goes, as in "one, two, three". */
export interface RunNumber {
  /** Where its word stands, in characters. */
  readonly at: number
  readonly len: number
  /** 1 to 10. */
  readonly n: number
  /** Said in digits. */
  readonly digit: boolean
}

const runsOf = perLanguage(runPatterns)

/** Words that may join the last number of a count to the one before. */
export const JOINING = '(?:and|y|et?|und|en|и|و|và|dan|ve|और)'

const PAUSE = '[,，、;；:：.。．…!！?？]'
const JOIN = new RegExp(`^\\s*(?:${PAUSE}(?:${PAUSE}|\\s)*(?:${JOINING}[\\s,、]+)?|${JOINING}\\s+)$`, 'iu')
const THAI_JOIN = /^\s+$/u
const thai = /[\u0e00-\u0e7f]/u

const CHINESE = '一二三四五六七八九十'
const chinese = /[一二三四五六七八九十](?=[、，,。．.!！\s]|$)/gu
const figures = /(^|[^\p{L}\p{N}.])(\p{Nd}{1,2})(?=\s*(?:[,，、;；!！?？。]|\.(?!\p{Nd})|$))/gu
const ENGLISH = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const english = new RegExp(`\\b(?:${ENGLISH.join('|')})\\b`, 'giu')

/** Every number of every count that is said as it goes, in order. */
export function countRuns(text: string): RunNumber[] {
  const runs: RunNumber[][] = []
  let run: RunNumber[] = []
  for (const word of numberWords(text)) {
    const last = run.at(-1)
    if (last && word.n === last.n + 1 && joined(text, last, word)) run.push(word)
    else {
      run = [word]
      runs.push(run)
    }
  }
  return runs.filter(isCount).flat()
}

/** "Two, three days" and two bare figures say how many; they count nothing. */
function isCount(run: readonly RunNumber[]): boolean {
  return run.length >= 3 || (run.length === 2 && run[0].n === 1 && !run[0].digit)
}

function joined(text: string, last: RunNumber, next: RunNumber): boolean {
  const between = text.slice(last.at + last.len, next.at)
  return JOIN.test(between) || (THAI_JOIN.test(between) && thai.test(text[next.at]))
}

function numberWords(text: string): RunNumber[] {
  const words = new Map<number, RunNumber>()
  function add(at: number, len: number, n: number, digit = false): void {
    if (n >= 1 && n <= 10 && !words.has(at)) words.set(at, { at, len, n, digit })
  }
  for (const id of scriptIds(text)) {
    for (const pattern of runsOf(id)) {
      for (const match of text.matchAll(pattern)) {
        const { from, to } = spotOf(match)
        add(from, to - from, numberOf(match.groups ?? {}))
      }
    }
  }
  for (const { 0: numeral, index } of text.matchAll(chinese)) add(index, 1, CHINESE.indexOf(numeral) + 1)
  for (const { 1: edge, 2: figure, index } of text.matchAll(figures)) {
    add(index + edge.length, figure.length, digits(figure) ?? 0, true)
  }
  for (const { 0: word, index } of text.matchAll(english)) {
    if (!isPronoun(text, index)) add(index, word.length, ENGLISH.indexOf(word.toLowerCase()) + 1)
  }
  return [...words.values()].sort((a, b) => a.at - b.at)
}
