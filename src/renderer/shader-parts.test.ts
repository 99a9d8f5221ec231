/*
 * Compares the shortened text of `withParts` with the library's full text by what a preprocessor
 * would keep of each. Both go through the small preprocessor here, so leaving out too much shows
 * as a missing line, and the length check shows that something was left out at all.
 */
import { ShaderChunk, ShaderLib } from 'three'
import { expect, it } from 'vitest'
import { withParts } from './shader-parts'

const { vertexShader, fragmentShader } = ShaderLib.physical

/** What a compiler reads of a text where these names are defined, and every number is 1. */
function compiled(text: string, names: readonly string[]): string[] {
  // The `defined` tests become 0 or 1 first, then every name left becomes 1: `defined( USE_MAP )
  // && COUNT > 0` without that name reads `0 && 1 > 0`.
  const holds = (condition: string) => {
    const known = condition
      .replace(/defined ?\( ?(\w+) ?\)/g, (_, name) => String(Number(names.includes(name))))
      .replace(/[A-Za-z_]\w*/g, '1')
    return Boolean(new Function(`return ${known}`)())
  }
  const open: { on: boolean; done: boolean }[] = []
  return text.split('\n').flatMap((line) => {
    const [, word, condition = ''] = line.trim().match(/^#(if|ifdef|ifndef|elif|else|endif)\b(.*)/) ?? []
    if (!word) return line.trim() && open.every(({ on }) => on) ? line.trim() : []
    const asked = {
      ifdef: `defined(${condition.trim()})`,
      ifndef: `!defined(${condition.trim()})`,
      else: '1',
    }[word]
    // An `#else` or `#elif` closes the branch before it and inherits `done`, so at most one branch
    // of a block is on.
    const { done } = word.startsWith('if') ? { done: false } : open.pop()!
    const on = word !== 'endif' && !done && holds(asked ?? condition)
    if (word !== 'endif') open.push({ on, done: done || on })
    return []
  })
}

it.each([
  ['a plain surface', []],
  ['skin with relief', ['USE_SKINNING', 'USE_MAP', 'USE_NORMALMAP', 'USE_UV', 'USE_SHADOWMAP', 'USE_ENVMAP']],
  ['glass', ['USE_TRANSMISSION', 'USE_CLEARCOAT', 'USE_IRIDESCENCE', 'USE_COLOR']],
])('leaves out of a program’s text only what never counts for %s', (_, names) => {
  const prefix = names.map((name) => `#define ${name}`).join('\n')
  // Parts include other parts, hence the recursion.
  const whole = (text: string): string =>
    text.replace(/^[ \t]*#include +<(\w+)>/gm, (_, part: keyof typeof ShaderChunk) =>
      whole(ShaderChunk[part]),
    )
  for (const text of [vertexShader, fragmentShader]) {
    const short = withParts(text, prefix)
    expect(short.length).toBeLessThan(0.8 * whole(text).length)
    expect(compiled(short, names)).toEqual(compiled(whole(text), names))
  }
})

it('finds the names that the text itself defines', () => {
  expect(withParts('#define USE_COLOR\n#include <color_pars_fragment>', '')).toContain('varying vec4 vColor')
  expect(withParts('#include <color_pars_fragment>', '')).not.toContain('vColor')
})
