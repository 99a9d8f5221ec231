import type { Clip } from '../../motion/library'
import { type Layer, mirror, posed, released } from '../../motion/pose'
import { PROPS } from '../props'
import { across, breath, during, swing, toViewer, wag } from './moves'
import { BEG, bothPaws, HAUNCHES, type PuppyPose, paw, SIT } from './poses'

/** A forepaw held up beside her face, pads to the viewer. She leans away to lift it. */
const RAISED: PuppyPose = posed(SIT, {
  body: { x: 2 },
  spine: { tilt: 13, turn: 5 },
  head: { tilt: 12, turn: -3, pitch: -5 },
  foreR: { x: -10, y: 23, z: 9, pitch: -82, tilt: 0 },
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
    ...across(24, 1, [0, 0.35], [3.05, 3.5]),
    // Her paw is up before her "Hi" is over.
    poses: [
      [0.08, { body: { y: 0.2, z: 0, x: 0 }, head: { pitch: 3 }, foreR: released(RAISED).foreR }],
      [
        0.36,
        posed(SIT, {
          body: { y: -7.2 },
          head: { pitch: 4, tilt: 0 },
          foreR: { x: -5, y: 9, z: 7, pitch: -45, tilt: 0 },
          ears: { tilt: 0 },
        }),
      ],
      [0.58, posed(RAISED, { ears: { tilt: 12 } })],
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
      during(swing('foreR', 'x', 5.5, 2.5), 0.55, 2.75),
      during(swing('foreR', 'tilt', -38, 2.5, 0.06), 0.55, 2.75),
      during(swing('head', 'tilt', 4, 2.5, 0.2), 0.55, 2.75),
      during(wag(2.5, 28, 1), 0.6, 3.2),
    ],
  },
}

/** Seated, her head far over to her left: what was that? */
const COCKS_HEAD: PuppyPose = posed(SIT, {
  body: { x: 0.6 },
  spine: { tilt: 3, turn: 0 },
  neck: { tilt: 5, pitch: 3 },
  head: { tilt: 24, pitch: -3, turn: 5 },
  ears: { tilt: 3 },
})
const OTHER_WAY: PuppyPose = posed(mirror(COCKS_HEAD), { body: { x: -1.4 }, ears: { tilt: -6 } })

export const HEAD_TILT: Clip = {
  id: 'listening-gesture',
  label: 'Head tilt',
  category: 'Gestures',
  aliases: ['tilt head', 'listen', '歪头', '歪歪头'],
  face: { smile: 0.3 },
  motion: {
    seconds: 4.8,
    ...across(24, 1, [0, 0.4], [4.2, 4.65]),
    poses: [
      [0.12, { body: { y: 0.3, x: 0, z: 0 }, head: { tilt: -3, pitch: 4 }, ears: { tilt: 4 } }],
      [
        0.5,
        posed(SIT, { body: { x: 0 }, neck: { tilt: 0, pitch: 0 }, head: { tilt: 4, turn: 0, pitch: 3 } }),
      ],
      [0.85, COCKS_HEAD],
      [2.1, COCKS_HEAD],
      [2.5, OTHER_WAY],
      [3.8, OTHER_WAY],
      [
        4.2,
        posed(SIT, { body: { x: 0 }, neck: { tilt: 0, pitch: 0 }, head: { tilt: 0, turn: 0, pitch: 2 } }),
      ],
      [4.6, posed(released(COCKS_HEAD), { head: { pitch: 2 }, ears: { tilt: 0 } })],
    ],
    layers: [breath(2.4), during(wag(2, 10, 0.6), 1, 4.4, 0.5)],
  },
}

/** A forepaw held out to her left with its pads up, as if it were empty. */
const empty = (x: number, y: number, z: number) => ({ ...paw(x, y, z, 0, -70), turn: 90 })

/** On her haunches, her paws hanging. */
const WONDERS: PuppyPose = posed(BEG, bothPaws(empty(3, 5, -8)), {
  neck: { pitch: 0 },
  head: { tilt: 0, pitch: 6, turn: 0 },
  ears: { tilt: -10 },
})

/** No idea: her shoulders and ears go up, her head sinks between them and over, and her low paws turn out empty. */
const DUNNO: PuppyPose = posed(WONDERS, bothPaws(empty(6, 3, -5)), {
  body: { y: -6.9 },
  neck: { pitch: 32 },
  head: { tilt: 16, pitch: -2 },
  ears: { tilt: 18 },
  // Her neck leans over her chest: hanging as before, it would be pressed in there.
  medal: { pitch: -12 },
})
/** The same on the other side; mirrored, her ears would fall. */
const NOR_THERE: PuppyPose = posed(mirror(DUNNO), { ears: DUNNO.ears ?? {} })

