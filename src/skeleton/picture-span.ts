import type { Box3, Matrix4, Vector3 } from 'three'

/** A part of the picture, in logical pixels. */
export interface ScreenRect {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The rectangle of the picture that boxes and points cover, in logical pixels. */
export class Picture {
  private left = Number.POSITIVE_INFINITY
  private top = Number.POSITIVE_INFINITY
  private right = Number.NEGATIVE_INFINITY
  private bottom = Number.NEGATIVE_INFINITY

  constructor(
    protected readonly width: number,
    protected readonly height: number,
  ) {}

  /** Adds a box, each side pushed out by `grow`, that `map` carries into clip coordinates. */
  add(box: Box3, grow: number, map: Matrix4): void {
    const e = map.elements
    const { min, max } = box
    const x = min.x - grow
    const y = min.y - grow
    const z = min.z - grow
    const dx = max.x + grow - x
    const dy = max.y + grow - y
    const dz = max.z + grow - z
    let { left, top, right, bottom } = this
    // Clip coordinates are affine in the corner: one mapped corner and three mapped edges give all eight.
    const cx = e[0] * x + e[4] * y + e[8] * z + e[12]
    const cy = e[1] * x + e[5] * y + e[9] * z + e[13]
    const cw = e[3] * x + e[7] * y + e[11] * z + e[15]
    for (let i = 0; i < 8; i++) {
      const ex = i & 1 ? dx : 0
      const ey = i & 2 ? dy : 0
      const ez = i & 4 ? dz : 0
      const w = cw + e[3] * ex + e[7] * ey + e[11] * ez
      const px = (((cx + e[0] * ex + e[4] * ey + e[8] * ez) / w + 1) / 2) * this.width
      const py = ((1 - (cy + e[1] * ex + e[5] * ey + e[9] * ez) / w) / 2) * this.height
      if (px < left) left = px
      if (px > right) right = px
      if (py < top) top = py
      if (py > bottom) bottom = py
    }
    this.left = left
    this.top = top
    this.right = right
    this.bottom = bottom
  }

  clear(): void {
    this.left = this.top = Number.POSITIVE_INFINITY
    this.right = this.bottom = Number.NEGATIVE_INFINITY
  }

  /** Whether it reaches as far to every side as another one. */
  holds({ left, top, right, bottom }: Picture): boolean {
    return this.left <= left && this.top <= top && this.right >= right && this.bottom >= bottom
  }

  /** Adds a point that `map` carries into clip coordinates. */
  addPoint({ x, y, z }: Vector3, { elements: e }: Matrix4): void {
    const w = e[3] * x + e[7] * y + e[11] * z + e[15]
    const px = (((e[0] * x + e[4] * y + e[8] * z + e[12]) / w + 1) / 2) * this.width
    const py = ((1 - (e[1] * x + e[5] * y + e[9] * z + e[13]) / w) / 2) * this.height
    this.left = Math.min(this.left, px)
    this.right = Math.max(this.right, px)
    this.top = Math.min(this.top, py)
    this.bottom = Math.max(this.bottom, py)
  }

  rect(): ScreenRect | null {
    const { left, top, right, bottom } = this
    return [left, top, right, bottom].every(Number.isFinite) ? { left, top, right, bottom } : null
  }
}

/**
 * The same by her outermost vertices. Her joints come first: they lie inside of her, few boxes reach out of what they
 * span, and only those are looked at closely.
 */
export class Span extends Picture {
  private readonly rough = new Picture(this.width, this.height)

  /** Adds what lies in a box. `map` carries both into clip coordinates. */
  addShape(box: Box3, map: Matrix4, tips: () => readonly Vector3[]): void {
    this.rough.clear()
    this.rough.add(box, 0, map)
    if (this.holds(this.rough)) return
    for (const tip of tips()) this.addPoint(tip, map)
  }
}
