import type { Viseme } from '../../src/renderer/face/face-channels'

/** What the mouth does for a sound: one shape after another, or the one of the sound that follows. */
export type Shapes = readonly Viseme[] | 'next'

type Table = Readonly<Record<string, Shapes>>

/** The mouth shapes of a phoneme as flite and festival write it. A stressed vowel carries a 1. */
export function shapesOfLetters(phoneme: string, english = true): Shapes {
  const letters = phoneme.replace(/1$/, '')
  // Only an English r rounds the lips.
  return letters === 'r' && !english ? ['DD'] : known(LETTERS[letters], phoneme)
}

/** The mouth shapes of a phoneme as espeak writes it: diphthongs and aspirated sounds are several letters. */
export function shapesOfIpa(phoneme: string): Shapes {
  const letters = phoneme.replace(/\(.*\)|\p{M}|[ˈˌːʰ_\-\d ]/gu, '')
  if (letters === '') return ['sil']
  if (/^[hɦ]$/.test(letters)) return 'next'
  const shapes = letters.match(SOUNDS)?.map((sound) => IPA.find(([sounds]) => sounds.test(sound))?.[1])
  return known(shapes?.includes(undefined) ? undefined : (shapes as readonly Viseme[] | undefined), phoneme)
}

function known(shapes: Shapes | undefined, phoneme: string): Shapes {
  if (!shapes) throw new Error(`No mouth shape for the phoneme "${phoneme}"`)
  return shapes
}

const LETTERS: Table = {
  ...each('aa ae a', ['aa']),
  ...each('aw', ['aa', 'ou']),
  ...each('ay', ['aa', 'ih']),
  ...each('ah ax axr eh er e E', ['E']),
  ...each('ey', ['E', 'ih']),
  ...each('ih iy i y j', ['ih']),
  ...each('ao o O', ['oh']),
  ...each('ow', ['oh', 'ou']),
  ...each('oy', ['oh', 'ih']),
  ...each('uh uw u w', ['ou']),
  ...each('b p m em', ['PP']),
  ...each('f v', ['FF']),
  ...each('th dh', ['TH']),
  ...each('t d dx', ['DD']),
  ...each('k g', ['kk']),
  ...each('s z ts dz', ['SS']),
  ...each('ch jh sh zh tS dZ S Z', ['CH']),
  ...each('n ng en l el L J nf ny ll rr', ['nn']),
  ...each('r', ['RR']),
  ...each('hh', 'next'),
  ...each('pau #', ['sil']),
}

function each(phonemes: string, shapes: Shapes): Table {
  return Object.fromEntries(phonemes.split(' ').map((phoneme) => [phoneme, shapes]))
}

/** One sound of several letters, or a letter with the breath after it. */
const SOUNDS = /(?:t[ʃɕʂ]|d[ʒʑʐ]|t?s\.|z\.|ts|dz|.)h?/gu

const IPA: readonly (readonly [RegExp, Viseme])[] = [
  [/[ʃʒɕʑʂʐ.]/, 'CH'],
  [/^[pbmβ]/, 'PP'],
  [/^[fvʋ]/, 'FF'],
  [/^[θð]/, 'TH'],
  [/^(ts|dz|[sz])/, 'SS'],
  [/^[tdɾʔ]/, 'DD'],
  [/^[kɡgxχɣqhʁ]/, 'kk'],
  [/^[nŋɲlʎɭɫr]/, 'nn'],
  [/^ɹ/, 'RR'],
  [/^[aɑæ]/, 'aa'],
  [/^[ɔoɒœ]/, 'oh'],
  [/^[uʊwyɥø]/, 'ou'],
  [/^[iɪᵻjʝɨʲ]/, 'ih'],
  [/^[eɛɜəɚʌɐ]/, 'E'],
]
