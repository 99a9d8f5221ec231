import { createHash } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'
import { changedLibrary } from './vite.library'

const STOCK = 'function WebGLMorphtargets('
/** By this a program is made for each number of shapes; ours takes any. */
const COUNTED = '( morphAttribute !== undefined ) ? morphAttribute.length : 0'

/** All that our textures stand in for, and how the library calls it. */
const REPLACED = [
  /^function WebGLMorphtargets\([\s\S]*?^}/m,
  /^var morph(?:target_pars|target|normal)_vertex = .*/gm,
  /^.*\b(?:new WebGLMorphtargets|morphtargets\.update)\b.*/gm,
]
/** Of those texts in the release that `src/skin/shape-textures.ts` was written for. */
const KNOWN = '33629f569bdb53bf'

/**
 * Builds the rendering library with our own textures of face shapes in place of its. Stops the build when the library
 * draws them in another way than ours was written for, or was not found: her face would stand still, or fall apart.
 */
export const shapeTextures = (): Plugin =>
  changedLibrary(
    'shape-textures',
    (text) => {
      const texts = REPLACED.flatMap((part) => text.match(part) ?? [])
      const found = createHash('sha256').update(texts.join('\n')).digest('hex').slice(0, 16)
      if (found !== KNOWN || !text.includes(COUNTED)) {
        const advice = `Compare it with src/skin/shape-textures.ts, then note ${found} in vite.shapes.ts.`
        throw new Error(`The rendering library draws face shapes in another way now. ${advice}`)
      }
      const ours = fileURLToPath(new URL('src/skin/shape-textures.ts', import.meta.url))
      const own = `import { ShapeTextures as WebGLMorphtargets } from ${JSON.stringify(ours)}\n`
      const changed = text
        .replace(STOCK, 'function StockMorphtargets(')
        .replaceAll(COUNTED, '( morphAttribute !== undefined ) ? 1 : 0')
      return own + changed
    },
    'The rendering library is not where its face shapes were replaced.',
  )
