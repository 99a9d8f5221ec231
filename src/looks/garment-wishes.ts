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
    kind: 'swimwear',
    say: 'a swimsuit',
    en: '(?:bikini|swim ?suit|swimwear|bathing suit)s?',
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
    kind: 'dress',
    say: 'a dress',
    en: '(?:dress|gown|sundress)(?!\\s*up\\b)',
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
    en: '(?:(?:rain|over)?coat|jacket|blazer|trench|parka)s?',
    zh: '外套|夹克|大衣|风衣',
    label: /\bcoat|jacket|armou?r\b/i,
  },
  { kind: 'armor', say: 'armour', en: 'armou?r', zh: '盔甲|铠甲', label: /armou?r/i },
  {
    kind: 'sweater',
    say: 'a sweater or hoodie',
    en: '(?:sweater|sweatshirt|hoodie|jumper|pullover|cardigan)s?',
    zh: '毛衣|卫衣',
    label: /sweater|sweatshirt|hoodie|jumper/i,
    near: ['top'],
  },
  {
    kind: 'top',
    say: 'a top',
    en: [
      '(?:t-?shirt|tee|shirt|blouse|tank(?: top)?|crop top)s?',
      '|(?<!\\bon )tops?(?! (?:of|right|left|corner|bar|window)\\b)',
    ].join(''),
    zh: '上衣|衬衫|T恤|背心',
    label: /shirt|blouse|tank|top|sweater|sweatshirt|bra/i,
  },
  { kind: 'boots', say: 'boots', en: 'boots?', zh: '靴子?', label: /\bboots?\b/i },
  {
    kind: 'heels',
    say: 'heels',
    en: '(?:high )?heels?|stilettos?',
    zh: '高跟鞋',
    label: /\bheels?\b/i,
  },
  {
    kind: 'sneakers',
    say: 'sneakers',
    en: 'sneakers|trainers|running shoes',
    zh: '运动鞋|球鞋',
    label: /sneaker/i,
  },
  { kind: 'sandals', say: 'sandals', en: 'sandals?|strappy ones', zh: '凉鞋', label: /sandal/i },
  {
    kind: 'flats',
    say: 'flats',
    en: 'flats|ballet shoes|pumps',
    zh: '平底鞋|芭蕾鞋',
    label: /\bflats?\b/i,
  },
  { kind: 'scarf', say: 'a scarf', en: 'scarf\\w*|\\w*scarves', zh: '围巾', label: /scarf/i },
  {
    kind: 'hat',
    say: 'a hat',
    en: '(?:hat|cap|beanie|beret)s?',
    zh: '帽子',
    label: /\bhat|cap\b/i,
  },
  {
    kind: 'glasses',
    say: 'glasses',
    en: '(?:sun)?glasses',
    zh: '眼镜|墨镜',
    label: /glasses/i,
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

/** "Dress for the gym" names no dress. */
const DRESS_FOR = /^(?:(?:please|now|and|ok|okay|(?:can|could) you),? )*dress (?=(?:for|like|as)\b)/i

/** The kinds of garment that a text names, in table order. */
export function garmentWishes(text: string | null | undefined): readonly GarmentKind[] {
  let rest = (text ?? '').slice(0, LENGTH).replace(DRESS_FOR, '')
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

/** How a note names a kind: without its article. */
export const withoutArticle = (say: string): string => say.replace(/^an? /, '')
