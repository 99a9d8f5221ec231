import { oneOf, phrases } from '../companion/phrases'
import { CLOTH, HAIR_WORN, HAIRSTYLE, ZH_HAIRSTYLE } from '../looks/prompt-tags'
import { COLOUR, GARMENT, THEME, ZH_COLOUR, ZH_GARMENT } from './clothes-words'

const HESITATION = 'um+|uh+'

const DRESSING = phrases(
  oneOf(
    'wear|wearing|put on|dress up|dress yourself|get dressed|get changed',
    // "The red dress in the movie" is a thing.
    `(?<!\\b(?:an?|the|your|my|her|that|this|new|${COLOUR}) )dress (?:in|as|like)`,
    `put (?:your|the|an?|that|those|some) (?:[^ ]+ ){0,2}${GARMENT} (?:back )?on`,
    'changed? (?:into|your (?:clothes|outfit|look|style)|clothes|outfits?)',
    'put something (?:[^ ]+ )?on(?! (?:the|my)\\b)',
    'switch into|switch to (?:an?|the|your) (?:outfit|dress|look)|try on|slip into',
  ),
)
const ZH_DRESSING = new RegExp(
  // 装 alone is a costume; with these before it, it is pretending, installing or packing.
  oneOf(
    '[穿换试来](?:上|一?[身套件条双个])?.{0,12}(?:衣服|衣裳|服装|(?<![假安组包])装|造型|裙|裤|外套|夹克|鞋|靴|帽|T恤|衬衫|泳衣|比基尼)',
    '加(?:上|一?件).{0,4}(?:外套|夹克|大衣)',
    '(?:换|改|试试|来)(?:一?个|一下)?.{0,8}(?:造型|装扮|打扮|穿搭|妆|发色|风格)',
    '把.{1,8}[穿戴]上|[戴摘].{0,4}耳环|耳环[戴摘]|[穿戴](?!着)(?:上|一?[身套件条双个])?.{0,3}[衣袍纱袜帽镜巾]|[换来]一?[套件][吧呢呗]?$|穿得像|[化卸].{0,2}妆|素颜|染.{0,2}发|发.{0,2}染|口红|妆容|[淡浓素熏]妆|换装|打扮一下|打扮成',
  ),
  'i',
)

const NEW_LOOK = phrases(
  [
    // "Cross your arms and look bored" asks for no look, nor does "take a nap you look tired".
    '(?:new|different|another|fresh|change of|change your|your|an?) (?:(?!and |to |you )[\\w-]+ ){0,3}',
    '(?:look|outfit|clothes|wardrobe|attire|style|makeup|make-up)',
  ].join(''),
)
const MAKEUP = phrases(
  oneOf(
    'makeover|makeup|make-up|lipstick|lippy|lip gloss|blusher|eye ?(?:shadow|liner)|mascara|smok\\w+ eyes?',
    'dye your hair|hair colou?r|colou?r your hair',
    `hairstyle|${HAIR_WORN}|${COLOUR} lips|(?:go|be|as a|look) (?:blonde?|brunette|redhead)`,
    `(?:make|turn|change) your hair (?:(?:to|into) )?(?:blonde?|ginger|${COLOUR})`,
    '(?:take (?:off|out)|remove|put) (?:your|the|those) earrings',
    'tak(?:e|ing) (?:your|the|those) earrings (?:off|out)',
  ),
)

/** "Could you switch to, um, a navy blazer", "swap to beach vibes". */
const CHANGE_TO = new RegExp(
  [
    '\\b(?:change|switch|swap)(?: back)? (?:to|into),? ',
    `(?:(?:an?|the|your|some|my|${HESITATION}|like|something),? )*(?:[^\\s,]+,? ){0,3}`,
    oneOf(
      `(?:${GARMENT}|theme|style)\\b`,
      `${THEME} (?:theme|style|look|vibes?|outfit|clothes)\\b`,
      `${THEME}[.!?]*$`,
    ),
  ].join(''),
  'i',
)

