import { crc32, deflateSync } from 'node:zlib'
import type { Picture } from './png'

/** A palette could hold 256, but nobody sees the last quarter of them, and every one makes the file longer. */
const COLOURS = 192
/** Channels are compared in steps of this many bits when colours are chosen. */
const BITS = 5
const SHIFT = 8 - BITS

/**
 * The picture as a PNG of a few colours, each with its own transparency: about a third of the size.
 * Made for fine, noisy paint such as fur, where the steps between colours can't be seen.
 */
export function palettePng({ width, height, pixels }: Picture): Uint8Array {
  const counts = new Map<number, number>()
  for (let i = 0; i < pixels.length; i += 4) {
    const cell = cellOf(pixels, i)
    counts.set(cell, (counts.get(cell) ?? 0) + 1)
  }
  const boxes = chooseBoxes([...counts])
  const paletteOf = new Map(boxes.flatMap((box, index) => box.map(([cell]) => [cell, index] as const)))
  const palette = averages(pixels, paletteOf, boxes.length)
  const rows = new Uint8Array((width + 1) * height) // each row begins with its filter: none
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      rows[y * (width + 1) + x + 1] = paletteOf.get(cellOf(pixels, (y * width + x) * 4))!
  const header = new DataView(new ArrayBuffer(13))
  header.setUint32(0, width)
  header.setUint32(4, height)
  header.setUint8(8, 8) // bits a pixel
  header.setUint8(9, 3) // a palette
  return Buffer.concat([
    Uint8Array.from([137, 80, 78, 71, 13, 10, 26, 10]),
    chunk('IHDR', new Uint8Array(header.buffer)),
    chunk('PLTE', Uint8Array.from(palette.flatMap((colour) => colour.slice(0, 3)))),
    chunk('tRNS', Uint8Array.from(palette.map((colour) => colour[3]))),
    chunk('IDAT', deflateSync(rows, { level: 9, memLevel: 9 })),
    chunk('IEND', new Uint8Array()),
  ])
}

const cellOf = (pixels: Uint8Array, i: number): number =>
  ((pixels[i] >> SHIFT) << (3 * BITS)) |
  ((pixels[i + 1] >> SHIFT) << (2 * BITS)) |
  ((pixels[i + 2] >> SHIFT) << BITS) |
  (pixels[i + 3] >> SHIFT)

type Counted = readonly [cell: number, count: number]

const channel = (cell: number, k: number) => (cell >> (BITS * (3 - k))) & ((1 << BITS) - 1)

/** Splits the colours in use into boxes, always the one whose pixels differ most, at their middle. */
function chooseBoxes(cells: Counted[]): Counted[][] {
  const boxes = [measured(cells)]
  while (boxes.length < COLOURS) {
    const worst = boxes.reduce((a, b) => (b.error > a.error ? b : a))
    if (worst.error <= 0) break
    const { cells, axis, mean } = worst
    const low = cells.filter(([cell]) => channel(cell, axis) <= mean)
    const high = cells.filter(([cell]) => channel(cell, axis) > mean)
    boxes.splice(boxes.indexOf(worst), 1, measured(low), measured(high))
  }
  return boxes.map((box) => box.cells)
}

/** The channel in which a box's pixels differ most, its mean there, and the squared error it stands for. */
function measured(cells: Counted[]) {
  const total = cells.reduce((sum, [, count]) => sum + count, 0)
  const spreads = [0, 1, 2, 3].map((axis) => {
    const mean = cells.reduce((sum, [cell, count]) => sum + channel(cell, axis) * count, 0) / total
    const error = cells.reduce((sum, [cell, count]) => sum + (channel(cell, axis) - mean) ** 2 * count, 0)
    return { axis, mean, error }
  })
  return { cells, ...spreads.reduce((a, b) => (b.error > a.error ? b : a)) }
}

function averages(pixels: Uint8Array, paletteOf: ReadonlyMap<number, number>, size: number): number[][] {
  const sums = Array.from({ length: size }, () => [0, 0, 0, 0, 0])
  for (let i = 0; i < pixels.length; i += 4) {
    const sum = sums[paletteOf.get(cellOf(pixels, i))!]
    for (let k = 0; k < 4; k++) sum[k] += pixels[i + k]
    sum[4]++
  }
  return sums.map((sum) => sum.slice(0, 4).map((v) => Math.round(v / sum[4])))
}

function chunk(name: string, data: Uint8Array): Uint8Array {
  const body = Buffer.concat([Buffer.from(name, 'latin1'), data])
  const framed = Buffer.alloc(body.length + 8)
  framed.writeUInt32BE(data.length, 0)
  framed.set(body, 4)
  framed.writeUInt32BE(crc32(body), body.length + 4)
  return framed
}
