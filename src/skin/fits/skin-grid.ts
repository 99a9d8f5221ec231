const CELL = 0.025 // metres
/** Farther skin is not what a garment lies on, metres. */
const REACH = 0.04
const MOST = 4
/** So many cells each way from her middle. */
const HALF = 512

/** Vertices of her skin by place, to find those that a point of cloth lies on. */
export class SkinGrid {
  /** The vertices that the last search found, nearest first, and their squared distances in square metres. */
  readonly found = new Int32Array(MOST)
  readonly squares = new Float64Array(MOST)
  private readonly cells = new Map<number, number[]>()

  /** @param places Three numbers a vertex, metres. */
  constructor(
    private readonly places: Float32Array,
    isCounted: (vertex: number) => boolean,
  ) {
    for (let vertex = 0; vertex * 3 < places.length; vertex++) {
      if (!isCounted(vertex)) continue
      const [x, y, z] = places.subarray(vertex * 3)
      const key = keyOf(cellOf(x), cellOf(y), cellOf(z))
      const cell = this.cells.get(key)
      if (cell) cell.push(vertex)
      else this.cells.set(key, [vertex])
    }
  }

  /** Finds up to four vertices within 4 cm of a point, and tells how many. */
  search(x: number, y: number, z: number): number {
    let count = this.searchRing(x, y, z, 0, 0)
    count = this.searchRing(x, y, z, 1, count)
    // Only the cells around are sure to hold all that is nearer than a cell's width.
    const isSure = count === MOST && this.squares[MOST - 1] <= CELL ** 2
    return isSure ? count : this.searchRing(x, y, z, 2, count)
  }

  /** Looks through the cells that are exactly so many away. */
  private searchRing(x: number, y: number, z: number, ring: number, found: number): number {
    let count = found
    for (let i = -ring; i <= ring; i++) {
      for (let j = -ring; j <= ring; j++) {
        const isSide = Math.abs(i) === ring || Math.abs(j) === ring
        for (let k = -ring; k <= ring; k += isSide ? 1 : 2 * ring) {
          const cell = this.cells.get(keyOf(cellOf(x) + i, cellOf(y) + j, cellOf(z) + k))
          if (cell) for (const vertex of cell) count = this.consider(vertex, x, y, z, count)
        }
      }
    }
    return count
  }

  private consider(vertex: number, x: number, y: number, z: number, count: number): number {
    const { places, found, squares } = this
    const at = vertex * 3
    const square = (places[at] - x) ** 2 + (places[at + 1] - y) ** 2 + (places[at + 2] - z) ** 2
    if (square > REACH ** 2 || (count === MOST && square >= squares[MOST - 1])) return count
    let slot = Math.min(count, MOST - 1)
    for (; slot > 0 && squares[slot - 1] > square; slot--) {
      squares[slot] = squares[slot - 1]
      found[slot] = found[slot - 1]
    }
    squares[slot] = square
    found[slot] = vertex
    return Math.min(count + 1, MOST)
  }
}

const cellOf = (metres: number): number => Math.floor(metres / CELL) + HALF
const keyOf = (x: number, y: number, z: number): number => (x * 2 * HALF + y) * 2 * HALF + z