export const PUZZLED: Clip = {
  id: 'shrug',
  label: 'Puzzled',
  category: 'Gestures',
  aliases: ['huh', 'confused', '疑惑', '不知道'],
  face: {
    channels: {
      browInnerUp: 0.4,
      eyeWideLeft: 0.3,
      eyeWideRight: 0.3,
      mouthFrownLeft: 0.24,
      mouthFrownRight: 0.24,
    },
  },
  motion: {
    seconds: 4.2,
    ...toViewer([0.1, 0.45], [3.6, 4.1]),
    poses: [
      [0.26, HAUNCHES],
      [0.5, WONDERS],
      [0.65, DUNNO],
      [1.35, DUNNO],
      [1.55, WONDERS],
      [1.75, NOR_THERE],
      [2.45, NOR_THERE],
      [2.65, WONDERS],
      [2.85, DUNNO],
      [3.2, DUNNO],
      [3.5, HAUNCHES],
      [3.85, posed(released(DUNNO), { body: { y: -0.6, pitch: 2, z: 0 } })],
    ],
  },
}

/** Seated, face to face. She tells everything from here: up and down between two sentences, she would be begging. */
const TALKS: PuppyPose = posed(SIT, {
  body: { x: 0 },
  spine: { tilt: 0, turn: 0 },
  neck: { pitch: 0 },
  head: { pitch: -3, tilt: 0, turn: 0 },
  foreL: { x: 0, y: 0, z: 0, pitch: 0 },
  foreR: { x: 0, y: 0, z: 0, pitch: 0 },
  ears: { tilt: 0 },
})

/** A word that only her head says. */
const ASIDE: PuppyPose = posed(TALKS, {
  spine: { tilt: 3 },
  head: { tilt: 15, turn: 6, pitch: -5 },
  ears: { tilt: 10 },
})
/** Her right forepaw turned out, just off the floor. Higher, it would ask to be shaken. */
const SHOWS_IT: PuppyPose = posed(TALKS, {
  body: { x: 1.6 },
  spine: { tilt: 6 },
  foreR: { x: -4, y: 5, z: 7, pitch: -34 },
  head: { tilt: 9, turn: -8, pitch: -6 },
  ears: { tilt: 8 },
})
/** She looks for the word somewhere up there. */
const LOOKS_FOR_IT: PuppyPose = posed(TALKS, {
  neck: { pitch: -4 },
  head: { turn: -22, pitch: -13, tilt: -5 },
  ears: { tilt: 6 },
})
const AGREES: PuppyPose = posed(TALKS, { neck: { pitch: 12 }, head: { pitch: 15 }, ears: { tilt: 4 } })

/** One gesture: there, held for as long as it says something, and back. */
const told = (pose: PuppyPose, time: number, held = 0.7): (readonly [number, PuppyPose])[] => [
  [time, TALKS],
  [time + 0.35, pose],
  [time + 0.35 + held, pose],
  [time + 0.75 + held, TALKS],
]

/** Down into her seat, and up out of it. */
const seated = (seconds: number): (readonly [number, PuppyPose])[] => [
  [0.15, { body: { y: 0.4, x: 0, z: 0 }, head: { pitch: 5 } }],
  [0.55, TALKS],
  [seconds - 0.55, TALKS],
  [seconds - 0.2, posed(released(TALKS), { head: { pitch: 3 } })],
]

/**
 * Her mouth opens and half shuts, more often than she moves; her nose goes up with each word. Half of it is her face's,
 * which brings the tongue: the jaw's joint alone shows an empty mouth.
 */
const syllables: Layer = (time) => {
  const open = 0.5 - 0.5 * Math.cos(2 * Math.PI * 2.5 * time)
  return { jaw: { pitch: 17 * open - 4 }, head: { pitch: -5 * open }, ears: { tilt: 4 * open } }
}

/** As long as most of what she says: whoever talks on sits down anew. */
const CHATS = 12 // seconds

