import { MathUtils, Quaternion, Vector3 } from 'three'
import { swing, swingTwist } from '../../skeleton/joint-curves'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { outwards, SIDES, type Side } from '../../skeleton/sides'
import { DEG } from './joint-angles'
import { angleOf } from './joint-turns'
import { angleAbout, armOf, hingeOf, type Limb, legOf, reach } from './reach'
import { about, type EditablePose, squarePart, TurnedPose } from './turned-pose'

/** What a human body does (degrees). */
const LIMITS = Object.freeze({
  elbow: 150,
  knee: 155,
  wristSwing: 70,
  wristTwist: 100,
  spine: 65,
  neck: 70,
  girdle: 38,
  /** The head's pitch on the chest. */
  lookUp: 35,
  lookDown: 45,
  armBehind: 50,
  thighBehind: 30,
  thighIn: 35,
  thighOut: 60,
  /** A thigh's turn about its length: the front of the knee outwards and inwards. */
  hipTurn: [-40, 55],
})

/** A hanging thigh is judged for its turn; a raised one may turn as it likes (degrees from straight down). */
const HANGS = 40
/** A leg bent by less than this (degrees) was meant to be straight. */
const MEANT_STRAIGHT = 42
/** An elbow or a knee may lean so far out of its plane (degrees). */
const LEAN = 6
/** From here on a raised arm takes its collarbone with it, a third of the way (degrees). */
const GIRDLE_FROM = 30
/** Corrections up to this are made without a word (degrees). */
const SILENT = 2

/** One thing about a pose that no person could do. */
export interface AnatomyFix {
  readonly what: string
  readonly degrees: number
}

type Note = (what: string, radians: number) => void

/**
 * The nearest pose that a human body can take, and what had to be changed for it.
 * @param kept Arms that stay as they are.
 */
export function humanJoints(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  kept: readonly Side[] = [],
): { pose: EditablePose; fixed: AnatomyFix[] } {
  const fixed: AnatomyFix[] = []
  const note: Note = (what, radians) => {
    if (radians / DEG > SILENT) fixed.push({ what, degrees: Math.round(radians / DEG) })
  }
  const turned = new TurnedPose(skeleton, pose)
  holdTrunk(turned, note)
  for (const side of SIDES) {
    holdLimb(turned, side, legOf(side), note)
    if (kept.includes(side)) continue
    holdLimb(turned, side, armOf(side), note)
    raiseGirdle(turned, side)
    holdWrist(turned, side, note)
  }
  layFeet(turned, note)
  return { pose: turned.done(), fixed }
}

const NONE = Object.freeze(new Quaternion())
const part = (turn: Quaternion, share: number) => new Quaternion().slerpQuaternions(NONE, turn, share)

function limited(turn: Quaternion, most: number): Quaternion {
  const angle = angleOf(turn)
  return angle <= most ? turn : part(turn, most / angle)
}

/** A segment's turn as another one sees it. */
const against = (turned: TurnedPose, name: string, base: string) =>
  turned.turn(base).clone().invert().multiply(turned.turn(name))

function holdTrunk(turned: TurnedPose, note: Note): void {
  const { skeleton } = turned
  const bent = angleOf(against(turned, 'spine5', 'pelvis'))
  const spine = skeleton.segments.filter(({ name }) => name.startsWith('spine')).map(({ name }) => name)
  const neck = ['neck', 'head'].filter((name) => skeleton.byName.has(name))
  if (bent > LIMITS.spine * DEG) {
    scale(turned, spine, 'pelvis', (LIMITS.spine * DEG) / bent)
    // Her head goes on looking where it did.
    for (const name of neck) turned.set(name, turned.turn(name))
  }
  note('spine', bent - LIMITS.spine * DEG)

  const face = skeleton.forward.clone().applyQuaternion(against(turned, 'head', 'spine5'))
  const rise = Math.asin(MathUtils.clamp(face.dot(skeleton.up), -1, 1))
  const over = rise - MathUtils.clamp(rise, -LIMITS.lookDown * DEG, LIMITS.lookUp * DEG)
  const axis = face.clone().cross(skeleton.up)
  if (over !== 0 && axis.lengthSq() > 1e-8) {
    const back = about(axis.applyQuaternion(turned.turn('spine5')), -over)
    if (skeleton.byName.has('neck')) turned.rotate(['neck'], part(back, 0.4))
    turned.rotate(['head'], back)
    note(`head (looking ${over > 0 ? 'up' : 'down'})`, Math.abs(over))
  }

  const turn = angleOf(against(turned, 'head', 'spine5'))
  if (turn > LIMITS.neck * DEG) scale(turned, neck, 'spine5', (LIMITS.neck * DEG) / turn)
  note('neck', turn - LIMITS.neck * DEG)
}

/** Takes a share of the turn that segments have against another one. */
function scale(turned: TurnedPose, names: readonly string[], base: string, share: number): void {
  const turns = names.map((name) =>
    turned
      .turn(base)
      .clone()
      .multiply(part(against(turned, name, base), share)),
  )
  names.forEach((name, i) => {
    turned.set(name, turns[i])
  })
}

