import { ImageBitmapLoader } from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { lacking, request } from './patience'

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
 */
export function fetchPatiently(
  { fileLoader, textureLoader }: GLTFParser,
  lost: (why: unknown) => void,
  came: (file: ArrayBuffer) => void,
): void {
  const load: Load = (address, done, _, fail) => {
    fetchFile(address)
      .then(async (file) => {
        const bytes = await file.arrayBuffer()
        came(bytes)
        return bytes
      })
      .then(done, (error) => {
        lost(error)
        fail(error)
      })
  }
  const loadPicture: Load = async (address, done, progress, fail) => {
    try {
      const picture = await (await fetchFile(address)).blob()
      if (textureLoader instanceof ImageBitmapLoader)
        done(await createImageBitmap(picture, { ...textureLoader.options, colorSpaceConversion: 'none' }))
      else done(await readHere(picture, progress))
    } catch (error) {
      fail(error)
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

/** A file of a model. Rejects when there is none. */
export async function fetchFile(address: string): Promise<Response> {
  const file = await request(address)
  if (!file.ok) throw lacking(file, `No file at ${address} (${file.status})`)
  return file
}
