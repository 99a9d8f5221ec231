import { traitsOf } from '../../options/traits'
import { type ChannelWeights, eyesBlinkApart, type FaceChannels } from './face-channels'

export type ExpressionFamily = 'joy' | 'play' | 'sorrow' | 'startle' | 'doubt' | 'displeasure' | 'sleepy'

/** The four moods that every rig can show, each 0..1. */
export interface FaceMood {
  readonly smile: number
  readonly sad: number
  readonly surprise: number
  readonly anger: number
}

/** What a felt face asks of one frame. */
export interface FaceFrame {
  readonly channels: ChannelWeights
  readonly mood: FaceMood
  /** How strongly a felt expression is on her face, 0..1; the face of her look yields to it. */
  readonly presence: number
}

/** What is left of a face beside a stronger one, `left` from 0 to 1. */
export function fainter(face: FaceFrame, left: number): FaceFrame {
  if (left === 1) return face
  const { channels, mood, presence } = face
  const less = Object.entries(channels).map(([name, weight]) => [name, weight * left])
  const { smile, sad, surprise, anger } = mood
  return {
    channels: Object.fromEntries(less),
    mood: { smile: smile * left, sad: sad * left, surprise: surprise * left, anger: anger * left },
    presence: presence * left,
  }
}

interface PartTiming {
  /** Shows only from the first to the second time (ms after the start), as half a sine. */
  readonly pulse?: readonly [from: number, to: number]
  /** Oscillates from the first to the second time (ms after the start) with a falling amplitude. */
  readonly shake?: readonly [from: number, to: number, hertz: number]
}

/** One feature of an expression. */
export interface FacePart extends PartTiming {
  /** Ways to show it, best first; a rig uses the first whose every channel it has. */
  readonly any: readonly ChannelWeights[]
  /** Moves the mouth, which belongs to her speech while she talks. */
  readonly mouth: boolean
}

/** A timed recipe of face parts. Times in ms after the start. */
export interface ExpressionSpec {
  readonly family: ExpressionFamily
  /** Tells the decision service when to choose it. */
  readonly when: string
  /** Full strength until then. */
  readonly apex: number
  /** The fainter level afterwards, 0..1. */
  readonly sustain: number
  /** How long it leads when not renewed. */
  readonly hold: number
  /** Renewals never make it lead longer than this. */
  readonly max: number
  /** It does not start again this soon after its last start. */
  readonly rest: number
  readonly mood: Partial<FaceMood>
  readonly parts: readonly FacePart[]
}

/** A part as one rig shows it. */
export interface BoundFacePart extends PartTiming {
  readonly channels: ChannelWeights
  readonly mouth: boolean
  /** What is left of a mouth part while she speaks, 0..1. */
  readonly speechGain: number
}

/** Answers whether a rig has a face channel of this name. */
export type HasChannel = (name: string) => boolean

/**
 * Asked like a channel, but a question to the rig: can one eye close alone?
 * Its weight is always 0, so it decides an alternative and moves nothing.
 */
export const INDEPENDENT_EYES = '?independentEyes'

/** Answers for a rig with these channels. */
export const channelTest =
  (channels: FaceChannels): HasChannel =>
  (name) =>
    name === INDEPENDENT_EYES ? eyesBlinkApart(channels) : channels.has(name)

const both = (channel: string, weight = 1): ChannelWeights => ({
  [`${channel}Left`]: weight,
  [`${channel}Right`]: weight,
})

const arkitSmile = (weight = 1): ChannelWeights => ({
  ...both('mouthSmile', weight),
  ...both('cheekSquint', weight * 0.5),
})

const slots = <Name extends string>(table: Record<Name, readonly ChannelWeights[]>) => Object.freeze(table)

