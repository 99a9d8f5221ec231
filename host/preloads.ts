import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { GLTF } from '@gltf-transform/core'
import type { PageAddress } from '../src/page/address'
import { type TextureVariant, textureLevel, variantFor } from '../src/renderer/textures/texture-level'

/** The parts of the page's script, as its document names them. */
const SCRIPT_PARTS = /(?<=rel="modulepreload" href=")[^"]+/g

/**
 * The files that the page is sure to fetch for a character, as a `Link` header of its document, its script first:
 * they would otherwise wait until that runs. Empty for a character that isn't there.
 */
export async function preloads(
  document: string,
  characters: string,
  { slug, quality }: PageAddress,
): Promise<string> {
  const read = async (file: string) => JSON.parse(await readFile(join(characters, slug, file), 'utf8'))
  try {
    const record = await read('info.json').catch(() => null)
    const { model = 'model.gltf', motions = 'runtime/motions/library.json' } =
      record ?? (await read('manifest.json'))
    const content: GLTF.IGLTF = await read(model)
    // The first buffer is her body's: what she may never wear has others.
    const files = [model, motions, ...urisOf((content.buffers ?? []).slice(0, 1))]
    const data = [
      record ? `/info/${slug}.json` : `/character/${slug}/manifest.json`,
      '/default-appearance.json',
      ...files.map((file) => `/character/${slug}/${file}`),
    ]
    const pictures = urisOf(firstPictures(content, textureLevel(quality, FIRST_HEIGHT)))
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

/** Pixels that she is taken to be high while she loads. */
const FIRST_HEIGHT = 800

/** The pictures of all that comes with the model itself, those that lie there in several sizes at the level's. */
function firstPictures(
  { meshes = [], materials = [], textures = [], images = [] }: GLTF.IGLTF,
  level: number,
): { uri?: string }[] {
  const first = meshes.filter(({ extras }) => !extras?.pellitonDeferred)
  const worn = new Set(first.flatMap(({ primitives }) => primitives.map(({ material = -1 }) => material)))
  // A material names its textures in many places, all of them alike.
  const drawn = JSON.stringify(materials.filter((_, at) => worn.has(at))).matchAll(/(?<="index":)\d+/g)
  const shown = new Set([...drawn].map(([index]) => pictureOf(textures[Number(index)])))
  return images.flatMap((image, at) => {
    const variants = image.extras?.pellitonVariants as TextureVariant[] | undefined
    if (!variants) return image
    return shown.has(at) ? variantFor(variants, level) : []
  })
}

const pictureOf = ({ source, extensions }: GLTF.ITexture): unknown =>
  (extensions?.KHR_texture_basisu as GLTF.ITexture | undefined)?.source ?? source

/** Without what lies in the model itself. */
const urisOf = (parts: readonly { uri?: string }[]): string[] =>
  parts.flatMap(({ uri }) => (uri && !uri.startsWith('data:') ? uri : []))
