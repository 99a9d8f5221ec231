import { mix, smoothstep } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'
import type { Look } from '../gltf/model'
import type { BodyField } from '../person/body-field'
import { type Cloth, sew, uneven } from '../person/garment'
import { shirt, shoes, soles, trousers } from './clothes'
import { cloth } from './looks'

/** One node of her wardrobe. All of it has one material: what a colour slot paints. */
export interface Worn {
  /** The node's name, by which outfits show it. */
  readonly node: string
  readonly look: Look
  /** Rounds by which its weights are evened out: more for what hangs loose. */
  readonly loose: number
  readonly parts: readonly WornPart[]
}

export interface WornPart {
  readonly cloth: Cloth
  /** Linear light that multiplies the material's colour: seams, fading, soles. White when left out. */
  readonly paint?: (point: Vec3, normal: Vec3) => Vec3
}

const HEM_TONE: Vec3 = [0.84, 0.86, 0.88]

/** Everything she can wear, on a body that they were cut for. */
export async function wardrobe(body: BodyField): Promise<Worn[]> {
  const legs = trousers(body)
  const [top, bottom, feet] = await Promise.all([sew(shirt(body, legs.field)), sew(legs), sew(shoes())])
  return [
    {
      node: 'Fem-A_Top_Ac_Tshtt',
      look: cloth('Top_Ac_Tshtt', '#7fb3ac'),
      loose: 6,
      parts: [{ cloth: top.cloth }, { cloth: top.edges, paint: () => HEM_TONE }],
    },
    {
      node: 'Fem-A_Bot_Ac_ChnPnts_1',
      look: cloth('Bot_Ac_ChnPnts', '#6d84a8'),
      loose: 8,
      parts: [
        { cloth: bottom.cloth, paint: denim },
        { cloth: bottom.edges, paint: () => [0.62, 0.66, 0.72] },
      ],
    },
    {
      node: 'Fem-A_Fot_Ac_Sndlhl',
      look: cloth('Fot_Ac_Sndlhl', '#f6f3ee'),
      loose: 4,
      parts: [
        { cloth: feet.cloth },
        { cloth: feet.edges, paint: () => [0.9, 0.89, 0.87] },
        { cloth: soles() },
      ],
    },
  ]
}

/** Worn pale on thighs, knees and seat, deep blue at the sides and the waist. */
function denim([x0, y, z]: Vec3, normal: Vec3): Vec3 {
  const x = Math.abs(x0)
  const bell = (v: number, reach: number) => Math.exp(-0.5 * (v / reach) ** 2)
  const front = smoothstep(0.25, 0.95, normal[2]) * bell(x - 0.088, 0.034)
  const pale =
    front * (0.5 * bell(y - 0.745, 0.105) + 0.4 * bell(y - 0.5, 0.04)) +
    0.35 * smoothstep(0.3, 0.95, -normal[2]) * bell(y - 0.88, 0.055) +
    0.08 * uneven(x * 50, y * 30, z * 50)
  const outward = normal[0] * Math.sign(x0)
  const deep = 0.5 * smoothstep(0.2, -0.9, outward) + 0.35 * smoothstep(0.93, 1.01, y)
  const light = mix(0.74, 1.35, Math.max(0, pale)) * (1 - 0.4 * deep)
  return [light * 0.95, light, light * 1.03]
}
