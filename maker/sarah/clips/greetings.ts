import { ramp } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Act, Beat, HandTo } from '../../person/acting/act'
import { SHAPES } from '../hands'
import { alive } from './life'

const BEAMING = { mouthSmileLeft: 0.35, mouthSmileRight: 0.35 }

/** Beside her face, the palm to whom she greets. */
const RAISED: HandTo = {
  at: [-0.285, 1.5, 0.13],
  bend: [-0.5, -1, -0.1],
  facing: [
    [-0.1, 1, 0.06],
    [0.05, 0, 1],
  ],
}

/** Up and down her hand goes close by her shoulder, the elbow at her side. */
const ON_ITS_WAY: HandTo = { at: [-0.29, 1.24, 0.19], bend: [-0.5, -1, -0.5] }

const GLAD: Beat = {
  body: { x: 2.6, y: 0, tilt: 2.5, turn: 4 },
  spine: { tilt: 5, turn: 3, pitch: -2 },
  armL: { tilt: 5 },
  head: { pitch: -2, tilt: 9, turn: -4 },
  footR: { pitch: 16 },
}

const SWINGS = { from: 0.62, to: 2.3, each: 0.46 }

export const WAVE: ClipOf<Act> = {
  id: 'wave',
  label: 'Wave hello',
  category: 'Gestures',
  aliases: ['wave hello', 'say hi', 'say hello', '打招呼', '打个招呼', '挥手', '挥挥手'],
  face: { smile: 0.9, channels: BEAMING },
  reactions: ['greeting'],
  requiresFreeHands: true,
  motion: {
    seconds: 3.2,
    beats: [
      [0.16, { body: { x: -1, y: -1.6 }, spine: { pitch: 3 }, head: { pitch: 4 }, footR: { pitch: 0 } }],
      [0.28, { handR: ON_ITS_WAY }],
      // It's you! She rises to it, on to the toes of the foot that bears nothing.
      [0.45, { handR: RAISED, fingersR: SHAPES.flat, body: { y: 0.8 }, spine: { pitch: -4 } }],
      [0.62, { ...GLAD, head: { pitch: -5, tilt: 10, turn: -4 } }],
      [2.2, GLAD],
      [2.65, { footR: { pitch: 0 } }],
      [2.68, { handR: ON_ITS_WAY }],
      [2.35, { handR: RAISED, fingersR: SHAPES.flat }],
      [3.0, { handR: null, fingersR: null }],
    ],
    layers: [
      alive({ seconds: 3.2, breaths: 1 }),
      (time) => {
        const { from, to, each } = SWINGS
        const fade = ramp(time, from - 0.15, from + 0.3) * (1 - ramp(time, to - 0.3, to + 0.1))
        const swing = (late: number) => fade * Math.sin((2 * Math.PI * (time - from - late)) / each)
        return {
          armR: { twist: 19 * swing(0), tilt: 3 * swing(0) },
          wristR: { side: 17 * swing(0.03) },
          fingersR: { parted: 4 * fade },
          chest: { tilt: 0.8 * swing(0) },
          head: { tilt: 1 * swing(0.05) },
        }
      },
    ],
  },
}

/** Her fingertips on her lips. */
const ON_LIPS: HandTo = {
  at: [-0.087, 1.338, 0.2],
  bend: [-0.7, -1, 0.1],
  facing: [
    [0.55, 0.75, -0.35],
    [0, -0.42, -0.9],
  ],
}
/** It flies off an open hand, straight to the viewer, whom her fingers point out. */
const SENT: HandTo = {
  at: [-0.09, 1.25, 0.47],
  bend: [-0.6, -1, -0.1],
  facing: [
    [0.06, 0.6, 0.8],
    [0.5, 0.62, -0.5],
  ],
}

/** Nearer to her than for a wave: in a call her hand left the picture on its way. */
const TO_LIPS: HandTo = { at: [-0.2, 1.19, 0.22], bend: [-0.35, -1, -0.5] }

