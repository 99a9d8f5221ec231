import type { AheadJob } from '../../body/ahead-job'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { AvatarPoseDirector } from '../avatar-pose-director'
import { curlsOf } from '../body/pose-edit'
import type { PoseSnapshot } from '../held-pose'
import { problems, summary } from '../solve/pose-problems'
import type { PoseSpec } from '../solve/pose-spec'
import type { SolveReport } from '../solve/solve-report'
import { composePose, type MadePose, solveLibraryPose } from '../written/compose-pose'
import { SEATS } from '../written/in-her-seat'
import { inWriting, type WrittenPoseSpec } from '../written/written-pose'
import { applyPose, removePose, renamePose, savePose } from './keep-poses'
import type { MyPosesStore } from './my-poses-store'
import { type PoseAheadRequest, poseAhead } from './pose-ahead'
import { type MyPoseEntry, readMine } from './read-my-poses'

export type { MyPoseEntry } from './read-my-poses'

export interface PoseStudioState {
  /** A pose is being made, solved or fitted. */
  readonly busy: boolean
  /** The last message for the user. */
  readonly message: string
  /** The words or the description of the pose being made. */
  readonly prompt: string
  readonly preview: {
    readonly name: string
    readonly prompt: string
    readonly summary: string
    readonly ok: boolean
    readonly reached: boolean
    readonly source: string
  } | null
  readonly mine: readonly MyPoseEntry[]
  /** The My Pose she wears. */
  readonly current: string | null
  readonly supported: boolean
}

/** How a pose was asked for. */
export type PoseVia = 'typed' | 'said' | 'menu'

/** The pose on show before the user keeps or drops it. */
export interface PosePreview extends Pick<MadePose, 'raw' | 'spec' | 'angles'> {
  readonly name: string
  readonly prompt: string
  readonly report: SolveReport | null
  /** Who made it, and how. */
  readonly source: string
  readonly via: PoseVia
}

/** What is asked of whoever writes poses from words. */
export interface ComposeRequest {
  readonly prompt: string
  /** The pose that she is in, for words that change it. */
  readonly current?: WrittenPoseSpec
  /** An earlier answer, and what is wrong with it on her body. */
  readonly revise?: { readonly previous: WrittenPoseSpec; readonly problems: string }
}

export type ComposedPose =
  | { readonly ok: false; readonly error?: string }
  | {
      readonly ok: true
      readonly raw: WrittenPoseSpec
      /** Its mode is "none" when the words asked for no pose; its reply says why. */
      readonly spec: PoseSpec
      readonly model?: string
    }

export interface PoseStudioOptions {
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  slug(): string
  readonly store: MyPosesStore
  /** Writes a pose from words; or tells the user why nobody here can. */
  readonly compose: ((request: ComposeRequest) => Promise<ComposedPose>) | string
  /** Runs before a pose goes on her. What it throws is said to the user, and nothing happens. */
  prepare?(avatar: Avatar3D): void
  changed?(state: PoseStudioState & { readonly revision: number }): void
  /** The My Pose that she holds from now on, or null. */
  remember?(id: string | null): void
  /** ms */
  now?(): number
}

/** The pose that she was in at one time, to go back to. */
export interface PosePlace extends Readonly<Pick<PoseStudio, 'preview' | 'held' | 'session'>> {
  readonly snapshot: PoseSnapshot | null
}

/** True while nothing newer was asked for, and she is still the one on screen. */
export type StillWanted = () => boolean

/** How a made pose is shown. */
interface ShowOptions {
  readonly prompt: string
  readonly via?: PoseVia
  /** When it was asked for (ms). */
  readonly started?: number
  /** Who made it; else it is told from the pose. */
  readonly source?: string
}

/**
 * Makes, previews and keeps poses. The newest request wins, and what it overtakes ends in silence.
 * Every promise tells whether it was done; what the user should hear is the state's message.
 */
export class PoseStudio {
  state: PoseStudioState = {
    busy: false,
    message: '',
    prompt: '',
    preview: null,
    mine: [],
    current: null,
    supported: true,
  }
  preview: PosePreview | null = null
  /** The My Pose still on her. */
  held: { readonly id: string; readonly raw: WrittenPoseSpec } | null = null
  /** How she was before the first of a run of previews. */
  session: { readonly avatar: Avatar3D; readonly snapshot: PoseSnapshot } | null = null
  /** Rises with every request. */
  serial = 0
  /** The store is keeping a pose. */
  saving = false
  /** A pose is to come, from a slow store or once she has landed: whatever takes her meanwhile keeps her. */
  coming = false
  private newest = new AbortController()

  constructor(readonly host: PoseStudioOptions) {}

