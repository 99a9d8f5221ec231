import type { Vec3 } from '../../forms/vec3'
import type { ClipOf } from '../../motion/library'
import type { Act, Beat, HandTo } from '../../person/acting/act'
import { SHAPES } from '../hands'
import { alive } from './life'

const EASY = {
  ...SHAPES.relaxed,
  index: [4, 8, 5],
  middle: [9, 12, 8],
  ring: [14, 16, 10],
  pinky: [14, 15, 9],
  parted: 3,
}
const WIDE = {
  ...SHAPES.flat,
  index: [-4, 0, 0],
  middle: [1, 4, 3],
  ring: [5, 7, 5],
  pinky: [3, 5, 3],
  parted: 6,
}

/** A hand before her, open: how far its palm is turned up, 0 for a palm that faces the other hand, 1 for the sky. */
const open = (side: 1 | -1, [x, y, z]: Vec3, up: number, inwards = 0.3): HandTo => ({
  at: [side * x, y, z],
  bend: [side * 0.12, -0.7, -1],
  facing: [
    [-side * inwards, 0.12, 0.95],
    [-side * (1 - up), up, 0.1 - 0.25 * up],
  ],
})
/** Alike, but no mirror image: her right hand leads, a little higher and more open. */
const both = ([x, y, z]: Vec3, up: number, inwards = 0.3): Beat => ({
  handL: open(1, [x - 0.01, y - 0.015, z - 0.015], up * 0.85, inwards),
  handR: open(-1, [x + 0.02, y + 0.02, z + 0.01], up, inwards - 0.08),
})

const READY: Vec3 = [0.13, 1.09, 0.235]
const SHOWN: Vec3 = [0.27, 1.13, 0.27]

export const BOTH_HANDS: ClipOf<Act> = {
  id: 'talk-with-hands-open',
  label: 'Talk with open hands',
  category: 'Talking',
  aliases: ['talk', 'chat', 'explain', '说话', '聊天'],
  face: { smile: 0.4 },
  motion: {
    seconds: 9,
    beats: [
      [0.7, { ...both(READY, 0.25), fingersL: EASY, fingersR: EASY }],
      [0.95, { ...both([0.14, 1.12, 0.22], 0.2), head: { pitch: -4.5 } }],
      // "Look, it is like this."
      [
        1.3,
        {
          ...both(SHOWN, 0.8, 0.05),
          fingersL: WIDE,
          fingersR: WIDE,
          head: { pitch: 6, tilt: 6 },
          spine: { pitch: 3.8 },
          body: { x: 1.5, tilt: 1.2 },
        },
      ],
      [1.85, { ...both([0.265, 1.12, 0.27], 0.78, 0.05), head: { pitch: 3, tilt: 7.5 } }],
      [
        2.4,
        {
          ...both(READY, 0.3),
          fingersL: EASY,
          fingersR: EASY,
          head: { pitch: -1.5, tilt: 1.5 },
          spine: { pitch: 0 },
        },
      ],
      // From one side to the other.
      [
        2.85,
        {
          handL: open(1, [0.3, 1.13, 0.25], 0.7, 0),
          handR: open(-1, [0.05, 1.1, 0.28], 0.55),
          head: { turn: 12, pitch: 3, tilt: -4.5 },
          spine: { turn: 9 },
          body: { x: 2.5, tilt: 2 },
        },
      ],
      [3.3, { handL: open(1, [0.29, 1.12, 0.25], 0.7, 0), handR: open(-1, [0.05, 1.09, 0.28], 0.55) }],
      [
        3.85,
        {
          handL: open(1, [0.05, 1.11, 0.28], 0.55),
          handR: open(-1, [0.3, 1.14, 0.25], 0.7, 0),
          head: { turn: -12, pitch: 3, tilt: 4.5 },
          spine: { turn: -9 },
          body: { x: -2.5, tilt: -2 },
        },
      ],
      [4.35, { handL: open(1, [0.05, 1.1, 0.28], 0.55), handR: open(-1, [0.29, 1.13, 0.25], 0.7, 0) }],
      [
        4.9,
        {
          ...both([0.11, 1.07, 0.23], 0.15),
          head: { turn: 0, pitch: -3, tilt: 0 },
          spine: { turn: 0 },
          body: { x: 0, tilt: 0 },
        },
      ],
      // Three beats on what matters.
      [5.2, both([0.125, 1.16, 0.25], 0.1, 0.15)],
      [5.42, { ...both([0.125, 1.07, 0.29], 0.1, 0.15), head: { pitch: 7.5 }, spine: { pitch: 3.8 } }],
      [5.7, { ...both([0.14, 1.14, 0.26], 0.12, 0.15), head: { pitch: 0 } }],
      [5.92, { ...both([0.15, 1.06, 0.29], 0.12, 0.15), head: { pitch: 7.5 }, spine: { pitch: 3.8 } }],
      [6.3, { ...both([0.16, 1.13, 0.25], 0.3), head: { pitch: -3 }, spine: { pitch: 0 } }],
      // And what do you think?
      [
        6.75,
        {
          ...both([0.3, 1.15, 0.24], 0.95, -0.15),
          fingersL: WIDE,
          fingersR: WIDE,
          shoulderL: { up: 4 },
          shoulderR: { up: 4 },
          head: { pitch: 1.5, tilt: -10.5 },
        },
      ],
      [
        7.4,
        {
          ...both([0.295, 1.13, 0.24], 0.95, -0.15),
          shoulderL: { up: 2 },
          shoulderR: { up: 2 },
          head: { pitch: 1.5, tilt: -10.5 },
        },
      ],
      [
        8.6,
        {
          handL: null,
          handR: null,
          fingersL: null,
          fingersR: null,
          shoulderL: { up: 0 },
          shoulderR: { up: 0 },
        },
      ],
    ],
    layers: [alive({ seconds: 9, breaths: 3, depth: 0.8 })],
  },
}

