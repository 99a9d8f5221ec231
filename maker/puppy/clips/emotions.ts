import type { Clip } from '../../motion/library'
import { posed, released } from '../../motion/pose'
import { PROPS } from '../props'
import { across, aside, during, jumps, swing, toViewer, wag } from './moves'
import { bothPaws, GATHERS, type PuppyPose, paw, STRAIGHT_TAIL, UPRIGHT } from './poses'

export const HAPPY_JUMP: Clip = {
  id: 'happy-jump-female',
  label: 'Happy jump',
  category: 'Emotions',
  aliases: ['hop', 'bounce', '跳起来', '蹦一蹦'],
  face: { smile: 0.9, channels: { jawOpen: 0.3, tongueOut: 0.7 } },
  motion: {
    seconds: 2.8,
    poses: [
      // Any higher, there would be no room for both her head and her paws over a phone's open menu.
      ...jumps(
        { at: 0.32, air: 0.42, height: 12 },
        { at: 1.06, air: 0.44, height: 13 },
        { at: 1.84, air: 0.44, height: 13 },
      ),
      [0.2, { head: { pitch: 5 }, tail: { tilt: STRAIGHT_TAIL / 2 } }],
      [0.53, { head: { pitch: -9, tilt: 9 } }],
      [0.92, { head: { pitch: 7, tilt: 0 } }],
      [1.29, { head: { pitch: -13, tilt: -10 } }],
      [1.7, { head: { pitch: 8, tilt: 0 } }],
      [2.07, { head: { pitch: -13, tilt: 10 } }],
      [2.45, { head: { pitch: 5, tilt: 0 } }],
    ],
    layers: [
      during(wag(3.2, 40, 3), 0.1, 2.75),
      // Flung up all the way, her ears would leave the picture; from her side, a tail that isn't held high would.
      during(() => ({ ears: { tilt: -16 }, body: { x: -0.2, z: 1.6 }, tail: { pitch: 45 } }), 0.2, 2.75),
    ],
  },
}

const TAIL_SHOWN = aside({ lap: 4.8, turn: -122, x: -2.4, round: 0.7 }, [
  () => ({ head: { turn: 84, pitch: -4 }, spine: { turn: 20 }, ears: { tilt: 4 } }),
  swing('head', 'tilt', 8, 1 / 2.4),
])

export const WAG_TAIL: Clip = {
  id: 'happy-sway-standing',
  label: 'Wag tail',
  category: 'Emotions',
  aliases: ['wag', 'wag your tail', '摇尾巴'],
  face: { smile: 0.8, channels: { jawOpen: 0.25, tongueOut: 0.7 } },
  motion: {
    ...TAIL_SHOWN,
    layers: [
      ...TAIL_SHOWN.layers,
      wag(2.5, 66, 9),
      swing('body', 'x', 1.3, 2.5, 0.05),
      swing('body', 'tilt', 4, 2.5, 0.1),
      swing('body', 'y', 0.4, 5),
      () => ({ tail: { pitch: 6, tilt: STRAIGHT_TAIL }, body: { y: -0.7 } }),
    ],
  },
}

/** Off both hind legs, which fly apart, and down again with her forepaws as `held`. */
const hop = (held: PuppyPose, time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.22, posed(held, { body: { y: -3.4 }, head: { pitch: -8 }, ears: { tilt: 0 } })],
  [
    time,
    {
      body: { y: 9 },
      hindL: { y: 10, x: 4, pitch: 30 },
      hindR: { y: 10, x: -4, pitch: 30 },
      head: { pitch: -14 },
      ears: { tilt: 14 },
    },
  ],
  [time + 0.2, { hindL: held.hindL, hindR: held.hindR }],
  [time + 0.28, posed(held, { body: { y: -3.2 }, ears: { tilt: 0 } })],
]

/**
 * Both paws thrown up and apart, behind her eyes: ahead of them, one would hide an eye from her side. Her head is
 * forward, between them.
 */
