/*
 * Plays whole conversations to her and checks what she then wears or says, above all when a line
 * means something she had on before. A fresh body is made for each test, with a list of saved
 * looks that both ways of saving fill. Lines go through the same route one by one, so every line
 * meets the clothes, offers and earlier looks that the ones before it left. The outcome is read
 * back as a plain description of the selection.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import { describeSelection } from '../looks/look-measure'
import type { SavedLook } from '../looks/look-preview'

let her: ReturnType<typeof herBody>
let saved: SavedLook[]
beforeEach(() => {
  vi.useFakeTimers()
  saved = []
  // Reads `her` when something is saved, by which time it is set. The newest look comes first, and
  // the copied selection keeps what she wore at that moment.
  const keep = (name: string) => {
    saved = [{ id: `m${saved.length}`, name, selection: { ...her.wears() } }, ...saved]
    return name
  }
  her = herBody({ savedLooks: () => saved, saveWorn: async (name) => keep(name) })
  vi.spyOn(her.looks.host, 'saveMine').mockImplementation(async (_, { name }) => ({
    id: '',
    name: keep(name),
  }))
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.useRealTimers()
})

/** Says lines one after the other, each known to be about her. Gives what she says to the last. */
async function say(...lines: readonly string[]): Promise<string> {
  for (const line of lines) {
    her.route.overhear(line)
    const plan = await her.route.plan(line, { isHers: true })
    // Not awaited, because the clock is fake: whatever the run waits for moves on only when the
    // next line runs the timers. Without a plan the line is taken as a wish for a look.
    void her.route.run(plan ?? { kind: 'look', prompt: line }, { via: 'pushed' })
    await vi.runAllTimersAsync()
  }
  return her.read.at(-1) ?? ''
}

const wears = () => describeSelection(SARAH_CATALOGUE, her.wears()).replace(/^Wearing |\.$/g, '')

const GREEN = 'green v-neck dress, silver strap heels'

it.each([
  ['put the green dress back', GREEN],
  ['the green dress was nicer', GREEN],
  ['no i liked the green one better', GREEN],
  // Only these had changed by themselves.
  ['the silver heels again', 'white tie-front top, white chain-belt jeans, silver strap heels'],
  ['put on a green dress', 'green v-neck dress, black sneakers'],
])('brings back what she wore before as it was: %s', async (line, worn) => {
  // The green dress and silver heels were one look. A dress brings back all that was worn with it,
  // but shoes come back alone, over the white top and jeans. "Put on a green dress" has no word
  // for going back, so the black sneakers stay.
  await say('put on a green dress and silver heels', 'a white top, white jeans and black sneakers')
  await say(line)
  expect(wears()).toBe(worn)
})

it('brings back the coat in its colour, though she has taken a pose since', async () => {
  await say('a red dress and a tan coat', 'make the coat red', 'hands on your hips', 'go back to the tan one')
  expect(wears()).toMatch(/^red v-neck dress, tan chain-trim coat/)
})

// "Yellowy" names no colour she wore; tan is near enough to it, and nearer than the black she has
// on.
it.each([
  'put the first coat back on',
  'hmm the yellowy one was nicer',
  'no, the tan one',
  'the coat you had',
])('brings back her tan coat after a black one: %s', async (line) => {
  await say('a red dress', 'put a tan coat over it', 'can I see the coat in black', line)
  expect(wears()).toMatch(/^red v-neck dress, tan chain-trim coat/)
})

// "Again" would otherwise ask for something back, but "off" rules that out.
it.each(["hmm that's a bit much isn't it take the coat off again", 'no no off Sarah I said off'])(
  'takes the coat off for %s',
  async (line) => {
    await say('a red dress', 'put a tan coat over it', line)
    expect(wears()).toBe('red v-neck dress, white sneakers')
  },
)

it('never tells somebody who finds it wrong that she wears it already', async () => {
  await say('a red dress', 'put on sneakers')
  expect(await say('no, I said the red dress')).toMatch(/^Sorry/)
})

it('wears the look that is picked with what is to be otherwise', async () => {
  await say('show me three dresses', 'the second one, but with boots')
  expect(wears()).toMatch(/^green v-neck dress, \w+ chain boots$/)
})

it.each([
  ['the coat as it was before', /tan chain-trim coat/],
  ['I liked the comfortable one more', /^white tie-front top, grey/],
  ['I preferred the shoes you had on', /^red v-neck dress, red chain-trim coat, (?!black strap heels)/],
  ['I liked the red one more, go back to that', /^red v-neck dress/],
])('finds it by what was said of it: %s', async (line, worn) => {
  await say(
    'something comfortable for home',
    'a red dress and a tan coat',
    'make the coat red',
    'black heels',
  )
  // The burgundy wish comes between, so "comfortable" has to reach back past all later changes to
  // the first wish.
  await say('can I see the dress in burgundy', line)
  expect(wears()).toMatch(worn)
})

it('says which look she likes better, and what is saved, and changes nothing', async () => {
  await say('put on a green dress', 'save it as Anna', 'wear jeans')
  const worn = wears()
  // Either answer will do, since her taste decides.
  expect(await say('which one do you prefer, this or Anna?')).toMatch(/^This one!|^Anna, I think/)
  expect(await say('which looks have I saved?')).toBe('In My Looks there’s “Anna”.')
  expect(await say('is this the one I saved?')).toBe('No, this one isn’t in My Looks.')
  expect(wears()).toBe(worn)
})

it('tells what she did with her clothes, and puts them back on at a yes', async () => {
  await say('put on a navy dress')
  expect(await say('did you save it or not')).toMatch(/^Not yet. Shall I/)
  // This "yes" accepts the offer to save, made in the answer just before.
  await say('yes', 'wear jeans')
  const worn = wears()
  expect(await say('well, did you save that navy dress for me?')).toMatch(/^Yes.* as “Navy/)
  expect(await say('so what happened to the navy dress')).toMatch(/^I’m not wearing it any more/)
  expect(wears()).toBe(worn)
  await say('yes please')
  expect(wears()).toMatch(/^navy v-neck dress/)
  expect(await say('why have you got changed?')).toMatch(/change back\?$/)
  await say('yes')
  expect(wears()).toBe(worn)
})

// An earlier selection has hair colours of its own, so the present ones must be laid over it.
it('keeps her new hair when an earlier dress comes back', async () => {
  await say('a green dress', 'make your hair blonde')
  const hair = her.wears()['texture:hair']
  await say('a red dress', 'the green dress again')
  expect(wears()).toMatch(/^green/)
  expect(her.wears()['texture:hair']).toBe(hair)
})

it('keeps a look by the name that the user gives it, and finds it by that', async () => {
  // The "um" and the "please" are no part of the name.
  await say('put on a green dress and silver heels', 'save it as, um, wedding guest 1 please', 'wear jeans')
  expect(await say('put wedding guest 1 back on')).toBe('Here you go: wedding guest 1, from My Looks.')
  expect(wears()).toBe(GREEN)
  expect(await say('no, call it revenge dress')).toBe('Saved as “revenge dress”.')
  await say('wear jeans', 'let me see the revenge dress again')
  expect(wears()).toBe(GREEN)
  // Just the dress changes colour: "red v-neck dress, silver strap heels".
  await say('revenge dress but in red')
  expect(wears()).toBe(GREEN.replace('green', 'red'))
})
