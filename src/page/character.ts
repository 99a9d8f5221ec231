import { request, Unanswered } from '../renderer/patience'
import { isRecord } from '../skeleton/record'
import { messageOf } from './bridge'

/** What the page needs to load a character. Paths lie inside her folder. */
export interface CharacterInfo {
  readonly model: string
  /** The model can be loaded in parts, as they are needed. */
  readonly resources: boolean
  /** "rest" keeps the authored rest pose. */
  readonly pose: string
  /** Turn about the up axis, degrees. */
  readonly yaw: number
  readonly motions: string
  /** Empty for none. */
  readonly appearance: string
}

const MODEL = 'model.gltf'
const MOTIONS = 'runtime/motions/library.json'

export const characterFolder = (slug: string): string => `/character/${slug}/`

/**
 * Reads a downloaded character's information record or, for one that has none, her folder's manifest.
 * Fails with a message for the user.
 */
export async function characterInfo(slug: string, ask: typeof fetch = request): Promise<CharacterInfo> {
  const info = `/info/${slug}.json`
  const record = await ask(info).catch(unreachable)
  // An app may answer that there is none, or that it has no such file.
  if (record.ok && record.status !== 204) return fromRecord(await contentOf(record, info, ask))
  const address = `${characterFolder(slug)}manifest.json`
  const manifest = await ask(address).catch(unreachable)
  if (!manifest.ok) throw new Error(`The character isn't available (${manifest.status})`)
  return fromManifest(await contentOf(manifest, address, ask))
}

/** What a file says. One that makes no sense is asked for anew: the browser may have kept a torn copy. */
const contentOf = (file: Response, address: string, ask: typeof fetch): Promise<unknown> =>
  file
    .json()
    .catch(async () => (await ask(address, { cache: 'reload' })).json())
    .catch(damaged)

/** The browser's own words for it, such as "Load failed", tell a user nothing. */
function unreachable(reason: unknown): never {
  throw new Error(`The character isn't available (${messageOf(reason)})`)
}

/** Fails with a line for the user first, and then the reason as a programmer needs it. */
export function damaged(reason: unknown): never {
  if (reason instanceof Unanswered) unreachable(reason)
  throw new Error(`This character's file is damaged. ${messageOf(reason)}`)
}

function fromRecord(fields: unknown): CharacterInfo {
  if (!isRecord(fields)) damaged('Its record tells nothing of her.')
  return {
    model: safePath(fields.model, MODEL),
    resources: Boolean(fields.residentAvailable),
    pose: typeof fields.pose === 'string' ? fields.pose : 'relaxed',
    yaw: number(fields.yaw),
    motions: safePath(fields.motions, MOTIONS),
    appearance: safePath(fields.appearance, ''),
  }
}

function fromManifest(manifest: unknown): CharacterInfo {
  const fields = isRecord(manifest) ? manifest : {}
  if (fields.renderer !== '3d') throw new Error('The character is not a 3D avatar')
  return {
    model: safePath(fields.model, MODEL),
    resources: false,
    pose: typeof fields.pose === 'string' && fields.pose ? fields.pose : 'relaxed',
    yaw: number(fields.yaw),
    motions: MOTIONS,
    appearance: '',
  }
}

/** A path that stays inside the character's folder, or the fallback. */
function safePath(path: unknown, fallback: string): string {
  if (typeof path !== 'string' || path.length > 200) return fallback
  const inside = path.split('/').every((part) => /^[-\w.]+$/.test(part) && part !== '.' && part !== '..')
  return inside ? path : fallback
}

function number(value: unknown): number {
  const read = Number(value)
  return Number.isFinite(read) ? read : 0
}
