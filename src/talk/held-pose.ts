import type { AvatarPoseDirector } from '../poses/avatar-pose-director'
import type { AvatarTalk } from './avatar-talk'
import { otherClip } from './body-owner'
import { HEARD, SOUND } from './voice-times'

/** The turn that her reply belongs to, and whether that turn is about her body. */
export interface ReplyTurn {
  readonly turn?: number
  readonly body?: boolean
}

/**
 * Whether a pose that is held for her gives way to her talking. One that the user asked for lasts through
 * that turn and goes when she replies in a later one, unless it takes her off her feet.
 */
export class HeldPoseWatch {
  private pose: AvatarPoseDirector['held'] = null
  private since = 0

  toLeave(talk: AvatarTalk, now: number, { turn = 0, body = false }: ReplyTurn): 'automatic' | 'made' | null {
    const { poseDirector: director } = talk.avatar
    const held = director?.held ?? null
    const current = Number(turn) || 0
    if (!held || held !== this.pose || current < this.since) {
      this.pose = held
      this.since = current
    }
    if (!director || !held || director.transition || !talk.active() || talk.yielded !== null) return null
    const t = now / 1000
    if (t - talk.lastVoice >= HEARD.speaking || t - talk.speakingSince < SOUND) return null
    if (talk.options.heldProp() || otherClip(talk)) return null
    if (held.automatic) return 'automatic'
    return !body && current > this.since && standsUp(talk, director) ? 'made' : null
  }
}

function standsUp({ options }: AvatarTalk, { held, frames }: AvatarPoseDirector): boolean {
  // Nobody talks with her hands up in the air, and her seat is still under them.
  if (held?.body === 'anatomical' && held.spec?.ofArms)
    return options.footingFor()?.sits(options.stance()) === true
  const support = held?.body === 'anatomical' ? (held.spec?.support ?? 'stand') : held?.support
  if (support) return support === 'stand'
  return !frames || options.footingFor()?.sits(frames) !== true
}
