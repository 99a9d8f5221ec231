/*
 * Tests which materials get a polygon offset once both functions have run over a small figure, as
 * they would over a whole character.
 */
import { Group, Mesh, MeshStandardMaterial } from 'three'
import { expect, test } from 'vitest'
import { holdBack, holdClothesBack } from './hold-back'

test('draws her body and every piece of her clothes deeper where they are steep, and her face and earrings where they are', () => {
  const part = (name: string, surface?: string) => {
    // Each part has a material of its own, or an offset set for one would show on another.
    const material = new MeshStandardMaterial({ userData: { avatarSurface: surface } })
    return Object.assign(new Mesh(undefined, material), { name })
  }
  // A shape with "blink" in its name is what exempts this skin; the body has none.
  const face = Object.assign(part('Face', 'skin'), { morphTargetDictionary: { eyeBlinkLeft: 0 } })
  const coat = Object.assign(new Group(), { name: 'Coat' }).add(part('Wool'), part('Buttons'))
  const model = new Group().add(face, part('Body', 'skin'), coat, part('Earrings'))
  const meshes = [...model.children, ...coat.children].filter((node) => node instanceof Mesh)

  for (const mesh of meshes) holdBack(mesh)
  // The outfit names only the group, so both meshes inside have to be found through it.
  holdClothesBack(model, [{ id: 'winter', label: 'Winter', nodes: ['Coat'] }])
  const held = meshes.filter(({ material }) => material.polygonOffset)
  expect(held.map(({ name }) => name)).toEqual(['Body', 'Wool', 'Buttons'])
})
