import { type FaceChannels, mergeChannels } from '../renderer/face/face-channels'
import { FaceDirector } from '../renderer/face/face-director'
import { channelTest } from '../renderer/face/felt-expressions'
import type { FrameState } from '../renderer/frame-state'
import { lerp } from '../skeleton/easing'

/** The expression that goes with a pose. It comes as she takes the pose, and stays while she holds it. */
export class PoseFace {
  private readonly director = new FaceDirector()
  private shown: string | null = null

  /** The frame with this expression on her face, or with what is left of the last one; the very state without any. */
  on(state: FrameState, name: string | null, now: number, channels: FaceChannels): FrameState {
    const { director } = this
    if (name !== this.shown) {
      this.shown = name
      director.clear()
      if (name) director.show(name, now, channelTest(channels), { posed: true })
    }
    if (!director.active) return state
    const face = director.frame(now, state.speaking)
    const {
      smile = 0,
      sad = 0,
      surprise = 0,
      anger = 0,
      presence = 0,
      channels: own = {},
    } = state.expression ?? {}
    return {
      ...state,
      expression: {
        // Whoever is frightened doesn't go on smiling as she does at rest.
        smile: lerp(smile, face.mood.smile, face.presence),
        sad: Math.max(sad, face.mood.sad),
        surprise: Math.max(surprise, face.mood.surprise),
        anger: Math.max(anger, face.mood.anger),
        presence: Math.max(presence, face.presence),
        channels: mergeChannels(own, face.channels),
      },
    }
  }
}
