import { MathUtils } from 'three'
import { outwards, SIDES, type Side } from '../../skeleton/sides'
import type { Triple } from '../body/body-numbers'

import { type ArmNumbers, armNumbers, type GeneratedGeometry } from './pose-in-numbers'

/** Throws, in words, for numbers that she can't take. */
export type Validate = (geometry: GeneratedGeometry) => void

/** What is tried, in lengths of the arm. */
const ELBOWS = [0.08, 0.16, 0.26, 0.36]
const WRISTS = [0.04, 0.08, 0.12, 0.16]
/** How far ahead an elbow goes as it goes outwards, and how far out beside a wrist that moves. */
const ALONG = Object.freeze({ ahead: 0.3, aside: 0.12 })
const ON_HIP = Object.freeze({
  lift: [0, 0.04, 0.08],
  outward: [0, 0.04, 0.08],
  back: [0.12, 0.24, 0.36],
  spread: [0, 0.12],
})
const EITHER: readonly (readonly Side[])[] = [['l'], ['r'], SIDES]

/**
 * Looks close to numbers that she can't take for some that she can: elbows first, then hands. Nothing else of the
 * pose changes, and no rule is bent. Throws what was wrong with the numbers given when there are none.
 */
export function fitArms(told: GeneratedGeometry, validate: Validate, onHips: boolean): GeneratedGeometry {
  const passes = (geometry: GeneratedGeometry): unknown => {
    try {
      validate(geometry)
      return null
    } catch (error) {
      return error
    }
  }
  const fault = passes(told)
  if (!fault) return told
  for (const geometry of onHips ? nearHips(told) : nearby(told)) {
    if (inReach(geometry) && !passes(geometry)) return geometry
  }
  throw fault
}

function* nearby(told: GeneratedGeometry): Generator<GeneratedGeometry> {
  for (const by of ELBOWS) {
    for (const sides of EITHER) {
      yield moved(told, sides, (arm, k) => ({ ...arm, elbow: off(arm.elbow, [k * by, 0, ALONG.ahead * by]) }))
    }
  }
  for (const by of WRISTS) {
    for (const sides of EITHER) {
      for (const ahead of [true, false]) {
        yield moved(told, sides, (arm, k) => ({
          ...arm,
          wrist: off(arm.wrist, ahead ? [0, 0, by] : [k * by, 0, 0], false),
          elbow: off(arm.elbow, [k * ALONG.aside, 0, 0]),
        }))
      }
    }
  }
}

/** Hands that rest on her hips stay there: elbows go back and out, and the hands a little up. */
function* nearHips(told: GeneratedGeometry): Generator<GeneratedGeometry> {
  for (const lift of ON_HIP.lift) {
    for (const outward of ON_HIP.outward) {
      for (const back of ON_HIP.back) {
        for (const spread of ON_HIP.spread) {
          yield moved(told, SIDES, (arm, k) => ({
            ...arm,
            wrist: off(arm.wrist, [k * outward, lift, 0], false),
            elbow: off(arm.elbow, [k * spread, 0, -back]),
          }))
        }
      }
    }
  }
}

type Change = (arm: ArmNumbers, outwards: 1 | -1) => ArmNumbers

const moved = (told: GeneratedGeometry, sides: readonly Side[], change: Change): GeneratedGeometry => ({
  ...told,
  leftArm: sides.includes('l') ? change(told.leftArm, outwards('l')) : told.leftArm,
  rightArm: sides.includes('r') ? change(told.rightArm, outwards('r')) : told.rightArm,
})

function off(at: Triple, by: Triple, held = true): Triple {
  const [x, y, z] = at.map((v, i) => (held ? MathUtils.clamp(v + by[i], -1, 1) : v + by[i]))
  return [x, y, z]
}

const inReach = (geometry: GeneratedGeometry): boolean =>
  SIDES.every((side) => Math.hypot(...armNumbers(geometry, side).wrist) <= 1)
