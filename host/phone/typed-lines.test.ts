import { expect, it } from 'vitest'
import type { MenuCatalogue } from '../../src/stage/menus'
import { spelledOut } from '../spelling'
import { bodyRequest } from './body-requests'
import { inContext } from './in-context'
import { replyTo } from './replies'

const clip = (id: string, label: string, category = 'Gestures') => ({ id, label, category })
const CLIPS = [
  clip('talk-with-right-hand-open', 'Talk with one hand', 'Talking'),
  clip('happy-jump-female', 'Happy jump'),
  clip('heart-gesture', 'Hand heart'),
  clip('formal-bow', 'Thank-you bow'),
  clip('turn-around', 'Turn around'),
]
const menu = {
  clips: CLIPS,
  poses: [],
  outfits: [{ id: 'dress', label: 'Dress' }],
  current: { pose: '' },
  studio: { looks: { previewing: false }, poses: { mine: [], canSave: false } },
} as unknown as MenuCatalogue

/** What the phone does for a typed line: the body tool's words, her move or face, or nothing. */
function does(typed: string): string {
  const line = spelledOut(typed)
  const request = bodyRequest(line, menu, null)
  if (request) return `${request.action}: ${request.prompt}`
  const { commands = [], face, rests } = replyTo(line, 'Sarah', menu, false)
  if (rests) return 'rests'
  return face ?? commands.map(({ action, id, walk }) => id ?? walk ?? action).join()
}

it.each([
  ['do a star jump!!', 'body-pose: Star jump pose'],
  ['jump pls', 'happy-jump-female'],
  ['Propose to me 💍', 'body-pose: Propose to me'],
  ['bow', 'formal-bow'],
  ['turn aroudn', 'turn-around'],
  ['put on a cute dress', 'look: put on a dress'],
  ['Surprise me!', 'look: Surprise me!'],
  ['now with the other hand', ''],
  ['i jumped out of bed', ''],
  ['point taken', ''],
  ['wink at me', 'playful'],
  ['freeze', 'stop'],
  ["please don't come closer", 'stop'],
  ['stay where you are', 'stop'],
  ['can you come a bit closer', 'closer'],
  ['my parents come on sunday', ''],
  ['thx, relax', 'rests'],
  ['wake up!', 'rests'],
])('hears "%s" in the chat as "%s"', (typed, done) => {
  expect(does(typed)).toBe(done)
})

it('has no clothes for who wears none', () => {
  const puppy = { ...menu, outfits: [] }
  expect(bodyRequest('put on a dress', puppy, null)).toBeNull()
  expect(replyTo('put on a dress', 'Puppy', puppy, false).say).toContain('fur')
})

it('says so when there is nothing to save', () => {
  expect(bodyRequest('save it', menu, 'pose')).toBeNull()
  expect(replyTo('save it', 'Sarah', menu, false).say).toMatch(/^There’s nothing new/)
})

it('spells out what is typed in a hurry, and leaves other words alone', () => {
  expect(spelledOut('heyyy, rasie ur lfet arm a lil pls 🙂')).toBe('hey, raise your left arm a little please')
  expect(spelledOut('ur so funny, fill in the form at 5:00')).toBe(
    "you're so funny, fill in the form at 5:00",
  )
})

it('takes a line for what it means after those before it', () => {
  const before = { order: 'dance', answer: 'Here I am: shy. Want me to save it to My Poses?', shows: true }
  const said = (line: string) => inContext(line, before)
  expect(['do it again', 'yes please', 'another pose'].map(said)).toEqual([
    'dance',
    'save it',
    'strike a pose',
  ])
  expect(['dance again', 'no'].map(said)).toEqual(['dance again', 'no'])
  const goBack = (order: string) => inContext('Go back', { order, answer: '', shows: false })
  expect(['come closer', 'zoom in', 'put on a dress'].map(goBack)).toEqual([
    'step back',
    'step back',
    'Go back',
  ])
})
