import type { Clip } from '../../motion/library'
import { posed, released } from '../../motion/pose'
import { breath, during, swing, wag } from './moves'
import { BEG, bothPaws, type PuppyPose, paw, SIT, UPRIGHT } from './poses'

/** A forepaw held up beside her face, pads to the viewer. She leans away to lift it. */
const RAISED: PuppyPose = posed(SIT, {
  body: { x: 1.5 },
  spine: { tilt: 8 },
  head: { tilt: 10, turn: -3, pitch: -4 },
  foreR: { x: -8.6, y: 17, z: 3.6, pitch: -78, tilt: 0 },
})

export const WAVE: Clip = {
  id: 'wave',
  label: 'Wave hello',
  category: 'Gestures',
  aliases: ['wave hello', 'say hi', 'say hello', '打招呼', '打个招呼', '挥手', '挥挥手'],
  face: { smile: 0.9, channels: { jawOpen: 0.2, mouthSmileLeft: 0.5, mouthSmileRight: 0.5 } },
  reactions: ['greeting'],
  motion: {
    seconds: 3.6,
    poses: [
      [0.15, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [
        0.5,
        posed(SIT, {
          body: { y: -7.2 },
          head: { pitch: 4, tilt: 0 },
          foreR: released(RAISED).foreR,
          ears: { tilt: 0 },
        }),
      ],
      [0.9, posed(RAISED, { ears: { tilt: 12 } })],
      [2.65, posed(RAISED, { head: { tilt: 12 }, ears: { tilt: 4 } })],
      [
        3.05,
        posed(SIT, {
          body: { x: 0 },
          spine: { tilt: 0 },
          head: { tilt: 0, turn: 0, pitch: 3 },
          foreR: released(RAISED).foreR,
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [
      // From the elbow: the paw swings wide and leans into it.
      during(swing('foreR', 'x', 2.3, 2.5), 0.85, 2.75),
      during(swing('foreR', 'tilt', -26, 2.5, 0.06), 0.85, 2.75),
      during(swing('head', 'tilt', 2.5, 2.5, 0.2), 0.85, 2.75),
      during(wag(2.5, 28, 1), 0.6, 3.2),
    ],
  },
}

export const HEAD_TILT: Clip = {
  id: 'listening-gesture',
  label: 'Head tilt',
  category: 'Gestures',
  aliases: ['tilt head', 'listen', '歪头', '歪歪头'],
  face: { smile: 0.3 },
  motion: {
    seconds: 3.8,
    poses: [
      [0.18, { head: { tilt: -3, pitch: 2 }, ears: { tilt: 4 } }],
      [
        0.5,
        {
          head: { tilt: 25, pitch: -3, turn: 5 },
          neck: { tilt: 5, pitch: 3 },
          body: { x: 0.5, z: 0.6 },
          spine: { tilt: 3 },
          ears: { tilt: 16 },
        },
      ],
      [0.75, { head: { tilt: 22 }, ears: { tilt: 12 } }],
      [
        1.75,
        {
          head: { tilt: 23, pitch: -3, turn: 5 },
          neck: { tilt: 5, pitch: 3 },
          body: { x: 0.5, z: 0.6 },
          spine: { tilt: 3 },
          ears: { tilt: 12 },
        },
      ],
      [
        2.1,
        {
          head: { tilt: -24, pitch: -4, turn: -5 },
          neck: { tilt: -5 },
          body: { x: -0.5, z: 0.9 },
          spine: { tilt: -3 },
          ears: { tilt: 17 },
        },
      ],
      [
        3.1,
        {
          head: { tilt: -21, pitch: -4, turn: -5 },
          neck: { tilt: -5 },
          body: { x: -0.5, z: 0.9 },
          spine: { tilt: -3 },
          ears: { tilt: 12 },
        },
      ],
    ],
    layers: [breath(1.9), during(wag(2, 10, 0.6), 1, 3.6, 0.5)],
  },
}

export const PUZZLED: Clip = {
  id: 'shrug',
  label: 'Puzzled',
  category: 'Gestures',
  aliases: ['huh', 'confused', '疑惑', '不知道'],
  face: { surprise: 0.3 },
  motion: {
    seconds: 3,
    poses: [
      [0.2, { body: { y: -0.8, pitch: 0, z: 0 }, head: { pitch: 5, tilt: 0 } }],
      // Shoulders up around a head that sinks back, one paw off the floor: who knows?
      [
        0.55,
        {
          body: { y: -2.4, pitch: -14, z: -1.8 },
          neck: { pitch: -16 },
          head: { pitch: -6, tilt: 17, turn: 10 },
          ears: { tilt: 32 },
          foreR: { y: 4.5, z: 1.5, x: -1, pitch: 35 },
          tail: { pitch: 24 },
        },
      ],
      [
        1.3,
        {
          body: { y: -2.2, pitch: -13, z: -1.8 },
          neck: { pitch: -15 },
          head: { pitch: -6, tilt: 19, turn: 10 },
          ears: { tilt: 26 },
          foreR: { y: 4.2, z: 1.5, x: -1, pitch: 35 },
          tail: { pitch: 24 },
        },
      ],
      [
        1.65,
        {
          body: { y: -1.4, pitch: -8, z: -1 },
          head: { pitch: 0, tilt: -15, turn: -12 },
          neck: { pitch: -8 },
          ears: { tilt: 12 },
          foreR: { y: 0, z: 0, x: 0, pitch: 0 },
        },
      ],
      [
        2.3,
        {
          body: { y: -1.2, pitch: -7, z: -0.8 },
          head: { pitch: 2, tilt: -13, turn: -10 },
          neck: { pitch: -8 },
          ears: { tilt: 4 },
        },
      ],
    ],
    layers: [breath(1.5)],
  },
}

export const CHATTER: Clip = {
  id: 'talk-with-hands-open',
  label: 'Chatter',
  category: 'Gestures',
  aliases: ['talk', 'chat', '说话'],
  face: { smile: 0.4 },
  motion: {
    seconds: 4.4,
    poses: [
      [0.3, { head: { pitch: 5, tilt: 0 }, body: { y: -0.5, x: 0 }, foreL: { y: 0 } }],
      [
        0.6,
        {
          head: { pitch: -7, tilt: 7, turn: 7 },
          body: { y: 0, x: -1.2 },
          foreL: { y: 8, z: 5, x: 1.5, pitch: -18 },
          ears: { tilt: 10 },
        },
      ],
      [0.9, { head: { pitch: 4 }, foreL: { y: 5, z: 5, x: 1.8, pitch: 12 } }],
      [1.15, { head: { pitch: -5, tilt: 8 }, foreL: { y: 8, z: 5, x: 2, pitch: -16 } }],
      [
        1.5,
        {
          head: { pitch: 3, tilt: 0, turn: 0 },
          body: { x: 0, y: -0.5 },
          foreL: { y: 0, z: 0, x: 0, pitch: 0 },
          foreR: { y: 0 },
          ears: { tilt: 2 },
        },
      ],
      [
        1.85,
        {
          head: { pitch: -7, tilt: -8, turn: -8 },
          body: { x: 1.2, y: 0 },
          foreR: { y: 8, z: 5, x: -1.5, pitch: -18 },
          ears: { tilt: 10 },
        },
      ],
      [2.15, { head: { pitch: 4 }, foreR: { y: 5, z: 5, x: -1.8, pitch: 12 } }],
      [2.45, { head: { pitch: -5, tilt: -6 }, foreR: { y: 8, z: 5, x: -2, pitch: -16 } }],
      [
        2.85,
        {
          head: { pitch: 5, tilt: 0, turn: 0 },
          body: { x: 0, y: -0.6 },
          foreR: { y: 0, z: 0, x: 0, pitch: 0 },
        },
      ],
      [3.2, { head: { pitch: -6, tilt: 9, turn: 3 }, body: { y: 0.2, z: 0.8 }, ears: { tilt: 9 } }],
      [3.7, { head: { pitch: 3, tilt: 7 }, body: { z: 0.6 } }],
    ],
    layers: [breath(1.1), during(wag(2, 18, 1.2), 0.3, 4.2, 0.5)],
  },
}

export const POINT: Clip = {
  id: 'talk-with-right-hand-open',
  label: 'Make a point',
  category: 'Gestures',
  aliases: ['make a point', '讲道理'],
  face: { smile: 0.4 },
  motion: {
    seconds: 3.8,
    poses: [
      [0.25, { head: { pitch: 4 }, body: { x: 0, y: -0.4 }, foreR: { y: 0, z: 0, pitch: 0 } }],
      [
        0.6,
        {
          head: { pitch: -8, tilt: -4 },
          body: { x: 1.3, y: 0 },
          foreR: { y: 13, z: 6.5, x: -2.5, pitch: -45 },
          ears: { tilt: 12 },
        },
      ],
      // Two taps in the air, each with its nod.
      [0.95, { head: { pitch: -8 }, foreR: { y: 13.5, z: 6, pitch: -45 } }],
      [1.1, { head: { pitch: 9 }, foreR: { y: 7.5, z: 9, pitch: 0 } }],
      [1.45, { head: { pitch: -6 }, foreR: { y: 13.5, z: 6, pitch: -45 } }],
      [1.6, { head: { pitch: 10 }, foreR: { y: 7.2, z: 9.2, pitch: 2 } }],
      [2, { head: { pitch: -5, tilt: 8 }, foreR: { y: 11, z: 7, pitch: -40, x: -3.5 }, ears: { tilt: 8 } }],
      [
        2.7,
        { head: { pitch: -4, tilt: 10 }, body: { x: 1.3 }, foreR: { y: 10.6, z: 7, pitch: -38, x: -3.5 } },
      ],
      [3.15, { head: { pitch: 4, tilt: 0 }, body: { x: 0, y: -0.5 }, foreR: { y: 0, z: 0, pitch: 0, x: 0 } }],
    ],
    layers: [breath(1.9), during(wag(2, 16, 1), 0.3, 3.5, 0.5)],
  },
}

/** Her forelegs run from the shoulders to a point in front of her: with her pale chest between them, a heart. */
const HEART = bothPaws({ ...paw(-4.6, 1.2, -5, 108), swivel: 35 })

export const BIG_HEART: Clip = {
  id: 'heart-gesture',
  label: 'Big heart',
  category: 'Gestures',
  aliases: ['make a heart', 'big heart', '比心', '比个心', '比个大心'],
  face: { smile: 1 },
  reactions: ['affection'],
  motion: {
    seconds: 4.4,
    poses: [
      [0.2, { body: { y: -1.6, pitch: 4, z: 0 }, head: { pitch: 5 } }],
      // Out and up and round: the two halves are drawn before they meet.
      [
        0.65,
        posed(UPRIGHT, bothPaws({ ...paw(-1.5, 2, 3, 10), swivel: 0 }), { head: { pitch: 2, tilt: 0 } }),
      ],
      [
        1.05,
        posed(UPRIGHT, bothPaws({ ...paw(7, 4, 5, 10), swivel: 0 }), {
          body: { y: -0.4 },
          head: { pitch: -8 },
          ears: { tilt: 14 },
        }),
      ],
      [1.55, posed(UPRIGHT, HEART, { body: { y: -2.4 }, head: { pitch: 4, tilt: 8 }, ears: { tilt: 0 } })],
      // It beats, twice.
      ...heartbeat(1.95),
      ...heartbeat(2.6),
      [3.35, posed(UPRIGHT, HEART, { head: { pitch: 0, tilt: -10 } })],
      [
        3.9,
        posed(released(UPRIGHT), {
          foreL: { swivel: 0 },
          foreR: { swivel: 0 },
          body: { y: -1.8, pitch: 3, z: 0 },
          head: { pitch: 4, tilt: 0 },
        }),
      ],
    ],
    layers: [during(wag(2.5, 26, 1.5), 0.7, 3.7)],
  },
}

function heartbeat(time: number): (readonly [number, PuppyPose])[] {
  const pushed = bothPaws({ ...paw(-4.6, -2.6, -3.6, 96), swivel: 35 })
  return [
    [time, posed(UPRIGHT, HEART, { head: { pitch: 2 } })],
    [time + 0.16, posed(UPRIGHT, pushed, { body: { y: -1.2, z: 4 }, head: { pitch: -5 } })],
    [time + 0.42, posed(UPRIGHT, HEART, { head: { pitch: 2 } })],
  ]
}

export const NOD: Clip = {
  id: 'nod-yes',
  label: 'Nod',
  category: 'Gestures',
  aliases: ['nod', 'nod your head', 'nod yes', '点头', '点点头'],
  face: { smile: 0.7, channels: { jawOpen: 0.1, mouthSmileLeft: 0.6, mouthSmileRight: 0.6 } },
  reactions: ['agreement'],
  motion: {
    seconds: 2.2,
    poses: [
      [0.18, { head: { pitch: -9 }, neck: { pitch: -4 }, body: { y: 0.2 } }],
      [0.42, { head: { pitch: 21 }, neck: { pitch: 10 }, body: { y: -0.7, pitch: 2 } }],
      [0.68, { head: { pitch: -8 }, neck: { pitch: -3 }, body: { y: 0, pitch: 0 } }],
      [0.92, { head: { pitch: 19 }, neck: { pitch: 9 }, body: { y: -0.6, pitch: 2 } }],
      [1.17, { head: { pitch: -5 }, neck: { pitch: -1 }, body: { y: 0, pitch: 0 } }],
      [1.42, { head: { pitch: 11 }, neck: { pitch: 5 } }],
      [1.75, { head: { pitch: -2 }, neck: { pitch: 0 } }],
    ],
    layers: [during(wag(2.5, 20, 1), 0.2, 2.1)],
  },
}

export const SHAKE_HEAD: Clip = {
  id: 'finger-wag-no',
  label: 'Head shake',
  category: 'Gestures',
  aliases: ['shake head', 'shake your head', 'head shake', 'say no', '摇头', '摇摇头'],
  face: { smile: 0.1, channels: { mouthPressLeft: 0.4, mouthPressRight: 0.4 } },
  motion: {
    seconds: 2.6,
    poses: [
      [0.2, { head: { turn: 8, pitch: 5 }, spine: { turn: 0 } }],
      [0.45, { head: { turn: -31, pitch: 6, tilt: -4 }, spine: { turn: -4 } }],
      [0.75, { head: { turn: 31, pitch: 6, tilt: 4 }, spine: { turn: 4 } }],
      [1.05, { head: { turn: -29, pitch: 6, tilt: -4 }, spine: { turn: -4 } }],
      [1.37, { head: { turn: 25, pitch: 5, tilt: 3 }, spine: { turn: 3 } }],
      [1.7, { head: { turn: -14, pitch: 3, tilt: -2 }, spine: { turn: -1 } }],
      [2.05, { head: { turn: 4, pitch: 0, tilt: 0 }, spine: { turn: 0 } }],
    ],
    layers: [breath(1.3)],
  },
}

export const THANKS: Clip = {
  id: 'formal-bow',
  label: 'Thank-you bow',
  category: 'Gestures',
  aliases: ['bow', 'take a bow', 'thank you bow', '鞠躬', '鞠个躬'],
  face: { smile: 0.8, channels: { mouthSmileLeft: 0.5, mouthSmileRight: 0.5 } },
  reactions: ['gratitude'],
  motion: {
    seconds: 3.8,
    poses: [
      [
        0.3,
        {
          body: { y: 0.5, pitch: -4, z: -0.5 },
          head: { pitch: -8 },
          neck: { pitch: -5 },
          foreL: { z: 0 },
          foreR: { carry: 0, y: 0 },
        },
      ],
      // One paw ahead, the other drawn in under her chest, eyes to the floor.
      [
        1.05,
        {
          body: { pitch: 26, y: 0, z: -1.5 },
          spine: { pitch: 8 },
          head: { pitch: 34 },
          neck: { pitch: 16 },
          foreL: { z: 6.5 },
          foreR: { carry: 0, y: 3, z: -2.5, x: 2, pitch: 60 },
          ears: { tilt: -4 },
          tail: { pitch: 12 },
        },
      ],
      [
        1.9,
        {
          body: { pitch: 27, y: -0.2, z: -1.5 },
          spine: { pitch: 8 },
          head: { pitch: 36 },
          neck: { pitch: 16 },
          foreL: { z: 6.5 },
          foreR: { carry: 0, y: 3, z: -2.5, x: 2, pitch: 60 },
          tail: { pitch: 12 },
        },
      ],
      [
        2.6,
        {
          body: { pitch: -3, y: 0.3, z: 0 },
          spine: { pitch: 0 },
          head: { pitch: -8, tilt: 0 },
          neck: { pitch: -4 },
          foreL: { z: 0 },
          foreR: { y: 0, z: 0, x: 0, pitch: 0 },
          ears: { tilt: 10 },
          tail: { pitch: 0 },
        },
      ],
      [3.1, { head: { pitch: -2, tilt: 7 }, ears: { tilt: 3 } }],
    ],
    layers: [during(wag(3, 22, 1.5), 2.4, 3.75)],
  },
}

export const SCRATCH: Clip = {
  id: 'confused-scratch',
  label: 'Scratch head',
  category: 'Gestures',
  aliases: ['scratch head', 'scratch your head', '挠头', '挠挠头'],
  face: { surprise: 0.2, channels: { mouthPucker: 0.35, mouthFrownLeft: 0.3 } },
  motion: {
    seconds: 4.2,
    poses: [
      [0.15, { body: { y: 0.3, z: 0 }, head: { pitch: 4 } }],
      [0.6, posed(BEG, bothPaws(paw(0, 2, -1, 45)), { head: { pitch: 2, tilt: 0, turn: 0 } })],
      [1, posed(BEG, { foreL: paw(5.5, 3, 9, -10, -30), head: { tilt: -17, turn: -10, pitch: 4 } })],
      [2.1, posed(BEG, { foreL: paw(5.5, 3, 9, -10, -30), head: { tilt: -18, turn: -10, pitch: 2 } })],
      [2.5, posed(BEG, { foreL: paw(5.5, 3, 9, -10, -30), head: { tilt: -14, turn: 14, pitch: -8 } })],
      [3, posed(BEG, { foreL: paw(5.5, 3, 9, -10, -30), head: { tilt: -14, turn: 14, pitch: -8 } })],
      [3.4, posed(BEG, { foreL: paw(0, 2, -1, 45), head: { tilt: 0, turn: 0, pitch: 4 } })],
    ],
    layers: [
      during(swing('foreL', 'z', 1.4, 5), 1, 2.3),
      during(swing('foreL', 'z', 1.2, 4), 2.5, 3.2),
      during(swing('head', 'tilt', 2, 5, 0.3), 1, 2.3),
    ],
  },
}