/** "Turn your skirt all black". */
const RECOLOUR = phrases(
  [
    '(?:change|switch|swap|turn|make|put) (?:your|the|this|that|her) (?:[^\\s]+ ){0,2}',
    `${GARMENT}(?: (?:to|into))?(?: (?:an?|the|${HESITATION}|like|all|totally|completely|more))* `,
    oneOf(COLOUR, THEME),
  ].join(''),
)
const SEE_YOU_IN = phrases(`see you (?:in|wearing)\\b.{0,30}\\b${oneOf(GARMENT, COLOUR)}`)
const SUITS_YOU = phrases(
  `${oneOf(COLOUR, GARMENT)} (?:would|might|will|could) (?:suit you|look .{1,20} on you)`,
)
/** "Dress casual", "go elegant". */
const GO_THEMED = new RegExp(`^(?:(?:please|ok|okay|now),? )*(?:go|dress)(?: more)? ${THEME}[.!]*$`, 'i')
/** "Try a bikini", "how about jeans". */
const PROPOSED = new RegExp(
  [
    "^(?:(?:please|ok|okay|now|so|hmm+|maybe|(?:can|could) you),? )*(?:how about|what about|(?:let'?s )?(?:try|go with)) ",
    `(?:[\\w'-]+ ){0,3}(?!looks?\\b)${GARMENT}(?: (?:instead|then|now|please|next))*[.!?]*$`,
  ].join(''),
  'i',
)
const NEW_GARMENT = phrases(`(?:new|different|another|other|fresh) (?:[\\w'-]+ ){0,2}${GARMENT}`)
const THEMED = phrases(`${THEME} (?:themed?|things|gear|wear)`)
const ZH_RECOLOUR = new RegExp(`[换变改穿](?:成|上|一?[身套件条双个])?${ZH_COLOUR}[色的]`)

/** Where she may go, or what the weather may be: no styles by themselves. */
const MOMENT = oneOf(
  THEME,
  'dinner|wedding|night out|date night|concert|opera|theat(?:re|er)|interview|meeting|work|school',
  'walk|gym|hike|run|yoga|picnic|barbecue|brunch|lunch|restaurant|club|bar|festival|funeral|birthday|christmas|trip|flight|airport|bed|pool|snow|rain|cold',
)

/** "Okay, something red", "maybe something for the beach". */
const SOMETHING = new RegExp(
  [
    `^(?:(?:${HESITATION}|ok|okay|so|now|please|maybe|how about|what about`,
    "|let'?s try|let's go with|let's see|(?:can|could|shall) we|try|go with|show me|give me|(?:can|could|would|will|have|do) you|(?:got|have)),? )*",
    'something (?:(?:more|a bit|a little|less|with|in) )?',
    `(?:${COLOUR}|${CLOTH}|${THEME}|dressy|fancy|warm|cute|cool|comfy|comfortable|sexy|pretty|stylish|for (?:(?:the|an?|this) )?${MOMENT})\\b`,
  ].join(''),
  'i',
)

/** "Get ready for a concert". */
const OCCASION = new RegExp(
  [
    "^(?:(?:can|could|would|will) you |please |let'?s |now |ok(?:ay)?,? )*",
    // Whatever she dresses for, it is about clothes.
    `(?:(?:get|be|go) (?:ready|dressed up) for (?:(?:an?|the|some) )?${MOMENT}\\b|(?:get )?dress(?:ed)?(?: up)? for \\w)`,
  ].join(''),
  'i',
)

/** "Dress warmly", "it's snowing outside, dress up warm". */
const DRESS_SO =
  /(?:^|[,;.!] )(?:so |now |please |ok(?:ay)?,? )*(?:get dressed|dress)(?: up)? (?:warm|smart|nice|formal|casual|light)(?:ly)?\b/i

const LOOK = [
  DRESSING,
  DRESS_SO,
  ZH_DRESSING,
  NEW_LOOK,
  MAKEUP,
  CHANGE_TO,
  RECOLOUR,
  SEE_YOU_IN,
  SUITS_YOU,
  GO_THEMED,
  PROPOSED,
  NEW_GARMENT,
  THEMED,
  ZH_RECOLOUR,
  SOMETHING,
  OCCASION,
]