const HOORAY: PuppyPose = posed(UPRIGHT, bothPaws(paw(15, 18, 12, -4, -32)), {
  body: { pitch: -63 },
  spine: { pitch: -13 },
  neck: { pitch: 20 },
  head: { pitch: -12, tilt: 0 },
  hindL: { y: 0, pitch: 0 },
  hindR: { y: 0, pitch: 0 },
})

export const CHEER: Clip = {
  id: 'cheer-with-both-hands-up',
  label: 'Cheer',
  category: 'Emotions',
  aliases: ['hooray', 'celebrate', '欢呼', '好耶', '太棒了'],
  face: { smile: 1, channels: { jawOpen: 0.6 } },
  motion: {
    seconds: 3.4,
    // Back only once she is down: stepping round with her forepaws still up, she would hover.
    ...toViewer([0.1, 0.5], [2.9, 3.2]),
    poses: [
      [0.25, GATHERS],
      [0.55, HOORAY],
      ...hop(HOORAY, 0.97),
      ...hop(HOORAY, 1.6),
      ...hop(HOORAY, 2.23),
      [2.78, bothPaws(released(HOORAY).foreL ?? {})],
      [
        2.9,
        posed(released(HOORAY), {
          body: { y: -2.6, pitch: 3 },
          head: { pitch: 5 },
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [
      during(swing('head', 'tilt', 6, 1 / 1.26, 0.52), 0.6, 2.7),
      during(wag(3, 26, 2), 0.4, 3.2),
      // Down beside her cheeks: flung up, their tips would stick out behind her wrists.
      during(() => ({ ears: { tilt: -26 } }), 0.3, 3),
    ],
  },
}

/** One paw thrown up as far as it goes, and she looks after it; the other flies back. */
const PAW_UP: PuppyPose = posed(UPRIGHT, {
  body: { lean: -8, x: -5.4, y: -2.6, pitch: -54 },
  spine: { tilt: -12, pitch: -28 },
  foreR: paw(-15, 20, 18, -4, -6),
  foreL: paw(8, 8, -5, 80),
  neck: { pitch: -4 },
  head: { tilt: -16, pitch: -24, turn: 8 },
  ears: { tilt: 10 },
})

/** Down on her haunches with the paw behind her, for the next one. */
const SWINGS_UP: PuppyPose = posed(UPRIGHT, {
  body: { lean: 0, x: 0, y: -5.5, pitch: -38 },
  spine: { tilt: 4, pitch: -12 },
  foreR: paw(-5, 8, -7, 85),
  foreL: paw(3, 3, 0, 60),
  neck: { pitch: 0 },
  head: { tilt: 6, pitch: 6, turn: 0 },
  ears: { tilt: 0 },
})

/** Hooray! Off both hind legs, which hang behind. */
const leap = (time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.36, posed(SWINGS_UP, { hindL: { y: 0, pitch: 0 }, hindR: { y: 0, pitch: 0 } })],
  [time - 0.16, { hindL: { y: 0 }, hindR: { y: 0 } }],
  [time, posed(PAW_UP, { body: { y: 0.8 }, hindL: { y: 3, pitch: 40 }, hindR: { y: 5, x: -3, pitch: 40 } })],
  [time + 0.18, posed(PAW_UP, { hindL: { y: 0, pitch: 0 }, hindR: { y: 0, pitch: 0 } })],
]

export const ONE_PAW_UP: Clip = {
  id: 'cheer-with-one-hand-up',
  label: 'Paw up',
  category: 'Emotions',
  aliases: ['paw up', 'paws up', 'thumbs up', 'thumb up', '点赞', '加油'],
  // Only while her paw is up: on the floor, its spikes would go through.
  face: { smile: 1, channels: { jawOpen: 0.6, [PROPS.pompom]: 1 }, spans: [{ from: 0.5, to: 3.05 }] },
  motion: {
    seconds: 3.6,
    ...across(25, -5.2, [0.1, 0.5], [3, 3.45], -8),
    poses: [
      [0.25, GATHERS],
      ...leap(0.97),
      ...leap(1.94),
      // And there it stays.
      [2.3, PAW_UP],
      [2.95, posed(PAW_UP, { ears: { tilt: 2 } })],
      [
        3.23,
        posed(released(PAW_UP), {
          body: { y: -1.4, pitch: 3 },
          head: { pitch: 4, tilt: 0 },
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [
      during(wag(3, 28, 1), 0.6, 3.15),
      // Down beside her cheek: its tip would stick out behind her wrist.
      during(() => ({ earR: { tilt: 36 } }), 0.3, 3.25),
    ],
  },
}

/** Its toes curled into a fist, seen from the side: from ahead it would be an open paw. */
const fist = (x: number, y: number, z: number, tilt = 34) => ({
  ...paw(x, y, z, 0, tilt),
  turn: 90,
  toes: 100,
})

/** One fist thrust up past her ear; the other at her hip. */
const FIST_UP: PuppyPose = posed(UPRIGHT, {
  body: { lean: -6, x: -6, y: -2.8, pitch: -54 },
  spine: { turn: 10, tilt: -10, pitch: -26 },
  foreR: fist(-17, 15, 15),
  foreL: { ...paw(4, 9, -6, 70), toes: 100 },
  neck: { pitch: 14 },
  head: { pitch: -14, tilt: -16, turn: 20 },
  ears: { tilt: 8 },
})

/** Yes! Pulled down to her shoulder, and all of her goes along but the other fist. */
const PULLED_DOWN: PuppyPose = posed(FIST_UP, {
  // Bent up at the wrist: in line with her arm it would hang.
  foreR: fist(-7, 5, 7, -30),
  body: { lean: 0, x: 0, y: -5, pitch: -46 },
  spine: { turn: 0, tilt: 0, pitch: -8 },
  hindL: { x: 2.5, turn: 18 },
  hindR: { x: -2.5, turn: -18 },
  head: { pitch: 8, tilt: 8, turn: 14 },
  ears: { tilt: 0 },
})

/** Off the floor with a fist up, and its pull as she lands. */
const pump = (time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.2, { hindL: { y: 0 }, hindR: { y: 0 } }],
  [time, posed(FIST_UP, { body: { y: 8 }, hindL: { y: 8, pitch: 25 }, hindR: { y: 8, pitch: 25 } })],
  [time + 0.2, posed(FIST_UP, { hindL: { y: 0, pitch: 0 }, hindR: { y: 0, pitch: 0 } })],
  [time + 0.34, PULLED_DOWN],
  [time + 0.6, PULLED_DOWN],
]

export const PAW_PUMP: Clip = {
  id: 'victory-fist-pump',
  label: 'Paw pump',
  category: 'Emotions',
  aliases: ['paw pump', 'victory pump', 'victory', '胜利', '赢了'],
  face: { smile: 1, channels: { jawOpen: 0.6 } },
  motion: {
    seconds: 3.6,
    ...across(25, -4.8, [0.1, 0.5], [3.2, 3.55], -2),
    poses: [
      [0.25, posed(GATHERS, { foreL: { toes: 0 }, foreR: { toes: 0 } })],
      ...[0.52, 1.55].flatMap(pump),
      // Up again round her eyes, not across them.
      ...[1.35, 2.27].map((time) => [time, { foreR: { x: -18, y: 15, z: 9 } }] as const),
      // And there it stays.
      [2.4, posed(FIST_UP, { ears: { tilt: 14 } })],
      [3.2, FIST_UP],
      [3.4, posed(released(FIST_UP), { body: { y: -1.6, pitch: 3 }, head: { pitch: 3 }, ears: { tilt: 0 } })],
    ],
    layers: [
      during(wag(3, 28, 0), 0.5, 3.4),
      // Down beside her cheek: its tip would lie over her fist.
      during(() => ({ earR: { tilt: 36 } }), 0.3, 3.4),
    ],
  },
}
