import { normalizeRequest } from '../../src/companion/normalize-request'

const VERBS =
  'raise|lift|lower|put|look|turn|lean|bend|tilt|point|touch|cross|stretch|make|cover|stand|sit|kneel|crouch|squat|move|bring|open|hold|step|twist|straighten|spread|fold|rest|wave with'
/** Between two wishes, but not within one: "both arms and legs", "your left and right foot". */
const NEXT = new RegExp(
  [
    '[,;.] ?(?:and |then )*',
    '\\b(?:and )?then\\b',
    `\\band (?=(?:${VERBS})\\b|your (?:left|right)\\b|the other\\b)`,
    '(?<!\\b(?:left|right) )\\band (?=(?:left|right) (?:hand|arm|foot|leg|knee|elbow)\\b)',
    '(?<!\\b(?:hands|arms|feet|legs) )\\band (?=(?:hands|arms|feet|legs|head) (?:up|down|apart|together|out|on|behind)\\b)',
  ].join('|'),
)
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
  // "Put your left hand on your hip and your right hand on your head": the verb is said once, if at all.
  const [, verb = ''] = /^(?!your |left |right )(\w+ )/.exec(wishes[0] ?? '') ?? []
  return wishes.map((wish) => (/^(your|left|right) /.test(wish) ? verb + wish : wish))
}
