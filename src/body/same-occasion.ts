import { promptTags } from '../looks/prompt-tags'

/** "Christening", "comfortable": a word that long says what it is for. */
const TELLING = /\b(?!something\b|different\b|another\b)[a-z]{8,}\b/g

/** Whether a line is about what was asked for in other words: "the comfortable one" after "something comfortable for home". */
export function isSameOccasion(line: string, asked: string): boolean {
  const [said, before] = [line.toLowerCase(), asked.toLowerCase()]
  const { tags } = promptTags(before)
  const long = before.match(TELLING) ?? []
  return [...promptTags(said).tags].some((tag) => tags.has(tag)) || long.some((word) => said.includes(word))
}
