import { phrases } from '../companion/phrases'
import { NOT_SURE } from '../looks/change-detail'
import { isHue } from '../looks/colour-names'
import type { LookCatalogue } from '../looks/look-catalogue'
import { colourNotes, hasNone } from '../looks/look-notes'
import { readRequest } from '../looks/look-request'
import { rulesFor } from '../looks/look-rules'

const VERB = [
  'with|add|give yourself|wear|put on|try on|change into',
  'dress(?: up)? (?<role>as|like(?= (?:an?|my|your|the) ))',
].join('|')
const PUT_ON = new RegExp(
  [
    `(?:\\b(?:${VERB})(?: (?:an?|the|your|my|some))?|^(?:and )?(?:an?|some))`,
    // "Your clogs, its muddy", with or without the comma.
    " (?<thing>[\\w'-]+(?: [\\w'-]+){0,2}?)(?:(?:,? (?:please|now|then|for me))*[ .!?]*$|,? (?:because|since|it'?s|i'?m)\\b)",
    '|穿(?:上|一?[身套件条双个])?(?:得像一?个?)?(?<chinese>.{1,3}[衣服袍纱袜]|(?<=像一?个?).{2,4}$)',
  ].join(''),
  'i',
)
/** Whichever clothes are asked for. */
const ANY = phrases(
  [
    '\\w*thing|clothes|outfits?|looks?|styles?|same|shoes|jewel\\w*|accessor\\w*|layers|ones?|else|other',
    '|dress\\w*|wear\\w*|doll(?:ed)? up|glam\\w*|chang\\w+|surprise|nice|pretty|new|makeover',
  ].join(''),
  '[衣装穿换]|打扮|造型',
)
/** "Something traditional", and no more than that. */
const SOMETHING = /\bsomething ([a-z-]+)(?: on)?(?: please| now| then| today)?[ .!?]*$/i
const ANY_STYLE = phrases(
  'else|new|different|nice|nicer|pretty|prettier|lovely|beautiful|good|better|fun|special|cool|fresh|fancy|fancier|fashionable|stylish|trendy|flattering|suitable|appropriate|you|yours|random|on|that|this|simple|plain',
  '',
)
const THING = phrases(
  '\\w*thing|it|th(?:at|is|ose|ese|em)|more|less|what\\w*|you|me|us|him|her|clothes|outfits?|looks?|shoes',
  '衣服|服装|好看|漂亮|舒服|新',
)

/**
 * Why a wish that names none of her garments changes none: it is for what she has nothing of, or for what only somebody
 * else knows the word for. Empty for any other.
 */
export function nothingLike(catalogue: LookCatalogue, text: string): string {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return ''
  const request = readRequest(rules, text)
  const { wish, wished, colors, tags, hair, prints, empty } = request
  if (empty || hair || tags.size > 0 || wish.wanted.length + wish.missing.length > 0) return ''
  // Red comes near to burgundy, but nothing comes near to sequins.
  if (wished.length > 0 && wished.every(isHue)) return ''
  if (wished.length > 0) return colourNotes({ catalogue, rules, request }, []).join(' ')
  if (prints || colors.length > 0) return ''
  const [, style = ''] = SOMETHING.exec(text) ?? []
  if (style && !ANY_STYLE.test(style)) return `${rules.name} has nothing ${style} to wear.`
  const { role, thing, chinese = thing } = PUT_ON.exec(text)?.groups ?? {}
  if (chinese && !THING.test(chinese)) return hasNone(rules, role ? `${thing} costume` : chinese)
  return ANY.test(text) ? '' : NOT_SURE
}

/** Whether a text names a garment that she hasn't got, or a colour that it doesn't come in. */
export function lacksAny(catalogue: LookCatalogue, text: string): boolean {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return false
  const request = readRequest(rules, text)
  const { wanted, missing } = request.wish
  return missing.length > 0 || colourNotes({ catalogue, rules, request }, wanted).length > 0
}
