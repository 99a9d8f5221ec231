/*
 * Defines the longer talking clips, those with large gestures: raving, pacing while she talks,
 * scolding and giving a speech. Each passes its waiting pose, timed strokes and breathing to
 * speech, which turns them into the beats and layers of an Act. Strokes drive hands, spine, head
 * and body together, and whatever they push away from her stance has to be brought back by a later
 * stroke, since each clip ends with her hands waiting again. Two clips hand over something more:
 * one a leaning posture as a layer, the other the steps of both feet, worked out by a helper as
 * ordinary beats.
 */
import type { ClipOf } from '../../motion/library'
import type { Act, Beats } from '../../person/acting/act'
import * as g from './gestures'
import { LEANING, speech } from './speech'

/**
 * LEANING goes in as the last argument: speech copies its wristReference into the Act and puts its
 * layer after those for breath and strokes. Her forward lean therefore has its own place, and the
 * strokes' own body and spine values can go back to 0 at 7.9 without taking it away. From 3.5 to
 * 4.6 the giving hand changes from right to left to right, and body, spine and head turn with it:
 * body x goes -6, 6, -4, since her right is negative. Shoulders raised at 1 and 6.6 are let down
 * by the very next stroke, at 1.65 and 7.25.
 */
export const PASSION: ClipOf<Act> = {
  id: 'talk-passionately',
  label: 'Talk with passion',
  category: 'Talking',
  aliases: ['rave', 'enthuse', 'talk excitedly', '激动地说', '兴奋地说'],
  face: { smile: 0.7, channels: { browInnerUp: 0.3, browOuterUpLeft: 0.3, browOuterUpRight: 0.35 } },
  motion: speech(
    g.waiting,
    [
      // "You won't believe it!"
      [
        0.5,
        {
          left: g.holds(0.13, 1.2, 0.25),
          right: g.holds(0.12, 1.24, 0.26),
          body: { y: -3 },
          spine: { pitch: 7 },
          head: { pitch: 5 },
        },
      ],
      [
        1,
        {
          left: g.shows(0.4, 1.3, 0.2),
          right: g.shows(0.38, 1.34, 0.2),
          hit: 1,
          body: { y: 0, x: -2 },
          spine: { pitch: -5 },
          head: { pitch: -5, tilt: 7 },
          shoulderL: { up: 5 },
          shoulderR: { up: 6 },
        },
      ],
      [
        1.65,
        {
          left: g.holds(0.2, 1.22, 0.29),
          right: g.holds(0.2, 1.27, 0.3),
          hit: 1.4,
          spine: { pitch: 7 },
          head: { pitch: 4, tilt: 0 },
          shoulderL: { up: 0 },
          shoulderR: { up: 0 },
        },
      ],
      // "So big!"
      [
        2.3,
        {
          left: g.holds(0.37, 1.24, 0.22),
          right: g.holds(0.4, 1.28, 0.22),
          hit: 1,
          spine: { pitch: -3, turn: 8 },
          head: { turn: 6, tilt: -7, pitch: -3 },
          body: { x: 5, tilt: 4, turn: 5 },
        },
      ],
      [
        2.85,
        {
          left: g.grasps(0.16, 1.18, 0.28),
          right: g.grasps(0.14, 1.22, 0.29),
          hit: 1.5,
          spine: { pitch: 9, turn: 0 },
          head: { turn: 0, pitch: 4, tilt: 0 },
          body: { y: -4 },
        },
      ],
      // And then this, and this, and this.
      [
        3.5,
        {
          right: g.gives(0.4, 1.28, 0.26),
          hit: 1.1,
          body: { x: -6, y: -1, tilt: -4, turn: -6 },
          spine: { turn: -13, pitch: 1, tilt: 5 },
          head: { turn: -8, tilt: 8, pitch: 0 },
        },
      ],
      [
        4.05,
        {
          left: g.gives(0.39, 1.25, 0.27),
          right: g.grasps(0.15, 1.2, 0.25),
          hit: 1.1,
          body: { x: 6, tilt: 4, turn: 6 },
          spine: { turn: 13, tilt: -5 },
          head: { turn: 8, tilt: -8 },
        },
      ],
      [
        4.6,
        {
          right: g.gives(0.36, 1.37, 0.27),
          left: g.grasps(0.18, 1.17, 0.25),
          hit: 1.2,
          body: { x: -4, tilt: -3, turn: -4 },
          spine: { turn: -12, tilt: 4 },
          head: { turn: -6, tilt: 7 },
        },
      ],
      [
        5.25,
        {
          left: g.offers(0.2, 1.2, 0.33),
          right: g.offers(0.21, 1.25, 0.34),
          hit: 1.5,
          body: { x: 0, y: -3, tilt: 0, turn: 0, z: 3 },
          spine: { turn: 0, tilt: 0, pitch: 9 },
          head: { turn: 0, tilt: 0, pitch: 0 },
        },
      ],
      // Right to the heart.
      [
        5.95,
        {
          right: g.heart,
          left: g.gives(0.3, 1.18, 0.24),
          hit: 0.8,
          spine: { pitch: -3 },
          head: { pitch: -5, tilt: 6 },
          body: { y: 0, z: 0 },
        },
      ],
      [
        6.6,
        {
          right: g.shows(0.38, 1.3, 0.22),
          left: g.shows(0.4, 1.24, 0.2),
          hit: 1.2,
          spine: { pitch: -6, turn: -4 },
          head: { pitch: -7, tilt: 9 },
          shoulderL: { up: 5 },
          shoulderR: { up: 6 },
        },
      ],
      [
        7.25,
        {
          left: g.grasps(0.15, 1.14, 0.28),
          right: g.grasps(0.15, 1.17, 0.3),
          hit: 1.3,
          spine: { pitch: 8, turn: 0 },
          head: { pitch: 3, tilt: 0 },
          body: { y: -3 },
          shoulderL: { up: 0 },
          shoulderR: { up: 0 },
        },
      ],
      [
        7.9,
        {
          left: g.waiting.left,
          right: g.waiting.right,
          spine: { pitch: 0 },
          head: { pitch: 0 },
          body: { y: 0 },
        },
      ],
    ],
    { seconds: 9, breaths: 4, depth: 1.3 },
    LEANING,
  ),
}

