/*
 * Puts sentences to small choices without a `learned` name, so `Judge` weighs them by their
 * examples and no network is read.
 */
import { expect, it } from 'vitest'
import { chancesOf, likeliest } from './mind'

const POSES = {
  options: {
    lotus: 'Sitting cross-legged on the floor, hands on her knees',
    bow: 'Bending forward to thank an audience',
    none: 'Conversation, a question or a story',
  },
  examples: { lotus: ['meditate', '打坐'], none: ['how was your day', 'my knees hurt'] },
}
const meant = async (text: string) => likeliest(await chancesOf(text, POSES))[0]

it('takes a sentence for the option that means the same, also in other words', async () => {
  // "bow" has no examples: its description alone has to draw the second sentence.
  expect(await Promise.all(['sit down like a monk', 'bend down before the audience'].map(meant))).toEqual([
    'lotus',
    'bow',
  ])
  // Chinese gets no meaning from the model, so only the wording shared with "打坐" can decide the
  // first.
  expect(await Promise.all(['来打坐吧', 'meditaet', 'did you have a nice weekend?'].map(meant))).toEqual([
    'lotus',
    'lotus',
    'none',
  ])
})

it('shares its trust out among the options', async () => {
  const options = { 'move near': 'come here', 'move far': 'go away', sit: 'sit down', '': '' }
  const chances = await chancesOf('come a bit closer', { options })
  // Dividing by the sum rounds, so the total may be a hair off 1.
  expect([...chances.values()].reduce((sum, chance) => sum + chance)).toBeCloseTo(1)
  expect(likeliest(chances)[0]).toBe('move near')
})
