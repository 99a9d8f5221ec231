const both = (name: string, weight: number) => ({ [`${name}Left`]: weight, [`${name}Right`]: weight })

/** One breath in and out, in which the face does something too. */
const BREATH = { seconds: 4.4, attack: 1.7, release: 2.3 } // seconds

/** Breath after breath: a beat starts breathed in, so the first one, still fading in, is shallow. */
const BREATHS = { hz: 0.235, depth: 0.94, channels: ['bodyBreath'] }

/**
 * What she does when nobody asks: seconds between two of them, and each one's length and peak weights. She breathes
 * through them all and rests for a moment between: most of her time is spent like this. Her face moves in few.
 */
export const IDLE_FACE = {
  every: [1, 1.8],
  gestures: [
    {
      id: 'breathe',
      weight: 5,
      seconds: 9.6,
      channels: { bodyBreath: 0.9 },
      attack: 1.6,
      release: 1.6,
      pulse: BREATHS,
    },
    {
      id: 'lean',
      weight: 6,
      seconds: 10,
      channels: { bodyBreath: 0.85, bodyWeight: 1 },
      attack: 2.4,
      release: 2.4,
      pulse: BREATHS,
    },
    {
      id: 'smile',
      weight: 4,
      ...BREATH,
      channels: { ...both('mouthSmile', 0.38), ...both('cheekSquint', 0.24), bodyBreath: 0.9 },
    },
    {
      id: 'press',
      weight: 1,
      ...BREATH,
      channels: { ...both('mouthPress', 0.45), mouthRollLower: 0.25, bodyBreath: 0.8, bodyWeight: 0.5 },
    },
    {
      id: 'wonder',
      weight: 2,
      ...BREATH,
      channels: { browInnerUp: 0.35, browOuterUpLeft: 0.3, browOuterUpRight: 0.2, bodyBreath: 0.9 },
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
        bodyWeight: 0.7,
      },
    },
    {
      id: 'sigh',
      weight: 1,
      seconds: 5,
      channels: { jawOpen: 0.07, mouthFunnel: 0.12, browInnerUp: 0.12, bodyBreath: 1 },
      attack: 2,
      release: 1.8,
    },
  ],
}
