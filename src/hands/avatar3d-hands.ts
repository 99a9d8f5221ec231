import { Vector3 } from 'three'
import { inMadePose } from '../options/artist-gate'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Frames } from '../skeleton/frames'
import type { Side, Sides } from '../skeleton/sides'
import { Spring } from '../skeleton/talk-smooth'
import { type Arm, newPose, poseOf, readArm } from './arm'
import {
  finalVozaWrist,
  fingerFallback,
  mixJointed,
  spokenShapes,
  standsWithoutFingers,
  talkClearance,
} from './borrowed-clips'
import { boundSkins } from './bound-skin'
import { BonePoses, restoreBones, type TouchedBone, touchedBones } from './fingers/bone-poses'
import {
  type FingerState,
  fingersMove,
  forgetFingers,
  moveFingers,
  newFingers,
  relaxFingers,
} from './fingers/fingers'
import { type HandModel, handsOf } from './fingers/hand-anatomy'
import type { HandRequest, ShapeAngles } from './fingers/hand-shapes'
import { choosesHand } from './fingers/hand-source'
import { restShapeOf } from './fingers/resting-hand'
import { STEP, stepSince } from './frame-step'
import { calmWrist, forearmGuard, shoulderGuard, wristGuard } from './guards/arm-guards'
import { newMemory } from './guards/arm-memory'
import { paceGuards } from './guards/guard-pace'
import { torsoGuard, torsoHard } from './guards/torso-guards'
import { torsoSamples } from './guards/torso-samples'
import { TorsoShape } from './guards/torso-shape'
import { type Fade, fadeIn, fadeOut, gate, isFading } from './inertia/artist-fade'
import { type HandDebug, probeArm, twistNow } from './probe-arm'
import { RestSurface } from './rest/rest-surface'
import { RestingArms } from './rest/resting-arms'
import { SecondArms } from './second-arms'
import { spreadTwist } from './wrists/spread-twist'

/** How fast the wrists' ranges ease from one to another, radians a second. */
const EASE = Object.freeze({ talk: 5, idle: 4 })

const pose = newPose()
const before = new Vector3()

/**
 * Gives her human hands over whatever moves her body: fingers, wrists and forearms within what a person can do,
 * and out of her trunk. It writes the bones of the frame being shown; the next frame begins again from what the
 * body wrote. While she stands as the artist posed her, it leaves her alone. Times are page time in ms.
 */
export class AvatarHands {
  /** Those of a second rig included. */
  readonly hands: readonly HandModel[]
  /** The hands of her own rig. */
  readonly primary: readonly HandModel[]
  readonly ok: boolean
  readonly enabled = true
  /** The arms that her own hands hang from. */
  readonly arms: readonly Arm[]
  /** Null where her trunk couldn't be measured. */
  readonly torso: TorsoShape | null
  /** Her hips in what she wears, for arms that hang beside them. Null where they couldn't be measured. */
  readonly restSurface: RestSurface | null
  readonly restingArms: RestingArms
  /** The bones that any layer may have written since the body's step. */
  readonly touched: readonly TouchedBone[]
  readonly fade: Fade
  private readonly fingers: readonly FingerState[]
  private readonly secondArms: SecondArms
  private resting: { readonly natural: Frames | undefined; readonly shape: Readonly<ShapeAngles> } | null =
    null

  /** The artist's frame shows as it is. */
  leave = false
  /** How much she talks now, 0 to 1. Written by the talk layer in every frame. */
  talking = 0
  /** Set by whoever writes arm or finger bones after the body's step; the next frame puts them back. */
  dirty = false
  debug: HandDebug | null = null
  readonly gestures: Sides<HandRequest | null> = { l: null, r: null }
  /** How much the wrists keep to a talker's range, and to that of hands that hang idle. */
  readonly talkWrist = new Spring(EASE.talk)
  readonly idleWrist = new Spring(EASE.idle)
  /** Seconds since the guards last ran. */
  guardDt: number = STEP.first
  private guardAt = 0
  private shapedAt = 0

  constructor(
    readonly avatar: Avatar3D,
    /** Bones that share an elbow's bend, written when the arms are finished. */
    readonly armJoints: { update(): void } | null,
  ) {
    avatar.root.updateMatrixWorld(true)
    this.hands = handsOf(avatar)
    this.primary = this.hands.filter(({ scope }) => !scope)
    this.ok = this.hands.length > 0
    const skins = this.ok ? boundSkins(avatar.model!) : []
    this.arms = this.primary.flatMap((hand) => readArm(avatar, hand, skins) ?? [])
    this.torso = this.ok ? measureTorso(avatar) : null
    this.restSurface = this.ok ? measureHips(avatar) : null
    this.restingArms = new RestingArms(avatar)
    this.secondArms = new SecondArms(avatar)
    this.fingers = this.hands.map(newFingers)
    this.touched = touchedBones(avatar, this.hands)
    this.fade = {
      written: new BonePoses(this.touched, avatar.bones.chest),
      writtenAt: null,
      fadeAt: null,
      taking: null,
      body: new BonePoses(this.touched, avatar.bones.chest),
    }
  }

