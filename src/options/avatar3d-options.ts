import type { Box3, Mesh, Object3D } from 'three'
import type { TorsoRig } from '../motion/torso-rig'
import type { Avatar3D } from '../renderer/avatar3d'
import { type BoneRecord, copy, type Frame, type Frames, kept } from '../skeleton/frames'
import { type ArtistWatch, deepFreeze, isChosen } from './artist-gate'
import { authoredFrames } from './authored-pose'
import { IDLE_PAUSE, stepBody } from './body-step'
import { collectNodes, listBones, readBones, writeBones } from './bone-list'
import {
  type Accessory,
  type AuthoredPose,
  type CharacterLibrary,
  checkLibrary,
  idlePoses,
  isAffectionate,
  type Outfit,
  type Prop,
} from './character-library'
import { poseBlocked } from './hand-behind-back'
import { applyHandLayer, restingFingers } from './hand-pose'
import { applyHeldProp, type Grip, heldProp, prepareHeldProp } from './held-prop'
import {
  type Belongings,
  catalogueOf,
  cleanSelection,
  type LookSelection,
  type OptionsCatalogue,
  POSE_KEYS,
  samePose,
  sameSelection,
  sameStance,
  withoutPose,
} from './look-selection'
import { attachProps } from './prop-attachment'
import { meshPoints, propPoints, type ScreenPoints, visiblePoints } from './screen-points'
import {
  applyPose,
  type FeetOnStage,
  type FeetSetting,
  footingFor,
  orbitPivot,
  type ShowOptions,
  type StanceTransition,
  type Standing,
  show,
  stanceFrames,
} from './stance'
import { applyVisibility, outfitFor, PropSkeletons } from './visibility'
import { correctedOutfits, correctedProps, wearables } from './wardrobe-corrections'
import type { ChangeReason } from './way'

/** Composes an outfit from garment ids joined by "+", or answers null when they don't go together. */
export type GarmentComposer = (
  characterId: string | null,
  garments: string,
  outfits: readonly Outfit[],
) => Outfit | null

/** Makes the layer that keeps her feet on the stage, or null for a rig without two legs. */
export type FootingMaker = (rig: TorsoRig, natural: Frames) => FeetOnStage | null

/** What her library works with. All of it may be left out. */
export interface OptionsLayers {
  /** Without it every pose keeps its own legs. */
  readonly makeFooting?: FootingMaker | null
  /** Without it no garment combination can be worn. */
  readonly composeOutfit?: GarmentComposer | null
  readonly random?: () => number
}

/** Clips that walk or run. */
const TRAVEL_CLIPS: ReadonlySet<string> = new Set([
  'walking-woman',
  'walk',
  'casual-walk',
  'stage-walk',
  'hello-run',
])

/** Switches of a look that can be held back for a while without changing the look. */
export type LookSwitch = 'playTransitions' | 'followCursor'

/**
 * One character's library: the bones under pose control, what she wears and the stance she stands in.
 * Every pose she is ever shown in goes through `show`. Times are page time in milliseconds.
 */
export class Avatar3DOptions {
  /** Authored name to every node of the model that bears it. */
  readonly nodes: ReadonlyMap<string, readonly Object3D[]>
  /** The bones under pose control, parents first. Their order indexes every `Frames`. */
  readonly bones: readonly BoneRecord[]
  readonly poses: ReadonlyMap<string, AuthoredPose>
  /** Retired entries stay on these lists, so that their meshes stay hidden. */
  readonly outfits: readonly Outfit[]
  readonly props: readonly Prop[]
  readonly accessories: readonly Accessory[]
  /** The standing poses that her idle cycle may use. */
  readonly playbackAll: readonly AuthoredPose[]
  /** Computed poses by id. */
  readonly cache = new Map<string, Frames>()
  /** The grip of every held prop so far, by its id. */
  readonly heldProps = new Map<string, Grip>()
  /** The grip that her arms are in now. */
  grip: Grip | null = null
  readonly propSkeletons = new PropSkeletons()

  /** Natural as her artist made it. Her authored rest until the load captures it. */
  idle: Frames
  /** What she is shown in now, after her feet were placed. Good until she is shown in something else. */
  drawn: Frames
  /** What was last given to `show`, before her feet were placed. Good until whoever gave it makes its next pose. */
  source: Frames | null = null

  /** What she wears and how the user wants her to stand. Changed only by `select`. */
  selection: LookSelection = {}
  /** The pose keys of the stance she stands in now, which the idle cycle changes without the selection. */
  standing: Standing | null = null
  transition: StanceTransition | null = null
  nextPlaybackAt: number | null = null
  /** She stands in a pose of her mood, and talks from there. */
  inMood = false
  /** The poses that the idle cycle picks from. */
  playback: readonly AuthoredPose[]
  /** A staged show holds her: a slower idle cycle. */
  stageMode = false
  readonly holds = new Set<LookSwitch>()

