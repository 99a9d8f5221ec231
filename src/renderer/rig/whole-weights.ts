import { BufferAttribute, SkinnedMesh } from 'three'

const WHOLE = 2 ** 16 - 1

const makeWhole = SkinnedMesh.prototype.normalizeSkinWeights

/**
 * The library works out anew for every vertex by how much its bones carry it, lest that be more or less than the whole.
 * Weights that are whole as they lie in the file stay as they are.
 */
SkinnedMesh.prototype.normalizeSkinWeights = function () {
  if (!areWhole(this.geometry.attributes.skinWeight)) makeWhole.call(this)
}

function areWhole(weights: SkinnedMesh['geometry']['attributes'][string]): boolean {
  if (!(weights instanceof BufferAttribute && weights.normalized && weights.itemSize === 4)) return false
  const { array } = weights
  if (!(array instanceof Uint16Array)) return false
  for (let at = 0; at < array.length; at += 4)
    if (array[at] + array[at + 1] + array[at + 2] + array[at + 3] !== WHOLE) return false
  return true
}
