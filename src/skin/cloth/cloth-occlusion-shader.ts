import type { IUniform, Texture } from 'three'
import { KEPT } from '../body-mask'
import type { MaterialHook } from '../material-hooks'
import type { ClothCover } from './cloth-covers'

const COMMON = '#include <common>'
const PROJECTION = '#include <project_vertex>'
const CLIPPING = '#include <clipping_planes_fragment>'
const LAST = '#include <dithering_fragment>'

/** For each garment over it, cloth is noted so much farther away: this tells whose it is. Beyond all that is seen, metres. */
const LAYER = 64

/** A garment wins over the next one under it where that pokes through it by less than this. No cloth's depth is more. Metres. */
const BEHIND = 0.035

/**
 * Draws how far the cloth is from the camera, metres along its view, in place of how it looks. Its lining is below 0:
 * what is seen before it is seen from under the skirt, and belongs there.
 * @param place 0 is the outermost garment.
 */
export function clothDepthHook(place: number): MaterialHook {
  return {
    name: 'Cloth depth',
    key: `cloth-depth-v4:${place}`,
    vertex: [
      [COMMON, `${COMMON}\nvarying float avatarClothDepth;`],
      [
        PROJECTION,
        `${PROJECTION}
avatarClothDepth = - mvPosition.z;
vec4 avatarClothBehind = projectionMatrix * ( mvPosition - vec4( 0.0, 0.0, ${number(place * BEHIND)}, 0.0 ) );
gl_Position.z = avatarClothBehind.z * gl_Position.w / avatarClothBehind.w;`,
      ],
    ],
    fragment: [
      [COMMON, `${COMMON}\nvarying float avatarClothDepth;`],
      [
        LAST,
        `${LAST}
float avatarClothNoted = avatarClothDepth + ${number(place * LAYER)};
gl_FragColor = vec4( gl_FrontFacing ? avatarClothNoted : - avatarClothNoted, 0.0, 0.0, 1.0 );`,
      ],
    ],
  }
}

/** What touches the cloth from behind goes too: where they cross, a dotted line of skin stayed. Metres. */
const TOUCH = 0.004

/** How far before the lining skin still counts as poking through a crease; more would eat into a thigh that lies on it. Metres. */
const CREASE = 0.006

const number = (value: number): string => value.toFixed(5)

/**
 * Leaves out what lies less than `depth.value` metres before the cloth at the same point of the picture, so that the
 * cloth shows. Her hands are spared, and so is what is before the lining of a skirt. Where there is no cloth the mask is 0, which is before everything.
 * @param over How many garments can lie over it.
 */
export function clothOcclusionHook(
  { garments, halfWidth, from, to }: ClothCover,
  over: number,
  depth: IUniform<number>,
  on: IUniform<boolean>,
  mask: IUniform<Texture | null>,
): MaterialHook {
  // A skirt that lies on a coat's lining is seen there: left out, the coat showed between her feet.
  const crease =
    over < garments.size
      ? ''
      : `if ( avatarClothAhead < 0.0 && avatarClothGap > 0.0 && avatarClothGap < ${number(CREASE)} ) discard;`
  const varyings = 'varying vec3 avatarHideRest;\nvarying vec4 avatarHideAt;'
  return {
    name: 'Cloth occlusion',
    key: `cloth-occlusion-v9:${from}:${over}`,
    uniforms: { avatarClothMaskOn: on, avatarClothMask: mask, avatarClothReach: depth },
    vertex: [
      [COMMON, `${COMMON}\n${varyings}`],
      [
        PROJECTION,
        `${PROJECTION}
avatarHideRest = position;
avatarHideAt = vec4( gl_Position.xy, - mvPosition.z, gl_Position.w );`,
      ],
    ],
    fragment: [
      [
        COMMON,
        `${COMMON}
${varyings}
uniform bool avatarClothMaskOn;
uniform float avatarClothReach;
uniform sampler2D avatarClothMask;
float avatarClothAt( const in vec2 at ) {
  float ahead = texture2D( avatarClothMask, at ).r;
  return abs( ahead ) > ${number(over * LAYER)} ? 0.0 : ahead;
}
float avatarClothGapTo( const in float ahead ) {
  return mod( abs( ahead ), ${number(LAYER)} ) - avatarHideAt.z;
}
bool avatarPokesThrough( const in vec2 at ) {
  float ahead = avatarClothAt( at );
  float gap = avatarClothGapTo( ahead );
  return ahead > 0.0 && gap > ${number(-TOUCH)} && gap < avatarClothReach;
}`,
      ],
      [
        CLIPPING,
        `${CLIPPING}
vec2 avatarHidePixel = 0.5 + 0.5 * avatarHideAt.xy / avatarHideAt.w;
float avatarClothAhead = avatarClothMaskOn ? avatarClothAt( avatarHidePixel ) : 0.0;
float avatarClothGap = avatarClothGapTo( avatarClothAhead );
${crease}
bool avatarMayHide = avatarClothMaskOn && gl_FrontFacing && abs( avatarHideRest.x ) < ${number(halfWidth)}
  && avatarHideRest.y > ${number(from)} && avatarHideRest.y < ${number(to)};
#ifdef AVATAR_KEEPS_HANDS
  avatarMayHide = avatarMayHide && avatarKeepSkin < ${KEPT};
#endif
// Where a fold ends, the mask holds the cloth far behind it already, and a dotted line of skin stayed along it.
// Beside the cloth there is none behind: skin goes on there, right up to a hem.
if ( avatarMayHide && avatarClothAhead > 0.0 ) {
  vec2 next = 1.0 / vec2( textureSize( avatarClothMask, 0 ) );
  if ( avatarPokesThrough( avatarHidePixel )
    || avatarPokesThrough( avatarHidePixel + vec2( next.x, 0.0 ) )
    || avatarPokesThrough( avatarHidePixel - vec2( next.x, 0.0 ) )
    || avatarPokesThrough( avatarHidePixel + vec2( 0.0, next.y ) )
    || avatarPokesThrough( avatarHidePixel - vec2( 0.0, next.y ) ) ) discard;
}`,
      ],
    ],
  }
}
