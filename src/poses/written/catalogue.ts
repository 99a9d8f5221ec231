import type { Avatar3DOptions } from '../../options/avatar3d-options'
import { bodyPoses } from '../../options/hand-behind-back'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES } from '../../skeleton/sides'
import { BODY_STANCES } from './body-stances'
import type { CatalogueEntry } from './pose-in-words'

/** Poses with these words in their names hold something. */
const ARMED = /weapon|pistol|gun|rifle/i
const MOST = 64

/** Feet, in breadths of her shoulders and metres. */
const FEET = Object.freeze({ wide: 1.35, close: 0.65, raised: 0.08, shifted: 0.16 })

/** The bodies that a pose in words may have: her artist's own poses, and the stances that any body can take. */
export function bodyCatalogue(options: Avatar3DOptions, skeleton: PoseSkeleton): CatalogueEntry[] {
  const authored = bodyPoses(options)
    .filter(({ id, label }) => id !== 'natural' && !ARMED.test(`${label} ${id}`))
    .slice(0, MOST - 1 - BODY_STANCES.size)
    .map((pose) => ({
      body: { kind: 'authored', id: pose.id } as const,
      description: (pose.label || pose.id) + feetIn(skeleton, options.targetFor(pose)),
    }))
  const stances = [...BODY_STANCES].map(([id, { label }]) => ({
    body: { kind: 'stance', id, amount: 0 } as const,
    description: label,
  }))
  const comfortable = {
    body: { kind: 'stance', id: 'natural', amount: 0 } as const,
    description: `Comfortable default standing pose${feetIn(skeleton, options.idle)}`,
  }
  return [comfortable, ...authored, ...stances].map((entry, i) => ({ id: `p${i}`, ...entry }))
}

/** What a pose's feet do, in words for whoever chooses without seeing it. */
function feetIn(skeleton: PoseSkeleton, frames: Parameters<PoseSkeleton['read']>[0]): string {
  const solved = skeleton.solve(skeleton.read(frames))
  const at = (name: string) => solved.get(name)!.pivot
  const [left, right] = SIDES.map((side) => at(`foot.${side}`))
  const width = Math.max(0.1, at('upperArm.l').distanceTo(at('upperArm.r')))
  const across = left.clone().sub(right)
  const spread = Math.abs(across.dot(skeleton.left)) / width
  const lean = at('pelvis').clone().sub(left.clone().lerp(right, 0.5)).dot(skeleton.left) / width
  const feet =
    spread > FEET.wide
      ? 'feet wide apart'
      : spread < FEET.close
        ? 'feet close together'
        : 'feet around hip width'
  const raised = Math.abs(across.dot(skeleton.up)) > FEET.raised ? '; one foot raised' : ''
  const shifted = Math.abs(lean) > FEET.shifted ? `; hips shifted ${lean > 0 ? 'left' : 'right'}` : ''
  return `; ${feet}${raised}${shifted}`
}
