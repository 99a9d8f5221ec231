import type { Avatar3DOptions } from '../options/avatar3d-options'
import { HAND_KEYS, type LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ProposedLook } from './address'
import type { Page } from './page'
import { bringLater } from './the-rest'
import { prepareTryOn } from './try-on-load'

/**
 * A part of the look that she was to come in, and couldn't be had. The app goes on keeping it, and she puts it on when it
 * is there, unless the user has chosen something else for that place.
 */
export interface Owed {
  readonly wanted: ProposedLook
  /** What she wears there meanwhile. */
  readonly instead: ProposedLook
}

/** What of a look has files of its own, and by which keys the look names it. */
const PIECES = [
  { kind: 'outfits', keys: ['outfit', 'garments'] },
  { kind: 'props', keys: ['prop', 'body', ...HAND_KEYS] },
  { kind: 'accessories', keys: ['accessory'] },
] as const
type Piece = (typeof PIECES)[number]

/** What a look names from lists that come late: her packs, and her clips. */
const LISTED = /^(texture:.*|hair|clothes|expression|walkStyle)$/

/**
 * Puts a look on her, and waits for its files. What can't be had gives way to that of her usual look, or to her default;
 * all else she keeps. Gives what is missing, in words for the user. Fails when she can't be shown at all.
 */
export async function wearWhatComes(page: Page, avatar: Avatar3D, look: ProposedLook): Promise<string[]> {
  const { options, resources, height } = avatar
  const lost = new Map<Piece, string>()
  for (let next = look; ; ) {
    if (options) page.wear(options, next)
    try {
      await resources?.update(page.quality, height, true)
      break
    } catch (error) {
      const piece = options && PIECES.find((one) => resources!.lacks(nodesOf(options, one)))
      const other = piece && without(next, piece, page.usualLook)
      if (!other) throw error
      lost.set(piece, lost.get(piece) ?? labelOf(options, piece))
      next = other
    }
  }
  if (options) {
    for (const { keys } of lost.keys()) owe(page, avatar, pick(look, keys))
    const isListed = (key: string) => LISTED.test(key) && look[key] !== worn(options.selection, key)
    if (avatar.missing.length > 0)
      for (const key of Object.keys(look).filter(isListed)) owe(page, avatar, pick(look, [key]))
  }
  return [...lost.values()]
}

/** Notes what she couldn't come in, and has it brought later. */
export function owe(page: Page, avatar: Avatar3D, look: ProposedLook): void {
  const { selection } = avatar.options!
  // A bag that is missing has nothing to do with how she sits.
  const keys = Object.keys(look).filter((key) => key === 'garments' || look[key] !== worn(selection, key))
  const owed: Owed = { wanted: pick(look, keys), instead: pick({ ...selection }, keys) }
  page.owed = [...page.owed, owed]
  bringLater(page, avatar, () => wearOwed(page, avatar, owed))
}

/** The look to keep while she wears this one: with what is owed to her, where she still wears what stands for it. */
export function withOwed(page: Page, look: ProposedLook): ProposedLook {
  page.owed = page.owed.filter(({ instead }) =>
    Object.keys(instead).every((key) => instead[key] === look[key]),
  )
  return Object.assign({}, look, ...page.owed.map(({ wanted }) => wanted))
}

/** The user has chosen something for these places of her look. */
export function giveUp(page: Page, ...keys: readonly string[]): void {
  page.owed = page.owed.filter(({ wanted }) => !keys.some((key) => key in wanted))
}

async function wearOwed(page: Page, avatar: Avatar3D, owed: Owed): Promise<void> {
  const isOwed = () => page.owed.includes(owed)
  const { options, appearance } = avatar
  if (!isOwed() || !options) return
  const look = () => ({ ...options.selection, ...owed.wanted })
  const known = options.clean(look())
  const isKnown = Object.entries(owed.wanted).every(([key, value]) => worn(known, key) === value)
  if (!isKnown) throw new Error('Its list is still missing')
  const { looks } = page.studios
  if (looks?.session?.recipe || looks?.state.busy) throw new Error('She is trying on another look')
  const prepared = await prepareTryOn(page, avatar, look(), isOwed)
  try {
    if (!isOwed()) return
    giveUp(page, ...Object.keys(owed.wanted))
    prepared.commit()
    options.select(look())
  } finally {
    if (appearance) appearance.preparedSelection = null
    prepared.dispose()
  }
}

/** The look with another piece in this place: her usual one, or else her default. Null when it has that already. */
function without(look: ProposedLook, { keys }: Piece, usual: ProposedLook): ProposedLook | null {
  const [name] = keys
  if (keys.every((key) => look[key] === undefined)) return null
  const isUsual = keys.every((key) => look[key] === usual[key])
  // Her hands let go of a prop by themselves.
  const places = name === 'prop' ? [name] : keys
  return { ...look, ...pick(isUsual ? {} : usual, places) }
}

function nodesOf(options: Avatar3DOptions, { kind }: Piece) {
  const { selection, data, nodes } = options
  const worn = {
    outfits: options.outfitFor(selection),
    props: options.props.find(({ id }) => id === selection.prop),
    accessories: options.accessories.find(({ id }) => id === (selection.accessory ?? data.defaultAccessory)),
  }[kind]
  return worn?.nodes.flatMap((name) => nodes.get(name) ?? []) ?? []
}

function labelOf(options: Avatar3DOptions, { kind, keys }: Piece): string {
  const id = worn(options.selection, keys[0])
  return options.catalogue()[kind].find((one) => one.id === id)?.label ?? 'Her last look'
}

const worn = (selection: LookSelection, key: string): unknown => (selection as ProposedLook)[key]

/** These parts of a look, also where it has none. */
const pick = (look: ProposedLook, keys: readonly string[]): ProposedLook =>
  Object.fromEntries(keys.map((key) => [key, look[key]]))
