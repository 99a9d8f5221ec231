import { Vector3 } from 'three'
import { askForPacks } from '../options/appearance-packs'
import type { Avatar3D } from '../renderer/avatar3d'
import { keepMeasures } from '../renderer/kept-measures'
import { warmFace, warmUp, warmWardrobe } from '../renderer/warm-up'
import { BUDGETS } from '../stage/quality'
import type { ProposedLook } from './address'
import { messageOf, post, tellUser } from './bridge'
import { type CharacterInfo, characterFolder, characterInfo, damaged } from './character'
import { keepAsBefore, missingColours } from './choose'
import { watchPicture } from './lost-picture'
import type { Page } from './page'
import { nextFrame, restAfter, sleep } from './sleep'
import { bringSculpts, bringShapes, bringTheRest } from './the-rest'
import { usualLook } from './usual-look'

/** She comes in textures no larger than this (pixels): what is finer, her first picture can do without. */
const FIRST_TEXTURES = 512
const NO_GRAPHICS = 'WebGL is not available'
const INCOMPLETE = 'Not all of what she has could be loaded. The rest follows as soon as it can be had.'
/** How long the page may be held up at once while she is made ready. */
const HELD_UP = 30 // ms
/** How long she has the phone to herself before anything is made ready that her first picture doesn't show. */
const ARRIVED = 1000 // ms

/** Brings her onto the stage. The app hears of it: `ready`, or `error` with what went wrong. */
export async function startUp(page: Page): Promise<void> {
  let avatar: Avatar3D | null = null
  try {
    // On its way while her canvas is made.
    const known = Promise.all([characterInfo(page.address.slug), usualLook(page.address.slug)])
    known.catch(() => {}) // Whoever waits for it hears.
    avatar = createAvatar(page)
    await loadAvatar(page, avatar, await known)
    await dress(page, avatar)
    if (!avatar.poseDirector && avatar.missing.length === 0)
      post('warning', { message: 'poses: This character has no pose controls' })
    enter(page, avatar)
    // The app looks up what it keeps for her meanwhile.
    const open = page.studios.open()
    const warm = warmUp(avatar, restAfter(HELD_UP))
    await open
    post('ready', { clips: [...(avatar.motion?.clips.keys() ?? [])], catalogue: page.studios.catalogue() })
    await warm
  } catch (error) {
    page.avatar = null
    avatar?.dispose()
    post('error', { message: messageOf(error) })
    return
  }
  page.begin()
  if (avatar.missing.length > 0) tellUser(INCOMPLETE)
  void bringTheRest(page, avatar)
  // Her first picture may take a slow phone longer than that. It isn't seen before the frame that draws it is over.
  await nextFrame()
  await nextFrame()
  // Her mouth's model loads now, so that her first reply doesn't wait for it.
  page.voice.lipSync()
  const shapes = bringShapes(page, avatar)
  await sleep(ARRIVED)
  void keepMeasures(avatar.model!)
  avatar.resources?.sharpen()
  void avatar.modelTextures?.pack(avatar)
  await shapes
  await bringSculpts(page, avatar)
  await warmFace(avatar, nextFrame)
  for (const _ of avatar.handLayer?.measureSkin() ?? []) await nextFrame()
  await warmWardrobe(avatar, nextFrame)
}

/** Asking beforehand whether this phone can draw her would take a second graphics context. */
function createAvatar({ pixelSize }: Page): Avatar3D {
  try {
    return window.PellitonAvatar3D!.create(pixelSize)
  } catch {
    throw new Error(NO_GRAPHICS)
  }
}

async function loadAvatar(
  page: Page,
  avatar: Avatar3D,
  [info, usual]: [CharacterInfo, ProposedLook],
): Promise<void> {
  const { slug } = page.address
  page.usualLook = usual
  watchPicture(avatar)
  page.qualify(avatar)
  const options = loadOptions(page, info)
  const { appearanceLibrary: packs } = options
  const built = () => packs && askForPacks(packs, page.address.look ?? usual)
  await avatar.load(characterFolder(slug) + info.model, { ...options, built }).catch(damaged)
  const { x, y, z } = avatar.bounds.getSize(new Vector3())
  // An empty box has no size, nor has one of a single point.
  if (!(x + y + z > 0)) damaged('There is nothing in it to show.')
  tellRefusals(page, avatar)
}

/** A colour or face that can't be had: she is back in what she wore, and that is the look to keep. */
function tellRefusals(page: Page, { appearance }: Avatar3D): void {
  if (!appearance) return
  appearance.onRefusal = ({ label }) => {
    post('notice', { message: `${label} could not be loaded`, user: true })
    // Until she is here nobody has chosen anything: what she came in stays kept, its file may be there the next time.
    if (page.avatar) keepAsBefore(page)
  }
}

function loadOptions(page: Page, { resources, pose, yaw, motions, appearance }: CharacterInfo) {
  const folder = characterFolder(page.address.slug)
  const { expression } = page.address.look ?? page.usualLook
  return {
    resources,
    pose,
    yaw,
    performance: page.quality,
    textureLimit: BUDGETS[page.quality].textures,
    firstTextures: FIRST_TEXTURES,
    shapesLater: !expression || expression === 'neutral',
    motionLibrary: folder + motions,
    appearanceLibrary: appearance && folder + appearance,
  }
}

/**
 * Puts on the look the app kept for her, or her usual one, and waits for its textures. When that can't be had she wears
 * another for this start, and the app keeps what it has.
 */
async function dress(page: Page, avatar: Avatar3D): Promise<void> {
  const { look: kept } = page.address
  // Only now is it known who she is, and some characters have profiles of their own.
  page.qualify(avatar)
  const comes = await wears(page, avatar, kept ?? page.usualLook)
  // Nobody misses a colour of hers that they never chose: it comes with the rest.
  const isWhole = comes && !(kept && Object.keys(missingColours(page, avatar)).length > 0)
  if (!isWhole) tellUser('Her last look could not be loaded')
  if (comes) return
  if (!kept || !(await wears(page, avatar, page.usualLook))) {
    // What she came in is here, or she wouldn't have loaded.
    if (avatar.options) page.wear(avatar.options, {})
    await avatar.resources?.update(page.quality, avatar.height, true)
  }
  page.stopgap = avatar.options?.selection ?? null
}

/** Puts a look on her. False when a file of it can't be had. */
async function wears(
  page: Page,
  { options, resources, height }: Avatar3D,
  look: ProposedLook,
): Promise<boolean> {
  if (options) page.wear(options, look)
  try {
    await resources?.update(page.quality, height, true)
    return true
  } catch {
    return false
  }
}

/** From here on the app's calls reach her. Her canvas is on the stage, still empty. */
function enter(page: Page, avatar: Avatar3D): void {
  const loadedHeight = avatar.height
  page.avatar = avatar
  page.view.attach(avatar)
  // The web view may have been laid out while she was loading, and the user may have picked another quality.
  const { width, height } = page.pixelSize
  if (avatar.renderProfile.performance !== page.quality) page.requalify(avatar)
  else {
    avatar.resize(width, height)
    if (height > loadedHeight) page.refine(height)
  }
  document.getElementById('stage')!.replaceChildren(avatar.canvas)
}
