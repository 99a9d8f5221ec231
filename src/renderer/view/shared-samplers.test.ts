/*
 * Runs shareSamplers, fills in the physical fragment shader's includes one level deep, and checks
 * where each shared sampler is declared.
 */
import { ShaderChunk, ShaderLib } from 'three'
import { expect, test } from 'vitest'
import { shareSamplers } from './shared-samplers'

test('names each shared texture first, and once in whatever shader', () => {
  shareSamplers()
  // The second call must add no further declaration.
  shareSamplers()
  const whole = ShaderLib.physical.fragmentShader.replace(
    /#include <(\w+)>/g,
    (_, chunk) => ShaderChunk[chunk as keyof typeof ShaderChunk],
  )
  for (const name of ['envMap', 'ltc_1', 'ltc_2', 'dfgLUT']) {
    const [first, second, ...more] = whole.matchAll(new RegExp(`uniform sampler\\w+ ${name};`, 'g'))
    expect(first.index).toBeLessThan(whole.indexOf('uniform vec3 diffuse'))
    // The chunk's own declaration stays, but guarded: shaders without the shared header need it.
    expect(whole.slice(0, second.index)).toMatch(/#ifndef SHARED_SAMPLERS\s*$/)
    expect(more).toEqual([])
  }
})
