import type { Avatar3D } from '../../renderer/avatar3d'
import { Unanswered } from '../../renderer/patience'
import { type ArmMeasure, ArmTracker, armMeasure, clipPlaces } from '../gestures/arm-measure'
import type { TalkMode } from '../talk-modes'
import { enabledMotions, MOTION_IDS, TALK_MOTIONS } from '../talk-motions'
import { type ClipFeatures, clipFeatures, joinStretches } from './clip-features'
import { type ArmMoment, type ClipSegment, clipSegments } from './clip-phrases'
import { motionGraph } from './motion-graph'

/** The talking clip that walks her about. */
export const TRAVELS = 'discuss-while-moving'

/** Milliseconds. */
const WAIT = Object.freeze({
  /** From one clip to the next. */
  next: 60,
  /** Until the next look for a gap between her words. */
  gap: 100,
  /** The longest wait for such a gap. */
  most: 2000,
})
/** She is in the middle of a word when she was heard this recently, seconds. */
const MID_WORD = 0.3

/** What the shelf asks of the talk layer. */
export interface ClipWishes {
  readonly mode: TalkMode
  /** The ids that the user ticked; none for the usual ones. */
  readonly chosen: readonly string[]
  /** When she was last heard, seconds. */
  readonly lastVoice: number
}

/** The page's clock and timers, ms. */
export interface TalkClock {
  now(): number
  later(act: () => void, ms: number): void
}

/**
 * Her talking clips, read and measured ahead of her words, one at a time and between two of them:
 * reading one holds the page for 10 to 40 ms.
 */
export class TalkClips {
  /** Loading was asked for once; from then on a change of her motions loads the new ones. */
  begun = false
  private fetched = false
  /** Only the newest run goes on. */
  private run = 0
  private readonly unreadable = new Set<string>()
  /** Those of them that only never came. */
  private readonly lost = new Set<string>()
  private readonly measured = new Map<string, { features: ClipFeatures; phrases: ClipSegment[] }>()
  private graph: { readonly key: string; readonly phrases: readonly ClipSegment[] } = { key: '', phrases: [] }
  private arms: { readonly measure: ArmMeasure | null; readonly tracker: ArmTracker | null } | null = null

  constructor(
    private readonly avatar: Pick<Avatar3D, 'bones' | 'options' | 'motion'>,
    private readonly wishes: ClipWishes,
    private readonly clock: TalkClock,
  ) {}

  /** The motions that she may use now, in catalogue order. */
  enabledIds(): string[] {
    const installed = MOTION_IDS.filter((id) => this.isInstalled(id))
    return installed.length > 0 ? enabledMotions(this.wishes.chosen, installed) : []
  }

  /** Whether she has any motion to talk with. */
  get clipsReady(): boolean {
    return MOTION_IDS.some((id) => this.isInstalled(id))
  }

  private isInstalled(id: string): boolean {
    if (id === TRAVELS && this.wishes.mode === 'subtle') return false
    return this.avatar.motion?.clips.has(id) === true
  }

  /** Other motions are enabled now. */
  changed(): void {
    this.fetched = false
  }

  /** Reads and measures every enabled clip in the background, and keeps them. */
  preload(): void {
    this.begun = true
    const { motion } = this.avatar
    if (!motion || this.fetched) return
    const ids = this.enabledIds()
    // Her library may still be on its way: a later call begins the run.
    if (!ids.length) return
    this.fetched = true
    motion.pin(ids)
    this.step(ids, ++this.run, 0)
  }

  /** Leaves a run that is under way. Clips already read stay. */
  stopLoading(): void {
    this.run++
    this.fetched = false
  }

