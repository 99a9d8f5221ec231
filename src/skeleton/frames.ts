import { type Bone, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'

/**
 * One bone's transform relative to its parent node, in metres.
 * `compose(p, q, s) × residual = m` always holds.
 */
export interface Frame {
  readonly m: Matrix4
  readonly p: Vector3
  /** A unit quaternion, also where the matrix is sheared. */
  readonly q: Quaternion
  readonly s: Vector3
  /** The shear and uneven stretch that position, rotation and scale cannot hold. */
  readonly residual: Matrix4
}

/**
 * A whole pose: one frame per `BoneRecord`, in the bones' order.
 *
 * A list never changes once handed on: the blends remember what they read of a list by its identity. Its frames
 * last too, but for those of a `PoseScratch`, in which layers make the poses that they make in every frame of hers.
 * Those are good until the layer makes its next pose. Whoever keeps a pose for longer keeps `kept(pose)`.
 */
export type Frames = readonly Frame[]

/** One bone under pose control. A controlled parent comes before its children in the list. */
export interface BoneRecord {
  readonly node: Bone
  /** The name as the model's file spells it, such as "c_thigh_twist.l". */
  readonly name: string
  /** The authored rest matrix in the model's space. */
  readonly world: Matrix4
  /** The authored rest frame, before her arms were relaxed or any stance was written. */
  readonly rest: Frame
}

/** The space that a bone's frames are relative to, in the model's space, with its parents at rest. */
export function parentSpace({ world, rest }: BoneRecord): Matrix4 {
  return rest.m.clone().invert().premultiply(world)
}

/** Two matrices closer than this in every element count as the same. */
const SAME = 1e-5

/** The frame of a local matrix, of which it keeps its own copy. */
export function parts(matrix: Matrix4): Frame {
  return new OwnFrame().set(matrix)
}

/** A frame that its maker fills. It splits its matrix when somebody asks: most frames only go on to the next step. */
export class OwnFrame implements Frame {
  readonly m = new Matrix4()
  private place: Vector3 | null = null
  private turn: Quaternion | null = null
  private stretch = UNIT
  private beyond = NO_SHEAR
  private isSplit = false

  /** @param lasts Whether nobody fills it again once it was handed on. */
  constructor(readonly lasts = true) {}

  get p(): Vector3 {
    return this.split().place!
  }

  get q(): Quaternion {
    return this.split().turn!
  }

  get s(): Vector3 {
    return this.split().stretch
  }

  get residual(): Matrix4 {
    return this.split().beyond
  }

  /** Takes on a matrix, of which it keeps its own copy. */
  set(matrix: Matrix4): this {
    this.m.copy(matrix)
    this.isSplit = false
    return this
  }

  /** Takes on these parts, of which it keeps its own copies. */
  setParts(p: Vector3, q: Quaternion, s: Vector3, residual = NO_SHEAR): this {
    this.m.compose(p, q, s)
    if (residual === NO_SHEAR) return this.keepParts(p, q, s, residual)
    // Whoever reads a sheared matrix finds other parts in it than these.
    this.m.multiply(residual)
    this.isSplit = false
    return this
  }

  /** Takes on another frame, moved by so much in its parent's space, metres. */
  setMoved({ m }: Frame, { x, y, z }: Vector3): this {
    this.set(m)
    const { elements } = this.m
    elements[12] += x
    elements[13] += y
    elements[14] += z
    return this
  }

  /** The same frame for good. */
  kept(): Frame {
    if (this.lasts) return this
    const copy = new OwnFrame().set(this.m)
    if (this.isSplit) copy.keepParts(this.p, this.q, this.s, this.residual)
    return copy
  }

  private split(): this {
    if (this.isSplit) return this
    readParts(this.m, position, rotation, scale)
    rigid.compose(position, rotation, scale)
    const residual = isNearly(rigid, this.m) ? NO_SHEAR : rigid.invert().multiply(this.m)
    return this.keepParts(position, rotation, scale, residual)
  }

  private keepParts(p: Vector3, q: Quaternion, s: Vector3, residual: Matrix4): this {
    this.place ??= new Vector3()
    this.place.copy(p)
    this.turn ??= new Quaternion()
    this.turn.copy(q)
    this.stretch = isUnit(s) ? UNIT : ownCopy(this.stretch, s, UNIT)
    this.beyond = residual === NO_SHEAR ? NO_SHEAR : ownCopy(this.beyond, residual, NO_SHEAR)
    this.isSplit = true
    return this
  }
}

/** `value` in what already holds one, unless that is the one that all frames share. */
function ownCopy<T extends Vector3 | Matrix4>(own: T, value: T, shared: T): T {
  return (own === shared ? value.clone() : own.copy(value as Vector3 & Matrix4)) as T
}

/** Where a blend gets the frames that it fills. */
export interface FrameSource {
  next(): OwnFrame
}

/** For poses that last. */
export const LASTING: FrameSource = Object.freeze({ next: () => new OwnFrame() })

/** For the poses that a layer makes in every frame of hers: the same frames, filled again after each `begin`. */
export class PoseScratch implements FrameSource {
  private readonly frames: OwnFrame[] = []
  private taken = 0

  /** Ends every pose that was made of its frames. */
  begin(): this {
    this.taken = 0
    return this
  }

  next(): OwnFrame {
    this.frames[this.taken] ??= new OwnFrame(false)
    return this.frames[this.taken++]
  }
}

/** The same pose for good: the very list where all of its frames last. */
export function kept(frames: Frames): Frames {
  const lasting = frames.map((frame) => (frame instanceof OwnFrame ? frame.kept() : frame))
  return lasting.every((frame, i) => frame === frames[i]) ? frames : lasting
}

function readParts(m: Matrix4, p: Vector3, q: Quaternion, s: Vector3): void {
  m.decompose(p, q, s)
  // The axes of a sheared matrix are not square to each other, and the rotation read from them is not unit.
  q.normalize()
}

const rigid = new Matrix4()
/** What nearly every frame has beyond its parts: nothing. They all share it. */
const NO_SHEAR = new Matrix4()
/** Far below anything that shows, far above what splitting a matrix rounds off. */
const ROUNDING = 1e-9

/** The size of nearly every bone. They all share it. */
const UNIT = new Vector3(1, 1, 1)

const isUnit = ({ x, y, z }: Vector3): boolean =>
  Math.abs(x - 1) < ROUNDING && Math.abs(y - 1) < ROUNDING && Math.abs(z - 1) < ROUNDING

function isNearly(a: Matrix4, b: Matrix4): boolean {
  for (let i = 0; i < 16; i++) if (Math.abs(a.elements[i] - b.elements[i]) > ROUNDING) return false
  return true
}

/** An independent frame with the same matrix. */
export function copy(frame: Frame): Frame {
  return parts(frame.m)
}

const position = new Vector3()
const rotation = new Quaternion()
const scale = new Vector3()
const shear = new Matrix4()

/** Puts a node into a frame. Most frames are shown once, so their parts are not kept for it. */
export function putInto(node: Object3D, { m }: Frame): void {
  readParts(m, position, rotation, scale)
  node.position.copy(position)
  node.quaternion.copy(rotation)
  node.scale.copy(scale)
  node.matrix.copy(m)
  node.matrixWorldNeedsUpdate = true
}

/** Writes the matrix a fraction of the way between two frames into `out`: exactly either one's at its end. */
export function mix(a: Frame, b: Frame, t: number, out = new Matrix4()): Matrix4 {
  if (turnsAlike(a.m, b.m)) return mixStraight(a.m, b.m, t, out)
  position.lerpVectors(a.p, b.p, t)
  rotation.slerpQuaternions(a.q, b.q, t)
  scale.lerpVectors(a.s, b.s, t)
  return mixShear(a, b, t, out.compose(position, rotation, scale))
}

/** Fills `out` with the frame a fraction of the way between two. */
export function mixFrame(a: Frame, b: Frame, t: number, out: OwnFrame): Frame {
  if (turnsAlike(a.m, b.m)) return out.set(mixStraight(a.m, b.m, t, mixed))
  position.lerpVectors(a.p, b.p, t)
  rotation.slerpQuaternions(a.q, b.q, t)
  scale.lerpVectors(a.s, b.s, t)
  if (a.residual === b.residual) return out.setParts(position, rotation, scale, a.residual)
  return out.set(mixShear(a, b, t, mixed.compose(position, rotation, scale)))
}

const mixed = new Matrix4()

/** Turns that differ by less are mixed as plain numbers: that is off by an eighth of the square. */
const ALIKE = 1e-3 // radians

function turnsAlike({ elements: a }: Matrix4, { elements: b }: Matrix4): boolean {
  for (let i = 0; i < 11; i++) if (Math.abs(a[i] - b[i]) > ALIKE) return false
  return true
}

function mixStraight({ elements: a }: Matrix4, { elements: b }: Matrix4, t: number, out: Matrix4): Matrix4 {
  for (let i = 0; i < 16; i++) out.elements[i] = a[i] + (b[i] - a[i]) * t
  return out
}

/** Gives a matrix what two frames have beyond their parts, a fraction of the way between them. */
export function mixShear(a: Frame, b: Frame, t: number, out: Matrix4): Matrix4 {
  if (a.residual === b.residual && a.residual === NO_SHEAR) return out
  const [from, to] = [a.residual.elements, b.residual.elements]
  for (let i = 0; i < 16; i++) shear.elements[i] = from[i] + (to[i] - from[i]) * t
  return out.multiply(shear)
}

/** Whether two poses show the same: every matrix element within 1e-5. */
export function sameFrames(a: Frames | null | undefined, b: Frames | null | undefined): boolean {
  if (!a || !b || a.length !== b.length) return false
  return a.every((frame, i) => frame === b[i] || sameMatrix(frame?.m, b[i]?.m))
}

/** Whether a pose can be shown: a matrix with a single element that is no number has no place. */
export function areNumbers(frames: Frames): boolean {
  for (const { m } of frames) {
    let sum = 0
    for (let i = 0; i < 16; i++) sum += m.elements[i]
    if (!Number.isFinite(sum)) return false
  }
  return true
}

function sameMatrix(a: Matrix4 | undefined, b: Matrix4 | undefined): boolean {
  if (!a || !b) return false
  return a.elements.every((value, i) => Math.abs(value - b.elements[i]) <= SAME)
}

/** A matrix as files write it: four rows of four, the translation in the last column. */
export type MatrixRows = readonly (readonly number[])[]

/** Whether a value from a file is four rows of four finite numbers. */
export function validMatrix(rows: unknown): rows is MatrixRows {
  return (
    Array.isArray(rows) &&
    rows.length === 4 &&
    rows.every((row) => Array.isArray(row) && row.length === 4 && row.every(Number.isFinite))
  )
}

/** The matrix that four rows of four numbers give. */
export function matrix(rows: MatrixRows): Matrix4 {
  return new Matrix4().fromArray(rows.flat()).transpose()
}

export function identity(): Matrix4 {
  return new Matrix4()
}

/** Writes the turn of a matrix into `out`, without its scale. */
export function turnOf(matrix: Matrix4, out: Quaternion): Quaternion {
  matrix.decompose(position, out, scale)
  return out.normalize()
}

/** A node's name as the model's file spells it. The loader's own node names lose dots and colons. */
export function nameOf(node: Object3D): string {
  const source: unknown = node.userData.sourceName
  return typeof source === 'string' && source ? source : node.name
}
