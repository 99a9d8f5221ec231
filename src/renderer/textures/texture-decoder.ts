import type { CompressedTexture, WebGLRenderer } from 'three'
import type { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { part, Unanswered, unlessSilent, withinAwake } from '../patience'

/** A worker that can't start never answers. */
const PATIENCE = 12_000 // ms awake
/** Each worker holds the whole decoder in memory. */
const WORKERS = 2

interface Decoder {
  readonly loader: Promise<KTX2Loader>
  /** Decodes that still wait for it. */
  running: number
  retired: boolean
}

const ktx2 = part(() => import('./ktx2'))

/** One per renderer: each has workers of its own. Made for the first compressed texture. */
const decoders = new WeakMap<WebGLRenderer, Decoder>()

/** Textures of all renderers wait here for a worker, so that the wait doesn't count as their own time. */
const turns = { free: WORKERS, waiting: [] as (() => void)[] }

let isBroken = false
/** False since a decoder was missing or silent, until one works: whoever has a plain picture needn't wait for the next. */
export const decodesKTX2 = (): boolean => !isBroken

export const isKTX2 = (name: string): boolean => /\.ktx2$/i.test(name)

/**
 * Decodes a KTX2 file into a texture that this renderer's graphics card reads as it is, still
 * compressed and with the levels the file carries. The caller owns the texture.
 */
export async function transcodeKTX2(
  renderer: WebGLRenderer,
  file: ArrayBuffer,
  { timeout = PATIENCE }: { timeout?: number } = {},
): Promise<CompressedTexture> {
  const waits = turns.free === 0
  if (waits) await new Promise<void>((resolve) => turns.waiting.push(resolve))
  else turns.free--
  try {
    // Those before it have just waited for nothing.
    if (waits && isBroken) throw new Unanswered('The texture decoder is broken')
    return await decode(renderer, file, timeout)
  } finally {
    const next = turns.waiting.shift()
    if (next) next()
    else turns.free++
  }
}

/**
 * Fetches the decoder now, for somebody whose textures are sure to need it. Settles when it is known whether there is one,
 * and never rejects.
 */
export async function prepareKTX2(renderer: WebGLRenderer): Promise<void> {
  const decoder = decoders.get(renderer) ?? startDecoder(renderer)
  try {
    await decoder.loader
  } catch {
    isBroken = true
    // The next texture gets another.
    retire(renderer, decoder)
  }
}

async function decode(
  renderer: WebGLRenderer,
  file: ArrayBuffer,
  timeout: number,
): Promise<CompressedTexture> {
  const decoder = decoders.get(renderer) ?? startDecoder(renderer)
  decoder.running++
  const decoded = decoder.loader.then((loader) => parse(loader, file))
  try {
    await decoder.loader
    const texture = await withinAwake(timeout, decoded, 'Texture decode timed out')
    isBroken = false
    return texture
  } catch (error) {
    isBroken ||= error instanceof Unanswered
    // One that came too late is nobody's.
    decoded.then(
      (late) => late.dispose(),
      () => {},
    )
    // A worker may be broken: the next texture gets a new decoder.
    retire(renderer, decoder)
    throw error
  } finally {
    decoder.running--
    closeWhenIdle(decoder)
  }
}

/** Frees the renderer's decoder once its last texture is done. The next texture makes a new one. */
export function disposeKTX2(renderer: WebGLRenderer): void {
  const decoder = decoders.get(renderer)
  if (!decoder) return
  retire(renderer, decoder)
  closeWhenIdle(decoder)
}

function startDecoder(renderer: WebGLRenderer): Decoder {
  const loader = ktx2().then(({ createKtx2Loader }) => {
    const make = () => unlessSilent(createKtx2Loader(renderer, WORKERS))
    return make().catch(make)
  })
  const decoder: Decoder = { loader, running: 0, retired: false }
  decoders.set(renderer, decoder)
  return decoder
}

function parse(loader: KTX2Loader, file: ArrayBuffer): Promise<CompressedTexture> {
  return new Promise((resolve, reject) => {
    loader.parse(file, resolve, reject)
  })
}

function retire(renderer: WebGLRenderer, decoder: Decoder): void {
  decoder.retired = true
  if (decoders.get(renderer) === decoder) decoders.delete(renderer)
}

function closeWhenIdle({ loader, running, retired }: Decoder): void {
  if (!retired || running > 0) return
  loader.then(
    (made) => made.dispose(),
    () => {},
  )
}