/** One foot's way over the floor: when it comes down, and how far from its place in her stance (cm). */
const walks = (
  part: 'footL' | 'footR',
  places: readonly (readonly [time: number, x: number, z: number, turn: number])[],
): Beats =>
  places.flatMap(([time, x, z, turn], i) => {
    // A step starts where the same foot last came down, or in her stance if it is the first, when
    // there is no earlier entry and the zeros stand in. The second place of the left foot in
    // MOVING, 14 across and 8 ahead, thus starts from 12 and 9. The lookup goes by position in the
    // list, so places must be in order of time, and a foot gets home only if its last place is all
    // zeros.
    const [, fromX, fromZ, fromTurn] = places[i - 1] ?? [0, 0, 0, 0]
    // A landing at 1.15 gives beats at 0.71, 0.83, 0.95 and 1.15: foot flat at the old place, heel
    // coming up, foot 4.5 off the floor, flat at the new place. The first repeats the old place so
    // that the foot stays planted until then; without it nothing would mark when the step begins,
    // and the foot would drift over the whole time since its last landing. Only the first and last
    // name x, z and turn, so the way across spans the full 0.44 seconds. Landings of one foot must
    // therefore lie further apart than that, and the first no earlier than 0.44.
    return [
      [time - 0.44, { [part]: { x: fromX, y: 0, z: fromZ, turn: fromTurn, pitch: 0 } }],
      [time - 0.32, { [part]: { pitch: 16 } }],
      [time - 0.2, { [part]: { y: 4.5 } }],
      [time, { [part]: { x, y: 0, z, turn, pitch: 0 } }],
    ] satisfies Beats
  })

/**
 * The steps are passed as beats, which speech appends to those made from the strokes; no stroke
 * here names a foot, so the two don't compete. Across both lists, landings are at least half a
 * second apart and a step takes 0.44, so one foot is down before the other leaves: the right lands
 * at 1.7, and the left sets off at 1.76. Body x follows the feet, out to 12 at 1.85, over to -11
 * at 5.25 and back to 0 at 7.3, after the last landing at 7. Change a landing and the body's
 * strokes need to move with it.
 */
