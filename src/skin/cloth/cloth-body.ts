import { type Matrix4, type Object3D, Vector3 } from 'three'
import { clamp } from '../../skeleton/easing'
import { RestCarrier } from '../rest-carrier'
import type { HangingSpec } from './clearance-config'

/** Numbers a capsule: start and its radius, end and its radius. */
export const CAPSULE = 8

/** A limb that leads down so far at rest is part of a leg, metres. */
const LEG = 0.1
/** One farther from her legs than this has no cloth between them, metres. */
const CLOSE = 0.15
/** What is farther over an arm than this doesn't lie on it, metres. */
const OVER = 0.08
/** Beside an arm cloth rises no more steeply than one in one, for so far: it stood up over her knuckles. Metres. */
const BESIDE = 0.05
/** Cloth that an arm holds down keeps so far off it: beside her little finger it lay over that. Metres. */
const UNDER = 0.01
/** What is nearer than this is pressed flat: its folds lay over her hands. Metres. */
const FOLDS = 0.015
/**
 * There it may sink so far into a thigh or a knee: it has no room between the two, and skin just before it isn't drawn. Below
 * her knees it is: a shin would show beside her fingers. Metres.
 */
const GIVES = 0.022
/** A kneecap's middle lies no farther below the joint than this, metres. */
const KNEECAP = 0.03
/** Her legs rest while no part of them goes faster, metres a second. */
const RESTS = 0.08
/** Rounding takes them less far than this, metres: she may be drawn twice at the same moment. */
const ROUNDING = 1e-5

const end = new Vector3()
const was = new Vector3()
const now = new Vector3()
const nearest = new Vector3()

/** Her body as hanging cloth meets it: capsules that go evenly from where one frame had them to the next. */
export class ClothBody {
  /** Where among their numbers those of her arms begin, which lie on the cloth. */
  readonly arms: number
  /** Which way each arm presses it: three numbers, towards the leg that is nearest. All 0 if it doesn't. */
  readonly inward: Float32Array
  /** Where they are now, `CAPSULE` numbers each in the model's space. */
  readonly now: Float32Array
  /** How far their ends went in the last step, in the same order. */
  readonly moved: Float32Array
  /** Whether her legs are on their way. */
  isMoving = false
  /** Whether each is part of a leg. Her seat and her kneecaps aren't, nor are her arms. */
  readonly isLeg: readonly boolean[]
  /** Whether each arm is close to the floor. */
  private readonly isLow: boolean[] = []
  /** How far cloth may sink into each under her hands, metres. */
  private readonly gives: readonly number[]
  private readonly from: Float32Array
  private readonly to: Float32Array
  private readonly ends: readonly { readonly carrier: RestCarrier; readonly rest: Vector3 }[]
  /** What she doesn't always wear: its first number, its radii and its meshes. */
  private readonly worn: readonly {
    readonly at: number
    readonly radii: readonly [number, number]
    readonly meshes: readonly Object3D[]
  }[]

  /**
   * @param meshesOf A garment's meshes, by its name.
   * @param fromModel From the model's space to the world, as she is loaded.
   * @param ground The floor's height in the model's space.
   */
  constructor(
    { body, arms, legs }: HangingSpec,
    meshesOf: (garment: string) => readonly Object3D[],
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
    private readonly ground: number,
  ) {
    const toModel = fromModel.clone().invert()
    const limbs = [...body, ...arms]
    this.arms = CAPSULE * body.length
    this.inward = new Float32Array(3 * arms.length)
    this.ends = limbs.flatMap(({ boneA, boneB, a, b }) =>
      [[boneA, a] as const, [boneB, b] as const].map(([bone, point]) => ({
        carrier: new RestCarrier(bones.get(bone)!, fromModel),
        rest: new Vector3(...point).applyMatrix4(toModel),
      })),
    )
    const radii = limbs.flatMap(({ radiusA, radiusB }) => [radiusA, radiusB])
    this.to = Float32Array.from({ length: radii.length * 4 }, (_, i) => radii[i >> 2])
    this.ends.forEach(({ rest }, i) => {
      rest.toArray(this.to, 4 * i)
    })
    this.worn = limbs.flatMap(({ worn, radiusA, radiusB }, i) =>
      worn ? [{ at: i * CAPSULE, radii: [radiusA, radiusB] as const, meshes: meshesOf(worn) }] : [],
    )
    this.from = this.to.slice()
    this.now = this.to.slice()
    const feet = [legs.l[2], legs.r[2]]
    this.isLeg = body.map(
      ({ boneA }, i) => feet.includes(boneA) || this.to[i * CAPSULE + 1] - this.to[i * CAPSULE + 5] > LEG,
    )
    const knee = end.setFromMatrixPosition(bones.get(legs.l[1])!.matrixWorld).applyMatrix4(toModel).y
    this.gives = body.map((_, i) => {
      const middle = (this.to[i * CAPSULE + 1] + this.to[i * CAPSULE + 5]) / 2
      return middle > knee - KNEECAP ? GIVES : 0
    })
    this.moved = new Float32Array(this.to.length)
  }

