/*
 * Checks the motion choice from stored list to played clip: filtering ids, naming a clause's kind,
 * scoring and ranking clips for it, and holding a preview back. Chance and time are passed in as
 * plain values, so each result is exact.
 */
import { describe, expect, it } from 'vitest'
import {
  clauseKind,
  cleanMotions,
  clipFit,
  DEFAULT_MOTIONS,
  enabledMotions,
  nextClip,
  PreviewQueue,
  previewOf,
  previewWaits,
  rankClips,
} from './talk-motions'

describe('talking motions', () => {
  it('gives her what was chosen, else what is usual, else what there is', () => {
    // The catalogue has thirteen entries; `byDefault` drops proclaim-address, so `wholeOk` has to
    // turn down two more.
    expect(DEFAULT_MOTIONS).toHaveLength(10)
    expect(cleanMotions(['shrug', 'dance', 'shrug', 'talk-with-hands-open'])).toEqual([
      'talk-with-hands-open',
      'shrug',
    ])
    // The one chosen clip is not installed, so the defaults step in, in catalogue order rather
    // than installed order.
    expect(enabledMotions(['proclaim-address'], ['shrug', 'stand-and-chat'])).toEqual([
      'stand-and-chat',
      'shrug',
    ])
    expect(enabledMotions(null, ['talk-with-right-hand-open'])).toEqual(['talk-with-right-hand-open'])
    expect(enabledMotions('shrug', [])).toEqual([])
  })

  // The order of the checks matters: an angry tone outranks the gesture, and counting outranks a
  // question, which outranks an open hand or the chest.
  it.each([
    ['count', 'angry', false, 'angry'],
    ['count', 'calm', true, 'listing'],
    ['open', 'calm', true, 'thinking'],
    ['pinch', 'excited', false, 'emphasising'],
    ['point', 'excited', false, 'excited'],
    ['chest', 'calm', true, 'thinking'],
    ['none', 'excited', false, 'excited'],
    [null, 'calm', false, 'explaining'],
  ] as const)('reads %s in a %s voice (question: %s) as %s', (gesture, tone, question, kind) => {
    expect(clauseKind(gesture, tone, question)).toBe(kind)
  })

  // A first-place kind gives 3, each later place 0.6 less, and a matching tone adds 0.6. The id
  // `constructor` must score as unknown, 0.4 - 1, not find an inherited property.
  it.each([
    ['talk-with-hands-open', 'explaining', 'calm', 3.6],
    ['listening-gesture', 'explaining', 'calm', 2],
    ['talk-passionately', 'explaining', 'calm', 1.8],
    ['shrug', 'explaining', 'calm', null],
    ['talk-with-hands-open', 'angry', 'angry', -0.6],
    ['constructor', 'angry', 'angry', -0.6],
  ] as const)('fits %s to a clause that is %s, %s: %s', (id, kind, tone, fit) => {
    const found = clipFit(id, kind, tone)
    if (fit === null) expect(found).toBeNull()
    else expect(found).toBeCloseTo(fit)
  })

  it('takes the service at its word first, and never one clip three times running', () => {
    const candidates = ['talk-passionately', 'shrug', 'stand-and-chat', 'shrug']
    // With chance at 0 the tail follows fit alone: stand-and-chat 2.4 + 0.6, talk-passionately
    // 1.8.
    expect(rankClips(candidates, { rulo: ['shrug', 'dance', 'shrug'], random: () => 0 })).toEqual([
      'shrug',
      'stand-and-chat',
      'talk-passionately',
    ])
    expect(nextClip(['a', 'b'], ['a', 'a'])).toBe('b')
    expect(nextClip(['a', 'b'], ['a', 'b', 'a'])).toBe('a')
    expect(nextClip(['a'], ['a', 'a'])).toBe('a')
    expect(nextClip([], ['a'])).toBeNull()
  })

  it('keeps only the newest preview, until she is quiet or half a minute has gone', () => {
    const queue = new PreviewQueue()
    expect(previewWaits({ call: true, quietFor: 1499 })).toBe(true)
    expect(previewWaits({ speaking: true })).toBe(false)
    queue.ask('shrug', 0, true)
    expect(queue.ask('stand-and-chat', 1000, true)).toBe('queued')
    expect(queue.take(2000, true)).toBe('')
    // Asked at 1000, it has waited exactly 30 000 ms, which is not yet too long.
    expect(queue.take(31_000, false)).toBe('stand-and-chat')
    queue.ask('shrug', 0, true)
    expect(queue.take(30_001, false)).toBe('')
    expect(previewOf('talk-preview:shrug')).toBe('shrug')
    expect(previewOf('talk-preview:toString')).toBe('')
  })
})
