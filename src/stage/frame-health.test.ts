/*
 * Feeds invented frame times to the meter and compares the lines it logs. No real clock is
 * involved, so gaps, causes and rounding come out the same on each run.
 */
import { expect, it } from 'vitest'
import { FrameHealth, type PaintedFrame } from './frame-health'

const INTERVAL = 1000 / 60
const MOVING: PaintedFrame = { moving: true, interval: INTERVAL, work: 5, render: 3, size: '400x800' }

/** Feeds moving frames for that long, an interval apart but for the gaps named by their index. */
function run(ms: number, odd: Record<number, Partial<PaintedFrame> & { gap?: number }> = {}) {
  const lines: string[] = []
  const health = new FrameHealth((line) => lines.push(line))
  let now = 1000
  for (let index = 0; now <= 1000 + ms + 0.01; index++) {
    health.painted(now, { ...MOVING, ...odd[index] })
    // A gap belongs to the frame it leads up to, hence the look at the next index.
    now += odd[index + 1]?.gap ?? INTERVAL
  }
  health.end()
  return lines
}

it('reports stretches of a second and more, and long ones every 30 s', () => {
  expect(run(900)).toEqual([])
  expect(run(1000)).toEqual([
    'frame health: 1s 61fps gap p50/p95/max 16.7/16.7/16.7 missed 0 hitch 0 held 0 work/render/mask p95 5/3/0 geo p95/max 0/0 resize 0',
  ])
  expect(run(75_000)).toHaveLength(3)
})

it('tells missed frames from hitches and what a hitch came from', () => {
  const [first, why, layers] = run(2000, {
    10: { gap: 40 },
    20: { gap: 50 },
    39: { work: 30, phases: { fit: 2, layers: 20, layerTalk: 14 }, programs: 3, textures: 8 },
    40: { gap: 50, programs: 5, textures: 8 },
    60: { size: '500x800' },
    61: { gap: 60 },
  })
  // Gaps of 40, 50, 50 and 60 ms miss 1 + 2 + 2 + 3 frames; 40 stays under the hitch limit of 2.5
  // intervals, about 41.7 ms.
  expect(first).toContain('missed 8 hitch 3')
  expect(first).toContain('resize 2')
  expect(why).toBe(
    'frame health: why held/slow/event/resize/other 0/1/0/1/1 slow 1 worst 30 phases 2/0/20/0/0/0/0 busy max 0 new programs/textures 2/0',
  )
  expect(layers).toBe('frame health: layers motion/clear/pre/talk/hands/guards/view 0/0/0/14/0/0/0')
})

it('blames native events and frames that were kept back', () => {
  const lines: string[] = []
  const health = new FrameHealth((line) => lines.push(line))
  health.painted(1000, MOVING)
  health.busy(40)
  health.painted(1100, MOVING)
  health.kept()
  health.painted(1200, MOVING)
  health.painted(2100, MOVING)
  // The still frame ends the stretch at 2100, so its own gap isn't counted; 1100 ms is long enough
  // to report. The three gaps before it count as event, held and other.
  health.painted(2200, { ...MOVING, moving: false })
  expect(lines[1]).toContain('why held/slow/event/resize/other 1/0/1/0/1')
  expect(lines[1]).toContain('busy max 40')
})
