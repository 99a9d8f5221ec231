/*
 * Checks how a line is understood by what came before it: a colour, "the other one" or "undo that"
 * gets its meaning from the last change. Lines go to a fresh body for each test, under fake
 * timers. With say() a line is carried out to the end, and the test looks at her clothes, her pose
 * or her reply. Where only the reading matters, route.overhear() feeds the earlier lines and
 * route.rules() gives the plan without carrying it out. Tests that call route.run() hand it a
 * ready wish instead. The order of lines within a test is therefore part of what is tested.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import { describeSelection } from '../looks/look-measure'

let her: ReturnType<typeof herBody>
beforeEach(() => {
  // The fake clock has to be in place before the body is built, so that whatever it schedules or
  // dates runs on that clock. The function returned at the end is Vitest's cleanup and gives the
  // real timers back.
  vi.useFakeTimers()
  her = herBody()
  return () => vi.useRealTimers()
})

/**
 * Never set back between tests, so that no two lines in this file share an id and a result can't
 * be taken for that of another line.
 */
let turns = 0

/** Says a line in a call, with no decision service to help. Gives what she says to it; empty for talk. */
async function say(line: string): Promise<string> {
  const id = `r${++turns}`
  her.route.heard({ id, text: line })
  // Runs until no timer is left, so the change is complete when say() returns. The fake clock
  // moves on by as much as those timers need.
  await vi.runAllTimersAsync()
  return her.route.resultFor(id)?.text ?? ''
}

/** What she wears, in short. */
const wears = () => {
  const { accessory } = her.wears()
  // Takes off the leading "Wearing " and the full stop at the end, so that the rest can be
  // compared with DRESS and CASUAL.
  const clothes = describeSelection(SARAH_CATALOGUE, her.wears()).replace(/^Wearing |\.$/g, '')
  // Earrings are added here as a bare word, whatever their colour. A test that cares which pair it
  // is has to compare her.wears() itself.
  return accessory === 'earrings' ? `${clothes}, earrings` : clothes
}

/**
 * The tables derive what they expect from this by replace(), which changes the first match only:
 * 'red' to 'blue' gives "blue v-neck dress, white sneakers, earrings".
 */
const DRESS = 'red v-neck dress, white sneakers, earrings'
/**
 * What she wears from the start, with earrings added. Tests that never put earrings on expect it
 * without the last word.
 */
const CASUAL = 'teal tie-front top, denim chain-belt jeans, white sneakers, earrings'

