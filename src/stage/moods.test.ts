/*
 * Drives a real `MoodDirector` on a made-up clock, with a fake player and a host whose answers are
 * plain variables. `live` moves the clock in steps of 50 ms: the player ends and begins clips
 * first, waiting promises settle, and then the director chooses. `random` stays at 0.5 and a file
 * takes 100 ms, so starts can be worked out exactly. The tests read what began from
 * `player.started`, what the app heard from `posts` and which poses were taken from `stances`.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { MotionAction } from '../motion/avatar3d-motion'
import type { ClipEntry } from '../motion/motion-library'
import { MoodDirector, type Player } from './moods'

/** Plays clips of two seconds; a clip's file takes `loading` ms, and those in `broken` never load. */
class Clips implements Player {
  clips = new Map<string, ClipEntry>()
  active: MotionAction | null = null
  pending: number | null = null
  lastFinished: MotionAction | null = null
  broken = new Set<string>()
  started: string[] = []
  /** Where the latest clip began, seconds. */
  offset = 0
  /**
   * The number of the latest request. A file that comes in with an older one was replaced or
   * stopped meanwhile and resolves to false.
   */
  private request = 0
  private files: {
    at: number
    id: string
    request: number
    done(ok: boolean): void
    fail(error: Error): void
  }[] = []
  private endsAt = 0

  constructor(ids: readonly string[]) {
    for (const id of ids) this.clips.set(id, { id } as ClipEntry)
  }

  /**
   * Equals `offset` when the clip begins and `offset + 2` when it ends: begun at 30, it gives 31
   * with one second left.
   */
  elapsed(now: number): number {
    return this.active ? this.offset + 2 - (this.endsAt - now) / 1000 : 0
  }

  play(id: string, { offset = 0 }: { offset?: number } = {}): Promise<boolean> {
    this.offset = offset
    const request = ++this.request
    this.pending = request
    return new Promise((done, fail) => this.files.push({ at: time + 100, id, request, done, fail }))
  }

  /**
   * Raising the number disowns a file still under way. `lastFinished` stays as it is, which is how
   * the director tells a stopped clip from one that played out.
   */
  stop() {
    this.request++
    this.pending = null
    this.active = null
  }

  update() {
    if (this.active && time >= this.endsAt) {
      this.lastFinished = this.active
      this.active = null
    }
    // `splice` empties the list first, so that files not yet due can be put back while the loop
    // runs over the removed ones.
    for (const file of this.files.splice(0)) {
      if (time < file.at) this.files.push(file)
      else if (file.request !== this.request) file.done(false)
      else if (this.broken.has(file.id)) {
        this.pending = null
        file.fail(new Error('no file'))
      } else {
        this.pending = null
        this.active = { id: file.id } as MotionAction
        this.endsAt = time + 2000
        this.started.push(file.id)
        file.done(true)
      }
    }
  }
}

let time = 0
let posts: string[]
let player: Clips
let moods: MoodDirector
let atEase: boolean
let feels: boolean
let awaits: boolean
let voice: number
let gestures: boolean
let grieves: boolean
let sitsDown: () => boolean
/** The poses that she has, and where her mood has put her. */
let poses: string[]
let stances: (string | null)[]

async function live(ms: number, reduce = false) {
  for (const end = time + ms; time < end; ) {
    time += 50
    player.update()
    // Lets the director's `start` go on after `play` has settled, so that `direct` sees the clip's
    // action, or its failure, in this same step.
    await Promise.resolve()
    await Promise.resolve()
    moods.direct(time, reduce)
  }
}

beforeEach(() => {
  time = 1000
  posts = []
  atEase = true
  feels = false
  awaits = false
  voice = 0
  gestures = false
  grieves = false
  sitsDown = () => false
  poses = []
  stances = []
  player = new Clips([
    'wave',
    'nap',
    'listening-gesture',
    'short-breathe-and-look-around',
    'shrug',
    'nod-yes',
  ])
  // Functions rather than values, since the tests change the variables after the director is
  // built.
  moods = new MoodDirector({
    now: () => time,
    random: () => 0.5,
    player: () => player,
    voice: () => voice,
    gestures: () => gestures,
    atEase: () => atEase,
    feels: () => feels,
    awaits: () => awaits,
    grieves: () => grieves,
    // Null gives the pose back and is accepted even without poses. A refused name isn't recorded,
    // and the mood falls back on its clips.
    stand(pose) {
      if (pose !== null && !poses.includes(pose)) return false
      stances.push(pose)
      return true
    },
    sitsDown: () => sitsDown(),
    takeOver: () => {},
    // Joins the type and its fields: "finished wave", or just "napping" where there are none.
    post: (type, fields) => posts.push([type, ...Object.values(fields)].join(' ')),
    schedule: () => {},
    repaint: () => {},
    started: () => {},
  })
  moods.begin()
})

