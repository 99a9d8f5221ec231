import { DataTexture, FloatType, type Matrix4, RGBAFormat, Vector3, type Vector4 } from 'three'
import { clamp } from '../../skeleton/easing'
import type { SheetSpec } from './clearance-config'

/** How far apart its joints lie, metres: half as far shows no more, and takes four times as long. */
const SPACING = 0.039
/** A joint lies in the middle of the garment's vertices within about so much, metres: folds stay out of the sheet. */
const BLUR = 0.024
/** Vertices farther above or below it than this don't count, metres, and those farther beside it only this little. */
const NEAR = 3 * BLUR
const FAR = 1e-12
/** What is farther than this from her middle is a sleeve, metres. */
export const FARTHEST = 0.3
const TURN = 2 * Math.PI

const column = new Vector3()
const row = new Vector3()
const out = new Vector3()
const across = [0, 0, 0, 0]
const down = [0, 0, 0, 0]
const acrossSlope = [0, 0, 0, 0]
const downSlope = [0, 0, 0, 0]

/**
 * The hanging part of a garment as a smooth sheet round her, drawn by a net of joints in rows from its top to its hem.
 * The garment's vertices keep their places beside it, folds and all, wherever the joints go.
 */
export class ClothSheet {
  readonly rows: number
  readonly columns: number
  readonly isClosed: boolean
  /** Four numbers a joint, row by row: x, y and z in the model's space as she was loaded. */
  readonly rest: Float32Array
  /** The same, as they lie now. */
  readonly joints: Float32Array
  /** How flat the garment's own folds are pressed at each, 0 to 1. */
  readonly pressed: Float32Array
  /** How wide a column is where `frameAt` was last asked for, metres, and how flat it is pressed there. */
  width = 0
  flat = 0
  /**
   * What draws the sheet through them, at rest and now: it is as smooth as if these pulled it. How flat each is pressed is in
   * the fourth number.
   */
  private readonly restPulls: Float32Array
  private readonly pulls: Float32Array
  /** What the shader reads the second from. */
  readonly texture: DataTexture
  private readonly rise: number
  private readonly turn: number

  /** @param vertices Of the garment, three numbers each, in the model's space at rest. */
  constructor(
    readonly spec: SheetSpec,
    vertices: readonly number[],
  ) {
    const { top, hem, open } = spec
    const own: number[] = []
    for (let i = 0; i < vertices.length; i += 3) {
      const [x, y, z] = [vertices[i], vertices[i + 1], vertices[i + 2]]
      const off = Math.hypot(x, z)
      if (y < top + 2 * BLUR) own.push(angleOf(x, z), y, off)
    }
    this.isClosed = open === 0
    this.rows = Math.round((top - hem) / SPACING) + 1
    this.rise = (top - hem) / (this.rows - 1)
    const widest = Math.max(...own.filter((_, i) => i % 3 === 2))
    const spaces = Math.round(((TURN - 2 * open) * widest) / SPACING)
    this.columns = this.isClosed ? spaces : spaces + 1
    this.turn = (TURN - 2 * open) / spaces
    this.rest = new Float32Array(this.rows * this.columns * 4)
    for (let r = 0, at = 0; r < this.rows; r++) {
      const y = top - r * this.rise
      const beside = own.filter((_, i) => Math.abs(own[i - (i % 3) + 1] - y) <= NEAR)
      for (let c = 0; c < this.columns; c++, at += 4) {
        const angle = open + c * this.turn
        const off = offAt(beside, angle, y)
        this.rest.set([off * Math.sin(angle), y, off * Math.cos(angle), 1], at)
      }
    }
    this.joints = this.rest.slice()
    this.pressed = new Float32Array(this.rows * this.columns)
    this.restPulls = new Float32Array(this.rest.length)
    this.pulls = new Float32Array(this.rest.length)
    this.draw(this.rest, this.restPulls)
    this.draw(this.joints, this.pulls)
    this.texture = new DataTexture(this.pulls, this.columns, this.rows, RGBAFormat, FloatType)
    this.texture.needsUpdate = true
  }

  /** Brings the sheet to where its joints lie now. */
  update(): void {
    this.draw(this.joints, this.pulls)
    this.texture.needsUpdate = true
  }

  /** Where on the sheet a point of the resting model lies: the column in x, the row in y. */
  find({ x, y, z }: Vector3, place: Vector4): void {
    const { open, top } = this.spec
    const angle = angleOf(x, z)
    place.x = this.isClosed ? angle / this.turn : clamp((angle - open) / this.turn, 0, this.columns - 1)
    place.y = clamp((top - y) / this.rise, 0, this.rows - 1)
  }

