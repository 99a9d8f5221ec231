import type { ExpressionName } from './felt-expressions'

/** Whole words or phrases, in any case. */
const words = (...alternatives: string[]): RegExp => new RegExp(`\\b(?:${alternatives.join('|')})\\b`, 'i')

const PET = 'dog|cat|pet|friend'
const SADNESS = words(
  'died?|dead|death|deceased|passed away|funeral|grief|grieving|heartbroken|loss',
  `lost (?:my|our|the) (?:${PET}|mom|dad|parent)`,
  `miss(?:ing)? (?:my|our|the) (?:${PET})`,
  "i(?:'m| am) (?:so )?sad",
)

/** What a sentence tells of, the graver things first. */
const LOCAL_FACE_RULES: readonly (readonly [ExpressionName, RegExp])[] = [
  ['sad', SADNESS],
  [
    'concern',
    words(
      'hurt|injury|injured|sick|ill|hospital|pain|scared|afraid|worried|bad news|cry|crying|struggling',
      'terrible time',
    ),
  ],
  ['apologetic', words('sorry|apology|apologize|apologies|my fault|forgive me')],
  ['angry', words('angry|furious|outraged|unfair|hate|hateful|mad about|wronged')],
  ['shock', words("shocked|horrified|terrified|cannot believe|can't believe|what the|oh no")],
  ['surprise', words('wow|really|unexpected|amazing|surprising|no way')],
  ['laugh', /\b(?:haha|hahaha|lol|funny|hilarious|joke|laugh|laughing)\b|😂/i],
  ['beam', words('congrats|congratulations|great news|good news|well done|celebrate|celebrating|happy for')],
  ['affection', words('love you|thanks|thank you|grateful|appreciate|proud of')],
  ['curious', /\?$|\b(?:why|how|what|which|who|where|when)\b/i],
]

/** She tells of a win of her own… */
const WON = [
  /\b(?:i|we)(?:'ve| have| just| really| actually)*\s+(?:won|win)\b[^.!?]{0,70}\b(?:lottery|jackpot|million|dollars?|prize|award)\b/i,
  /我(?:们)?(?:刚刚|刚|真的)?(?:中了|中奖|赢了)/,
]
/** …and not of one that she wishes for or missed. */
const NOT_WON = [
  /\b(?:if|wish|didn't|did not|haven't|have not|never|not)\b[^.!?]{0,45}\b(?:won|win|lottery|jackpot)\b/i,
  /(?:没|要是|如果)[^。!?]{0,20}(?:中奖|中了|赢)/,
]

/** The face that a sentence asks for, by its words alone. */
export function localExpressionForText(text: string | null | undefined): ExpressionName | undefined {
  const said = (text ?? '').normalize('NFKC').replace(/[‘’]/g, "'").replace(/\s+/g, ' ').trim()
  const won = WON.some((rule) => rule.test(said)) && !NOT_WON.some((rule) => rule.test(said))
  if (won && !SADNESS.test(said)) return 'beam'
  return LOCAL_FACE_RULES.find(([, rule]) => rule.test(said))?.[0]
}