describe('after she has put on a red dress', () => {
  // Earrings go on before the dress, so one step back gives CASUAL with earrings, while going back
  // to the very first outfit loses them too. The check at the end makes sure that a row expecting
  // DRESS really means "nothing has changed".
  beforeEach(async () => {
    await say('put on earrings')
    await say('put on a red dress')
    expect(wears()).toBe(DRESS)
  })

  // Each row starts again from the red dress. In "the other one was nicer", followUp finds a place
  // that is not in PLACES and so gives no index; goBack then undoes the latest change rather than
  // one of several.
  it.each([
    // A colour is that of the dress.
    ['the blue one', DRESS.replace('red', 'blue')],
    ['more long', DRESS],
    ['light pink', DRESS],
    ['in white', DRESS.replace('red', 'ivory')],
    ['navy', DRESS.replace('red', 'navy')],
    ['she says green', DRESS.replace('red', 'green')],
    ['不要这个颜色，换成黑的', DRESS.replace('red', 'black')],
    ['no, black', DRESS.replace('red', 'black')],
    ['no lol, sandals', DRESS.replace('white sneakers', 'rust strap heels')],
    ['do you have it in green?', DRESS.replace('red', 'green')],
    ['蓝色的呢', DRESS.replace('red', 'blue')],
    ['a bit darker', DRESS.replace('red', 'black')],
    // One piece changes, and nothing else.
    ['with boots', DRESS.replace('white sneakers', 'chocolate chain boots')],
    ['black shoes please', DRESS.replace('white', 'black')],
    ['and a coat', DRESS.replace('dress', 'dress, tan chain-trim coat')],
    ["it's cold put a coat on", DRESS.replace('dress', 'dress, tan chain-trim coat')],
    // So does what a pose is to be taken in.
    ['sit on a chair in your coat', DRESS.replace('dress', 'dress, tan chain-trim coat')],
    ['sit on a chair with your hands in your coat pockets', DRESS],
    ['no earrings', DRESS.replace(', earrings', '')],
    ['take the earrings off, they look uncomfortable', DRESS.replace(', earrings', '')],
    ['lose the earrings and make the dress green', 'green v-neck dress, white sneakers'],
    ['不要耳环', DRESS.replace(', earrings', '')],
    ['I want to see that dress on you, the green one', DRESS.replace('red', 'green')],
    ['the green one with boots', 'green v-neck dress, chocolate chain boots, earrings'],
    ['all white please', DRESS.replace('red', 'ivory')],
    ['keep the shoes, everything else black', DRESS.replace('red', 'black')],
    ['leave the shoes, make the rest green', DRESS.replace('red', 'green')],
    // What she wore before comes back as it was.
    ['go back to jeans', CASUAL],
    ['I liked the jeans better', CASUAL],
    ['换回牛仔裤', CASUAL],
    ['jeans and a white top', CASUAL.replace('teal', 'white')],
    ["I don't like it", CASUAL],
    ["I don't like the dress", CASUAL],
    ['the other one was nicer', CASUAL],
    ['change back to the first thing you had on', CASUAL.replace(', earrings', '')],
    ['take it off', CASUAL],
    ['我不喜欢', CASUAL],
    // Of a long line only what it asks.
    [
      'I wore slacks in the garden myself but could I have it in a bottle green',
      DRESS.replace('red', 'green'),
    ],
    [
      'ooh camel and red, that is very autumnal, can you do it in black though',
      DRESS.replace('red', 'black'),
    ],
    // Nothing of hers is burgundy.
    ['what about green or no, burgundy', DRESS],
    ['silver is a bit much, maybe black', DRESS.replace('red', 'black')],
    // She can't, or there is nothing to do.
    ['no shoes', DRESS],
    ['barefoot please', DRESS],
    ['bin the jacket', DRESS],
    ['get out of that coat', DRESS],
    ['slip your shoes off', DRESS],
    ['take your clothes off', DRESS],
    ['a bit shorter', DRESS],
    ['can it be shorter', DRESS],
    ['unzip the dress', DRESS],
    ['and a belt', DRESS],
    ['red again', DRESS],
    ['I love it!', DRESS],
    ["that's not bad", DRESS],
    ['no', DRESS],
    ['no thanks', DRESS],
    ['my sister has blue shoes', DRESS],
  ])('%s → %s', async (line, worn) => {
    await say(line)
    expect(wears()).toBe(worn)
  })

  it.each([['the other one'], ['something else']])('gives it another colour: %s', async (line) => {
    await say(line)
    // The lookahead rules out red alone. Any other colour will do, also one of two words, but the
    // cut, the shoes and the earrings must stay.
    expect(wears()).toMatch(/^(?!red )[\w ]+ v-neck dress, white sneakers, earrings$/)
  })

  it.each([
    ['not red'],
    ["I don't like the colour"],
    ['another one'],
    ['got any others?'],
    ['any colour but that'],
    ["I don't like it, another"],
    ['太红了'],
  ])('gives it another colour, and another again: %s', async (line) => {
    // Holds every colour so far, beginning with red. Comparing with the last one alone would let
    // her swap between two; this way three rounds must end with four different colours.
    const seen = [wears()]
    for (let time = 0; time < 3; time++) {
      await say(line)
      expect(wears()).toMatch(/^[\w ]+ v-neck dress, white sneakers, earrings$/)
      expect(seen).not.toContain(wears())
      seen.push(wears())
    }
  })

  it.each([
    ['and a coat', 'take it off'],
    ['with boots', 'take the boots off'],
    ['in white', 'do you still have the red one?'],
  ])('takes one step back: %s, %s', async (change, back) => {
    await say(change)
    // Without this check, a first line that did nothing could let the test pass, as she would
    // still be in DRESS.
    expect(wears()).not.toBe(DRESS)
    await say(back)
    expect(wears()).toBe(DRESS)
  })

  // The shoes are the newest change, so both colours go to them and the dress stays red. The
  // second colour shows that recolouring the shoes keeps them the piece that is meant.
  it('takes a colour for that of the shoes that she has just put on', async () => {
    await say('and heels')
    await say('in black')
    expect(wears()).toMatch(/^red v-neck dress, black strap heels/)
    await say('the white pair')
    expect(wears()).toMatch(/^red v-neck dress, white strap heels/)
  })

  it('hears "yes" to her question whether to save it, but not to whatever is asked later', async () => {
    // The count goes up by one before the "yes" that saves, and by two before the one that must
    // come to nothing. An empty string from say() means that the line had no result.
    her.count++
    expect(await say('yes please')).toBe('Done: Saved as “Red v-neck dress & white sneakers”.')
    await say('in white')
    her.count += 2
    expect(await say('yes please')).toBe('')
  })

  it('puts the same earrings on again', async () => {
    const before = her.wears()
    await say('take off your earrings')
    await say('with earrings')
    // Compares the whole selection, since wears() would say "earrings" for a pair of another
    // colour as well.
    expect(her.wears()).toEqual(before)
  })

  it('takes a mere colour for no wish when something else was said since', async () => {
    // This line asks for nothing, but it stands between the dress and the colour, and that is
    // enough to part them.
    await say('what a day')
    await say('blue')
    expect(wears()).toBe(DRESS)
  })

  it('takes a mere colour for no wish when it was long ago', async () => {
    // 130 seconds go by with nothing said. The line is the same that turns the dress blue when it
    // follows at once.
    await vi.advanceTimersByTimeAsync(130_000)
    expect(await say('the blue one')).toBe('')
    expect(wears()).toBe(DRESS)
  })
})

