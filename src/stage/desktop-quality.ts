import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import { allowLevel, QUALITY, type Quality, type QualityLevel, qualityOf, renderingQuality } from './quality'

const MUCH_MEMORY = 16 // GB
const SMALLEST = 8 // pixels

export interface RenderDimensions {
  readonly width: number
  readonly height: number
  readonly pixelBudget: number
}

export interface DesktopScreen {
  readonly quality?: Quality
  readonly pixelRatio?: number
  readonly memoryGB?: number
  /** How many characters share the memory. */
  readonly characters?: number
}

/** The pixel size of her picture in a desktop window of that size in points. */
export function renderDimensions(
  width: number,
  height: number,
  { quality = 'balanced', pixelRatio = 1, memoryGB = 16, characters = 1 }: DesktopScreen = {},
): RenderDimensions {
  const level = QUALITY[quality]
  const pixelBudget = renderPixelBudget(level, characters, memoryGB)
  const density = Math.min(
    Math.max(1, pixelRatio),
    level.dprCap,
    level.cap / Math.max(width, height),
    Math.sqrt(pixelBudget / (width * height)),
  )
  const side = (points: number) => Math.max(SMALLEST, Math.floor(points * density))
  return { width: side(width), height: side(height), pixelBudget }
}

/** The most pixels one character's frame may have. */
export function renderPixelBudget({ pixels }: QualityLevel, characters = 1, memoryGB = 16): number {
  const [usual, large] = pixels
  return Math.floor((memoryGB > MUCH_MEMORY ? large : usual) / Math.max(1, characters))
}

/** The largest texture edge for so many characters. */
export function textureBudget(characters = 1, memoryGB = 16): number {
  const crowded = characters > 2
  if (memoryGB > MUCH_MEMORY) return crowded ? 2048 : 4096
  return crowded ? 1024 : 2048
}

/** Brings a character to a level with the desktop's own budgets; `pixels` is her height on screen. */
export async function applyAvatarQuality(
  avatar: Avatar3D,
  value: unknown,
  pixels = 800,
  look: LookSelection = avatar.options?.selection ?? {},
): Promise<Quality> {
  const quality = renderingQuality(value)
  const level = qualityOf(quality)
  allowLevel(avatar, quality, level.textures)
  avatar.options?.select({ ...look, performance: level.performance })
  avatar.appearance?.portrait?.quality(level.performance)
  await avatar.resources?.update(level.performance, pixels, true)
  return quality
}
