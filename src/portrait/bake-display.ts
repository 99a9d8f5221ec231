import { DataUtils } from 'three'
import { unit } from '../skeleton/easing'
import { filmicDisplay, LOG2_DOMAIN, TABLE_SIDE } from './display-curve'
import type { Channels, DisplayTransform } from './portrait-settings'

/**
 * The table of a display transform: for linear light on a grid, what the screen shows. Half floats, four a
 * texel, red running fastest. Made with the page, never by it.
 */
export function displayTable(name: DisplayTransform): Uint8Array {
  const side = TABLE_SIDE[name]
  const places = Array.from({ length: side }, (_, n) => n / (side - 1))
  const scale = places.map(name === 'filmic' ? filmicDisplay : lightAt)
  const develop = name === 'filmic' ? () => {} : developAgx
  const texels = new Uint16Array(side ** 3 * 4).fill(DataUtils.toHalfFloat(1))
  const colour = new Float64Array(3)
  let at = 0
  for (let blue = 0; blue < side; blue++)
    for (let green = 0; green < side; green++)
      for (let red = 0; red < side; red++) {
        colour[0] = scale[red]
        colour[1] = scale[green]
        colour[2] = scale[blue]
        develop(colour)
        for (let channel = 0; channel < 3; channel++)
          texels[at + channel] = DataUtils.toHalfFloat(colour[channel])
        at += 4
      }
  return new Uint8Array(texels.buffer)
}

/** Linear light at a place of the domain. */
const lightAt = (place: number): number => 2 ** (LOG2_DOMAIN[0] + (LOG2_DOMAIN[1] - LOG2_DOMAIN[0]) * place)

type Matrix = readonly [Channels, Channels, Channels]

/** From the screen's primaries to the wider ones that the film works in, and back. */
const WIDE: Matrix = [
  [0.6274, 0.3293, 0.0433],
  [0.0691, 0.9195, 0.0113],
  [0.0164, 0.088, 0.8956],
]
const NARROW: Matrix = [
  [1.6605, -0.5876, -0.0728],
  [-0.1246, 1.1329, -0.0083],
  [-0.0182, -0.1006, 1.1187],
]
/** Mixes the channels before the curve, so that strong colours pale as they get brighter, and parts them again. */
const INSET: Matrix = [
  [0.856627153315983, 0.0951212405381588, 0.0482516061458583],
  [0.137318972929847, 0.761241990602591, 0.101439036467562],
  [0.11189821299995, 0.0767994186031903, 0.811302368396859],
]
const OUTSET: Matrix = [
  [1.1271005818144368, -0.11060664309660323, -0.016493938717834573],
  [-0.1413297634984383, 1.157823702216272, -0.016493938717834257],
  [-0.14132976349843826, -0.11060664309660294, 1.2519364065950405],
]

/** Coefficients of the curve from the highest power down. */
const CONTRAST = [15.5, -40.14, 31.96, -6.868, 0.4298, 0.1191, -0.00232]

/** Linear light into what the screen shows, in place: two million times for one table. */
function developAgx(colour: Float64Array): void {
  mix(colour, WIDE)
  mix(colour, INSET)
  for (let i = 0; i < 3; i++) {
    const place = (Math.log2(Math.max(colour[i], 1e-10)) - LOG2_DOMAIN[0]) / (LOG2_DOMAIN[1] - LOG2_DOMAIN[0])
    colour[i] = CONTRAST.reduce((sum, coefficient) => sum * unit(place) + coefficient, 0)
  }
  mix(colour, OUTSET)
  for (let i = 0; i < 3; i++) colour[i] = Math.max(0, colour[i]) ** 2.2
  mix(colour, NARROW)
  for (let i = 0; i < 3; i++) colour[i] = encoded(unit(colour[i]))
}

function mix(colour: Float64Array, [red, green, blue]: Matrix): void {
  const [r, g, b] = colour
  colour[0] = red[0] * r + red[1] * g + red[2] * b
  colour[1] = green[0] * r + green[1] * g + green[2] * b
  colour[2] = blue[0] * r + blue[1] * g + blue[2] * b
}

/** Linear light as sRGB stores it. */
const encoded = (value: number): number =>
  value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055