it.each(['put your jeans back on', 'put some clothes on'])(
  'comes out of her bikini with the earrings that she wore before: %s',
  async (line) => {
    await say('put on earrings')
    await say('get ready for the beach')
    // Ending in "bikini" also shows that the earrings are off, as wears() would put them last.
    // They can only come back from the look before.
    expect(wears()).toMatch(/bikini$/)
    await say(line)
    expect(wears()).toBe(CASUAL)
  },
)

it('keeps a look by the name that it is given, though it was kept before', async () => {
  await say('put on a red dress')
  expect(await say('save that as, um, revenge dress')).toBe('Done: Saved as “revenge dress”.')
  // The second name must be saved like the first, not turned down because this look has been kept
  // already.
  expect(await say('no, call it gala dress')).toBe('Done: Saved as “gala dress”.')
})

it('shows a second look for “the other one”, and goes back to the first', async () => {
  const usual = wears()
  await say('put on something warm')
  const first = wears()
  await say('the other one')
  // The second look must differ from the warm one and from her usual clothes; otherwise simply
  // undoing the change would pass as "the other one".
  expect([usual, first]).not.toContain(wears())
  await say('the other one')
  expect(wears()).toBe(first)
})

it.each([
  ['look', 'barefoot please', ['I’d better keep my sneakers on.']],
  ['restyle', 'white sneakers', ['I’m wearing that already.']],
  ['look', 'wear a kimono', ['Sarah has no kimono in her wardrobe.']],
  [
    'look',
    'a wedding dress',
    ['Sure, let me find a new look.', expect.stringMatching(/^Sarah has no wedding/)],
  ],
  ['look', 'a red dress', ['Sure, red dress coming up.', expect.stringMatching(/^Here you go: Red/)]],
] as const)('promises nothing that she can’t keep: %s, %s', async (kind, prompt, lines) => {
  // Not awaited: the run may wait for timers that only the next line sets going. The list must
  // then match in full and in order, so a promise read out before a refusal would show up.
  void her.route.run({ kind, prompt })
  await vi.runAllTimersAsync()
  expect(her.read).toEqual(lines)
})

it('says so when something has to go that nobody spoke of', async () => {
  await say('put on a bikini')
  expect(await say('and a coat')).toMatch(/That doesn’t go with my tie-side bikini\./)
  // The bikini has gone, so her usual top and jeans are under the coat. The reply has to name the
  // bikini, because the line spoke only of a coat.
  expect(wears()).toBe('teal tie-front top, denim chain-belt jeans, tan chain-trim coat, white sneakers')
})

