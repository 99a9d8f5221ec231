/*
 * Checks when the resting stance is worked out again, and that errors from the arms or the
 * measuring end in a plain fallback.
 */
import { expect, it } from 'vitest'
import { talker } from '../../test/fixtures/talker'
import { TalkingRest } from './talking-rest'

it('opens her arms anew for other clothes, and never fails her', () => {
  const { avatar, options } = talker({})
  let key = 'trousers'
  const opened: string[] = []
  const arms = {
    restConfig: () => ({ key }),
    restingStance: () => {
      opened.push(key)
      if (key === 'sack') throw new Error('no way out')
      // A new array each time, so that toBe tells a kept stance from a new one.
      return [...options.idle]
    },
  }
  const rest = new TalkingRest(avatar, arms, {
    apply() {
      throw new Error('not measured')
    },
  })
  const stance = rest.stance()
  expect(rest.stance()).toBe(stance)
  key = 'skirt'
  expect(rest.stance()).not.toBe(stance)
  key = 'sack'
  expect(rest.stance()).toBe(options.idle)
  // Four calls of stance, three openings: the second call found the same key.
  expect(opened).toEqual(['trousers', 'skirt', 'sack'])
  expect(rest.hold(options.idle, { base: options.idle, now: 0 })).toBeNull()
})
