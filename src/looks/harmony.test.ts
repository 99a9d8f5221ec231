/*
 * Pins the colour reckoning from the bottom up: first Lab values, then the names and families of
 * colours, then the score, reasons and exclusions that harmony draws from them. The verdicts rest
 * on Lab, so a change in the conversion can show up in the later tests too.
 */
import { describe, expect, it, test } from 'vitest'
import { colorFamily, colorMatch, colorName, hasColour, inFamily, isNeutral } from './colour-names'
import { type ColourPiece, harmony } from './harmony'
import { labOf } from './lab'
import type { Part } from './look-rules'

test('Lab is that of a screen under daylight', () => {
  const { L, a, b, C, h } = labOf('#FF0000')!
  expect([L, a, b, C, h].map(Math.round)).toEqual([53, 80, 67, 105, 40])
  expect(labOf('#abc')).toBeNull()
})

// The word "red" in the last row is no hex colour, and such a value counts as black instead of
// failing.
test.each([
  ['#ffffff', 'white', 'white'],
  ['#808080', 'grey', 'grey'],
  ['#101014', 'black', 'black'],
  ['#1b2536', 'navy', 'blue'],
  ['#c9c9cc', 'silver', 'white'],
  ['#2f8f8f', 'teal', 'blue'],
  ['#ee8a80', 'coral', 'pink'],
  ['red', 'black', 'black'],
])('%s is called %s', (colour, name, family) => {
  expect([colorName(colour), colorFamily(colour)]).toEqual([name, family])
})

test('a colour word is answered as somebody who said it would see it', () => {
  expect(inFamily('#c9c9cc', 'white')).toBe(false) // silver belongs to white by name only
  expect(inFamily('#121212', 'black')).toBe(true)
  expect(inFamily('#7a7470', 'brown')).toBe(false) // too grey for any colour
  // A pink second colour makes a black cloth answer for pink, but a white one doesn't make a pink
  // cloth answer for white.
  expect(hasColour({ hex: '#121212', alt: '#e889b8' }, 'pink')).toBe(true)
  expect(hasColour({ hex: '#e889b8', alt: '#ffffff' }, 'white')).toBe(false)
  expect(isNeutral('#a68367') && !isNeutral('#dd7a2c')).toBe(true)
  expect(colorMatch(['#121212', '#ffffff'], ['dark', 'white', 'bright'])).toBe(0.5)
})

const piece = (part: Part, hex: string, alt = ''): ColourPiece => ({
  slot: part,
  part,
  hex,
  alt,
  garment: part,
})
const [BLACK, WHITE, RED, BLUE, GREEN] = ['#121212', '#f4f4f2', '#d23a3a', '#9cc7ef', '#4c9968']

describe('harmony', () => {
  // A score is the palette's base plus what the findings add or take. The two greys get 0.76 -
  // 0.16 - 0.1 = 0.5, the loud print 0.9 - 0.22 = 0.68. Green shoes weigh 1, less than the 1.5 of
  // a major hue, so the palette stays neutral and they cost 0.08.
  it.each<[string, ColourPiece[], number, string[]]>([
    ['nothing', [], 0.76, ['neutral palette']],
    ['one colour with black', [piece('top', RED!), piece('bottom', BLACK!)], 0.9, ['one accent colour']],
    ['red with blue', [piece('top', RED!), piece('bottom', BLUE!)], 0.38, ['clashing accents']],
    [
      'three colours',
      [piece('outer', GREEN!), piece('top', RED!), piece('bottom', BLUE!)],
      0.2,
      ['too many colours'],
    ],
    [
      'two greys that nearly match',
      [piece('top', '#8a8a8e'), piece('bottom', '#6e6e72')],
      0.5,
      ['neutral palette', 'top and bottom nearly match', 'flat, no contrast'],
    ],
    [
      'black on black',
      [piece('top', BLACK!), piece('bottom', '#141516')],
      0.76,
      ['neutral palette', 'tonal'],
    ],
    [
      'shoes of a colour of their own',
      [piece('onepiece', BLACK!), piece('feet', GREEN!)],
      0.68,
      ['neutral palette', 'feet stands apart'],
    ],
    ['a loud print', [piece('onepiece', RED!, GREEN!)], 0.68, ['one accent colour', 'loud print']],
  ])('judges %s', (_, pieces, score, reasons) => {
    const verdict = harmony(pieces)
    expect(verdict.score).toBeCloseTo(score, 5)
    expect(verdict).toMatchObject({ reasons, fail: [] })
  })

  it('never lets two prints or the colour of her skin through', () => {
    // Legwear weighs exactly 1.2, the least at which a print counts. Feet weigh 1, so the same
    // cloth there makes no second pattern.
    const prints = [piece('top', BLACK!, RED!), piece('legwear', WHITE!, BLUE!)]
    expect(harmony(prints).fail).toEqual(['two patterns'])
    expect(harmony([prints[0]!, piece('feet', WHITE!, BLUE!)]).fail).toEqual([])
    const skin = '#f1c7bd'
    expect(harmony([piece('top', '#f3d3c6'), piece('feet', skin)], { skin }).fail).toEqual([
      'top is close to the colour of her skin',
    ])
    // Near-white cloth is let through before its distance from the skin is measured, however pale
    // she is.
    expect(harmony([piece('top', '#ffffff')], { skin: '#fdfdfd' }).fail).toEqual([])
  })
})
