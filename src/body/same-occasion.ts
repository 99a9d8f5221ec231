import { promptTags } from '../looks/prompt-tags'

/** "Christening", "comfortable": a word that long says what it is for. */
const TELLING = /\b(?!something\b|different\b|another\b)[a-z]{8,}\b/g
/** "Something for a walk." */
const FOR_WHAT = /(?<=\bfor (?:(?:an?|the|my|our) )?)(?!(?:that|this|them|your)\b)[a-z]{4,}\b/g

/** Whether a line is about what was asked for in other words: "the comfortable one" after "something comfortable for home". */
export function isSameOccasion(line: string, asked: string): boolean {
  const [said, before] = [line.toLowerCase(), asked.toLowerCase()]
  const { tags } = promptTags(before)
  const telling = [...(before.match(TELLING) ?? []), ...(before.match(FOR_WHAT) ?? [])]
  return (
    [...promptTags(said).tags].some((tag) => tags.has(tag)) || telling.some((word) => said.includes(word))
  )
}
