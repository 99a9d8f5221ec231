import type { Clip } from '../../motion/library'
import { posed, released } from '../../motion/pose'
import { across, aside, during, jump, swing, toViewer, wag } from './moves'
import { bothPaws, type PuppyPose, paw, UPRIGHT } from './poses'

export const HAPPY_JUMP: Clip = {
  id: 'happy-jump-female',
  label: 'Happy jump',
  category: 'Emotions',
  aliases: ['hop', 'bounce', '跳起来', '蹦一蹦'],
  face: { smile: 0.9, channels: { jawOpen: 0.3, tongueOut: 0.5 } },
  motion: {
    seconds: 2.8,
    poses: [
      ...jump({ at: 0.32, air: 0.42, height: 12 }),
      ...jump({ at: 1.06, air: 0.46, height: 15 }),
      ...jump({ at: 1.84, air: 0.46, height: 15 }),
      [0.2, { head: { pitch: 5 } }],
      [0.53, { head: { pitch: -9, tilt: 9 } }],
      [0.92, { head: { pitch: 7, tilt: 0 } }],
      [1.29, { head: { pitch: -13, tilt: -10 } }],
      [1.7, { head: { pitch: 8, tilt: 0 } }],
      [2.07, { head: { pitch: -13, tilt: 10 } }],
      [2.45, { head: { pitch: 5, tilt: 0 } }],
    ],
    layers: [during(wag(3.2, 40, 3), 0.1, 2.75)],
  },
}

const TAIL_SHOWN = aside({ lap: 4.8, turn: -122, x: 0, round: 0.7 }, [
  () => ({ head: { turn: 84, pitch: -4 }, spine: { turn: 20 }, ears: { tilt: 4 } }),
  swing('head', 'tilt', 8, 1 / 2.4),
])

export const WAG_TAIL: Clip = {
  id: 'happy-sway-standing',
  label: 'Wag tail',
  category: 'Emotions',
  aliases: ['wag', 'wag your tail', '摇尾巴'],
  face: { smile: 0.8, channels: { jawOpen: 0.25, tongueOut: 0.5 } },
  motion: {
    ...TAIL_SHOWN,
    layers: [
      ...TAIL_SHOWN.layers,
      wag(2.5, 66, 9),
      swing('body', 'x', 1.3, 2.5, 0.05),
      swing('body', 'tilt', 4, 2.5, 0.1),
      swing('body', 'y', 0.4, 5),
      () => ({ tail: { pitch: 6 }, body: { y: -0.7 } }),
    ],
  },
}

const HOORAY = bothPaws(paw(9.5, 4, 9, -8, -26))
const GATHERED = bothPaws(paw(-0.5, 4, -2, 50))

