/**
 * Plays each of her clips out of her stance and back at 60 frames a second, and lists its worst moments: what slides
 * under her weight, what leaps or sinks, and shins that meet. Flips and kicks leap by right. It moves her body alone,
 * so all of them take seconds.
 *
 *   npx tsx test/moves.ts [STANCE] [CLIP...]   after `npm run characters`; out of that stance and back
 *   npx tsx test/moves.ts stances              the same for every change from one stance to another
 *   npx tsx test/moves.ts poses [POSE...]      the same between poses of the library: all of them take ten minutes.
 *                                              Also where nothing bears her for longer than a step takes
 */
import { readFile } from 'node:fs/promises'
import { POSE_LIBRARY } from '../src/poses/written/pose-library'
import { imbalance } from './fixtures/balance'
import { faultsOf } from './fixtures/move-faults'
import { type Moment, MovingSarah } from './fixtures/moving-sarah'

/** She may be so far out of balance (metres), and otherwise for no more frames than this. */
const FALLS = { far: 0.05, frames: 12 }

const sarah = new MovingSarah()
const { bones, poses } = sarah.options
const asked = process.argv.slice(2)
if (asked[0] === 'stances') {
  const stances = [...poses.values()].filter(({ group }) => group === 'body')
  await eachWay(stances.map(({ id }) => ({ id, move: { stance: id } })))
} else if (asked[0] === 'poses') {
  const ids = asked.length > 1 ? asked.slice(1) : POSE_LIBRARY.map(({ id }) => id)
  await eachWay(
    ids.map((id) => ({ id, move: { pose: id } })),
    reportFall,
  )
} else {
  const home = 'http://sarah.test/'
  Object.assign(globalThis, {
    location: { href: home },
    fetch: async (url: URL) =>
      new Response(new Uint8Array(await readFile(`character/sarah/runtime/motions${new URL(url).pathname}`))),
  })
  await sarah.motion.load(`${home}library.json`)
  const stance = poses.has(asked[0] ?? '') ? asked.shift()! : 'natural'
  const clips = asked.length ? asked : [...sarah.motion.clips.keys()]
  for (const clip of clips) {
    await sarah.record({ stance })
    report(clip, await sarah.record({ clip }))
  }
}

/** Goes from each of these to every other one and back. */
async function eachWay(
  ends: readonly { id: string; move: Parameters<MovingSarah['record']>[0] }[],
  further: typeof report = () => {},
): Promise<void> {
  const go = async (from: string, { id, move }: (typeof ends)[number]) => {
    const moments = await sarah.record(move)
    report(`${from} to ${id}`, moments)
    further(`${from} to ${id}`, moments)
  }
  for (const [i, one] of ends.entries()) {
    await sarah.record(one.move)
    for (const other of ends.slice(i + 1)) {
      await go(one.id, other)
      await go(other.id, one)
    }
  }
}

function report(title: string, moments: readonly Moment[]): void {
  for (const [what, { joint, metres, at, frames }] of faultsOf(bones, moments)) {
    const cm = (metres * 100).toFixed(1)
    console.log(`${title}: ${joint}: ${what}, ${cm} cm at ${at.toFixed(2)} s (${frames.size} frames)`)
  }
}

function reportFall(title: string, moments: readonly Moment[]): void {
  const off = imbalance(sarah.director.anatomy.problem!.volumes, moments).map((metres) => metres ?? 0)
  const frames = off.filter((metres) => metres > FALLS.far).length
  if (frames <= FALLS.frames) return
  const most = Math.max(...off)
  const at = (off.indexOf(most) / 60).toFixed(2)
  console.log(`${title}: falls, ${(most * 100).toFixed(1)} cm at ${at} s (${frames} frames)`)
}
