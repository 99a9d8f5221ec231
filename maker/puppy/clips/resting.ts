import type { Clip } from '../../motion/library'
import { type Layer, type Pose, posed, released } from '../../motion/pose'
import { across, breath, during, swing, wag } from './moves'
import { LIE, type PuppyPose, SIT, STRAIGHT_TAIL, STRETCHED } from './poses'

/** An ear flicks at a fly, or at a sound. */
const flick = (ear: 'earL' | 'earR', degrees: number, time: number) =>
  during(swing(ear, 'tilt', degrees, 3), time, time + 0.6, 0.12)

export const LOOK_AROUND: Clip = {
  id: 'short-breathe-and-look-around',
  label: 'Look around',
  category: 'Idle',
  aliases: ['look around', 'sniff', '四处看', '闻闻'],
  motion: {
    seconds: 5.6,
    // She steps round to see it, and back when it was nothing.
    ...across(26, 0.8, [0.35, 0.95], [1.55, 2.3]),
    poses: [
      [0.25, { head: { turn: 0, pitch: 2 }, ears: { tilt: 0 } }],
      [
        0.75,
        { head: { turn: 62, pitch: -4, tilt: 4 }, spine: { turn: 12 }, body: { x: 0.7 }, ears: { tilt: 10 } },
      ],
      [
        1.5,
        { head: { turn: 68, pitch: -6, tilt: 7 }, spine: { turn: 14 }, body: { x: 0.8 }, ears: { tilt: 8 } },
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
      [
        2.9,
        {
          head: { turn: -34, pitch: 2, tilt: -6 },
          spine: { turn: -8 },
          body: { x: -0.9 },
          ears: { tilt: 10 },
        },
      ],
      // Nothing there either. Overhead, perhaps?
      [
        3.5,
        {
          head: { turn: 16, pitch: -26, tilt: 0 },
          neck: { pitch: -10 },
          spine: { turn: 0 },
          body: { x: 0, pitch: -4 },
        },
      ],
      [
        4.4,
        {
          head: { turn: 22, pitch: -28, tilt: 6 },
          neck: { pitch: -10 },
          ears: { tilt: 6 },
          body: { pitch: -4 },
        },
      ],
      [
        5,
        { head: { turn: 2, pitch: -2, tilt: 0 }, neck: { pitch: 0 }, body: { pitch: 0 }, ears: { tilt: 4 } },
      ],
    ],
    layers: [
      // Deep enough to be seen at a phone's size.
      breath(1.4, 4),
      during(wag(1.5, 26, 2), 0.5, 5.4, 0.6),
      // First on the side she turns to.
      flick('earL', 30, 1),
      flick('earR', 45, 2.2),
      flick('earL', 30, 4.6),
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
    // Long enough that she does what she was told, and not only shows it.
    seconds: 20,
    fps: 20,
    ...across(-30, -1.2, [0, 0.4], [19.4, 19.9]),
    poses: [
      [0.25, { head: { pitch: 8 }, body: { y: 0.5, pitch: 3, z: 0 } }],
      // Down with a bump, and up straight out of it.
      [0.6, posed(SIT, { body: { y: -7.8, pitch: -41 }, head: { pitch: 9, tilt: 0, turn: 8 } })],
      [0.85, posed(SIT, { head: { pitch: -9 }, ears: { tilt: 12 } })],
      [1.2, posed(SIT, { head: { pitch: -2 }, ears: { tilt: 0 } })],
      [1.8, { head: { tilt: 0 }, ears: { tilt: 0 } }],
      [2.15, { head: { tilt: -5, pitch: -5, turn: 14 }, ears: { tilt: 12 } }],
      [3, { head: { tilt: -4, pitch: -4, turn: 14 }, ears: { tilt: 6 } }],
      // Something went by overhead.
      [3.4, { head: { tilt: 0, turn: 22, pitch: -24 }, neck: { pitch: -6 }, ears: { tilt: 10 } }],
      [4, { head: { tilt: 4, turn: -16, pitch: -22 }, neck: { pitch: -6 }, ears: { tilt: 6 } }],
      [4.4, { head: { tilt: 0, turn: 8, pitch: 0 }, neck: { pitch: 0 }, ears: { tilt: 0 } }],
      [7, { head: { tilt: 12, turn: 6, pitch: -3 }, ears: { tilt: 10 } }],
      [8.6, { head: { tilt: 10, turn: 2, pitch: 2 }, ears: { tilt: 2 } }],
      [10.5, { head: { tilt: 0, turn: -24, pitch: -6 }, ears: { tilt: 8 } }],
      [12.5, { head: { tilt: -3, turn: -20, pitch: 0 }, ears: { tilt: 0 } }],
      [14, { head: { tilt: -5, turn: 14, pitch: -6 }, ears: { tilt: 12 } }],
      [16.5, { head: { tilt: -3, turn: 10, pitch: 0 }, ears: { tilt: 4 } }],
      [19, posed(SIT, { head: { pitch: 0, tilt: 0, turn: 8 } })],
      [19.25, { body: { pitch: -30, y: -6.4, z: 4 }, head: { pitch: 8 } }],
      [
        19.7,
        posed(released(SIT), {
          body: { pitch: 3, y: 0.3, z: 0 },
          head: { pitch: -3, turn: 0 },
          tail: { tilt: STRAIGHT_TAIL },
        }),
      ],
    ],
    layers: [breath(2, 3), during(wag(2.4, 36, 1.2), 0.7, 19.3, 0.5)],
  },
}

/** Her tail on the floor, its tip round her hip: close, or a gap between them would look like a hole in her. */
const TAIL_DOWN: PuppyPose = { tail: { turn: 12, pitch: -135, tilt: -180 } }
/** Her rump on the floor like her chest: her belly is rounder than both, and level she would lie on that alone. */
const RUMP_DOWN: PuppyPose = { body: { pitch: -18 }, spine: { pitch: 46 } }

/** Flat on one hip, hind legs beside her, forelegs stretched ahead. */
const FLAT: PuppyPose = posed(LIE, RUMP_DOWN, TAIL_DOWN, {
  body: { y: -8, z: 0, tilt: -7 },
  spine: { tilt: 5 },
  foreL: { x: 0.5, z: 7 },
  foreR: { x: -0.5, z: 7 },
  hindL: { x: 3, z: 5, turn: 24, swivel: 45 },
  hindR: { x: 0.5, z: 6, turn: 14, swivel: 10 },
})
/** Halfway there her tail goes by her side: straight back it would reach out of the picture. */
const TAIL_ROUND: PuppyPose = { tail: { turn: -60, pitch: 0, tilt: -55 } }
/** Chin on her paws. A head that went on looking about would be sniffing for something. */
const SETTLED: PuppyPose = posed(FLAT, {
  neck: { pitch: 92 },
  head: { pitch: 6, turn: 14, tilt: -6 },
  ears: { tilt: 0 },
})

/** As the floor holds her up, her back rises by twice of what fills her. Her head lies on her paws, and only goes along. */
const lyingBreath = (seconds: number): Layer => {
  const breathing = breath(seconds, 10)
  return (time) => ({ body: breathing(time).body })
}

/** On the floor her tail beats once or twice. */
const tailTip = (time: number) => during(swing('tail', 'turn', 16, 1.25), time, time + 1.6, 0.3)

export const LYING: Clip = {
  id: 'lie-down',
  label: 'Lie down',
  category: 'Poses',
  aliases: ['lie', 'lay down', '趴', '趴下', '趴着', '趴一下', '趴一会', '卧倒'],
  face: { smile: 0.4 },
  motion: {
    seconds: 14,
    fps: 15,
    lies: true,
    ...across(-50, -1.3, [0, 0.55], [13.1, 13.7]),
    poses: [
      [0.25, { head: { pitch: 8 }, body: { y: 0.3, pitch: 0, tilt: 0 } }],
      // Her bottom first, then her elbows: with her rump in the air she would be stalking.
      [0.75, posed(SIT, TAIL_ROUND, { head: { pitch: 6 } })],
      [1.3, posed(FLAT, { head: { pitch: 6, turn: 4, tilt: 0 }, neck: { pitch: 0 } })],
      [2.4, SETTLED],
      [12.2, SETTLED],
      [12.6, posed(FLAT, { head: { pitch: -6, turn: 6, tilt: 0 }, neck: { pitch: 0 } })],
      [
        12.9,
        posed(TAIL_ROUND, {
          body: { pitch: -12, y: -4, z: 0, tilt: 0 },
          spine: { pitch: 0, tilt: 0 },
          hindL: { x: 1.5, z: 4, swivel: 20 },
          hindR: { x: -1, z: 4, swivel: -10 },
        }),
      ],
      [13.4, posed(released(FLAT), { body: { y: 0.3, pitch: 2 }, head: { pitch: -2, turn: 0 } })],
    ],
    layers: [
      lyingBreath(3.4),
      ...[4.6, 9.4].map((time) => flick('earL', 30, time)),
      ...[3.2, 7.6, 11].map(tailTip),
    ],
  },
}

/** Four square on straight legs, chest out, nose and tail up. */
const PROUD: PuppyPose = {
  body: { pitch: -7, y: 1, z: 0.6 },
  neck: { pitch: -12 },
  head: { pitch: -9 },
  foreL: { x: 0.6 },
  foreR: { x: -0.6 },
  hindL: { x: 0.8, z: -0.5 },
  hindR: { x: -0.8, z: -0.5 },
  tail: { pitch: -16, tilt: STRAIGHT_TAIL },
  ears: { tilt: 3 },
}

export const STANDING_UP: Clip = {
  id: 'stand',
  label: 'Stand up',
  category: 'Poses',
  aliases: ['stand up', 'get up', '站起来', '起立', '站好', '站一会'],
  face: { smile: 0.5 },
  motion: {
    seconds: 3.8,
    ...across(-26, -1.2, [0, 0.4], [3.3, 3.7]),
    poses: [
      // Whatever she was doing, she is up in a moment, and stays up: lying down for it first would look like sitting down.
      [0.2, { body: { y: -3, pitch: -4 }, head: { pitch: 8 }, neck: { pitch: 4 } }],
      [0.55, posed(PROUD, { body: { pitch: -8, y: 1.4 }, head: { pitch: -14 }, ears: { tilt: 10 } })],
      [0.85, PROUD],
      [3.3, PROUD],
    ],
    layers: [breath(1.9, 3), during(wag(3, 30, 1.5), 0.5, 3.7, 0.4)],
  },
}

/** Curled to her left, chin on her paws, tail round her hip. */
const CURLED: PuppyPose = posed(LIE, RUMP_DOWN, TAIL_DOWN, {
  body: { y: -8, tilt: -9 },
  spine: { turn: 34 },
  neck: { pitch: 92 },
  head: { turn: 44, pitch: 9, tilt: 15 },
  foreL: { x: 2, z: 4, turn: 14 },
  foreR: { x: 2.5, z: 5, turn: 14 },
})

/** Seconds of her nap: when she has curled up, and when her eyes open again. */
const SLEEPS = { from: 2.4, to: 36.4 } as const

/** Some time after her eyes have opened. */
const awake = (seconds: number) => SLEEPS.to + seconds

/** A paw that runs lying down, just off the floor. */
const runs = (part: 'foreR' | 'hindL', time: number): Pose => {
  const [ahead, up] = [Math.sin(6 * Math.PI * time), Math.cos(6 * Math.PI * time)]
  return { [part]: { z: 2.2 * ahead, y: 1.6 + 0.8 * up, pitch: 20 * ahead } }
}

/** She runs in her dreams: one forepaw, the hind paw after it, and an ear that turns to what she hears there. */
const dream = (time: number): readonly Layer[] => [
  during((at) => runs('foreR', at), time, time + 1.7, 0.3),
  during((at) => runs('hindL', at + 0.1), time + 0.5, time + 2.3, 0.3),
  during(swing('earL', 'tilt', 20, 2.5), time + 0.9, time + 2.1, 0.3),
  during(swing('head', 'pitch', 1.5, 1.5), time + 0.3, time + 2.5, 0.5),
]

export const NAP: Clip = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  // Shut once she has lain down. Her lids wake first, and shut once more as she yawns.
  face: {
    channels: { eyeBlinkLeft: 1, eyeBlinkRight: 1 },
    spans: [
      { from: 1.7, to: awake(0.6) },
      { from: awake(1.7), to: awake(3.1) },
    ],
  },
  sleeps: SLEEPS,
  motion: {
    seconds: awake(4.2),
    fps: 15,
    lies: true,
    // Her hips slide round, so that she lies across the picture.
    ...across(-34, -4.1, [0, 0.5], [awake(0.8), awake(2)]),
    poses: [
      [
        0.45,
        posed(LIE, {
          body: { y: -8, tilt: 0 },
          head: { pitch: 16, turn: 8, tilt: 0 },
          neck: { pitch: 46 },
          spine: { turn: 4, pitch: 0 },
          tail: { turn: 0, pitch: 0, tilt: 0 },
          ears: { tilt: -14 },
        }),
      ],
      // Her chin bounces once.
      [0.7, { head: { pitch: 6 }, neck: { pitch: 34 } }],
      [1, posed(TAIL_ROUND, { head: { pitch: 12 }, neck: { pitch: 50 }, ears: { tilt: -14 } })],
      [SLEEPS.from, posed(CURLED, { ears: { tilt: 0 } })],
      [awake(0.5), CURLED],
      [awake(0.9), TAIL_ROUND],
      // Her head first, to see who it is; then up on her hind legs, and a stretch and a yawn take her out of it.
      [
        awake(1.2),
        posed(LIE, {
          body: { y: -7, tilt: 0 },
          head: { pitch: 6, turn: 12, tilt: 4 },
          neck: { pitch: 10 },
          spine: { turn: 6, pitch: 0 },
          foreL: { turn: 0 },
          foreR: { turn: 0 },
          tail: { turn: -15, pitch: -25, tilt: 0 },
        }),
      ],
      [
        awake(2),
        posed(released(LIE), STRETCHED, {
          spine: { turn: 0 },
          head: { turn: 0, tilt: 0 },
          tail: { turn: 0, tilt: 0 },
        }),
      ],
      [awake(1.7), { jaw: { pitch: 0 } }],
      [awake(2.2), { jaw: { pitch: 24 } }],
      [awake(2.8), { jaw: { pitch: 26 } }],
      [awake(3), posed(STRETCHED, { body: { pitch: 42 }, head: { pitch: -26, tilt: 6 } })],
      [awake(3.15), { jaw: { pitch: 0 } }],
      // Her forepaws come back one by one: drawn in together, they would hover.
      [awake(3.4), { foreL: { x: 0, z: 0 }, foreR: STRETCHED.foreR, body: { pitch: 34 } }],
      [awake(3.8), { foreR: { x: 0, z: 0 } }],
    ],
    layers: [
      // Not on her feet: stretched as far as they go, they would leave the floor with it.
      during(lyingBreath(4.2), 0, awake(1.2), 1),
      ...[6.4, 17, 31].map((time) => flick('earL', 30, time)),
      ...[4.5, 13.5, 19, 27, 34].map(tailTip),
      ...[9, 21.5, 29].flatMap(dream),
    ],
  },
}