describe('what she did last says what is meant', () => {
  // Enters a motion as done without playing it. Its time comes from the fake clock, the same that
  // say() moves on.
  const dance = (clip: string) => her.stylist.deeds.pass({ kind: 'motion', clip, at: Date.now() })
  const pose = () => her.poses.preview?.name

  it('goes on with poses after a pose, whatever she put on before it, and back to the first of them', async () => {
    await say('put on a red dress')
    const dressed = her.wears()
    await say('strike a pose')
    const seen = [pose()]
    for (const line of ['another one', 'something cuter', 'a cooler one', '换一个']) {
      await say(line)
      // Compares with the pose just before, not with all the earlier ones. The second argument
      // names the line if the check fails.
      expect(pose(), line).not.toBe(seen.at(-1))
      seen.push(pose())
    }
    // "Second" gives index 1, and goBack undoes run[2], the pose that replaced the second one.
    // "First" gives index 0 and so run[1].
    await say('I liked the second one better')
    expect(pose()).toBe(seen[1])
    await say('the first one was nicer')
    expect(pose()).toBe(seen[0])
    expect(her.wears()).toEqual(dressed)
    await say('undo that')
    // One "undo that" leaves no pose at all, not the pose before it. Only the next one reaches the
    // dress.
    expect(pose()).toBeUndefined()
    await say('undo that')
    expect(her.wears()).not.toEqual(dressed)
  })

  it('takes another pose for "a bit more relaxed" where she has only one of the kind', async () => {
    await say('lean against the wall')
    expect(pose()).toBe('Wall lean')
    // IN_OTHER_WAYS picks "more relaxed" out of this line. followUp asks for another pose only if
    // namesManner knows the word, as there is no "one" after it.
    await say('a bit more relaxed')
    expect(pose()).toBe('Weight on one leg')
  })

  it('goes back to the first of several looks', async () => {
    await say('put on a red dress')
    const first = her.wears()
    await say('another one')
    await say('another one')
    await say('I liked the first one better')
    // Two more dresses came after the red one, so a single step back would give the second of the
    // three, and going back to the start would give her usual clothes.
    expect(her.wears()).toEqual(first)
  })

  it.each(['I liked the earlier one better', 'the old look was nicer'])(
    'compares the outfit, whatever pictures were taken of it: %s',
    async (line) => {
      await say('put on a red dress')
      const red = her.wears()
      await say('put on a bikini')
      // The photo is now the latest thing she did. As the lines don't mention a picture, followUp
      // still takes them to be about her clothes while a look is what she has freshly changed.
      await say('take a picture')
      await say(line)
      expect(her.wears()).toEqual(red)
    },
  )

  it.each([
    ['back', 'change back to what you normally wear', 'change back to what you normally wear'],
    // Only half of it may be handed on.
    ['look', 'what do you normally wear? put that on', 'put that on'],
  ] as const)('knows what she normally wears: %s, %s', async (kind, line, heard) => {
    // Two changes, so that a single step back would end at the red dress and not at what she
    // normally wears.
    await say('put on a red dress')
    await say('put on a bikini')
    her.route.overhear(line)
    void her.route.run({ kind, prompt: her.route.named(heard) })
    await vi.runAllTimersAsync()
    expect(wears()).toBe(CASUAL.replace(', earrings', ''))
  })

  it.each([
    ['delete this look', /^Not done: I can’t delete/],
    ['rename this look to Friday', /^Not done: I can’t rename/],
  ])('says that she can’t, and changes nothing: %s', async (line, answer) => {
    await say('put on a red dress')
    const before = her.wears()
    expect(await say(line)).toMatch(answer)
    // Compares by identity: not even an equal selection may have taken the place of the old one.
    expect(her.wears()).toBe(before)
  })

  it.each([
    ['another one', { kind: 'motion', another: true }],
    ['something crazier', { kind: 'motion', another: true }],
    ['higher!', { kind: 'motion', clip: 'jump' }],
    ['lol again but more dramatic', { kind: 'motion', clip: 'jump' }],
    ['I liked the first one better', { kind: 'motion', clip: 'wave' }],
  ])('leaves her clothes alone after a motion: %s', async (line, plan) => {
    await say('put on a red dress')
    // The newest comes last. "Higher!" repeats moves.at(-1), the jump, while "the first one" has
    // index 0 and gives the wave. In "lol again but more dramatic", the word "again" asks for the
    // same clip and not for another.
    for (const clip of ['wave', 'jump']) dance(clip)
    expect(her.route.rules(line)).toMatchObject(plan)
  })

  it.each(['I don’t like it', 'tell me another one', 'cool!', 'the first one we saw was better'])(
    'takes for talk after a motion or a pose: %s',
    async (line) => {
      await say('put on a red dress')
      dance('wave')
      // "The first one we saw" fails FORMER, since "we" is not among the words that may follow.
      // Null leaves the line to be answered as talk.
      expect(her.route.rules(line)).toBeNull()
    },
  )

  it('takes another photo after a photo', async () => {
    await say('take a picture')
    // followUp gives null for this line, because it offers another only after a pose or a motion;
    // the photo plan comes from the other rules of the route.
    expect(her.route.rules('another one')).toMatchObject({ kind: 'photo' })
  })
})

