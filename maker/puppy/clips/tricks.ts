import { ramp } from '../../motion/curve'
import type { Clip } from '../../motion/library'
import { type Layer, mirror, posed, released } from '../../motion/pose'
import { LIDS_TIGHT } from '../feelings'
import { across, during, SHUFFLE, swing, wag } from './moves'
import { BEG, bothPaws, HAUNCHES, LIE, type PuppyPose, paw, SIT, STRAIGHT_TAIL, STRETCHED } from './poses'

/** One paw held out low, for a hand to take. */
const OFFERS: PuppyPose = posed(SIT, {
  body: { x: 1.4 },
  spine: { tilt: 6 },
  head: { pitch: -2, tilt: 9 },
  foreR: { x: 0, y: 12, z: 15, pitch: -55 },
})

export const GIVE_PAW: Clip = {
  id: 'give-paw',
  label: 'Give paw',
  category: 'Tricks',
  aliases: ['give paw', 'shake hands', 'paw', 'high five', '握手', '握个手', '握爪', '给爪', '给我爪'],
  face: { smile: 0.8 },
  motion: {
    seconds: 4,
    ...across(14, 0, [0, 0.4], [3.4, 3.9]),
    poses: [
      [0.12, { body: { y: 0.4, z: 0, x: 0 }, head: { pitch: 5 } }],
      [0.42, posed(SIT, { head: { pitch: 8, tilt: 0 }, foreR: released(OFFERS).foreR })],
      [0.7, posed(OFFERS, { ears: { tilt: 14 } })],
      [1.5, OFFERS],
      // Somebody takes it: once down and up, or she would seem to drum.
      [1.85, posed(OFFERS, { foreR: { y: 5.5 }, head: { pitch: 4 } })],
      [2.2, OFFERS],
      [3.1, posed(OFFERS, { ears: { tilt: 4 } })],
      [
        3.4,
        posed(SIT, {
          body: { x: 0 },
          spine: { tilt: 0 },
          head: { tilt: 0, pitch: 3 },
          foreR: released(OFFERS).foreR,
        }),
      ],
    ],
    layers: [during(wag(2.5, 30, 1), 0.7, 3.5)],
  },
}

/** Seconds, and the spot ahead of her own (cm) that she spins about: the middle between nose and tail. */
const CHASE = { from: 0.3, to: 3.4, turns: 3, middle: 1 }

/** Sets off and stops within a fifth of the chase, and keeps an even pace between. */
const chased = (time: number) => {
  const share = Math.min(1, Math.max(0, (time - CHASE.from) / (CHASE.to - CHASE.from)))
  const edge = 0.2
  const eased = (t: number) => t - (edge / Math.PI) * Math.sin((Math.PI * t) / edge)
  const gone =
    share < edge ? eased(share) / 2 : share > 1 - edge ? 1 - edge - eased(1 - share) / 2 : share - edge / 2
  return gone / (1 - edge)
}

const CURLED_AFTER_IT: PuppyPose = {
  head: { turn: 96, pitch: 12, tilt: 8 },
  spine: { turn: 50 },
  body: { y: -1, tilt: -6 },
  tail: { turn: -62, pitch: 14, tilt: STRAIGHT_TAIL },
}

