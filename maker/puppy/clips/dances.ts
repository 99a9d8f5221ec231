import { ramp } from '../../motion/curve'
import type { Clip, Face } from '../../motion/library'
import { type KeyPose, mirror, posed, released } from '../../motion/pose'
import type { Part } from '../puppet'
import { aside, bounce, during, swing, wag } from './moves'
import { bothPaws, type PuppyPose, paw, UPRIGHT } from './poses'

const PARTY: Face = { smile: 1, channels: { jawOpen: 0.3, tongueOut: 0.5 } }

type Keys = (readonly [number, KeyPose<Part>])[]

/** Poses on the beat: each is reached as its beat falls, and held until the next one pulls. */
function onBeats(beat: number, poses: readonly PuppyPose[], from = 0, snap = 0.45): Keys {
  return poses.flatMap((pose, i): Keys => {
    const time = from + i * beat
    return [
      [time, pose],
      [time + beat * snap, pose],
    ]
  })
}

const upright = (...poses: PuppyPose[]) => posed(UPRIGHT, ...poses)
const other = (pose: PuppyPose) => mirror(pose)

/** Down on all fours again from a dance on her hind legs. */
const LANDED = posed(released(UPRIGHT), {
  body: { y: -2, pitch: 3, z: 0, x: 0, lean: 0 },
  spine: { tilt: 0, turn: 0 },
  head: { pitch: 4, tilt: 0, turn: 0 },
  ears: { tilt: 0 },
})

/** Forepaws thrown up from the floor, and down with a bump. */
const popped = (time: number, side: 1 | -1): Keys => [
  [time - 0.4, { body: { pitch: 0, y: 0 }, foreL: { y: 0, x: 0 }, foreR: { y: 0, x: 0 } }],
  [time - 0.2, { body: { pitch: 4, y: -1.6 }, foreL: { y: 0 }, foreR: { y: 0 }, ears: { tilt: 0 } }],
  [
    time,
    {
      body: { pitch: -30, y: 0.5 },
      foreL: { y: 12, x: 2.5, pitch: -10 },
      foreR: { y: 12, x: -2.5, pitch: -10 },
      head: { pitch: -15, turn: 7 * side },
      ears: { tilt: 16 },
    },
  ],
  [
    time + 0.2,
    {
      body: { pitch: 5, y: -1.5 },
      foreL: { y: 0, x: 0, pitch: 0 },
      foreR: { y: 0, x: 0, pitch: 0 },
      head: { pitch: 7, turn: 0 },
      ears: { tilt: 0 },
    },
  ],
  [time + 0.4, { body: { pitch: 0, y: 0 }, head: { pitch: -4 } }],
]

export const HAPPY_DANCE: Clip = {
  id: 'joyful-sway',
  label: 'Happy dance',
  category: 'Dance',
  aliases: ['prance', 'wiggle', '开心', '蹦跶'],
  face: { smile: 0.9, channels: { jawOpen: 0.3, tongueOut: 0.5 } },
  motion: {
    seconds: 3.2,
    loop: true,
    gait: {
      period: 0.4,
      stance: 0.5,
      // Her hind legs are short: lifted higher they would fold inside out.
      lift: 3,
      flick: 26,
      marks: true,
      lands: { foreL: 0, hindR: 0.02, foreR: 0.5, hindL: 0.52 },
    },
    // Three steps to a side, and up with her paws on the fourth.
    path: (time) => ({
      x: -4.5 * Math.cos((2 * Math.PI * time) / 3.2),
      z: 0,
      turn: 13 * Math.sin((2 * Math.PI * time) / 3.2),
    }),
    poses: [...popped(1.4, 1), ...popped(3, -1)],
    layers: [
      bounce(0.4, 1.5),
      swing('body', 'tilt', 9, 1.25, 0.62),
      swing('spine', 'tilt', 10, 1.25, 0.12),
      swing('head', 'tilt', 15, 1.25, 0.18),
      wag(2.5, 40, 6),
    ],
  },
}

const LEAN: PuppyPose = {
  body: { x: 1, lean: -6, y: -4 },
  spine: { tilt: -9, turn: 9 },
  head: { tilt: -12, turn: 12, pitch: 7 },
  foreL: paw(3.5, 3, 1, 25),
  foreR: paw(2.5, -1, 5, -5, 15),
}
const RISE: PuppyPose = {
  body: { x: 0, lean: 0, y: -0.6 },
  spine: { tilt: 0, turn: 0 },
  head: { tilt: 0, turn: 0, pitch: -8 },
  ...bothPaws(paw(1, 3.5, -2, 45)),
}

