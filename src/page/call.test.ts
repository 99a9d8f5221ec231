/*
 * Runs a real `Page` against recorders, to check what captions, hand-offs, motions, talking frames
 * and the body tool set off. Recorder calls and messages to the app land in one log, `heard`, so a
 * test can check order across collaborators. The answers in `reaction`, `result` and `rows` are
 * read when the page asks, so a test may set them after the page is built. Nothing settles by
 * itself: tests call `segments.final` and move the fake clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { BodyPlan } from '../body/body-plan'
import type { BodyResult, BodyRoute } from '../body/body-route'
import type { BodyTurns } from '../body/body-turns'
import { Deeds, type LookDeed } from '../body/deeds'
import type { Stylist } from '../body/stylist'
import type { AvatarInstinct } from '../companion/avatar-instinct'
import type { CompanionController } from '../companion/avatar3d-companion'
import { RecentTurns } from '../companion/recent-turns'
import type { Avatar3D } from '../renderer/avatar3d'
import type { StageView } from '../stage/view'
import type { AvatarTalk } from '../talk/avatar-talk'
import type { HerSpeech } from '../talk/words/her-speech'
import type { TalkFeed } from '../talk/words/talk-feed'
import type { SegmentCallbacks, SegmentedRow, TranscriptSegments } from '../talk/words/transcript-segments'
import { bodyCommand } from './body-command'
import { handOff } from './hand-off'
import { Page } from './page'

/**
 * One entry of the log: "who.method" or the type of a posted message, then the arguments or the
 * message.
 */
type Heard = [who: string, ...what: unknown[]]

let heard: Heard[]
let page: Page
let segments: SegmentCallbacks
let rows: Map<string, Partial<SegmentedRow>>
/** What a motion's words come to on her. */
let reaction: string | null
/** What the body route makes of a turn. */
let result: BodyResult | null

/** Writes down every call, and answers from a table. */
function recorder<T extends object>(who: string, answers: Partial<T> = {}): T {
  // Names found in `answers` are given back as they are and leave no trace in the log. Any other
  // name becomes a method that logs its arguments and resolves to undefined.
  const get = (_: object, name: string) =>
    name in answers
      ? answers[name as keyof T]
      : (...what: unknown[]) => {
          heard.push([`${who}.${name}`, ...what])
          return Promise.resolve()
        }
  return new Proxy({}, { get }) as T
}

