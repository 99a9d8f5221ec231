/*
 * Plays clips on a simulated Sarah, breaks them off or starts them from other poses, and measures
 * what her bones do then. The clips are built in memory and loaded through a stubbed `fetch`.
 * `record` and `goOn` advance her time and give moments, which hold a world matrix for each bone
 * in the order of `options.bones`; the tests read places and heights from those or hand them to
 * `faultsOf`. Tests that get her up from the floor also tie `performance.now` to her own clock.
 */
import { Line3, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { clipFiles } from '../../../maker/motion/library'
import { perform } from '../../../maker/person/acting/act'
import { ACTOR, FLESH } from '../../../maker/sarah/actor'
import { SITTING } from '../../../maker/sarah/clips/floor'
import { RUNNING, WALK } from '../../../maker/sarah/clips/gaits'
import { CLAP, WAVE } from '../../../maker/sarah/clips/greetings'
import { HAPPY_JUMP } from '../../../maker/sarah/clips/joys'
import { NAP } from '../../../maker/sarah/clips/nap'
import { LOOK_AROUND } from '../../../maker/sarah/clips/standing'
import { CHAT } from '../../../maker/sarah/clips/talking'
import { POSED_BONES } from '../../../maker/sarah/posed-joints'
import { imbalance } from '../../../test/fixtures/balance'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { type Moment, MovingSarah } from '../../../test/fixtures/moving-sarah'
import { bearingSkin, SHARES } from '../../options/bearing-skin'

const CLIPS = [WALK, RUNNING, HAPPY_JUMP]

async function sarahWithClips(clips = CLIPS): Promise<MovingSarah> {
  const play = (act: (typeof WALK)['motion']) => perform(ACTOR, act)
  const set = { figure: ACTOR, play, bones: POSED_BONES, flesh: FLESH, clips, compact: true }
  // Keyed by the bare file name, since the stubbed `fetch` looks a file up by its path without the
  // leading slash: `/library.json` finds `library.json`. Folders in a file's path play no part, so
  // two files of one name would replace each other.
  const files = new Map(clipFiles(set, () => {}).map(({ path, bytes }) => [path.split('/').at(-1), bytes]))
  const href = 'http://sarah.test/'
  vi.stubGlobal('location', { href })
  const read = (address: URL | string) => new Uint8Array(files.get(new URL(address).pathname.slice(1))!)
  vi.stubGlobal('fetch', async (address: URL | string) => new Response(read(address)))
  const sarah = new MovingSarah()
  // Has to come after both stubs, as loading reads the library through them.
  await sarah.motion.load(`${href}library.json`)
  return sarah
}

/** Breaks off her clip, and gives so many ms of what she does then. */
async function getsUp(sarah: MovingSarah, ms: number): Promise<Moment[]> {
  // Time passes in slices of 100 ms, 25 of them for 2500, so that pending work gets its turn
  // between slices and not just at the end.
  const moments: Moment[] = []
  for (let now = 0; now < ms; now += 100) {
    moments.push(...(await sarah.goOn({ stance: 'natural' }, 100)))
    // How the way bends round her legs is found meanwhile.
    await new Promise((go) => setImmediate(go))
  }
  return moments
}

it('walks, runs and jumps off from any place without sliding a foot that bears her', async () => {
  const sarah = await sarahWithClips()
  // The last one stands a step to her left.
  for (const stance of ['natural', 'Ps010.stand']) {
    for (const { id } of CLIPS) {
      // Puts her back in the stance before each clip, so that no clip starts from where the last
      // one left her. The faults of this part aren't looked at.
      await sarah.record({ stance })
      const faults = faultsOf(sarah.options.bones, await sarah.record({ clip: id }))
      expect(faults.get('foot slides'), `${id} out of ${stance}`).toBeUndefined()
    }
  }
})

it('begins to talk on her way home from a clip, with her hips where they are', async () => {
  const sarah = await sarahWithClips([LOOK_AROUND, CHAT])
  // Her weight is on one leg then.
  await sarah.goOn({ clip: LOOK_AROUND.id }, 4500)
  sarah.motion.stop({ now: sarah.now })
  const moments = await sarah.goOn({ talk: CHAT.id }, 900)
  const hips = sarah.options.bones.findIndex(({ name }) => name === 'root.x')
  const places = moments.map(({ bones }) => new Vector3().setFromMatrixPosition(bones[hips]))
  // Her hips must travel more than 3 cm in all. Without this a body that stands still would pass
  // the next check.
  expect(places[0].distanceTo(places.at(-1)!)).toBeGreaterThan(0.03)
  const moves = places.slice(1).map((place, i) => place.distanceTo(places[i]))
  // At 60 moments a second, 5 mm from one to the next is 0.3 m/s.
  expect(Math.max(...moves)).toBeLessThan(0.005)
})

it('does where she is what leaves her legs alone and leaves a hand on the floor', async () => {
  const sarah = await sarahWithClips([WAVE, CLAP, HAPPY_JUMP])
  const hips = sarah.options.bones.findIndex(({ name }) => name === 'root.x')
  const hand = sarah.options.bones.findIndex(({ name }) => name === 'hand.r')
  const heights = (moments: readonly Moment[], bone: number) =>
    moments.map(({ bones }) => new Vector3().setFromMatrixPosition(bones[bone]).y)
  // The last entry of a row tells whether her hips have to rise by more than 10 cm: a wave or a
  // clap is done where she is, while the jump gets her up from sitting.
  for (const [stance, clip, rises] of [
    ['Ps004.sit', WAVE, false],
    ['Ps004.sit', HAPPY_JUMP, true],
    ['Ps008.kneel', CLAP, false],
    // On all fours.
    ['Ps009.crawl', WAVE, false],
    // A step away from where the clip begins.
    ['Ps010.stand', WAVE, false],
  ] as const) {
    await sarah.record({ stance })
    const moments = await sarah.record({ clip: clip.id })
    // `low` is the height of her hips as the clip begins. Her hand is measured against it too: it
    // has to get 20 cm above where her hips were.
    const [low, ...later] = heights(moments, hips)
    expect(Math.max(...later) - low > 0.1, `${clip.id} in ${stance}`).toBe(rises)
    if (rises) continue
    // Within a second and a half: her hand waits for no step.
    expect(Math.max(...heights(moments.slice(0, 90), hand)) - low).toBeGreaterThan(0.2)
    expect(faultsOf(sarah.options.bones, moments).get('leaps')).toBeUndefined()
  }
})

it('sits up from the floor without a leap, where a clip has only begun to get her up', async () => {
  const sarah = await sarahWithClips()
  // Time spent computing doesn't count on this clock, so the result doesn't hang on how fast the
  // machine is.
  vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
  await sarah.record({ pose: 'lie-back' })
  const planned = vi.spyOn(sarah.director, 'wayTo')
  sarah.director.release()
  const begun = await sarah.goOn({ clip: HAPPY_JUMP.id }, 480)
  // Makes sure that a way was planned for the clip, and that 480 ms in she is still on that one.
  expect(planned).toHaveBeenCalledOnce()
  // The last moment before the change goes in front, so that a leap at the change itself is found
  // as well.
  const moments = [...begun.slice(-1), ...(await sarah.goOn({ stance: 'Ps004.sit' }))]
  const faults = faultsOf(sarah.options.bones, moments)
  for (const what of ['leaps', 'sinks'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([
  ['on her heels', 4],
  ['lying', 12],
])('woken from her nap %s she gets up over her feet, there where she is', async (_, seconds) => {
  const sarah = await sarahWithClips([NAP])
  // Her body is measured meanwhile, in no time of hers.
  vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
  await sarah.goOn({ clip: NAP.id }, 1000 * seconds)
  const moments = await sarah.goOn({ stance: 'natural' })
  const [hips, ...feet] = ['root.x', 'foot.l', 'foot.r'].map((name) => {
    const bone = sarah.options.bones.findIndex((one) => one.name === name)
    return moments.map(({ bones }) => new Vector3().setFromMatrixPosition(bones[bone]))
  })
  // She has to start low and end standing, else the checks of the way between would say little.
  expect(hips[0].y).toBeLessThan(0.3)
  const home = hips.at(-1)!
  expect(home.y).toBeGreaterThan(0.8)
  // Measured on the floor only, from where she ends up: at no moment are her hips half a metre or
  // more away from there.
  expect(Math.max(...hips.map(({ x, z }) => Math.hypot(x - home.x, z - home.z)))).toBeLessThan(0.5)
  // Ankles count only while her hips are above half a metre. Lower down her feet may be anywhere,
  // as when she lies.
  const ankles = feet.flatMap((places) => places.filter((_, i) => hips[i].y > 0.5).map(({ y }) => y))
  expect(Math.max(...ankles)).toBeLessThan(0.2)
  const slides = faultsOf(sarah.options.bones, moments).get('knee slides')
  // No entry means that no such slide was found, which counts as 0 m.
  expect(slides?.metres ?? 0).toBeLessThan(0.01)
})

/** So high a joint is when she rests on it, metres: she rises over her seat, then over her knees. */
const BEARING = { 'c_leg_stretch.l': 0.05, 'c_leg_stretch.r': 0.05, 'root.x': 0.16 }

it.each([
  [9, 1200],
  // Once she sits her legs come round.
  [30, 2000],
])('woken %i s into her nap she keeps on the floor for %i ms what bears her', async (seconds, ms) => {
  const sarah = await sarahWithClips([NAP])
  vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
  await sarah.goOn({ clip: NAP.id }, 1000 * seconds)
  const moments = await sarah.goOn({ stance: 'natural' }, ms)
  const hangs = moments.map(({ bones }) => {
    const high = Object.entries(BEARING).map(([name, height]) => {
      const bone = sarah.options.bones.findIndex((one) => one.name === name)
      return bones[bone].elements[13] - height
    })
    // The joint nearest to its resting height counts, as one that bears her is enough. With a knee
    // at 0.08 m and her hips at 0.40 m this is min(0.03, 0.24) = 0.03, within the 5 cm allowed.
    return Math.min(...high)
  })
  expect(Math.max(...hangs)).toBeLessThan(0.05)
})

/** How high the lowest point of her skin and her clothes is, metres. */
function lowestOf(sarah: MovingSarah, moments: readonly Moment[]): number[] {
  const { bones, offsets } = bearingSkin(sarah.options.bones)
  return moments.map((moment) => {
    // One height for each point of the skin: `SHARES` entries in a row belong to the same point,
    // each for one bone that moves it.
    const heights = new Float32Array(bones.length / SHARES)
    for (const [k, bone] of bones.entries()) {
      const [x, y, z, weight] = offsets.subarray(4 * k)
      const { elements: e } = moment.bones[bone]
      // The height row of the bone's matrix times the entry's four numbers. The translation is
      // scaled by the weight here, so x, y and z have to carry the weight already. The entries of
      // a point add up to its height.
      heights[Math.floor(k / SHARES)] += e[1] * x + e[5] * y + e[9] * z + e[13] * weight
    }
    return Math.min(...heights)
  })
}

it.each([
  [NAP, 9],
  [SITTING, 4],
  [SITTING, 9],
])(
  'keeps her shoes out of the floor as she gets up from it where she breaks off a clip (%#)',
  async (clip, seconds) => {
    const sarah = await sarahWithClips([clip])
    vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
    await sarah.goOn({ clip: clip.id }, 1000 * seconds)
    const moments = await getsUp(sarah, 2500)
    // The lowest point over all moments decides, so a single dip of 3.7 cm below zero fails.
    expect(Math.min(...lowestOf(sarah, moments))).toBeGreaterThan(-0.037)
  },
)

it('takes her arm off her face at once when she is woken from her nap', async () => {
  const sarah = await sarahWithClips([NAP])
  vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
  await sarah.goOn({ clip: NAP.id }, 9000)
  const moments = await getsUp(sarah, 4000)
  const place = (name: string) => {
    const bone = sarah.options.bones.findIndex((one) => one.name === name)
    return moments.map(({ bones }) => new Vector3().setFromMatrixPosition(bones[bone]))
  }
  const [neck, head, elbow, hand] = ['neck.x', 'head.x', 'c_forearm_stretch.r', 'middle2.r'].map(place)
  // As the viewer sees her, from the front: over the middle of her face and no farther off than this (metres).
  const covers = head.map((from, i) => {
    // A point 9 cm beyond the head bone, on the line from the neck through it. Dropping z
    // afterwards leaves the view from the front, so an arm counts as covering her however far
    // before her face it is.
    const face = from.clone().sub(neck[i]).setLength(0.09).add(from).setZ(0)
    const arm = new Line3(elbow[i].clone().setZ(0), hand[i].clone().setZ(0))
    return arm.closestPointToPoint(face, true, new Vector3()).distanceTo(face) < 0.1
  })
  // 60 moments make a second. The covered ones are added up over the whole 4 s, whether or not
  // they follow each other.
  expect(covers.filter(Boolean).length / 60).toBeLessThan(1)
})

it.each(['legs-out-lean-back', 'hug-knees'])(
  'gets her feet under her before a clip out of "%s"',
  async (pose) => {
    const sarah = await sarahWithClips()
    vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
    await sarah.record({ pose })
    sarah.director.release()
    const moments = await sarah.goOn({ clip: HAPPY_JUMP.id }, 2500)
    const off = imbalance(sarah.director.anatomy.problem!.volumes, moments)
    // Rules out null first: the fallback to 0 in the next check would let it pass as perfect
    // balance.
    expect(off).not.toContain(null)
    expect(Math.max(...off.map((metres) => metres ?? 0))).toBeLessThan(0.2)
  },
)
