import { clamp, lerp, unit } from '../../src/skeleton/easing'
import { CAPSULE } from '../../src/skin/cloth/cloth-body'
import type { ClothSheet } from '../../src/skin/cloth/cloth-sheet'
import { shift } from '../../src/skin/cloth/cloth-threads'
import { smoothstep } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'

/** How cloth falls. Lengths are metres, times seconds; shares are of one round. */
const CLOTH = Object.freeze({
  gravity: 9.8,
  step: 1 / 150,
  rounds: 2,
  /** Steps in which she takes her pose, and in which it comes to rest after that. */
  folds: 160,
  settles: 300,
  /** Of its speed the air takes so much in a second, at first and in the end. An open garment sinks: she lets go of it spread out. */
  drag: [2, 12],
  dragSpread: 40,
  fastest: 3,
  /**
   * Of what it is too short so much comes back, round her and on its way down: folded together it buckles. Aslant nearly
   * nothing does, either way: else it couldn't fall in folds.
   */
  pressed: 0.25,
  aslant: 0.05,
  /** A joint goes so much of the way to the middle of its neighbours on its way down. */
  smoothDown: 0.12,
  /** Its folds open to so much of its width, if she doesn't part her knees: the sheet runs along the middle of them, and hardly pulls until then. */
  opens: 1.5,
  /** Where she parts them only what is before her opens farther: all of it as far ahead as this (sine). Behind her it lay with its lining up. */
  front: 0.7,
  /** Over folded thighs a skirt may be so much longer than it was cut. Nobody sees that; with less it bares her shins. */
  longer: 0.12,
  /** So far a knee stays beneath the middle of four joints. */
  covers: 0.005,
  /** It keeps so far off her, an outer garment farther, and that so far off the one under it. */
  off: [0.01, 0.012],
  apart: 0.018,
  /** Its own folds lie so far apart. */
  thick: 0.035,
  /** From farther off than this it doesn't find the one under it. */
  reach: 0.07,
  /** So much of how it lies tells in a step which way it faces. */
  turns: 0.2,
  /** What has come through her, or through the garment under it, goes back by no more in a round. */
  back: [0.02, 0.01],
  /** It sticks to her unless it slides faster than by so much a round, or is pressed on less than by so many times that. */
  sticks: 0.00015,
  grip: 0.5,
  floorGrip: 0.35,
  /** What comes down on the floor about her spreads from her by so many times how far it would sink in. */
  pools: 1.2,
  /** How far the floor lies under its place as she begins to sit down, and how much higher each outer garment lies on it. */
  sinks: 0.7,
  layer: 0.006,
})

/**
 * Drawn smooth over her legs a skirt keeps its shape. Left to fall by itself it has none: of what it is too short on its way
 * down hardly any comes back, nor of what its folds have opened, and it bends more easily round her. Else it stood in an arch
 * from knee to knee. Shares of one round.
 */
const HANGS = Object.freeze({
  drawn: { pressed: 0.6, slack: 0.02, smooth: 0.05 },
  falls: { pressed: 0.05, slack: 0.002, smooth: 0.015 },
})

/** What she does with her clothes as she takes a pose: accelerations, in metres a second squared. */
const HANDS = Object.freeze({
  /** She draws a skirt along her shins, down to its hem, a coat straight down, and spreads what is on the floor. */
  smooths: 14,
  spreads: 8,
  /**
   * Before she folds a thigh she opens that front of a coat: its edge goes so far round her, radians, from her waist on within
   * so many metres, and she keeps it there by so much a step until she sits. Only pushed aside, it stayed in her lap.
   */
  opens: 1.3,
  waist: 0.25,
  keeps: 0.6,
  /** Shares of the time in which it comes to rest: until the first she does that, and from the second on no more. */
  tires: 0.25,
  letsGo: 0.45,
})

/**
 * How a hem is evened out: by how much of a column's length for each metre and each time, and how far that goes. It is taken up only on
 * a seat: elsewhere it lies on the floor behind her.
 */
const HEM = Object.freeze({
  share: 0.15,
  soon: 0.06,
  step: 0.02,
  every: 4,
  until: 0.8,
  least: 0.5,
  most: 1.8,
})

/** How a seat comes under her: from so far behind its place; what lies deeper in it than so far is lifted; metres. */
const SEAT = Object.freeze({ from: 0.45, far: 0.25, back: 0.02, thick: 0.12 })

