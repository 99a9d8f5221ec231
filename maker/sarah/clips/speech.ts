import type { Act } from '../../person/acting/act'
import { type Strokes, spoken, struck, type Waiting } from '../../person/acting/speech'
import { LOOSE } from './gestures'
import { alive, type Life } from './life'

/** Keyframes a second: what speaking hands need, and a fifth less to download than other clips. */
const FPS = 24

/**
 * A clip of speaking, told by what hands and body do on its words. It begins and ends with her hands where they wait,
 * so that any part of it can follow any other.
 */
export function speech(
  waits: Waiting,
  words: Strokes,
  life: Life,
  { layers = [], beats = [], ...more }: Partial<Act> = {},
): Act {
  return {
    fps: FPS,
    ...more,
    seconds: life.seconds,
    beats: [...spoken(words, waits, life.seconds, LOOSE), ...beats],
    layers: [alive(life), struck(words), ...layers],
  }
}

/** A speaker who leans into what she says and stands with soft knees. The page sets her upright. */
export const LEANING: Partial<Act> = {
  wristReference: 'donor-palm-thumb-and-normal',
  layers: [() => ({ body: { y: -3, pitch: 3, z: -1.5 }, spine: { pitch: 7 }, head: { pitch: 1 } })],
}
