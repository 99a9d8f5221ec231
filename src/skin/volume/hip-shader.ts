/*
 * Builds a shader hook that corrects the skin after the library's own skinning steps. Each edit
 * repeats the include it replaces and adds its code behind it, so normals turn and positions shift
 * once skinning is done. A normal goes into the hips' frame through the transposed basis, is
 * turned there and comes back. The offset passes with w 0, so the frame's position adds nothing to
 * it.
 */
import type { IUniform, Matrix4 } from 'three'
import type { MaterialHook } from '../material-hooks'

const DECLARATIONS = '#include <skinning_pars_vertex>'
const NORMAL = '#include <skinnormal_vertex>'
const SKINNED = '#include <skinning_vertex>'

/**
 * At gain 0.5 the offset counts half and the rotation is the normalized middle between none and
 * the full one.
 */
const EDITS = Object.freeze({
  name: 'Hip corrective',
  key: 'hip-corrective-v1',
  vertex: [
    [
      DECLARATIONS,
      `${DECLARATIONS}
#ifdef USE_SKINNING
attribute vec3 avatarHipOffset;
attribute vec4 avatarHipRotation;
uniform float avatarHipGain;
uniform mat4 avatarHipFrame;
vec3 avatarHipTurn( const in mat3 basis, const in vec3 direction ) {
  vec4 q = normalize( mix( vec4( 0.0, 0.0, 0.0, 1.0 ), avatarHipRotation, avatarHipGain ) );
  vec3 v = direction * basis;
  return basis * ( v + 2.0 * cross( q.xyz, cross( q.xyz, v ) + q.w * v ) );
}
#endif`,
    ],
    [
      NORMAL,
      `${NORMAL}
#ifdef USE_SKINNING
if ( avatarHipGain > 0.0 ) {
  mat3 hips = mat3( bindMatrixInverse * avatarHipFrame );
  hips = mat3( normalize( hips[ 0 ] ), normalize( hips[ 1 ] ), normalize( hips[ 2 ] ) );
  objectNormal = avatarHipTurn( hips, objectNormal );
  #ifdef USE_TANGENT
    objectTangent = avatarHipTurn( hips, objectTangent );
  #endif
}
#endif`,
    ],
    [
      SKINNED,
      `${SKINNED}
#ifdef USE_SKINNING
transformed += avatarHipGain * ( bindMatrixInverse * avatarHipFrame * vec4( avatarHipOffset, 0.0 ) ).xyz;
#endif`,
    ],
  ],
} satisfies MaterialHook)

/** Moves the skin of her hips by its own offsets, as far as the gain says (0 to 1), in the hips' frame. */
export const hipHook = (gain: IUniform<number>, frame: IUniform<Matrix4>): MaterialHook => ({
  ...EDITS,
  uniforms: { avatarHipGain: gain, avatarHipFrame: frame },
})
