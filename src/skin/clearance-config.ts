import { isRecord } from '../options/record'

export type Point = readonly [x: number, y: number, z: number]

/** A rounded cone between two points that her bones carry. Metres, in the scene as she is loaded. */
export interface ClearanceCapsule {
  readonly boneA: string
  readonly boneB: string
  readonly a: Point
  readonly b: Point
  readonly radiusA: number
  readonly radiusB: number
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

/** What garments or rigid hair are kept out of. Bones and meshes go by their authored names. */
export interface ClearanceConfig {
  readonly garments: readonly string[]
  /** Up to three. */
  readonly capsules: readonly ClearanceCapsule[]
  /** "all" corrects every vertex; else the correction fades out over her hips, where clothes are fitted. */
  readonly blend?: 'all'
  readonly handEnvelope?: HandEnvelope
  /** Lays fabric that would go through the floor onto it. */
  readonly floor?: boolean
}

const MOST_CAPSULES = 3

/**
 * A character file's configuration without what can't be used: one misspelt bone must not cost her clothes, let
 * alone the whole character. `warn` hears of each part that is left out.
 */
export function soundClearance(
  { garments, capsules, handEnvelope, ...rest }: ClearanceConfig,
  hasBone: (name: string) => boolean,
  warn: (what: string) => void,
): ClearanceConfig {
  const isBone = (name: unknown): boolean => typeof name === 'string' && hasBone(name)
  const sound = listOf(capsules).filter((capsule, i) => {
    const isSound = isCapsule(capsule) && isBone(capsule.boneA) && isBone(capsule.boneB)
    if (!isSound) warn(`capsules[${i}]`)
    return isSound
  })
  const hasEnvelope = isEnvelope(handEnvelope) && isBone(handEnvelope?.bone)
  if (handEnvelope && !hasEnvelope) warn('handEnvelope')
  return {
    ...rest,
    garments: listOf(garments),
    capsules: sound.slice(0, MOST_CAPSULES),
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
