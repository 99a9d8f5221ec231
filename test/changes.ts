/**
 * Changes her pose, stance and clip a hundred times at random in the real page, each in the middle of the one before,
 * and lists where a joint leaps between two frames or sinks into the floor.
 *
 *   npx tsx test/changes.ts [SEED…]        after a build
 *   npx tsx test/changes.ts call [SEED…]   the same while she talks in a call, looks about and changes her clothes
 */
import { readFile } from 'node:fs/promises'
import { Lab } from './browser/stage'
import { faultsOf } from './fixtures/move-faults'
import type { Moment } from './fixtures/moving-sarah'
import { type Call, SarahOnPage } from './fixtures/sarah-on-page'

const CHANGES = 100
const LASTS = { least: 300, more: 3500 } // ms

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

const OUTFITS = ['casual', 'dress', 'tactical', 'swimwear']
const MOODS = ['idle', 'think', 'talk', 'happy', 'sad', 'listen']

const asked = process.argv.slice(2)
const inCall = asked[0] === 'call'
const seeds = asked.slice(Number(inCall)).map(Number)
if (!seeds.length) seeds.push(7)
const speech = (await readFile('test/fixtures/speech.pcm')).toString('base64')
const lab = await Lab.open()
const faults = await Promise.all(seeds.map(changeAtRandom))
console.log(`${faults.reduce((sum, count) => sum + count)} faults in ${seeds.length * CHANGES} changes`)
await lab.close()

async function changeAtRandom(start: number): Promise<number> {
  let seed = start
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647
  }
  const sarah = await SarahOnPage.open(lab)
  const kinds: Call[][] = [
    sarah.poses.map((id) => ['pose', id]),
    STANCES.map((id) => ['look', 'body', id]),
    sarah.clips.map((id) => ['play', id]),
  ]
  if (inCall) {
    await sarah.record(['call', true], 1000)
    kinds.push(
      OUTFITS.map((id) => ['look', 'outfit', id]),
      MOODS.map((id) => ['mood', id]),
    )
  }
  const done: string[] = []
  let count = 0
  let last: Moment[] = []
  for (let change = 0; change < CHANGES; change++) {
    const kind = kinds[Math.floor(random() * kinds.length)]
    const call = kind[Math.floor(random() * kind.length)]
    const ms = Math.round(LASTS.least + random() * LASTS.more)
    if (inCall && random() < 0.5) await sarah.say(speech)
    const moments = await sarah.record(call, ms)
    done.push(`${call.join(' ')} for ${ms} ms`)
    for (const [what, { joint, metres, at }] of faultsOf(sarah.bones, [...last, ...moments])) {
      if (what !== 'leaps' && what !== 'sinks') continue
      console.log(
        `${start}, ${change}: ${joint} ${what} ${(metres * 100).toFixed(0)} cm at ${at.toFixed(2)} s`,
      )
      console.log(`   ${done.slice(-5).join(', ')}`)
      count++
    }
    last = moments.slice(-1)
  }
  await sarah.close()
  return count
}
