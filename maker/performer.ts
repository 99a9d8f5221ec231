import type { LookSelection } from '../src/options/look-selection'
import { AvatarPoseDirector } from '../src/poses/avatar-pose-director'
import { curlsOf } from '../src/poses/body/pose-edit'
import { POSE_LIBRARY, poseById } from '../src/poses/written/pose-library'
import { Avatar3D } from '../src/renderer/avatar3d'
import type { FrameState } from '../src/renderer/frame-state'
import { LAYERS } from '../src/renderer/layers'
import { GESTURE_IDS, type GestureId } from '../src/talk/gestures/meaning-gestures'
import type { Doing } from './doings'

/** She is let come to rest for so long, seconds, in steps of so many milliseconds. */
const SETTLING = 4
const STEP = 50
/** How long she speaks with a gesture, seconds. */
const SAYING = 4

/** A character on a clock of her own, who does whatever she can on demand. */
export class Performer {
  /** The page's clock, ms. */
  now = performance.now()
  private readonly director: AvatarPoseDirector

  constructor(readonly avatar: Avatar3D) {
    performance.now = () => this.now
    this.director = avatar.poseDirector = new AvatarPoseDirector(avatar)
  }

  /** All that she can do. */
  async doings(): Promise<Doing[]> {
    const { options, motion } = this.avatar
    const stances = [...options!.poses.values()].filter(({ group }) => group === 'body')
    const clips: Doing[] = []
    for (const id of motion!.clips.keys()) {
      const { frames, fps } = await motion!.prepare(id)
      clips.push({ kind: 'clip', id, seconds: (frames.length - 1) / fps })
    }
    const gestures = GESTURE_IDS.filter((id) => id !== 'none')
    return [
      ...stances.map(({ id }) => ({ kind: 'stance', id, seconds: 0 }) as const),
      ...POSE_LIBRARY.map(({ id }) => ({ kind: 'pose', id, seconds: 0 }) as const),
      ...clips,
      ...gestures.map((id) => ({ kind: 'gesture', id, seconds: SAYING }) as const),
    ]
  }

  wear(look: LookSelection): void {
    // Left to herself she would take other stances meanwhile, in which she doesn't gesture.
    this.avatar.options!.select({ lighting: 'classic', playTransitions: 'false', ...look })
  }

  /** Ends what she did before. A stance or a pose she has taken when this settles, all else begins then. */
  async begin({ kind, id }: Doing): Promise<void> {
    const { motion, options } = this.avatar
    motion!.stop({ now: this.now })
    this.director.clear(this.now)
    this.pass(SETTLING)
    options!.select({ ...options!.selection, body: kind === 'stance' ? id : '' }, this.now)
    this.pass(SETTLING)
    if (kind === 'clip') await motion!.play(id, { now: this.now, loop: false, blend: 0 })
    if (kind === 'gesture') this.say(id as GestureId)
    if (kind !== 'pose') return
    const { solve } = poseById(id)!
    const { angles } = this.director.solveSpec(solve)
    this.director.setAnatomical(angles, { now: this.now, spec: solve, fingers: curlsOf(solve) })
    this.pass(SETTLING)
  }

  /** Lets her move on in steps that her springs can follow. Whole frames, but for the drawing. */
  pass(seconds: number, state?: FrameState): void {
    const end = this.now + seconds * 1000
    const { renderer } = this.avatar
    const draw = renderer.render
    renderer.render = () => {}
    while (this.now < end) {
      this.now = Math.min(end, this.now + STEP)
      this.avatar.render(this.now, state)
    }
    renderer.render = draw
  }

  /** She speaks one clause, with the gesture at its middle. */
  private say(gesture: GestureId): void {
    const talk = this.avatar.talkLayer!
    const t0 = this.now / 1000
    const t1 = t0 + SAYING
    // Else a talking clip has her arms.
    talk.setStyle('procedural')
    talk.gestures([{ gesture, t0, t1, apex: (t0 + t1) / 2, text: '' }])
    talk.voice(t1)
  }
}

export async function openPerformer(model: string, width: number, height: number): Promise<Performer> {
  const avatar = new Avatar3D(LAYERS, { width, height })
  await avatar.load(model, { pose: 'relaxed', motionLibrary: '/runtime/motions/library.json' })
  return new Performer(avatar)
}
