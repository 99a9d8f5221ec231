import { normalizeRequest } from '../../src/companion/normalize-request'

/** Between two wishes, but not within one: "both arms and legs". */
const NEXT =
  /[,;.] ?(?:and |then )*|\b(?:and )?then\b|\band (?=(?:raise|lift|lower|put|look|turn|lean|bend|tilt|point|touch|cross|stretch|make|cover|stand)\b|your (?:left|right)\b|the other\b)/
const FILLER = /^(|yes|no|ok|okay|now|and|good|great|nice)$/

/** Said before or after a wish, these change nothing of it. */
const BEFORE = /^(?:(?:ok|okay|now|and|so) )+(?=\w)/
const AFTER = /(?<=\w) (?:again|now|for me|for a (?:moment|second|minute))$/

/** What a line asks for, one by one and without politeness: "Raise your left arm and look up, please" has two. */
export function wishesIn(line: string): string[] {
  const wishes = normalizeRequest(line)
    .split(NEXT)
    .map((wish) => normalizeRequest(wish).replace(BEFORE, '').replace(AFTER, ''))
    .filter((wish) => !FILLER.test(wish))
  // "Put your left hand on your hip and your right hand on your head": the verb is said once.
  const [verb] = (wishes[0] ?? '').split(' ')
  return wishes.map((wish) => (wish.startsWith('your ') ? `${verb} ${wish}` : wish))
}