/** Words about looks that are not about her clothes: the screen's, the user's own, or just looking. */
const LOOK_NOT = phrases(
  oneOf(
    '(?:dark|light|night|day) (?:mode|theme)',
    "(?:app|window|screen|interface|wallpaper|desktop|browser|settings?|chrome)(?:'s)? (?:theme|mode|colou?rs?|background|look)",
    '(?:theme|colou?rs?|background) of (?:the|my|this) (?:app|window|screen|interface|desktop|browser)',
    '(?:i|we) (?:just )?(?:got|bought|have|had|wore|saw|found|ordered|own|made)(?! you\\b)',
    '(?:i|we) need (?:an?|some|new|the)',
    "(?:i|we|he|she|they)(?:'m|'s|'re| am| is| are| was| were) (?:[^ ]+ )?wearing",
    '(?:wants?|told|tells|asked|asks|expects?|makes?|made) (?:me|us|him|her|them) to',
    '(?:show me|let me see|can i see) your (?:(?:whole|full|entire|complete|current|new) )?(?:outfit|look|clothes)(?! in\\b)',
    '(?:take|have|get|give|throw|sneak) (?:a )?(?:(?:quick|closer|little|good) )?look',
    'look (?:at|up|down|around|over|away|like|for|into|out)',
    'wear(?:ing)? (?:(?:me|him|her|us|them) )?(?:out|off|down)|thinking cap',
    'put on (?:(?:some|a|the|my|your) )?(?:music|songs?|video|movie|film|show|playlist|album|podcast|timer|kettle|tv|radio|weight|jazz|techno|tunes|records?|lights?|news|dinner|coffee|tea)',
    '(?:put on|wear) (?:an?|your) (?:[^ ]+ )?smile',
  ),
  '[深浅暗黑白]色(?:模式|主题)|[夜日]间(?:模式|主题)|界面|壁纸|屏幕|眼睛|我(?:今天|昨天|刚才?)?(?:[穿戴买换]了|[穿戴]着)',
)

const FILLERS = new RegExp(
  [
    `\\b(?:${HESITATION}|er+|hmm+|ah+|oh|like|please|pls|maybe|just|now|then|so|okay|ok|and`,
    '|an?|the|some|your|my|ones?|for me|kind of|sort of|in)\\b',
    '|[,.!?，。！？、…嗯呃啊吧呢请要的]|一下|一?[条件套身个]',
  ].join(''),
  'gi',
)
const QUALIFIER = oneOf(COLOUR, THEME, 'longer|long|shorter|short|little|pretty|cute|new|other|another|nice')
const BARE = new RegExp(
  `^(?:(?:${QUALIFIER} ){0,3}(?:(?!looks?\\b)${GARMENT}|theme)|(?:${QUALIFIER} ){1,3}style|${oneOf(COLOUR, THEME)} ${GARMENT}|${HAIRSTYLE})$`,
  'i',
)
const ZH_BARE = new RegExp(
  `^(?:(?:${ZH_COLOUR}色?|海洋风?|夏天|夏日|冬天|派对|正式)? ?${ZH_GARMENT}|(?:海洋|大海) ?(?:风|主题|风格)|(?:[扎梳留] ?)?${ZH_HAIRSTYLE})$`,
  'i',
)
const BARE_LENGTH = 60 // characters

/**
 * Whether a sentence asks for clothes, colours, makeup or hair of hers. One clause is enough:
 * "I have a date tonight, wear something nice".
 */
export function isLook(sentence: string): boolean {
  const asks = (said: string) => LOOK.some((rule) => rule.test(said)) && !LOOK_NOT.test(said)
  if (bareLook(sentence) && !LOOK_NOT.test(sentence)) return true
  return asks(sentence) || sentence.split(/[,.;!?，。；！？]/).some(asks)
}

/** Whether a sentence puts clothes on by an English verb. */
export const isDressing = (sentence: string): boolean => DRESSING.test(sentence)

/** Whether a sentence is only a garment, a colour with one, or a theme. */
export function bareLook(sentence: string): boolean {
  if (sentence.length > BARE_LENGTH) return false
  const rest = sentence.replace(FILLERS, ' ').replace(/\s+/g, ' ').trim()
  return BARE.test(rest) || ZH_BARE.test(rest)
}

/** Whether a look is only hinted at, so that the sentence may mean something else. */
export const weakLook = (sentence: string): boolean => bareLook(sentence) || SOMETHING.test(sentence)
