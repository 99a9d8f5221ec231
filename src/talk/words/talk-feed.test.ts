/*
 * Checks when and how her hand counts and gestures while words arrive. Each test moves a clock by
 * hand, delivers words through HerSpeech or whole texts straight to TalkFeed, and reads the
 * outcome from a queue that a stub of the talk layer fills. The feed works in seconds, HerSpeech
 * in milliseconds. Queue, recorded questions and canned answer are shared with the helpers and
 * renewed before each test. Answers of the decision service come asynchronously, so they take
 * effect only once a test awaits.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { DecisionRequest, DecisionResult } from '../../companion/decisions'
import type { AvatarTalk } from '../avatar-talk'
import type { GestureEntry, QueuedGesture } from '../gestures/gesture-entry'
import { COUNT, endOf } from '../gestures/gesture-queue'
import { HerSpeech } from './her-speech'
import { TalkFeed } from './talk-feed'

type GestureRequest = Extract<DecisionRequest, { kind: 'gestures' }>

let now = 0
let feed: TalkFeed
let speech: HerSpeech
/** Gestures as they are queued, and what was asked of the decision service. */
let queue: QueuedGesture[]
let asked: GestureRequest[]
let answer: (
  request: GestureRequest,
) => { gestures: (string | null)[]; items?: (number | null)[]; motions?: string[] } | null
let choices: string[]
let rankings: (readonly string[])[]

beforeEach(() => {
  now = 100
  queue = []
  asked = []
  answer = () => null
  choices = []
  rankings = []
  const talk = {
    active: () => true,
    boundary: () => {},
    says: () => {},
    answers: () => {},
    motionChoices: () => choices,
    rankMotions: (ids: readonly string[]) => rankings.push(ids),
    meaning: queue,
    withdraw: (entry: QueuedGesture) => queue.splice(queue.indexOf(entry), 1),
    gestures(entries: readonly GestureEntry[]) {
      // The side comes before the spread, so an entry's own side wins. The same objects go into
      // the queue and back to the feed, which keeps the last count to hold it up later; copies
      // would hide that from the tests.
      const queued = entries.map((entry) => ({ side: 'r' as const, ...entry }))
      queue.push(...queued)
      return queued
    },
  } as unknown as AvatarTalk
  feed = new TalkFeed({
    talk: () => talk,
    rulo: () => true,
    decide: async (request) => {
      asked.push(request as GestureRequest)
      const decision = answer(request as GestureRequest)
      return { state: 'ready', decision: decision && { kind: 'gestures', ...decision } } as DecisionResult
    },
    now: () => now,
    // Below RIGHT, so hand() gives the right hand.
    random: () => 0,
  })
  speech = new HerSpeech({ feed: (...words) => feed.text(...words), now: () => now * 1000 })
})

/** Says a line word by word, so many a second, each delivered as it begins. */
function say(turn: string, line: string, pace = 4): void {
  const words = line.match(/\s*\S+/g) ?? []
  words.forEach((word, i) => {
    speech.heard(turn, word, (1000 * i) / pace, (1000 * (i + 1)) / pace)
    for (let frame = 0; frame < 5; frame++) {
      now += 1 / pace / 5
      feed.tick()
      speech.tick()
    }
  })
  now += 2
  speech.tick()
  feed.tick()
}

/**
 * What her fingers show one after the other while she says a line, "-" for a hand that sinks. Each word arrives so
 * long ahead of its sound; at "…" she falls silent for a moment.
 */
function fingers(line: string, ahead: number): string {
  const from = now + 1
  let at = 0
  const words = (line.match(/\s*\S+/g) ?? []).flatMap((word) => {
    const start = at
    // A word lasts 0.066 s a character, its leading space included: " first" takes about 0.4 s. A
    // pause only moves the time on and is not delivered as a word.
    at += word.includes('…') ? 1.4 : 0.066 * word.length
    return word.includes('…') ? [] : { word, start, end: at }
  })
  // The samples are above LOUD from the first one on, so the clock learns that her voice begins at
  // `from`.
  feed.piece('line', new Float32Array(2400).fill(0.3), 24000, from)
  const shown: string[] = []
  for (const end = from + at + 3; now < end; now += 1 / 60) {
    // With a negative `ahead` a word comes after its sound has begun, at -0.35 a good third of a
    // second late.
    while (words.length > 0 && from + words[0].start - ahead <= now) {
      const { word, start, end } = words.shift()!
      speech.heard('1', word, 1000 * start, 1000 * end)
    }
    speech.tick()
    feed.tick()
    // Where two counts overlap, the later one in the queue wins. A finger shows from COUNT.quick
    // before its apex until the count ends.
    const up = counts().findLast((entry) => entry.apex - COUNT.quick <= now && now <= endOf(entry))
    const number = `${up?.count ?? '-'}`
    // Only changes are noted, and the hand is taken to be down at first, so the result begins with
    // a number and ends with "-" once the hand has sunk.
    if (number !== (shown.at(-1) ?? '-')) shown.push(number)
  }
  return shown.join(' ')
}

