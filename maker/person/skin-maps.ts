import { clamp, smoothstep } from '../forms/curve'
import type { Picture } from '../gltf/png'
import { paintMesh, spreadPaint } from '../mesh/bake'
import { smoothNormals } from '../mesh/mesh'
import { isUpperLip, MOUTH_ROWS } from './face-rings'
import type { HeadMesh } from './head-mesh'
import { Surroundings } from './shade'

/** How far light wanders under her skin, as bytes of the map: where it lies on bone, and where it is thin. */
const SCATTER = { skin: 28, lips: 38, nose: 36, lids: 32 } as const
/** What still keeps light from a crease, and where rays start, head millimetres. */
const CREASE = { reach: 22, lift: 0.5 } as const
const MARGIN = 8 // pixels

/** How much light gets to each place of her face, on the face's own map. */
export function creaseMap(mesh: HeadMesh, uvs: Float32Array, size: number): Picture {
  const open = new Surroundings([mesh]).openness(mesh, smoothNormals(mesh), CREASE)
  return painted(mesh, uvs, size, 255, (v) => 255 * clamp(open[v]! * 1.06))
}

/** How far light spreads under each place of her face, in red, on the face's own map. */
export function scatterMap(mesh: HeadMesh, uvs: Float32Array, size: number): Picture {
  return painted(mesh, uvs, size, SCATTER.skin, (v) => {
    const { part, row, column } = mesh.marks[v]!
    const [x, y, z] = [mesh.positions[v * 3]!, mesh.positions[v * 3 + 1]!, mesh.positions[v * 3 + 2]!]
    const lip = part === 'mouth' ? smoothstep(1.25, 0.7, MOUTH_ROWS[row]!) : part === 'pocket' ? 1 : 0
    if (lip) return SCATTER.skin + (SCATTER.lips - SCATTER.skin) * lip * (isUpperLip(column) ? 0.9 : 1)
    if (part === 'eye' || part === 'lidEdge') return SCATTER.lids
    const nose = Math.exp(-((x / 11) ** 2 + ((y + 34) / 9) ** 2)) * smoothstep(70, 88, z)
    return SCATTER.skin + (SCATTER.nose - SCATTER.skin) * nose
  })
}

/** One value a vertex as a grey picture; `plain` is what lies beyond the face. */
function painted(
  mesh: HeadMesh,
  uvs: Float32Array,
  size: number,
  plain: number,
  measure: (vertex: number) => number,
): Picture {
  const values = mesh.marks.map((_, v) => measure(v))
  const pixels = new Uint8Array(size * size * 4)
  const taken = new Uint8Array(size * size)
  paintMesh({ mesh, uvs }, size, pixels, taken, (corners, shares, out) => {
    const value = [0, 1, 2].reduce((sum, k) => sum + shares[k]! * values[corners[k]!]!, 0)
    out.fill(Math.round(clamp(value, 0, 255)), 0, 3)
    out[3] = 255
  })
  spreadPaint(size, pixels, taken, MARGIN)
  for (let at = 0; at < pixels.length; at += 4)
    if (!pixels[at + 3]) pixels.set([plain, plain, plain, 255], at)
  return { width: size, height: size, pixels }
}
