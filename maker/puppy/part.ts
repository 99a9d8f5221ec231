import { pointAt, type Vec3 } from '../forms/vec3'
import { type Loft, type LoftOptions, loft } from '../mesh/loft'
import type { Mesh } from '../mesh/mesh'

/** A small solid part of her with its paint and its own share in the face shapes. */
export interface FacePart {
  readonly mesh: Mesh
  /** Linear light, three numbers a vertex. */
  readonly colours: Float32Array
  readonly shapes: ReadonlyMap<string, Float64Array>
}

/** What a point of a part looks like, and how far each face shape moves it. */
export interface PartPoint {
  readonly colour: Vec3
  readonly shapes: ReadonlyMap<string, Vec3>
}

/** Sweeps a part and asks for the paint and movement of each of its points. */
export function sweep(
  surface: (u: number, v: number) => Vec3,
  options: LoftOptions,
  describe: (u: number, v: number, point: Vec3) => PartPoint,
): FacePart {
  return painted(loft(surface, options), describe)
}

function painted(
  { mesh, places }: Loft,
  describe: (u: number, v: number, point: Vec3) => PartPoint,
): FacePart {
  const colours = new Float32Array(mesh.positions.length)
  const shapes = new Map<string, Float64Array>()
  places.forEach(([u, v], i) => {
    const looks = describe(u, v, pointAt(mesh.positions, i))
    colours.set(looks.colour, i * 3)
    for (const [name, offset] of looks.shapes) {
      if (!shapes.has(name)) shapes.set(name, new Float64Array(mesh.positions.length))
      shapes.get(name)!.set(offset, i * 3)
    }
  })
  return { mesh, colours, shapes }
}

/** Several parts as one mesh. A part that lacks a face shape stands still in it. */
export function joined(parts: readonly FacePart[]): FacePart {
  const total = parts.reduce((sum, part) => sum + part.mesh.positions.length, 0)
  const positions = new Float64Array(total)
  const colours = new Float32Array(total)
  const triangles: number[] = []
  const names = new Set(parts.flatMap((part) => [...part.shapes.keys()]))
  const shapes = new Map([...names].map((name) => [name, new Float64Array(total)]))
  let at = 0
  for (const part of parts) {
    positions.set(part.mesh.positions, at)
    colours.set(part.colours, at)
    for (const vertex of part.mesh.triangles) triangles.push(vertex + at / 3)
    for (const [name, offsets] of part.shapes) shapes.get(name)!.set(offsets, at)
    at += part.mesh.positions.length
  }
  return { mesh: { positions, triangles: Uint32Array.from(triangles) }, colours, shapes }
}