export const MOVING: ClipOf<Act> = {
  id: 'discuss-while-moving',
  label: 'Discuss while moving',
  category: 'Talking',
  aliases: ['walk and talk', 'pace about', '边走边说'],
  face: { smile: 0.5 },
  motion: speech(
    g.waiting,
    [
      [0.6, { right: g.weighs(0.15, 1.16, 0.26), head: { turn: 8 } }],
      // Over to one side of the matter …
      [
        1.2,
        {
          right: g.gives(0.3, 1.22, 0.28),
          left: g.ready(0.14, 1.1, 0.23),
          hit: 0.8,
          body: { x: 8, z: 5, y: -1.5, turn: 14 },
          spine: { turn: -8, pitch: 3 },
          head: { turn: 2, tilt: 5 },
        },
      ],
      [
        1.85,
        {
          left: g.gives(0.31, 1.2, 0.27),
          hit: 0.9,
          body: { x: 12, z: 8, turn: 12 },
          spine: { turn: 4 },
          head: { turn: 8, tilt: -5 },
        },
      ],
      [
        2.55,
        {
          left: g.holds(0.15, 1.2, 0.3),
          right: g.holds(0.16, 1.24, 0.31),
          hit: 1,
          spine: { turn: -10, pitch: 6 },
          head: { turn: -4, tilt: 0, pitch: 2 },
        },
      ],
      [
        3.2,
        {
          left: g.offers(0.28, 1.16, 0.28),
          right: g.gives(0.32, 1.2, 0.28),
          hit: 1,
          head: { tilt: 7, pitch: 0 },
          spine: { pitch: 1 },
        },
      ],
      // … and back to the other, one hand trailing behind her.
      [
        3.95,
        {
          left: g.beside,
          right: g.raises(0.24, 1.3, 0.26),
          hit: 0.6,
          body: { x: 5, z: 9, turn: -10 },
          spine: { turn: 4 },
          head: { turn: -8, tilt: 3 },
        },
      ],
      [
        4.6,
        {
          right: g.raises(0.27, 1.22, 0.31),
          hit: 1,
          body: { x: -4, z: 8, turn: -14 },
          spine: { turn: 8, pitch: 4 },
          head: { turn: -2 },
        },
      ],
      [4.95, { left: g.weighs(0.35, 1.02, 0.12) }],
      [
        5.25,
        {
          left: g.weighs(0.18, 1.15, 0.27),
          right: g.shows(0.38, 1.22, 0.2),
          hit: 0.8,
          body: { x: -11, z: 5, turn: -8 },
          spine: { turn: -6, pitch: 1 },
          head: { turn: -12, tilt: 6 },
        },
      ],
      [
        5.95,
        {
          left: g.gives(0.3, 1.18, 0.28),
          right: g.offers(0.2, 1.16, 0.29),
          hit: 1,
          spine: { turn: 8, pitch: 4 },
          head: { turn: 3, tilt: -6 },
        },
      ],
      [
        6.6,
        {
          left: g.picks(0.14, 1.16, 0.28),
          right: g.picks(0.13, 1.22, 0.3),
          hit: 0.9,
          body: { x: -5, z: 2, turn: 0 },
          spine: { turn: 0, pitch: 5 },
          head: { turn: 0, tilt: 0 },
        },
      ],
      [
        7.3,
        {
          left: g.gives(0.3, 1.15, 0.26),
          right: g.gives(0.32, 1.19, 0.26),
          hit: 0.9,
          body: { x: 0, z: 0, y: 0 },
          spine: { pitch: 0 },
          head: { tilt: 7 },
        },
      ],
      [8.1, { left: g.waiting.left, right: g.waiting.right, head: { tilt: 0 } }],
    ],
    { seconds: 9, breaths: 3 },
    {
      beats: [
        ...walks('footL', [
          [1.15, 12, 9, 14],
          [2.2, 14, 8, 8],
          [4.75, -1, 9, -8],
          [7, 0, 0, 0],
        ]),
        ...walks('footR', [
          [1.7, 8, 6, 6],
          [4.2, -8, 9, -14],
          [5.25, -13, 5, -8],
          [6.5, 0, 0, 0],
        ]),
      ],
    },
  ),
}

