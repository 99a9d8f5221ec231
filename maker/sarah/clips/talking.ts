/*
 * Five talking clips as plain data, each built once, when the module loads, by handing speech a
 * starting pose, a list of beats and the clip's length and breathing. A beat is a time in seconds
 * with the channels to reach by then. It names only some of them, so a lean, a turn or a raised
 * shoulder given in one beat has to be taken back by a later one. Times rise through each list,
 * and a stroke carries a hit between 0.3 and 1. Each list ends 0.5 to 1.1 seconds before its clip
 * does, with the working hands back where they started.
 */
import type { ClipOf } from '../../motion/library'
import type { Act } from '../../person/acting/act'
import * as g from './gestures'
import { LEANING, speech } from './speech'

/**
 * The hands take turns. At 2.1 the left one gives while the right is only ready, and at 3.5 they
 * swap; body, spine and head swing over with them, the head from a turn of 12 to -12. The spine
 * tilts against the body each time (-4 against 3, then 5 against -3.5), so she shifts her weight
 * without toppling sideways. At 4.9 the turns go back to 0 and both hands meet for the strongest
 * stroke, at 5.55. The left hand goes home at 7.9 and the right at 8.5: moved together, they would
 * look like a switch being thrown.
 */
export const BOTH_HANDS: ClipOf<Act> = {
  id: 'talk-with-hands-open',
  label: 'Talk with open hands',
  category: 'Talking',
  aliases: ['talk', 'chat', 'explain', '说话', '聊天'],
  face: { smile: 0.4 },
  motion: speech(
    g.waiting,
    [
      // "So, look: it is like this."
      [
        0.7,
        {
          left: g.ready(0.13, 1.1, 0.23),
          right: g.weighs(0.11, 1.13, 0.25),
          head: { tilt: 3, pitch: -2 },
          body: { x: -1.5, tilt: -1.5 },
        },
      ],
      [
        1.3,
        {
          left: g.offers(0.27, 1.12, 0.27),
          right: g.gives(0.29, 1.15, 0.28),
          hit: 1,
          spine: { pitch: 4, turn: -4 },
          head: { tilt: 7, turn: -3, pitch: 1 },
        },
      ],
      // "On the one hand …"
      [
        2.1,
        {
          left: g.gives(0.31, 1.14, 0.25),
          right: g.ready(0.08, 1.08, 0.25),
          hit: 0.6,
          body: { x: 3.5, tilt: 3, turn: 4 },
          spine: { turn: 11, tilt: -4, pitch: 1 },
          head: { turn: 12, tilt: -5, pitch: 2 },
        },
      ],
      [2.75, { left: g.shows(0.3, 1.17, 0.24), hit: 0.5 }],
      // "… and on the other …"
      [
        3.5,
        {
          right: g.gives(0.31, 1.17, 0.25),
          left: g.weighs(0.09, 1.09, 0.25),
          hit: 0.7,
          body: { x: -4, tilt: -3.5, turn: -4 },
          spine: { turn: -11, tilt: 5 },
          head: { turn: -12, tilt: 6, pitch: 3 },
        },
      ],
      [4.15, { right: g.shows(0.35, 1.2, 0.21), hit: 0.4 }],
      // "… and it all comes together here."
      [
        4.9,
        {
          left: g.holds(0.15, 1.16, 0.29),
          right: g.holds(0.13, 1.2, 0.3),
          hit: 0.9,
          body: { x: -1, tilt: -1, turn: 0 },
          spine: { turn: 0, tilt: 1, pitch: 6 },
          head: { turn: 0, tilt: 0, pitch: 3 },
        },
      ],
      [5.55, { left: g.holds(0.13, 1.08, 0.3), right: g.holds(0.12, 1.1, 0.31), hit: 1 }],
      [
        6.2,
        {
          left: g.ready(0.17, 1.13, 0.25),
          right: g.offers(0.2, 1.17, 0.28),
          hit: 0.5,
          spine: { pitch: 1, turn: -3 },
          head: { pitch: -1, tilt: -4 },
        },
      ],
      // "What do you think?"
      [
        6.95,
        {
          left: g.gives(0.29, 1.14, 0.25),
          right: g.gives(0.33, 1.17, 0.24),
          hit: 0.5,
          shoulderL: { up: 4 },
          shoulderR: { up: 5 },
          spine: { pitch: -2, turn: 0 },
          head: { tilt: -10, pitch: 1 },
          body: { x: 2, tilt: 2 },
        },
      ],
      [
        7.9,
        { left: g.waiting.left, shoulderL: { up: 0 }, shoulderR: { up: 0 }, head: { tilt: -5, pitch: 0 } },
      ],
      [8.5, { right: g.waiting.right, head: { tilt: 0 }, spine: { tilt: 0 }, body: { x: 0, tilt: 0 } }],
    ],
    { seconds: 9, breaths: 3, depth: 0.8 },
  ),
}

