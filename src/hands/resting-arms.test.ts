import {
  BufferGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  type Group,
  Skeleton,
  SkinnedMesh,
  Uint16BufferAttribute,
} from 'three'
import { beforeEach, expect, it } from 'vitest'
import { bodyAvatar, boneModel, restOf } from '../../test/fixtures/body'
import { Avatar3DOptions } from '../options/avatar3d-options'
import { AvatarHands } from './avatar3d-hands'

/** Cloth about her hips and thighs, wider towards its hem (metres). */
function cloth(waist: number, hem: number): BufferGeometry {
  const tube = new CylinderGeometry(waist, hem, 0.5, 120, 60, true).translate(0, 0.8, 0)
  const { count } = tube.attributes.position
  tube.setAttribute('skinIndex', new Uint16BufferAttribute(new Uint16Array(count * 4), 4))
  tube.setAttribute('skinWeight', new Float32BufferAttribute(Array(count).fill([1, 0, 0, 0]).flat(), 4))
  return tube
}

function put(model: Group, geometry: BufferGeometry): SkinnedMesh {
  const mesh = new SkinnedMesh(geometry)
  model.add(mesh)
  const pelvis = model.getObjectsByProperty('name', 'root.x')[0]
  mesh.bind(new Skeleton([pelvis as never]))
  return mesh
}

let hands: AvatarHands
let options: Avatar3DOptions
let trousers: SkinnedMesh
let skirt: SkinnedMesh

beforeEach(() => {
  const model = boneModel()
  model.updateMatrixWorld(true)
  trousers = put(model, cloth(0.15, 0.17))
  skirt = put(model, cloth(0.15, 0.26))
  skirt.visible = false
  const avatar = bodyAvatar(model)
  options = new Avatar3DOptions(avatar, { version: 1, rest: restOf(model), poses: [] })
  avatar.options = options
  options.captureIdle()
  hands = new AvatarHands(avatar, null)
  avatar.handLayer = hands
})

const wear = (garment: SkinnedMesh) => {
  trousers.visible = garment === trousers
  skirt.visible = garment === skirt
  const frames = options.natural()
  return { frames, left: hands.restingArms.report.l!, right: hands.restingArms.report.r! }
}

it('hangs her arms as close as her clothes let them', () => {
  const first = wear(trousers)
  const wide = wear(skirt)
  for (const { left, right } of [first, wide]) {
    expect(left).toMatchObject({ cleared: true })
    expect(right.open).toBeCloseTo(left.open, 1)
    // Held out by her rig's rest, they come in until they are just clear.
    expect(left.open).toBeLessThan(left.was)
    expect(left.clearance).toBeGreaterThanOrEqual(0)
    expect(left.clearance).toBeLessThan(0.001)
  }
  expect(wide.left.open).toBeGreaterThan(first.left.open + 3)
  const again = wear(trousers)
  expect(again.left.open).toBe(first.left.open)
  expect(again.frames.map(({ m }) => m.elements)).toEqual(first.frames.map(({ m }) => m.elements))
  expect(options.natural()).toBe(again.frames)
})

it('makes room for a skirt whose geometry arrives after it was put on', () => {
  const { geometry } = skirt
  const { left } = wear(skirt)
  skirt.geometry = new BufferGeometry()
  const bare = wear(skirt)
  expect(bare.left.open).toBeLessThan(left.open)
  skirt.geometry = geometry
  expect(wear(skirt).left.open).toBe(left.open)
})

it('opens them no farther than a person would for the widest of skirts', () => {
  skirt.geometry = cloth(0.2, 0.6)
  const { left } = wear(skirt)
  expect(left).toMatchObject({ open: 30, cleared: false })
})
