import { Matrix3, Matrix4, type Object3D, Quaternion, Vector3, Vector4 } from 'three'
import { clamp, smoothstep } from '../../skeleton/easing'
import { RestCarrier } from '../rest-carrier'
import type { LegSpec } from './clearance-config'
import type { LegProfile } from './leg-profile'

/** The least width over which cloth beside a swinging thigh is drawn along, metres. */
const DRAG = 0.04
/** How a vertex's way past a thigh is searched: samples along it, halvings, and a straight line between the last two. */
export const SEARCH = Object.freeze({ samples: 17, halvings: 4 })
/** A way that misses the thigh by this much feels nothing of it, metres. */
export const NEAR = 0.02
/** The push fades out over this share of the thigh's length at both ends. */
export const TAPER = 0.1
/** Nearer to its place than this it isn't moved, metres. */
export const SLACK = 0.0002
/** What is farther than this from both thighs at rest is no skirt but the end of a sleeve, metres. */
const FARTHEST = 0.3
const PASSES = 2
/** Cloth that is outside and gets farther out over this much of its way needs no search, metres. */
export const AHEAD = 0.005
/** A gap that no sample has, metres. */
const NONE = 1000

/** A thigh's moving space. */
interface MovingThigh {
  readonly carrier: RestCarrier
  /** From the model's space to the thigh's, and back. */
  readonly from: Matrix4
  readonly to: Matrix4
  /** Takes a way out of the resting thigh's space to the thigh's space now. */
  readonly turn: Matrix3
}

const q = new Vector3()
const way = new Vector3()
const side = new Vector3()
const before = new Vector3()
const was = new Vector3()
const now = new Vector3()
const swing = new Quaternion()
const pelvisTurn = new Matrix4()
const turned = new Matrix4()
const line = new Vector4()
const exit = { at: 0, share: 0 }

/**
 * Lays a skirt over her thighs however far they go. Each of its vertices has a way out of a thigh, straight from her
 * middle, that turns as the thigh swings: cloth that a thigh has swung past goes round her hip with it, and is
 * then carried out past the thigh's far side. Both vary smoothly over the cloth, so that no column of it tears.
 */
export class ThighContact {
  readonly thighs: readonly [MovingThigh, MovingThigh]
  /** How far on either side of a thigh's line its far side is looked for, metres. */
  readonly reach: number
  readonly drag: number
  /** From the model's space to where her pelvis had it at rest. */
  readonly toRest = new Matrix4()
  /** The line between her resting thighs: x and z at height 0, and how they change with the height. */
  readonly middle = new Vector4(0, 0, 0, 0)
  private readonly pelvis: RestCarrier

  constructor(
    readonly profile: LegProfile,
    readonly spec: LegSpec,
    pelvis: Object3D,
    fromModel: Matrix4,
  ) {
    const moving = ({ hip, frame }: LegProfile['thighs'][0]): MovingThigh => ({
      carrier: new RestCarrier(hip, fromModel),
      from: frame.clone().invert(),
      to: frame.clone(),
      turn: new Matrix3(),
    })
    this.thighs = [moving(profile.thighs[0]), moving(profile.thighs[1])]
    this.pelvis = new RestCarrier(pelvis, fromModel)
    this.reach = profile.widest + Math.max(...spec.margin) + 0.005
    this.drag = spec.drag ?? DRAG
    for (const { frame } of profile.thighs) {
      const [, , , , , , , , ux, uy, uz, , hx, hy, hz] = frame.elements
      const [x, z] = [ux / uy / 2, uz / uy / 2]
      this.middle.add(line.set(hx / 2 - x * hy, hz / 2 - z * hy, x, z))
    }
  }

