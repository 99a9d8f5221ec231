import { expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab } from './browser/stage'

it.each(['puppy', 'sarah'])(
  'plays every clip of %s, and hands her from one to another without a jolt',
  async (character) => {
    const lab = await Lab.open()
    try {
      const { page, until } = await lab.stage({ character, before: await simulatedClock() })
      await until('ready')
      const jolts = await page.evaluate(async () => {
        const { motion, options } = window.character
        const ids = [...motion!.clips.keys()]
        motion!.pin(ids)
        let now = performance.now()
        /** The most that any joint turns in a frame while so many seconds play, radians. */
        const liveliest = (seconds: number) => {
          let most = 0
          for (const end = now + seconds * 1000; now < end; ) {
            const before = options!.current
            now += 1000 / 60
            options!.update(now)
            options!.current.forEach(({ q }, i) => {
              most = Math.max(most, q.angleTo(before[i].q))
            })
          }
          return most
        }
        /** Lets her move until the clip plays: in the middle of a jump she lands first. */
        const begin = async (id: string) => {
          let plays = false
          void motion!.play(id, { now }).then(() => {
            plays = true
          })
          let most = 0
          while (!plays) {
            most = Math.max(most, liveliest(1 / 60))
            await null
          }
          return most
        }
        const own = new Map<string, number>()
        for (const id of ids) {
          await motion!.play(id, { now })
          const { clip } = motion!.active!
          // She may still be on her way home from the one before, and set off half a second later.
          own.set(id, liveliest((clip.frames.length - 1) / clip.fps + 0.5))
          motion!.stop({ now })
          liveliest(1.5)
        }
        const found: string[] = []
        for (const [k, first] of ids.entries()) {
          for (const step of [1, 7, 18]) {
            const second = ids[(k + step) % ids.length]
            await begin(first)
            liveliest(0.4 + (k % 5) * 0.3)
            const most = Math.max(await begin(second), liveliest(1))
            const times = most / Math.max(own.get(first)!, own.get(second)!)
            if (times > 2) found.push(`${first} to ${second}: ${times.toFixed(1)} times as fast as either`)
          }
        }
        return { clips: ids.length, found }
      })
      expect(jolts.clips).toBeGreaterThan(10)
      expect(jolts.found).toEqual([])
    } finally {
      await lab.close()
    }
  },
)