const MOUTH_SLOTS = slots({
  smileClosed: [
    { 'Mth.Sml.Cls.1': 1 },
    { 'Smile closed': 1 },
    { 'Mouth smile closed': 1 },
    { 'Mouth Smile': 1 },
    { portraitSmile: 1 },
    { smile: 1 },
    arkitSmile(),
  ],
  smileWide: [
    { 'Mth.Sml.Cls.2': 1 },
    { 'Smile Wide Closed': 1 },
    { 'Mouth smile big-': 1 },
    { 'Mouth Smile': 1 },
    { portraitSmile: 1 },
    { smile: 1 },
    arkitSmile(),
  ],
  grin: [
    { 'Mth.Sml.Grn-1': 1 },
    { 'Smile Parted': 1 },
    { 'Mouth smile teeth-': 1 },
    { 'Mouth Teeth': 1 },
    { portraitGrin: 1 },
    { smile: 1, jawOpen: 0.12 },
    { ...arkitSmile(), jawOpen: 0.12 },
  ],
  laugh: [
    { 'Mth.Sml.Op3': 1 },
    { 'Smile Wide Open': 1 },
    { 'Mouth smile teeth-': 1, 'Mouth open-': 0.5 },
    { 'Mouth Teeth': 1, 'Mouth Open Slack': 0.4 },
    { portraitLaugh: 1 },
    { smile: 1, jawOpen: 0.3 },
    { ...arkitSmile(), jawOpen: 0.3 },
  ],
  frown: [{ 'Mouth Sad': 1 }, { 'Mouth sad': 1 }, { sorrow: 1 }, both('mouthFrown')],
  pucker: [{ 'Mth.Puc-1': 1 }, { 'Mouth Pucker 2': 1 }, { 'Pucker-': 1 }, { mouthPucker: 1 }],
  biteLip: [
    { 'Mth.BitLi-1': 1 },
    { 'Smile Bite-Lip': 1 },
    { 'Mouth smile bite lip-': 1 },
    { mouthRollLower: 1, ...arkitSmile(0.4) },
  ],
  tongue: [{ 'Mth.Sml.Tng.1': 1 }, { tongueOut: 1, jawOpen: 0.3, ...arkitSmile(0.5) }],
  press: [both('mouthPress'), { 'Mouth Closed': 1 }, { 'Mouth closed': 1 }],
  agape: [
    { 'Mth.Op-2': 1 },
    { 'Mouth Open': 0.7 },
    { 'Mouth open-': 0.7 },
    { 'Mouth Surprised': 0.7 },
    { jawOpen: 0.45 },
  ],
})

const EYE_AND_BROW_SLOTS = slots({
  sneer: [both('noseSneer'), { Sneer: 1 }, { 'Sneer-': 1 }, { 'Mouth Sneer': 1 }],
  browSad: [
    { 'Brow.sad.up': 1 },
    { 'Brows Worried': 1, 'Brows Sad': 0.8 },
    { 'Brows Worried': 1 },
    { 'Brows Sad': 1 },
    { 'Brow sad': 1 },
    { browInnerUp: 1 },
  ],
  browUp: [{ 'Brow.surprised': 1 }, { 'Brows Up': 1 }, { browInnerUp: 0.6, ...both('browOuterUp') }],
  browLift: [{ 'Brow.up': 1 }, { 'Brows Up': 0.6 }, both('browOuterUp', 0.7)],
  browLow: [{ 'Brow.low': 1 }, { 'Brows Frown': 1 }, { 'Brows Down': 1 }, both('browDown')],
  browKnit: [
    { 'Brow.frown': 1 },
    { 'Brows Frown': 1 },
    { 'Brows Down': 0.8, 'Brows Sad': 0.2 },
    { browInnerUp: 0.3, ...both('browDown', 0.7) },
  ],
  browAngry: [{ 'Brow.angry': 1 }, { 'Brows Angry': 1 }, both('browDown')],
  browCock: [{ browOuterUpLeft: 1, browDownRight: 0.5 }],
  eyeHappy: [{ 'Eye.happy': 1 }, both('eyeSquint', 1.4), both('eyeBlink', 0.5)],
  eyeWide: [both('eyeWide'), { 'Eye.wide': 1 }, { 'Eyes Wide': 1 }, { 'Eyes wide': 1 }],
  eyeShock: [{ 'Eye.shock': 1 }, { 'Eyes Wide': 1 }, { 'Eyes wide': 1 }, both('eyeWide')],
  eyeLow: [{ 'Eye.low.lid': 1 }, { 'Eyes Part-closed': 1 }, both('eyeBlink', 0.45), { blink: 0.45 }],
  eyeAngry: [{ 'Eye.angry': 1 }, both('eyeSquint')],
  eyeNarrow: [{ 'Eye.low.lid': 0.8 }, { 'Eyes Part-closed': 0.7 }, both('eyeSquint'), both('eyeBlink', 0.35)],
  // Her cheek and her mouth go up on that side, or nobody sees it in a small picture.
  wink: [
    { eyeBlinkLeft: 1, cheekSquintLeft: 0.3, mouthSmileLeft: 0.5, browDownLeft: 0.3, [INDEPENDENT_EYES]: 0 },
    { eyeBlinkLeft: 1, [INDEPENDENT_EYES]: 0 },
  ],
})

