/*
 * Runs typed chat lines, English and Chinese, through the phone's own functions and compares what
 * comes out: an order, a pose, a face, a spoken answer or nothing. The big table goes the whole
 * way: spelling first, then the split into orders, then each order by itself, folded into one
 * short string. The later tests call single steps directly, with a catalogue changed in the one
 * respect that they are about. They share one small catalogue, which they copy and never alter, so
 * they can run in any order.
 */
import { describe, expect, it } from 'vitest'
import type { MenuCatalogue } from '../../src/stage/menus'
import { spelledOut } from '../spelling'
import { bodyRequest } from './body-requests'
import { withChineseNames } from './chinese'
import { inHerWords } from './her-words'
import { inContext } from './in-context'
import { asksBack, replyTo } from './replies'
import { severalOrders } from './several-orders'

const clip = (id: string, label: string, category = 'Gestures') => ({ id, label, category })
/**
 * The table below expects these ids word for word, so a renamed clip breaks its rows. Some labels
 * lie close to lines that must not start them: "now with the other hand" shares words with the
 * first one and has to give nothing.
 */
const CLIPS = [
  clip('talk-with-right-hand-open', 'Talk with one hand', 'Talking'),
  clip('happy-jump-female', 'Happy jump'),
  clip('heart-gesture', 'Hand heart'),
  clip('formal-bow', 'Thank-you bow'),
  clip('turn-around', 'Turn around'),
  clip('wave', 'Wave hello'),
  clip('blow-kiss', 'Blow a kiss'),
  clip('nap', 'Nap'),
  clip('stand', 'Stand up'),
  clip('joyful-sway', 'Happy dance', 'Dance'),
]
/**
 * The cast hides that only part of a catalogue is here. Code that begins to read another field
 * finds undefined at run time, with no word from the type checker. The heart is there both as a
 * pose and as a clip, and "do a heart with your hands" must end at the clip.
 */
const menu = {
  clips: CLIPS,
  poses: [{ id: 'heart', label: 'Heart', glyph: 'heart' }],
  outfits: [{ id: 'dress', label: 'Dress' }],
  current: { pose: '' },
  studio: { looks: { previewing: false }, poses: { mine: [], canSave: false } },
} as unknown as MenuCatalogue

/** What the phone does for a typed line, one thing after the other. */
function does(typed: string): string {
  // Spelling comes first, because the later steps look for whole words: "turn aroudn" has to be
  // put right before it can be found as a move.
  const line = spelledOut(typed)
  // The orders can differ from what was typed. "dance in a red dress" is rewritten to "dance and
  // wear a red dress", split at "and", and put in order with looks first, which gives "look: wear
  // a red dress + joyful-sway".
  const orders = severalOrders(line, menu)
  // An empty list stands for one order as well as for none, so the whole line is then tried by
  // itself. "sit down and take a photo" ends here too: a list of nothing but poses and photos is
  // given up, and the line stays in one piece.
  return orders.length > 0 ? orders.map((order) => doesOne(order.line)).join(' + ') : doesOne(line)
}

/** The body tool's words, her move or face, or nothing. */
function doesOne(line: string): string {
  // The body request goes before any clip, as it does where orders are told apart. That is why
  // "stand up" gives "body-pose: stand up" although a clip has that very label.
  const request = bodyRequest(line, menu, null)
  if (request) return `${request.action}: ${request.prompt}`
  if (asksBack(line)) return 'back'
  // Small talk brings no commands, and the empty default turns it into an empty string. Such a row
  // says only that she doesn't move; what she answers isn't looked at here.
  const { commands = [], face, rests } = replyTo(line, 'Sarah', menu, false)
  if (rests) return 'rests'
  // A face hides any commands that come with it. A command shows its id, without one its walk, and
  // without both its action; several would be joined by commas, while " + " parts whole orders.
  return face ?? commands.map(({ action, id, walk }) => id ?? walk ?? action).join()
}

