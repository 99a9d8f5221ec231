/*
 * Drives the motion player through whole clips on a rig of four bones, with the file host and the
 * clock replaced by a map and a number. A test makes clips from a few keyframes, serves them with
 * a library file, then plays them and moves time on by passing milliseconds to the player. What
 * the player writes into the current pose, or reports about the active clip, is then compared with
 * angles and distances worked out by hand. The served files, the request log and the clock are
 * shared module state, so they are reset before each test.
 */
import { Bone, Box3, Group, Matrix4, Quaternion, Vector3 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { encodeMotionClip } from '../../maker/motion/compact'
import { feetInPlace } from '../../test/fixtures/feet'
import { modelMatrices } from '../options/authored-pose'
import { Avatar3DOptions } from '../options/avatar3d-options'
import type { Avatar3D } from '../renderer/avatar3d'
import { smoothstep } from '../skeleton/easing'
import type { Frames } from '../skeleton/frames'
import { Avatar3DMotion } from './avatar3d-motion'
import type { ClipPack } from './clip'
import type { LibraryClip, MotionLibrary } from './motion-library'

const HOME = 'app://stage/character/runtime/motions/'
/**
 * The order matters: poses are read by index, so 0 is the hips, 1 the spine, 2 the hand and 3 the
 * finger.
 */
const BONES = ['root.x', 'spine_01.x', 'hand.l', 'index1.l']

/** A clip whose hips follow `path` (metres) and turn by `turn` (radians about y) over its keyframes. */
function clip(id: string, change: Partial<ClipPack> = {}, path = [0, 0], turn = 0): ClipPack {
  const frames = path.map((z, k) => {
    const spin = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), (turn * k) / (path.length - 1))
    const hips = new Matrix4().compose(new Vector3(0, 1, z), spin, new Vector3(1, 1, 1))
    const others = BONES.slice(1).map(() => new Matrix4().setPosition(0, 0.2, 0))
    // Three stores matrices by column. Transposing first makes the leading twelve numbers the
    // three upper rows, with the translation at places 3, 7 and 11 of each bone.
    return [hips, ...others].flatMap((m) => m.transpose().elements.slice(0, 12))
  })
  return { version: 1, id, bones: BONES, frames, fps: 1, ...change }
}

/** Two seconds in which hips, spine and hand turn about x by these degrees. */
function moving(id: string, change: Partial<ClipPack>, turns: ((seconds: number) => number)[]): ClipPack {
  // 61 keyframes at 30 a second leave 60 gaps, hence two seconds. A bone with no function in the
  // list stays unturned.
  const frames = Array.from({ length: 61 }, (_, k) =>
    BONES.flatMap((_, b) => {
      const turn = new Matrix4().makeRotationX(((turns[b]?.(k / 30) ?? 0) * Math.PI) / 180)
      return turn
        .setPosition(0, b ? 0.2 : 1, 0)
        .transpose()
        .elements.slice(0, 12)
    }),
  )
  return { version: 1, id, bones: BONES, frames, fps: 30, ...change }
}

/** How far each bone is turned about x, whole degrees. */
function turns(pose: Frames): number[] {
  // Adding 0 turns a rounded -0 into 0, which toEqual would otherwise tell apart. The angle comes
  // from x and w alone, so it holds just for turns about x.
  return pose.map(({ q }) => Math.round((2 * Math.atan2(q.x, q.w) * 180) / Math.PI) + 0)
}

/** The files that the page's host serves, by name. */
const files = new Map<string, string | Uint8Array<ArrayBuffer>>()
const requests: string[] = []
/**
 * Milliseconds on the player's clock. It stands still until a test moves it, and calls that pass
 * their own time don't change it.
 */
let now = 0

function library(clips: Partial<LibraryClip>[], more: object = {}): void {
  // An entry may name its own file, because it is spread after the default name. In the same way
  // `more` can replace the version number of the whole library.
  const entries = clips.map((entry) => ({ file: `${entry.id}.json`, ...entry }))
  files.set('library.json', JSON.stringify({ version: 1, clips: entries, ...more } as MotionLibrary))
}

