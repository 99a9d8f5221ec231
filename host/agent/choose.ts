import { presetKey } from '../../src/body/own-poses'
import { EXPRESSIONS, type ExpressionName } from '../../src/renderer/face/felt-expressions'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { likeliest, Mind } from '../mind/mind'
import { examplesFor, examplesOf } from '../mind/read-examples'
import { pick } from './answers'

/** She does these by herself. */
const OWN_ACCORD = /^(?:talking|idle)$/i
const ANY = 'any'
const NONE = 'none'
const OTHERS = [ANY, NONE]

/** The one of her motions that a line means; another dance than the last one, since nobody asks for the same again. */
export async function clipFor(
  line: string,
  { clips }: MenuCatalogue,
  last: readonly unknown[],
): Promise<MenuEntry | undefined> {
  const meant = await optionFor(line, 'moves', new Map(clips.map(({ id, label }) => [id, label])))
  if (meant === ANY) return pick(clips.filter(({ category }) => !OWN_ACCORD.test(category)))
  const clip = clips.find(({ id }) => id === meant)
  if (!clip || !last.includes(clip.id) || clip.category !== 'Dance') return clip
  return pick(clips.filter(({ id, category }) => category === 'Dance' && id !== clip.id)) ?? clip
}

/** The one of her own poses that a line means, for who takes no others. */
export async function poseFor(line: string, { poses }: MenuCatalogue): Promise<MenuEntry | undefined> {
  const keys = new Map(poses.map((pose) => [presetKey(pose), pose]))
  const meant = await optionFor(line, 'poses', new Map([...keys].map(([key, { label }]) => [key, label])))
  return keys.get(meant)
}

/** The face that a line asks for. */
export async function faceFor(line: string): Promise<ExpressionName> {
  const faces = Object.entries(EXPRESSIONS).map(([face, { when }]) => [face, when] as const)
  return (await optionFor(line, 'faces', new Map(faces))) as ExpressionName
}

async function optionFor(line: string, name: string, offered: ReadonlyMap<string, string>): Promise<string> {
  const examples = examplesOf(name)
  const options = Object.fromEntries([...offered, ...OTHERS.map((option) => [option, ''])])
  const known = examplesFor(Object.keys(options), examples)
  // Whoever asks for a kick of a dog who can't means none of the moves that he has.
  const said = new Set(Object.values(known).flat())
  const none = Object.values(examples).flatMap((sentences) => sentences.filter((one) => !said.has(one)))
  const chances = await (await Mind.open()).chances(line, {
    options,
    examples: { ...known, [NONE]: [...(known[NONE] ?? []), ...none] },
  })
  return likeliest(chances)[0]
}