// Order counts in the right column. "red lips, blonde hair and a black dress" first sets the lips
// aside, then the hair, and keeps the dress for last; the sort then moves the lips to the end:
// hair, dress, lips. In "make your dress green and your hair red" the second half borrows "make",
// and the hair goes ahead of the clothes.
it.each([
  ['do a star jump!!', 'body-pose: do a star jump!!'],
  ['jump pls', 'happy-jump-female'],
  ['Propose to me 💍', 'body-pose: Propose to me'],
  ['bow', 'formal-bow'],
  ['turn aroudn', 'turn-around'],
  ['can i see the back?', 'turn-around'],
  ['put on a cute dress', 'look: put on a dress'],
  ['Surprise me!', 'look: Surprise me!'],
  ['now with the other hand', ''],
  ['i jumped out of bed', ''],
  ['point taken', ''],
  ['wink at me', 'playful'],
  ['you look tired', ''],
  ['make a funny face', 'silly'],
  ['make a sad face', 'sad'],
  ['sorry i was away', ''],
  ['angry birds is fun', ''],
  ['look at me again', 'rests'],
  ['change it back to how it was before', 'look: change it back to how it was before'],
  ['freeze', 'stop'],
  ["please don't come closer", 'stop'],
  ["don't dance", 'stop'],
  ["don't stop dancing", 'joyful-sway'],
  ["stop, that's enough lol", 'stop'],
  ["i can't stop laughing lol", ''],
  ['you should have seen me jump', ''],
  ['i saw him kneel', ''],
  ['you should dance', 'joyful-sway'],
  ['stay where you are', 'stop'],
  ['can you come a bit closer', 'closer'],
  ['my parents come on sunday', ''],
  ['thx, relax', 'rests'],
  ['put your hands down', 'rests'],
  ['hold that pose', 'stop'],
  ['arms by your sides please', 'rests'],
  ['photo of you kneeling', 'photo: photo of you kneeling'],
  ['good girl! turn around', 'turn-around'],
  ['good girl, thank you', ''],
  ['No, wave', 'wave'],
  ['no, thank you', ''],
  ['pink hair, a dress and black shoes', 'look: pink hair + look: a dress and black shoes'],
  ['red lips, blonde hair and a black dress', 'look: blonde hair + look: a black dress + look: red lips'],
  ['show me your outfit from behind', 'turn-around'],
  ['make your dress green and your hair red', 'look: make your hair red + look: make your dress green'],
  ['i like your hair and your dress', ''],
  ['put on a coat and go to sleep', 'look: put on a coat + nap'],
  ['get up, you lazy girl', ''],
  ['blue eyes', ''],
  ['wake up!', 'rests'],
  ['给我跳个舞', 'joyful-sway'],
  ['stand up and wave', 'wave'],
  ['stand up', 'body-pose: stand up'],
  ['站起来跳个舞', 'joyful-sway'],
  ['dress for winter', 'look: dress for winter'],
  ['put on a red dress and heels and dance', 'look: put on a red dress and heels + joyful-sway'],
  ['dance in a red dress', 'look: wear a red dress + joyful-sway'],
  ['take a photo of you in a red dress', 'photo: take a photo of you in a red dress'],
  ['wave, then bow and smile', 'wave + formal-bow + beam'],
  ['kneel and do a heart with your hands', 'heart-gesture + body-pose: kneel'],
  ['stand up and bow', 'formal-bow'],
  ['sit down and wave', 'wave + body-pose: sit down'],
  ['kneel and then blow me a kiss', 'body-pose: kneel + blow-kiss'],
  ['给我一个飞吻', 'blow-kiss'],
  ['smile, sit down and come closer', 'beam + body-pose: sit down + closer'],
  ['sit down and take a photo', 'photo: sit down and take a photo'],
  ['put on a coat and boots', 'look: put on a coat and boots'],
  ['i bought a dress and a jump rope', ''],
  ['step back, i want to see all of you', 'back'],
  ['后退，转一圈', 'back + turn-around'],
  ['笑一个', 'beam'],
  ['转个身', 'turn-around'],
  ['把外套穿上', 'look: 把外套穿上'],
  ['摘掉耳环', 'look: 摘掉耳环'],
  ['别戴耳环', 'look: 别戴耳环'],
  ['我今天戴了新耳环', ''],
  ['have a seat', 'body-pose: have a seat'],
  ['can the jeans be black?', 'look: can the jeans be black?'],
  ['change the colour of your eyes', ''],
  ['zoom in on your shoes', ''],
  ['what can you wear?', 'look: what can you wear?'],
  ['a pink top with blue jeans', 'look: a pink top with blue jeans'],
  ['I liked the first one better', 'look: change back'],
  ['back to normal view', 'back'],
  ['full body please', 'back'],
  ["that's too close", 'back'],
  ['much lighter', 'look: much lighter'],
  ['red dress + black heels', 'look: red dress + black heels'],
  ['gold earrings', 'look: gold earrings'],
  ['christmas outfit', 'look: christmas outfit'],
  ['nice outfit', ''],
  ['let me see you smile', 'beam'],
  ['all black please', 'look: all black please'],
  ['you look cold', 'look: warmer'],
  ['raise an eyebrow', 'skeptical'],
  ['跟我跳舞', 'joyful-sway'],
  ['step back a bit and dance with me', 'back + joyful-sway'],
])('hears "%s" in the chat as "%s"', (typed, done) => {
  expect(does(typed)).toBe(done)
})