export const CHATTER: Clip = {
  id: 'talk-with-hands-open',
  label: 'Chatter',
  category: 'Gestures',
  aliases: ['talk', 'chat', '说话'],
  face: { smile: 0.4, channels: { jawOpen: 0.4 } },
  motion: {
    seconds: CHATS,
    fps: 20,
    ...across(24, 1, [0, 0.4], [CHATS - 0.55, CHATS - 0.1]),
    poses: [
      ...seated(CHATS),
      ...told(ASIDE, 1),
      ...told(SHOWS_IT, 2.9, 0.8),
      ...told(AGREES, 4.9, 0.1),
      ...told(LOOKS_FOR_IT, 6.1),
      ...told(mirror(ASIDE), 7.9),
      ...told(mirror(SHOWS_IT), 9.6),
    ],
    layers: [during(syllables, 0.4, CHATS - 0.6, 0.1), during(wag(2.2, 16, 0.6), 0.6, CHATS - 0.4, 0.6)],
  },
}

/** Her paw on the floor ahead of her: right here. */
const TAPS: PuppyPose = posed(TALKS, {
  body: { x: 1.6 },
  spine: { tilt: 3 },
  foreR: { x: -2, y: 0, z: 5, pitch: 0 },
  head: { pitch: 8, tilt: 3, turn: -6 },
})
const TAP_LIFTED: PuppyPose = posed(TAPS, { foreR: { x: -2, y: 5, z: 5, pitch: -15 }, head: { pitch: 1 } })

/** Two taps on the floor, and what follows from them. */
const argues = (time: number): (readonly [number, PuppyPose])[] => [
  [time, TALKS],
  [time + 0.3, TAP_LIFTED],
  [time + 0.45, TAPS],
  [time + 0.6, TAP_LIFTED],
  [time + 0.75, TAPS],
  [time + 0.85, TAPS],
  [time + 1.2, SHOWS_IT],
  [time + 1.9, SHOWS_IT],
  [time + 2.3, TALKS],
]

const ARGUES = 9 // seconds

export const POINT: Clip = {
  id: 'talk-with-right-hand-open',
  label: 'Make a point',
  category: 'Gestures',
  aliases: ['make a point', '讲道理'],
  face: { smile: 0.2, channels: { jawOpen: 0.4 } },
  motion: {
    seconds: ARGUES,
    fps: 20,
    ...across(24, 1, [0, 0.4], [ARGUES - 0.55, ARGUES - 0.1]),
    poses: [
      ...seated(ARGUES),
      ...argues(0.7),
      ...told(mirror(ASIDE), 3.4),
      ...told(AGREES, 5.1, 0.1),
      ...argues(6),
    ],
    layers: [during(syllables, 0.4, ARGUES - 0.6, 0.1), during(wag(2.2, 14, 0.6), 0.6, ARGUES - 0.4, 0.6)],
  },
}

/** On her haunches, a heart between her forepaws. */
const GIVES: PuppyPose = posed(BEG, bothPaws(paw(4.5, 0, 0.5, 0, -70)), {
  neck: { pitch: -6 },
  head: { pitch: -8, tilt: 10 },
  ears: { tilt: 4 },
})

/** Two beats of it, one after the other. */
const heartbeat = (time: number): (readonly [number, PuppyPose])[] => [
  [time - 0.14, { body: { swell: 0 } }],
  [time, { body: { swell: 14 }, ears: { tilt: 14 } }],
  [time + 0.16, { body: { swell: 3 } }],
  [time + 0.3, { body: { swell: 12 } }],
  [time + 0.5, { body: { swell: 0 }, ears: { tilt: 4 } }],
]

export const BIG_HEART: Clip = {
  id: 'heart-gesture',
  label: 'Big heart',
  category: 'Gestures',
  aliases: ['make a heart', 'big heart', '比心', '比个心', '比个大心'],
  // It grows between her paws and is gone before they move: let go of, it would hang in the air.
  face: { smile: 1, channels: { [PROPS.gift]: 1 }, spans: [{ from: 0.3, to: 3.95 }] },
  reactions: ['affection'],
  motion: {
    seconds: 4.6,
    ...toViewer([0.1, 0.4], [4.05, 4.4]),
    poses: [
      [0.26, HAUNCHES],
      [0.55, GIVES],
      ...heartbeat(1),
      ...heartbeat(1.9),
      ...heartbeat(2.8),
      [2, GIVES],
      [2.5, posed(GIVES, { head: { tilt: -10 } })],
      [3.85, posed(GIVES, { head: { tilt: -10 } })],
      [4.1, HAUNCHES],
      [4.4, posed(released(GIVES), { body: { y: -0.6, pitch: 2, z: 0 } })],
    ],
    layers: [during(wag(2.5, 24, 1), 0.6, 4.1)],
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
    // Face to face: shaken past the viewer it would go to one side only.
    ...across(24, 0, [0, 0.4], [2.05, 2.5]),
    poses: [
      ...[-52, 52, -52, 50, -40].map((turn, i): readonly [number, PuppyPose] => [
        0.36 * (i + 1),
        { head: { turn, pitch: 7, tilt: turn / 7 }, spine: { turn: turn / 7 }, neck: { turn: turn / 5 } },
      ]),
      [2.2, { head: { turn: 8, pitch: 0, tilt: 0 }, spine: { turn: 0 }, neck: { turn: 0 } }],
    ],
    layers: [breath(1.3)],
  },
}

