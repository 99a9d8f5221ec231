import { expect, it } from 'vitest'
import { inHerWords, withoutRepeats } from './her-words'

it.each([
  ['She is staying where she is now', 'I’m staying where I am now.'],
  ['She is moving now: Wave hello', 'Here you are!'],
  [
    'Nothing done: the user asked her not to be stepping back; she stays as she is',
    'All right, I’ll stay as I am.',
  ],
  [
    'Not done: on iPhone she can come closer, step back or stay where she is',
    'I can’t: on iPhone I can come closer, step back or stay where I am.',
  ],
  ['Not done: Reduce Motion is on, so she keeps still', 'I can’t: Reduce Motion is on, so I keep still.'],
])('puts "%s" in words of her own', (text, said) => {
  expect(inHerWords({ control: 'motion-control', text }, 'Sarah', 'en')).toBe(said)
})

it.each([
  ['Not done: Sarah has no hat in her wardrobe.', 'I have no hat in my wardrobe.'],
  [
    "Done: Sarah's top doesn't come in pink; in pink she has her coat.",
    "My top doesn't come in pink; in pink I have my coat.",
  ],
  [
    'Done: Say cheese! Got it. The photo is in her pictures.',
    'Say cheese! Got it. The photo is in my pictures.',
  ],
  ['Done: 咔嚓！拍好了，存到她的相册里了。', '咔嚓！拍好了，存到我的相册里了。'],
])('speaks of herself in "%s"', (text, said) => {
  expect(inHerWords({ control: 'look-control', text }, 'Sarah', 'en')).toBe(said)
})

it('answers in Chinese what her page tells in English', () => {
  const said = (text: string) => inHerWords({ control: 'pose-control', text }, 'Sarah', 'zh')
  expect(['Done: Saved.', 'Not done: Nothing changed.'].map(said)).toEqual(['好了！', '这个我还不会。'])
})

it('offers to save a new look, and not again with the next', () => {
  const told = (look: string) => `Here you go: ${look}. I love it. Want me to save it to My Looks?`
  expect(withoutRepeats(told('Red dress'), '')).toBe(told('Red dress'))
  expect(withoutRepeats(told('Blue dress'), told('Red dress'))).toBe('Here you go: Blue dress.')
  expect(withoutRepeats(told('Blue dress'), `${told('Red dress')} Back to how I was.`)).toBe(
    'Here you go: Blue dress. Want me to save it to My Looks?',
  )
  expect(withoutRepeats('I have no hat.', 'I have no hat.')).toBe('I have no hat.')
})
