import { MathUtils } from 'three'
import { mod, ramp } from '../../motion/curve'
import type { Clip, Face } from '../../motion/library'
import { mirror, posed, released } from '../../motion/pose'
import type { Path } from '../../motion/strides'
import { PROPS } from '../props'
import { STANCE } from '../puppet'
import { across, aside, bounce, during, SHUFFLE, swing, toViewer, wag } from './moves'
import { bothPaws, GATHERS, type PuppyPose, paw, STRAIGHT_TAIL, UPRIGHT } from './poses'

const PARTY: Face = { smile: 1, channels: { jawOpen: 0.3, tongueOut: 0.7 } }

type Keys = (readonly [number, PuppyPose])[]

/** Poses on the beat: each is reached as its beat falls, and held until the next one pulls. */
function onBeats(beat: number, poses: readonly PuppyPose[], from = 0, snap = 0.45): Keys {
  return poses.flatMap((pose, i): Keys => {
    const time = from + i * beat
    return [
      [time, pose],
      [time + beat * snap, pose],
    ]
  })
}

const upright = (...poses: PuppyPose[]) => posed(UPRIGHT, ...poses)
const other = (pose: PuppyPose) => mirror(pose)

/** Down on all fours again from a dance on her hind legs. */
const LANDED = posed(released(UPRIGHT), {
  foreL: { turn: 0 },
  foreR: { turn: 0 },
  body: { y: -2, pitch: 3, z: 0, x: 0, lean: 0 },
  spine: { tilt: 0, turn: 0 },
  head: { pitch: 4, tilt: 0, turn: 0 },
  ears: { tilt: 0 },
})

/** On her hind legs, her forepaws out as if somebody held them. */
const SWAYS = upright(bothPaws(paw(7.5, 3, 1.5, 10, -40)), {
  body: { y: -1.6 },
  hindL: { x: 1.4, turn: 14 },
  hindR: { x: -1.4, turn: -14 },
  head: { pitch: -6 },
  ears: { tilt: -10 },
})

/** From one side to the other and back, seconds. */
const SWAY = 1.6
const swaying = (part: string, channel: string, amount: number, late = 0) =>
  swing(part, channel, amount, 1 / SWAY, late)

export const HAPPY_DANCE: Clip = {
  id: 'joyful-sway',
  label: 'Happy dance',
  category: 'Dance',
  aliases: ['prance', 'wiggle', '开心', '蹦跶'],
  face: {
    smile: 1,
    channels: {
      jawOpen: 0.45,
      eyeBlinkLeft: 1,
      eyeBlinkRight: 1,
    },
  },
  motion: {
    seconds: 2 * SWAY,
    loop: true,
    // Away from the viewer, or her ears would swing out of the picture.
    path: () => ({ x: -13.3, z: -18, turn: 26 }),
    gait: SHUFFLE,
    poses: [[0, SWAYS]],
    layers: [
      // Her hips begin, and her head and ears come after them.
      swaying('body', 'x', 2),
      swaying('body', 'lean', -10),
      swaying('spine', 'tilt', -12, 0.06),
      swaying('head', 'tilt', -18, 0.1),
      // Her paws are carried round with it, one up as the other goes down.
      swaying('foreL', 'z', 4, 0.04),
      swaying('foreR', 'z', -4, 0.04),
      // Highest at both ends, like a swing.
      swing('body', 'y', 0.9, 2 / SWAY, 0.25),
      // The paw that she leaves is light, and drawn after her.
      (time) => {
        const over = Math.sin((2 * Math.PI * time) / SWAY)
        const [left, right] = [Math.max(0, -over), Math.max(0, over)]
        return { hindL: { x: -2 * left, y: 2.6 * left }, hindR: { x: 2 * right, y: 2.6 * right } }
      },
      swing('tail', 'turn', 24, 2 / SWAY),
    ],
  },
}

/** On her crown, with her hind legs in the air. */
const SPINS: PuppyPose = {
  body: { tilt: -180, pitch: 62, y: -2 },
  spine: { pitch: 10 },
  foreL: paw(5, 4, 1, 30),
  foreR: paw(-5, 4, 1, 30),
  hindL: { carry: 1, x: 5, y: -1, z: -2, pitch: 20 },
  hindR: { carry: 1, x: -5, y: -1, z: 3, pitch: 20 },
  head: { follow: 1, pitch: 8 },
  ears: { tilt: -35 },
  tail: { pitch: 40, tilt: STRAIGHT_TAIL },
}
const CROUCHES: PuppyPose = {
  body: { y: -6, pitch: 0 },
  head: { pitch: 8 },
  foreL: { x: 1.5, z: 3, y: 0 },
  foreR: { x: -1.5, z: 3, y: 0 },
}

