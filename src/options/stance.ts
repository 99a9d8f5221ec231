import { type Box3, Vector3 } from 'three'
import type { Footing, FootingGoal, FootingOptions, Lifts, WalkIn } from '../motion/feet/footing'
import type { Avatar3D } from '../renderer/avatar3d'
import { smoothstep } from '../skeleton/easing'
import { areNumbers, copy, type Frames, PoseScratch, sameFrames } from '../skeleton/frames'
import { inMadePose, isChosen } from './artist-gate'
import type { Avatar3DOptions } from './avatar3d-options'
import { keptOnFloor } from './avatar3d-pose-transition'
import { applyHandLayer, restingFingers } from './hand-pose'
import { grippedFrames, holdingFrames } from './held-prop'
import { HAND_KEYS, type LookSelection, POSE_KEYS, type PoseKey } from './look-selection'
import { applyVisibility } from './visibility'
import { type ChangeReason, leaderOf, wayBetween } from './way'

/** Who has her legs this frame. Set by the page before each frame; an absent mode means "stand". */
export interface FeetSetting {
  readonly mode?: 'stand' | 'walk' | 'free'
  /** Her turn on the stage (radians), about the camera's orbit centre. */
  readonly facing?: number
}

/** What a caller of `show` says about the frames it shows. */
export interface ShowOptions {
  /** The source: "pose" (the default), "clip:" + clip id + ":" + its start time, or "director". */
  readonly key?: string
  /** The change these frames are part of. */
  readonly goal?: FootingGoal | null
  /** A foot on the floor turns with a spinning clip. */
  readonly swivel?: boolean
  /** The clip wants its own legs once her feet have reached them. */
  readonly release?: boolean
  /** The clip's whole body rises and falls. */
  readonly float?: boolean
  /** The clip walks on the spot, so its feet can't be kept where they stand. */
  readonly travels?: boolean
  readonly walkIn?: WalkIn | null
  /** Shown at once: her feet are taken where the frames have them. */
  readonly place?: boolean
}

/** Her feet on the stage, as the options library uses them. Without one, every frame is shown with its own legs. */
export type FeetOnStage = Pick<
  Footing,
  | 'key'
  | 'facing'
  | 'begin'
  | 'apply'
  | 'stepsTime'
  | 'stops'
  | 'bearing'
  | 'busy'
  | 'onTheWay'
  | 'sits'
  | 'stands'
  | 'isAt'
  | 'leaps'
  | 'turnRate'
>

/** Legs that need so long for a change (`stepsTime`) have a step to take, ms. */
export const ONE_STEP = 250

/** A way that leads round herself and over the floor. */
export interface GuidedWay {
  /** ms */
  readonly duration: number
  /** The pose at an eased progress from 0 to 1. */
  readonly sample: (progress: number) => Frames
  /** What her feet step towards, one after the other. */
  readonly steps: readonly FootingGoal[]
  /** What she passes, evenly in time, as far as that is known yet. */
  readonly passes?: () => readonly Frames[]
}

/** The blend she is in from one stance to another. */
export interface StanceTransition extends Omit<GuidedWay, 'steps'> {
  readonly from: Frames
  readonly target: Frames
  /** Page time (ms). */
  readonly start: number
  /** Its first frame finds a way round herself and over the floor: a clip that begins before that needs none. */
  readonly unguided: boolean
  /** What her feet step towards on a guided way; otherwise it is the target. */
  readonly steps?: readonly FootingGoal[]
  /** When each foot takes its step, on a way that says so. */
  readonly lifts: Lifts | null
  /** How far her pelvis turns (radians). */
  readonly turnAngle: number
  /** Made by the idle cycle. */
  readonly idle: boolean
  /** Shown exactly as the artist's frames blend: no layer may shape it. */
  readonly authored: boolean
  readonly fromBounds: Box3 | null
  readonly targetBounds: Box3 | null
}

/** The four pose keys of a stance. */
export type Standing = Pick<LookSelection, PoseKey>

/** How a moment of a change is shown whose feet step only now and then: in between they are where the frames have them. */
export function stepping(steps: readonly FootingGoal[], now: number): Pick<ShowOptions, 'goal' | 'travels'> {
  const goal = steps.find(({ start, duration }) => now < start + duration)
  if (!goal || now < goal.start) return { travels: true }
  return { goal: { ...goal, u: smoothstep((now - goal.start) / goal.duration) } }
}

/** Ends a clip, and starts the change to a look's stance: at once, unless the clip has her in the middle of a jump. */
export function applyPose(
  options: Avatar3DOptions,
  next: LookSelection,
  now: number,
  occasion?: ChangeReason,
): void {
  const { motion } = options.avatar
  motion?.stop({ immediate: !motion.isMidway(now), now })
  startStance(options, next, now, occasion)
}

