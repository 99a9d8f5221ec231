import { beforeEach, expect, it, vi } from 'vitest'
import { textWeight } from '../companion/instinct-protocol'
import { Ahead } from './ahead'
import type { BodyPlan } from './body-plan'
import type { HeardDecision } from './body-rulo'

/**
 * 0.9 clears the 0.85 that unfinished words need; the 0.84 used further down just misses it.
 */
const LOOK = { wants: 'look', probability: 0.9, style: 'winter' } as HeardDecision

let made: { readonly prompt: string; dropped: boolean }[]
/** Answers the question that was put last. */
let answer: (decision: HeardDecision | null) => void
let asked: string[]
let ahead: Ahead

beforeEach(() => {
  vi.useFakeTimers()
  made = []
  asked = []
  ahead = new Ahead({
    ask(text) {
      asked.push(text)
      return new Promise((resolve) => {
        answer = resolve
      })
    },
    make({ prompt = '' }) {
      const job = { prompt, dropped: false }
      made.push(job)
      const drop = () => {
        job.dropped = true
      }
      return { ready: Promise.resolve(null), drop, commit: async () => true }
    },
    weight: textWeight,
    later: (run, ms) => setTimeout(run, ms),
    cancel: (timer) => clearTimeout(timer as number),
  })
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.useRealTimers()
})

const say = (...partials: string[]) => {
  // Not awaited: an explicit look from the rules is started before the first await, so its job is
  // in the list at once.
  for (const words of partials) void ahead.partial('t1', words)
}
const prompts = () => made.map(({ prompt, dropped }) => (dropped ? `-${prompt}` : prompt))
const plan = (prompt: string): BodyPlan => ({ kind: 'look', prompt })

it('makes the newest wish, and gives it up for another one', () => {
  say('wear', 'wear a red', 'wear a red', 'wear a red dress')
  expect(prompts()).toEqual(['-wear a red', 'wear a red dress'])
  // The first two of these are jobs three and four, which use up the turn's starts; the coat makes
  // nothing.
  say(
    'wear a red dress and boots',
    'wear a red dress and boots now or a hat',
    'wear a red dress and boots or a coat',
  )
  expect(made).toHaveLength(4)
  void ahead.partial('t2', 'hello')
  expect(prompts().every((prompt) => prompt.startsWith('-'))).toBe(true)
})

it('hands over what the final words confirm, once, and drops everything else', () => {
  say('wear a red dress')
  // Another turn's id gives null and leaves the job alone, so the next line can still claim it.
  expect(ahead.settle('t2', plan('wear a red dress'))).toBeNull()
  expect(ahead.settle('t1', plan('um, wear a red dress!'))).not.toBeNull()
  expect(ahead.settle('t1', plan('wear a red dress'))).toBeNull()
  void ahead.partial('t2', 'wear a blue dress')
  expect(ahead.settle('t2', { kind: 'show' })).toBeNull()
  expect(prompts()).toEqual(['wear a red dress', '-wear a blue dress'])
})

it('is one question behind the speaker at most, and remembers the answers', async () => {
  say('红裙', 'it is freezing', 'it is freezing out', 'it is freezing out there')
  expect(asked).toEqual(['it is freezing'])
  const underWay = ahead.known('t1', 'It is freezing!')
  expect(underWay).toBeInstanceOf(Promise)
  answer(LOOK)
  expect(await underWay).toBe(LOOK)
  // The middle words are skipped: once the first answer is in, only the newest text is asked
  // about.
  await vi.waitFor(() => expect(asked).toEqual(['it is freezing', 'it is freezing out there']))
  answer({ ...LOOK, probability: 0.84 })
  await vi.waitFor(() =>
    expect(ahead.known('t1', 'um, it is freezing out there')).toMatchObject({ probability: 0.84 }),
  )
  expect(ahead.known('t1', 'something else')).toBeUndefined()
  expect(made).toHaveLength(0)
})

it('starts nothing when an answer comes after the final words', async () => {
  say('it is freezing out there')
  ahead.settle('t1', null)
  // Sure enough for a job, but the turn is marked as settled by now, and `start` refuses it.
  answer(LOOK)
  await vi.runAllTimersAsync()
  expect(made).toHaveLength(0)
})

it('makes a pose from words once they stand still', () => {
  say('strike a pose like')
  vi.advanceTimersByTime(300)
  // New words at 300 ms restart the 350 ms wait: at 600 ms they are 300 ms old, at 700 ms 400.
  say('strike a pose like a flamingo')
  vi.advanceTimersByTime(300)
  expect(made).toHaveLength(0)
  vi.advanceTimersByTime(100)
  expect(prompts()).toEqual(['strike a pose like a flamingo'])
})