it.each([
  '你好',
  '今天好累啊',
  '讲个笑话',
  '你为什么不开心？',
  '抱抱我',
  '你会做什么？',
  '跳个舞',
  '给我一个飞吻',
  '嗯嗯',
])('answers %s in Chinese', (line) => {
  // Fails on a single Latin letter and on an empty answer. Her name is given in Chinese too, since
  // a Latin one would fail wherever an answer uses it.
  expect(replyTo(line, '莎拉', menu, true).say).toMatch(/^[^a-z]+$/i)
})

it('has Chinese names for what she wears and how she stands', () => {
  // Names from the catalogue stand in English inside a Chinese sentence. They must be replaced,
  // with "&" between two garments turning into 配, while the words and the punctuation around them
  // stay.
  const text = '换好了：Sky blue tie-front top & denim chain-belt jeans。'
  expect(inHerWords({ control: 'look-control', text }, 'Sarah', 'zh')).toBe(
    '换好了：天蓝色系带上衣配牛仔蓝链条牛仔裤。',
  )
  expect(withChineseNames('摆好了：Seated, hands on knees。')).toBe('摆好了：坐着手放膝上。')
})

// One line is in Latin letters and one in Cyrillic, so the alphabet alone can't settle it. Both go
// through the spelling step first, which must not bend German words into English ones.
it.each(['Kannst du bitte eine schwarze Jacke anziehen?', 'Привет'])(
  'says that she doesn’t speak the language of "%s"',
  (line) => expect(replyTo(spelledOut(line), 'Sarah', menu, false).say).toMatch(/only understand English/),
)

it('shows a feeling on the face of who cannot act it out', () => {
  // With no outfits and no poses in the studio there is nothing to make a body pose with, so the
  // feeling falls to the face.
  const puppy = { ...menu, outfits: [], studio: { looks: {} } } as unknown as MenuCatalogue
  expect(bodyRequest('look sad', puppy, null)).toBeNull()
  expect(replyTo('look sad', 'Puppy', puppy, false).face).toBe('sad')
  // The user speaks of himself here, so the same word must not change her face.
  expect(replyTo('i am sad', 'Puppy', puppy, false).face).toBeUndefined()
})

