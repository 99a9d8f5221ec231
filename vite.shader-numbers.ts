import type { Plugin } from 'vite'

const LIBRARY = /three\/build\/three\.module\.js$/
/** How the library writes numbers of lights into a program's text: one name after the other, each in all of it. */
const CHAIN = /\breturn string((?:\s*\.replace\( \/NUM_\w+\/g, .+ \))+);/g
const LINK = /\/(NUM_\w+)\/g, (.+) \)/g

/**
 * Has the rendering library write all numbers into a program's text in one go: going over it fourteen times took half of
 * the time in which her programs are made ready. Stops the build when the library does it in another way.
 */
export function shaderNumbers(): Plugin {
  let isReplaced = false
  return {
    name: 'shader-numbers',
    transform(code, id) {
      if (!LIBRARY.test(id)) return
      const changed = code.replace(CHAIN, (_, chain: string) => {
        isReplaced = true
        const numbers = Array.from(chain.matchAll(LINK), ([, name, value]) => `${name}: ${value}`)
        return `const numbers = { ${numbers.join(', ')} }
	return string.replace(/NUM_[A-Z_]+/g, (name) => numbers[name] ?? name)`
      })
      return { code: changed, map: null }
    },
    buildEnd(error) {
      if (!error && !isReplaced)
        this.error('The rendering library writes numbers into its programs in another way now.')
    },
  }
}
