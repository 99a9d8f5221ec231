/** What the words of a look request ask for. */
export interface PromptReading {
  /** Occasions and styles. */
  readonly tags: ReadonlySet<string>
  /** Colour families, then "dark", "pastel" and "bright". */
  readonly colors: readonly string[]
  /** It is about her hair. */
  readonly hair: boolean
  readonly hairColor: HairColour | ''
  /** Prints are welcome. */
  readonly prints: boolean
  /** Blank, or a plain wish for a surprise. */
  readonly empty: boolean
}

export type HairColour = 'blonde' | 'pink' | 'red' | 'dark' | 'brown'

const LENGTH = 200 // characters

/** Where nobody dresses up: "a rainy sunday at home", "time for bed". */
export const HOME =
  /couch|sofa|loung|\bhome\b|\bbed(?:time)?\b|sleep|p[yaj]+ama|jamm(?:ie|y)|\bpj'?s\b|night(?:ie|dress|gown)|movie night|沙发|在家|睡/i

/** Where nobody wants to hear that she likes what she wears. */
export const MOURNING = /funeral|mourning|memorial service|葬礼|追悼/i

/** Of the weather, not of clothes: "make sure it's warm" asks for a coat. */
const WARM_DAY =
  /(?<!\b(?:sure|as|so|if|that) )\b(?:it'?s|it is|i'?m|i am|too)(?: (?:so|too|very|really|quite|pretty|getting))* warm\b(?! enough)|\bwarm (?:out(?:side)?|today|(?:summer )?(?:day|weather|evening|night))\b/i

/**
 * Words match anywhere, also inside longer ones, so that "partying" and "snowy" are read. Those that would be
 * found in the middle of a common garment or colour stand as whole words: "ski" is in "skirt", "tan" in "tank top".
 */
