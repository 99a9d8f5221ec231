import { type Field, smoothMin } from '../../forms/field'
import type { Vec3 } from '../../forms/vec3'
import type { Look } from '../../gltf/model'
import type { BodyField } from '../../person/body-field'
import type { Pattern } from '../../person/cloth-map'
import { type Cloth, sew } from '../../person/garment'
import { asSkirt, asTrousers, type Carried, withBone, withSkin } from './carried'
import { fabricLook, GOLD, plainLook, shadowless } from './cloth-looks'
import { FABRICS } from './cloths'
import { coat, coatTrims, lapels } from './coat'
import { belt, dress, shorts } from './dress'
import { ankleStraps, bootChain, bootSoles, boots, pumpSoles, pumps, slimHeels } from './heels'
import { BOTTOM, COAT, DRESS, SHIRT } from './pattern'
import { scarf, scarfStripes } from './scarf'
import { frontTie, shirt } from './shirt'
import { laces, rubberSoles, sneakers } from './shoes'
import { brief, swimStraps, swimTop, ties } from './swimwear'
import { bag, earrings, rifle } from './things'
import { beltChain, trousers } from './trousers'

/** One node of her wardrobe. */
export interface Worn {
  /** The node's name, by which outfits show it. */
  readonly node: string
  readonly parts: readonly WornPart[]
  readonly pattern: Pattern
  readonly carried: Carried
  /** Nodes that are usually worn over it and shade it. */
  readonly under?: readonly string[]
  /** Kept in a buffer file of its own until she first wears it. */
  readonly deferred?: string
  /** Sewn into it, and seen only with it, but close on her where the garment hangs. */
  readonly lining?: Worn
}

export interface WornPart {
  readonly cloth: Cloth
  readonly look: Look
  /** Linear light that multiplies the look's colour: seams, fading, soles. White when left out. */
  readonly paint?: (point: Vec3, normal: Vec3) => Vec3
  /** For what is too stiff to move as the rest of the garment does. */
  readonly carried?: Carried
}

