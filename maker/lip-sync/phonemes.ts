import type { Heard } from '../../src/renderer/speech/viseme-net'
import type { Language } from './voices'

/** What is heard of a phoneme: one sound after another, or only the one that follows. */
export type Sounds = readonly Heard[] | 'next'

type Table = Readonly<Record<string, Sounds>>

/** The sounds of a phoneme as flite and festival write it. A stressed vowel carries a 1, a long sound a colon. */
export function soundsOfLetters(phoneme: string, language: Language = 'english'): Sounds {
  const letters = phoneme.replace(/[1:]$/, '')
  return known(OTHERS[language]?.[letters] ?? LETTERS[letters], phoneme)
}

/** The sounds of a phoneme as espeak writes it: diphthongs and aspirated sounds are several letters. */
export function soundsOfIpa(phoneme: string): Sounds {
  const letters = phoneme.replace(/\(.*\)|\p{M}|[ˈˌːʰ_^"\-\d ]/gu, '')
  if (letters === '') return ['sil']
  if (/^[hɦ]$/.test(letters)) return 'next'
  const heard = letters.match(SINGLE)?.map((letter) => IPA.find(([letters]) => letters.test(letter))?.[1])
  return known(heard?.includes(undefined) ? undefined : (heard as readonly Heard[] | undefined), phoneme)
}

function known(sounds: Sounds | undefined, phoneme: string): Sounds {
  if (!sounds) throw new Error(`Unknown phoneme "${phoneme}"`)
  return sounds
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
  ...each('b p', ['PP']),
  ...each('m em', ['mm']),
  ...each('f v', ['FF']),
  ...each('th dh', ['TH']),
  ...each('t d dx', ['DD']),
  ...each('k g', ['kk']),
  ...each('s z ts dz', ['SS']),
  ...each('ch jh sh zh tS dZ S Z', ['CH']),
  ...each('n ng en l el L J nf ny ll rr', ['nn']),
  ...each('r', ['RR']),
  ...each('hh h', 'next'),
  ...each('pau #', ['sil']),
}

/** Only an English r rounds the lips. */
const ROLLED = each('r', ['DD'])

/** What other languages write with the same letters. */
const OTHERS: Readonly<Partial<Record<Language, Table>>> = {
  italian: ROLLED,
  catalan: ROLLED,
  czech: {
    ...ROLLED,
    ...each('ch', ['kk']),
    ...each('c', ['SS']),
    ...each('c~ dz~ s~ z~ r~ r~*', ['CH']),
    ...each('t~ d~', ['DD']),
    ...each('n* n~', ['nn']),
    ...each('_', ['sil']),
  },
  finnish: {
    ...ROLLED,
    ...each('@ &', ['aa']),
    ...each('y', ['ou']),
    ...each('7', ['oh']),
    ...each('N', ['nn']),
  },
}

function each(phonemes: string, sounds: Sounds): Table {
  return Object.fromEntries(phonemes.split(' ').map((phoneme) => [phoneme, sounds]))
}

/** One sound of several letters, or a letter with the breath after it. */
const SINGLE = /(?:t[ʃɕʂ]|d[ʒʑʐ]|t?s\.|z\.|ts|dz|.)h?/gu

const IPA: readonly (readonly [RegExp, Heard])[] = [
  [/[ʃʒɕʑʂʐ.]/, 'CH'],
  [/^[pbβ]/, 'PP'],
  [/^m/, 'mm'],
  [/^[fvʋ]/, 'FF'],
  [/^[θð]/, 'TH'],
  [/^(ts|dz|[sz])/, 'SS'],
  [/^[tdɾʔ]/, 'DD'],
  [/^[kɡgxχɣqhʁ]/, 'kk'],
  [/^[nŋɲlʎɭɫr]/, 'nn'],
  [/^ɹ/, 'RR'],
  [/^[aɑæ]/, 'aa'],
  [/^[ɔoɒœɵ]/, 'oh'],
  [/^[uʊwyɥø]/, 'ou'],
  [/^[iɪᵻjʝɨʲ]/, 'ih'],
  [/^[eɛɜəɚʌɐ]/, 'E'],
]