export const HIP_HOP: Clip = {
  id: 'hip-hop-dance',
  label: 'Hip hop',
  category: 'Dance',
  aliases: ['hip hop', 'hiphop', 'breakdance', '街舞', '嘻哈'],
  face: PARTY,
  motion: {
    seconds: 4.8,
    loop: true,
    poses: [
      // Down on the beat, up between; twice to a side, then paws crossed, then thrown open.
      ...onBeats(
        0.6,
        [LEAN, other(LEAN), LEAN, other(LEAN)].map((pose) => upright(pose)),
        0,
        0.2,
      ),
      ...onBeats(
        0.6,
        [RISE, RISE, RISE, RISE].map((pose) => upright(pose)),
        0.34,
        0.05,
      ),
      ...onBeats(
        0.6,
        [
          upright({
            body: { x: 0, lean: 0, y: -4.4 },
            spine: { tilt: 0, turn: 0 },
            head: { pitch: 12, tilt: 0, turn: 0 },
            ...bothPaws(paw(-6.5, 0, 2, 10, 35)),
          }),
          upright({
            body: { x: 0, lean: 0, y: -0.8 },
            head: { pitch: -10, tilt: 10 },
            ...bothPaws(paw(6, 2, 2, 0, -20)),
          }),
          upright({
            body: { x: 0, lean: 0, y: -4.4 },
            head: { pitch: 12, tilt: 0 },
            ...bothPaws(paw(-6.5, 0, 2, 10, 35)),
          }),
          upright({
            body: { x: 0, lean: 0, y: -0.8 },
            head: { pitch: -10, tilt: -10 },
            ...bothPaws(paw(6, 2, 2, 0, -20)),
          }),
        ],
        2.4,
        0.4,
      ),
    ],
    layers: [swing('tail', 'turn', 26, 1 / 0.6)],
  },
}

export const HEADBANG: Clip = {
  id: 'rock-dance',
  label: 'Headbang',
  category: 'Dance',
  aliases: ['rock out', 'headbang', 'head bang', '摇滚', '甩头'],
  face: PARTY,
  motion: {
    seconds: 3.2,
    loop: true,
    poses: [0, 1, 2, 3, 4, 5, 6, 7].flatMap((beat): Keys => {
      const side = beat % 4 === 3 ? 16 : beat % 4 === 2 ? -16 : 0
      return [
        [
          beat * 0.4,
          {
            head: { pitch: 34, tilt: side },
            neck: { pitch: 32 },
            body: { y: -3.2, pitch: 10 },
            spine: { pitch: 8 },
          },
        ],
        [
          beat * 0.4 + 0.22,
          {
            head: { pitch: -24, tilt: side / 2 },
            neck: { pitch: -20 },
            body: { y: -0.4, pitch: -5 },
            spine: { pitch: -6 },
          },
        ],
      ]
    }),
    layers: [
      () => ({
        foreL: { x: 1.6, z: 1 },
        foreR: { x: -1.6, z: 1 },
        hindL: { x: 1 },
        hindR: { x: -1 },
        tail: { pitch: -8 },
      }),
      swing('tail', 'turn', 28, 2.5),
      swing('body', 'tilt', 3, 1.25),
    ],
  },
}

const BOOTY_SHOWN = aside({ lap: 6, turn: 162, x: -5.5, round: 1.1 }, [
  () => ({
    head: { turn: -107, pitch: -2 },
    body: { pitch: 14 },
    spine: { pitch: 6, turn: -46 },
    tail: { pitch: -12 },
    neck: { pitch: -6 },
  }),
  swing('head', 'tilt', 10, 1 / 3),
  swing('body', 'x', 2.4, 2.5),
  swing('body', 'tilt', 13, 2.5, 0.05),
  swing('body', 'turn', 9, 2.5, 0.1),
  swing('spine', 'tilt', -12, 2.5, 0.05),
])

export const BOOTY_SHAKE: Clip = {
  id: 'funny-dancing-1',
  label: 'Booty shake',
  category: 'Dance',
  aliases: ['twerk', 'shake your booty', 'booty shake', 'funny dance', '扭屁股', '搞笑舞'],
  face: PARTY,
  motion: {
    ...BOOTY_SHOWN,
    layers: [...BOOTY_SHOWN.layers, swing('tail', 'turn', 50, 2.5, 0.3), bounce(0.4, 1.4)],
  },
}

const SPARKLE = bothPaws(paw(7.5, 2.5, 4.5, -10, -22))

