import { clausesOf } from '../../src/companion/clauses'
import { type Chances, chancesOf } from './mind'
import { type Section, sectionsOf, textOf } from './read-examples'

/** What people ask of her, by what they want. */
export const ORDERS: ReadonlyMap<string, Section> = sectionsOf('wants')
/** What people say who want nothing done, by what she answers. */
export const TALK: ReadonlyMap<string, Section> = sectionsOf('talk')

const examples: Record<string, string[]> = {}
for (const want of [...ORDERS.keys(), ...TALK.keys()]) examples[want] = []
for (const [want, { said, also }] of [...ORDERS, ...TALK])
  for (const one of [want, ...also]) examples[one].push(...said)
for (const [, wants, line] of textOf('lines').matchAll(/^(.+?) \| (.+)$/gm))
  for (const want of wants.split(', ')) examples[want].push(line)
/** All that a line may want. */
export const ALL_WANTS = { examples, learned: 'wants' }

/** What a line wants of her: sections of `examples/wants.txt` and `examples/talk.txt`. */
export const wantsOf = (line: string): Promise<Chances> => chancesOf(line, ALL_WANTS)

/** The same by the service's own wants, for a line of several clauses, of which one is enough to want something. */
export async function wantsIn(line: string): Promise<Chances> {
  const clauses = clausesOf(line).map(({ text }) => text)
  const all = await Promise.all([line, ...clauses].map(wantsOf))
  const kindOf = (want: string) => (TALK.has(want) ? 'chat' : want.split(' ')[0])
  return all
    .map((wants) => grouped(wants, kindOf))
    .reduce((best, next) => (next.get('chat')! < best.get('chat')! ? next : best))
}

/** The same chances for groups of options. */
export function grouped<Group extends string>(
  chances: Chances,
  groupOf: (option: string) => Group,
): ReadonlyMap<Group, number> {
  const groups = new Map<Group, number>()
  for (const [option, chance] of chances) {
    const group = groupOf(option)
    groups.set(group, (groups.get(group) ?? 0) + chance)
  }
  return groups
}
