import type { Matrix4, Object3D, SkinnedMesh, Vector3 } from 'three'
import { clamp, smoothstep } from '../../skeleton/easing'
import type { HangingSpec } from './clearance-config'
import { ClothBody } from './cloth-body'
import { ClothShape } from './cloth-shape'
import { CLOTH_STEP } from './cloth-time'
import { HangingGarment } from './hanging-garment'
import { KnownPoses } from './known-poses'

const STEPS = Object.freeze({
  /** The farthest that any part of her goes in a step, metres: farther, and it passes through cloth. */
  metres: 0.008,
  /** More would hold up the frame. */
  most: 60,
  /**
   * What a frame takes longer than this is no time in which cloth falls, seconds. With less, cloth falls in slow motion
   * where pictures are slow, and her knees come through it.
   */
  pause: 0.25,
})
/**
 * When she has gone so far within a frame (metres), no cloth could have followed: it is laid on her anew. So are clothes
 * that she has only now put on. They fall for as many steps as a frame has time for: with fewer, her skirt still stood
 * open over crossed legs, and with the rest of them in the frames after it her knees were bare for a moment.
 */
const LEAP = 0.5
/**
 * Cloth sleeps once it has lain so long (seconds) on her while she kept still, and so many times sooner if it hangs
 * still too: then it goes along with her and isn't worked out. Still is slower than so much, metres a second. It wakes
 * when any part of her goes so far in a frame, or in all, metres. Asleep it stays as it is while she has gone less than
 * anybody sees.
 */
const SLEEP = Object.freeze({
  after: 1,
  sooner: 5,
  still: 0.02,
  swing: 0.012,
  leap: 0.002,
  way: 0.012,
  unseen: 0.0005,
})
/**
 * What cloth has been through on her way into a pose, it can't get out of by itself: it is caught behind a knee, or folded
 * under her. So once her legs have come to rest it is laid on her anew, from standing, in so many steps. With half as many,
 * her shins come through. It doesn't wait for that while a leg is through it: on her way down her thigh would stay bare.
 */
const UNFOLDING_STEPS = 90
/** And in so many more its hem evens out. */
const LAYING_STEPS = 160
/**
 * How far a garment keeps off her body, and the innermost off the floor, each one over it farther; metres. What is worn
 * under it keeps it off as well. With more, the coat stood out over her lap like a shelf.
 */
const OFF = Object.freeze({ body: 0.012, floor: 0.002, floorLayer: 0.006 })

/** So long it takes to come to lie on her as it was laid when it was made, seconds. */
const LIES_DOWN = 0.5

/** Skirts and coats that swing as she moves, lie over her when she sits, and spread on the floor. */
export class HangingClothes {
  private readonly garments: readonly HangingGarment[]
  private readonly body: ClothBody
  private readonly shape: ClothShape
  private readonly poses: KnownPoses
  /** How far they have come to lie as they do in a pose that is known, 0 to 1. */
  private lies = 0
  private last = Number.NaN
  /** How long it has lain, seconds, and how far she has gone since it fell asleep. */
  private lain = 0
  private wayAsleep = 0
  /** Nothing of it changes until she moves. */
  private isAsleep = false
  /** Whether her legs have moved since it was last laid anew, and how many steps of that are done. */
  private isAstray = false
  private laid = 0

  /**
   * @param meshesOf A garment's meshes, by its name.
   * @param toModel From the world to the model's space, kept up to date; and `fromModel` back.
   * @param ground The floor's height in the model's space.
   */
  constructor(
    spec: HangingSpec,
    meshesOf: (garment: string) => readonly SkinnedMesh[],
    bones: ReadonlyMap<string, Object3D>,
    private readonly toModel: Matrix4,
    fromModel: Matrix4,
    ground: number,
  ) {
    this.body = new ClothBody(spec, meshesOf, bones, fromModel, ground)
    this.shape = new ClothShape(spec, bones, fromModel, ground)
    this.poses = new KnownPoses(spec, bones, fromModel, ground)
    this.garments = spec.sheets.map((sheet, layer) => {
      const floor = ground + OFF.floor + layer * OFF.floorLayer
      return new HangingGarment(
        meshesOf(sheet.garment),
        sheet,
        toModel,
        fromModel,
        floor,
        OFF.body,
        this.poses,
      )
    })
  }

  get isWorn(): boolean {
    return this.garments.some(({ isWorn }) => isWorn)
  }

  /** @param now Milliseconds. World matrices are up to date while any of it is worn. */
  update(now: number): void {
    for (const garment of this.garments) if (!garment.isWorn) garment.putAway()
    if (!this.isWorn) return
    const seconds = clamp((now - this.last) / 1000 || 0, 0, STEPS.pause)
    this.last = now
    for (const garment of this.garments) garment.takeIn()
    const way = this.body.follow(this.toModel, seconds)
    if (this.isAsleep && way < SLEEP.unseen && !this.garments.some(({ isFresh }) => isFresh)) return
    this.isAsleep = false
    this.shape.update(this.toModel, seconds, !this.isAstray || this.laid > 0)
    for (const garment of this.garments) garment.prepare(this.shape)
    const isAnew = way > LEAP || this.garments.some(({ isFresh }) => isFresh)
    const lies = this.lieDown(isAnew ? Number.POSITIVE_INFINITY : seconds)
    if (lies === 1) {
      this.body.go(1)
      for (const garment of this.garments) garment.lie(1, this.body)
      this.isAsleep = true
      this.isAstray = false
      this.laid = 0
      return
    }
    if (isAnew) this.layAnew()
    else if (this.sleeps(way)) {
      this.body.go(1)
      for (const garment of this.garments) garment.rest(seconds, this.body)
      this.isAsleep = !this.isAstray && !this.garments.some(({ isChanging }) => isChanging)
    } else this.swing(seconds, way)
    if (lies) {
      for (const garment of this.garments) garment.lie(lies, this.body)
      return
    }
    // Only for a leg that sticks out through it may the frame take so long.
    const isThrough = isAnew && this.garments.some(({ isTorn }) => isTorn)
    this.straighten(isThrough ? Number.POSITIVE_INFINITY : seconds)
  }

