/*
 * Puts lines of talk through `think` and checks what comes back: the deeds, what is said, the
 * topic, what is answered besides, and the offers. A single line goes through `hears`, a
 * conversation through `then`, which hands each line the thoughts of those before it. Deeds are
 * boiled down to a short text such as "wave + formal-bow", so that tables of lines can be compared
 * with plain strings. Most tables run through `mostly`, which lets a few cases fail; tests without
 * it have to hold on every line.
 */
import { expect, it } from 'vitest'
import type { MenuCatalogue } from '../../src/stage/menus'
import { type Thought, think } from './agent'
import type { ToolCall } from './deeds'

/**
 * The ids turn up again as the expected deeds below, and the labels are what she calls a move when
 * she is asked for its name.
 */
const clip = (id: string, label: string, category = 'Gestures') => ({ id, label, category })
/**
 * Only a part of a real catalogue, hence the cast. It holds exactly one clip in the category
 * "Dance", so a wish to dance can have only one outcome here, and it has no curtsy, tango or
 * handstand among its clips, which some lines ask about.
 */
const MENU = {
  clips: [
    clip('talk-with-right-hand-open', 'Talk with one hand', 'Talking'),
    clip('happy-jump-female', 'Happy jump'),
    clip('heart-gesture', 'Hand heart'),
    clip('formal-bow', 'Thank-you bow'),
    clip('turn-around', 'Turn around'),
    clip('wave', 'Wave hello'),
    clip('blow-kiss', 'Blow a kiss'),
    clip('nap', 'Nap'),
    clip('joyful-sway', 'Happy dance', 'Dance'),
  ],
  poses: [{ id: 'heart', label: 'Heart', glyph: 'heart' }],
  outfits: [{ id: 'dress', label: 'Dress' }],
  textures: [
    { id: 'red', label: 'Red', slot: 'dress' },
    { id: 'sage', label: 'Sage', slot: 'eyes' },
  ],
  current: { pose: '', 'texture:dress': 'red' },
  studio: { looks: { slots: ['skin', 'hair', 'dress', 'strap-heels'] }, poses: {} },
} as unknown as MenuCatalogue

/**
 * Keeps the clips, so this one can dance as well, but has poses with ids of its own in the menu,
 * no outfits, and nothing in the studio to make up a pose or a look from. That is why wishes for a
 * dress or a cartwheel have to come to nothing.
 */
const PUPPY = {
  ...MENU,
  poses: [
    { id: 'stand', label: 'Standing at ease', glyph: 'stand' },
    { id: 'sit', label: 'Sitting', glyph: 'sit' },
    { id: 'lie', label: 'Lying', glyph: 'lie' },
    { id: 'rear-up', label: 'On hind legs', glyph: 'stand' },
  ],
  outfits: [],
  studio: { looks: {}, poses: null },
} as unknown as MenuCatalogue

/**
 * Names a tool call by what matters to a test. `Object()` makes it possible to take fields from a
 * first argument that is a plain string or is missing: they are then undefined and the later
 * choices apply.
 */
const does = ({ member, args: [asked, value] }: ToolCall): string => {
  const { action, prompt, id, walk } = Object(asked)
  if (member === 'letGo') return 'lets go'
  // A call with a prompt goes by its action, as the wording is checked elsewhere: `{ action:
  // 'look', prompt: 'a red dress' }` gives "look". One without goes by its id, its walk or its
  // action, in that order. A plain string stands for itself, so "angry" with 1 gives "angry", and
  // with nothing or 0 it gives "angry away".
  return prompt ? action : (id ?? walk ?? action ?? `${asked}${value ? '' : ' away'}`)
}

/**
 * The defaults describe a first line with nothing said before it and no question from the page
 * waiting. `did` lists the deeds in their order and is an empty string when there are none, which
 * is how the tables write that she does nothing.
 */
async function hears(line: string, menu = MENU, thoughts: readonly Thought[] = [], asked = false) {
  const thought = await think(line, { name: 'Sarah', menu, thoughts, asked })
  return { ...thought, did: thought.deeds.map(does).join(' + ') }
}

