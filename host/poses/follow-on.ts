import { normalizeRequest } from '../../src/companion/normalize-request'
import { OTHER_WAY } from './by-her-pose'

const LIMB = /\b(?:(?:left|right|both|other|one) )?(?:hands?|palms?|arms?|elbows?|foot|feet|legs?|knees?)\b/g
/** "The other one too": the line before, on her other side. */
const AGAIN =
  /^(?:(?:and|now|then|do|to|the|same|with|your|use|only|just) )*(other|left|right)(?: (?:one|hand|arm|shoulder))?(?: (?:too|as well|instead))*$/
const BOTH = /^(?:(?:and|now|do|it) )*(?:with )?both(?: (?:hands|arms|of them))?$/

/** "The other arm higher" is the one that was left as it is. */
const OTHER = /\b(?:(?:your|the) )?other (hand|arm|elbow|foot|leg|knee)\b/g
/** "Now swap": what her left side did is for her right one. */
const SWAP =
  /^(?:(?:and|now|then|ok|okay) )*(?:swap|switch)(?: (?:them|it|over|round|around|sides|(?:your )?(?:arms|hands|legs|feet)))*$/

const SWAPPED = 'the other way round'

/** "Lift your right arm and left leg": what is done to the one is done to the other. */
const ALSO =
  /\b(lift|raise|lower|drop|bend|straighten|stretch|extend|move) (?:your |the )?((?:left|right) \w+) and (?:your |the )?((?:left|right) (?:hand|arm|leg|foot|knee|elbow))\b/g

/** What she has on either side, or what else may be left, right or other. */
const NAMED =
  '(?: (?:index|little|hand|arm|fist|finger|thumb|palm|wrist|elbow|forearm|shoulder|leg|foot|knee|thigh|shin|ankle|heel|toe|hip|ear|eye|cheek|temple|side|way|direction|now)s?| feet)\\b'
/** A side of what was spoken of before: "raise your left arm, the right behind your back". Where to is none. */
const ELLIPSIS = new RegExp(
  `((?:^|[,;.] ?|\\b(?:and|with|while|but|take|drop|put|raise|lift|lower|move|bend|straighten|use|stretch|extend|cross) ))(?:your |the )?(left|right|other|one(?= (?:up|down|out|back|bent|straight|stretched|forward|behind|on|in|under|over)\\b))(?: one)?(?!${NAMED}| one\\b)`,
  'g',
)
const THAT = /\b(?:that|this) (hand|arm|foot|leg|knee)\b/g
/** "Look up at it", "take them down". */
const IT =
  /\b((?:touch|put|take|bring|lift|raise|lower|drop|move|straighten|bend|relax|hug|hold|cross|uncross|stretch|spread|open|grab|at|on|with|behind|under|round) )(it|them)\b/g

/** "Touch your left knee with your right elbow": the elbow that comes to a knee tells the side, and is named first. */
const KNEE_FIRST =
  /\b((?:left|right|other|opposite) )?knee (?:with|to|against) (?:your |the )?((?:left|right) )?elbow\b/g

/** A line with what it takes from before it, in the line or in the last one: "now the other one", "put it down". */
export function inFull(line: string, last = ''): string {
  const told = normalizeRequest(line)
  if (last && SWAP.test(told)) return SWAPPED
  if (last && BOTH.test(told)) return `${last.replace(/\b(?:left|right) /, '')} with both hands`
  const [, side] = AGAIN.exec(told) ?? []
  const [before] = /\b(?:left|right)\b/.exec(last) ?? []
  // Where nothing was said of a side, all of it is meant.
  if (last && side === 'other' && !before) return SWAPPED
  // Without a word on it she used her right one.
  if (last && side && before) return side === before ? last : last.replace(/\b(?:left|right)\b/g, otherSide)
  const limbBefore = (at: number, text: string): string =>
    [...`${last} ${text.slice(0, at)}`.matchAll(LIMB)].at(-1)?.[0] ?? ''
  return told
    .replace(OTHER_WAY, (way) => (before ? `to the ${otherSide(before)}` : way))
    .replace(OTHER, (words, limb: string, at: number, text: string) =>
      // "Left hand on your other shoulder" tells by itself which.
      before && !/\b(?:left|right|one)\b/.test(text.slice(0, at))
        ? `your ${otherSide(before)} ${limb}`
        : words,
    )
    .replace(ALSO, '$1 your $2 and $1 your $3')
    .replace(ELLIPSIS, (_, verb: string, which: string, at: number, text: string) => {
      const limb = single(limbBefore(at, text) || 'hand')
      if (which === 'one') return `${verb}one ${limb}`
      return `${verb}your ${which === 'other' && before ? otherSide(before) : which} ${limb}`
    })
    .replace(THAT, (that, kind: string, at: number, text: string) => {
      const limb = limbBefore(at, text)
      return limb.endsWith(kind) ? `your ${limb}` : that.replace(/^\w+/, 'your')
    })
    .replace(IT, (words, verb: string, one: string, at: number, text: string) => {
      const limb = limbBefore(at, text)
      return limb ? `${verb}your ${one === 'it' ? limb.replace(/^other /, '') : both(limb)}` : words
    })
    .replace(KNEE_FIRST, (_, knee = '', elbow = '') => `${elbow}elbow to your ${knee}knee`)
}

const otherSide = (side: string): string => (side === 'left' ? 'right' : 'left')

/** One of "both arms" or of "your feet". */
const single = (limb: string): string =>
  limb
    .replace(/^(?:left|right|both|other|one) /, '')
    .replace('feet', 'foot')
    .replace(/s$/, '')

/** Two that were moved one after the other are "them". */
const both = (limb: string): string =>
  limb
    .replace(/^(?:left|right|both|other|one) /, '')
    .replace(/^foot$/, 'feet')
    .replace(/^(?:hand|arm|elbow|leg|knee)$/, '$&s')
