/*
 * Starts making a pose at once, without `begin`, so it runs beside other requests. The returned
 * job either drops it or commits it: `commit` waits for the result, then takes the steps of a
 * request, from `begin` to `show`. Both share `over`, which ends the job.
 */
import type { AheadJob } from '../../body/ahead-job'
import type { PoseSpec } from '../solve/pose-spec'
import { composePose, type MadePose, solveLibraryPose } from '../written/compose-pose'
import type { WrittenPoseSpec } from '../written/written-pose'
import type { PoseStudio } from './pose-studio'

/** A pose to make unseen: its solver's form, or words. */
export interface PoseAheadRequest {
  readonly spec?: PoseSpec
  readonly raw?: WrittenPoseSpec
  readonly prompt?: string
}

/** Makes a pose while the user still speaks. Other requests don't stop it until it is to be shown, which ends theirs. */
export function poseAhead(
  studio: PoseStudio,
  { spec, raw = spec as WrittenPoseSpec, prompt = '' }: PoseAheadRequest,
): AheadJob<MadePose> | null {
  const { director, host } = studio
  if (!director || studio.state.busy || !studio.supported()) return null
  if (!spec && typeof host.compose === 'string') return null
  const avatar = host.getAvatar()
  const started = studio.now()
  let over = false
  const unwanted = new AbortController()
  const { signal } = unwanted
  let failure: unknown = null
  const stillWanted = () => !over && avatar === host.getAvatar() && !avatar?.disposed
  const making = spec
    ? solveLibraryPose(director, spec, raw, signal)
    : composePose(studio, prompt, { stillWanted, signal })
  // Caught here so that `ready` gives null instead of rejecting; the error waits in `failure`
  // until `commit` tells it.
  const ready = making.catch((error: unknown) => {
    failure = error
    return null
  })

  return {
    ready,
    drop() {
      over = true
      unwanted.abort()
    },
    async commit() {
      // Read as the commit starts: earlier requests don't count, but one that comes during the
      // wait raises `serial` and wins.
      const { serial } = studio
      const made = await ready
      if (!stillWanted() || serial !== studio.serial) return false
      // Set before the next wait, so a second commit stops at the check above.
      over = true
      if (failure) return studio.fail(failure)
      if (!made) return false
      const isNewest = studio.begin()
      if (!studio.prepare()) return false
      studio.keepPlace()
      if (!(await studio.landed(isNewest))) return false
      const source = spec && 'Rulo · pose library · made while you spoke'
      return studio.show(made, { prompt: prompt || (spec?.name ?? ''), via: 'said', started, source })
    },
  }
}
