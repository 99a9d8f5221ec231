import type { Plugin } from 'vite'

const LIBRARY = /three\/build\/three\.module\.js$/

/**
 * Builds the rendering library with a change to its text: the whole new text, or nothing where what is to be changed isn't
 * there as expected. Then, or when the library was never read, the build stops with the `complaint`.
 */
export function changedLibrary(
  name: string,
  change: (text: string) => string | undefined,
  complaint: string,
): Plugin {
  let isChanged = false
  return {
    name,
    transform(text, id) {
      if (!LIBRARY.test(id)) return
      const changed = change(text)
      isChanged = changed !== undefined
      return changed && { code: changed, map: null }
    },
    buildEnd(error) {
      if (!error && !isChanged) this.error(complaint)
    },
  }
}