/** Starts the change from what she is shown in to a look's stance. A clip that is coming still comes. */
export function startStance(
  options: Avatar3DOptions,
  next: LookSelection,
  now: number,
  occasion: ChangeReason = 'asked',
): void {
  const { avatar, bones } = options
  options.standing = standingOf(next)
  applyVisibility(options, next)
  // While her body is the director's, a blend of her own would never be shown, nor end.
  if (inMadePose(avatar)) return
  // She goes there when it ends.
  if (avatar.motion?.active) return
  const target = stanceFrames(options, next)
  if (isThere(options, target)) {
    options.write(options.drawn)
    return
  }
  if (avatar.lastFrameAt === 0) {
    // Nobody has seen her yet: she comes as she is to stand, and not on her way there.
    options.transition = null
    show(options, target, now, { place: true })
    return
  }
  const from = grippedFrames(options)
  const footing = footingFor(options)
  const rigs = [avatar, ...avatar.secondaryBoneRigs]
  const scratch = new PoseScratch()
  const way = wayBetween(bones, rigs, footing, from, target, scratch)
  const unguided = leaderOf(options, from, target, occasion) === 'joints'
  // Down to the floor or up from it she waits until she is measured; out of the middle of a step she couldn't.
  if (unguided && [from, target].some((frames) => footing?.sits(frames))) void avatar.poseDirector?.measure()
  const blend = footing ? way : { ...way, ...keptOnFloor(bones, way) }
  const idle = occasion === 'idle'
  const authored = idle || avatar.handLayer?.leave === true
  options.transition = {
    ...blend,
    sample: (progress) => {
      scratch.begin()
      return blend.sample(progress)
    },
    from,
    target,
    start: now,
    idle,
    authored,
    unguided,
    fromBounds: avatar.bounds.clone(),
    // Her standing bounds serve every stance: measuring a pose would skin every vertex of her.
    targetBounds: options.restBounds?.clone() ?? null,
  }
  // On her knees such a way begins without a step that would tell her feet.
  if (unguided && footing?.stands(from) === false) footing.begin()
  if (!authored) avatar.inertia?.mark('synchronized')
  options.drawn = from
  options.write(from)
}

function standingOf(look: LookSelection): Standing {
  return Object.fromEntries(POSE_KEYS.filter((key) => look[key]).map((key) => [key, look[key]]))
}

/** Whether she stands in these frames, or is on her way there already. */
function isThere(options: Avatar3DOptions, target: Frames): boolean {
  const { transition, source, drawn } = options
  if (transition) return sameFrames(transition.target, target)
  // Her feet may have moved what is drawn away from the stance she was given.
  return sameFrames(source ?? drawn, target)
}

/** The frames of a look's stance: its body pose or Natural, with its hand poses and what she holds over it. */
export function stanceFrames(options: Avatar3DOptions, look: LookSelection): Frames {
  const { poses } = options
  const body = poses.get(look.body ?? '')
  const target = (body ? options.targetFor(body) : options.natural()).map(copy)
  for (const key of HAND_KEYS) {
    const hand = isChosen(look[key]) && poses.get(look[key])
    if (hand) applyHandLayer(options, target, hand)
  }
  return holdingFrames(options, restingFingers(options, target, look))
}

/** Shows frames with her feet on the stage. The one way by which a pose reaches her bones. */
export function show(options: Avatar3DOptions, frames: Frames, now: number, how: ShowOptions = {}): Frames {
  // Whatever went wrong in making them: she stays in the last good ones.
  if (!areNumbers(frames)) return options.drawn
  const { key = 'pose', goal = null, swivel = false, release = false, float = false, walkIn = null } = how
  const { facing } = options.feet
  const ground = key === 'pose'
  const mode = legsFor(options, how)
  const placed =
    footingFor(options)?.apply(frames, now, {
      key,
      goal: goal && { ...goal, ground },
      ground,
      swivel,
      release,
      float,
      mode,
      facing,
      pivot: facing === undefined ? null : orbitPivot(options),
      walkIn: mode === 'walk' ? walkIn : null,
    }) ?? frames
  const drawn = areNumbers(placed) ? placed : frames
  if (drawn !== placed) options.footing = undefined // Her feet would go on from where they never were.
  options.source = frames
  options.drawn = drawn
  options.write(drawn)
  // Her arms too: nothing of the last frame is left for the hand layer to put back.
  if (options.avatar.handLayer) options.avatar.handLayer.dirty = false
  followHead(options.avatar)
  return drawn
}

/** Keeps the middle of her head with its bone: framing and gaze start from there. */
function followHead(avatar: Avatar3D): void {
  const { bones, headReferencePoint } = avatar
  if (!bones.head || !headReferencePoint) return
  avatar.headCenter ??= new Vector3()
  avatar.headCenter.copy(headReferencePoint).applyMatrix4(bones.head.matrixWorld)
}

function legsFor({ feet }: Avatar3DOptions, { travels, place, goal }: ShowOptions): FootingOptions['mode'] {
  if (feet.mode === 'free') return 'free'
  // Out of a seat she gets up before she walks.
  if (travels && !goal) return 'walk'
  return place ? 'free' : 'stand'
}

/** The axis her stage turns her about, in her armature's space (metres). */
export function orbitPivot({ avatar, restBounds, bones }: Avatar3DOptions): { x: number; z: number } | null {
  // Parents come first in the list, so what carries the first bone carries them all.
  const armature = bones[0]?.node.parent
  const box = avatar.restBounds ?? restBounds ?? avatar.bounds
  if (!armature || box.isEmpty()) return null
  const { x, z } = armature.worldToLocal(box.getCenter(new Vector3()))
  return { x, z }
}

/** Decides once, when her motions have loaded, whether this rig has feet to keep on the stage. */
export function footingFor(options: Avatar3DOptions): FeetOnStage | null {
  if (options.footing !== undefined) return options.footing
  const rig = options.makeFooting && options.avatar.motion?.torsoRig()
  if (!options.makeFooting || !rig) return null
  options.footing = options.makeFooting(rig, options.idle)
  return options.footing
}
