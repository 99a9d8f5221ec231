import type { AvatarPoseDirector } from '../avatar-pose-director'
import { problems } from '../solve/pose-problems'
import type { SolvedPose } from '../solve/pose-solve'
import type { PoseSpec } from '../solve/pose-spec'
import type { SolveReport } from '../solve/solve-report'
import type { PoseStudio, StillWanted } from '../studio/pose-studio'
import type { WrittenPoseSpec } from './written-pose'

/** A pose that is made and fits her body, not yet shown. */
export interface MadePose extends SolvedPose {
  readonly raw: WrittenPoseSpec
  readonly spec: PoseSpec
  /** What wrote it. */
  readonly model: string
  /** How often it was written anew for her body. */
  readonly revisions: number
}

const REVISIONS = 2

/**
 * Has a pose written from words, and written anew while her body can't take it. Null when it is no longer wanted.
 * Fails with a message for the user when no pose comes of the words.
 */
export async function composePose(
  studio: PoseStudio,
  prompt: string,
  {
    stillWanted,
    signal,
    tell,
  }: {
    readonly stillWanted: StillWanted
    readonly signal: AbortSignal
    readonly tell?: (message: string) => void
  },
): Promise<MadePose | null> {
  const { host, written: current, director } = studio
  const { compose } = host
  if (typeof compose === 'string') throw new Error(compose)
  const composed = await compose({ prompt, ...(current && { current }) })
  if (!stillWanted() || !director) return null
  if (!composed.ok) throw new Error(composed.error || NO_PROVIDER)
  if (composed.spec.mode === 'none') throw new Error(composed.spec.reply || 'That is not a pose.')
  const solve = async ({ raw, spec, model = '' }: typeof composed): Promise<MadePose> => ({
    raw,
    spec,
    model,
    ...(await director.solveSpecAsync(spec, signal)),
    revisions: 0,
  })
  let best = await solve(composed)
  let revisions = 0
  while (stillWanted() && !best.report.ok && revisions < REVISIONS) {
    revisions++
    tell?.(`Making it work for her body (${revisions}/${REVISIONS})…`)
    const revise = { previous: best.raw, problems: problems(best.report) }
    const better = await compose({ prompt, revise })
    if (!stillWanted() || !better.ok || better.spec.mode === 'none') break
    const made = await solve(better)
    if (badness(made.report) < badness(best.report)) best = made
  }
  return stillWanted() ? { ...best, revisions } : null
}

/** A pose of the library, or of the stylist's, solved on her body. */
export async function solveLibraryPose(
  director: AvatarPoseDirector,
  spec: PoseSpec,
  raw: WrittenPoseSpec,
  signal: AbortSignal,
): Promise<MadePose> {
  return { raw, spec, model: 'Rulo', ...(await director.solveSpecAsync(spec, signal)), revisions: 0 }
}

const NO_PROVIDER = 'The pose could not be made. Check the reasoning provider in Settings › Providers.'

/** How far a pose is from being one that she can take. */
function badness(report: SolveReport): number {
  const { ok, penetrations, belowFloorCm, contacts, grounded, balanceCm } = report
  const depth = penetrations.reduce((sum, pair) => sum + pair.depth, 0)
  const missed = contacts.reduce((sum, { errorCm }) => sum + Math.max(0, errorCm - 2), 0)
  const fall = Math.max(0, -(balanceCm ?? 0))
  return (ok ? 0 : 10) + depth + 3 * belowFloorCm + missed + (grounded ? 0 : 5) + fall
}
