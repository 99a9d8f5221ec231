import { isRecord } from '../../skeleton/record'
import { SIDES, type Sides } from '../../skeleton/sides'
import type { DrapedPose } from './draped-poses'
import type { SettledSpec } from './settled-cloth'

export type Point = readonly [x: number, y: number, z: number]

/** A rounded cone between two points that her bones carry. Metres, in the scene as she is loaded. */
export interface ClearanceCapsule {
  readonly boneA: string
  readonly boneB: string
  readonly a: Point
  readonly b: Point
  readonly radiusA: number
  readonly radiusB: number
  /** The garment that it belongs to, by its authored name: it is only there while that is worn. */
  readonly worn?: string
}

/**
 * An upright elliptic cylinder about her hips that her hands stay out of. Metres, in the scene as she is loaded;
 * pairs are across and front to back.
 */
export interface HandEnvelope {
  /** What carries it. */
  readonly bone: string
  readonly bottom: number
  readonly top: number
  readonly radiusBottom: readonly [number, number]
  readonly radiusTop: readonly [number, number]
  readonly centerXZ: readonly [number, number]
}

/** How a skirt finds her thighs. Bones and meshes go by their authored names, lengths are metres. */
export interface LegSpec {
  /** Her skin. */
  readonly body: string
  /** What the skirt hangs from. */
  readonly pelvis: string
  /** At the hip joint. */
  readonly hip: Readonly<Sides<string>>
  readonly knee: Readonly<Sides<string>>
  /** All that carry a leg's skin. */
  readonly bones: Readonly<Sides<readonly string[]>>
  /** How much of a corner's weight they must have to count its triangle in. Default 0.5. */
  readonly weight?: number
  /** The heights that are measured: 0 is the hip joint, 1 the knee. */
  readonly range: readonly [top: number, bottom: number]
  /** Heights and directions that are measured. */
  readonly rows: number
  readonly columns: number
  /** The most that cloth keeps off her skin. */
  readonly margin: readonly [lining: number, outside: number]
  /** The least width over which cloth beside a swinging thigh is drawn along. Default 0.04. */
  readonly drag?: number
  /** Heights between which the correction fades out: all of it below the first, none above the second. */
  readonly blend: readonly [low: number, high: number]
}

/** How one garment hangs. Heights are metres. */
export interface SheetSpec {
  readonly garment: string
  /** It goes with her skin above this height. */
  readonly top: number
  readonly hem: number
  /** About her hips it fits: above the second height. Below the first it hangs free of them. */
  readonly fitted: readonly [free: number, close: number]
  /** Half of its open front, radians about her middle. 0 is closed. */
  readonly open: number
  /** Over her folded legs it is held where it lay on them, this many times as firmly as it keeps its cut while she stands. */
  readonly held: number
  /** Where its joints lie in each of the poses that are told, in a sheet of so many columns. */
  readonly draped?: { readonly columns: number; readonly places: readonly string[] }
}

/** Garments that swing and fall by their weight. Bones and meshes go by their authored names. */
export interface HangingSpec {
  /** From the innermost out. */
  readonly sheets: readonly SheetSpec[]
  readonly pelvis: string
  /** The joints of each leg. */
  readonly legs: Readonly<Sides<readonly [hip: string, knee: string, ankle: string]>>
  /** What they lie on. */
  readonly body: readonly ClearanceCapsule[]
  /** What lies on them: it presses them onto her legs. */
  readonly arms: readonly ClearanceCapsule[]
  /** The poses in which they were laid on her as she was made. */
  readonly poses?: readonly DrapedPose[]
}

/** What garments or rigid hair are kept out of. Bones and meshes go by their authored names. */
export interface ClearanceConfig {
  /** From the innermost out. */
  readonly garments: readonly string[]
  /** Up to three. */
  readonly capsules: readonly ClearanceCapsule[]
  /** "all" corrects every vertex; else the correction fades out over her hips, where clothes are fitted. */
  readonly blend?: 'all'
  readonly handEnvelope?: HandEnvelope
  /** Lays a skirt over her thighs, in place of the capsules where these can be measured. */
  readonly legs?: LegSpec
  /** What hangs free of her: not to be named among the garments. */
  readonly hanging?: HangingSpec
  /** What lies close and has settled in some poses as it was made. */
  readonly settled?: SettledSpec
  /** Lays fabric that would go through the floor onto it. */
  readonly floor?: boolean
}

