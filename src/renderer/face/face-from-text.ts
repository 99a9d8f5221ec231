import type { ExpressionName } from './felt-expressions'

/** "Not so sad", "no pain": what is denied is not felt. */
const DENIED = "(?<!\\b(?:not|no|never|isn't|wasn't)(?: (?:so|very|really|that|too|any|an?|been|feeling))? )"

/** Whole words or phrases in any case, and Chinese ones anywhere. */
const words = (english: readonly string[], chinese: string): RegExp =>
  new RegExp(`${DENIED}\\b(?:${english.join('|')})\\b|${chinese}`, 'i')

const VERY = '(?:(?:so|really|very|just|pretty|quite|a bit|feeling|all|too|still|kind of) )*'
/** Somebody who speaks of a feeling of their own. */
const feels = (feelings: string): string =>
  `(?:i'm|im|i am|i feel|i felt|i was|i've been|we're|we are|feeling) ${VERY}(?:${feelings})`

const PET = 'dog|cat|pet|friend'
const FAMILY = 'mom|mum|dad|parents?|family|grandma|grandpa|sister|brother'
const SADNESS = words(
  [
    "died|(?<!\\b(?:to|could|would|i'd) )die(?! laughing)|dead(?! (?:tired|serious|end))|death|deceased|passed away",
    'funeral|grief|grieving|heartbroken|(?<!\\b(?:at a|weight|hair) )loss',
    `lost (?:my|our|the) (?:${PET}|${FAMILY})|miss(?:ing)? (?:home|(?:my|our|the) (?:${PET}|${FAMILY}))`,
    `broke up with|we broke up|(?:left|dumped) me|${feels('sad|down|low|depressed|miserable|empty')}`,
  ],
  '去世|过世|葬礼|难过|伤心|分手',
)

/** What a sentence tells of, the graver things first. */
const LOCAL_FACE_RULES: readonly (readonly [ExpressionName, RegExp])[] = [
  ['sad', SADNESS],
  [
    'concern',
    words(
      [
        "hurts?|injury|injured|sick|(?:am|'m|is|are|was|were|feel|fell|got|so|very|really|been) ill|hospital|pain|headache",
        'scared|afraid|worried|bad news|cry|cried|crying|struggling|lonely|exhausted|got fired|lost (?:my|his|her) job',
        '(?:bad|rough|hard|tough|awful|terrible|horrible|stressful) (?:day|night|week|month|year|time)',
        `that(?:'s| is| was| sounds) ${VERY}(?:terrible|awful|horrible)|(?:not|don't) feel(?:ing)? (?:so |very )?(?:well|good)`,
        `failed (?:my|the|an?|it)|nobody (?:likes|loves)|${feels('alone|tired|stressed|nervous|anxious|upset|disappointed|terrible|awful')}`,
      ],
      '孤单|孤独|好累|很累|太累|累死|压力|生病|不舒服|好怕|害怕|担心|没[考通]?过(?!多久)|失业|心情不好|不开心|好[疼痛]',
    ),
  ],
  ['apologetic', words(['sorry|apology|apologize|apologies|my fault|forgive me'], '对不起|抱歉')],
  [
    'angry',
    words(
      ['angry|furious|outraged|unfair|hate|hateful|mad (?:about(?! you\\b)|at)|wronged|stole (?:my|our)'],
      '生气|气死|讨厌|不公平',
    ),
  ],
  [
    'shock',
    words(
      [
        "shocked|horrified|terrified|cannot believe|can't believe|oh no|what the (?:hell|heck|f\\w*)|what the(?=\\W*$)",
      ],
      '天[哪啊呐]|不敢相信',
    ),
  ],
  [
    'surprise',
    // Elsewhere "really" only makes a word stronger, be it a sad one.
    words(
      [
        '(?:oh|wow|no),? really|unexpected|amazing|surprising|wow',
        "(?<!\\b(?:is|'s|was|in) )no way(?! (?:to|of|i|he|she|we|they)\\b)",
      ],
      '^really\\b(?=[?!,.]|$)|\\breally\\?|^哇|真的吗',
    ),
  ],
  ['laugh', words(['haha|hahaha|lol|funny|hilarious|joke|laugh|laughing'], '😂|哈哈|好笑|笑死')],
  [
    'beam',
    words(
      [
        'congrats|congratulations|great news|good news|well done|celebrate|celebrating|happy for|best day',
        'got (?:the job|promoted|engaged|married)|getting (?:engaged|married)|i passed|passed (?:my|the)|(?:my|happy) birthday',
        feels('happy|excited|thrilled|over the moon'),
      ],
      '恭喜|好消息|升职|考过了|通过了|生日|[太好真]开心|[太好真]高兴',
    ),
  ],
  [
    'affection',
    words(
      [
        'love you|miss(?:ed)? you|thanks|thank you|grateful|appreciate|proud of',
        `you(?:'re| are) ${VERY}(?:sweet|kind|beautiful|gorgeous|pretty|cute|adorable|lovely|wonderful|the best)`,
      ],
      '谢谢|爱你|想你|喜欢你(?!的)',
    ),
  ],
  ['curious', /\?$|吗$|\b(?:why|how|what|which|who|where|when)\b/i],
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
