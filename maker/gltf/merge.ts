/*
 * Chains the vertex data of several surfaces end to end and joins their meshes, so that one
 * primitive can draw them. The first surface decides the look and which attributes the result has.
 * Shapes are gathered by name over all surfaces and padded with zeros where one lacks them. All
 * this relies on `joinMeshes` keeping the vertices in the order of the surfaces.
 */
import { joinMeshes, vertexCount } from '../mesh/mesh'
import type { ShapeOffsets, Surface } from './model'

/**
 * Surfaces of one look as a single one: one draw call instead of many.
 * All must carry the same kinds of attributes. A face shape that only some of them have leaves the others still.
 */
export function merged(surfaces: readonly Surface[]): Surface {
  const [first] = surfaces
  if (!first) throw new Error('Nothing to merge')
  const counts = surfaces.map(({ mesh }) => vertexCount(mesh))
  const chain = (pick: (surface: Surface) => ArrayLike<number> | undefined): number[] | undefined => {
    // What the first surface lacks is left out. What it has, each other must have too, or
    // `Array.from` throws.
    if (!pick(first)) return undefined
    const all: number[] = []
    for (const surface of surfaces) for (const value of Array.from(pick(surface)!)) all.push(value)
    return all
  }
  return {
    look: first.look,
    mesh: joinMeshes(surfaces.map(({ mesh }) => mesh)),
    normals: chain(({ normals }) => normals)!,
    colours: chain(({ colours }) => colours),
    uvs: chain(({ uvs }) => uvs),
    weights: first.weights && {
      joints: Uint16Array.from(chain(({ weights }) => weights?.joints)!),
      shares: Float32Array.from(chain(({ weights }) => weights?.shares)!),
    },
    shapes: mergedShapes(surfaces, counts),
  }
}

function mergedShapes(surfaces: readonly Surface[], counts: readonly number[]) {
  const names = [...new Set(surfaces.flatMap(({ shapes }) => [...(shapes?.keys() ?? [])]))]
  if (!names.length) return undefined
  const total = counts.reduce((a, b) => a + b) * 3
  return new Map(
    names.map((name): [string, ShapeOffsets] => {
      const parts = surfaces.map(({ shapes }) => shapes?.get(name))
      const put = (pick: (shape: ShapeOffsets) => ArrayLike<number> | undefined) => {
        // Starts as zeros, which is no movement.
        const all = new Float64Array(total)
        let at = 0
        parts.forEach((shape, i) => {
          const offsets = shape && pick(shape)
          if (offsets) all.set(Array.from(offsets), at)
          // Moves on even past a surface without the shape, or later offsets would land on the
          // wrong vertices. With 4 and 3 vertices the second surface starts at 12 of 21.
          at += counts[i] * 3
        })
        return all
      }
      const shaded = parts.some((shape) => shape?.normals)
      return [
        name,
        {
          positions: put((shape) => shape.positions),
          normals: shaded ? put((shape) => shape.normals) : undefined,
        },
      ]
    }),
  )
}