  /**
   * Notes where her bones have taken it in so many seconds; answers how far its farthest end has to go, metres. An arm away
   * from her legs may go as fast as it likes.
   */
  follow(toModel: Matrix4, seconds: number): number {
    this.from.set(this.now)
    for (let i = 0; i < this.ends.length; i++) {
      const { carrier, rest } = this.ends[i]
      carrier.update(toModel)
      const { x, y, z } = end.copy(rest).applyMatrix4(carrier.matrix)
      const at = 4 * i
      this.to[at] = x
      this.to[at + 1] = y
      this.to[at + 2] = z
    }
    let farthest = 0
    for (const { at, radii, meshes } of this.worn) {
      const isWorn = meshes.some(({ visible }) => visible)
      this.to[at + 3] = isWorn ? radii[0] : 0
      this.to[at + 7] = isWorn ? radii[1] : 0
      // Put on or taken off it has a way to go too: cloth that sleeps would stay as it is.
      farthest = Math.max(farthest, Math.abs(this.to[at + 3] - this.from[at + 3]))
    }
    this.isMoving = false
    for (let c = 0, i = 0; c < this.to.length; c += CAPSULE) {
      const way = Math.max(this.wayOf(c), this.wayOf(c + 4))
      if (c < this.arms) this.isMoving ||= way > Math.max(RESTS * seconds, ROUNDING)
      else if (!this.press(c, 3 * i++)) continue
      farthest = Math.max(farthest, way)
    }
    return farthest
  }

  /** How far an end has to go, metres. */
  private wayOf(at: number): number {
    const { from, to } = this
    return Math.hypot(to[at] - from[at], to[at + 1] - from[at + 1], to[at + 2] - from[at + 2])
  }

  /**
   * Finds out which way an arm presses: from its middle towards the limb whose surface is nearest. Not square to itself:
   * fingers that point at a knee pushed the hem up over it. False if it is too far off for that.
   */
  private press(arm: number, i: number): boolean {
    const { to, isLeg, inward } = this
    end.set(to[arm + 4] - to[arm], to[arm + 5] - to[arm + 1], to[arm + 6] - to[arm + 2])
    was.fromArray(to, arm).addScaledVector(end, 0.5)
    this.isLow[i / 3] = was.y - this.ground <= CLOSE
    let least = Number.POSITIVE_INFINITY
    for (let c = 0; c < this.arms; c += CAPSULE) {
      if (!isLeg[c / CAPSULE]) continue
      const x = to[c + 4] - to[c]
      const y = to[c + 5] - to[c + 1]
      const z = to[c + 6] - to[c + 2]
      const ox = was.x - to[c]
      const oy = was.y - to[c + 1]
      const oz = was.z - to[c + 2]
      const along = clamp((ox * x + oy * y + oz * z) / Math.max(x * x + y * y + z * z, 1e-6), 0, 1)
      now.set(along * x - ox, along * y - oy, along * z - oz)
      const off = now.length() - to[c + 3] - along * (to[c + 7] - to[c + 3])
      if (off >= least) continue
      least = off
      nearest.copy(now)
    }
    const isClose = least <= CLOSE
    nearest.setLength(isClose ? 1 : 0)
    inward[i] = nearest.x
    inward[i + 1] = nearest.y
    inward[i + 2] = nearest.z
    return isClose
  }

  /**
   * Takes it so much of the way, 0 to 1, from where it would be if she stood to where her bones have taken it.
   * @param carried Takes what lies about her pelvis at rest to where it is now.
   */
  unfold(share: number, carried: Matrix4): void {
    const { to, now, moved } = this
    for (let i = 0, at = 0; i < this.ends.length; i++, at += 4) {
      end.copy(this.ends[i].rest).applyMatrix4(carried)
      end.lerp(was.fromArray(to, at), share)
      moved[at] = end.x - now[at]
      moved[at + 1] = end.y - now[at + 1]
      moved[at + 2] = end.z - now[at + 2]
      end.toArray(now, at)
    }
  }

