import { isChosen } from '../options/artist-gate'
import { POSE_KEYS } from '../options/look-selection'
import type { AvatarTalk } from './avatar-talk'
import { HEARD } from './voice-times'

/** One frame, as every part of the talk layer sees it. */
export interface TalkFrame {
  /** Page time, ms, and the same in seconds. */
  now: number
  t: number
  /** Since the last frame, seconds. */
  dt: number
  /** She is speaking. */
  talking: boolean
  /** She spoke a moment ago. */
  recent: boolean
  /** Something else has her body. */
  busy: boolean
  reduce: boolean
  /** Her arms are the talk layer's. */
  free: boolean
}

/** The longest step that springs take, and the first one, seconds. */
const STEP = Object.freeze({ most: 0.1, first: 1 / 60 })

export const newTalkFrame = (): TalkFrame => ({
  now: 0,
  t: Number.NEGATIVE_INFINITY,
  dt: STEP.first,
  talking: false,
  recent: false,
  busy: false,
  reduce: false,
  free: false,
})

/** Brings the frame up to `now` (ms), and her to the stance she talks from when she begins to speak in another. */
export function beginFrame(talk: AvatarTalk, frame: TalkFrame, now: number, reduce: boolean): void {
  const t = now / 1000
  frame.dt = Number.isFinite(frame.t) ? Math.min(STEP.most, Math.max(0, t - frame.t)) : STEP.first
  frame.now = now
  frame.t = t
  frame.talking = t - talk.lastVoice < HEARD.speaking
  frame.recent = t - talk.lastVoice < HEARD.lately
  frame.reduce = reduce
  const { standing, transition } = talk.options
  // The page does so as a conversation begins; speech may also come without one.
  if (frame.talking && standing && !transition && POSE_KEYS.some((key) => isChosen(standing[key]))) {
    talk.enterNatural(now)
  }
  frame.busy = talk.busy()
  frame.free = !frame.busy && !reduce
}
