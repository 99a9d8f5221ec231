import { presetKey } from '../../src/body/own-poses'
import { EXPRESSIONS, type ExpressionName } from '../../src/renderer/face/felt-expressions'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { type Chances, likeliest, Mind } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { pick } from './answers'

/** She does these by herself. */
const OWN_ACCORD = /^(?:talking|idle)$/i
const DANCES = 'Dance'
/** One of hers is meant from here on, though another that she doesn't have may be likelier. */
const MEANT = 0.25

/** The one of her motions that a line means; another dance than the last one, since nobody asks for the same again. */
export async function clipFor(
  line: string,
  { clips }: MenuCatalogue,
  last: readonly unknown[],
): Promise<MenuEntry | undefined> {
  const chances = await chancesOf(line, 'moves', new Map(clips.map(({ id, label }) => [id, label])))
  const [meant] = likeliest(chances)
  if (meant === 'any') return pick(clips.filter(({ category }) => !OWN_ACCORD.test(category)))
  const clip = meantOf(clips, chances, ({ id }) => id)
  const isDance = clip ? clip.category === DANCES : /danc|groove/i.test(meant)
  const others = clips.filter(({ id, category }) => category === DANCES && id !== clip?.id)
  return isDance && (!clip || last.includes(clip.id)) ? (pick(others) ?? clip) : clip
}

/** The one of her own poses that a line means, for who takes no others. */
export async function poseFor(line: string, { poses }: MenuCatalogue): Promise<MenuEntry | undefined> {
  const chances = await chancesOf(line, 'poses', new Map(poses.map((pose) => [presetKey(pose), pose.label])))
  return meantOf(poses, chances, presetKey)
}

/** The face that a line asks for. */
export async function faceFor(line: string): Promise<ExpressionName> {
  const faces = Object.entries(EXPRESSIONS).map(([face, { when }]) => [face, when] as const)
  return likeliest(await chancesOf(line, 'faces', new Map(faces)))[0] as ExpressionName
}

/** Among what is offered and all else that people ask for: whoever wants a kick of a dog who can't means no jump. */
async function chancesOf(line: string, name: string, offered: ReadonlyMap<string, string>): Promise<Chances> {
  const examples = examplesOf(name)
  const known = Object.keys(examples).map((option) => [option, ''] as const)
  const options = Object.fromEntries([...known, ...offered])
  return (await Mind.open()).chances(line, { options, examples })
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