const OCCASIONS: Readonly<Record<string, RegExp>> = {
  beach:
    /beach|sea ?side|\bsea\b|ocean|marine|nautical|mermaid|sailor|pool|swim|bikini|surf|tropical|island|(?<!(?:christmas|xmas|winter|ski|skiing|snow) )(?:vacation|holiday)|海滩|海边|海洋|大海|泳|度假/i,
  summer:
    /summer|\bsomething (?:light(?:er)?|cool(?:er)?|airy)\b(?! \w+(?:$|[,.]))|picnic|hot|sunny|heat|boiling|scorching|\b[34]\d ?(?:°|degrees)|夏|热|[三四]十度/i,
  winter:
    /winter|snow|cold|christmas|xmas|\bski(?:ing)?\b|freez|chilly|frost|\bicy\b|\bminus (?:\d|ten|twenty|thirty)|below zero|冬|雪|冷|零下/i,
  rain: /\brain(?!bow)|pouring|chucking it down|drizzl|umbrella|storm|puddle|mudd|\bwet\b|雨/i,
  cozy: /co[sz]y|\blayer(?:s| up)\b(?!.*\boff\b)|warm|snug|fireside|cabin|温暖|暖/i,
  autumn: /autumn|fall|秋/i,
  evening: /evening|\bgo(?:ing)? out\b|night|dinner|restaurant|gala|opera|cocktail|晚|夜|大餐|餐厅|吃饭/i,
  outdoors:
    /\bhik(?:e|ing)\b|camp(?:ing|site)|woods|forest|countryside|\bhills?\b|mountain|gardening|allotment|\bdog\b|徒步|爬山|遛狗/i,
  party:
    /party|club|disco|rave\b|new year|\bprom\b|celebrat|\b\d0th\b|festival|birthday|dance|派对|聚会|庆祝/i,
  disco: /disco(?!unt|ver)|\brave\b|clubbing|night ?club|\bthe club\b|迪斯科|蹦迪|夜店/i,
  elegant:
    /elegant|classy|chic|formal|posh|\bsmart(?:ly|en)?\b(?! casual)|anniversary|(?:prettiest|nicest|finest|best) (?:outfit|clothes|look)|something special|respectable|presentable|glam|glad rags|(?:something|anything) fancy|fancier|\beid\b|diwali|doll(?:ed)? up|dressy|old money|black[- ]tie(?!-)|sophisticat|luxur|graceful|wedding|getting married|graduation|bridesmaid|典礼|隆重|funeral|theat(?:re|er)|church|my (?:parents|family|boss)|婚礼|葬礼|优雅|正式|高级/i,
  work: /work|\bjob\b|office|business|meeting|interview|professional|conference|职业|商务|上班|工作|办公|面试|会议/i,
  sport:
    /sport|gym|workout|yoga|pilates|tennis|(?<!school )\brun|jog|fitness|athlet|train(?!ers)|运动|健身|瑜伽|跑步/i,
  casual:
    /casual|relax|comfy|comfort|lazy|weekend|everyday|errand|chill|laid.?back|stream(?:er|ing)|\bgam(?:er|ing)\b|lads?\b|picnic|barbecue|\bbbq|brunch|\bschool\b|\buni\b|college|travel|road trip|airport|\bflight\b(?! suit)|football|\b(?:the|a) match\b|something old|sensible|practical|cleaning|chores|scruffy|paint(?:ing)? the|舒适|舒服|慵懒|休闲|周末|日常/i,
  date: /date|romantic|valentine|sexy|约会|浪漫|性感/i,
  cute: /cute|sweet|kawaii|adorable|可爱|甜/i,
  edgy: /edgy|(?<!\byou(?:'d| would| could)? )\brock|punk|\bmetal\b|\bgoth|bold|street|grunge|goes? hard|badass|\bbiker|\bskater|\brapper|\btough\b|halloween|spooky|酷|街头/i,
  western: /cow(?:girl|boy)|rodeo|\bwestern\b|西部|牛仔(?:风|打扮|造型)/i,
  sleep: /\bbed(?:time)?\b|sleep|p[yaj]+ama|jamm(?:ie|y)|\bpj'?s\b|night(?:ie|dress|gown)|睡/i,
  futuristic: /space|sci.?fi|future|futuristic|mecha|armou?r|battle|pilot|hero|combat|科幻|机甲|战斗|太空/i,
}

const COLOR_WORDS: Readonly<Record<string, RegExp>> = {
  black: /black|noir|黑/i,
  white: /white|ivory|cream|白/i,
  red: /\bred\b|scarlet|crimson|burgundy|maroon|红/i,
  pink: /pink|rose|blush(?!er)|fuchsia|magenta|coral|粉/i,
  blue: /blue|navy|denim|\bteal\b|turquoise|aqua|cobalt|indigo|蓝/i,
  green: /green|olive|sage|emerald|khaki|绿/i,
  brown: /brown|camel|\btan\b|chocolate|beige|\bnude\b|taupe|棕|褐|米色/i,
  grey: /gr[ea]y|silver|charcoal|灰/i,
  orange: /orange|rust|橙/i,
  purple: /purple|violet|lilac|lavender|mauve|紫/i,
}

const SEA = /ocean|\bsea\b|marine|nautical|mermaid|sailor|海洋|大海/i

const SHADES: Readonly<Record<string, RegExp>> = {
  dark: /\bdark\b|moody|深色|暗/i,
  pastel: /pastel|(?:light|soft) colou?r|浅色|淡/i,
  bright: /bright|colou?rful|some colou?r|vivid|鲜艳|亮/i,
}

const HAIR = /hair(?!dresser)|blonde|brunette|redhead|\bginger\b|头发|发[色型]|金发/i

/** All that she can be made up with, as sources of patterns. */
export const MADE_UP = [
  'make[- ]?up|natural look|lips(?:tick)?|lipp(?:y|ie)|lip ?(?:gloss|liner)|cheeks|blusher|(?<=\\b(?:of|some|more|less|no|your) )blush|rouge|foundation|concealer',
  '|eye ?(?:shadow|liner)|mascara|lashes|smok(?:y|ey)(?: eyes?)?',
].join('')

export const ZH_MADE_UP = '[淡浓素熏红]?妆|口红|[红嘴]?唇|腮红|眼影|眼线|睫毛|素颜'

const SHAPE = '(?:(?:long|short)(?:er)?|curly|wavy|straight)'
/** Ways to wear hair, as sources of patterns: by name, and as she is asked for them. */
export const HAIRSTYLE = `(?:(?:pony|pig)tails?|braids?|buns?|curls|${SHAPE} (?:[^ ]+ )?hair)`
export const HAIR_WORN = `(?:(?:cut|braid|curl) your hair|your hair (?:[^ ]+ )?(?:up|down|back|loose|${SHAPE}|in(?:to)? an?))`
export const ZH_HAIRSTYLE =
  '(?:发型|马尾|辫子?|丸子头|[长短卷直]发|头发.{0,3}[扎盘披散剪]|[扎盘剪].{0,2}头发)'
const ANY_HAIRSTYLE = new RegExp(`\\b(?:${HAIRSTYLE}|${HAIR_WORN})\\b|${ZH_HAIRSTYLE}`, 'i')

/** The first that matches wins. */
const HAIR_COLOURS: Readonly<Record<HairColour, RegExp>> = {
  blonde: /blond|golden|\blight(?:er)?\b|\bfair(?:er)?\b|金|浅/i,
  pink: /pink|粉/i,
  red: /\bred\b|redhead|copper|ginger|auburn|orange|红|橙/i,
  dark: /black|dark|brunette|黑|深/i,
  brown: /brown|chestnut|棕/i,
}

const PRINTS = /strip[ey]|tartan|plaid|\bcheck(?:ed|s)\b|print|pattern|bold|loud|条纹|格子|图案/i
const SURPRISE = /^(?:surprise(?: me)?[.!]*$|随便|惊喜|$)/i

/** Reads a request in English or Chinese. */
export function promptTags(prompt: unknown): PromptReading {
  const text = String(prompt ?? '').slice(0, LENGTH)
  const colours = named(COLOR_WORDS, text)
  const hair = HAIR.test(text)
  const tags = new Set(named(OCCASIONS, text))
  // "Comfy for the couch" wants no coat, nor does who works from home.
  if (HOME.test(text)) {
    for (const outdoors of ['cozy', 'winter', 'rain', 'evening', 'work']) tags.delete(outdoors)
    tags.add('casual')
  }
  if (WARM_DAY.test(text)) {
    tags.delete('cozy')
    tags.add('summer')
  }
  if (tags.has('evening') && /christmas|xmas|圣诞/i.test(text)) tags.delete('winter')
  return {
    tags,
    colors: [...(colours.length === 0 && SEA.test(text) ? ['blue'] : colours), ...named(SHADES, text)],
    hair,
    // "A red dress and black hair".
    hairColor: (hair && named(HAIR_COLOURS, ofHair(text) || text)[0]) || '',
    prints: PRINTS.test(text),
    empty: SURPRISE.test(text.trim()),
  }
}

const NEAR_HAIR = /\b([\w-]+) hair\b(?: ((?:(?:to|be|is|a|bit|in|go) )*[\w-]+))?/gi
const hasColourIn = (words: string) =>
  named(HAIR_COLOURS, words).length + named(COLOR_WORDS, words).length > 0

/** The colour said right before or after her hair; empty where it stands elsewhere. */
const ofHair = (text: string): string =>
  [...text.matchAll(NEAR_HAIR)].flatMap(([, before = '', after = '']) => [before, after]).find(hasColourIn) ??
  ''

/** A text without what it wants of her hair. */
export const besideHair = (text: string): string =>
  text.replace(NEAR_HAIR, (_, before: string, after = '') => (hasColourIn(before) ? ` ${after}` : ' '))

/** Whether a text asks for hair cut or worn another way, and for no colour of it. */
export const asksForHairstyle = (text: string): boolean =>
  ANY_HAIRSTYLE.test(text) && !promptTags(text).hairColor

/**
 * Colours more exact than the families, as sources of patterns, and prints and cloths, which clothes come in or don't
 * as they do in colours. Each by the word for it in "nothing … to wear".
 */
const EXACTLY: readonly (readonly [said: string, english: string, chinese: string])[] = [
  ['yellow', 'yellow|mustard', '黄色?'],
  ['gold', 'gold(?:en)?(?! (?:earrings|jewel))', '金色'],
  ['silver', 'silver', '银色?'],
  ['teal', 'teal|turquoise|aqua(?:marine)?', '青色|蓝绿色'],
  ['denim', 'denim(?! (?:pants|trousers))', '牛仔(?!裤)布?'],
  ['navy', 'navy(?: blue)?|midnight blue', '藏青色?|海军蓝'],
  ['sky blue', '(?:sky|baby|powder|ice) blue', '天蓝色?'],
  ['burgundy', 'burgundy|maroon|wine[- ]red|oxblood', '酒红色?'],
  ['dark green', '(?:bottle|forest|hunter) green|emerald', '墨绿色?'],
  ['light brown', 'camel|tan|beige|nude|taupe', '驼色|米色'],
  ['dark brown', 'chocolate', '巧克力色'],
  ['tartan', '(?:tartan|plaid|gingham|check(?:ed|ered|s))(?: (?:print|pattern))?', '格子'],
  ['floral', '(?:flor(?:al|als)|flower(?:s|y|ed)?)(?: (?:print|pattern))?', '碎?花'],
  ['striped', '(?:strip(?:y|ey|ed|es)|pinstripes?)(?: pattern)?', '条纹'],
  ['spotted', '(?:polka[- ]?)?dot(?:s|ted|ty)?|spott(?:y|ed)', '[波圆]点'],
  ['animal-print', '(?:leopard|tiger|zebra|snake|animal)(?:[- ]?(?:skin|print))*', '豹纹|虎纹|斑马纹'],
  ['sparkly', 'sequin(?:s|ed)?|spark(?:ly|les?|ling)|glitter(?:y|ing)?|shiny', '亮片|闪亮的?'],
  ['leather', 'leather|suede', '皮(?![肤筋])'],
  ['silk', 'silk(?:y|en)?|satin', '丝绸|真丝|缎面'],
  ['woollen', 'wool(?:len|ly)?|cashmere|knitted', '羊毛|针织'],
  ['linen', 'linen', '亚麻'],
  ['lace', 'lace(?! up)|lacy', '蕾丝'],
  ['velvet', 'velvet', '丝绒|天鹅绒'],
  ['fluffy', 'fur(?:ry)?|fluffy|faux fur', '毛绒'],
]
/** "Dark green" is a green, and "light colours" are no light. */
const TONED =
  /\b(?:light|pale|soft|dark|deep)(?:er)? (?:blue|red|pink|green|brown|gr[ea]y|purple|orange)\b|[浅淡深暗][蓝红粉绿棕灰紫橙]/gi

export const CLOTH = EXACTLY.map(([, english]) => english).join('|')
export const ZH_CLOTH = EXACTLY.map(([, , chinese]) => chinese).join('|')

const EXACT = EXACTLY.map(
  ([said, english, chinese]) => [said, new RegExp(`\\b(?:${english})\\b|${chinese}`, 'gi')] as const,
)

/** All that a text wants clothes to come in: colours as exactly as they are named, prints and cloths. */
export function coloursIn(text: string): readonly string[] {
  const exact: string[] = []
  let rest = text.slice(0, LENGTH)
  for (const [said, words] of EXACT) {
    const before = rest
    rest = rest.replace(words, ' ')
    if (rest !== before) exact.push(said)
  }
  rest = rest.replace(TONED, (toned) => {
    exact.push(`${/^[dD深暗]/.test(toned) ? 'dark' : 'light'} ${named(COLOR_WORDS, toned)[0]}`)
    return ' '
  })
  return [...exact, ...promptTags(rest).colors]
}

/** The colour families among a request's colours. */
export const familiesOf = (colors: readonly string[]): readonly string[] =>
  colors.filter((colour) => !Object.hasOwn(SHADES, colour))

const named = <Name extends string>(table: Readonly<Record<Name, RegExp>>, text: string): Name[] =>
  (Object.keys(table) as Name[]).filter((name) => table[name].test(text))
