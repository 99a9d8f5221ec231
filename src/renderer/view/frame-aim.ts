import type { TalkOutput } from '../../talk/gestures/talking-trunk'
import type { Avatar3D } from '../avatar3d'
import type { FrameState } from '../frame-state'

const AHEAD = Object.freeze({ x: 0, y: 0 })

/**
 * Where head, eyes and chest go this frame once talking, a held prop and the look's own
 * switches have had their say. The state it is given is never changed.
 */
export function aimOf({ options }: Avatar3D, asked: FrameState, talking: TalkOutput | null): FrameState {
  const state = talking ? withTalk(asked, talking) : asked
  if (options?.heldProp()) return aheadWithProp(state)
  const follows = !options || options.enabled('followCursor')
  if (follows || state.audienceContact || state.cameraFocus) return state
  return { ...state, gaze: AHEAD, lookTarget: undefined, cameraFocus: false }
}

function withTalk(state: FrameState, { head, torso, look, brow }: TalkOutput): FrameState {
  const atTarget = state.lookTarget || state.audienceContact || state.cameraFocus
  // The head reads pitch downwards towards a target and upwards without one.
  const nod = atTarget ? head.pitch : -head.pitch
  const { yaw = 0, pitch = 0, roll = 0 } = state.head ?? {}
  return {
    ...state,
    head: { yaw: yaw + head.yaw, pitch: pitch + nod, roll: roll + head.roll },
    torso,
    look: state.look ? { x: state.look.x + look.x, y: state.look.y + look.y } : look,
    brow: (state.brow ?? 0) + brow,
  }
}

/** Her head stays with what she holds, the talk's nods included. */
function aheadWithProp(state: FrameState): FrameState {
  return {
    ...state,
    audienceContact: false,
    cameraFocus: false,
    lookTarget: undefined,
    gaze: AHEAD,
    head: undefined,
  }
}
