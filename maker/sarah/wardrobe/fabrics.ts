import type { Vec3 } from '../../forms/vec3'
import type { Look, TextureFile } from '../../gltf/model'
import { linear, png } from '../../gltf/png'
import { MAP_SPAN } from '../../person/cloth-map'
import { crepe, jersey, twill, type Weave, wool } from '../../person/fabric'
import { paint } from '../colours'
import { specular } from '../looks'

/** Sizes in which the wardrobe's pictures are made, pixels a side. */
export const SIZES = [512, 1024, 2048] as const

/** Metres of cloth that one picture shows. */
const TILE = 0.25

export interface Fabric {
  /** The picture's name in `textures/`. */
  readonly file: string
  readonly weave: Weave
  readonly colour: Vec3
  readonly type: 'image/png' | 'image/ktx2'
  /** How steep its relief is, when it has one of its own. */
  readonly relief?: number
}

export const FABRICS = {
  top: { file: 'jersey', weave: jersey, colour: paint('#86bbb3'), type: 'image/ktx2' },
  pants: { file: 'denim', weave: twill, colour: paint('#8398bb'), type: 'image/ktx2' },
  coat: { file: 'wool', weave: wool, colour: paint('#d0b188'), type: 'image/ktx2', relief: 0.8 },
  dress: { file: 'crepe', weave: crepe, colour: paint('#bb5a50'), type: 'image/png' },
} as const satisfies Record<string, Fabric>

/** The files that a fabric's pictures go by, one a size. */
export const fileOf = (name: string, size: number, type: TextureFile['type']) =>
  `textures/${name}-${size}.${type === 'image/png' ? 'png' : 'ktx2'}`

/** A picture that the page loads in the size it needs. */
function streamed(name: string, type: TextureFile['type']): TextureFile {
  const variants = SIZES.map((size) => ({ size, uri: fileOf(name, size, type) }))
  return { path: fileOf(name, SIZES[0], type), type, variants }
}

/** Cloth whose colour is in its picture alone, so that another picture gives it another colour. */
export function fabricLook(name: string, fabric: Fabric): Look {
  return {
    name,
    picture: streamed(fabric.file, fabric.type),
    relief: fabric.relief ? streamed(`${fabric.file}-relief`, 'image/ktx2') : undefined,
    repeat: MAP_SPAN / TILE,
    roughness: 0.88,
    bothSides: true,
    finish: specular(0.3),
  }
}

/** Smooth stuff of one colour, which too lies in a picture of its own. */
export function plainLook(name: string, hex: string, roughness: number): Look {
  const colour = [...paint(hex).map((v) => Math.round(v * 255)), 255]
  const pixels = Uint8Array.from({ length: 64 }, (_, i) => colour[i % 4]!)
  return {
    name,
    picture: {
      path: `textures/plain-${hex.slice(1)}.png`,
      type: 'image/png',
      bytes: png({ width: 4, height: 4, pixels }, true),
    },
    roughness,
    bothSides: true,
    finish: specular(0.45),
  }
}

export const GOLD: Look = {
  name: 'Ac_Chain_M',
  colour: linear('#d9b56a'),
  roughness: 0.32,
  metalness: 0.85,
}