  /**
   * Takes points out of it, four numbers each, from the number `first` on.
   * @param towards Where they are on their way to: out to that side of a limb. By the shortest way they would end on both sides
   * of a knee, and bare it.
   * @param pressed How flat each is pressed: her hands win over her legs.
   */
  clear(points: Float32Array, towards: Float32Array, first: number, pressed: Float32Array): void {
    const { now, arms, gives } = this
    for (let c = 0; c < arms; c += CAPSULE) {
      const ax = now[c]
      const ay = now[c + 1]
      const az = now[c + 2]
      const dx = now[c + 4] - ax
      const dy = now[c + 5] - ay
      const dz = now[c + 6] - az
      const size = Math.max(dx * dx + dy * dy + dz * dz, 1e-6)
      const give = gives[c / CAPSULE]
      const far = (Math.sqrt(size) / 2 + Math.max(now[c + 3], now[c + 7])) ** 2
      for (let at = first; at < points.length; at += 4) {
        const px = points[at] - ax
        const py = points[at + 1] - ay
        const pz = points[at + 2] - az
        if ((px - dx / 2) ** 2 + (py - dy / 2) ** 2 + (pz - dz / 2) ** 2 > far) continue
        const along = Math.min(1, Math.max(0, (px * dx + py * dy + pz * dz) / size))
        const x = px - along * dx
        const y = py - along * dy
        const z = pz - along * dz
        const radius = now[c + 3] + along * (now[c + 7] - now[c + 3]) - give * pressed[at >> 2]
        const inside = radius * radius - (x * x + y * y + z * z)
        if (inside <= 0) continue
        const ox = towards[at] - ax - along * dx
        const oy = towards[at + 1] - ay - along * dy
        const oz = towards[at + 2] - az - along * dz
        const away = Math.sqrt(ox * ox + oy * oy + oz * oz)
        if (away < 1e-5) continue
        const out = (x * ox + y * oy + z * oz) / away
        const push = (Math.sqrt(out * out + inside) - out) / away
        points[at] += push * ox
        points[at + 1] += push * oy
        points[at + 2] += push * oz
      }
    }
  }

  /**
   * Takes points that would lie over her arms, four numbers each, to the inner side: her hands rest on her skirt, or lean on what
   * is spread on the floor.
   * @param pressed Gets how flat each is pressed there, 0 to 1.
   */
  holdDown(points: Float32Array, first: number, pressed: Float32Array): void {
    const { now, arms, inward, isLow } = this
    pressed.fill(0)
    for (let c = arms, n = 0; c < now.length; c += CAPSULE, n += 3) {
      const isOnLeg = inward[n] || inward[n + 1] || inward[n + 2]
      if (!isOnLeg && !isLow[n / 3]) continue
      const ix = inward[n]
      const iy = isOnLeg ? inward[n + 1] : -1
      const iz = inward[n + 2]
      const dx = now[c + 4] - now[c]
      const dy = now[c + 5] - now[c + 1]
      const dz = now[c + 6] - now[c + 2]
      const size = Math.max(dx * dx + dy * dy + dz * dz, 1e-6)
      const thickest = Math.max(now[c + 3], now[c + 7]) + UNDER
      const far = (Math.sqrt(size) / 2 + Math.hypot(thickest + BESIDE, thickest + OVER)) ** 2
      for (let at = first; at < points.length; at += 4) {
        const px = points[at] - now[c]
        const py = points[at + 1] - now[c + 1]
        const pz = points[at + 2] - now[c + 2]
        if ((px - dx / 2) ** 2 + (py - dy / 2) ** 2 + (pz - dz / 2) ** 2 > far) continue
        const along = clamp((px * dx + py * dy + pz * dz) / size, 0, 1)
        const x = px - along * dx
        const y = py - along * dy
        const z = pz - along * dz
        const radius = now[c + 3] + along * (now[c + 7] - now[c + 3]) + UNDER
        const inside = x * ix + y * iy + z * iz
        const beside = x * x + y * y + z * z - inside * inside
        if (beside >= (radius + BESIDE) ** 2 || inside < -radius - OVER) continue
        const under =
          beside < radius * radius ? Math.sqrt(radius * radius - beside) : radius - Math.sqrt(beside)
        const push = under - inside
        if (push <= -FOLDS) continue
        pressed[at >> 2] = Math.max(pressed[at >> 2], Math.min(1, 1 + push / FOLDS))
        if (push <= 0) continue
        points[at] += push * ix
        points[at + 1] += push * iy
        points[at + 2] += push * iz
      }
    }
  }

  /** Takes it so much of that way, 0 to 1. */
  go(share: number): void {
    const { from, to, now, moved } = this
    for (let i = 0; i < now.length; i++) {
      const next = from[i] + (to[i] - from[i]) * share
      moved[i] = next - now[i]
      now[i] = next
    }
  }
}
