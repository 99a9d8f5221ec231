import { ramp } from '../../motion/curve'
import type { Clip } from '../../motion/library'
import { type Layer, posed, released } from '../../motion/pose'
import { across, during, swing, wag } from './moves'
import { BEG, BOW, bothPaws, LIE, type PuppyPose, paw, SIT } from './poses'

/** To the side of her chest: before it, a paw held out to the viewer is hardly seen. */
const OFFERED = { x: 5, y: 14, z: 8, pitch: -48, tilt: -10 }

export const GIVE_PAW: Clip = {
  id: 'give-paw',
  label: 'Give paw',
  category: 'Tricks',
  aliases: ['give paw', 'shake hands', 'paw', 'high five', '握手', '握个手', '握爪', '给爪', '给我爪'],
  face: { smile: 0.8 },
  motion: {
    seconds: 4,
    poses: [
      [0.15, { body: { y: 0.4, z: 0 }, head: { pitch: 5 } }],
      [0.6, posed(SIT, { head: { pitch: 4, turn: 0 }, foreL: { x: 0, y: 0, z: 0, pitch: 0 } })],
      // A look down at it first, then up to whom it is for.
      [
        0.82,
        posed(SIT, {
          body: { x: -1.2 },
          head: { pitch: 12, turn: 10 },
          foreL: { x: 1, y: 5, z: 2, pitch: 30, tilt: 0 },
        }),
      ],
      [
        1.15,
        posed(SIT, {
          body: { x: -2 },
          spine: { tilt: -9, pitch: 2 },
          head: { tilt: -13, pitch: -8, turn: 0 },
          foreL: { ...OFFERED, y: 16.5 },
          ears: { tilt: 12 },
        }),
      ],
      [
        2.9,
        posed(SIT, {
          body: { x: -2 },
          spine: { tilt: -9, pitch: 2 },
          head: { tilt: -9, pitch: -5 },
          foreL: OFFERED,
          ears: { tilt: 4 },
        }),
      ],
      [
        3.35,
        posed(SIT, {
          body: { x: 0 },
          spine: { tilt: 0, pitch: -4 },
          head: { tilt: 0, pitch: 3 },
          foreL: { x: 0, y: 0, z: 0, pitch: 0, tilt: 0 },
        }),
      ],
    ],
    layers: [
      // Somebody takes it and shakes it: three times, and all of her goes along.
      during(swing('foreL', 'y', 2.6, 2.2), 1.4, 2.76),
      during(swing('spine', 'tilt', 2.5, 2.2, 0.1), 1.4, 2.76),
      during(swing('head', 'pitch', 4, 2.2, 0.2), 1.4, 2.8),
      during(wag(2.5, 30, 1), 0.7, 3.5),
    ],
  },
}

/** Seconds, and the spot ahead of her own (cm) that she spins about: the middle between nose and tail. */
const CHASE = { from: 0.45, to: 3.05, turns: 2, middle: 3.5 }

/** Sets off and stops within a fifth of the chase, and keeps an even pace between. */
const chased = (time: number) => {
  const share = Math.min(1, Math.max(0, (time - CHASE.from) / (CHASE.to - CHASE.from)))
  const edge = 0.2
  const eased = (t: number) => t - (edge / Math.PI) * Math.sin((Math.PI * t) / edge)
  const gone =
    share < edge ? eased(share) / 2 : share > 1 - edge ? 1 - edge - eased(1 - share) / 2 : share - edge / 2
  return gone / (1 - edge)
}

