import { namesMine } from '../../src/body/pose-choice'
import { MINE } from '../../src/body/pose-words'
import { cloneAngles } from '../../src/poses/body/joint-angles'
import { myPosesStore, type PoseStoreReply } from '../../src/poses/studio/my-poses-store'
import { type ComposedPose, PoseStudio } from '../../src/poses/studio/pose-studio'
import { POSE_LIBRARY, poseById } from '../../src/poses/written/pose-library'
import { inWriting, solverForm, type WrittenPoseSpec } from '../../src/poses/written/written-pose'
import type { AskedOfPose, PoseWish } from '../poses/compose'
import type { HerWindow } from './her-window'
import type { Posture } from './posing'

const ACTIONS = /^(body-pose:library|my-pose:apply|my-pose:remove|my-pose:save|body-pose:release)(?::(.*))?$/s

const POSE = /\bposes?\b/i

/** What a pose lacks, in centimetres and degrees: nobody talks like that. */
const MEASURED = /This is as close as her body allows: .+$/

/** Asks whoever writes poses from words. */
async function write<Answer>(call: object): Promise<Answer> {
  const response = await fetch('/host/pose', { method: 'POST', body: JSON.stringify(call) })
  if (!response.ok) throw new Error('Nobody here writes poses from words.')
  return response.json()
}

/** Whole poses to choose from on the desktop: the pose library, and My Poses. */
export class PoseShelf {
  readonly studio: PoseStudio
  /** The last written pose. Small steps may have led her on from it. */
  private last: WrittenPoseSpec | null = null
  /** The angles that she held before the wish, as text. */
  private before = ''
  /** The pose that words may change, and the small changes to it that they were understood to mean. */
  private changeable: Pick<PoseWish, 'current' | 'changes'> = {}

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
      compose: (request) => write<ComposedPose>({ ...request, ...(!request.revise && this.changeable) }),
      prepare: () => avatar.motion?.stop({ immediate: true }),
      changed: ({ message: news }) => {
        const shown = news.replace(MEASURED, 'That’s as close as I get.')
        const { preview } = this.studio
        const isSame = preview !== null && this.before === JSON.stringify(cloneAngles(preview.angles))
        const message = isSame ? shown.replace('Like this?', 'I’m like that already.') : shown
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

  /** "My last saved pose", or one of them by its name. */
  asksForMine(line: string): boolean {
    return (POSE.test(line) && MINE.test(line)) || namesMine(line, this.studio.state.mine)
  }

  /** Forgets the pose that is being made or tried on; she stays as she is. */
  leave(): void {
    this.last = this.studio.preview?.raw ?? this.last
    this.studio.release()
  }

  /** Something else decides now how she stands. */
  release(): void {
    this.leave()
    this.last = null
    this.her.avatar.poseDirector?.release()
  }

  /**
   * What a line asks of her pose: one that is to be written, or small changes to the one that she is in.
   * @param last What she was told before.
   */
  async asked(line: string, posture: Posture, last: string): Promise<AskedOfPose> {
    if (!this.studio.supported()) return { line, isPose: false, about: line }
    const current = this.written(posture)
    this.changeable = current ? { current } : {}
    const isWritten = this.her.avatar.poseDirector?.held?.body === 'anatomical'
    const how = { stands: posture.stands, isWritten, ...this.changeable }
    const asked = await write<AskedOfPose>({ prompt: line, last, ...how })
    if (asked.isPose) this.changeable = { ...this.changeable, changes: asked.changes }
    return asked
  }

  /** The pose that she holds, as it would be written. Null when she stands as she likes, or sits as nobody wrote down. */
  private written({ stands, lifted }: Posture): WrittenPoseSpec | null {
    const { studio, last } = this
    const { director } = studio
    const held = director?.held
    if (!director || !held || held.automatic) return null
    if (held.body === 'anatomical') return studio.written ?? null
    const support = stands ? 'stand' : held.support === 'chair' ? 'sit_chair' : last?.support
    if (!support) return null
    const { left, right, ...trunk } = inWriting(director.anatomy.body.read(director.snapshot().frames))
    return {
      mode: 'new',
      name: last?.name ?? '',
      reply: '',
      support,
      // Her hands may be anywhere now; her knees and her feet are still what bears her.
      contacts: last?.contacts?.filter(({ part }) => !/hand|finger|elbow/.test(part)),
      ...trunk,
      left: { ...left, ...(lifted === 'leftFoot' && { foot: 'off' }) },
      right: { ...right, ...(lifted === 'rightFoot' && { foot: 'off' }) },
      ...(held.face && { face: held.face }),
    }
  }

  /** Has a pose written for a line and puts her into it. False when nobody knows one: then nothing changes. */
  write(line: string): Promise<boolean> {
    const held = this.her.avatar.poseDirector?.held
    this.before = held?.body === 'anatomical' ? JSON.stringify(held.angles) : ''
    return this.studio.request(line)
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
