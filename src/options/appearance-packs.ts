import { request, requestList } from '../renderer/patience'
import { isRecord } from '../skeleton/record'

/** One thing of a pack that a look may choose. */
export interface AppearanceItem {
  /** The pack's id, a slash and its own. */
  readonly id: string
  /** Its id when it has none of its own. */
  readonly label: string
  readonly kind: string
  /** The pack it came with; a character's built-in items have none. */
  readonly pack?: AppearancePack
  /** Textures: the look names it under "texture:" and this. */
  readonly slot?: string
  /** Textures: the material whose colour map it replaces. */
  readonly material?: string
  /** Textures: the only nodes it paints, when any are named. Hair and clothes: the nodes it shows. */
  readonly nodes?: readonly string[]
  readonly hideNodes?: readonly string[]
  /** A picture, or the shape of a sculpted expression. */
  readonly file?: string
  /** The picture at the best quality. */
  readonly originalFile?: string
  /** Textures: several materials, each with a picture of its own. */
  readonly bindings?: readonly { readonly material: string; readonly file: string }[]
  /** Textures: a plain colour instead of a picture, "#rrggbb". */
  readonly solid?: string
  readonly shirt?: string
  /** Expressions: what speech or a blink weakens. */
  readonly region?: 'mouth' | 'eyes'
  readonly weights?: Readonly<Record<string, number>>
}

export interface StudioEnvironment {
  readonly file: string
  readonly width: number
  readonly height: number
  /** About the vertical, radians. */
  readonly rotation?: number
  /** The same ready-made for surfaces of every roughness. Without it, that is drawn on the page. */
  readonly mirrored?: string
}

export interface AppearancePack {
  readonly id: string
  /** Its id when it has none of its own. */
  readonly label: string
  readonly items: readonly AppearanceItem[]
  /** Told by a host where packs can be removed: she came with this one, and it stays. */
  readonly isHers?: boolean
  /** All it may serve, with the exact length of each file in bytes. */
  readonly files: Readonly<Record<string, { readonly bytes: number }>>
  /** Other sizes of a picture, by the name of its base file. */
  readonly variants?: Readonly<Record<string, readonly { readonly size: number; readonly file: string }[]>>
  readonly environment?: StudioEnvironment
  readonly portrait?: { readonly skinAO?: string; readonly skinScatter?: string }
  readonly facialRig?: readonly { readonly channel: string; readonly file: string }[]
  /** The address of its folder. */
  readonly base: string
}

export const MOST_PACKS = 16
const MOST_ITEMS = 256
export const LARGEST_FILE = 64 * 1024 * 1024 // bytes
const DIRECTORY = /^[a-z0-9][a-z0-9.-]{0,99}$/
const ITEM = /^[a-z0-9][a-z0-9-]{0,47}$/
const FILE = /^[a-z0-9][a-z0-9._-]{0,79}$/

/**
 * The packs beside an index file, or null when the character has none.
 * Throws, in words for the log, when any part of the index is wrong.
 */
async function fetchPacks(address: string): Promise<AppearancePack[] | null> {
  const list = await requestList(address, 'Appearance library could not be read.')
  return list === null ? null : readPacks(list, new URL(address, document.baseURI))
}

/** @param address Of the index itself. */
export function readPacks(value: unknown, address: URL): AppearancePack[] {
  const { version, packs, baseURL = './' } = record(value)
  if (version !== 1 || !Array.isArray(packs) || packs.length > MOST_PACKS || typeof baseURL !== 'string') {
    throw new Error('Invalid appearance library.')
  }
  const base = new URL(baseURL, address)
  if (base.origin !== address.origin) {
    throw new Error('Appearance assets must come from the installed library.')
  }
  return packs.map((pack) => readPack(pack, base))
}

function readPack(value: unknown, base: URL): AppearancePack {
  const pack = record(value)
  const { id, directory, items, files } = pack
  const placed = typeof directory === 'string' && DIRECTORY.test(directory)
  if (!placed || typeof id !== 'string' || !isRecord(files) || !Array.isArray(items)) {
    throw new Error('Invalid appearance pack.')
  }
  if (items.length > MOST_ITEMS) throw new Error('Invalid appearance pack.')
  const read = {
    ...pack,
    label: labelOf(pack, id),
    base: new URL(`${directory}/`, base).href,
  } as unknown as AppearancePack
  return Object.assign(read, { items: items.map((item) => readItem(item, read)) })
}

function readItem(value: unknown, pack: AppearancePack): AppearanceItem {
  const item = record(value)
  const { id, nodes = [], hideNodes = [], slot, weights = {} } = item
  const valid =
    typeof id === 'string' &&
    ITEM.test(id) &&
    isNames(nodes) &&
    isNames(hideNodes) &&
    (slot === undefined || typeof slot === 'string') &&
    Object.values(record(weights)).every((weight) => Number.isFinite(weight))
  if (!valid) throw new Error('Invalid appearance choice.')
  return { ...item, id: `${pack.id}/${id}`, label: labelOf(item, id), pack } as unknown as AppearanceItem
}

