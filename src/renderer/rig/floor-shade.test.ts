import { Bone, Box3, Group, Mesh, PlaneGeometry, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { FloorShade } from './floor-shade'

const FLAT = new PlaneGeometry(0.4, 0.4).rotateX(-Math.PI / 2)

it('lies under her feet while she stands, and under all of her when she lies down', () => {
  const [model, shade, body, left, right] = [new Group(), new Mesh(FLAT), new Bone(), new Bone(), new Bone()]
  shade.name = 'floor_shade'
  body.position.set(0, 1, 0)
  left.position.set(0.1, -1, 0.02)
  right.position.set(-0.1, -1, -0.02)
  model.add(shade, body.add(left, right))
  model.updateMatrixWorld()
  const bounds = new Box3(new Vector3(-0.2, 0, -0.1), new Vector3(0.2, 1.6, 0.1))
  const floor = FloorShade.of({ model, bounds })!
  const edges = () => {
    model.updateMatrixWorld()
    floor.follow()
    return [0.2, -0.2].map((x) => new Vector3(x, 0, 0).applyMatrix4(shade.matrixWorld).x)
  }
  expect(edges()).toEqual([expect.closeTo(0.2), expect.closeTo(-0.2)])

  body.position.x = 0.5
  expect(edges()).toEqual([expect.closeTo(0.7), expect.closeTo(0.3)])

  // In a long step it keeps its margin about her feet.
  left.position.z = 0.3
  right.position.z = -0.3
  edges()
  const ahead = new Vector3(0, 0, 0.2).applyMatrix4(shade.matrixWorld).z
  expect(ahead).toBeGreaterThan(0.4)
  expect(ahead).toBeLessThan(0.6)

  // Her head is to her right now, her feet to her left.
  body.position.set(-0.5, 0.05, 0)
  body.rotation.z = Math.PI / 2
  const [far, near] = edges()
  expect(far).toBeGreaterThan(0.5)
  expect(near).toBeLessThan(-0.5)
})

it('reaches from her hand to her feet when she sits propped on it, though all her joints hang from one node', () => {
  const [model, shade] = [new Group(), new Mesh(FLAT)]
  shade.name = 'floor_shade'
  const [hip, hand, left, right] = [
    [0, 0.9, 0],
    [-0.3, 0.9, 0],
    [0.1, 0.05, 0],
    [-0.1, 0.05, 0],
  ].map(([x, y, z]) => {
    const bone = new Bone()
    bone.position.set(x!, y!, z!)
    model.add(bone)
    return bone
  }) as [Bone, Bone, Bone, Bone]
  model.add(shade)
  model.updateMatrixWorld()
  const bounds = new Box3(new Vector3(-0.2, 0, -0.1), new Vector3(0.2, 1.6, 0.1))
  const floor = FloorShade.of({ model, bounds })!

  hip.position.set(0, 0.1, 0)
  hand.position.set(-0.4, 0.02, 0)
  left.position.set(0.8, 0.05, 0)
  right.position.set(0.7, 0.05, 0)
  model.updateMatrixWorld()
  floor.follow()
  const { min, max } = new Box3().setFromObject(shade)
  expect(min.x).toBeLessThan(-0.4)
  expect(max.x).toBeGreaterThan(0.8)
  expect((min.x + max.x) / 2).toBeCloseTo(0.2)
})
