import { type IUniform, Matrix3 } from 'three'
import type { MaskBox } from '../options/character-library'
import type { MaterialHook } from './material-hooks'

/** Boxes that one material can be cut by: the columns of a matrix, which is sent only when it has changed. An array always is. */
const MOST_BOXES = 3
/** Skin that hands carry at least this much is never cut. */
export const KEPT = 0.45

export interface BodyMask {
  readonly hook: MaterialHook
  /** Cuts by the first few of these boxes, and answers them; those that are no boxes are left out. */
  cut(boxes: readonly MaskBox[]): readonly MaskBox[]
}

/**
 * Leaves out the skin that an outfit covers, so that it can't poke through. The boxes lie in the rest
 * pose (metres), before morphs and bones, so the holes follow every pose. A change of boxes compiles nothing.
 * @param sparesHands Hands and wrists stay whole; needs the geometry's `avatarMaskKeep`.
 */
export function createBodyMask(sparesHands: boolean): BodyMask {
  const count: IUniform<number> = { value: 0 }
  const min: IUniform<Matrix3> = { value: new Matrix3() }
  const max: IUniform<Matrix3> = { value: new Matrix3() }
  const uniforms = { avatarMaskCount: count, avatarMaskMin: min, avatarMaskMax: max }
  return {
    hook: { ...(sparesHands ? SPARING : PLAIN), uniforms },
    cut(boxes) {
      const valid = boxes.slice(0, MOST_BOXES).filter((box) => isPoint(box?.min) && isPoint(box?.max))
      count.value = valid.length
      valid.forEach((box, i) => {
        min.value.elements.splice(3 * i, 3, ...(box.min as number[]))
        max.value.elements.splice(3 * i, 3, ...(box.max as number[]))
      })
      return valid
    },
  }
}

const PLAIN = edits('avatar-body-mask-v2', false)
const SPARING = edits('avatar-body-mask-hands-v4', true)

function edits(key: string, sparesHands: boolean): MaterialHook {
  const varyings = `varying vec3 avatarRestPosition;${sparesHands ? '\n#define AVATAR_KEEPS_HANDS\nvarying float avatarKeepSkin;' : ''}`
  const [common, begin, clipping] = [
    '#include <common>',
    '#include <begin_vertex>',
    '#include <clipping_planes_fragment>',
  ]
  return {
    name: 'Body mask',
    key,
    vertex: [
      [common, `${common}\n${varyings}${sparesHands ? '\nattribute float avatarMaskKeep;' : ''}`],
      [
        begin,
        `${begin}\navatarRestPosition = position;${sparesHands ? '\navatarKeepSkin = avatarMaskKeep;' : ''}`,
      ],
    ],
    fragment: [
      [
        common,
        `${common}
${varyings}
uniform int avatarMaskCount;
uniform mat3 avatarMaskMin;
uniform mat3 avatarMaskMax;`,
      ],
      [
        clipping,
        `${clipping}
for ( int i = 0; i < ${MOST_BOXES}; i ++ ) {
  if ( i >= avatarMaskCount ) break;
  bool covered = all( greaterThanEqual( avatarRestPosition, avatarMaskMin[ i ] ) ) && all( lessThanEqual( avatarRestPosition, avatarMaskMax[ i ] ) );
  if ( covered${sparesHands ? ` && avatarKeepSkin < ${KEPT}` : ''} ) discard;
}`,
      ],
    ],
  }
}

const isPoint = (value: unknown): boolean =>
  Array.isArray(value) && value.length === 3 && value.every((part) => Number.isFinite(part))
