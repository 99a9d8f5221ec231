import type { Plugin } from 'vite'
import { changedLibrary } from './vite.library'

/** How the library writes numbers of lights into a program's text: one name after the other, each in all of it. */
const CHAIN = /\breturn string((?:\s*\.replace\( \/NUM_\w+\/g, .+ \))+);/g
const LINK = /\/(NUM_\w+)\/g, (.+) \)/g

/**
 * Has the rendering library write all numbers into a program's text in one go: going over it fourteen times took half of
 * the time in which her programs are made ready.
 */
export const shaderNumbers = (): Plugin =>
  changedLibrary(
    'shader-numbers',
    (text) => {
      const changed = text.replace(CHAIN, (_, chain: string) => {
        const numbers = Array.from(chain.matchAll(LINK), ([, name, value]) => `${name}: ${value}`)
        return `const numbers = { ${numbers.join(', ')} }
	return string.replace(/NUM_[A-Z_]+/g, (name) => numbers[name] ?? name)`
      })
      return changed === text ? undefined : changed
    },
    'The rendering library writes numbers into its programs in another way now.',
  )
