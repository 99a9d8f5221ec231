import {
  Box3,
  type Euler,
  Group,
  type Matrix4,
  type Mesh,
  type Object3D,
  PerspectiveCamera,
  type Quaternion,
  Scene,
  type Texture,
  type Vector3,
  type WebGLRenderer,
} from 'three'
import type { AvatarHands } from '../hands/avatar3d-hands'
import type { AvatarInertia } from '../hands/inertia/avatar3d-inertia'
import type { Avatar3DMotion } from '../motion/avatar3d-motion'
import type { Avatar3DAppearance } from '../options/avatar3d-appearance'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { ExpressionChoice } from '../options/character-library'
import type { LookSelection, PerformanceProfile } from '../options/look-selection'
import { type Traits, traitsOf } from '../options/traits'
import type { AvatarPoseDirector } from '../poses/avatar-pose-director'
import type { RenderProfile } from '../stage/quality'
import type { AvatarTalk } from '../talk/avatar-talk'
import { BodyPace } from './body-pace'
import { NaturalAttention } from './face/attention'
import { type ChannelTarget, VISEMES, type Viseme } from './face/face-channels'
import { type PreparedMotionFrame, prepareMotionFrame, type RenderPhases, render } from './frame-order'
import type { FrameState } from './frame-state'
import type { LateShapes } from './late-shapes'
import type { LayerMakers } from './layer-makers'
import { loadCharacter } from './load-sequence'
import { type BodyHit, type BonePlace, bodyHitAt, bonePositions } from './rig/body-hit'
import type { FloorShade } from './rig/floor-shade'
import { type ArmReach, armReach, jointBounds } from './rig/reach'
import { type BoneGroups, noRig, type RigBones, type SecondaryRig } from './rig/rig'
import { applyWorldRotation } from './rig/world-turn'
import type * as slots from './slots'
import { dispose } from './teardown'
import type { ModelTextures } from './textures/model-textures'
import type { AvatarResources } from './textures/residency'
import * as camera from './view/camera'
import {
  type ApproachFrame,
  type ApproachOptions,
  approachCamera,
  approachFrame,
  approachLayout,
  type CameraApproach,
  resetCameraApproach,
  stopCameraApproach,
} from './view/camera-approach'
import type { StableContentView } from './view/content-fit'
import { snapshot } from './view/face-card'
import {
  bodyPoints,
  captureCrown,
  crownProjection,
  faceBox,
  headProjection,
  type LayoutBoxes,
  layout,
  type PixelBox,
} from './view/framing'
import { createGpuRenderer } from './view/gpu-renderer'
import { surviveContextLoss } from './view/lost-context'
import { type GroundProjection, gazePoint, lockStudioLens, studioProjection } from './view/studio-lens'
import { addStudioLights } from './view/studio-lights'
import {
  type FollowOptions,
  keepMotionInViewport,
  type SurfaceFit,
  type SurfaceRect,
  type ViewportFollow,
} from './view/viewport-follow'

/** How a character is loaded. */
export interface LoadOptions {
  /** The model streams its geometry and textures by what shows. Default false. */
  resources?: boolean
  /** "rest" keeps the authored rest pose; anything else relaxes her arms into her natural stance. */
  pose?: string
  /** Turn of the model about the vertical, in degrees. Default 0. */
  yaw?: number
  /** Quality of the first textures. Default "balanced". */
  performance?: PerformanceProfile
  /** Her height on screen for the first textures, in pixels. Default 800. */
  pixels?: number
  /** Largest texture edge in pixels. Default 4096. */
  textureLimit?: number
  /** The same for what she comes in, until `sharpen` is called. Default none. */
  firstTextures?: number
  /** What her face isn't sure to do in her first picture comes only when `lateShapes` is told to bring it. Default false. */
  shapesLater?: boolean
  /** What she will wear: only its visibility is applied, so that the first textures are the right ones. */
  look?: LookSelection | ((options: Avatar3DOptions) => LookSelection | null)
  motionLibrary?: string
  appearanceLibrary?: string
  /** Called when her body's file has come, and the network is free for the rest of her. */
  built?: () => void
}