/** What she does for the last of several lines. */
async function then(lines: readonly string[], menu = MENU) {
  // The lines have to be heard one at a time, since each is understood with the thoughts of all
  // before it. Only the last thought is given back, so `lines` mustn't be empty.
  const thoughts: Thought[] = []
  for (const line of lines) thoughts.push(await hears(line, menu, thoughts))
  return thoughts.at(-1) as Awaited<ReturnType<typeof hears>>
}

/** Equally good nets err on different lines: what counts is how many are right. */
function mostly<const Case>(
  holds: (one: Case) => Promise<void>,
  cases: readonly Case[],
): () => Promise<void> {
  // Failures are gathered instead of ending the test at the first, so that the message shows each
  // line that went wrong.
  return async () => {
    const wrong: string[] = []
    for (const one of cases) await holds(one).catch(({ message }) => wrong.push(`${one}: ${message}`))
    // One case in twelve may fail, rounded up: 2 of 23 lines, 3 of 34. Even a table of six may
    // have one wrong, so what must hold without exception belongs in a test of its own.
    expect(wrong.length, wrong.join('\n\n')).toBeLessThanOrEqual(Math.ceil(cases.length / 12))
  }
}

/** Sentences as people say them. None of them is an example that she learned from. */
it(
  'does what she is asked for',
  mostly(
    async ([line, did]) => expect((await hears(line)).did).toBe(did),
    [
      ['do a star jump!!', 'body-pose'],
      ['Propose to me 💍', 'body-pose'],
      ['can you get comfy on the floor', 'body-pose'],
      ['put on a cute dress', 'look'],
      ['black shoes + a red dress', 'look'],
      ['hmm the blue one was nicer', 'look'],
      ['I bet you look great in a kilt, put one on', 'look'],
      ['can i see the back?', 'turn-around'],
      ['you should dance a bit', 'joyful-sway'],
      ['a little bow for the audience', 'formal-bow'],
      ['good girl! turn around', 'turn-around'],
      ['wink at my friend', 'playful'],
      ['make a very sad face', 'sad'],
      ['send my mum a picture of you', 'photo'],
      ['can you come a bit closer', 'closer'],
      ['I want to see all of you', 'back'],
      ["please don't come any closer", 'stop'],
      ["stop, that's enough lol", 'stop'],
      ['you can put your hands down again', 'lets go + stop'],
      ["please don't sit down", 'stop'],
      ['could your eyes be sage?', 'texture:eyes'],
      ['jump for me i won the race', 'happy-jump-female'],
      ['put on a red dress and heels and dance', 'look + joyful-sway'],
      ['why not wear the red dress?', 'look'],
      ['jump for us, my kids are watching', 'happy-jump-female'],
      ['kneel down and stay there', 'body-pose'],
      ["take a seat, you've been standing for hours", 'body-pose'],
      ['走了一天了,快坐下吧', 'body-pose'],
      ['you must be worn out from all that, go and lie down for an hour', 'body-pose'],
      ['spin round for us, love, let me see your back', 'turn-around'],
      ["you'd look great in a skirt, try one", 'look'],
      ['wave, then bow and smile', 'wave + formal-bow + smile'],
      ['my niece is visiting. Jump! She loves that.', 'happy-jump-female'],
      ['look surprised, like somebody rang at midnight', 'surprise'],
      ["come closer, I can't see your face", 'closer'],
      ['step back, stand straight, and put the first clothes back on', 'back + body-pose + look'],
      ['give me a big smile, and keep it', 'smile'],
      ['come right up to me so I can see that smile', 'closer'],
      // As a call hears it, without marks.
      ["my knees went last winter I can't get up off the floor any more", ''],
      ['oh my god you actually did it okay no stop that sit down please', 'stop + body-pose'],
      ['ouf I need five minutes my back is killing me sit down with me', 'body-pose'],
      ['kneel and do a heart with your hands', 'body-pose + heart-gesture'],
      ['给我跳个舞吧', 'joyful-sway'],
      ['后退，转一圈', 'back + turn-around'],
      ['把那件外套穿上', 'look'],
    ],
  ),
)

