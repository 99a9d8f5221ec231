/*
 * Five clips written as plain data: keys of seconds and pose, in ascending time, with layers that
 * are functions of time laid over them. The keys carry her from one posture to the next, while
 * breath, wag and swing supply the small repeating motion, and during fades the passing ones in
 * and out. Nothing is shared between clips but the imported poses and SETTLED. Each clip lasts a
 * whole number of breaths, such as 5.6 s at 1.4 s or 7 s at 1.75 s, so the breath is back at zero
 * on the last moment; change the length and the breath period together.
 */
import type { Clip } from '../../motion/library'
import { posed, released } from '../../motion/pose'
import { breath, during, swing, wag } from './moves'
import { LIE, SIT } from './poses'

/**
 * The two swings at 4.5 Hz are the sniffing, and their window of 2.8 to 4 s has to stay around the
 * keys at 2.9 and 3.9, where her neck is bent down. With the default ease of 0.25 s they are at
 * full size from 3.05 to 3.75 s, about three sniffs. The neck runs 0.2 of a swing behind the head,
 * some 0.04 s.
 */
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
      breath(1.4),
      during(swing('head', 'pitch', 2.6, 4.5), 2.8, 4),
      during(swing('neck', 'pitch', 2, 4.5, 0.2), 2.8, 4),
      during(wag(1.5, 14, 1), 0.5, 5.4, 0.6),
    ],
  },
}

/**
 * The common seat for the keys of SITTING at 0.72, 0.95 and 5.6 s, each of which sets its own head
 * pitch over it.
 */
const SETTLED = posed(SIT, { head: { pitch: -2 } })

/**
 * The keys from 1.8 to 5 s move only head and ears. Her seat is spelled out at 0.95 and again at
 * 5.6 s, so that both ends of the hold agree; alter one alone and her body would drift in between.
 * The wag fades from 5.2 to 5.7 s, as she starts to rise.
 */
export const SITTING: Clip = {
  id: 'sit',
  label: 'Sit',
  category: 'Poses',
  aliases: ['sit down', 'sit pretty', '坐下', '坐着', '坐好'],
  face: { smile: 0.5 },
  motion: {
    seconds: 7,
    poses: [
      [0.2, { head: { pitch: 6 }, body: { y: 0.4, pitch: 2, z: 0 } }],
      [0.72, posed(SETTLED, { body: { y: -7.3, pitch: -40 }, head: { pitch: 5, tilt: 0 } })],
      [0.95, posed(SETTLED, { head: { pitch: -4 } })],
      [1.8, { head: { tilt: 0, turn: 0 }, ears: { tilt: 0 } }],
      [2.2, { head: { tilt: 13, turn: 6 }, ears: { tilt: 9 } }],
      [3.4, { head: { tilt: 14, turn: 7 }, ears: { tilt: 6 } }],
      [3.9, { head: { tilt: -4, turn: -12 }, ears: { tilt: 0 } }],
      [5, { head: { tilt: 0, turn: -8 } }],
      [5.6, posed(SETTLED, { head: { pitch: 0, tilt: 0, turn: 0 } })],
      [5.85, { body: { pitch: -30, y: -6.4, z: 4 }, head: { pitch: 8 } }],
      [6.4, posed(released(SIT), { body: { pitch: 3, y: 0.3, z: 0 }, head: { pitch: -3 } })],
    ],
    layers: [breath(1.75), during(wag(2.4, 26, 1.2), 0.9, 5.7, 0.5)],
  },
}

/**
 * Neck pitch 0 is repeated at 3.8 s to mark where the chin starts to sink. Without it the way down
 * to 26 would begin at 1.4 s, the last key before it that names the neck.
 */