  feet: FeetSetting = {}
  /** Undefined until it can be decided, null for a rig without two legs. */
  footing: FeetOnStage | null | undefined
  readonly makeFooting: FootingMaker | null
  readonly composeOutfit: GarmentComposer | null
  /** Uniform in [0, 1). */
  readonly random: () => number

  /** Her standing bounds, set by the load. */
  restBounds: Box3 | null = null
  /** Further poses that nothing may pick for her. */
  blocked: ReadonlySet<string> | null = null
  /** A development watch over authored data. */
  artistWatch: Pick<ArtistWatch, 'seen'> | null = null

  /**
   * Throws when the library can't be used with this model. Nothing of the model was changed then,
   * except that only her default outfit and accessory show.
   */
  constructor(
    readonly avatar: Avatar3D,
    readonly data: CharacterLibrary,
    { makeFooting = null, composeOutfit = null, random = Math.random }: OptionsLayers = {},
  ) {
    this.makeFooting = makeFooting
    this.composeOutfit = composeOutfit
    this.random = random
    this.nodes = collectNodes(avatar.model!)
    this.bones = listBones(avatar.model!, data.rest)
    this.outfits = correctedOutfits(data)
    this.props = correctedProps(data)
    this.accessories = wearables(data.accessories)
    try {
      checkLibrary(
        data,
        this.bones.map((bone) => bone.name),
      )
    } catch (error) {
      applyVisibility(this, {})
      throw error
    }
    this.poses = new Map(data.poses.map((pose) => [pose.id, deepFreeze(pose)]))
    this.playbackAll = idlePoses(data, [...this.poses.values()]).filter((pose) => !poseBlocked(pose.id, this))
    this.playback = this.playbackAll
    this.idle = Object.freeze(this.bones.map((bone) => bone.rest))
    this.drawn = this.idle
    attachProps(this.nodes, data)
    applyVisibility(this, {})
  }

  /** Takes the stance that the bones are in now as Natural. */
  captureIdle(): void {
    this.idle = Object.freeze(readBones(this.avatar, this.bones))
    this.drawn = this.idle.map(copy)
  }

  /** What she is shown in now, for good. Who only looks at it in every frame takes `drawn`. */
  get current(): Frames {
    this.drawn = kept(this.drawn)
    return this.drawn
  }

  /** The stance she stands in by herself: her arms beside what she wears. The same list until that changes. */
  natural(): Frames {
    return this.avatar.handLayer?.restingArms.restingStance(this.idle) ?? this.idle
  }

  /** An authored pose as frames: always the same frozen list. The bones stay as they are. */
  targetFor(pose: AuthoredPose): Frames {
    const known = this.cache.get(pose.id)
    if (known) return known
    const frames = Object.freeze(authoredFrames(this.bones, pose))
    this.cache.set(pose.id, frames)
    this.artistWatch?.seen(pose.id, frames)
    return frames
  }

  /** Puts frames on the bones and brings the world matrices up to them. */
  write(frames: Frames): void {
    writeBones(this.avatar, this.bones, frames)
  }

  get characterId(): string | null {
    return this.avatar.characterId ?? this.data.characterId ?? null
  }

  /** What of a proposed look she can show. The same rules hold for `select` and for looks prepared ahead. */
  clean(value: Readonly<Record<string, unknown>>): LookSelection {
    return cleanSelection(value, this.wardrobe())
  }

  /** Wears what of a look she can show, and goes to its stance when that changed. */
  select(value: Readonly<Record<string, unknown>> = {}, now = performance.now()): LookSelection {
    const previous = this.selection
    const next = this.clean(value)
    if (sameSelection(next, previous)) return previous
    const held = this.heldProp()
    this.selection = next
    this.prepareHeldProp()
    const { appearance, motion } = this.avatar
    appearance?.select(next)
    const clip = motion && (motion.active ?? motion.pending) !== null
    if ((clip && samePose(next, previous) && held === this.heldProp()) || sameStance(next, previous)) {
      this.applyVisibility(next)
    } else {
      this.nextPlaybackAt = now + IDLE_PAUSE
      this.applyPose(next, now)
    }
    return next
  }

  catalogue(): OptionsCatalogue {
    return catalogueOf(this.wardrobe(), this.avatar.appearance?.catalogue() ?? { packs: [], assets: [] })
  }

  private wardrobe(): Belongings {
    const { appearance, motion } = this.avatar
    return {
      poses: this.poses,
      blocked: (pose) => poseBlocked(pose, this),
      outfits: this.outfits,
      props: this.props,
      accessories: this.accessories,
      compose: (garments) => this.composeOutfit?.(this.characterId, garments, this.outfits) ?? null,
      hasClip: (id) => motion?.clips.has(id) ?? false,
      expressions: appearance?.choices() ?? [],
      items: appearance?.items ?? [],
    }
  }

