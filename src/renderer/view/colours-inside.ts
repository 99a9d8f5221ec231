import { ShaderChunk } from 'three'

const READ = /^(\s*)varying vec4 vColor;/m

/**
 * Has vertex colours read where a triangle covers its pixel. Read at the pixel's middle, which may lie beside the
 * triangle, they go on beyond what its corners hold: in small pictures her lashes and the shade under her lids were
 * black and teal dots. Once a page.
 */
export function keepColoursInside(): void {
  for (const chunk of ['color_pars_vertex', 'color_pars_fragment'] as const)
    ShaderChunk[chunk] = ShaderChunk[chunk].replace(READ, '$1centroid varying vec4 vColor;')
}
