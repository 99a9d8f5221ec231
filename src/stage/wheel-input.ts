/** What a wheel or a trackpad asks of her view: nearer by a factor, or a turn in radians. */
export type WheelInput = { readonly factor: number } | { readonly yaw: number; readonly pitch: number }

const LINE = 16 // pixels
/** One event never does more than this many pixels' worth. */
const MOST = Object.freeze({ pinch: 90, turn: 120 })
const PINCH = 0.0075 // natural logarithm of the factor, per pixel
const TURN = 0.006 // radians per pixel

/** `height` is the window's, which a wheel that counts in pages needs. */
export function wheelInput(
  event: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode' | 'ctrlKey'>,
  height: number,
): WheelInput {
  const unit = [1, LINE, height][event.deltaMode] ?? 1
  const moved = (delta: number, most: number): number =>
    Math.min(most, Math.max(-most, (Number.isFinite(delta) ? delta : 0) * unit))
  // A trackpad's pinch comes as a wheel with the control key.
  if (event.ctrlKey) return { factor: Math.exp(-PINCH * moved(event.deltaY, MOST.pinch)) }
  return { yaw: TURN * moved(event.deltaX, MOST.turn), pitch: -TURN * moved(event.deltaY, MOST.turn) }
}