  /** The shape of her hands at rest. */
  get restShape(): Readonly<ShapeAngles> {
    const natural = this.avatar.options?.idle
    if (!this.resting || this.resting.natural !== natural) {
      this.resting = { natural, shape: restShapeOf(this.avatar, this.primary[0]) }
    }
    return this.resting.shape
  }

  /** Shapes one hand until the next request. Null, or a weight of 0, lets it go back to its own shape. */
  request(side: Side, request: HandRequest | null): void {
    this.gestures[side] = request && request.weight > 0 ? request : null
  }

  /**
   * Measures ahead what her skin takes, a part at each step: at her first gesture it would hold her up, and she
   * stands without it.
   */
  *measureSkin(): Generator<unknown> {
    for (const arm of this.arms) {
      yield arm.safeWrist
      yield arm.safeShoulder
    }
  }

  /** Puts her arms and hands back to what the body wrote. First in the frame. */
  restore(): void {
    const { options, root } = this.avatar
    if (!this.dirty || !options) return
    this.dirty = false
    restoreBones(this.touched, options.drawn)
    root.updateMatrixWorld(true)
    // Her frames don't know that her chest carries the arms that hold something.
    options.applyHeldProp()
  }

  /** Decides whether the layer has her, and makes the body's own hands ones that a person could hold. */
  preGuards(now: number): void {
    if (gate(this, now)) {
      if (!fingerFallback(this.avatar)) for (const fingers of this.fingers) forgetFingers(fingers)
      return
    }
    this.guardDt = stepSince(this.guardAt, now)
    this.torso?.update()
    if (this.fade.taking) this.fade.body.take()
    this.talkWrist.step(Math.min(1, Math.max(0, this.talking)), this.guardDt)
    this.idleWrist.step(this.idle() ? 1 : 0, this.guardDt)
    if (this.grips()) return
    for (const arm of this.arms) {
      wristGuard(this, arm)
      forearmGuard(this, arm, arm.memory.body)
    }
  }

  /** Moves her fingers, after she gestured. */
  apply(now: number, reduce: boolean): void {
    const bare = fingerFallback(this.avatar)
    if (this.leave && !bare) {
      if (standsWithoutFingers(this)) this.fingers.forEach(relaxFingers)
      return
    }
    this.dirty = true
    const frame = { now, dt: stepSince(this.shapedAt, now), reduce }
    this.shapedAt = now
    const spoken = bare ? spokenShapes(this.avatar, now) : null
    for (const fingers of this.fingers) {
      const { side } = fingers.hand
      moveFingers(this, fingers, spoken?.[side] ?? this.gestures[side], frame)
    }
    this.avatar.root.updateMatrixWorld(true)
  }

  /** Brings the finished arms inside what her body, skin and clothes take. Last of all that moves them. */
  guards(now: number): void {
    if (this.leave) {
      this.leaveHer(now)
      return
    }
    const { arms, torso } = this
    this.guardDt = stepSince(this.guardAt, now)
    this.guardAt = now
    torso?.update()
    if (!this.grips()) for (const arm of arms) this.guardArm(arm)
    for (const arm of arms) spreadTwist(arm)
    fadeIn(this, now)
    this.talkClearance()
    this.finalVozaWrist()
    for (const arm of arms) spreadTwist(arm)
    this.finish()
    this.fade.written.take()
    this.fade.writtenAt = now
  }

  private guardArm(arm: Arm): void {
    const torso = this.isFitted() ? null : this.torso
    before.copy(poseOf(arm, pose).wrist)
    torsoGuard(this, torso, arm)
    // A wrist bent far also turns the side that the forearm's turn is read from.
    wristGuard(this, arm)
    forearmGuard(this, arm, arm.memory.shown)
    shoulderGuard(this, arm)
    if (torso) torsoHard(torso, arm)
    paceGuards(arm, before, poseOf(arm, pose).wrist, this.guardDt)
  }

  /** A pose was fitted to what she wears, and lays her hands on it: pushed out of her, they hovered 3 cm beside her hips. */
  private isFitted(): boolean {
    return !this.avatar.motion?.active && inMadePose(this.avatar)
  }

