import { WANTS } from '../../src/body/styling-options'
import { isChinese } from '../../src/companion/normalize-request'
import { bare } from './features'
import { filledIn } from './frames'
import { type Chances, likeliest, Mind } from './mind'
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

/** What she can't do is asked for all the same. */
const isAsked = (want: string): boolean => !/^chat (?!unable|say|eyes|who|turn|aside|naked)/.test(want)

/** Few enough to be judged by what they mean: so it's also known of words that stand in no example. */
const SOME = 3600
const asking = {
  options: { asked: '', told: '' },
  examples: { asked: some(isAsked), told: some((want) => !isAsked(want)) },
}

function some(counts: (want: string) => boolean): readonly string[] {
  const all = Object.values(examples).flat().length
  const said = Object.entries(examples).flatMap(([want, lines]) => (counts(want) ? lines : []))
  return said.filter((line, i) => !isChinese(line) && i % Math.ceil(all / SOME) === 0)
}

/** How much likelier it is that a line only tells something: to do what nobody asked for is the worse mistake. */
const TOLD = 1.5

/**
 * What a line wants of her, by the sections of `examples/wants.txt`: one of the decision service's wants, or a kind of
 * one, such as "motion closer" or "chat thanks". Whether it wants anything at all is judged twice.
 */
export async function wantsOf(line: string): Promise<Chances> {
  const mind = await Mind.open()
  const wants = await mind.chances(line, choice)
  if (isChinese(line) || !bare(line) || likeliest(wants)[1] === 1) return wants
  const asked = grouped(wants, (want) => `${isAsked(want)}`).get('true')!
  const odds = Math.sqrt(oddsOf(asked) * oddsOf((await mind.chances(line, asking)).get('asked')!)) / TOLD
  const share = odds / (1 + odds)
  return new Map(
    [...wants].map(([want, chance]) => [
      want,
      isAsked(want) ? (chance * share) / asked : (chance * (1 - share)) / (1 - asked || 1),
    ]),
  )
}

/** Nothing is ever quite sure. */
const oddsOf = (chance: number): number => (chance + 0.001) / (1.001 - chance)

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