const MOST_CAPSULES = 3

/**
 * A character file's configuration without what can't be used: one misspelt bone must not cost her clothes, let
 * alone the whole character. `warn` hears of each part that is left out.
 */
export function soundClearance(
  { garments, capsules, handEnvelope, legs, hanging, settled, ...rest }: ClearanceConfig,
  hasBone: (name: string) => boolean,
  warn: (what: string) => void,
): ClearanceConfig {
  const isBone = (name: unknown): boolean => typeof name === 'string' && hasBone(name)
  const soundOf = (all: readonly ClearanceCapsule[], what: string) =>
    listOf(all).filter((capsule, i) => {
      const isSound = isCapsule(capsule) && isBone(capsule.boneA) && isBone(capsule.boneB)
      if (!isSound) warn(`${what}[${i}]`)
      return isSound
    })
  const hasEnvelope = isEnvelope(handEnvelope) && isBone(handEnvelope?.bone)
  if (handEnvelope && !hasEnvelope) warn('handEnvelope')
  const hasLegs = isLegSpec(legs)
  if (legs && !hasLegs) warn('legs')
  const hangs = isHangingSpec(hanging) && [hanging.pelvis, ...hanging.legs.l, ...hanging.legs.r].every(isBone)
  if (hanging && !hangs) warn('hanging')
  const settles = isSettledSpec(settled) && bonesOf(settled).every(isBone)
  if (settled && !settles) warn('settled')
  return {
    ...rest,
    legs: hasLegs ? legs : undefined,
    garments: listOf(garments),
    capsules: soundOf(capsules, 'capsules').slice(0, MOST_CAPSULES),
    settled: settles ? settled : undefined,
    hanging: hangs
      ? {
          ...hanging,
          body: soundOf(hanging.body, 'hanging.body'),
          arms: soundOf(hanging.arms, 'hanging.arms'),
        }
      : undefined,
    handEnvelope: hasEnvelope ? handEnvelope : undefined,
  }
}

const listOf = <T>(value: readonly T[]): readonly T[] => (Array.isArray(value) ? value : [])

const isNumbers = (value: unknown, length: number): boolean =>
  Array.isArray(value) && value.length === length && value.every(Number.isFinite)

const isCapsule = (value: unknown): boolean =>
  isRecord(value) &&
  isNumbers(value.a, 3) &&
  isNumbers(value.b, 3) &&
  isNumbers([value.radiusA, value.radiusB], 2)

const isEnvelope = (value: unknown): boolean =>
  isRecord(value) &&
  isNumbers([value.bottom, value.top], 2) &&
  Number(value.top) > Number(value.bottom) &&
  [value.radiusBottom, value.radiusTop, value.centerXZ].every((pair) => isNumbers(pair, 2))

const isHangingSpec = (value: unknown): value is HangingSpec =>
  isRecord(value) &&
  isRecord(value.legs) &&
  [value.sheets, value.body, value.arms, value.legs.l, value.legs.r].every(Array.isArray) &&
  (value.sheets as unknown[]).every(
    (sheet) =>
      isRecord(sheet) &&
      isNumbers(sheet.fitted, 2) &&
      isNumbers([sheet.top, sheet.hem, sheet.open, sheet.held], 4),
  )

const isSettledSpec = (value: unknown): value is SettledSpec =>
  isRecord(value) &&
  isRecord(value.thighs) &&
  isRecord(value.sleeves) &&
  isRecord(value.sleeves.l) &&
  isRecord(value.sleeves.r) &&
  Array.isArray(value.shapes) &&
  value.shapes.every((pose) => isRecord(pose) && isNumbers([pose.hips, pose.ahead, pose.aside], 3))

const bonesOf = ({ pelvis, chest, thighs, sleeves }: SettledSpec): readonly string[] => [
  pelvis,
  chest,
  ...SIDES.flatMap((side) => [thighs[side], sleeves[side].arm]),
]

const isLegSpec = (value: unknown): boolean =>
  isRecord(value) &&
  [value.hip, value.knee, value.bones].every(isRecord) &&
  [value.range, value.margin, value.blend].every((pair) => isNumbers(pair, 2)) &&
  Number(value.rows) > 2 &&
  Number(value.columns) > 2