export const LYING: Clip = {
  id: 'lie-down',
  label: 'Lie down',
  category: 'Poses',
  aliases: ['lie', 'lay down', '趴', '趴下', '趴着', '趴一下', '趴一会', '卧倒'],
  face: { smile: 0.4 },
  motion: {
    seconds: 8,
    lies: true,
    poses: [
      [0.2, { head: { pitch: 8 }, body: { y: 0.3 } }],
      // Elbows first, then the rest of her drops.
      [
        0.7,
        {
          body: { pitch: 24, y: -1, z: 0 },
          foreL: { x: 0.5, z: 6 },
          foreR: { x: -0.5, z: 6 },
          hindL: { x: 0, z: 0 },
          hindR: { x: 0, z: 0 },
        },
      ],
      [1.15, posed(LIE, { body: { y: -7.4 }, head: { pitch: 7 } })],
      [1.4, posed(LIE, { head: { pitch: -2, tilt: 0, turn: 0 }, neck: { pitch: 0 } })],
      [2.4, { head: { pitch: 0, turn: 0, tilt: 0 } }],
      [2.9, { head: { pitch: -4, turn: 18, tilt: 6 } }],
      [3.8, { head: { pitch: -2, turn: 16, tilt: 8 }, neck: { pitch: 0 } }],
      // Chin down on her paws, and a look up from there.
      [4.6, { head: { pitch: 10, turn: 0, tilt: 0 }, neck: { pitch: 26 } }],
      [6.1, { head: { pitch: 9, turn: 0, tilt: 5 }, neck: { pitch: 26 } }],
      [6.6, posed(LIE, { head: { pitch: -4, tilt: 0 }, neck: { pitch: 0 } })],
      [
        7.1,
        {
          body: { pitch: -12, y: -4, z: 0 },
          hindL: { x: 1.5, z: 4, swivel: 20 },
          hindR: { x: -1.5, z: 4, swivel: -20 },
        },
      ],
      [7.6, posed(released(LIE), { body: { y: 0.3, pitch: 2 }, head: { pitch: -2 } })],
    ],
    layers: [breath(2), during(wag(1.5, 20, 0.6), 1.2, 6.8, 0.6)],
  },
}

/**
 * She has to be seated first, so the rise only starts after 0.9 s. The key at 1.55 s overshoots,
 * with body y 0.9 and head pitch -12, and by 1.85 s she has settled to 0.2 and -6. The wag waits
 * until 1.6 s, when she is on her feet.
 */
export const STANDING_UP: Clip = {
  id: 'stand',
  label: 'Stand up',
  category: 'Poses',
  aliases: ['stand up', 'get up', '站起来', '起立', '站好', '站一会'],
  face: { smile: 0.5 },
  motion: {
    seconds: 4,
    poses: [
      [0.5, posed(SIT, { head: { pitch: 8 } })],
      [0.9, posed(SIT, { head: { pitch: -2 }, ears: { tilt: 0 } })],
      [1.1, { body: { pitch: -30, y: -6.6, z: 4 }, head: { pitch: 10 }, tail: { pitch: 10 } }],
      // Up, and taller than she is.
      [
        1.55,
        posed(released(SIT), {
          body: { pitch: -5, y: 0.9, z: 0 },
          head: { pitch: -12 },
          neck: { pitch: -12 },
          tail: { pitch: -14 },
          ears: { tilt: 14 },
        }),
      ],
      [1.85, { body: { pitch: -3, y: 0.2 }, head: { pitch: -6 }, neck: { pitch: -7 }, ears: { tilt: 2 } }],
      [3.3, { body: { pitch: -3, y: 0.3 }, head: { pitch: -7 }, neck: { pitch: -7 }, tail: { pitch: -14 } }],
    ],
    layers: [breath(2), during(wag(3, 26, 2), 1.6, 3.9, 0.4)],
  },
}

/**
 * Between 3.4 and 38 s there is no key: her head rolls from turn 0 to 40 over 34.6 s, little more
 * than a degree a second on average. The zeros at 3.4 s fix where that drift begins. Breath at
 * depth 3 is twice the default and lifts her head by 1.8 degrees at its fullest, first at 2 s and
 * then every 4 s.
 */
export const NAP: Clip = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  motion: {
    seconds: 40,
    fps: 20,
    lies: true,
    poses: [
      [0.9, { head: { pitch: 14 }, neck: { pitch: 12 }, body: { y: -0.6 } }],
      [1.3, { head: { pitch: 4 }, neck: { pitch: 4 } }],
      [2.2, posed(LIE, { head: { pitch: 12 }, neck: { pitch: 10 } })],
      [3.4, posed(LIE, { head: { pitch: 14, turn: 0, tilt: 0 }, neck: { pitch: 16 }, spine: { turn: 0 } })],
      [38, posed(LIE, { head: { pitch: 12, turn: 40, tilt: 16 }, neck: { pitch: 30 }, spine: { turn: 30 } })],
      [39.4, released(LIE)],
    ],
    layers: [breath(4, 3)],
  },
}