const counts = () => queue.filter(({ gesture }) => gesture === 'count')

describe('her live words', () => {
  it('count on her fingers as the numbers are said, without letting the hand drop', () => {
    const from = now
    say('1', 'Here is my plan. First, drink water. Second, sleep early.')
    const [one, two] = counts()
    expect(counts().map(({ count }) => count)).toEqual([1, 2])
    // "First," is the fifth word, "Second," the eighth.
    expect(one.apex - from).toBeCloseTo(1.15, 1)
    // Words start every 0.25 s, so "First," begins at 1.0 s and "Second," at 1.75 s; each apex
    // lies 0.15 s into its word.
    expect(two.apex - from).toBeCloseTo(1.9, 1)
    expect(one.apex + one.hold!).toBeGreaterThanOrEqual(two.apex)
    expect(two.side).toBe(one.side)
    expect(queue[0].gesture).not.toBe('count')
  })

  it.each([0.5, 0.8, 3])('get their gestures with their sound, %s s after they came', (ahead) => {
    const words = [
      'Here ',
      'is ',
      'my ',
      'plan. ',
      'First, ',
      'drink ',
      'water. ',
      'And ',
      'second, ',
      'sleep.',
    ]
    // On the call's clock; she pauses for a second between her sentences.
    const starts = words.map((_, i) => i * 0.3 + (i > 6 ? 1 : 0))
    const sound = now + ahead
    // The first words come just before their sound in any case.
    const arrivals = starts.map((start, i) => sound + start - Math.min(ahead, 0.8 + i))
    feed.piece('reply', new Float32Array(2400).fill(0.3), 24000, sound)
    // The first syllable of a stream is never reported.
    for (const start of starts.slice(1)) feed.clock.voiceAt(sound + start)
    words.forEach((word, i) => {
      now = arrivals[i]
      speech.heard('1', word, 1000 * starts[i], 1000 * starts[i] + 250)
    })
    now += 2
    speech.tick()
    // "First," starts at 1.2 s and "second," at 2.4 s plus the pause of 1 s, so the apexes are due
    // near 1.15 and 3.35 s.
    expect(counts().map(({ apex }) => apex - sound)).toEqual([
      expect.closeTo(starts[4] - 0.05, 1),
      expect.closeTo(starts[8] - 0.05, 1),
    ])
    // "Here is my plan."
    expect(queue[0].t0 - sound).toBeLessThan(0.9)
    expect(queue[0].t0).toBeGreaterThanOrEqual(sound)
  })

  it('do not count what is no list', () => {
    say('1', 'The first time I went there, it was raining.')
    expect(counts()).toEqual([])
  })

  it('get their gestures from the first word of every call', () => {
    say('1', 'First, drink water.')
    expect(counts()).toHaveLength(1)
    speech.reset()
    feed.reset()
    now += 60
    say('1', 'First, sleep early.')
    expect(counts().map(({ count }) => count)).toEqual([1, 1])
  })

  it('go on counting when the user puts a word in', () => {
    speech.heard('1', 'First, water. ', 0, 800)
    speech.heard('2', 'Second, sleep.', 900, 1500)
    expect(counts().map(({ count }) => count)).toEqual([1, 2])
  })

  it('are followed through a reply of any length: a count late in it goes on as one', () => {
    const talk = 'We walked along the river for a while, and it was quiet. '
    say('1', `${talk.repeat(20)}One, two, three, four, five, six, seven, eight, nine, ten.`)
    expect(counts().map(({ count }) => count)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
  })

  it('wait a moment on a number that may go on, and then count it', () => {
    feed.text('1', 'We need two things. One')
    expect(counts().at(-1)?.count).toBe(2)
    // "One" might still become "One day", so it is held back after 0.2 s and counted by 0.35 s;
    // the 2 from "two things" is there at once.
    now += 0.2
    feed.tick()
    expect(counts()).toHaveLength(1)
    now += 0.15
    feed.tick()
    expect(counts().at(-1)?.count).toBe(1)
  })

  // At 3 a second "day" comes a third of a second after "One", close to the 0.35 s by which the
  // test before expects a lone "One" to be counted.
  it.each([3, 4])('read the words after a short clause, and wait for slow ones (%s a second)', (pace) => {
    say('1', 'Maybe we can go together, who knows. Two things matter. One day I will tell you.', pace)
    expect(counts().map(({ count }) => count)).toEqual([2])
  })

  it('keep the hand up while an item is still being said, word by word', () => {
    const talk = 'First, you take a really good pan that is hot enough already.'
    const words = talk.match(/\s*\S+/g)!
    words.forEach((word, i) => {
      speech.heard('1', word, 400 * i, 400 * (i + 1))
      now += 0.4
      const [{ apex, hold, t1 }] = counts()
      // The clock stands at the end of the word just heard, so the hold has to reach past it
      // before the next word arrives.
      if (i > 0) expect(Math.min(t1, apex + hold!)).toBeGreaterThan(now)
    })
  })

  it.each([-0.35, 0, 0.6])('hold each number until the next one, %s s ahead of their sound', (ahead) => {
    const list =
      'There are three things that help. The first is a fixed time, also at the weekend. ' +
      'The second is a dark, cool room. It should really be quiet, too, if you ask me. ' +
      'And third, leave your phone in the kitchen. After that, just leave it alone, my dear friend.'
    expect(fingers(list, ahead)).toBe('3 1 2 3 -')
  })

  it.each([
    'And the fourth one is the nicest, a cup of warm milk.',
    'And the fourth … one is the nicest, a cup of warm milk.',
    'And the last one, two hours before bed, is milk.',
  ])('show no finger for a "one" that counts nothing: %s', (line) => {
    const list = 'There are four things. First, sleep. Second, walk. Third, read a book.'
    // "Fourth" and "last" both give the 4 that follows three items, and neither "one" nor "two
    // hours" brings up another finger.
    expect(fingers(`${list} ${line}`, -0.35)).toBe('4 1 2 3 4 -')
  })

  it('forget a number that the decision service takes back', async () => {
    answer = ({ clauses }) => ({ gestures: [/laughed/.test(clauses[0]) ? 'none' : null] })
    feed.text('1', 'First, drink some water. Then we laughed a lot.')
    // "Then we laughed" is first taken for item 2. Once the answer removes it, "Then go to sleep"
    // becomes 2 instead of 3.
    expect(counts().map(({ count }) => count)).toEqual([1, 2])
    await settled()
    feed.text('1', 'First, drink some water. Then we laughed a lot. Then go to sleep.')
    expect(counts().map(({ count }) => count)).toEqual([1, 2])
  })

  it('take a hint of the decision service only until the hand is there', async () => {
    answer = () => ({ gestures: ['firm'] })
    feed.text('1', 'We should really go there today.')
    // Read before anything is awaited, so the answer can't have arrived yet.
    const [entry] = queue
    expect(entry?.gesture).not.toBe('firm')
    await Promise.resolve().then(settled)
    expect(queue[0].gesture).toBe('firm')

    answer = () => ({ gestures: ['none'] })
    feed.text('2', 'We could also stay at home today.')
    const before = queue.length
    // The clock moves on before the answer is let in, so the "none" comes too late to withdraw the
    // gesture.
    now += 0.7
    await settled()
    expect(queue).toHaveLength(before)
  })
})

describe('the gestures question', () => {
  it('comes in parts that know what was said before, and is asked once', async () => {
    const text = Array.from({ length: 20 }, (_, i) => `this is clause ${i} of it.`).join(' ')
    answer = ({ clauses }) => ({ gestures: clauses.map(() => 'open'), items: [0, 6, 2.5, 3] })
    const result = await feed.questions.ask(text)
    await feed.questions.ask(text)
    expect(asked.map(({ clauses }) => clauses.length)).toEqual([8, 8, 4])
    // Clause 15 is the last of the second part, so the third part is told what came right before
    // it.
    expect(asked[2].context).toContain('this is clause 15')
    expect(result?.gestures).toHaveLength(20)
    // Of the four items given only the 3 is kept; 0, 6 and 2.5 don't pass as item numbers and
    // become null.
    expect(result?.items?.slice(0, 4)).toEqual([null, null, null, 3])
  })

  it('ranks only clips that she may use, and only while it still matters', async () => {
    choices = ['shrug', 'stand-and-chat']
    answer = () => ({ gestures: [null], motions: ['dance', 'shrug'] })
    feed.text('1', 'Who knows what will happen.')
    await settled()
    expect(rankings).toEqual([['shrug']])
    feed.text('2', 'Nobody knows what will happen.')
    // Thirty seconds later the sentence is over, so rank() discards the order that arrives.
    now += 30
    await settled()
    expect(rankings).toHaveLength(1)
  })
})

/**
 * A real timer, which fires after the promise callbacks already waiting, so an answer has gone
 * through by then. The tests' own clock stands still meanwhile.
 */
const settled = () => new Promise((done) => setTimeout(done))
