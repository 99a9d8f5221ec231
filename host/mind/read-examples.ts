import { readFileSync } from 'node:fs'

/** Sentences by the option that they are examples of. */
export type Examples = Readonly<Record<string, readonly string[]>>

/** What she says, in English and in Chinese. */
export type Line = readonly [english: string, chinese: string]

/** What people say for one thing that they may want. */
export interface Section {
  readonly said: readonly string[]
  /** What she says to it: lines that begin with ">", "English | Chinese". */
  readonly answers: readonly Line[]
  /** Other sections whose answers would do as well: a line that begins with "~". */
  readonly also: readonly string[]
}

const files = new Map<string, ReadonlyMap<string, Section>>()

/**
 * A file of `examples/`: "# " and an option, then its sentences, parted by slashes and new lines. What stands before the first
 * option is for whoever reads the file.
 */
export function sectionsOf(name: string): ReadonlyMap<string, Section> {
  const sections = files.get(name) ?? new Map(textOf(name).split(/^# /m).slice(1).map(readSection))
  files.set(name, sections)
  return sections
}

/** Only the sentences of a file. */
export const examplesOf = (name: string): Examples =>
  Object.fromEntries([...sectionsOf(name)].map(([option, { said }]) => [option, said]))

/** Those of the options that are offered. "clip:wave" is a "wave", where nothing else is called by the whole name. */
export const examplesFor = (options: readonly string[], examples: Examples): Examples => {
  const named = (option: string) => (Object.hasOwn(examples, option) ? examples[option] : undefined)
  return Object.fromEntries(
    options.map((option) => [option, named(option) ?? named(option.replace(/^clip:/, '')) ?? []]),
  )
}

export const textOf = (name: string): string =>
  readFileSync(new URL(`examples/${name}.txt`, import.meta.url), 'utf8')

function readSection(section: string): [option: string, Section] {
  const [option, ...lines] = section.trim().split(/\s*\n/)
  const marked = (mark: string) =>
    lines.flatMap((line) => (line.startsWith(`${mark} `) ? [line.slice(2)] : []))
  return [
    option,
    {
      said: lines.filter((line) => !/^[>~] /.test(line)).flatMap((line) => line.split(' / ')),
      answers: marked('>').map((line) => line.split(' | ') as unknown as Line),
      also: marked('~').flatMap((line) => line.split(', ')),
    },
  ]
}