describe('tricks', () => {
  it('plays a trick asked twice while its file loads once, and tells once', async () => {
    moods.playClip('wave')
    await live(60)
    // The second request stops the first at 1100, before its file is due at 1150. That file then
    // resolves to false without a warning, and the new one begins at 1250.
    moods.playClip('wave')
    await live(4000)
    expect(player.started).toEqual(['wave'])
    expect(posts).toEqual(['finished wave'])
  })

  it('tells nothing of a trick that was replaced or stopped', async () => {
    moods.playClip('wave')
    await live(500)
    moods.playClip('shrug')
    await live(500)
    moods.stopClip()
    await live(3000)
    expect(player.started).toEqual(['wave', 'shrug'])
    expect(posts).toEqual([])
  })

  it('takes her from the talking clip that began in the same frame', async () => {
    moods.playClip('wave')
    // Set after `playClip` has halted the player. A clip marked `talk` doesn't count as landing,
    // so the trick needn't wait for it.
    player.active = { id: 'stand-and-chat', talk: true } as MotionAction
    moods.direct(time, false)
    await live(200)
    expect(player.started).toEqual(['wave'])
  })

  it('goes on to another before she sits down again, unless nobody wants it any more', async () => {
    sitsDown = () => player.lastFinished !== null
    moods.playClip('wave')
    await live(500)
    // Must follow `playClip`, whose halt clears what was to follow. The end of a trick clears it
    // too, hence the second `goOn` below for the shrug.
    moods.goOn(() => 'shrug')
    await live(2500)
    moods.goOn(() => null)
    await live(5000)
    expect(player.started).toEqual(['wave', 'shrug'])
    expect(posts).toEqual(['finished wave', 'finished shrug'])
  })

  it('waits while motion is reduced, and refuses a clip she lacks', async () => {
    expect(moods.playClip('Wave')).toBe(false)
    expect(moods.playClip('wave')).toBe(true)
    await live(1000, true)
    expect(player.started).toEqual([])
    await live(1000)
    expect(player.started).toEqual(['wave'])
  })
})

describe('moods', () => {
  it('alternates the clips of a looping mood, and a new mood cuts the old one short', async () => {
    moods.setMood('think')
    // Starts at 1700, 5200 and 8700: 600 ms to take it in, then two seconds of clip, 1400 of
    // breather and 100 of loading between one start and the next.
    await live(8000)
    expect(player.started).toEqual([
      'short-breathe-and-look-around',
      'listening-gesture',
      'short-breathe-and-look-around',
    ])
    moods.setMood('sad')
    // A name that every object inherits, but not a mood: the sad one goes on.
    moods.setMood('constructor')
    await live(6000)
    expect(player.started.slice(3)).toEqual(['shrug'])
    expect(posts).toEqual([])
  })

  it('looks about as she thinks, but not away from news that moves her', async () => {
    moods.setMood('think')
    await live(300)
    // Set before the 600 ms are over, so the first clip is skipped and the second opens.
    feels = true
    await live(2000)
    expect(player.started).toEqual(['listening-gesture'])
  })

  it('is sad in a pose of hers for as long as it lasts, when she has one', async () => {
    poses = ['downcast']
    moods.setMood('sad')
    await live(20_000)
    expect([player.started, stances, moods.face]).toEqual([[], ['downcast'], 'sad'])
    moods.setMood('idle')
    expect([stances, moods.face]).toEqual([['downcast', null], null])
  })

  it('begins each reply with another gesture, and has none for bad news', async () => {
    for (const id of ['talk-with-hands-open', 'talk-with-right-hand-open'])
      player.clips.set(id, { id } as ClipEntry)
    poses = ['downcast']
    // The reply count picks the opening gesture: 0 gives the first clip, 1 the second. The third
    // reply takes the pose instead.
    for (const sad of [false, false, true]) {
      grieves = sad
      moods.setMood('talk')
      await live(1000)
      moods.setMood('idle')
    }
    expect(player.started).toEqual(['talk-with-hands-open', 'talk-with-right-hand-open'])
    expect(stances).toEqual(['downcast', null])
  })

  it('breathes between tries of a clip that fails', async () => {
    player.broken.add('short-breathe-and-look-around').add('listening-gesture')
    moods.setMood('think')
    // Failures at 1700, 3200 and 4700; the next try would come at 6100, after the end at 5500.
    await live(4500)
    expect(posts).toHaveLength(3)
    expect(posts[0]).toBe('warning short-breathe-and-look-around: no file')
  })
})

