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

/** Earlier kinds claim their words first: "denim pants" are jeans and no trousers. */
export const GARMENT_KINDS: readonly GarmentKind[] = Object.freeze([
  {
    kind: 'swimwear',
    say: 'a swimsuit',
    words: /\b(?:bikini|swim ?suit|swimwear|bathing suit)s?\b|比基尼|泳衣|泳装/gi,
    label: /bikini|swim/i,
  },
  {
    kind: 'jeans',
    say: 'jeans',
    words: /\b(?:jeans|denim (?:pants|trousers))\b|牛仔裤/gi,
    label: /\bjeans?\b/i,
  },
  { kind: 'shorts', say: 'shorts', words: /\bshorts\b|短裤/gi, label: /\bshorts\b/i },
  {
    kind: 'pants',
    say: 'trousers',
    words: /\b(?:pants|trousers|slacks)\b|(?<!牛仔|短)裤子|长裤|西裤|(?<![牛仔短长西])裤(?!子)/gi,
    label: /\b(?:pants|trousers|jeans)\b/i,
    near: ['shorts', 'skirt'],
  },
  {
    kind: 'dress',
    say: 'a dress',
    words: /\b(?:dress|gown|sundress)\b(?!\s*up\b)|连衣裙|长裙礼服|礼服/gi,
    label: /\bdress\b/i,
    near: ['skirt'],
  },
  {
    kind: 'skirt',
    say: 'a skirt',
    words: /\bskirts?\b|短裙|长裙|半身裙/gi,
    label: /\bskirt\b/i,
    near: ['dress'],
  },
  {
    kind: 'skirt-or-dress',
    say: 'a dress or skirt',
    words: /裙子|(?<![连衣短长半身])裙(?!子)/g,
    label: /\b(?:skirt|dress)\b/i,
  },
  {
    kind: 'coat',
    say: 'a coat',
    words: /\b(?:(?:rain|over)?coat|jacket|blazer|trench|parka)s?\b|外套|夹克|大衣|风衣/gi,
    label: /\bcoat|jacket|armou?r\b/i,
  },
  { kind: 'armor', say: 'armour', words: /\barmou?r\b|盔甲|铠甲/gi, label: /armou?r/i },
  {
    kind: 'top',
    say: 'a top',
    words:
      /\b(?:t-?shirt|tee|shirt|blouse|tank(?: top)?|crop top|sweater|sweatshirt|hoodie|jumper)s?\b|(?<!\bon )\btops?\b(?! (?:of|right|left|corner)\b)|上衣|衬衫|T恤|毛衣|卫衣|背心/gi,
    label: /shirt|blouse|tank|top|sweater|sweatshirt|bra/i,
  },
  { kind: 'boots', say: 'boots', words: /\bboots?\b|靴/gi, label: /\bboots?\b/i },
  {
    kind: 'heels',
    say: 'heels',
    words: /\b(?:(?:high )?heels|stilettos?)\b|高跟鞋/gi,
    label: /\bheels?\b/i,
  },
  {
    kind: 'sneakers',
    say: 'sneakers',
    words: /\b(?:sneakers|trainers|running shoes)\b|运动鞋|球鞋/gi,
    label: /sneaker/i,
  },
  { kind: 'sandals', say: 'sandals', words: /\bsandals?\b|凉鞋/gi, label: /sandal/i },
  {
    kind: 'flats',
    say: 'flats',
    words: /\b(?:flats|ballet shoes|pumps)\b|平底鞋|芭蕾鞋/gi,
    label: /\bflats?\b/i,
  },
  { kind: 'scarf', say: 'a scarf', words: /\bscarf\w*|\w*scarves\b|围巾/gi, label: /scarf/i },
  {
    kind: 'hat',
    say: 'a hat',
    words: /\b(?:hat|cap|beanie|beret)s?\b|帽子/gi,
    label: /\bhat|cap\b/i,
  },
  {
    kind: 'glasses',
    say: 'glasses',
    words: /\b(?:sun)?glasses\b|眼镜|墨镜/gi,
    label: /glasses/i,
  },
])

/** Whatever she has on her feet: no kind of its own. */
export const SHOES = /\bshoes\b|(?<![跟动底凉])鞋/i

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

/** The kinds of garment that a text names, in table order. */
export function garmentWishes(text: string | null | undefined): readonly GarmentKind[] {
  let rest = (text ?? '').slice(0, LENGTH)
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
