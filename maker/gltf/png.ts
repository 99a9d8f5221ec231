import { PNG } from 'pngjs'

/** A picture in memory: four bytes a pixel (red, green, blue, alpha), rows from the top. */
export interface Picture {
  readonly width: number
  readonly height: number
  readonly pixels: Uint8Array
}

/** The picture as a PNG file; without an alpha channel when `opaque`. */
export function png({ width, height, pixels }: Picture, opaque = false): Uint8Array {
  const image = new PNG({ width, height })
  image.data.set(pixels)
  return PNG.sync.write(image, {
    deflateLevel: 9,
    deflateStrategy: 0,
    filterType: 2,
    colorType: opaque ? 2 : 6,
    inputHasAlpha: true,
  })
}

/** A linear light value in 0..1 as the sRGB byte that stands for it. */
export function toSrgb(linear: number): number {
  const v = Math.min(1, Math.max(0, linear))
  return Math.round(255 * (v <= 0.0031308 ? v * 12.92 : 1.055 * v ** (1 / 2.4) - 0.055))
}

/** "#EBAB70" as linear light, three numbers in 0..1. */
export function linear(hex: string): readonly [number, number, number] {
  return [1, 3, 5].map((at) => {
    const c = Number.parseInt(hex.slice(at, at + 2), 16) / 255
    return c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
}

/** "#EBAB70" as the numbers a picture is painted with: sRGB, 0..1. */
export const srgb = (hex: string): readonly [number, number, number] =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as [number, number, number]
