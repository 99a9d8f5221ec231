import type { IUniform, Matrix4 } from 'three'
import type { MaterialHook } from '../material-hooks'
import { BANDS, HAIR_FREE, type HairBand } from './hair-bands'

const DECLARATIONS = '#include <skinning_pars_vertex>'
const PROJECTION = '#include <project_vertex>'

/** Hair is pressed flat from so high over the floor, metres: some hung from a lock that lies on it, and through it. */
const FLATTENS = 0.008

/** So much does the floor raise hair that is so high over it, metres. */
export const floorLift = (height: number): number =>
  height < FLATTENS ? FLATTENS * Math.exp(height / FLATTENS - 1) - height : 0

/** The sums of `hairShift` and `floorLift`. A geometry without sides reads 0 and stays where it is. */
const EDITS = Object.freeze({
  name: 'Hair contact',
  key: 'hair-contact-v4',
  vertex: [
    [
      DECLARATIONS,
      `${DECLARATIONS}
#ifdef USE_SKINNING
attribute float avatarHairRest;
uniform mat4 avatarHairToRest;
uniform mat4 avatarHairFromRest;
uniform float avatarHairFloor;
uniform vec4 avatarHairBands[ ${BANDS} ];
float avatarHairShift( const in vec3 at ) {
  float bottom = avatarHairBands[ 0 ].x;
  float top = avatarHairBands[ ${BANDS - 1} ].x;
  if ( avatarHairRest == 0.0 || at.y < bottom || at.y > top ) return 0.0;
  int i = 0;
  while ( i < ${BANDS - 2} && at.y > avatarHairBands[ i + 1 ].x ) i ++;
  vec4 below = avatarHairBands[ i ];
  vec4 above = avatarHairBands[ i + 1 ];
  vec4 band = mix( below, above, ( at.y - below.x ) / max( 0.00001, above.x - below.x ) );
  float across = at.x / band.y;
  if ( abs( across ) >= 1.0 ) return 0.0;
  float side = sign( avatarHairRest );
  float depth = ( band.z - at.z ) * side + band.w * sqrt( 1.0 - across * across ) - abs( avatarHairRest ) + 1.0;
  float held = smoothstep( 0.0, ${HAIR_FREE.bottom}, at.y - bottom )
    * smoothstep( ${HAIR_FREE.neck}, ${HAIR_FREE.below}, top - at.y );
  return side * max( 0.0, depth ) * held;
}
#endif`,
    ],
    [
      PROJECTION,
      `#ifdef USE_SKINNING
{
  vec4 world = modelMatrix * vec4( transformed, 1.0 );
  vec4 shift = avatarHairFromRest * vec4( 0.0, 0.0, avatarHairShift( ( avatarHairToRest * world ).xyz ), 0.0 );
  float height = world.y + shift.y - avatarHairFloor;
  if ( height < ${FLATTENS} ) shift.y += ${FLATTENS} * exp( height / ${FLATTENS} - 1.0 ) - height;
  // For a bound mesh that is the inverse of its own matrix.
  transformed += ( bindMatrixInverse * shift ).xyz;
}
#endif
${PROJECTION}`,
    ],
  ],
} satisfies MaterialHook)

/** Keeps hair on its side of her torso, after all that moves skin. The matrices lead from the world to the resting model
 * and back; `floor` is its height in the world. */
export const hairContactHook = (
  bands: readonly HairBand[],
  toRest: Matrix4,
  fromRest: Matrix4,
  floor: IUniform<number>,
): MaterialHook => ({
  ...EDITS,
  uniforms: {
    // In plain numbers: vectors would be written into such an array for each mesh in each frame.
    avatarHairBands: { value: Float32Array.from(bands.flatMap((band) => band.toArray())) } satisfies IUniform,
    avatarHairToRest: { value: toRest },
    avatarHairFromRest: { value: fromRest },
    avatarHairFloor: floor,
  },
})
