/*
 * Checks the measured screen rectangles against vertices projected one by one, and the forecasts
 * of outlineOf against what is measured once the pose is really taken. The tests share one skinned
 * bar whose projection is computed here from a fixed camera, so expected pixels can be worked out
 * by hand. Pixel y grows downward: a smaller top means higher in the picture.
 */
import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  type Group,
  Mesh,
  type Object3D,
  PerspectiveCamera,
  Skeleton,
  SkinnedMesh,
  SphereGeometry,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../test/fixtures/body'
import type { Avatar3D } from '../renderer/avatar3d'
import { readBones, writeBones } from './bone-list'
import { meshPoints, outlineOf, spanOf } from './screen-points'

const WIDTH = 600
const HEIGHT = 900

/** A bar along her left arm, skinned to upper arm and hand, and the avatar that it hangs on. */
function armBar(): { avatar: Avatar3D; bar: SkinnedMesh; hand: Object3D } {
  const model = boneModel()
  const camera = new PerspectiveCamera(22, WIDTH / HEIGHT, 0.1, 20)
  camera.position.set(0.4, 1, 6)
  camera.updateMatrixWorld()
  const avatar = bodyAvatar(model, { width: WIDTH, height: HEIGHT, layoutCamera: camera })
  avatar.project = (point) => {
    const { x, y } = point.clone().project(camera)
    return { x: ((x + 1) / 2) * WIDTH, y: ((1 - y) / 2) * HEIGHT }
  }
  const [arm, hand] = [model.getObjectByName('c_arm_twist.l')!, model.getObjectByName('hand.l')!]
  const geometry = new BoxGeometry(0.06, 0.6, 0.06, 1, 12, 1).translate(0.3, 1.2, 0)
  const positions = geometry.getAttribute('position')
  // The bar spans y from 0.9 to 1.5, so the hand's weight runs from 0 at the top through 0.5 at y
  // = 1.2 to 1 at the bottom.
  const share = Array.from({ length: positions.count }, (_, i) => (1.5 - positions.getY(i)) / 0.6)
  geometry.setAttribute(
    'skinIndex',
    new Float32BufferAttribute(
      share.flatMap(() => [0, 1, 0, 0]),
      4,
    ),
  )
  geometry.setAttribute(
    'skinWeight',
    new Float32BufferAttribute(
      share.flatMap((u) => [1 - u, u, 0, 0]),
      4,
    ),
  )
  geometry.morphAttributes.position = [
    new Float32BufferAttribute(
      share.flatMap(() => [0, 0.02, 0]),
      3,
    ),
  ]
  geometry.morphTargetsRelative = true
  const bar = new SkinnedMesh(geometry)
  model.add(bar)
  avatar.root.updateMatrixWorld(true)
  // Binding takes the bones' current world matrices as the rest, so the update above must come
  // first.
  bar.bind(new Skeleton([arm, hand] as never))
  return { avatar, bar, hand }
}

it('holds every vertex of a posed mesh, and grows with its shapes', () => {
  const { avatar, bar, hand } = armBar()
  hand.position.x += 0.3
  hand.rotation.z += 1
  bar.morphTargetInfluences = [1]
  const full = meshPoints(avatar, [bar], false, false)
  const xs = full.map(({ x }) => x)
  const ys = full.map(({ y }) => y)
  const vertex = new Vector3()
  // The strict comparisons hold because the box's growth for the shape leaves room around the
  // vertices. The bone matrices were already brought up to date by meshPoints.
  for (let i = 0; i < bar.geometry.getAttribute('position').count; i++) {
    const { x, y } = avatar.project(bar.getVertexPosition(i, vertex).applyMatrix4(bar.matrixWorld))
    expect(x > Math.min(...xs) && x < Math.max(...xs) && y > Math.min(...ys) && y < Math.max(...ys)).toBe(
      true,
    )
  }
  // With tightOnly the points are just two opposite corners of the tight rectangle; without the
  // shape's growth it is narrower.
  const still = meshPoints(avatar, [bar], true, true)
  expect(still).toHaveLength(2)
  expect(still.tight!.right - still.tight!.left).toBeLessThan(full.tight!.right - full.tight!.left)
})

