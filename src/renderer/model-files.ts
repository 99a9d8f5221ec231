import { ImageBitmapLoader, LoaderUtils, Texture } from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { lacking, request, Unanswered } from './patience'

type Load = (
  address: string,
  done: (loaded: unknown) => void,
  progress: undefined,
  fail: (error: unknown) => void,
) => void

/**
 * Has a model's loader fetch its files as all of hers are fetched: by itself it would wait for them for ever.
 * @param lost Hears why one can't be had.
 * @param came Is given each that isn't a picture.
 * @param spare Gives what stands for a picture that can't be had.
 */
export function fetchPatiently(
  { fileLoader, textureLoader, json, options: { path } }: GLTFParser,
  lost: (why: unknown) => void,
  came: (file: ArrayBuffer) => void,
  spare: (address: string) => Promise<ImageBitmap>,
): void {
  const { buffers = [] } = json as {
    buffers?: readonly { readonly uri?: string; readonly byteLength: number }[]
  }
  const load: Load = (address, done, _, fail) => {
    const named = buffers.find(({ uri }) => uri && LoaderUtils.resolveURL(uri, path) === address)
    fetchBuffer(address, named?.byteLength)
      .then((bytes) => {
        came(bytes)
        return bytes
      })
      .then(done, (error) => {
        lost(error)
        fail(error)
      })
  }
  const takesBitmaps = textureLoader instanceof ImageBitmapLoader
  const options = takesBitmaps ? { ...textureLoader.options, colorSpaceConversion: 'none' as const } : {}
  const loadPicture: Load = async (address, done, progress) => {
    const read = async (file: Response) => {
      const picture = await file.blob()
      return takesBitmaps ? createImageBitmap(picture, options) : readHere(picture, progress)
    }
    try {
      done(await fetchReadable(address, read))
    } catch {
      const picture = await spare(address)
      done(takesBitmaps ? picture : new Texture(picture))
    }
  }
  // Older browsers need an address. The library's loader is given one that is here already.
  const read = textureLoader.load.bind(textureLoader) as Load
  const readHere = async (picture: Blob, progress: undefined) => {
    const here = URL.createObjectURL(picture)
    try {
      return await new Promise((come, refuse) => read(here, come, progress, refuse))
    } finally {
      URL.revokeObjectURL(here)
    }
  }
  Object.assign(fileLoader, { load })
  Object.assign(textureLoader, { load: loadPicture })
}

/** A file of numbers. One with fewer bytes than its model says is fetched anew, and is then taken as it is. */
export async function fetchBuffer(address: string, length = 0): Promise<ArrayBuffer> {
  const bytes = await (await fetchFile(address)).arrayBuffer()
  return bytes.byteLength < length ? (await fetchFile(address, { cache: 'reload' })).arrayBuffer() : bytes
}

/** A file that can be read. One that makes no sense is fetched anew: the browser may have kept a torn copy, for good. */
export async function fetchReadable<Content>(
  address: string,
  read: (file: Response) => Promise<Content>,
): Promise<Content> {
  const file = await fetchFile(address)
  return read(file).catch(async (error) => {
    if (error instanceof Unanswered) throw error // by the decoder
    return read(await fetchFile(address, { cache: 'reload' }))
  })
}

/** A file of a model. Rejects when there is none. */
export async function fetchFile(address: string, init?: RequestInit): Promise<Response> {
  const file = await request(address, init)
  if (!file.ok) throw lacking(file, `No file at ${address} (${file.status})`)
  return file
}
