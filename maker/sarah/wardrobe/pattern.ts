import type { Vec3 } from '../../forms/vec3'
import type { ClothTube, Pattern } from '../../person/cloth-map'
import { downArm, downForearm, roundArm, roundLeg, UPPER_ARM_LENGTH } from './measures'

/*
 * How her clothes are cut. Sleeves and trouser legs share one place on the picture for both sides.
 */

const RADIUS = { trunk: 0.155, arm: 0.046, leg: 0.064 } // metres
/** From a tube's open edge to its front, with room to spare beyond the edge. */
const TO_FRONT = { trunk: 0.284, arm: 0.09, leg: 0.122 } // metres
/** Where trousers part into legs, and where the skirt of a dress is gathered under its belt. Metres. */
export const FORK = 0.86
export const WAIST = 1.107
/** Triangles reach this far over an edge between two tubes. */
const SPARE = 0.05 // metres

const isArm = ([x, y, z]: Vec3) =>
  Math.abs(x) > 0.158 && downArm(x, y, z) > 0.015 && y > 0.86 + (0.42 - Math.abs(x)) * 1.1

const sleeves = (left: number, top: number, length: number): ClothTube => ({
  name: 'sleeve',
  holds: isArm,
  turn: ([x, y, z]) => Math.PI / 2 - roundArm(x, y, z),
  up: ([x, y, z]) => {
    const down = downArm(x, y, z)
    return -(down < UPPER_ARM_LENGTH ? down : UPPER_ARM_LENGTH + Math.max(0, downForearm(x, y, z)))
  },
  radius: RADIUS.arm,
  front: [left + TO_FRONT.arm, top],
  shown: [-length, 0.03],
})

/** `bottom` is the height on her that lies on the picture's `at`. */
const trunk = (bottom: number, top: number, at: number): ClothTube => ({
  name: 'trunk',
  holds: () => true,
  turn: ([x, , z]) => Math.atan2(x, z + 0.012),
  up: ([, y]) => y,
  radius: RADIUS.trunk,
  front: [TO_FRONT.trunk, at - bottom],
  shown: [bottom, top],
})

export const SHIRT: Pattern = { span: 1.06, tubes: [sleeves(0.02, 0.28, 0.22), trunk(0.9, 1.5, 0.36)] }
export const DRESS: Pattern = { span: 1.44, tubes: [sleeves(0.02, 1.4, 0.14), trunk(0.26, 1.5, 0.01)] }
export const COAT: Pattern = { span: 1.4, tubes: [sleeves(1.06, 0.7, 0.66), trunk(0.56, 1.54, 0.02)] }
/** Trousers, swimwear and shoes. */
export const BOTTOM: Pattern = {
  span: 1.18,
  tubes: [
    {
      name: 'leg',
      holds: ([, y]) => y < FORK,
      turn: ([x, , z]) => roundLeg(x, z),
      up: ([, y]) => y,
      radius: RADIUS.leg,
      front: [0.02 + TO_FRONT.leg, 0],
      shown: [0, FORK + SPARE],
    },
    trunk(FORK - SPARE, 1.08, FORK + SPARE),
  ],
}
