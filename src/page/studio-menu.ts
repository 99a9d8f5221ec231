/*
 * Turns the present state of the page into plain data for the app's menus: names, colours and
 * glyphs, with flags for what is busy, tried on or held. It keeps nothing between calls, so a
 * change shows once Studios asks for the catalogue again. The looks are gathered step by step and
 * may come out incomplete, with a warning posted; the poses are null as a whole where no studio
 * supports them.
 */
import type { LookCatalogue } from '../looks/look-parts'
import { MORE_POSES, POSE_GROUPS, poseGlyph } from '../poses/studio/pose-menu'
import { type LookEntry, type PoseMenu, type StudioMenu, short } from '../stage/menus'
import { messageOf, post } from './bridge'
import type { Page } from './page'

const SWATCHES = 4
const COLOUR = /^#[0-9a-f]{6}$/i

/** The studio of looks and poses as the menus show it now. */
export function studioMenu(page: Page): StudioMenu {
  const { mode, style } = page.talk
  return {
    looks: looksMenu(page),
    poses: posesMenu(page),
    talk: { mode, style },
    opacity: page.touch.opacity,
  }
}

/** Never fails: what can't be listed is left out, and the log hears why. */
function looksMenu({ studios, avatar }: Page): StudioMenu['looks'] {
  const { looks, stylist, mine } = studios
  // Stands outside the try and is filled in order, so a step that throws leaves what came before
  // it: if wornSlots fails, both lists are there, slots stays null and wearing stays empty.
  const menu = {
    builtins: [] as LookEntry[],
    mine: [] as LookEntry[],
    slots: null as readonly string[] | null,
    wearing: '',
  }
  try {
    const builtins = looks?.builtins() ?? []
    menu.builtins = builtins.map(({ id, name, swatches }) => ({
      id,
      name: short(name || id),
      swatches: colours(swatches),
    }))
    const catalogue = studios.lookCatalogue()
    menu.mine = mine.map((look) => ({
      id: look.id,
      name: short(look.name ?? ''),
      swatches: colours(swatchesOf(studios, catalogue, look)),
    }))
    const worn = avatar?.options?.selection
    menu.slots = (catalogue && worn && studios.lookParts?.wornSlots(catalogue, worn)) ?? null
    // Saved looks have bare ids. With the prefix, the answer of wearing is a reference in the form
    // that wearLook takes: s1 becomes mine:s1.
    const saved = mine.map((look) => ({ ...look, id: `mine:${look.id}` }))
    menu.wearing = looks?.wearing([...saved, ...builtins]) ?? ''
  } catch (error) {
    post('warning', { message: `looks menu: ${messageOf(error)}` })
  }
  return {
    ...menu,
    previewing: looks?.session?.recipe != null,
    busy: looks?.state.busy === true || stylist?.showing != null,
  }
}

function swatchesOf(
  { lookParts }: Page['studios'],
  catalogue: LookCatalogue | null,
  { selection }: Page['studios']['mine'][number],
): readonly string[] {
  try {
    return (catalogue && lookParts?.lookSwatches(catalogue, selection)) ?? []
  } catch {
    return [] // A look kept by an older version may name what no longer exists.
  }
}

/**
 * Filters before it cuts, so a colour in another notation takes up no place: '#aabbcc' and 'red'
 * give one swatch.
 */
const colours = (swatches: readonly string[]): string[] =>
  swatches.filter((swatch) => COLOUR.test(swatch)).slice(0, SWATCHES)

function posesMenu({ avatar, studios }: Page): PoseMenu | null {
  const { poses, poseLibrary } = studios
  if (!poses?.supported()) return null
  const { busy, mine, current } = poses.state
  return {
    library: (poseLibrary?.POSE_LIBRARY ?? []).map(({ id, spec }) => {
      const name = short(spec.name || id)
      const section = POSE_GROUPS.find(({ ids }) => ids.includes(id))?.title ?? MORE_POSES
      return { id, name, section, glyph: poseGlyph(id, name) }
    }),
    sections: [...POSE_GROUPS.map(({ title }) => title), MORE_POSES],
    mine: mine.map(({ id, name = '' }) => ({ id, name: short(name), glyph: poseGlyph(id, name) })),
    current: current ?? '',
    holding: poses.held !== null || avatar?.poseDirector?.held?.body === 'anatomical',
    canSave: poses.preview !== null && !busy,
    busy,
  }
}
