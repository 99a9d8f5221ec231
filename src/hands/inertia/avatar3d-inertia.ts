import { type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { Side } from '../../skeleton/sides'
import type { Arm } from '../arm'
import type { AvatarHands } from '../avatar3d-hands'
import type { HandModel } from '../fingers/hand-anatomy'
import { STEP, stepSince } from '../frame-step'
import { leaning } from '../leaning'
import { turnGroup } from '../turn-group'
import { setLocal, worldPlace, worldTurn } from '../turns'
import { isCollarbone } from '../wrists/twist-chains'
import { type Fading, JointInertia } from './joint-inertia'

/**
 * How a switch settles. A command's is "synchronized": all joints arrive together. A gesture's is "staggered":
 * the upper arm first, the fingers last.
 */
export type SwitchStyle = (typeof STYLES)[number]
const STYLES = Object.freeze(['synchronized', 'staggered'] as const)

type Kind = 'upperArm' | 'forearm' | 'hand' | 'finger'

const SYNCHRONIZED: Fading = Object.freeze({ omega: 9, zeta: 1 })
const TUNING: Readonly<Record<Kind, Fading>> = Object.freeze({
  upperArm: { omega: 11, zeta: 1 },
  forearm: { omega: 9.5, zeta: 1 },
  hand: { omega: 9, zeta: 0.78 },
  finger: { omega: 8, zeta: 1 },
})

/** After a pause longer than this (ms) nobody remembers how she stood. */
const GAP = 300
/** So high is a finger joint of a hand that lies on the floor, metres. */
const ON_FLOOR = 0.005

/** One joint of an arm; its rotation counts against the segment above. */
interface ArmJoint {
  readonly hand: HandModel
  readonly kind: Kind
  readonly bone: Object3D
  readonly above: Object3D | null
  readonly pivot: Object3D
  /** What turns with it, as `turnGroup` takes it. */
  readonly roots: readonly Object3D[]
  readonly inertia: JointInertia
}

interface FingerJoint {
  readonly node: Object3D
  readonly inertia: JointInertia
}

/**
 * Smooths every switch of what drives her arms and fingers. Position and speed stay whole, and without a switch
 * she shows exactly what the layers made. Her collarbones are left to her stance. Times are page time in ms.
 */
export class AvatarInertia {
  /** From the shoulders down. */
  private readonly arms: readonly ArmJoint[]
  private readonly fingers: readonly FingerJoint[]
  private pending: SwitchStyle | null = null
  private style: SwitchStyle = 'synchronized'
  private lastAt = 0

  constructor(avatar: Pick<Avatar3D, 'bones' | 'options' | 'traits'>, hands: AvatarHands) {
    // A flattened rig gets whole-limb blends already; an offset would move its elbow a second time.
    const sourceArms = avatar.traits.flattenedArms === true
    this.arms = sourceArms ? [] : hands.arms.flatMap((arm) => armJoints(avatar, arm))
    this.fingers = hands.hands.flatMap(({ joints }) =>
      joints.map(({ node }) => ({ node, inertia: new JointInertia() })),
    )
  }

  /** Announces that something switched in this frame. A command's way of settling wins over a gesture's. */
  mark(style: SwitchStyle): void {
    if (!STYLES.includes(style)) {
      const given = JSON.stringify(style)
      throw new TypeError(`A switch says how it settles: "synchronized" or "staggered", not ${given}`)
    }
    if (this.pending !== 'synchronized') this.pending = style
  }

  /** Forgets how she moved. */
  reset(): void {
    this.pending = null
    this.forget()
  }

  /** Begins at rest from the frame she shows now. What was announced for this frame stands. */
  seed(): void {
    this.forget()
    for (const joint of this.arms) joint.inertia.step(localTurn(joint), STEP.first, false, SYNCHRONIZED)
    for (const { node, inertia } of this.fingers)
      inertia.step(node.quaternion, STEP.first, false, SYNCHRONIZED)
  }

  /** Whether something still settles. */
  moving(): boolean {
    return this.arms.some(isActive) || this.fingers.some(isActive)
  }

  /** Takes the layers' frame and leaves what she shows on the bones. */
  apply(now: number): void {
    if (this.lastAt && now - this.lastAt > GAP) this.forget()
    const dt = stepSince(this.lastAt, now)
    this.lastAt = now
    const switched = this.pending !== null
    this.style = this.pending ?? this.style
    this.pending = null
    for (const joint of this.arms) {
      const shown = joint.inertia.step(localTurn(joint), dt, switched, this.tuning(joint.kind))
      if (joint.inertia.active()) showAboveFloor(joint, shown.slerp(local, leaning(joint.hand)))
    }
    for (const { node, inertia } of this.fingers) {
      const shown = inertia.step(node.quaternion, dt, switched, this.tuning('finger'))
      if (!inertia.active()) continue
      setLocal(node, shown)
      node.updateMatrixWorld(true)
    }
  }

  private tuning(kind: Kind): Fading {
    return this.style === 'synchronized' ? SYNCHRONIZED : TUNING[kind]
  }

  private forget(): void {
    this.lastAt = 0
    for (const { inertia } of this.arms) inertia.reset()
    for (const { inertia } of this.fingers) inertia.reset()
  }
}

const isActive = ({ inertia }: { inertia: JointInertia }): boolean => inertia.active()

function armJoints(
  { bones, options }: Pick<Avatar3D, 'bones' | 'options'>,
  { hand, shoulder, elbow, wrist, fromShoulder, fromElbow, fromWrist }: Arm,
): ArmJoint[] {
  const named = (test: (name: string, side: Side) => boolean) =>
    options?.bones.find(({ name }) => test(name, hand.side))?.node
  // The stretch bone carries all of the upper arm's turn, the joint's own bone only part of its roll.
  const upper = named(isStretch) ?? shoulder
  const above = named(isCollarbone) ?? bones.chest
  return [
    {
      hand,
      kind: 'upperArm',
      bone: upper,
      above,
      pivot: shoulder,
      roots: fromShoulder,
      inertia: new JointInertia(),
    },
    {
      hand,
      kind: 'forearm',
      bone: elbow,
      above: upper,
      pivot: elbow,
      roots: fromElbow,
      inertia: new JointInertia(),
    },
    // The guards turn a hand quickly and often: watched, it would lag behind them.
    {
      hand,
      kind: 'hand',
      bone: wrist,
      above: elbow,
      pivot: wrist,
      roots: fromWrist,
      inertia: new JointInertia(false),
    },
  ]
}

const isStretch = (name: string, side: Side): boolean =>
  /(?:^|:)(?:c_)?arm_stretch[._][lr]$/.test(name) && name.endsWith(side)

const parent = new Quaternion()
const local = new Quaternion()
const turn = new Quaternion()
const pivot = new Vector3()

/** The segment's rotation against the one above it. Good until the next call. */
function localTurn({ bone, above }: ArmJoint): Quaternion {
  if (above) worldTurn(above, parent)
  else parent.identity()
  return worldTurn(bone, local).premultiply(turn.copy(parent).invert())
}

const made = new Quaternion()
const part = new Quaternion()

/**
 * The same as `showArm`, but the floor stops a hand: nothing takes it deeper than the layers have it. A hand that she
 * leans on settles less, too. With that alone fingertips sank by 4 cm, and with this alone a hand leapt by 18 cm.
 */
function showAboveFloor(joint: ArmJoint, shown: Quaternion): void {
  const height = lowestOf(joint.hand)
  made.copy(local)
  showArm(joint, shown)
  const sunk = lowestOf(joint.hand)
  const least = Math.min(height, ON_FLOOR)
  if (sunk < least) showArm(joint, part.copy(localTurn(joint)).slerp(made, (least - sunk) / (height - sunk)))
}

/** Of her finger joints, metres over the floor. */
function lowestOf({ joints }: HandModel): number {
  let lowest = Number.POSITIVE_INFINITY
  for (const { node } of joints) lowest = Math.min(lowest, node.matrixWorld.elements[13])
  return lowest
}

/** Turns the segment about its joint so that it shows `shown`; `localTurn` was just asked. */
function showArm({ pivot: joint, roots }: ArmJoint, shown: Quaternion): void {
  turn.copy(parent).multiply(shown).multiply(local.invert()).multiply(parent.invert()).normalize()
  turnGroup(roots, worldPlace(joint, pivot), turn)
}