/**
 * Named features with the ways that different rigs show them, ranked by how much each visibly moves the face.
 * The names are several rig dialects: dotted and spaced shape names, ARKit, VRM and the portrait's own channels.
 */
const SLOT = Object.freeze({ ...MOUTH_SLOTS, ...EYE_AND_BROW_SLOTS })

type Slot = keyof typeof SLOT

function part(slot: Slot, weight: number, timing: PartTiming = {}): FacePart {
  const any = SLOT[slot].map((way) => scaled(way, weight))
  return { any, mouth: Object.hasOwn(MOUTH_SLOTS, slot), ...timing }
}

function scaled(channels: ChannelWeights, weight: number): ChannelWeights {
  return Object.fromEntries(Object.entries(channels).map(([name, value]) => [name, value * weight]))
}

type Timing = Partial<Pick<ExpressionSpec, 'apex' | 'sustain' | 'hold' | 'max' | 'rest'>>

function felt(
  family: ExpressionFamily,
  when: string,
  timing: Timing,
  mood: Partial<FaceMood>,
  parts: readonly FacePart[],
): ExpressionSpec {
  const hold = timing.hold ?? 3500
  const defaults = {
    apex: 900,
    sustain: 0.55,
    hold,
    max: Math.round(hold * 1.8),
    rest: Math.round(hold * 0.5),
  }
  return Object.freeze({ family, when, ...defaults, ...timing, mood, parts })
}

