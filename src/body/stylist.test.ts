/*
 * Puts sentences and plans to a complete stylist and checks what she says, what she wears and how
 * she stands. The helper ask() turns a sentence into a plan by rules, runs it and lets the fake
 * clock run out, while tests that call stylist.run themselves check what follows once a plan is
 * given. All state hangs on her, which is built anew for each test, so within a test the order of
 * the requests matters: each starts from what the last one left. Tests of overlapping requests
 * slow down loading or decisions and move the clock by hand.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import type { DecisionRequest } from '../companion/decisions'
import { describeSelection } from '../looks/look-measure'
import { noteFace } from './face-deeds'
import { rulesPlan } from './rules-plan'
import { discardShown } from './save-discard'
import { langOf } from './sentence'
import type { StylistOptions } from './stylist'

/**
 * Some tests replace this with a body that has other options. The helpers read the variable when
 * they are called, so they follow the replacement.
 */
let her: ReturnType<typeof herBody>
beforeEach(() => {
  // The clock is fixed before her body is built, so that nothing in it starts on real time. The
  // hour matters as well: 22:30 on this Thursday decides what the advice tests hear.
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 22, 30) })
  her = herBody()
  // Vitest runs a function that beforeEach returns after the test, which gives the real clock back
  // even when the test fails.
  return () => vi.useRealTimers()
})

/** Has her do what a sentence asks, however long it takes. */
async function ask(sentence: string) {
  // The sentence is planned against her present state, with two presets to choose from and the
  // last pose. Without that context, words such as "go back" or "the second one" would have
  // nothing to refer to.
  const plan = rulesPlan(sentence, {
    ...her.stylist.planContext(),
    poseChoices: {
      presets: [
        { id: 'Ps007.stand', label: 'Standing · 1' },
        { id: 'Ps004.sit', label: 'Sitting · 1' },
      ],
      last: her.stylist.deeds.lastPose,
    },
  })
  // The run is started but not awaited until the timers have been run. Awaiting it here would
  // hang, because its waits only end when the fake clock moves.
  const result = her.stylist.run(plan!)
  await vi.runAllTimersAsync()
  return result
}
const text = async (sentence: string) => (await ask(sentence))?.text

