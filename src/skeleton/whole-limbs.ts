import { Matrix4, Vector3 } from 'three'
import type { FrameSource, Frames } from './frames'
import { blendsJointed } from './jointed-blend'
import type { PoseSkeleton } from './pose-skeleton'

const place = new Vector3()
const later = new Vector3()
const toHolder = new Matrix4()

/**
 * A pose `t` of the way between two others, each forearm and shin, hand and foot put where the part above it ends, and
 * the twist bones of a limb along it. For a rig whose limbs lie side by side: a blend that moves them one by one pulls
 * them apart, and wrings a forearm.
 */
export function wholeLimbs(
  skeleton: PoseSkeleton | null,
  a: Frames,
  b: Frames,
  t: number,
  frames: Frames,
  source: FrameSource,
): Frames {
  if (!skeleton || !blendsJointed(skeleton)) return frames
  const whole = [...frames]
  const seenFrom = (holder: number, bone: number, pose: Frames, out: Vector3) =>
    out.setFromMatrixPosition(pose[bone].m).applyMatrix4(toHolder.copy(pose[holder].m).invert())
  const put = (bone: number, holder: number) => {
    seenFrom(holder, bone, a, place)
      .lerp(seenFrom(holder, bone, b, later), t)
      .applyMatrix4(whole[holder].m)
    whole[bone] = source.next().setMoved(frames[bone], place.sub(later.setFromMatrixPosition(frames[bone].m)))
  }
  for (const { parent, axis, primary, members } of skeleton.segments) {
    if (!axis && !parent?.axis) continue
    if (parent?.axis) put(primary, parent.members.find(({ share }) => share === 1)!.i)
    for (const { i } of members) if (i !== primary) put(i, primary)
  }
  return whole
}