/** Her felt faces by name. */
export const EXPRESSIONS = Object.freeze({
  smile: felt('joy', 'Pleased, friendly, content; mild good news or a kind remark', {}, { smile: 0.55 }, [
    part('smileClosed', 0.6),
    part('eyeHappy', 0.15),
  ]),
  beam: felt(
    'joy',
    'Delighted, thrilled, celebrating great news or a win',
    { apex: 1200, hold: 4000 },
    { smile: 0.8 },
    [part('grin', 0.6), part('eyeHappy', 0.28), part('browLift', 0.2)],
  ),
  laugh: felt(
    'joy',
    'Laughing at a joke, a punchline or something absurd',
    { apex: 1100, sustain: 0.5, hold: 2600, max: 4000 },
    { smile: 0.8 },
    [part('grin', 0.6), part('eyeHappy', 0.35), part('laugh', 0.32, { shake: [120, 1150, 4.5] })],
  ),
  affection: felt(
    'joy',
    'Tender, touched, loving, grateful from the heart',
    { sustain: 0.65, hold: 4000 },
    { smile: 0.5 },
    [part('smileWide', 0.45), part('eyeHappy', 0.28), part('browSad', 0.15)],
  ),
  proud: felt(
    'joy',
    'Proud, smug, pleased with herself, accepting praise for her skill',
    { hold: 3200 },
    { smile: 0.45 },
    [part('smileClosed', 0.45), part('eyeLow', 0.28), part('browLift', 0.35)],
  ),
  flirty: felt(
    'joy',
    'Flirting, coy, charmed by a compliment about her looks',
    { hold: 3000, rest: 7000 },
    { smile: 0.45 },
    [
      part('smileClosed', 0.4),
      part('biteLip', 0.5, { pulse: [300, 1500] }),
      part('eyeLow', 0.28),
      part('browLift', 0.2),
    ],
  ),
  playful: felt(
    'play',
    'Teasing, cheeky, mischievous, sharing an inside joke',
    // The wink and the cocked brow flash and go, so renewals never lengthen it.
    { apex: 600, sustain: 0.2, hold: 2400, max: 2400, rest: 7200 },
    { smile: 0.55 },
    [
      part('smileClosed', 0.6),
      part('wink', 1, { pulse: [250, 800] }),
      part('browCock', 0.35, { pulse: [0, 1400] }),
    ],
  ),
  silly: felt(
    'play',
    'Goofing around, being a clown, childish fun',
    { hold: 2400, rest: 7000 },
    { smile: 0.5 },
    [
      part('smileClosed', 0.5),
      part('tongue', 0.6, { pulse: [200, 1200] }),
      part('eyeHappy', 0.25),
      part('browLift', 0.3),
    ],
  ),
  pout: felt(
    'play',
    'Sulking playfully, mock-hurt, begging, blowing a kiss',
    { hold: 2600, rest: 6000 },
    {},
    [part('pucker', 0.7), part('browSad', 0.4), part('eyeLow', 0.12)],
  ),
  concern: felt(
    'sorrow',
    'Worried or sympathetic about something hard, painful or frightening',
    { sustain: 0.75, hold: 6000, max: 14000 },
    { sad: 0.8 },
    [part('browSad', 0.65), part('eyeLow', 0.1), part('frown', 0.2)],
  ),
  sad: felt(
    'sorrow',
    'Sad, grieving, heartbroken, sharing a loss',
    { sustain: 0.8, hold: 6500, max: 14000 },
    { sad: 1 },
    [part('browSad', 0.8), part('eyeLow', 0.28), part('frown', 0.4)],
  ),
  apologetic: felt(
    'sorrow',
    'Sorry, embarrassed, admitting a mistake, sheepish',
    { hold: 3200 },
    { sad: 0.4 },
    [part('browSad', 0.5), part('press', 0.4), part('eyeLow', 0.2)],
  ),
  surprise: felt(
    'startle',
    'Surprised by unexpected news, impressed, amazed',
    { apex: 600, sustain: 0.35, hold: 2200, max: 3500, rest: 6000 },
    { surprise: 0.4 },
    [part('browUp', 0.7), part('eyeWide', 0.6), part('agape', 0.22)],
  ),
  shock: felt(
    'startle',
    'Shocked, alarmed, horrified, cannot believe it',
    { apex: 700, sustain: 0.4, hold: 2600, max: 4000, rest: 6000 },
    { surprise: 0.7 },
    [part('browUp', 0.85), part('eyeShock', 0.7), part('agape', 0.38)],
  ),
  curious: felt(
    'doubt',
    'Curious, intrigued, asking or hearing an interesting question',
    { apex: 700, sustain: 0.3, hold: 2600, max: 3500, rest: 7000 },
    {},
    [
      part('browCock', 0.5, { pulse: [0, 1600] }),
      part('browLift', 0.38),
      part('eyeWide', 0.15),
      part('smileClosed', 0.15),
    ],
  ),
  thinking: felt(
    'doubt',
    'Thinking it over, unsure, searching for the answer',
    { sustain: 0.7, hold: 3000 },
    {},
    [part('browKnit', 0.55), part('eyeNarrow', 0.3), part('press', 0.35)],
  ),
  skeptical: felt(
    'doubt',
    'Doubtful, unconvinced, that sounds wrong or exaggerated',
    { apex: 800, sustain: 0.35, hold: 2600, max: 3500, rest: 7000 },
    {},
    [
      part('browCock', 0.6, { pulse: [0, 1800] }),
      part('browKnit', 0.3),
      part('eyeNarrow', 0.45),
      part('press', 0.3),
    ],
  ),
  stern: felt(
    'displeasure',
    'Serious, firm, disapproving, giving a warning',
    { sustain: 0.7, hold: 3000 },
    { sad: 0.3 },
    [part('browLow', 0.7), part('eyeNarrow', 0.35), part('frown', 0.2), part('press', 0.35)],
  ),
  angry: felt(
    'displeasure',
    "Angry or indignant, for example on the user's behalf about an injustice",
    { sustain: 0.6, hold: 3000 },
    { anger: 0.5, sad: 0.3 },
    [part('browAngry', 0.65), part('eyeAngry', 0.5), part('press', 0.3)],
  ),
  disgust: felt(
    'displeasure',
    'Grossed out, repulsed, eww',
    { apex: 700, sustain: 0.4, hold: 2400, rest: 6000 },
    { sad: 0.3 },
    [part('sneer', 0.7), part('browKnit', 0.6), part('eyeNarrow', 0.5), part('frown', 0.45)],
  ),
  sleepy: felt(
    'sleepy',
    'Tired, bored, drowsy, it is very late',
    { sustain: 0.85, hold: 4500 },
    { sad: 0.2 },
    [part('eyeLow', 0.55), part('browSad', 0.15)],
  ),
})

