import { Vector3 } from 'three'
import type { GroundTouch } from './pose-contacts'
import { type PosedBody, SEAT_THIGH } from './posed-body'
import { type GroundPoint, hull, outside } from './support-polygon'

/** What is within this of the floor bears her too (metres of a 1.7 m body). */
const NEAR_FLOOR = 0.015

/** A foot bears her this far to either side of its middle, in radii. */
const FOOT_BREADTH = 0.8

/** What bears her in a pose, seen from above. Its few short-lived points are a twentieth of judging a pose. */
export class BodySupport {
  private points: GroundPoint[] = []
  private readonly middle = new Vector3()

  constructor(
    private readonly posed: PosedBody,
    private readonly floor: number,
    private readonly scale: number,
  ) {}

  /**
   * How far her weight lies outside the places she really rests on (metres, negative inside), such
   * as the toes of a raised foot. Null when the contacts bear nothing.
   */
  solving(touches: readonly GroundTouch[]): number | null {
    this.points = []
    for (const touch of touches) this.addPlaces(touch)
    return this.points.length ? this.weightOutside() : null
  }

  /** The same as one would judge it by eye: from whole feet, hips, knees and elbows. */
  judged(touches: readonly GroundTouch[]): number {
    this.points = []
    for (const touch of touches) this.addParts(touch)
    return this.weightOutside()
  }

  private addPlaces({ part, side, contact }: GroundTouch): void {
    const { posed } = this
    switch (part) {
      case 'foot': {
        const { a, b } = posed.capsule(`foot.${side}`)
        if (contact.style === 'toes') this.add(b)
        else if (contact.style === 'heel') this.add(a)
        else this.addFoot(side)
        break
      }
      case 'seat':
        this.addEnds('pelvis')
        for (const thigh of ['thigh.l', 'thigh.r']) {
          const { a, b } = posed.capsule(thigh)
          this.add(a)
          this.add(scratch.lerpVectors(a, b, SEAT_THIGH))
        }
        break
      case 'trunk':
        for (const segment of ['pelvis', ...posed.volumes.body.spineNames, 'head']) this.addEnds(segment)
        break
      case 'knee':
        this.add(posed.knee(side))
        break
      case 'shin':
        this.add(posed.knee(side))
        this.add(posed.capsule(`shin.${side}`).b)
        break
      case 'hand': {
        const { a, b } = posed.capsule(`hand.${side}`)
        this.add(scratch.lerpVectors(a, b, 0.5))
        break
      }
      case 'elbow':
        this.add(posed.capsule(`upperArm.${side}`).b)
    }
  }

  private addParts({ part, side }: GroundTouch): void {
    if (part === 'foot') this.addFoot(side)
    else if (part === 'seat' || part === 'trunk') this.addEnds('pelvis')
    else if (part === 'knee') this.add(this.posed.capsule(`thigh.${side}`).b)
    else if (part === 'elbow') this.add(this.posed.capsule(`upperArm.${side}`).b)
    else this.add(this.posed.capsule(`${part}.${side}`).b)
  }

  /** The breadth of a sole, from heel to ball. */
  private addFoot(side: GroundTouch['side']): void {
    const { posed } = this
    const { a, b, r } = posed.capsule(`foot.${side}`)
    posed.volumes.body.turned(posed.pose, `foot.${side}`, posed.volumes.body.L, across)
    for (const out of [FOOT_BREADTH * r, -FOOT_BREADTH * r]) {
      this.add(scratch.copy(a).addScaledVector(across, out))
      this.add(scratch.copy(b).addScaledVector(across, out))
    }
  }

  private addEnds(segment: string): void {
    const { a, b } = this.posed.capsule(segment)
    this.add(a)
    this.add(b)
  }

  private add(point: Vector3): void {
    this.points.push(this.onGround(point))
  }

  private weightOutside(): number {
    const { posed, floor, scale } = this
    for (const capsule of posed.capsules) {
      const near = floor + NEAR_FLOOR * scale + posed.under(capsule)
      if (posed.height(capsule.a) <= near) this.add(capsule.a)
      if (posed.height(capsule.b) <= near) this.add(capsule.b)
    }
    const weight = this.onGround(posed.volumes.centerOfMass(posed.capsules, this.middle))
    return outside(hull(this.points), weight)
  }

  private onGround(point: Vector3): GroundPoint {
    const { L, F } = this.posed.volumes.body
    return [point.dot(L), point.dot(F)]
  }
}

const scratch = new Vector3()
const across = new Vector3()
