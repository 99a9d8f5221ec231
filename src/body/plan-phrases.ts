import { oneOf, phrases } from '../companion/phrases'
import { HOW_FAR, TO_SEE } from '../companion/step-back'
import type { DirectionId } from '../looks/directions'
import { PIECE as ANY_PIECE } from '../looks/garment-wishes'
import { HUE, ZH_COLOUR } from './clothes-words'

/** What is said about her looks and poses around a request: several looks, a photo, going back, changing a little. */

/** "A bit", as it follows a Chinese adjective. */
const A_BIT = '一?[点些]'

const PIECE = [
  '(?:top|shirt|t-shirt|pants|trousers|jeans|skirt|dress|coat|jacket|blazer',
  '|shoes|boots|heels|sneakers|sandals|shorts|scarf|hat)',
].join('')

const EXCHANGE = `(?:change|swap|switch|replace) (?:your|the|those|that) (?:[^ ]+ ){0,2}${PIECE} (?:to|for|into|with)`

/** A negation. 别 is also in other things (别的), in others (别人) and in special (特别). */
export const NEGATION = phrases(
  "don't|dont|do not|never|stop|no need",
  '不要|(?<![特区个分])别(?!的|人)|不用',
)
/** "Don't sit down", and nothing else that she is to do. "Don't you want to" asks. */
const ONLY_FORBIDS = new RegExp(
  [
    "^(?:(?:no|oh|hey|ok|okay|please|but|and|just|you)\\b,? *)*(?:don't|dont|do not|never|no need)\\b(?! (?:you|mind)\\b)",
    '(?!.*(?:[,;.!](?! *(?:please|ok(?:ay)?|yet|now)?[ .!]*$)|\\b(?:but|instead|rather|just)\\b))',
    '|^请?(?:别|不要|不用)(?![这那了谢]|.*[，。；]|.*(?:而是|还是))',
  ].join(''),
  'i',
)
/** "Let me sit down for a second", "I'm going to put on a dress": nothing that she is to do. */
const OWN_DEED = new RegExp(
  [
    '^(?:(?:oh|well|so|ok|okay|wait|hold on|um+|sorry)\\b,? *)*',
    "(?:let me|i(?:'m| am| was|'ll| will)?(?: just)?(?: going to| gonna| about to| have to| need to| want to| better| had to)?)",
    ' (?:sit|lie|lay|stand|kneel|put on|putting on|wear|change|get (?:up|changed|dressed)|take off|dress)\\b(?!.*(?:\\b(?:you|your)\\b|[,;] ))',
    '|^我(?:想|要|得|先|准备|刚才?|正在?)*去?(?:坐|躺|站|跪|睡|穿|换)(?!.*你)',
  ].join(''),
  'i',
)
/** Whether a line wants her to do nothing, though it names what she could. */
export const asksNothing = (sentence: string): boolean =>
  ONLY_FORBIDS.test(sentence) || OWN_DEED.test(sentence)

