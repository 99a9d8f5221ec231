import { authoredShowing, handsLeaveAlone } from '../../options/artist-gate'
import { smoother } from '../../skeleton/talk-smooth'
import type { AvatarHands } from '../avatar3d-hands'
import type { BonePoses } from '../fingers/bone-poses'

/** How long the layer takes to leave her to the artist's frames, and to take her again, ms. */
const FADE_MS = 350
/** A count begins faster than that, so the layer takes her in a third of the time. */
const COUNT_FADE = FADE_MS / 3
/** A fade that nobody steps any more stops holding the frame rate up after this, ms. */
const STALLED = 2 * FADE_MS
/** She talks less than this: not at all. */
const SILENT = 0.001

/** Where she is between the artist's frames and the layer's. Page time in ms. */
export interface Fade {
  /** As the layer last showed her, and when; null before it ever did. */
  readonly written: BonePoses
  writtenAt: number | null
  /** Since when the layer leaves her; null while it has her and once it is gone. */
  fadeAt: number | null
  /** The way back in: since when, for how long, and how much of the layer still showed then. */
  taking: { readonly at: number; readonly ms: number; readonly from: number } | null
  /** As the body wrote her in this frame; kept while the layer takes her. */
  readonly body: BonePoses
}

/**
 * Whether the layer leaves this frame alone: she stands as the artist posed her, quiet and with nothing asked
 * of her hands, or a talking clip shows exactly as authored.
 */
export function gate(hands: AvatarHands, now: number): boolean {
  const { avatar, fade, gestures } = hands
  const talk = avatar.talkLayer
  const quiet = hands.talking <= SILENT && (!talk || talk.busy() || talk.quiet(now))
  const asked = gestures.l !== null || gestures.r !== null
  const leave =
    handsLeaveAlone({ authored: authoredShowing(avatar), quiet, gestures: asked }) ||
    talk?.untouched(now) === true
  if (leave && !hands.leave) {
    // Counted from then: after a long frame her body may be on the floor, and arms from before it still standing.
    fade.fadeAt = fade.writtenAt
    fade.taking = null
  }
  if (!leave && hands.leave) {
    takeAgain(hands, now, talk?.style === 'clips' && talk.countUp(now / 1000) ? COUNT_FADE : FADE_MS)
  }
  if (!leave) fade.fadeAt = null
  hands.leave = leave
  return leave
}

/** Begins again from the frame she shows, or from the layer's own last one while some of that still shows. */
function takeAgain(hands: AvatarHands, now: number, ms: number): void {
  const { fade } = hands
  const from = fade.fadeAt === null ? 0 : 1 - smoother((now - fade.fadeAt) / FADE_MS)
  fade.taking = from < 1 ? { at: now, ms, from } : null
  if (from > 0) {
    // Begun from the body's frame, her hands would leap there from what is left of the layer's.
    fade.body.take()
    hands.mix(fade.written, 0)
  }
  hands.forget()
  hands.avatar.inertia?.seed()
  if (from > 0) hands.mix(fade.body, 0)
}

/** Takes her from what the layer last showed to the artist's frame, and then leaves her alone. */
export function fadeOut(hands: AvatarHands, now: number): void {
  const { fade } = hands
  if (fade.fadeAt === null) return
  const k = smoother((now - fade.fadeAt) / FADE_MS)
  if (k < 1) hands.mix(fade.written, k)
  else fade.fadeAt = null
}

/** Takes her from the body's frame to the layer's. */
export function fadeIn(hands: AvatarHands, now: number): void {
  const { fade } = hands
  if (!fade.taking) return
  const { at, ms, from } = fade.taking
  const k = from + (1 - from) * smoother((now - at) / ms)
  if (k < 1) hands.mix(fade.body, k)
  else fade.taking = null
}

/** Whether a fade runs. One that nobody steps any more doesn't count for ever. */
export function isFading({ fadeAt, taking }: Fade, now: number): boolean {
  const since = taking?.at ?? fadeAt
  return since !== null && now - since < STALLED
}
