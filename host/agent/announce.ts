import { langOf } from '../../src/body/sentence'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { pick } from './choose'

/** What an order begins with that can be said back as it stands. */
const VERBS = new Set(
  `act bend blow bounce bow change clap come cross dance do dress fold get give go hold hop hug jump kick kneel lean lie lift
  look lower make move nod pose put raise relax roll run show shrug sit smile spin squat stand step stop stretch strike swap
  switch take touch try turn twirl walk wave wear wink`.split(/\s+/),
)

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

/** "Sitting", "waving", "lying". */
function ongoing(verb: string): string {
  if (/^[^aeiou]*[aeiou][bdglmnpt]$/.test(verb)) return `${verb}${verb.at(-1)}ing`
  return `${verb.replace(/ie$/, 'y').replace(/([^e])e$/, '$1')}ing`
}
