import { Vector3 } from 'three'
import { askForPacks, textureKey } from '../options/appearance-packs'
import type { Avatar3D } from '../renderer/avatar3d'
import { keepMeasures } from '../renderer/kept-measures'
import { warmFace, warmUp, warmWardrobe } from '../renderer/warm-up'
import { BUDGETS } from '../stage/quality'
import type { ProposedLook } from './address'
import { messageOf, post, tellUser } from './bridge'
import { type CharacterInfo, characterFolder, characterInfo, damaged } from './character'
import { keepAsBefore } from './choose'
import { watchPicture } from './lost-picture'
import { owe, wearWhatComes } from './owed-look'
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
  let lost = ''
  try {
    // On its way while her canvas is made.
    const known = Promise.all([characterInfo(page.address.slug), usualLook(page.address.slug)])
    known.catch(() => {}) // Whoever waits for it hears.
    avatar = createAvatar(page)
    await loadAvatar(page, avatar, await known)
    lost = (await dress(page, avatar)).join(' and ')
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
  if (lost) tellUser(`${lost} could not be loaded yet`)
  // A colour has been told of by itself.
  else if (avatar.missing.length > page.owed.length) tellUser(INCOMPLETE)
  void bringTheRest(page, avatar)
  // Her first picture may take a slow phone longer than that. It isn't seen before the frame that draws it is over.
  await nextFrame()
  await nextFrame()
  // Her mouth's model loads now, so that her first reply doesn't wait for it.
  page.voice.lipSync()
  const shapes = bringShapes(page, avatar)
  await sleep(ARRIVED)
  void keepMeasures(avatar.model!)
  void avatar.resources?.sharpen()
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
function tellRefusals(page: Page, avatar: Avatar3D): void {
  const { appearance } = avatar
  if (!appearance) return
  appearance.onRefusal = (item) => {
    tellUser(`${item.label} could not be loaded`)
    const key = item.kind === 'expression' ? item.kind : textureKey(item)
    // She was to come in it, and nobody has just chosen it.
    if ((page.wholeKept ?? page.usualLook)[key] === item.id) owe(page, avatar, { [key]: item.id })
    else if (page.avatar) keepAsBefore(page)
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

/** Puts on the look the app kept for her, or her usual one. Gives what of it is missing, in words for the user. */
async function dress(page: Page, avatar: Avatar3D): Promise<string[]> {
  // Only now is it known who she is, and some characters have profiles of their own.
  page.qualify(avatar)
  return wearWhatComes(page, avatar, page.address.look ?? page.usualLook)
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