/** How well the rig covers speech and looking. For diagnostics. */
export interface FaceCoverage {
  /** Visemes with morphs of their own. */
  direct: Viseme[]
  /** Visemes built from face shapes. */
  recipe: Viseme[]
  missing: Viseme[]
  blink: boolean
  gaze: boolean
  head: boolean
}

/** What the head, the gaze and the mouth ease from frame to frame. Radians; intensity 0 to 1. */
export interface FaceSmoothing {
  gazeYaw: number
  gazePitch: number
  headYaw: number
  headPitch: number
  headRoll: number
  intensity: number
  /** Whether the last frame read a positive pitch as down (1) or up (-1). */
  pitchSign?: 1 | -1
  /** What her head follows from whatever pose she is in, world space. */
  focus?: Vector3 | null
}

/**
 * One character on one canvas, and the host of every layer that moves, dresses or
 * shades her. Layers find each other only here; an empty slot is skipped.
 * Positions are world metres, y up; times are milliseconds of the page's clock.
 */
export class Avatar3D {
  /** Size of the logical image in pixels, whatever part of it is drawn. */
  width: number
  height: number
  readonly canvas: HTMLCanvasElement
  readonly renderer: WebGLRenderer
  renderProfile: Partial<RenderProfile> & Pick<RenderProfile, 'clothPass'> = { clothPass: 1 }
  readonly scene = new Scene()
  camera: PerspectiveCamera
  /** Carries the model and stands her on the floor. */
  readonly root = new Group()
  studioLights: Group | null = null
  /** The lit room that she mirrors, or null while she needs none. */
  roomEnvironmentTarget: Texture | null = null
  disposed = false

  // The loaded character.
  model: Object3D | null = null
  characterId: string | null = null
  traits: Traits = traitsOf(null)
  bones: RigBones
  boneGroups: BoneGroups
  secondaryBoneRigs: SecondaryRig[] = []
  /** From where her file has her topmost bones, as her clips do, to the model's space; null where that is the same. */
  fileSpace: Matrix4 | null = null
  /** The rotations that head, neck, chest and eyes are turned from; renewed with every written pose. */
  readonly baseQuaternions = new Map<Object3D, Quaternion>()
  textureLimit = 4096
  /** What never answered while she was loaded, and she could begin without. Each asks for it again. */
  missing: (() => Promise<void>)[] = []
  /** Marks of the load, each a name and the whole milliseconds since it began. */
  loadTimings: string[] = []

  // Her face.
  morphMeshes: Mesh[] = []
  /** Null when she came with all her shapes. */
  lateShapes: LateShapes | null = null
  /** The pictures that came with her model, or null until all are there. */
  modelTextures: ModelTextures | null = null
  /** The morphs that the face owns: all are zeroed before it writes. */
  readonly drivenMorphs = new Map<Mesh, Set<number>>()
  readonly channels = new Map<string, ChannelTarget[]>()
  readonly visemeWeights = Object.fromEntries(VISEMES.map((name) => [name, 0])) as Record<Viseme, number>
  coverage: FaceCoverage = { direct: [], recipe: [], missing: [], blink: false, gaze: false, head: false }
  authoredExpressions: readonly ExpressionChoice[] = []
  authoredChannels: Readonly<Record<string, readonly string[]>> = {}
  readonly attention = new NaturalAttention()
  readonly smooth: FaceSmoothing = {
    gazeYaw: 0,
    gazePitch: 0,
    headYaw: 0,
    headPitch: 0,
    headRoll: 0,
    intensity: 0,
  }
  /** When the face last ran; 0 before the first time. */
  lastFrameAt = 0

