import { readFileSync } from 'node:fs'

/** Sentences by the option that they are examples of. */
export type Examples = Readonly<Record<string, readonly string[]>>

const read = new Map<string, Examples>()

/**
 * The sentences of a file of `examples/`: "# " and an option, then its sentences, parted by slashes and new lines. What stands
 * before the first option is for whoever reads the file.
 */
export function examplesOf(name: string): Examples {
  const examples = read.get(name) ?? readFrom(name)
  read.set(name, examples)
  return examples
}

/** Those of the options that are offered. "clip:wave" is a "wave", where nothing else is called by the whole name. */
export const examplesFor = (options: readonly string[], examples: Examples): Examples =>
  Object.fromEntries(
    options.map((option) => [option, examples[option] ?? examples[option.replace(/^clip:/, '')] ?? []]),
  )

function readFrom(name: string): Examples {
  const text = readFileSync(new URL(`examples/${name}.txt`, import.meta.url), 'utf8')
  const [, ...sections] = text.split(/^# /m)
  return Object.fromEntries(
    sections.map((section) => {
      const [option, ...lines] = section.split('\n')
      const sentences = lines.flatMap((line) => line.split(' / ')).map((sentence) => sentence.trim())
      return [option.trim(), sentences.filter(Boolean)]
    }),
  )
}