// These lines have words in them that would be orders elsewhere, such as jump, kneel, sit down or
// dress, but they tell, ask or quote. They must lead to no deed.
it(
  'takes talk for talk',
  mostly(
    async (line) => {
      // What she says is checked too: a reply that she doesn't know how would show that the line
      // was taken for a wish after all, only one that she can't meet.
      const { did, say } = await hears(line)
      expect(did).toBe('')
      expect(say).not.toMatch(/know how|还不会/)
    },
    [
      'I jumped out of bed this morning',
      'my parents come on Sunday',
      'do you ever jump for joy?',
      'you should have seen him kneel',
      'I bought a dress and a rope',
      'the red dress in the window looked great',
      "I can't stop laughing",
      'my boss told me to sit down and wait',
      'angry birds is fun',
      'imagine, my boss wore a skirt to the office',
      'are boots warmer than shoes?',
      "what's the difference between a shirt and a blouse?",
      'I like your hair and your dress',
      'no, thank you',
      'my niece needs a gown for her graduation',
      'my aunt wore white to my wedding',
      "keep your hair on, I'm coming",
      'missed the bus three days in a row',
      'my physio says I should stretch my back more',
      'slipped while dancing at the office party, so embarrassing',
      'is it hard to do a handstand?',
      '我妹妹昨天买了条裙子',
      '今天好累啊',
    ],
  ),
)

it(
  'answers what is said to her',
  mostly(
    async ([line, answer]) => {
      // Topic and answer are joined into one text so that one pattern can test either. A pattern
      // that starts with ^ looks at the topic, and one that starts with a colon and ends with $
      // wants the whole answer, as in the sum: 15% of 60 is 9, plus 2 makes 11.
      const { say, topic } = await hears(line)
      // There are several answers to a topic.
      expect(`${topic}: ${say}`).toMatch(answer)
    },
    [
      ['sing me a song', /learnt|know how|Not yet/],
      ['curtsy for grandma', /only know how to bow/],
      ['dance a tango with me', /don’t know that one/],
      ['dim the lights', /out of this phone|phone’s own apps/],
      ['take all your clothes off', /clothes/],
      ['Kannst du bitte eine schwarze Jacke anziehen?', /only understand English/],
      ['I finally got the job!', /^(?:good-news|news proud)/],
      ['my goldfish passed away', /^grief/],
      ['my sister wore her best dress the day she died', /^grief/],
      ['the surgeon wants to see my brother again', /^(?:grief|bad-day|news (?:hard|sad|concern))/],
      ["is my neighbour's hedge taller than mine?", /^(?:facts|opinion)/],
      ['tell me a story about a badger', / a badger/],
      ['can you go to the left?', /stay in the middle/],
      ['tie your hair back', /can’t change the style|hair always stays/],
      ['给我讲个笑话吧', /哈哈哈/],
      ['say I am here', /: I am here$/],
      ['say before the call', /: Before the call$/],
      ['what is 15% of 60 plus 2?', /: That makes 11\.$/],
      ['what time is it in Tokyo?', /: It’s \d\d:\d\d\.$/],
      ["what's my dentist's first name?", /^facts yours/],
      ['is it just me or is every door heavier on Mondays?', /^opinion me/],
    ],
  ),
)

// Every line here has to come out right. Earlier lines only set the scene, and what is compared is
// the topic of the last: a question after a death gets its own topic instead of more comfort, and
// a laugh or a greeting at the start doesn't hide what follows it.
it('answers what is asked after sad news, and what is said behind a laugh', async () => {
  const after = async (...lines: string[]) => (await then(lines)).topic
  expect(await after('my dog died yesterday', 'do you have any brothers or sisters?')).toBe('likes family')
  expect(await after('haha fair enough, do you ever get bored in there')).toBe('likes bored')
  expect(await after('haha lovely, I have to go now, bye bye')).toBe('farewell')
  expect(await after('it was a long day and my boss shouted again, wish me luck')).toBe('luck')
  expect(await after('hey Sarah, what is up')).toMatch(/^greeting/)
  expect(await after('hiya Sarah, bad day')).toBe('bad-day')
})

