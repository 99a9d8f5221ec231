import type { ExpressionChoice } from '../../src/options/character-library'
import type { ShapeOffsets } from '../gltf/model'
import { FACE_SHAPES } from './face-shapes'
import { PROPS } from './props'

type Mixture = Readonly<Record<string, number>>

const both = (name: string, weight: number): Mixture => ({
  [`${name}Left`]: weight,
  [`${name}Right`]: weight,
})
/** Both eyes turned to her left and up. */
const glance = ({ left, up }: { readonly left: number; readonly up: number }): Mixture => ({
  eyeLookOutLeft: left,
  eyeLookInRight: left,
  ...both(up > 0 ? 'eyeLookUp' : 'eyeLookDown', Math.abs(up)),
})
const smile = (weight: number): Mixture => both('mouthSmile', weight)

/**
 * Face shapes of her own, for what she feels, as mixtures of the plain ones. The page plays feelings softly,
 * most of these between 0.15 and 0.7: they are sculpted to be read there, and go past a natural face at 1.
 * Lids, eyes and ears may add a share of their own, under the same name. A mixture may use those above it.
 */
export const FEELINGS: ReadonlyMap<string, Mixture> = new Map<string, Mixture>([
  ['Eye.happy', both('cheekSquint', 0.8)],
  // Her head grows as heavy as her lids, and the corners of her mouth sink: drowsy, she doesn't smile.
  ['Eye.low.lid', { ...both('eyeLookDown', 1.8), ...smile(-0.55), headTiltLeft: 1.3 }],
  ['Eye.angry', both('eyeSquint', 0.4)],
  ['Eye.shock', both('eyeWide', 1.1)],
  // Her head goes up with it. Pride has it beside heavy lids, and would doze off without pricked ears and a share of
  // its lids; and her eyes stay with the viewer.
  [
    'Brow.up',
    {
      ...both('browOuterUp', 2.2),
      ...both('earFlick', 1),
      ...both('eyeLookDown', 0.9),
      ...both('eyeWide', 1),
    },
  ],
  ['Brow.surprised', { browInnerUp: 0.7, ...both('browOuterUp', 1.3), ...both('eyeWide', 0.1) }],
  // With a lowered head she looks up at the viewer: begging under raised brows, daring him under level ones.
  ['Brow.sad.up', { browInnerUp: 1, ...smile(-0.2), ...both('eyeLookUp', 1.2) }],
  // Heavy lids come with it: straight up and wide awake behind them, or she would nod off.
  ['Brow.low', { ...both('browDown', 1.5), ...both('eyeLookUp', 1.1), ...smile(-0.3) }],
  // She looks for it up there, wide awake.
  [
    'Brow.frown',
    {
      ...both('browDown', 0.4),
      browInnerUp: 0.35,
      earFlickLeft: 0.5,
      headTiltRight: 0.8,
      mouthPucker: 0.4,
      ...glance({ left: 1.7, up: 2.1 }),
    },
  ],
  [
    'Brow.angry',
    {
      ...both('browDown', 1.45),
      ...both('mouthFrown', 0.45),
      ...both('noseSneer', 0.8),
      ...both('eyeWide', 0.5),
      tongueOut: -0.3,
    },
  ],
  ['Mth.Sml.Cls.1', { ...smile(1.4), ...both('cheekSquint', 0.3) }],
  // Her head goes over and she beams, wide awake: a smile alone is what she always has, and with melting eyes she dozed.
  [
    'Mth.Sml.Cls.2',
    { ...smile(1.4), jawOpen: 1.1, ...both('browOuterUp', 0.6), headTiltRight: 1.9, tailWag: 1.6 },
  ],
  ['Mth.Sml.Grn-1', { ...smile(1.1), jawOpen: 0.8, 'Eye.happy': 0.15 }],
  ['Mth.Sml.Op3', { ...smile(0.6), jawOpen: 1.45, 'Eye.happy': 0.5 }],
  ['Mth.Sml.Tng.1', { jawOpen: 0.5, tongueOut: 1.7, eyeLookInLeft: 1.5, eyeLookInRight: 1.5 }],
  [
    'Mth.BitLi-1',
    {
      // The smile that it comes beside lifts this corner already: any higher, it would leave her muzzle as a hook.
      mouthSmileLeft: -0.3,
      mouthSmileRight: -1.3,
      // No more than heavy: what the lid does here, a blink adds to, down her cheek.
      eyeBlinkLeft: 0.5,
      eyeWideRight: 1.6,
      earFlickRight: 0.7,
      ...glance({ left: 1.4, up: -0.3 }),
      // Over a lowered chin: raised, it would be pride; and under level brows, or it would be doubt.
      'Brow.low': 0.6,
      ...both('browDown', -0.84),
      headTiltLeft: 2.4,
      tailWag: 1.6,
    },
  ],
  // Her face says no word to whom she sulks at: away from the viewer, and no trace of her usual smile.
  [
    'Mth.Puc-1',
    {
      mouthPucker: 1.9,
      ...smile(-0.6),
      ...both('browDown', 0.6),
      ...both('mouthFrown', 0.25),
      headTiltLeft: 1.4,
      ...glance({ left: 1.3, up: -0.2 }),
    },
  ],
  ['Mth.Op-2', { mouthFunnel: 1, jawOpen: 0.8 }],
])

/**
 * Presses shut lids together, against water or dust: by a blink alone she would be asleep. It comes on top of one, and a
 * shape of any other name that moves her lids gives way to it.
 */
export const LIDS_TIGHT = 'lidsTight'