  // Where she is.
  bounds = new Box3()
  restBounds: Box3 | null = null
  headCenter: Vector3 | null = null
  headRadius = 0
  restHeadCenter: Vector3 | null = null
  restFaceCenter: Vector3 | null = null
  /** In the head bone's space: the head's middle, its front and the top of her hair. */
  headReferencePoint: Vector3 | null = null
  headForward: Vector3 | null = null
  crownReferencePoint: Vector3 | null = null
  /** Her front in each eye bone's own space. */
  readonly eyeForward = new Map<Object3D, Vector3>()
  /** The joint of its lids, for each eye bone of a face that has them. */
  readonly eyelids = new Map<Object3D, Object3D>()

  // How she is framed.
  orbit: camera.Orbit = { yaw: 0, pitch: 0 }
  /** A locked distance of the camera in metres, or 0. */
  studioDistance = 0
  /** The camera as it sees the whole image; dropped whenever the camera moves. */
  layoutCamera: PerspectiveCamera | null = null
  layoutCache: LayoutBoxes | null = null
  viewportFollow: ViewportFollow | null = null
  cameraApproach: CameraApproach | null = null
  /** Each hand's straight reach in metres, measured on first use. */
  readonly handReach = new Map<Object3D, number>()
  currentView: camera.AppliedView | null = null
  /** Her height on the stage's picture in pixels, which picks the texture level. */
  projectedHeight?: number
  /** What the app shows behind her is dark. */
  onDarkStage = false

  /** The widest picture of this look and clip so far, so that she is not zoomed while she moves. */
  stableContentView: StableContentView | null = null
  /** The body's step that already ran for the coming frame. */
  preparedMotionFrame: PreparedMotionFrame | null = null
  readonly pace = new BodyPace(this)
  /** What the last frame's phases cost in milliseconds. */
  renderPhases: RenderPhases | null = null

  // Layers. Each slot is one object or empty.
  resources: AvatarResources | null = null
  appearance: Avatar3DAppearance | null = null
  options: Avatar3DOptions | null = null
  motion: Avatar3DMotion | null = null
  garmentFit: slots.GarmentFit | null = null
  volumeSkin: slots.AvatarVolumeSkin | null = null
  armShape: slots.AvatarArmShape | null = null
  hipCorrective: slots.AvatarHipCorrective | null = null
  clearance: slots.AvatarClearance | null = null
  hangingHair: slots.AvatarHangingHair | null = null
  hairContact: slots.AvatarClearance | slots.AvatarHairClearance | null = null
  clothOcclusion: slots.AvatarClothOcclusion | null = null
  headAttachments: slots.AvatarHeadAttachments | null = null
  /** Null for a character who brings no shade for the floor. */
  floorShade: FloorShade | null = null
  handLayer: AvatarHands | null = null
  inertia: AvatarInertia | null = null
  talkLayer: AvatarTalk | null = null
  /** Null for a character without poses. */
  poseDirector: AvatarPoseDirector | null = null
  performerRig: slots.PerformerRig | null = null
  performerRenderBudget: slots.PerformerBudget | null = null

  constructor(
    /** What makes each of her layers when she loads. */
    private readonly layers: LayerMakers,
    { width = 1024, height = 1536 }: { width?: number; height?: number } = {},
  ) {
    this.width = camera.imageSide(width)
    this.height = camera.imageSide(height)
    this.renderer = createGpuRenderer(this.width, this.height)
    this.canvas = this.renderer.domElement
    this.camera = new PerspectiveCamera(22, this.width / this.height, 0.05, 100)
    const { bones, boneGroups } = noRig()
    this.bones = bones
    this.boneGroups = boneGroups
    this.scene.add(this.root)
    addStudioLights(this)
    surviveContextLoss(this)
  }

  /** Loads her; settles with this instance once she is ready to show. Once per instance. */
  load(address: string, options: LoadOptions = {}): Promise<this> {
    return loadCharacter(this, address, options, this.layers).then(() => this)
  }

  /** Draws one frame and answers the canvas. */
  render(now: number, state?: FrameState, view?: camera.ViewRect | null): HTMLCanvasElement {
    return render(this, now, state, view)
  }

