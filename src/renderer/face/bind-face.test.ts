/*
 * Checks that `joinChannels` adds a late garment to the channels her body already has, and that
 * joining it again changes nothing.
 */
import { BufferGeometry, Mesh } from 'three'
import { expect, test } from 'vitest'
import type { Avatar3D } from '../avatar3d'
import { joinChannels } from './bind-face'

const withShapes = (...names: string[]): Mesh => {
  const mesh = new Mesh(new BufferGeometry())
  mesh.morphTargetDictionary = Object.fromEntries(names.map((name, index) => [name, index]))
  return mesh
}

test('a garment that comes later moves with the shapes that her body has, each time it comes', () => {
  const body = withShapes('bodyBreath')
  const avatar: Pick<Avatar3D, 'channels' | 'drivenMorphs'> = {
    channels: new Map([['bodyBreath', [{ mesh: body, index: 0 }]]]),
    drivenMorphs: new Map([[body, new Set([0])]]),
  }
  // `ownShape` takes index 0, so a join that assumed equal indices on both meshes would fail here.
  // No channel has that name, so it must not create one.
  const coat = withShapes('ownShape', 'bodyBreath')
  joinChannels(avatar, coat)
  joinChannels(avatar, coat)
  expect([...avatar.channels.keys()]).toEqual(['bodyBreath'])
  expect(avatar.channels.get('bodyBreath')!.map(({ mesh, index }) => [mesh === coat, index])).toEqual([
    [false, 0],
    [true, 1],
  ])
  // Only the joined shape is written in each frame; `ownShape` at index 0 stays untouched.
  expect(avatar.drivenMorphs.get(coat)).toEqual(new Set([1]))
})