/** Every garment by its node's name. Each slot that a colour may be chosen for is one look. */
export const GARMENTS: Readonly<Record<string, (body: BodyField) => Promise<Omit<Worn, 'node'>>>> = {
  'Fem-A_Top_Ac_Tshtt': async (body) => {
    const look = {
      ...fabricLook('Top_Ac_Tshtt', FABRICS.top),
      // Under the coat its sleeves and back are left out.
      extras: { avatarBodyMasks: true },
    }
    const cut = shirt(body, trousers(body).field)
    const { cloth, edges } = await sew(cut)
    return {
      parts: [
        { cloth, look },
        { cloth: edges, look, paint: () => HEM_TONE },
        { cloth: frontTie(cut.field), look, paint: () => HEM_TONE },
      ],
      pattern: SHIRT,
      carried: withSkin(1),
    }
  },

  'Fem-A_Bot_Ac_ChnPnts_1': async (body) => {
    // What is in her boots is left out.
    const look = { ...fabricLook('Bot_Ac_ChnPnts', FABRICS.pants), extras: { avatarBodyMasks: true } }
    const { cloth, edges } = await sew(trousers(body))
    return {
      parts: [
        { cloth, look },
        { cloth: edges, look, paint: () => [0.62, 0.64, 0.68] },
      ],
      pattern: BOTTOM,
      carried: asTrousers(5),
      under: ['Fem-A_Top_Ac_Tshtt'],
    }
  },

  'Fem-A_Bot_Ac_ChnPnts_2': async (body) => ({
    parts: [
      {
        cloth: beltChain(trousers(body).field),
        // Its links are too small for a relief, which would only make her first picture's files larger.
        look: { ...fabricLook('Bot_Ac_ChnPnts', FABRICS.pants), relief: undefined },
        paint: DYED,
      },
    ],
    pattern: BOTTOM,
    carried: asTrousers(5),
  }),

  'Fem-A_Whl_Ac_VDress': async (body) => {
    const look = { ...fabricLook('Whl_Ac_VDress', FABRICS.dress), extras: { avatarBodyMasks: true } }
    const cut = dress(body)
    const { cloth, edges } = await sew(cut)
    const { strap, buckle } = belt(cut.field)
    const under = await sew(shorts(body))
    // Folded at her hips, the shorts turn inside out there, and came through the skirt as a dark slit.
    const inner = shadowless({ ...fabricLook('Whl_Ac_VDress', FABRICS.dress), bothSides: false })
    return {
      parts: [
        { cloth, look },
        { cloth: edges, look, paint: () => HEM_TONE },
        { cloth: strap, look: LEATHER, paint: () => [0.22, 0.13, 0.1] },
        { cloth: buckle, look: LEATHER },
      ],
      pattern: DRESS,
      carried: asSkirt(1),
      deferred: 'dress.bin',
      lining: {
        node: 'Fem-A_Whl_Ac_VDress_Shorts',
        parts: [under.cloth, under.edges].map((cloth) => ({ cloth, look: inner, paint: () => LINING_TONE })),
        pattern: DRESS,
        carried: withSkin(1),
        deferred: 'dress.bin',
      },
    }
  },

  'Fem-A_Top_Ac_ChnCt': async (body) => {
    const look = fabricLook('Top_Ac_ChnCt', FABRICS.coat)
    const cut = coat(body)
    const sewn = [await sew(cut), ...(await Promise.all(lapels(body).map(sew)))]
    const { buttons, chain } = coatTrims(cut.field)
    return {
      parts: [
        ...sewn.flatMap(({ cloth, edges }) => [
          { cloth, look },
          { cloth: edges, look },
        ]),
        { cloth: buttons, look, paint: () => [0.2, 0.17, 0.15] },
        { cloth: chain, look, paint: DYED },
      ],
      pattern: COAT,
      carried: asSkirt(2),
      deferred: 'coat.bin',
    }
  },

  'Fem-A_Bot_Ac_BknBrzl_1': async (body) => {
    const { cloth, edges } = await sew(brief(body))
    return {
      parts: [
        { cloth, look: SWIMWEAR },
        { cloth: edges, look: SWIMWEAR, paint: () => HEM_TONE },
      ],
      pattern: BOTTOM,
      // Evened out or held by her pelvis, it left her skin where she folds, and its edges tore.
      carried: withSkin(1),
      deferred: 'swimwear.bin',
    }
  },

  // What makes a bikini of the bottoms that are worn under the dress too.
  'Fem-A_Bot_Ac_BknBrzl_2': async (body) => {
    const { cloth, edges } = await sew(swimTop(body))
    return {
      parts: [
        { cloth: ties(brief(body).field), look: SWIMWEAR },
        { cloth, look: SWIMWEAR },
        { cloth: edges, look: SWIMWEAR, paint: () => HEM_TONE },
        { cloth: swimStraps(body), look: SWIMWEAR },
      ],
      pattern: BOTTOM,
      carried: withSkin(2),
      deferred: 'swimwear.bin',
    }
  },

  'Fem-A_Fot_Ac_Sndlhl': async (body) => {
    const look = shadowless(plainLook('Fot_Ac_Sndlhl', '#f3f0ea', 0.62))
    const { cloth, edges } = await sew(sneakers(body))
    return {
      parts: [
        { cloth, look, paint: () => [0.93, 0.93, 0.94] },
        { cloth: edges, look },
        { cloth: laces(body), look },
        { cloth: rubberSoles(), look, paint: outsole },
      ],
      pattern: BOTTOM,
      carried: withSkin(2),
    }
  },

  'Fem-A_Fot_Ac_Strphl': async (body) => {
    const look = shadowless(plainLook('Fot_Ac_Strphl', '#8a4038', 0.42))
    const { cloth, edges } = await sew(pumps(body))
    return {
      parts: [
        { cloth, look },
        { cloth: edges, look },
        { cloth: ankleStraps(body), look },
        { cloth: slimHeels(), look },
        { cloth: pumpSoles(), look, paint: insole },
      ],
      pattern: BOTTOM,
      carried: withSkin(2),
      deferred: 'dress.bin',
    }
  },

  'Fem-A_Fot_Ac_Chnhl': async (body) => {
    const look = shadowless(plainLook('Fot_Ac_Chnhl', '#4b3a32', 0.5))
    const cut = boots(body, trousers(body).field)
    const { cloth, edges } = await sew(cut)
    return {
      parts: [
        { cloth, look },
        { cloth: edges, look },
        { cloth: bootSoles(), look, paint: () => [0.3, 0.3, 0.32] },
        {
          cloth: bootChain(cut.field),
          look,
          paint: DYED,
          carried: withBone('c_leg_twist.l', 'c_leg_twist.r'),
        },
      ],
      pattern: BOTTOM,
      carried: withSkin(2),
      deferred: 'coat.bin',
    }
  },

  Ac_Jewels: async () => ({
    parts: [{ cloth: earrings(), look: GOLD }],
    pattern: SHIRT,
    carried: withBone('strand_jewel.l', 'strand_jewel.r'),
  }),

  Ac_Scarf: async (body) => {
    const [top, outer] = [shirt(body, trousers(body).field).field, coat(body).field]
    const over: Field = (x, y, z) => smoothMin(top(x, y, z), outer(x, y, z), 0.02)
    return {
      parts: [{ cloth: scarf(over), look: plainLook('Ac_Scarf_M', '#f3ead9', 0.95), paint: scarfStripes }],
      pattern: SHIRT,
      carried: withSkin(3),
      deferred: 'scarf.bin',
    }
  },

  Ac_Rifle: async () => ({
    parts: [{ cloth: rifle(), look: plainLook('Ac_Rifle_M', '#3b3f42', 0.5) }],
    pattern: SHIRT,
    carried: withBone('hand.r'),
    deferred: 'rifle.bin',
  }),

  Ac_Dodid_Bag: async () => ({
    parts: [{ cloth: bag(), look: plainLook('Ac_Dodid_Bag', '#7a4a33', 0.55) }],
    pattern: SHIRT,
    carried: withSkin(3),
    deferred: 'bag.bin',
  }),
}