  /** Steps her body ahead of the frame for the same time. One of a row on the display may go without: `isPaced`. */
  prepareMotionFrame(now: number, reduce = false, isPaced = false): void {
    prepareMotionFrame(this, now, reduce, isPaced)
  }

  /** Turns a bone in world axes, on top of the rotation that its pose gives it. */
  applyWorldRotation(bone: Object3D, rotation: Euler): void {
    applyWorldRotation(this, bone, rotation)
  }

  /** Places the camera so that all of her framing box is in the picture. */
  frame(): void {
    camera.frameCamera(this)
  }

  /** Sets the logical image's size in pixels. */
  resize(width: number, height: number): void {
    camera.resize(this, width, height)
  }

  /** Turns the camera about her. Radians. */
  setOrbit(orbit: Partial<camera.Orbit>): void {
    camera.setOrbit(this, orbit)
  }

  /** Where a world point lies in the whole logical image, whatever part of it is drawn. */
  project(point: Vector3): camera.ImagePoint {
    return camera.project(this, point)
  }

  /** Draws from now on just this part of the logical image; none means all of it. */
  applyView(view: camera.ViewRect | null): camera.AppliedView {
    return camera.applyView(this, view)
  }

  layout(): LayoutBoxes {
    return layout(this)
  }

  captureCrown(): void {
    captureCrown(this)
  }

  crownProjection(): camera.ImagePoint | null {
    return crownProjection(this)
  }

  /** Where her head is on the whole logical image now, and how large. */
  headProjection(): ReturnType<typeof headProjection> {
    return headProjection(this)
  }

  /** A square about her face on the whole logical image; null for a figure without a head. */
  faceBox(): PixelBox | null {
    return faceBox(this)
  }

  /** Points that run through her body, on the whole logical image; always the same ones in the same order. */
  bodyPoints(): camera.ImagePoint[] {
    return bodyPoints(this)
  }

  /** The fit to show this frame with, so that a moving figure stays on its surface. */
  keepMotionInViewport(fit: SurfaceFit, surface: SurfaceRect, options?: FollowOptions): SurfaceFit {
    return keepMotionInViewport(this, fit, surface, options)
  }

  /** Her skin under a point of the whole logical image; `cssScale` is screen points per logical pixel. */
  bodyHitAt(at: camera.ImagePoint, cssScale?: number): BodyHit | null {
    return bodyHitAt(this, at, cssScale)
  }

  bonePositions(): BonePlace[] {
    return bonePositions(this)
  }

  /** Her face as a square PNG data URL, or null while she can't be drawn. */
  snapshot(size?: number, state?: Partial<FrameState> | null): string | null {
    return snapshot(this, size, state)
  }

  /** Frees all she holds. She can't be used afterwards. */
  dispose(): void {
    dispose(this)
  }

  // For a stage on a desktop, which walks her about and brings the camera to her.

  lockStudioLens(): void {
    lockStudioLens(this)
  }

  studioProjection(): GroundProjection {
    return studioProjection(this)
  }

  /** The world point under a point of the picture, before her face. */
  gazePoint(at: camera.ImagePoint | null): Vector3 | null {
    return gazePoint(this, at)
  }

  jointBounds(): ReturnType<typeof jointBounds> {
    return jointBounds(this)
  }

  armReach(): ArmReach | null {
    return armReach(this)
  }

  approachCamera(action: string, now: number, shown: camera.ImageRect | null): boolean {
    return approachCamera(this, action, now, shown)
  }

  approachFrame(now: number, options?: ApproachOptions): ApproachFrame | null {
    return approachFrame(this, now, options)
  }

  stopCameraApproach(now: number): void {
    stopCameraApproach(this, now)
  }

  resetCameraApproach(): void {
    resetCameraApproach(this)
  }

  approachLayout(): LayoutBoxes {
    return approachLayout(this)
  }
}