export const CHASE_TAIL: Clip = {
  id: 'chase-tail',
  label: 'Chase tail',
  category: 'Tricks',
  aliases: ['spin', 'spin around', 'turn around', '转圈', '转个圈', '追尾巴'],
  face: { smile: 0.9, channels: { jawOpen: 0.3, tongueOut: 0.7 } },
  motion: {
    seconds: 4.4,
    gait: {
      period: 0.2,
      stance: 0.42,
      lift: 1.8,
      flick: 10,
      lands: { hindL: 0, foreR: 0.05, hindR: 0.5, foreL: 0.55 },
      from: CHASE.from,
      to: CHASE.to,
    },
    path: (time) => {
      const turn = 360 * CHASE.turns * chased(time)
      const angle = (turn * Math.PI) / 180
      // Back from the viewer, and to her right before her head swings out to her left.
      const back = ramp(time, CHASE.from, 0.7) - ramp(time, 2.9, CHASE.to)
      const aside =
        1.7 * ramp(time, 0.8, 1.3) - 6.2 * ramp(time, CHASE.from, 0.6) + 4.5 * ramp(time, 2.9, CHASE.to)
      return {
        x: aside - 2.1 * back - CHASE.middle * Math.sin(angle),
        z: CHASE.middle * (1 - Math.cos(angle)) - 11 * back,
        turn,
      }
    },
    poses: [
      // There it is!
      [
        0.25,
        { head: { turn: 42, pitch: 2 }, spine: { turn: 12 }, ears: { tilt: 14 }, tail: { turn: 0, tilt: 0 } },
      ],
      [0.6, CURLED_AFTER_IT],
      [3.1, CURLED_AFTER_IT],
      // Dizzy.
      [
        3.5,
        {
          head: { turn: -12, pitch: 4, tilt: -17 },
          spine: { turn: 0 },
          body: { y: -1.2, tilt: 5, x: -1.6 },
          tail: { turn: 0, pitch: 0, tilt: 0 },
        },
      ],
      [3.8, { head: { turn: 10, tilt: 16 }, body: { y: -1, tilt: -5, x: 1.5 } }],
      [4.1, { head: { turn: 0, tilt: -4, pitch: 0 }, body: { x: 0, tilt: 0, y: 0 } }],
    ],
  },
}

/** Her face stays with whom she asks. */
const PLAYFUL: PuppyPose = posed(STRETCHED, {
  spine: { pitch: 4 },
  head: { turn: 24 },
  // Under her chest: hanging, it would show below her elbow as a speck.
  medal: { pitch: 50 },
})

const allPaws = (y: number): PuppyPose => ({ foreL: { y }, foreR: { y }, hindL: { y }, hindR: { y } })

export const PLAY_BOW: Clip = {
  id: 'play-bow',
  label: 'Play bow',
  category: 'Tricks',
  aliases: ['stretch', 'lets play', 'play bow', '伸懒腰', '一起玩'],
  face: { smile: 0.8, channels: { jawOpen: 0.25, tongueOut: 0.7 } },
  motion: {
    seconds: 4.4,
    ...across(-58, -7.5, [0, 0.65], [3.7, 4.3], -8),
    poses: [
      [0.2, { body: { y: 0.4, z: 0 }, head: { pitch: -4 } }],
      [
        0.45,
        {
          ...bothPaws({ x: 0, z: 0 }),
          body: { y: -0.8, pitch: -8, z: -0.6 },
          head: { turn: 14, pitch: -10 },
          ears: { tilt: 0 },
          tail: { tilt: 1.5 * STRAIGHT_TAIL },
        },
      ],
      // Down on her elbows with a slap.
      [
        0.75,
        posed(PLAYFUL, { body: { y: 2.2, pitch: 41 }, head: { pitch: 0, tilt: 0 }, ears: { tilt: -16 } }),
      ],
      [1, posed(PLAYFUL, { ears: { tilt: 4 } })],
      [1.75, posed(PLAYFUL, { head: { tilt: 13 }, ears: { tilt: -6 } })],
      // No? A hop on the spot, and down again on the other ear.
      [1.78, allPaws(0)],
      [1.94, { ...allPaws(4), body: { y: 5.5, pitch: 16 }, head: { pitch: -14 } }],
      [2.1, allPaws(0)],
      [2.14, posed(PLAYFUL, { head: { tilt: -13, pitch: 2 }, ears: { tilt: 6 } })],
      [3.35, posed(PLAYFUL, { head: { tilt: -9 } })],
      // One forepaw comes back before the other, or both would hover.
      [3.6, { foreL: { x: 0, z: 0 }, foreR: STRETCHED.foreR, body: { pitch: 34 } }],
      [
        3.85,
        posed(released(PLAYFUL), {
          body: { y: 0.4, pitch: -3, z: 0 },
          head: { pitch: -4, tilt: 0, turn: 0 },
          ears: { tilt: 2 },
        }),
      ],
    ],
    layers: [during(wag(3.4, 40, 7), 0.7, 4.1)],
  },
}

