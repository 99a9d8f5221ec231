import type { PreparedLook } from '../options/avatar3d-appearance'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Bearing } from '../skeleton/bearing'
import type { Page } from './page'

/**
 * Loads a look's colours and clothes unseen, while she goes on in what she wears. Fails when any of it can't be had,
 * and once `valid` says that nobody wants it.
 */
export async function prepareTryOn(
  page: Pick<Page, 'quality'>,
  { appearance, options, resources, height }: Avatar3D,
  selection: LookSelection,
  valid: () => boolean,
): Promise<PreparedLook> {
  if (!appearance || !options) throw new Error('She has nothing to wear')
  const colours = await appearance.prepareSelection({ ...selection, performance: page.quality }, valid)
  const look = options.clean({ ...selection })
  const worn = [
    options.outfitFor(look),
    options.props.find(({ id }) => id === look.prop),
    options.accessories.find(({ id }) => id === look.accessory),
  ].flatMap((one) => one?.nodes ?? [])
  const letGo = resources?.fetch(worn.flatMap((name) => options.nodes.get(name) ?? []))
  const dispose = () => {
    letGo?.()
    colours.dispose()
  }
  try {
    await resources?.update(page.quality, height, true)
  } catch (error) {
    dispose()
    throw error
  }
  return { commit: () => colours.commit(), dispose }
}

/** What she can change her clothes in. Flat on the floor they would come on a heap. */
const CHANGES_IN: readonly Bearing[] = ['stance', 'chair', 'knee', 'knees']

/** Whether clothes can be seen on her as she is, in whoever's pose; `whole` from head to toe. */
export function showsClothes({ options, poseDirector }: Avatar3D, whole: boolean): boolean {
  if (!options?.footing) return true
  const { frames } = poseDirector?.snapshot() ?? { frames: options.stance() }
  const bearing = options.footing.bearing(frames)
  return whole ? bearing === 'stance' : CHANGES_IN.includes(bearing)
}

/** Puts on a look that is loaded, and lets go of what was loaded for it. */
export function applyPreparedLook(
  page: Page,
  { options, appearance, poseDirector }: Avatar3D,
  selection: LookSelection,
  prepared: PreparedLook,
): void {
  page.moods.stopClip()
  page.moods.stir()
  try {
    prepared.commit()
    if (options) page.wear(options, { ...selection })
    void poseDirector?.refit()
  } finally {
    if (appearance) appearance.preparedSelection = null
    prepared.dispose()
    page.loop.repaint()
  }
}
