import { HAND_KEYS, isHeld, type LookSelection } from '../options/look-selection'
import type { ProposedLook } from './address'
import { post, tellUser } from './bridge'
import { giveUp, withOwed } from './owed-look'
import type { Page } from './page'
import { restingLook } from './usual-look'

const KIND = /^(body|outfit|prop|accessory|expression|lighting|texture:[\w-]{1,40})$/
const VALUE_LENGTH = 120
const CLOTHES = /^(outfit|accessory|texture:)/
/** What a whole look always chooses. Her eyes and hair are hers in any clothes. */
const OF_A_LOOK = ['outfit', 'garments', 'accessory']

/** Changes one thing about her look. What she doesn't have is dropped, so that her default shows. */
export function choose(page: Page, kind: string, value: unknown, automatic: boolean): boolean {
  const options = page.avatar?.options
  if (!options || typeof value !== 'string' || value.length > VALUE_LENGTH || !KIND.test(kind)) return false
  const next: Record<string, unknown> = { ...options.selection, [kind]: value }
  if (kind === 'body') {
    page.moods.stopClip()
    for (const hands of HAND_KEYS) delete next[hands]
    if (next.prop === page.stanceProp) delete next.prop
  }
  if (kind === 'body' || kind === 'prop') page.stanceProp = null
  // A combination of garments would still decide what she wears.
  if (kind === 'outfit') delete next.garments
  // "Holding a rifle" holds one, and a rifle is held in that pose.
  const prop = options.props.find(({ id, pose }) =>
    kind === 'body' ? pose === value : kind === 'prop' && id === value,
  )
  if (prop && isHeld(prop, options.poses)) {
    Object.assign(next, { prop: prop.id, body: prop.pose, hands: prop.hands })
    delete next.leftHand
    delete next.rightHand
    if (kind === 'body') page.stanceProp = prop.id
  }
  if (!automatic && kind !== 'body') page.studios.stylist?.dress()
  changeLook(page, value, () => {
    options.select(kind === 'prop' ? restingLook(options, next, page.usualLook.body) : next)
  })
  page.moods.stir()
  page.loop.repaint()
  if (CLOTHES.test(kind)) overtakeLooks(page)
  if (automatic) page.studios.tellMenus()
  else
    keepChoice(page, () => {
      giveUp(page, kind)
      keepForNextTime(page)
    })
  return true
}

/** Has her leave a stance that came with a prop, and put that down, before she takes a pose of another kind. */
export function leaveStanceProp(page: Page): void {
  const options = page.avatar?.options
  if (!options || page.stanceProp === null || options.selection.prop !== page.stanceProp) return
  page.stanceProp = null
  options.select(restingLook(options, { ...options.selection, prop: '' }, page.usualLook.body))
  keepChoice(page, keepForNextTime)
}

/** What she puts on now becomes part of the look that she tries. One that is still on its way doesn't come over it. */
function overtakeLooks(page: Page): void {
  const { looks } = page.studios
  if (isTryingOn(page)) looks?.revise()
  else if (looks?.state.busy) looks.abandon()
}

const isTryingOn = ({ studios }: Page): boolean => studios.looks?.session?.recipe != null

/** What is chosen during a try-on is kept, or put back, with the look that she tries. */
function keepChoice(page: Page, keep: (page: Page) => void): void {
  if (isTryingOn(page)) page.studios.tellMenus()
  else keep(page)
}

/**
 * She isn't drawn while something that she wears is missing: when what a change brings can't be had, she goes back to
 * the look that she was last changed from with all of it there. `id` is what was chosen; a whole look has none.
 */
function changeLook(page: Page, id: string | null, change: () => void): void {
  const { options, resources } = page.avatar!
  if (resources?.ready) {
    page.wholeLook = options!.selection
    page.wholeKept = page.kept
    page.wholeOwed = page.owed
  }
  change()
  void goBackWithout(page, id)
}

async function goBackWithout(page: Page, id: string | null): Promise<void> {
  const { options, resources, height, poseDirector } = page.avatar!
  const chosen = options!.selection
  try {
    await resources?.update(page.quality, height, true)
  } catch {
    if (options!.selection !== chosen) return
    const { outfits, props, accessories } = options!.catalogue()
    const missing = [...outfits, ...props, ...accessories].find((entry) => entry.id === id)
    tellUser(`${missing?.label ?? 'This look'} could not be loaded`)
    options!.select({ ...page.wholeLook, performance: page.quality })
    page.loop.repaint()
    if (isTryingOn(page)) page.studios.tellMenus()
    else keepAsBefore(page)
    return
  }
  await poseDirector?.refit()
}

/** Puts her usual look on again. False before she is here. */
export function resetLook(page: Page): boolean {
  const options = page.avatar?.options
  if (!options) return false
  page.moods.stopClip()
  changeLook(page, null, () => page.wear(options, page.usualLook))
  page.moods.stir()
  page.loop.repaint()
  page.kept = null
  page.owed = []
  post('look', { reset: true, catalogue: page.studios.catalogue() })
  return true
}

/** Lets the app keep her look; it comes back with the page's address. */
export function keepForNextTime(page: Page, look = page.avatar?.options?.selection ?? {}): void {
  const selection = withOwed(page, lookOf(look))
  page.kept = selection
  post('look', { selection, catalogue: page.studios.catalogue() })
}

/** The same of a whole look that the user has chosen: the clothes that she couldn't come in are given up for it. */
export function keepChosen(page: Page, look?: LookSelection): void {
  giveUp(page, ...OF_A_LOOK)
  keepForNextTime(page, look)
}

/** Without what belongs to the phone. */
function lookOf(selection: LookSelection): ProposedLook {
  const {
    performance: _performance,
    playTransitions: _transitions,
    followCursor: _cursor,
    ...look
  } = selection
  return { ...look }
}

/**
 * Something that was chosen can't be had: the app keeps what it kept before. That may be another look than she wears,
 * when she couldn't come in it.
 */
export function keepAsBefore(page: Page): void {
  const { wholeKept } = page
  page.owed = page.wholeOwed
  if (!wholeKept) {
    keepForNextTime(page)
    return
  }
  page.kept = wholeKept
  post('look', { selection: wholeKept, catalogue: page.studios.catalogue() })
}