describe('an animal with a few poses of its own', () => {
  const poses = [
    { id: 'stand', label: 'Standing at ease', glyph: 'stand' },
    { id: 'alert', label: 'Standing alert', glyph: 'stand' },
    { id: 'lie', label: 'Lying', glyph: 'lie' },
    { id: 'rear-up', label: 'On hind legs', glyph: 'stand' },
  ]
  // The presets stay in the catalogue while the studio's own poses are null: this one can take a
  // listed pose but can't have a new one made.
  const puppy = { ...menu, poses, studio: { looks: {}, poses: null } } as unknown as MenuCatalogue
  // Gives the words of a body request if there is one, otherwise the id of the first command. In
  // the table below an id such as "rear-up" is therefore a pose from the list, and a line that
  // comes back as typed went on as a request.
  const taken = (line: string) =>
    bodyRequest(line, puppy, null)?.prompt ?? replyTo(line, 'Puppy', puppy, false).commands?.[0].id

  it.each([
    ['stand on your hind legs', 'rear-up'],
    ['can you stand up on two legs?', 'rear-up'],
    ['Good boy! Rear up', 'rear-up'],
    ['stand up like a human', 'rear-up'],
    ['用后腿站起来', 'rear-up'],
    ['stand alert', 'alert'],
    ['get back on all fours', 'stand'],
    ['趴下', 'lie'],
    ['stand up', 'stand up'],
    ['站起来', '站起来'],
    ['my hind legs hurt', undefined],
    ['get on your feet', 'get on your feet'],
  ])('takes "%s" for %s', (line, pose) => expect(taken(line)).toBe(pose))

  it('takes a pose after the move that is asked for with it', () => {
    // The pose must not count as asking to stand up, or both halves would melt into one order. The
    // clip then moves ahead of the pose. Its line is the typed "wave" and not the label "Wave
    // hello", so it came from the plain split.
    const orders = severalOrders('stand on your hind legs and wave', puppy)
    expect(orders.map(({ line }) => line)).toEqual(['wave', 'stand on your hind legs'])
  })
})

it('has no clothes for who wears none', () => {
  const puppy = { ...menu, outfits: [] }
  expect(bodyRequest('put on a dress', puppy, null)).toBeNull()
  // One line is an order and the other only names a garment; both need the answer about fur.
  for (const line of ['put on a dress', 'black shoes please']) {
    expect(replyTo(line, 'Puppy', puppy, false).say).toContain('fur')
  }
})

it('says what she wears', () => {
  // Each part of the answer has its source here: "red" is the label of the texture chosen for the
  // dress, "strap heels" is the slot without its hyphen, and skin and hair are slots that must not
  // be named as clothes.
  const worn = {
    ...menu,
    textures: [{ id: 'red', label: 'Red', slot: 'dress' }],
    current: { pose: '', 'texture:dress': 'red' },
    studio: { looks: { slots: ['skin', 'hair', 'dress', 'strap-heels'] } },
  } as unknown as MenuCatalogue
  expect(replyTo('what are you wearing?', 'Sarah', worn, false).say).toContain(
    'My red dress and strap heels.',
  )
})

it('confuses no move with another because of an "over"', () => {
  // The only clip shares nothing but "over" with the first line, so one common small word must not
  // be enough for a match.
  const puppy = { ...menu, clips: [clip('roll-over', 'Roll over')] }
  expect(replyTo('look over your shoulder', 'Puppy', puppy, false).commands).toBeUndefined()
  expect(replyTo('roll over', 'Puppy', puppy, false).commands).toHaveLength(1)
})

it('stays on her feet after a move when she sat before the pose that she holds', () => {
  const poses = [
    { id: 'seat', label: 'Sitting 1', glyph: 'sit' },
    { id: 'natural', label: 'Natural', glyph: 'stand' },
  ]
  // The current pose is still the seat from before, while holding says that another pose is on top
  // of it. She has to stand first, and no third command may send her back to the seat.
  const held = { ...menu, poses, current: { pose: 'seat' }, studio: { poses: { holding: true } } }
  const { commands } = replyTo('wave', 'Sarah', held as unknown as MenuCatalogue, false)
  expect(commands?.map(({ id }) => id)).toEqual(['natural', 'wave'])
})

