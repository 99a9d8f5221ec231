import type { Clip } from '../../motion/library'
import { type Layer, posed, released } from '../../motion/pose'
import { across, breath, during, swing, wag } from './moves'
import { type PuppyPose, paw, SIT, UPRIGHT } from './poses'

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
    // Towards the viewer, or her own muzzle would hide the paw.
    ...across(24, 1, [0, 0.4], [3.05, 3.5]),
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

/** No idea, said as a dog says it: sitting, her head far on one side under a single raised ear. */
const DUNNO: PuppyPose = posed(SIT, {
  body: { pitch: -31, swell: 0 },
  spine: { tilt: 6 },
  neck: { tilt: 4, pitch: 0 },
  head: { tilt: 32, pitch: 1, turn: 0 },
  foreL: { pitch: 0 },
  foreR: { pitch: 0 },
  earL: { tilt: 36 },
})

/** Does somebody over there know? */
const ASKS_AROUND: PuppyPose = posed(DUNNO, {
  spine: { tilt: 0 },
  neck: { tilt: 0 },
  head: { tilt: 14, pitch: -8, turn: -46 },
})

/** Her shoulders come up on straight forelegs, and her head sinks between them. */
const SHRUGS: PuppyPose = posed(DUNNO, {
  body: { y: -4.2, pitch: -41, swell: 10 },
  spine: { tilt: 0 },
  foreL: { pitch: 40 },
  foreR: { pitch: 40 },
  neck: { pitch: 60 },
  head: { pitch: 3 },
})

export const PUZZLED: Clip = {
  id: 'shrug',
  label: 'Puzzled',
  category: 'Gestures',
  aliases: ['huh', 'confused', '疑惑', '不知道'],
  face: {
    channels: {
      browInnerUp: 0.8,
      browOuterUpLeft: 0.9,
      mouthPucker: 1,
      mouthPressLeft: 0.3,
      mouthPressRight: 0.3,
      mouthFrownLeft: 0.3,
      mouthFrownRight: 0.3,
    },
  },
  motion: {
    seconds: 4.4,
    ...across(24, 1, [0, 0.4], [3.8, 4.3]),
    poses: [
      [0.15, { body: { y: 0.3, z: 0 }, head: { pitch: 4 } }],
      [0.6, DUNNO],
      [0.95, DUNNO],
      [1.2, ASKS_AROUND],
      [1.55, ASKS_AROUND],
      [1.85, DUNNO],
      [2.15, posed(DUNNO, { body: { y: -7.4 } })],
      [2.45, SHRUGS],
      [2.95, SHRUGS],
      [3.2, posed(DUNNO, { body: { y: -7.4 } })],
      [3.5, DUNNO],
      [
        3.95,
        posed(SIT, released({ spine: DUNNO.spine, neck: DUNNO.neck, head: DUNNO.head, earL: DUNNO.earL })),
      ],
    ],
  },
}

/** Sitting with her weight on one forepaw, so that the other is free to talk along. */
const TALKS: PuppyPose = posed(SIT, { head: { pitch: -4 }, foreL: { y: 0, z: 0 }, foreR: { y: 0, z: 0 } })

/** What she says with one paw, held out low, and her head; `side` 1 is her left. */
const word = (time: number, side: 1 | -1): (readonly [number, PuppyPose])[] => {
  const [free, firm] = side > 0 ? (['foreL', 'foreR'] as const) : (['foreR', 'foreL'] as const)
  return [
    [time - 0.22, { head: { pitch: 5 }, ears: { tilt: 0 } }],
    [
      time,
      {
        body: { x: -1.6 * side },
        spine: { tilt: -7 * side },
        head: { pitch: -12, tilt: -12 * side, turn: 6 * side },
        [free]: { x: 6 * side, y: 8, z: 8, pitch: -50 },
        [firm]: { x: 0, y: 0, z: 0, pitch: 0 },
        ears: { tilt: 12 },
      },
    ],
    [time + 0.16, { [free]: { x: 6 * side, y: 7, z: 8, pitch: -50 } }],
  ]
}

/** Her mouth, from shut to wide open, more often than her paws move. */
const syllables: Layer = (time) => ({ jaw: { pitch: 17 * (1 - Math.cos(2 * Math.PI * 2.5 * time)) } })

