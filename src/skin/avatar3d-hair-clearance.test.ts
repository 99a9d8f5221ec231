/*
 * Builds a small skinned figure, a torso carried by the chest and hair carried by the head, and
 * checks where hair vertices end up once the clearance layer is attached. Each test moves a bone
 * and then reads the vertices through getVertexPosition, mostly by way of `drawn`, which refreshes
 * the world matrices before it updates the layer. Expected depths are the torso's surface plus
 * whatever the chest has moved.
 */
import { Bone, BufferAttribute, BufferGeometry, Group, Skeleton, SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { noRig } from '../renderer/rig/rig'
import { AvatarHairClearance } from './avatar3d-hair-clearance'

const WIDTH = 0.15
const DEPTH = 0.1
/** What the air about her skin adds to its depth. */
const SURFACE = DEPTH + 0.008

/** An elliptic torso from 0.9 to 1.5 m, and hair that hangs from a head which doesn't follow the chest. */
function longHaired(locks: readonly Vector3[], turn = 0) {
  const model = new Group()
  model.rotation.y = turn
  const bones = ['root.x', 'spine_03.x', 'neck.x', 'head.x'].map((name) =>
    Object.assign(new Bone(), { name }),
  )
  const [hips, chest, neck, head] = bones
  hips.position.y = 1
  chest.position.y = 1.2
  neck.position.y = 1.5
  head.position.y = 1.55
  // The bones are siblings, so moving the chest leaves the head and its hair in place.
  model.add(...bones)
  // Skeleton takes its inverse bind matrices from the bones' world matrices, so these must be
  // current first.
  model.updateMatrixWorld(true)
  const skeleton = new Skeleton(bones)
  const wear = (name: string, points: readonly Vector3[], bone: Bone) => {
    const mesh = Object.assign(new SkinnedMesh(shape(points, bones.indexOf(bone))), { name })
    model.add(mesh)
    mesh.updateMatrixWorld(true)
    mesh.bind(skeleton, mesh.matrixWorld)
    return mesh
  }
  const torso: Vector3[] = []
  for (let y = 0.9; y < 1.5; y += 0.01)
    for (let a = 0; a < 2 * Math.PI; a += Math.PI / 8)
      torso.push(new Vector3(WIDTH * Math.cos(a), y, DEPTH * Math.sin(a)))
  wear('Body', torso, chest)
  const hair = wear('Long Hair', locks, head)
  const layer = new AvatarHairClearance({ model, bones: { ...noRig().bones, hips, chest, neck, head } })
  /** Where the hair is drawn, in the model's space. */
  const drawn = () => {
    model.updateMatrixWorld(true)
    layer.update()
    const { count } = hair.geometry.attributes.position
    return Array.from({ length: count }, (_, i) => hair.getVertexPosition(i, new Vector3()))
  }
  return { head, chest, hair, drawn }
}

function shape(points: readonly Vector3[], bone: number): BufferGeometry {
  // Each vertex has four influences; only the first is set, here to the bone's index or to the
  // full weight of 1.
  const influence = (first: number) =>
    Float32Array.from({ length: points.length * 4 }, (_, i) => (i % 4 ? 0 : first))
  return new BufferGeometry()
    .setFromPoints([...points])
    .setAttribute('skinIndex', new BufferAttribute(influence(bone), 4))
    .setAttribute('skinWeight', new BufferAttribute(influence(1), 4))
}

const behind = new Vector3(0, 1.2, -0.12)
/**
 * Starts 1 cm inside the surface and may stay that deep, but no deeper.
 */
const nestled = new Vector3(0, 1.2, -SURFACE + 0.01)
const before = new Vector3(0, 1.2, 0.12)
/**
 * Past the torso's half width of 0.15, so nothing pushes it; the next one clears the top at 1.5.
 */
const beside = new Vector3(0.2, 1.2, -0.12)
const above = new Vector3(0, 1.52, -0.12)
const LOCKS = [behind, nestled, before, beside, above]

it.each([0, 1])('keeps each lock on its side of her torso, turned by %s', (turn) => {
  const { head, drawn } = longHaired(LOCKS, turn)
  const at = drawn()
  LOCKS.forEach((lock, i) => {
    expect(at[i].distanceTo(lock)).toBeLessThan(1e-6)
  })
  // All the way through her: what comes out in front has to go back behind.
  head.position.z = 0.25
  // The first lock is carried from -0.12 to 0.13, beyond the front surface at 0.108, yet must
  // return to -0.108.
  const back = drawn()
  expect(back[0].z).toBeCloseTo(-SURFACE, 5)
  expect(back[1].z).toBeCloseTo(-SURFACE + 0.01, 5)
  expect(back[2].z).toBeCloseTo(before.z + 0.25, 5)
  expect(back[3].z).toBeCloseTo(beside.z + 0.25, 5)
  expect(back[4].z).toBeCloseTo(above.z + 0.25, 5)
  head.position.z = -0.25
  expect(drawn()[2].z).toBeCloseTo(SURFACE, 5)
})

it('follows her chest, also between frames, and hair that is drawn with another geometry', () => {
  const { chest, hair, drawn } = longHaired([behind])
  drawn()
  chest.position.z = -0.05
  chest.updateMatrixWorld(true)
  // Read without another layer update: the chest's new matrix alone has to shift the surface to
  // -0.158.
  expect(hair.getVertexPosition(0, new Vector3()).z).toBeCloseTo(-SURFACE - 0.05, 5)
  // The new lock rests in front, so its side must be worked out afresh; 3 is the head's index.
  hair.geometry = shape([before], 3)
  chest.position.z = 0.05
  expect(drawn()[0].z).toBeCloseTo(SURFACE + 0.05, 5)
})
