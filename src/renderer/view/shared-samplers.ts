import { ShaderChunk, ShaderLib } from 'three'

/** What all her surfaces read alike: their surroundings, and the tables for soft lamps and for gloss. */
const SHARED = `#define SHARED_SAMPLERS
#ifdef USE_ENVMAP
uniform samplerCube envMap;
#endif
#if NUM_RECT_AREA_LIGHTS > 0
uniform sampler2D ltc_1;
uniform sampler2D ltc_2;
#endif
uniform sampler2D dfgLUT;
`
const DECLARED = /uniform sampler(?:Cube|2D) (?:envMap|ltc_1|ltc_2|dfgLUT);/g
const CHUNKS = ['envmap_common_pars_fragment', 'lights_pars_begin', 'lights_physical_pars_fragment'] as const

/**
 * Textures get their places on the graphics card in the order in which a shader names them. Named first, the shared ones
 * keep theirs from one surface to the next: else each binds them anew, more than a third of all that a frame binds. Once a page.
 */
export function shareSamplers(): void {
  const { physical } = ShaderLib
  if (physical.fragmentShader.startsWith(SHARED)) return
  physical.fragmentShader = SHARED + physical.fragmentShader
  for (const chunk of CHUNKS)
    ShaderChunk[chunk] = ShaderChunk[chunk].replace(DECLARED, '\n#ifndef SHARED_SAMPLERS\n$&\n#endif\n')
}
