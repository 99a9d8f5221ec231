const both = (name: string, weight: number) => ({ [`${name}Left`]: weight, [`${name}Right`]: weight })

/** One breath in and out, in which the face does something too. */
const BREATH = { seconds: 4.4, attack: 1.7, release: 2.3 } // seconds

/** Breath after breath: a beat starts breathed in, so the first one, still fading in, is shallow. */
const BREATHS = { hz: 0.235, depth: 0.94, channels: ['bodyBreath'] }

/**
 * What she does when nobody asks: seconds between two of them, and each one's length and peak weights. She breathes
 * through them all and rests for a moment between: most of her time is spent like this. Her face moves in few, her
 * head and her fingers in most, and none is as long as another, so that nobody sees them come round.
 */
export const IDLE_FACE = {
  every: [1.4, 2.8],
  gestures: [
    {
      id: 'breathe',
      weight: 3,
      seconds: 9.6,
      channels: { bodyBreath: 0.9, headTurn: 0.3, fingersRight: 0.5 },
      attack: 1.6,
      release: 1.6,
      pulse: BREATHS,
    },
    {
      id: 'lean',
      weight: 4,
      seconds: 10,
      channels: { bodyBreath: 0.85, headTilt: 0.7, fingersLeft: 0.6 },
      attack: 2.4,
      release: 2.4,
      pulse: BREATHS,
    },
    {
      id: 'turn',
      weight: 4,
      seconds: 7.3,
      channels: { bodyBreath: 0.9, headTurn: 1, fingersRight: 1 },
      attack: 1.1,
      release: 2.1,
      pulse: BREATHS,
    },
    {
      id: 'tilt',
      weight: 4,
      seconds: 8.4,
      channels: { bodyBreath: 0.85, headTilt: 1, ...both('mouthSmile', 0.12) },
      attack: 1.3,
      release: 2.6,
      pulse: BREATHS,
    },
    {
      id: 'settle',
      weight: 2,
      seconds: 3.7,
      channels: { bodyBreath: 0.8, fingersLeft: 1, fingersRight: 0.7, headTurn: 0.4, headTilt: 0.3 },
      attack: 0.9,
      release: 1.7,
    },
    {
      id: 'smile',
      weight: 4,
      ...BREATH,
      channels: {
        ...both('mouthSmile', 0.38),
        ...both('cheekSquint', 0.24),
        bodyBreath: 0.9,
        headTilt: 0.5,
        headTurn: 0.3,
      },
    },
    {
      id: 'press',
      weight: 1,
      ...BREATH,
      channels: {
        ...both('mouthPress', 0.45),
        mouthRollLower: 0.25,
        bodyBreath: 0.8,

        headTurn: 0.8,
        fingersLeft: 0.5,
      },
    },
    {
      id: 'wonder',
      weight: 2,
      ...BREATH,
      channels: {
        browInnerUp: 0.35,
        browOuterUpLeft: 0.3,
        browOuterUpRight: 0.2,
        bodyBreath: 0.9,
        headTilt: 0.8,
      },
    },
    {
      id: 'smirk',
      weight: 1,
      ...BREATH,
      channels: {
        mouthSmileLeft: 0.45,
        cheekSquintLeft: 0.25,
        mouthPressRight: 0.15,
        bodyBreath: 0.8,

        headTurn: 0.6,
      },
    },
    {
      id: 'sigh',
      weight: 1,
      seconds: 5,
      channels: {
        jawOpen: 0.07,
        mouthFunnel: 0.12,
        browInnerUp: 0.12,
        bodyBreath: 1,
        fingersLeft: 0.9,
        fingersRight: 0.9,
      },
      attack: 2,
      release: 1.8,
    },
  ],
}
