import type { Vec3 } from '../../forms/vec3'
import { srgb } from '../../gltf/png'
import { crepe, jersey, twill, type Weave, wool } from '../../person/fabric'

/*
 * What her clothes are made of. Its pictures take the longest to make, so this asks for nothing that changes often.
 */

/** Sizes in which the wardrobe's pictures are made, pixels a side. */
export const SIZES = [512, 1024, 2048] as const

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
  top: { file: 'jersey', weave: jersey, colour: srgb('#76a9a1'), type: 'image/ktx2' },
  pants: { file: 'denim', weave: twill, colour: srgb('#7388ae'), type: 'image/ktx2' },
  coat: { file: 'wool', weave: wool, colour: srgb('#c0a078'), type: 'image/ktx2', relief: 0.8 },
  dress: { file: 'crepe', weave: crepe, colour: srgb('#a94c43'), type: 'image/png' },
} as const satisfies Record<string, Fabric>

/** The files that a fabric's pictures go by, one a size. */
export const fileOf = (name: string, size: number, type: Fabric['type']) =>
  `textures/${name}-${size}.${type === 'image/png' ? 'png' : 'ktx2'}`
