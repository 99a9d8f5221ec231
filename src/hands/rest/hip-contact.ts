import { Matrix4, Quaternion, Vector3 } from 'three'
import type { PalmOnHip } from '../../motion/slots'
import type { Avatar3D } from '../../renderer/avatar3d'
import { localName } from '../../skeleton/bone-names'
import { ramp } from '../../skeleton/easing'
import { type Frames, nameOf } from '../../skeleton/frames'
import { type ArmBones, armBones } from '../arm-bones'
import type { HandModel } from '../fingers/hand-anatomy'
import { PosedBones } from '../posed-bones'
import { solveLimb } from '../solve-limb'
import { type ArmHold, readHold } from './arm-repose'
import { type RestHost, restConfig } from './rest-config'
import { CARRIER, type RestHull } from './rest-hull'

/** The middle of her palm lies this far outside what she wears, metres. */
const PALM = 0.014
/** No slope of hers takes more than so many times that. */
const STEEPEST = 2.5
/** Where a palm lies from the hip joint in a hip stance of one's own: up, ahead and out, in lengths of the arm. */
const STANCE = Object.freeze({ up: 0.22, ahead: 0.03, out: 0.15 })
/** A hand lies on her hip with its elbow bent (degrees) and its palm near her (metres): from not at all to wholly. */
const LYING = Object.freeze({ flex: [55, 80], off: [0.1, 0.05] } as const)

/** The bones of her left arm by what they move with. */
interface Limb extends ArmBones {
  readonly upper: readonly number[]
  readonly fore: readonly number[]
  readonly end: readonly number[]
}

/**
 * Lays her left palm on her hip while she talks with her hand there, whatever she wears: the clip was made for one
 * figure in one pair of trousers. Only that arm moves. Its elbow stays in its plane, and the hand keeps its turn.
 */
export class HipContact implements PalmOnHip {
  private rig: { posed: PosedBones; carrier: number; limb: Limb; hand: HandModel } | null = null

  constructor(private readonly avatar: RestHost & Pick<Avatar3D, 'boneGroups'>) {}

  hipContactClip(clipId: string): boolean {
    return clipId === 'talk-with-left-hand-on-hip'
  }

  /** The pose with its palm moved by `weight` towards where `clip`, the clip's own pose, would lay it. */
  apply(pose: Frames, weight: number, clip: Frames = pose): Frames {
    this.rig ??= this.readRig()
    if (!this.rig || weight <= 0) return pose
    const hull = restConfig(this.avatar)?.hull ?? null
    const { posed, carrier } = this.rig
    const share = this.findContact(posed.read(clip, carrier).matrices, hull)
    if (share === 0) return pose
    return this.reach(pose, Math.min(1, weight) * share)
  }

  /** Sets `contact` to where the palm is to lie, and gives how much it lies there, 0 to 1. */
  private findContact(matrices: readonly Matrix4[], hull: RestHull | null): number {
    const { limb, hand } = this.rig!
    readHold(limb, matrices, hold)
    const { hipStance } = this.avatar.traits
    if (hipStance) {
      const { up, ahead, out } = STANCE
      contact.set(out, up, ahead).multiplyScalar(hold.length).add(hipJoint(this.rig!.posed))
    } else contact.copy(hand.knuckles.middle).multiplyScalar(0.5).applyMatrix4(matrices[limb.hand])
    if (!hull) return hipStance ? 1 : 0
    const { cx, cz } = hull.grid
    const angle = Math.atan2(contact.z - cz, contact.x - cx)
    const surface = hull.radiusAt(contact.y, angle)
    if (!surface) return hipStance ? 1 : 0
    const off = Math.hypot(contact.x - cx, contact.z - cz) - surface
    const lay = (outside: number) => {
      contact.x = cx + Math.cos(angle) * (surface + outside)
      contact.z = cz + Math.sin(angle) * (surface + outside)
    }
    lay(PALM)
    // Above her hips the surface slopes: what lies this far out is nearer to it.
    const near = hull.distance(contact.x, contact.y, contact.z)
    lay(PALM * Math.min(STEEPEST, PALM / Math.max(near, 1e-4)))
    return hipStance ? 1 : ramp(hold.flex, LYING.flex) * ramp(off, LYING.off)
  }

  /** Brings the palm to `contact`. */
  private reach(pose: Frames, weight: number): Frames {
    const { posed, carrier, limb, hand } = this.rig!
    const { matrices } = posed.read(pose, carrier)
    shoulder.setFromMatrixPosition(matrices[limb.shoulder])
    elbow.setFromMatrixPosition(matrices[limb.elbow])
    wrist.setFromMatrixPosition(matrices[limb.hand])
    palm.copy(hand.knuckles.middle).multiplyScalar(0.5).applyMatrix4(matrices[limb.hand])
    end.subVectors(contact, palm).multiplyScalar(weight).add(wrist)
    const lengths = [shoulder.distanceTo(elbow), elbow.distanceTo(wrist)] as const
    solveLimb(shoulder, end, elbow, lengths, joint, end)

    carry(matrices, limb.upper, [shoulder, elbow], [shoulder, joint])
    carry(matrices, limb.fore, [elbow, wrist], [joint, end])
    move.makeTranslation(end.sub(wrist))
    for (const i of limb.end) matrices[i].premultiply(move)
    const frames = [...pose]
    for (const i of [...limb.upper, ...limb.fore, ...limb.end]) frames[i] = posed.frameAt(i, matrices[i])
    return frames
  }

  private readRig(): HipContact['rig'] {
    const { options, handLayer, boneGroups } = this.avatar
    const hand = handLayer?.primary.find(({ side }) => side === 'l')
    if (!options || !hand) return null
    const posed = new PosedBones(options.bones)
    const arm = armBones(posed).l.find(({ scope }) => !scope)
    if (!arm) return null
    // With those of the same names in a second rig: a gauntlet would stay behind.
    const placesOf = (names: readonly string[]) =>
      options.bones.flatMap(({ name }, i) => (names.includes(localName(name)) ? [i] : []))
    const limb = {
      ...arm,
      upper: placesOf(boneGroups.upperArm.l.map(nameOf)),
      fore: placesOf([...boneGroups.lowerArm.l.map(nameOf), 'father_elbow_share.l']),
      end: placesOf(boneGroups.hand.l.map(nameOf)),
    }
    return { posed, carrier: options.bones.findIndex(({ name }) => name === CARRIER), limb, hand }
  }
}

const hold: ArmHold = { open: 0, drop: 0, flex: 0, splay: 0, length: 1 }
const contact = new Vector3()
const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const palm = new Vector3()
const joint = new Vector3()
const end = new Vector3()
const before = new Vector3()
const after = new Vector3()
const turn = new Quaternion()
const move = new Matrix4()
const back = new Matrix4()

function hipJoint({ bones, matrices }: PosedBones): Vector3 {
  return after.setFromMatrixPosition(matrices[bones.findIndex(({ name }) => name === 'c_thigh_twist.l')])
}

/** Moves bones with a segment whose ends come from one pair of places to another. */
function carry(
  matrices: readonly Matrix4[],
  bones: readonly number[],
  [from, to]: readonly [Vector3, Vector3],
  [newFrom, newTo]: readonly [Vector3, Vector3],
): void {
  before.subVectors(to, from).normalize()
  after.subVectors(newTo, newFrom).normalize()
  move.makeRotationFromQuaternion(turn.setFromUnitVectors(before, after)).setPosition(newFrom)
  move.multiply(back.makeTranslation(-from.x, -from.y, -from.z))
  for (const i of bones) matrices[i].premultiply(move)
}
