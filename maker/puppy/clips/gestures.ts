import type { Clip } from '../../motion/library'
import { mirror, posed, released } from '../../motion/pose'
import { breath, during, swing, wag } from './moves'
import { BEG, bothPaws, type PuppyPose, paw, SIT, UPRIGHT } from './poses'

/** A forepaw held up beside her face, pads to the viewer. She leans away to lift it. */
const RAISED: PuppyPose = posed(SIT, {
  body: { x: 2 },
  spine: { tilt: 13, turn: 5 },
  head: { tilt: 12, turn: -3, pitch: -5 },
  foreR: { x: -10, y: 19.5, z: 3.6, pitch: -82, tilt: 0 },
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
      during(swing('foreR', 'x', 5.5, 2.5), 0.85, 2.75),
      during(swing('foreR', 'tilt', -38, 2.5, 0.06), 0.85, 2.75),
      during(swing('head', 'tilt', 4, 2.5, 0.2), 0.85, 2.75),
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

/** Paws out to both sides, pads up, and her head drawn in between her shoulders. */
const SHRUGGED: PuppyPose = posed(BEG, bothPaws(paw(8.6, 3.5, 3.5, -30, -45)), {
  body: { y: -5.4 },
  neck: { pitch: -12 },
  head: { pitch: 4, tilt: 17, turn: 8 },
  ears: { tilt: 30 },
})

export const PUZZLED: Clip = {
  id: 'shrug',
  label: 'Puzzled',
  category: 'Gestures',
  aliases: ['huh', 'confused', '疑惑', '不知道'],
  face: { surprise: 0.3 },
  motion: {
    seconds: 3.6,
    poses: [
      // Hm?
      [0.15, { body: { y: 0.3, z: 0 }, head: { pitch: 3, tilt: 0 } }],
      [
        0.6,
        posed(BEG, {
          body: { y: -7.6 },
          head: { tilt: -13, pitch: 4 },
          ears: { tilt: 0 },
          neck: { pitch: 0 },
        }),
      ],
      [0.85, posed(BEG, { body: { y: -8 }, head: { tilt: -11, pitch: 8 } })],
      // Who knows?
      [1.15, SHRUGGED],
      [1.9, posed(SHRUGGED, { body: { y: -5.7 }, head: { tilt: 20 }, ears: { tilt: 24 } })],
      // Down it all drops.
      [
        2.2,
        posed(BEG, {
          body: { y: -7.8 },
          neck: { pitch: 0 },
          head: { pitch: 8, tilt: 10, turn: 0 },
          ears: { tilt: 0 },
        }),
      ],
      [2.6, posed(BEG, { head: { pitch: 2, tilt: 12 } })],
      [3.15, posed(released(BEG), { body: { y: -1.2, pitch: 3, z: 0 }, head: { pitch: 4, tilt: 4 } })],
    ],
    layers: [breath(1.8)],
  },
}

/** Talking with both paws from her haunches: drawn in, and opened to one side or the other. */
const DRAWN_IN: PuppyPose = posed(BEG, bothPaws(paw(-2, 3, 1, 30)), {
  body: { y: -7.6, x: 0 },
  spine: { turn: 0, tilt: 0 },
  head: { pitch: 6, tilt: 0, turn: 0 },
  ears: { tilt: 0 },
})
const OPENED: PuppyPose = posed(BEG, {
  foreL: paw(7.5, 3, 5, -10, -22),
  foreR: paw(-3.5, 2, 4, 0, 10),
  body: { y: -6.4, x: 1 },
  spine: { turn: 9, tilt: -5 },
  head: { pitch: -8, tilt: -10, turn: 8 },
  ears: { tilt: 12 },
})

export const CHATTER: Clip = {
  id: 'talk-with-hands-open',
  label: 'Chatter',
  category: 'Gestures',
  aliases: ['talk', 'chat', '说话'],
  face: { smile: 0.4 },
  motion: {
    seconds: 5,
    poses: [
      [0.2, { body: { y: -1.2, pitch: 3, z: 0 }, head: { pitch: 6 } }],
      [0.65, DRAWN_IN],
      [0.95, OPENED],
      [1.2, posed(OPENED, { head: { pitch: 4 }, foreL: { z: 2.5 } })],
      [1.42, posed(OPENED, { head: { pitch: -7 } })],
      [1.8, DRAWN_IN],
      [2.1, mirror(OPENED)],
      [2.35, posed(mirror(OPENED), { head: { pitch: 4 }, foreR: { z: 2.5 } })],
      [2.57, posed(mirror(OPENED), { head: { pitch: -7 } })],
      [2.95, DRAWN_IN],
      // And now you.
      [
        3.3,
        posed(BEG, bothPaws(paw(7, 2.5, 4, -10, -22)), {
          body: { y: -6, x: 0 },
          head: { pitch: -10, tilt: 12 },
          ears: { tilt: 15 },
        }),
      ],
      [
        4,
        posed(BEG, bothPaws(paw(6.6, 2.5, 3, -10, -22)), {
          body: { x: 0 },
          head: { pitch: -5, tilt: 14 },
          ears: { tilt: 5 },
        }),
      ],
      [4.5, posed(released(BEG), { body: { y: -1.4, pitch: 3, z: 0 }, head: { pitch: 4, tilt: 0 } })],
    ],
    layers: [during(wag(2, 22, 1), 0.5, 4.7, 0.4)],
  },
}

/** A forepaw up beside her: the point itself. */
const POINTED = { x: -6, y: 17, z: 6, pitch: -70, tilt: 0 }
const TAPPED = { x: -5, y: 8, z: 10, pitch: -12, tilt: 0 }
const MAKES_IT: PuppyPose = posed(SIT, {
  body: { x: 1.5 },
  spine: { tilt: 7, pitch: -4 },
  head: { pitch: -10, tilt: 7, turn: -6 },
  foreR: POINTED,
})

export const POINT: Clip = {
  id: 'talk-with-right-hand-open',
  label: 'Make a point',
  category: 'Gestures',
  aliases: ['make a point', '讲道理'],
  face: { smile: 0.4 },
  motion: {
    seconds: 4.2,
    poses: [
      [0.15, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [0.5, posed(SIT, { head: { pitch: 6, tilt: 0, turn: 0 }, foreR: released({ foreR: POINTED }).foreR })],
      [0.85, posed(MAKES_IT, { ears: { tilt: 14 } })],
      [1.15, posed(MAKES_IT, { ears: { tilt: 8 } })],
      // Down on it, once, twice, each with its nod.
      [1.32, posed(MAKES_IT, { foreR: TAPPED, head: { pitch: 14 }, spine: { pitch: 7 }, ears: { tilt: 2 } })],
      [1.68, MAKES_IT],
      [1.85, posed(MAKES_IT, { foreR: TAPPED, head: { pitch: 15 }, spine: { pitch: 8 } })],
      // So there.
      [2.3, posed(MAKES_IT, { head: { pitch: -8, tilt: -11, turn: 5 }, ears: { tilt: 11 } })],
      [3.1, posed(MAKES_IT, { head: { pitch: -5, tilt: -13, turn: 5 }, ears: { tilt: 4 } })],
      [
        3.55,
        posed(SIT, {
          body: { x: 0 },
          spine: { tilt: 0 },
          head: { pitch: 4, tilt: 0, turn: 0 },
          foreR: released({ foreR: POINTED }).foreR,
        }),
      ],
    ],
    layers: [during(wag(2, 22, 1), 0.5, 3.9, 0.5)],
  },
}

/** Her forelegs run from the shoulders to a point in front of her: with her pale chest between them, a heart. */
const HEART = bothPaws({ ...paw(-4.6, 1.2, -5, 108), swivel: 35 })

const GIVEN = bothPaws({ ...paw(8, 3, 6.5, -12, -22), swivel: 0 })

export const BIG_HEART: Clip = {
  id: 'heart-gesture',
  label: 'Big heart',
  category: 'Gestures',
  aliases: ['make a heart', 'big heart', '比心', '比个心', '比个大心'],
  face: { smile: 1 },
  reactions: ['affection'],
  motion: {
    seconds: 5,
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
      // And all of it is for you.
      [3.1, posed(UPRIGHT, HEART, { body: { y: -3.4 }, head: { pitch: 6, tilt: 0 }, ears: { tilt: 0 } })],
      [
        3.42,
        posed(UPRIGHT, GIVEN, {
          body: { y: -0.9, z: 3.8 },
          head: { pitch: -11, tilt: -12 },
          ears: { tilt: 18 },
        }),
      ],
      [
        4,
        posed(UPRIGHT, GIVEN, {
          body: { y: -1.3, z: 3.4 },
          head: { pitch: -8, tilt: -14 },
          ears: { tilt: 5 },
        }),
      ],
      [
        4.45,
        posed(released(UPRIGHT), {
          foreL: { swivel: 0 },
          foreR: { swivel: 0 },
          body: { y: -1.8, pitch: 3, z: 0 },
          head: { pitch: 4, tilt: 0 },
        }),
      ],
    ],
    layers: [during(wag(2.5, 26, 1.5), 0.7, 4.7)],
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
      [0.2, { head: { pitch: -14 }, neck: { pitch: -9 }, body: { y: 0.5, pitch: -3 }, ears: { tilt: 6 } }],
      [0.42, { head: { pitch: 28 }, neck: { pitch: 18 }, body: { y: -1.4, pitch: 5 }, ears: { tilt: 0 } }],
      [0.7, { head: { pitch: -12 }, neck: { pitch: -7 }, body: { y: 0.3, pitch: -2 } }],
      [0.92, { head: { pitch: 25 }, neck: { pitch: 16 }, body: { y: -1.2, pitch: 4 } }],
      [1.2, { head: { pitch: -7, tilt: 0 }, neck: { pitch: -3 }, body: { y: 0, pitch: 0 } }],
      [1.44, { head: { pitch: 12, tilt: 6 }, neck: { pitch: 7 } }],
      [1.8, { head: { pitch: -3, tilt: 7 }, neck: { pitch: 0 } }],
    ],
    layers: [during(wag(2.5, 26, 1.5), 0.2, 2.1)],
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