// "Nicer" ends in "er" before "one", which is enough for followUp to ask for another pose.
// Undefined means that no pose is left, and in all rows the clothes stay as they were.
it.each([
  ['a nicer one', 'Arms crossed'],
  ["I don't like it", undefined],
  ['no thanks', 'Hands on hips'],
])('after a pose, means the pose: %s', async (line, pose) => {
  const before = her.wears()
  await say('strike a pose')
  expect(her.poses.preview?.name).toBe('Hands on hips')
  await say(line)
  expect(her.poses.preview?.name).toBe(pose)
  expect(her.wears()).toEqual(before)
})

it.each([
  [['kneel down', 'put on a red dress'], false],
  [['kneel down in a red dress'], true],
])('shows new clothes in her pose only where both were asked for at once: %j', async (lines, isPosed) => {
  // The same two wishes run in both rows; only the lines heard before them differ. Where there is
  // one line, it is heard again before the second wish.
  const wishes = [
    { kind: 'pose', library: 'seiza' },
    { kind: 'look', prompt: 'a red dress' },
  ] as const
  for (const [i, wish] of wishes.entries()) {
    await vi.advanceTimersByTimeAsync(2000)
    her.route.overhear(lines[i] ?? lines[0]!)
    void her.route.run(wish)
    await vi.runAllTimersAsync()
  }
  expect(her.stylist.isPosedForIt()).toBe(isPosed)
  // What is chosen in a menu later has nothing to do with that line.
  await vi.advanceTimersByTimeAsync(2000)
  her.stylist.dress({ since: her.stylist.host.now() })
  expect(her.stylist.isPosedForIt()).toBe(false)
})

it('has no clothes cut as she is to kneel lower', async () => {
  await say('kneel down')
  // "Lower" stands here without "one", so its ending doesn't count and namesManner would have to
  // know it. "A lower one" would pass by the ending alone.
  expect(her.route.rules('a bit lower')).toBeNull()
})

it('takes back no step that she took before something else', async () => {
  const undo = vi.fn(() => true)
  const { deeds } = her.stylist
  // This walk could be taken back, as its undo gives true. The pose noted after it can't, and
  // goBack must stop there instead of reaching past it.
  deeds.note({ kind: 'walk', shows: () => true, undo })
  const over = { shows: () => false, undo: () => false, kept: () => '' }
  deeds.note({ kind: 'pose', at: Date.now(), chosen: null, ...over })
  expect(await say('go back to how you were')).toMatch(/nothing to go back to/)
  expect(undo).not.toHaveBeenCalled()
})

it('takes back a face that was asked for, and only then what came before it', async () => {
  const relax = vi.fn()
  // Replaces the body from beforeEach before anything is said, so that the face and its undoing
  // can be watched.
  her = herBody({ face: () => true, relax })
  await say('put on a red dress')
  const dressed = her.wears()
  await say('make a sad face')
  await say('undo that')
  // The first "undo that" ends with the face and must leave the dress alone; the second takes back
  // the dress.
  expect(relax).toHaveBeenCalledOnce()
  expect(her.wears()).toEqual(dressed)
  await say('undo that')
  expect(her.wears()).not.toEqual(dressed)
})