describe('looks', () => {
  it('says what she has on, or how near she came', async () => {
    expect(await text('wear a red dress')).toMatch(
      /^Here you go: .*dress.*\. \S.* Want me to save it to My Looks\?$/,
    )
    // There is no brown top, so the answer gives that fact first and then shows the nearest thing,
    // rather than passing it off as what was asked for.
    expect(await text('make your top brown')).toMatch(
      /^Sarah's top doesn't come in brown; .*\. Here is the closest: /,
    )
    expect(await text('穿红色的裙子')).toMatch(/^换好了：.*要保存到“我的造型”吗？$/)
  })

  it('says that she has nothing like it, and changes nothing for it', async () => {
    const before = her.wears()
    expect(await ask('wear a hat')).toMatchObject({ ok: false, text: 'Sarah has no hat in her wardrobe.' })
    expect(await text('put on a straw hat')).toBe('Sarah has no straw hat in her wardrobe.')
    expect(await text('dress up as a pirate')).toBe('Sarah has no pirate costume in her wardrobe.')
    expect(await text('wear something spotted')).toBe('Sarah has nothing spotted to wear.')
    // Four refusals in a row must leave her clothes exactly as they were. Only the mixed request
    // below changes them: the missing hat is named, and the dress is put on all the same.
    expect(her.wears()).toEqual(before)
    expect(await text('a black dress and a hat')).toMatch(
      /^Sarah has no hat in her wardrobe. .*: Black v-neck/,
    )
  })

  it.each([
    ['could you change into your pyjamas, please', 'pyjamas'],
    ['put on a wedding dress', 'wedding dress'],
    ['wear a leather jacket', 'leather jacket'],
  ])('says that she has nothing like it, and shows the closest: %s', async (sentence, thing) => {
    // A string given to toMatch need only occur in the answer, so the title of the closest look
    // may follow it freely.
    expect(await text(sentence)).toMatch(`Sarah has no ${thing} in her wardrobe. Here is the closest: `)
  })

  it.each(['wear your favourite shoes', 'put on something nice', '换一套夏天的衣服'])(
    'finds something for %s',
    async (sentence) => {
      expect(await ask(sentence)).toMatchObject({ ok: true })
    },
  )

  it.each([
    ['can the jeans be black?', 'pants'],
    ['make the top white', 'top'],
    ['make the shirt blue', 'top'], // it is teal
    ['make your shoes black', 'sandals'],
  ])('changes that colour alone: %s', async (sentence, slot) => {
    // Once a colour has been changed, the selection spells out that there is no accessory and no
    // prop. Both are added here so that the comparison allows one real difference, the texture of
    // the named piece.
    const before = { ...her.wears(), accessory: 'none', prop: '' }
    expect(await ask(sentence)).toMatchObject({ ok: true })
    // The slot is that of the piece that gets painted, whatever word was used: jeans are found
    // under pants, a shirt under top, and shoes under sandals.
    expect(her.wears()).toEqual({ ...before, [`texture:${slot}`]: expect.stringContaining(slot) })
  })

  it.each([
    ['a red dress', /\bred v-neck dress, white sneakers\.$/],
    ['a white top and black shoes', /white tie-front top, denim chain-belt jeans, black sneakers\.$/],
  ])('wears %s, and keeps it on when asked again', async (clothes, worn) => {
    expect(await text(`wear ${clothes}`)).toMatch(/^Here you go: /)
    // The same words a second time must be recognised as fulfilled. Otherwise she would dress
    // again or pick another variant.
    expect(await text(`wear ${clothes}`)).toBe('I’m wearing that already.')
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
  })

  it('is not delighted with what she wears to a funeral', async () => {
    // The title must follow straight after the opening and the offer straight after the title,
    // which leaves no room for a cheerful remark between them.
    expect(await text('dress for a funeral')).toMatch(
      /^Here you go: Black v-neck dress & black strap heels\. Want/,
    )
  })

  it('says so when she wears that colour already, or has none of it', async () => {
    await ask('make the shirt white')
    expect(await text('make the shirt white')).toBe('I’m wearing that already.')
    // A near shade counts as a match, so gold answers for yellow without an apology. Brown has no
    // such neighbour among the dresses, and she says so.
    expect(await text('a yellow dress')).toMatch(/^Here you go: Gold v-neck/)
    expect(await text('a brown dress')).toMatch(/^Sarah's dress doesn't come in brown;/)
  })

  it.each([
    ["put your heels on, we're going to a party", / rust strap heels\.$/],
    ["put your sneakers on, we're going for a run", / white sneakers\.$/],
    ["we're off out, put your heels on", / rust strap heels\.$/],
    ["it's minus 12 here, put a coat on", / tan chain-trim coat, white sneakers\.$/],
    ["that top's lovely, could you make it brown though", / white sneakers\.$/],
  ])('changes nothing but the piece that is named: %s', async (sentence, worn) => {
    // The top is painted first so that the look differs from what she came in. A request that
    // rebuilt the outfit, instead of changing one piece, would then be noticed.
    await ask('make your top white')
    await ask(sentence)
    const wearing = describeSelection(SARAH_CATALOGUE, her.wears())
    // The top may have any colour here, because the last sentence asks for a new one; its cut and
    // the jeans have to stay in each case.
    expect(wearing).toMatch(/^Wearing \w+ tie-front top, denim chain-belt jeans,/)
    expect(wearing).toMatch(worn)
  })

  it('takes the coat off for a whole outfit', async () => {
    await ask('put a coat on')
    // A dress with heels is a complete outfit and replaces everything, the coat included, whereas
    // a request for a single piece would leave the coat on.
    await ask('red dress with heels')
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).not.toMatch('coat')
  })

  it('changes one thing at a time', async () => {
    await ask('put on a black dress and heels')
    // Each step works on the one before. The heels give way to sneakers, the wish for red brings
    // heels back because the sneakers have no red, and less formal must not go as far as swimwear.
    expect(await text('swap the heels for sneakers')).toMatch(/^Here you go: White sneakers\./)
    // They come in no red.
    expect(await text('make the shoes red')).toMatch(/^Here you go: Dark red strap heels\./)
    expect(await text("that's too formal")).not.toMatch(/bikini/)
  })

  it.each([
    ['make your hair darker', 'Dark brown hair', { 'texture:hair': 'sarah-original/hair-018' }],
    ['dye your hair red', 'Red hair', { 'texture:hair': 'sarah-original/hair-020' }],
    ['make your hair blonde', 'Blonde hair', { 'texture:hair': 'sarah-original/hair-019' }],
    ['make your hair silver', 'Ash hair', { 'texture:hair': 'sarah-original/hair-021' }],
    ['put on earrings', 'Earrings', { accessory: 'earrings' }],
    ['take off your earrings', 'No earrings', { accessory: 'none' }],
    ['take out those earrings', 'No earrings', { accessory: 'none' }],
    ['put on a scarf', 'Scarf', { accessory: 'scarf' }],
    ['take off the scarf', 'No scarf', { accessory: 'none' }],
    ['take off your makeup', 'No makeup', { 'texture:skin': 'sarah-original/skin-001' }],
  ])('keeps her clothes on: %s', async (sentence, title, detail) => {
    // Something can only be taken off when she has it on, so these two titles need the piece put
    // on first.
    if (title === 'No earrings') await ask('put on earrings')
    if (title === 'No scarf') await ask('put on a scarf')
    await ask('put on a black dress')
    const before = her.wears()
    expect(await text(sentence)).toContain(`Here you go: ${title}. `)
    // The whole selection is compared, so that hair, jewellery or makeup can't change a garment
    // along the way. Only the entry in detail may differ.
    expect(her.wears()).toEqual({ ...before, ...detail })
  })

  it.each(['别戴耳环', '把耳环摘了'])('takes her earrings off: %s', async (sentence) => {
    await ask('put on earrings')
    expect(await ask(sentence)).toMatchObject({ ok: true })
    expect(her.wears().accessory).toBe('none')
  })

  it.each(['red lipstick please', 'smoky eyes please'])(
    'makes up her face and nothing else: %s',
    async (sentence) => {
      const before = her.wears()
      expect(await text(sentence)).toContain('Here you go: New makeup. ')
      // Skin 000 is the strongest makeup she has. That is why both requests for something bolder,
      // just below, are answered with words and change nothing.
      expect(her.wears()).toEqual({ ...before, prop: '', 'texture:skin': 'sarah-original/skin-000' })
      expect(await text('bold makeup')).toBe('My makeup is as bold as it gets.')
      expect(await text('no i mean really bright red lips')).toBe('My makeup is as bold as it gets.')
      await ask('no makeup')
      expect(her.wears()['texture:skin']).toBe('sarah-original/skin-001')
    },
  )

  it.each(['a bit less lipstick maybe', 'too much lipstick'])(
    'takes off no more of her makeup than was asked: %s',
    async (sentence) => {
      await ask('smoky eyes please')
      await ask(sentence)
      // Three steps are told apart here: smoky eyes give skin 000, no makeup at all gives 001, and
      // a little less has to stop at 002 between them.
      expect(her.wears()['texture:skin']).toBe('sarah-original/skin-002')
    },
  )

  it.each([
    // Whoever hands these on says that they are about her looks.
    ['a little more light on your face', 'I’m not sure what I should change for that.'],
    ['make your top green', 'This teal is as green as my tie-front top gets.'],
    [
      'make the shirt brown',
      "Sarah's top doesn't come in brown; in brown she has her chain-belt jeans and chain-trim coat.",
    ],
    ['wear your hair like she does', 'My hair always stays like this, but I can change its colour.'],
    ['看看你的鞋子', '我已经穿着了。'],
  ])('keeps her clothes on, and says why: %s', async (prompt, answer) => {
    const before = her.wears()
    // The plan is given directly as a look, so the rules have no chance to turn the sentence down.
    // The stylist must find out for herself that there is nothing to put on, and give the reason.
    const result = her.stylist.run({ kind: 'look', prompt, lang: langOf(prompt) })
    await vi.runAllTimersAsync()
    expect(await result).toMatchObject({ ok: false, text: answer })
    expect(her.wears()).toEqual(before)
  })

  it('makes up no more than her face with what she wears', async () => {
    // The skin is taken out before the comparison because it is the one thing that lipstick may
    // change; everything else is then expected back.
    const { 'texture:skin': _, ...clothes } = her.wears()
    expect(await text('a bit of lippy, something dark')).toContain('Here you go: New makeup. ')
    expect(her.wears()).toMatchObject(clothes)
  })

  it('keeps the new shirt on rather than wear a dress for the skirt that she hasn’t got', async () => {
    await ask('put on a white shirt')
    const before = her.wears()
    // The nearest thing to a skirt would be a dress, and that would cost her the shirt she has
    // just put on. She refuses instead of offering a closest match.
    expect(await text('add a black skirt')).toBe('Sarah has no skirt in her wardrobe.')
    expect(her.wears()).toEqual(before)
  })

  it.each([
    ['put on something comfy', /^Wearing (?!.*coat).* white sneakers\.$/],
    ['wear something warm', /coat, .*boots\.$/],
    ["we're off to the beach! get changed", /bikini/],
    ['wear black', /^Wearing black (?:v-neck dress|tie-front top, black)/],
  ])('dresses for it: %s', async (sentence, worn) => {
    // Only the sentence's purpose is given, not the pieces, so the patterns check the essentials:
    // no coat for comfort, a coat and boots for warmth, a bikini for the beach.
    await ask(sentence)
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
  })

  it.each([
    ['wear a skirt, a white T-shirt and boots', 'skirt', /white tie-front top, denim .*jeans, .*boots/],
    ['white skirt, blue top please', 'skirt', /blue tie-front top, denim .*jeans, white sneakers/],
    ['wear a white tie and a red dress', 'tie', /red v-neck dress, white sneakers/],
    ['brown boots and flat shoes', 'flat shoes', /boots/],
  ])('puts on what she has of it, and says what she lacks: %s', async (sentence, thing, worn) => {
    // A missing piece doesn't spoil the rest of the request. For the skirt, the first case keeps
    // the jeans on, puts on the white top and the boots, and still names what is lacking.
    expect(await text(sentence)).toContain(`Sarah has no ${thing} in her wardrobe. Here you go: `)
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
  })

  it.each([
    ['wear black shoes', 'Here you go: ', /black sneakers/],
    ['wear red heels', 'Here you go: ', /red strap heels/],
    ['black boots', 'Here you go: ', /black chain boots/],
  ])('keeps the rest on in other shoes: %s', async (sentence, answer, shoes) => {
    expect(await text(sentence)).toMatch(answer)
    const worn = describeSelection(SARAH_CATALOGUE, her.wears())
    // The teal top and the denim jeans are what she came in. Naming them both shows that new shoes
    // didn't bring a new outfit with them.
    expect(worn).toMatch(/^Wearing teal tie-front top, denim chain-belt jeans, /)
    expect(worn).toMatch(shoes)
  })

  it('changes her shoes and nothing else', async () => {
    await ask('wear jeans and sandals')
    // The garment list, the outfit and the colour of the sandals are set aside, since a change of
    // shoes may touch these. What remains must survive all three requests.
    const { garments: _, outfit: __, 'texture:sandals': ___, ...rest } = her.wears()
    for (const sentence of ['change your shoes', 'put on different shoes', 'other shoes please']) {
      const before = her.wears()
      expect(await text(sentence)).toMatch(/^Here you go: \w+ (?:strap heels|chain boots|sneakers)\. /)
      const { garments = '' } = her.wears()
      // Each round is compared with the one just before it, so she has to change her shoes each
      // time and can't answer with the pair she is wearing.
      expect(garments).not.toBe(before.garments ?? '')
      expect(her.wears()).toMatchObject(rest)
    }
  })

  it.each([
    ['this outfit but with black shoes', 'I have no shoes like that to go with this.'],
    ['make the shoes red', 'I have no shoes like that to go with this.'],
    ['穿黑色的鞋', '我没有这样的鞋能配这一身。'],
    ['wear black boots', 'I have no shoes like that to go with this.'],
  ])('stays in her bikini, which she wears barefoot: %s', async (sentence, answer) => {
    await ask('put on a bikini')
    const before = her.wears()
    // Her bikini is worn without shoes, so a colour can't be applied and boots can't be added. The
    // answer is a refusal, and she isn't dressed anew just to make the shoes possible.
    expect(await text(sentence)).toBe(answer)
    expect(her.wears()).toEqual(before)
  })

  it.each(['change your shoes', 'keep the rest but with heels'])(
    'leaves what she came in as its maker coloured it: %s',
    async (sentence) => {
      expect(await ask(sentence)).toMatchObject({ ok: true })
      expect(her.wears().garments).toMatch(/^tie-top\+chain-pants\+(?:strap|chain)-heels$/)
      // No texture is noted for the top or the trousers, which means that they keep the colours
      // they came with. An entry here would show that the change of shoes had painted them too.
      expect(Object.keys(her.wears()).filter((key) => /top|pants/.test(key))).toEqual([])
    },
  )

  it.each([
    ['take off your shoes in the house please', 'I’d better keep my sneakers on.'],
    ['take your jacket off indoors', 'There’s nothing like that on me.'],
  ])('keeps on what she can’t take off: %s', async (sentence, answer) => {
    const before = her.wears()
    // The two refusals differ: the sneakers are on her but have to stay, while the jacket isn't
    // there at all.
    expect(await text(sentence)).toBe(answer)
    expect(her.wears()).toEqual(before)
  })

  it.each([
    ['heels', /tan chain-trim coat, .*strap heels/],
    ['it would make my day if you wore heels', /tan chain-trim coat, .*strap heels/],
    ['把靴子穿上，外面下雪了', /tan chain-trim coat, .*chain boots/],
  ])('keeps her coat on when it is known that clothes are asked for: %s', async (words, worn) => {
    // The coat comes first so that there is something to lose. A bare word such as "heels" is
    // easily taken for a whole new outfit, and that would take the coat off.
    await ask('put on a coat')
    void her.stylist.run({ kind: 'look', prompt: words })
    await vi.runAllTimersAsync()
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
  })

  it.each([
    [
      'black boots, a bow tie and gloves',
      /no bow tie .* no gloves .*Here you go: Black/,
      /teal .*, black chain boots/,
    ],
    [
      'the guests are here, pop a velvet jacket on',
      /no velvet jacket .* closest: /,
      /teal .*, tan chain-trim coat/,
    ],
    [
      'your jeans look dull, plaid ones please',
      /^Here you go: /,
      /^Wearing teal .*, rust tartan chain-belt jeans/,
    ],
    [
      'a green dress, no wait, black',
      /^Here you go: Black v-neck dress/,
      /black v-neck dress, white sneakers/,
    ],
    [
      'the shirt is lovely, swap the trousers for a skirt',
      /^Sarah has no skirt/,
      /^Wearing teal .* white sneakers/,
    ],
    ['boots and a sombrero', /no sombrero .*Here you go: /, /teal .* jeans, chocolate chain boots/],
    ['something medieval', /^Sarah has nothing medieval to wear\.$/, /^Wearing teal .* white sneakers/],
    ['something cosier than that old jumper', /^Sarah has no jumper/, /^Wearing teal .* white sneakers/],
    ['the boiler is broken, dress warmly', /^Here you go: /, /jeans, .*coat, .*boots/],
    [
      'time for bed, get changed',
      /^Nothing in Sarah's wardrobe is really made for that/,
      /top, .* white sneakers/,
    ],
    ['穿條牛仔褲配黑靴子', /^换好了：Black chain boots/, /^Wearing teal .*, black chain boots/],
  ])('wears what is named, names what she lacks, and leaves the rest: %s', async (prompt, answer, worn) => {
    // Each row pairs a pattern for her answer with one for her clothes, because either alone could
    // mislead. For "a green dress, no wait, black" the later colour must win in both.
    const result = her.stylist.run({ kind: 'look', prompt, lang: langOf(prompt) })
    await vi.runAllTimersAsync()
    expect((await result)?.text).toMatch(answer)
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
  })

  it.each([
    ['something with sequins', /sparkly v-neck dress/],
    ['stripes please', /striped chain-belt jeans/],
    ['wear something with flowers', /floral v-neck dress/],
  ])('wears a cloth where she has it, whatever she has on: %s', async (prompt, worn) => {
    // The same request is made from a top with jeans and from a dress. The plan says another
    // colour, yet the cloth in the words decides, even where that means wearing a different
    // garment.
    for (const before of ['put on a white top', 'put on a red dress']) {
      await ask(before)
      void her.stylist.run({ kind: 'restyle', direction: 'another_colour', prompt })
      await vi.runAllTimersAsync()
      expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
    }
  })

  it.each([
    'don’t change a thing, you look lovely',
    'love it!! keep the dress',
    'lovely, wear that',
    'that’s perfect, don’t take it off',
    '好看，就穿这个吧',
  ])('keeps on what is praised: %s', async (prompt) => {
    await ask('put on a red dress')
    const before = her.wears()
    void her.stylist.run({ kind: 'look', prompt })
    await vi.runAllTimersAsync()
    // This asks for the very same object and not just an equal one, so putting an identical look
    // on again would fail as well.
    expect(her.wears()).toBe(before)
  })

  it('takes only the coat off', async () => {
    await ask('wear a coat')
    // The coat's colour, the garment list and the outfit have to change when it comes off, so they
    // are left out of what must remain.
    const { 'texture:coat': _, garments = '', outfit: __, ...rest } = her.wears()
    expect(garments).toContain('coat')
    expect(await ask('take off the coat')).toMatchObject({ ok: true })
    expect(her.wears()).toMatchObject(rest)
  })

  it.each([
    ['dye your hair pink', /^That hair colour is not in her hair set/],
    ['a ponytail?', /^My hair always stays like this/],
    ['love it. and your hair up please', /^My hair always stays like this/],
    ['扎个马尾', /^我的发型一直是这样/],
  ])('says that she has no such hair, and changes nothing: %s', async (sentence, answer) => {
    const before = her.wears()
    // What can't be done to her hair is told in two ways: a colour that isn't in her set, and a
    // style, which doesn't change at all. Neither may be answered with new clothes.
    expect(await text(sentence)).toMatch(answer)
    expect(her.wears()).toEqual(before)
  })

  it.each(["that's too revealing, cover up a bit", '太露了'])('covers her up: %s', async (sentence) => {
    await ask('put on a bikini')
    expect(await ask(sentence)).toMatchObject({ ok: true })
    // Any outfit but swimwear will do, since covering up names no particular one.
    expect(her.wears().outfit).not.toBe('swimwear')
  })

  it.each([
    'wear your usual clothes',
    'put on whatever it is you normally wear',
    'you looked lovely, but do put on your normal things, you’ll want to be comfy',
  ])('puts on her usual clothes for good: %s', async (line) => {
    await ask('wear a red dress')
    expect(await text(line)).toBe('Here I am, in my usual clothes.')
    // No session means that no generated look is waiting to be saved or given up: she is wearing
    // the built-in signature look itself, not a copy made to resemble it.
    expect(her.looks.session).toBeNull()
    expect(her.looks.wearing(her.looks.builtins())).toBe('builtin:signature')
  })

  it('wears again what she came in, whatever a stylist would say of its colours', async () => {
    await ask('wear a red dress')
    expect(await ask('your green t-shirt and blue jeans')).toMatchObject({ ok: true })
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(
      /teal tie-front top, denim chain-belt jeans/,
    )
  })

  it('puts on what the user has saved, and nothing like it', async () => {
    // The name serves as the id too, and only the garments tell what a saved look contains. Two of
    // the three have a dress, so "the other one" has something to point to.
    const saved = (name: string, garments: string) => ({ id: name, name, selection: { garments } })
    her = herBody({
      savedLooks: () => [
        saved('Jeans', 'tie-top+chain-pants+strap-heels'),
        saved('Party', 'brief+dress+strap-heels'),
        saved('Old dress', 'brief+dress+sandals'),
      ],
    })
    expect(await text('put on the dress I saved')).toBe('Here you go: Party, from My Looks.')
    expect(her.wears().garments).toBe('brief+dress+strap-heels')
    // A saved look that doesn't exist is reported as such, without a similar one from the
    // wardrobe. The next request still finds the other dress, so the miss hasn't upset what
    // "other" refers to.
    expect(await text('wear my saved bikini')).toBe('There’s no look like that in My Looks.')
    expect(await text('put on the other one')).toBe('Here you go: Old dress, from My Looks.')
    expect(await text('wear my party look')).toBe('Here you go: Party, from My Looks.')
  })

  it('is no success when an earlier look is still on', async () => {
    await ask('wear a red dress')
    // The generator finishes without putting anything on, so the red dress and its session are
    // still there. She must not take that old session for the result of the new request.
    vi.spyOn(her.looks, 'generate').mockResolvedValue()
    expect(await ask('wear a blue skirt')).toMatchObject({ ok: false })
  })

  it.each([
    ['a new look', 'wear a red dress', () => her.stylist.run({ kind: 'look', prompt: 'a blue skirt' })],
    ['a pick', 'fashion show', () => her.stylist.run({ kind: 'pick', index: 0 })],
    [
      'a pick in other words',
      'fashion show',
      () => her.stylist.run({ kind: 'pick', prompt: 'I’ll take that' }),
    ],
    ['the look before', 'wear a red dress', () => her.stylist.run({ kind: 'back' })],
    ['what she wore', 'wear a red dress', () => discardShown(her.stylist, { kind: 'discard' })],
  ])('lets %s go in silence when something newer is asked for', async (_, before, act) => {
    await ask(before)
    const shown = her.worn.length
    // Loading takes 500 ms and a decision 100 ms, while the newer request comes after 50 ms. The
    // first one is therefore overtaken in the middle of its work.
    her.loading = 500
    her.decide = async ({ kind }) => {
      await her.stylist.host.sleep(100)
      return kind === 'pick' ? { kind, index: 0, probability: 1, source: 'rulo', latencyMs: 1 } : null
    }
    const first = act()
    await vi.advanceTimersByTimeAsync(50)
    const second = her.stylist.run({ kind: 'look', prompt: 'a bikini' })
    await vi.runAllTimersAsync()
    expect(await first).toMatchObject({ cancelled: true, text: '' })
    expect(await second).toMatchObject({ ok: true })
    // Exactly one more look than before: the overtaken request must not only stay silent, it must
    // not have dressed her for a moment either.
    expect(her.worn).toHaveLength(shown + 1)
  })

  it('changes what she wears, and goes back to it', async () => {
    await ask('wear a red dress')
    const red = her.wears()
    expect(await ask('make it darker, a bit')).toMatchObject({ ok: true })
    expect(her.wears()).not.toEqual(red)
    expect(await text('change back')).toMatch(/^Back to the one before: /)
    expect(her.wears()).toEqual(red)
    // The first step back leads to the red dress, the second to what she wore before it, and the
    // third finds nothing left. Going back doesn't itself become something to undo.
    expect(await text('change back')).toBe('Back to my look from before.')
    expect(await text('change back')).toBe('There’s nothing to go back to.')
  })

  it.each(['go back to the black one', 'omg no the black one', 'the black one was better'])(
    'wears again what she wore in that colour, and paints nothing: %s',
    async (sentence) => {
      await ask('wear a black dress')
      const black = her.wears()
      await ask('wear a white top and jeans')
      expect(await ask(sentence)).toMatchObject({ ok: true })
      // The earlier look has to return in full, not merely something black. "The blue one" below
      // has no earlier look to match, so there the dress is shown in blue.
      expect(her.wears()).toEqual(black)
      await ask('the blue one')
      expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(/ blue v-neck dress/)
    },
  )

  it('hears what is wanted after a “no” without a comma', async () => {
    await ask('wear a red dress')
    await ask('no make the dress black')
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(/ black v-neck dress/)
  })

  it('goes back through all that was done, whatever it was, and takes no heed of what came to nothing', async () => {
    await ask('wear a red dress')
    const red = her.wears()
    await ask('wear your usual clothes')
    await ask('swap your shoes for flats')
    await ask('cross your arms')
    // The pose was the last thing done and goes first. The flats don't exist, so that request left
    // no step, and the next one leads from her usual clothes straight to the red dress.
    expect(await text('go back')).toBe('Back to how I was.')
    expect(await text('go back')).toMatch(/^Back to the one before: Red/)
    expect(her.wears()).toEqual(red)
    // The dress can still be kept, or given up.
    expect(her.looks.session?.recipe?.title).toMatch(/^Red/)
    await ask('cross your arms')
    expect(await text('go back')).toBe('Back to how I was.')
    expect(her.looks.session?.recipe?.title).toMatch(/^Red/)
    expect(await text('go back')).toBe('Back to my look from before.')
    expect(her.wears().outfit).toBe('casual')
    expect(await text('go back')).toBe('There’s nothing to go back to.')
  })

  it('ends what is still on its way when she is to go back', async () => {
    await ask('wear a red dress')
    const red = her.wears()
    her.loading = 1000
    const coming = her.stylist.run({ kind: 'look', prompt: 'a coat' })
    await vi.advanceTimersByTimeAsync(100)
    // The coat is 100 ms into a load of 1000 ms when she is told to go back. That takes back the
    // coat alone: the red dress, which was finished, stays on.
    expect(await ask('go back')).toMatchObject({ ok: true })
    expect(await coming).toMatchObject({ cancelled: true })
    expect(her.wears()).toEqual(red)
  })
})

