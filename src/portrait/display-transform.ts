import { Data3DTexture, HalfFloatType, LinearFilter, RGBAFormat, ShaderChunk } from 'three'
import { request } from '../renderer/patience'
import { FILMIC_CURVE, LOG2_DOMAIN, TABLE_SIDE } from './display-curve'
import type { DisplayTransform } from './portrait-settings'

const FOLDER = '/vendor/color/'
const TEXEL = 8 // bytes: four half floats

const [DARKEST, BRIGHTEST] = LOG2_DOMAIN

/** GLSL: the place of linear light in a table's domain, 0 to 1 for each channel. */
export const DISPLAY_PLACE = `
vec3 displayPlace( const in vec3 light ) {
  return clamp( ( log2( max( light, 0.000175 ) ) - ( ${DARKEST} ) ) / ${BRIGHTEST - DARKEST}, 0.0, 1.0 );
}`

/** GLSL: the table's answer for a place. The first and the last texel's centres are 0 and 1. */
export const readTable = (map: string, place: string): string =>
  `texture( ${map}, ( ${place} * ( float( textureSize( ${map}, 0 ).x ) - 1.0 ) + 0.5 ) / float( textureSize( ${map}, 0 ).x ) ).rgb`

/** With this define a material reads its film from a table, without it from the filmic curve. */
export const LUT_DEFINE = 'AVATAR_DISPLAY_LUT'

/** The film's curve in nested form: cheaper than a table, and as good where channels don't mix. */
const CURVE = FILMIC_CURVE.map((coefficient) => coefficient.toFixed(10))
  .reverse()
  .reduce((sum, coefficient) => `( ${sum} ) * place + ( ${coefficient} )`)

const UNTOUCHED = 'vec3 CustomToneMapping( vec3 color ) { return color; }'

const FILM = `${DISPLAY_PLACE}
#ifdef ${LUT_DEFINE}
uniform highp sampler3D avatarDisplayMap;
#endif
bool isDeveloped = false;
vec3 CustomToneMapping( vec3 color ) {
  vec3 place = displayPlace( color * toneMappingExposure );
  #ifdef ${LUT_DEFINE}
    vec3 display = ${readTable('avatarDisplayMap', 'place')};
  #else
    vec3 display = clamp( ${CURVE}, 0.0, 1.0 );
  #endif
  isDeveloped = true;
  return display;
}`

/** Film answers in the screen's own values. Back to light and then to them again takes weak phones six powers a pixel. */
const ENCODING = `#ifdef TONE_MAPPING
if ( ! isDeveloped )
#endif
`

/** Puts the portrait's film in the place that the library keeps for a tone mapping of one's own. Once a page. */
export function installFilm(): void {
  if (!ShaderChunk.tonemapping_pars_fragment.includes(UNTOUCHED)) return
  ShaderChunk.colorspace_fragment = ENCODING + ShaderChunk.colorspace_fragment.trimStart()
  ShaderChunk.tonemapping_pars_fragment = ShaderChunk.tonemapping_pars_fragment.replace(UNTOUCHED, () => FILM)
}

export async function loadDisplayTable(name: DisplayTransform): Promise<Data3DTexture> {
  const response = await request(`${FOLDER}${name}.rgba16f`)
  if (!response.ok) throw new Error('The portrait display transform is unavailable.')
  const bytes = await response.arrayBuffer()
  const side = TABLE_SIDE[name]
  if (bytes.byteLength !== side ** 3 * TEXEL) {
    throw new Error('The portrait display transform is incomplete.')
  }
  const table = new Data3DTexture(new Uint16Array(bytes), side, side, side)
  table.format = RGBAFormat
  table.type = HalfFloatType
  table.minFilter = LinearFilter
  table.magFilter = LinearFilter
  table.unpackAlignment = 1
  table.needsUpdate = true
  return table
}
