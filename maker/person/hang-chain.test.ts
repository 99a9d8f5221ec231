/*
 * Hangs a chain that sags 5 cm between its ends from a bone turned upside down, then checks that
 * it still sags towards the ground and that a link keeps its size.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { joinMeshes, vertexCount } from '../mesh/mesh'
import { hungChain } from './hang-chain'
import { chain } from './trims'

/**
 * Gives each vertex wholly to joint 0, so the single matrix in `changes` carries the entire mesh.
 */
const carried = (mesh: ReturnType<typeof chain>) => ({
  mesh,
  weights: {
    joints: new Uint16Array(vertexCount(mesh) * 4),
    shares: Float32Array.from({ length: vertexCount(mesh) * 4 }, (_, i) => (i % 4 ? 0 : 1)),
  },
})

test('a chain hangs down from its ends however she lies, and its links keep their shape', () => {
  const path = Array.from({ length: 13 }, (_, i) => {
    const t = i / 12
    return [0.12 * t, 0.93 - 0.05 * Math.sin(Math.PI * t), 0.2] as const
  })
  const links = carried(chain(path, 0.02, 0.002))
  // She is far off, so that it hangs free.
  const far = carried(joinMeshes([chain([[5, 0, 0], [5.1, 0, 0], [5.2, 0, 0]], 0.05, 0.01)])) // biome-ignore format: points
  const onSide = new Matrix4().makeRotationZ(Math.PI)
  const { positions } = hungChain(links, () => false, [far], [onSide])
  // The offsets apply at rest, so they are added before the bone's turn.
  const places = Array.from({ length: vertexCount(links.mesh) }, (_, v) =>
    new Vector3()
      .fromArray(links.mesh.positions, v * 3)
      .add(new Vector3().fromArray(positions, v * 3))
      .applyMatrix4(onSide),
  )
  // Upside down it would stand up from its ends by 5 cm.
  const ends = [places[0]!, places.at(-1)!].map(({ y }) => y)
  // Carried rigidly, the ends would lie at -0.93 and the middle at -0.88, above them.
  expect(Math.min(...places.map(({ y }) => y))).toBeLessThan(Math.min(...ends) - 0.03)
  const across = (points: (v: number) => Vector3) => points(0).distanceTo(points(5))
  const atRest = across((v) => new Vector3().fromArray(links.mesh.positions, v * 3))
  expect(across((v) => places[v]!)).toBeCloseTo(atRest, 5)
})
