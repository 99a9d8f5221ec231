import { curve, mod } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import { type Act, type HandTo, mirrored } from '../../person/acting/act'
import { type HandShape, SHAPES } from '../hands'
import { alive } from './life'

/** Between fewer keyframes a foot that bears her weight would slide by 3 mm; a run needs a quarter more. */
const FPS = 60

/** So early, as a share of a lap, a foot begins to rise before it swings ahead: its toes would drag. */
const LIFTS = 0.03

/** One lap is two steps; the left heel lands at its start. */
interface Walk {
  readonly lap: number // seconds
  readonly speed: number // metres per second
  /** The share of a lap that a foot bears weight. */
  readonly stance: number
  /** How far ahead of its place a heel lands, cm. */
  readonly lands: number
  /** How much the hips swing, and how much the arms. */
  readonly hips: number
  readonly arms: number
}

/** A foot lands near her middle, and swings round the shin that she stands on at a time of its lap. */
const aside = (stance: number, passes: number): Parameters<typeof curve>[0] => [
  [0, 1],
  [stance, 1],
  [passes, -0.9],
  [0.98, 1],
]

/** A foot's path by its own lap: it lands on the heel, rolls over the ball and swings through. */
function stepOf({ lap, speed, stance, lands }: Walk) {
  const pace = -speed * 100 * lap
  const left = lands + pace * stance
  const over = (keys: Parameters<typeof curve>[0]) => curve(keys, 1)
  return {
    aside: over(aside(stance, 0.8)),
    z: over([
      [0, lands, pace, pace],
      [stance, left, pace, pace],
      [0.92, lands + 3, 0],
    ]),
    y: over([
      [0, 0],
      [stance - LIFTS, 0],
      [0.7, 4.5],
      [0.86, 2.2],
      [0.97, 0.6],
    ]),
    pitch: over([
      [0, -17],
      [0.08, 0],
      [0.33, 0],
      [stance, 43],
      [0.66, 48],
      [0.82, 4],
      [0.93, -18],
    ]),
  }
}

function stepping(walk: Walk): Layer {
  const { lap, hips, arms } = walk
  const path = stepOf(walk)
  return (time) => {
    const foot = (late: number, inwards: number) => {
      const at = mod(time / lap - late, 1)
      return { x: inwards * path.aside(at), z: path.z(at), y: path.y(at), pitch: path.pitch(at) }
    }
    const turn = (late = 0, times = 1) => Math.cos(2 * Math.PI * (times * (time / lap) - late))
    return {
      footL: foot(0, -2.4),
      footR: foot(0.5, 2.4),
      // Over the foot that bears her; the other hip drops a little and goes ahead with its leg.
      body: {
        x: 2 * hips * turn(0.28),
        y: -1.6 - 1.1 * turn(0.06, 2),
        tilt: 4.5 * hips * turn(0.2),
        turn: -6 * turn(0.02),
        pitch: 2,
      },
      spine: { tilt: -5.5 * hips * turn(0.22), turn: 13 * turn(0.05), pitch: 0.8 * turn(0.1, 2) },
      head: { tilt: 0.8 * turn(0.25), turn: -1 * turn(0.1), pitch: 0.7 * turn(0.15, 2), follow: -0.2 },
      armL: { pitch: 14 * arms * turn(0.03) + 2, tilt: -0.5 },
      armR: { pitch: -14 * arms * turn(0.03) + 2, tilt: 0.5 },
      wristL: { bend: -5 * turn(0.1) },
      wristR: { bend: 5 * turn(0.1) },
    }
  }
}

const elbows =
  ({ lap, arms }: Walk): Layer =>
  (time) => {
    const turn = arms * Math.cos((2 * Math.PI * time) / lap)
    return { armL: { elbow: 7 * arms - 8 * turn }, armR: { elbow: 7 * arms + 8 * turn } }
  }

/** Out of her stance, which rests on one leg: a walk is even. */
const level: Layer = () => ({
  footL: { x: -2.8, z: 1.6, turn: -2 },
  footR: { x: 5.8, z: -3.8, turn: 12 },
  body: { x: -3.1, tilt: -3.4, turn: 4 },
  spine: { tilt: 5.6, turn: -3 },
  head: { tilt: -2 },
  armL: { elbow: 3 },
  armR: { elbow: -3 },
})

/**
 * Where in its lap a gait begins, as a share: her left foot stands under her and the right one passes it. Out of her
 * stance she has to lift that one only.
 */
const BEGINS = { walk: 0.28, run: 0.14 }

const from =
  (start: number, layer: Layer): Layer =>
  (time) =>
    layer(time + start)

/** Two laps of it, so that she breathes once. */
const walks = (walk: Walk): Act => ({
  seconds: 2 * walk.lap,
  fps: FPS,
  loop: true,
  speed: walk.speed,
  layers: [
    level,
    from(BEGINS.walk * walk.lap, stepping(walk)),
    from(BEGINS.walk * walk.lap, elbows(walk)),
    alive({ seconds: 2 * walk.lap, breaths: 1, depth: 0.6, loop: true }),
  ],
})

