import type { Avatar3D } from '../renderer/avatar3d'
import type { Frames } from '../skeleton/frames'
import type { AuthoredPose } from './character-library'
import { type LookSelection, POSE_KEYS } from './look-selection'

/**
 * Keeps the artist's work as the artist made it. The layers that shape her body act only while
 * something of the system's own moves her; a pose she simply stands in is shown bone for bone.
 */

/** Freezes a value and all that it holds. Raw bytes stay writable. */
export function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value) || ArrayBuffer.isView(value)) {
    return value
  }
  Object.freeze(value)
  for (const part of Object.values(value)) deepFreeze(part)
  return value
}

/** Whether what her body shows is exactly authored frames. */
export function authoredShowing(avatar: Pick<Avatar3D, 'options' | 'motion' | 'poseDirector'>): boolean {
  const { options, motion } = avatar
  if (!options || motion?.active || motion?.pending != null) return false
  if (inMadePose(avatar)) return false
  if (options.transition && !options.transition.authored) return false
  return !options.heldProp() && !isChosen(options.selection.prop)
}

/** Whether she holds a pose that was made for her body, or is on her way into or out of one. */
export function inMadePose({ poseDirector }: Pick<Avatar3D, 'poseDirector'>): boolean {
  return Boolean(poseDirector?.held || poseDirector?.transition)
}

/** Whether she stands in her natural stance, with nothing in her hands. */
export function standsNaturally(avatar: Pick<Avatar3D, 'options' | 'poseDirector'>): boolean {
  const { options } = avatar
  if (!options || inMadePose(avatar) || options.heldProp()) return false
  const stance = options.restPose()
  const { naturalPose } = options.data
  return POSE_KEYS.every((key) => !isChosen(stance[key]) || stance[key] === naturalPose)
}

/** Whether the hand layer leaves this frame as it is. */
export function handsLeaveAlone(now: { authored: boolean; quiet: boolean; gestures: boolean }): boolean {
  return now.authored && now.quiet && !now.gestures
}

/** Whether talking may move her arms: from Natural and her standing poses, never from one held as authored. */
export function talkingStance(options: {
  readonly selection: LookSelection
  readonly playbackAll: readonly AuthoredPose[]
}): boolean {
  const { body } = options.selection
  return !isChosen(body) || options.playbackAll.some((pose) => pose.id === body)
}

/** Whether a look's key names something; looks written by hand may say "none". */
export function isChosen(value: string | null | undefined): value is string {
  return Boolean(value) && value !== 'none'
}

/** A short fingerprint of frames, which a change above 1e-5 in any matrix element alters. */
export function framesSignature(frames: Frames | null | undefined): string {
  let hash = 2166136261
  for (const frame of frames ?? []) {
    for (const element of frame?.m?.elements ?? []) {
      hash = Math.imul(hash ^ Math.round(element * 100000), 16777619) >>> 0
    }
  }
  return hash.toString(16)
}

/** What the watch looks at. */
interface AuthoredData {
  readonly idle: Frames
  readonly poses: ReadonlyMap<string, AuthoredPose>
  readonly cache: ReadonlyMap<string, Frames>
}

/** For development builds: reports whatever writes over authored data. */
export class ArtistWatch {
  private readonly natural: string
  private readonly library: string
  private readonly computed = new Map<string, string>()
  private readonly reported = new Set<string>()

  constructor(
    private readonly options: AuthoredData,
    private readonly log: (line: string) => void = console.error,
  ) {
    this.natural = framesSignature(options.idle)
    this.library = serialised(options.poses)
  }

  /** Notes a pose's frames as they were first computed. */
  seen(id: string, frames: Frames): void {
    if (!this.computed.has(id)) this.computed.set(id, framesSignature(frames))
  }

  /** Everything that was written over so far. Each finding is logged once. */
  check(): string[] {
    const { idle, poses, cache } = this.options
    const findings: string[] = []
    if (framesSignature(idle) !== this.natural) findings.push('her authored standing stance')
    if (serialised(poses) !== this.library) findings.push('the authored pose library')
    for (const [id, signature] of this.computed) {
      if (framesSignature(cache.get(id)) !== signature) findings.push(`the authored pose ${id}`)
    }
    for (const finding of findings) {
      if (this.reported.has(finding)) continue
      this.reported.add(finding)
      this.log(
        `[artist defaults] something wrote over ${finding}. Built-in poses are read-only (docs/ARTIST-DEFAULTS.md).`,
      )
    }
    return findings
  }
}

function serialised(poses: ReadonlyMap<string, AuthoredPose>): string {
  return JSON.stringify([...poses.values()].map(({ id, deltas }) => [id, deltas]))
}
