import { ShaderChunk } from 'three'

/** Lines of a shader, or such as count only where one of these names is defined. */
type Part = string | { readonly names: readonly string[]; readonly parts: Part[] }

const INCLUDE = /^[ \t]*#include +<([\w\d./]+)>/gm
/** Names of this kind are defined ahead of a program's text or in it, and never in the library's parts. */
const DEFINED = /#define (USE_\w+)/g
const IF = /^#if/
const ELSE = /^#el/
const END = /^#endif/
/** Conditions that can't hold without one of the names in them. */
const EITHER = /^#if(?:def +| +defined ?\( ?)USE_\w+(?: ?\))?(?: *\|\| *defined ?\( ?USE_\w+ ?\))*$/
const NAME = /USE_\w+/g

/** One of the library's parts, and what was left of it by the names that were defined of those it asks for. */
interface Known {
  readonly parts: readonly Part[]
  readonly names: readonly string[]
  readonly left: Map<string, string>
}

const known = new Map<string, Known>()

/**
 * Puts the library's parts into a program's text, without what this program has no use for: the parts tell of every kind
 * of surface, two thirds of a text were for others, and all of it was read four times before her first picture.
 * @param prefix What stands ahead of the text.
 */
export function withParts(text: string, prefix: string): string {
  const names = new Set(Array.from(`${prefix}\n${text}`.matchAll(DEFINED), ([, name]) => name))
  const include = (_: string, part: string): string => {
    const whole = ShaderChunk[part as keyof typeof ShaderChunk]
    if (whole === undefined) throw new Error(`No shader part ${part}`)
    const one = known.get(whole) ?? {
      parts: partsOf(whole),
      names: [...new Set(whole.match(NAME))],
      left: new Map(),
    }
    known.set(whole, one)
    const defined = one.names.filter((name) => names.has(name)).join()
    const left = one.left.get(defined) ?? usedOf(one.parts, names)
    one.left.set(defined, left)
    return left.replace(INCLUDE, include)
  }
  return text.replace(INCLUDE, include)
}

function partsOf(text: string): Part[] {
  const open: { names: string[]; parts: Part[] }[] = [{ names: [], parts: [] }]
  for (const line of text.split('\n').map((line) => line.trim())) {
    if (IF.test(line)) open.push({ names: EITHER.test(line) ? [...line.match(NAME)!] : [], parts: [] })
    const block = open.at(-1)!
    if (ELSE.test(line)) block.names = []
    if (line) block.parts.push(line)
    if (END.test(line)) open.at(-2)!.parts.push(open.pop()!)
  }
  return open[0].parts
}

const usedOf = (parts: readonly Part[], names: ReadonlySet<string>): string =>
  parts
    .flatMap((part) => {
      if (typeof part === 'string') return part
      const counts = part.names.length === 0 || part.names.some((name) => names.has(name))
      return counts ? usedOf(part.parts, names) : []
    })
    .join('\n')