it('stays in her pose to blow a kiss', () => {
  // While a pose is held, the clip would take her out of it, so only her face may change. The same
  // words start the clip when nothing is held.
  const held = { ...menu, studio: { poses: { holding: true } } } as unknown as MenuCatalogue
  expect(replyTo('give me a kiss', 'Sarah', held, false).face).toBe('pout')
  expect(replyTo('give me a kiss', 'Sarah', menu, false).commands).toMatchObject([{ id: 'blow-kiss' }])
})

it('puts down what she holds, and only that', () => {
  const armed = { ...menu, current: { pose: '', prop: 'rifle' } } as unknown as MenuCatalogue
  expect(replyTo('put it down please', 'Sarah', armed, false).drops).toBe(true)
  // Naming a thing gets an answer even with empty hands. A bare "it" doesn't, since it may mean
  // something else.
  expect(replyTo('put the gun away', 'Sarah', menu, false).say).toBe('My hands are empty.')
  expect(replyTo('put it down', 'Sarah', menu, false).drops).toBeUndefined()
})

it('says so when there is nothing to save', () => {
  expect(bodyRequest('save it', menu, 'pose')).toBeNull()
  // The apostrophe in the pattern is the curly one; a straight one in the answer wouldn't match.
  expect(replyTo('save it', 'Sarah', menu, false).say).toMatch(/^There’s nothing new/)
})

it.each([
  ['look left', /know how/],
  ['dim the lights', /know how/],
  ['longer nails please', /know how/],
  ['make the dress shorter', /know how/],
  ['show me your side', /turn me yourself/],
  ['get naked', /rather keep/],
  ['how about green eyes', /always stay/],
  ["let's talk on the phone", /Tap the phone/],
  ['bye, talk later', /^Bye/],
  ['the red dress in the window looked great', /^(?!.*know how)/],
  ['look, i am busy', /^(?!.*know how)/],
  ['close call today', /^(?!.*know how)/],
])('answers "%s" with no small talk where it asks for something', (line, answer) => {
  // The patterns that begin with a negative lookahead work the other way round: they accept any
  // answer without "know how", so that chatter isn't mistaken for a wish she can't fulfil.
  expect(replyTo(line, 'Sarah', menu, false).say).toMatch(answer)
})

it('spells out what is typed in a hurry, and leaves other words alone', () => {
  // "ur" depends on what follows: "your" before an arm, "you're" before "so funny" further down.
  expect(spelledOut('heyyy, rasie ur lfet arm a lil pls 🙂')).toBe('hey, raise your left arm a little please')
  expect(spelledOut('somthing for the strech of sand, waer a drss')).toBe(
    'something for the stretch of sand, wear a dress',
  )
  // "form" is a real word close to "from" and must survive, as must the time.
  expect(spelledOut('ur so funny, fill in the form at 5:00')).toBe(
    "you're so funny, fill in the form at 5:00",
  )
})