beforeEach(() => {
  vi.useFakeTimers()
  heard = []
  rows = new Map()
  result = null
  const postMessage = (message: { type: string }) => heard.push([message.type, message])
  vi.stubGlobal('webkit', { messageHandlers: { puppy: { postMessage } } })
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  // The callback is never run, so no frame is drawn on its own; frame tests call `talkFrame.run`
  // with their own times.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const address = { slug: 'puppy', look: null, quality: 'minimal', hz: 0, countFrames: false } as const
  page = new Page(address, {
    instinct: () =>
      recorder<AvatarInstinct>('instinct', {
        lastPerformed: () => null,
        actionFor: () => reaction,
        companion: recorder<CompanionController>('companion', { performedTurns: new RecentTurns() }),
      }),
    herSpeech: () => recorder<HerSpeech>('speech'),
    talkFeed: () => recorder<TalkFeed>('feed'),
    // Keeps the callbacks that `Call` hands over, so that a test can settle the user's words by
    // hand.
    segments(callbacks) {
      segments = callbacks
      // Each row is its own segment here, which is why segment ids in these tests look like row
      // ids, such as "1:r1".
      const currentSegmentFor = (row: string) => row
      return recorder<TranscriptSegments>('segments', { rows: rows as never, currentSegmentFor })
    },
  })
  page.avatar = { talkLayer: recorder('talk'), motion: null } as unknown as Avatar3D
  page.view = recorder<StageView>('view', { changed: () => false, zoomed: () => false })
  // The deeds are real, since the reading of "go back" depends on the latest one noted.
  page.studios.stylist = { deeds: new Deeds(), isDressedForIt: () => false } as Stylist
  page.studios.route = recorder<BodyRoute>('route', {
    turns: { kind: () => null, claim: () => true, about: () => false } as unknown as BodyTurns,
    handOff: async () => result,
    resultFor: () => result,
    named: (line) => line,
    // Words with "sit" are planned as a pose and all others as a restyle, which gives the body
    // tool one plan to keep and one to override.
    plan: async (words) => ({ kind: words.includes('sit') ? 'pose' : 'restyle' }),
  })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A row of the user or, with words added, of hers. */
function says(role: string, id: string, text: string, start = 0, more = {}): void {
  // `more` is spread last, so it can replace `start_ms` as well as add the delta fields; `end_ms`
  // still follows from `start`.
  page.call.transcript({ id, role, text, start_ms: start, end_ms: start + 500, ...more })
}

const calls = (...names: string[]) => heard.filter(([who]) => names.includes(who))
const stepsBack = () => calls('view.reset').length

describe('a call', () => {
  // The second start returns early. Counting a new call would turn the row into "2:r1", and its
  // request could be carried out again.
  it('stays the same call when the app tells of it again', () => {
    page.call.start()
    says('user', 'r1', 'wave')
    page.call.start()
    says('user', 'r1', 'wave')
    expect(calls('instinct.start', 'segments.update')).toEqual([
      ['instinct.start'],
      ['segments.update', '1:r1', 'wave'],
      ['segments.update', '1:r1', 'wave'],
    ])
  })

  it('brings each caption to everyone who reads it, and begins the next call afresh', () => {
    says('user', 'r1', 'before the call')
    expect(heard).toEqual([])

    page.call.start()
    says('user', 'r1', 'how are')
    says('user', 'r1', 'how are you')
    says('assistant', 'a1', 'Fine', 900, { delta: 'Fine', delta_start_ms: 900, delta_end_ms: 1200 })
    says('assistant', 'a1', 'Fine, thank')
    says('assistant', 'a1', 'Fine, thanks')
    says('assistant', 'a1', 'Good, thanks')
    says('system', 's1', 'nothing of hers')
    // The system row reaches the instinct but is neither side's line, and each side keeps only its
    // latest text.
    expect(page.call.lines()).toEqual(['User: how are you', 'Her: Good, thanks'])
    page.call.end()
    says('user', 'r2', 'after the call')
    page.call.start()
    says('assistant', 'a1', 'Hello')
    says('user', 'r1', 'how are you')

    const who = heard.map(([name]) => name)
    expect(who.slice(0, 6)).toEqual([
      'instinct.start',
      'talk.preload',
      'instinct.receive',
      'segments.update',
      'instinct.receive',
      'segments.update',
    ])
    // The feed's key is the turn and its rewrites. "Fine, thanks" goes on from "Fine, thank" and
    // stays 1:0, while "Good, thanks" starts differently and makes 1:1. The next call resets the
    // rewrites but not the turn, so "Hello" is 1:0 again; the user's same row id becomes "2:r1".
    expect(calls('speech.heard', 'feed.text', 'segments.update', 'segments.reset', 'speech.reset')).toEqual([
      ['segments.update', '1:r1', 'how are'],
      ['segments.update', '1:r1', 'how are you'],
      ['speech.heard', '1', 'Fine', 900, 1200],
      ['feed.text', '1:0', 'Fine, thank'],
      ['feed.text', '1:0', 'Fine, thanks'],
      ['feed.text', '1:1', 'Good, thanks'],
      ['speech.reset'],
      ['segments.reset'],
      ['feed.text', '1:0', 'Hello'],
      ['segments.update', '2:r1', 'how are you'],
    ])
  })

  it('has her hands follow an endless reply only so far', () => {
    page.call.start()
    // 100,000 characters, far past the 15,000 that her gestures follow. The first row is cut to
    // that length; the delta of the second lies wholly beyond it, so an empty string is passed on.
    const words = 'on and on '.repeat(10_000)
    says('assistant', 'a1', words)
    says('assistant', 'a2', `${words}and on`, 900, { delta: 'and on' })
    const said = calls('feed.text', 'speech.heard').map((call) => String(call[2]).length)
    expect(said[0]).toBeGreaterThan(5000)
    expect(said[0]).toBeLessThan(20_000)
    expect(said[1]).toBe(0)
  })

  it('counts a reply as a later turn, but no greeting: she keeps the pose that she was given before the call', () => {
    for (const id of ['r1', 'r2']) {
      const before = page.call.saidTurn
      page.call.start()
      says('assistant', 'a1', 'Hi!')
      // A greeting comes before any new row of the user, so the turn stays at 0 in the first call
      // and at 1 in the second. Her answer after the user's row then raises it to 1 and 2.
      expect(page.call.saidTurn).toBe(before)
      says('user', id, 'how are you')
      says('assistant', 'a2', 'Fine')
      expect(page.call.saidTurn).toBeGreaterThan(before)
      page.call.end()
    }
  })

  it('steps her back once for a row that stopped growing, whoever else reads it', () => {
    page.call.start()
    says('user', 'r1', 'step')
    vi.advanceTimersByTime(1000)
    says('user', 'r1', 'step back')
    // The wait of 1200 ms starts again when the row grows, so the first "step" at 0 ms doesn't
    // count towards it.
    vi.advanceTimersByTime(1199)
    expect(stepsBack()).toBe(0)
    vi.advanceTimersByTime(1)
    expect(stepsBack()).toBe(1)
    // The same words now settle as a segment. The walk is already marked as done for this id, so
    // she neither steps again nor passes the words to the body route.
    segments.final({ id: '1:r1', text: 'step back', continues: false })
    expect(stepsBack()).toBe(1)
    expect(calls('route.heard')).toEqual([])

    page.call.end()
    page.call.start()
    says('user', 'r1', 'step back')
    says('assistant', 'a1', 'Sure')
    // No time has passed: her reply shows that the user's row is finished, so the step is taken
    // without the wait.
    expect(stepsBack()).toBe(2)
    says('user', 'r2', 'step back')
    page.call.end()
    // The row of the ended call was still waiting, and running its timer out must not move her.
    vi.runAllTimers()
    expect(stepsBack()).toBe(2)
  })

  // The first row ends at 500 ms, so the pause is the gap before "step back". A refusal holds at
  // 2400 ms but no longer at 2600, nor when the start is unknown; "well" refuses nothing.
  it.each([
    ["please don't", 2400, 0],
    ["please don't", 2600, 1],
    ["please don't", undefined, 1],
    ['well', 2400, 1],
  ])('reads "step back" after "%s" and %s ms', (before, pause, steps) => {
    page.call.start()
    says('user', 'r1', before)
    // Gives 2900 for a pause of 2400. An undefined pause stays undefined and replaces the default
    // start of 0.
    says('user', 'r2', 'step back', 0, { start_ms: pause && 500 + pause })
    vi.runAllTimers()
    expect(stepsBack()).toBe(steps)
  })

  it('lets what she did last say what "go back" means', () => {
    page.call.start()
    // Returns the count of all steps so far, not of this line alone. Each line needs an id of its
    // own, because a walk already done for an id is not repeated.
    const goBack = (id: string, text = 'go back') => {
      segments.final({ id, text, continues: false })
      return stepsBack()
    }
    const { deeds } = page.studios.stylist!
    const showing = { shows: () => true, undo: () => true }
    deeds.note({ kind: 'look', ...showing } as unknown as LookDeed)
    expect(goBack('1:r1')).toBe(0)
    expect(calls('route.heard')).toHaveLength(1)
    deeds.note({ kind: 'walk', ...showing })
    expect(goBack('1:r2')).toBe(1)
    // Her page would put her last look back on for a "go back" among other words.
    goBack('1:r3', 'go back a bit and dance')
    expect(calls('route.heard').at(-1)?.[1]).toMatchObject({ text: 'step back a bit and dance' })
  })
})

describe('a turn that the voice model hands off', () => {
  const answer = (control: string, text: string, cancelled = false) => ({
    handled: true,
    cancelled,
    control,
    text,
  })

  it('walks her once, and says so', async () => {
    page.call.start()
    expect(await handOff(page, 'come closer', 'r1')).toEqual(
      answer('motion-control', 'She is coming closer now'),
    )
    // "#2" marks a later piece of row r1, so this is the same request again: she says that she is
    // on her way and isn't walked a second time.
    expect(await handOff(page, 'come closer', 'r1#2')).toEqual(
      answer('motion-control', 'She is already coming closer'),
    )
    expect(await handOff(page, 'walk around', 'r2')).toEqual(
      answer('motion-control', 'Not done: on iPhone she can come closer, step back or stay where she is'),
    )
    expect(calls('view.closeup')).toHaveLength(1)
    // The same words settle as a caption: she must not walk back for them.
    segments.final({ id: '1:r1', text: 'come closer', continues: false })
    expect(stepsBack()).toBe(0)
  })

  it('stays when the line before asked her not to', async () => {
    page.call.start()
    segments.final({ id: '1:r1', text: "please don't", continues: false })
    // Marks the row as going on from the line before, so that "please don't" still applies to it.
    rows.set('1:r2', { continues: true })
    const { text } = (await handOff(page, 'step back', 'r2'))!
    expect(text).toBe('Nothing done: the user asked her not to be stepping back; she stays as she is')
    expect(stepsBack()).toBe(0)
  })

  it('gives the result of her body, or leaves the turn to the app', async () => {
    // A null result means that the body has no part in this turn, and the null leaves it to the
    // app.
    expect(await handOff(page, 'what time is it', 'r1')).toBeNull()
    result = { handled: true, kind: 'act', ok: true, text: 'Done: she is shy.' }
    expect(await handOff(page, 'be shy', 'r2')).toEqual(answer('pose-control', 'Done: she is shy.'))
    // A cancelled result still counts as handled: the app gets empty text instead of null. Without
    // a kind it is reported under `look-control`.
    result = { handled: true, cancelled: true }
    expect(await handOff(page, 'wear red', 'r3')).toEqual(answer('look-control', '', true))
    page.studios.route = null
    expect(await handOff(page, 'wear red', 'r4')).toBeNull()
  })
})

describe('a motion that the voice model hands off', () => {
  const dance = { id: 'joyful-sway', label: 'Happy dance' }
  const motion = { clips: new Map([[dance.id, dance]]), active: null as object | null, pending: null }

  beforeEach(() => {
    // `motion` is shared by the tests of this block, so the clip that an earlier one started has
    // to be cleared.
    motion.active = null
    page.visible = true
    Object.assign(page.avatar!, { motion })
    page.moods.playClip = (id) => {
      motion.active = { id }
      return true
    }
    // No call is started here, so row ids carry the prefix 0. A row "pose" then counts as already
    // taken by a pose.
    page.studios.route!.turns.kind = (turn) => (turn === '0:pose' ? 'pose' : null)
  })

  // The last case finds its turn taken, so the motion isn't played, and with `result` null the
  // hand-off answers null.
  it.each([
    ['r1', 'motion:joyful-sway', 'She is dancing now: Happy dance'],
    ['r1', null, 'Not done: she has no motion like that'],
    ['r1', 'motion:gone', 'Not done: Motion is not installed'],
    ['pose', 'motion:joyful-sway', undefined],
  ])('plays it for the row "%s" when it comes to %s', async (row, action, text) => {
    reaction = action
    expect((await handOff(page, 'can you dance', row))?.text).toBe(text)
  })

  // She is seated in both cases. Only the line that asks her to get up chooses a standing pose;
  // the plain "dance" plays its clip and leaves her pose choice alone.
  it.each([
    ['stand up and dance', ['Ps007.stand']],
    ['dance', []],
  ])('leaves her seat for good only when she is asked to get up: %s', async (line, stances) => {
    reaction = 'motion:joyful-sway'
    const chosen: unknown[] = []
    const footing = { sits: () => true }
    const options = { footing, stance: () => [], current: [], drawn: [], data: { name: 'Sarah' } }
    Object.assign(page.avatar!, { options })
    page.studios.choose = (_, pose) => chosen.push(pose) > 0
    await handOff(page, line, 'r1')
    expect(chosen).toEqual(stances)
  })

  it('tells turns apart that come without a row', async () => {
    const claimed = new Map<string, string>()
    const { turns } = page.studios.route!
    turns.kind = (turn) => claimed.get(turn) ?? null
    // `set` returns the map, so a claim succeeds every time and is remembered under its turn. If
    // two hand-offs without a row shared an id, the second would find its turn already claimed.
    turns.claim = (turn, kind) => claimed.set(turn, kind).has(turn)
    reaction = 'motion:joyful-sway'
    await handOff(page, 'can you dance', '')
    expect((await handOff(page, 'please dance', ''))?.text).toBe('She is dancing now: Happy dance')
  })
})

describe('a frame of a conversation', () => {
  const CALM = { smile: 0, sad: 0, surprise: 0, anger: 0 }

  // A pose that was made is released, an automatic one is cleared, and with none to leave the
  // director isn't touched.
  it.each([
    ['made', ['director.release']],
    ['automatic', ['director.clear']],
    [null, []],
  ])('lets go of the pose that talking replaces (%s)', (leave, done) => {
    const talk = recorder<AvatarTalk>('talk', { prefetched: true, poseToLeave: () => leave as 'made' })
    Object.assign(page.avatar!, { talkLayer: talk, poseDirector: recorder('director') })
    page.talkFrame.run(1000, true, { ...CALM, smile: 0.7 })
    expect(heard.map(([who]) => who).filter((who) => who.startsWith('director'))).toEqual(done)
    expect(calls('talk.voice', 'talk.setTone')).toEqual([
      ['talk.voice', 1, false],
      ['talk.setTone', 'excited'],
    ])
  })

  it('fetches her talking clips once she has been silent for a while', () => {
    const talk = recorder<AvatarTalk>('talk', { prefetched: false, poseToLeave: () => null })
    Object.assign(page.avatar!, { talkLayer: talk })
    // Silence of exactly 4000 ms is not yet enough; the frame at 4001 fetches the clips.
    for (const now of [0, 4000]) page.talkFrame.run(now, false, CALM)
    expect(calls('talk.prefetch')).toHaveLength(0)
    page.talkFrame.run(4001, false, CALM)
    expect(calls('talk.prefetch')).toHaveLength(1)
  })
})

describe("the agent's body tool", () => {
  const planRun = () => calls('route.run').at(-1)![1] as BodyPlan

  // The planner's restyle is run as it stands. It takes "sit" for a pose, but the action asked for
  // a look, so the words become the prompt of a look plan. A photo needs no words.
  it.each([
    ['look', 'something red', { kind: 'restyle' }],
    ['look', 'sit', { kind: 'look', source: 'agent', explicit: true, prompt: 'sit' }],
    ['photo', '', { kind: 'photo', source: 'agent', explicit: true }],
  ])('runs %s "%s" as its own kind of plan', async (action, prompt, plan) => {
    await bodyCommand(page, action, prompt)
    expect(planRun()).toEqual(plan)
  })

  it('tells what came of it', async () => {
    // The recorded `run` resolves to undefined, and a run without a result is told as her being
    // busy.
    expect(await bodyCommand(page, 'photo', '')).toEqual({
      ok: false,
      kind: 'photo',
      control: 'photo',
      text: 'Not done: she is busy with another request.',
    })
    // Every plain object inherits `toString`, so the name must not pass for a known action.
    await expect(bodyCommand(page, 'toString', '')).rejects.toThrow('Unknown avatar body action')
    page.studios.route = null
    await expect(bodyCommand(page, 'photo', '')).rejects.toThrow('The Avatar is not ready.')
  })
})