it('takes off one piece and keeps the rest, and says what she lacks', async () => {
  await ask('put on a black dress and a coat')
  const { garments, 'texture:dress': colour } = her.wears()
  expect(await ask('take off the coat')).toMatchObject({ ok: true })
  expect(her.wears()).toMatchObject({ 'texture:dress': colour })
  // The garment list is one string joined by plus signs, so the expected value is the old list
  // with its coat part cut out and the order otherwise unchanged.
  expect(her.wears().garments).toBe(garments!.replace('+coat', ''))
  expect(await text('take off the coat')).toBe('There’s nothing like that on me.')
  expect(await text('take off your shoes')).toBe('I’d better keep my sneakers on.')
  expect(await text('把鞋脱了')).toBe('这个我还是穿着吧。')
  expect(await text('穿平底鞋')).toBe('我的衣柜里没有这个。')
  expect(await text('change your shoes to flats')).toBe('Sarah has no flats in her wardrobe.')
})

describe('a fashion show', () => {
  it('shows three different looks, and keeps the picked one on', async () => {
    const result = await ask('show me some outfits')
    expect(result).toMatchObject({ ok: true, show: { length: 3 } })
    // A look may be described by its garments or by an outfit alone, so whichever is there stands
    // for it. A set of size 3 proves that no look came twice.
    expect(new Set(her.worn.map(({ garments, outfit }) => garments ?? outfit)).size).toBe(3)
    expect(her.lines[0]).toBe('Ooh, a little fashion show! Here we go.')
    expect(her.lines.slice(1).map((line) => line.slice(0, 9))).toEqual([
      'Number 1:',
      'Number 2:',
      'Number 3:',
    ])
    // The titles count from zero, so the second look is at index 1. Her answer must name the same
    // title that the show gave it.
    expect(await text('the second one')).toBe(
      `Great choice! ${result!.show![1]}. I’ll keep it on. Want me to save it to My Looks?`,
    )
    // One entry is kept for each look of the show: the picked one as liked and the two others as
    // passed. Only the first word of each is compared.
    expect(her.remembered.map((one) => one.split(' ')[0])).toEqual(['liked', 'passed', 'passed'])
    expect(her.stylist.showing).toBeNull()
  })

  const shown = async (sentence: string) => {
    expect(await ask(sentence)).toMatchObject({ show: { length: 3 } })
    // Everything she has worn is taken as the show, which only holds for a body that has put on
    // nothing before. A test must call this first.
    return her.worn.map((look) => describeSelection(SARAH_CATALOGUE, look))
  }

  it.each([
    ['show me some outfits for a wedding', / v-neck dress.* strap heels/],
    ['show me a few party looks', /^(?!.*bikini).* strap heels/],
    ['show me some looks for the snow', /boots|coat/],
    ['show me three dresses', / v-neck dress/],
    ['show me three bikinis', / bikini/],
  ])('has nothing in it that doesn’t suit: %s', async (sentence, each) => {
    const worn = await shown(sentence)
    expect(new Set(worn).size).toBe(3)
    // Every look in the show must suit the occasion, not just one of them, so the pattern is
    // applied to each in turn.
    for (const look of worn) expect(look).toMatch(each)
  })

  it('is only over when one is picked, whatever else is said or put on meanwhile', async () => {
    const [, second] = await shown('show me some outfits')
    // A failed request, a pose, a coat and a new colour all come between the show and the pick.
    // None of them may end the show or alter the look that "the second one" stands for.
    expect(await her.stylist.run({ kind: 'look', prompt: 'a kimono?' })).toMatchObject({ ok: false })
    await ask('cross your arms')
    await ask('put on a coat')
    await ask('make it red')
    expect(await text('the second one')).toMatch(/^Great choice!/)
    expect(describeSelection(SARAH_CATALOGUE, her.wears())).toBe(second)
  })

  it('asks again when nobody knows which is meant, and asks the decision service first', async () => {
    await ask('fashion show')
    // The words don't say which look is meant, and without a decision she has to ask. The show
    // must survive that question, because the next sentence still picks from it.
    expect(await text('I’ll take that')).toBe('Which one: the first, the second or the third?')
    her.decide = async () => ({ kind: 'pick', index: 0, probability: 1, source: 'rulo', latencyMs: 1 })
    expect(await text('I’ll take that')).toMatch(/^Great choice!/)
  })

  it('is shown standing', async () => {
    const looksBefore: number[] = []
    her = herBody({ getUp: () => looksBefore.push(her.worn.length) })
    await ask('fashion show')
    // The list records how many looks had been worn whenever she was told to get up. A single zero
    // means that it happened once, before the first look.
    expect(looksBefore).toEqual([0])
  })

  it('waits two minutes for a pick, and ends for anything newer', async () => {
    await ask('fashion show')
    // One second more than two minutes has passed, so the show no longer takes a pick.
    vi.advanceTimersByTime(121_000)
    expect(her.stylist.planContext().showing).toBeNull()
    const unseen = her.stylist.run({ kind: 'show' })
    her.stylist.endShow()
    expect(await unseen).toMatchObject({ cancelled: true })
    const show = her.stylist.run({ kind: 'show' })
    await vi.advanceTimersByTimeAsync(4000)
    // Stopped after four seconds, she has announced the second look and must not go on to the
    // third. The show stopped just before had no time to begin.
    her.stylist.endShow()
    await vi.runAllTimersAsync()
    expect(await show).toMatchObject({ cancelled: true })
    expect(her.lines.at(-1)).toMatch(/^Number 2/)
  })

  it('leaves her in the look that she has on when she is stopped', async () => {
    her.loading = 500
    const show = her.stylist.run({ kind: 'show' })
    await vi.advanceTimersByTimeAsync(4400)
    her.stylist.endShow()
    await vi.runAllTimersAsync()
    // With 500 ms of loading for a look, the stop has to hold for one that is still on its way: a
    // single look has been worn, and no other follows once the timers run out.
    expect([await show, her.worn]).toMatchObject([{ cancelled: true }, { length: 1 }])
  })
})

