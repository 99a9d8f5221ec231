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

  play(id: string): Promise<boolean> {
    const request = ++this.request
    this.pending = request
    return new Promise((done, fail) => this.files.push({ at: time + 100, id, request, done, fail }))
  }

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
let voice: number
let gestures: boolean

async function live(ms: number, reduce = false) {
  for (const end = time + ms; time < end; ) {
    time += 50
    player.update()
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
  voice = 0
  gestures = false
  player = new Clips([
    'wave',
    'nap',
    'listening-gesture',
    'short-breathe-and-look-around',
    'shrug',
    'nod-yes',
  ])
  moods = new MoodDirector({
    now: () => time,
    random: () => 0.5,
    player: () => player,
    voice: () => voice,
    gestures: () => gestures,
    atEase: () => atEase,
    feels: () => feels,
    takeOver: () => {},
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
    await live(8000)
    expect(player.started).toEqual([
      'short-breathe-and-look-around',
      'listening-gesture',
      'short-breathe-and-look-around',
    ])
    moods.setMood('sad')
    moods.setMood('constructor')
    await live(6000)
    expect(player.started.slice(3)).toEqual(['shrug'])
    expect(posts).toEqual([])
  })

  it('breathes between tries of a clip that fails', async () => {
    player.broken.add('short-breathe-and-look-around').add('listening-gesture')
    moods.setMood('think')
    await live(4500)
    expect(posts).toHaveLength(3)
    expect(posts[0]).toBe('warning short-breathe-and-look-around: no file')
  })
})

it('does something small now and then, but not over a feeling or in a pose that was chosen for her', async () => {
  moods.naps(false)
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

describe('naps', () => {
  beforeEach(() => moods.naps(true, 5000))

  it('sleeps when left alone, says so once she does, and wakes by herself', async () => {
    await live(5000)
    expect(posts).toEqual([])
    await live(200)
    expect(posts).toEqual(['napping'])
    await live(2000)
    expect(posts).toEqual(['napping', 'awake'])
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
    await live(9000)
    expect(posts).toEqual(['warning nap: no file'])
  })
})