/** A player over a few bones, with these clips installed. */
async function player(packs: ClipPack[], entries: Partial<LibraryClip>[] = packs.map(({ id }) => ({ id }))) {
  for (const pack of packs) files.set(`${pack.id}.json`, JSON.stringify(pack))
  library(entries)
  const model = new Group()
  // The first step returns the model instead of the new bone, so the spine becomes a sibling of
  // the hips. From there on each bone hangs from the one before it: spine, hand, finger.
  BONES.reduce((parent: Group | Bone, name) => {
    const bone = new Bone()
    bone.name = name
    bone.position.y = parent === model ? 1 : 0.2
    // Position alone leaves the local matrix as it was, so it is composed here, before anything
    // reads the rig at rest.
    bone.updateMatrix()
    parent.add(bone)
    // The hips stand beside the chain that the spine begins, as an export that flattens its rig leaves them.
    return name === 'root.x' ? model : bone
  }, model)
  const nobody = { l: null, r: null }
  const none = { l: [], r: [] }
  const hand = model.getObjectByName('hand.l')!
  // Just enough of an avatar for the player. It has no upper or lower arm bones, so the left arm
  // consists of the hand and its finger, and there is no right arm.
  const avatar = {
    traits: {},
    model,
    root: model,
    bounds: new Box3(),
    bones: { head: null, hips: model.children[0], upperArm: nobody, lowerArm: nobody, hand: nobody },
    boneGroups: {
      upperArm: none,
      lowerArm: none,
      hand: { l: [hand], r: [] },
      finger: { l: hand.children, r: [] },
    },
    secondaryBoneRigs: [],
    baseQuaternions: new Map(),
    renderProfile: {},
    frame() {},
  } as unknown as Avatar3D
  const rest = Object.fromEntries(BONES.map((name) => [name, null]))
  const options = new Avatar3DOptions(avatar, { version: 1, rest, poses: [] })
  avatar.options = options
  options.captureIdle()
  // The clock is a function that reads `now` when it is called, so later changes to the variable
  // reach the player.
  const motion = new Avatar3DMotion(options, { clock: () => now })
  avatar.motion = motion
  await motion.load(`${HOME}library.json`)
  const hips = () => options.current[0].p.z
  return { motion, options, hips }
}

beforeEach(() => {
  now = 0
  files.clear()
  requests.length = 0
  vi.stubGlobal('location', { href: 'app://stage/page/index.html' })
  // Files are found by the last part of their path. Folder and query are ignored, so
  // `packed.CMO?v=2` finds `packed.CMO`. A relative address would throw in the URL constructor, so
  // the caller has to resolve it first.
  vi.stubGlobal('fetch', async (url: URL | string) => {
    const name = new URL(url).pathname.split('/').at(-1)!
    requests.push(name)
    // Compared with undefined, not for truth, so that an empty file would still be served as
    // found.
    const body = files.get(name)
    return new Response(body, { status: body === undefined ? 404 : 200 })
  })
})
afterEach(() => vi.unstubAllGlobals())

describe('the motion library', () => {
  // Each row breaks one rule: the library's format number, 97 entries, a capital letter in a name,
  // a name of 41 letters, and a clip on another host.
  it.each<[string, Partial<LibraryClip>[], object?]>([
    ['Invalid motion library', [], { version: 2 }],
    ['Invalid motion library', Array(97).fill({ id: 'jazz-hands' })],
    ['Invalid motion name', [{ id: 'Wave' }]],
    ['Invalid motion name', [{ id: 'a'.repeat(41) }]],
    ['Motion clip must be local', [{ id: 'wave', file: 'https://elsewhere.test/wave.json' }]],
  ])('is refused: %s', async (message, clips, more) => {
    // An empty library loads without complaint first, so the rejection below can come only from
    // the second load.
    const { motion } = await player([])
    library(clips, more)
    await expect(motion.load(`${HOME}library.json`)).rejects.toThrow(message)
  })

  it('must lie on the page’s own host, and exist', async () => {
    const { motion } = await player([])
    // Loading the player has already fetched a library. With the log emptied, the empty list below
    // proves that a foreign address is refused before any request goes out.
    requests.length = 0
    await expect(motion.load('https://elsewhere.test/library.json')).rejects.toThrow(
      'Motion library must be local',
    )
    expect(requests).toEqual([])
    await expect(motion.load('/missing.json')).rejects.toThrow('Motion library unavailable')
  })

  // The entry for `jazz-hands` is in the file but never reaches the list of clips. Asking for it
  // fails like an unknown name and leaves nothing pending.
  it('drops retired clips and keeps the rest in order', async () => {
    const { motion } = await player([], [{ id: 'wave' }, { id: 'jazz-hands' }, { id: 'nod', label: 'Nod' }])
    expect([...motion.clips.keys()]).toEqual(['wave', 'nod'])
    expect(motion.clips.get('nod')?.label).toBe('Nod')
    await expect(motion.play('jazz-hands')).rejects.toThrow('This motion is not installed')
    expect(motion.pending).toBeNull()
  })
})

