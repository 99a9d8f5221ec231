import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import type { Arm } from '../../hands/arm'
import type { TorsoShape } from '../../hands/guards/torso-shape'
import { turnGroup } from '../../hands/turn-group'
import { rollAbout, worldPlace, worldTurn } from '../../hands/turns'
import { Spring } from '../../skeleton/talk-smooth'
import type { BodyFrame } from '../body-frame'
import { followForearm } from './beat-arm'
import type { BodyVector, GesturePlace } from './gesture-places'
import { HandFacing } from './hand-facing'
import { PlaceHistory } from './place-history'

/** How far the forearm aims behind the upper arm, seconds. */
const LAG = 0.055
/** The way to a place bows out before her hip and waist, in arms at half weight. */
const BOW = Object.freeze({ forward: 0.2, out: 0.06 })
/** How far the fingers may point away from the forearm, degrees: free up to `free`, never past `most`. */
const CONE = Object.freeze({ free: 25, most: 40 })
/** A hand that shows no number turns whole up to here, and not at all close to half a turn, whose way round would flip. Degrees. */
const TURN = Object.freeze({ whole: 120, none: 168 })
/** A palm that faces along the fingers this much keeps to where it was. */
const PALM = 0.4
/**
 * Where a hand lies on her chest: from between her shoulders, in arms, a little past the middle, over her heart; half the
 * palm's thickness in metres. With twice that it hung in the air.
 */
const CHEST = Object.freeze({ down: 0.12, out: -0.03, palm: 0.03, reach: 0.6, unmeasured: 0.1 })

/** What a reach needs to know of its frame. */
export interface ReachFrame {
  readonly t: number
  readonly dt: number
  readonly body: BodyFrame
  /** Her trunk, where it could be measured. */
  readonly torso: TorsoShape | null
}

/** How one gesture reaches. */
export interface ReachWish {
  readonly place: GesturePlace
  /** 0 to 1; at 0 the arm stays as it is. */
  readonly weight: number
  /** How quickly the hand follows its place, a second. */
  readonly omega: number
  /** The hand is turned to the gesture's facing. Otherwise it is carried as it is, */
  readonly faces: boolean
  /** or, for a count, with the forearm. */
  readonly counts: boolean
}

const at: [forward: number, out: number, up: number] = [0, 0, 0]
const s = new Vector3()
const e = new Vector3()
const w = new Vector3()
const out = new Vector3()
const target = new Vector3()
const goal = new Vector3()
const dir = new Vector3()
const pole = new Vector3()
const now = new Vector3()
const a = new Vector3()
const b = new Vector3()
const late = new Vector3()
const fingers = new Vector3()
const palm = new Vector3()
const arc = new Quaternion()
const before = new Quaternion()
const turn = new Quaternion()

/** Brings one wrist to a gesture's place by solving the arm, and turns the hand to its facing. */
export class GestureReach {
  private readonly place = springs()
  private readonly elbow = springs()
  private readonly fingers = springs()
  private readonly palm = springs()
  private readonly history = new PlaceHistory()
  private readonly lastPalm = new Vector3()
  private readonly facing = new HandFacing()

  /** Forgets where the hand came from. */
  clear(): void {
    for (const spring of [this.place, this.elbow, this.fingers, this.palm].flat()) spring.ready = false
    this.letGo()
  }

  /** The hand is the body's own again. */
  letGo(): void {
    this.history.clear()
    this.lastPalm.set(0, 0, 0)
    this.facing.letGo()
  }

  /** Moves an arm as it stands. True when its hand was turned, which may have taken the wrist past its range. */
  apply(arm: Arm, wish: ReachWish, frame: ReachFrame): boolean {
    const { body } = frame
    out.copy(body.left).multiplyScalar(arm.hand.side === 'l' ? 1 : -1)
    worldPlace(arm.shoulder, s)
    worldPlace(arm.elbow, e)
    worldPlace(arm.wrist, w)
    worldTurn(arm.wrist, before)
    this.aim(arm, wish, frame)
    this.solve(arm, wish, frame)
    if (!wish.counts) {
      worldTurn(arm.wrist, turn)
      turnGroup(arm.fromWrist, worldPlace(arm.wrist, w), turn.invert().premultiply(before))
    }
    return wish.faces && this.face(arm, wish, frame)
  }

