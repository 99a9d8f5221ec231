import type { Avatar3D } from '../renderer/avatar3d'
import { BUDGETS } from '../stage/quality'
import { messageOf, post } from './bridge'
import { type CharacterInfo, characterFolder, characterInfo } from './character'
import { watchPicture } from './lost-picture'
import type { Page } from './page'
import { usualLook } from './usual-look'

/** Brings her onto the stage. The app hears of it: `ready`, or `error` with what went wrong. */
export async function startUp(page: Page): Promise<void> {
  try {
    const avatar = await loadAvatar(page)
    await dress(page, avatar)
    attachPoses(page, avatar)
    enter(page, avatar)
    await page.studios.open()
    post('ready', { clips: [...(avatar.motion?.clips.keys() ?? [])], catalogue: page.studios.catalogue() })
  } catch (error) {
    page.avatar = null
    post('error', { message: messageOf(error) })
    return
  }
  // Her mouth's model loads now, so that her first reply doesn't wait for it.
  page.voice.prepare()
  page.begin()
}

async function loadAvatar(page: Page): Promise<Avatar3D> {
  const renderer = window.PellitonAvatar3D
  if (!renderer?.supported()) throw new Error('WebGL is not available')
  const { slug } = page.address
  const info = await characterInfo(slug)
  const avatar = renderer.create(page.pixelSize)
  watchPicture(avatar.canvas)
  page.qualify(avatar)
  await avatar.load(characterFolder(slug) + info.model, loadOptions(page, info))
  tellRefusals(page, avatar)
  return avatar
}

/** A colour or face whose file is broken: she is back in what she wore, and the menus are to show that. */
function tellRefusals(page: Page, { appearance }: Avatar3D): void {
  if (!appearance) return
  appearance.onRefusal = ({ label }) => {
    post('notice', { message: `${label} could not be loaded`, user: true })
    post('look', { catalogue: page.studios.catalogue() })
  }
}

function loadOptions(page: Page, { resources, pose, yaw, motions, appearance }: CharacterInfo) {
  const folder = characterFolder(page.address.slug)
  return {
    resources,
    pose,
    yaw,
    performance: page.quality,
    textureLimit: BUDGETS[page.quality].textures,
    motionLibrary: folder + motions,
    appearanceLibrary: appearance && folder + appearance,
  }
}

/** Puts on the look the app kept for her, or her usual one, and waits for its textures. */
async function dress(page: Page, avatar: Avatar3D): Promise<void> {
  const { slug, look: kept } = page.address
  page.usualLook = await usualLook(slug)
  // Only now is it known who she is, and some characters have profiles of their own.
  page.qualify(avatar)
  const { options, resources } = avatar
  if (options) page.wear(options, kept ?? page.usualLook)
  await resources?.update(page.quality, avatar.height, true)
}

/** She does without held poses when their director can't be built. */
function attachPoses({ collaborators }: Page, avatar: Avatar3D): void {
  try {
    avatar.poseDirector = collaborators.poseDirector?.(avatar) ?? null
  } catch (error) {
    post('warning', { message: `poses: ${messageOf(error)}` })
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