it('puts on again what has just come off, and leaves the rest on', async () => {
  await text('put on a red dress')
  await text('put the earrings on')
  await text('take them off')
  // "Them" refers to the earrings, the last thing named, and not to the dress. The garment list is
  // checked along with the accessory for that reason.
  expect(her.wears()).toMatchObject({ accessory: 'none', garments: 'brief+dress+sandals' })
  await text('put them on again')
  expect(her.wears()).toMatchObject({ accessory: 'earrings', garments: 'brief+dress+sandals' })
  await text('undo')
  const { garments } = her.wears()
  await text('undo')
  await text('put it on again')
  // The garments are noted after one undo. After a second one, "put it on again" must lead to the
  // same garments, so undoing leaves the words with something to refer to.
  expect(her.wears().garments).toBe(garments)
})

describe('poses', () => {
  it('takes one of her own, keeps it by itself, and goes back', async () => {
    expect(await text('sit down')).toBe('Here I am: Sitting 1, one of my own poses.')
    // A preset is worn as part of her selection, under body, and not as a preview of the pose
    // studio. Going back therefore restores the earlier body id.
    expect(her.wears().body).toBe('Ps004.sit')
    expect(her.stylist.deeds.latest('pose')?.kept()).toMatch(/^Sitting 1 is one of my own poses/)
    expect(await text('go back')).toBe('Back to how I was.')
    expect(her.wears().body).toBe('Ps007.stand')
  })

  it('stays on under new clothes, and each is undone by itself', async () => {
    const before = her.wears()
    await text('cross your arms')
    await text('put on a red dress')
    await text('and a coat')
    await text('undo')
    // Clothes and poses are steps of their own in one history. The first undo takes off the coat
    // and leaves both the dress and the crossed arms.
    expect([her.wears().garments, her.poses.preview?.name]).toEqual(['brief+dress+sandals', 'Arms crossed'])
    await text('undo')
    await text('undo')
    expect([her.wears().garments, her.poses.preview]).toEqual([before.garments, null])
  })

  it('takes one of the library, and acts a feeling', async () => {
    expect(await text('cross your arms')).toBe('Here I am: arms crossed. Want me to save it to My Poses?')
    expect(await text('像刚拿到奖一样')).toBe('耶！我赢了！（要保存这个姿势吗？）')
    expect(her.poses.preview?.name).toBe('Victory')
    // Once is enough.
    expect(await text('hands on your hips')).toBe('Here I am: hands on hips.')
  })

  it('drops an act that something newer overtakes', async () => {
    // The accent takes a second here, which keeps the first act unfinished while the second one is
    // asked for. Only the later act may report success.
    her = herBody({ accent: () => new Promise((done) => setTimeout(done, 1000)) })
    const scared = her.stylist.run({ kind: 'act', act: 'scared' })
    const shy = her.stylist.run({ kind: 'act', act: 'shy' })
    await vi.runAllTimersAsync()
    expect([await scared, await shy]).toMatchObject([{ cancelled: true }, { ok: true }])
  })
})

