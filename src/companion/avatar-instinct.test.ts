import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { CHANNEL_ALIASES, type FaceChannels } from '../renderer/face/face-channels'
import { AvatarInstinct, type InstinctRig } from './avatar-instinct'
import type { DecisionRequest, DecisionResult } from './decisions'
import type { ReplyDecision } from './reply-question'

const CLIPS = [
  { id: 'wave', label: 'Wave', reactions: ['greeting'] },
  { id: 'joyful-sway', label: 'Happy dance', category: 'Dance' },
  { id: 'hip-hop-dance', label: 'Hip hop', category: 'Dance' },
]

const DECISION: ReplyDecision = {
  ...{ performs: 0, choice: '', weight: 0, suggestion: null, reaction: null, ranking: null },
  ...{ face: null, calm: false },
}

let rig: InstinctRig
let asked: DecisionRequest[]
/** The decision service. */
let answer: (request: DecisionRequest) => DecisionResult | null | Promise<DecisionResult | null>
let moves: string[]
let told: string[]
let logged: string[]
let her: AvatarInstinct

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  moves = []
  told = []
  logged = []
  answer = () => ({ state: 'ready', decision: null })
  const channels: FaceChannels = new Map(Object.keys(CHANNEL_ALIASES).map((name) => [name, []]))
  const clips = new Map(CLIPS.map((clip) => [clip.id, clip]))
  rig = {
    channels,
    attention: { blinkSoon: () => {} },
    motion: { clips, active: null, pending: null },
    options: null,
  } as unknown as InstinctRig
  her = new AvatarInstinct({
    async decide(request) {
      asked.push(request)
      return answer(request)
    },
    avatar: () => rig,
    perform: (action, { turn }) => moves.push(`${turn} ${action}`),
    visible: () => true,
    clock: {
      now: () => performance.now(),
      later: (run, ms) => Number(setTimeout(run, ms)),
      cancel: (timer) => clearTimeout(timer),
    },
    random: () => 0,
    log: (line) => logged.push(line),
    notify: (line) => told.push(line),
  })
})
afterEach(() => vi.useRealTimers())

/** Lets time pass with ten frames a second. */
async function pass(ms: number, { speaking = false, blocked = false } = {}): Promise<void> {
  for (let left = ms; left > 0; left -= 100) {
    await vi.advanceTimersByTimeAsync(Math.min(100, left))
    her.frame(performance.now(), speaking, blocked)
  }
}

const says = (role: string, id: string, text: string, start = 0, end = start + 500) =>
  her.receive({ id, role, text, start_ms: start, end_ms: end })
const kinds = () => asked.map(({ kind }) => kind)
const showing = () => her.face.showing(performance.now())

async function begin(): Promise<void> {
  void her.start()
  await pass(100)
  asked = []
}

describe('her face', () => {
  it('answers what the user says at once, and the service shows over it', async () => {
    await begin()
    const face = { kind: 'listen', face: 'proud', calm: false, read: 'proud', confidence: 1 } as const
    answer = () => ({ state: 'ready', decision: face })
    says('user', 'u1', 'I have good news: I got the job!')
    expect(showing()).toBe('beam')
    await pass(1300)
    expect(showing()).toBe('proud')
  })

  it('waits for no service that stalls, fails or talks nonsense', async () => {
    await begin()
    for (const reply of [
      () => new Promise<never>(() => {}),
      () => Promise.reject(new Error('no line')),
      () => ({ state: 'ready', decision: { kind: 'listen', face: 'toString' } }) as never,
    ]) {
      answer = reply
      says('user', `u${asked.length}`, 'My dog died yesterday, I miss him')
      expect(showing()).toBe('sad')
      await pass(2000)
      expect(showing()).toBe('sad')
    }
  })

  it('stays hers while she speaks', async () => {
    await begin()
    await pass(100, { speaking: true })
    says('user', 'u1', 'I have good news: I got the job!')
    expect([showing(), kinds()]).toEqual([undefined, []])
  })
})

