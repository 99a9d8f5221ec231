import type { BufferGeometry, Mesh } from 'three'
import { numbersOf } from '../../skin/attribute-numbers'

/** A vertex this many times farther out than most of its mesh is a broken number. */
const FAR = 1000
/** A mesh may be mostly one point. Its own units, metres as a rule. */
const LEAST = 1e-3
const SAMPLES = 500

type Attribute = BufferGeometry['attributes'][string]

/**
 * Moves vertices that are nowhere, or far outside of the mesh, onto a neighbour: a single one would leave
 * nothing to frame her by.
 */
export function mendMesh({ geometry, userData }: Mesh): void {
  const { position } = geometry.attributes
  if (!position?.count) return
  const reaches = reachesOf(position)
  const limit = FAR ** 2 * Math.max(LEAST ** 2, usualReach(reaches))
  const broken = new Set<number>()
  // One that is no number isn't within any limit.
  for (let vertex = 0; vertex < reaches.length; vertex++) if (!(reaches[vertex] <= limit)) broken.add(vertex)
  if (broken.size === 0) return
  console.warn(`3D model: ${broken.size} broken vertices in ${userData.sourceName}`)
  const neighbours = neighboursOf(geometry, broken)
  for (const vertex of broken) {
    const from = neighbours.get(vertex)
    // Without one, all that it is part of is broken, and shrinks to a point.
    for (const attribute of Object.values(geometry.attributes)) copyVertex(attribute, from, vertex)
  }
  // Read from the file, where the broken ones counted.
  geometry.boundingBox = null
  geometry.boundingSphere = null
}

/** How far out half of the vertices are at most, squared. */
function usualReach(reaches: Float64Array): number {
  const step = Math.max(1, Math.floor(reaches.length / SAMPLES))
  const some: number[] = []
  for (let vertex = 0; vertex < reaches.length; vertex += step)
    if (Number.isFinite(reaches[vertex])) some.push(reaches[vertex])
  return Float64Array.from(some).sort()[Math.floor(some.length / 2)] ?? 0
}

/** How far out each vertex is, squared. Every one of her is asked before her first picture. */
function reachesOf(position: Attribute): Float64Array {
  const { values, start, stride, scale } = numbersOf(position)
  const reaches = new Float64Array(position.count)
  for (let vertex = 0, at = start; vertex < reaches.length; vertex++, at += stride) {
    const x = values[at]
    const y = values[at + 1]
    const z = values[at + 2]
    reaches[vertex] = scale * scale * (x * x + y * y + z * z)
  }
  return reaches
}

/** For each broken vertex a sound one of a triangle that it belongs to. */
function neighboursOf(
  { index, attributes }: BufferGeometry,
  broken: ReadonlySet<number>,
): Map<number, number> {
  const found = new Map<number, number>()
  const corners = index?.count ?? attributes.position.count
  const corner = (at: number) => index?.getX(at) ?? at
  for (let at = 0; at + 2 < corners; at += 3) {
    const triangle = [corner(at), corner(at + 1), corner(at + 2)]
    const sound = triangle.find((vertex) => !broken.has(vertex))
    if (sound === undefined) continue
    for (const vertex of triangle) if (broken.has(vertex)) found.set(vertex, sound)
  }
  return found
}

function copyVertex(attribute: Attribute, from: number | undefined, to: number): void {
  for (let part = 0; part < attribute.itemSize; part++) {
    attribute.setComponent(to, part, from === undefined ? 0 : attribute.getComponent(from, part))
  }
}