/**
 * What plain shapes take along where a feeling or a look plays them by themselves, softly: disgust puts out its
 * tongue; doubt lifts an ear with one brow and cocks its head; anger and sorrow go farther, and anger narrows its eyes
 * and keeps in the tongue that its sneer would bring. The mixtures above have the plain shapes without it.
 */
const COMPANIONS: ReadonlyMap<string, Mixture> = new Map<string, Mixture>([
  ['noseSneerLeft', { tongueOut: 0.75 }],
  ['noseSneerRight', { tongueOut: 0.75 }],
  ['browOuterUpLeft', { earFlickLeft: 1.4, eyeWideLeft: 0.8, headTiltRight: 1.9 }],
  ['browDownLeft', { browDownLeft: 0.7, eyeSquintLeft: 0.8, mouthPressLeft: 0.7, tongueOut: -0.3 }],
  ['browDownRight', { browDownRight: 0.7, eyeSquintRight: 0.8, mouthPressRight: 0.7, tongueOut: -0.3 }],
  ['eyeWideLeft', { eyeWideLeft: 0.7, earFlickLeft: 1.9 }],
  ['eyeWideRight', { eyeWideRight: 0.7, earFlickRight: 1.9 }],
  ['mouthFrownLeft', { mouthFrownLeft: 1.15 }],
  ['mouthFrownRight', { mouthFrownRight: 1.15 }],
])

/** Every shape her face is played by, plain ones and feelings. */
export const CHANNELS: readonly string[] = [...new Set([...FACE_SHAPES.keys(), ...FEELINGS.keys()])]

/** A face that a look may give her. */
const face = (id: string, label: string, weights: Mixture): ExpressionChoice => ({
  id,
  label,
  weights,
  region: 'mouth',
})

/**
 * Faces to choose for her in the menus, in which ears, chest and tail have their share. The page drives a shape of
 * her own only when one of them names it.
 */
export const FACES: readonly ExpressionChoice[] = [
  face('tender', 'Tender', {
    'Mth.Sml.Cls.2': 0.6,
    'Eye.happy': 0.3,
    'Brow.sad.up': 0.15,
    // They stay where they are: named here, a clip can bring them out.
    ...Object.fromEntries([LIDS_TIGHT, ...Object.values(PROPS)].map((shape) => [shape, 0])),
  }),
  face('beaming', 'Beaming', { 'Mth.Sml.Grn-1': 0.8, 'Brow.up': 0.3, tailWag: 0.7 }),
  face('laughing', 'Laughing', { 'Mth.Sml.Op3': 0.8, 'Eye.happy': 0.3 }),
  face('smug', 'Smug', {
    'Mth.Sml.Cls.1': 0.6,
    'Eye.low.lid': 0.4,
    'Brow.up': 0.3,
    bodyWeight: 0.8,
    headTiltRight: 0.7,
  }),
  // Winks with her plain lid: what a mixture shuts would be shut once more by a blink, far down her cheek.
  face('coy', 'Coy', {
    eyeBlinkLeft: 1,
    mouthSmileLeft: 1,
    earFlickRight: 0.6,
    'Mth.BitLi-1': 0.15,
  }),
  face('clown', 'Tongue out', { 'Mth.Sml.Tng.1': 0.8, 'Mth.Sml.Cls.1': 0.7 }),
  face('begging', 'Begging', { 'Mth.Puc-1': 0.8, 'Brow.sad.up': 1, browInnerUp: 0.4, headTiltLeft: 0.7 }),
  face('startled', 'Startled', {
    'Mth.Op-2': 0.6,
    'Brow.surprised': 0.8,
    'Eye.shock': 0.8,
  }),
  face('pensive', 'Pensive', { 'Brow.frown': 1, mouthPucker: 0.7 }),
  face('strict', 'Strict', { 'Brow.low': 0.9, 'Eye.low.lid': 0.3, ...both('mouthPress', 0.8) }),
  face('furious', 'Furious', { 'Brow.angry': 0.9, 'Eye.angry': 0.6, bodyBreath: 0.9 }),
]

/**
 * The plain shapes that a face shape is mixed from, with their weights. It stands among them itself: whatever moves in
 * it may have a share of its own, under its name.
 */
export function ingredients(name: string): Mixture {
  const all: Record<string, number> = { [name]: 1 }
  for (const [part, weight] of Object.entries(FEELINGS.get(name) ?? COMPANIONS.get(name) ?? {}))
    for (const [plain, share] of Object.entries(FEELINGS.has(part) ? ingredients(part) : { [part]: 1 }))
      all[plain] = (all[plain] ?? 0) + weight * share
  return all
}

/** Adds the feelings to a surface's face shapes. */
export function withFeelings(shapes: ReadonlyMap<string, ShapeOffsets>): Map<string, ShapeOffsets> {
  const all = new Map(shapes)
  for (const name of [...FEELINGS.keys(), ...COMPANIONS.keys()]) {
    const parts = Object.entries(ingredients(name)).flatMap(([part, weight]) => {
      const shape = shapes.get(part)
      return shape ? [{ shape, weight }] : []
    })
    if (!parts.length) continue
    const sum = (pick: (shape: ShapeOffsets) => ArrayLike<number> | undefined) => {
      const total = new Float64Array(parts[0].shape.positions.length)
      for (const { shape, weight } of parts) {
        const offsets = pick(shape)
        if (offsets) for (let i = 0; i < total.length; i++) total[i] += offsets[i] * weight
      }
      return total
    }
    const shaded = parts.some(({ shape }) => shape.normals)
    all.set(name, {
      positions: sum(({ positions }) => positions),
      normals: shaded ? sum(({ normals }) => normals) : undefined,
    })
  }
  return all
}