  update(toModel: Matrix4): void {
    this.pelvis.update(toModel)
    this.toRest.copy(this.pelvis.matrix).invert()
    pelvisTurn.extractRotation(this.pelvis.matrix)
    for (const [leg, thigh] of this.thighs.entries()) {
      thigh.carrier.update(toModel)
      thigh.to.multiplyMatrices(thigh.carrier.matrix, this.profile.thighs[leg].frame)
      thigh.from.copy(thigh.to).invert()
    }
    this.thighs.forEach(({ from, to, turn }, leg) => {
      const { frame } = this.profile.thighs[leg]
      // With the pelvis and the thigh's swing, but not with its twist: cloth behind a thigh goes back all the same.
      was.setFromMatrixColumn(frame, 2).transformDirection(pelvisTurn)
      now.setFromMatrixColumn(to, 2).normalize()
      turned.makeRotationFromQuaternion(swing.setFromUnitVectors(was, now)).multiply(pelvisTurn)
      turn.setFromMatrix4(turned.multiply(frame).premultiply(from))
    })
  }

  /**
   * What a vertex of the resting model has. `allowance` takes its clearance over each thigh, and
   * in w the share of its correction that is held back; `out` takes the angle of its way across each thigh and
   * how far each would move it at rest.
   */
  measure(point: Vector3, normal: Vector3, allowance: Vector4, out: Vector4): void {
    const [low, high] = this.spec.blend
    allowance.set(0, 0, 0, smoothstep((point.y - low) / (high - low)))
    let nearest = Number.POSITIVE_INFINITY
    // Straight out from the middle between her thighs.
    const { x, y, z, w } = this.middle
    now.set(point.x - x - z * point.y, 0, point.z - y - w * point.y)
    if (now.lengthSq() < 1e-10) now.set(0, 0, 1)
    this.profile.thighs.forEach(({ frame, length }, leg) => {
      q.copy(point).applyMatrix4(turned.copy(frame).invert())
      nearest = Math.min(nearest, Math.hypot(q.x, q.y))
      const angle = Math.atan2(dotColumn(now, frame, 1), dotColumn(now, frame, 0))
      const clearance = this.clearance(leg, q, length, normal, frame)
      way.set(Math.cos(angle), Math.sin(angle), 0)
      was.copy(q)
      allowance.setComponent(leg, clearance)
      out.setComponent(leg, angle)
      out.setComponent(leg + 2, this.legStep(leg, was, way, clearance, 0) ? was.distanceTo(q) : 0)
    })
    if (nearest > FARTHEST) allowance.set(0, 0, 0, 1)
  }

  /** Moves a point of the model's space past her thighs, as the shader does. */
  touch(point: Vector3, allowance: Vector4, out: Vector4): Vector3 {
    if (allowance.w >= 1) return point
    before.copy(point)
    for (let pass = 0; pass < PASSES; pass++) {
      for (let leg = 0; leg < 2; leg++) {
        const { from, to, turn } = this.thighs[leg]
        const angle = out.getComponent(leg)
        way.set(Math.cos(angle), Math.sin(angle), 0).applyMatrix3(turn).setZ(0)
        if (way.length() < 1e-4) continue
        way.normalize()
        q.copy(point).applyMatrix4(from)
        const moved = this.legStep(leg, q, way, allowance.getComponent(leg), out.getComponent(leg + 2))
        if (moved) point.copy(q).applyMatrix4(to)
      }
    }
    return point.lerp(before, allowance.w)
  }

  /** What it keeps off the skin: as much as at rest, at most its margin. */
  private clearance(
    leg: number,
    { x, y, z }: Vector3,
    length: number,
    normal: Vector3,
    frame: Matrix4,
  ): number {
    const { margin, range } = this.spec
    const off = Math.hypot(x, y)
    const t = z / length
    const facing = x * dotColumn(normal, frame, 0) + y * dotColumn(normal, frame, 1)
    const most = off > 1e-6 && facing < 0 ? margin[0] : margin[1]
    const isBeside = off > 1e-6 && t > range[0] && t < range[1]
    const skin = isBeside ? this.profile.legRadius(leg, t, Math.atan2(y, x)) : 0
    return skin > 0 ? Math.min(off - skin, most) : most
  }

