import type { LookRules } from './look-rules'

/** A kind of garment that people name in their own words. */
export interface GarmentKind {
  readonly kind: string
  /** In a sentence, with its article where it takes one. */
  readonly say: string
  readonly words: RegExp
  /** Tells by its label whether a garment is of this kind. */
  readonly label: RegExp
  /** Kinds whose garments take its place where she has none, the best first. */
  readonly near?: readonly string[]
}

/** What people call a kind: whole English words and Chinese ones, as sources of patterns. */
interface Called extends Omit<GarmentKind, 'words'> {
  readonly en: string
  readonly zh: string
}

/**
 * All that clothes are called, and the one place where it is said which garment of hers is what: by its label, as the
 * user reads and hears it. Earlier kinds claim their words first: "denim pants" are jeans and no trousers.
 */
const CALLED: readonly Called[] = [
  {
    kind: 'nightwear',
    say: 'pyjamas',
    en: "(?:pyjama|pajama|jammie|jammy|jimjam|pj'?)s?|night(?:ie|gown|dress|shirt)s?|(?:dressing|night) gown|bath ?robe|onesie",
    zh: '睡[衣袍裙裤]|浴袍',
    label: /pyjama|night|robe/i,
  },
  {
    kind: 'all-in-one',
    say: 'dungarees',
    en: 'dungarees|overalls|(?:jump|play|boiler)suit|rompers?',
    zh: '背带裤|连体裤',
    label: /overall|jumpsuit|romper/i,
  },
  {
    kind: 'leggings',
    say: 'leggings',
    en: 'leggings|tights|stockings|(?:yoga|jogging) (?:pants|bottoms)|joggers|tracksuit|sweatpants',
    zh: '打底裤|紧身裤|瑜伽裤|运动裤|丝袜|连裤袜',
    label: /legging|tights|stocking|jogger/i,
  },
  {
    kind: 'swimwear',
    say: 'a swimsuit',
    en: '(?:bikini|swim ?suit|swimwear|bathing suit|swimming costume|cossie|bather)s?|togs|swimmers|swimming trunks',
    zh: '比基尼|泳衣|泳装',
    label: /bikini|swim/i,
  },
  {
    kind: 'jeans',
    say: 'jeans',
    en: 'jeans|denim (?:pants|trousers)',
    zh: '牛仔裤',
    label: /\bjeans?\b/i,
  },
  { kind: 'shorts', say: 'shorts', en: 'shorts', zh: '短裤', label: /\bshorts\b/i },
  {
    kind: 'pants',
    say: 'trousers',
    en: 'pants|trousers|slacks',
    zh: '(?<!牛仔|短)裤子|长裤|西裤|(?<![牛仔短长西])裤(?!子)',
    label: /\b(?:pants|trousers|jeans)\b/i,
    near: ['shorts', 'skirt'],
  },
  {
    kind: 'gown',
    say: 'a gown like that',
    en: '(?:wedding|bridal|ball|princess|prom) ?(?:dress|gown)(?:es|s)?',
    zh: '婚纱|公主裙',
    label: /\bgown\b/i,
    near: ['dress'],
  },
  {
    kind: 'dress',
    say: 'a dress',
    en: '(?:(?:sun)?dress(?:es)?|(?:gown|frock)s?)(?!\\s*up\\b)',
    zh: '连衣裙|长裙礼服|礼服',
    label: /\bdress\b/i,
    near: ['skirt'],
  },
  {
    kind: 'skirt',
    say: 'a skirt',
    en: '(?:mini|midi|maxi)?skirts?',
    zh: '短裙|长裙|半身裙',
    label: /\bskirt\b/i,
    near: ['dress'],
  },
  {
    kind: 'skirt-or-dress',
    say: 'a dress or skirt',
    en: '(?!)', // English has no word for either
    zh: '裙子|(?<![连衣短长半身])裙(?!子)',
    label: /\b(?:skirt|dress)\b/i,
  },
  {
    kind: 'coat',
    say: 'a coat',
    en: '(?:(?:rain|over)?coat|(?:suit )?jacket|blazer|trench|parka|anorak)s?',
    zh: '外套|夹克|大衣|风衣',
    label: /\bcoat|jacket|armou?r\b/i,
  },
  { kind: 'armor', say: 'armour', en: 'armou?r', zh: '盔甲|铠甲', label: /armou?r/i },
  {
    // Worn over the rest, as a coat is.
    kind: 'cardigan',
    say: 'a cardigan',
    en: '(?:cardigan|fleece)s?|cardi',
    zh: '开衫',
    label: /cardigan/i,
    near: ['coat'],
  },
  {
    kind: 'sweater',
    say: 'a sweater or hoodie',
    en: '(?:sweater|sweatshirt|hoodie|jumper|pullover|jersey|turtle ?neck|polo ?neck)s?',
    zh: '毛衣|卫衣',
    label: /sweater|sweatshirt|hoodie|jumper/i,
    near: ['top'],
  },
  { kind: 'blouse', say: 'a blouse', en: 'blouses?', zh: '(?!)', label: /blouse/i, near: ['top'] },
  {
    kind: 'top',
    say: 'a top',
    en: [
      '(?:t-?shirt|tee|shirt|tank(?: top)?|crop top)s?',
      '|(?<!\\bon )tops?(?! (?:of|right|left|corner|bar|window|to (?:toe|bottom))\\b)',
    ].join(''),
    zh: '上衣|衬衫|T恤|背心',
    label: /shirt|blouse|tank|top|sweater|sweatshirt|bra/i,
  },
  {
    kind: 'boots',
    say: 'boots',
    en: '(?:(?:cowboy|riding|ankle|winter|walking|hiking|rain) )?boots?|well(?:ie|y|ington)s?',
    zh: '(?:雨|长|短)?靴子?',
    label: /\bboots?\b/i,
  },
  {
    kind: 'heels',
    say: 'heels',
    en: '(?:high )?heels?|stilettos?|court shoes?|something with a (?:[\\w-]+ ){0,3}heel',
    zh: '高跟鞋',
    label: /\bheels?\b/i,
  },
  {
    kind: 'sneakers',
    say: 'sneakers',
    en: 'sneakers|trainers|(?<=\\b(?:white|black|red|blue|new|fresh|your|those|some|the) )kicks|plimsolls|runners|(?:running|gym|tennis) shoes',
    zh: '运动鞋|球鞋',
    label: /sneaker/i,
  },
  {
    kind: 'sandals',
    say: 'sandals',
    en: 'sandals?|flip[- ]?flops|open[- ]toed? shoes|strappy ones',
    zh: '凉鞋',
    label: /sandal/i,
    near: ['heels'],
  },
  {
    kind: 'flats',
    say: 'flats',
    en: 'flats|flat (?:shoes|ones)|something flat|loafers|slippers|ballet shoes|pumps',
    zh: '平底鞋|芭蕾鞋|拖鞋',
    label: /\bflats?\b/i,
    near: ['sneakers'],
  },
  { kind: 'scarf', say: 'a scarf', en: '(?:head)?scarf\\w*|\\w*scarves', zh: '围巾', label: /scarf/i },
  {
    kind: 'hat',
    say: 'a hat',
    en: '(?:(?:cowboy|straw|sun|woolly|bobble|party|rain) ?)?hats?|(?:cap|beanie|beret|helmet|crown|tiara)s?',
    zh: '帽子',
    label: /\bhat|cap\b/i,
  },
  {
    kind: 'glasses',
    say: 'glasses',
    en: '(?:sun)?glasses|shades(?! of\\b)',
    zh: '眼镜|墨镜',
    label: /glasses/i,
  },
  {
    kind: 'suit',
    say: 'a suit',
    en: '(?:(?:trouser|pant|business) ?)?suit(?! (?:you|me|her|the|that)\\b)|tuxedo',
    zh: '西装|西服',
    label: /\btailored suit\b/i,
  },
  {
    kind: 'costume',
    say: 'a costume like that',
    en: 'sar(?:i|ee)s?|kimonos?|cheongsams?|qipaos?|kilts?|togas?|hijabs?|veils?|(?:school |nurse )?uniforms?|costumes?',
    zh: '旗袍|和服|汉服|制服|校服|头纱',
    label: /costume|uniform/i,
  },
  {
    kind: 'cape',
    say: 'a cape',
    en: '(?:cape|cloak|poncho|shawl)s?',
    zh: '披肩|斗篷',
    label: /cape|cloak|shawl/i,
  },
  { kind: 'waistcoat', say: 'a waistcoat', en: 'waistcoats?|vests?', zh: '马甲', label: /\bvest\b/i },
  { kind: 'belt', say: 'a belt', en: '(?<!-)belts?', zh: '腰带|皮带', label: /^belt\b/i },
  { kind: 'socks', say: 'socks', en: 'socks?', zh: '袜子?', label: /\bsocks?\b/i },
  { kind: 'gloves', say: 'gloves', en: 'gloves?|mittens', zh: '手套', label: /gloves?/i },
  {
    kind: 'tie',
    say: 'a tie',
    en: '(?:bow ?)?tie(?!-| (?:your|it|up|back|the|event|do|affair|party|dinner)\\b)',
    zh: '领带|领结',
    label: /\btie$/i,
  },
  {
    kind: 'bag',
    say: 'a bag',
    en: '(?:hand)?bag|purse|backpack',
    zh: '手提包|背包|包包?(?![住起子括])',
    label: /\bbag\b/i,
  },
  {
    kind: 'jewellery',
    say: 'jewellery like that',
    en: 'necklaces?|bracelets?|bangles?|rings?|watch(?! (?:this|that|it|me|out|an?|the|tv)\\b)|brooch',
    zh: '项链|手链|戒指|手表',
    label: /necklace|bracelet|\bring\b/i,
  },
]

