import { readFileSync } from 'node:fs'

/** Sentences by the option that they are examples of. */
export type Examples = Readonly<Record<string, readonly string[]>>

/**
 * Reads a file of `examples/`: "# " and an option, then its sentences, parted by slashes and new lines. What stands
 * before the first option is for whoever reads the file.
 */
export function examplesOf(name: string): Examples {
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