export const CHEER: Clip = {
  id: 'cheer-with-both-hands-up',
  label: 'Cheer',
  category: 'Emotions',
  aliases: ['hooray', 'celebrate', '欢呼', '好耶', '太棒了'],
  face: { smile: 1, channels: { jawOpen: 0.35, tongueOut: 0.4 } },
  motion: {
    seconds: 3.4,
    ...toViewer([0.1, 0.55], [2.8, 3.3]),
    poses: [
      [0.25, { body: { y: -3.4, pitch: 5, z: 0 }, head: { pitch: 9 } }],
      [0.6, posed(UPRIGHT, HOORAY, { body: { y: 0.2 }, head: { pitch: -16 }, ears: { tilt: 24 } })],
      [0.95, posed(UPRIGHT, GATHERED, { body: { y: -4 }, head: { pitch: 5, tilt: 0 }, ears: { tilt: 2 } })],
      [
        1.25,
        posed(UPRIGHT, HOORAY, { body: { y: 0.2 }, head: { pitch: -15, tilt: 10 }, ears: { tilt: 24 } }),
      ],
      [1.6, posed(UPRIGHT, GATHERED, { body: { y: -4 }, head: { pitch: 5, tilt: 0 }, ears: { tilt: 2 } })],
      [
        1.9,
        posed(UPRIGHT, HOORAY, { body: { y: 0.2 }, head: { pitch: -15, tilt: -10 }, ears: { tilt: 24 } }),
      ],
      [
        2.45,
        posed(UPRIGHT, HOORAY, { body: { y: -0.4 }, head: { pitch: -13, tilt: -8 }, ears: { tilt: 10 } }),
      ],
      [
        2.9,
        posed(released(UPRIGHT), {
          body: { y: -2.6, pitch: 3, z: 0 },
          head: { pitch: 5, tilt: 0 },
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [
      during(swing('foreL', 'x', 1.2, 4), 1.9, 2.6),
      during(swing('foreR', 'x', 1.2, 4), 1.9, 2.6),
      during(wag(3, 26, 2), 0.4, 3.2),
    ],
  },
}

/** One paw thrown up beside her ear and the other down at her side, her head out of the way. */
const PAW_UP: PuppyPose = posed(UPRIGHT, {
  spine: { turn: 16 },
  foreR: paw(-15, 4, 15, 0, 40),
  foreL: paw(3, 7, -6, 90),
  hindL: { y: 0, pitch: 0 },
  hindR: { y: 0, pitch: 0 },
  head: { pitch: -10, tilt: -20 },
})

/** Off both hind legs, which fly apart, and down again with the paw still up. */
const hop = (time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.22, posed(PAW_UP, { body: { y: -4.6 }, head: { pitch: 2 }, ears: { tilt: 0 } })],
  [
    time,
    {
      body: { y: 9 },
      hindL: { y: 10, x: 4, pitch: 30 },
      hindR: { y: 10, x: -4, pitch: 30 },
      head: { pitch: -14 },
      ears: { tilt: 26 },
    },
  ],
  [time + 0.2, { hindL: PAW_UP.hindL, hindR: PAW_UP.hindR }],
  [time + 0.28, posed(PAW_UP, { body: { y: -4 }, ears: { tilt: 0 } })],
]

export const ONE_PAW_UP: Clip = {
  id: 'cheer-with-one-hand-up',
  label: 'Paw up',
  category: 'Emotions',
  aliases: ['paw up', 'paws up', 'thumbs up', 'thumb up', '点赞', '加油'],
  face: { smile: 1, channels: { jawOpen: 0.6, tongueOut: 0.3 } },
  motion: {
    seconds: 3.2,
    // Her head leans out to her left: she stands as far to her right.
    ...across(25, 2, [0.1, 0.5], [2.6, 3.1], 9.5),
    poses: [
      [0.2, { body: { y: -3, z: 0 }, head: { pitch: 7 } }],
      [0.55, PAW_UP],
      ...hop(0.95),
      ...hop(1.6),
      ...hop(2.25),
      [
        2.9,
        posed(released(PAW_UP), {
          body: { y: -1.4, pitch: 3 },
          head: { pitch: 4, tilt: 0 },
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [during(wag(3, 28, 1), 0.6, 2.9)],
  },
}

/** A fist thrust straight up past her cheek: her head makes room for it. The other is on her hip. */
const FIST_UP: PuppyPose = posed(UPRIGHT, {
  body: { y: -0.5, lean: -3 },
  spine: { turn: 5, pitch: -8 },
  neck: { tilt: -20 },
  foreR: { ...paw(-11.5, 6, 17, 0, 165), toes: 100 },
  foreL: paw(3, 8, -7, 90),
  head: { pitch: -10, tilt: -30 },
  ears: { tilt: 10 },
})

/** Yes! Straight down to her chest. */
const PULLED_DOWN: PuppyPose = posed(FIST_UP, {
  body: { y: -4, lean: 0 },
  spine: { turn: 0, pitch: 4 },
  neck: { tilt: 0 },
  foreR: { ...paw(1, 3, 0, 0, 165), toes: 100 },
  head: { pitch: 6, tilt: 0 },
  ears: { tilt: 0 },
})

/** From one thrust to the next, seconds. */
const PUMP = 16 / 15

export const PAW_PUMP: Clip = {
  id: 'victory-fist-pump',
  label: 'Paw pump',
  category: 'Emotions',
  aliases: ['paw pump', 'victory pump', 'victory', '胜利', '赢了'],
  face: { smile: 1, channels: { jawOpen: 0.4, eyeBlinkLeft: 1, eyeBlinkRight: 1 } },
  motion: {
    seconds: 3.5 * PUMP,
    ...across(25, 3.2, [0.1, 0.5], [3.2, 3.7], 9.5),
    poses: [
      [0.25, { body: { y: -3, pitch: 5, z: 0 }, head: { pitch: 8 }, foreR: { tilt: 0, toes: 0 } }],
      ...[0, 1, 2].flatMap((thrust): (readonly [number, PuppyPose])[] => {
        const time = (thrust + 0.5) * PUMP
        return [
          [time - 0.04, FIST_UP],
          [time + 0.24, FIST_UP],
          [time + 0.46, PULLED_DOWN],
          [time + 0.8, PULLED_DOWN],
        ]
      }),
      [3.5, posed(released(FIST_UP), { body: { y: -1.6, pitch: 3 }, head: { pitch: 3 }, ears: { tilt: 0 } })],
    ],
    layers: [during(wag(3, 28, 0), 0.5, 3.5)],
  },
}