export type ExpressionName = keyof typeof EXPRESSIONS

export const expressionNames: readonly ExpressionName[] = Object.freeze(
  Object.keys(EXPRESSIONS) as ExpressionName[],
)

export const isExpression = (name: string): name is ExpressionName => Object.hasOwn(EXPRESSIONS, name)

const MOUTH_SPEECH_GAIN = 0.3

const own = (channels: ChannelWeights, mouth = false): FacePart => ({ any: [channels], mouth })

interface Calibration {
  readonly speechGain: number
  /** Takes the place of the expression's own sustain. */
  readonly sustain: number
  readonly parts: readonly FacePart[]
}

const calibrated = (sustain: number, ...parts: FacePart[]): Calibration => ({
  speechGain: 0.45,
  sustain,
  parts,
})

const HUGH: ReadonlyMap<string, Calibration> = new Map([
  [
    'beam',
    calibrated(
      0.85,
      own({ 'Mouth Smile': 0.95, 'Mouth Teeth': 0.45 }, true),
      part('eyeHappy', 0.35),
      part('browLift', 0.5),
    ),
  ],
  [
    'sad',
    calibrated(0.9, own({ 'Brows Sad': 1, 'Brows Down': 0.18 }), part('eyeLow', 0.35), part('frown', 0.8)),
  ],
  [
    'concern',
    calibrated(0.9, own({ 'Brows Sad': 0.9, 'Brows Down': 0.12 }), part('eyeLow', 0.18), part('frown', 0.45)),
  ],
])

const FATHER: ReadonlyMap<string, Calibration> = new Map([
  ['beam', calibrated(0.85, part('grin', 0.95), part('eyeHappy', 0.4), part('browLift', 0.5))],
  [
    'sad',
    calibrated(
      0.9,
      own({ browInnerUp: 1, ...both('browDown', 0.22) }),
      part('eyeLow', 0.35),
      part('frown', 0.8),
    ),
  ],
  [
    'concern',
    calibrated(
      0.9,
      own({ browInnerUp: 0.85, ...both('browDown', 0.15) }),
      part('eyeLow', 0.18),
      part('frown', 0.45),
    ),
  ],
])

/** Recipes for faces whose shapes move too little for the shared ones, by whose face it is. */
const CALIBRATED: ReadonlyMap<string | undefined, ReadonlyMap<string, Calibration>> = new Map([
  ['hugh', HUGH],
  ['father', FATHER],
])

const calibration = (name: string, character?: string) => CALIBRATED.get(traitsOf(character).face)?.get(name)

/** The parts of an expression that this rig can show, in their order; none for an unknown name. */
export function resolveExpression(
  name: string,
  has: HasChannel,
  { character }: { character?: string } = {},
): readonly BoundFacePart[] {
  if (!isExpression(name)) return []
  const own = calibration(name, character)
  return (own ?? EXPRESSIONS[name]).parts.flatMap(({ any, ...rest }) => {
    const channels = any.find((way) => Object.keys(way).every(has))
    return channels ? [{ ...rest, channels, speechGain: own?.speechGain ?? MOUTH_SPEECH_GAIN }] : []
  })
}

/** The level an expression settles to after its apex, 0..1. */
export function sustainOf(name: ExpressionName, character?: string): number {
  return calibration(name, character)?.sustain ?? EXPRESSIONS[name].sustain
}
