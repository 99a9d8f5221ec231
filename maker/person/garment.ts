import type { Field } from '../forms/field'
import { pointAt, type Vec3 } from '../forms/vec3'
import { slideEven } from '../mesh/adaptive-net'
import { type BandOptions, band, borderLine, borders, cutMesh } from '../mesh/cut'
import { fieldNormals, joinMeshes, type Mesh, mirroredMesh, smoothNormals, vertexCount } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { type Grid, gridLines, meshField } from '../mesh/surface-nets'

/** An edge of a garment: the cloth ends where `away` rises above 0. */
export interface Edge {
  readonly away: Field
  /** What is sewn along it. */
  readonly finish?: BandOptions
  /** How far apart the points along it lie, in cells; 0.8 unless told otherwise. Wide hems need few. */
  readonly step?: number
}

export interface Garment {
  /** The cloth's outer surface, closed: a body with ease, folds and all. Metres. */
  readonly field: Field
  /** The box that holds it: its lowest and highest corner. */
  readonly box: readonly [Vec3, Vec3]
  readonly cell: number
  readonly edges: readonly Edge[]
  /** Triangles that the cloth keeps; flat stretches give up theirs first. */
  readonly triangles: number
  /** How sharply it bends at a place when she moves, 0..1: there it keeps more of them. */
  readonly bends?: Field
  /** It hangs, and is laid over her legs: wide triangles would let them through. */
  readonly hangs?: boolean
}

export interface Cloth {
  readonly mesh: Mesh
  readonly normals: Float64Array
}

/** A left piece and its mirror image. */
export function pair(left: Mesh): Cloth {
  const mesh = joinMeshes([left, mirroredMesh(left)])
  return { mesh, normals: smoothNormals(mesh) }
}

/** Cuts a garment out of its field and finishes its edges. The cloth comes first, the sewn edges second. */
export async function sew(garment: Garment): Promise<{ cloth: Cloth; edges: Cloth }> {
  const { field, box, cell, edges, hangs } = garment
  const grid = [0, 1, 2].map((k) => gridLines(box[0][k]!, box[1][k]!, cell)) as unknown as Grid
  let mesh = meshField(field, grid)
  for (const { away } of edges) mesh = cutMesh(field, mesh, away, cell)
  const loops = borders(mesh)
  const fixed = new Set(loops.flat())
  for (let round = 0; round < 3; round++) slideEven(field, mesh, fixed)

  // One line may run along several edges: down an open front, round the hem and up again.
  const cuts = edges.map(({ away }) => away)
  const bands = loops.flatMap((loop) => {
    const first = mesh.positions.subarray(loop[0]! * 3, loop[0]! * 3 + 3)
    const edge = edges.find(({ away }) => Math.abs(away(first[0]!, first[1]!, first[2]!)) < 1e-3)
    if (!edge?.finish) return []
    return [band(field, borderLine(mesh, loop, field, cuts, cell * (edge.step ?? 0.8)), edge.finish)]
  })
  const details = { values: Float32Array.from(detailsOf(garment, mesh)), size: 4 }
  const cloth = (await simplify(mesh, { triangles: garment.triangles, details, even: hangs })).mesh
  const sewn = joinMeshes(bands)
  const normals = fieldNormals(field, cloth.positions)
  return {
    cloth: { mesh: { ...cloth, positions: tucked(cloth.positions, normals, edges) }, normals },
    edges: { mesh: sewn, normals: smoothNormals(sewn) },
  }
}

/** Cloth lies deeper under what is sewn on it: its wide triangles would show through where it curves. */
function tucked(positions: Float64Array, normals: Float64Array, edges: readonly Edge[]): Float64Array {
  const place = positions.slice()
  for (let i = 0; i < place.length; i += 3) {
    const point = pointAt(positions, i / 3)
    if (edges.some(({ away, finish }) => finish && away(...point) > finish.profile[0]![0]))
      for (let k = 0; k < 3; k++) place[i + k]! -= TUCK * normals[i + k]!
  }
  return place
}

const TUCK = 0.0016 // metres

/** What must outlive the simplifying: four numbers a vertex. */
function detailsOf({ field, bends }: Garment, mesh: Mesh): number[] {
  const normals = fieldNormals(field, mesh.positions)
  return Array.from({ length: vertexCount(mesh) }, (_, v) => {
    const point = pointAt(mesh.positions, v)
    // A wave that only closely set vertices can follow.
    const wave = bends ? bends(...point) * Math.sin(point[1] / BEND_WAVE) : 0
    return [...pointAt(normals, v).map((n) => n * 0.5), wave]
  }).flat()
}

const BEND_WAVE = 0.007 // metres
