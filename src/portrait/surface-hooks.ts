import type { IUniform, Texture, Vector3 } from 'three'
import type { MaterialHook, ShaderEdit } from '../skin/material-hooks'
import { strengthened } from '../skin/painted-colours'
import { DIRECT_ARGUMENTS } from '../skin/skin-wrap'
import type { Channels } from './portrait-settings'

/** A text of the library's shader with more after it. */
const after = (anchor: string, text: string): ShaderEdit => [anchor, `${anchor}\n${text}`]

const COMMON = '#include <common>'
const ALBEDO = '#include <map_fragment>'
const NORMALS = '#include <normal_fragment_maps>'
const ROUGHNESS = '#include <roughnessmap_fragment>'
const LIGHTS = '#include <lights_physical_pars_fragment>'

/** Light under skin reaches round to its dark side, red the farthest. */
const WRAP = 'vec3( 0.24, 0.08, 0.04 )'

/** Shades hair as one soft body: each card's normal leans away from the middle of her head. */
export function hairVolume(center: IUniform<Vector3>, authored: boolean): MaterialHook {
  const [lean, smoothest] = authored ? ['0.25', '0.045'] : ['0.6', '0.38']
  const outward = 'varying vec3 vHairOutward;'
  return {
    name: 'Portrait hair',
    key: `avatar-portrait-hair-v3:${authored}`,
    uniforms: { avatarHairCenter: center },
    vertex: [
      after(COMMON, `uniform vec3 avatarHairCenter;\n${outward}`),
      after(
        '#include <project_vertex>',
        `vec3 hairOutward = ( modelMatrix * vec4( transformed, 1.0 ) ).xyz - avatarHairCenter;
vHairOutward = ( viewMatrix * vec4( hairOutward, 0.0 ) ).xyz;`,
      ),
    ],
    fragment: [
      after(COMMON, outward),
      after(NORMALS, `normal = normalize( mix( normal, normalize( vHairOutward ), ${lean} ) );`),
      after(ROUGHNESS, `roughnessFactor = max( roughnessFactor, ${smoothest} );`),
    ],
  }
}

/**
 * Skin that light wanders through, worked out in the surface itself: for characters whose picture
 * doesn't go through the diffusion passes.
 */
export function wrappedSkin(scatter: IUniform<Texture | null>, authored: boolean): MaterialHook {
  const mapped = scatter.value !== null
  return {
    name: 'Portrait skin',
    key: `avatar-portrait-skin-v1:${mapped}:${authored}`,
    uniforms: { avatarSkinScatter: scatter },
    needs: [
      `void RE_Direct_Physical( ${DIRECT_ARGUMENTS} )`,
      'reflectedLight.directDiffuse += irradiance * diffuseBRDF * ( 1.0 - F );',
    ],
    fragment: [
      after(
        LIGHTS,
        `${mapped ? 'uniform sampler2D avatarSkinScatter;' : ''}
void RE_Direct_PortraitSkin( ${DIRECT_ARGUMENTS} ) {
  vec3 diffuseBefore = reflectedLight.directDiffuse;
  RE_Direct_Physical( directLight, geometryPosition, geometryNormal, geometryViewDir, geometryClearcoatNormal, material, reflectedLight );
  float facing = dot( geometryNormal, directLight.direction );
  vec3 diffusion = clamp( ( facing + ${WRAP} ) / ( 1.0 + ${WRAP} ), 0.0, 1.0 );
  float scattering = ${mapped ? 'mix( 0.45, 0.8, texture2D( avatarSkinScatter, vMapUv ).r )' : '0.5'};
  vec3 halfway = normalize( directLight.direction + geometryViewDir );
  vec3 mirrored = F_Schlick( material.specularColor, material.specularF90, saturate( dot( geometryViewDir, halfway ) ) );
  reflectedLight.directDiffuse = diffuseBefore + mix( vec3( saturate( facing ) ), diffusion, scattering )
    * directLight.color * BRDF_Lambert( material.diffuseContribution ) * ( 1.0 - mirrored );
}
#undef RE_Direct
#define RE_Direct RE_Direct_PortraitSkin`,
      ),
      after(ROUGHNESS, `roughnessFactor = max( roughnessFactor, ${authored ? '0.12' : '0.36'} );`),
    ],
  }
}

/** Brown eyes that would show as black holes get their colour back; lighter ones stay as they are. */
export const LIFTED_IRIS: MaterialHook = {
  name: 'Portrait iris',
  key: 'avatar-iris-v3:false',
  fragment: [
    after(
      ALBEDO,
      `float irisLuma = dot( diffuseColor.rgb, vec3( 0.2126, 0.7152, 0.0722 ) );
diffuseColor.rgb *= 1.0 + 3.2 * ( 1.0 - smoothstep( 0.025, 0.14, irisLuma ) );`,
    ),
  ],
}

