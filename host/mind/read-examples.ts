import { readFileSync } from 'node:fs'

/** Sentences by the option that they are examples of. */
export type Examples = Readonly<Record<string, readonly string[]>>

/** What she says, in English and in Chinese. */
export type Line = readonly [english: string, chinese: string]

interface Sections {
  readonly said: Examples
  readonly answers: Readonly<Record<string, readonly Line[]>>
}

const read = new Map<string, Sections>()

/**
 * The sentences of a file of `examples/`: "# " and an option, then its sentences, parted by slashes and new lines. What
 * stands before the first option is for whoever reads the file.
 */
export const examplesOf = (name: string): Examples => sectionsOf(name).said

/** What she says to each option of a file: its lines that begin with ">", "English | Chinese". */
export const answersOf = (name: string): Sections['answers'] => sectionsOf(name).answers

/** Those of the options that are offered. "clip:wave" is a "wave", where nothing else is called by the whole name. */
export const examplesFor = (options: readonly string[], examples: Examples): Examples =>
  Object.fromEntries(
    options.map((option) => [option, examples[option] ?? examples[option.replace(/^clip:/, '')] ?? []]),
  )

function sectionsOf(name: string): Sections {
  const sections = read.get(name) ?? readFrom(name)
  read.set(name, sections)
  return sections
}

function readFrom(name: string): Sections {
  const text = readFileSync(new URL(`examples/${name}.txt`, import.meta.url), 'utf8')
  const sections = text
    .split(/^# /m)
    .slice(1)
    .map((section) => {
      const [option, ...lines] = section.trim().split(/\s*\n/)
      const isAnswer = (line: string) => line.startsWith('> ')
      const said = lines.filter((line) => !isAnswer(line)).flatMap((line) => line.split(' / '))
      const answers = lines.filter(isAnswer).map((line) => line.slice(2).split(' | ') as unknown as Line)
      return { option, said: said.map((sentence) => sentence.trim()).filter(Boolean), answers }
    })
  return {
    said: Object.fromEntries(sections.map(({ option, said }) => [option, said])),
    answers: Object.fromEntries(sections.map(({ option, answers }) => [option, answers])),
  }
}