  /** Sets `goal`: where the wrist goes in this frame. */
  private aim(arm: Arm, { place, weight, omega }: ReachWish, { body, torso, dt }: ReachFrame): void {
    const { fwd, up, mid, arm: length } = body
    if (place.wrist) target.copy(s).addScaledVector(world(place.wrist, body, a), length)
    else onChest(arm, { body, torso }, mid)
    // Eased in her body's own frame, so that her own movement is none of the hand's.
    target.sub(s).divideScalar(length)
    at[0] = target.dot(fwd)
    at[1] = target.dot(out)
    at[2] = target.dot(up)
    step(this.place, at, dt, omega, body, target).multiplyScalar(length).add(s)
    const bow = Math.sin(Math.PI * weight) * length
    goal.lerpVectors(w, target, weight)
    goal.addScaledVector(fwd, BOW.forward * bow).addScaledVector(out, BOW.out * bow)
  }

  /** Brings the wrist to `goal`: the upper arm now, the forearm a little late. */
  private solve(arm: Arm, { place, weight, omega }: ReachWish, { t, dt, body }: ReachFrame): void {
    const upper = s.distanceTo(e)
    const fore = e.distanceTo(w)
    dir.subVectors(goal, s)
    const distance = MathUtils.clamp(dir.length(), Math.abs(upper - fore) + 1e-4, upper + fore - 1e-4)
    dir.normalize()
    const forth = (upper ** 2 - fore ** 2 + distance ** 2) / (2 * distance)
    const aside = Math.sqrt(Math.max(0, upper ** 2 - forth ** 2))

    // At no weight the elbow is where it is: a gesture begins without a jump.
    square(now.subVectors(e, s), 1e-10)
    square(step(this.elbow, place.elbow, dt, omega, body, pole), 1e-8)
    pole.lerp(now, 1 - weight).normalize()
    a.subVectors(e, s).normalize()
    b.copy(dir).multiplyScalar(forth).addScaledVector(pole, aside).normalize()
    turnGroup(arm.fromShoulder, s, arc.setFromUnitVectors(a, b))

    this.history.push(t, inBody(dir.multiplyScalar(distance), body, a))
    this.history.at(t - LAG * weight, late)
    target
      .copy(s)
      .addScaledVector(body.fwd, late.x)
      .addScaledVector(out, late.y)
      .addScaledVector(body.up, late.z)
    worldPlace(arm.elbow, e)
    a.subVectors(worldPlace(arm.wrist, w), e).normalize()
    b.subVectors(target, e).normalize()
    turnGroup(arm.fromElbow, e, arc.setFromUnitVectors(a, b))
  }

  /** Turns the hand as far towards the gesture's facing as its forearm allows. */
  private face(arm: Arm, { place, weight, omega, counts }: ReachWish, { dt, body }: ReachFrame): boolean {
    const { hand } = arm
    step(this.fingers, place.fingers, dt, omega, body, fingers).normalize()
    step(this.palm, place.palm, dt, omega, body, palm)
    worldPlace(arm.wrist, w)
    const along = now.subVectors(w, worldPlace(arm.elbow, e)).normalize()
    keepInCone(fingers, along)
    this.squarePalm()

    if (counts) this.facing.towards(arm, { fingers, palm }, weight, before)
    else {
      worldTurn(arm.wrist, before)
      a.copy(hand.knuckles.middle).applyQuaternion(before)
      b.copy(hand.palmNormal).applyQuaternion(before)
      basis(fingers, palm, turn).multiply(basis(a, b, arc).invert())
      const angle = 2 * Math.acos(Math.min(1, Math.abs(turn.w))) * MathUtils.RAD2DEG
      const share = weight * (1 - MathUtils.smoothstep(angle, TURN.whole, TURN.none))
      if (share <= 0) return false
      before.identity().slerp(turn, share)
    }
    turnGroup(arm.fromWrist, w, before)
    followForearm(arm, along, rollAbout(before, along))
    return true
  }

  /** Makes the palm square to the fingers. Where that leaves little of it, it keeps to the last frame's. */
  private squarePalm(): void {
    palm.addScaledVector(fingers, -palm.dot(fingers))
    const left = palm.length()
    if (left < PALM) {
      a.copy(this.lastPalm).addScaledVector(fingers, -this.lastPalm.dot(fingers))
      if (a.lengthSq() > 1e-8) palm.addScaledVector(a.normalize(), (PALM - left) / PALM)
    }
    this.lastPalm.copy(palm.normalize())
  }
}

