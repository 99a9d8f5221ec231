import { isRecord } from '../../skeleton/record'
import { curlsOf } from '../body/pose-edit'
import type { PoseStudio } from './pose-studio'
import { type MyPose, readMine, readMyPose } from './read-my-poses'

const LONGEST_NAME = 60 // characters

/** Keeps the preview in My Poses; she stays in it. One at a time, so that a double tap keeps one pose. */
export async function savePose(studio: PoseStudio, name: string): Promise<boolean> {
  const { preview, host, state } = studio
  if (!preview || !studio.director || state.busy || studio.saving) return false
  studio.saving = true
  try {
    const { ok, error, saved, poses } = await host.store.save({
      name: (name || preview.name).slice(0, LONGEST_NAME),
      prompt: preview.prompt,
      spec: preview.raw,
      slug: host.slug(),
      angles: preview.angles,
      rig: studio.signature(),
    })
    if (!ok || !isRecord(saved)) {
      studio.emit({ message: error || 'The pose could not be saved.' })
      return false
    }
    const id = String(saved.id)
    const kept = { mine: readMine(poses), message: `Saved to My Poses as “${saved.name}”.` }
    // Another pose may have gone on her meanwhile.
    if (studio.preview !== preview) studio.emit(kept)
    else {
      studio.held = { id, raw: preview.raw }
      studio.session = null
      studio.preview = null
      // From a pose that is still being made she comes back to this one.
      if (studio.state.busy) studio.keepPlace()
      host.remember?.(id)
      studio.emit({ ...kept, current: id })
    }
    return true
  } finally {
    studio.saving = false
  }
}

/** Puts one of My Poses on her, fitted anew when it was kept for another body or other clothes. */
export async function applyPose(studio: PoseStudio, id: string): Promise<boolean> {
  const { director, host, state } = studio
  if (!director || state.busy || !studio.supported()) return false
  const stillWanted = studio.begin()
  studio.coming = true
  const [{ pose: found, error }] = await Promise.all([host.store.get(id, host.slug()), director.measure()])
  if (!stillWanted()) return false
  studio.coming = false
  const pose = readMyPose(found)
  if (!pose) {
    studio.emit({ message: error || 'That pose is gone.' })
    return false
  }
  if (!studio.prepare()) return false
  try {
    const made = await fitted(studio, pose)
    if (!(await studio.landed(stillWanted))) return false
    studio.session = null
    studio.preview = null
    director.setAnatomical(made.angles, {
      now: studio.now(),
      spec: pose.spec,
      report: made.report,
      description: pose.name,
      source: 'my-pose',
      fingers: curlsOf(pose.spec),
    })
  } catch (reason) {
    if (stillWanted()) studio.emit({ busy: false, message: (reason as Error).message })
    return false
  }
  studio.held = { id, raw: pose.raw }
  host.remember?.(id)
  studio.emit({ busy: false, current: id, message: `${pose.name}.` })
  return true
}

async function fitted(studio: PoseStudio, { id, name, spec, solved }: MyPose) {
  const { host, signal } = studio
  const rig = studio.signature()
  if (solved?.rig === rig) return { angles: solved.angles, report: null }
  studio.emit({ busy: true, message: `Fitting “${name}” to this body…` })
  const slug = host.slug()
  const made = await studio.director!.solveSpecAsync(spec, signal)
  void host.store.solved(id, slug, made.angles, rig).catch(() => {}) // Without it she is fitted again next time.
  return made
}

export async function renamePose(studio: PoseStudio, id: string, name: string): Promise<boolean> {
  const { ok, error, renamed, poses } = await studio.host.store.rename(id, name)
  if (!ok) {
    studio.emit({ message: error || 'Not renamed.' })
    return false
  }
  const kept = isRecord(renamed) ? renamed.name : name
  studio.emit({ mine: readMine(poses), message: `Renamed to “${kept}”.` })
  return true
}

/** Deletes one of My Poses. She stays in it. */
export async function removePose(studio: PoseStudio, id: string): Promise<boolean> {
  const { ok, error, poses } = await studio.host.store.remove(id)
  if (!ok) {
    studio.emit({ message: error || 'Not deleted.' })
    return false
  }
  // Also under a preview: she comes back to it from there.
  const worn = studio.held?.id === id
  if (worn) {
    studio.held = null
    studio.host.remember?.(null)
  }
  studio.emit({
    mine: readMine(poses),
    current: worn ? null : studio.state.current,
    message: 'Deleted from My Poses. Her built-in poses are never affected.',
  })
  return true
}
