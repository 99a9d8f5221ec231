import type { PoseDeed } from './deeds'
import { type OwnPose, saidName } from './own-poses'
import type { LastPose } from './pose-choice'
import { worded } from './sentence'
import type { Stylist } from './stylist'

/** After this long a pose that needs no saving is no longer what the user has just asked for. */
const COUNTS_FOR = 600_000 // ms

/** Notes that she is about to take one of her own poses. */
export function noteOwnPose(
  { host, deeds }: Stylist,
  pose: OwnPose,
  chosen: LastPose | null = null,
): PoseDeed {
  const at = host.now()
  const name = saidName(pose)
  return deeds.note({
    kind: 'pose',
    chosen,
    at,
    shows: () =>
      host.now() - at <= COUNTS_FOR && !host.poses.preview && !host.poses.held && ownPose(host) === pose.id,
    undo: wayBack(host),
    kept: (lang) =>
      worded(
        lang,
        `${name} is one of my own poses, so it’s always there in my Poses tab.`,
        `${name}是我自己的姿势，一直都在“姿势”里，不用保存。`,
      ),
  })
}

/** Notes that she is about to take one of My Poses. */
export function noteMyPose({ host, deeds }: Stylist, id: string, chosen: LastPose | null = null): PoseDeed {
  const at = host.now()
  return deeds.note({
    kind: 'pose',
    chosen,
    at,
    shows: () => host.now() - at <= COUNTS_FOR && host.poses.held?.id === id,
    undo: wayBack(host),
    kept: inMyPoses,
  })
}

/** Notes that a pose is about to be made for her, which the user may keep. */
export function noteMadePose(
  { host, deeds }: Stylist,
  chosen: LastPose | null = null,
  about: Pick<PoseDeed, 'isForPhoto'> = {},
): PoseDeed {
  const { poses, looks } = host
  const { held: before } = poses
  const { session: tryOn } = looks
  const isPreview = () => poses.preview !== null || poses.state.busy
  const back = wayBack(host)
  return deeds.note({
    kind: 'pose',
    chosen,
    ...about,
    at: host.now(),
    shows: () => isPreview() || (poses.held !== null && poses.held !== before),
    undo() {
      const isBack = back()
      // The pose has ended the try-on, but she still has the look on.
      if (isBack && tryOn?.recipe && !looks.session) looks.resume(tryOn)
      return isBack
    },
    kept: (lang) => (isPreview() ? '' : inMyPoses(lang)),
  })
}

const inMyPoses: PoseDeed['kept'] = (lang) =>
  worded(lang, 'It’s in My Poses already.', '它已经在“我的姿势”里了。')

const ownPose = ({ getAvatar }: Stylist['host']): string => getAvatar()?.options?.selection.body ?? ''

/** The way back to the pose that she is in now, whoever made it. */
function wayBack(host: Stylist['host']): () => boolean {
  const own = ownPose(host)
  const place = host.poses.place()
  return () => {
    const isOwn = ownPose(host) === own
    if (!isOwn && !host.wearPreset(own)) return false
    return isOwn || place.snapshot?.held ? host.poses.back(place) : true
  }
}