export const WALKING: ClipOf<Act> = {
  id: 'walking-woman',
  label: 'Walk',
  category: 'Locomotion',
  aliases: ['walk', 'stroll', 'go for a walk', '走路', '散步'],
  face: { smile: 0.4 },
  motion: walks({ lap: 1.1, speed: 1.02, stance: 0.6, lands: 30, hips: 1, arms: 1 }),
}

/** The same without show: brisker, from the shoulders. */
export const WALK: ClipOf<Act> = {
  id: 'walk',
  label: 'Natural walk',
  category: 'Locomotion',
  aliases: ['walk naturally', 'brisk walk', '自然走', '快走'],
  face: { smile: 0.25 },
  motion: walks({ lap: 1, speed: 1.25, stance: 0.6, lands: 33, hips: 0.55, arms: 1.5 }),
}

const RUN = {
  lap: 0.7, // seconds
  speed: 2.3, // metres per second
  /** The share of a lap that a foot bears weight; for the rest of half a lap she flies. */
  stance: 0.34,
  lands: 19, // cm ahead of its place
}

/** A foot's path: down on its middle, off from the toes, the heel up behind her, the knee through. */
const STRIDE = (() => {
  const pace = -RUN.speed * 100 * RUN.lap
  const over = (keys: Parameters<typeof curve>[0]) => curve(keys, 1)
  return {
    aside: over(aside(RUN.stance, 0.67)),
    z: over([
      [0, RUN.lands, pace, pace],
      [RUN.stance, RUN.lands + pace * RUN.stance, pace, pace],
      [0.47, -42],
      [0.88, 27],
    ]),
    y: over([
      [0, 0],
      [RUN.stance - LIFTS, 0],
      [0.55, 36],
      [0.8, 15],
      [0.96, 1],
    ]),
    pitch: over([
      [0, -4],
      [0.06, 0],
      [0.16, 0],
      [RUN.stance, 46],
      [0.55, 84],
      [0.8, 10],
      [0.93, -8],
    ]),
    free: over([
      [0, 0],
      [RUN.stance + 0.02, 0],
      [0.48, 1],
      [0.85, 1],
      [0.96, 0],
    ]),
  }
})()

const running: Layer = (time) => {
  const foot = (late: number, inwards: number) => {
    const at = mod(time / RUN.lap - late, 1)
    return {
      x: inwards * STRIDE.aside(at),
      z: STRIDE.z(at),
      y: STRIDE.y(at),
      pitch: STRIDE.pitch(at),
      free: STRIDE.free(at),
    }
  }
  const turn = (late = 0, times = 1) => Math.cos(2 * Math.PI * (times * (time / RUN.lap) - late))
  return {
    footL: foot(0, -3),
    footR: foot(0.5, 3),
    // Lowest over the foot that bears her, highest between the two.
    body: {
      x: 1.2 * turn(0.2),
      y: -2.4 - 3.2 * turn(0.34, 2),
      tilt: 3 * turn(0.15),
      turn: -8 * turn(0.02),
      pitch: 8,
    },
    spine: { turn: 19 * turn(0.04), tilt: -3 * turn(0.17), pitch: 3 },
    head: { pitch: 1.2 * turn(0.45, 2), follow: -0.2 },
  }
}

const LOOSE_FIST = {
  ...SHAPES.fist,
  index: [52, 62, 34],
  middle: [56, 64, 36],
  ring: [58, 66, 36],
  pinky: [58, 66, 36],
} as const satisfies HandShape

const AHEAD: HandTo = {
  at: [0.15, 1.21, 0.27],
  bend: [0.35, -0.8, -1],
  facing: [
    [-0.35, 0.5, 0.8],
    [-0.9, 0, -0.35],
  ],
}
const BACK: HandTo = {
  at: [0.25, 1.07, 0.02],
  bend: [0.4, 0.1, -1],
  facing: [
    [-0.1, -0.1, 1],
    [-0.95, 0.1, -0.1],
  ],
}

export const RUNNING: ClipOf<Act> = {
  id: 'hello-run',
  label: 'Run',
  category: 'Locomotion',
  aliases: ['run', 'jog', 'sprint', '跑步', '奔跑', '跑起来'],
  face: { smile: 0.6 },
  motion: {
    seconds: 2 * RUN.lap,
    fps: 1.25 * FPS,
    loop: true,
    speed: RUN.speed,
    beats: [0, 1].flatMap((lap) => [
      [
        (lap + 1 - BEGINS.run) * RUN.lap + 0.03 - (lap ? 2 * RUN.lap : 0),
        { handL: BACK, handR: mirrored(AHEAD), fingersL: LOOSE_FIST, fingersR: LOOSE_FIST },
      ],
      [(lap + 0.5 - BEGINS.run) * RUN.lap + 0.03, { handL: AHEAD, handR: mirrored(BACK) }],
    ]),
    layers: [
      level,
      from(BEGINS.run * RUN.lap, running),
      alive({ seconds: 2 * RUN.lap, breaths: 1, depth: 1, loop: true }),
    ],
  },
}