it('does something small now and then, but not over a feeling or in a pose that was chosen for her', async () => {
  moods.naps(false)
  // With `random` at 0.5 the first small thing is due 22 seconds after the start, at 23000.
  await live(23_000)
  expect(player.started).toHaveLength(1)
  feels = true
  await live(60_000)
  expect(player.started).toHaveLength(1)
  feels = false
  atEase = false
  await live(60_000)
  moods.setMood('think')
  await live(5000)
  expect(player.started).toHaveLength(1)
  // Sadness is strong enough to play although `atEase` is false; thinking was not.
  moods.setMood('sad')
  await live(5000)
  expect(player.started).toHaveLength(2)
})

it('leaves her arms to her words when she begins to speak', async () => {
  gestures = true
  await live(22_300)
  expect(player.active).not.toBeNull()
  voice = 1
  await live(50)
  expect(player.active).toBeNull()
})

it('never does the same small thing twice running', async () => {
  moods.naps(false)
  await live(200_000)
  expect(player.started.length).toBeGreaterThan(6)
  // The constant `random` would pick the same clip each time if the last one weren't left out.
  // With it left out, the picks alternate between "listening-gesture" and "nod-yes".
  expect(player.started.filter((id, i) => id === player.started[i + 1])).toEqual([])
})

describe('naps', () => {
  beforeEach(() => moods.naps(true, 5000))

  it('sleeps when left alone, says so once she does, and wakes by herself', async () => {
    // The nap is chosen at 6000 but its file comes at 6100, so nothing is told yet.
    await live(5000)
    expect(posts).toEqual([])
    await live(200)
    expect(posts).toEqual(['napping'])
    await live(2000)
    expect(posts).toEqual(['napping', 'awake'])
  })

  it('stays awake for the answer to what she has asked', async () => {
    awaits = true
    await live(20_000)
    expect(posts).toEqual([])
    awaits = false
    await live(5200)
    expect(posts).toEqual(['napping'])
  })

  it('comes to before she answers whoever wakes her', async () => {
    // She is 1.4 seconds into the clip when the mood changes, between `from` and `to`, so it is
    // played again from second 30 and the mood waits for its end.
    player.clips.set('nap', { id: 'nap', sleeps: { from: 1, to: 30 } } as ClipEntry)
    await live(6500)
    moods.setMood('think')
    expect(posts).toEqual(['napping', 'awake'])
    await live(1000)
    expect([player.active?.id, player.offset]).toEqual(['nap', 30])
    await live(3000)
    expect(player.started).toEqual(['nap', 'nap', 'short-breathe-and-look-around'])
  })

  it('is given time to come to after a nap', async () => {
    // The small thing due at 23000 is overdue, but a nap is tried first. Its end at 43150 plans
    // the next one for 65150, beyond this test.
    time += 40_000 // By now she would have done something small, had she not slept.
    await live(6000)
    const { length } = player.started
    expect(player.started.at(-1)).toBe('nap')
    moods.naps(false)
    await live(12_000)
    expect(player.started).toHaveLength(length)
  })

  it('is not tired by a long speech', async () => {
    voice = 1
    await live(20_000)
    voice = 0
    await live(4500)
    expect(posts).toEqual([])
    await live(1000)
    expect(posts).toEqual(['napping'])
  })

  it('is not tired by a long way here', async () => {
    time += 60_000
    moods.begin()
    await live(4000)
    expect(posts).toEqual([])
  })

  // Wrapped in functions because the table is built before `beforeEach` makes the player and the
  // director.
  it.each([
    ['a voice', () => moods.stir()],
    ['a stopped clip', () => moods.stopClip()],
    ['a trick', () => moods.playClip('wave')],
    ['no more naps', () => moods.naps(false)],
    ['somebody else who stops the player', () => player.stop()],
  ])('is woken by %s', async (_, wake) => {
    await live(5400)
    wake()
    await live(100)
    expect(posts).toEqual(['napping', 'awake'])
  })

  it('never says she naps when the clip cannot play, and does not try again at once', async () => {
    player.broken.add('nap')
    // The try at 6000 restarted the nap clock, so the next is due at 11000, a second after this
    // ends.
    await live(9000)
    expect(posts).toEqual(['warning nap: no file'])
  })
})
