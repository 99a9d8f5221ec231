import { presetKey } from '../../src/body/own-poses'
import type { Language } from '../../src/body/sentence'
import { ACTS } from '../../src/body/styling-options'
import { isChinese } from '../../src/companion/normalize-request'
import { isDance } from '../../src/companion/rig-action'
import { EXPRESSIONS } from '../../src/renderer/face/felt-expressions'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { type Chances, type Choice, likeliest, Mind } from '../mind/mind'
import { answersOf, examplesOf, type Line } from '../mind/read-examples'
import { grouped } from '../mind/wants'

/** She does these by herself, or only to get somewhere. */
const NO_TRICKS = /^(?:talking|idle|locomotion)$/i
const SURE = 0.5
/** One of hers is meant from here on, though another that she doesn't have may be likelier. */
const MEANT = 0.25

/** What stands in for a move that a character hasn't got: the puppy shakes his head for "no". */
const ALIKE: ReadonlyMap<string, string> = new Map([
  ['shake-head', 'finger-wag-no'],
  ['cheer-with-one-hand-up', 'nod-yes'],
])

/** The one of her motions that a line means, and what she says to it if it is only the nearest that she has. */
export async function clipFor(
  line: string,
  { clips }: MenuCatalogue,
  last: readonly unknown[],
): Promise<{ readonly clip: MenuEntry; readonly says?: Line } | undefined> {
  const all = await chancesOf(line, 'moves', clips)
  const [kind] = likeliest(all)
  const has = (id: string) => clips.some((clip) => clip.id === id)
  const chances = grouped(all, (option) => {
    const [id] = option.split(' ')
    return has(id) ? id : (ALIKE.get(id) ?? id)
  })
  const [meant] = likeliest(chances)
  if (meant === 'any') return { clip: pick(clips.filter(({ category }) => !NO_TRICKS.test(category))) }
  const clip = meant === 'none' ? undefined : meantOf(clips, chances, ({ id }) => id)
  const others = clips.filter((one) => isDance(one) && one.id !== clip?.id)
  // Nobody asks for the same dance again.
  const isNew = !isDance(clip ?? { id: meant }) || (clip && !last.includes(clip.id))
  const chosen = isNew ? clip : (pick(others) ?? clip)
  if (!chosen) return undefined
  const says = answersOf('moves')[clip ? kind : 'none'] ?? (await standsIn(chosen, line))
  return { clip: chosen, says: says?.[0] }
}

/** What she says to a wish that she only has something like: a bow for a curtsy. */
async function standsIn(clip: MenuEntry, line: string): Promise<readonly Line[] | undefined> {
  const [id, chance] = likeliest(await chancesOf(line, 'stand-ins'))
  const isIt = id === clip.id || (id === 'dance' && isDance(clip))
  return isIt && chance > SURE ? answersOf('stand-ins')[id] : undefined
}

/** What a move of hers goes by; nothing where there is no name for it in that language. */
export const nameFor = ({ id, label }: MenuEntry, lang: Language): string | undefined =>
  lang === 'zh' ? examplesOf('moves')[id]?.find(isChinese) : label

/** Some of her moves by the names that people have for them. */
export function ideasFor({ clips }: MenuCatalogue, lang: Language): readonly MenuEntry[] {
  const named = clips.flatMap((clip) => {
    const { id, category } = clip
    const name = nameFor(clip, lang)
    return name && !NO_TRICKS.test(category) ? [{ id, label: name }] : []
  })
  return [0, 1, 2].flatMap((third) => pick(named.filter((_, i) => i % 3 === third)) ?? [])
}

/** Which of several things that were named is meant, from 0; -1 for none. */
export async function placeFor(line: string): Promise<number> {
  const [choice] = likeliest(await chancesOf(line, 'picks'))
  return Object.keys(examplesOf('picks')).indexOf(choice)
}

/** The dance that she proposes. */
export const dancesOf = ({ clips }: MenuCatalogue): readonly MenuEntry[] => clips.filter(isDance).slice(0, 1)

export const isDanceOf = (menu: MenuCatalogue | null, id: unknown): boolean =>
  menu?.clips.some((clip) => clip.id === id && isDance(clip)) === true

/** The one of her own poses that a line means, for who takes no others. */
export async function poseFor(line: string, { poses }: MenuCatalogue): Promise<MenuEntry | undefined> {
  const own = poses.map((pose) => ({ ...pose, id: presetKey(pose) }))
  return meantOf(poses, await chancesOf(line, 'poses', own), presetKey)
}

/** The face that a line asks for, with what she says where it is only the nearest; the last one for "more!". */
export async function faceFor(
  line: string,
  last?: string,
): Promise<{ readonly face: string; readonly says?: Line }> {
  const faces = Object.entries(EXPRESSIONS).map(([id, { when }]) => ({ id, label: when }))
  const [face, chance] = likeliest(await chancesOf(line, 'faces', faces))
  if (last && chance < SURE) return { face: last }
  return { face: face.split(' ')[0], says: answersOf('faces')[face]?.[0] }
}

/** The pose of the library that a line asks for, besides all else that may be meant by it; empty for none. */
export async function libraryPose(line: string): Promise<string> {
  const [pose, chance] = likeliest(await chancesOf(line, 'poses'))
  return pose !== 'other' && chance >= SURE ? pose : ''
}

/** Whether a line asks for a feeling that she can act out with all of her. */
export async function isFeeling(line: string): Promise<boolean> {
  const acts = Object.entries(ACTS).map(([id, label]) => ({ id, label }))
  const [feeling, chance] = likeliest(await chancesOf(line, 'feelings', acts))
  return feeling !== 'none' && chance >= SURE
}

/** The choices that were put before, by what is offered: each is learned once. */
const choices = new Map<string, Choice>()

/** Among what is offered and all else that people ask for: whoever wants a kick of a dog who can't means no jump. */
export async function chancesOf(
  line: string,
  name: string,
  offered: readonly MenuEntry[] = [],
): Promise<Chances> {
  const key = [name, ...offered.map(({ id }) => id)].join()
  const choice = choices.get(key) ?? choiceOf(name, offered)
  choices.set(key, choice)
  return (await Mind.open()).chances(line, choice)
}

function choiceOf(name: string, offered: readonly MenuEntry[]): Choice {
  const examples = examplesOf(name)
  // What has examples needs no label: so this is the choice that was learned ahead.
  const unknown = offered.filter(({ id }) => !examples[id])
  const options = [
    ...Object.keys(examples).map((id) => [id, '']),
    ...unknown.map(({ id, label }) => [id, label]),
  ]
  return { options: Object.fromEntries(options), examples }
}

function meantOf<Entry>(
  offered: readonly Entry[],
  chances: Chances,
  keyOf: (entry: Entry) => string,
): Entry | undefined {
  const chanceOf = (entry: Entry) => chances.get(keyOf(entry)) ?? 0
  const best = offered.toSorted((a, b) => chanceOf(b) - chanceOf(a))[0]
  return best && chanceOf(best) >= MEANT ? best : undefined
}

export const pick = <Value>(values: readonly Value[]): Value =>
  values[Math.floor(Math.random() * values.length)]
