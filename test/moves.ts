/**
 * Plays each of her clips out of her stance and back at 60 frames a second, and lists its worst moments: what slides
 * under her weight, what leaps or sinks, and shins that meet. Flips and kicks leap by right. It moves her body alone,
 * so all of them take seconds.
 *
 *   npx tsx test/moves.ts [STANCE] [CLIP...]   after `npm run characters`; out of that stance and back
 *   npx tsx test/moves.ts stances              the same for every change from one stance to another
 */
import { readFile } from 'node:fs/promises'
import { faultsOf } from './fixtures/move-faults'
import { type Moment, MovingSarah } from './fixtures/moving-sarah'

const sarah = new MovingSarah()
const { bones, poses } = sarah.options
const asked = process.argv.slice(2)
if (asked[0] === 'stances') {
  const stances = [...poses.values()].filter(({ group }) => group === 'body').map(({ id }) => id)
  for (const [i, one] of stances.entries()) {
    await sarah.record({ stance: one })
    for (const other of stances.slice(i + 1)) {
      report(`${one} to ${other}`, await sarah.record({ stance: other }))
      report(`${other} to ${one}`, await sarah.record({ stance: one }))
    }
  }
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

function report(title: string, moments: readonly Moment[]): void {
  for (const [what, { joint, metres, at, frames }] of faultsOf(bones, moments)) {
    const cm = (metres * 100).toFixed(1)
    console.log(`${title}: ${joint}: ${what}, ${cm} cm at ${at.toFixed(2)} s (${frames.size} frames)`)
  }
}