/** Sunk on purpose while she lies: the floor holds her up, and nothing of her can hover. */
const SUNK = -14

/** Her tail, curled at her side: straight, it would reach out of the picture, and over the floor it would whip. */
const TUCKED = { pitch: 90, tilt: -40 } as const

/** On her back, so that her face looks out over her belly. */
const BELLY_UP: PuppyPose = {
  body: { y: SUNK, tilt: 180, pitch: -4 },
  spine: { pitch: 44 },
  head: { follow: 1, pitch: 56, tilt: 0, turn: -24 },
  foreL: paw(4.5, 6, -5, 75, -10),
  foreR: paw(-4.5, 6, -5, 75, 10),
  hindL: { carry: 1, x: 4, y: -1, z: 0, pitch: 35 },
  hindR: { carry: 1, x: -4, y: -1, z: 0, pitch: 35 },
  tail: TUCKED,
}

/**
 * On her right side, half way round. Her head is thicker than she is: her chest comes up with it, or her rump would
 * hang. Her paws lie out ahead of her belly, or she would go round on them.
 */
const ON_HER_SIDE: PuppyPose = {
  body: { y: SUNK, tilt: 90, pitch: -24 },
  spine: { pitch: 14 },
  head: { follow: 1, pitch: 24, tilt: 0, turn: 0 },
  foreL: paw(4, 3, 1, 40),
  foreR: paw(6, 6, 1, 40),
  hindL: { carry: 1, x: 4, y: 3, z: 2, pitch: 20 },
  hindR: { carry: 1, x: 6, y: 6, z: 2, pitch: 20 },
  tail: TUCKED,
}

/** On her belly with her paws below her. */
const FLOPPED: PuppyPose = posed(released(BELLY_UP), LIE, { body: { y: SUNK, pitch: 0, tilt: 0 } })

/**
 * She goes down with her rump to the viewer, who would see little but her crown otherwise. On her back she wriggles
 * round far enough that her belly is on his side again as she gets up, and comes back to him the short way.
 */
const rollingRound = (time: number) => {
  const there = ramp(time, 0, 0.7) - ramp(time, 5.3, 6.2)
  return {
    // Away from the viewer: her tail comes out towards him.
    x:
      -7.9 * (ramp(time, 0, 0.45) - ramp(time, 5.3, 6.2)) -
      3.3 * ramp(time, 2, 3.4) +
      3.3 * ramp(time, 5.3, 6.2),
    z: -14 * there,
    turn: -118 * ramp(time, 0, 0.7) - 68 * ramp(time, 2.2, 3.7) - 174 * ramp(time, 5.3, 6.2),
  }
}

