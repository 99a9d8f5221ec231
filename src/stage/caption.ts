/*
 * Draws a caption onto a frame: it wraps the text, sizes a plate to the resulting lines, and
 * writes the speaker and the lines from top to bottom. Sizes are shares of the frame, apart from
 * the corner radius, so the layout scales with the picture.
 */
import type { Canvas2D } from './studio-set'

export interface Caption {
  readonly text: string
  /** Who says it. */
  readonly who?: string
}

const MOST_LINES = 4
const FONT = 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif'
/** In parts of the frame's height. */
const TALL = Object.freeze({ text: 0.034, who: 0.03, line: 0.046, padding: 0.04, below: 0.05, drop: 0.004 })
/** In parts of the frame's width. */
const WIDE = Object.freeze({ text: 0.82, box: 0.88, boxLeft: 0.06, textLeft: 0.09 })
const CORNER = 14 // pixels

/** Writes what is said on a dark plate at the foot of a frame. */
export function drawCaption(
  context: Canvas2D,
  { text, who }: Caption,
  { width, height }: { readonly width: number; readonly height: number },
): void {
  const plain = `${Math.round(TALL.text * height)}px ${FONT}`
  context.font = plain
  context.textBaseline = 'alphabetic'
  // The font must be set before this, because measuring uses the context's current font.
  const lines = wrap(context, text, WIDE.text * width)
  const step = Math.round(TALL.line * height)
  // At height 1000, two lines and a speaker take 3 × 46 + 40 = 178 pixels, so the plate starts at
  // 1000 - 178 - 50 = 772.
  const tall = step * (lines.length + (who ? 1 : 0)) + Math.round(TALL.padding * height)
  const top = height - tall - Math.round(TALL.below * height)
  context.fillStyle = 'rgba(0,0,0,.55)'
  context.beginPath()
  context.roundRect(WIDE.boxLeft * width, top, WIDE.box * width, tall, CORNER)
  context.fill()

  const left = WIDE.textLeft * width
  let baseline = top + step + Math.round(TALL.drop * height)
  if (who) {
    context.font = `600 ${Math.round(TALL.who * height)}px ${FONT}`
    context.fillStyle = '#ffe8a3'
    context.fillText(`${who}: `, left, baseline)
    baseline += step
  }
  // The speaker's name has changed the font, and the lines were measured in the plain one.
  context.font = plain
  context.fillStyle = '#fff'
  for (const line of lines) {
    context.fillText(line, left, baseline)
    baseline += step
  }
}

/** Breaks a text into at most four lines; one without spaces breaks between letters. */
export function wrap(context: Pick<Canvas2D, 'measureText'>, text: string, most: number): string[] {
  const fits = (line: string): boolean => context.measureText(line).width <= most
  // Words are joined first, then lines still too wide are split by letters. The rest of a split
  // word therefore isn't joined by the next word, and text beyond four lines is dropped.
  return fill(text.split(/\s+/).filter(Boolean), ' ', fits)
    .flatMap((line) => (fits(line) ? [line] : fill([...line], '', fits)))
    .slice(0, MOST_LINES)
}

function fill(pieces: readonly string[], between: string, fits: (line: string) => boolean): string[] {
  const lines: string[] = []
  for (const piece of pieces) {
    const longer = lines.length > 0 ? `${lines.at(-1)}${between}${piece}` : null
    // A piece that doesn't fit starts a new line even if it is too wide by itself, so nothing is
    // lost here.
    if (longer !== null && fits(longer)) lines[lines.length - 1] = longer
    else lines.push(piece)
  }
  return lines
}
