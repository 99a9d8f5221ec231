import type { MaterialHook } from '../material-hooks'

/** Light comes back from the floor: cloth that faces it is lit as if it faced down no more than this (sine). Else hems and linings are black. */
const FACES_DOWN = 0.2

const NORMAL = '#include <normal_fragment_maps>'

/** How a skirt's or a coat's folds are seen. */
export const LINING_HOOK: MaterialHook = {
  name: 'Cloth lining',
  key: 'cloth-lining-v2',
  fragment: [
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