/**
 * The blows work in pairs: a stroke without a hit, or with a weak one, draws the hand back, and
 * the next lands hard. At 0.45 the right hand's second number is 1.28, and by 0.95 it is down to
 * 1.08 with a hit of 1.6; both hands do the like from 3.9 to 4.4. The shoulders go up at 0.45 and
 * aren't named again until 7.75, so the tension lasts through the whole scolding. Four breaths of
 * depth 1.5 in 8.5 seconds make one about every 2.1, twice the pace that Life gives for rest.
 */
export const ANGRY: ClipOf<Act> = {
  id: 'stand-talking-angry',
  label: 'Talk angrily',
  category: 'Talking',
  aliases: ['scold', 'complain', 'be angry', '生气', '发火', '骂人'],
  face: { anger: 0.8 },
  motion: speech(
    g.oneWaits,
    [
      [
        0.45,
        {
          right: g.parts(0.2, 1.28, 0.22),
          body: { z: 2, x: -2 },
          spine: { pitch: 6 },
          head: { pitch: 2 },
          shoulderL: { up: 4 },
          shoulderR: { up: 5 },
        },
      ],
      [
        0.95,
        { right: g.parts(0.22, 1.08, 0.33), hit: 1.6, spine: { pitch: 10, turn: 5 }, head: { pitch: -3 } },
      ],
      [1.5, { right: g.parts(0.34, 1.13, 0.3), hit: 1.6 }],
      // "And you! You …"
      [
        2.15,
        {
          right: g.raises(0.2, 1.28, 0.27),
          hit: 0.6,
          left: g.grasps(0.24, 1.03, 0.15),
          spine: { pitch: 4, turn: 9 },
          head: { turn: -5, tilt: 5 },
        },
      ],
      [
        2.65,
        {
          right: g.jabs(0.17, 1.22, 0.4),
          hit: 1.6,
          spine: { pitch: 10, turn: 13 },
          head: { turn: -6, tilt: 4 },
          body: { z: 4 },
        },
      ],
      [3.25, { right: g.jabs(0.27, 1.16, 0.37), hit: 1.5 }],
      // Enough. She throws it all away.
      [
        3.9,
        {
          left: g.stops(0.16, 1.24, 0.28),
          right: g.stops(0.15, 1.27, 0.29),
          spine: { pitch: 5, turn: 0 },
          head: { turn: 0, tilt: 0, pitch: 4 },
          body: { z: 0 },
        },
      ],
      [
        4.4,
        {
          left: g.calms(0.39, 1.11, 0.22),
          right: g.calms(0.39, 1.14, 0.22),
          hit: 1.5,
          spine: { pitch: -2 },
          head: { pitch: -4, tilt: -6 },
        },
      ],
      [
        5.15,
        {
          left: g.hip,
          right: g.gives(0.38, 1.22, 0.24),
          hit: 0.8,
          body: { x: 5, tilt: 5, turn: 5 },
          spine: { tilt: -7, turn: -8 },
          head: { turn: -16, tilt: 4, pitch: -3 },
        },
      ],
      [
        5.8,
        {
          right: g.grasps(0.22, 1.2, 0.27),
          hit: 1.2,
          spine: { turn: 0, pitch: 5 },
          head: { turn: 0, tilt: 0 },
        },
      ],
      [
        6.35,
        { right: g.parts(0.24, 1.09, 0.33), hit: 1.7, spine: { pitch: 10, turn: 5 }, head: { pitch: -2 } },
      ],
      [
        6.95,
        {
          right: g.calms(0.42, 1.1, 0.22),
          hit: 1.2,
          spine: { turn: -6, pitch: 3 },
          head: { turn: 8, pitch: 0 },
        },
      ],
      [
        7.75,
        {
          right: g.oneWaits.right,
          left: g.oneWaits.left,
          spine: { turn: 0, tilt: 0, pitch: 0 },
          body: { x: 0, tilt: 0, turn: 0 },
          head: { turn: 0 },
          shoulderL: { up: 0 },
          shoulderR: { up: 0 },
        },
      ],
    ],
    { seconds: 8.5, breaths: 4, depth: 1.5 },
  ),
}

