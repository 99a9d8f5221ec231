/*
 * Adds a step after skinning that pulls arm vertices towards a set distance from the straight line
 * between two joints. The point goes to world space, drops its part along the shaft, is set at the
 * stored radius, blended in by the hold and taken back through `bindMatrixInverse`. The joint
 * arrays are passed on as they are, so moving their vectors in place moves the shafts.
 */
import type { IUniform, Vector3 } from 'three'
import type { MaterialHook } from '../material-hooks'

/**
 * Each replacement begins with the include it stands for, so three's own skinning stays and
 * `transformed` is already posed when the pull reads it.
 */
const DECLARATIONS = '#include <skinning_pars_vertex>'
const SKINNED = '#include <skinning_vertex>'

/**
 * The shaft's index arrives as a float; adding 0.5 before the cut to int keeps 1.9999 at shaft 2.
 */
const EDITS = Object.freeze({
  name: 'Arm shape',
  key: 'arm-shaft-v2',
  vertex: [
    [
      DECLARATIONS,
      `${DECLARATIONS}
#ifdef USE_SKINNING
attribute vec4 avatarArmShape;
uniform vec3 avatarArmStart[ 4 ];
uniform vec3 avatarArmEnd[ 4 ];
#endif`,
    ],
    [
      SKINNED,
      `${SKINNED}
#ifdef USE_SKINNING
if ( avatarArmShape.x > 0.0 ) {
  int shaft = int( avatarArmShape.w + 0.5 );
  vec3 along = avatarArmEnd[ shaft ] - avatarArmStart[ shaft ];
  vec3 centre = avatarArmStart[ shaft ] + avatarArmShape.y * along;
  vec3 at = ( modelMatrix * vec4( transformed, 1.0 ) ).xyz;
  if ( length( along ) >= 0.000001 ) {
    along = normalize( along );
    vec3 radial = at - centre;
    radial -= along * dot( radial, along );
    if ( length( radial ) >= 0.000001 ) {
      at = mix( at, centre + normalize( radial ) * avatarArmShape.z, avatarArmShape.x );
      transformed = ( bindMatrixInverse * vec4( at, 1.0 ) ).xyz;
    }
  }
}
#endif`,
    ],
  ],
} satisfies MaterialHook)

/** Pulls arms to the shafts between these joints, in world metres, as `armShaftPoint` does it for one point. */
export const armShapeHook = (starts: readonly Vector3[], ends: readonly Vector3[]): MaterialHook => ({
  ...EDITS,
  uniforms: {
    avatarArmStart: { value: starts } satisfies IUniform,
    avatarArmEnd: { value: ends } satisfies IUniform,
  },
})