it.each<[Partial<StylistOptions>, string, boolean]>([
  [{}, 'Say cheese! Got it. The photo is in her pictures.', true],
  [{ savePhoto: async () => null }, 'I took it, but couldn’t save it.', false],
  [{ snapshot: () => Promise.reject(new Error()) }, 'The photo didn’t come out.', false],
])('takes a photo: %j', async (host, line, ok) => {
  her = herBody(host)
  expect(await ask('take a picture')).toMatchObject({ text: line, ok })
  // The pose is taken before the picture, so it holds in all three cases, even where the photo
  // fails or can't be saved.
  expect(her.poses.preview?.name).toBe('Hands on hips')
})

describe('when the user changes her by hand', () => {
  it.each([
    ['show me some outfits', 4000, 'body', true],
    ['put on a red dress', 500, 'body', false],
    ['take a picture', 500, 'body', false],
  ] as const)(
    '"%s" after %i ms and a change of her %s: given up is %s',
    async (sentence, after, subject, gone) => {
      // A decision takes a full second, so a request that is interrupted after 500 ms is still
      // being worked on. With a quick answer there would be nothing left to give up.
      her.decide = async () => {
        await her.stylist.host.sleep(1000)
        return null
      }
      const doing = her.stylist.run(rulesPlan(sentence)!)
      await vi.advanceTimersByTimeAsync(after)
      her.stylist.giveWay(subject)
      await vi.runAllTimersAsync()
      // A change of her body by hand ends a running show, but not a dress or a photo that was
      // asked for. The field is missing unless a request was overtaken, hence the false.
      expect((await doing)?.cancelled ?? false).toBe(gone)
    },
  )

  it('still waits for a pick', async () => {
    await ask('fashion show')
    her.stylist.endShow()
    const gloves = her.stylist.run({ kind: 'show', prompt: 'do you have any gloves' })
    await vi.runAllTimersAsync()
    expect(await gloves).toMatchObject({ ok: false })
    // Neither ending the show, nor a second show that fails for want of gloves, nor a change of
    // clothes by hand may cost the user the pick: these end what is running, not what is waiting.
    her.stylist.giveWay('clothes')
    expect(await text('the second one')).toMatch(/^Great choice!/)
    const second = her.wears()
    // The show can still be referred to after a pick, so the user may change their mind and take
    // another look from it.
    expect(await text('not that one, the first')).toMatch(/^Great choice!/)
    expect(her.wears()).not.toEqual(second)
  })
})