export const GARMENT_KINDS: readonly GarmentKind[] = Object.freeze(
  CALLED.map(({ en, zh, ...kind }) => ({ ...kind, words: new RegExp(`\\b(?:${en})\\b|${zh}`, 'gi') })),
)

/** Every word for a piece of clothing, whatever she has on her feet included: sources of patterns. */
export const PIECE = `(?:${CALLED.map(({ en }) => en).join('|')}|shoes)`
export const ZH_PIECE = `(?:${CALLED.map(({ zh }) => zh).join('|')}|鞋子?)`

/** Whatever she has on her feet: no kind of its own. */
export const SHOES = /\bshoes\b|(?<![跟动底凉球蕾])鞋/i

/** The kinds that she has on her feet, and shoes of any kind. */
export const FOOTWEAR: ReadonlySet<string> = new Set([
  'boots',
  'heels',
  'sneakers',
  'sandals',
  'flats',
  'shoes',
])

const LENGTH = 300 // characters

/** One kind that a request names, and her garments that answer it. */
export interface NamedKind {
  readonly kind: string
  readonly say: string
  readonly ids: readonly string[]
}

export interface GarmentWish {
  /** Kinds she has. */
  readonly wanted: readonly NamedKind[]
  /** Kinds she lacks, with her garments of the nearest kind, if any. */
  readonly missing: readonly NamedKind[]
}