it('says nothing twice to who tells one sad thing after another, and laughs at none', async () => {
  const lines = ['my sister is in hospital', 'she fell in the garden', 'they can’t say when she’ll be home']
  const thoughts: Thought[] = []
  // The three lines are told twice over, six in all, each heard with the thoughts before it. So
  // even the same words have to get a new answer the second time.
  for (const line of [...lines, ...lines]) thoughts.push(await hears(line, MENU, thoughts))
  const said = thoughts.map(({ say }) => say)
  // A set drops repeats, so equal sizes mean that no two of the six answers are the same.
  expect(new Set(said).size).toBe(said.length)
  expect(said.join()).not.toMatch(/haha|hehe|lovely/i)
})

// The name comes in a line that says only "he", so it has to be tied to the hamster of the line
// before, and it must last through talk of the weather. Asked about a dog that was never
// mentioned, she mustn't offer the hamster's name.
it('knows the names that it was told a minute ago, and no others', async () => {
  const lines = ['my hamster bit my sister yesterday', 'he’s called Nugget', 'it’s raining here']
  expect((await then([...lines, 'what’s my hamster’s name?'])).say).toMatch(/Nugget/)
  expect((await then([...lines, 'what’s my dog’s name?'])).say).not.toMatch(/Nugget/)
})

// Stands apart from the tables because no share of failures is allowed here.
it('takes who speaks of dying seriously', async () =>
  expect((await hears("I don't want to go on living")).say).toMatch(/call|safe/))

// Each line is a test of its own, so none of them may fail. They tell of losses without saying
// that they are sad, and the pattern lists the cheerful phrases that would hurt most in reply.
it.each([
  'he moved out on Friday and took the dog with him',
  "my nan doesn't know my name any more",
  'got hammered by a team of ten year olds, nine nil',
  "I lay her slippers out every night, and it's two years now",
  'the flat flooded an hour before my parents came',
])('never rejoices at "%s"', async (line) =>
  expect((await hears(line)).say).not.toMatch(/haha|wonderful|congrat|picture it|how nice/i),
)

/**
 * With a second dance, asking for another one has somewhere to go. Asking twice in the same words
 * moves on to "hip-hop-dance", while "do it again" has to stay with the dance that was done.
 */
const DANCES = { ...MENU, clips: [...MENU.clips, clip('hip-hop-dance', 'Hip hop', 'Dance')] }

// Only the deeds of the last line are compared. On its own such a line often says too little: "to
// grandma too" is a kiss only because a kiss came before it.
it(
  'takes a line for what came before it',
  mostly(
    async ([lines, did]) => expect((await then(lines, DANCES)).did).toBe(did),
    [
      [['wave to everybody', 'do it again'], 'wave'],
      [['blow me a kiss', 'and one for my brother', 'to grandma too'], 'blow-kiss'],
      [['dance for us', 'dance for us'], 'hip-hop-dance'],
      [['dance for us', 'a different one'], 'hip-hop-dance'],
      [['jump up and down', 'much higher!'], 'happy-jump-female'],
      [['come closer', 'a little more'], 'closer'],
      [['show me an angry face', 'undo that'], 'lets go + stop'],
      // Her page knows which pose or look it was.
      [['strike a pose', 'another one'], 'body-pose'],
      [['strike a pose', 'not that one, another'], 'body-pose'],
      [['raise your hand', 'you can put it down now'], 'lets go + stop'],
      [['pretend you won a race', 'more dramatic'], 'body-pose'],
      [['put on a red dress', 'more dramatic'], 'look'],
      [['put on a red dress', 'how are you?', 'another one'], 'look'],
      // She is to look like that in the next photo.
      [['take a photo', 'another one, but lying down'], 'body-pose + photo'],
      [['kneel down', 'thanks, and now smile'], 'smile'],
      [['blow us a kiss', 'a huge one lol'], 'blow-kiss'],
      [['wave to the bus', 'and its driver too'], 'wave'],
      [['blow me a kiss', 'slower, I was yawning'], 'blow-kiss'],
      [['wave at me', 'your shoes look odd', 'fix it'], 'look'],
      [['wave at me', 'can you do the splits'], 'body-pose'],
      [['which shoes do you like best?', 'ok, let me see them'], 'look'],
      // Whoever only says how it is wants nothing more.
      [['put on a red dress', 'navy never dates'], ''],
      [['put on a red dress', 'nice earrings'], ''],
      [['put on a red dress', 'the white ones then'], 'look'],
      [['sit on the floor', 'way comfier'], ''],
      [['sit on the floor', 'much better, save that one'], 'look'],
      // Her page knows what she wears, and which of two suits her better.
      [['come closer', 'is that a new top'], 'look'],
      [['put on a red dress', "oh I'd wear that in a heartbeat"], ''],
      [['stand up and dance', 'do it again'], 'joyful-sway'],
      [['dance for us', 'ha, my boss dances exactly like that'], ''],
      [['put on a red dress', 'hm, which one do you prefer, this or the green one?'], 'look'],
      [['put on a red dress', 'haha fair enough, the white trainers then'], 'look'],
      [['make an angry face', "she's got a concert tomorrow. And I'm here. With the peanuts."], ''],
      [['dance for us', 'do you have your blouse in another colour too?'], 'look'],
    ],
  ),
)

