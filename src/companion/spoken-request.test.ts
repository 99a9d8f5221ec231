import { expect, it } from 'vitest'
import { askedMotion } from './asked-motion'
import { avatarIntent } from './avatar-intent'
import type { NamedClip } from './motion-names'
import { withoutName } from './normalize-request'
import { type LastChange, stepBack, walkAsked, walking } from './step-back'

const CLIPS = new Map<string, NamedClip>(
  [
    { id: 'backflip', label: 'Backflip' },
    { id: 'hip-hop-dance', label: 'Hip hop' },
    { id: 'happy-jump-female', label: 'Happy jump' },
    { id: 'jumping-jacks' },
    { id: 'bow', label: 'Bow' },
    { id: 'play-bow', label: 'Play bow' },
  ].map((clip) => [clip.id, clip]),
)

it.each([
  ['Hey Zov, please wave to me!', 'wave'],
  ['Could you show me your big smile?', 'smile'],
  ['挥挥手', 'wave'],
  ['go back', 'back'],
  ['go back to the center', 'go-center'],
  ['go back to where you were', 'back'],
  ['Go to the right top corner of the screen and stay there', 'go-upper-right'],
  ['take another small step back', 'back'],
  ['go left', 'go-left'],
  ['站到左边去', 'go-left'],
  ['往后退一步', 'back'],
  ['come a little closer', 'closer'],
  ['walk towards me', 'closer'],
  ['请你靠近一点好吗', 'closer'],
  ['过来一点', 'closer'],
  ['你能不能靠近一点', 'closer'],
  ['你会不会跳舞', 'dance'],
  ['不能靠近一点吗', 'closer'],
  ['Would you mind coming a bit closer?', 'closer'],
  ['okay so can you stand back a little', 'back'],
  ['you’re too close', 'back'],
  ['过来', 'come'],
  ['come back to me', 'come'],
  ['take two small steps to the left', 'go-left'],
  ['stop following me', 'stay'],
  ['Okay, that’s enough!', 'stay'],
  ['enough sugar', null],
  ['follow my cusor around the screen', 'follow'],
  ['stop reacting', 'reactions-off'],
  ['walk', 'walk-around'],
  ['跳一段优美的舞', 'dance'],
  ['跳街舞', null],
  ['hello zov', null],
  ['She told me to wave', null],
  ['walk me through the contract', null],
  ['move back the meeting', null],
])('reads the whole line "%s" as %s', (line, action) => {
  expect(avatarIntent(line)).toBe(action)
})

it.each([
  ['can you do a backflip', [], 'clip:backflip'],
  ['你给我来个后空翻', [], 'clip:backflip'],
  ['跳一支街舞', [], 'clip:hip-hop-dance'],
  ['play bow', [], 'clip:play-bow'],
  ['can you jump?', [], 'clip:happy-jump-female'],
  ['can you jump to the next chapter?', [], null],
  ['can you work out the total?', [], null],
  ['explain the history of the backflip', [], null],
  ['“can you do a backflip”', [], null],
  ['Could you um, dance again', [], 'dance'],
  ['stand up and wave', [], 'wave'],
  ['And now wave', [], 'wave'],
  ['stand up for the wave', [], null],
  ['do it again', ['once more', 'can you do a backflip'], 'clip:backflip'],
  ['再来一遍', ['跳个舞'], 'dance'],
  ['do it again', ['sum up the report'], null],
  ['再来一遍', [], null],
])('takes "%s" after %j for %s', (line, earlier, motion) => {
  expect(askedMotion(line, CLIPS, earlier)).toBe(motion)
})

it.each<[string, LastChange | null, 'back' | null]>([
  ['go back', 'move', 'back'],
  ['go back', 'look', null],
  ['go back a little', 'look', 'back'],
  ['No, go back. I cannot see your shoes', 'look', 'back'],
  ['go back to the red one, I want to see it', 'look', null],
  ['go back a bit and dance', 'look', null],
  ['now can you go back a bit so i can see your feet', 'look', 'back'],
  ['回去吧', null, null],
  ['Can you uh… step back?', 'look', 'back'],
  ['往后退一点儿', null, 'back'],
])('reads "%s" after a %s as %s', (line, last, action) => {
  expect(stepBack(line, { last })).toBe(action)
})

it.each([
  ['come closer', '', { action: 'closer', negated: false }],
  ['come closer', 'Please don’t', { action: 'closer', negated: false }],
  ['come closer', "Please don't…", { action: 'closer', negated: true }],
  ['come closer', 'No.', { action: 'closer', negated: false }],
  ["No, don't come closer", '', { action: 'closer', negated: true }],
  ['别过来', '', { action: 'come', negated: true }],
  ['你不能靠近', '', { action: 'closer', negated: true }],
  ["don't follow me", '', { action: 'stay', negated: false }],
  ['go back', '', null],
  ["don't worry", '', null],
])('reads the walk in "%s" after "%s"', (line, prior, walk) => {
  expect(walkAsked(line, { last: null, prior })).toEqual(walk)
})

it.each([
  ['Hey Sarah, come closer', 'come closer'],
  ['come closer Sarah.', 'come closer.'],
  ['hey Sarah', 'hey Sarah'],
  ['who is Sarah', 'who is Sarah'],
  ['good job Sarah', 'good job Sarah'],
])('leaves her name out of "%s" where she is spoken to', (line, rest) => {
  expect(withoutName(line, 'Sarah')).toBe(rest)
})

it('says in words where she walks', () => {
  expect(['go-upper-right', 'go-center', 'back', 'dance'].map(walking)).toEqual([
    'walking to the upper right corner',
    'walking to the middle of the screen',
    'stepping back',
    'moving',
  ])
})