/** "Dress for the gym", "it's snowing, dress warmly": no dress is named. */
const TO_DRESS = new RegExp(
  [
    '(?:^|[,.;!] *|\\b(?:please|now|and|then|so|to|you|just|ok|okay) )dress(?: up)? (?=(?:for|like|as|in|to|so|the part)\\b)',
    '|\\bdresses (?=(?:like|as|so|well|badly|better)\\b)|\\bdress(?:ed)? down\\b|\\bdress(?: up| down)? (?=(?:warm|smart|casual|formal|nice|light|comfortabl|according|appropriate|proper|suitabl)\\w*)',
  ].join(''),
  'gi',
)

/** A text as it names clothes: without its verbs that sound like some. */
export const asNouns = (text: string): string => text.replace(TO_DRESS, ' ')

/** What a text says besides: running shoes are for no run, but pyjamas are for bed. */
export const besideClothes = (text: string): string =>
  GARMENT_KINDS.filter(({ kind }) => kind !== 'nightwear').reduce(
    (rest, { words }) => rest.replace(words, ' '),
    asNouns(text),
  )

/** The kinds of garment that a text names, in table order. */
export function garmentWishes(text: string | null | undefined): readonly GarmentKind[] {
  let rest = asNouns((text ?? '').slice(0, LENGTH))
  return GARMENT_KINDS.filter(({ words }) => {
    const before = rest
    rest = rest.replace(words, ' ')
    return rest !== before
  })
}

/** The ids of her garments of a kind, base layers left out. */
export function garmentsOfKind(rules: LookRules | null, kind: string): readonly string[] {
  const label = GARMENT_KINDS.find((one) => one.kind === kind)?.label
  if (!rules || !label) return []
  return rules.garments.filter((garment) => !garment.base && label.test(garment.label)).map(({ id }) => id)
}

/** What of a request's garments she has, and what comes nearest to the rest. */
export function wishFor(rules: LookRules | null, text: string): GarmentWish {
  const wanted: NamedKind[] = []
  const missing: NamedKind[] = []
  for (const { kind, say, near = [] } of garmentWishes(text)) {
    const ids = garmentsOfKind(rules, kind)
    if (ids.length > 0) wanted.push({ kind, say, ids })
    else missing.push({ kind, say, ids: nearest(rules, near) })
  }
  return { wanted, missing }
}

const nearest = (rules: LookRules | null, kinds: readonly string[]) =>
  kinds.map((kind) => garmentsOfKind(rules, kind)).find((ids) => ids.length > 0) ?? []

/** What a text calls a kind: a cardigan is no hoodie. */
export function calledIn(text: string, { kind, say }: Pick<GarmentKind, 'kind' | 'say'>): string {
  const [word] = text.match(GARMENT_KINDS.find((one) => one.kind === kind)?.words ?? SHOES) ?? []
  const known = withoutArticle(say)
  return word && /^(?!something)[a-z]/i.test(word) && !known.startsWith(word.toLowerCase())
    ? word.toLowerCase()
    : known
}

/** How a note names a kind: without its article. */
export const withoutArticle = (say: string): string => say.replace(/^an? /, '')
