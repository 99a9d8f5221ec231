import { Matrix4, Vector3 } from 'three'
import type { FrameSource, Frames } from './frames'
import { blendsJointed } from './jointed-blend'
import type { PoseSkeleton } from './pose-skeleton'

const place = new Vector3()
const before = new Vector3()
const after = new Vector3()
const toSegment = new Matrix4()

/**
 * A pose `t` of the way between two others, each forearm and shin, hand and foot put where the part above it ends.
 * For a rig whose limbs lie side by side: a blend that moves them one by one pulls them apart.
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
  for (const { parent, primary, members } of skeleton.segments) {
    if (!parent?.axis) continue
    const above = parent.members.find(({ share }) => share === 1)!.i
    const jointIn = (pose: Frames, out: Vector3) =>
      out.setFromMatrixPosition(pose[primary].m).applyMatrix4(toSegment.copy(pose[above].m).invert())
    jointIn(a, before).lerp(jointIn(b, after), t).applyMatrix4(whole[above].m)
    before.sub(place.setFromMatrixPosition(frames[primary].m))
    for (const { i } of members) whole[i] = source.next().setMoved(frames[i], before)
  }
  return whole
}