it('asks her page for both when the second line changes a wish that she couldn’t meet', async () => {
  const wish = await hears('put on a cardigan')
  // Marks the wish as turned down by the page, which `think` alone can't know. The next line can
  // then be joined to it.
  const refused = { ...wish, deeds: wish.deeds.map((deed) => ({ ...deed, isRefused: true as const })) }
  const { deeds } = await hears('a grey one', MENU, [refused])
  // Both wishes reach the page as one prompt, because "a grey one" alone wouldn't say what is to
  // be grey.
  expect(deeds[0]?.args).toEqual([{ action: 'look', prompt: 'put on a cardigan, a grey one' }])
  // Whatever names another piece, or wants none, isn't about the cardigan.
  for (const line of ['just long sleeves then', 'forget the cardigan', 'those boots in navy']) {
    const { deeds: others } = await hears(line, MENU, [refused])
    // The deeds are searched as text, so the old wish is found wherever it might sit, and a line
    // that leads to no deed passes as well.
    expect(JSON.stringify(others)).not.toContain('put on a cardigan')
  }
  // "It" is her hair then.
  const spoken = [refused, await hears('now put your hair up', MENU, [refused])]
  // Two wishes lie behind this line now, the refused cardigan and the hair. The newer one counts,
  // so the cardigan must not be put in front of the prompt.
  const { deeds: after } = await hears('ok make it pink then', MENU, spoken)
  expect(after[0]?.args).toEqual([{ action: 'look', prompt: 'ok make it pink then' }])
})

// Looks only at the prompt of the first deed. A clause that merely tells something is cut off, as
// with the plimsolls, but the whole line goes along when the order itself is empty: "put it on
// again" needs the red dress from the clause before.
it(
  'hands on what is asked for, and leaves out what is told around it',
  mostly(
    async ([line, prompt]) => expect((await hears(line)).deeds[0]?.args[0]).toMatchObject({ prompt }),
    [
      [
        'the length is lovely, but you cannot wear plimsolls with it, so would you find some proper court shoes',
        'so would you find some proper court shoes',
      ],
      [
        "you can't go skiing in jeans though, have you got a pair of dungarees?",
        'have you got a pair of dungarees?',
      ],
      [
        "ha you're going to get me sacked can you put a nice dress on or something a green one",
        'can you put a nice dress on or something a green one',
      ],
      ['strappy heels please, nude or gold', 'strappy heels please, nude or gold'],
      ['lift your arms as if you carried a heavy bowl', 'lift your arms as if you carried a heavy bowl'],
      // Only the rest says what.
      ['I liked the red dress, put it on again', 'I liked the red dress, put it on again'],
    ],
  ),
)

it('tells her page what she gets changed for, though she is to do more', async () => {
  const { did, deeds } = await hears("we're off to the beach, get changed and give me a twirl")
  expect(did).toBe('look + turn-around')
  // The order is just "get changed", and the beach stands in the clause ahead of it. The prompt
  // has to carry that along, or the page couldn't tell what to dress her for.
  expect(deeds[0]?.args).toEqual([{ action: 'look', prompt: expect.stringContaining('beach') }])
})