export const JAZZ_HANDS: Clip = {
  id: 'jazz-dance',
  label: 'Jazz hands',
  category: 'Dance',
  aliases: ['jazz hands', 'jazz dance', '爵士舞'],
  face: PARTY,
  motion: {
    seconds: 4.8,
    poses: [
      [0.25, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      ...onBeats(
        0.55,
        [
          upright(bothPaws(paw(-4, 2, 1, 25)), { body: { y: -3 }, head: { pitch: 8, tilt: 0 } }),
          upright(SPARKLE, {
            body: { y: -1.2, x: 0.6, lean: -5 },
            spine: { turn: 7 },
            head: { pitch: -8, tilt: -12 },
            ears: { tilt: 18 },
          }),
          upright(bothPaws(paw(-4, 2, 1, 25)), {
            body: { y: -3, x: 0, lean: 0 },
            spine: { turn: 0 },
            head: { pitch: 8, tilt: 0 },
            ears: { tilt: 0 },
          }),
          upright(SPARKLE, {
            body: { y: -1.2, x: -0.6, lean: 5 },
            spine: { turn: -7 },
            head: { pitch: -8, tilt: 12 },
            ears: { tilt: 18 },
          }),
          upright(bothPaws(paw(-4, 2, 1, 25)), {
            body: { y: -4, x: 0, lean: 0 },
            spine: { turn: 0 },
            head: { pitch: 10, tilt: 0 },
            ears: { tilt: 0 },
          }),
          upright(bothPaws(paw(7, 4, 8, -10, -16)), {
            body: { y: 0.2 },
            head: { pitch: -14 },
            ears: { tilt: 22 },
          }),
        ],
        0.65,
        0.5,
      ),
      [
        4,
        upright(bothPaws(paw(7.5, 3, 3, -10, -22)), {
          body: { y: -0.8 },
          head: { pitch: -8, tilt: 8 },
          ears: { tilt: 5 },
        }),
      ],
      [4.45, LANDED],
    ],
    layers: [
      during(swing('foreL', 'tilt', 20, 6), 0.9, 4.2),
      during(swing('foreR', 'tilt', 20, 6), 0.9, 4.2),
      during(wag(2, 24, 1), 0.5, 4.5),
    ],
  },
}

const LETTERS: readonly PuppyPose[] = [
  // Y
  {
    ...bothPaws(paw(8.5, 5.5, 10.5, -8, -30)),
    head: { pitch: -12, tilt: 0 },
    spine: { tilt: 0, turn: 0 },
    body: { lean: 0, y: 0 },
  },
  // M
  {
    ...bothPaws(paw(3, 1, 8.5, 55, 20)),
    head: { pitch: 7, tilt: 0 },
    spine: { tilt: 0, turn: 0 },
    body: { lean: 0, y: -4 },
  },
  // C: open to her left, which the viewer reads as the right
  {
    foreR: paw(3.5, 0, 8, 10, -30),
    foreL: paw(6.5, 2, -1, 20, 10),
    head: { pitch: 0, tilt: -16 },
    spine: { tilt: -8, turn: -12 },
    body: { lean: -8 },
  },
  // A
  {
    ...bothPaws(paw(-3.8, -1.5, 9, 0, 26)),
    head: { pitch: -9, tilt: 0 },
    spine: { tilt: 0, turn: 0 },
    body: { lean: 0, y: -0.5 },
  },
]

export const YMCA: Clip = {
  id: 'ymca-dance',
  label: 'YMCA',
  category: 'Dance',
  aliases: ['ymca', 'y.m.c.a'],
  face: PARTY,
  motion: {
    seconds: 6,
    poses: [
      [0.25, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      ...onBeats(
        0.58,
        [...LETTERS, ...LETTERS].map((letter) => upright(letter)),
        0.7,
        0.6,
      ),
      [5.5, LANDED],
    ],
    layers: [
      during(bounce(0.58, 1.8, 0.2), 0.7, 5.2),
      during(swing('body', 'x', 1.2, 1 / 1.16), 0.7, 5.2),
      during(wag(2.6, 24, 1), 0.5, 5.6),
    ],
  },
}

const REINS: PuppyPose = { foreL: paw(-5.2, -1.5, 1, 30, 10), foreR: paw(4, -0.5, 2, 30, -10) }

export const GANGNAM: Clip = {
  id: 'gangnam-groove',
  label: 'Gangnam style',
  category: 'Dance',
  aliases: ['gangnam', 'gangnam style', 'horse dance', '江南style', '骑马舞'],
  face: PARTY,
  motion: {
    seconds: 6,
    poses: [
      [0.25, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      [0.7, upright(REINS, { head: { pitch: -3 } })],
      [2.9, upright(REINS, { head: { pitch: -3, tilt: 0 } })],
      // The lasso.
      [3.3, upright(REINS, { foreR: paw(-7, 5, 10.5, 0, 10), head: { pitch: -7, tilt: 10 } })],
      [5, upright(REINS, { foreR: paw(-7, 5, 10.5, 0, 10), head: { pitch: -7, tilt: 10 } })],
      [5.55, LANDED],
    ],
    layers: [
      during(bounce(0.44, 3), 0.6, 5.2),
      during(swing('foreL', 'z', 1.8, 1 / 0.44), 0.7, 5.1),
      during(swing('foreR', 'z', 1.8, 1 / 0.44), 0.7, 3.1),
      during(swing('foreR', 'x', 3, 1 / 0.44), 3.2, 5.1),
      during(swing('foreR', 'z', 2, 1 / 0.44, 0.25), 3.2, 5.1),
      during(swing('body', 'lean', 6, 0.5 / 0.44), 0.6, 5.2),
      during(swing('head', 'tilt', -8, 0.5 / 0.44, 0.06), 0.6, 5.2),
      during(
        (time) => {
          const hop = Math.sin((Math.PI * time) / 0.44)
          return { hindL: { y: 5.5 * Math.max(0, hop) ** 1.5 }, hindR: { y: 5.5 * Math.max(0, -hop) ** 1.5 } }
        },
        0.75,
        5.1,
      ),
      during(wag(2.3, 24, 0), 0.5, 5.6),
    ],
  },
}

const FEVER: PuppyPose = {
  foreR: paw(-9.5, 5, 10, -5, 25),
  foreL: paw(6, 6, -4, 100, -20),
  body: { x: 2, lean: 7, y: -0.6 },
  spine: { tilt: 8, turn: -8 },
  head: { tilt: 10, turn: -16, pitch: -12 },
  ears: { tilt: 12 },
}
const DOWN: PuppyPose = {
  foreR: paw(7, 0, -3, 35, 20),
  foreL: paw(4, 3.5, -4, 40, -20),
  body: { x: -1.6, lean: -5, y: -4 },
  spine: { tilt: -8, turn: 6 },
  head: { tilt: -8, turn: 14, pitch: 10 },
  ears: { tilt: 0 },
}

export const DISCO: Clip = {
  id: 'disco-dance',
  label: 'Disco',
  category: 'Dance',
  aliases: ['disco', 'saturday night fever', '迪斯科', '蹦迪'],
  face: PARTY,
  motion: {
    seconds: 6,
    poses: [
      [0.25, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      ...onBeats(
        0.54,
        [FEVER, DOWN, FEVER, DOWN, other(FEVER), other(DOWN), other(FEVER), other(DOWN)].map((pose) =>
          upright(pose),
        ),
        0.7,
        0.42,
      ),
      [5.5, LANDED],
    ],
    layers: [during(wag(1.85, 26, 3), 0.5, 5.6)],
  },
}

/** Forelegs stiff at her sides. */
const FLIPPERS = bothPaws(paw(6.5, 8.5, -4.5, 150, 15))

export const PENGUIN: Clip = {
  id: 'penguin-walk',
  label: 'Penguin waddle',
  category: 'Dance',
  aliases: ['penguin', 'waddle', 'penguin dance', '企鹅舞', '企鹅走路'],
  face: { smile: 0.8, channels: { jawOpen: 0.2, tongueOut: 0.4 } },
  motion: {
    seconds: 5.4,
    gait: {
      period: 0.64,
      stance: 0.58,
      lift: 2.4,
      flick: 10,
      marks: true,
      from: 0.75,
      to: 4.4,
      lands: { hindL: 0, hindR: 0.5 },
    },
    // Off to one side, back past the middle to the other, and home: always with her belly ahead.
    path: (time) => {
      const round = 2 * Math.PI * Math.min(1, Math.max(0, (time - 0.75) / 3.6))
      const going = ramp(time, 0.75, 1.2) * (1 - ramp(time, 3.9, 4.35))
      return { x: 3.5 * Math.sin(round), z: 0, turn: 26 * going * Math.cos(round) }
    },
    poses: [
      [0.25, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      [0.7, upright(FLIPPERS, { head: { pitch: -2 } })],
      [4.5, upright(FLIPPERS, { head: { pitch: -2 } })],
      [5, LANDED],
    ],
    layers: [
      during(swing('body', 'lean', 12, 1 / 0.64, 0.4), 0.7, 4.5),
      during(swing('body', 'turn', 9, 1 / 0.64, 0.2), 0.7, 4.5),
      during(swing('head', 'tilt', -7, 1 / 0.64, 0.45), 0.7, 4.5),
      during(wag(1.56, 30, 0), 0.6, 4.8),
    ],
  },
}
