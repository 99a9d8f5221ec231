/*
 * Bakes one-second motions with a single key pose at 0.5 s and compares how far a paw rises above
 * its rest height when different paws move along with it.
 */
import { expect, test } from 'vitest'
import { FLESH, PUPPET } from '../puppy/puppet'
import { bake } from './bake'
import { PuppetRig } from './puppet'

const rig = new PuppetRig(PUPPET)
const ahead = { z: 6 }

/** How high a paw gets in half a second in which some of them move, metres. */
function highest(paw: string, moved: Record<string, typeof ahead>): number {
  const { frames } = bake(rig, { seconds: 1, poses: [[0.5, moved]] }, FLESH)
  const joint = rig.find(paw)
  return Math.max(...frames.map(({ at }) => at[joint].y - rig.rest[joint].y))
}

test('she picks up a paw to move it, but never both of a pair: that half of her would hover', () => {
  expect(highest('fore_paw.l', { foreL: ahead })).toBeGreaterThan(0.01)
  expect(highest('fore_paw.l', { foreL: ahead, hindR: ahead })).toBeGreaterThan(0.01)
  // `bake` lowers both lifts again until the pair clears the floor by about `SKIM`, 0.2 cm or
  // 0.002 m, which this limit just admits.
  expect(highest('fore_paw.l', { foreL: ahead, foreR: ahead })).toBeLessThan(0.003)
  expect(highest('hind_paw.r', { hindL: ahead, hindR: ahead })).toBeLessThan(0.003)
})