export const KISS: ClipOf<Act> = {
  id: 'blow-kiss',
  label: 'Blow a kiss',
  category: 'Gestures',
  aliases: [
    'blow me a kiss',
    'give me a kiss',
    'send me a kiss',
    'air kiss',
    'kiss me',
    'kiss',
    '飞吻',
    '亲一个',
  ],
  face: {
    smile: 0.4,
    channels: { 'Mth.Puc-1': 0.9, eyeBlinkLeft: 0.9, eyeBlinkRight: 0.9 },
    spans: [{ from: 0.65, to: 1.75 }],
  },
  requiresFreeHands: true,
  motion: {
    seconds: 3.2,
    beats: [
      [0.2, { body: { y: -1.2 }, spine: { pitch: 2 }, head: { pitch: 3 } }],
      [0.35, { handR: TO_LIPS }],
      [0.75, { handR: ON_LIPS, fingersR: SHAPES.flat, body: { y: 0, x: 2 }, head: { pitch: 2, tilt: 7 } }],
      [1.1, { handR: ON_LIPS, fingersR: SHAPES.flat, spine: { pitch: -2 }, head: { pitch: 3, tilt: 8 } }],
      // It goes after her hand.
      [
        1.5,
        { handR: SENT, fingersR: SHAPES.flat, spine: { pitch: 8, turn: 4 }, head: { pitch: -2, tilt: 4 } },
      ],
      [
        2.2,
        { handR: SENT, fingersR: SHAPES.flat, spine: { pitch: 3, turn: 3 }, head: { pitch: -2, tilt: 9 } },
      ],
      [2.6, { handR: TO_LIPS }],
      [3.05, { handR: null, fingersR: null }],
    ],
    layers: [alive({ seconds: 3.2, breaths: 1 })],
  },
}

const shoulders = (up: number): Beat => ({ shoulderL: { up }, shoulderR: { up } })

export const NOD: ClipOf<Act> = {
  id: 'nod-yes',
  label: 'Nod',
  category: 'Gestures',
  aliases: ['nod', 'nod your head', 'nod yes', '点头', '点点头'],
  face: { smile: 0.7, channels: { mouthSmileLeft: 0.3, mouthSmileRight: 0.3 } },
  reactions: ['agreement'],
  motion: {
    seconds: 2.2,
    beats: [
      // Up to take it in, then the whole of her says yes: chest and shoulders go with the first one.
      [0.22, { head: { pitch: -12 }, spine: { pitch: -4 }, body: { z: -0.8 }, ...shoulders(2) }],
      [0.46, { head: { pitch: 25 }, spine: { pitch: 10 }, body: { z: 1, y: -1.2 }, ...shoulders(-2) }],
      [0.74, { head: { pitch: -5 }, spine: { pitch: 2 } }],
      [1, { head: { pitch: 21 }, spine: { pitch: 7 }, body: { y: -0.8 } }],
      [1.28, { head: { pitch: -3, tilt: 4 }, spine: { pitch: 2 }, body: { z: 0.6, y: 0 }, ...shoulders(0) }],
      [1.52, { head: { pitch: 10, tilt: 7 }, spine: { pitch: 3 } }],
      [1.85, { head: { pitch: -1, tilt: 4 }, spine: { pitch: 0.5 } }],
    ],
    layers: [alive({ seconds: 2.2, breaths: 1 })],
  },
}

export const SHAKE_HEAD: ClipOf<Act> = {
  id: 'shake-head',
  label: 'Shake the head',
  category: 'Gestures',
  aliases: ['shake your head', 'shake head', 'head shake', 'shake your head no', '摇头', '摇摇头'],
  face: { smile: 0, channels: { mouthPressLeft: 0.25, mouthPressRight: 0.25, browInnerUp: 0.2 } },
  reactions: ['disagreement'],
  motion: {
    seconds: 2.4,
    beats: [
      // Her chin sinks a little, and each turn is smaller than the one before. Her chest goes along with the first.
      [0.3, { head: { turn: -25, pitch: 5, tilt: -2 }, spine: { turn: -4 }, body: { x: -0.6 } }],
      [0.66, { head: { turn: 27, pitch: 6, tilt: 2 }, spine: { turn: 4 }, body: { x: 0.6 } }],
      [1.02, { head: { turn: -23, pitch: 6, tilt: -2 }, spine: { turn: -2.5 } }],
      [1.36, { head: { turn: 17, pitch: 5, tilt: 1 }, spine: { turn: 1.5 } }],
      [1.7, { head: { turn: -8, pitch: 3, tilt: 0 }, spine: { turn: 0 }, body: { x: 0 } }],
      [2.05, { head: { turn: 0, pitch: 0, tilt: 2 } }],
    ],
    layers: [alive({ seconds: 2.4, breaths: 1 })],
  },
}

