import { phrases } from '../companion/phrases'
import { hasAsked, readChange } from '../looks/compare-looks'
import { measureLook } from '../looks/look-measure'
import type { SavedLook } from '../looks/look-preview'
import type { BodyPlan } from './body-plan'
import { namesClothes } from './clothes-words'
import { isSameOccasion } from './same-occasion'
import { sentenceOf, worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const SAVED = phrases(
  "(?:i|we|you)(?:'ve)? (?:saved|kept)|(?:my|the|a) saved (?!(?:[^ ]+ )?poses?\\b)[^ ]+|(?:from|in) my looks",
  '(?:保存|存|收藏)(?:过|好|下)?的',
)

const PUTS_AWAY = phrases(
  'delete|erase|rename|(?:take|remove|get rid of) [^,.]+ (?:from|out of) my looks',
  '删[除掉了]|改名|重命名',
)
const LOOKS = phrases('looks?|outfits?|clothes', '造型|衣服|[那这]套')
const NO_LOOKS = /\b(?:photo|picture|pic|selfie|pose)s?\b|[照姿]/i

/**
 * Whether a line wants looks deleted or renamed, which is done by hand.
 * @param isHers It is known to be about her clothes: "delete it".
 */
export const asksToPutAway = (text: string, isHers = false): boolean =>
  PUTS_AWAY.test(text) && (isHers || LOOKS.test(text)) && !NO_LOOKS.test(text)

/** What she says to that. Nothing changes. */
export const putsNothingAway = ({ prompt = '', lang }: BodyPlan): StyleResult =>
  failed(
    /\brename\b|名/i.test(prompt)
      ? worded(
          lang,
          'I can’t rename a look, but I can save it again under another name.',
          '我没法给造型改名，不过可以换个名字再存一次。',
        )
      : worded(
          lang,
          'I can’t delete looks myself, but you can do it in My Looks.',
          '我自己没法删除造型，你可以在“我的造型”里删。',
        ),
  )

/** Only the words, with a space around each. */
const spaced = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `
/** "Something for work" and "a party look" aren't the looks that are called so, nor are "some party looks". */
const OF_ITS_KIND = /\b(?:for|an?|some|any|few|two|three|more|other|to the|at the) $/
const MORE_OF_IT = /^ ?(?:looks|outfits|clothes|dresses)\b/

/**
 * The one that the user calls by its name, wherever in the line. What only says what it is, as "red dress", may be any
 * such thing, unless it is "the" one.
 */
export const calledBy = ({ host }: Pick<Stylist, 'host'>, prompt: string): SavedLook | undefined =>
  calledIn(prompt, host.savedLooks())

function calledIn<Look extends { readonly name: string }>(
  prompt: string,
  looks: readonly Look[],
): Look | undefined {
  const line = spaced(sentenceOf(prompt))
  const isMeant = ({ name }: Look) => {
    const at = line.indexOf(spaced(name))
    if (at < 0 || spaced(name) === '  ') return false
    const [before, after] = [line.slice(0, at + 1), line.slice(at + spaced(name).length)]
    const isOnlyKind = spaced(name).trim().split(' ').every(namesClothes)
    return !OF_ITS_KIND.test(before) && !MORE_OF_IT.test(after) && (!isOnlyKind || /\bthe $/.test(before))
  }
  return looks.filter(isMeant).toSorted((a, b) => b.name.length - a.name.length)[0]
}

const PUTS_ON = phrases(
  'wear|put|pop|switch|change|go(?:ing)? back|back (?:to|in|into)|bring|try|show me|(?:see|want) (?:you|the|my)',
  '[穿换]',
)
const KEEPS = phrases('save|keep|call|name|delete|rename', '[存叫删]')

/** Whether a clause wants one of My Looks on, by its name: "wear my Sunday look", "show me autumn walk again". */
export const asksByName = (clause: string, looks: readonly { readonly name: string }[]): boolean =>
  PUTS_ON.test(clause) && !KEEPS.test(clause) && calledIn(clause, looks) !== undefined

const OTHER = phrases('other one|another saved', '另外?一?[套个件]')

/** Whether no new look is meant, but one of My Looks. After one of them "the other one" is another. */
export const asksForSaved = (stylist: Stylist, { prompt = '' }: BodyPlan): boolean =>
  SAVED.test(prompt) ||
  (OTHER.test(prompt) && stylist.deeds.latest('look')?.isSaved === true) ||
  calledBy(stylist, prompt) !== undefined

/** Whether words mean clothes that she has had on before, so that she finds no new ones. */
export const meansKnown = ({ prompt = '' }: BodyPlan): boolean => SAVED.test(prompt) || OTHER.test(prompt)

/** Wears the newest of My Looks that has all that the user's words name. */
export async function wearSaved(stylist: Stylist, { prompt = '', lang }: BodyPlan): Promise<StyleResult> {
  const look = calledBy(stylist, prompt) ?? savedFor(stylist, prompt)
  if (!look) return failed(worded(lang, 'There’s no look like that in My Looks.', '“我的造型”里没有这样的。'))
  const isNewest = stylist.begin('clothes')
  stylist.dress({ isSaved: true })
  const isOn = await stylist.host.looks.wear(look)
  if (!isNewest()) return CANCELLED
  return isOn
    ? done(worded(lang, `Here you go: ${look.name}, from My Looks.`, `换好了：“我的造型”里的${look.name}。`))
    : failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
}

/** The newest of My Looks that has all that words name. */
export function savedFor({ host, rules }: Stylist, prompt: string): SavedLook | undefined {
  const catalogue = host.catalogue()
  if (!catalogue || !rules) return undefined
  const saved = host.savedLooks()
  const worn = OTHER.test(prompt) ? saved.findIndex(({ id }) => id === host.looks.wearing(saved)) : -1
  const such = [...saved.slice(worn + 1), ...saved.slice(0, Math.max(0, worn))].filter(({ selection }) => {
    const measured = measureLook(catalogue, selection)
    return hasAsked(readChange(rules, measured, 'swap_piece', prompt), measured)
  })
  // "The outfit that we kept for the christening".
  return such.find(({ asked = '' }) => isSameOccasion(prompt, asked)) ?? such[0]
}

const ASKS =
  /^(?:(?:and|so|but|hey|ok|okay|um+),? )*(?:(?:what|which)\b(?!.*\b(?:wear|put|show)\b)|(is|was|are|do (?:i|we) have) )|[哪什]么?/i

/** "Is that the one I saved?" */
export const asksOfSaved = (line: string): boolean =>
  ASKS.test(sentenceOf(line)) && (SAVED.test(line) || /\bsaved\b/i.test(line))

/** What she answers to who only asks what he has saved, or whether she wears that. Null for any other line. */
export function tellsSaved({ host }: Stylist, { prompt = '', lang }: BodyPlan): StyleResult | null {
  if (!asksOfSaved(prompt)) return null
  const [, isYesOrNo] = ASKS.exec(sentenceOf(prompt)) ?? []
  const looks = host.savedLooks()
  const worn = looks.find(({ id }) => id === host.looks.wearing(looks))
  if (isYesOrNo)
    return done(
      worn
        ? worded(lang, `Yes, that’s “${worn.name}”.`, `对，这是“${worn.name}”。`)
        : worded(lang, 'No, this one isn’t in My Looks.', '不是，这套不在“我的造型”里。'),
    )
  const names = looks.slice(0, TOLD).map(({ name }) => worded(lang, `“${name}”`, `“${name}”`))
  return done(
    names.length > 0
      ? worded(lang, `In My Looks there’s ${names.join(', ')}.`, `“我的造型”里有${names.join('、')}。`)
      : worded(lang, 'There’s nothing in My Looks yet.', '“我的造型”里还没有。'),
  )
}
const TOLD = 5 // looks, the newest first