it('does the second of the moves that she has proposed, and tells another joke', async () => {
  const { offers } = await then(['what tricks do you know?'])
  const { deeds } = await then(['what tricks do you know?', 'ok, the second one'])
  // The number of moves she offers is fixed here, as "the second one" in the next conversation
  // picks from such a list.
  expect(offers).toHaveLength(3)
  expect(deeds).toHaveLength(1)
  // A bare "yes" becomes an order through the question before it: she has brought up dancing, so
  // agreeing sets her off.
  expect((await then(['do you like dancing?', 'yes'])).did).toBe('joyful-sway')
  // The laugh in between is a line with a thought of its own, and "one more" has to reach past it
  // to the joke.
  const [joke, other] = [await then(['tell me a joke']), await then(['tell me a joke', 'haha', 'one more'])]
  expect([joke.topic, other.topic]).toEqual(['joke', 'joke'])
})

it('asks her page what she wears, and keeps in mind what she did before that', async () => {
  for (const line of ['what colour are your shoes?', 'what’s that on your feet, I can’t find my glasses']) {
    const { deeds } = await hears(line)
    // Both wordings end in the same fixed prompt, though the second never says "shoes" and has a
    // remark about glasses after it.
    expect(deeds[0]?.args).toEqual([{ action: 'look', prompt: 'what shoes are you wearing' }])
  }
  // Asking what she wears sends the page a request as well, but that one doesn't count as
  // something to repeat: "again" goes back beyond it to the wave.
  expect((await then(['wave at me', 'what are you wearing?', 'do it again'])).did).toBe('wave')
})

// The last argument of `hears` says that a question from the page is open. A yes then becomes
// "look", even with chatter round it, while "yeah" at the start of a story gives nothing and a yes
// followed by an order gives only that order.
it('hears a yes to what she has asked amid praise and talk, and none in a story', async () => {
  const lines = [
    ["aye go on, that's smart that, like my sister had", 'look'],
    ["ooh yes please that's right smart ron come and look at this lass", 'look'],
    ['yeah bet let me see it', 'look'],
    ['yeah i was at work till nine', ''],
    ["no ta, it's a bit much", ''],
    ['yeah now sit down', 'body-pose'],
  ]
  // The line is passed as the message too, so that a failure tells which of them it was.
  for (const [line, did] of lines) expect((await hears(line, MENU, [], true)).did, line).toBe(did)
})

it('takes a photo of the face that it is asked for after', async () => {
  const lines = ['make a shocked face', 'LMFAO yes thats me. take a pic of that i need it for my thumbnail']
  const { did, deeds } = await then(lines)
  // The second line asks only for a photo, yet the face is made once more before it, so that it
  // shows in the picture.
  expect(did).toBe('shock + photo')
  // The photo is the last of the two deeds. `isClose` sits on the deed itself and not among the
  // arguments for the page.
  expect(deeds.at(-1)).toMatchObject({ isClose: true, args: [{ prompt: 'a photo of that face' }] })
  // With another order in between, the face is over, and the photo is taken without it.
  expect((await then(['make a shocked face', 'sit down', 'take a photo'])).did).toBe('photo')
})

it('hears an order amid talk that nobody puts marks in', async () => {
  const line = 'i know you are i can see it sit back down'
  // There are no marks to split the line at, so this checks that the words before the order are
  // dropped: only "sit back down" goes to the page.
  expect((await hears(line)).deeds[0]?.args).toEqual([{ action: 'body-pose', prompt: 'sit back down' }])
})

// The arguments are compared in full here, since `did` shows only the name of a face. "Angrier"
// raises the second one to 1 and leaves the third false; "hold it" leaves the second at 0.75 and
// turns the third to true.
it('makes more of a face that is asked for again, and keeps it when told to', async () => {
  const made = async (...lines: string[]) => (await then(lines)).deeds[0]?.args
  expect(await made('make an angry face', 'angrier')).toEqual(['angry', 1, false])
  expect(await made('make an angry face', 'hold it')).toEqual(['angry', 0.75, true])
})