it('takes a line for what it means after those before it', () => {
  // The order and her answer are both clues. "again" repeats the order, whereas "yes please"
  // becomes "save it" because the answer offered to save.
  const before = {
    order: 'dance',
    answer: 'Here I am: shy. Want me to save it to My Poses?',
    shows: true,
    walked: false,
  }
  const said = (line: string) => inContext(line, before)
  expect(
    ['do it again', 'wow, that was great! Again!', '再跳一个', 'yes please', 'another pose'].map(said),
  ).toEqual(['dance', 'dance', 'dance', 'save it', 'strike a pose'])
  // The order is still "dance", which names no garment, so a bare colour can only become "make it
  // blue". After "wear a dress" the same kind of line becomes "make your dress red".
  const dressed = { ...before, answer: 'Here you go: Red dress. Want me to save it to My Looks?' }
  const lines = ['The blue one, please', 'No wait, a red one instead', '红色的', 'the first one']
  expect(lines.map((line) => inContext(line, dressed))).toEqual([
    'make it blue',
    'make it red',
    '换成红色的',
    'the first one',
  ])
  expect(['with boots', 'same but with jeans'].map(said)).toEqual([
    'this outfit but with boots',
    'this outfit but with jeans',
  ])
  expect(
    ['brown hair again please', 'what about red hair?', 'go back to jeans and a t-shirt', 'back to work'].map(
      said,
    ),
  ).toEqual(['wear brown hair', 'wear red hair', 'wear jeans and a t-shirt', 'back to work'])
  expect(['none of them', '我不喜欢', '我不喜欢，换一套'].map(said)).toEqual([
    'never mind',
    '换回去',
    '换一套',
  ])
  const after = (order: string, line: string) => inContext(line, { ...dressed, order })
  expect(after('wear a dress', 'do the red one')).toBe('make your dress red')
  expect(after('wear a dress', 'make it green')).toBe('make your dress green')
  expect(after('wear a dress', 'not that one, another')).toBe('another')
  expect(after('wear heels', 'not those, the sandals')).toBe('wear the sandals')
  expect(after('make your hair red', 'nvm I liked it before')).toBe('change back')
  expect(after('wear a coat', "let's get back into your green t-shirt and jeans")).toBe(
    'wear your green t-shirt and jeans',
  )
  expect(after('wear a coat', "I don't like the coat")).toBe('change the coat')
  // The coat is off, so there is nothing to put in place of "it", and the line stays as typed.
  expect(after('take off the coat', 'make it green')).toBe('make it green')
  expect(after('wear a dress', 'nah, the blue was better')).toBe('make your dress blue')
  expect(after('make your hair blonde', 'no, brown')).toBe('make your hair brown')
  expect(
    inContext('blue?', { order: 'wear a dress', answer: 'Thank you!', shows: true, walked: false }),
  ).toBe('make your dress blue')
  // The same colour word after a dance has no garment to belong to and is left alone.
  expect(inContext('blue', { order: 'dance', answer: 'Thank you!', shows: true, walked: false })).toBe('blue')
  expect(after('wear a dress', 'no, the other one')).toBe('another dress')
  expect(after('穿条裙子', '有红色的吗？')).toBe('把裙子换成红色的')
  expect(after('put on a dress', 'no earrings please')).toBe('take off your earrings')
  const takeOff = (order: string) => inContext('take it off', { ...before, order })
  expect(['put on heels', 'the second one'].map(takeOff)).toEqual(['change back', 'never mind'])
  const stop = (order: string) => inContext('Stop!', { order, answer: '', shows: false, walked: false })
  // Only the feeling is held like a pose and needs other words to end; after a dance a plain
  // "Stop!" will do.
  expect(['look scared', 'dance'].map(stop)).toEqual(['stop posing', 'Stop!'])
  expect(['dance again', 'no'].map(said)).toEqual(['dance again', 'no'])
})

it.each([
  ['Go back', 'step back'],
  ['ok go back a bit and dance with me', 'ok step back a bit and dance with me'],
  ['no, go back to where you were', 'no, step back'],
  ['go back to work', 'go back to work'],
  ['i go back on monday', 'i go back on monday'],
])('takes "%s" for a step back only after she came closer', (line, closer) => {
  // Both checks share this state and differ in the walk alone, so nothing else can explain a
  // different result.
  const before = { order: 'go to sleep', answer: '', shows: true }
  expect(inContext(line, { ...before, walked: true })).toBe(closer)
  // Without a walk, each line must come back untouched. The last two rows have the same text on
  // both sides, so they stay as they are even after one.
  expect(inContext(line, { ...before, walked: false })).toBe(line)
})