  /** How much of it lies as in a pose that is known, 0 to 1. */
  private lieDown(seconds: number): number {
    // On her feet she is far from all of them.
    if (this.shape.stands < 1) this.poses.update(this.toModel, this.shape.carried)
    const near = this.shape.stands < 1 ? this.poses.near : 0
    this.lies = near ? Math.min(1, this.lies + seconds / LIES_DOWN) : 0
    return near * smoothstep(this.lies)
  }

  private swing(seconds: number, way: number): void {
    // On her feet it keeps its cut, and longer steps do: one a frame, unless she is quick.
    const { stands } = this.shape
    const fewest = Math.max(seconds / CLOTH_STEP / (1 + 3 * stands), way / STEPS.metres / (1 + stands / 2))
    const steps = clamp(Math.ceil(fewest), 1, STEPS.most)
    for (let i = 0; i < steps; i++) this.step((i + 1) / steps, 1 / (steps - i), seconds / steps)
    let swing = 0
    for (const garment of this.garments) swing = Math.max(swing, garment.settle(seconds, this.body))
    const pace = swing <= SLEEP.swing * seconds ? SLEEP.sooner : 1
    this.lain = way <= SLEEP.still * seconds ? this.lain + pace * seconds : 0
    this.wayAsleep = 0
  }

  /**
   * Lays it anew, unseen, once she has come to rest or come through it, and then lets it change to that. With no end to
   * the seconds it is done at once, but for its hem, which evens out in the frames after it.
   */
  private straighten(seconds: number): void {
    const { body, shape, garments } = this
    const isTorn = garments.some((garment) => garment.isTorn)
    const { isMoving } = body
    if (isMoving) {
      // While she stands it comes back to its cut by itself.
      if (shape.stands < 1 || isTorn) this.isAstray = true
      if (!isTorn) this.laid = 0
    }
    if (!this.isAstray) return
    if (!this.laid && ((isMoving && !isTorn) || garments.some(({ isChanging }) => isChanging))) return
    body.unfold(Math.min(1, this.laid / UNFOLDING_STEPS), shape.carried)
    if (!this.laid) {
      shape.update(this.toModel, Number.POSITIVE_INFINITY, true)
      for (const garment of garments) {
        garment.prepare(shape)
        garment.hang()
      }
    }
    const isAtOnce = seconds === Number.POSITIVE_INFINITY
    const steps = isAtOnce ? UNFOLDING_STEPS : LAYING_STEPS
    const last = Math.min(steps, this.laid + Math.ceil(seconds / CLOTH_STEP))
    while (this.laid < last) {
      const share = Math.min(1, ++this.laid / UNFOLDING_STEPS)
      body.unfold(share, shape.carried)
      let under: HangingGarment | null = null
      for (const garment of garments) {
        if (!garment.isWorn) continue
        garment.lay(CLOTH_STEP, share, body, under)
        under = garment
      }
    }
    body.go(1)
    if (this.laid < steps) return
    this.isAstray = isAtOnce
    this.laid = 0
    // Laid anew on her side it has her feet through it, where it had come down over them whole.
    if (!isTorn && garments.some(({ isTornAnew }) => isTornAnew)) return
    for (const garment of garments) {
      garment.change()
      if (isAtOnce) garment.settle(seconds, body)
    }
    this.lain = 0
  }

  /** From where its cut would have it about her as she holds herself now. */
  private layAnew(): void {
    this.shape.update(this.toModel, Number.POSITIVE_INFINITY, true)
    this.body.go(1)
    for (const garment of this.garments) {
      garment.prepare(this.shape)
      garment.startOver()
    }
    // While she stands it hangs as it was cut already.
    const steps = Math.max(1, Math.round(STEPS.most * (1 - this.shape.upright)))
    for (let i = 0; i < steps; i++) {
      this.step(1, 1, CLOTH_STEP)
      for (const garment of this.garments) garment.level()
    }
    for (const garment of this.garments) garment.settle(0, this.body)
    this.lain = 0
    this.wayAsleep = 0
    this.isAstray = true
    this.laid = 0
  }

  /**
   * @param share How much of her way since the last frame she has gone then.
   * @param shareLeft How much this step goes of what was left of it.
   */
  private step(share: number, shareLeft: number, seconds: number): void {
    this.body.go(share)
    let under: HangingGarment | null = null
    for (const garment of this.garments) {
      if (!garment.isWorn) continue
      garment.step(Math.max(seconds, CLOTH_STEP / 2), shareLeft, this.body, under)
      under = garment
    }
  }

  /** @param way How far she has gone in this frame, metres. */
  private sleeps(way: number): boolean {
    // Asleep it would be taken through her thighs as it settles.
    if (this.lain < SLEEP.after || !this.shape.isSettled) return false
    this.wayAsleep += way
    if (way < SLEEP.leap && this.wayAsleep < SLEEP.way) return true
    this.lain = 0
    return false
  }

  /** In world metres. The vector is the same one each time. */
  forEachFold(visit: (at: Vector3) => void): void {
    for (const garment of this.garments) garment.forEachFold(visit)
  }

  /** Until the next update its vertices are asked for where her bones alone put them: as cut, if she stands. */
  letStill(): void {
    this.isAsleep = false
    for (const garment of this.garments) garment.letStill()
  }

  dispose(): void {
    for (const garment of this.garments) garment.dispose()
  }
}