/** When she is on her back (seconds), how often she goes round there, and her middle ahead of her spot (cm). */
const SPIN = { lap: 4.8, from: 0.75, to: 3.3, turns: 2, middle: -4.5 }

export const HIP_HOP: Clip = {
  id: 'hip-hop-dance',
  label: 'Hip hop',
  category: 'Dance',
  aliases: ['hip hop', 'hiphop', 'breakdance', '街舞', '嘻哈'],
  face: PARTY,
  motion: {
    seconds: SPIN.lap,
    loop: true,
    lies: true,
    path: (time) => {
      const turn = 360 * SPIN.turns * ramp(mod(time, SPIN.lap), SPIN.from, SPIN.to)
      const angle = (turn * Math.PI) / 180
      // Her head swings out to her left as she comes down: she makes room for it.
      const aside = 5.2 + 3.6 * Math.sin(Math.PI * ramp(mod(time, SPIN.lap), SPIN.from, 4.2))
      return {
        // And she is farther off, since it swings out to both sides.
        x: -SPIN.middle * Math.sin(angle) - aside - 2.8,
        z: SPIN.middle * (1 - Math.cos(angle)) - 5.3,
        turn,
      }
    },
    poses: [
      [0, { body: { y: -0.6, pitch: 0, tilt: 0 }, ...released({ foreL: SPINS.foreL, foreR: SPINS.foreR }) }],
      [0.35, CROUCHES],
      [0.95, SPINS],
      [3.1, SPINS],
      [3.65, posed(released(SPINS), CROUCHES, { body: { tilt: 0 } })],
      // Ta-da, on three paws.
      [4.05, { body: { y: -1.5, pitch: -4 }, foreL: { y: 8, pitch: -30 }, head: { pitch: -10, tilt: 12 } }],
      [4.4, { body: { y: -3, pitch: 4 }, foreL: { y: 0, pitch: 0 }, head: { pitch: 8, tilt: -8 } }],
    ],
    layers: [],
  },
}

export const HEADBANG: Clip = {
  id: 'rock-dance',
  label: 'Headbang',
  category: 'Dance',
  aliases: ['rock out', 'headbang', 'head bang', '摇滚', '甩头'],
  face: PARTY,
  motion: {
    seconds: 2,
    loop: true,
    path: () => ({ x: 0.5, z: 0, turn: 0 }),
    poses: [0, 1, 2, 3, 4].flatMap((beat): Keys => {
      const side = [0, 0, -16, 0, 16][beat]!
      return [
        [
          beat * 0.4,
          {
            head: { pitch: 42, tilt: side },
            neck: { pitch: 24 },
            body: { y: -2, pitch: 7 },
            spine: { pitch: 8 },
          },
        ],
        [
          beat * 0.4 + 0.22,
          {
            head: { pitch: -30, tilt: side / 2 },
            neck: { pitch: -10 },
            body: { y: -0.4, pitch: -5 },
            spine: { pitch: -6 },
          },
        ],
      ]
    }),
    layers: [
      () => ({
        foreL: { x: 1.6, z: 1 },
        foreR: { x: -1.6, z: 1 },
        hindL: { x: 1 },
        hindR: { x: -1 },
        ears: { tilt: -3 },
        tail: { pitch: -8, tilt: STRAIGHT_TAIL },
      }),
      swing('tail', 'turn', 28, 2.5),
      swing('body', 'tilt', 3, 1),
    ],
  },
}

const BOOTY_SHOWN = aside({ lap: 4.8, turn: -150, x: 1.6, round: 0.8 }, [
  () => ({
    head: { turn: 100, pitch: 4 },
    body: { pitch: 27, y: 2.4 },
    spine: { pitch: 8, turn: 30 },
    foreL: { z: 4 },
    foreR: { z: 4 },
    // Over to her right: straight up, it would be one with her head.
    tail: { pitch: 4, tilt: STRAIGHT_TAIL + 45 },
    ears: { tilt: -8 },
  }),
  swing('head', 'tilt', 10, 1 / 2.4),
  swing('body', 'x', 3, 2.5),
  swing('body', 'tilt', 17, 2.5, 0.05),
  swing('body', 'turn', 12, 2.5, 0.1),
  swing('spine', 'tilt', -15, 2.5, 0.05),
])

