import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import type { RestHook } from '../../motion/slots'
import type { Frame } from '../../skeleton/frames'
import { turnOf } from '../../skeleton/frames'
import { outwards, SIDES, type Side, type Sides } from '../../skeleton/sides'
import { type ArmBones, armBones } from '../arm-bones'
import { PosedBones } from '../posed-bones'
import { swingArm } from '../swing-arm'
import { type ArmHold, readHold } from './arm-repose'
import { ArmSamples, type SampleDensity } from './arm-samples'
import { type Beside, HangingArm, type StanceArm, stanceArm } from './hanging-arm'
import { envelopeGap } from './hip-envelope'
import { fieldOf } from './hull-field'
import { type RestHost, restConfig } from './rest-config'
import { CARRIER } from './rest-hull'
import type { RestConfig } from './resting-stance'

/** Few, because every frame tries them anew. */
const DENSITY: SampleDensity = { capsule: 3, forearm: 5, upper: [0.6, 0.8] }
/** After a longer pause an arm's past says nothing, seconds. */
const GAP = 0.25
/** How much more readily an arm is taken away from her than towards her. */
const OUTWARDS = 3

/** One of her arms as it hangs in what she wears. */
interface Measured {
  readonly samples: ArmSamples
  readonly stance: StanceArm
}

/**
 * Keeps an arm that a talking clip leaves hanging as it hangs in her stance: clips hold it wider, the elbow bent, the
 * hand away from her hip. The lower and stiller an arm, the more of it; a gesture stays the clip's own.
 */
export class TalkRest {
  private readonly posed: PosedBones
  private readonly carrier: number
  private readonly arms: Sides<ArmBones[]>
  private readonly hanging: Sides<HangingArm> = { l: new HangingArm(), r: new HangingArm() }
  private measured: Partial<Record<Side, Measured>> = {}
  private config: RestConfig | null = null
  /** Page time of the last frame, ms. */
  private at = Number.NaN

  constructor(private readonly avatar: RestHost) {
    const { bones } = avatar.options!
    this.posed = new PosedBones(bones)
    this.carrier = bones.findIndex(({ name }) => name === CARRIER)
    this.arms = armBones(this.posed)
  }

  /** For the clip player. Null where she can't be measured. */
  readonly hold: RestHook = (pose, { now }) => {
    const config = restConfig(this.avatar)
    if (!config) return null
    if (config !== this.config) this.measure(config)
    const passed = (now - this.at) / 1000
    const dt = passed >= 0 && passed <= GAP ? passed : null
    this.at = now
    this.posed.read(pose, this.carrier)
    const beside = this.beside(config)
    const share = { l: 0, r: 0 }
    const frames = [...pose]
    for (const side of SIDES) {
      const measured = this.measured[side]
      if (measured) share[side] = this.rest(side, measured, beside, dt, frames)
    }
    return { frames: share.l || share.r ? frames : pose, share }
  }

  /** Against Natural as it is now: what she talks over was taken when the clip began, in other clothes perhaps. */
  private measure(config: RestConfig): void {
    this.config = config
    this.measured = {}
    const { matrices } = this.posed.read(this.avatar.options!.natural(), this.carrier)
    const beside = this.beside(config)
    for (const side of SIDES) {
      const own = ownArm(this.arms[side])
      if (!own) continue
      const samples = new ArmSamples(own, this.arms[side], config, DENSITY)
      this.measured[side] = { samples, stance: stanceArm(own, matrices, samples, beside) }
    }
  }

  /** What her arms hang beside in the pose that was just read. */
  private beside({ hull, envelope }: RestConfig): Beside {
    const field = fieldOf(hull)
    if (!envelope) return { field, hips: null }
    const { bones, matrices } = this.posed
    const carrier = bones.findIndex(({ name }) => name === envelope.envelope.bone)
    toLoaded.copy(matrices[carrier]).invert().premultiply(envelope.restWorld)
    const hips = (x: number, y: number, z: number) =>
      envelopeGap(envelope.envelope, joint.set(x, y, z).applyMatrix4(toLoaded))
    return { field, hips }
  }

  /** Lays one arm to rest in `frames` as far as it hangs, and gives that share. */
  private rest(
    side: Side,
    { samples, stance }: Measured,
    beside: Beside,
    dt: number | null,
    frames: Frame[],
  ): number {
    const { posed, hanging } = this
    const { matrices } = posed
    const own = ownArm(this.arms[side])!
    readHold(own, matrices, hold)
    const share = hanging[side].follow(hold, wrist.setFromMatrixPosition(matrices[own.hand]), dt)
    if (!share) return 0
    handTurn(own, matrices, stance, hold.open, share)
    for (const { hand } of this.arms[side]) {
      turnInPlace(matrices[hand], turn)
      frames[hand] = posed.frameAt(hand, matrices[hand])
    }
    samples.read(matrices)
    const more = hanging[side].opening(hold, stance, samples, beside, dt) - hold.open
    const taken = more > 0 ? Math.min(1, OUTWARDS * share) : share
    for (const arm of this.arms[side]) swingArm(posed, arm, taken * more, frames)
    return share
  }
}

const ownArm = (arms: readonly ArmBones[]): ArmBones | undefined => arms.find(({ scope }) => !scope)

const hold: ArmHold = { open: 0, drop: 0, flex: 0, splay: 0, length: 1 }
const wrist = new Vector3()
const forearm = new Vector3()
const leaning = new Vector3()
const Z = new Vector3(0, 0, 1)
const turn = new Quaternion()
const opened = new Quaternion()
const hanged = new Quaternion()
const present = new Quaternion()

/** Sets `turn` to what takes the hand towards how it hangs from this forearm in her stance. */
function handTurn(
  arm: ArmBones,
  matrices: readonly Matrix4[],
  stance: StanceArm,
  open: number,
  share: number,
): void {
  opened.setFromAxisAngle(Z, outwards(arm.side) * (open - stance.open) * MathUtils.DEG2RAD)
  forearm.setFromMatrixPosition(matrices[arm.elbow])
  forearm.subVectors(wrist, forearm).normalize()
  leaning.copy(stance.forearm).applyQuaternion(opened)
  hanged.setFromUnitVectors(leaning, forearm).multiply(opened).multiply(stance.hand)
  turnOf(matrices[arm.hand], present)
  turn.slerpQuaternions(present, hanged, share).multiply(present.invert())
}

const toLoaded = new Matrix4()
const joint = new Vector3()
const place = new Vector3()
const rotation = new Matrix4()

function turnInPlace(matrix: Matrix4, by: Quaternion): void {
  place.setFromMatrixPosition(matrix)
  matrix.premultiply(rotation.makeRotationFromQuaternion(by)).setPosition(place)
}