/** A stool. A skirt is drawn in under her before she sits down on it; a coat falls about it. */
export interface Seat {
  /** The middle of its top, and how wide it is to each side; metres. */
  readonly at: Vec3
  readonly radius: number
}

/** Who wears it. All in the model's space, metres. */
export interface Wearer {
  /** Rounded cones, eight numbers each: start and its radius, end and its radius. */
  readonly size: number
  /** Writes them as they are when she has taken so much of her pose, 0 to 1, from standing where her pelvis is then. */
  readonly pose: (share: number, cones: Float32Array) => void
  /** Which of the cones are kneecaps. */
  readonly knees: readonly number[]
  /** Takes a point of a sheet at rest to where it is as she stands like that. */
  readonly stand: (rest: Vec3) => Vec3
  /** Between her hips. */
  readonly middle: Vec3
  /** Where both shins lead together. */
  readonly shins: Vec3
  /** How far she folds her left and her right thigh, 0 to 1. */
  readonly folded: readonly [number, number]
  readonly seat?: Seat
  /** How high a skirt's hem is to hang, and how far its folds open: else it stands between parted knees like a board. */
  readonly hem?: number
  readonly opens?: number
  /** Lets a skirt fall where nothing is beneath it. */
  readonly falls?: boolean
  /** Lets what is too long of it come to lie on the floor about her: it was folded in under her knees. */
  readonly pools?: boolean
  /** She is on her feet, and leaves what reaches the floor as it falls: spread behind her, a coat stood off. */
  readonly isOnFeet?: boolean
}

/** Rows that go with her skin. */
const HELD = 2

/**
 * Where clothes come to lie by their weight when somebody has taken a pose: the joints of each sheet, four numbers each. The
 * floor is at 0.
 * @param sheets From the innermost out.
 */
export function draped(sheets: readonly ClothSheet[], wearer: Wearer): Float32Array[] {
  const cloths = sheets.map((sheet) => new Cloth(sheet, wearer))
  const now = new Float32Array(wearer.size)
  const before = new Float32Array(wearer.size)
  wearer.pose(0, now)
  for (let step = 1; step <= CLOTH.folds + CLOTH.settles; step++) {
    const posed = smoothstep(0, 1, step / CLOTH.folds)
    before.set(now)
    wearer.pose(posed, now)
    cloths.forEach((cloth, layer) => {
      cloth.step(step, posed, now, before, layer, cloths[layer - 1])
    })
  }
  return cloths.map(({ joints }) => joints)
}

/** How a tie between two joints leads. */
const [DOWN, ROUND, ASLANT] = [0, 1, 2]

class Cloth {
  readonly joints: Float32Array
  /** Where she holds it until she has taken her pose. */
  readonly #opened: Float32Array
  /** Which way each joint's outside faces. */
  readonly #faces: Float32Array
  readonly #before: Float32Array
  readonly #speeds: Float32Array
  readonly #ends: Uint32Array
  readonly #ways: Uint8Array
  readonly #lengths: Float32Array
  /** How long the cloth is from the held rows down to each joint. */
  readonly #drop: Float32Array
  /** How long each column is now, as a share of its cut. */
  readonly #columns: Float32Array
  /** How long each tie is with all folds open, as a share of its cut. */
  readonly #opens: Float32Array
  readonly #hangs: (typeof HANGS)[keyof typeof HANGS]
  readonly #row: number
  readonly #first: number

