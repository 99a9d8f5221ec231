/*
 * Builds one idle clip in which she breathes deeply, looks to either side with a hand on her hip,
 * then shifts her weight and breathes again. Its motion is written out directly as an Act, with
 * its own 20 frames a second, instead of going through the helper for speaking clips. The beats
 * carry the deliberate poses, while the layer from alive runs underneath for the whole 14 seconds
 * with breath, sway and fingers. The hip pose is made for the left hand, so it is mirrored for the
 * right one and then given its own position, while the finger shape is used as it is.
 */
import type { ClipOf } from '../../motion/library'
import { type Act, type Beat, mirrored } from '../../person/acting/act'
import { hip } from './gestures'
import { alive } from './life'

/** As she stands, her hips are 3 cm to her left. */
const ON_HIP: Beat = { handR: { ...mirrored(hip.to), at: [-0.163, 1.008, -0.02] }, fingersR: hip.fingers }

/**
 * Beats here are grouped by what moves, not sorted by time: the right hand's four beats, from 2.9
 * to 7, stand between the body's beats at 3.5 and 4.0, so a new beat can't be placed by its
 * neighbours alone. ON_HIP is given twice, at 3.75 and 5.9, to mark how long the hand stays there
 * while spine and head turn from one side to the other. With 4 breaths in 14 seconds, alive
 * breathes every 3.5 seconds, sways every 7 (2.4 rounds to 2) and moves the fingers about every
 * 2.3 (5.6 rounds to 6).
 */
export const LOOK_AROUND: ClipOf<Act> = {
  id: 'short-breathe-and-look-around',
  label: 'Breathe and look around',
  category: 'Idle',
  aliases: ['look around', 'take a breath', 'breathe', '四处看', '深呼吸'],
  motion: {
    seconds: 14,
    fps: 20,
    beats: [
      // In, as deep as it goes, and out with everything that hung on it.
      [
        1.5,
        {
          chest: { pitch: -7 },
          shoulderL: { up: 5, ahead: -4 },
          shoulderR: { up: 5, ahead: -4 },
          head: { pitch: -6 },
          body: { y: 0.2 },
          armL: { tilt: -3.5 },
          armR: { tilt: 3.5 },
        },
      ],
      [
        1.8,
        {
          chest: { pitch: -7.5 },
          shoulderL: { up: 5.4, ahead: -4 },
          shoulderR: { up: 5.4, ahead: -4 },
          head: { pitch: -7 },
          armL: { tilt: -3.8 },
          armR: { tilt: 3.8 },
        },
      ],
      [
        2.8,
        {
          chest: { pitch: 2.5 },
          spine: { pitch: 2, tilt: 0 },
          shoulderL: { up: -1, ahead: 1 },
          shoulderR: { up: -1, ahead: 1 },
          head: { pitch: 4 },
          body: { y: -0.8, x: 0, tilt: 0 },
          armL: { tilt: 0 },
          // Her hand clears her thigh on its way to her hip.
          armR: { tilt: -2 },
        },
      ],
      [
        3.5,
        {
          body: { x: -4.5, y: -1, tilt: -4, turn: 4 },
          spine: { tilt: 2, pitch: 0 },
          chest: { pitch: 0 },
          head: { turn: 24, pitch: 1 },
          footL: { pitch: 7 },
          shoulderL: { up: 0, ahead: 0 },
          shoulderR: { up: 0, ahead: 0 },
        },
      ],
      [2.9, { handR: null }],
      [3.75, ON_HIP],
      [5.9, ON_HIP],
      [7, { handR: null, fingersR: null }],
      [4.0, { head: { turn: 40, pitch: -2, tilt: -3 }, spine: { turn: 12, tilt: 2 } }],
      [
        4.7,
        {
          head: { turn: 42, pitch: -3, tilt: -3 },
          spine: { turn: 13, tilt: 2 },
          body: { x: -4.5, tilt: -4, turn: 4 },
          footL: { pitch: 7 },
        },
      ],
      [
        5.5,
        {
          head: { turn: -30, pitch: -8, tilt: 4 },
          body: { x: -1, y: -0.6, tilt: 0, turn: -2 },
          footL: { pitch: 0 },
        },
      ],
      [5.8, { spine: { turn: -11, tilt: -1 }, head: { turn: -36, pitch: -9, tilt: 4 } }],
      [6.4, { spine: { turn: -11, tilt: -1 }, head: { turn: -35, pitch: -8, tilt: 4 } }],
      // Over to the other leg, and another breath: most of her minutes at rest are this.
      [
        7.6,
        {
          head: { turn: -14, pitch: -1, tilt: 3 },
          spine: { turn: -4, tilt: -3 },
          chest: { pitch: 0 },
          body: { x: 1.5, y: -0.8, tilt: 2.4, turn: -3 },
          footR: { pitch: 0 },
        },
      ],
      [
        8.6,
        {
          head: { turn: 2, pitch: 2, tilt: 4 },
          spine: { turn: 0, tilt: -2.5 },
          body: { x: 2.4, y: -1, tilt: 3.6, turn: -4 },
          footR: { pitch: 6 },
        },
      ],
      [10, { chest: { pitch: -5 }, shoulderL: { up: 3.6, ahead: -3 }, shoulderR: { up: 3.6, ahead: -3 } }],
      [
        11.4,
        {
          chest: { pitch: 1.5 },
          shoulderL: { up: -0.6, ahead: 0.6 },
          shoulderR: { up: -0.6, ahead: 0.6 },
          head: { turn: 6, pitch: 2, tilt: 3 },
          spine: { turn: 1, tilt: -2.5 },
          body: { x: 2.4, y: -1.2, tilt: 3.6, turn: -3 },
          footR: { pitch: 6 },
        },
      ],
      [
        13,
        {
          head: { turn: 1, pitch: 1, tilt: 2 },
          spine: { turn: 0, tilt: 0 },
          chest: { pitch: 0 },
          shoulderL: { up: 0, ahead: 0 },
          shoulderR: { up: 0, ahead: 0 },
          body: { x: 0, y: 0, tilt: 0, turn: 0 },
          footR: { pitch: 0 },
        },
      ],
    ],
    layers: [alive({ seconds: 14, breaths: 4, depth: 1.2 })],
  },
}
