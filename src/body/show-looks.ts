import type { LookCatalogue } from '../looks/look-catalogue'
import { measureLook } from '../looks/look-measure'
import type { LookRecord } from '../looks/look-record'
import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'

/** What the eye notices first of a look. */
interface Impression {
  readonly look: LookRecord
  /** Its main garment. */
  readonly piece: string
  readonly colour: string
  /** All its garments. */
  readonly clothes: string
  /** The names of its main colours. */
  readonly palette: string
}

/** A look of a show. */
export type ShowLook = LookRecord & { readonly paletteNames: string }

const MOST = 3

/** How two looks of a show are to differ: each rule is tried on the whole ranking before the next, looser one. */
const DIFFERENT: readonly ((a: Impression, b: Impression) => boolean)[] = [
  (a, b) => a.piece !== b.piece && a.colour !== b.colour,
  (a, b) => a.clothes !== b.clothes && a.colour !== b.colour,
  (a, b) => a.clothes !== b.clothes,
  () => true,
]

/** The looks of a show, as different as the ranking allows and in its order. */
export function chooseShowLooks(
  catalogue: LookCatalogue,
  ranked: readonly LookRecord[],
): readonly ShowLook[] {
  const seen = ranked.map((look) => impressionOf(catalogue, look))
  const chosen = new Set<Impression>()
  for (const differs of DIFFERENT) {
    for (const one of seen) {
      if (chosen.size < MOST && !chosen.has(one) && [...chosen].every((other) => differs(one, other))) {
        chosen.add(one)
      }
    }
  }
  return [...chosen].map(({ look, palette }) => ({ ...look, paletteNames: palette }))
}

function impressionOf(catalogue: LookCatalogue, look: LookRecord): Impression {
  const { parts, families } = measureLook(catalogue, look.selection)
  const { garments, outfit = '' } = look.selection
  return {
    look,
    piece: parts.get('outer') ?? parts.get('onepiece') ?? parts.get('top') ?? '',
    colour: [...families][0] ?? '',
    clothes: garments ?? outfit,
    palette: [...families].join(' '),
  }
}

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
