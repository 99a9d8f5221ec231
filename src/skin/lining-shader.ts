import type { MaterialHook } from './material-hooks'

/**
 * Where folds overlap, their turned triangles lay before the cloth as dark slits. The lining is drawn as if it were
 * this much farther away, metres: what it belongs before is seen from outside only.
 */
export const LINING = 0.03
/** Light comes back from the floor: cloth that faces it is lit as if it faced down no more than this (sine). Else hems and linings are black. */
const FACES_DOWN = 0.2

const COMMON = '#include <common>'
const PROJECTION = '#include <project_vertex>'
const CLIPPING = '#include <clipping_planes_fragment>'
const NORMAL = '#include <normal_fragment_maps>'
const DEPTH_SCALE = 'varying float avatarClothDepthScale;'

/** How a skirt's or a coat's folds are seen. Shadows are cast by the cloth where it is. */
export const LINING_HOOK: MaterialHook = {
  name: 'Cloth lining',
  key: 'cloth-lining-v1',
  vertex: [
    [COMMON, `${COMMON}\n${DEPTH_SCALE}`],
    [PROJECTION, `${PROJECTION}\navatarClothDepthScale = projectionMatrix[ 3 ][ 2 ];`],
  ],
  fragment: [
    [COMMON, `${COMMON}\n${DEPTH_SCALE}`],
    [
      CLIPPING,
      `${CLIPPING}
gl_FragDepth = gl_FragCoord.z;
if ( ! gl_FrontFacing ) {
  float away = 1.0 / gl_FragCoord.w;
  gl_FragDepth += 0.5 * avatarClothDepthScale * ( 1.0 / ( away + ${LINING} ) - gl_FragCoord.w );
}`,
    ],
    [
      NORMAL,
      `${NORMAL}
{
  vec3 up = viewMatrix[ 1 ].xyz;
  normal = normalize( normal + up * max( 0.0, - dot( normal, up ) - ${FACES_DOWN} ) );
}`,
    ],
  ],
}
