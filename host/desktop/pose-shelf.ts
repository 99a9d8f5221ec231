import { myPosesStore, type PoseStoreReply } from '../../src/poses/studio/my-poses-store'
import { type ComposedPose, PoseStudio } from '../../src/poses/studio/pose-studio'
import type { PoseDecision } from '../../src/poses/written/pose-in-words'
import { POSE_LIBRARY, poseById } from '../../src/poses/written/pose-library'
import { solverForm, type WrittenPoseSpec } from '../../src/poses/written/written-pose'
import type { HerWindow } from './her-window'

const ACTIONS = /^(body-pose:library|my-pose:apply|my-pose:remove|my-pose:save|body-pose:release)(?::(.*))?$/s

/** Asks whoever writes poses from words. */
async function write<Answer>(call: object): Promise<Answer> {
  const response = await fetch('/host/pose', { method: 'POST', body: JSON.stringify(call) })
  if (!response.ok) throw new Error('Nobody here writes poses from words.')
  return response.json()
}

/** Whole poses to choose from on the desktop: the pose library, and My Poses. */
export class PoseShelf {
  readonly studio: PoseStudio

  constructor(
    private readonly her: HerWindow,
    slug: string,
    ask: (call: object) => Promise<object>,
    /** Hears what there is to say, or null when that is said already. */
    changed: (news: string | null) => void,
  ) {
    const { avatar } = her
    let told = ''
    this.studio = new PoseStudio({
      getAvatar: () => avatar,
      slug: () => slug,
      store: myPosesStore((call) => ask(call) as Promise<PoseStoreReply>, solverForm),
      compose: (request) => write<ComposedPose>(request),
      prepare: () => avatar.motion?.stop({ immediate: true }),
      changed: ({ message }) => {
        changed(message === told ? null : message)
        told = message
        her.repaint()
      },
    })
  }

  open(): Promise<void> {
    return this.studio.refresh()
  }

  /** What the panel shows of them; null for a body that can't be posed. */
  state() {
    const { studio } = this
    if (!studio.supported()) return null
    const { mine, current, busy } = studio.state
    return {
      library: POSE_LIBRARY.map(({ id, spec }) => ({ id, name: spec.name })),
      mine,
      holding: this.her.avatar.poseDirector?.held != null,
      current,
      canSave: studio.preview !== null && !busy,
      busy,
    }
  }

  /** Forgets the pose that is being made or tried on; she stays as she is. */
  leave(): void {
    this.studio.release()
  }

  /** Something else decides now how she stands. */
  release(): void {
    this.leave()
    this.her.avatar.poseDirector?.release()
  }

  /** Whether a line asks for a whole pose by its name, or by how she is to sit, stand or lie in it. */
  async names(line: string): Promise<boolean> {
    if (!this.studio.supported()) return false
    const call = { prompt: line, asks: 'names', afterAnother: this.studio.preview !== null }
    return (await write<{ readonly names: boolean }>(call)).names
  }

  /** The small change to her head or her hands that a line means. */
  async change(line: string): Promise<PoseDecision | null> {
    if (!this.studio.supported()) return null
    return (await write<{ readonly change: PoseDecision | null }>({ prompt: line, asks: 'change' })).change
  }

  /** Has a pose written for a line and puts her into it. False when nobody knows one: then nothing changes. */
  write(line: string): Promise<boolean> {
    return this.studio.request(line)
  }

  /** Puts her into a pose that was written for a line. */
  async take(pose: WrittenPoseSpec, line: string): Promise<void> {
    await this.studio.pose(solverForm(pose), { raw: pose, prompt: line, source: 'Words' })
  }

  /** Carries out an action of the panel; false for one that isn't about made poses. */
  async act(name: string): Promise<boolean> {
    const { studio } = this
    const [, kind, id = ''] = ACTIONS.exec(name) ?? []
    const entry = kind === 'body-pose:library' ? poseById(id) : null
    if (entry) {
      const { spec, solve, description } = entry
      await studio.pose(solve, { raw: spec, prompt: description, via: 'menu', source: 'Pose library' })
    } else if (kind === 'my-pose:apply') await studio.apply(id)
    else if (kind === 'my-pose:remove') await studio.remove(id)
    else if (kind === 'my-pose:save') await studio.save('')
    else if (kind === 'body-pose:release') studio.rest()
    return kind !== undefined
  }
}
