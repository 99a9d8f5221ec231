import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../src/options/record'

/** The parts of the page's script, as its document names them. */
const SCRIPT_PARTS = /(?<=rel="modulepreload" href=")[^"]+/g

/**
 * The files that the page is sure to fetch for a character, as a `Link` header of its document, its script first:
 * they would otherwise wait until that runs. Empty for a character that isn't there.
 */
export async function preloads(document: string, characters: string, slug: string): Promise<string> {
  const read = async (file: string): Promise<Record<string, unknown>> => {
    const content: unknown = JSON.parse(await readFile(join(characters, slug, file), 'utf8'))
    return isRecord(content) ? content : {}
  }
  try {
    const record = await read('info.json').catch(() => null)
    const { model = 'model.gltf', motions = 'runtime/motions/library.json' } =
      record ?? (await read('manifest.json'))
    const { buffers, images } = await read(String(model))
    // The first buffer is her body's: what she may never wear has others.
    const files = [model, motions, ...urisOf(list(buffers).slice(0, 1))]
    // One with extras comes in several sizes, and the page picks one.
    const pictures = urisOf(list(images).filter(({ extras }) => !extras))
    const data = [
      record ? `/info/${slug}.json` : `/character/${slug}/manifest.json`,
      '/default-appearance.json',
      ...files.map((file) => `/character/${slug}/${file}`),
    ]
    return [
      '</host/bridge.js>; rel=preload; as=script',
      ...['/page/puppy', ...(document.match(SCRIPT_PARTS) ?? [])].map(
        (file) => `<${file}>; rel=modulepreload`,
      ),
      ...data.map(link),
      ...pictures.map((file) => `${link(`/character/${slug}/${file}`)}; fetchpriority=low`),
    ].join(', ')
  } catch {
    return '' // The page tells what is wrong with her.
  }
}

const link = (address: string): string => `<${encodeURI(address)}>; rel=preload; as=fetch; crossorigin`

const list = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

/** Without what lies in the model itself. */
const urisOf = (parts: readonly Record<string, unknown>[]): string[] =>
  parts.flatMap(({ uri }) => (typeof uri === 'string' && !uri.startsWith('data:') ? uri : []))
