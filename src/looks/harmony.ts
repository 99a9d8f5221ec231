import { isNeutral } from './colour-names'
import { deltaE, hueGap, type Lab, lab } from './lab'
import type { Part } from './look-rules'

/** One colour of a look. */
export interface ColourPiece {
  /** The texture slot, or the garment's id for a colour that never changes. */
  readonly slot: string
  readonly part: Part
  readonly hex: string
  /** The second colour of a two-toned cloth, else empty. */
  readonly alt: string
  /** What the cloth is called, where it isn't plain. */
  readonly cloth?: string
  /** The garment's id. */
  readonly garment: string
}

export interface HarmonyVerdict {
  /** 0 to 1. */
  readonly score: number
  readonly reasons: readonly string[]
  /** What rules the colours out whatever their score. */
  readonly fail: readonly string[]
}

/** How much of a look each part is. Base layers are none of it. */
export const WEIGHT: Readonly<Partial<Record<Part, number>>> = {
  onepiece: 3,
  top: 2,
  bottom: 2.5,
  outer: 3,
  legwear: 1.2,
  neck: 0.8,
  feet: 1,
}

const MAIN = 2 // weight
/** A print on less than this isn't seen as one. */
const PRINTED = 1.2 // weight
/** The weight of a hue that counts as one of the look's colours. */
const MAJOR = 1.5

/** The lowest score of a look that she may be sent out in. */
export const MIN_HARMONY = 0.45

export const weightOf = (part: Part): number => WEIGHT[part] ?? 1
export const isMain = ({ part }: Pick<ColourPiece, 'part'>): boolean => (WEIGHT[part] ?? 0) >= MAIN
export const isPrinted = ({ part, alt }: Pick<ColourPiece, 'part' | 'alt'>): boolean =>
  alt !== '' && (WEIGHT[part] ?? 0) >= PRINTED

/** A colour that isn't neutral, and how much of the look it is. */
interface Accent {
  readonly hex: string
  readonly hue: number
  readonly weight: number
  readonly printed: boolean
  /** The own colour of a main piece. */
  readonly main: boolean
}

/** One finding: what it adds to the score, and why. */
type Finding = readonly [points: number, reason?: string]

/** Judges the colours of a look by a stylist's rules of thumb. */
export function harmony(
  pieces: readonly ColourPiece[],
  { skin = '', hair = '' }: { readonly skin?: string; readonly hair?: string } = {},
): HarmonyVerdict {
  const main = pieces.filter(isMain)
  const prints = pieces.filter(isPrinted)
  const accents = accentsOf(pieces)
  const findings: Finding[] = [
    ...palette(accents),
    ...main.filter(isLoud).map((): Finding => [-0.22, 'loud print']),
    ...nearMisses(main),
    ...contrast(main),
    ...(prints.length === 1 && fights(prints[0]!, accents)
      ? [[-0.14, 'print fights an accent'] as const]
      : []),
    ...pieces.filter(isSmall).map((piece) => besides(piece, main)),
    ...(hair && clashesWithHair(hair, accents) ? [[-0.06, 'accent fights her hair'] as const] : []),
  ]
  const score = findings.reduce((sum, [points]) => sum + points, 0)
  return {
    score: Math.min(1, Math.max(0, score)),
    reasons: [...new Set(findings.flatMap(([, reason]) => reason ?? []))],
    fail: [
      ...main
        .filter(({ hex }) => isLikeSkin(hex, skin))
        .map(({ slot }) => `${slot} is close to the colour of her skin`),
      ...(prints.length > 1 ? ['two patterns'] : []),
    ],
  }
}

/** From a few steps away such a garment isn't seen at all. */
function isLikeSkin(colour: string, skin: string): boolean {
  const [cloth, body] = [lab(colour), lab(skin)]
  if (!cloth || !body || (cloth.L > 88 && cloth.C < 8)) return false
  const away = deltaE(colour, skin)
  return away < 16 || (away < 30 && hueGap(cloth.h, body.h) < 30 && Math.abs(cloth.L - body.L) < 20)
}

function accentsOf(pieces: readonly ColourPiece[]): readonly Accent[] {
  const accent = (hex: string, rest: Omit<Accent, 'hex' | 'hue'>): Accent[] =>
    isNeutral(hex) ? [] : [{ hex, hue: lab(hex)!.h, ...rest }]
  return [
    ...pieces.flatMap((piece) =>
      accent(piece.hex, { weight: weightOf(piece.part), printed: piece.alt !== '', main: isMain(piece) }),
    ),
    ...pieces.filter(isMain).flatMap(({ alt }) => accent(alt, { weight: 0.8, printed: false, main: false })),
  ]
}

function palette(accents: readonly Accent[]): Finding[] {
  const hues: { readonly hue: number; weight: number }[] = []
  for (const { hue, weight } of accents) {
    const near = hues.find((other) => hueGap(other.hue, hue) < 35)
    if (near) near.weight += weight
    else hues.push({ hue, weight })
  }
  const major = hues.filter(({ weight }) => weight >= MAJOR)
  const findings = [colours(major.map(({ hue }) => hue))]
  if (hues.length >= major.length + 2) findings.push([-0.08, 'scattered small accents'])
  return findings
}

function colours([first, second, third]: readonly number[]): Finding {
  if (first === undefined) return [0.76, 'neutral palette']
  if (second === undefined) return [0.9, 'one accent colour']
  if (third !== undefined) return [0.2, 'too many colours']
  const gap = hueGap(first, second)
  if (gap <= 60) return [0.8, 'analogous accents']
  return gap >= 150 ? [0.74, 'complementary accents'] : [0.38, 'clashing accents']
}

function isLoud({ hex, alt }: ColourPiece): boolean {
  const [one, other] = [lab(hex), lab(alt)]
  return !!one && !!other && one.C > 25 && other.C > 25 && hueGap(one.h, other.h) > 50
}

/** Two colours that look as if they were meant to be the same. */
function nearMisses(main: readonly ColourPiece[]): Finding[] {
  return main.flatMap((piece, i) =>
    main.slice(i + 1).flatMap((other): Finding[] => {
      const away = deltaE(piece.hex, other.hex)
      if (away <= 5 || away >= 15 || bothExtreme(lab(piece.hex), lab(other.hex))) return []
      return [[-0.16, `${piece.slot} and ${other.slot} nearly match`]]
    }),
  )
}

const bothExtreme = (one: Lab | null, other: Lab | null) =>
  !!one && !!other && ((one.L < 20 && other.L < 20) || (one.L > 85 && other.L > 85))

function contrast(main: readonly ColourPiece[]): Finding[] {
  const [first, ...others] = main
  if (!first || others.length === 0) return []
  if (others.every(({ hex }) => deltaE(hex, first.hex) <= 5)) return [[0, 'tonal']]
  const lights = main.map(({ hex }) => lab(hex)?.L ?? 0)
  return Math.max(...lights) - Math.min(...lights) < 12 ? [[-0.1, 'flat, no contrast']] : []
}

function fights(print: ColourPiece, accents: readonly Accent[]): boolean {
  const [hex, alt] = [lab(print.hex), lab(print.alt)]
  if (!hex || !alt) return false
  return accents.some(({ printed, hue }) => !printed && hueGap(hue, alt.h) > 40 && hueGap(hue, hex.h) > 40)
}

const isSmall = (piece: ColourPiece) => WEIGHT[piece.part] !== undefined && !isMain(piece)

function besides({ slot, hex }: ColourPiece, main: readonly ColourPiece[]): Finding {
  const echoed = main.some(
    (piece) => !isNeutral(piece.hex) && hueGap(lab(piece.hex)!.h, lab(hex)?.h ?? 0) < 30,
  )
  return isNeutral(hex) || echoed ? [0.02] : [-0.08, `${slot} stands apart`]
}

/** Only the first accent that comes near her hair counts, and only when it isn't meant to be the same. */
function clashesWithHair(hair: string, accents: readonly Accent[]): boolean {
  const colour = lab(hair)
  if (!colour || colour.C <= 25) return false
  return accents.some(({ main, hue, hex }) => main && hueGap(hue, colour.h) <= 22 && deltaE(hex, hair) > 18)
}