describe('a clip file', () => {
  const good = clip('bad')
  // The two good keyframes with one number of the second replaced. A keyframe holds 4 × 12 = 48
  // numbers, so writing to place 48 makes it one too long. NaN becomes null in JSON, so that row
  // tests a value that isn't a number at all.
  const numbers = (at: number, value: unknown) => [
    good.frames[0],
    Object.assign([...good.frames[1]], { [at]: value }),
  ]
  it.each<[string, object | string]>([
    ['Could not load motion', 'missing'],
    ['Invalid motion clip', '{"version": 1,'],
    ['Invalid motion clip', { ...good, id: 'other' }],
    ['Invalid motion clip', { ...good, frames: good.frames.slice(1) }],
    ['Invalid motion clip', { ...good, frames: Array(901).fill(good.frames[0]) }],
    ['Invalid motion clip', { ...good, fps: 121 }],
    ['Invalid motion clip', { ...good, bones: ['root.x', 'root.x', 'hand.l', 'index1.l'] }],
    ['Motion does not match this avatar', { ...good, bones: ['root.x', 'spine_09.x', 'hand.l', 'index1.l'] }],
    ['Invalid motion transform', { ...good, frames: numbers(5, Number.NaN) }],
    ['Invalid motion transform', { ...good, frames: numbers(5, 10000) }],
    ['Invalid motion transform', { ...good, frames: numbers(48, 1) }],
    [
      'Invalid motion bounds',
      {
        ...good,
        bounds: [
          [0, 1, 0],
          [1, 0, 1],
        ],
      },
    ],
    ['Invalid portrait gesture', { ...good, gesture: { version: 1, side: 'l', anchor: 'nowhere' } }],
  ])('that is broken says so and leaves her as she was: %s', async (message, file) => {
    const { motion, hips } = await player(
      [clip('walk', { loop: true }, [0.3, 0.3])],
      [{ id: 'walk' }, { id: 'bad', portraitGesture: message === 'Invalid portrait gesture' }],
    )
    // Nothing has been served under this name yet, so leaving it out gives the 404 that the first
    // row needs. Text is served as it stands, which allows broken JSON.
    if (file !== 'missing') files.set('bad.json', typeof file === 'string' ? file : JSON.stringify(file))
    await motion.play('walk')
    motion.update(1000)
    // An Error object compares the whole message, where a string would also accept a longer
    // message that contains it.
    await expect(motion.play('bad')).rejects.toThrow(new Error(message))
    // The walk keeps its hips at 0.3 throughout, so any effect of the failed request on her pose
    // would show as another value.
    expect(motion.update(1500)).toBe(true)
    expect([motion.active?.id, motion.pending, hips()]).toEqual(['walk', null, expect.closeTo(0.3)])
  })

  it('plays the same from its compact form, whose flaws name their reason', async () => {
    const pack = clip('turn', {}, [0, 0.01, 0.03, 0.02], 2)
    const { motion, options } = await player(
      [pack],
      [{ id: 'turn' }, { id: 'packed', file: 'packed.CMO?v=2' }],
    )
    // The pack takes the id of its library entry, since a clip whose id differs from the one asked
    // for is refused.
    const bytes = encodeMotionClip({ ...pack, id: 'packed' })
    files.set('packed.CMO', bytes)
    const shown = []
    for (const id of ['turn', 'packed']) {
      // Both runs must start from the same pose, or what is left of the first would make the
      // second differ.
      options.show(options.idle, now)
      await motion.play(id)
      motion.update(now + 1700)
      shown.push(options.current.flatMap(({ m }) => m.elements.map((value) => Math.round(value * 1e3) + 0)))
      motion.stop({ immediate: true })
    }
    expect(shown[1]).toEqual(shown[0])

    // Dropping the prepared clip forces the next request to read the file again, which by then has
    // lost its last five bytes.
    motion.clips.get('packed')!.ready = null
    files.set('packed.CMO', bytes.slice(0, -5))
    await expect(motion.prepare('packed')).rejects.toThrow('Invalid motion clip (truncated)')
  })

  it('is asked for once, and dropped when four newer ones are ready', async () => {
    const ids = ['a', 'b', 'c', 'd', 'e', 'f']
    const { motion } = await player(ids.map((id) => clip(id)))
    await motion.play('a')
    requests.length = 0
    motion.pin(['b'])
    // Two requests made together share one fetch and yield the same object.
    const [first, second] = await Promise.all([motion.prepare('b'), motion.prepare('b')])
    expect([first === second, requests]).toEqual([true, ['b.json']])
    for (const id of ['c', 'd', 'e', 'f']) await motion.prepare(id)
    // `c` goes although `a` and `b` are older: `a` is playing and `b` is pinned, so `c` is the
    // oldest that nothing holds.
    expect(ids.filter((id) => motion.clips.get(id)!.ready)).toEqual(['a', 'b', 'd', 'e', 'f'])
  })

  it('plays on the spot unless its steps carry her', async () => {
    const wander = [0, 0.5, 1]
    const { motion } = await player([
      clip(
        'drift',
        {
          bounds: [
            [0, 0, 0],
            [1, 1, 1],
          ],
        },
        wander,
      ),
      clip('walk', { retargeting: { forwardSpeed: 1 } }, wander),
      clip('shift', {}, [0, 0.02, 0.04]),
    ])
    const path = async (id: string) =>
      (await motion.prepare(id)).frames.map((frame) => Math.round(frame[11] * 100))
    // The drift of a metre is taken out because the clip names no forward speed. The walk names
    // one and keeps its metre, and a shift of 4 cm is small enough to stay.
    expect(await path('drift')).toEqual([0, 0, 0])
    expect(await path('walk')).toEqual([0, 50, 100])
    expect(await path('shift')).toEqual([0, 2, 4])
    // The hips are moved back by anything from 0 to 1 m, so a box that reached from 0 to 1 along z
    // now has to reach from -1 to 1.
    expect((await motion.prepare('drift')).bounds).toEqual([
      [0, 0, -1],
      [1, 1, 1],
    ])
  })
})

