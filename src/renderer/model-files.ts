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
  // It knows best how to read a picture, and is given one that is here already.
  const read = textureLoader.load.bind(textureLoader) as Load
  const loadPicture: Load = async (address, done, progress, fail) => {
    let here = ''
    try {
      const file = await fetchFile(address)
      here = URL.createObjectURL(await file.blob())
      done(await new Promise((come, refuse) => read(here, come, progress, refuse)))
    } catch (error) {
      fail(error)
    }
    URL.revokeObjectURL(here)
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
