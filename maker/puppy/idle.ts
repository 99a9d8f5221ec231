const both = (name: string, weight: number) => ({ [`${name}Left`]: weight, [`${name}Right`]: weight })

/**
 * What she does when nobody asks: the seconds between two of them, and each one's length and peak weights.
 * Her ears, her breath and her tail go along, since most of her time is spent like this. Each begins and ends with her
 * breath let out, and a break is as short as the rest between two breaths, so that she never stands like a statue. Her
 * head goes over to one side in every other, and to the other side in the rest.
 */
export const IDLE_FACE = {
  every: [1, 1],
  gestures: [
    {
      id: 'pant',
      weight: 2,
      seconds: 7,
      channels: {
        jawOpen: 0.3,
        tongueOut: 0.6,
        ...both('mouthSmile', 0.2),
        bodyBreath: 0.8,
        bodyWeight: 0.6,
        headTiltLeft: 0.7,
        tailWag: 0.8,
      },
      attack: 0.6,
      release: 0.8,
      pulse: { hz: 2.8, depth: 0.8, channels: ['jawOpen', 'bodyBreath', 'tailWag'] },
    },
    {
      id: 'lick',
      weight: 2,
      seconds: 3.2,
      // Twice round her lips, a breath with each.
      channels: { tongueOut: 1, jawOpen: 0.16, bodyBreath: 0.9, bodyWeight: 0.9, headTiltRight: 0.8 },
      attack: 0.9,
      release: 1,
      pulse: { hz: 0.95, depth: 1, channels: ['tongueOut', 'jawOpen', 'bodyBreath'] },
    },
    {
      id: 'yawn',
      weight: 1,
      seconds: 3.4,
      channels: {
        jawOpen: 1,
        ...both('eyeBlink', 1),
        browInnerUp: 0.3,
        bodyBreath: 1,
        bodyWeight: 0.7,
        headTiltLeft: 0.8,
      },
      attack: 1.1,
      release: 0.9,
    },
    {
      id: 'grin',
      weight: 4,
      seconds: 10,
      channels: {
        ...both('mouthSmile', 0.8),
        ...both('cheekSquint', 0.4),
        jawOpen: 0.1,
        bodyBreath: 1,
        tailWag: 0.8,
        bodyWeight: 0.8,
        headTiltRight: 1,
      },
      attack: 0.8,
      release: 1,
      pulse: { hz: 0.55, depth: 1, channels: ['bodyBreath', 'tailWag'] },
    },
    {
      id: 'blep',
      weight: 1,
      seconds: 8,
      channels: {
        tongueOut: 0.75,
        jawOpen: 0.05,
        ...both('mouthSmile', 0.1),
        bodyBreath: 1,
        bodyWeight: 1,
        headTiltLeft: 1,
        tailWag: 0.7,
      },
      attack: 1,
      release: 1,
      pulse: { hz: 0.55, depth: 1, channels: ['bodyBreath', 'tailWag'] },
    },
    {
      // A sound, or a fly: short, or her ear would tremble instead of flicking.
      id: 'sniff',
      weight: 2,
      seconds: 1.8,
      channels: { mouthPucker: 0.35, earFlickRight: 1, bodyBreath: 0.9, headTiltRight: 0.4 },
      attack: 0.6,
      release: 0.8,
      pulse: { hz: 2.2, depth: 1, channels: ['mouthPucker', 'earFlickRight'] },
    },
  ],
}
