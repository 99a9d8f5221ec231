import { normalizeRequest } from '../../src/companion/normalize-request'

const OTHER =
  /^(?:(?:and|now|then|do|the|same|with|your|use|only|just) )*(other|left|right)(?: (?:one|hand|arm|shoulder))?(?: (?:too|as well|instead))*$/
const THAT = /\b(?:that|this) (hand|arm|foot|leg|knee)\b/
const BOTH = /^(?:(?:and|now|do|it) )*with both (?:hands|arms)$/
const IT = /^((?:put|take|bring|lift|raise|lower|drop|move|straighten|bend|relax) )(it|them)\b/
const LIMB = /\b(?:(?:left|right|both) )?(?:hands?|arms?|elbows?|foot|feet|legs?|knees?|head|shoulder)\b/

/** A line with what it takes from the one before it: "now the other one", "put it down". */
export function inFull(line: string, last: string): string {
  const wish = normalizeRequest(line)
  const [limb] = LIMB.exec(last) ?? []
  const same = limb && wish.replace(THAT, (words, kind) => (limb.endsWith(kind) ? `your ${limb}` : words))
  if (same && same !== wish) return same
  if (last && BOTH.test(wish)) return `${last} with both hands`
  if (limb && IT.test(wish))
    return wish.replace(IT, (_, verb, one) => `${verb}your ${one === 'it' ? limb : both(limb)}`)
  const [, side] = OTHER.exec(wish) ?? []
  if (!last || !side) return line
  if (!limb) return `${last} with your ${side === 'right' ? side : 'left'} hand`
  // Without a word on it she used her right one.
  const [before] = /\b(?:left|right)\b/.exec(last) ?? []
  if (!before) return side === 'right' ? last : last.replace(limb, `left ${limb}`)
  if (side === before) return last
  return last.replace(/\b(?:left|right)\b/g, (side) => (side === 'left' ? 'right' : 'left'))
}

/** Two that were moved one after the other are "them". */
const both = (limb: string): string =>
  limb
    .replace(/^(?:left|right) /, '')
    .replace(/^foot$/, 'feet')
    .replace(/^(?:hand|arm|elbow|leg|knee)$/, '$&s')
