/*
 * Runs materials' compile callbacks by hand on the library's physical shader text, so hooks can be
 * checked without a renderer. The first two tests compare shader text, uniforms and program keys
 * as hooks come, go or fail to fit; the last checks how many boxes a body mask counts.
 */
import { MeshPhysicalMaterial, ShaderLib, type WebGLProgramParametersWithUniforms } from 'three'
import { expect, it, vi } from 'vitest'
import { createBodyMask } from './body-mask'
import { type MaterialHook, setHook } from './material-hooks'
import { SKIN_WRAP } from './skin-wrap'

/** The shader that a material compiles now, as text. */
function compiled(material: MeshPhysicalMaterial) {
  const { vertexShader, fragmentShader } = ShaderLib.physical
  const shader = { vertexShader, fragmentShader, uniforms: {} } as WebGLProgramParametersWithUniforms
  material.onBeforeCompile(shader, null as never)
  return shader
}

it('keeps what the material brought, and finds its old program when a hook returns', () => {
  const material = new MeshPhysicalMaterial()
  // Has to be set before the first setHook, which takes over whatever callback the material has by
  // then.
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = `// authored\n${shader.fragmentShader}`
  }
  const mask = createBodyMask(true)
  setHook(material, 'wrap', SKIN_WRAP)
  setHook(material, 'mask', mask.hook)
  const key = material.customProgramCacheKey()
  const { fragmentShader, uniforms } = compiled(material)
  for (const text of ['// authored', 'RE_Direct_Skin', 'avatarKeepSkin <'])
    expect(fragmentShader).toContain(text)

  setHook(material, 'wrap', null)
  setHook(material, 'mask', null)
  expect(compiled(material).fragmentShader).toBe(`// authored\n${ShaderLib.physical.fragmentShader}`)
  // The library reads uniforms from its newest program only, also for an older one that returns.
  expect(compiled(material).uniforms.avatarMaskCount).toBe(uniforms.avatarMaskCount)
  expect(material.customProgramCacheKey()).not.toBe(key)

  // The layers return in the opposite order, yet the key matches: each kept its place while off,
  // so wrap still comes before mask.
  setHook(material, 'mask', mask.hook)
  setHook(material, 'wrap', SKIN_WRAP)
  expect(material.customProgramCacheKey()).toBe(key)
})

it('leaves the standard shading where the shader has no place for a hook, and says so once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The vertex anchor exists and the fragment one does not, so an edit made piecemeal would leave
  // "// half" in the vertex shader.
  const hook: MaterialHook = {
    name: 'Lost',
    key: 'lost',
    vertex: [['#include <common>', '#include <common>\n// half']],
    fragment: [['#include <gone>', '']],
  }
  // The warning is remembered by the hook's key, not by material, so the second material stays
  // silent.
  for (let i = 0; i < 2; i++) {
    const material = new MeshPhysicalMaterial()
    setHook(material, 'lost', hook)
    expect(compiled(material).vertexShader).toBe(ShaderLib.physical.vertexShader)
  }
  expect(warn.mock.calls).toEqual([['Lost shader does not match the installed renderer']])
  warn.mockRestore()
})

it('cuts by the first three boxes, less those that are none', () => {
  const box = { min: [0, 0, 0], max: [1, 1, 1] }
  const { hook, cut } = createBodyMask(false)
  // The second box lacks a coordinate. Taking three and then dropping it leaves 2; dropping it
  // first would let the fourth in and give 3.
  cut([box, { min: [0, 0], max: [1, 1, 1] }, box, box])
  expect(hook.uniforms?.avatarMaskCount?.value).toBe(2)
})