  /** The sheet's own space at one of its places, now or at rest: x leads round her, y up, z out. */
  frameAt({ x, y }: Vector4, frame: Matrix4, when: 'now' | 'rest' = 'now'): Matrix4 {
    const joints = when === 'now' ? this.pulls : this.restPulls
    const [c, r] = [Math.floor(x), Math.floor(y)]
    spline(x - c, across, acrossSlope)
    spline(y - r, down, downSlope)
    let px = 0
    let py = 0
    let pz = 0
    this.flat = 0
    column.set(0, 0, 0)
    row.set(0, 0, 0)
    for (let j = 0; j < 4; j++) {
      const first = clamp(r + j - 1, 0, this.rows - 1) * this.columns
      for (let i = 0; i < 4; i++) {
        const at = 4 * (first + this.columnAt(c + i - 1))
        const [jx, jy, jz] = [joints[at], joints[at + 1], joints[at + 2]]
        const share = across[i] * down[j]
        px += share * jx
        py += share * jy
        pz += share * jz
        this.flat += share * joints[at + 3]
        const along = acrossSlope[i] * down[j]
        column.x += along * jx
        column.y += along * jy
        column.z += along * jz
        const rise = -across[i] * downSlope[j]
        row.x += rise * jx
        row.y += rise * jy
        row.z += rise * jz
      }
    }
    this.width = column.length()
    out.crossVectors(column, row).normalize()
    column.normalize()
    row.crossVectors(out, column)
    return frame.makeBasis(column, row, out).setPosition(px, py, pz)
  }

  /** Where it bends the pulls lie farther out than its joints: else it would cut through her knees. */
  private draw(joints: Float32Array, pulls: Float32Array): void {
    const { rows, columns, isClosed } = this
    const stride = 4 * columns
    for (let row = 0, at = 0; row < rows; row++) {
      for (let column = 0; column < columns; column++, at += 4) {
        const left = isClosed && column === 0 ? at + stride - 4 : at - 4
        const right = isClosed && column === columns - 1 ? at - stride + 4 : at + 4
        const isInside = isClosed || (column > 0 && column < columns - 1)
        for (let k = 0; k < 3; k++) {
          const here = joints[at + k]
          let bend = 0
          if (isInside) bend += 2 * here - joints[left + k] - joints[right + k]
          if (row > 0 && row < rows - 1) bend += 2 * here - joints[at - stride + k] - joints[at + stride + k]
          pulls[at + k] = here + bend / 6
        }
        pulls[at + 3] = this.pressed[at >> 2]
      }
    }
  }

  private columnAt(column: number): number {
    return this.isClosed ? (column + this.columns) % this.columns : clamp(column, 0, this.columns - 1)
  }
}

/** From straight ahead to her left and round her, radians. */
const angleOf = (x: number, z: number): number => (Math.atan2(x, z) + TURN) % TURN

/** Which of some points lies nearest to another. */
export function nearest(to: ArrayLike<number>, at: number, points: ArrayLike<number>, size: number): number {
  let best = 0
  let least = Number.POSITIVE_INFINITY
  for (let i = 0; i < points.length; i += size) {
    const off =
      (points[i] - to[at]) ** 2 + (points[i + 1] - to[at + 1]) ** 2 + (points[i + 2] - to[at + 2]) ** 2
    if (off >= least) continue
    least = off
    best = i / size
  }
  return best
}

/** How far from her middle the vertices about a place lie, given those about its height. */
function offAt(vertices: readonly number[], angle: number, y: number): number {
  let [sum, weights] = [0, 0]
  for (let i = 0; i < vertices.length; i += 3) {
    const above = vertices[i + 1] - y
    const turned = Math.abs(vertices[i] - angle)
    const beside = Math.min(turned, TURN - turned) * vertices[i + 2]
    const weight =
      beside > NEAR ? FAR : FAR + Math.exp(-(beside * beside + above * above) / (2 * BLUR * BLUR))
    sum += weight * vertices[i + 2]
    weights += weight
  }
  return sum / weights
}

/** What four neighbours in a row count for between the middle two, and how that changes on the way. */
function spline(t: number, shares: number[], slopes: number[]): void {
  const s = 1 - t
  shares[0] = (s * s * s) / 6
  shares[1] = (3 * t * t * t - 6 * t * t + 4) / 6
  shares[2] = (3 * s * s * s - 6 * s * s + 4) / 6
  shares[3] = (t * t * t) / 6
  slopes[0] = (-s * s) / 2
  slopes[1] = (3 * t * t - 4 * t) / 2
  slopes[2] = (4 * s - 3 * s * s) / 2
  slopes[3] = (t * t) / 2
}
