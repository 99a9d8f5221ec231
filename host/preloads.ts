import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../src/options/record'

/**
 * The files that the page is sure to fetch for a character, as a `Link` header of its document: they are
 * most of what comes over the network, and would otherwise wait until the page's script runs.
 * Empty for a character that isn't there.
 */
export async function preloads(characters: string, slug: string): Promise<string> {
  const read = async (file: string): Promise<Record<string, unknown>> => {
    const content: unknown = JSON.parse(await readFile(join(characters, slug, file), 'utf8'))
    return isRecord(content) ? content : {}
  }
  try {
    const record = await read('info.json').catch(() => null)
    const { model = 'model.gltf', motions = 'runtime/motions/library.json' } =
      record ?? (await read('manifest.json'))
    const { buffers, images } = await read(String(model))
    // The first buffer is her body's: what she may never wear has others. An image with extras comes in
    // several sizes, and the page picks one.
    const parts = [list(buffers)[0], ...list(images).filter(({ extras }) => !extras)]
    const files = [model, ...parts.flatMap(({ uri }) => (isFile(uri) ? uri : [])), motions]
    const addresses = [
      record ? `/info/${slug}.json` : `/character/${slug}/manifest.json`,
      '/default-appearance.json',
      ...files.map((file) => `/character/${slug}/${file}`),
    ]
    // First of all the page's script: behind her model it would have to share the line with it.
    return ['</page/puppy>; rel=modulepreload']
      .concat(addresses.map((address) => `<${encodeURI(address)}>; rel=preload; as=fetch; crossorigin`))
      .join(', ')
  } catch {
    return '' // The page tells what is wrong with her.
  }
}

/** Not what lies in the model itself. */
const isFile = (uri: unknown): uri is string => typeof uri === 'string' && !uri.startsWith('data:')

const list = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []
