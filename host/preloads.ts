import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { GLTF } from '@gltf-transform/core'
import type { PageAddress } from '../src/page/address'

/** The parts of the page's script, as its document names them. */
const SCRIPT_PARTS = /(?<=rel="modulepreload" href=")[^"]+/g

/**
 * The files that the page is sure to fetch for a character, as a `Link` header of its document, its script first:
 * they would otherwise wait until that runs. Empty for a character that isn't there.
 */
export async function preloads(document: string, characters: string, { slug }: PageAddress): Promise<string> {
  const read = async (file: string) => JSON.parse(await readFile(join(characters, slug, file), 'utf8'))
  try {
    const record = await read('info.json').catch(() => null)
    const { model = 'model.gltf' } = record ?? (await read('manifest.json'))
    const content: GLTF.IGLTF = await read(model)
    // The first buffer is her body's: what she may never wear has others. Her motions are small, and come so late that a
    // slow browser would complain that nobody uses them.
    const files = [model, ...urisOf((content.buffers ?? []).slice(0, 1))]
    const data = [
      `/info/${slug}.json`, // Asked for first, also where there is none.
      ...(record ? [] : [`/character/${slug}/manifest.json`]),
      '/default-appearance.json',
      ...files.map((file) => `/character/${slug}/${file}`),
    ]
    // Those in several sizes can wait for her body: the page asks for them then.
    const pictures = (content.images ?? []).flatMap(({ uri, extras }) =>
      extras?.pellitonVariants ? [] : { uri: (extras?.avatarPlain as string | undefined) ?? uri },
    )
    return [
      '</host/bridge.js>; rel=preload; as=script',
      ...['/page/puppy', ...(document.match(SCRIPT_PARTS) ?? [])].map(
        (file) => `<${file}>; rel=modulepreload`,
      ),
      ...data.map(link),
      ...urisOf(pictures).map((file) => `${link(`/character/${slug}/${file}`)}; fetchpriority=low`),
    ].join(', ')
  } catch {
    return '' // The page tells what is wrong with her.
  }
}

const link = (address: string): string => `<${encodeURI(address)}>; rel=preload; as=fetch; crossorigin`

/** Without what lies in the model itself. */
const urisOf = (parts: readonly { uri?: string }[]): string[] =>
  parts.flatMap(({ uri }) => (uri && !uri.startsWith('data:') ? uri : []))
