import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'
import { changedLibrary } from './vite.library'

/** How the library writes numbers of lights into a program's text: one name after the other, each in all of it. */
const CHAIN = /\breturn string((?:\s*\.replace\( \/NUM_\w+\/g, .+ \))+);/g
const LINK = /\/(NUM_\w+)\/g, (.+) \)/g
/** How it puts its parts into that text, with all that they say of other surfaces. */
const PARTS = /\b(vertex|fragment)Shader = resolveIncludes\( \1Shader \);/g
const PREFIXES = new Map([
  ['vertex', 'prefixVertex'],
  ['fragment', 'prefixFragment'],
])

const OURS = fileURLToPath(new URL('src/renderer/shader-parts.ts', import.meta.url))

/**
 * Has the rendering library write a program's text short and in one go: going over all of it fourteen times took half of
 * the time in which her programs are made ready, and two thirds of it were of no use to her.
 */
export const shaderText = (): Plugin =>
  changedLibrary(
    'shader-text',
    (text) => {
      if (text.match(CHAIN)?.length !== 1 || text.match(PARTS)?.length !== PREFIXES.size) return
      const changed = text
        .replace(CHAIN, (_, chain: string) => {
          const numbers = Array.from(chain.matchAll(LINK), ([, name, value]) => `${name}: ${value}`)
          return `const numbers = { ${numbers.join(', ')} }
	return string.replace(/NUM_[A-Z_]+/g, (name) => numbers[name] ?? name)`
        })
        .replace(PARTS, (_, kind) => `${kind}Shader = withParts( ${kind}Shader, ${PREFIXES.get(kind)} );`)
      return `import { withParts } from ${JSON.stringify(OURS)}\n${changed}`
    },
    'The rendering library writes the text of its programs in another way now.',
  )
