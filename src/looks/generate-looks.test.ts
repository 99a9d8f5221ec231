/*
 * Runs the whole look generator on Sarah's catalogue and holds it to exact titles, garments, tiers
 * and notes. A small helper gives most calls the same seed and current look, so that their batches
 * can be repeated. Some tests pass the looks on to the validator, the colour measuring or the
 * ranking, to show that a promise still holds after that step.
 */
import { describe, expect, it, test } from 'vitest'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import type { LookSelection } from '../options/look-selection'
import { hasColour } from './colour-names'
import { garmentKey, garmentSets } from './garment-sets'
import { generateLooks } from './generate-looks'
import { measureLook } from './look-measure'
import { rulesFor } from './look-rules'
import { rankLooks } from './rank-looks'
import { seeded } from './seeded'
import { validateLook } from './validate-look'

const CURRENT: LookSelection = { outfit: 'casual', 'texture:skin': 'sarah-original/skin-002' }
/**
 * Options are spread last, so a test can replace the seed or the current look. Without a seed
 * generateLooks would take the time, and the titles below could change from run to run.
 */
const generate = (prompt: string, options = {}) =>
  generateLooks(SARAH_CATALOGUE, { prompt, seed: 1, current: CURRENT, ...options })

test('one seed gives one batch', () => {
  expect(seeded(1)()).toBe(0.6270739405881613)
  expect(seeded(0)()).toBe(seeded(1)())
  expect(generate('')).toEqual(generate(''))
  expect(generate('', { seed: 2 })).not.toEqual(generate(''))
})

test('whatever is asked for, every look can be worn', () => {
  const prompts = [
    '',
    'evening',
    'a beach party',
    'red hair',
    'a loud print',
    'office, all white',
    '冬天的外套',
  ]
  for (const prompt of prompts)
    for (let seed = 1; seed < 6; seed++)
      for (const look of generate(prompt, { seed }).looks)
        expect(validateLook(SARAH_CATALOGUE, look, { current: CURRENT }), look.title).toEqual([])
})

test('every set of her garments gives a look of its own', () => {
  // A list with one key makes generateLooks compose from that set alone. It also bypasses the
  // sorting out of beachwear, so swimwear has to give a look here although the prompt is empty.
  for (const only of garmentSets(rulesFor('sarah')).map(garmentKey))
    expect(generate('', { only: [only] }).looks.length, only).toBeGreaterThan(0)
})

test.each([
  ['a black dress and heels', /^Black v-neck dress & black/],
  ['a white top and black trousers', /^White .*top & black/],
  ['黑色上衣和白色裤子', /^Black .*top & white/],
  ['a white top and blue jeans', /^White .*top & denim/],
  ['make the top black and the jeans white', /^Black .*top & white/],
  ['jeans and a top in black', /^Black .*top & black/],
  ['put on jeans', /top & .* jeans$/],
  ['put on a swimsuit', /^\w+ tie-side bikini$/],
  ['all in white', /^White .*top & white/],
])('each garment of "%s" has its own colour, and nothing over it', (prompt, title) => {
  expect(generate(prompt).looks[0]!.title).toMatch(title)
})

test.each(['grey', 'a party', 'it is so hot', ''])('nothing for the water comes up for "%s"', (prompt) => {
  // The default batch holds 24 looks and could hide a bikini far down the order, so both limits
  // are raised to 200.
  const { looks } = generate(prompt, { count: 200, perSet: 200 })
  expect(looks.filter(({ garments }) => garments.includes('bikini'))).toEqual([])
})

describe('a red dress', () => {
  const { looks, notes } = generate('a red dress')

  it('comes first, whatever the service ranks', () => {
    // This ranking names just the looks of a worse tier, yet the first look must still have a red
    // dress: the tier goes before the service's order.
    const others = looks.filter(({ tier }) => tier > 0).map(({ id }) => id)
    const [first] = rankLooks(looks, others)
    const dress = measureLook(SARAH_CATALOGUE, first!.selection).pieces.find(
      ({ garment }) => garment === 'dress',
    )!
    expect(hasColour(dress, 'red')).toBe(true)
    expect(notes).toEqual([])
  })

  it('is ranked by the service among its equals', () => {
    const equals = looks.filter(({ tier }) => tier === 0)
    for (const { garments } of equals) expect(garments).not.toContain('coat')
    const last = equals.at(-1)!
    // toBe compares identity, so rankLooks has to hand back the same record and not a copy.
    expect(rankLooks(looks, [last.id])[0]).toBe(last)
  })
})

test('a look comes back only when nothing else answers as well', () => {
  const seen = generate('a red dress', { count: 100, perSet: 100 }).looks
  // Looks are marked as seen by both their keys. The first answer must still be of tier 0: having
  // been shown doesn't put a good answer behind a worse one.
  const recent = seen.flatMap(({ signature, visual }) => [signature, visual])
  expect(generate('a red dress', { recent }).looks[0]!.tier).toBe(0)
  const [first] = generate('').looks
  expect(generate('', { recent: [first!.visual] }).looks.map(({ visual }) => visual)).not.toContain(
    first!.visual,
  )
})