function holdLimb(turned: TurnedPose, side: Side, limb: Limb, note: Note): void {
  const { skeleton } = turned
  const { upper, lower, end } = limb
  const isLeg = limb.fold < 0
  const base = turned.turn(isLeg ? 'pelvis' : 'spine5')
  const axes = [skeleton.left.clone().multiplyScalar(outwards(side)), skeleton.up, skeleton.forward]
  const now = turned.along(upper)
  const seen = now.clone().applyQuaternion(base.clone().invert())
  const [x, y, z] = axes.map((axis) => seen.dot(axis))
  const held = (isLeg ? thighCone : armCone)(new Vector3(x, y, z))
  const wanted = axes
    .reduce((sum, axis, i) => sum.addScaledVector(axis, held.getComponent(i)), new Vector3())
    .normalize()
    .applyQuaternion(base)
  const moved = now.angleTo(wanted)
  if (moved > 1e-4) turned.rotate([upper, lower, end], swing(now, wanted))
  note(upper, moved)
  if (isLeg) holdHipTurn(turned, side, limb, note)
  holdHinge(turned, limb, (isLeg ? LIMITS.knee : LIMITS.elbow) * DEG, note)
}

/** Directions as outwards, up and forwards. */
function armCone({ x, y, z }: Vector3): Vector3 {
  if (z >= 0) return new Vector3(Math.max(-0.8, x), y, z)
  const flat = Math.hypot(x, y)
  const behind = Math.min(LIMITS.armBehind * DEG, Math.atan2(-z, flat))
  const share = flat > 1e-6 ? Math.cos(behind) / flat : 0
  return new Vector3(Math.max(-0.05, x * share), y * share, -Math.sin(behind))
}

function thighCone({ x, y, z }: Vector3): Vector3 {
  const held = new Vector3(x, y, z)
  if (z < 0 && y < 0) {
    const length = Math.hypot(y, z)
    const behind = Math.min(LIMITS.thighBehind * DEG, Math.atan2(-z, -y))
    held.set(x, -length * Math.cos(behind), -length * Math.sin(behind))
  }
  if (held.y >= 0 && held.z >= 0.5) return held
  const flat = Math.hypot(held.y, held.z)
  const aside = MathUtils.clamp(Math.atan2(x, flat), -LIMITS.thighIn * DEG, LIMITS.thighOut * DEG)
  const share = flat > 1e-6 ? Math.cos(aside) / flat : 0
  return new Vector3(Math.sin(aside), held.y * share, held.z * share)
}

/** Keeps a leg under her from turning out like a frog's. Mostly it was meant to be straight, and had a kink. */
function holdHipTurn(turned: TurnedPose, side: Side, { upper, lower, end }: Limb, note: Note): void {
  const { skeleton } = turned
  const pelvis = turned.turn('pelvis')
  const down = skeleton.up.clone().negate().applyQuaternion(pelvis)
  const thigh = turned.along(upper)
  if (thigh.angleTo(down) > HANGS * DEG) return
  const { axis } = turned.segment(upper)
  const { twist } = swingTwist(against(turned, upper, 'pelvis'), axis!)
  const turn = outwards(side) * 2 * Math.atan2(new Vector3(twist.x, twist.y, twist.z).dot(axis!), twist.w)
  const wrapped = MathUtils.euclideanModulo(turn + Math.PI, 2 * Math.PI) - Math.PI
  const [least, most] = LIMITS.hipTurn
  const over = wrapped - MathUtils.clamp(wrapped, least * DEG, most * DEG)
  if (over === 0) return
  const shin = turned.along(lower)
  const bend = thigh.angleTo(shin)
  if (bend >= MEANT_STRAIGHT * DEG) {
    turned.rotate([upper, lower, end], about(thigh, -outwards(side) * over))
    note(`hip turn.${side}`, Math.abs(over))
    return
  }
  const [hip, knee, ankle] = [upper, lower, end].map((name) => turned.segment(name).pivot)
  const line = thigh
    .multiplyScalar(hip.distanceTo(knee))
    .addScaledVector(shin, knee.distanceTo(ankle))
    .normalize()
  const straight = swing(axis!.clone().applyQuaternion(pelvis), line).multiply(pelvis)
  const change = straight.clone().multiply(turned.turn(upper).clone().invert())
  turned.rotate([upper, lower, end], change)
  turned.rotate([lower], swing(turned.along(lower), line))
  note(`leg.${side} (straightened: a knee does not bend sideways)`, bend)
}

