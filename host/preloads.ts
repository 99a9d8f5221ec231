import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../src/options/record'

/**
 * What the page waits for first, as a `Link` header of its document: its script, and a character's model, which
 * would otherwise wait until that runs. No pictures: they would take the line from the script, and there is time
 * for them while it starts. Empty for a character that isn't there.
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
    const { buffers } = await read(String(model))
    // The first buffer is her body's: what she may never wear has others.
    const [body] = Array.isArray(buffers) ? buffers.filter(isRecord) : []
    const files = [model, motions, ...(body?.uri ? [body.uri] : [])]
    const data = [
      record ? `/info/${slug}.json` : `/character/${slug}/manifest.json`,
      '/default-appearance.json',
      ...files.map((file) => `/character/${slug}/${file}`),
    ]
    return [
      '</host/bridge.js>; rel=preload; as=script',
      '</page/puppy>; rel=modulepreload',
      ...data.map((address) => `<${encodeURI(address)}>; rel=preload; as=fetch; crossorigin`),
    ].join(', ')
  } catch {
    return '' // The page tells what is wrong with her.
  }
}