export const CHASE_TAIL: Clip = {
  id: 'chase-tail',
  label: 'Chase tail',
  category: 'Tricks',
  aliases: ['spin', 'spin around', 'turn around', '转圈', '转个圈', '追尾巴'],
  face: { smile: 0.9, channels: { jawOpen: 0.3, tongueOut: 0.55 } },
  motion: {
    seconds: 4.7,
    gait: {
      period: 0.24,
      stance: 0.42,
      lift: 1.8,
      lands: { hindL: 0, foreR: 0.05, hindR: 0.5, foreL: 0.55 },
      from: CHASE.from,
      to: CHASE.to,
    },
    path: (time) => {
      const turn = 360 * CHASE.turns * chased(time)
      const angle = (turn * Math.PI) / 180
      return { x: -CHASE.middle * Math.sin(angle), z: CHASE.middle * (1 - Math.cos(angle)), turn }
    },
    poses: [
      // There it is!
      [0.35, { head: { turn: 42, pitch: 2 }, spine: { turn: 12 }, ears: { tilt: 14 }, tail: { turn: 0 } }],
      [
        0.8,
        {
          head: { turn: 78, pitch: 12, tilt: 8 },
          spine: { turn: 38 },
          body: { y: -1, tilt: -5 },
          tail: { turn: -45, pitch: 10 },
        },
      ],
      [
        2.75,
        {
          head: { turn: 78, pitch: 12, tilt: 8 },
          spine: { turn: 38 },
          body: { y: -1, tilt: -5 },
          tail: { turn: -45, pitch: 10 },
        },
      ],
      // Dizzy.
      [
        3.15,
        {
          head: { turn: -12, pitch: 4, tilt: -14 },
          spine: { turn: 0 },
          body: { y: -1.2, tilt: 4, x: -1.3 },
          tail: { turn: 0, pitch: 0 },
        },
      ],
      [3.45, { head: { turn: 10, tilt: 13 }, body: { y: -1, tilt: -4, x: 1.2 } }],
      [3.8, { head: { turn: -5, tilt: -9, pitch: 3 }, body: { y: -0.5, tilt: 2, x: -0.7 } }],
      [4.1, { head: { turn: 0, tilt: 3, pitch: -3 }, body: { x: 0, tilt: 0 } }],
    ],
  },
}

/** Her face stays with whom she asks. */
const PLAYFUL: PuppyPose = posed(BOW, { body: { pitch: 34, y: 0.6 }, head: { turn: -46, pitch: -8 } })

const allPaws = (y: number): PuppyPose => ({ foreL: { y }, foreR: { y }, hindL: { y }, hindR: { y } })

export const PLAY_BOW: Clip = {
  id: 'play-bow',
  label: 'Play bow',
  category: 'Tricks',
  aliases: ['stretch', 'lets play', 'play bow', '伸懒腰', '一起玩'],
  face: { smile: 0.8, channels: { jawOpen: 0.25, tongueOut: 0.5 } },
  motion: {
    seconds: 4.4,
    ...across(52, -3, [0.1, 0.6], [3.5, 4.1]),
    poses: [
      [0.3, { body: { y: 0.4, z: 0 }, head: { turn: -14, pitch: -4 } }],
      [0.66, { body: { y: -0.8, pitch: -8, z: -0.6 }, head: { turn: -46, pitch: -10 }, ears: { tilt: 10 } }],
      // Down on her elbows with a slap.
      [
        0.94,
        posed(PLAYFUL, { body: { y: 0.4, pitch: 35 }, head: { pitch: 4, tilt: 0 }, ears: { tilt: 14 } }),
      ],
      [1.15, posed(PLAYFUL, { ears: { tilt: 4 } })],
      [1.75, posed(PLAYFUL, { head: { tilt: 13 } })],
      // No? A hop on the spot, and down again on the other ear.
      [1.78, allPaws(0)],
      [1.94, { ...allPaws(4), body: { y: 5.5, pitch: 16 }, head: { pitch: -14 } }],
      [2.1, allPaws(0)],
      [2.14, posed(PLAYFUL, { head: { tilt: -13, pitch: 2 }, ears: { tilt: 16 } })],
      [3.2, posed(PLAYFUL, { head: { tilt: -9 } })],
      [
        3.7,
        posed(released(BOW), {
          body: { y: 0.4, pitch: -3, z: 0 },
          head: { pitch: -4, tilt: 0, turn: -30 },
          ears: { tilt: 2 },
        }),
      ],
    ],
    layers: [during(wag(3.4, 40, 7), 0.7, 4.1)],
  },
}

/** Rolling she keeps her paws folded over her belly and her tail out of the way. */
const ROLLED: PuppyPose = {
  foreL: paw(0, 3.5, 0, 55),
  foreR: paw(0, 3.5, 0, 55),
  hindL: { carry: 1, x: 1, y: 3.5, z: 2, pitch: 30 },
  hindR: { carry: 1, x: -1, y: 3.5, z: 2, pitch: 30 },
  tail: { pitch: -75 },
}
const UNROLLED: PuppyPose = {
  foreL: { carry: 0 },
  foreR: { carry: 0 },
  hindL: { carry: 0 },
  hindR: { carry: 0 },
}