const springs = () => [new Spring(), new Spring(), new Spring()] as const

/** A vector of her body in the world, on the side of the arm at hand. */
function world([forward, aside, height]: BodyVector, { fwd, up }: BodyFrame, into: Vector3): Vector3 {
  return into
    .set(0, 0, 0)
    .addScaledVector(fwd, forward)
    .addScaledVector(out, aside)
    .addScaledVector(up, height)
}

function inBody(v: Vector3, { fwd, up }: BodyFrame, into: Vector3): Vector3 {
  return into.set(v.dot(fwd), v.dot(out), v.dot(up))
}

/** Eases a vector of her body and gives it in the world. */
function step(
  [x, y, z]: readonly [Spring, Spring, Spring],
  to: BodyVector,
  dt: number,
  omega: number,
  body: BodyFrame,
  into: Vector3,
): Vector3 {
  x.omega = y.omega = z.omega = omega
  return world([x.step(to[0], dt), y.step(to[1], dt), z.step(to[2], dt)], body, into)
}

/** What of a vector stands square to `dir`, unit length; outwards when next to nothing does. */
function square(v: Vector3, least: number): void {
  v.addScaledVector(dir, -v.dot(dir))
  if (v.lengthSq() < least) v.copy(out).addScaledVector(dir, -out.dot(dir))
  v.normalize()
}

/** Sets `target` to where the wrist is while the palm lies on her chest and the fingers cross it. */
function onChest({ hand }: Arm, { body, torso }: Pick<ReachFrame, 'body' | 'torso'>, mid: Vector3): void {
  const { fwd, up, arm } = body
  const chest = b
    .copy(mid)
    .addScaledVector(up, -CHEST.down * arm)
    .addScaledVector(out, CHEST.out * arm)
  const skin = torso?.surface(a.copy(chest).addScaledVector(fwd, -0.05 * arm), fwd, CHEST.reach * arm)
  if (skin) {
    const across = a.copy(up).multiplyScalar(0.55).addScaledVector(out, -0.8).normalize()
    target.copy(skin.point).addScaledVector(skin.normal, CHEST.palm)
    target.addScaledVector(across, -0.6 * hand.palmLength)
  } else {
    const depth = surfaceDepth(torso, chest, body)
    target
      .copy(chest)
      .addScaledVector(fwd, depth + 0.075 * arm)
      .addScaledVector(up, -0.07 * arm)
  }
}

/** How far before a point her skin is, metres. */
function surfaceDepth(torso: TorsoShape | null, from: Vector3, { fwd, arm }: BodyFrame): number {
  if (!torso) return CHEST.unmeasured * arm
  let inside = false
  // A shoulder joint may lie towards the back of her chest.
  for (let d = -0.3; d < CHEST.reach; d += 0.01) {
    const deep = torso.depth(a.copy(from).addScaledVector(fwd, d * arm)) > 0
    if (inside && !deep) return d * arm
    inside = deep
  }
  return 0.15 * arm
}

/** Keeps fingers near their forearm, softly, so that the wrist reaches its limit from inside. */
function keepInCone(direction: Vector3, along: Vector3): void {
  const cos = MathUtils.clamp(direction.dot(along), -1, 1)
  const angle = Math.acos(cos) * MathUtils.RAD2DEG
  a.copy(direction).addScaledVector(along, -cos)
  if (angle <= CONE.free || a.lengthSq() < 1e-6) return
  const room = CONE.most - CONE.free
  const kept = (CONE.most - room * Math.exp(-(angle - CONE.free) / room)) * MathUtils.DEG2RAD
  direction.copy(along).multiplyScalar(Math.cos(kept)).addScaledVector(a.normalize(), Math.sin(kept))
}

const x = new Vector3()
const y = new Vector3()
const z = new Vector3()
const axes = new Matrix4()

/** The rotation whose first axis is `along` and whose second is `over`, squared to it. */
function basis(along: Vector3, over: Vector3, into: Quaternion): Quaternion {
  x.copy(along).normalize()
  y.copy(over).addScaledVector(x, -over.dot(x)).normalize()
  return into.setFromRotationMatrix(axes.makeBasis(x, y, z.crossVectors(x, y)))
}