/** "Don't just stand there, sit down": the rest is meant. */
export const afterForbidding = (sentence: string): string =>
  sentence.replace(/^(?:please )?(?:don't|dont|do not) (?!.*\b(?:but|and)\b)[^,.;]+[,.;] *(?=\w)/i, '')

/** "Keep your coat on". */
export const KEEP_ON = new RegExp(
  [
    '^(?:(?:no|ok|okay|please|and|just)\\b,? *)*(?:keep|leave) ',
    `(?:it|th(?:at|is|em|ose)|(?:your|the|that|those) (?:[\\w-]+ )?(?:${PIECE}|earrings|clothes|outfit|glasses))`,
    // "Keep the shoes", but "keep it" saves.
    '(?: (?:on|in)|(?<!it|that|them|those))(?: (?:please|for now|then|though|tho))*[ .!]*$',
    // "Forget the jumper."
    `|^(?:(?:oh|ok|okay|just)\\b,? *)*(?:forget|never mind)(?: about)? (?:the|that|your|those) (?:[\\w-]+ )?${ANY_PIECE}(?: \\w+)?[ .!]*$`,
  ].join(''),
  'i',
)

/** "I think we ought to keep that one", to the question whether to save it. */
export const KEEP_THAT = phrases(
  '(?:keep|save|remember|store) (?:this|that) (?:one|look|outfit)(?! on\\b)',
  '留着[这那]套',
)

/** "I don't like it, change back" denies the look, not the way back. */
export const BACK_ALL_THE_SAME = /\b(?:don't|dont|do not)\b.{0,20}\b(?:change|go) back\b/i

export const LOOKISH = phrases(
  'wear|put on|change|switch|swap|try|dress up|dress in|get dressed|see you in',
  '穿|换|试|来一',
)

const SEVERAL = '(?:two|three|four|[2-4]|a few|several|a couple of|different|various)'
/** Of what comes in pairs, "some" is one. */
const COUNTED = '(?:dresses|(?:top|shirt|t-shirt|blouse|skirt|coat|jacket|blazer|bikini|swimsuit)s)'

/** She shows several looks to choose from. */
export const SHOW = phrases(
  oneOf(
    `(?:show me|let me see|can i see|try(?: on)?|model) ${SEVERAL} (?:[^ ]+ ){0,3}${ANY_PIECE}`,
    `(?:show me|let me see|can i see) (?:some|more) (?:[^ ]+ ){0,2}${COUNTED}`,
    [
      'show me (?:(?:some|a few|several|your|more|different|a couple of) )?',
      // "Options for the flight" are no clothes.
      '(?:(?:options|choices|styles|possibilities)(?! (?:for|to|of|on|about|in)\\b)|(?:(?!how|what)[^ ]+ ){0,3}(?:outfits|looks|fits))',
    ].join(''),
    'give me (?:some|a few|several|more|[2-4]) (?:[^ ]+ )?outfits|fashion show|runway|catwalk|a few (?:options|outfits|looks)',
    '(?:show(?: me)?|present|open|look (?:in|into|through)|go through) (?:all )?your (?:whole )?(?:wardrobe|closet|clothes|dresses)',
    'some (?:options|outfits|looks) to (?:choose|pick) from',
    'what (?:else )?(?:outfits|looks|clothes) (?:do )?you have|what (?:else )?can you wear',
    "what(?:'s| is| else is| (?:else )?do you have) in your (?:closet|wardrobe)",
    'let me (?:choose|pick)(?: an?)? (?:outfit|look)',
  ),
  oneOf(
    '给我看看?几套|几套(?:衣服|造型|穿搭)|走(?:一?[个场])?(?:秀|T台)|时装秀|换几套给我看|多给我看几套',
    '让我[挑选]|(?:给我看看?|让我看看?|试试?)[两三四几2-4][条件双套]',
  ),
)

const ON_SCREEN = '(?:screen|desktop|window|page|file|document)'

export const PHOTO = phrases(
  oneOf(
    [
      '(?:take|snap|grab|get) (?:(?:an?|some|one|two|three|a few) )?(?:(?:quick|nice|cute|good) )?',
      `(?:picture|photo|pic|snapshot|shot|portrait)s?(?! of (?:my|the|this) ${ON_SCREEN})`,
      // Of a receipt, the phone's own camera takes it.
      '(?! of (?!(?:you|yourself|that|this|it|her|us|me|(?:the|your) (?:new )?(?:look|outfit|dress|pose))\\b))',
    ].join(''),
    '(?:take|send|give|show) (?:me )?(?:an? )?(?:(?:photo|picture|pic)s? of you|selfie)',
    '^(?:an? )?(?:photo|picture|pic)s? of you|(?:another|one more) (?:photo|picture|pic|selfie)(?=[ .!?]*(?:please)?[ .!?]*$)',
    // "Strike a pose for the camera" wants the pose held.
    'photo ?shoot|say cheese|(?<!\\ban? (?:[^ ]+ )?)pose for (?:a|the) (?:photo|picture|camera)',
  ),
  '拍(?:(?:一?[张个]|几张).{0,12}?)?(?:照片?|写真)|给你拍|合个影|照个相',
)
export const SCREEN = new RegExp(`\\b(?:screen ?shot|(?:my|the) ${ON_SCREEN}\\b)|截图|截屏|屏幕`, 'i')

const ENDS = '(?=[ .!?]*(?:please|now|again)?[ .!?]*$)'

/** Back to what she wore or how she stood. */
export const BACK = phrases(
  oneOf(
    // "Go back to school" is somewhere else, and "go back, I can't see your feet" farther away.
    `(?<!\\b${TO_SEE}\\b.*)go back(?! (?:to|there|home|in|for|${HOW_FAR})\\b)(?!.*\\b${TO_SEE}\\b)`,
    '(?:change|switch) back(?! (?:to|there|home|in|for)\\b)|as you were|put (?:it|that|them|those) (?:back|on again)',
    '(?:back to|wear|put(?: back)?(?: on)?) what you (?:had|wore|were wearing)|get dressed again|back to normal(?! (?:view|zoom|distance)\\b)',
    'back to (?:how|the way) (?:you|it|that|this|they) (?:were|was|looked)',
    `put (?:the|your) (?:old|last|previous) (?:one|look|outfit|clothes|${PIECE}) back`,
    'back to (?:the )?(?:last|previous|old|other|earlier) (?:one|look|outfit|pose)',
    'the (?:one|look|outfit) before|previous (?:one|look|outfit)|undo (?:that|it|the|your)',
    `undo${ENDS}`,
    '(?<=^(?:(?:and|now|ok|okay),? )*)back again(?=[ .!]*$)',
  ),
  '撤[销回]|[换变]回(?:[去来]|刚才|之前|原来)|回到(?:刚才|之前|上一)|上一套|(?:刚才|之前)那套',
)

/** "Put the old shoes back": those that she wore before, and no others. */
export const OLD_PIECE = new RegExp(
  `\\b(?:the|your) (?:old|last|previous|first|other) ${PIECE} (?:back|again)\\b|\\bback to (?:the|your) (?:old|last|previous|first) ${PIECE}\\b`,
  'i',
)

const OTHER_SHOES = '(?:some |an? )?(?:other|another|different|new) (?:pair of )?shoes'

/** Another piece of the same kind, whichever: "change your shoes". */
export const OTHER_PIECE = phrases(
  oneOf(
    `(?:change|switch|swap) (?:your|the|those|that) (?:[^ ]+ )?${PIECE}${ENDS}`,
    `^(?:please )?change ${PIECE}${ENDS}`,
    `(?:(?:wear|put on|try|change into|get|in|with|about) |^(?:(?:please|and|now|ok|okay|maybe),? )*)${OTHER_SHOES}${ENDS}`,
  ),
  '^换一?双?鞋子?[吧呢]?[。！]?$',
)

/** The look before, with a change. */
export const LIKE_BEFORE = phrases(
  [
    '(?:like (?:before|earlier|last time)|the (?:one|look|outfit) (?:from )?before|previous (?:one|look|outfit)',
    '|same as before)\\b.{0,12}\\b(?:but|with|in)',
  ].join(''),
  '(?:刚才|之前|上一套|上一个|前一套)(?:那套|那件|的)?.{0,6}(?:但|不过|换成|配)',
)

/** The look on her, with one piece changed: "this but with boots", "swap the heels for sandals", "add a coat". */
export const THE_SAME_BUT = phrases(
  oneOf(
    [
      '(?:same (?:look|outfit|thing|clothes)|this (?:look|outfit)|keep (?:it|this|the rest))\\b',
      `.{0,12}\\b(?:but|with|in|and)\\b.{0,30}\\b${PIECE}`,
    ].join(''),
    `${EXCHANGE} (?:[^ ]+ ){0,3}${PIECE}`,
    `add (?:(?:an?|some|the|your) )?(?:[^ ]+ )?${PIECE}`,
    `put (?:an?|some|the|your) (?:[^ ]+ )?${PIECE} (?:over|on top)`,
  ),
  '(?:保持|其他不变|别的不变).{0,10}[换改]',
)

/** The same clothes in whatever other colour. */
export const ANOTHER_COLOUR = phrases(
  oneOf(
    '(?:in|with) (?:a )?(?:different|another|other) colou?rs?',
    'same (?:thing|outfit|look|clothes|one) (?:but )?in (?:a )?[^ ]+ colou?r',
    'change (?:(?:the|its|their|your|her|a|the whole) )?colou?rs?|different colou?rs?|recolou?r',
  ),
  '[换改](?:一?[个种])?颜色|(?:[那这]件|[这那]套).{0,6}[换改].{0,4}色|颜色换',
)

/** A colour for what she wears. */
export const TO_COLOUR = phrases(
  oneOf(
    [
      '(?:(?:same|that|this)(?: one| thing)?,? (?:but |just )?in |',
      '(?:make|turn|change|switch|dye|paint) (?:it|this|that|them|everything|(?:your|the|her) (?:[^ ]+ ){0,2}',
      '(?:outfit|clothes|look|dress|skirt|top|pants|trousers|jeans|shorts|coat|jacket|shirt|shoes|heels|boots|sneakers|sandals))',
      '(?: (?:to|into))?(?: (?:all|totally|completely|fully|more|a bit|a little))? )',
      HUE,
    ].join(''),
    // "Can the jeans be black?"
    `(?:can|could) (?:it|that|they|(?:your|the|that|those) (?:[^ ]+ )?${PIECE}) be ${HUE}`,
    // "In blue", and nothing else.
    `^(?:(?:and|now|ok|okay|maybe|but),? )*in ${HUE}(?=[ ,.!?]*(?:please|instead|then|now)?[ .!?]*$)`,
  ),
  // With a garment after it, it is another garment.
  `[换变改](?:一?个|成|上)?${ZH_COLOUR}色?的(?!.{0,3}(?:衣|裙|裤|外套|鞋|衬衫))|[变改]成${ZH_COLOUR}色`,
)

/** "Cover up a bit", "not so sexy". To cover up a mistake is something else. */
const MODEST = `cover (?:yourself|up)(?: (?:up|more|a bit|a little))*${ENDS}|cover up(?=,)|cover your (?:shoulders|arms|legs|chest)|(?:less|not so) (?:revealing|skimpy|sexy)`
const ZH_MODEST = '太(?:暴?露|性感)'

const BARER = 'show (?:some|more|a bit of) skin'

/** A change by degrees. */
export const RELATIVE = phrases(
  `too|a bit|a little|a tad|slightly|much|way|even|a lot|somewhat|(?:less|more|not (?:so|that|as)) \\w+|smarten|dress down|\\w+er|${MODEST}|${BARER}`,
  `${A_BIT}|再|更|太[浅淡亮深暗厚热]|${ZH_MODEST}`,
)

/**
 * What she wears, by name: there may be nothing on show that "it" could mean. "Boots would save that outfit" and "blonde
 * hair, but keep the outfit" store nothing.
 */
export const SAVE_LOOK = phrases(
  oneOf(
    '(?<!\\b(?:would|will|might) |\\b(?:but|and) (?=keep))(?:save|keep|store|remember) (?:this|that|the|your) (?:[^ ]+ )?(?:look|outfit)(?! (?:on|but|and|with|in)\\b)',
    // What is kept may only stay on her.
    `(?:save|store) (?:me )?(?:this|that|the|these|those|your) (?:[^ ]+ ){0,2}(?:${ANY_PIECE}|clothes)`,
  ),
  '保存.{0,4}(?:造型|衣服|穿搭)',
)

/** The pose that she is in. */
export const SAVE_POSE = phrases(
  '(?:save|keep|store) (?:this|that|the|your) (?:[^ ]+ )?pose',
  '保存.{0,4}(?:姿势|姿态)',
)

/** She is asked what to wear. */
export const SUGGEST = phrases(
  oneOf(
    'what (?:should|could|would) you wear|what (?:would|might) look good on you',
    'any (?:outfit|style|fashion) (?:ideas|suggestions|advice)|suggest (?:an? )?(?:outfit|look)',
    'what do you (?:feel like wearing|want to wear)|dress for the (?:occasion|moment|mood)',
  ),
  '你(?:该|应该|想)?穿什么|穿什么好|给(?:[点些我])?穿搭建议|推荐一?套',
)

/** "That's too", which is about her; "the film was too" isn't. Polite people say "that's a bit". */
const TOO =
  "(?:(?:^|(?:that|this|it|you)(?:'s|'re| is| are| looks?) )(?:(?:(?:a )?bit|way|much|a little) )?too |(?:that|this|it)(?:'s| is| looks?) (?:just )?a (?:bit|little|touch|tad) )"

/** How she is to change, the first that fits. */
const DIRECTION_WORDS: readonly (readonly [direction: DirectionId, words: RegExp])[] = [
  [
    'brighter',
    phrases(
      `brighter|(?:less |not (?:so|that|as) |${TOO})(?:dark|gloomy)|more colou?r(?:ful|s)?|lighter colou?rs?|more vivid|livelier|(?:make it |^)(?:(?:a bit|a little|much) )*lighter${ENDS}`,
      `(?:亮|鲜艳|艳)${A_BIT}|更亮|再亮|太[深暗]`,
    ),
  ],
  [
    'darker',
    phrases(
      `darker|moodier|more muted and dark|${TOO}(?:light|pale)`,
      `[暗深]${A_BIT}|更暗|深色一点|太[浅淡亮]`,
    ),
  ],
  [
    'more_formal',
    phrases(
      `(?:less |${TOO})casual|more (?:formal|elegant|fancy|dressy|classy|sophisticated)|smarten|dressier|fancier|classier`,
      `(?:正式|优雅|高级)${A_BIT}|更正式`,
    ),
  ],
  [
    'less_formal',
    phrases(
      `(?:less |${TOO})(?:formal|dressy|fancy|elegant|serious|glam|dolled up|stuffy|stiff|strict)|comfier|more (?:casual|comf\\w+|relaxed|laid.?back)|dress (?:it )?down`,
      `(?:休闲|舒服|舒适|随意|随便|普通|日常)${A_BIT}`,
    ),
  ],
  [
    'warmer',
    phrases(
      [
        'warmer|more layers|cozier|for (?:the )?cold|more modest',
        `|${TOO}(?:revealing|skimpy|sexy)|${MODEST}`,
      ].join(''),
      `(?:暖和|保暖)${A_BIT}|穿多一点|多穿点|${ZH_MODEST}`,
    ),
  ],
  [
    'lighter',
    phrases(
      `more summery|summerier|${BARER}|less (?:warm|hot)|cooler to wear|less clothes|lighter (?:clothes|outfit)|for (?:the )?heat`,
      `(?:清凉|凉快)${A_BIT}|太[厚热]|少穿点|穿少一点`,
    ),
  ],
  ['cuter', phrases('cuter|sweeter|more (?:cute|girly|adorable)', `可爱${A_BIT}|更可爱|甜一?点`)],
  ['cooler', phrases('cooler|edgier|more (?:edgy|badass|street|rock)', `[再更]酷|酷${A_BIT}`)],
  [
    'bolder',
    phrases(
      `bolder|(?:less |${TOO})(?:boring|plain)|more (?:daring|eye.?catching|striking|dramatic)`,
      `大胆${A_BIT}|抢眼一?点`,
    ),
  ],
  [
    'softer',
    phrases(
      `softer|calmer|(?:less |${TOO})(?:bright|loud|colou?rful|bold)|(?<=^(?:(?:hmm+|oh|ok|okay|no|that's|a bit),? )*)(?:too|a bit) much(?=(?: lol| haha)?[ .!]*$)|more (?:subtle|muted|gentle|pastel)|tone (?:it|that|this) down`,
      `(?:柔和|素|淡)${A_BIT}`,
    ),
  ],
  ['simpler', phrases('simpler|plainer|more (?:simple|minimal|plain)', `简单${A_BIT}|朴素一?点`)],
]

/** The relative change that a sentence asks of her look; empty without one. */
export const directionOf = (text: string): DirectionId | '' =>
  DIRECTION_WORDS.find(([, words]) => words.test(text))?.[0] ?? ''

const OFF = '(?:take|kick|slip) off|lose|remove|ditch|without'
const OWN = '(?:your|the|that|this|those|these)'
/** Then it is another one that is asked for. */
const INSTEAD = '(?!.*\\b(?:put on|wear|change|try)\\b)'
const ZH_PIECE = '(?:外套|大衣|夹克|帽子?|围巾|[^，。]{0,2}(?:鞋子?|靴子?|裙子?|裤子?)|上衣|衬衫)'

/** A piece that is to come off. Whether she can go without it, her wardrobe decides. */
export const TAKE_OFF = phrases(
  oneOf(
    `(?:${OFF}) ${OWN} (?:[^ ]+ )?${PIECE}\\b${INSTEAD}`,
    `(?:take|leave|kick|slip) ${OWN} (?:[^ ]+ )?${PIECE} off\\b${INSTEAD}`,
  ),
  `[脱摘][掉了下]?.{0,4}${ZH_PIECE}(?!.*[换穿])|${ZH_PIECE}.{0,2}[脱摘](?:掉|了|下来)?(?!.*[换穿])`,
)