function holdHinge(turned: TurnedPose, { upper, lower, end, fold }: Limb, most: number, note: Note): void {
  const { skeleton } = turned
  const axis = turned.segment(upper).axis!
  const hinge = hingeOf(axis, turned.segment(lower).axis!, skeleton.forward, fold)
  const folded = hinge.clone().cross(axis).normalize()
  const base = turned.turn(upper)
  const now = turned.along(lower)
  const seen = now.clone().applyQuaternion(base.clone().invert())
  const bend = Math.atan2(seen.dot(folded), seen.dot(axis))
  const held = MathUtils.clamp(bend, 0, most)
  const lean = Math.abs(Math.asin(MathUtils.clamp(seen.dot(hinge), -1, 1)))
  if (held === bend && lean <= LEAN * DEG) return
  const wanted = axis
    .clone()
    .multiplyScalar(Math.cos(held))
    .addScaledVector(folded, Math.sin(held))
    .applyQuaternion(base)
  turned.rotate([lower, end], swing(now, wanted))
  note(lower + (bend < 0 ? ' (bent backwards)' : ''), Math.max(Math.abs(held - bend), lean))
}

/** The arm keeps its direction; its shoulder joint rises with it. A hand that rests on her stays there. */
function raiseGirdle(turned: TurnedPose, side: Side): void {
  const clavicle = `clavicle.${side}`
  if (!turned.skeleton.byName.has(clavicle)) return
  const upper = `upperArm.${side}`
  const chest = turned.turn('spine5')
  const down = turned.skeleton.up.clone().negate().applyQuaternion(chest)
  const arm = turned.along(upper)
  const rise = Math.min(LIMITS.girdle * DEG, Math.max(0, (down.angleTo(arm) - GIRDLE_FROM * DEG) / 3))
  const axis = down.cross(arm)
  turned.set(upper, turned.turn(upper))
  const raises = rise > 1e-3 && axis.lengthSq() > 1e-8
  const girdle = turned.segment(upper).pivot.clone().sub(turned.segment(clavicle).pivot)
  const before = turned.direction(clavicle, girdle)
  turned.set(clavicle, raises ? about(axis, rise).multiply(chest) : chest)
  if (turned.pose.contacts?.[side]) lowerHand(turned, side, turned.direction(clavicle, girdle).sub(before))
}

/** Brings a hand back to where it was before its shoulder joint went up by so much; it faces as before. */
function lowerHand(turned: TurnedPose, side: Side, risen: Vector3): void {
  const limb = armOf(side)
  const { upper, lower, end } = limb
  const [shoulder, elbow, wrist] = [upper, lower, end].map((name) => turned.segment(name).pivot)
  const bent = turned.along(upper).multiplyScalar(shoulder.distanceTo(elbow))
  const hand = turned.along(lower).multiplyScalar(elbow.distanceTo(wrist)).add(bent)
  turned.set(end, turned.turn(end))
  reach(turned, side, limb, turned.joint(upper).clone().add(hand).sub(risen), bent)
}

function holdWrist(turned: TurnedPose, side: Side, note: Note): void {
  const [forearm, hand] = [`forearm.${side}`, `hand.${side}`]
  const turn = against(turned, hand, forearm)
  if (turn.w < 0) turn.set(-turn.x, -turn.y, -turn.z, -turn.w)
  const { swing: bent, twist } = swingTwist(turn, turned.segment(forearm).axis!)
  const over = Math.max(angleOf(bent) - LIMITS.wristSwing * DEG, angleOf(twist) - LIMITS.wristTwist * DEG)
  if (over <= 0) return
  const held = limited(bent, LIMITS.wristSwing * DEG)
    .clone()
    .multiply(limited(twist, LIMITS.wristTwist * DEG))
  turned.set(hand, turned.turn(forearm).clone().multiply(held))
  note(`wrist.${side}`, over)
}

/** What a foot may be off its rest height (metres), lean with its shin and turn out (degrees) and still stand. */
const STANDING = Object.freeze({ height: 0.05, shin: 50, turn: 40, flat: 3 })

function layFeet(turned: TurnedPose, note: Note): void {
  const { skeleton } = turned
  const { up, forward } = skeleton
  const grounded = skeleton.solve(skeleton.grounded(turned.done()))
  for (const side of SIDES) {
    const [shin, foot] = [`shin.${side}`, `foot.${side}`]
    const { pivot, toes } = turned.segment(foot)
    const raised = grounded.get(foot)!.pivot.dot(up) - pivot.dot(up) > STANDING.height
    const leans = turned.along(shin).angleTo(up.clone().negate()) > STANDING.shin * DEG
    if (turned.pose.feet?.[side] === 'toes' || raised || leans) continue
    const flat = squarePart(turned.direction(foot, toes!), up)
    if (flat.lengthSq() < 1e-4) continue
    const ahead = squarePart(turned.direction(shin, forward), up)
    if (ahead.lengthSq() > 0.04) {
      const turn = angleAbout(up, ahead, flat)
      const held = MathUtils.clamp(turn, -STANDING.turn * DEG, STANDING.turn * DEG)
      if (held !== turn) flat.copy(ahead).applyQuaternion(about(up, held))
    }
    const level = swing(squarePart(toes!, up), flat)
    const off = turned.turn(foot).angleTo(level)
    if (off <= STANDING.flat * DEG) continue
    turned.set(foot, level)
    note(`foot.${side} (flat on the floor)`, off)
  }
}