export const BOOTY_SHAKE: Clip = {
  id: 'funny-dancing-1',
  label: 'Booty shake',
  category: 'Dance',
  aliases: ['twerk', 'shake your booty', 'booty shake', 'funny dance', '扭屁股', '搞笑舞'],
  face: PARTY,
  motion: {
    ...BOOTY_SHOWN,
    layers: [...BOOTY_SHOWN.layers, swing('tail', 'turn', 44, 2.5, 0.3), bounce(0.4, 1.4)],
  },
}

/**
 * Both paws wide open beside her face, pads to the viewer. Her hips go out to one side, where her paw is lower or it would
 * hide an eye, and her other hind leg kicks.
 */
const SPARKLE = upright({
  foreL: paw(14, 14, 0, -8, -38),
  foreR: paw(-12, 17, 4, -8, 38),
  hindL: { x: 0.6, y: 0, turn: 12 },
  hindR: { x: -4, y: 3.5, turn: -24 },
  body: { x: 4.6, y: -2.4, lean: 6 },
  spine: { turn: -4, tilt: -8 },
  head: { pitch: -8, tilt: -14, turn: 0 },
  ears: { tilt: 0 },
})

/** Between two kicks, or she would hop from one foot to the other. */
const FEET_DOWN: PuppyPose = { hindL: { x: 0.6, y: 0 }, hindR: { x: -0.6, y: 0 } }

/** From one kick to the next, and when the first one comes, seconds. */
const KICKS = { beat: 0.55, first: 0.62, sides: [SPARKLE, other(SPARKLE)] } as const

export const JAZZ_HANDS: Clip = {
  id: 'jazz-dance',
  label: 'Jazz hands',
  category: 'Dance',
  aliases: ['jazz hands', 'jazz dance', '爵士舞'],
  face: { ...PARTY, channels: { ...PARTY.channels, [PROPS.hat]: 1 }, spans: [{ from: 0, to: 4.4 }] },
  motion: {
    seconds: 4.8,
    ...toViewer([0.1, 0.5], [4.1, 4.7]),
    poses: [
      [0.25, GATHERS],
      ...onBeats(KICKS.beat, [...KICKS.sides, ...KICKS.sides, ...KICKS.sides], KICKS.first, 0.3),
      ...[0, 1, 2, 3, 4, 5].map((beat) => [KICKS.first + (beat + 0.62) * KICKS.beat, FEET_DOWN] as const),
      [4.2, LANDED],
    ],
    layers: [
      during(swing('foreL', 'tilt', 26, 6), 0.6, 4),
      during(swing('foreR', 'tilt', 26, 6), 0.6, 4),
      // Close to her cheeks: their tips would lie over her paws.
      during(() => ({ ears: { tilt: -18 } }), 0.4, 4.3),
      during(wag(2, 24, 1), 0.5, 4.5),
      // Lowest on her way from one side to the other.
      during(bounce(KICKS.beat, 1.2, KICKS.first / KICKS.beat), 0.7, 3.9),
    ],
  },
}

/** What her short forelegs can't write, her ears do. */
const LETTERS: readonly PuppyPose[] = [
  // Y
  {
    ...bothPaws(paw(15, 16, 12, -4, -28)),
    ears: { tilt: 130, pitch: 0, turn: 0 },
    neck: { pitch: 20 },
    head: { pitch: -4, tilt: 0, turn: 0 },
    spine: { tilt: 0, pitch: -13 },
    body: { lean: 0, x: 0, y: -1.2, pitch: -63 },
  },
  // M: ears and paws out, and their tips down
  {
    ...bothPaws({ ...paw(6, 2, 11, 75), swivel: 90, turn: 0 }),
    ears: { tilt: 44 },
    neck: { pitch: 0 },
    head: { pitch: -2, tilt: 0, turn: 0 },
    spine: { tilt: 0 },
    body: { lean: 0, x: 0, y: -3 },
  },
  // C: both paws out to one side, one high, one low, and her back bent round between them
  {
    foreR: { ...paw(16, -4, -8, 0, 150), turn: 135 },
    foreL: paw(14, 24, 8, -4, -50),
    ears: { tilt: 8, pitch: 0, turn: 0 },
    neck: { pitch: 0 },
    head: { pitch: 0, tilt: 8, turn: 0 },
    spine: { tilt: -14 },
    body: { lean: 0, x: -2.4, y: -1 },
  },
  // A: her ears meet over her crown, her paws are its bar. Bent straight up, an ear's back edge would stick out at the fold.
  {
    ...bothPaws({ ...paw(-3, 1, 3, 20, 10), turn: 0 }),
    ears: { tilt: 222, pitch: 42, turn: 25 },
    neck: { pitch: 0 },
    head: { pitch: 4, tilt: 0, turn: 0 },
    hindL: { x: 3, turn: 14 },
    hindR: { x: -3, turn: -14 },
    spine: { tilt: 0 },
    body: { lean: 0, x: 0, y: -2 },
  },
]

