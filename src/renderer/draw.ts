import { CustomToneMapping, type ToneMapping } from 'three'
import type { PerformanceProfile } from '../options/look-selection'
import type { PostMode } from '../stage/quality'
import type { Avatar3D } from './avatar3d'
import type { AvatarDiffusion, AvatarPortrait } from './slots'

/** How each portrait profile reaches the screen when nothing else asks. */
export const PORTRAIT_POST: Readonly<Record<PerformanceProfile, PostMode>> = Object.freeze({
  minimal: 'direct',
  eco: 'composite',
  balanced: 'composite',
  quality: 'full',
})

/** Draws the scene as it stands: every world matrix has to be up to date. */
export function draw(avatar: Avatar3D): void {
  const { scene } = avatar
  scene.matrixWorldAutoUpdate = false
  try {
    drawScene(avatar)
  } finally {
    scene.matrixWorldAutoUpdate = true
  }
}

/** Through the portrait's passes, in one tone-mapped pass, or plainly. */
function drawScene(avatar: Avatar3D): void {
  const portrait = avatar.appearance?.portrait
  const chain = portrait?.active ? portrait.diffusion : undefined
  if (!portrait || !chain?.ready) {
    avatar.renderer.render(avatar.scene, avatar.camera)
    return
  }
  const mode = postMode(avatar.renderProfile, portrait)
  if (mode !== 'direct') chain.prepare()
  if (mode === 'direct' || !chain.filmic) drawDirectly(avatar, chain)
  else chain.render(portrait.profile === 'quality' && mode !== 'composite')
}

/** A profile chosen for the portrait alone draws the way its own level would. */
function postMode({ performance, post }: Avatar3D['renderProfile'], { profile }: AvatarPortrait): PostMode {
  if (performance && performance !== profile) return PORTRAIT_POST[profile]
  return post || PORTRAIT_POST[profile]
}

/** One pass, with the display transform inside each material. */
function drawDirectly({ renderer, scene, camera, renderProfile }: Avatar3D, chain: AvatarDiffusion): void {
  if (chain.beauty) chain.release()
  const before = renderer.toneMapping
  renderer.toneMapping = (renderProfile.toneMapping as ToneMapping | undefined) ?? CustomToneMapping
  try {
    renderer.render(scene, camera)
  } finally {
    renderer.toneMapping = before
  }
}
