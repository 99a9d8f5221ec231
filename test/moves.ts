/**
 * Plays each of her clips out of her stance and back at 60 frames a second, and lists its worst moments: what slides
 * under her weight, what leaps or sinks, and shins that meet. Flips and kicks leap by right. It moves her body alone,
 * so all of them take seconds.
 *
 *   npx tsx test/moves.ts [STANCE] [CLIP...]   after `npm run characters`; out of that stance and back
 *   npx tsx test/moves.ts stances              the same for every change from one stance to another
 *   npx tsx test/moves.ts poses [POSE...]      the same between poses of the library: all of them take an hour
 */
import { readFile } from 'node:fs/promises'
import { POSE_LIBRARY } from '../src/poses/written/pose-library'
import { faultsOf } from './fixtures/move-faults'
import { type Moment, MovingSarah } from './fixtures/moving-sarah'

const sarah = new MovingSarah()
const { bones, poses } = sarah.options
const asked = process.argv.slice(2)
if (asked[0] === 'stances') {
  const stances = [...poses.values()].filter(({ group }) => group === 'body')
  await eachWay(stances.map(({ id }) => ({ id, move: { stance: id } })))
} else if (asked[0] === 'poses') {
  const ids = asked.length > 1 ? asked.slice(1) : POSE_LIBRARY.map(({ id }) => id)
  await eachWay(ids.map((id) => ({ id, move: { pose: id } })))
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
): Promise<void> {
  for (const [i, one] of ends.entries()) {
    await sarah.record(one.move)
    for (const other of ends.slice(i + 1)) {
      report(`${one.id} to ${other.id}`, await sarah.record(other.move))
      report(`${other.id} to ${one.id}`, await sarah.record(one.move))
    }
  }
}

function report(title: string, moments: readonly Moment[]): void {
  for (const [what, { joint, metres, at, frames }] of faultsOf(bones, moments)) {
    const cm = (metres * 100).toFixed(1)
    console.log(`${title}: ${joint}: ${what}, ${cm} cm at ${at.toFixed(2)} s (${frames.size} frames)`)
  }
}
