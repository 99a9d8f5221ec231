/*
 * Patches the shared shader chunks twice and checks that each holds one centroid declaration, so a
 * repeated call adds nothing.
 */
import { ShaderChunk } from 'three'
import { expect, test } from 'vitest'
import { keepColoursInside } from './colours-inside'

test('both halves of a shader read vertex colours inside the triangle, or they would not fit together', () => {
  keepColoursInside()
  keepColoursInside()
  for (const chunk of [ShaderChunk.color_pars_vertex, ShaderChunk.color_pars_fragment])
    expect(chunk.match(/.*vColor;/g)).toEqual(['\tcentroid varying vec4 vColor;'])
})