/**
 * The right hand does the talking, and the left has a small errand of its own: behind her at 3.1,
 * and out again after 4.6. It passes g.beside 0.35 seconds before and after, a waypoint that leads
 * it round her side; without it the way there would be the straight one, close to her body.
 * g.behind stands in two beats, 3.1 and 4.6, to keep the hand there for the 1.5 seconds between.
 * The two g.beside beats have no hit, since they are no strokes. Keep all four in step when the
 * right hand's times change, and leave the null at 5.5 after them.
 */
export const RIGHT_HAND: ClipOf<Act> = {
  id: 'talk-with-right-hand-open',
  label: 'Talk with one hand',
  category: 'Talking',
  aliases: ['make a point', 'point out', '讲道理', '说明'],
  face: { smile: 0.4 },
  motion: speech(
    g.oneWaits,
    [
      [
        0.65,
        {
          right: g.weighs(0.14, 1.1, 0.25),
          body: { x: 2.5, tilt: 2.5 },
          spine: { tilt: -4 },
          head: { tilt: 4 },
        },
      ],
      [
        1.25,
        {
          right: g.gives(0.27, 1.15, 0.29),
          hit: 1,
          spine: { turn: -7, pitch: 4, tilt: -4 },
          head: { tilt: 8, turn: -5, pitch: 2 },
        },
      ],
      [
        1.9,
        {
          right: g.ready(0.13, 1.17, 0.25),
          hit: 0.4,
          spine: { turn: 3, pitch: 1 },
          head: { tilt: 2, turn: 3 },
        },
      ],
      [2.5, { right: g.offers(0.2, 1.09, 0.31), hit: 1, spine: { pitch: 4 } }],
      [2.75, { left: g.beside }],
      [
        3.1,
        {
          right: g.shows(0.36, 1.17, 0.2),
          hit: 0.5,
          left: g.behind,
          spine: { turn: -10, pitch: 1 },
          head: { turn: -13, tilt: 5, pitch: 0 },
          body: { x: -3, tilt: -2.5, turn: -4 },
        },
      ],
      // Her left hand waits behind her while the right one goes on.
      [
        3.85,
        { right: g.weighs(0.2, 1.13, 0.28), hit: 0.6, head: { turn: 0, tilt: -4 }, spine: { turn: -3 } },
      ],
      [
        4.6,
        {
          right: g.gives(0.3, 1.15, 0.27),
          hit: 0.8,
          left: g.behind,
          head: { turn: 2, tilt: -7 },
          spine: { turn: -6, pitch: 3 },
        },
      ],
      [4.95, { left: g.beside }],
      [
        5.5,
        {
          left: null,
          right: g.picks(0.13, 1.23, 0.27),
          hit: 0.5,
          body: { x: 1, tilt: 1, turn: 0 },
          spine: { turn: 2, pitch: 5 },
          head: { turn: 0, tilt: 2, pitch: 3 },
        },
      ],
      [6.1, { right: g.picks(0.17, 1.15, 0.31), hit: 1 }],
      [
        6.75,
        {
          right: g.gives(0.28, 1.14, 0.28),
          hit: 0.7,
          body: { x: 3, tilt: 2.5 },
          spine: { turn: -5, pitch: 1, tilt: -4 },
          head: { tilt: 9, pitch: 0 },
        },
      ],
      [
        7.6,
        {
          right: g.oneWaits.right,
          body: { x: 0, tilt: 0 },
          spine: { turn: 0, tilt: 0, pitch: 0 },
          head: { tilt: 0 },
        },
      ],
    ],
    { seconds: 8.5, breaths: 2, depth: 0.8 },
  ),
}

/**
 * The left hand counts and points, and the right only shifts a little below it. Strokes come in
 * pairs, a gesture and then the same one driven home: raises at 1.2 and 1.85, picks at 2.5 and
 * 3.15. In both pairs the second number falls, from 1.3 to 1.24 and from 1.2 to 1.12, and the
 * third grows. For the other thing, over there, the first number of parts widens from 0.2 to 0.29
 * to 0.33 while body, spine and head turn the same way; all three turns are back at 0 by 6.4. Both
 * hands go home in one beat, at 7.9, which leaves 1.1 seconds of rest.
 */
export const LEFT_HAND: ClipOf<Act> = {
  id: 'talk-with-left-hand-raised',
  label: 'Talk with a raised hand',
  category: 'Talking',
  aliases: ['list', 'go through', 'give reasons', '列举', '一条一条说'],
  face: { smile: 0.3 },
  motion: speech(
    g.waiting,
    [
      // "There are two things."
      [
        0.6,
        {
          left: g.ready(0.14, 1.15, 0.25),
          right: g.ready(0.07, 1.04, 0.2),
          body: { x: -3, tilt: -2.5 },
          spine: { tilt: 4 },
          head: { tilt: -3, pitch: -2 },
        },
      ],
      [
        1.2,
        {
          left: g.raises(0.23, 1.3, 0.25),
          hit: 0.8,
          spine: { pitch: 2, turn: 4 },
          head: { tilt: -6, pitch: 1 },
        },
      ],
      [1.85, { left: g.raises(0.25, 1.24, 0.29), hit: 0.9 }],
      // "This one …"
      [
        2.5,
        {
          left: g.picks(0.12, 1.2, 0.29),
          hit: 0.6,
          spine: { turn: -5, pitch: 5 },
          head: { turn: -6, tilt: 3, pitch: 3 },
        },
      ],
      [3.15, { left: g.picks(0.14, 1.12, 0.32), right: g.ready(0.1, 1.02, 0.2), hit: 1 }],
      [
        3.85,
        {
          left: g.gives(0.25, 1.15, 0.29),
          hit: 0.6,
          spine: { turn: 3, pitch: 2 },
          head: { turn: 2, tilt: -4, pitch: 0 },
        },
      ],
      // "… and that one, over there."
      [
        4.5,
        {
          left: g.parts(0.2, 1.26, 0.25),
          right: g.ready(0.06, 1.05, 0.2),
          body: { x: 3.5, tilt: 3, turn: 5 },
          head: { turn: 9, tilt: -6 },
        },
      ],
      [
        5,
        {
          left: g.parts(0.29, 1.14, 0.3),
          hit: 1,
          spine: { turn: 10, pitch: 4, tilt: -4 },
          head: { turn: 14, tilt: -7, pitch: 3 },
        },
      ],
      [5.7, { left: g.parts(0.33, 1.16, 0.24), hit: 0.7 }],
      // "Both matter."
      [
        6.4,
        {
          left: g.offers(0.21, 1.18, 0.28),
          hit: 0.5,
          body: { x: -1, tilt: -1, turn: 0 },
          spine: { turn: 0, tilt: 0, pitch: 1 },
          head: { turn: 0, tilt: 4, pitch: 0 },
        },
      ],
      [
        7.05,
        {
          right: g.weighs(0.12, 1.05, 0.22),
          left: g.gives(0.28, 1.12, 0.3),
          hit: 1,
          head: { tilt: 7 },
          spine: { pitch: 4 },
        },
      ],
      [
        7.9,
        {
          left: g.waiting.left,
          right: g.waiting.right,
          body: { x: 0, tilt: 0 },
          spine: { pitch: 0 },
          head: { tilt: 0 },
        },
      ],
    ],
    { seconds: 9, breaths: 3, depth: 0.8 },
  ),
}

