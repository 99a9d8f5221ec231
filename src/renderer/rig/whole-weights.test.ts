/*
 * Runs two vertices at a time through the replaced `normalizeSkinWeights`, as normalised 16-bit
 * weights in fours.
 */
import { BufferAttribute, BufferGeometry, SkinnedMesh } from 'three'
import { expect, it } from 'vitest'
import './whole-weights'

it('mends weights that are more or less than the whole, and leaves those of a sound file as they lie there', () => {
  const weightsOf = (...weights: number[]) => {
    const skinWeight = new BufferAttribute(new Uint16Array(weights), 4, true)
    const mesh = new SkinnedMesh(new BufferGeometry().setAttribute('skinWeight', skinWeight))
    mesh.normalizeSkinWeights()
    return [...skinWeight.array]
  }
  const sound = [40001, 25530, 3, 1, 65535, 0, 0, 0]
  expect(weightsOf(...sound)).toEqual(sound)
  // The second vertex sums to twice 65535, so each weight becomes a half, 32767.5, stored as
  // 32768.
  expect(weightsOf(65535, 0, 0, 0, 65535, 65535, 0, 0)).toEqual([65535, 0, 0, 0, 32768, 32768, 0, 0])
})