  constructor(
    readonly sheet: ClothSheet,
    readonly wearer: Wearer,
  ) {
    const { rest, rows, columns, isClosed } = sheet
    this.#row = 4 * columns
    this.#first = HELD * this.#row
    this.joints = rest.slice()
    for (let at = 0; at < rest.length; at += 4)
      this.joints.set(isClosed ? wearer.stand(this.#cutAt(at)) : this.#opensAt(at), at)
    this.#opened = this.joints.slice()
    this.#faces = new Float32Array(rest.length)
    this.#before = this.joints.slice()
    this.#speeds = new Float32Array(rest.length)
    this.#columns = new Float32Array(columns).fill(1)
    const longer = isClosed ? 1 + CLOTH.longer * Math.max(...wearer.folded) : 1
    const ends: number[] = []
    const ways: number[] = []
    const tie = (way: number, from: number, to: number) => {
      ends.push(from, to)
      ways.push(way)
    }
    this.#drop = new Float32Array(rows * columns)
    for (let at = this.#first; at < rest.length; at += 4) {
      tie(DOWN, at - this.#row, at)
      this.#drop[at / 4] = this.#drop[at / 4 - columns]! + longer * apart(rest, at - this.#row, at)
      const next = this.#beside(at, 1)
      if (next === at) continue
      tie(ROUND, at, next)
      tie(ASLANT, at - this.#row, next)
      tie(ASLANT, next - this.#row, at)
    }
    this.#ends = Uint32Array.from(ends)
    this.#ways = Uint8Array.from(ways)
    const falls = isClosed && wearer.falls
    this.#hangs = falls ? HANGS.falls : HANGS.drawn
    const opens = (isClosed && wearer.opens) || CLOTH.opens
    this.#opens = Float32Array.from(ways, (_, i) => {
      const [x, , z] = this.#cutAt(ends[2 * i]!)
      return falls ? lerp(CLOTH.opens, opens, smoothstep(0, CLOTH.front, z / Math.hypot(x, z))) : opens
    })
    const stretch = [longer, 1, Math.sqrt(longer)]
    this.#lengths = Float32Array.from(
      ways,
      (way, i) => stretch[way]! * apart(rest, ends[2 * i]!, ends[2 * i + 1]!),
    )
  }

  /** @param under The garment that it lies over. */
  step(
    step: number,
    posed: number,
    now: Float32Array,
    before: Float32Array,
    layer: number,
    under: Cloth | undefined,
  ): void {
    const { seat } = this.wearer
    const settled = Math.max(0, step - CLOTH.folds) / CLOTH.settles
    const floor = layer * CLOTH.layer - (1 - posed) * CLOTH.sinks
    this.#face()
    this.#fall(posed, settled, floor)
    if (posed === 1 && step % HEM.every === 0 && settled < HEM.until) this.#even()
    // She begins to sit down halfway through.
    const seated = unit((step - CLOTH.folds / 2) / (0.56 * CLOTH.folds))
    this.#leaveItself()
    for (let round = 0; round < CLOTH.rounds; round++) {
      this.#tighten()
      this.#smooth()
      this.#hold()
      this.#leaveBody(now, before, CLOTH.off[Math.min(layer, 1)]!)
      if (under) this.#leaveCloth(under)
      if (seat) this.#leaveSeat(seat, seated)
      this.#land(floor)
    }
    for (let at = this.#first; at < this.joints.length; at += 4) {
      const speed = apart(this.joints, at, at, this.#before) / CLOTH.step
      const calm = Math.min(1, CLOTH.fastest / (speed + 1e-9)) / CLOTH.step
      for (let i = at; i < at + 3; i++) this.#speeds[i] = calm * (this.joints[i]! - this.#before[i]!)
    }
  }

  /** In the sheet's own space. */
  #cutAt(at: number): Vec3 {
    return this.sheet.rest.subarray(at, at + 3) as unknown as Vec3
  }

  /**
   * Where she has a joint of an open garment until she has taken her pose: open on each side that she folds, plumb from her
   * waist, and spread where the floor will be. Fallen there in a heap it lay with its lining up.
   */
  #opensAt(at: number): Vec3 {
    const { open, top } = this.sheet.spec
    const { folded, middle, stand } = this.wearer
    const [x, y, z] = this.#cutAt(at)
    const held = this.#cutAt(at % this.#row)
    const angle = Math.atan2(x, z)
    const goes = smoothstep(top, top - HANDS.waist, y) * folded[x > 0 ? 0 : 1]
    const back = Math.sign(angle) * Math.PI
    const to = lerp(angle, back + ((angle - back) * (Math.PI - HANDS.opens)) / (Math.PI - open), goes)
    const wide = Math.hypot(x, z)
    const from = stand(held)
    const place: Vec3 = [
      from[0] + wide * Math.sin(to) - held[0],
      from[1] + y - held[1],
      from[2] + wide * Math.cos(to) - held[2],
    ]
    const deep = Math.max(0, -place[1])
    const [aside, ahead] = [place[0] - middle[0], place[2] - middle[2]]
    const away = deep / (Math.hypot(aside, ahead) + 1e-6)
    return [place[0] + away * aside, place[1] + deep, place[2] + away * ahead]
  }

  /** The joint so many columns on in its row: the same one at an open edge. */
  #beside(at: number, by: 1 | -1): number {
    const column = (at % this.#row) / 4
    const { columns, isClosed } = this.sheet
    if (!isClosed && !(column + by in this.#columns)) return at
    return at - 4 * column + 4 * ((column + by + columns) % columns)
  }

  /** Keeps in mind which way it faces: what a limb has come through goes back that way. */
  #face(): void {
    const { joints } = this
    const faces = this.#faces
    for (let at = this.#row; at < joints.length; at += 4) {
      const left = this.#beside(at, -1)
      const right = this.#beside(at, 1)
      const above = at - this.#row
      const below = at + this.#row < joints.length ? at + this.#row : at
      const ax = joints[right]! - joints[left]!
      const ay = joints[right + 1]! - joints[left + 1]!
      const az = joints[right + 2]! - joints[left + 2]!
      const bx = joints[above]! - joints[below]!
      const by = joints[above + 1]! - joints[below + 1]!
      const bz = joints[above + 2]! - joints[below + 2]!
      const x = ay * bz - az * by
      const y = az * bx - ax * bz
      const z = ax * by - ay * bx
      const share = CLOTH.turns / (Math.sqrt(x * x + y * y + z * z) + 1e-12)
      faces[at] = lerp(faces[at]!, 0, CLOTH.turns) + share * x
      faces[at + 1] = lerp(faces[at + 1]!, 0, CLOTH.turns) + share * y
      faces[at + 2] = lerp(faces[at + 2]!, 0, CLOTH.turns) + share * z
      const length = Math.sqrt(faces[at]! ** 2 + faces[at + 1]! ** 2 + faces[at + 2]! ** 2) + 1e-9
      for (let k = at; k < at + 3; k++) faces[k]! /= length
    }
  }

  #fall(posed: number, settled: number, floor: number): void {
    const { joints, sheet, wearer } = this
    const { step, drag, dragSpread } = CLOTH
    const keep = Math.exp(-(sheet.isClosed ? lerp(drag[0]!, drag[1]!, settled) : dragSpread) * step)
    const push = new Float32Array(3)
    const hands = step * posed * unit((HANDS.letsGo - settled) / (HANDS.letsGo - HANDS.tires))
    for (let at = this.#first; at < joints.length; at += 4) {
      push.fill(0)
      push[1] = -CLOTH.gravity * step
      const [x, y, z] = wearer.shins
      const down = Math.floor(at / this.#row) / sheet.rows
      const along = sheet.isClosed ? 1 : 0
      shift(push, 0, hands * HANDS.smooths * down, along * x, Math.min(0, y), along * z)
      if (joints[at + 1]! < floor + 0.03 && !wearer.isOnFeet) {
        const out = joints[at]! - wearer.middle[0]
        const ahead = joints[at + 2]! - wearer.middle[2]
        shift(push, 0, (hands * HANDS.spreads) / (Math.hypot(out, ahead) + 1e-6), out, 0, ahead)
      }
      for (let k = 0; k < 3; k++) {
        this.#before[at + k] = joints[at + k]!
        this.#speeds[at + k] = keep * (this.#speeds[at + k]! + push[k]!)
        joints[at + k]! += this.#speeds[at + k]! * step
      }
      if (sheet.isClosed || posed === 1) continue
      const kept = HANDS.keeps * wearer.folded[sheet.rest[at]! > 0 ? 0 : 1]
      for (let k = at; k < at + 3; k++) joints[k] = lerp(joints[k]!, this.#opened[k]!, kept)
    }
  }

  /** Takes up a skirt's hem, or lets it down, to one height where it hangs. */
  #even(): void {
    const { hem: height, seat } = this.wearer
    if (!this.sheet.isClosed || height === undefined) return
    const hem = this.joints.length - this.#row + 1
    const least = seat ? HEM.least : 1
    const lengths = this.#columns.map((length, column) => {
      const at = hem + 4 * column
      const off = HEM.share * (this.joints[at]! + HEM.soon * this.#speeds[at]! - height)
      return clamp(length + clamp(off, -HEM.step, HEM.step), least, HEM.most)
    })
    const { columns } = this.sheet
    for (let c = 0; c < columns; c++)
      this.#columns[c] =
        lengths[c]! / 2 + (lengths[(c + 1) % columns]! + lengths[(c + columns - 1) % columns]!) / 4
  }

  #tighten(): void {
    const { joints } = this
    for (let i = 0; i < this.#ways.length; i++) {
      const from = this.#ends[2 * i]!
      const to = this.#ends[2 * i + 1]!
      const way = this.#ways[i]!
      const cut = this.#lengths[i]! * (way === ROUND ? 1 : this.#columns[(to % this.#row) / 4]!)
      const x = joints[to]! - joints[from]!
      const y = joints[to + 1]! - joints[from + 1]!
      const z = joints[to + 2]! - joints[from + 2]!
      const length = Math.sqrt(x * x + y * y + z * z) + 1e-9
      const isHeld = from < this.#first
      const back = this.#backOf(way, length, cut, this.#opens[i]!) / (isHeld ? length : 2 * length)
      shift(joints, to, -back, x, y, z)
      if (!isHeld) shift(joints, from, back, x, y, z)
    }
  }