it('tells ahead what she will fill in another pose', () => {
  const { avatar, bar, hand } = armBar()
  const bones = posedBones(avatar.model as Group)
  Object.assign(avatar, { options: { bones }, camera: avatar.layoutCamera })
  const outline = outlineOf(avatar)
  const fills = () => Object.values(meshPoints(avatar, [bar], true, true).tight!)
  const before = fills()
  hand.rotation.z += 1
  const there = readBones(avatar, bones)
  // Only the bone list keeps the turned pose; the model is put back before anything is foretold.
  hand.rotation.z -= 1
  const told = Object.values(outline.boxIn(there)!)
  const closely = Object.values(outline.spanIn(there)!)
  expect(fills()).toEqual(before)
  writeBones(avatar, bones, there)
  for (const [side, edge] of fills().entries()) expect(told[side]).toBeCloseTo(edge, 3)
  // spanIn adds crown after the sides, so walking spanOf's values never reaches it.
  for (const [side, edge] of Object.values(spanOf(avatar)!).entries())
    expect(closely[side]).toBeCloseTo(edge, 3)
  // Without a side that moves over 20 pixels, a forecast that merely repeated the old pose could
  // pass.
  expect(Math.max(...told.map((edge, side) => Math.abs(edge - before[side])))).toBeGreaterThan(20)
})

it('tells ahead how far a toy will reach that she brings out', () => {
  const { avatar, bar } = armBar()
  const bones = posedBones(avatar.model as Group)
  Object.assign(avatar, { options: { bones }, camera: avatar.layoutCamera })
  // Every vertex moves by 0.4 on all three axes: the middle of the top front edge goes from (0.3,
  // 1.5, 0.03) to (0.7, 1.9, 0.43), the point expected below.
  bar.geometry.morphAttributes.position![0].array.fill(0.4)
  const pose = readBones(avatar, bones)
  const { top } = outlineOf(avatar, [{ mesh: bar, index: 0 }]).spanIn(pose)!
  expect(top).toBeCloseTo(avatar.project(new Vector3(0.7, 1.9, 0.43)).y, 0)
  expect(top).toBeLessThan(outlineOf(avatar).spanIn(pose)!.top - 50)
})

it('goes on telling what she will fill after clothes were put away', () => {
  const { avatar, bar } = armBar()
  const bones = posedBones(avatar.model as Group)
  Object.assign(avatar, { options: { bones }, camera: avatar.layoutCamera })
  bar.geometry.translate(0, 1, 0)
  const outline = outlineOf(avatar)
  // The outline's boxes still hold the raised bar, but its vertices are first asked for in spanIn,
  // when none are left. spanOf skips the emptied mesh, so both tops must agree.
  bar.geometry = new BufferGeometry().setAttribute('position', new Float32BufferAttribute([], 3))
  bar.geometry.setAttribute('skinIndex', new Float32BufferAttribute([], 4))
  bar.geometry.setAttribute('skinWeight', new Float32BufferAttribute([], 4))
  expect(outline.spanIn(readBones(avatar, bones))!.top).toBeCloseTo(spanOf(avatar)!.top)
})

it('measures again when the geometry changed, and nothing while her meshes load', () => {
  const { avatar, bar } = armBar()
  const before = meshPoints(avatar, [bar], true, true).tight!
  // The first measurement has already made the boxes, so this fails if they outlive a change to
  // the positions.
  bar.geometry.translate(0, 0.2, 0)
  expect(meshPoints(avatar, [bar], true, true).tight!.top).toBeLessThan(before.top - 10)
  avatar.resources = { ready: false } as never
  expect(meshPoints(avatar, [bar], true, true)).toEqual([])
})

it('takes nothing round for wider because it is tilted', () => {
  const { avatar, bar, hand } = armBar()
  Object.assign(avatar, {
    options: { bones: posedBones(avatar.model as Group) },
    camera: avatar.layoutCamera,
  })
  bar.removeFromParent()
  const ball = new Mesh(new SphereGeometry(0.4, 32, 32))
  hand.add(ball)
  ball.rotation.set(0.7, 0.3, 0.8)
  avatar.root.updateMatrixWorld(true)
  // The ball's true right edge, about one radius beside its centre whatever its tilt.
  const { x } = avatar.project(hand.getWorldPosition(new Vector3()).add(new Vector3(0.4, 0, 0)))
  const boxed = meshPoints(avatar, [ball], true, true).tight!
  // The tilted box's corners overshoot that edge; the span by vertices may miss it by less than a
  // tenth as much.
  expect(Math.abs(spanOf(avatar)!.right - x)).toBeLessThan(0.1 * (boxed.right - x))
})
