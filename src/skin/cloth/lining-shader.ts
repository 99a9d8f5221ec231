import type { MaterialHook } from '../material-hooks'

/** Light comes back from the floor: cloth that faces it is lit as if it faced down no more than this (sine). Else hems and linings are black. */
const FACES_DOWN = 0.2
/** So much light comes through to its inner side: where a crease gapes, a black slit looked like a tear. */
const THROUGH = 0.3

const NORMAL = '#include <normal_fragment_maps>'
const LIT = '#include <lights_fragment_end>'

/** How a skirt's or a coat's folds are seen. */
export const LINING_HOOK: MaterialHook = {
  name: 'Cloth lining',
  key: 'cloth-lining-v3',
  fragment: [
    [
      NORMAL,
      `${NORMAL}
{
  vec3 up = viewMatrix[ 1 ].xyz;
  normal = normalize( normal + up * max( 0.0, - dot( normal, up ) - ${FACES_DOWN} ) );
}`,
    ],
    [LIT, `${LIT}\nif ( ! gl_FrontFacing ) reflectedLight.indirectDiffuse += ${THROUGH} * diffuseColor.rgb;`],
  ],
}