  /** By how much a tie of some length draws together. */
  #backOf(way: number, length: number, cut: number, opens: number): number {
    const over = length - cut
    if (way === DOWN) return over > 0 ? over : this.#hangs.pressed * over
    const tight = way === ROUND
    if (over <= 0) return (tight ? CLOTH.pressed : CLOTH.aslant) * over
    const widest = opens * cut
    return length <= widest
      ? this.#hangs.slack * over
      : (tight ? 1 : 0.3) * (length - widest) + this.#hangs.slack * (widest - cut)
  }

  #smooth(): void {
    for (let at = this.#first; at < this.joints.length; at += 4) {
      if (at + this.#row < this.joints.length)
        this.#toMiddle(at - this.#row, at, at + this.#row, CLOTH.smoothDown)
      const [left, right] = [this.#beside(at, -1), this.#beside(at, 1)]
      if (left !== at && right !== at) this.#toMiddle(left, at, right, this.#hangs.smooth)
    }
  }

  #toMiddle(a: number, b: number, c: number, share: number): void {
    const { joints } = this
    for (let k = 0; k < 3; k++) {
      const way = share * ((joints[a + k]! + joints[c + k]!) / 2 - joints[b + k]!)
      joints[b + k]! += way / 2
      if (a >= this.#first) joints[a + k]! -= way / 4
      joints[c + k]! -= way / 4
    }
  }

  /** Nothing hangs farther from where it is held than it is long: ties alone would let it down little by little. */
  #hold(): void {
    const { joints } = this
    const held = this.#first - this.#row
    for (let at = this.#first; at < joints.length; at += 4) {
      const from = held + (at % this.#row)
      const longest = 1.01 * this.#drop[at / 4]! * this.#columns[(at % this.#row) / 4]!
      const short = Math.min(1, longest / (apart(joints, from, at) + 1e-9))
      for (let k = 0; k < 3; k++) joints[at + k] = lerp(joints[from + k]!, joints[at + k]!, short)
    }
  }

  #leaveBody(now: Float32Array, before: Float32Array, off: number): void {
    const { joints } = this
    const faces = this.#faces
    const old = this.#before
    for (let c = 0; c < now.length; c += CAPSULE) {
      const far = reachOf(now, c) + off
      const mx = (now[c]! + now[c + 4]!) / 2
      const my = (now[c + 1]! + now[c + 5]!) / 2
      const mz = (now[c + 2]! + now[c + 6]!) / 2
      for (let at = this.#first; at < joints.length; at += 4) {
        const x = joints[at]! - mx
        const y = joints[at + 1]! - my
        const z = joints[at + 2]! - mz
        if (x * x + y * y + z * z > far * far) continue
        if (!meets(now, c, off, joints[at]!, joints[at + 1]!, joints[at + 2]!, faces, at)) continue
        const nx = hit.x
        const ny = hit.y
        const nz = hit.z
        shift(joints, at, hit.way, nx, ny, nz)
        // How it slid over her since the step began, without what leads off her.
        const { along } = hit
        const sx = joints[at]! - old[at]! - lerp(now[c]! - before[c]!, now[c + 4]! - before[c + 4]!, along)
        const ty = lerp(now[c + 1]! - before[c + 1]!, now[c + 5]! - before[c + 5]!, along)
        const tz = lerp(now[c + 2]! - before[c + 2]!, now[c + 6]! - before[c + 6]!, along)
        const sy = joints[at + 1]! - old[at + 1]! - ty
        const sz = joints[at + 2]! - old[at + 2]! - tz
        const leads = sx * nx + sy * ny + sz * nz
        const slid = Math.sqrt(Math.max(0, sx * sx + sy * sy + sz * sz - leads * leads)) + 1e-12
        const held = Math.min(1, (CLOTH.grip * hit.way + CLOTH.sticks) / slid)
        shift(joints, at, -held, sx - leads * nx, sy - leads * ny, sz - leads * nz)
      }
    }
    for (const knee of this.wearer.knees) this.#cover(now, knee * CAPSULE, CLOTH.covers)
  }

  /** Keeps a knee from coming through between four joints. */
  #cover(now: Float32Array, c: number, off: number): void {
    const { joints } = this
    for (let at = this.#first; at + this.#row < joints.length; at += 4) {
      const next = this.#beside(at, 1)
      const below = at + this.#row
      const beside = next + this.#row
      const x = (joints[at]! + joints[next]! + joints[below]! + joints[beside]!) / 4
      const y = (joints[at + 1]! + joints[next + 1]! + joints[below + 1]! + joints[beside + 1]!) / 4
      const z = (joints[at + 2]! + joints[next + 2]! + joints[below + 2]! + joints[beside + 2]!) / 4
      if (!meets(now, c, off, x, y, z, this.#faces, at)) continue
      shift(joints, at, hit.way, hit.x, hit.y, hit.z)
      shift(joints, next, hit.way, hit.x, hit.y, hit.z)
      shift(joints, below, hit.way, hit.x, hit.y, hit.z)
      shift(joints, beside, hit.way, hit.x, hit.y, hit.z)
    }
  }

  /** Keeps its folds apart: a panel that is pushed past another came out through it. */
  #leaveItself(): void {
    const { joints } = this
    const { columns } = this.sheet
    const least = CLOTH.thick ** 2
    for (let at = this.#first; at < joints.length; at += 4) {
      const x = joints[at]!
      const y = joints[at + 1]!
      const z = joints[at + 2]!
      for (let other = at + 8; other < joints.length; other += 4) {
        const dx = joints[other]! - x
        if (dx > CLOTH.thick || dx < -CLOTH.thick) continue
        const dy = joints[other + 1]! - y
        const dz = joints[other + 2]! - z
        const square = dx * dx + dy * dy + dz * dz
        if (square >= least || square < 1e-10) continue
        const apart = (other - at) / 4
        const rows = Math.round(apart / columns)
        const beside = Math.abs(apart - rows * columns)
        if (rows < 3 && beside < 3) continue
        const push = (CLOTH.thick / Math.sqrt(square) - 1) / 2
        shift(joints, at, -push, dx, dy, dz)
        shift(joints, other, push, dx, dy, dz)
      }
    }
  }

  /** Comes out of the garment under it, to the side that this faces. */
  #leaveCloth(under: Cloth): void {
    const { joints } = this
    const { joints: inner } = under
    const faces = under.#faces
    for (let at = this.#first; at < joints.length; at += 4) {
      let least = CLOTH.reach ** 2
      let near = -1
      for (let i = under.#row; i < inner.length; i += 4) {
        const x = joints[at]! - inner[i]!
        const y = joints[at + 1]! - inner[i + 1]!
        const z = joints[at + 2]! - inner[i + 2]!
        const square = x * x + y * y + z * z
        if (square >= least) continue
        least = square
        near = i
      }
      if (near < 0) continue
      let out = 0
      for (let k = 0; k < 3; k++) out += (joints[at + k]! - inner[near + k]!) * faces[near + k]!
      const way = Math.min(CLOTH.back[1]!, CLOTH.apart - out)
      if (way > 0) shift(joints, at, way, faces[near]!, faces[near + 1]!, faces[near + 2]!)
    }
  }

  /**
   * A skirt is drawn in under her: the seat comes from behind, pushes it ahead, and lifts what lies on it already. A coat falls
   * outside of it once she sits.
   * @param seated How far she has sat down, 0 to 1.
   */
  #leaveSeat({ at: [sx, top, sz], radius }: Seat, seated: number): void {
    const { joints, sheet } = this
    if (!seated || (!sheet.isClosed && seated < 1)) return
    for (let at = this.#first; at < joints.length; at += 4) {
      const deep = top - joints[at + 1]!
      if (deep <= 0) continue
      const x = joints[at]! - sx
      const z = joints[at + 2]! - sz
      if (sheet.isClosed) {
        const wide = radius * radius - x * x
        if (wide <= 0) continue
        const into = lerp(-SEAT.from, 0, seated) + Math.sqrt(wide) - z
        if (into <= 0) continue
        if (deep < into || into > SEAT.far) joints[at + 1]! += Math.min(deep, SEAT.back / 2)
        else joints[at + 2]! += Math.min(into, SEAT.back)
      } else {
        const away = Math.hypot(x, z)
        const into = radius + CLOTH.off[1]! - away
        if (into <= 0 || deep > SEAT.thick) continue
        if (deep < SEAT.back && into > 0.03) joints[at + 1] = top
        else shift(joints, at, Math.min(into, SEAT.back / 2) / (away + 1e-6), x, 0, z)
      }
    }
  }

  #land(floor: number): void {
    const { joints } = this
    const { pools, middle } = this.wearer
    for (let at = this.#first; at < joints.length; at += 4) {
      const deep = floor - joints[at + 1]!
      if (deep <= 0) continue
      joints[at + 1] = floor
      if (this.sheet.isClosed && pools) {
        const [x, , z] = middle
        const [aside, ahead] = [joints[at]! - x, joints[at + 2]! - z]
        shift(joints, at, (CLOTH.pools * deep) / (Math.hypot(aside, ahead) + 1e-6), aside, 0, ahead)
        continue
      }
      for (const i of [at, at + 2]) joints[i] = lerp(joints[i]!, this.#before[i]!, CLOTH.floorGrip)
    }
  }
}

