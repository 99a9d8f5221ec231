import type { Act } from '../../person/acting/act'
import { type Strokes, spoken, struck } from '../../person/acting/speech'
import { LOOSE } from './gestures'
import { alive, type Life } from './life'

/** Keyframes a second: what speaking hands need, and a fifth less to download than other clips. */
const FPS = 24

/** A clip of speaking, told by what hands and body do on its words. */
export function speech(
  words: Strokes,
  life: Life,
  { layers = [], beats = [], ...more }: Partial<Act> = {},
): Act {
  return {
    fps: FPS,
    ...more,
    seconds: life.seconds,
    beats: [...spoken(words, LOOSE), ...beats],
    layers: [alive(life), struck(words), ...layers],
  }
}

/** A speaker who leans into what she says and stands with soft knees. The page sets her upright. */
export const LEANING: Partial<Act> = {
  wristReference: 'donor-palm-thumb-and-normal',
  layers: [() => ({ body: { y: -3, pitch: 3, z: -1.5 }, spine: { pitch: 7 }, head: { pitch: 1 } })],
}
