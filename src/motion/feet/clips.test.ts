import { expect, it, vi } from 'vitest'
import { clipFiles } from '../../../maker/motion/library'
import { perform } from '../../../maker/person/acting/act'
import { ACTOR, FLESH } from '../../../maker/sarah/actor'
import { RUNNING, WALK } from '../../../maker/sarah/clips/gaits'
import { HAPPY_JUMP } from '../../../maker/sarah/clips/joys'
import { POSED_BONES } from '../../../maker/sarah/skeleton'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'

it('walks, runs and jumps off from any place without sliding a foot that bears her', async () => {
  const clips = [WALK, RUNNING, HAPPY_JUMP]
  const play = (act: (typeof WALK)['motion']) => perform(ACTOR, act)
  const set = { figure: ACTOR, play, bones: POSED_BONES, flesh: FLESH, clips, compact: true }
  const files = new Map(clipFiles(set, () => {}).map(({ path, bytes }) => [path.split('/').at(-1), bytes]))
  const href = 'http://sarah.test/'
  vi.stubGlobal('location', { href })
  const read = (address: URL | string) => new Uint8Array(files.get(new URL(address).pathname.slice(1))!)
  vi.stubGlobal('fetch', async (address: URL | string) => new Response(read(address)))
  const sarah = new MovingSarah()
  await sarah.motion.load(`${href}library.json`)
  // The last one stands a step to her left.
  for (const stance of ['natural', 'Ps010.stand']) {
    for (const { id } of clips) {
      await sarah.record({ stance })
      const faults = faultsOf(sarah.options.bones, await sarah.record({ clip: id }))
      expect(faults.get('foot slides'), `${id} out of ${stance}`).toBeUndefined()
    }
  }
})