/**
 * The sweep over the hall is two nearly mirrored halves: at 2.25 the right hand shows with spine
 * at -16 and head at -18, and at 3.8 the left does with 15 and 18. Between them, at 3.1, the left
 * hand is already brought to ready while the right still shows, so that it can take over without
 * coming all the way from where it waits. At 4.65 both hands meet in front and every turn is back
 * to 0. The chest, lifted at 0.7, is next named at 6.85 and only let down at 8.4, which leaves 1.1
 * seconds of stillness before the end.
 */
export const PROCLAIM: ClipOf<Act> = {
  id: 'proclaim-address',
  label: 'Proclaim',
  category: 'Talking',
  aliases: ['declare', 'announce', 'give a speech', '宣布', '演讲'],
  face: { smile: 0.4 },
  motion: speech(
    g.waiting,
    [
      // She draws herself up before the first word.
      [
        0.7,
        {
          right: g.heart,
          body: { y: 0.4, turn: 4 },
          spine: { pitch: -5 },
          chest: { pitch: -4 },
          head: { pitch: -5 },
        },
      ],
      [1.5, { right: g.gives(0.34, 1.3, 0.3), hit: 0.7, spine: { turn: 8 }, head: { turn: 8 } }],
      // One long sweep over the whole hall.
      [
        2.25,
        {
          right: g.shows(0.39, 1.36, 0.22),
          hit: 0.8,
          spine: { turn: -16, pitch: -7 },
          body: { x: -5, tilt: -4, turn: -6 },
          head: { turn: -18, pitch: -7, tilt: 5 },
        },
      ],
      [3.1, { right: g.shows(0.39, 1.31, 0.24), left: g.ready(0.16, 1.12, 0.22), hit: 0.7 }],
      [
        3.8,
        {
          left: g.shows(0.36, 1.32, 0.23),
          right: g.ready(0.15, 1.15, 0.25),
          hit: 0.8,
          spine: { turn: 15 },
          body: { x: 5, tilt: 4, turn: 6 },
          head: { turn: 18, tilt: -5 },
        },
      ],
      [
        4.65,
        {
          left: g.holds(0.2, 1.22, 0.3),
          right: g.holds(0.19, 1.26, 0.31),
          hit: 1,
          spine: { turn: 0, pitch: 2 },
          body: { x: 0, tilt: 0, turn: 0 },
          head: { turn: 0, tilt: 0, pitch: -2 },
        },
      ],
      [
        5.3,
        {
          right: g.grasps(0.2, 1.34, 0.28),
          left: g.calms(0.26, 1.08, 0.23),
          hit: 1.2,
          spine: { pitch: -2 },
          head: { pitch: -5 },
        },
      ],
      [5.95, { right: g.grasps(0.2, 1.2, 0.32), hit: 1.6, spine: { pitch: 6 }, head: { pitch: 0 } }],
      // "… for all of you!"
      [
        6.85,
        {
          left: g.gives(0.38, 1.24, 0.27),
          right: g.gives(0.5, 1.3, 0.24),
          hit: 0.9,
          spine: { pitch: -9 },
          chest: { pitch: -5 },
          head: { pitch: -9 },
          body: { y: 0.5 },
        },
      ],
      [7.6, { left: g.gives(0.34, 1.15, 0.3), right: g.gives(0.35, 1.19, 0.31), hit: 0.7 }],
      [
        8.4,
        {
          left: g.waiting.left,
          right: g.waiting.right,
          spine: { pitch: 0 },
          chest: { pitch: 0 },
          head: { pitch: 0 },
          body: { y: 0 },
        },
      ],
    ],
    { seconds: 9.5, breaths: 3, depth: 1.2 },
  ),
}
