import { KHRMaterialsUnlit } from '@gltf-transform/extensions'
import { smoothstep } from '../forms/curve'
import type { Look, Piece, Surface } from './model'

/** A round patch of shade on the floor. */
export interface ShadePatch {
  /** Its middle: to her left and ahead, metres. */
  readonly at: readonly [x: number, z: number]
  /** Where it has faded to nothing, sideways and lengthways, metres. */
  readonly radii: readonly [x: number, z: number]
  /** How much of the floor's light it takes in the middle, 0..1. */
  readonly dark: number
}

const RINGS = 6
const AROUND = 16
/** Above the floor, so that it isn't lost in it, and below every sole (metres). */
const HEIGHT = 0.0004

/** Only its alpha is seen: no lamp has to be reckoned with for it. */
const SHADE: Look = {
  name: 'floor_shade',
  extras: { avatarShadowless: true },
  finish(material, document) {
    const unlit = document.createExtension(KHRMaterialsUnlit).createUnlit()
    material.setAlphaMode('BLEND').setExtension('KHR_materials_unlit', unlit)
  },
}

/**
 * The soft shade where she touches the floor. It hangs from no bone: the page lays as dark and soft a shade under
 * whatever of her is low. Put it first among her pieces: what is see-through is drawn in their order. A patch that
 * reaches farther than she does herself would make the page take her for larger, and stand her elsewhere.
 */
export function contactShadow(patch: ShadePatch): Piece {
  return { name: 'floor_shade', surfaces: [disc(patch)] }
}

function disc({ at: [x, z], radii, dark }: ShadePatch): Surface {
  const positions = [x, HEIGHT, z]
  const colours = [0, 0, 0, dark]
  const triangles: number[] = []
  const vertex = (ring: number, i: number) => (ring < 0 ? 0 : 1 + ring * AROUND + (i % AROUND))
  for (let ring = 0; ring < RINGS; ring++) {
    const out = (ring + 1) / RINGS
    for (let i = 0; i < AROUND; i++) {
      const angle = (2 * Math.PI * i) / AROUND
      positions.push(x + radii[0] * out * Math.sin(angle), HEIGHT, z + radii[1] * out * Math.cos(angle))
      colours.push(0, 0, 0, dark * (1 - smoothstep(0, 1, out)))
      triangles.push(vertex(ring - 1, i), vertex(ring, i), vertex(ring, i + 1))
      if (ring > 0) triangles.push(vertex(ring - 1, i), vertex(ring, i + 1), vertex(ring - 1, i + 1))
    }
  }
  return {
    look: SHADE,
    mesh: { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) },
    normals: positions.map((_, i) => Number(i % 3 === 1)),
    colours,
  }
}