/**
 * The calm one, and it has to stay so: the talking test wants talk-passionately to have more than
 * twice its mean speed, so bigger or quicker strokes here can fail that test. No hit goes above
 * 0.7, and the beats lie 0.7 to 0.85 seconds apart. What moves instead is her weight, with body.x
 * going from -4 to 4.5 to -2 and back to 0, and the spine tilting against the body each time: 6
 * against -4, -6 against 4, 3 against -2. It is also the one clip here that hands LEANING to
 * speech, and it leaves depth out.
 */
export const CHAT: ClipOf<Act> = {
  id: 'stand-and-chat',
  label: 'Stand and chat',
  category: 'Talking',
  aliases: ['small talk', 'chatting', '闲聊', '聊聊'],
  face: { smile: 0.6 },
  motion: speech(
    g.waiting,
    [
      // Hands that have nothing to prove: most of it happens in the wrists and in the weight on her feet.
      [
        0.8,
        {
          left: g.ready(0.07, 1.05, 0.22),
          right: g.ready(0.09, 1.07, 0.24),
          body: { x: -4, tilt: -4 },
          spine: { tilt: 6 },
          head: { tilt: 5 },
        },
      ],
      [1.5, { right: g.offers(0.16, 1.09, 0.26), hit: 0.6, head: { tilt: 8, turn: -4 } }],
      [2.3, { right: g.ready(0.09, 1.07, 0.24), hit: 0.3, head: { tilt: 3, turn: 2, pitch: -2 } }],
      [
        3,
        {
          left: g.weighs(0.15, 1.09, 0.25),
          hit: 0.6,
          spine: { turn: 4 },
          head: { turn: 6, tilt: -3, pitch: 1 },
        },
      ],
      [
        3.85,
        {
          left: g.ready(0.08, 1.06, 0.22),
          right: g.weighs(0.1, 1.08, 0.24),
          hit: 0.4,
          body: { x: 4.5, tilt: 4, turn: 3 },
          spine: { tilt: -6, turn: 0 },
          head: { tilt: -6, turn: 0 },
        },
      ],
      [
        4.6,
        {
          left: g.offers(0.18, 1.08, 0.25),
          right: g.offers(0.17, 1.1, 0.26),
          hit: 0.7,
          shoulderL: { up: 2 },
          shoulderR: { up: 3 },
          head: { tilt: -9 },
        },
      ],
      [
        5.45,
        {
          left: g.ready(0.07, 1.05, 0.23),
          right: g.ready(0.1, 1.06, 0.23),
          hit: 0.3,
          shoulderL: { up: 0 },
          shoulderR: { up: 0 },
          head: { tilt: -2, pitch: -3 },
        },
      ],
      [
        6.2,
        {
          right: g.weighs(0.19, 1.1, 0.26),
          hit: 0.5,
          spine: { turn: -5 },
          head: { turn: -7, tilt: 2, pitch: 0 },
        },
      ],
      [7, { right: g.weighs(0.14, 1.05, 0.27), hit: 0.7, head: { turn: -2, tilt: 5 } }],
      [
        7.8,
        {
          left: g.ready(0.1, 1.07, 0.23),
          right: g.ready(0.08, 1.05, 0.22),
          hit: 0.3,
          body: { x: -2, tilt: -2, turn: 0 },
          spine: { tilt: 3, turn: 0 },
          head: { turn: 0, tilt: 6 },
        },
      ],
      [8.6, { hit: 0.3, left: g.waiting.left, head: { tilt: 2 } }],
      [9.4, { right: g.waiting.right, body: { x: 0, tilt: 0 }, spine: { tilt: 0 }, head: { tilt: 0 } }],
    ],
    { seconds: 10, breaths: 3 },
    LEANING,
  ),
}

