import { BufferAttribute, type BufferGeometry, type Mesh } from 'three'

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
  const reach = reachOf(position)
  const limit = FAR ** 2 * Math.max(LEAST ** 2, usualReach(position.count, reach))
  const isSound = (vertex: number) => reach(vertex) <= limit
  const broken = new Set<number>()
  for (let vertex = 0; vertex < position.count; vertex++) if (!isSound(vertex)) broken.add(vertex)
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
function usualReach(count: number, reach: (vertex: number) => number): number {
  const step = Math.max(1, Math.floor(count / SAMPLES))
  const reaches: number[] = []
  for (let vertex = 0; vertex < count; vertex += step) {
    const distance = reach(vertex)
    if (Number.isFinite(distance)) reaches.push(distance)
  }
  return Float64Array.from(reaches).sort()[Math.floor(reaches.length / 2)] ?? 0
}

/**
 * How far out each vertex is, squared. Every one of her is asked before her first picture: by their array where they
 * lie there as they are.
 */
function reachOf(position: Attribute): (vertex: number) => number {
  const { array, itemSize, normalized } = position
  if (position instanceof BufferAttribute && !normalized)
    return (vertex) => {
      const at = vertex * itemSize
      return array[at] ** 2 + array[at + 1] ** 2 + array[at + 2] ** 2
    }
  return (vertex) => position.getX(vertex) ** 2 + position.getY(vertex) ** 2 + position.getZ(vertex) ** 2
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