export const ROLL_OVER: Clip = {
  id: 'roll-over',
  label: 'Roll over',
  category: 'Tricks',
  aliases: ['roll over', '打滚', '打个滚', '翻滚'],
  face: { smile: 0.9, channels: { jawOpen: 0.25, tongueOut: 0.6 } },
  motion: {
    seconds: 6.2,
    lies: true,
    // So that the viewer sees her belly come up.
    ...across(48, -6, [0.1, 0.75], [5.3, 5.9]),
    poses: [
      [0.3, { head: { pitch: 4, turn: -10 }, body: { y: 0, tilt: 0 } }],
      [0.8, { head: { turn: -34, pitch: 4, follow: 0 }, body: { y: -1 } }],
      [
        1.3,
        posed(LIE, UNROLLED, {
          body: { y: -8, tilt: 0 },
          head: { turn: -30, pitch: 4, follow: 0 },
          neck: { pitch: 0 },
        }),
      ],
      [1.55, posed(LIE, UNROLLED, { body: { y: -8, tilt: 7 }, head: { turn: -26, tilt: 4, follow: 0.2 } })],
      // Over on her side, on to her back, a wriggle, and round.
      [2.15, posed(ROLLED, { body: { y: -9, tilt: -95 }, head: { turn: 0, tilt: 6, pitch: 24, follow: 1 } })],
      [
        2.55,
        posed(ROLLED, {
          body: { y: -9, tilt: -165, pitch: -12 },
          head: { turn: -12, tilt: 0, pitch: 66, follow: 1 },
        }),
      ],
      [
        3.55,
        posed(ROLLED, { body: { y: -9, tilt: -178, pitch: -12 }, head: { turn: 10, pitch: 66, follow: 1 } }),
      ],
      [
        4.05,
        posed(ROLLED, { body: { y: -9, tilt: -270, pitch: 0 }, head: { turn: 0, pitch: 24, follow: 1 } }),
      ],
      [4.5, posed(LIE, UNROLLED, { body: { y: -8, tilt: -360 }, head: { turn: 0, pitch: 4, follow: 1 } })],
      [4.7, posed(LIE, { body: { y: -8, tilt: -360 }, head: { turn: -30, pitch: -4 } })],
      [5.2, posed(released(LIE), { body: { y: 0, tilt: -360 }, head: { turn: -24, pitch: -4 } })],
      [6.2, { body: { tilt: -360 }, head: { follow: 1 } }],
    ],
    layers: [
      during(swing('body', 'tilt', 12, 2.2), 2.55, 3.6),
      during(swing('spine', 'turn', 9, 2.2, 0.2), 2.55, 3.6),
      during(wag(2.5, 20, 0), 4.3, 5.9),
    ],
  },
}

export const BEGGING: Clip = {
  id: 'beg',
  label: 'Beg',
  category: 'Tricks',
  aliases: ['pretty please', '作揖', '拜托', '求求你'],
  face: { smile: 0.7 },
  motion: {
    seconds: 4,
    poses: [
      [0.18, { body: { y: -1.2, pitch: 3, z: 0 }, head: { pitch: 5 } }],
      [0.7, posed(BEG, bothPaws(paw(-3, 2, 0, 40)), { head: { pitch: 3, tilt: 0 } })],
      [1, posed(BEG, bothPaws(paw(-3.6, 1, 2, 20)), { head: { pitch: -4, tilt: 9 }, ears: { tilt: -3 } })],
      [3, posed(BEG, bothPaws(paw(-3.6, 1, 2, 20)), { head: { pitch: -5, tilt: 11 }, ears: { tilt: -3 } })],
      [3.5, posed(released(BEG), { body: { y: -1.2, pitch: 3, z: 0 }, head: { pitch: 4, tilt: 0 } })],
    ],
    layers: [
      during(swing('foreL', 'z', 2.2, 2.5), 0.9, 3.1),
      during(swing('foreR', 'z', 2.2, 2.5), 0.9, 3.1),
      during(swing('head', 'pitch', 3, 2.5, 0.15), 0.9, 3.1),
      during(wag(2.5, 24, 1), 0.8, 3.4),
    ],
  },
}

/** Shaken from side to side, one part of her after the other. */
const shake = (part: string, degrees: number, from: number, to: number) =>
  during(swing(part, 'tilt', degrees, 6.5, from * 1.2), from, to, 0.3)

