/*
 * Tests the floor shade by asking how dark the floor is at chosen places under figures made of
 * bare joints. The figure is built standing, because the shade takes from that stance how far it
 * spreads and how low each joint rests. After that, joints are moved and the shade is made to
 * follow before its nearest point is read. The bounds are loose shares of the patch's darkness, as
 * smoothing lowers the peaks.
 */
import {
  Bone,
  Box3,
  BufferAttribute,
  Group,
  Mesh,
  PlaneGeometry,
  Skeleton,
  SkinnedMesh,
  SphereGeometry,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { FloorShade } from './floor-shade'

const DARK = 0.5
/**
 * At this height a joint rests on the floor up to 0.057 * 1.6 = 0.09 m and throws no shade from
 * 0.16 m up, as long as another joint is down.
 */
const HEIGHT = 1.6

/** A ball that hangs from a joint in its middle. */
function ball(joint: Bone, radius: number): SkinnedMesh {
  const geometry = new SphereGeometry(radius).translate(...joint.position.toArray())
  const { count } = geometry.getAttribute('position')
  const whole = Array.from({ length: count }, () => [1, 0, 0, 0]).flat()
  geometry.setAttribute('skinIndex', new BufferAttribute(new Uint16Array(count * 4), 4))
  geometry.setAttribute('skinWeight', new BufferAttribute(new Float32Array(whole), 4))
  const mesh = new SkinnedMesh(geometry)
  // Given no inverses, the skeleton takes them from the joint's world matrix, so the joint has to
  // be in its place before.
  mesh.bind(new Skeleton([joint]))
  return mesh
}

/** A figure whose joints all hang from one node, with shade round its feet, and balls of such radii round some joints. */
function figure(
  joints: Record<string, readonly [x: number, y: number, z: number]>,
  balls: Record<string, number> = {},
) {
  const model = new Group()
  const patch = new PlaneGeometry(0.5, 0.4).rotateX(-Math.PI / 2)
  // Four corners with four numbers each, of which only the fourth, the alpha, is read as darkness.
  patch.setAttribute('color', new BufferAttribute(new Float32Array(16).fill(DARK), 4))
  const shade = new Mesh(patch)
  shade.name = 'floor_shade'
  model.add(shade)
  const bones = new Map<string, Bone>()
  const move = (to: typeof joints) => {
    for (const [name, at] of Object.entries(to)) bones.get(name)!.position.set(...at)
    // The shade reads the joints' world matrices without refreshing them.
    model.updateMatrixWorld()
  }
  for (const name in joints) {
    const bone = new Bone()
    bones.set(name, bone)
    model.add(bone)
  }
  move(joints)
  for (const [name, radius] of Object.entries(balls)) model.add(ball(bones.get(name)!, radius))
  const floor = FloorShade.of({ model, bounds: new Box3(new Vector3(), new Vector3(0, HEIGHT, 0)) })!
  const point = new Vector3()
  /** How dark the floor is about a place, 0 to 1. */
  const darkAt = (x: number, z: number, cloth: readonly Vector3[] = []) => {
    floor.follow({ forEachFold: (visit) => cloth.forEach(visit) })
    const { position, color } = shade.geometry.attributes
    // A place with no point of the shade within 5 cm counts as bare floor.
    let [dark, nearest] = [0, 0.05]
    for (let i = 0; shade.visible && i < position!.count; i++) {
      point.fromBufferAttribute(position as BufferAttribute, i).applyMatrix4(shade.matrixWorld)
      const off = Math.hypot(point.x - x, point.z - z)
      if (off < nearest) [dark, nearest] = [color!.getW(i), off]
    }
    return dark
  }
  return { move, darkAt }
}

it('lies under whatever is on the floor: her feet, a hand that props her, all of her when she lies askew', () => {
  const { move, darkAt } = figure({
    head: [0, 1.5, 0],
    hips: [0, 0.9, 0],
    hand: [-0.3, 0.8, 0],
    left: [0.1, 0.05, 0],
    right: [-0.1, 0.05, 0],
  })
  expect(darkAt(0.1, 0)).toBeGreaterThan(0.7 * DARK)
  // Alphas are rounded to bytes: 127.5 may become 128, which reads back as 0.502.
  expect(darkAt(0.1, 0)).toBeLessThanOrEqual(DARK + 0.01)
  // The patch ends at 0.25, which is 0.15 beyond the foot at 0.1, so 0.28 is out of reach.
  expect(darkAt(0.28, 0)).toBeLessThan(0.05)

  move({ hips: [0, 0.1, 0], hand: [-0.5, 0.02, 0], left: [0.8, 0.05, 0], right: [0.7, 0.05, 0] })
  for (const x of [-0.5, 0, 0.75]) expect(darkAt(x, 0)).toBeGreaterThan(0.7 * DARK)
  expect(darkAt(0.35, 0)).toBeLessThan(0.05)

  move({ head: [0.6, 0.1, 0.6], hips: [0, 0.1, 0], left: [-0.6, 0.05, -0.6], right: [-0.5, 0.05, -0.6] })
  for (const at of [0.6, 0, -0.6]) expect(darkAt(at, at)).toBeGreaterThan(0.6 * DARK)
  // One rectangle spans all of her, and its two empty corners have to stay clear.
  for (const at of [0.6, -0.6]) expect(darkAt(at, -at)).toBe(0)
})

it('lies under a head that rests on the floor, however far its joint is inside', () => {
  const feet = { left: [0.1, 0.05, 0], right: [-0.1, 0.05, 0] } as const
  const { move, darkAt } = figure({ ...feet, head: [0, 1.2, 0] }, { head: 0.3 })
  expect(darkAt(0.28, 0)).toBeLessThan(0.05)

  // The ball counts for about 0.3 - 0.09 = 0.21 m more than a plain joint, so a joint at 0.3 m
  // rests like one at 0.09 m. Without it, 0.3 / 1.6 = 0.19 would be too high for any shade.
  move({ head: [0.8, 0.3, 0] })
  expect(darkAt(0.8, 0)).toBeGreaterThan(0.7 * DARK)
  move({ head: [0.8, 0.7, 0] })
  expect(darkAt(0.8, 0)).toBe(0)
})

it('grows paler and wider as she leaves the floor, and stays', () => {
  const { move, darkAt } = figure({ head: [0, 1.5, 0], left: [0.1, 0.05, 0], right: [-0.1, 0.05, 0] })
  const [floor, low, high] = [0, 0.15, 0.45].map((up) => {
    // With no joint left on the floor, the limits rise along. At 0.45 m the shade is 1.67 times as
    // wide and 0.36 times as dark, and it reaches 0.25 m from the foot, past the 0.22 m to 0.32.
    move({ head: [0, 1.5 + up, 0], left: [0.1, 0.05 + up, 0], right: [-0.1, 0.05 + up, 0] })
    return { under: darkAt(0.1, 0), beside: darkAt(0.32, 0) }
  })
  expect(low!.under).toBeLessThan(floor!.under)
  expect(high!.under).toBeLessThan(low!.under)
  expect(high!.under).toBeGreaterThan(0.2 * DARK)
  expect(high!.beside).toBeGreaterThan(floor!.beside)
})

it('has no share of a foot that is kicked up while she stands on the other', () => {
  const { move, darkAt } = figure({ head: [0, 1.5, 0], left: [0.1, 0.05, 0], right: [-0.1, 0.05, 0] })
  move({ left: [0.5, 0.5, 0] })
  expect(darkAt(0.5, 0)).toBe(0)
})

it('has hardly any of toes that hang a hand’s breadth over the floor, as high as an ankle that stands', () => {
  const feet = { ankle: [0.1, 0.08, 0], toes: [0.1, 0.02, 0.12], other: [-0.1, 0.08, 0] } as const
  const { move, darkAt } = figure({ head: [0, 1.5, 0], ...feet })
  expect(darkAt(0.1, 0.12)).toBeGreaterThan(0.7 * DARK)
  // Toes that stood at 0.02 m rest only up to 0.044 m, so at 0.1 m they throw under 1% of their
  // shade. By the common limit of 0.09 m it would be about 90%.
  move({ ankle: [0.1, 0.2, 0.5], toes: [0.1, 0.1, 0.6] })
  expect(darkAt(0.1, 0.6)).toBeLessThan(0.1 * DARK)
  expect(darkAt(-0.1, 0)).toBeGreaterThan(0.7 * DARK)
})

it('lies under a skirt that spreads on the floor, not under one that hangs, and goes when she takes it off', () => {
  const { darkAt } = figure({ head: [0, 1.5, 0], left: [0.1, 0.05, 0], right: [-0.1, 0.05, 0] })
  // Three folds, because one throws only about 0.31 of the full shade, while three side by side
  // add up to about 0.63.
  const hem = (height: number) => [0.4, 0.44, 0.48].map((x) => new Vector3(x, height, 0))
  expect(darkAt(0.44, 0, hem(0.01))).toBeGreaterThan(0.5 * DARK)
  expect(darkAt(0.62, 0, hem(0.01))).toBeLessThan(0.03)
  expect(darkAt(0.44, 0, hem(0.3))).toBe(0)
  expect(darkAt(0.44, 0, hem(0.01))).toBeGreaterThan(0.5 * DARK)
  // Spots left from the last cloth are put infinitely high, so nothing of the hem may linger.
  expect(darkAt(0.44, 0)).toBe(0)
})
