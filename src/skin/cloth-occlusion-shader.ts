import type { IUniform, Texture } from 'three'
import { KEPT } from './body-mask'
import type { ClothCover } from './cloth-covers'
import type { MaterialHook } from './material-hooks'

const COMMON = '#include <common>'
const PROJECTION = '#include <project_vertex>'
const CLIPPING = '#include <clipping_planes_fragment>'
const LAST = '#include <dithering_fragment>'

/** Draws how far the cloth is from the camera, metres along its view, in place of how it looks. */
export const CLOTH_DEPTH: MaterialHook = Object.freeze({
  name: 'Cloth depth',
  key: 'cloth-depth-v1',
  vertex: [
    [COMMON, `${COMMON}\nvarying float avatarClothDepth;`],
    [PROJECTION, `${PROJECTION}\navatarClothDepth = - mvPosition.z;`],
  ],
  fragment: [
    [COMMON, `${COMMON}\nvarying float avatarClothDepth;`],
    [LAST, `${LAST}\ngl_FragColor = vec4( avatarClothDepth, 0.0, 0.0, 1.0 );`],
  ],
} satisfies MaterialHook)

const number = (value: number): string => value.toFixed(5)

/**
 * Leaves out what lies less than `depth` metres before the cloth at the same point of the picture, so that the
 * cloth shows. Her hands are spared. Where there is no cloth the mask is 0, which is before everything.
 */
export function clothOcclusionHook(
  { halfWidth, from, to }: ClothCover,
  depth: number,
  on: IUniform<boolean>,
  mask: IUniform<Texture | null>,
): MaterialHook {
  const varyings = 'varying vec3 avatarClothRest;\nvarying vec4 avatarClothAt;'
  return {
    name: 'Cloth occlusion',
    key: `cloth-occlusion-v1:${depth}`,
    uniforms: { avatarClothMaskOn: on, avatarClothMask: mask },
    vertex: [
      [COMMON, `${COMMON}\n${varyings}`],
      [
        PROJECTION,
        `${PROJECTION}
avatarClothRest = position;
avatarClothAt = vec4( gl_Position.xy, - mvPosition.z, gl_Position.w );`,
      ],
    ],
    fragment: [
      [
        COMMON,
        `${COMMON}
${varyings}
uniform bool avatarClothMaskOn;
uniform sampler2D avatarClothMask;`,
      ],
      [
        CLIPPING,
        `${CLIPPING}
bool avatarMayHide = avatarClothMaskOn && abs( avatarClothRest.x ) < ${number(halfWidth)}
  && avatarClothRest.y > ${number(from)} && avatarClothRest.y < ${number(to)};
#ifdef AVATAR_KEEPS_HANDS
  avatarMayHide = avatarMayHide && avatarKeepSkin < ${KEPT};
#endif
if ( avatarMayHide ) {
  float gap = texture2D( avatarClothMask, 0.5 + 0.5 * avatarClothAt.xy / avatarClothAt.w ).r - avatarClothAt.z;
  if ( gap > 0.0 && gap < ${number(depth)} ) discard;
}`,
      ],
    ],
  }
}
