import { type BufferGeometry, type Mesh, Vector3 } from 'three'
import { withSkinningBatch } from '../../skin/skinning-batch'
import { readSkin, type SweepCache, sweepVertices } from '../../skin/sweep-vertices'

const point = new Vector3()
/**
 * What sweeps have read of each geometry: as she loads, every mesh is swept half a dozen times. By geometry, so that
 * it goes with clothes that are put away.
 */
const caches = new WeakMap<BufferGeometry, SweepCache>()

/**
 * Visits every vertex of a mesh where it is drawn, in world metres. The vector is the same one each time.
 * World matrices are the caller's to refresh.
 * @param wanted Leaves out the others before they are worked out, which is what takes the time.
 */
export function forEachVertex(
  mesh: Mesh,
  visit: (at: Vector3, index: number) => void,
  wanted: (index: number) => boolean = every,
): void {
  const { matrixWorld, geometry } = mesh
  const count = geometry.getAttribute('position')?.count ?? 0
  const places = room.length < count * 3 ? new Float32Array(count * 3) : room
  // A visit may go over another mesh.
  room = NO_ROOM
  const cache = cacheOf(geometry)
  const isSwept = sweepVertices(mesh, matrixWorld, places, cache, wanted)
  if (isSwept) {
    for (let index = 0; index < count; index++)
      if (wanted(index)) visit(point.fromArray(places, index * 3), index)
  }
  room = places
  if (isSwept) return
  withSkinningBatch(mesh, () => {
    for (let index = 0; index < count; index++)
      if (wanted(index)) visit(mesh.getVertexPosition(index, point).applyMatrix4(matrixWorld), index)
  })
}

/** Does something while a mesh has none of its shapes: a breath, or her weight on one hip, is no part of her size. */
export function withoutShapes(mesh: Mesh, act: () => void): void {
  const shown = mesh.morphTargetInfluences
  mesh.morphTargetInfluences = shown?.map(() => 0)
  try {
    act()
  } finally {
    mesh.morphTargetInfluences = shown
  }
}

const every = () => true

const NO_ROOM = new Float32Array()
/** Where sweeps put their places: as large as the largest mesh, and made anew for each it would be megabytes. */
let room = NO_ROOM

/** The places in the skeleton of the bones that carry each vertex, and how much of it, 0 to 1: four a vertex each. */
export function skinNumbers(geometry: BufferGeometry): Required<Pick<SweepCache, 'indices' | 'weights'>> {
  const cache = cacheOf(geometry)
  readSkin(geometry, cache)
  return cache as ReturnType<typeof skinNumbers>
}

function cacheOf(geometry: BufferGeometry): SweepCache {
  const cache = caches.get(geometry) ?? {}
  caches.set(geometry, cache)
  return cache
}