/** As she bends, her hands go down her thighs and rest there. Her right leg stands a little aside. */
const ON_THIGHS: Beat = {
  fingersL: SHAPES.onThigh,
  fingersR: SHAPES.onThigh,
  handL: {
    on: 'stage',
    at: [0.135, 0.785, 0.075],
    bend: [1, 0.1, -0.5],
    facing: [
      [-0.22, -0.91, 0.21],
      [0.08, -0.21, -0.97],
    ],
  },
  handR: {
    on: 'stage',
    at: [-0.088, 0.775, 0.073],
    bend: [-1, 0.1, -0.5],
    facing: [
      [0.18, -0.93, 0.3],
      [-0.12, -0.26, -0.95],
    ],
  },
}

export const BOW: ClipOf<Act> = {
  id: 'formal-bow',
  label: 'Thank-you bow',
  category: 'Gestures',
  aliases: ['bow', 'take a bow', 'thank you bow', '鞠躬', '鞠个躬'],
  // She bows with her eyes closed: open, they would stay on the viewer from under her brows. So is her mouth: a grin
  // under shut eyes is no thanks, and bent down, calm brows look cross.
  face: {
    smile: 0.3,
    channels: { eyeBlinkLeft: 1, eyeBlinkRight: 1, browInnerUp: 0.65 },
    spans: [{ from: 0.65, to: 2.6 }],
  },
  reactions: ['gratitude'],
  requiresFreeHands: true,
  motion: {
    seconds: 3.5,
    beats: [
      [0.3, { body: { y: 0, pitch: -1 }, spine: { pitch: -3 }, head: { pitch: -4 } }],
      [0.5, { handL: null, handR: null }],
      [1.45, ON_THIGHS],
      [2.1, ON_THIGHS],
      [2.95, { handL: null, handR: null, fingersL: null, fingersR: null }],
      [1.45, { body: { z: -6, pitch: 23, y: -1 }, spine: { pitch: 25 }, head: { pitch: 14, follow: 0.5 } }],
      [2.05, { body: { z: -6.2, pitch: 24, y: -1 }, spine: { pitch: 26 }, head: { pitch: 15, follow: 0.5 } }],
      [
        2.75,
        { body: { z: 0, pitch: -0.5, y: 0 }, spine: { pitch: -1 }, head: { pitch: -3, follow: 0, tilt: 3 } },
      ],
    ],
    layers: [alive({ seconds: 3.5, breaths: 1 })],
  },
}

/** Her hands before her chest, the fingers up and ahead; so far from the middle. */
const palm =
  (apart: number) =>
  (side: 1 | -1): HandTo => ({
    at: [side * apart, 1.2, 0.27],
    bend: [side, -0.9, -0.1],
    facing: [
      [-side * 0.12, 0.86, 0.5],
      // Turned in a little, so that index fingers meet too.
      [-side, -0.05, 0.09],
    ],
  })
const hands = (apart: number): Beat => ({ handL: palm(apart)(1), handR: palm(apart)(-1) })
const FLAT: Beat = { fingersL: SHAPES.flat, fingersR: SHAPES.flat }

const CLAPS = { first: 0.62, each: 0.3, count: 7 }

export const CLAP: ClipOf<Act> = {
  id: 'clap',
  label: 'Clap hands',
  category: 'Gestures',
  aliases: ['clap', 'clap your hands', 'applaud', 'give a clap', '鼓掌', '拍手', '拍拍手'],
  face: { smile: 0.9, channels: BEAMING },
  requiresFreeHands: true,
  motion: {
    seconds: 3.4,
    beats: [
      [0.16, { body: { y: -1.4 }, spine: { pitch: 3 }, head: { pitch: 3 } }],
      ...Array.from({ length: CLAPS.count }, (_, i) => CLAPS.first + i * CLAPS.each).flatMap(
        (at) =>
          [
            [at - 0.14, { ...hands(0.12), ...FLAT }],
            [at, { ...hands(0.025), ...FLAT }],
          ] as const,
      ),
      [0.6, { body: { y: 0, x: 1 }, spine: { pitch: -1, tilt: 3 }, head: { pitch: -2, tilt: 6 } }],
      [1.5, { body: { x: -1 }, spine: { tilt: -2 }, head: { pitch: 0, tilt: -5 } }],
      [2.4, { body: { x: 0.6 }, spine: { tilt: 2 }, head: { pitch: -1, tilt: 5 } }],
      [2.62, { ...hands(0.12), ...FLAT }],
      [3.2, { handL: null, handR: null, fingersL: null, fingersR: null }],
    ],
    // Breath moves her arms: deep, it drove her little fingers into each other.
    layers: [alive({ seconds: 3.4, breaths: 1, depth: 0.3 })],
  },
}
