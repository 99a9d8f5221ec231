import { WANTS } from '../../src/body/styling-options'
import { filledIn } from './frames'
import { type Chances, Mind } from './mind'
import { examplesOf } from './read-examples'

const [orders, talk] = [examplesOf('wants'), examplesOf('talk')]
const framed = filledIn(examplesOf('frames'), orders)
const examples = Object.fromEntries(
  Object.entries({ ...orders, ...talk }).map(([want, said]) => [want, [...said, ...(framed[want] ?? [])]]),
)
const descriptions: Readonly<Partial<Record<string, string>>> = WANTS
const choice = {
  options: Object.fromEntries(Object.keys(examples).map((want) => [want, descriptions[want] ?? ''])),
  examples,
}

/**
 * What a line wants of her, by the sections of `examples/wants.txt`: one of the decision service's wants, or a kind of
 * one, such as "motion closer" or "chat thanks".
 */
export const wantsOf = async (line: string): Promise<Chances> => (await Mind.open()).chances(line, choice)

/** What parts clauses: each is meant for itself, as in "it's snowing, put a coat on". */
export const CLAUSES =
  /(?:[,;.!?]+ (?:but )?(?!and|then)|[,;.!?]+(?=[\u4e00-\u9fff])|[，。！？；]|再(?!来)|然后)/

/** The same for a line of several clauses, of which one is enough to want something. */
export async function wantsIn(line: string): Promise<Chances> {
  const clauses = line.split(CLAUSES).filter(Boolean)
  const all = await Promise.all([line, ...clauses].map(wantsOf))
  const talks = (wants: Chances) => grouped(wants, (want) => want.split(' ')[0]).get('chat') ?? 0
  return all.reduce((best, next) => (talks(next) < talks(best) ? next : best))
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
