import { ramp } from '../../motion/curve'
import type { Clip } from '../../motion/library'
import { posed, released } from '../../motion/pose'
import { across, breath, during, swing, wag } from './moves'
import { BOW, LIE, type PuppyPose, SIT } from './poses'

export const LOOK_AROUND: Clip = {
  id: 'short-breathe-and-look-around',
  label: 'Look around',
  category: 'Idle',
  aliases: ['look around', 'sniff', '四处看', '闻闻'],
  motion: {
    seconds: 5.6,
    poses: [
      [0.25, { head: { turn: 0, pitch: 2 }, ears: { tilt: 0 } }],
      [
        0.75,
        { head: { turn: 38, pitch: -4, tilt: 4 }, spine: { turn: 6 }, body: { x: 0.7 }, ears: { tilt: 10 } },
      ],
      [
        1.5,
        { head: { turn: 42, pitch: -6, tilt: 7 }, spine: { turn: 8 }, body: { x: 0.8 }, ears: { tilt: 8 } },
      ],
      [
        2.15,
        {
          head: { turn: -30, pitch: 4, tilt: -4 },
          spine: { turn: -6 },
          body: { x: -0.8 },
          ears: { tilt: 2 },
        },
      ],
      // Something on the floor smells of somebody.
      [
        2.9,
        {
          head: { turn: -22, pitch: 24 },
          neck: { pitch: 34 },
          body: { pitch: 9, x: -0.8 },
          spine: { pitch: 12 },
        },
      ],
      [
        3.9,
        {
          head: { turn: -8, pitch: 26 },
          neck: { pitch: 36 },
          body: { pitch: 10, x: -0.2 },
          spine: { pitch: 12 },
        },
      ],
      [
        4.6,
        {
          head: { turn: 4, pitch: -7 },
          neck: { pitch: 0 },
          body: { pitch: 0 },
          spine: { pitch: 0 },
          ears: { tilt: 8 },
        },
      ],
    ],
    layers: [
      // Deep enough to be seen at a phone's size.
      breath(1.4, 4),
      during(swing('head', 'pitch', 2.6, 4.5), 2.8, 4),
      during(swing('neck', 'pitch', 2, 4.5, 0.2), 2.8, 4),
      during(wag(1.5, 26, 2), 0.5, 5.4, 0.6),
      // An ear flicks at what she hears, first on the side she turns to.
      during(swing('earL', 'tilt', 45, 3), 1, 1.6, 0.12),
      during(swing('earR', 'tilt', 45, 3), 2.2, 2.8, 0.12),
      during(swing('earL', 'tilt', 45, 3), 4.6, 5.1, 0.12),
    ],
  },
}

export const SITTING: Clip = {
  id: 'sit',
  label: 'Sit',
  category: 'Poses',
  aliases: ['sit down', 'sit pretty', '坐下', '坐着', '坐好'],
  face: { smile: 0.5 },
  motion: {
    seconds: 7,
    ...across(38, -2, [0.1, 0.55], [6.2, 6.7]),
    poses: [
      [0.38, { head: { pitch: 8, turn: -14 }, body: { y: 0.5, pitch: 3, z: 0 } }],
      // Down with a bump, and up straight out of it.
      [0.85, posed(SIT, { body: { y: -7.8, pitch: -41 }, head: { pitch: 9, tilt: 0, turn: -34 } })],
      [1.1, posed(SIT, { head: { pitch: -9 }, ears: { tilt: 9 } })],
      [1.4, posed(SIT, { head: { pitch: -2 }, ears: { tilt: 0 } })],
      [2.1, { head: { tilt: 0, turn: -36 }, ears: { tilt: 0 } }],
      [2.45, { head: { tilt: -17, turn: -38, pitch: -5 }, ears: { tilt: 12 } }],
      [3.3, { head: { tilt: -15, turn: -38, pitch: -4 }, ears: { tilt: 6 } }],
      // Something went by overhead.
      [3.75, { head: { tilt: 0, turn: 8, pitch: -20 }, neck: { pitch: -6 }, ears: { tilt: 10 } }],
      [4.5, { head: { tilt: 4, turn: 22, pitch: -17 }, neck: { pitch: -6 }, ears: { tilt: 6 } }],
      [5, { head: { tilt: 0, turn: -34, pitch: 0 }, neck: { pitch: 0 }, ears: { tilt: 0 } }],
      [5.6, posed(SIT, { head: { pitch: 0, tilt: 0, turn: -36 } })],
      [5.85, { body: { pitch: -30, y: -6.4, z: 4 }, head: { pitch: 8 } }],
      [6.4, posed(released(SIT), { body: { pitch: 3, y: 0.3, z: 0 }, head: { pitch: -3, turn: -12 } })],
    ],
    layers: [breath(1.75), during(wag(2.4, 30, 1.2), 0.9, 5.9, 0.5)],
  },
}