describe('her reply', () => {
  it('moves her once it is finished, and only once', async () => {
    await begin()
    says('user', 'u1', 'Can you wave?')
    says('assistant', 'a1', 'Sure', 600)
    await pass(800)
    says('assistant', 'a1', 'Sure, I will wave.', 600)
    await pass(1000)
    expect(moves).toEqual([])
    await pass(400)
    expect(moves).toEqual(['u1 motion:wave'])
    says('assistant', 'a1', 'Sure, I will wave.', 600)
    await pass(3000)
    expect(moves).toHaveLength(1)
  })

  it.each([
    ['the service never answers', () => new Promise<never>(() => {}), 'Sure, I will wave! And by the way', 1],
    ['the service can’t tell', () => ({ state: 'ready', decision: null }), 'Sure, I will wave! And by', 1],
    ['but she takes it back', () => null, 'Sure, I will wave! Or no, I cannot', 0],
  ])('keeps a promise while she goes on speaking: %s', async (_, service, line, times) => {
    await begin()
    answer = service
    says('user', 'u1', 'Can you wave?')
    for (let second = 1; second < 8; second++) {
      says('assistant', 'a1', line + ' and on'.repeat(second), 600)
      await pass(500)
      if (second === 2) expect(moves).toHaveLength(times)
    }
    expect(moves).toHaveLength(times)
  })

  it('moves her early when the service is sure, and a veto keeps her still', async () => {
    await begin()
    answer = ({ kind }) => ({
      state: 'ready',
      decision: kind === 'reply' ? { ...DECISION, kind, suggestion: 'clip:hip-hop-dance' } : null,
    })
    says('user', 'u1', 'Surprise me')
    says('assistant', 'a1', 'All right, watch this now', 600)
    await pass(200)
    expect(moves).toEqual(['u1 motion:hip-hop-dance'])

    answer = ({ kind }) => ({
      state: 'ready',
      decision: kind === 'reply' ? { ...DECISION, kind, suggestion: 'veto' } : null,
    })
    says('user', 'u2', 'And then?', 2000)
    says('assistant', 'a2', 'I will wave.', 2600)
    await pass(3000)
    expect(moves).toHaveLength(1)
  })

  it('is forgotten as a move but known as a turn when the user answers sooner', async () => {
    await begin()
    says('user', 'u1', 'Hello')
    says('assistant', 'a1', 'I will wave.', 600)
    await pass(500)
    says('user', 'u2', 'Which of them do you mean?', 1200)
    await pass(3000)
    expect(moves).toEqual([])
    says('assistant', 'a2', 'The one that I told you about', 2000)
    await pass(100)
    expect(asked.at(-1)).toMatchObject({
      kind: 'reply',
      history: [
        { role: 'user', text: 'Hello' },
        { role: 'assistant', text: 'I will wave.' },
      ],
    })
  })

  it('answers words that the transcript brings only after it', async () => {
    await begin()
    says('assistant', 'a1', 'Sure!', 3000)
    await pass(500)
    says('user', 'u1', 'Can you', 1000)
    says('user', 'u1', 'Can you wave?', 1000)
    await pass(2000)
    expect(moves).toEqual(['u1 motion:wave'])
    says('assistant', 'a2', 'I will wave.', 9000)
    await pass(2000)
    says('user', 'u2', 'Please wave', 7000)
    await pass(2000)
    expect(moves).toHaveLength(2)
  })

  it('waves with her first word when she speaks first, whatever she does meanwhile', async () => {
    await begin()
    Object.assign(rig.motion!, { active: { talk: false, rate: 1 } })
    says('assistant', 'a1', 'Hi!')
    await pass(100)
    expect(moves).toEqual(['a1 motion:wave'])
    says('assistant', 'a1', 'Hi! It’s Puppy.')
    await pass(4000)
    expect(moves).toHaveLength(1)
  })

  it('shows its mood as soon as her talking clip is held, and after any other', async () => {
    await begin()
    const play = (clip: object) => Object.assign(rig.motion!, { active: clip })
    play({ talk: true, rate: 1 })
    says('user', 'u1', 'Good morning')
    says('assistant', 'a1', 'Hello there!', 600)
    await pass(3000)
    play({ talk: false, rate: 0 })
    await pass(1000)
    expect(moves).toEqual([])
    play({ talk: true, rate: 0 })
    await pass(100)
    expect(moves).toEqual(['u1 motion:wave'])
  })

  it('gives way to whoever moves her by hand', async () => {
    await begin()
    says('user', 'u1', 'Can you dance?')
    says('assistant', 'a1', 'Yes, of course!', 600)
    await pass(1000)
    her.pause()
    await pass(2000)
    says('user', 'u2', 'And wave?', 4000)
    says('assistant', 'a2', 'I will wave.', 4600)
    await pass(1400)
    expect(moves).toEqual([])
  })

  it('switches her moods off and on, also for the next call', async () => {
    await begin()
    says('assistant', 'a1', "Okay, I'll stop reacting.")
    await pass(1400)
    await begin()
    says('assistant', 'a2', 'Hello there!')
    await pass(1400)
    expect(moves).toEqual([])
    says('user', 'u1', 'Start reacting to chat', 2000)
    says('assistant', 'a3', 'Sure!', 2600)
    await pass(1400)
    await pass(20_000)
    says('user', 'u2', 'Hi again', 60_000)
    says('assistant', 'a4', 'Hello there!', 60_600)
    await pass(1400)
    expect(moves).toEqual(['u2 motion:wave'])
  })
})