/**
 * The left hand goes to the hip first, at 0.65, and the right starts to talk 0.4 seconds later.
 * g.hip comes again at 6.6 so that the hand stays put through all the strokes between. The lean
 * belongs to that hand: body.x 5.5 and tilt 5, with the spine at -8 against it, are set in the
 * same beat and taken back only at 8.3, when the hand leaves the hip. Move one and the other has
 * to follow. Her look wanders off while she thinks, to a turn of -10 and a pitch of -6 at 1.7, and
 * is back at 3.05 for the point she makes.
 */
export const ON_HIP: ClipOf<Act> = {
  id: 'talk-with-left-hand-on-hip',
  label: 'Talk with a hand on the hip',
  category: 'Talking',
  aliases: ['hand on hip', 'think aloud', '叉腰说话'],
  face: { smile: 0.35 },
  motion: speech(
    g.hipWaits,
    [
      [
        0.65,
        {
          left: g.hip,
          body: { x: 5.5, tilt: 5, turn: 4 },
          spine: { tilt: -8 },
          head: { tilt: -3, pitch: -3 },
        },
      ],
      [1.05, { right: g.ready(0.13, 1.12, 0.24), head: { turn: -6, pitch: -5, tilt: 4 } }],
      // "Hm, well …"
      [
        1.7,
        {
          right: g.weighs(0.22, 1.15, 0.26),
          hit: 0.5,
          spine: { turn: -5 },
          head: { turn: -10, pitch: -6, tilt: 6 },
        },
      ],
      [2.35, { right: g.weighs(0.16, 1.1, 0.28), hit: 0.6 }],
      [
        3.05,
        {
          right: g.gives(0.29, 1.15, 0.27),
          hit: 0.9,
          spine: { turn: -7, pitch: 3 },
          head: { turn: 0, pitch: 2, tilt: 8 },
        },
      ],
      [
        3.8,
        {
          right: g.ready(0.12, 1.2, 0.24),
          hit: 0.3,
          spine: { turn: 4, pitch: 0 },
          head: { turn: 5, pitch: -3, tilt: 0 },
        },
      ],
      [4.45, { right: g.picks(0.17, 1.13, 0.3), hit: 0.9, spine: { pitch: 4 }, head: { turn: 2, pitch: 2 } }],
      [
        5.15,
        {
          right: g.shows(0.38, 1.16, 0.18),
          hit: 0.6,
          spine: { turn: -10, pitch: 0 },
          head: { turn: -14, tilt: 6, pitch: 0 },
        },
      ],
      [5.9, { right: g.offers(0.2, 1.12, 0.28), hit: 0.7, spine: { turn: -2 }, head: { turn: 0, tilt: 3 } }],
      [
        6.6,
        { right: g.gives(0.28, 1.12, 0.28), hit: 0.7, left: g.hip, head: { tilt: 10 }, shoulderR: { up: 4 } },
      ],
      [7.4, { right: g.hipWaits.right, head: { tilt: 4 }, shoulderR: { up: 0 } }],
      [
        8.3,
        {
          left: g.hipWaits.left,
          body: { x: 0, tilt: 0, turn: 0 },
          spine: { tilt: 0, turn: 0 },
          head: { tilt: 0 },
        },
      ],
    ],
    { seconds: 9, breaths: 3, depth: 0.8 },
  ),
}