/** Which way leads off her where `meets` found her, by how much, and how far along the cone that is. */
const hit = { x: 0, y: 0, z: 0, way: 0, along: 0 }

/** How far a cone reaches from its middle. */
function reachOf(cones: Float32Array, c: number): number {
  const long = Math.hypot(
    cones[c + 4]! - cones[c]!,
    cones[c + 5]! - cones[c + 1]!,
    cones[c + 6]! - cones[c + 2]!,
  )
  return long / 2 + Math.max(cones[c + 3]!, cones[c + 7]!)
}

/**
 * Whether a point lies in a cone or nearer to it than `off`. What has come through it goes back to the side that it faces.
 * @param faces Which way the cloth faces there: three numbers from `at` on.
 */
function meets(
  cones: Float32Array,
  c: number,
  off: number,
  x: number,
  y: number,
  z: number,
  faces: Float32Array,
  at: number,
): boolean {
  const dx = cones[c + 4]! - cones[c]!
  const dy = cones[c + 5]! - cones[c + 1]!
  const dz = cones[c + 6]! - cones[c + 2]!
  const px = x - cones[c]!
  const py = y - cones[c + 1]!
  const pz = z - cones[c + 2]!
  const size = Math.max(dx * dx + dy * dy + dz * dz, 1e-6)
  const along = clamp((px * dx + py * dy + pz * dz) / size, 0, 1)
  const radius = lerp(cones[c + 3]!, cones[c + 7]!, along) + off
  const ox = px - along * dx
  const oy = py - along * dy
  const oz = pz - along * dz
  const square = ox * ox + oy * oy + oz * oz
  if (square >= radius * radius || square < 1e-10) return false
  const depth = Math.sqrt(square)
  const fx = faces[at]!
  const fy = faces[at + 1]!
  const fz = faces[at + 2]!
  hit.along = along
  if (ox * fx + oy * fy + oz * fz >= 0) {
    hit.x = ox / depth
    hit.y = oy / depth
    hit.z = oz / depth
    hit.way = radius - depth
    return true
  }
  const lead = (fx * dx + fy * dy + fz * dz) / size
  const nx = fx - lead * dx
  const ny = fy - lead * dy
  const nz = fz - lead * dz
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz)
  // It hangs over the limb's end.
  if (length < 0.3) return false
  hit.x = nx / length
  hit.y = ny / length
  hit.z = nz / length
  const inside = (ox * nx + oy * ny + oz * nz) / length
  hit.way = Math.min(
    CLOTH.back[0]!,
    Math.sqrt(Math.max(0, inside * inside - square + radius * radius)) - inside,
  )
  return true
}

/** How far two joints lie apart. */
function apart(joints: Float32Array, from: number, to: number, others = joints): number {
  const x = others[to]! - joints[from]!
  const y = others[to + 1]! - joints[from + 1]!
  const z = others[to + 2]! - joints[from + 2]!
  return Math.sqrt(x * x + y * y + z * z)
}
