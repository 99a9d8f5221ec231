/*
 * Runs typed lines through `spelledOut` with the vocabulary that `typedWords` builds, and compares
 * the whole result, so that mended slips and words which must stay as they are get tested alike.
 */
import { expect, it } from 'vitest'
import { spelledOut } from './spelling'
import { typedWords } from './words'

// Each row is the typed line, then the line expected. "blak" becomes "black" with one letter
// missing: four typed letters are just enough for that, as `MISSING` demands.
it.each([
  // Shorthand, and what no transcript has.
  ['raise ur left amr pls 🙂', 'raise your left arm please'],
  ['ur sooo cute', "you're so cute"],
  ['boring lmao do a wave, then some cute fits', 'boring lmao, do a wave, then some cute outfits'],
  ['🙂', '🙂'],
  // A letter missing, doubled, swapped, or another one.
  ['put on the blak dres and sandlas', 'put on the black dress and sandals'],
  ['Trun aroud and kneeel down', 'Turn around and kneel down'],
  ['a jackit w/ red trosers n a skrit w boots', 'a jacket with red trousers and a skirt with boots'],
  // These are words and names of their own.
  ['I heard a skit, and my wok is burnt', 'I heard a skit, and my wok is burnt'],
  ["chai, my mate's lino and nans cardis", "chai, my mate's lino and nans cardis"],
  ['jsut do a handstnad in those dreses', 'just do a handstand in those dresses'],
  ['heyy lookin good', 'hey looking good'],
  ['Stan and my brother Dane are here', 'Stan and my brother Dane are here'],
  ['Kannst du bitte eine Jacke anziehen?', 'Kannst du bitte eine Jacke anziehen?'],
])('takes "%s" for "%s"', (typed, words) => expect(spelledOut(typed, typedWords())).toBe(words))
