import { part, request, requestList } from '../renderer/patience'
import type { Avatar3DMotion } from './avatar3d-motion'
import type { ClipPack, PreparedClip } from './clip'
import { type ClipEntry, localAddress, readMotions } from './motion-library'
import { checkPack, prepareClip } from './prepare-clip'

/** Files are asked for again each time, so that a character's update arrives; the host answers from disk. */
const FRESH: RequestInit = { cache: 'no-cache' }

const codec = part(() => import('./motion-codec'))

/** Fills the player's catalogue from a library file on the page's own host. */
export async function loadLibrary(player: Avatar3DMotion, address: string): Promise<void> {
  const url = localAddress(address, new URL(location.href))
  if (!url) throw new Error('Motion library must be local')
  const unavailable = 'Motion library unavailable'
  const list = await requestList(url, unavailable)
  if (list === null) throw new Error(unavailable)
  const { clips, idleFace } = readMotions(list, url)
  player.idleFace = idleFace
  for (const clip of clips) player.clips.set(clip.id, clip)
}

/** A clip ready to play. Everybody who asks for it while it loads shares one preparation. */
export async function prepare(player: Avatar3DMotion, id: string): Promise<PreparedClip> {
  const entry = player.clips.get(id)
  if (!entry) throw new Error('This motion is not installed')
  entry.used = ++player.cacheClock
  if (entry.ready) return entry.ready
  entry.loading ??= readClip(player, entry).finally(() => {
    entry.loading = null
  })
  return entry.loading
}

async function readClip(player: Avatar3DMotion, entry: ClipEntry): Promise<PreparedClip> {
  const { avatar, bones } = player.options
  const pack = await fetchPack(entry)
  checkPack(pack, entry.id, bones.length)
  avatar.hipCorrective?.register(pack.hipCorrective)
  const clip = fitToHer(
    player,
    pack,
    prepareClip(pack, bones, entry.portraitGesture === true, avatar.fileSpace),
  )
  player.layers.hands?.measure(clip)
  entry.ready = clip
  evict(player, entry)
  return clip
}

async function fetchPack(entry: ClipEntry): Promise<unknown> {
  const response = await request(entry.url, FRESH)
  if (!response.ok) throw new Error('Could not load motion')
  if (/\.cmo$/i.test(new URL(entry.url).pathname)) {
    const { decodeMotionClip } = await codec()
    return decodeMotionClip(await response.arrayBuffer())
  }
  return response.json().catch(() => null)
}

/** Adds what the layers beside the player know of such a clip. */
function fitToHer(player: Avatar3DMotion, pack: ClipPack, clip: PreparedClip): PreparedClip {
  const { options, layers } = player
  const fitted = { ...clip, palm: layers.hands?.palmTurn(pack.retargeting) ?? null }
  if (!layers.posture?.uprightClip(clip.id, pack.retargeting)) return fitted
  return { ...fitted, upright: layers.posture.uprightOf(player.postureRig(), options.idle, fitted) }
}

/** Drops the clips that were asked for longest ago. Those pinned or playing stay. */
function evict(player: Avatar3DMotion, prepared: ClipEntry): void {
  const kept = [...player.clips.values()]
    .filter((entry) => entry.ready && !player.pinned.has(entry.id))
    .sort((a, b) => a.used - b.used)
  const droppable = kept.filter((entry) => entry !== prepared && entry.ready !== player.active?.clip)
  for (const entry of droppable.slice(0, Math.max(0, kept.length - player.cacheLimit))) entry.ready = null
}
