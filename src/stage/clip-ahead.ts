import { type Outline, outlineOf, type PoseSpan } from '../options/screen-points'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ChannelTarget } from '../renderer/face/face-channels'
import { type Aim, headAhead } from '../renderer/face/pose-head'
import { asideIn } from '../renderer/view/framing'
import type { Coming } from '../renderer/view/viewport-follow'

const LOOKS = Object.freeze({
  /** A second: a puppy shakes himself four times in one. */
  rate: 15,
  /** So many ahead. */
  most: 18,
  /** In one frame: those of a whole clip would hold up its first one. */
  each: 4,
})

/** What she will fill while a clip plays on: a view that only goes after her always comes late. */
export class ClipAhead {
  private toldFor: readonly unknown[] = []
  private outline: Outline | null = null
  /** Evenly in clip time, from the look `first` on. */
  private rects: (PoseSpan | null)[] = []
  private first = 0
  /** Her head's, in the last of them. */
  private aim: Aim = { yaw: 0, pitch: 0 }

  /** As far as it is known yet. Empty where the clip moves only a part of her. */
  of(avatar: Avatar3D, now: number): readonly Coming[] {
    const { motion, width, height, orbit } = avatar
    const action = motion?.active
    if (!motion || !action || action.talk || action.arm || action.gesture) return []
    // It may still wait until she is where it begins: she is seen on her way there, too.
    const waits = Math.max(0, action.clockAt - now) / 1000
    const next = (motion.elapsed(now) - waits) * LOOKS.rate
    const first = Math.floor(next) + 1
    const toldFor = [action, width, height, orbit]
    if (!this.outline || action !== this.toldFor[0])
      this.outline = outlineOf(avatar, broughtOut(avatar, action.id))
    const { outline } = this
    if (!toldFor.every((value, index) => value === this.toldFor[index])) {
      this.toldFor = toldFor
      this.aim = { yaw: avatar.smooth.gazeYaw, pitch: avatar.smooth.gazePitch }
      this.rects = []
      this.first = first
    }
    this.rects.splice(0, first - this.first)
    this.first = first
    for (let k = 0; k < LOOKS.each && this.rects.length < LOOKS.most; k++) {
      const pose = motion.poseAt((first + this.rects.length) / LOOKS.rate)
      const { aim, frames } = headAhead(avatar, pose, this.aim, 1000 / LOOKS.rate)
      this.aim = aim
      this.rects.push(outline.spanIn(frames))
    }
    // While she steps there, she stands over one foot.
    const onTheWay = action.way && next < 0 ? motion.poseAt(next / LOOKS.rate) : null
    const aside = onTheWay ? asideIn(avatar, avatar.options!.drawn) - asideIn(avatar, onTheWay) : 0
    return this.rects.flatMap((told, i) => {
      if (!told) return []
      const shift = first + i < 0 ? aside : 0
      return {
        ...told,
        left: told.left + shift,
        right: told.right + shift,
        seconds: (first + i - next) / LOOKS.rate,
      }
    })
  }
}

/** The shapes of a clip's face that bring out a hat or a toy: those move nothing else, and a face is of many meshes. */
function broughtOut({ motion, channels }: Avatar3D, id: string): ChannelTarget[] {
  const worn = Object.keys(motion!.clips.get(id)?.expression?.channels ?? {}).map(
    (name) => channels.get(name) ?? [],
  )
  return worn.filter((targets) => targets.length === 1).flat()
}
