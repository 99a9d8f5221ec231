import { phrases } from '../companion/phrases'
import { PIECE, ZH_PIECE } from '../looks/garment-wishes'
import type { BodyPlan } from './body-plan'
import { wears } from './named-change'
import { asksOfSaved, savedFor } from './saved-looks'
import { sentenceOf, worded } from './sentence'
import { done, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const THING = `(?:the|your|that|those) (?:[\\w-]+ ){0,3}?(?:${PIECE}|earrings|outfit|clothes|look)`

/** "Did you save it or not?" */
const SAVED = phrases(
  [
    `(?:did|have|had) (?:you|we|i) (?:[\\w]+ )?saved?(?: (?:it|that|this|them|${THING})\\b|(?=[ ?.!]*$))`,
    '|(?:is|was) (?:it|that|this) (?:[\\w]+ )?saved',
  ].join(''),
  '(?:保存|存)(?:好)?了?[吗没]',
)
/** "What did you call it?", of a look that is saved. */
const CALLED =
  /\bwhat (?:did|have) (?:you|we|i) (?:call|name|save)e?d? (?:it|that|this|the)\b|\bwhat(?:'s| is) (?:it|that|this|the) (?:look |outfit )?saved (?:as|under)/i
/** "Where's your coat gone?" */
const GONE = new RegExp(
  [
    `\\b(?:what(?:'s| has|ever)? happened to|what (?:did you do|have you done) with|where(?:'s| is| are| did| has| have)) (?<thing>${THING})\\b(?! (?:from|made)\\b)`,
    `|(?<chinese>${ZH_PIECE})(?:去?哪[儿里]?(?:去|了)|呢[？?]*$)`,
  ].join(''),
  'i',
)
/** "Why have you got changed?" "Why did you pick red" asks for her taste. */
const WHY = phrases(
  [
    "why (?:did|have|had|are|were|'d|'ve) you (?:(?:just|got|get|gone and|been|suddenly) )*",
    '(?:chang(?:ed?|ing)(?! (?:your |the )?(?:mind|subject|topic|tune|name|pose)\\b)|(?:take|took|taken|taking) [^,.;!?]*\\boff)',
  ].join(''),
  '(?:为什么|怎么)(?:又|突然)?换(?:了|衣服)',
)
const OFFER_STANDS = 90_000 // ms

/** The clause of a line that asks what she has done with her clothes; empty when none does, or when an order follows. */
export function asksWhatBecame(line: string): string {
  const clauses = sentenceOf(line).split(/(?<=[.!?;。！？])\s*|, /)
  const last = clauses.findLast((clause) => /[\p{L}]/u.test(clause)) ?? ''
  return [SAVED, CALLED, GONE, WHY].some((asked) => asked.test(last)) || asksOfSaved(last) ? last : ''
}

/** What she answers to that. She changes nothing, though she may offer to. Null for any other line. */
export function tellsWhatBecame(stylist: Stylist, { prompt = '', lang }: BodyPlan): StyleResult | null {
  const asked = asksWhatBecame(prompt)
  if (!asked || (asksOfSaved(asked) && !CALLED.test(asked))) return null
  if (SAVED.test(asked) || CALLED.test(asked)) return tellsIfSaved(stylist, asked, lang)
  const offer = (plan: BodyPlan, line: string) => {
    stylist.offering = { plan, until: stylist.host.now() + OFFER_STANDS }
    return done(line)
  }
  const { thing, chinese = thing } = GONE.exec(asked)?.groups ?? {}
  if (chinese) {
    if (wears(stylist, chinese)) return done(worded(lang, 'I’m still wearing it!', '还穿着呢！'))
    return offer(
      { kind: 'look', prompt: worded(lang, `put ${chinese} back on`, `再穿上${chinese}`), lang },
      worded(lang, 'I’m not wearing it any more. Want me to put it back on?', '我脱掉了。要再穿上吗？'),
    )
  }
  if (!WHY.test(asked) || !stylist.deeds.latest('look')) return null
  return offer(
    { kind: 'back', prompt: 'change back', lang },
    worded(lang, 'I thought you’d like it! Want me to change back?', '我以为你会喜欢！要换回来吗？'),
  )
}

/** Whether what a question names is in My Looks, or else what she wears, and by which name. */
function tellsIfSaved(stylist: Stylist, asked: string, lang: BodyPlan['lang']): StyleResult {
  const { host } = stylist
  const looks = host.savedLooks()
  const isOfWorn = !new RegExp(THING, 'i').test(asked)
  const worn = looks.find(({ id }) => id === host.looks.wearing(looks))
  const look = isOfWorn && !CALLED.test(asked) ? worn : (worn ?? savedFor(stylist, asked))
  if (look && CALLED.test(asked)) return done(worded(lang, `“${look.name}”.`, `叫“${look.name}”。`))
  if (look) return done(worded(lang, `Yes, it’s in My Looks as “${look.name}”.`, `存了，叫“${look.name}”。`))
  return done(worded(lang, 'Not yet. Shall I save it?', '还没有。要存吗？'), {
    asks: 'look',
  })
}