it.each(['sit down', 'cross your arms', 'take a picture'])(
  'still puts on what she was asked for before "%s"',
  async (next) => {
    // The camera gives a picture only once something has been worn. If the photo didn't wait for
    // the dress, it would come out empty and the request would fail.
    her = herBody({ snapshot: async () => (her.worn.length > 0 ? 'data:image/png;base64,' : null) })
    her.loading = 1000
    const dressing = her.stylist.run(rulesPlan('put on a red dress')!)
    await vi.advanceTimersByTimeAsync(50)
    expect(await ask(next)).toMatchObject({ ok: true })
    expect(await dressing).toMatchObject({ ok: true, text: expect.stringMatching(/^Here you go: Red/) })
  },
)

it('waits with the photo until she has got up', async () => {
  const director = { transition: {} as object | null }
  // While a transition is going on, the camera returns nothing. The transition ends after four
  // seconds, so success shows that the photo was held back until then.
  her = herBody({ snapshot: async () => (director.transition ? null : 'data:image/png;base64,') })
  Object.assign(her.avatar!, { poseDirector: director })
  setTimeout(() => {
    director.transition = null
  }, 4000)
  expect(await ask('take a picture')).toMatchObject({ ok: true })
})

it('changes for a pose first, and keeps to the newest one', async () => {
  her.loading = 500
  const kneeling = her.stylist.run({ kind: 'pose', library: 'seiza', prompt: 'kneel in a red dress' })
  await vi.runAllTimersAsync()
  expect([await kneeling, her.wears().garments]).toMatchObject([{ ok: true }, 'brief+dress+sandals'])
  const late = her.stylist.run({ kind: 'pose', library: 'seiza', prompt: 'kneel in a bikini' })
  // The bikini needs 500 ms to load, and the crossed arms are asked for after 100 ms. The kneeling
  // pose must not be taken once the clothes are ready.
  await vi.advanceTimersByTimeAsync(100)
  await ask('cross your arms')
  expect([await late, her.poses.preview?.name]).toMatchObject([{ cancelled: true }, 'Arms crossed'])
})