/** Indexes asked for before their turn, by address, and files by their pack. */
const indexes = new Map<string, Promise<AppearancePack[] | null>>()
const files = new WeakMap<AppearancePack, Map<string, Promise<ArrayBuffer>>>()

/** Has the packs of an index come while her model does, with the colours of this look. Whoever takes them hears what failed. */
export function askForPacks(address: string, look: Readonly<Record<string, unknown>>): void {
  const coming = openPacks(address, look)
  coming.catch(() => {})
  indexes.set(address, coming)
}

/** The packs beside an index file, with what she is sure to need of them on its way; else as `fetchPacks`. */
export async function openPacks(
  address: string,
  look: Readonly<Record<string, unknown>> = {},
): Promise<AppearancePack[] | null> {
  const asked = take(indexes, address)
  if (asked) return asked
  const packs = await fetchPacks(address)
  for (const pack of packs ?? []) {
    const coming = new Map<string, Promise<ArrayBuffer>>()
    files.set(pack, coming)
    for (const file of new Set(firstFiles(pack, look))) {
      const bytes = download(pack, file)
      bytes.catch(() => {})
      coming.set(file, bytes)
    }
  }
  return packs
}

function firstFiles(pack: AppearancePack, look: Readonly<Record<string, unknown>>): string[] {
  const colours = pack.items.filter((item) => item.kind === 'texture' && look[textureKey(item)] === item.id)
  return [
    pack.environment?.mirrored ?? pack.environment?.file,
    // Which size of a colour she takes is known only later.
    ...colours
      .flatMap(({ file, bindings = [] }) => [file, ...bindings.map((part) => part.file)])
      .filter((file) => !Object.hasOwn(pack.variants ?? {}, file ?? '')),
  ].filter((file) => hasFile(pack, file))
}

/** A file of a pack as it is now, and never a part of it: a torn download is refused. */
export async function readFile(pack: AppearancePack, file: unknown): Promise<ArrayBuffer> {
  return take(files.get(pack), String(file)) ?? download(pack, file)
}

/** Whoever asks a second time wants it as it is by then. */
function take<T>(coming: Map<string, T> | undefined, name: string): T | undefined {
  const found = coming?.get(name)
  coming?.delete(name)
  return found
}

async function download(pack: AppearancePack, file: unknown): Promise<ArrayBuffer> {
  const length = lengthOf(pack, file)
  if (length === null) throw new Error('Invalid appearance resource.')
  // The browser asks whether its own copy is still the right one. A torn copy would be it for ever.
  for (const cache of ['no-cache', 'reload'] as const) {
    const response = await request(new URL(String(file), pack.base), { cache })
    if (!response.ok) throw new Error('Appearance resource could not be loaded.')
    const bytes = await response.arrayBuffer()
    if (bytes.byteLength === length) return bytes
  }
  throw new Error('Appearance resource is incomplete.')
}

/** Whether a pack may have a file of this name: a plain one, which leads out of no folder. */
export const isFileName = (name: string): boolean => FILE.test(name)

/** Whether a pack lists a file of this name. */
export function hasFile({ files }: AppearancePack, file: unknown): file is string {
  return typeof file === 'string' && Object.hasOwn(files, file)
}

function lengthOf(pack: AppearancePack, file: unknown): number | null {
  if (!hasFile(pack, file) || !isFileName(file)) return null
  const { bytes } = record(pack.files[file])
  return typeof bytes === 'number' && bytes <= LARGEST_FILE ? bytes : null
}

/** The smallest size of a picture that covers the limit (pixels), else its largest. */
export function variantFile(pack: AppearancePack, file: string, limit: number): string {
  const listed: unknown = pack.variants && Object.hasOwn(pack.variants, file) ? pack.variants[file] : []
  const sizes = (Array.isArray(listed) ? listed : [])
    .map(record)
    .filter((variant) => Number.isInteger(variant.size) && Number(variant.size) > 0)
    .filter((variant) => hasFile(pack, variant.file))
    .sort((a, b) => Number(a.size) - Number(b.size))
  const chosen = sizes.find(({ size }) => Number(size) >= limit) ?? sizes.at(-1)
  return chosen ? String(chosen.file) : file
}

/** The key under which a look names a texture. */
export const textureKey = ({ slot = 'color' }: Pick<AppearanceItem, 'slot'>): `texture:${string}` =>
  `texture:${slot}`

const labelOf = ({ label }: Record<string, unknown>, id: unknown): string =>
  typeof label === 'string' && label ? label : String(id)

const isNames = (value: unknown): boolean =>
  Array.isArray(value) && value.every((name) => typeof name === 'string')

function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}