export const YMCA: Clip = {
  id: 'ymca-dance',
  label: 'YMCA',
  category: 'Dance',
  aliases: ['ymca', 'y.m.c.a'],
  face: PARTY,
  motion: {
    seconds: 6,
    // Farther back than her other dances: her ears reach out.
    ...across(25, -11.2, [0.1, 0.6], [5.1, 5.7], -15.5),
    poses: [
      [0.25, GATHERS],
      ...onBeats(
        0.857,
        [...LETTERS, LETTERS[0]].map((letter) => upright(letter)),
        0.72,
        0.65,
      ),
      [5.15, LANDED],
    ],
    layers: [
      during(bounce(0.4285, 1.2, 0.2), 0.7, 4.9),
      during(swing('body', 'x', 0.6, 1 / 1.16), 0.7, 4.9),
      during(wag(2.6, 24, 1), 0.5, 5.6),
    ],
  },
}

/** In the saddle: knees apart, her wrists crossed on the reins. */
const REINS: PuppyPose = {
  foreL: paw(-11, 0, 1, 30),
  foreR: paw(11, -3, 4, 30),
  hindL: { x: 1.6, turn: 24 },
  hindR: { x: -1.6, turn: -24 },
  body: { y: -2.4 },
}
/** One paw keeps the reins, the other swings the rope; her head makes room for it. */
const LASSO: PuppyPose = {
  foreR: paw(-14, 21, 16, 0, 10),
  spine: { turn: 14, tilt: -6 },
  head: { pitch: -10, tilt: -20 },
}

/** From one hind leg to the other, seconds. */
const GALLOP = 0.343

export const GANGNAM: Clip = {
  id: 'gangnam-groove',
  label: 'Gangnam style',
  category: 'Dance',
  aliases: ['gangnam', 'gangnam style', 'horse dance', '江南style', '骑马舞'],
  face: { ...PARTY, channels: { ...PARTY.channels, [PROPS.shades]: 1 }, spans: [{ from: 0, to: 5.9 }] },
  motion: {
    seconds: 6,
    ...across(20, -8.3, [0.1, 0.6], [5.4, 5.9], -5),
    poses: [
      [0.25, GATHERS],
      [0.7, upright(REINS, { head: { pitch: -3 } })],
      [2.8, upright(REINS, { head: { pitch: -3, tilt: 0 } })],
      // Her paw goes up beside her face, and her face out of its way.
      [3.0, { foreR: { x: -9, z: 6 }, head: { tilt: -14 } }],
      [3.2, upright(REINS, LASSO)],
      [5.1, upright(REINS, LASSO)],
      // Both paws down first: the one that swung the lasso would throw a shadow of its own.
      [5.4, { foreL: LANDED.foreL, foreR: LANDED.foreR }],
      [5.55, LANDED],
    ],
    layers: [
      during(
        (time) => {
          const hop = Math.sin(Math.PI * (time / GALLOP - 0.25))
          const side = 1.4 * hop
          return {
            body: { y: 2.4 * Math.abs(hop), x: -side, lean: 4 * hop },
            // Hooves that come straight up: kicked out to the side they would dance another dance.
            hindL: { y: 4.5 * Math.max(0, hop) },
            hindR: { y: 4.5 * Math.max(0, -hop) },
          }
        },
        0.75,
        5.1,
      ),
      during(swing('foreL', 'z', 2, 1 / GALLOP), 0.7, 5.1),
      during(swing('foreR', 'z', 2, 1 / GALLOP), 0.7, 3),
      // Round and round over her head.
      during(swing('foreR', 'x', 2, 1.25 / GALLOP), 3.1, 5.1),
      during(swing('foreR', 'y', 4, 1.25 / GALLOP, 0.25), 3.1, 5.1),
      during(wag(2.3, 24, 0), 0.5, 5.6),
      // Out of the rope's way: it would lie over her paw.
      during(() => ({ earR: { tilt: 36 } }), 2.8, 5.4),
    ],
  },
}

