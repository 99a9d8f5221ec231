import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const LIBRARY = /three\/build\/three\.module\.js$/
const STOCK = 'function WebGLMorphtargets('
/** By this a program is made for each number of shapes; ours takes any. */
const COUNTED = '( morphAttribute !== undefined ) ? morphAttribute.length : 0'

/** Builds the rendering library with our own textures of face shapes in place of its. */
export function shapeTextures(): Plugin {
  const ours = fileURLToPath(new URL('src/skin/shape-textures.ts', import.meta.url))
  return {
    name: 'shape-textures',
    transform(code, id) {
      if (!LIBRARY.test(id)) return
      if (!code.includes(STOCK) || !code.includes(COUNTED))
        this.error('The rendering library draws face shapes in another way now.')
      const own = `import { ShapeTextures as WebGLMorphtargets } from ${JSON.stringify(ours)}\n`
      const changed = code
        .replace(STOCK, 'function StockMorphtargets(')
        .replaceAll(COUNTED, '( morphAttribute !== undefined ) ? 1 : 0')
      return { code: own + changed, map: null }
    },
  }
}
