import type { Clip } from '../../motion/library'
import { swing } from './moves'
import { STRAIGHT_TAIL } from './poses'

const WALK = { period: 0.6, speed: 0.21 }
const RUN = { period: 0.4, speed: 0.7 }
const perStride = (gait: { period: number }, times = 1) => times / gait.period

export const WALKING: Clip = {
  id: 'walk',
  label: 'Walk',
  category: 'Locomotion',
  aliases: ['trot', 'pad along', '走路', '散步'],
  face: { smile: 0.4, channels: { jawOpen: 0.2, tongueOut: 0.7 } },
  motion: {
    seconds: WALK.period * 4,
    loop: true,
    speed: WALK.speed,
    heading: -26,
    gait: {
      period: WALK.period,
      stance: 0.6,
      lift: 4.2,
      flick: 32,
      // Each hind paw is followed by the forepaw of its side.
      lands: { hindL: 0, foreL: 0.25, hindR: 0.5, foreR: 0.75 },
    },
    poses: [
      [0, { head: { turn: 0 } }],
      [0.7, { head: { turn: 10 } }],
      [1.8, { head: { turn: -10 } }],
    ],
    layers: [
      () => ({ body: { y: -1 }, head: { pitch: -4 }, tail: { pitch: -6, tilt: STRAIGHT_TAIL } }),
      swing('body', 'y', 0.7, perStride(WALK, 2), 0.1),
      // Over the forepaw that bears her; her hips roll the other way, and her head is the last to come.
      swing('body', 'x', 1.2, perStride(WALK), 0.05),
      swing('body', 'tilt', 6, perStride(WALK), 0.55),
      swing('body', 'turn', 5, perStride(WALK), 0.2),
      swing('spine', 'turn', -9, perStride(WALK), 0.25),
      swing('spine', 'tilt', -9, perStride(WALK), 0.7),
      swing('head', 'tilt', 5, perStride(WALK), 0.3),
      swing('head', 'pitch', 3.5, perStride(WALK, 2), 0.3),
      swing('neck', 'pitch', 5, perStride(WALK, 2), 0.2),
      swing('tail', 'turn', 32, perStride(WALK), 0.1),
    ],
  },
}

export const RUNNING: Clip = {
  id: 'hello-run',
  label: 'Run',
  category: 'Locomotion',
  aliases: ['gallop', 'zoomies', '跑步', '奔跑', '跑起来'],
  face: { smile: 0.7, channels: { jawOpen: 0.35, tongueOut: 0.7 } },
  motion: {
    seconds: RUN.period * 4,
    fps: 40,
    loop: true,
    speed: RUN.speed,
    // Seen quite from the side, her tail would leave the picture.
    heading: -24,
    path: () => ({ x: 0.1, z: 1.6, turn: 0 }),
    gait: {
      period: RUN.period,
      stance: 0.32,
      lift: 5.2,
      flick: 45,
      lands: { hindL: 0, hindR: 0.1, foreL: 0.48, foreR: 0.58 },
    },
    layers: [
      () => ({
        body: { y: 0.6 },
        head: { pitch: 2 },
        neck: { pitch: 8 },
        // Held high: streaming behind her, it would leave a picture taken from her side.
        tail: { pitch: 45, tilt: STRAIGHT_TAIL },
      }),
      // Nose up as the hind legs drive, down as the forelegs catch her; in between she flies and gathers.
      swing('body', 'pitch', 15, perStride(RUN), 0.45),
      swing('body', 'y', 2.6, perStride(RUN, 2), 0.05),
      swing('spine', 'pitch', 13, perStride(RUN), 0.6),
      swing('neck', 'pitch', -7, perStride(RUN), 0.5),
      swing('head', 'pitch', 4, perStride(RUN), 0.6),
      swing('ears', 'tilt', 6, perStride(RUN), 0.5),
      swing('tail', 'pitch', 8, perStride(RUN), 0.7),
      swing('head', 'tilt', 3, perStride(RUN, 0.5)),
    ],
  },
}
