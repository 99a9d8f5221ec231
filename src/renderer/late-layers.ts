import { AvatarHands } from '../hands/avatar3d-hands'
import { AvatarInertia } from '../hands/inertia/avatar3d-inertia'
import { HipContact } from '../hands/rest/hip-contact'
import { TalkRest } from '../hands/rest/talk-rest'
import { Avatar3DMotion } from '../motion/avatar3d-motion'
import { ClipHands } from '../motion/clip-hands'
import { AvatarPoseDirector } from '../poses/avatar-pose-director'
import { AvatarArmJoints } from '../skin/volume/avatar3d-arm-joints'
import { AvatarTalk } from '../talk/avatar-talk'
import * as posture from '../talk/clips/talk-posture'
import type { LayerMakers } from './layer-makers'

/**
 * The layers that are made once her model stands. All their code is one file, which comes alongside
 * the model: one by one, their files waited for each other.
 */
export const LATE_LAYERS: Required<
  Pick<LayerMakers, 'motion' | 'hands' | 'talk' | 'inertia' | 'poseDirector'>
> = {
  motion(options, library) {
    const { avatar } = options
    return new Avatar3DMotion(options, {
      hands: new ClipHands(avatar),
      hipContact: new HipContact(avatar),
      posture,
    }).load(library)
  },
  hands: async (avatar) => new AvatarHands(avatar, new AvatarArmJoints(avatar)),
  talk: async (avatar) =>
    new AvatarTalk(avatar, {
      now: () => performance.now(),
      later: (act, ms) => setTimeout(act, ms),
      resting: avatar.options && new TalkRest(avatar).hold,
    }),
  inertia: async (avatar) => new AvatarInertia(avatar, avatar.handLayer!),
  poseDirector: async (avatar) => new AvatarPoseDirector(avatar),
}
