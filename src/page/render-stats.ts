/** How a picture of her came out. A blank one covers next to nothing, a flat silhouette hardly deviates. */
export interface RenderStats {
  /** The part of the picture that shows her. */
  readonly coverage: number
  /** The mean brightness of that part, 0 to 255, and its standard deviation. */
  readonly luminance: number
  readonly deviation: number
}

const SEEN = 24 // alpha
/** How bright each colour looks. */
const LUMA = [0.2126, 0.7152, 0.0722] as const

/** Judges a rendered picture, given as a data URL. */
export async function renderStats(picture: string): Promise<RenderStats> {
  const image = new Image()
  image.src = picture
  try {
    await image.decode()
  } catch {
    throw new Error('Thumbnail could not be read')
  }
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(image, 0, 0)
  return statsOf(context.getImageData(0, 0, canvas.width, canvas.height).data)
}

/** Four bytes a pixel. */
export function statsOf(pixels: Uint8ClampedArray): RenderStats {
  let covered = 0
  let sum = 0
  let squares = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3] < SEEN) continue
    const light = LUMA[0] * pixels[at] + LUMA[1] * pixels[at + 1] + LUMA[2] * pixels[at + 2]
    covered++
    sum += light
    squares += light * light
  }
  if (covered === 0) return { coverage: 0, luminance: 0, deviation: 0 }
  const luminance = sum / covered
  const deviation = Math.sqrt(Math.max(0, squares / covered - luminance * luminance))
  return { coverage: (4 * covered) / pixels.length, luminance, deviation }
}
