/*
 * Runs agent commands against a stub host under fake timers, to pin down how motions queue, stop,
 * fail and start anew. The stub plays the page's part: it sets the active motion after a delay and
 * marks it as finished later, which the queue polls for. Time moves only when a test advances it,
 * so the order of answers and of played motions is exact.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { MotionAction } from '../motion/avatar3d-motion'
import { type AgentHost, type AvatarCommand, createMotionQueue, runAvatarCommand } from './agent-command'
import type { MenuCatalogue } from './menus'
import type { Player } from './moods'

/**
 * Writable here, because the stub sets what the queue only reads.
 */
let motion: Player & { -readonly [K in 'active' | 'lastFinished']: MotionAction | null }
let host: AgentHost
let played: string[]

/** Motions start after 200 ms and last 2 s. */
beforeEach(() => {
  // Comes before the queue is made, so that the Date.now handed to it is the fake clock's.
  vi.useFakeTimers()
  played = []
  const sleep = (ms: number) => new Promise<void>((done) => setTimeout(done, ms))
  motion = { active: null, lastFinished: null } as typeof motion
  const entries = ['wave', 'dance', 'nod', 'jump', 'spin', 'bow'].map((id) => ({
    id,
    label: id,
    category: '',
  }))
  host = {
    ready: true,
    catalogue: () => ({ clips: entries, poses: [], expressions: [] }) as unknown as MenuCatalogue,
    motion,
    queue: createMotionQueue({ now: Date.now, sleep }),
    async action(action) {
      if (action === 'stay') {
        motion.active = null
        return
      }
      await sleep(200)
      // Fails before anything becomes active, as a motion that never starts.
      if (action === 'motion:bow') throw new Error('Motion was cancelled')
      played.push(action)
      // 61 frames span 60 steps, which at 30 a second last 2000 ms, the same as the timer below.
      const clip = { frames: Array(61).fill(null), fps: 30 } as unknown as MotionAction['clip']
      const started = { id: action.split(':')[1], clip, rate: 1 } as MotionAction
      motion.active = started
      setTimeout(() => {
        // A stop or a newer motion has taken its place, so this one must not count as played to
        // its end.
        if (motion.active !== started) return
        motion.active = null
        motion.lastFinished = started
      }, 2000)
    },
    body: null,
    move: async () => {
      throw new Error('On iPhone she stays in her view')
    },
    walk: (way) => way === 'back',
  }
  return () => vi.useRealTimers()
})

/**
 * The command key sends a motion through the queue. A refusal becomes its message, so it can be
 * compared like any answer.
 */
const ask = (id: string, more: AvatarCommand = {}) =>
  runAvatarCommand({ action: 'motion', id, commandKey: 'k', ...more }, host).catch(
    (error: Error) => error.message,
  )

/**
 * Asks 10 ms apart without waiting for answers, well within the queue's 1500 ms. The returned
 * array goes on filling as time advances, in the order the answers settle.
 */
async function burst(...ids: string[]) {
  const answers: unknown[] = []
  for (const id of ids) {
    ask(id).then((answer) => answers.push(answer))
    await vi.advanceTimersByTimeAsync(10)
  }
  return answers
}

describe('motions asked in a burst', () => {
  it('plays five one after another and refuses the sixth', async () => {
    const answers = await burst('wave', 'dance', 'nod', 'jump', 'spin', 'wave')
    await vi.advanceTimersByTimeAsync(20_000)
    // The first motion answers last, since it waits 200 ms for its start, while queued ones and
    // the refusal answer at once. Four may wait behind it, so the sixth request is one too many.
    expect(answers).toEqual([
      { queued: true, action: 'motion', id: 'dance', after: 'wave' },
      { queued: true, action: 'motion', id: 'nod', after: 'dance' },
      { queued: true, action: 'motion', id: 'jump', after: 'nod' },
      { queued: true, action: 'motion', id: 'spin', after: 'jump' },
      'Too many motions at once; ask for fewer',
      { started: true, action: 'motion', id: 'wave' },
    ])
    expect(played).toEqual(['motion:wave', 'motion:dance', 'motion:nod', 'motion:jump', 'motion:spin'])
  })

  it('plays nothing more after a stop', async () => {
    await burst('wave', 'dance', 'nod')
    // The first motion is playing by now and two wait behind it.
    await vi.advanceTimersByTimeAsync(1000)
    expect(await runAvatarCommand({ action: 'stop' }, host)).toEqual({ stopped: true })
    await vi.advanceTimersByTimeAsync(20_000)
    expect(played).toEqual(['motion:wave'])
  })

  it('starts anew after a motion that failed, and after a pause', async () => {
    expect(await burst('bow')).toEqual([])
    // The failure at 200 ms has broken the chain, so the next motion starts at once although the
    // burst time hasn't passed.
    await vi.advanceTimersByTimeAsync(300)
    const answers = await burst('wave')
    // 1610 ms after the request the first motion still plays, but the burst time is over, so the
    // next one doesn't wait for it.
    await vi.advanceTimersByTimeAsync(1600)
    ask('dance').then((answer) => answers.push(answer))
    await vi.advanceTimersByTimeAsync(300)
    expect(answers).toEqual([
      { started: true, action: 'motion', id: 'wave' },
      { started: true, action: 'motion', id: 'dance' },
    ])
  })
})

// Names that each plain object inherits, such as "constructor", must be refused like unknown ones.
// The stub walks only "back", so "walk-around" passes the word check and is refused by the host.
it.each<[AvatarCommand, string | object]>([
  [{ action: 'motion', id: 'constructor' }, 'Unknown or uninstalled Avatar action; read avatar_state first'],
  [{ action: 'look', prompt: 'pink' }, 'Unsupported Avatar action'],
  [{ action: 'toString' }, 'Unsupported Avatar action'],
  [{ action: 'move', position: 'up' }, 'Unknown screen position'],
  [{ action: 'move', position: 'left' }, 'On iPhone she stays in her view'],
  [{ action: 'walk', walk: 'away' }, 'Unknown walk'],
  [{ action: 'walk', walk: 'walk-around' }, 'The Avatar cannot walk right now'],
  [
    { action: 'walk', walk: 'back' },
    { started: true, action: 'walk', walk: 'back' },
  ],
])('answers %o with %o', async (command, answer) => {
  expect(await runAvatarCommand(command, host).catch((error: Error) => error.message)).toEqual(answer)
})

it('lets a looping motion pass the queue', async () => {
  const answer = ask('dance', { loop: true })
  await vi.advanceTimersByTimeAsync(300)
  expect(await answer).toEqual({ started: true, action: 'motion', id: 'dance' })
  expect(played).toEqual(['loop:dance'])
})
