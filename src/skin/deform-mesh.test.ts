/*
 * Lays four meshes that start from one material and checks that each ends up with its own layers
 * and numbers. The hooks leave their name in the vertex shader and one number among the uniforms.
 * To read both back, nothing is rendered: a material's onBeforeCompile is run on plain shader
 * text.
 */
import { Mesh, MeshStandardMaterial, ShaderLib, type WebGLProgramParametersWithUniforms } from 'three'
import { expect, it } from 'vitest'
import { deformMesh, layMesh } from './deform-mesh'
import type { MaterialHook } from './material-hooks'

const hookOf = (name: string, value: number): MaterialHook => ({
  name,
  key: name,
  uniforms: { [name]: { value } },
  vertex: [['#include <project_vertex>', `// ${name}\n#include <project_vertex>`]],
})

/** The layers that a mesh is drawn with, and the numbers that they read. */
function drawn({ material }: Mesh) {
  const { vertexShader, fragmentShader } = ShaderLib.physical
  const shader = { vertexShader, fragmentShader, uniforms: {} } as WebGLProgramParametersWithUniforms
  ;(material as MeshStandardMaterial).onBeforeCompile(shader, null as never)
  const numbers = Object.entries(shader.uniforms).map(([name, { value }]) => [name, value])
  return { layers: shader.vertexShader.match(/(?<=\/\/ )\w+/g), numbers: Object.fromEntries(numbers) }
}

it('lays hair, a skirt and a coat of one material each by its own numbers', () => {
  const cloth = Object.assign(new MeshStandardMaterial(), { name: 'cloth' })
  const [hair, locks, skirt, coat] = [cloth, cloth, cloth, [cloth]].map((one) => new Mesh(undefined, one))
  const sides = hookOf('hair', 1)
  const volume = hookOf('volume', 0)
  for (const mesh of [hair, locks, skirt]) deformMesh(mesh, 'volume', volume)
  // Both have the same name and key, so only the number tells the skirt's layer from the coat's.
  // They are made once, outside the frames, because layMesh compares hooks by identity.
  const [inner, outer] = [2, 3].map((value) => hookOf('sheet', value))
  // A second frame finds everything as the first one left it.
  for (let frame = 0; frame < 2; frame++) {
    layMesh(hair, 'hair-contact', sides)
    layMesh(locks, 'hair-contact', sides)
    layMesh(skirt, 'cloth-contact', inner)
    layMesh(coat, 'cloth-contact', outer)
  }
  expect(drawn(hair)).toEqual({ layers: ['volume', 'hair'], numbers: { volume: 0, hair: 1 } })
  expect(locks.material).toBe(hair.material)
  // The skirt is laid after the hair, so it gets a copy that keeps the volume put on before,
  // without the hair's layer.
  expect(drawn(skirt)).toEqual({ layers: ['volume', 'sheet'], numbers: { volume: 0, sheet: 2 } })
  const [own] = coat.material as unknown as MeshStandardMaterial[]
  expect(drawn(new Mesh(undefined, own)).numbers.sheet).toBe(3)
  expect(own.name).toBe('cloth')
})