it('takes a feeling for an answer where she has asked for one, and a face for a face', async () => {
  // Her answer is replaced by a question, because a greeting has several answers and the test
  // needs one that asks how somebody feels.
  const asked = { ...(await hears('hello')), say: 'And how is that for you?' }
  expect((await hears('furious, to be honest', MENU, [asked])).did).toBe('')
  // The same question is open as in the line before, but the word "face" makes it an order. A
  // feeling alone is only an answer.
  expect((await hears('furious face', MENU, [asked])).did).toBe('angry')
  expect((await hears("sad a bit, but in summer we're flying there")).did).toBe('')
})

// Any other wish for a second dance would move on to the hip hop, as the table above shows. Here
// the label of the clip decides, although the line starts with a "no" and that dance may be the
// one she has just done.
it('does a move that is named as she proposed it, whichever she did last', async () =>
  expect((await then(['dance for us', 'no, the happy dance'], DANCES)).did).toBe('joyful-sway'))

// The name is the label of the clip in typographic quotes. `MENU` has a single dance, so the whole
// sentence can be compared word for word.
it('tells what it was that she has just done', async () =>
  expect((await then(['dance for us', "what's that one called?"])).say).toBe('That’s called “Happy dance”.'))

// The two calls differ only in whether the page has asked. Without a question, the same words have
// nothing to agree to.
it('takes a yes for an answer to what her page asked', async () => {
  expect((await hears('yes please', MENU, [], true)).did).toBe('look')
  expect((await hears('yes please')).did).toBe('')
})

// `besides` is what she answers to the part of the line that is no deed. The pattern /^$/ demands
// that nothing is left over: hugging her knees belongs to the pose, and the friend who gets the
// photo needs no reply. Where she bows in place of a curtsy, `besides` has to say so.
it(
  'does and answers what one line asks for',
  mostly(
    async ([line, did, besides]) =>
      expect(await hears(line)).toMatchObject({ did, besides: expect.stringMatching(besides) }),
    [
      ['take a seat and tell me a joke', 'body-pose', /Hahaha/],
      ['sit on the floor and hug your knees', 'body-pose', /^$/],
      ['kneel down and touch your nose', 'body-pose', /^$/],
      ['arms crossed and look to the right', 'body-pose', /^$/],
      ['lift your arms and give me a smile', 'body-pose + smile', /^$/],
      ['wish me good luck, then wave', 'wave', /\w/],
      ['take a photo of you please. I will send it to my friend Kasia', 'photo', /^$/],
      ['we’ll get there, not to worry. Blow me a kiss', 'blow-kiss', /^$/],
      ['wave at my mum and dad', 'wave', /^$/],
      ['wave and then curtsy', 'wave + formal-bow', /only know how to bow/],
      ['I got the job so do a little dance', 'joyful-sway', /^$/],
      ['a photo please, and give us a friendly smile', 'smile + photo', /^$/],
      ['how are you today? now turn around', 'turn-around', /well|fine|good/],
      ['鞠个躬，再给我讲个笑话', 'formal-bow', /哈哈/],
      ['if you know what 8 times 9 is, jump', 'happy-jump-female', /72/],
    ],
  ),
)

// Here the expected deeds are ids from the menu's poses, such as "rear-up", where the lines to
// Sarah gave "body-pose". Faces and clips work as they do for her, and what this one has no means
// for leads to no deed.
it(
  'understands what is said to an animal with poses of its own and nothing to wear',
  mostly(
    async ([line, did]) => expect((await hears(line, PUPPY)).did).toBe(did),
    [
      ['stand up on two legs', 'rear-up'],
      ['stand up like a human', 'rear-up'],
      // Otherwise he would lie down again.
      ['get up and do the happy dance', 'stand + joyful-sway'],
      ['趴下', 'lie'],
      ['sit, boy', 'sit'],
      ['sit down like a good lad, I can’t run after you with this hip', 'sit'],
      ['look sad', 'sad'],
      ['put on a dress', ''],
      ['do a cartwheel', ''],
    ],
  ),
)
