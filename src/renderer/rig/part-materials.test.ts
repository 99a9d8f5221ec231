/*
 * Runs partMaterials over five meshes that start out with one material, and checks which of them
 * still share it afterwards. Skinning and face shapes each call for a separate copy, while every
 * mesh gets a shadow material of its own.
 */
import { BufferGeometry, Float32BufferAttribute, Group, Mesh, MeshStandardMaterial, SkinnedMesh } from 'three'
import { expect, it } from 'vitest'
import { partMaterials } from './part-materials'

it('shares a material only between meshes that one program can draw', () => {
  const skin = Object.assign(new MeshStandardMaterial(), { name: 'skin' })
  const body = new BufferGeometry().setAttribute('position', new Float32BufferAttribute([0, 0, 0], 3))
  const head = body.clone()
  head.morphAttributes.position = [new Float32BufferAttribute([0, 1, 0], 3)]
  const meshes = [
    new SkinnedMesh(body, skin),
    new SkinnedMesh(head, skin),
    new SkinnedMesh(head, [skin, skin]),
    new SkinnedMesh(body, skin),
    new Mesh(body, skin),
  ]
  partMaterials(new Group().add(...meshes))
  const [first, second, third, fourth, fifth] = meshes.map(({ material }) => material)
  // The first kind met keeps the original. A clone has a new uuid, so even this comparison by
  // content would tell it apart.
  expect([first, fourth]).toEqual([skin, skin])
  expect(third).toEqual([second, second])
  expect(new Set([first, second, fifth]).size).toBe(3)
  expect(second).toMatchObject({ name: 'skin' })
  expect(new Set(meshes.map(({ customDepthMaterial }) => customDepthMaterial)).size).toBe(5)
})
