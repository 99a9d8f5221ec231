/**
 * Changes her pose, stance and clip a hundred times at random, each in the middle of the one before, and lists
 * where a joint leaps between two frames or sinks into the floor. What a clip moves by itself is no leap.
 *
 *   npx tsx test/changes.ts [SEED…]   after a build
 */
import { simulatedClock } from './browser/simulation'
import { Lab } from './browser/stage'

const CHANGES = 100
const FRAME = 1000 / 60 // ms
const LASTS = { least: 300, more: 3500 } // ms
/** Metres between two frames, beyond what the clip moves by itself. */
const LEAP = 0.1
/** Metres under the floor, by a joint's middle. */
const SUNK = 0.02

const STANCES = [
  '',
  'Ps001.heart',
  'Ps004.sit',
  'Ps005.sit',
  'Ps007.stand',
  'Ps008.kneel',
  'Ps010.stand',
  'Ps011.stand',
]

interface Fault {
  readonly what: 'leaps' | 'sinks'
  readonly joint: string
  readonly metres: number
  /** Since the change, ms. */
  readonly at: number
}

const lab = await Lab.open()
const { page, until, call } = await lab.stage({
  character: 'sarah',
  // A level that draws every frame of the display while she moves.
  query: { quality: 'balanced' },
  before: await simulatedClock(),
})
await until('ready', 90)
await call('visible', true)

const { poses, clips } = await page.evaluate(() => ({
  poses: window.puppy.catalogue()?.studio.poses?.library.map(({ id }) => id) ?? [],
  clips: [...(window.character.motion?.clips.keys() ?? [])],
}))
const kinds = [
  { member: 'pose', ids: poses, args: [] },
  { member: 'look', ids: STANCES, args: ['body'] },
  { member: 'play', ids: clips, args: [] },
]
await waitForPoses()

const seeds = process.argv.length > 2 ? process.argv.slice(2).map(Number) : [7]
let faults = 0
for (const seed of seeds) faults += await changeAtRandom(seed)
console.log(`${faults} faults in ${seeds.length * CHANGES} changes`)
await lab.close()

async function changeAtRandom(start: number): Promise<number> {
  let seed = start
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647
  }
  let count = 0
  const done: string[] = []
  for (let change = 0; change < CHANGES; change++) {
    const { member, ids, args } = kinds[Math.floor(random() * kinds.length)]
    const id = ids[Math.floor(random() * ids.length)]
    const ms = LASTS.least + random() * LASTS.more
    const own = member === 'play' ? await fastest(id) : 0
    // Her answer comes only as the simulated time goes on.
    const asked = call(member, ...args, id)
    for (const { what, joint, metres, at } of await watch(ms, own)) {
      const far = `${(metres * 100).toFixed(0)} cm at ${at.toFixed(0)} ms`
      console.log(`${start}, ${change}: ${joint} ${what} ${far} of ${member} "${id}"`)
      console.log(`   after ${done.slice(-4).join(', ')}`)
      count++
    }
    await asked
    done.push(`${member} "${id}" for ${ms.toFixed(0)} ms`)
  }
  return count
}

/** Lets no time pass while a pose is being solved: the worker takes real time, which isn't hers. */
function waitForPoses(): Promise<void> {
  return page.evaluate(() => {
    const director = window.character.poseDirector!
    const solve = director.solveSpecAsync.bind(director)
    director.solveSpecAsync = (spec) => window.simulation.hold(solve(spec))
  })
}

/** Has a clip ready, and gives the farthest that it moves a joint in one frame by itself (metres). */
function fastest(id: string): Promise<number> {
  return page.evaluate(
    async ({ id, FRAME }) => {
      const { frames, fps } = await window.character.motion!.prepare(id)
      let most = 0
      for (let k = 1; k < frames.length; k++) {
        // A joint's place is the last column of its three rows.
        for (let i = 3; i < frames[k].length; i += 12) {
          const [x, y, z] = [0, 4, 8].map((row) => frames[k][i + row] - frames[k - 1][i + row])
          most = Math.max(most, Math.hypot(x, y, z))
        }
      }
      return (most * fps * FRAME) / 1000
    },
    { id, FRAME },
  )
}

/** Lets time pass, and gives the worst leap and the deepest joint when they are faults. */
function watch(ms: number, own: number): Promise<Fault[]> {
  return page.evaluate(
    async ({ ms, own, FRAME, LEAP, SUNK }) => {
      const leap = { what: 'leaps' as const, joint: '', metres: LEAP + own, at: 0 }
      const depth = { what: 'sinks' as const, joint: '', metres: SUNK, at: 0 }
      let before: number[][] | null = null
      for (let at = 0; at < ms; at += FRAME) {
        await window.simulation.run(FRAME)
        const { bones } = window.character.options!
        const now = bones.map(({ node }) => node.matrixWorld.elements.slice(12, 15))
        for (const [i, place] of now.entries()) {
          const { name } = bones[i]
          const metres = before ? Math.hypot(...place.map((value, axis) => value - before![i][axis])) : 0
          if (metres > leap.metres) Object.assign(leap, { joint: name, metres, at })
          if (-place[1] > depth.metres) Object.assign(depth, { joint: name, metres: -place[1], at })
        }
        before = now
      }
      return [leap, depth].filter(({ joint }) => joint)
    },
    { ms, own, FRAME, LEAP, SUNK },
  )
}
