import { normalizeRequest } from '../../src/companion/normalize-request'

const OTHER =
  /^(?:(?:and|now|then|do|to|the|same|with|your|use|only|just) )*(other|left|right)(?: (?:one|hand|arm|shoulder))?(?: (?:too|as well|instead))*$/
const THAT = /\b(?:that|this) (hand|arm|foot|leg|knee)\b/
const BOTH = /^(?:(?:and|now|do|it) )*with both (?:hands|arms)$/
const ONE = /\b(?:the |your )?(other|left|right) one\b/
const IT =
  /^((?:put|take|bring|lift|raise|lower|drop|move|straighten|bend|relax|hug|hold|cross|uncross|stretch|spread|open|grab) )(it|them)\b/
const LIMB = /\b(?:(?:left|right|both) )?(?:hands?|arms?|elbows?|foot|feet|legs?|knees?|head|shoulder)\b/

/** A line with what it takes from the one before it: "now the other one", "put it down". */
export function inFull(line: string, last: string): string {
  const [limb] = LIMB.exec(last) ?? []
  const them = (_: string, verb: string, one: string) =>
    `${verb}your ${one === 'it' ? limb : both(limb ?? '')}`
  const told = normalizeRequest(line)
  const wish = limb ? told.replace(IT, them) : told
  const same = limb && wish.replace(THAT, (words, kind) => (limb.endsWith(kind) ? `your ${limb}` : words))
  if (same && same !== wish) return same
  if (last && BOTH.test(wish)) return `${last} with both hands`
  const [, side] = OTHER.exec(wish) ?? []
  if (!last) return line
  // Without a word on it she used her right one.
  const [before] = /\b(?:left|right)\b/.exec(last) ?? []
  if (side && before) return side === before ? last : last.replace(/\b(?:left|right)\b/g, otherSide)
  if (!limb) return side ? `${last} with your ${side === 'right' ? side : 'left'} hand` : line
  if (side) return side === 'right' ? last : last.replace(limb, `left ${limb}`)
  // "Lower the other one"
  const one = (_: string, side: string) =>
    `your ${side === 'other' ? otherSide(before ?? 'right') : side} ${single(limb)}`
  return wish === told && !ONE.test(wish) ? line : wish.replace(ONE, one)
}

/** One of "both arms" or of "your feet". */
const single = (limb: string): string =>
  limb
    .replace(/^(?:left|right|both) /, '')
    .replace('feet', 'foot')
    .replace(/s$/, '')

const otherSide = (side: string): string => (side === 'left' ? 'right' : 'left')

/** Two that were moved one after the other are "them". */
const both = (limb: string): string =>
  limb
    .replace(/^(?:left|right|both) /, '')
    .replace(/^foot$/, 'feet')
    .replace(/^(?:hand|arm|elbow|leg|knee)$/, '$&s')
