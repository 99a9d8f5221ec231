/*
 * Checks the clearance layer on a tiny rig by reading vertex positions instead of a picture. One
 * helper builds the rig and the layer at rest, and its `drawn` refreshes matrices, updates the
 * layer and reads the skirt back. The thigh may be swung only after that, since what sinks in is
 * judged against the pose the layer was made in.
 */
import { Bone, BufferAttribute, BufferGeometry, Group, Skeleton, SkinnedMesh, Vector3 } from 'three'
import { afterEach, expect, it, vi } from 'vitest'
import { noRig } from '../../renderer/rig/rig'
import { AvatarClearance } from './avatar3d-clearance'
import type { ClearanceCapsule, ClearanceConfig } from './clearance-config'

/** A thigh of 10 cm radius that hangs from her hip, 1 m up. */
const THIGH: ClearanceCapsule = {
  boneA: 'thigh',
  boneB: 'knee',
  a: [0, 1, 0],
  b: [0, 0.5, 0],
  radiusA: 0.1,
  radiusB: 0.1,
}

/** Her thigh comes forward by so much, radians. */
const SWING = 0.15

/** A body that stands on the floor, and a skirt that hangs from her hips and doesn't follow her thigh. */
function skirted(vertices: readonly (readonly number[])[], config: Partial<ClearanceConfig> = {}, turn = 0) {
  const model = new Group()
  model.rotation.y = turn
  const [hips, thigh, knee] = ['hips', 'thigh', 'knee'].map((name) => Object.assign(new Bone(), { name }))
  model.add(hips.add(thigh.add(knee)))
  thigh.position.y = 1
  knee.position.y = -0.5
  // The skeleton takes its inverse bind matrices from the bones' world matrices as they are now,
  // so these have to be up to date first.
  model.updateMatrixWorld(true)
  const skeleton = new Skeleton([hips, thigh, knee])
  const wear = (name: string, points: readonly (readonly number[])[]) => {
    const mesh = Object.assign(new SkinnedMesh(shape(points)), { name })
    model.add(mesh)
    mesh.updateMatrixWorld(true)
    mesh.bind(skeleton, mesh.matrixWorld)
    return mesh
  }
  wear('body', [[0, 0, 0], [0, 2, 0]]) // biome-ignore format: two ends
  const skirt = wear('skirt', vertices)
  const bones = { ...noRig().bones, hips }
  const host = { ...noRig(), model, bones, options: null }
  const layer = new AvatarClearance(host, { garments: ['skirt'], capsules: [THIGH], ...config })
  /** Where the skirt's vertices are drawn, in the model's space. */
  const drawn = () => {
    model.updateMatrixWorld(true)
    layer.update(0)
    const { count } = skirt.geometry.attributes.position
    return Array.from({ length: count }, (_, i) => skirt.getVertexPosition(i, new Vector3()))
  }
  return { thigh, skirt, drawn }
}

const shape = (points: readonly (readonly number[])[]): BufferGeometry => {
  // Of a vertex's four influences the first is bone 0, the hips, at full weight; the others weigh
  // nothing.
  const influence = (first: number) =>
    Float32Array.from({ length: points.length * 4 }, (_, i) => (i % 4 ? 0 : first))
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(Float32Array.from(points.flat()), 3))
    .setAttribute('skinIndex', new BufferAttribute(influence(0), 4))
    .setAttribute('skinWeight', new BufferAttribute(influence(1), 4))
}

afterEach(() => vi.restoreAllMocks())

it.each([0, 1])(
  'pushes a skirt out of a thigh by what it sank in since she was loaded, turned by %s',
  (turn) => {
    const lining = [0, 0.6, 0.09]
    const outside = [0, 0.6, 0.12]
    // Nearest to the capsule's upper end, which is the joint itself: 0.054 m from it before and
    // after the swing, so it sinks no deeper and stays.
    const waist = [0, 1.02, 0.05]
    const { thigh, drawn } = skirted([lining, outside, waist], {}, turn)
    const rest = drawn()
    for (const [i, point] of [lining, outside, waist].entries())
      expect(rest[i].distanceTo(new Vector3(...point))).toBeLessThan(1e-6)

    thigh.rotation.x = -SWING
    // Distance from the swung thigh's axis; overwrites the point it is given.
    const radius = (point: Vector3) => {
      const along = new Vector3(0, -Math.cos(SWING), Math.sin(SWING))
      return point
        .sub(new Vector3(0, 1, 0))
        .cross(along)
        .length()
    }
    const moved = drawn()
    expect(moved[2].distanceTo(new Vector3(...waist))).toBeLessThan(1e-6)
    // Unpushed, it would be 0.029 m from the axis. At rest it lay 1 cm within the radius of 0.1,
    // so it comes out only to 0.09; the other goes from 0.059 to the full 0.1.
    expect(radius(moved[0])).toBeCloseTo(0.09, 5)
    expect(radius(moved[1])).toBeCloseTo(0.1, 5)
  },
)

it('measures a garment that comes late', () => {
  const { thigh, skirt, drawn } = skirted([])
  drawn()
  // The new geometry carries no allowance yet, so the next update measures it, by its place at
  // rest though the thigh has swung.
  skirt.geometry = shape([[0, 0.6, 0.12]])
  thigh.rotation.x = -SWING
  expect(drawn()[0].z).toBeGreaterThan(0.15)
})

it('lays cloth on the floor, spread outward', () => {
  const { drawn } = skirted([[0.4, -0.1, 0], [0, -0.1, 0], [0.4, 0.1, 0]], { floor: true }) // biome-ignore format: a row
  const floor = 0.0024
  const [spread, under, above] = drawn()
  // It lay 0.1024 m too low and moves outward by half of that, 0.0512. Straight under the hips
  // there is no outward direction, so the next one only rises.
  expect(spread.toArray()).toEqual([expect.closeTo(0.4 + (0.1 + floor) / 2, 5), expect.closeTo(floor, 6), 0])
  expect(under.toArray()).toEqual([0, expect.closeTo(floor, 6), 0])
  expect(above.y).toBeCloseTo(0.1, 6)
})

it('lays a coat on the floor over the dress', () => {
  // No mesh is called dress: second place in the list is enough to raise the skirt.
  const { drawn } = skirted([[0, -0.1, 0]], { floor: true, garments: ['dress', 'skirt'] })
  expect(drawn()[0].y).toBeGreaterThan(0.01)
})

it('leaves out a capsule whose bone she lacks, and says so', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { thigh, drawn } = skirted([[0, 0.6, 0.12]], { capsules: [{ ...THIGH, boneB: 'kneee' }, THIGH] })
  thigh.rotation.x = -SWING
  // The capsule that is left still pushes, from z 0.12 to about 0.16.
  expect(drawn()[0].z).toBeGreaterThan(0.15)
  expect(warn.mock.calls).toEqual([['3D clearance, left out:', 'capsules[0]']])
})
