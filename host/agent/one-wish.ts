import { wishesIn } from '../../src/body/unfinished'
import { isOpen, namesPiece } from './asked-for'
import type { Judged } from './hear'

/** Clothes that are to go on again, and no hands on hips. */
const BACK_ON = /\b(?:back|again) on\b(?! (?:your|the) )|\bon again\b|\bput\b.* on\W*$|\bwear\b/i
/** Clothes that only the words before name. */
const POINTS =
  /\b(?:that|it|those|them|these) (?:back )?on\b|\b(?:wear|into|try) (?:that|it|those|them)\b|穿[上那]?吧/i
const WEARS = /\byou\b.*\bwear|你.*穿/i
/** What somebody does, of which more may follow: "I teach yoga and dance". */
const THEIRS = /^(?:i|we|he|she|they|my \w+) (?!want|need|wish|hope)\w/i

/** "Come closer, so that I can see the pattern". */
const TO_SEE = /^so (?:that )?(?:i|we) (?:can|could|may)\b/i

export const putsOnAgain = (line: string): boolean => BACK_ON.test(line)

/** Which of two parts of a line tells what both want, if they are one wish. The seam is what stands between them. */
export function oneWish(last: Judged, part: Judged, seam: string): Judged | undefined {
  const isTheirs = last.tool === 'talk' && THEIRS.test(last.line) && !part.line.includes(' ')
  if (isTheirs || TO_SEE.test(part.line) || isMore(part, last) || asksOn(last, part.line, seam)) return last
  if (part.tool === 'pose') return last.tool === 'rest' ? part : undefined // "Relax and have a seat".
  const isOfClothes = part.tool === 'look' || part.tool === 'change'
  if (last.tool === 'talk' && isOfClothes && isOfTold(part.line, last.line)) return part
  if (part.tool !== 'look') return undefined
  // "We're off to the beach, get changed" tells for what.
  const tellsWhat = seam.startsWith(',') || (!/[.!?]/.test(seam) && wishesIn(last.line).size > 0)
  if (last.tool === 'talk') return tellsWhat ? part : undefined
  // "Meh. Got anything in black?" says what the other one is to be.
  if (last.want === 'look other' && /^\W+$/.test(seam)) return part
  // "Go back to the red dress, with white shoes".
  return last.tool === 'change' && namesPiece(last.line) ? part : undefined
}

const QUESTION = /^(?:[\w’']+,? )?(?:which|what|who|how|is|are|was|do|does|did|would)\b/i
const OWN = /\b(?:can|could|will|would|do|did|is|are|what|which|how|please|you)\b/i
/** "Which one do you like, this or the green one?" */
const asksOn = ({ tool, line }: Judged, rest: string, seam: string): boolean =>
  tool === 'talk' && !/[.!?]/.test(seam) && QUESTION.test(line) && /\?\W*$/.test(rest) && !OWN.test(rest)

/** "What do you usually wear? Put that on", or "You have a nice blouse. Do you have it in red?". */
const isOfTold = (line: string, told: string): boolean =>
  (POINTS.test(line) && WEARS.test(told)) || (isOpen(line) && namesPiece(told) && !namesPiece(line))

/** "Black shoes and a red dress" are one look, and "kneel down and stay there" one pose. */
function isMore({ tool, want, line }: Judged, last: Judged): boolean {
  if (last.tool === 'talk') return false
  if (tool === 'stop' || (tool === 'rest' && last.tool === 'pose')) return true
  // "Stand straight, and put the first clothes back on": she hasn't stood yet, so that it is about others.
  if (tool === 'change') return last.tool === 'look' || !want.startsWith('back') || !putsOnAgain(line)
  // "A big smile, and keep it". What she has on is kept by a deed of its own.
  if (want === 'look keep') return last.tool === 'act' || last.want === want || namesPiece(line)
  // "Turn around and show me your back".
  return tool === last.tool && (tool !== 'motion' || want === last.want)
}
