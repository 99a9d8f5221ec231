import type { Vec3 } from '../forms/vec3'
import type { Piece } from '../gltf/model'
import { loft } from '../mesh/loft'
import { smoothNormals } from '../mesh/mesh'
import { PALETTE } from './coat'
import { carried } from './skin'

/** The face channel that brings her gift out: 0 hides it in her chest, at 1 it is between her forepaws. */
export const GIFT_SHOWN = 'giftShown'

/** Metres at rest, where up and ahead of her reared body are ahead and down. */
const GIFT = { middle: [0, 0.036, 0.032], width: 0.074, height: 0.068, depth: 0.022 } as const
/** What it shrinks to while nobody sees it, and where. */
const HIDDEN = { middle: [0, 0.15, -0.01] as Vec3, size: 0.1 }

/** A plump heart that she can give away. No pose of a dog's short forelegs is read as one. */
export function gift(): Piece {
  const shown = loft(heart, { around: 26, along: 7, closed: true }).mesh
  const hidden = shown.positions.map((v, i) => {
    const axis = i % 3
    return HIDDEN.middle[axis] + HIDDEN.size * (v - GIFT.middle[axis])
  })
  return {
    name: 'gift',
    surfaces: [
      {
        look: { name: 'gift', colour: PALETTE.gift, roughness: 0.45 },
        mesh: { positions: hidden, triangles: shown.triangles },
        normals: smoothNormals(shown),
        weights: carried(hidden.length / 3, () => ({ 'spine_02.x': 1 })),
        shapes: new Map([[GIFT_SHOWN, { positions: shown.positions.map((v, i) => v - hidden[i]) }]]),
      },
    ],
  }
}

/** Round the outline and from its front to its back. */
function heart(u: number, v: number): Vec3 {
  const [round, over] = [2 * Math.PI * u, Math.PI * v]
  const across = Math.sin(round) ** 3
  const up =
    (13 * Math.cos(round) - 5 * Math.cos(2 * round) - 2 * Math.cos(3 * round) - Math.cos(4 * round)) / 15
  const wide = Math.sin(over) ** 0.8
  const [x, y, z] = GIFT.middle
  return [x + GIFT.width * across * wide, y - GIFT.depth * Math.cos(over), z + GIFT.height * up * wide]
}