  /** Whether the look has this switch on, as menus show it. */
  enabled(key: LookSwitch): boolean {
    return key === 'followCursor' ? this.selection[key] === 'true' : this.selection[key] !== 'false'
  }

  /** Whether the switch is on and not held back. */
  running(key: LookSwitch): boolean {
    return this.enabled(key) && !this.holds.has(key)
  }

  hold(key: LookSwitch, on: boolean): void {
    if (on) this.holds.add(key)
    else this.holds.delete(key)
  }

  /** The outfit she wears in a look: composed from its garments, chosen, or her default. */
  outfitFor(selection: LookSelection = {}): Outfit | undefined {
    return outfitFor(this, selection)
  }

  /** Shows what a look wears and hides the rest. */
  applyVisibility(selection: LookSelection): void {
    applyVisibility(this, selection)
  }

  /** The prop she holds in a pose of its own, if any. */
  heldProp(): Prop | undefined {
    return heldProp(this)
  }

  /** Measures how the selected held prop is gripped. Nothing is shown. */
  prepareHeldProp(): void {
    prepareHeldProp(this)
  }

  /** Carries the arms that hold a prop with her chest. After every body step. */
  applyHeldProp(): void {
    applyHeldProp(this)
  }

  /** Lays the fingers that a hand pose authors over a target, in place. */
  applyHandLayer(target: Frame[], pose: AuthoredPose): void {
    applyHandLayer(this, target, pose)
  }

  /** The target, with Natural's fingers on hands that hang at rest where her authored poses hook them. */
  restingFingers(target: Frame[], next: LookSelection): Frame[] {
    return restingFingers(this, target, next)
  }

  /** The body's part of a frame: a clip, a made pose, or her stance. */
  update(now: number, reduce = false): void {
    stepBody(this, now, reduce)
  }

  /** Shows frames with her feet on the stage, and answers what was drawn. */
  show(frames: Frames, now: number, options: ShowOptions = {}): Frames {
    return show(this, frames, now, options)
  }

  /** Starts the change to a look's stance. Stops any clip at once. */
  applyPose(next: LookSelection, now: number, occasion?: ChangeReason): void {
    applyPose(this, next, now, occasion)
  }

  /** Back to Natural, keeping her look. False when she stands in it already. */
  enterNatural(now: number): boolean {
    if (this.inMood) return false
    const stance = this.standing ?? this.selection
    if (!POSE_KEYS.some((key) => isChosen(stance[key]))) return false
    this.applyPose(withoutPose(this.selection), now)
    return true
  }

  /** The stance she rests in when nothing else moves her, before her feet are placed. */
  stance(): Frames {
    return stanceFrames(this, this.restPose())
  }

  /** The look a finished clip returns her to: the selection in the stance she stands in. */
  restPose(): LookSelection {
    if (!this.standing || poseBlocked(this.standing.body, this)) return this.selection
    return { ...withoutPose(this.selection), ...this.standing }
  }

  /** Her feet on the stage, or null while or where there are none. */
  footingFor(): FeetOnStage | null {
    return footingFor(this)
  }

  /** The axis her stage turns her about, in her armature's space (metres). */
  orbitPivot(): { x: number; z: number } | null {
    return orbitPivot(this)
  }

  /** A staged show on or off: a cast must not idle in unison or in affectionate poses. */
  setStageMode(on: boolean, now: number): void {
    this.stageMode = on
    this.playback = this.playbackAll
    const [first] = this.playbackAll
    const selected = this.poses.get(this.selection.body ?? '')
    if (!on || !first || !selected || !isAffectionate(selected)) return
    this.applyPose({ ...withoutPose(this.selection), body: first.id }, now)
  }

  defaultWalkingClip(): string {
    const clips = this.avatar.motion?.clips
    const preferred = [this.data.defaultWalkingClip, 'walking-woman']
    return preferred.find((id) => id !== undefined && clips?.has(id)) ?? 'walk'
  }

  /** The walk of her look, when she has that clip. */
  walkingClip(): string {
    const { walkStyle } = this.selection
    return walkStyle && this.avatar.motion?.clips.has(walkStyle) ? walkStyle : this.defaultWalkingClip()
  }

  /** Whether a clip walks or runs. */
  isTravelClip(id: string): boolean {
    return TRAVEL_CLIPS.has(id)
  }

  /** Where her visible meshes are on the picture. */
  visiblePoints(ignoreFaceMorphs = false, tightOnly = false): ScreenPoints {
    return visiblePoints(this, ignoreFaceMorphs, tightOnly)
  }

  /** Where the selected prop is on the picture. */
  propPoints(): ScreenPoints {
    return propPoints(this)
  }

  meshPoints(meshes: Iterable<Mesh>, ignoreFaceMorphs = false, tightOnly = false): ScreenPoints {
    return meshPoints(this.avatar, meshes, ignoreFaceMorphs, tightOnly)
  }
}
