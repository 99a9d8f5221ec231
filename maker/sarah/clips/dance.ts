import type { Vec3 } from '../../forms/vec3'
import { mod } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import { type Act, type Beat, type Beats, type HandTo, mirrored } from '../../person/acting/act'
import { SHAPES } from '../hands'
import { alive } from './life'

/** A hundred beats a minute. Everything below is told in beats: four bars of four. */
const BEAT = 0.6 // seconds
const BEATS = 16
const SECONDS = BEAT * BEATS

const inBeats = (beats: Beats): Beats => beats.map(([beat, pose]) => [beat * BEAT, pose])

/**
 * Down on every beat, harder on two and four. The knees take it first, then the chest folds over it, and the head
 * comes last.
 */
const groove: Layer = (time) => {
  const hit = (late: number) => {
    const beat = time / BEAT - late
    const accent = 1 + 0.25 * Math.cos(Math.PI * (beat - 1))
    return accent * Math.cos(2 * Math.PI * beat)
  }
  return {
    body: { y: -5 - 3.3 * hit(0), pitch: 4 + 2 * hit(0.04), z: -1 },
    spine: { pitch: 3 },
    chest: { pitch: 4.5 * hit(0.12) },
    head: { pitch: 4.5 * hit(0.2) - 2, follow: -0.15 },
    shoulderL: { up: -2 * hit(0.14) },
    shoulderR: { up: -2 * hit(0.14) },
    footL: { out: 8, turn: 8 },
    footR: { out: 8, turn: -8 },
  }
}

/** Where a foot comes down: the beat, its place to her left (cm), and whether only its ball touches. */
type Step = readonly [beat: number, x: number, touch?: 'ball']

/** A foot stays where it is until half a beat before it comes down somewhere else. */
function steps(part: 'footL' | 'footR', places: readonly Step[]): Beats {
  return places.flatMap(([beat, x, touch], i) => {
    const [, from, before] = places.at(i - 1)!
    const pitch = (how?: 'ball') => (how ? 26 : 0)
    const leaves = mod(beat - 0.55, BEATS)
    return [
      [leaves, { [part]: { x: from, y: 0, pitch: pitch(before) } }],
      [mod(beat - 0.28, BEATS), { [part]: { y: 4.5 } }],
      [mod(beat, BEATS), { [part]: { x, y: 0, pitch: pitch(touch) } }],
    ] satisfies Beats
  })
}

const hand = (at: Vec3, bend: Vec3, along?: Vec3, palm?: Vec3): HandTo => ({
  at,
  bend,
  ...(along && palm ? { facing: [along, palm] as const } : {}),
})

/** Both arms thrown to her left, and mirrored to her right. */
const THROWN = {
  near: hand([0.31, 1.15, 0.24], [0.35, -0.7, -1], [0.3, -0.2, 0.9], [-0.55, -0.75, 0.1]),
  far: hand([0.07, 1.17, 0.28], [-0.8, -0.6, -0.2], [0.75, -0.1, 0.6], [0.15, -0.75, -0.6]),
}
/** Drawn in, fists at the ribs. */
const DRAWN = hand([0.2, 1.17, 0.19], [0.5, -0.5, -1], [-0.35, 0.3, 0.85], [-0.9, 0, -0.35])

const toLeft: Beat = { handL: THROWN.near, handR: THROWN.far }
const toRight: Beat = { handL: mirrored(THROWN.far), handR: mirrored(THROWN.near) }
const drawn: Beat = { handL: DRAWN, handR: mirrored(DRAWN) }

/** Dust on the shoulder: the other hand wipes it off, twice. */
const WIPES = hand([0.0, 1.38, 0.17], [-0.8, -0.5, 0.5], [0.95, 0.2, -0.1], [0.1, -0.5, -0.85])
const WIPED = hand([0.14, 1.475, 0.17], [-0.7, -0.3, 0.6], [0.85, 0.5, 0.05], [0.4, -0.7, -0.6])

/** Fists side by side draw circles before her. */
const circles = (from: number, turns: number): Beats =>
  Array.from({ length: turns * 4 + 1 }, (_, i) => {
    const angle = (i * Math.PI) / 2
    const [x, z] = [0.14 * Math.sin(angle), 0.31 + 0.07 * Math.cos(angle)]
    const fist = (side: 1 | -1) =>
      hand([x + side * 0.06, 1.2, z], [side, -0.35, -0.3], [-side * 0.25, 0.1, 1], [-side * 0.3, -1, 0])
    const hips: Beat = { body: { x: 2 - 5 * Math.sin(angle), tilt: -3 * Math.sin(angle) } }
    return [from + i * 0.5, { handL: fist(1), handR: fist(-1), ...hips }]
  })

const ROOF = {
  low: hand([0.26, 1.42, 0.12], [0.6, -1, 0], [0.75, 0.25, -0.6], [-0.15, 1, 0.2]),
  high: hand([0.25, 1.69, 0.08], [0.9, -0.7, 0.1], [0.8, 0.1, -0.6], [-0.1, 1, 0.1]),
}
const roof = (to: HandTo): Beat => ({ handL: to, handR: mirrored(to) })

const FOLDED: Beat = {
  handL: hand([-0.055, 1.2, 0.165], [1, -0.7, 0.3], [-0.96, 0.16, -0.12], [0, 0, -1]),
  handR: hand([0.06, 1.235, 0.225], [-1, -0.6, 0.3], [0.95, 0.1, -0.25], [-0.2, -0.2, -0.95]),
}

/** On the way down the hands stay clear of her face. */
const LOWERED = hand([0.3, 1.34, 0.3], [0.8, -1, 0], [0.1, 0.7, 0.7], [-0.7, -0.2, 0.3])

