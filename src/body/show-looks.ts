import type { LookCatalogue } from '../looks/look-catalogue'
import { measureLook } from '../looks/look-measure'
import type { LookRecord } from '../looks/look-record'
import { MOURNING, promptTags } from '../looks/prompt-tags'
import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'

/** What the eye notices first of a look. */
interface Impression {
  readonly look: LookRecord
  /** Its main garment. */
  readonly piece: string
  /** The colour of that. */
  readonly colour: string
  /** The names of its main colours. */
  readonly palette: string
}

/** A look of a show. */
export type ShowLook = LookRecord & { readonly paletteNames: string }

const MOST = 3
const TWO = /\b(?:two|2|a couple of)\b|两/i
/** So many places further down the ranking a look may stand for another main garment, or for another colour of it. */
const WORTH = 6
/** A look that answers so much worse than the best isn't shown while there are others, however well it was ranked. */
const MUCH_WORSE = 0.55 // of a look's score

/**
 * The looks of a show: the best, and then such as differ from it, though nobody at a party wants to see her in what suits
 * it least. What is made for the water is left there.
 * @param about what the show is to be about
 */
export function chooseShowLooks(
  catalogue: LookCatalogue,
  ranked: readonly LookRecord[],
  about: string,
  most = MOST,
): readonly ShowLook[] {
  const isDry = !promptTags(about).tags.has('beach')
  // For a funeral only the best will do.
  const worth = MOURNING.test(about) ? 0 : WORTH
  const suited = bestOf(ranked.filter(({ tags }) => !isDry || !tags.includes('swim')))
  // Where the best has no coat, a coat only hides what another look has shown already.
  const [best] = suited
  const isInCoat = best !== undefined && measureLook(catalogue, best.selection).parts.has('outer')
  const seen = suited.map((look) => impressionOf(catalogue, look, isInCoat))
  const chosen: Impression[] = []
  while (chosen.length < Math.min(most, seen.length)) {
    const far = (one: Impression, place: number) =>
      chosen.includes(one)
        ? Number.POSITIVE_INFINITY
        : place + worth * Math.max(0, ...chosen.map((other) => likeness(one, other)))
    const places = seen.map(far)
    chosen.push(seen[places.indexOf(Math.min(...places))]!)
  }
  return chosen.map(({ look, palette }) => ({ ...look, paletteNames: palette }))
}

/** In the order in which they came. */
function bestOf(looks: readonly LookRecord[]): readonly LookRecord[] {
  const scores = looks.map(({ score }) => score).toSorted((a, b) => b - a)
  const least = Math.min((scores[0] ?? 0) - MUCH_WORSE, scores[MOST - 1] ?? 0)
  return looks.filter(({ score }) => score >= least)
}

/** Twice the same but for her shoes or her jeans is hardly another look. */
const likeness = (a: Impression, b: Impression): number => {
  const [piece, colour] = [a.piece === b.piece, a.colour === b.colour]
  return Number(piece) + Number(colour) + Number(piece && colour)
}

function impressionOf(catalogue: LookCatalogue, look: LookRecord, isInCoat: boolean): Impression {
  const { parts, pieces, families } = measureLook(catalogue, look.selection)
  const piece = (isInCoat && parts.get('outer')) || (parts.get('onepiece') ?? parts.get('top') ?? '')
  return {
    look,
    piece,
    colour: pieces.find(({ garment }) => garment === piece)?.family ?? '',
    palette: [...families].join(' '),
  }
}

/** How many looks the user's words ask for, as far as she shows so many. */
export const countIn = (prompt: string): number => (TWO.test(prompt) ? 2 : MOST)

/** What only asks for a show, and says nothing of the looks in it. */
const ASKING = new RegExp(
  [
    '\\b(?:(?:can|could) you|please|show me|let me see|give me|(?:a (?:(?:little|mini) )?)?fashion show',
    '|some|a few|several|a couple of|your|more|different|options?|outfits?|looks?|choices|styles?',
    '|to (?:choose|pick) from|of|for me|what)\\b',
    '|给我看看?|几套|走(?:一?[个场])?秀|时装秀|衣服|造型|穿搭|[吧呢·.,!?，。！？]',
  ].join(''),
  'gi',
)
const PROMPT_LENGTH = 120 // characters

/** What a show is to be about; empty for a surprise. */
export function showPrompt(plan: BodyPlan): string {
  const about = lookPrompt(plan).replace(ASKING, ' ').replace(/\s+/g, ' ').trim()
  return /\p{L}{2}/u.test(about) ? about.slice(0, PROMPT_LENGTH) : ''
}