  /** Makes a pose from words and puts it on her. */
  async request(words: string, { via = 'typed' }: { readonly via?: PoseVia } = {}): Promise<boolean> {
    const prompt = words.trim().slice(0, LONGEST_WORDS)
    if (!prompt) return false
    const { compose } = this.host
    if (typeof compose === 'string') {
      // Neither what she does nor a look that she tries gives way for a pose that can't come.
      this.emit({ message: `${compose} Nothing changed.` })
      return false
    }
    const message = `Posing: “${prompt.slice(0, SHOWN_WORDS)}”…`
    return this.put({ prompt, via, message }, (stillWanted) =>
      composePose(this, prompt, {
        stillWanted,
        signal: this.signal,
        tell: (text) => this.emit({ message: text }),
      }),
    )
  }

  /** Puts a pose on her that is described for the solver. */
  async pose(
    spec: PoseSpec,
    {
      raw = spec as WrittenPoseSpec,
      prompt = '',
      via = 'said',
      source = 'Rulo · pose library',
    }: {
      readonly raw?: WrittenPoseSpec
      readonly prompt?: string
      readonly via?: PoseVia
      readonly source?: string
    } = {},
  ): Promise<boolean> {
    const shown = { prompt: prompt || (spec.name ?? ''), via, source, message: 'Posing…' }
    return this.put(shown, (_, director) => solveLibraryPose(director, spec, raw, this.signal))
  }

  /** Makes a pose unseen, to be shown when the user's last word confirms it. Null when she can't be posed now. */
  ahead(request: PoseAheadRequest): AheadJob<MadePose> | null {
    return poseAhead(this, request)
  }

  /** Keeps the pose on show in My Poses; the empty name keeps its own. */
  save(name: string): Promise<boolean> {
    return savePose(this, name)
  }

  /** Puts one of My Poses on her. */
  apply(id: string): Promise<boolean> {
    return applyPose(this, id)
  }

  rename(id: string, name: string): Promise<boolean> {
    return renamePose(this, id, name)
  }

  remove(id: string): Promise<boolean> {
    return removePose(this, id)
  }

  /** The pose that she holds, as it was written. Undefined once something else has her, as when she stood up. */
  get written(): WrittenPoseSpec | undefined {
    return this.director?.held?.body === 'anatomical' ? (this.preview ?? this.held)?.raw : undefined
  }

  /** She is in a seat, or on her way there. */
  get sits(): boolean {
    return this.seatIn() !== undefined
  }

  /** How she sits, as it would be written. Null where she stands or lies. */
  async seat(): Promise<WrittenPoseSpec | null> {
    const { director } = this
    const support = this.seatIn()
    if (!director || !support) return null
    const raw = this.written
    if (raw) return /^(?:sit|kneel)/.test(raw.support ?? '') ? raw : null
    const { frames } = director.snapshot()
    const { body } = await director.measure()
    return { mode: 'new', name: '', reply: '', support, ...inWriting(body.read(frames)) }
  }

  private seatIn(): string | undefined {
    const { director, host } = this
    const footing = host.getAvatar()?.options?.footing
    return director && footing ? SEATS[footing.bearing(director.snapshot().frames)] : undefined
  }

  /** The pose that she is in, or on her way to. */
  place(): PosePlace {
    const { preview, held, session, director } = this
    return { preview, held, session, snapshot: director?.snapshot() ?? null }
  }

  /** Takes her back to a pose that she was in. */
  back({ preview, held, session, snapshot }: PosePlace): boolean {
    this.overtake()
    try {
      if (snapshot) this.director?.restore(snapshot, this.now())
    } catch (error) {
      this.emit({ busy: false, message: `Nothing changed. ${(error as Error).message}` })
      return false
    }
    if (held !== this.held) this.host.remember?.(held?.id ?? null)
    Object.assign(this, { preview, held, session })
    this.emit({ busy: false, current: preview ? null : (held?.id ?? null), message: 'Back to how she was.' })
    return true
  }

  /** Lets the preview go: back to how she was before it, and before others that it followed. */
  discard(): boolean {
    const { session, held, host } = this
    const snapshot = session?.avatar === host.getAvatar() ? session.snapshot : null
    return this.back({ preview: null, held, session: null, snapshot })
  }

  /** Back to the stance she had before the held pose. */
  rest(): void {
    this.overtake()
    this.drop()
    this.host.remember?.(null)
    try {
      this.director?.clear(this.now())
    } catch {
      // Then she stays as she is.
    }
    this.emit({ busy: false, current: null, message: 'Resting.' })
  }

  /** Something else took her over, and moves her itself. */
  release(): void {
    const isMaking = this.state.busy || this.coming
    if (isMaking) this.overtake()
    this.drop()
    this.emit({ busy: false, current: null, ...(isMaking && { message: '' }) })
  }

  /** Reads My Poses from the app. Never fails. */
  async refresh(): Promise<void> {
    try {
      const { ok, poses } = await this.host.store.list()
      if (ok) this.emit({ mine: readMine(poses), supported: this.supported() })
    } catch {
      // The list stays as it is.
    }
  }

  /** Whether her body can be posed. */
  supported(): boolean {
    return this.director?.posable === true
  }

  /** Whether anybody here can write a pose from words. */
  writes(): boolean {
    return typeof this.host.compose !== 'string'
  }