export const SHAKE_OFF: Clip = {
  id: 'shake-off',
  label: 'Shake off',
  category: 'Tricks',
  aliases: ['shake', 'dry off', '抖毛', '抖一抖', '甩甩'],
  face: { smile: 0.4 },
  motion: {
    seconds: 3,
    fps: 60,
    poses: [
      [
        0.3,
        {
          head: { pitch: 9 },
          neck: { pitch: 12 },
          body: { y: -1.4, pitch: 3 },
          foreL: { x: 1.2 },
          foreR: { x: -1.2 },
          hindL: { x: 1.2 },
          hindR: { x: -1.2 },
        },
      ],
      [
        1.9,
        {
          head: { pitch: 9 },
          neck: { pitch: 12 },
          body: { y: -1.6, pitch: 2 },
          foreL: { x: 1.2 },
          foreR: { x: -1.2 },
          hindL: { x: 1.2 },
          hindR: { x: -1.2 },
        },
      ],
      [
        2.35,
        {
          head: { pitch: -5 },
          neck: { pitch: -3 },
          body: { y: 0.4, pitch: 0 },
          foreL: { x: 0 },
          foreR: { x: 0 },
          hindL: { x: 0 },
          hindR: { x: 0 },
          ears: { tilt: 5 },
        },
      ],
    ],
    layers: [
      shake('head', 33, 0.3, 1.35),
      shake('spine', 27, 0.55, 1.65),
      shake('body', 14, 0.85, 1.95),
      during(swing('tail', 'turn', 40, 6.5, 1.2), 1.2, 2.3, 0.3),
    ],
  },
}

const FLIP = { at: 0.62, air: 0.68, height: 16 }

/** Her middle, from the joint that the body turns at: cm up and ahead. A body in the air turns about it. */
const MIDDLE = { up: 2, ahead: 7.5 }

/** Thrown up, once round backwards, and down on her paws. */
const flip: Layer = (time) => {
  const { at, air, height } = FLIP
  const flight = Math.min(1, Math.max(0, (time - at) / air))
  const turn = -360 * ramp(time, at - 0.12, at + air + 0.02)
  const [sin, cos] = [Math.sin((turn * Math.PI) / 180), Math.cos((turn * Math.PI) / 180)]
  const off = (early: number) => ramp(time, at - early, at + 0.1) * (1 - ramp(time, at + air - 0.1, at + air))
  const tucked = (early: number) => ({ carry: off(early), y: 3 * off(early), pitch: 35 * off(early) })
  return {
    body: {
      pitch: turn,
      y: 4 * height * flight * (1 - flight) + MIDDLE.up * (1 - cos) + MIDDLE.ahead * sin,
      z: MIDDLE.ahead * (1 - cos) - MIDDLE.up * sin,
    },
    head: { follow: off(0.1), pitch: -14 * off(0.1) },
    foreL: tucked(0.12),
    foreR: tucked(0.12),
    hindL: tucked(0),
    hindR: tucked(0),
  }
}

export const BACKFLIP: Clip = {
  id: 'backflip',
  label: 'Backflip',
  category: 'Tricks',
  aliases: ['backflip', 'back flip', 'somersault', '后空翻', '翻跟头'],
  face: { smile: 1, channels: { jawOpen: 0.35, tongueOut: 0.6 } },
  motion: {
    seconds: 2.8,
    poses: [
      [0.16, { body: { y: 0.4 }, head: { pitch: -5 }, ears: { tilt: 6 } }],
      [0.42, { body: { y: -5.2 }, head: { pitch: 9 }, ears: { tilt: 0 } }],
      [0.62, { body: { y: 0 }, head: { pitch: 0 } }],
      [1.3, { body: { y: [0, -70] }, head: { pitch: 0 } }],
      [1.42, { body: { y: -5 }, head: { pitch: 9 }, ears: { tilt: 0 } }],
      // Ta-da.
      [1.8, { body: { y: 0.6 }, head: { pitch: -10 }, neck: { pitch: -7 }, ears: { tilt: 14 } }],
      [2.4, { body: { y: 0.2 }, head: { pitch: -7 }, neck: { pitch: -5 }, ears: { tilt: 3 } }],
    ],
    layers: [flip, during(wag(3.2, 28, 3), 1.6, 2.7)],
  },
}
