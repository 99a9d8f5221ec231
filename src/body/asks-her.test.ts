/*
 * Checks that asksHer goes by the form of a line, in English and Chinese: naming clothes or a
 * posture is not enough.
 */
import { expect, it } from 'vitest'
import { asksHer } from './asks-her'

it.each([
  'can you change to a blue jacket',
  'hmm maybe the black boots please',
  "i'd love to see you in jeans",
  "i'm bored dance for me",
  "my sister's here put on something nice",
  'we have guests tonight so wear something elegant',
  'you could sit down if you like',
  'a white top would be nice',
  'something for the office please',
  'is there something warmer',
  'a bit darker',
  '我想看你穿红裙子',
  '我冷了，你也穿件外套吧',
  '蓝色的裙子',
])('hears a wish in a call: %s', (line) => expect(asksHer(line)).toBe(true))

// In 我妈给我买了件新外套，蓝色的 the part after the comma is not tried as a bare wish, since only the first
// clause is; 蓝色的裙子 above is a first clause itself.
it.each([
  'all i want is to sit on a beach and do nothing',
  'when she put on the veil i lost it',
  "apparently you can't wear white after september",
  'got told off for wearing trainers',
  'it takes me an hour to get dressed these days',
  'dress codes are silly',
  "women's jeans never have pockets",
  'she told him to get on his knees and beg',
  'this dress i saw online was four hundred quid',
  'walked home in the rain without a jacket',
  'sitting here with a cup of tea',
  '地铁上有人给我让座，我就坐下了',
  '穿高跟鞋脚好痛',
  '我妈给我买了件新外套，蓝色的',
  '今天面试要穿西装，好热',
])('hears talk in a call, whatever it names: %s', (line) => expect(asksHer(line)).toBe(false))