  /** What angles depend on besides the pose: kept ones fit a body of the same signature. */
  signature(): string {
    const { body, problem } = this.director?.anatomy ?? {}
    return body && problem
      ? [body.spineNames.length, body.joints.length, body.height.toFixed(3)].join('|')
      : ''
  }

  /** The director of the character on screen. */
  get director(): AvatarPoseDirector | null {
    const avatar = this.host.getAvatar()
    return avatar && !avatar.disposed ? avatar.poseDirector : null
  }

  now(): number {
    return this.host.now?.() ?? performance.now()
  }

  /** Changes the state and tells whoever shows it. */
  emit(change: Partial<PoseStudioState>): void {
    const { preview } = this
    this.state = {
      ...this.state,
      ...change,
      preview: preview && {
        name: preview.name,
        prompt: preview.prompt,
        summary: summary(preview.report),
        ok: preview.report?.ok === true,
        reached: preview.report?.reached === true,
        source: preview.source,
      },
    }
    this.host.changed?.({ ...this.state, revision: this.serial })
  }

  /** Says what went wrong while a pose was made. */
  fail(error: unknown): false {
    const reason = (error as Error).message || 'The pose could not be made.'
    this.emit({ busy: false, message: `${reason} Nothing changed.` })
    return false
  }

  /** Begins a request that overtakes every earlier one. */
  begin(): StillWanted {
    this.overtake()
    const { serial } = this
    const avatar = this.host.getAvatar()
    return () => serial === this.serial && avatar === this.host.getAvatar() && !avatar?.disposed
  }

  /** Aborted as soon as the newest request is overtaken: nobody waits for what is solved for it any more. */
  get signal(): AbortSignal {
    return this.newest.signal
  }

  private overtake(): void {
    this.serial++
    this.coming = false
    this.newest.abort()
    this.newest = new AbortController()
  }

  /** Makes room for a pose. False, with the reason said, when it can't be had. */
  prepare(): boolean {
    const avatar = this.host.getAvatar()
    if (!avatar) return false
    try {
      this.host.prepare?.(avatar)
      return true
    } catch (error) {
      this.emit({ busy: false, message: (error as Error).message })
      return false
    }
  }

  /** Waits until she is on her feet: taken in the middle of a jump, her legs would leap. False when it is no longer wanted. */
  async landed(stillWanted: StillWanted): Promise<boolean> {
    this.coming = true
    await this.host.getAvatar()?.motion?.landed()
    if (!stillWanted()) return false
    this.coming = false
    return true
  }

  /** Remembers how she is, to come back to; previews that follow keep the first place. */
  keepPlace(): void {
    const avatar = this.host.getAvatar()
    const { director, session } = this
    if (avatar && director && session?.avatar !== avatar) {
      this.session = { avatar, snapshot: director.snapshot() }
    }
  }

  /** Puts a made pose on her as a preview. */
  show(made: MadePose, { prompt, via = 'typed', started = this.now(), source }: ShowOptions): boolean {
    const { director } = this
    if (!director) return false
    const { raw, spec, angles, report } = made
    const name = spec.name ?? ''
    director.setAnatomical(angles, {
      now: this.now(),
      spec,
      report,
      description: name,
      source: 'studio',
      fingers: curlsOf(spec),
    })
    const maker = source ?? makerOf(made, this.now() - started)
    this.preview = { name, prompt, raw, spec, angles, report, source: maker, via }
    const verdict = report.ok
      ? 'Save it to My Poses, or say what to change.'
      : `This is as close as her body allows: ${problems(report)}.`
    this.emit({ busy: false, current: null, message: [spec.reply, verdict].filter(Boolean).join(' ') })
    return true
  }

  private async put(
    { message, ...how }: ShowOptions & { readonly message: string },
    make: (stillWanted: StillWanted, director: AvatarPoseDirector) => Promise<MadePose | null>,
  ): Promise<boolean> {
    const { director } = this
    if (!director || !this.supported()) {
      this.emit({ message: 'This character cannot be posed yet.' })
      return false
    }
    const stillWanted = this.begin()
    const started = this.now()
    if (!this.prepare()) return false
    this.keepPlace()
    // Overtaking a request that said the same: whoever tells only what is new tells it again.
    if (this.state.message === message) this.emit({ message: '' })
    this.emit({ busy: true, prompt: how.prompt, message })
    try {
      const made = await make(stillWanted, director)
      return made !== null && (await this.landed(stillWanted)) && this.show(made, { ...how, started })
    } catch (error) {
      return stillWanted() && this.fail(error)
    }
  }

  private drop(): void {
    this.session = null
    this.preview = null
    this.held = null
  }
}

const LONGEST_WORDS = 600 // characters
const SHOWN_WORDS = 80 // characters

/** Who made a pose, how long it took and how often it was made better. */
function makerOf({ model, revisions }: MadePose, ms: number): string {
  const parts = [model || 'Reasoning provider', `${(ms / 1000).toFixed(1)} s`]
  if (revisions > 0) parts.push(`${revisions} revision${revisions > 1 ? 's' : ''}`)
  return parts.join(' · ')
}