  private step(ids: readonly string[], run: number, waited: number): void {
    const { clock } = this
    if (run !== this.run) return
    const id = ids.find((one) => !this.unreadable.has(one) && !this.isReady(one))
    if (!id) {
      this.forgetLosses()
      return
    }
    if (waited < WAIT.most && clock.now() / 1000 - this.wishes.lastVoice < MID_WORD) {
      clock.later(() => this.step(ids, run, waited + WAIT.gap), WAIT.gap)
      return
    }
    this.read(id).finally(() => clock.later(() => this.step(ids, run, 0), WAIT.next))
  }

  /** What never came is asked for again when she next finds nothing to talk with. */
  private forgetLosses(): void {
    this.fetched = this.lost.size === 0
    for (const id of this.lost) this.unreadable.delete(id)
    this.lost.clear()
  }

  /** Reads the first two of these that she has, so that her first clip need not be waited for. */
  prepareSome(ids: readonly string[]): void {
    for (const id of ids.filter((one) => this.isInstalled(one)).slice(0, 2)) this.read(id)
  }

  private async read(id: string): Promise<void> {
    try {
      await this.avatar.motion?.prepare(id)
      if (this.features(id)) return
    } catch (error) {
      // She talks with the others.
      if (error instanceof Unanswered) this.lost.add(id)
    }
    this.unreadable.add(id)
  }

  private isReady(id: string): boolean {
    return this.avatar.motion?.clips.get(id)?.ready != null && this.features(id) !== null
  }

  /** Her rig has arms that can be measured. */
  get measurable(): boolean {
    return this.bones().measure !== null
  }

  /** A clip is read and measured, so that her next words have one. */
  get anyMeasured(): boolean {
    return this.measured.size > 0
  }

  /** What a clip was measured to be; null until it has been read, or when it can't be measured. */
  features(id: string): ClipFeatures | null {
    return this.measure(id)?.features ?? null
  }

  /** A measured clip's phrases. */
  segments(id: string): readonly ClipSegment[] | null {
    return this.measure(id)?.phrases ?? null
  }

  private measure(id: string): { features: ClipFeatures; phrases: ClipSegment[] } | null {
    const known = this.measured.get(id)
    if (known) return known
    const clip = this.avatar.motion?.clips.get(id)?.ready
    const { measure } = this.bones()
    if (!clip || !measure || this.unreadable.has(id)) return null
    const features = withAuthored(id, clipFeatures(clipPlaces(measure, clip), clip.fps, measure.columns))
    const found = { features, phrases: clipSegments(id, features) }
    this.measured.set(id, found)
    return found
  }

  /** The phrases of everything read so far: choosing one never has to wait. */
  graphNow(): readonly ClipSegment[] {
    const ready = this.enabledIds().filter((id) => this.isReady(id))
    const key = ready.join()
    if (key !== this.graph.key) {
      this.graph = { key, phrases: motionGraph((id) => this.segments(id), ready) }
    }
    return this.graph.phrases
  }

  /** Where her arms are at `t` (seconds) and how they move. Ask in every frame; good until the next one. */
  motionNow(t: number): ArmMoment | null {
    return this.bones().tracker?.at(t) ?? null
  }

  private bones(): NonNullable<typeof this.arms> {
    if (this.arms) return this.arms
    const { avatar } = this
    // Her motions may be later than she is.
    if (!avatar.motion) return { measure: null, tracker: null }
    const measure = armMeasure(avatar, avatar.motion.torsoRig())
    const tracker = measure && avatar.options ? new ArmTracker(measure, avatar.options) : null
    this.arms = { measure, tracker }
    return this.arms
  }
}

/** Adds the stretches that the catalogue itself leaves out of a clip. */
function withAuthored(id: string, features: ClipFeatures): ClipFeatures {
  const authored = TALK_MOTIONS[id]?.blocked ?? []
  if (!authored.length) return features
  const { duration, blocked } = features
  const within = (t: number) => Math.min(duration, Math.max(0, t))
  const added = authored.map(([start, end]) => [within(start), within(end)] as const)
  return { ...features, blocked: joinStretches([...blocked, ...added]) }
}