  /** Moves a point of a thigh's space along its way out; tells whether it did. */
  private legStep(
    leg: number,
    point: Vector3,
    { x: dx, y: dy }: Vector3,
    clearance: number,
    slack: number,
  ): boolean {
    const { profile, spec, drag } = this
    const { length } = profile.thighs[leg]
    side.set(-dy, dx, 0)
    const beside = point.x * side.x + point.y * side.y
    let along = point.x * dx + point.y * dy
    let { z } = point
    // Most of a skirt hangs well outside both thighs.
    if (along >= 0 && Math.hypot(along, beside) > profile.widestAt(leg, z / length) + clearance) return false
    let isSwung = false
    if (along < 0) {
      const radius = Math.hypot(z, along)
      const angle = Math.atan2(along, z)
      const towards = beside >= 0 ? Math.atan2(side.y, side.x) : Math.atan2(-side.y, -side.x)
      const off = Math.max(0, Math.abs(beside) - profile.legRadius(leg, z / length, towards))
      const turn = Math.min(-angle, Math.PI + angle)
      const drawn = angle + turn * Math.exp(-off / (drag + radius * turn))
      isSwung = turn > 0
      along = radius * Math.sin(drawn)
      z = radius * Math.cos(drawn)
    }
    const t = z / length
    const [top, bottom] = spec.range
    let push = 0
    const gap = (at: number): number => {
      const x = at * dx - beside * dy
      const y = at * dy + beside * dx
      return Math.hypot(x, y) - profile.legRadius(leg, t, Math.atan2(y, x)) - clearance
    }
    if (t > top && t < bottom && !isPast(gap, along)) {
      this.legExit(gap)
      const taper = smoothstep((t - top) / TAPER) * (1 - smoothstep((t - bottom + TAPER) / TAPER))
      push = Math.max(0, Math.max(0, exit.at - along - SLACK) * exit.share * taper - slack)
    }
    if (!isSwung && push <= 0) return false
    along += push
    point.set(beside * side.x + along * dx, beside * side.y + along * dy, z)
    return true
  }

  /** Where a line across the thigh comes out of it, and how much that counts. */
  private legExit(gap: Gap): void {
    const stride = (2 * this.reach) / (SEARCH.samples - 1)
    let last = Number.NaN
    let [lowest, at, ahead, behind, previous] = [NONE, 0, NONE, NONE, NONE]
    for (let i = 0; i < SEARCH.samples; i++) {
      const along = i * stride - this.reach
      const here = gap(along)
      if (here < 0) last = along
      if (here < lowest) [lowest, at, ahead, behind] = [here, along, previous, NONE]
      else if (behind === NONE && previous === lowest) behind = here
      previous = here
    }
    if (Number.isNaN(last)) {
      const bend = ahead - 2 * lowest + behind
      const isInside = ahead < NONE && behind < NONE && bend > 1e-9
      const shift = isInside ? clamp((0.5 * (ahead - behind)) / bend, -0.5, 0.5) : 0
      exit.at = at + shift * stride
      exit.share = 1 - smoothstep((lowest - 0.25 * (ahead - behind) * shift) / NEAR)
      return
    }
    let [inside, outside] = [last, last + stride]
    let [deep, off] = [gap(inside), gap(outside)]
    for (let i = 0; i < SEARCH.halvings; i++) {
      const middle = (inside + outside) / 2
      const here = gap(middle)
      if (here >= 0) [outside, off] = [middle, here]
      else [inside, deep] = [middle, here]
    }
    exit.at = inside + ((outside - inside) * deep) / (deep - Math.max(0, off))
    exit.share = 1
  }
}

/** How far outside the thigh a line across it is, by the way along it from beside its middle; metres. */
type Gap = (along: number) => number

const isPast = (gap: Gap, along: number): boolean => {
  const here = gap(along)
  return here >= 0 && gap(along + AHEAD) > here
}

const dotColumn = ({ x, y, z }: Vector3, { elements: e }: Matrix4, column: number): number =>
  x * e[column * 4] + y * e[column * 4 + 1] + z * e[column * 4 + 2]
