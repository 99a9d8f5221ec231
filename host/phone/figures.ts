/*
 * Draws the small stick figure on a pose's card as an SVG element. A pose's own drawing comes
 * first, then the one for its glyph, then the standing figure, so there is always something to
 * show.
 */
import { POSE_FIGURES } from './pose-figures'

/**
 * The centre of the head and the path data of body and limbs, both in the units of a 24 by 24 box.
 */
type Figure = readonly [x: number, y: number, limbs: string]

/** For poses without a figure of their own, by the names that the catalogue gives. */
const FIGURES: ReadonlyMap<string, Figure> = new Map<string, Figure>([
  ['stand', [12, 4, 'M12 6v5m0-5 2.5 3.5.5 3M12 6 9.5 9.5l-.5 3M12 11l1 5.5v5M12 11l-1 5.5v5']],
  ['still', [12, 5, 'M12 8v7M8.5 10.5l7 3m0-3-7 3M12 15l-2 6m2-6 2 6']],
  ['think', [12, 5, 'M12 8v7m0-5 4 2.5-2.5-4M12 10l-3.5 3.5 6-1M12 15l-3 6m3-6 3 6']],
  ['point', [11, 5, 'M11 8v7m0-5h9m-9 0-4 4m4 1-3 6m3-6 3 6']],
  ['wave', [12, 5, 'M12 8v7m0-5 5-2 1-4m-6 6-4 4m4 1-3 6m3-6 3 6']],
  ['bigwave', [12, 5, 'M12 8v7m0-5 6-6m-6 6L6 4m6 11-3 6m3-6 3 6']],
  ['bow', [17.5, 9, 'M15 10 8.5 12.5M13 11l1.5 5m-6-3.5L8 21m.5-8.5 3 8.5']],
  ['sit', [9, 5, 'M9 8v6.5m0-4 4.5 2M9 14.5h6.5V21']],
  ['lie', [4.5, 14, 'M7.5 14.5H14l3-3.5 3 4.5M9 14.5l4-3M3 18.5h18']],
  ['walk', [12, 5, 'M12 8l-.5 7m.5-5 4 3m-4-3-4 3m3.5 2 3.5 2.5V21m-3.5-6L8.5 18l-2 3']],
  ['jump', [12, 4.5, 'M12 7.5v6m0-4 5-3.5m-5 3.5L7 6m5 7.5 4 1.5-1.5 3.5m-2.5-5-4 1.5 1.5 3.5M9 21.5h6']],
  ['dance', [11, 5, 'M11 8l1 6.5M11.3 10l5-1.5 1-3.5m-6 5-4.3 1L5.5 15m6.5-.5 4 2.5-1 4m-3-6.5L8.5 21']],
  ['confuse', [12, 5, 'M12 8v7m0-5-4 2.5-3-3m7 .5 4 2.5 3-3M12 15l-3 6m3-6 3 6']],
  ['heart', [12, 5, 'M12 8v7m0-5 3.5 2-3.5.5M12 10l-4 4m4 1-3 6m3-6 3 6']],
])

/**
 * Each entry is an id followed by the three parts of a figure. If an id came twice, the later
 * entry would win.
 */
const OWN: ReadonlyMap<string, Figure> = new Map(POSE_FIGURES.map(([id, ...figure]) => [id, figure]))

/**
 * Elements made without this namespace would be plain HTML ones, and nothing would be drawn.
 */
const SVG = 'http://www.w3.org/2000/svg'

/** What a pose's card shows. */
export interface PoseFigure {
  /** The pose's id. */
  readonly pose: string
  /** A name from the catalogue, for poses that nobody has drawn; an unknown one stands. */
  readonly glyph: string
}

export function drawFigure({ pose, glyph }: PoseFigure): SVGElement {
  // A pose without a drawing and with the glyph `sit` gets its head at 9, 5. The `!` holds only as
  // long as `stand` stays in the table.
  const [x, y, limbs] = OWN.get(pose) ?? FIGURES.get(glyph) ?? FIGURES.get('stand')!
  const drawing = document.createElementNS(SVG, 'svg')
  drawing.setAttribute('viewBox', '0 0 24 24')
  // Screen readers skip the drawing, so it can't serve as the pose's name.
  drawing.setAttribute('aria-hidden', 'true')
  const head = document.createElementNS(SVG, 'circle')
  for (const [key, value] of Object.entries({ cx: x, cy: y, r: 2.3 })) head.setAttribute(key, String(value))
  const body = document.createElementNS(SVG, 'path')
  body.setAttribute('d', limbs)
  drawing.append(head, body)
  return drawing
}