it.each(['take a photo of you in a red dress', '穿上红裙子拍张照'])(
  'dresses for the photo: %s',
  async (sentence) => {
    expect(await ask(sentence)).toMatchObject({ ok: true, pose: 'hands-on-hips' })
    expect(her.wears()['texture:dress']).toBe('sarah-original/dress-023')
  },
)

it('goes back to what she wore before she dressed for a photo', async () => {
  await ask('wear a red dress')
  const dressed = her.wears()
  await ask('take a photo of you in a bikini')
  expect(her.wears().outfit).toBe('swimwear')
  // Dressing for a photo counts as a change of clothes in its own right, so going back leads to
  // the red dress and not past it to what she wore earlier.
  expect(await text('change back')).toMatch(/^Back to the one before: Red/)
  expect(her.wears()).toEqual(dressed)
})

it('takes a photo of her in the pose that was asked for', async () => {
  await ask('sit down')
  // An empty pose in the result means that no library pose was struck for the photo. She keeps
  // what she was holding, be it a preset or, as further below, the tree pose.
  expect(await ask('take a picture of you like that')).toMatchObject({ ok: true, pose: '' })
  expect(her.wears().body).toBe('Ps004.sit')
  expect(her.poses.preview).toBeNull()
  await ask('stand on one leg')
  expect(await ask('take a picture for my mum')).toMatchObject({ ok: true, pose: '' })
  expect(her.poses.preview?.name).toBe('Tree pose')
})

