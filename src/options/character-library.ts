import { type MatrixRows, validMatrix } from '../skeleton/frames'
import { isRecord } from '../skeleton/record'
import type { ClearanceConfig } from '../skin/cloth/clearance-config'
import type { ToldTraits } from './traits'

export type PoseGroup = 'body' | 'hands' | 'leftHand' | 'rightHand'

/** An artist's pose, deep-frozen once the library has taken it. */
export interface AuthoredPose {
  readonly id: string
  readonly label?: string
  readonly group: PoseGroup
  /**
   * Per bone name, a change in model space of that bone's rest matrix (metres).
   * A bone without one keeps its rest matrix: it does not follow a changed parent.
   */
  readonly deltas: Readonly<Record<string, MatrixRows>>
}

/** A box in the model's rest space (metres). */
export interface MaskBox {
  readonly min: readonly number[]
  readonly max: readonly number[]
}

export interface Outfit {
  readonly id: string
  readonly label?: string
  /** Names of the nodes shown while she wears it. */
  readonly nodes: readonly string[]
  /** Per material name, the boxes inside which that material is not drawn. */
  readonly bodyMasks?: Readonly<Record<string, readonly MaskBox[]>>
  /** Name prefix of the second rig whose hands carry props while it is worn. */
  readonly propRig?: string
  /** "helmet" keeps her head from turning. */
  readonly headClearance?: string
  /** Stays listed so that its meshes stay hidden, but is never worn or offered. */
  readonly retired?: boolean
  /** The canonical key of the garments, on an outfit composed from them. */
  readonly composed?: string
}

export interface Prop {
  readonly id: string
  readonly label?: string
  readonly nodes: readonly string[]
  /** The body pose she holds it in; a prop with one is a held prop. */
  readonly pose?: string
  /** The hand pose of its grip. */
  readonly hands?: string
  readonly retired?: boolean
}

export interface Accessory {
  readonly id: string
  readonly label?: string
  readonly nodes: readonly string[]
}

/** An expression that a look may choose. */
export interface ExpressionChoice {
  readonly id: string
  readonly label?: string
  /** Face channel to weight. */
  readonly weights?: Readonly<Record<string, number>>
  readonly region?: 'mouth' | 'eyes'
}

/** A turn of a prop's rest shape about one of its own bones, in degrees. */
export interface PropSwing {
  readonly bone: string
  readonly z: number
  readonly x: number
}

/** What a character's model carries under `pellitonAvatar` in its document extras. */
export interface CharacterLibrary {
  readonly version: 1
  readonly characterId?: string
  readonly traits?: ToldTraits
  readonly name?: string
  /** The keys name the bones under pose control; the values are not read. */
  readonly rest: Readonly<Record<string, unknown>>
  readonly poses: readonly AuthoredPose[]
  /** Body poses her idle cycle may use; without the list, her standing poses. */
  readonly playback?: readonly string[]
  readonly outfits?: readonly Outfit[]
  readonly props?: readonly Prop[]
  readonly accessories?: readonly Accessory[]
  readonly defaultOutfit?: string
  readonly defaultAccessory?: string
  /** The body pose she naturally stands in. */
  readonly naturalPose?: string
  readonly defaultWalkingClip?: string
  /** Node name to a shift of the prop's rest shape (metres). */
  readonly propRestOffsets?: Readonly<Record<string, readonly number[]>>
  readonly propRestSwings?: Readonly<Record<string, PropSwing>>
  readonly expressions?: readonly ExpressionChoice[]
  /** Face channel to further morph names that drive it. */
  readonly channelAliases?: Readonly<Record<string, readonly string[]>>
  readonly preserveVolumeNodes?: readonly string[]
  readonly preserveVolumeArmsOnly?: boolean
  readonly preserveVolumeArmBlend?: readonly [number, number]
  readonly preserveVolumeSegmentBlend?: boolean
  /** Further bones whose skin keeps its volume where only her arms' does: those about her knees. */
  readonly preserveVolumeBones?: readonly string[]
  readonly preserveArmShape?: boolean
  readonly clothClearance?: ClearanceConfig
}

const MOST_POSES = 256
const MOST_BONES = 512
const FARTHEST_OFFSET = 2 // metres
const WIDEST_SWING = 45 // degrees
const GROUPS: readonly unknown[] = ['body', 'hands', 'leftHand', 'rightHand'] satisfies PoseGroup[]

/**
 * Checks a library against the model it came with, and throws what is wrong with it.
 * @param bones The authored names of the model's bones that the library's `rest` lists.
 */
export function checkLibrary(value: unknown, bones: readonly string[]): asserts value is CharacterLibrary {
  const library = record(value)
  const { rest, poses } = library
  if (library.version !== 1 || !isRecord(rest) || !Array.isArray(poses)) {
    throw new Error('Unsupported 3D options library')
  }
  const names = Object.keys(rest)
  if (poses.length > MOST_POSES || names.length > MOST_BONES)
    throw new Error('3D options library is too large')
  if (bones.length !== names.length || new Set(bones).size !== bones.length) {
    throw new Error('3D pose library does not match the rig')
  }
  if (!poses.every(validPose)) throw new Error('Invalid authored pose')
  if (!Object.values(record(library.propRestOffsets)).every(validOffset)) {
    throw new Error('Invalid prop attachment')
  }
  if (!Object.values(record(library.propRestSwings)).every(validSwing)) throw new Error('Invalid prop swing')
}

function validPose(pose: unknown): boolean {
  const { id, group, deltas } = record(pose)
  const named = typeof id === 'string' && id !== ''
  return named && GROUPS.includes(group) && isRecord(deltas) && Object.values(deltas).every(validMatrix)
}

function validOffset(offset: unknown): boolean {
  return (
    Array.isArray(offset) &&
    offset.length === 3 &&
    offset.every((value) => Number.isFinite(value) && Math.abs(value) < FARTHEST_OFFSET)
  )
}

function validSwing(swing: unknown): boolean {
  const { z, x } = record(swing)
  return [z, x].every((angle) => Number.isFinite(angle) && Math.abs(Number(angle)) <= WIDEST_SWING)
}

function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/** The body poses that her idle cycle may use: those the library lists, else her standing poses. */
export function idlePoses(library: CharacterLibrary, poses: readonly AuthoredPose[]): AuthoredPose[] {
  const { playback } = library
  return poses.filter((pose) => {
    if (pose.group !== 'body' || isAffectionate(pose)) return false
    return playback ? playback.includes(pose.id) : /standing/i.test(pose.label || pose.id)
  })
}

/** Poses that she never takes by herself. */
export function isAffectionate({ label, id }: AuthoredPose): boolean {
  return /heart|love|cute|kiss|hug/i.test(label || id)
}