export const CHATTER: Clip = {
  id: 'talk-with-hands-open',
  label: 'Chatter',
  category: 'Gestures',
  aliases: ['talk', 'chat', '说话'],
  face: { smile: 0.4, channels: { jawOpen: 0.1 } },
  motion: {
    seconds: 4.2,
    poses: [
      [0.12, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [0.36, TALKS],
      ...word(0.66, -1),
      ...word(1.26, 1),
      ...word(1.86, -1),
      ...word(2.46, 1),
      ...word(3.06, -1),
      [
        3.6,
        posed(TALKS, {
          body: { x: 0 },
          spine: { tilt: 0 },
          head: { pitch: 2, tilt: 0, turn: 0 },
          foreR: { x: 0, pitch: 0 },
          ears: { tilt: 0 },
        }),
      ],
    ],
    layers: [during(syllables, 0.4, 3.5, 0.1), during(wag(2.6, 24, 1), 0.5, 3.8)],
  },
}

/** Leaning over one paw: the floor before her is where her point is made. */
const ARGUES: PuppyPose = posed(SIT, {
  body: { x: 2, pitch: -32 },
  spine: { tilt: 7 },
  foreR: { x: -6, y: 0.2, z: 7 },
})

/** The paw goes up, and comes down on the floor with the word that matters. */
const tap = (time: number, tilt: number): (readonly [number, PuppyPose])[] => [
  [
    time - 0.3,
    {
      jaw: { pitch: 4 },
      head: { pitch: -10, tilt: tilt / 2 },
      foreR: { x: -9, y: 13, z: 8, pitch: -55 },
      ears: { tilt: 6 },
    },
  ],
  [time, { jaw: { pitch: 36 }, head: { pitch: 0, tilt }, foreR: { x: -6, y: 0.2, z: 7, pitch: 0 } }],
  [time + 0.03, { ears: { tilt: 22 } }],
  [time + 0.24, { jaw: { pitch: 32 }, foreR: { x: -6, y: 0.2, z: 7, pitch: 0 } }],
]

export const POINT: Clip = {
  id: 'talk-with-right-hand-open',
  label: 'Make a point',
  category: 'Gestures',
  aliases: ['make a point', '讲道理'],
  face: { smile: 0.2, channels: { jawOpen: 0.1 } },
  motion: {
    seconds: 4.2,
    ...across(12, 1, [0, 0.4], [3.7, 4.1]),
    poses: [
      [0.12, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [0.42, ARGUES],
      ...[0.9, 1.7, 2.5, 3.3].flatMap((time, i) => tap(time, i % 2 ? -9 : 9)),
      [
        3.75,
        posed(SIT, {
          body: { x: 0 },
          spine: { tilt: 0 },
          head: { pitch: 0, tilt: 0 },
          jaw: { pitch: 0 },
          foreR: released(ARGUES).foreR,
        }),
      ],
    ],
    layers: [during(wag(2.6, 20, 1), 0.5, 3.8)],
  },
}

/** Her back to the viewer and her face over her shoulder: the heart below her tail is for whoever sees it. */
const SHOWN: PuppyPose = {
  body: { pitch: 20, y: 0.9 },
  spine: { turn: 50, pitch: 4 },
  neck: { turn: 14 },
  head: { turn: 136, pitch: -2, tilt: 6 },
  // Out of the heart's way.
  tail: { pitch: 14, tilt: 50 },
  ears: { tilt: 6 },
}

/** Two bumps of her hips, as a heart beats. */
const heartbeat = (time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.14, { body: { z: 0, y: 0.4, swell: 0 } }],
  [time, { body: { z: -3.4, y: 1.6, swell: 16 }, ears: { tilt: 16 } }],
  [time + 0.16, { body: { z: -0.8, y: 0.4, swell: 0 } }],
  [time + 0.3, { body: { z: -3, y: 1.4, swell: 12 } }],
  [time + 0.5, { body: { z: 0, y: 0.4, swell: 0 }, ears: { tilt: 4 } }],
]

export const BIG_HEART: Clip = {
  id: 'heart-gesture',
  label: 'Big heart',
  category: 'Gestures',
  aliases: ['make a heart', 'big heart', '比心', '比个心', '比个大心'],
  face: { smile: 1 },
  reactions: ['affection'],
  motion: {
    seconds: 5,
    ...across(-149, 0, [0.05, 0.7], [4.25, 4.9]),
    poses: [
      [0.2, { head: { turn: 20 } }],
      [0.95, SHOWN],
      ...heartbeat(1.4),
      ...heartbeat(2.3),
      ...heartbeat(3.2),
      [4, SHOWN],
      [4.6, released(SHOWN)],
    ],
    layers: [during(breath(2, 2), 0, 5)],
  },
}

/** Her head down, and up farther than it was. */
const nod = (time: number, size: number): (readonly [number, PuppyPose])[] => [
  [
    time,
    {
      head: { pitch: 38 * size },
      neck: { pitch: 22 * size },
      body: { y: -1.4 * size, pitch: 5 * size },
      ears: { tilt: 0 },
    },
  ],
  [
    time + 0.31,
    {
      head: { pitch: -20 * size },
      neck: { pitch: -10 * size },
      body: { y: 0.4, pitch: -3 * size },
      ears: { tilt: 8 },
    },
  ],
]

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
      ...nod(0.32, 1),
      ...nod(0.94, 0.9),
      ...nod(1.56, 0.7),
      [2.05, { head: { pitch: -2 }, neck: { pitch: 0 }, body: { y: 0, pitch: 0 } }],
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
      ...[-44, 44, -44, 42, -36].map((turn, i): readonly [number, PuppyPose] => [
        0.36 * (i + 1),
        { head: { turn, pitch: 7, tilt: turn / 7 }, spine: { turn: turn / 7 }, neck: { turn: turn / 5 } },
      ]),
      [2.2, { head: { turn: 8, pitch: 0, tilt: 0 }, spine: { turn: 0 }, neck: { turn: 0 } }],
    ],
    layers: [breath(1.3)],
  },
}

