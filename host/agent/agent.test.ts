import { describe, expect, it } from 'vitest'
import type { MenuCatalogue } from '../../src/stage/menus'
import { type ToolCall, think } from './agent'

const clip = (id: string, label: string, category = 'Gestures') => ({ id, label, category })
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
  textures: [{ id: 'red', label: 'Red', slot: 'dress' }],
  current: { pose: '', 'texture:dress': 'red' },
  studio: { looks: { slots: ['skin', 'hair', 'dress', 'strap-heels'] }, poses: {} },
} as unknown as MenuCatalogue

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

const does = ({ member, args: [asked, value] }: ToolCall): string => {
  const { action, prompt, id, walk } = Object(asked)
  if (member === 'letGo') return 'lets go'
  return prompt ? action : (id ?? walk ?? action ?? `${asked}${value ? '' : ' away'}`)
}

async function hears(line: string, menu = MENU, last: readonly ToolCall[] = [], asked = false) {
  const { deeds, say } = await think(line, { name: 'Sarah', menu, last, asked })
  return { did: deeds.map(does).join(' + '), say, deeds }
}

/** Sentences as people say them. None of them is an example that she learned from. */
it.each([
  ['do a star jump!!', 'body-pose'],
  ['Propose to me 💍', 'body-pose'],
  ['can you get comfy on the floor', 'body-pose'],
  ['put on a cute dress', 'look'],
  ['black shoes + a red dress', 'look'],
  ['hmm the blue one was nicer', 'look'],
  ['I bet you look great in a kilt, put one on', 'look'],
  ['can i see the back?', 'turn-around'],
  ['you should dance a bit', 'joyful-sway'],
  ["please don't stop dancing!", 'joyful-sway'],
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
  ['put on a red dress and heels and dance', 'look + joyful-sway'],
  ['dance in a red dress', 'look + joyful-sway'],
  ['wave, then bow and smile', 'wave + formal-bow + smile'],
  ['kneel and do a heart with your hands', 'body-pose + heart-gesture'],
  ['给我跳个舞吧', 'joyful-sway'],
  ['后退，转一圈', 'back + turn-around'],
  ['把那件外套穿上', 'look'],
])('does what "%s" asks for', async (line, did) => expect((await hears(line)).did).toBe(did))

it.each([
  'I jumped out of bed this morning',
  'my parents come on Sunday',
  'do you ever jump for joy?',
  'you should have seen him kneel',
  'I bought a dress and a jump rope',
  'the red dress in the window looked great',
  "I can't stop laughing",
  'my boss told me to sit down and wait',
  'angry birds is fun',
  'I like your hair and your dress',
  'no, thank you',
  '我今天戴了新耳环',
  '今天好累啊',
])('takes "%s" for talk', async (line) => {
  const { did, say } = await hears(line)
  expect(did).toBe('')
  expect(say).not.toMatch(/know how|还不会/)
})

it.each([
  ['sing me a song', /know how/],
  ['dim the lights', /phone’s own apps/],
  ['take all your clothes off', /rather keep/],
  ['what are you wearing?', /^My red dress and strap heels\./],
  ['Kannst du bitte eine schwarze Jacke anziehen?', /only understand English/],
  ['I finally got the job!', /^Congratulations/],
  ['my goldfish passed away', /^I’m so sorry/],
  ['给我讲个笑话吧', /数学书/],
  ['say I am here', /^I am here$/],
])('answers "%s"', async (line, answer) => expect((await hears(line)).say).toMatch(answer))

it('does the last thing again, or another dance, and takes a yes for an answer to what her page asked', async () => {
  const { deeds } = await hears('wave to everybody')
  expect((await hears('do it again', MENU, deeds)).did).toBe('wave')
  const clips = [...MENU.clips, clip('hip-hop-dance', 'Hip hop', 'Dance')]
  const danced = await hears('dance for us', MENU)
  expect((await hears('dance for us', { ...MENU, clips }, danced.deeds)).did).toBe('hip-hop-dance')
  expect((await hears('yes please', MENU, [], true)).did).toBe('look')
  expect((await hears('yes please')).did).toBe('')
})

describe('an animal with poses of its own and nothing to wear', () => {
  it.each([
    ['stand up on two legs', 'rear-up'],
    ['stand up like a human', 'rear-up'],
    ['趴下', 'lie'],
    ['sit, boy', 'sit'],
    ['look sad', 'sad'],
    ['put on a dress', ''],
    ['do a cartwheel', ''],
  ])('takes "%s" for %s', async (line, did) => expect((await hears(line, PUPPY)).did).toBe(did))
})
