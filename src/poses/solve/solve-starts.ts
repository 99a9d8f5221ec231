import type { Side } from '../../skeleton/sides'
import { cloneAngles, type JointAngles } from '../body/joint-angles'
import { PARAMS, type Parameter } from './pose-parameters'
import type { SolveReport } from './solve-report'

type Variant = (angles: JointAngles) => void

/** Changes of an asked pose (degrees) that start a solve beside the hollow it got stuck in. */
const VARIANTS: readonly Variant[] = [
  liftArm('l', 'r'),
  liftArm('r', 'l'),
  ({ l, r }) => {
    for (const { shoulder, hip } of [l, r]) {
      shoulder.raise += 15
      shoulder.plane += 20
      hip.abd += 8
      hip.flex += 6
    }
  },
  ({ spine, l, r }) => {
    spine.flex += 12
    for (const { hip, shoulder } of [l, r]) {
      hip.rot += 15
      shoulder.rot -= 15
    }
  },
  stepOut('l', 'r'),
  stepOut('r', 'l'),
  ({ l, r }) => {
    ;[l.hip, r.hip] = [r.hip, l.hip]
    ;[l.knee, r.knee] = [r.knee, l.knee]
    ;[l.ankle, r.ankle] = [r.ankle, l.ankle]
  },
]

function liftArm(up: Side, down: Side): Variant {
  return (angles) => {
    angles[up].shoulder.raise += 14
    angles[up].elbow.flex += 10
    angles[down].shoulder.raise -= 8
  }
}

function stepOut(forward: Side, back: Side): Variant {
  return (angles) => {
    angles[forward].hip.flex += 10
    angles[forward].knee.flex -= 12
    angles[back].hip.flex -= 6
    angles[back].hip.rot += 6
  }
}

/** Nearby starts for a solve that ended in a local minimum. They may lie outside the ranges. */
export function variants(asked: JointAngles): JointAngles[] {
  return VARIANTS.map((change) => {
    const angles = cloneAngles(asked)
    change(angles)
    return angles
  })
}

/** Words that say which limbs a pose goes wrong with. */
const ARM_TROUBLE = /hand|arm|elbow|chin|face|head|chest|heart|hip|waist|belly/
const LEG_TROUBLE = /foot|shin|thigh|knee|seat|trunk|floor/

const ARM_JOINTS: readonly Parameter['joint'][] = ['shoulder', 'elbow', 'wrist']

/** How far numbers are scattered (radians), and how much wider on every second try. */
const SCATTER = { trunk: 0.12, trunkWide: 0.35, ankle: 0.7, limb: 0.55, wide: 1.7 }

/** A start scattered about the asked pose, in the limbs that the report finds fault with. The same `k` gives the same start. */
export function scattered(prior: Float64Array, report: SolveReport, k: number): Float64Array {
  const { arms, legs } = trouble(report)
  const draw = generator(k)
  const wide = k % 2 === 1
  return prior.map((value, i) => {
    const { part, joint } = PARAMS[i]
    if (part === 'root') return value
    if (!joint) return value + draw() * (wide ? SCATTER.trunkWide : SCATTER.trunk)
    if (!(ARM_JOINTS.includes(joint) ? arms : legs)) return value
    const spread = joint === 'ankle' ? SCATTER.ankle : SCATTER.limb
    return value + draw() * spread * (wide ? SCATTER.wide : 1)
  })
}

function trouble({ penetrations, contacts, grounded, balanceCm }: SolveReport) {
  const words = [
    ...penetrations.flatMap(({ a, b }) => [a, b]),
    ...contacts.filter(({ errorCm }) => errorCm > 1).flatMap(({ part, on }) => [part, on]),
  ].join(' ')
  return {
    arms: ARM_TROUBLE.test(words),
    legs: LEG_TROUBLE.test(words) || !grounded || (balanceCm ?? 0) < 0,
  }
}

/** Numbers from -0.5 to 0.5, the same ones for the same `k` on every machine. */
function generator(k: number): () => number {
  let state = Math.imul(k + 1, 2654435761) >>> 0
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32 - 0.5
  }
}
