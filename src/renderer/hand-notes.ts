import type { Avatar3D } from './avatar3d'

/** Notes each hand's twist after a stage of the frame, only while a test keeps a record of them. */
export function noteHands({ handLayer, model }: Avatar3D, stage: 'M' | 'P' | 'A' | 'B' | 'C'): void {
  const debug = handLayer?.debug
  if (!debug) return
  model!.updateWorldMatrix(true, true)
  for (const hand of handLayer.primary) {
    debug[hand.side + stage] = handLayer.twist(hand)
    if (debug.poses) debug[`${hand.side}${stage}p`] = handLayer.probePose(hand)
  }
}