it('keeps the legs of a pose for other arms, and takes it the other way round', async () => {
  // A side that the pose doesn't mention counts as a knee angle of 0, so both sides can be
  // compared as a pair.
  const knees = () => [her.poses.preview?.raw.left?.knee ?? 0, her.poses.preview?.raw.right?.knee ?? 0]
  await ask('do a lunge')
  const lunge = knees()
  await ask('arms up')
  expect([her.poses.preview?.name, knees()]).toEqual(['Overhead stretch', lunge])
  expect(await text('now switch sides')).toBe('Here I am: overhead stretch, the other way round.')
  // Switching sides swaps the two knee angles. The lunge's legs were carried over to the raised
  // arms, and they must be turned together with them.
  expect(knees()).toEqual(lunge.toReversed())
  await ask('stand up and cross your arms')
  // Asking her to stand ends the lunge: both knees are now nearly straight, where "arms up" alone
  // had kept them bent.
  expect(Math.max(...knees())).toBeLessThan(30)
})

it('takes a pose with one hand, and says what she can’t do with them', async () => {
  expect(await text('just one hand on your hip')).toMatch(/^Here I am: hand on hip\./)
  const { left, right } = her.poses.preview!.raw
  // One arm has an elbow angle and the other none at all, so the second hand hasn't been put on
  // her hip along with the first.
  expect([left?.elbow, right?.elbow]).toEqual([expect.any(Number), undefined])
  const spy = her.stylist.run({
    kind: 'pose',
    library: 'over-shoulder',
    prompt: 'hands in your pockets and look over your shoulder',
  })
  await vi.runAllTimersAsync()
  expect((await spy)?.text).toBe('Here I am: over the shoulder. I can’t do hands in my pockets yet.')
})

it('makes the face that a pose is told with, and shows it in the photo of that', async () => {
  const faces: string[] = []
  const snapshot = vi.fn(async () => 'data:image/png;base64,')
  // The push returns the new length, which is above zero, so each face counts as made and its name
  // is recorded.
  her = herBody({ askedFace: (name) => faces.push(name) > 0, snapshot })
  await ask('cross your arms and look stern')
  // The stub above only records names, so the face has to be noted by hand for "that face" to mean
  // something.
  noteFace(her.stylist, 'stern')
  expect(await ask('take a picture of that face')).toMatchObject({ ok: true, pose: '' })
  expect(snapshot).toHaveBeenCalledWith(true) // From near.
  // The face is asked for twice, with the pose and again for the photo, and the crossed arms stay
  // as they were.
  expect([faces, her.poses.preview?.name]).toEqual([['stern', 'stern'], 'Arms crossed'])
})

it('takes the pose that the photo is to show', async () => {
  expect(await ask('take a picture of you sitting')).toMatchObject({ ok: true, photo: 'p1' })
  expect(her.wears().body).toBe('Ps004.sit')
  expect(her.poses.preview).toBeNull()
})

describe('advice', () => {
  it('offers what suits the hour, and changes only at a yes', async () => {
    const asked: DecisionRequest[] = []
    her.decide = async (request) => {
      asked.push(request)
      return null
    }
    expect(await text('what do you want to wear')).toBe('Want me to change into something cozy?')
    expect(asked[0]).toMatchObject({
      kind: 'suggest',
      time: '22:30 Thursday',
      asked: true,
      character: 'Sarah',
    })
    // An offer changes nothing by itself. She has worn no new look until the user says yes, and
    // then exactly one.
    expect(her.worn).toEqual([])
    expect(await ask('yes please')).toMatchObject({ ok: true })
    expect(her.worn).toHaveLength(1)
    await ask('what would you wear to the office')
    expect(await ask('hmm yeah put that on then')).toMatchObject({ ok: true })
    expect(her.worn).toHaveLength(2)
    // Who wants to see it needs no question back.
    expect(await text('what would you wear to the beach, go on, show me')).toMatch(/^(?!.*change into)/)
    expect(await text('what should you wear to the beach')).toMatch(/something for the beach/)
    await ask('你想穿什么')
    expect(await text('不用了')).toBe('好的，那我就穿这套。')
  })

  it('speaks up by herself only when she is lively, and seldom', async () => {
    const style = { kind: 'suggest', style: 'party', probability: 1, source: 'rulo', latencyMs: 1 } as const
    const { suggestStyle } = await import('./suggest-style')
    // At her ordinary level of liveliness she offers nothing unasked. The lively body below stays
    // quiet too until five minutes have passed.
    expect(await suggestStyle(her.stylist)).toBeNull()
    her = herBody({ level: () => 'lively', context: () => ({ conversation: [], music: 'Disco' }) })
    her.decide = async () => style
    expect(await suggestStyle(her.stylist)).toBeNull()
    vi.advanceTimersByTime(300_000)
    const line = 'This music calls for something for a party! Want me to change into something for a party?'
    expect(await suggestStyle(her.stylist)).toMatchObject({ text: line })
    vi.advanceTimersByTime(100_000)
    // Just 100 seconds after an offer she must hold back, although the music and the decision are
    // still the same.
    expect(await suggestStyle(her.stylist)).toBeNull()
  })
})