/** Flat on the floor on one hip, forepaws ahead. */
const FLAT: PuppyPose = posed(LIE, {
  body: { y: -8, tilt: -7 },
  spine: { tilt: 5 },
  hindL: { x: 3, z: 5, turn: 24, swivel: 45 },
  hindR: { x: 0.5, z: 6, turn: 14, swivel: 10 },
})

export const LYING: Clip = {
  id: 'lie-down',
  label: 'Lie down',
  category: 'Poses',
  aliases: ['lie', 'lay down', '趴', '趴下', '趴着', '趴一下', '趴一会', '卧倒'],
  face: { smile: 0.4 },
  motion: {
    seconds: 9,
    lies: true,
    ...across(46, -4, [0.1, 0.75], [7.9, 8.6]),
    poses: [
      [0.3, { head: { pitch: 8, turn: -10 }, body: { y: 0.3, pitch: 0, tilt: 0 } }],
      [0.85, { head: { pitch: 10, turn: -30 }, body: { y: -0.6 } }],
      // Elbows first, then the rest of her drops.
      [
        1.25,
        {
          body: { pitch: 24, y: -1, z: 0 },
          foreL: { x: 0.5, z: 6 },
          foreR: { x: -0.5, z: 6 },
          hindL: { x: 0, z: 0, turn: 0, swivel: 0 },
          hindR: { x: 0, z: 0, turn: 0, swivel: 0 },
        },
      ],
      [1.75, posed(FLAT, { head: { pitch: 10, turn: -34 }, spine: { tilt: 0 } })],
      [2.05, posed(FLAT, { head: { pitch: -3, tilt: 0, turn: -36 }, neck: { pitch: 0 } })],
      [2.9, { head: { pitch: -2, turn: -38, tilt: -7 }, ears: { tilt: 0 } }],
      [3.3, { head: { pitch: -5, turn: -12, tilt: 5 }, ears: { tilt: 9 } }],
      [4, { head: { pitch: -4, turn: -10, tilt: 6 }, neck: { pitch: 0 }, ears: { tilt: 6 } }],
      // Chin down on her paws with a sigh, and a look up from there.
      [4.9, { head: { pitch: 14, turn: -26, tilt: -4 }, neck: { pitch: 66 }, ears: { tilt: 0 } }],
      [6.7, { head: { pitch: 12, turn: -30, tilt: -10 }, neck: { pitch: 66 } }],
      [7.2, posed(FLAT, { head: { pitch: -6, turn: -32, tilt: 0 }, neck: { pitch: 0 } })],
      [
        7.6,
        {
          body: { pitch: -12, y: -4, z: 0, tilt: 0 },
          spine: { tilt: 0 },
          hindL: { x: 1.5, z: 4, swivel: 20 },
          hindR: { x: -1, z: 4, swivel: -10 },
        },
      ],
      [8.1, posed(released(FLAT), { body: { y: 0.3, pitch: 2 }, head: { pitch: -2, turn: -20 } })],
    ],
    layers: [breath(2.25, 2.5), during(wag(1.5, 20, 0.6), 1.8, 7.6, 0.6)],
  },
}

export const STANDING_UP: Clip = {
  id: 'stand',
  label: 'Stand up',
  category: 'Poses',
  aliases: ['stand up', 'get up', '站起来', '起立', '站好', '站一会'],
  face: { smile: 0.5 },
  motion: {
    seconds: 4.4,
    ...across(38, -2, [0.05, 0.45], [3.6, 4.1]),
    poses: [
      [0.3, { body: { y: 0.3, pitch: 2, z: 0 } }],
      [0.8, posed(SIT, { head: { pitch: 8, turn: -34 } })],
      [1.1, posed(SIT, { head: { pitch: -2 }, ears: { tilt: 0 }, neck: { pitch: 0 } })],
      // Her weight goes ahead on to the forepaws, and her bottom comes after it.
      [
        1.3,
        {
          body: { pitch: -26, y: -6.4, z: 4.5 },
          head: { pitch: 13 },
          neck: { pitch: 8 },
          tail: { pitch: 10 },
        },
      ],
      // Up, and taller than she is.
      [
        1.75,
        posed(released(SIT), {
          body: { pitch: -7, y: 1, z: 0 },
          head: { pitch: -15, turn: -36 },
          neck: { pitch: -14 },
          tail: { pitch: -16 },
          ears: { tilt: 16 },
        }),
      ],
      [
        2.05,
        { body: { pitch: -4, y: 0.2 }, head: { pitch: -7, tilt: 0 }, neck: { pitch: -8 }, ears: { tilt: 2 } },
      ],
      [2.2, { foreL: { y: 0 }, foreR: { y: 0 } }],
      // Ready for anything: she treads on the spot.
      [2.34, { foreL: { y: 4.5, pitch: 35 }, body: { x: -0.8 }, head: { tilt: -7 } }],
      [2.48, { foreL: { y: 0, pitch: 0 }, foreR: { y: 0 } }],
      [2.62, { foreR: { y: 4.5, pitch: 35 }, body: { x: 0.8 }, head: { tilt: 7 } }],
      [2.76, { foreR: { y: 0, pitch: 0 } }],
      [2.95, { body: { x: 0 }, head: { tilt: -6 } }],
      [
        3.5,
        {
          body: { pitch: -4, y: 0.3 },
          head: { pitch: -8, turn: -36, tilt: -8 },
          neck: { pitch: -8 },
          tail: { pitch: -16 },
        },
      ],
    ],
    layers: [breath(2.2), during(wag(3, 32, 3), 1.7, 4.3, 0.4)],
  },
}