it.each([
  ['I like your shoes', 'make them black', 'teal tie-front top, denim chain-belt jeans, black sneakers'],
  ['nice shoes', 'black ones, please', 'teal tie-front top, denim chain-belt jeans, black sneakers'],
  ['nice shoes', 'can I see those in black', 'denim chain-belt jeans, black sneakers'],
  ['the other shoes', 'no, put the old shoes back', CASUAL],
])('knows which piece is meant: %s, %s', async (before, line, worn) => {
  await say('put on earrings')
  await say(before)
  await say(line)
  // Looks for a part of the outfit, since some rows leave out the earrings and one also the top.
  expect(wears()).toContain(worn)
})

it.each([
  [['nice hair', 'make it red'], 'make the hair red'],
  [['dye your hair brown', 'then a bit darker'], 'make your hair darker'],
  [['dye your hair brown', 'no, red', 'darker'], 'make your hair darker'],
  [['把头发染成棕色', '再深一点'], '头发再深一点'],
  [['put your hair up', 'make it blonde', 'a bit darker'], 'make your hair darker'],
  [['can you tie your hair up', 'ooh can you, go grey like me then'], 'make the hair grey'],
  [['make your hair grey', 'no, have your brown back'], 'put the brown hair back'],
  [['heels please', 'navy', 'the dress, not the shoes'], 'make your dress navy'],
  [['I always wanted auburn hair. May I see it on you?'], 'make your hair auburn'],
  [['smoky eyes please', 'too much'], 'make your smoky eyes lighter'],
  [['more eyeliner', "that's loads, tone it down"], 'less eyeliner'],
  [['swap your top for a black one', 'and the trousers', 'shoes too'], 'make the shoes black'],
  [['a black top', 'thanks', 'and your shoes?'], 'and your shoes?'],
  [['I bought you a hat', 'put it on!'], 'put the hat on!'],
  [["we're off to the opera", 'wear something for it'], 'wear something for evening'],
  [['dye your hair brown', 'how are you?', 'darker'], 'darker'],
])('hears in the last of %j what was spoken of before', (lines, prompt) => {
  // The last line is overheard too, and then read by the rules. A prompt equal to that line means
  // that nothing was carried over, as after "thanks" or "how are you?".
  for (const line of lines) her.route.overhear(line)
  expect(her.route.rules(lines.at(-1)!)?.prompt).toBe(prompt)
})

it('hears "yes" to her latest question, however long the user thought about it, and to no older one', async () => {
  await say('strike a pose')
  her.route.overhear('yes')
  // 100 seconds don't spoil the answer, but one other line does: the second "yes" comes after a
  // question of the user's own and gets no plan.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(her.route.rules('yes')).toMatchObject({ kind: 'save', target: 'pose' })
  her.route.overhear('what time is it')
  her.route.overhear('yes')
  expect(her.route.rules('yes')).toBeNull()
})

describe('in a gold dress', () => {
  beforeEach(async () => {
    await say('put on a gold dress')
  })

  it.each([
    ['I meant a hoodie and some sneakers', /^\w+ tie-front top, denim chain-belt jeans, white sneakers/],
    ['see these trainers with a dress, put some heels on', /^gold v-neck dress, \w+ strap heels/],
    ['can I see it in burgundy or maybe green', /^green v-neck dress/],
    ['have you got a cardi or a coat', /^gold v-neck dress, tan chain-trim coat/],
    ['with a cardigan', /^gold v-neck dress, tan chain-trim coat/],
    ['lose the trainers', /^gold v-neck dress, (?!white sneakers)/],
    ['what colours does it come in', /^gold v-neck dress, white sneakers/],
    ['put on a purple dress, and make your hair black', /^purple v-neck dress/],
    [
      'that dress with sneakers, lol. just a black tee and jeans',
      /^black tie-front top, denim chain-belt jeans/,
    ],
  ])('wears what she can of it: %s', async (line, worn) => {
    await say(line)
    expect(wears()).toMatch(worn)
  })

  it('has her own hair back, and keeps her clothes', async () => {
    await say('make your hair red')
    await say('put on a blue dress')
    const dressed = wears()
    await say('put your hair back how it was')
    // Her own hair is the lack of this key, not a value of it. putHairBack drops the red and adds
    // what the earlier look had, which is nothing; the blue dress, put on after the red hair,
    // stays.
    expect(her.wears()).not.toHaveProperty('texture:hair')
    expect(wears()).toBe(dressed)
  })
})