/** As on a stage: up on her hind legs, one paw on her heart, the other behind her. */
const STANDS_UP: PuppyPose = posed(UPRIGHT, {
  foreR: paw(7, 6, -3, 50, 30),
  foreL: paw(4, 12, -7, 90, 50),
  head: { pitch: -6 },
})
/** Bent from the hips, which go back so that she keeps her balance, and her head last. */
const BOWED: PuppyPose = posed(STANDS_UP, {
  body: { pitch: -48, y: -2, z: -1 },
  spine: { pitch: 34 },
  neck: { pitch: 34 },
  head: { pitch: 52 },
  ears: { tilt: 4 },
  tail: { pitch: 20 },
})

export const THANKS: Clip = {
  id: 'formal-bow',
  label: 'Thank-you bow',
  category: 'Gestures',
  aliases: ['bow', 'take a bow', 'thank you bow', '鞠躬', '鞠个躬'],
  face: { smile: 0.8, channels: { mouthSmileLeft: 0.5, mouthSmileRight: 0.5 } },
  reactions: ['gratitude'],
  motion: {
    seconds: 3.8,
    ...across(-20, 0.4, [0.1, 0.5], [3.2, 3.7], 9.5),
    poses: [
      [0.2, { body: { y: -3, pitch: 4, z: 0 }, head: { pitch: 7 } }],
      [0.55, STANDS_UP],
      [0.85, STANDS_UP],
      [1.35, BOWED],
      [2.3, BOWED],
      [2.75, posed(STANDS_UP, { neck: { pitch: 0 }, spine: { pitch: -3 }, ears: { tilt: 8 } })],
      [3.1, STANDS_UP],
      [3.5, posed(released(BOWED), { body: { y: -1.6, pitch: 3 }, head: { pitch: 4 } })],
    ],
    layers: [during(wag(2.4, 18, 0), 2.5, 3.7)],
  },
}

/** On one hip, her head bent down to the hind paw that comes up behind her ear. */
const ITCHES: PuppyPose = posed(SIT, {
  body: { tilt: 24, pitch: -43, y: -6, x: -1 },
  spine: { turn: -9, tilt: -16, pitch: 36 },
  neck: { pitch: 61, tilt: -21, turn: -10 },
  head: { tilt: -34, turn: 17, pitch: 3 },
  hindL: { x: 16, y: 19.5, z: 17, turn: 0, pitch: -80, swivel: 0 },
  earL: { tilt: 105 },
})

export const SCRATCH: Clip = {
  id: 'confused-scratch',
  label: 'Scratch head',
  category: 'Gestures',
  aliases: ['scratch head', 'scratch your head', '挠头', '挠挠头'],
  face: { surprise: 0.2, channels: { mouthPucker: 0.35, mouthFrownLeft: 0.3 } },
  motion: {
    seconds: 4.2,
    ...across(-55, 0, [0, 0.5], [3.6, 4.1]),
    poses: [
      [0.15, { body: { y: 0.3, z: 0 }, head: { pitch: 4 } }],
      [0.5, posed(SIT, { head: { pitch: 2, tilt: 0, turn: 0 } })],
      // Past her belly: straight up from the floor the leg would stick out of her flank.
      [0.68, { hindL: { x: 3, y: 2, z: 8 } }],
      [1, ITCHES],
      [3.05, ITCHES],
      [3.3, { hindL: { x: 3, y: 2, z: 8 } }],
      [
        3.5,
        posed(
          SIT,
          released({ spine: ITCHES.spine, neck: ITCHES.neck, head: ITCHES.head, earL: ITCHES.earL }),
          { body: { tilt: 0, x: 0 } },
        ),
      ],
    ],
    layers: [
      during(swing('hindL', 'y', 2.4, 6), 1, 3.05),
      during(swing('hindL', 'z', 1.5, 6, 0.25), 1, 3.05),
      during(swing('head', 'tilt', 3, 6, 0.3), 1, 3.05),
      during(swing('earL', 'tilt', 24, 6, 0.2), 1, 3.05),
    ],
  },
}
