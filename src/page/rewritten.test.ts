/*
 * Checks how much of a heard line survives its rewriting.
 */
import { expect, it } from 'vitest'
import { rewritten } from './rewritten'

// "dressed" and "dress, please" agree up to "dress"; then "e" meets "p", so ", please." is taken
// from the new line.
it.each([
  ['take a photo', 'Take a photo.', 'take a photo'],
  ['um could you uh sit sit down', 'Could you sit down?', 'um could you uh sit sit down'],
  ['take a photo', 'Take a photo. And wave!', 'take a photo. And wave!'],
  ['wear a red dressed', 'Wear a red dress, please.', 'wear a red dress, please.'],
  ['where a red dress', 'Wear a red dress.', 'wear a red dress.'],
  ['换一条红色的裙子', '换一条红色的裙子。', '换一条红色的裙子'],
])('keeps of "%s", written anew as "%s": "%s"', (heard, text, now) => {
  expect(rewritten(heard, text)).toBe(now)
})
