import type { Object3D } from 'three'
import type { HandModel } from '../hands/fingers/hand-anatomy'
import { type ForearmReading, forearmTurn, newReading } from '../hands/wrists/forearm-turn'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Frames } from '../skeleton/frames'
import { type Namesake, namesakesOf } from './namesakes'

/** An arm of a rig whose bones hang side by side: its frames lie in one space and can be read as they are. */
export interface ArmTriple {
  readonly model: HandModel
  readonly shoulder: number
  readonly elbow: number
  readonly hand: number
  /** The hands of her armour, which turn with hers. */
  readonly namesakes: readonly Namesake[]
}

/** Her own arms as indices into the bone list. Empty on a rig whose arms are chains, and without a hand layer. */
export function armTriples({ bones, handLayer, options }: Avatar3D): ArmTriple[] {
  const places = new Map<Object3D, number>(options?.bones.map(({ node }, i) => [node, i]))
  const indexOf = (node: Object3D | null) => (node && places.get(node)) ?? -1
  return (handLayer?.primary ?? []).flatMap((model) => {
    const [upper, fore] = [bones.upperArm[model.side], bones.lowerArm[model.side]]
    const { parent } = model.hand
    if (upper?.parent !== parent || fore?.parent !== parent) return []
    const [shoulder, elbow, hand] = [upper, fore, model.hand].map(indexOf)
    if (Math.min(shoulder, elbow, hand) < 0) return []
    return [{ model, shoulder, elbow, hand, namesakes: namesakesOf(options!.bones, hand, places) }]
  })
}

/** The forearm's turn in a pose. */
export function readForearm(
  { model, shoulder, elbow, hand }: ArmTriple,
  pose: Frames,
  out: ForearmReading = newReading(),
): ForearmReading {
  const arm = { shoulder: pose[shoulder].p, elbow: pose[elbow].p, wrist: pose[hand].p, hand: pose[hand].q }
  return forearmTurn(model, arm, out)
}