test('she goes out in swimwear only to the water', () => {
  const first = (prompt: string, seed: number) =>
    generate(prompt, { seed }).looks[0]!.garments.includes('bikini')
  // "The pool" names no garment, so the bikini can't get in through a wish for swimwear; the
  // request has to be read as one for the beach.
  for (const seed of [1, 2, 3, 4, 5])
    expect(['', 'party', 'the pool'].map((prompt) => first(prompt, seed))).toEqual([false, false, true])
})

describe('what she puts on for an occasion', () => {
  // Whatever the service prefers: it sees only looks that suit.
  const answers = (prompt: string) => {
    const { looks } = generate(prompt)
    // The reversed ids act as a service that likes the last look best. Both first looks have to
    // suit, each given as its title and its last garment, which is the shoes.
    const ranked = rankLooks(looks, looks.map(({ id }) => id).toReversed())
    return [looks[0]!, ranked[0]!].map(({ title, garments }) => `${title}, ${garments.at(-1)}`)
  }

  // A (?!.*coat) after ^ forbids a coat anywhere in the title, and the part after the last comma
  // checks the shoes. "A job interview" thus needs a navy coat, navy jeans and strap-heels
  // together.
  it.each([
    ['a rock concert', /^Black .*jeans, chain-heels$/],
    ['a cosy rainy sunday at home', /^(?!.*coat).*jeans, sandals$/],
    ['clothes for a run', /^Red .*top & black striped .*jeans, sandals$/],
    ['a job interview', /^Navy .*coat & navy .*jeans, strap-heels$/],
    ['work from home', /^White .*top & grey .*jeans, sandals$/],
    ["it's snowing", /^White .*coat & chocolate .*jeans, chain-heels$/],
    ['a disco', /^Gold sparkly v-neck dress .*, strap-heels$/],
    ['a red dress for the disco', /^Red v-neck dress .*, strap-heels$/],
    ['a summer garden party', /dress.*, (?:strap-heels|sandals)$/],
    ['a funeral', /^Black v-neck dress/],
    ['brunch with friends', /denim chain-belt jeans/],
    ["something light, it's warm outside", /^(?!.*coat)/],
    ["something nice, but make sure it's warm", /coat/],
    ['a beach dress', /^(?!.*(?:coat|black)).*dress.*, sandals$/],
    ['dress like a cowgirl', /denim chain-belt jeans, chain-heels$/],
    ['christmas dinner', /^(?:Red|Green) v-neck dress .*, strap-heels$/],
  ])('%s', (prompt, title) => {
    for (const answer of answers(prompt)) expect(answer).toMatch(title)
  })
})

test('a print is worn when it is asked for, and only then', () => {
  // Searches the whole selection as text, so a printed cloth is found whatever slot holds it.
  const prints = (prompt: string) =>
    generate(prompt).looks.map(({ selection }) => /pants-037|coat-030/.test(JSON.stringify(selection)))
  expect(prints('something with a pattern').slice(0, 3)).toEqual([true, true, true])
  expect(prints('')).not.toContain(true)
})

test('her makeup stays within her skin tone and suits the occasion', () => {
  expect(generate('evening').looks[0]!.selection['texture:skin']).toBe('sarah-original/skin-000')
  expect(generate('at work').looks[0]!.selection['texture:skin']).toBe('sarah-original/skin-001')
  // Without a current skin there is no tone to stay within, so the selection must not name one.
  expect(generate('evening', { current: {} }).looks[0]!.selection).not.toHaveProperty('texture:skin')
})

// The empty lists matter as much as the sentences: "redhead" must bring no note about her hair,
// and neither must "new hair" without a colour. Once a white top is asked for, the note on purple
// jeans no longer offers the top in purple.
test.each([
  ['a hat', ['Sarah has no hat in her wardrobe, so these are the closest looks she has.']],
  [
    'a purple coat',
    [
      "Sarah's coat doesn't come in purple; in purple she has her tie-front top and v-neck dress, so these are the nearest colours she has.",
    ],
  ],
  [
    'a white top and purple jeans',
    [
      "Sarah's jeans don't come in purple; in purple she has her v-neck dress, so these are the nearest colours she has.",
    ],
  ],
  ['pink hair', ['That hair colour is not in her hair set, so her hair stays as it is.']],
  ['white hair', ['That hair colour is not in her hair set, so her hair stays as it is.']],
  ['new hair and a blue dress', []],
  [
    'futuristic',
    ["Nothing in Sarah's wardrobe is really made for that, so these are the closest looks she has."],
  ],
  ['dress for a run in the park', []],
  [
    'something for bed',
    ["Nothing in Sarah's wardrobe is really made for that, so these are the closest looks she has."],
  ],
  ['a dress for a redhead', []],
])('%s: says what she lacks', (prompt, notes) => {
  expect(generate(prompt).notes).toEqual(notes)
})

test('a character without rules or clothes gets a reason and no look', () => {
  // No seed is needed, since neither result depends on chance. "puppy" stops where rulesFor finds
  // nothing, while "cute-cat" gets past that and has a reason of its own.
  const as = (characterId: string) =>
    generateLooks({ ...SARAH_CATALOGUE, characterId }, { prompt: 'a dress' })
  expect(as('puppy').notes).toEqual([
    'This character has no look rules yet, so only her built-in looks are available.',
  ])
  expect(as('cute-cat')).toEqual({
    looks: [],
    notes: [
      'Cute Cat has no clothes, colours, hair or makeup that can change, so there are no new looks for her. Her built-in look is below.',
    ],
  })
})
