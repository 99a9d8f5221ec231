import { readFileSync } from 'node:fs'

/** Sentences by the option that they are examples of. */
export type Examples = Readonly<Record<string, readonly string[]>>

/** What she says, in English and in Chinese. */
export type Line = readonly [english: string, chinese: string]

interface Section {
  readonly option: string
  /** What it is more closely: "# motion = wave" is a motion, and among the moves a wave. */
  readonly kind?: string
  readonly said: readonly string[]
  readonly answers: readonly Line[]
}

/** Where a file's options are kinds of an option of another one. */
const KINDS: Readonly<Record<string, readonly [file: string, option: string]>> = {
  moves: ['wants', 'motion'],
  poses: ['wants', 'pose'],
  faces: ['wants', 'act face'],
  listening: ['talk', 'chat news'],
}

const files = new Map<string, readonly Section[]>()

/**
 * The sentences of a file of `examples/`: "# " and an option, then its sentences, parted by slashes and new lines. What
 * stands before the first option is for whoever reads the file.
 */
export const examplesOf = (name: string): Examples => {
  const examples: Record<string, string[]> = {}
  for (const { option, said } of sectionsOf(name)) examples[option] = [...(examples[option] ?? []), ...said]
  return examples
}

/** Only those that stand in the file itself. */
export const writtenIn = (name: string): Examples =>
  Object.fromEntries(readFrom(name).map(({ option, said }) => [option, said]))

/** What she says to each option of a file: its lines that begin with ">", "English | Chinese". */
export const answersOf = (name: string): Readonly<Record<string, readonly Line[]>> =>
  Object.fromEntries(
    sectionsOf(name).flatMap(({ option, answers }) => (answers.length > 0 ? [[option, answers]] : [])),
  )

/** Those of the options that are offered. "clip:wave" is a "wave", where nothing else is called by the whole name. */
export const examplesFor = (options: readonly string[], examples: Examples): Examples =>
  Object.fromEntries(
    options.map((option) => [option, examples[option] ?? examples[option.replace(/^clip:/, '')] ?? []]),
  )

function sectionsOf(name: string): readonly Section[] {
  const [file, of] = KINDS[name] ?? []
  const kinds = file
    ? readFrom(file).filter(({ option, kind }) => `${option} `.startsWith(`${of} `) && kind)
    : []
  return [...readFrom(name), ...kinds.map((section) => ({ ...section, option: section.kind! }))]
}

function readFrom(name: string): readonly Section[] {
  const known = files.get(name)
  if (known) return known
  const text = readFileSync(new URL(`examples/${name}.txt`, import.meta.url), 'utf8')
  const isAnswer = (line: string) => line.startsWith('> ')
  const sections = text
    .split(/^# /m)
    .slice(1)
    .map((section) => {
      const [head, ...lines] = section.trim().split(/\s*\n/)
      const [option, kind] = head.split(' = ')
      const said = lines.filter((line) => !isAnswer(line)).flatMap((line) => line.split(' / '))
      const answers = lines.filter(isAnswer).map((line) => line.slice(2).split(' | ') as unknown as Line)
      return { option, kind, said: said.map((sentence) => sentence.trim()).filter(Boolean), answers }
    })
  files.set(name, sections)
  return sections
}