export const ROLL_OVER: Clip = {
  id: 'roll-over',
  label: 'Roll over',
  category: 'Tricks',
  aliases: ['roll over', '打滚', '打个滚', '翻滚'],
  face: { smile: 0.9, channels: { jawOpen: 0.25, tongueOut: 0.7 } },
  motion: {
    seconds: 6.4,
    fps: 25,
    lies: true,
    path: rollingRound,
    gait: SHUFFLE,
    poses: [
      [0.35, { head: { turn: 30 } }],
      [0.7, { body: { y: -1, tilt: 0 }, head: { turn: 50, follow: 0 } }],
      [1.05, posed(FLOPPED, { head: { turn: 40, pitch: 4, follow: 0 } })],
      [
        1.25,
        posed(ON_HER_SIDE, { body: { tilt: 25, pitch: -6 }, head: { pitch: 8, turn: 20, follow: 0.4 } }),
      ],
      [1.6, ON_HER_SIDE],
      // Over her broad crown her rump stays down only if she curls up.
      [1.78, { body: { pitch: -38 } }],
      [2.05, BELLY_UP],
      [3.75, posed(BELLY_UP, { head: { turn: 24 } })],
      [4.02, { body: { pitch: -38 } }],
      [4.2, posed(mirror(ON_HER_SIDE), { body: { tilt: 270 }, tail: TUCKED })],
      [
        4.55,
        posed(mirror(ON_HER_SIDE), {
          body: { tilt: 335, pitch: -6 },
          head: { pitch: 8, turn: -20, follow: 1 },
          tail: TUCKED,
        }),
      ],
      [4.8, posed(FLOPPED, { body: { tilt: 360 }, head: { pitch: 4, turn: -40, follow: 1 } })],
      [5.05, posed(FLOPPED, { body: { tilt: 360 }, head: { turn: -50, pitch: -4, follow: 1 } })],
      [5.4, posed(released(FLOPPED), { body: { y: 0, tilt: 360 }, head: { turn: -50, pitch: -4 } })],
      [6.4, { body: { tilt: 360 }, head: { follow: 1 } }],
    ],
    layers: [
      during(swing('body', 'tilt', 16, 1.9), 1.95, 3.8),
      during(swing('spine', 'turn', 14, 1.9, 0.2), 1.95, 3.8),
      during(swing('foreL', 'y', 2, 1.9, 0.1), 1.95, 3.8),
      during(swing('foreR', 'y', 2, 1.9, 0.6), 1.95, 3.8),
      during(swing('tail', 'turn', 24, 2.5), 1.9, 6.3),
    ],
  },
}

/** Sitting tall, her paws hanging before her chest, and her eyes up at whoever has the biscuit. */
const BEGS: PuppyPose = posed(BEG, bothPaws(paw(-1.2, 4, 3.4, 88)), {
  neck: { pitch: -8 },
  head: { pitch: -16 },
  ears: { tilt: -3 },
})

export const BEGGING: Clip = {
  id: 'beg',
  label: 'Beg',
  category: 'Tricks',
  aliases: ['pretty please', '作揖', '拜托', '求求你'],
  face: { smile: 0.7, channels: { browInnerUp: 0.9 } },
  motion: {
    seconds: 4,
    ...across(8, 1, [0.1, 0.5], [3.4, 3.9], 3),
    poses: [
      [0.28, HAUNCHES],
      [0.6, posed(BEGS, { body: { y: -8 }, head: { pitch: 0, tilt: 0 } })],
      [0.95, posed(BEGS, { head: { tilt: 10 } })],
      [1.9, posed(BEGS, { head: { tilt: 12 } })],
      [2.2, posed(BEGS, { head: { tilt: -10 } })],
      [3.1, posed(BEGS, { head: { tilt: -12 } })],
      [3.4, HAUNCHES],
      [3.75, posed(released(BEGS), { body: { y: -0.6, pitch: 2, z: 0 } })],
    ],
    layers: [
      // Please, please: only the wrists, or she would be clapping.
      during(swing('foreL', 'pitch', 9, 4), 0.9, 3.1),
      during(swing('foreR', 'pitch', 9, 4), 0.9, 3.1),
      during(wag(2.5, 24, 1), 0.8, 3.4),
    ],
  },
}

/** How often she goes over from one side to the other and back, hertz. */
const SHAKES = 30 / 7

/** Shaken from side to side, one part of her after the other. */
const shake = (part: string, degrees: number, late: number, from: number, to: number) =>
  during(swing(part, 'tilt', degrees, SHAKES, late), from, to, 0.3)