  /** Both arms hold something as the artist laid them round it: one guarded by itself would slip off. */
  private grips(): boolean {
    return (this.avatar.options?.grip ?? null) !== null
  }

  private leaveHer(now: number): void {
    const { traits, motion } = this.avatar
    if (!fingerFallback(this.avatar)) fadeOut(this, now)
    this.talkClearance()
    this.finalVozaWrist()
    if (traits.flattenedArms && motion?.active) for (const arm of this.arms) spreadTwist(arm)
    this.finish()
  }

  /** The bones that go by her arms, once these are where they stay. */
  private finish(): void {
    this.armJoints?.update()
    if (this.dirty) this.secondArms.follow(this.avatar.options!.drawn)
  }

  /** Keeps one figure's talking hands clear of his body. Also once more after his chest has breathed. */
  talkClearance(): void {
    talkClearance(this)
  }

  finalVozaWrist(): void {
    finalVozaWrist(this)
  }

  /** Keeps only a part of a wrist's bend, 0 to 1: the wrist of a talker mostly follows. */
  calmWrist(hand: HandModel, scale: number): void {
    const arm = this.armOf(hand)
    if (arm) calmWrist(this, arm, scale)
  }

  /** Brings a wrist into its range, after something turned its hand. */
  wristGuard(hand: HandModel): void {
    const arm = this.armOf(hand)
    if (arm) wristGuard(this, arm)
  }

  private armOf(hand: HandModel): Arm | undefined {
    return this.arms.find((arm) => arm.hand === hand)
  }

  /** She stands by herself: nothing plays, is held, or was made for her, and she is silent. */
  idle(): boolean {
    const { motion, options } = this.avatar
    if (motion?.active || (motion?.pending ?? null) !== null || this.talking > SILENT) return false
    if (inMadePose(this.avatar)) return false
    // On her way down to the floor they don't hang: she leans on them there.
    if (options?.transition && options.footing?.sits(options.transition.target)) return false
    return !options?.heldProp() && !choosesHand(this.avatar, 'l', 'r')
  }

  /** Begins anew, from the bones as they are now. */
  forget(): void {
    for (const fingers of this.fingers) forgetFingers(fingers)
    this.guardAt = 0
    this.shapedAt = 0
    this.talkWrist.reset(0)
    this.idleWrist.reset(0)
    for (const arm of this.arms) arm.memory = newMemory()
  }

  /** Lets her next frame have her arms at once, for a picture that can't wait until they are out of a stopped clip. */
  arrive(): void {
    Object.assign(this.fade, { writtenAt: null, fadeAt: null, taking: null } satisfies Partial<Fade>)
    this.avatar.inertia?.reset()
  }

  /** Leaves her `k` of the way from how she stood to how the body has her now, 0 to 1. */
  mix(poses: BonePoses, k: number): void {
    if (this.avatar.traits.flattenedArms) mixJointed(this, poses, k)
    else poses.mixInto(k)
    this.dirty = true
    this.avatar.root.updateMatrixWorld(true)
  }

  /** The layer is on its way to the artist's frame or back. */
  fading(now: number): boolean {
    return isFading(this.fade, now)
  }

  /** Something of her hands still moves, so frames are worth drawing. */
  moving(now: number): boolean {
    return this.fading(now) || this.avatar.inertia?.moving() === true || this.fingers.some(fingersMove)
  }

  /** The forearm's turn now, degrees, palm up positive; null while the elbow is too straight to tell. */
  twist(hand: HandModel): number | null {
    const arm = this.armOf(hand)
    return arm ? twistNow(arm) : null
  }

  /** Where elbow, wrist and hand are now, as plain numbers. */
  probePose(hand: HandModel): number[] | null {
    const arm = this.armOf(hand)
    return arm ? probeArm(arm) : null
  }
}

/** She counts as talking from here on. */
const SILENT = 0.01

/** Her trunk as it is drawn now, or null when it can't be measured: her hands then go without that guard. */
function measureTorso(avatar: Avatar3D): TorsoShape | null {
  try {
    const shape = new TorsoShape(avatar.model!, () => torsoSamples(avatar))
    return shape.ok ? shape : null
  } catch (error) {
    console.warn('3D hands: torso', error instanceof Error ? error.message : error)
    return null
  }
}

/** Her hips and thighs, or null when they can't be measured: her arms then hang as her artist has them. */
function measureHips(avatar: Avatar3D): RestSurface | null {
  const { model, options } = avatar
  if (!model || !options) return null
  const surface = new RestSurface(avatar, model, options)
  return surface.ok ? surface : null
}