/** Saturday night: one paw points to the stars, the other is on the hip that is pushed out. */
const POINTS_UP: PuppyPose = upright({
  foreR: { ...paw(-9.5, 18, 14, -48, -45), turn: 15 },
  foreL: paw(3, 8, -7, 90),
  body: { x: -2, y: -1.2 },
  spine: { turn: 0 },
  head: { tilt: -12, turn: 2, pitch: -14 },
  ears: { tilt: 8 },
})
/** And across her belly to the floor on the other side. */
const POINTS_DOWN: PuppyPose = posed(POINTS_UP, {
  foreR: { ...paw(15, 1, -9, 32, 64), turn: 24 },
  foreL: paw(0, 13, -9, 90),
  body: { x: 2, y: -2.4 },
  spine: { turn: -4 },
  head: { tilt: 8, turn: 16, pitch: 10 },
  ears: { tilt: 0 },
})

export const DISCO: Clip = {
  id: 'disco-dance',
  label: 'Disco',
  category: 'Dance',
  aliases: ['disco', 'saturday night fever', '迪斯科', '蹦迪'],
  face: PARTY,
  motion: {
    seconds: 4.9,
    ...across(25, 1, [0.1, 0.6], [4.1, 4.7], 3),
    poses: [
      [0.25, GATHERS],
      ...onBeats(0.7, [POINTS_UP, POINTS_DOWN, POINTS_UP, POINTS_DOWN, POINTS_UP], 0.66, 0.55),
      [4.15, LANDED],
    ],
    layers: [during(bounce(0.35, 1, 0.2), 0.7, 4), during(wag(1.85, 26, 0), 0.5, 4.5)],
  },
}

/** Low and stiff on turned-out feet, her forelegs off her sides, the paws bent out as if they lay on the air. */
const WADDLES: PuppyPose = upright(bothPaws({ ...paw(7, 7, -8, 0, 125), turn: 90 }), {
  body: { y: -4.4, pitch: -60 },
  neck: { pitch: 20 },
  head: { pitch: -8, turn: 0 },
  hindL: { x: -0.6, turn: 38 },
  hindR: { x: 0.6, turn: -38 },
  ears: { tilt: -8 },
})

/** Two steps of the waddle, seconds. */
const WADDLE = 0.61

const TO_VIEWER = MathUtils.degToRad(STANCE)

/** Far from the viewer and up to him, face to face: from the side, or turning about, she would be dancing the twist. */
const waddlingUp: Path = (time) => {
  const up = ramp(time, 0.25, 0.7) - ramp(time, 5.55, 6.05)
  const near = 16 * (ramp(time, 1.6, 5.4) - ramp(time, 0.25, 1.6))
  return {
    x: -2 * up - near * Math.sin(TO_VIEWER),
    z: 2 * up + near * Math.cos(TO_VIEWER),
    turn: -STANCE * up,
  }
}

export const PENGUIN: Clip = {
  id: 'penguin-walk',
  label: 'Penguin waddle',
  category: 'Dance',
  aliases: ['penguin', 'waddle', 'penguin dance', '企鹅舞', '企鹅走路'],
  face: { smile: 0.8, channels: { jawOpen: 0.2 } },
  motion: {
    seconds: 6.4,
    gait: {
      period: WADDLE,
      stance: 0.5,
      lift: 2.4,
      flick: 0,
      marks: true,
      from: 0.05,
      to: 6.2,
      lands: { hindL: 0.71, hindR: 0.21, foreL: 0.26, foreR: 0.76 },
    },
    path: waddlingUp,
    poses: [
      [0.25, GATHERS],
      [0.62, WADDLES],
      [5.7, WADDLES],
      [6, LANDED],
    ],
    layers: [
      // All of her in one piece, head and all: hips that swing below a level head would dance.
      during(swing('body', 'lean', 12, 1 / WADDLE, 0.25), 0.5, 5.9),
      during(swing('head', 'tilt', 13, 1 / WADDLE, 0.25), 0.5, 5.9),
    ],
  },
}