/**
 * One foreleg far out ahead of her, the other drawn back, her chest and her hat down between them: with both out and her
 * face up she would ask to play.
 */
const BOWED: PuppyPose = {
  body: { pitch: 46, y: 2.5, z: -1 },
  spine: { pitch: 2 },
  neck: { pitch: -30 },
  head: { pitch: 52, turn: 20 },
  foreL: { x: 0, z: 5.6 },
  foreR: { x: -1, z: -3 },
  // Under her chest: hanging, it would go through the floor.
  medal: { pitch: 50 },
}

/** Before it and after it she stands to her full height, her face to whom she thanks. */
const SOLEMN: PuppyPose = posed(released(BOWED), {
  body: { pitch: -7, y: 0.6 },
  neck: { pitch: -8 },
  head: { pitch: -9, turn: 30 },
})

export const THANKS: Clip = {
  id: 'formal-bow',
  label: 'Thank-you bow',
  category: 'Gestures',
  aliases: ['bow', 'take a bow', 'thank you bow', '鞠躬', '鞠个躬'],
  face: {
    smile: 0.8,
    channels: { mouthSmileLeft: 0.5, mouthSmileRight: 0.5, browInnerUp: 0.2, [PROPS.hat]: 1 },
  },
  reactions: ['gratitude'],
  motion: {
    seconds: 4.4,
    ...across(-50, -6, [0, 0.4], [3.7, 4.3], -6),
    poses: [
      [0.45, SOLEMN],
      [0.85, SOLEMN],
      // One forepaw after the other, or both would hover.
      [1.15, { foreL: BOWED.foreL, foreR: SOLEMN.foreR }],
      [1.45, BOWED],
      [2.5, posed(BOWED, { head: { pitch: 48 } })],
      [2.8, { foreL: SOLEMN.foreL, foreR: BOWED.foreR }],
      [3.1, SOLEMN],
      [3.6, SOLEMN],
    ],
    layers: [during(wag(2, 24, 1), 2.8, 4.2)],
  },
}

/** Seated on one hip, her head bent down to the hind paw that comes up behind her ear. */
const ITCHES: PuppyPose = posed(SIT, {
  body: { lean: 5, x: -1, y: -7.2 },
  spine: { tilt: -14, turn: 10 },
  neck: { tilt: -34, pitch: 4 },
  head: { tilt: -46, turn: 16, pitch: 0 },
  // Folded, with the sole at her ear: stretched up there it would be a tube.
  hindL: { x: 13, y: 14.5, z: 10, turn: -20, pitch: -100 },
  hindR: { x: 9, z: 6, turn: 20 },
  // Out of the paw's way, its broad side to the viewer: edge on it would be a strap.
  earL: { tilt: 42 },
})

/** How often the paw goes, hertz. */
const SCRATCHES = 5.4

export const SCRATCH: Clip = {
  id: 'confused-scratch',
  label: 'Scratch head',
  category: 'Gestures',
  aliases: ['scratch head', 'scratch your head', '挠头', '挠挠头'],
  // Puzzled, and not in bliss: it answers what she doesn't understand.
  face: {
    surprise: 0.2,
    channels: {
      mouthPucker: 0.35,
      mouthFrownLeft: 0.3,
      browInnerUp: 0.5,
      eyeLookUpLeft: 0.4,
      eyeLookUpRight: 0.4,
    },
  },
  motion: {
    seconds: 4.2,
    // Half to the viewer: from her side the ear hides the paw.
    ...across(5, -7.4, [0, 0.4], [3.7, 4.1]),
    poses: [
      [0.12, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [0.45, posed(released(ITCHES), SIT)],
      [0.7, ITCHES],
      [3.35, ITCHES],
      [3.6, posed(released(ITCHES), SIT)],
    ],
    layers: [
      during(swing('hindL', 'y', 2, SCRATCHES), 0.8, 3.3),
      during(swing('hindL', 'x', 1.5, SCRATCHES, 0.25), 0.8, 3.3),
      during(swing('head', 'tilt', 4, SCRATCHES, 0.3), 0.8, 3.3),
      during(swing('earL', 'tilt', 10, SCRATCHES, 0.2), 0.8, 3.3),
    ],
  },
}
