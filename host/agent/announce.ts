import { langOf } from '../../src/body/sentence'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { ongoing, VERBS } from '../mind/verbs'
import { pick } from './choose'

/** Words after the first that are said back. */
const MOST = 5

/** A reason or something vague: nobody says that back. */
const TAIL = /,|\b(?:or|so|because|if|for|before|its?|it's|i|something|like)\b/

/** Words that change sides when she speaks of what the user asked of her. */
const SIDES: ReadonlyMap<string, string> = new Map([
  ['your', 'my'],
  ['yourself', 'myself'],
  ['you', 'I'],
  ["you're", 'I’m'],
  ['me', 'you'],
  ['my', 'your'],
  ['i', 'you'],
  ['us', 'us both'],
])

/** Says that she does what she was asked for, in the ways that people's assistants do: "Sure, sitting down now." */
export function announce(line: string): string {
  const request = normalizeRequest(line)
  if (langOf(line) === 'zh') return pick(['好的，马上。', '好呀，稍等。'])
  const [verb, ...rest] = request
    .replace(/,? you$/, '')
    .split(' ')
    .map((word) => SIDES.get(word) ?? word)
  if (!VERBS.has(verb) || rest.length > MOST || TAIL.test(request)) {
    return pick(['Sure!', 'Okay, one moment.', 'Of course!'])
  }
  return pick([
    `Okay, I’ll ${[verb, ...rest].join(' ')}.`,
    `Sure, ${[ongoing(verb), ...rest].join(' ')} now.`,
  ])
}