/** Low and wide, or it would throw her over. */
const BRACED: PuppyPose = {
  head: { pitch: 4 },
  neck: { pitch: 10 },
  body: { y: -3.4, pitch: 2 },
  foreL: { x: 3 },
  foreR: { x: -3 },
  hindL: { x: 2.6 },
  hindR: { x: -2.6 },
}

export const SHAKE_OFF: Clip = {
  id: 'shake-off',
  label: 'Shake off',
  category: 'Tricks',
  aliases: ['shake', 'dry off', '抖毛', '抖一抖', '甩甩'],
  face: {
    channels: {
      eyeBlinkLeft: 1,
      eyeBlinkRight: 1,
      [LIDS_TIGHT]: 1,
      // Squeezed shut, not blissfully. No more: brows press her lips as well, into a stiff bar.
      browDownLeft: 0.4,
      browDownRight: 0.4,
      cheekSquintLeft: 0.9,
      cheekSquintRight: 0.9,
    },
    spans: [{ from: 0.1, to: 2.55 }],
  },
  motion: {
    seconds: 2.8,
    // Face to face, or one ear would fly behind her head.
    ...across(22, -9, [0, 0.35], [2.25, 2.65], -14),
    poses: [
      // Still for a moment.
      [0.3, BRACED],
      [2.1, BRACED],
      // There!
      [
        2.4,
        posed(released(BRACED), {
          body: { y: 0.6, pitch: -7 },
          neck: { pitch: -8 },
          head: { pitch: -12 },
          ears: { tilt: 10 },
          tail: { pitch: -10, tilt: 10 },
        }),
      ],
    ],
    layers: [
      shake('head', 40, 0, 0.4, 1.9),
      shake('spine', 28, 0.2, 0.55, 2.1),
      shake('body', 20, 0.4, 0.7, 2.25),
      during(swing('tail', 'turn', 60, SHAKES, 0.6), 0.85, 2.4, 0.2),
      // Flung out to both sides, and her loose chops with them.
      during(() => ({ ears: { tilt: 6 }, jaw: { pitch: 9 } }), 0.45, 2, 0.25),
      during(swing('jaw', 'tilt', 16, SHAKES, 0.15), 0.45, 2, 0.2),
    ],
  },
}

/** As high as her hind paws stay in a phone's picture, upside down over its open menu. */
const FLIP = { at: 0.7, air: 0.9, height: 17.5 }

/** Her middle, from the joint that the body turns at: cm up and ahead. A body in the air turns about it. */
const MIDDLE = { up: 2, ahead: 10 }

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
    spine: { pitch: 30 * off(0.1) },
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
  // Her mouth stays shut until she has landed: upside down its edge would stick out behind her neck.
  face: { smile: 1, channels: { jawOpen: 0.35, tongueOut: 0.7 }, spans: [{ from: 1.5, to: 3 }] },
  motion: {
    seconds: 2.8,
    // From the side she is seen to go round.
    ...across(-6, -8.7, [0, 0.45], [2.1, 2.6], -13),
    poses: [
      [0.2, { body: { y: 0.4 }, head: { pitch: -5 }, ears: { tilt: 6 } }],
      [0.5, { body: { y: -5.2 }, head: { pitch: 9 }, ears: { tilt: 0 } }],
      [0.7, { body: { y: 0 }, head: { pitch: 0 } }],
      [1.6, { body: { y: [0, -70] }, head: { pitch: 0 } }],
      [1.72, { body: { y: -5 }, head: { pitch: 9 }, ears: { tilt: 0 } }],
      // Ta-da.
      [2.05, { body: { y: 0.6 }, head: { pitch: -10 }, neck: { pitch: -7 }, ears: { tilt: 14 } }],
      [2.5, { body: { y: 0.2 }, head: { pitch: -7 }, neck: { pitch: -5 }, ears: { tilt: 3 } }],
    ],
    layers: [flip, during(wag(3.2, 28, 3), 1.8, 2.7)],
  },
}