/** In the shade of the skirt, but no darker: in its creases a little of them may show. */
const LINING_TONE: Vec3 = [0.62, 0.56, 0.57]
/** A pump's sole is dark but for its upper side. */
const insole = (_point: Vec3, [, up]: Vec3): Vec3 => (up > 0.5 ? [0.85, 0.8, 0.74] : [0.3, 0.24, 0.22])
/** A canvas shoe walks on gum: white all over, its soles were blank plates. */
const outsole = (_point: Vec3, [, up]: Vec3): Vec3 => (up < -0.5 ? [0.72, 0.55, 0.37] : [1, 1, 1])
/** Chains are of the colour that they hang on: in gold they were the first thing seen of her, at a funeral as well. */
const DYED = (): Vec3 => [0.78, 0.78, 0.8]
const HEM_TONE: Vec3 = [0.97, 0.97, 0.98]
const LEATHER = shadowless({
  ...plainLook('Whl_Ac_Belt', '#d8b476', 0.45),
  extras: { avatarBodyMasks: true },
})
/** So dark that it passes for shadow where a skirt of any colour rides up. */
const SWIMWEAR = {
  ...plainLook('Bot_Ac_BknBrzl', '#35242a', 0.62),
  // Under the dress only what a bent skirt might show is drawn.
  extras: { avatarBodyMasks: true },
}

/** Everything she can wear or hold, cut for this body. */
export const wardrobe = (body: BodyField): Promise<Worn[]> =>
  Promise.all(Object.entries(GARMENTS).map(async ([node, make]) => ({ node, ...(await make(body)) })))
