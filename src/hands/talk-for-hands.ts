import type { Vector3 } from 'three'
import type { AvatarTalk } from '../talk/avatar-talk'

/** What her hands read of the layer that moves her while she talks. */
export interface TalkForHands
  extends Pick<AvatarTalk, 'busy' | 'quiet' | 'untouched' | 'style' | 'lastVoice' | 'meaning' | 'shapes'> {
  /** Whether a hand shows a number now, or is on its way to or from one. Page time in seconds. */
  countUp?(seconds: number): boolean
  /** Her upper body in the world: unit directions, the middle between her shoulders, an arm's length (metres). */
  bodyFrame?(): { up: Vector3; fwd: Vector3; mid: Vector3; arm: number } | null
}