/**
 * How much of an eye's picture one pixel may take in, as a share of its width: a tenth of the iris. On an eye of a few
 * pixels the iris would else mix with all the white round it, and she would look out of two pale spots.
 */
const IRIS_PIXEL = '0.03'

/** Eyes that keep their iris however small she is in the picture. */
export const CLEAR_IRIS: MaterialHook = {
  name: 'Portrait small iris',
  key: 'clear-iris',
  fragment: [
    [
      ALBEDO,
      `#ifdef USE_MAP
  vec2 irisAcross = dFdx( vMapUv );
  vec2 irisDown = dFdy( vMapUv );
  float irisPixel = min( 1.0, ${IRIS_PIXEL} / max( length( irisAcross ), length( irisDown ) ) );
  diffuseColor *= textureGrad( map, vMapUv, irisPixel * irisAcross, irisPixel * irisDown );
#endif`,
    ],
  ],
}

/** Where a pixel is as broad as a light painted on an eye, that light would hide the iris: it goes dark instead. */
export const SMALL_GLINT: MaterialHook = {
  name: 'Portrait glint',
  key: 'small-glint',
  vertex: [
    after(COMMON, 'varying vec3 vGlint;'),
    after('#include <project_vertex>', 'vGlint = transformed;'),
  ],
  fragment: [
    after(COMMON, 'varying vec3 vGlint;'),
    after(
      '#include <color_fragment>',
      'diffuseColor.rgb *= 1.0 - smoothstep( 0.003, 0.006, length( dFdx( vGlint ) ) ); // metres',
    ),
  ],
}

/** Found by eye on fair and deep skin. */
const filmPaint = (key: string, power: string, depth: string, green?: string): MaterialHook =>
  strengthened(key, { power, depth: ['0.52', depth], between: ['0.0', '0.3'], green })

export const FILM_PAINT = filmPaint('film-paint', '1.95', '0.96')

const PAINTED_SKIN = filmPaint('film-skin', '1.95', '0.96', '0.9')

/**
 * Film turns the pink of fair skin to yellow: by six degrees of hue without this paint. What is painted on skin, such
 * as brows and the shade under her hair, doesn't shine as skin does, and deep skin under so many lamps would turn grey.
 */
export const FILM_SKIN: MaterialHook = {
  ...PAINTED_SKIN,
  fragment: [
    ...PAINTED_SKIN.fragment!,
    after(
      '#include <lights_physical_fragment>',
      `float skinLuma = dot( material.diffuseContribution, vec3( 0.2126, 0.7152, 0.0722 ) );
float skinShine = smoothstep( 0.015, 0.06, skinLuma ) * mix( 0.35, 1.0, smoothstep( 0.06, 0.35, skinLuma ) );
material.specularF90 *= skinShine;
material.specularColorBlended *= skinShine;`,
    ),
  ],
}

/** Eyes lie deeper than skin, which the lamps don't know: as bright as it, brown ones turn yellow. */
export const FILM_IRIS = filmPaint('film-iris', '1.5', '0.6')

/** Strands finer than a pixel shine as the rough surface that they are together, instead of glittering. */
export const STRAND_FILTER: MaterialHook = {
  name: 'Portrait strands',
  key: 'authored-strands-v1',
  fragment: [
    after(
      NORMALS,
      `vec3 strandsAcross = dFdx( normal );
vec3 strandsAlong = dFdy( normal );
float strandVariance = max( dot( strandsAcross, strandsAcross ), dot( strandsAlong, strandsAlong ) );
roughnessFactor = sqrt( roughnessFactor * roughnessFactor + min( 0.2, strandVariance * 0.5 ) );`,
    ),
  ],
}

/** Blood that shows through where skin is thin, whichever complexion the look has. */
export const skinTint = (scatter: IUniform<Texture | null>, tint: Channels): MaterialHook => ({
  name: 'Portrait skin tint',
  key: `source-skin-tint-v3:${tint}`,
  uniforms: { avatarSkinScatter: scatter },
  fragment: [
    after(COMMON, 'uniform sampler2D avatarSkinScatter;'),
    after(
      ALBEDO,
      `#ifdef USE_MAP
  diffuseColor.rgb = mix( diffuseColor.rgb, vec3( ${tint.map((part) => part.toFixed(8)).join(', ')} ), texture2D( avatarSkinScatter, vMapUv ).r );
#endif`,
    ),
  ],
})