/** Curled to her left, chin on her paws, tail round her hip. */
const CURLED: PuppyPose = posed(LIE, {
  body: { y: -8, tilt: -9 },
  spine: { turn: 60, pitch: 14 },
  neck: { pitch: 80 },
  head: { turn: 66, pitch: 7, tilt: 17 },
  foreL: { x: 3, z: 3, turn: 30 },
  foreR: { x: 4, z: 5, turn: 30 },
  tail: { turn: -60, pitch: -130, tilt: -150 },
})

/** Her body lies across the stage, so that the curl brings her face round to the viewer. */
const BED = { turn: -76, from: 0.9, to: 2.1, up: 38.6, back: 39.6 }

export const NAP: Clip = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  // She can't sleep with her eyes open.
  face: { channels: { eyeBlinkLeft: 1, eyeBlinkRight: 1 } },
  motion: {
    seconds: 42,
    fps: 20,
    lies: true,
    gait: {
      period: 0.4,
      stance: 0.55,
      lift: 1.6,
      lands: { hindL: 0, foreR: 0.05, hindR: 0.5, foreL: 0.55 },
      from: BED.from,
      to: BED.back,
    },
    path: (time) => ({
      x: 0,
      z: 0,
      turn: BED.turn * ramp(time, BED.from, BED.to) * (1 - ramp(time, BED.up, BED.back)),
    }),
    poses: [
      // Her head sinks, comes up once more, and then she goes down after it.
      [0.7, { head: { pitch: 17 }, neck: { pitch: 14 }, body: { y: -0.8 } }],
      [1.1, { head: { pitch: 4 }, neck: { pitch: 4 }, body: { y: -0.4 } }],
      [2, { head: { pitch: 8, turn: 12 }, neck: { pitch: 10 }, spine: { turn: 6 }, body: { y: -1 } }],
      [
        2.9,
        posed(LIE, {
          body: { y: -8, tilt: 0 },
          head: { pitch: 2, turn: 24, tilt: 0 },
          neck: { pitch: 10 },
          spine: { turn: 12, pitch: 0 },
          tail: { turn: 0, pitch: 0, tilt: 0 },
        }),
      ],
      [4.8, CURLED],
      [37, CURLED],
      [
        38,
        posed(LIE, {
          body: { y: -7, tilt: 0 },
          head: { pitch: 6, turn: 20, tilt: 4 },
          neck: { pitch: 10 },
          spine: { turn: 10, pitch: 0 },
          tail: { turn: -15, pitch: -25, tilt: -20 },
        }),
      ],
      [
        38.7,
        posed(released(LIE), {
          foreL: { turn: 0 },
          foreR: { turn: 0 },
          body: { y: -0.8 },
          spine: { turn: 0 },
          head: { turn: 10, tilt: 0 },
          neck: { pitch: 4 },
          tail: { turn: 0, pitch: 0, tilt: 0 },
        }),
      ],
      // A long stretch before she opens her eyes.
      [
        39.7,
        {
          body: { pitch: 0, y: -0.4, z: 0 },
          foreL: { x: 0, z: 0 },
          foreR: { x: 0, z: 0 },
          head: { pitch: 4, turn: 0 },
        },
      ],
      [40.4, posed(BOW, { head: { pitch: -18 }, ears: { tilt: 0 } })],
      [41, posed(BOW, { body: { pitch: 31 }, head: { pitch: -22, tilt: 5 } })],
      [41.7, posed(released(BOW), { body: { y: 0.3 }, head: { pitch: -3, tilt: 0 } })],
    ],
    layers: [
      breath(4.2, 3.5),
      // Dreaming of a run.
      during(swing('foreR', 'pitch', 14, 3), 21.5, 23.2, 0.3),
      during(swing('hindL', 'pitch', 10, 3, 0.3), 22, 23.8, 0.3),
      during(swing('earL', 'tilt', 9, 2.5), 22.4, 23.6, 0.3),
      during(swing('head', 'pitch', 1.5, 1.5), 21.8, 24, 0.5),
    ],
  },
}
