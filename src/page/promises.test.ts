/*
 * Checks that what she promises, or a clip the agent sends, adds nothing to a wish the body route
 * has already answered. Each test speaks a line to a fake page with a real exchange, lets the
 * timers run out so that the route has settled, then asks `keepPromise` or the host.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { agentHost } from './agent-host'
import { Exchange } from './exchange'
import type { Page } from './page'
import { keepPromise } from './promises'

const CLIPS = ['happy-jump-female', 'formal-bow', 'shrug', 'run']

let page: Page
let played: string[]
beforeEach(() => {
  vi.useFakeTimers()
  const { route, stylist } = herBody()
  played = []
  const motion = { clips: new Map(CLIPS.map((id) => [id, { id }])), active: null as object | null }
  // Leaves the clip active and gives true, since `push` returns the new length.
  const playClip = (id: string) => {
    motion.active = { id }
    return played.push(id) > 0
  }
  page = {
    avatar: { motion },
    studios: { route, stylist, releasePoseControl() {} },
    call: { exchange: new Exchange(), errands: { begin: () => null, answer: () => null } },
    moods: { playClip },
  } as unknown as Page
  // Vitest runs a function returned from `beforeEach` as the cleanup after each test.
  return () => vi.useRealTimers()
})

async function hears(text: string): Promise<void> {
  // Exchange and route must share the id: `isAnswered` looks up the route's result by the id of
  // the piece.
  page.call.exchange.hear({ id: 'r1', text }, 0)
  page.studios.route!.heard({ id: 'r1', text })
  await vi.runAllTimersAsync()
}

it.each([
  ['do a star jump', []],
  ['do the shrug pose while you jump', ['happy-jump-female']],
])('adds to a pose only what she promises besides: %s', async (line, clips) => {
  await hears(line)
  keepPromise(page, 'motion:happy-jump-female', 'action:clip:happy-jump-female', false)
  expect(played).toEqual(clips)
})

it('runs where she stands', async () => {
  await hears('show my son how you run')
  // "run" is among the clips, so `onTheSpot` turns the walk into `motion:run` and `keepWalk` is
  // never reached.
  expect(keepPromise(page, 'walk:run-around', 'action:run-around', false)).toBe(true)
  expect(played).toEqual(['run'])
})

it.each([
  ['do the bow pose', 'formal-bow', [true, false]],
  ['show me your shrug pose', 'shrug', [true, false]],
  ['do the shrug pose while you jump', 'happy-jump-female', [false, false]],
  ['take a bow', 'formal-bow', [false, false]],
  ['show me something for a birthday party', 'shrug', [true, false]],
])(
  'takes the agent’s clip for the pose of the same words, and plays it when it comes again: %s',
  async (line, clip, done) => {
    await hears(line)
    const host = agentHost(page)
    // Asked twice because the answer may change: [true, false] means the pose stands for the clip
    // once, and the next time it plays.
    expect([host.isBegun!(clip), host.isBegun!(clip)]).toEqual(done)
  },
)
