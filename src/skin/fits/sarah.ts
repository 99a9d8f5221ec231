import type { GarmentFit } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { LINING_HOOK } from '../cloth/lining-shader'
import { hookSurface } from '../deform-mesh'
import { bindSarahBodyBrief } from './body-brief'
import { easeGarment } from './ease-garment'
import { easedUp } from './fitted-geometry'

type Ease = (x: number, y: number, z: number) => number

const coat: Ease = () => 0.006

const trousers: Ease = (_, y) => 0.007 * easedUp(y, 0.78, 0.93) * (1 - easedUp(y, 1.025, 1.065))

/** A little all over below the waist, and more before her belly. */
const dress: Ease = (x, y, z) =>
  0.006 * (1 - easedUp(y, 1.07, 1.14)) +
  0.022 *
    (1 - easedUp(Math.abs(x), 0.035, 0.12)) *
    easedUp(y, 0.865, 0.91) *
    (1 - easedUp(y, 1.01, 1.12)) *
    easedUp(z, 0.015, 0.06)

/** By source name. A mesh of several parts has their numbers behind it. */
const EASES: readonly (readonly [RegExp, Ease])[] = [
  [/^Fem-A_Top_Ac_ChnCt([._]|$)/, coat],
  [/^Fem-A_Bot_Ac_ChnPnts_1([._]|$)/, trousers],
  [/^Fem-A_Whl_Ac_VDress$/, dress],
]

/** It faces down between her legs, where it was a black spot. */
const BRIEF = /^Fem-A_Bot_Ac_BknBrzl_1([._]|$)/

export const sarahFit: GarmentFit = {
  fitGarment(mesh) {
    bindSarahBodyBrief(mesh)
    if (BRIEF.test(nameOf(mesh))) hookSurface(mesh, 'cloth-lining', LINING_HOOK)
    const ease = EASES.find(([name]) => name.test(nameOf(mesh)))?.[1]
    if (ease) easeGarment(mesh, ease)
  },
}
