/*
 * Checks when the controller hands out reactions and events, and which clip it picks. Times are
 * passed in as plain numbers and chance comes from a variable, so no test waits or depends on
 * luck. Replies go in through one helper and due reactions come out through another, against a
 * fresh controller for each test.
 */
import { beforeEach, expect, it } from 'vitest'
import { CompanionController } from './avatar3d-companion'
import type { ReactionClip } from './reaction-slot'

const CLIPS = new Map<string, ReactionClip>(
  [
    { id: 'wave', reactions: ['greeting'] },
    { id: 'victory' },
    { id: 'cheer-with-both-hands-up', requiresFreeHands: true },
    { id: 'victory-fist-pump' },
  ].map((clip) => [clip.id, clip]),
)
const CHEERS = ['victory', 'cheer-with-both-hands-up', 'victory-fist-pump']

let her: CompanionController
/**
 * The controller gets a closure over this variable, so a test can change the draw after
 * construction.
 */
let chance: number

beforeEach(() => {
  chance = 0
  her = new CompanionController(() => chance)
})

/**
 * The user's line is empty and the suggestion null, leaving the reply text to decide. Fields in
 * `more` are spread last and override the defaults.
 */
const replies = (reply: string, now: number, turnID = '', more = {}) =>
  her.consider('', reply, null, now, { clips: CLIPS, turnID, ...more })
const due = (now: number, blocked = false, rules = {}) => her.takeReaction(now, CLIPS, blocked, rules)

it('keeps a reaction for a free moment, but not for long', () => {
  replies('Congratulations!', 0)
  // Being blocked returns null but keeps the reaction, which is still good at exactly 12,000 ms.
  expect(due(5000, true)).toBeNull()
  expect(due(12_000)).toBe(CHEERS[0])
  replies('Congratulations again!', 40_000)
  // One millisecond past 12,000 the reaction is discarded, not just withheld.
  expect([due(52_001), her.pendingReaction]).toEqual([null, null])
})

it('shows moods apart from each other, and promises at once', () => {
  replies('Congratulations!', 0, 'a')
  due(0)
  // 19,999 ms after the last reaction is too soon for a mood, yet a promise passes at the same
  // moment.
  replies('Hello!', 19_999, 'b')
  expect(due(19_999)).toBeNull()
  replies('I will wave.', 19_999, 'b')
  expect(due(19_999)).toBe('action:wave')
})

it('moves once for a turn, whoever moved her', () => {
  replies('Hello!', 0, 'a')
  expect(due(0)).toBe('wave')
  // A mood doesn't use up the turn, but a promised move does. The 30-second gaps rule out spacing
  // as the cause.
  replies('I will wave.', 30_000, 'a')
  expect(due(30_000)).toBe('action:wave')
  replies('I will dance.', 60_000, 'a')
  expect(due(60_000)).toBeNull()

  replies('I will dance.', 60_000, 'b')
  // Only the matching turn clears what is pending, and it also bars later replies of that turn.
  her.performed('c')
  expect(her.pendingReaction).not.toBeNull()
  her.performed('b')
  replies('I will dance.', 60_000, 'b')
  expect(due(60_000)).toBeNull()
})

it('remembers the last 64 turns', () => {
  // Turns 0 to 64 make 65, so the oldest is pushed out.
  for (let turn = 0; turn <= 64; turn++) her.performed(`${turn}`)
  expect([her.performedTurns.size, her.performedTurns.has('0'), her.performedTurns.has('1')]).toEqual([
    64,
    false,
    true,
  ])
})

it('picks the clip that fits best, else another than the last one', () => {
  const react = (now: number, ranking: object | null, rules = {}) => {
    replies(`Congratulations ${now}!`, now, '', { ranking })
    return due(now, false, rules)
  }
  expect(react(0, { 'victory-fist-pump': 0.4 })).toBe('victory-fist-pump')
  chance = 0.99
  // The last clip is out, leaving two, and 0.99 draws the later one.
  expect(react(30_000, { victory: 0 })).toBe('cheer-with-both-hands-up')
  // The prop rules out the clip that needs free hands.
  expect(react(60_000, null, { hasProp: true })).toBe('victory-fist-pump')
  expect(react(90_000, null, { wholeOk: () => false })).toBeNull()
})

it('lets an event take the place of a mood, and wait for a promise', () => {
  her.queueEvent('done', 0)
  replies('I will wave.', 0)
  expect(her.takeEvent(0).play).toBeNull()
  due(0)
  her.takeEvent(1000)
  // The promise played at 0 holds the event back until it expires.
  expect(her.takeEvent(12_001).dropped).toMatchObject([{ kind: 'done', source: 'event', why: 'spacing' }])

  replies('Congratulations!', 30_000)
  her.queueEvent('failed', 30_000, 2)
  expect(her.takeEvent(30_000)).toMatchObject({
    play: { kind: 'failed', n: 2 },
    dropped: [{ kind: 'celebration', source: 'mood', why: 'spacing' }],
  })
  expect(due(30_000)).toBeNull()
})