describe('playing', () => {
  it('moves on without the poses that somebody keeps', async () => {
    const path = Array.from({ length: 16 }, (_, k) => k / 100)
    const { motion, options } = await player([clip('turn', { loop: true }, path, 2), clip('sway', {}, path)])
    await motion.play('turn')
    motion.update(1500)
    const { loopReturn } = motion.active!
    await motion.play('sway', { now: 1500 })
    // Poses that others may still hold: the current one, the one the blend starts from, and both
    // ends of the way back to the lap's beginning. Later playing must make new frames and not
    // write into these.
    const kept = [options.current, motion.active!.from, loopReturn!.sample(0), loopReturn!.sample(1)]
    // Copies the numbers out, since comparing the matrices with themselves would hide a change
    // made in place.
    const places = () => kept.map((pose) => pose.map(({ m }) => m.toArray()))
    const before = places()
    await motion.play('turn', { now: 1500 })
    for (let at = 1500; at < 16_000; at += 400) motion.update(at)
    expect(places()).toEqual(before)
  })

  it('shows the last keyframe exactly, then hands her back to her stance', async () => {
    const { motion, options, hips } = await player([clip('step', {}, [0, 0.04])])
    expect(await motion.play('step')).toBe(true)
    expect(motion.update(900)).toBe(true)
    // The clip lasts one second, so this single late update jumps far past its end. The last
    // keyframe must still be shown, without running on.
    expect(motion.update(5000)).toBe(false)
    expect(hips()).toBeCloseTo(0.04)
    expect([motion.active, motion.pending, motion.lastFinished?.id]).toEqual([null, null, 'step'])
    expect(options.transition).not.toBeNull()
  })

  it('lets only the newest request take effect', async () => {
    const { motion } = await player([clip('a'), clip('b')])
    // Neither request is awaited before the other is made, so `a` is already outdated when its
    // file arrives and resolves to false instead of throwing.
    const asked = [motion.play('a'), motion.play('b')]
    expect(await Promise.all(asked)).toEqual([false, true])
    const late = motion.play('a')
    motion.stop()
    expect([motion.pending, await late, motion.active]).toEqual([null, false, null])
  })

  it('finishes a clip without cancelling the one that still loads', async () => {
    const { motion } = await player([clip('a'), clip('b')])
    await motion.play('a')
    const next = motion.play('b')
    // With no await since the request for `b`, its file can't have arrived yet. The end of `a`
    // therefore falls while `b` is still pending.
    motion.update(2000)
    expect(motion.lastFinished?.id).toBe('a')
    expect(await next).toBe(true)
  })

  it('starts a clip at its beginning however long it loaded', async () => {
    const { motion } = await player([clip('a')])
    const playing = motion.play('a', { now: 100 })
    now = 700
    await playing
    // The clock moved 700 ms during loading, and that is added to the 100 asked for: the start is
    // 800, and at 1200 the clip is 0.4 s in.
    expect([motion.active?.start, motion.elapsed(1200)]).toEqual([800, 0.4])
  })

  it('holds a phrase at its end and changes pace without a jump', async () => {
    const { motion } = await player([clip('talk', {}, [0, 0, 0, 0, 0, 0])])
    await motion.play('talk', { until: 2.5 })
    expect([motion.update(9000), motion.elapsed(9000)]).toEqual([true, 2.5])
    motion.extend(4, 9000)
    // Time spent waiting at the end doesn't count. After the extension at 9000 the clip goes on
    // from 2.5, so half a second later it is at 3.
    expect([motion.elapsed(9000), motion.elapsed(9500)]).toEqual([2.5, 3])
    motion.setPlaybackRate(5, 9500)
    // The pace asked for, 5, is held to 3. The place at 9500 stays 3, and 100 ms on at triple pace
    // gives 3.3.
    expect([motion.active?.rate, motion.elapsed(9500), motion.elapsed(9600)]).toEqual([3, 3, 3.3])
    motion.extend(1, 9600)
    // The end can't be put before what has been played already, so asking for 1 gives 3.3.
    expect(motion.active?.until).toBeCloseTo(3.3)
  })

  it('goes back by a blend of its own when a lap ends turned away', async () => {
    const { motion, options } = await player([clip('turn', { loop: true }, [0, 0, 0], (Math.PI * 2) / 3)])
    await motion.play('turn')
    const back = motion.active!.loopReturn!.duration
    const facing = (at: number) => {
      motion.update(at)
      return Math.round((2 * Math.atan2(options.current[0].q.y, options.current[0].q.w) * 180) / Math.PI)
    }
    // The lap turns her by 120 degrees in two seconds. Halfway through the way back she is at 60,
    // and at its end she faces forward again.
    expect([facing(2000), facing(2000 + back / 2), facing(2000 + back)]).toEqual([120, 60, 0])
  })

  it('never changes its way round to a joint that moves on', async () => {
    // Goes from 20 to 120 degrees within a quarter of a second. Seen from the hand's -80, that is
    // 100 degrees away at first and 200 later. Past 180 the shorter way lies on the other side, so
    // choosing it afresh in each frame would throw the hand round in mid-blend.
    const kick = (t: number) => 20 + 100 * smoothstep(4 * t)
    const { motion, options } = await player([
      moving('back', {}, [() => 0, () => 0, () => -80]),
      moving('kick', {}, [() => 0, () => 0, kick]),
    ])
    await motion.play('back')
    motion.update(1900)
    await motion.play('kick')
    const steps = Array.from({ length: 60 }, (_, frame) => {
      const before = options.current[2].q
      motion.update(frame * 16)
      return (options.current[2].q.angleTo(before) * 180) / Math.PI
    })
    expect(Math.max(...steps)).toBeLessThan(25)
  })

  it('keeps to the floor on her way into a clip', async () => {
    const packs = [120, -120].map((degrees) => moving(`bent${degrees}`, {}, [() => 0, () => degrees]))
    const { motion, options } = await player(packs)
    // The height of the lowest bone, taken in model space because a bone's own frame says nothing
    // about the floor.
    const lowest = () =>
      Math.min(...modelMatrices(options.bones, options.current).map(({ elements }) => elements[13]))
    await motion.play('bent120')
    motion.update(1900)
    const floor = lowest()
    // Between the two bends the spine passes either upside down, where the chain hangs lower, or
    // upright, where it rises. Her lowest bone has to stay level on the way, within half a
    // centimetre.
    await motion.play('bent-120')
    for (const at of [200, 400, 600, 800]) {
      motion.update(at)
      expect(lowest()).toBeCloseTo(floor, 2)
    }
  })

  it('waits on its first pose for her last steps out of a seat, though not for ever, and sets off gently', async () => {
    const { motion, options } = await player([clip('a', {}, [0, 0, 0, 0])])
    let steps = true
    options.footing = feetInPlace({
      stepsTime: () => 500,
      busy: () => steps,
      onTheWay: () => steps,
      stands: () => false,
    })
    await motion.play('a')
    const { span } = motion.active!
    motion.update(span! + 400)
    expect(motion.elapsed(span! + 400)).toBe(0)
    steps = false
    motion.update(span! + 500)
    // A tenth of a second after her steps end the clip is just 0.014 s in, and after 0.6 s it is
    // at 0.425: it gathers pace instead of starting at full speed.
    expect(motion.elapsed(span! + 500)).toBeCloseTo(0.014)
    motion.update(span! + 900)
    expect(motion.elapsed(span! + 1000)).toBeCloseTo(0.425)

    steps = true
    await motion.play('a')
    motion.update(2000)
    // The steps never end this time, yet the clip has begun by two seconds.
    expect(motion.elapsed(2000)).toBeGreaterThan(0)
  })

  it.each([500, 0])('tells ahead how she will get into a clip, with steps of %i ms', async (steps) => {
    const { motion, options } = await player([clip('a', {}, [60, 60])])
    if (steps) options.footing = feetInPlace({ stepsTime: () => steps })
    await motion.play('a')
    const matrices = (pose: Frames) => pose.flatMap(({ m }) => m.elements)
    const before = matrices(options.current)
    // Has to be asked before the update below, as this is a forecast. The moment is given in
    // seconds counted from the clip's own clock.
    const told = matrices(motion.poseAt((200 - motion.active!.clockAt) / 1000))
    motion.update(200)
    const there = matrices(options.current)
    // Shows that she really moved in these 200 ms; otherwise a forecast that merely repeated her
    // present pose would pass.
    expect(Math.max(...there.map((x, i) => Math.abs(x - before[i])))).toBeGreaterThan(0.05)
    expect(Math.max(...there.map((x, i) => Math.abs(x - told[i])))).toBeLessThan(2e-3)
  })

  it('leaves a jump only on her feet, whatever else is wanted of her', async () => {
    const { motion, options } = await player([clip('jump'), clip('a')])
    let jumps = false
    options.footing = feetInPlace({ leaps: () => jumps })
    await motion.play('jump')
    motion.update(100)
    jumps = true
    motion.stop({ now: 200 })
    // Not awaited, because it can't resolve while she is in the air. It loops so that its length
    // of one second can't end it during the second half of the test.
    const next = motion.play('a', { loop: true })
    await Promise.resolve()
    motion.update(300)
    expect(motion.active?.id).toBe('jump')
    jumps = false
    motion.update(400)
    expect(options.transition).not.toBeNull()
    await next
    expect(motion.active?.id).toBe('a')

    // One that never comes down can't keep her.
    jumps = true
    motion.stop({ now: 1000 })
    // The stop was asked for at 1000. She is still kept 1.1 s later and let go by 1.3 s, though
    // the footing goes on reporting a leap.
    motion.update(2100)
    expect(motion.active).not.toBeNull()
    motion.update(2300)
    expect(motion.active).toBeNull()
  })

  it('lets in whatever waits when a clip ends in mid-air', async () => {
    const { motion, options } = await player([clip('jump'), clip('a')])
    options.footing = feetInPlace({ leaps: () => true })
    await motion.play('jump')
    motion.update(900)
    const next = motion.play('a')
    // Waits until the request has been noted on the active clip; the update that ends the jump
    // must come after that.
    await vi.waitFor(() => expect(motion.active?.wantedAt).not.toBeNull())
    motion.update(1000)
    expect(await next).toBe(true)
  })

  it('lets in whatever waits when another clip takes her just as she lands', async () => {
    const { motion, options } = await player([clip('jump'), clip('dance', { loop: true })])
    let jumps = true
    options.footing = feetInPlace({ leaps: () => jumps })
    await motion.play('jump')
    const landed = motion.landed(100)
    jumps = false
    await motion.play('dance')
    // Another clip has replaced the one this promise was waiting on. It must still resolve, or its
    // caller would hang.
    expect(await landed).toBe(0)
  })

  it('greets with one arm over the stance she is in', async () => {
    const gesture = { version: 1, side: 'l', anchor: 'spine_01.x', blendIn: 0.5, blendOut: 0.5 } as const
    // The clip also turns hips and spine, by 30 and 20 degrees, so that any leak from outside the
    // arm would show.
    const steady = [30, 20, 60].map((degrees) => () => degrees)
    const { motion, options } = await player(
      [moving('hello', { gesture }, steady)],
      [{ id: 'hello', portraitGesture: true }],
    )
    await motion.play('hello')
    const shown = [250, 1000, 1750, 2000].map((at) => {
      options.update(at)
      return turns(options.current)
    })
    // Blending in and out takes half a second each, so at 250 and at 1750 ms the hand has half of
    // its 60 degrees. The finger keeps its own turn of 0 and just follows the hand.
    expect(shown).toEqual([
      [0, 0, 30, 0],
      [0, 0, 60, 0],
      [0, 0, 30, 0],
      [0, 0, 0, 0],
    ])
    expect([motion.active, options.transition]).toEqual([null, null])
  })

  it('goes on to her stance after a greeting that began in the middle of something', async () => {
    const gesture = { version: 1, side: 'l', anchor: 'spine_01.x', blendIn: 0.5, blendOut: 0.5 } as const
    const { motion, options } = await player(
      [moving('lean', {}, [() => 0, () => 50]), moving('hello', { gesture }, [() => 0, () => 0, () => 60])],
      [{ id: 'lean' }, { id: 'hello', portraitGesture: true }],
    )
    await motion.play('lean')
    now = 1000
    options.update(now)
    await motion.play('hello', { loop: true })
    // A greeting that loops keeps its arm up from lap to lap.
    const arm = [2900, 3050].map((at) => {
      now = at
      options.update(now)
      return turns(options.current)[2]
    })
    expect(arm).toEqual([60, 60])
    await motion.play('hello')
    for (; now < 6500; now += 100) options.update(now)
    expect(turns(options.current)).toEqual([0, 0, 0, 0])
  })

  it('talks over her stance and joins one talking clip to the next', async () => {
    const packs = [40, 0].map((degrees, k) => moving(`talk-${k}`, {}, [() => 0, () => degrees]))
    const { motion, options } = await player(packs)
    const spine = (at: number) => {
      now = at
      motion.update(at)
      return turns(options.current)[1]
    }
    const talk = { talk: true, base: options.idle, blend: 200 }
    await motion.play('talk-0', { ...talk, weight: 0.5 })
    // Half weight makes 20 of the clip's 40 degrees.
    expect([spine(400), spine(800)]).toEqual([10, 20])
    await motion.play('talk-1', talk)
    // The second clip starts at 800 and blends for 200 ms: halfway, at 900, the spine is at 10,
    // and at 1000 it is upright and the earlier clip is let go.
    expect([spine(900), spine(1000), motion.active?.prev]).toEqual([10, 0, null])
  })

  it('lets a talking clip that loops play on under the next one', async () => {
    const sway = moving('sway', { loop: true }, [() => 0, (t) => 40 * Math.sin(Math.PI * t)])
    const { motion, options } = await player([sway, moving('calm', {}, [])])
    const talk = { talk: true, base: options.idle }
    await motion.play('sway', talk)
    now = 2500
    motion.update(now)
    // The lap is two seconds, so 2.5 s is half a second into the second one, where the sine is at
    // its peak of 40. A sway begun anew under the next clip would drop from there at once.
    expect(turns(options.current)[1]).toBe(40)
    await motion.play('calm', talk)
    motion.update(2501)
    expect(turns(options.current)[1]).toBe(40)
  })

  it('hands over in any order without a jolt', async () => {
    const still = () => 0
    const wave = (degrees: number, hertz: number) => (t: number) =>
      degrees * Math.sin(t * hertz * 2 * Math.PI)
    const into = (degrees: number) => (t: number) => degrees * smoothstep(t)
    const packs = [
      moving('lie', { loop: false }, [still, into(100), into(-60)]),
      moving('turn-round', { loop: false }, [into(170), still, still]),
      moving('nod', { loop: true }, [still, wave(12, 1), still]),
      moving('wave', { loop: true }, [still, still, wave(50, 1)]),
    ]
    const ids = packs.map(({ id }) => id)
    const { motion, options } = await player(packs)
    /** The most that any joint turns in a frame while this stretch plays, degrees. */
    const liveliest = (seconds: number) => {
      let most = 0
      for (const end = now + seconds * 1000; now < end; ) {
        // Holding the old pose works because an update puts a new one in its place and doesn't
        // change it.
        const before = options.current
        now += 1000 / 60
        options.update(now)
        most = Math.max(most, ...before.map(({ q }, i) => (q.angleTo(options.current[i].q) * 180) / Math.PI))
      }
      return most
    }
    // What each clip shows on its own, entry from her stance included, is the measure for the
    // handovers. Stopping and waiting two seconds brings her back to rest between runs.
    const own = new Map<string, number>()
    for (const id of ids) {
      await motion.play(id)
      own.set(id, liveliest(2))
      motion.stop()
      liveliest(2)
    }
    const jolts: string[] = []
    for (const first of ids) {
      for (const second of ids) {
        // Cuts early, midway and late. The last lies beyond the two seconds of the clips that
        // don't loop, so there the next clip meets her on the way back to her stance.
        for (const cut of [0.3, 0.75, 1.4, 2.3]) {
          await motion.play(first)
          liveliest(cut)
          await motion.play(second)
          const most = liveliest(1.5)
          // A handover may be at most twice as lively as the livelier of its two clips. Offenders
          // are gathered so that one run names every pair.
          if (most > 2 * Math.max(own.get(first)!, own.get(second)!))
            jolts.push(`${first}, ${second} at ${cut} s: ${most}`)
          motion.stop()
          liveliest(2)
        }
      }
    }
    expect(jolts).toEqual([])
  })

  it('stops under reduced motion and shows no face', async () => {
    const { motion } = await player([clip('a')], [{ id: 'a', expression: { smile: 1 } }])
    await motion.play('a')
    expect(motion.expression(350).smile).toBe(1)
    expect(motion.expression(350, true)).toEqual({})
    // Reduced motion ends the clip on this update, well before its second is over.
    expect([motion.update(400, true), motion.active]).toEqual([false, null])
  })

  it('wears at most 24 face channels, a quarter of each while she speaks', async () => {
    const channels = Object.fromEntries(Array.from({ length: 30 }, (_, k) => [`channel${k}`, 2]))
    const { motion } = await player([clip('a', { loop: true })], [{ id: 'a', expression: { channels } }])
    await motion.play('a')
    const face = motion.expression(600, false, true).channels!
    // Of the 30 channels 24 remain. Their value of 2 is held to 1, and speaking leaves a quarter
    // of that, 0.25.
    expect([Object.keys(face).length, new Set(Object.values(face))]).toEqual([24, new Set([0.25])])
  })

  it('shuts her eyes in a clip only while it says so', async () => {
    const spans = [
      { from: 1, to: 3 },
      { from: 4, to: 6 },
    ]
    const expression = { channels: { eyeBlinkLeft: 1 }, spans }
    const { motion } = await player([clip('a', {}, Array(8).fill(0))], [{ id: 'a', expression }])
    await motion.play('a')
    // The moments fall before, within, between, within and after the two spans. The clip lasts
    // seven seconds, so the last 0 comes from the span's end and not from the clip's.
    const lids = [900, 2000, 3500, 5000, 6100].map((now) => motion.expression(now).channels!.eyeBlinkLeft)
    expect(lids).toEqual([0, 1, 0, 1, 0])
  })
})
