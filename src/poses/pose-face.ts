import { type FaceChannels, mergeChannels } from '../renderer/face/face-channels'
import { FaceDirector } from '../renderer/face/face-director'
import { channelTest, fainter } from '../renderer/face/felt-expressions'
import type { FrameState } from '../renderer/frame-state'
import { clamp, lerp, ramp } from '../skeleton/easing'

/** The face of a pose with her eyes shut: feelings leave them open, and a blink opens them again. */
const ASLEEP = 'asleep'
const SHUTTING = 350 // ms

/**
 * Where she looks past the viewer with a face that a pose shows, right and up on the picture; fractions of how far off they
 * are. Straight ahead, who is thinking glares.
 */
const LOOKS: ReadonlyMap<string | null, NonNullable<FrameState['look']>> = new Map([
  ['thinking', { x: 0.42, y: 0.36 }],
])

/** From where to where her lids come down as she bows her face (radians below the horizon), and how far. */
const BOWED = [0.35, 0.75] as const
const LOWERED = 0.5

/** The frame with her eyes on the floor when her face is bowed: with open lids she glowers from under her brows. */
export function lookingDown(state: FrameState, bowed: number): FrameState {
  const down = ramp(bowed, BOWED)
  if (down === 0 || !state.expression) return state
  const lids = LOWERED * down
  const low = { eyeBlinkLeft: lids, eyeBlinkRight: lids, eyeLookDownLeft: down, eyeLookDownRight: down }
  const channels = mergeChannels(state.expression.channels, low)
  return { ...state, expression: { ...state.expression, channels } }
}

/** The expression that goes with a pose. It comes as she takes the pose, and stays while she holds it. */
export class PoseFace {
  private readonly director = new FaceDirector()
  private shown: string | null = null

  /** How far past the viewer she looks with it; nothing when she looks where her head does. */
  get look(): FrameState['look'] {
    return LOOKS.get(this.shown)
  }
  /** How far her lids are shut, 0 to 1, and when that was. */
  private lids = 0
  private at = 0

  /** The frame with this expression on her face, or with what is left of the last one; the very state without any. */
  on(state: FrameState, name: string | null, now: number, channels: FaceChannels): FrameState {
    const step = (now - this.at) / SHUTTING
    this.at = now
    this.lids = clamp(this.lids + (name === ASLEEP ? step : -step), 0, 1)
    const felt = this.feeling(state, name === ASLEEP ? null : name, now, channels)
    return this.lids > 0 ? { ...felt, blink: { l: this.lids, r: this.lids } } : felt
  }

  private feeling(state: FrameState, name: string | null, now: number, channels: FaceChannels): FrameState {
    const { director } = this
    if (name !== this.shown) {
      this.shown = name
      director.clear()
      if (name) director.show(name, now, channelTest(channels), { madeFor: Number.POSITIVE_INFINITY })
    }
    if (!director.active) return state
    const {
      smile = 0,
      sad = 0,
      surprise = 0,
      anger = 0,
      presence = 0,
      channels: own = {},
    } = state.expression ?? {}
    // "Cross your arms and look furious": the smile that goes with the pose would show through.
    const face = fainter(director.frame(now, state.speaking), 1 - presence)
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
