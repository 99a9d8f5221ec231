/**
 * What the renderer asks of the layers on its slots: skin and cloth, hands, talking and
 * held poses. Every slot may be empty, and an empty one is skipped.
 * Times called `now` are milliseconds of the page's clock.
 */
import type { Matrix4, Mesh, Object3D, SkinnedMesh, Vector3 } from 'three'
import type { AppearancePack } from '../options/appearance-packs'
import type { LightingStyle, LookSelection, PerformanceProfile } from '../options/look-selection'
import type { SweaterPainter } from '../options/wardrobe-textures'
import type { HandEnvelope, LegSpec } from '../skin/cloth/clearance-config'

/** A layer that frees what it holds on the graphics card. Never throws. */
export interface Disposable {
  dispose(): void
}

/** A layer that brings its shaders up to the current pose just before the draw. */
export interface DrawLayer extends Disposable {
  beforeRender(): void
}

/** Makes one character's clothes and skin fit each other. */
export interface GarmentFit {
  /** Corrects a mesh in place, each of its geometries once. To be told of every one that arrives. */
  fitGarment(mesh: Mesh): void
  /** Colours the parts of a garment that share one material. */
  readonly paintSweater?: SweaterPainter
  /** Her legs, which push the skirts that hang over them, where her library doesn't tell. */
  readonly legs?: LegSpec
}

/** Volume-preserving skinning of chosen meshes. */
export interface AvatarVolumeSkin extends DrawLayer {
  /** Takes on one more mesh. */
  bind(mesh: SkinnedMesh): void
}
/** Keeps the cross-section of upper arms and forearms. */
export type AvatarArmShape = DrawLayer
/** Hides skin that pokes through fitted garments. */
export interface AvatarClothOcclusion extends DrawLayer {
  /** Has what this needs of a garment compiled before it is put on. Of anything else it needs nothing. */
  compile(mesh: Object3D): Promise<void>
}

export interface AvatarHipCorrective extends DrawLayer {
  /** Takes the surface that a motion clip carries, if any. Throws on one that doesn't fit. */
  register(surface: unknown): void
  /** Reads the bones as they stand now, so that CPU vertex queries see the corrected skin. */
  update(): void
}

/** What her hands keep out of about her hips, and the bone that carries it as it stood in the scene when she was loaded. */
export interface HipEnvelope {
  readonly envelope: HandEnvelope
  readonly restWorld: Matrix4
}

/** Keeps garments, or rigid hair, out of the body and off the floor. */
export interface AvatarClearance extends Disposable {
  /** What her hands keep out of while she wears any of its garments. */
  readonly hipEnvelope: HipEnvelope | null
  /** Whether a mesh is cloth that hangs free of her and gives way to her hands. */
  hangs(mesh: Object3D): boolean
  /** Pushes each hand out of her hips by solving its arm again. */
  hands(now: number): void
  /** Brings capsules, legs, floor and hanging cloth up to her world matrices, and lets the cloth swing on. */
  update(now: number): void
  /** Goes over hanging cloth as it lies now, every few centimetres, in world metres. The vector is the same one each time. */
  forEachFold(visit: (at: Vector3) => void): void
  /** The same for a look at her in another pose, in which she stands: no time passes, and cloth hangs as it was cut. */
  stand(): void
}

/** Hair on joints of its own, which hangs and swings. */
export interface AvatarHangingHair {
  /** World matrices are up to date. */
  update(now: number): void
}

/** Rigid hair kept on its side of the torso. */
export interface AvatarHairClearance extends Disposable {
  update(now: number): void
}

/** Hair chains that hang outside the head and follow its procedural turn. */
export interface AvatarHeadAttachments extends Disposable {
  /** Empty when the head carries all of her hair itself. */
  readonly roots: readonly Object3D[]
  /** Records the frames before the head turns. */
  capture(): void
  /** Carries the head's turn since `capture` over to the roots. */
  apply(): void
  /** Puts the authored local matrices back, only after an `apply`. */
  restore(): void
}

/** Felt face of one frame, as the look's and the facial rig's expressions take it. */
export interface FeltExpression {
  channels: Readonly<Record<string, number>>
  presence: number
}

/** An appearance pack's own facial shapes: smile, laugh, grin and jaw. */
export interface AvatarFace {
  load(pack: AppearancePack, read: (file: string) => Promise<ArrayBuffer>): Promise<void>
  expression(
    weights: Map<string, number>,
    selection: LookSelection,
    speaking: boolean,
    now: number,
    felt: FeltExpression,
  ): void
  /** Until `resume` her shapes are at once as they are asked for; then they go on from where they were. */
  hold(): { resume(): void }
}

/** The portrait's chain of passes: beauty, skin diffusion, display transform. */
export interface AvatarDiffusion {
  /** Whether her picture can be developed; without it she is drawn plainly. */
  readonly ready: boolean
  /** The display-transform table, once loaded: the passes need it, a draw straight to the screen doesn't. */
  readonly filmic?: unknown
  /** The intermediate target, while allocated. */
  readonly beauty?: unknown
  /** Has the table come, if it isn't there or on its way. */
  prepare(): void
  release(): void
  render(withSkin: boolean): void
}

export interface AvatarPortrait extends DrawLayer {
  readonly active: boolean
  readonly profile: PerformanceProfile
  readonly diffusion?: AvatarDiffusion
  /** Takes a pack's maps of her skin. */
  load(pack: AppearancePack, read: (file: string) => Promise<ArrayBuffer>): Promise<void>
  configure(style: LightingStyle, profile: PerformanceProfile): void
  quality(profile: PerformanceProfile | undefined): void
  /** After a lost graphics context: draws anew what was only ever drawn on the card. */
  renew(): void
}

/** An outside performer that owns rig and face while it is attached. */
export interface PerformerRig {
  update(now: number): void
}

/** Texture level and on-screen height in pixels that a performer asks for. */
export interface PerformerBudget {
  textures: PerformanceProfile
  texturePixels: number
}