const right = (place: Vec3, up: number, inwards?: number): Beat => ({ handR: open(-1, place, up, inwards) })

export const RIGHT_HAND: ClipOf<Act> = {
  id: 'talk-with-right-hand-open',
  label: 'Talk with one hand',
  category: 'Talking',
  aliases: ['make a point', 'point out', '讲道理', '说明'],
  face: { smile: 0.4 },
  motion: {
    seconds: 8,
    beats: [
      [0.3, { body: { x: 2, tilt: 1.6 }, spine: { tilt: -2.4 } }],
      [0.75, { ...right([0.17, 1.12, 0.23], 0.3), fingersR: EASY }],
      [
        1.15,
        {
          ...right([0.3, 1.16, 0.27], 0.85, -0.05),
          fingersR: WIDE,
          head: { pitch: 4.5, tilt: 7.5, turn: -6 },
          spine: { turn: -6, pitch: 3 },
        },
      ],
      [1.75, right([0.29, 1.14, 0.27], 0.82, -0.05)],
      [
        2.25,
        {
          ...right([0.15, 1.17, 0.22], 0.2, 0.5),
          fingersR: EASY,
          head: { pitch: -3, tilt: 0, turn: 0 },
          spine: { turn: 3, pitch: 0 },
        },
      ],
      [2.6, { ...right([0.2, 1.09, 0.3], 0.6, 0.1), head: { pitch: 7.5 } }],
      [2.95, { ...right([0.19, 1.15, 0.26], 0.5, 0.15), head: { pitch: 0 } }],
      [3.25, { ...right([0.24, 1.09, 0.3], 0.65, 0.05), head: { pitch: 6, tilt: -4.5 } }],
      [
        3.8,
        { ...right([0.22, 1.11, 0.27], 0.6, 0.1), body: { x: 2, tilt: 1.6 }, spine: { tilt: -2.4, turn: 0 } },
      ],
      // Away with it, to the side.
      [4.2, { ...right([0.06, 1.16, 0.24], 0.15, 0.6), body: { x: -1 }, head: { turn: 7.5, pitch: 1.5 } }],
      [
        4.65,
        {
          ...right([0.37, 1.14, 0.2], 0.55, -0.4),
          fingersR: WIDE,
          head: { turn: -13.5, tilt: 6 },
          spine: { turn: -9 },
          body: { x: -2.5, tilt: -2 },
        },
      ],
      [
        5.2,
        { ...right([0.35, 1.12, 0.2], 0.6, -0.35), head: { turn: -9 }, spine: { turn: -7.5, tilt: 2.4 } },
      ],
      [
        5.8,
        { ...right([0.2, 1.12, 0.25], 0.4), fingersR: EASY, head: { turn: 0, tilt: 0 }, spine: { turn: 0 } },
      ],
      [6.15, { ...right([0.25, 1.13, 0.29], 0.9, 0), fingersR: WIDE, head: { pitch: 6, tilt: 9 } }],
      [
        6.7,
        {
          ...right([0.25, 1.12, 0.28], 0.9, 0),
          head: { pitch: 1.5, tilt: 9 },
          body: { x: -1.5, tilt: -1.2 },
        },
      ],
      [7.6, { handR: null, fingersR: null }],
    ],
    layers: [alive({ seconds: 8, breaths: 2, depth: 0.8 })],
  },
}
