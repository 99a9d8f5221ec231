import { oneOf, phrases } from '../companion/phrases'

/** Words about clothes, as sources of patterns. */

const PIECE = oneOf(
  'dress(?:es)?|gown|sundress(?:es)?|skirt|pants|trousers|slacks|jeans|shorts',
  't-shirt|tshirt|tee|shirt|blouse',
  'top(?! (?:of|right|left|corner|bar|window)\\b)',
  'tank top|tank|sweater|hoodie|coat|jacket|blazer',
  'bikini|swimsuit|swimwear|armou?r|bodysuit|flight suit',
  'heels|boots|sneakers|sandals|flats',
)

/** One piece of clothing, or all of it. */
export const GARMENT = `${oneOf(PIECE, 'outfit|clothes|look')}s?`

/** Colours by name, and colours by how they are. */
export const HUE = oneOf(
  'red|scarlet|crimson|burgundy|pink|rose|blue|navy|sky blue|teal',
  'white|cream|ivory|black|gr[ea]y|silver|green|olive|sage|yellow|gold|orange',
  'purple|lilac|lavender|violet|brown|beige|tan|camel|nude|taupe|rust|mustard|chocolate',
  'auburn|copper|chestnut|emerald|khaki|maroon|fuchsia|magenta|coral|turquoise|aqua|cobalt|indigo|mauve|charcoal',
  '(?:bottle|forest|lime|mint) green|(?:royal|baby|powder|midnight) blue|(?:hot|baby) pink',
)
export const SHADE = 'brighter|darker|dark|lighter|light|pastel|bright'
export const COLOUR = oneOf(HUE, SHADE)

/** What a look may be for, or be like. */
export const THEME = oneOf(
  'ocean|sea|beach|summery?|winter|party|formal|casual|elegant|co[sz]y|sporty|office|date|evening',
  'nautical|marine|mermaid|sailor|tropical|holiday|gala',
)

export const ZH_COLOUR = '[淡浅深亮暗天]?[红粉蓝白黑灰绿紫黄橙棕米金银]'
export const ZH_GARMENT = oneOf(
  '衣服|衣裳|服装|连衣裙|裙子|裙|牛仔裤|裤子|长裤|短裤|裤',
  '外套|夹克|上衣|衬衫|T恤|泳衣|比基尼|鞋|靴子',
)

const NAMED = phrases(`${PIECE}s?|${COLOUR}|hair\\w*|make-?up`, `${ZH_COLOUR}色|${ZH_GARMENT}`)

/** Whether a text names a piece of clothing, a colour, or her hair or makeup. */
export const namesClothes = (text: string): boolean => NAMED.test(text)