it('ignores rows that were over before the latest line of the user', async () => {
  await begin()
  says('user', 'u2', 'Second', 5000)
  says('user', 'u1', 'I have good news: I got the job!', 1000)
  says('assistant', 'a1', 'I will wave.', 3000, 5000)
  await pass(2000)
  expect([showing(), moves]).toEqual([undefined, []])
})

describe('the decision service', () => {
  it('is asked again each turn after a slow start, but not when it is off', async () => {
    answer = () => new Promise<never>(() => {})
    void her.start()
    await pass(5600)
    expect(logged).toEqual(['Rulo presentation unavailable; retrying each turn, local rules meanwhile'])
    says('user', 'u1', 'Tell me about the weather today')
    expect(kinds()).toEqual(['warm', 'listen'])

    answer = () => ({ state: 'off', decision: null })
    await begin()
    says('user', 'u1', 'Tell me about the weather today')
    says('assistant', 'a1', 'It is sunny, and it will stay so', 600)
    await pass(2000)
    expect(kinds()).toEqual([])
  })

  it('has the user reminded of a missing sign-in once', async () => {
    answer = () => ({ state: 'bad-key', decision: null })
    await begin()
    says('user', 'u1', 'Tell me about the weather today')
    await begin()
    expect(told).toHaveLength(1)
  })
})

it('does again what was asked for last', async () => {
  await begin()
  says('user', 'u1', 'Can you wave?')
  says('assistant', 'a1', 'Sure!', 600)
  await pass(1400)
  says('user', 'u2', 'That was lovely', 3000)
  says('assistant', 'a2', 'Thank you!', 3600)
  await pass(1400)
  says('user', 'u3', 'do it again', 6000)
  says('assistant', 'a3', 'Okay!', 6600)
  await pass(1400)
  expect(moves).toEqual(['u1 motion:wave', 'u3 motion:wave'])
})

it('plays another dance when asked for another one', async () => {
  await begin()
  says('user', 'u1', 'Dance for me')
  says('assistant', 'a1', 'Sure!', 600)
  await pass(1400)
  says('user', 'u2', 'Another one', 4000)
  says('assistant', 'a2', 'Here comes a different one!', 4600)
  await pass(1400)
  expect(moves).toEqual(['u1 motion:joyful-sway', 'u2 motion:hip-hop-dance'])
})
