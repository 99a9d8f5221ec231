import type { GestureId } from './meaning-gestures'

/** A direction or a place in her body's frame: forward, out to the hand's own side, up. */
export type BodyVector = readonly [forward: number, out: number, up: number]

/** Where a meaning gesture puts a hand. */
export interface GesturePlace {
  readonly hands: 'one' | 'both'
  /** Where the wrist goes, from its shoulder in lengths of her arm; null for the skin of her chest. */
  readonly wrist: BodyVector | null
  /** Where the fingers point, and where the palm faces. */
  readonly fingers: BodyVector
  readonly palm: BodyVector
  /** Where the elbow keeps to. */
  readonly elbow: BodyVector
  /** How long it stays up after its apex, seconds. */
  readonly hold: number
  /** Her shoulders rise with it. */
  readonly shrugs?: true
}

/** Low and a little out. */
const ELBOW: BodyVector = [-0.25, 0.45, -1]

const FORWARD: BodyVector = [1, 0.25, 0]
const UP: BodyVector = [0, 0, 1]
const IN: BodyVector = [0, -1, 0]

export const PLACES: Readonly<Record<Exclude<GestureId, 'none'>, GesturePlace>> = Object.freeze({
  open: { hands: 'both', wrist: [0.55, 0.28, -0.6], palm: UP, fingers: FORWARD, elbow: ELBOW, hold: 1.6 },
  count: {
    hands: 'one',
    // Beside her chin, and near enough for the whole forearm to be in the picture of a call.
    wrist: [0.46, 0.04, -0.12],
    palm: [1, 0, 0],
    fingers: [0.05, 0, 1],
    // The forearm slopes up from a low elbow.
    elbow: [0, 0.4, -0.92],
    hold: 3,
  },
  point: { hands: 'one', wrist: [0.72, 0.2, -0.4], palm: IN, fingers: FORWARD, elbow: ELBOW, hold: 1.1 },
  shrug: {
    hands: 'both',
    wrist: [0.46, 0.3, -0.6],
    palm: UP,
    fingers: [0.6, 1, 0],
    elbow: ELBOW,
    hold: 0.7,
    shrugs: true,
  },
  chest: {
    hands: 'one',
    wrist: null,
    palm: [-1, 0, 0],
    // Across her, and up with her chest, which slopes back.
    fingers: [-0.6, -0.8, 0.55],
    // Before her, or the forearm would point the fingers away from her; and low, or it would bar her like a gate.
    elbow: [0.7, 0.6, -1],
    hold: 1.8,
  },
  pinch: {
    hands: 'one',
    wrist: [0.6, 0.14, -0.44],
    palm: IN,
    fingers: [1, 0, 0.5],
    elbow: ELBOW,
    hold: 1.2,
  },
  firm: { hands: 'one', wrist: [0.55, 0.18, -0.55], palm: IN, fingers: FORWARD, elbow: ELBOW, hold: 1 },
})

/** The place of a gesture; null for one that has none. */
export function gesturePlace(gesture: GestureId): GesturePlace | null {
  return gesture === 'none' ? null : PLACES[gesture]
}