const FISTS: Beat = { fingersL: SHAPES.fist, fingersR: SHAPES.fist }
const LOOSE: Beat = { fingersL: null, fingersR: null }
const FLAT: Beat = { fingersL: SHAPES.flat, fingersR: SHAPES.flat }

export const HIP_HOP: ClipOf<Act> = {
  id: 'hip-hop-dance',
  label: 'Hip Hop Dance',
  category: 'Dance',
  aliases: ['dance', 'hip hop', 'hiphop', 'street dance', '跳舞', '街舞', '嘻哈'],
  face: { smile: 0.8, channels: { mouthSmileLeft: 0.25, mouthSmileRight: 0.15 } },
  motion: {
    seconds: SECONDS,
    loop: true,
    beats: inBeats([
      ...steps('footR', [
        [0, -17],
        [3, 3, 'ball'],
        [4, -13],
        [14, -17],
      ]),
      ...steps('footL', [
        [1, -3, 'ball'],
        [2, 17],
        [12, 12],
        [14.5, 12],
      ]),

      // Side to side, the arms against the hips: thrown the same way, they left a phone's picture.
      [
        0,
        {
          ...toLeft,
          ...LOOSE,
          body: { x: -9, tilt: -3, turn: -6 },
          spine: { turn: 10, tilt: 4 },
          head: { turn: -4, tilt: 4 },
        },
      ],
      [
        1,
        {
          ...drawn,
          ...FISTS,
          body: { x: -11, tilt: -4, turn: 3 },
          spine: { turn: 4, tilt: 5 },
          head: { turn: -4, tilt: -3 },
        },
      ],
      [
        2,
        {
          ...toRight,
          ...LOOSE,
          body: { x: 9, tilt: 3, turn: 6 },
          spine: { turn: -10, tilt: -4 },
          head: { turn: 4, tilt: -4 },
        },
      ],
      [
        3,
        {
          ...drawn,
          ...FISTS,
          body: { x: 11, tilt: 4, turn: -3 },
          spine: { turn: -4, tilt: -5 },
          head: { turn: 4, tilt: 3 },
        },
      ],

      // Every throw is held for a moment.
      [0.3, toLeft],
      [1.25, drawn],
      [2.3, toRight],
      [3.25, drawn],

      // Off her left shoulder, off her right.
      [3.9, { handL: DRAWN, handR: WIPES, fingersR: SHAPES.flat }],
      [
        4.3,
        {
          handR: WIPED,
          body: { x: 6, tilt: 4, turn: 4 },
          spine: { turn: 8, tilt: -6 },
          head: { turn: 26, pitch: 8, tilt: 4 },
        },
      ],
      [4.9, { handR: WIPES }],
      [
        5.3,
        {
          handR: WIPED,
          handL: DRAWN,
          body: { x: 7, tilt: 4, turn: 4 },
          spine: { turn: 9, tilt: -6 },
          head: { turn: 26, pitch: 8, tilt: 4 },
          fingersL: SHAPES.fist,
          fingersR: SHAPES.flat,
        },
      ],
      [
        5.95,
        { handL: mirrored(WIPES), handR: mirrored(DRAWN), fingersL: SHAPES.flat, fingersR: SHAPES.fist },
      ],
      [
        6.3,
        {
          handL: mirrored(WIPED),
          body: { x: -4, tilt: -4, turn: -4 },
          spine: { turn: -8, tilt: 6 },
          head: { turn: -26, pitch: 8, tilt: -4 },
        },
      ],
      [6.9, { handL: mirrored(WIPES) }],
      [
        7.3,
        {
          handL: mirrored(WIPED),
          handR: mirrored(DRAWN),
          body: { x: -5, tilt: -4, turn: -4 },
          spine: { turn: -9, tilt: 6 },
          head: { turn: -26, pitch: 8, tilt: -4 },
          fingersL: SHAPES.flat,
        },
      ],

      ...circles(8, 2),
      [8, { ...FISTS, body: { turn: 0 }, spine: { turn: 0, tilt: 0 }, head: { turn: 0, pitch: 0, tilt: 0 } }],
      [11.7, { ...FISTS, spine: { turn: 0, tilt: 0 }, head: { turn: 0, pitch: 0, tilt: 0 } }],

      // Up with the roof.
      [12.45, { ...roof(ROOF.low), ...FLAT, body: { x: 0, tilt: 0, turn: 0 } }],
      [12.9, { ...roof(ROOF.high), head: { pitch: -8 } }],
      [13.35, roof(ROOF.low)],
      [13.8, { ...roof(ROOF.high), ...FLAT, head: { pitch: -8 }, spine: { pitch: -3, tilt: 0, turn: 0 } }],

      // And that was that.
      [14.15, { handL: LOWERED, handR: mirrored(LOWERED) }],
      [
        14.5,
        {
          ...FOLDED,
          fingersL: SHAPES.relaxed,
          fingersR: SHAPES.relaxed,
          body: { x: -3, tilt: -3, turn: 9, pitch: -7 },
          spine: { pitch: -9, turn: 7, tilt: 3 },
          head: { pitch: -6, tilt: -8, turn: -6 },
        },
      ],
      [
        15.25,
        {
          ...FOLDED,
          body: { x: -3, tilt: -3, turn: 9, pitch: -7 },
          spine: { pitch: -9, turn: 7, tilt: 3 },
          head: { pitch: -7, tilt: -9, turn: -6 },
        },
      ],
      [0, { body: { pitch: 0 }, spine: { pitch: 0 }, head: { pitch: 0 } }],
      [12, { body: { pitch: 0 }, spine: { pitch: 0 } }],
    ]),
    layers: [groove, alive({ seconds: SECONDS, breaths: 4, depth: 0.5, loop: true })],
  },
}
