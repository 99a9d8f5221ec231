import { DataUtils, Vector3 } from 'three'
import { CUBE_SIZES, lightOf, stepsOf } from '../../src/renderer/view/mirrored-light'
import type { Vec3 } from '../forms/vec3'

/** How bright it is in a direction, or how bright in red, green and blue. */
export type Light = (direction: Vector3) => number | Vec3

/** A cube's texels, face by face. */
interface Cube {
  /** Unit vectors, one after the other. */
  readonly directions: Float32Array
  /** How large each texel looks from the middle. */
  readonly shares: Float32Array
}

/** What surfaces mirror of the light around them, as the page takes it. */
export function mirroredFile(light: Light, looks: number): Uint8Array {
  const colours = mirrored(light, looks)
  const texels = [...colours[0]].flatMap((_, at) => [
    ...colours.map((steps) => DataUtils.toHalfFloat(lightOf(steps[at]))),
    DataUtils.toHalfFloat(1),
  ])
  return new Uint8Array(Uint16Array.from(texels).buffer)
}

/**
 * The same for each colour, in steps of light, from smooth surfaces to rough ones. The rendering library would draw it on
 * the page, before her first picture.
 * @param looks Across a texel, for small lamps.
 * @param softening Blurs the light, radians.
 */
export function mirrored(light: Light, looks: number, softening = 0): Uint8Array[] {
  const [first, ...rest] = CUBE_SIZES
  const around = cube(first)
  const near = Math.cos(3 * softening) // Light from farther away no longer counts.
  const soften = (cosine: number) => (cosine < near ? 0 : Math.exp((cosine - 1) / softening ** 2))
  const seen = look(light, first, looks)
  const sharp = softening ? gather(around, seen, around, soften) : seen
  const rough = rest.map((size, i) => {
    // As the library spreads roughness over the sizes.
    const alpha = (1 - Math.sqrt(1 - (i + 1) / rest.length)) ** 2
    return gather(around, sharp, cube(size), (cosine) =>
      cosine < 0 ? 0 : cosine / (1 + alpha ** 2 + (alpha ** 2 - 1) * cosine) ** 2,
    )
  })
  return sharp.map((_, colour) =>
    Uint8Array.from(
      [sharp, ...rough].flatMap((level) => [...level[colour]]),
      stepsOf,
    ),
  )
}

/** For each texel of `to` the mean of all light, weighted by the cosine of the angle between them. */
function gather(
  from: Cube,
  light: readonly Float32Array[],
  to: Cube,
  weigh: (cosine: number) => number,
): Float32Array[] {
  const { directions, shares } = from
  const gathered = light.map(() => new Float32Array(to.shares.length))
  for (let at = 0; at < to.shares.length; at++) {
    const [x, y, z] = to.directions.subarray(3 * at)
    let whole = 0
    for (let i = 0; i < shares.length; i++) {
      const weight = weigh(x * directions[3 * i] + y * directions[3 * i + 1] + z * directions[3 * i + 2])
      if (weight === 0) continue
      whole += weight * shares[i]
      for (let colour = 0; colour < light.length; colour++)
        gathered[colour][at] += weight * shares[i] * light[colour][i]
    }
    for (const sums of gathered) sums[at] /= whole
  }
  return gathered
}

function cube(size: number): Cube {
  const directions = new Float32Array(18 * size ** 2)
  const shares = new Float32Array(6 * size ** 2)
  for (let at = 0; at < shares.length; at++) {
    const direction = directionOf(at, size, 0.5, 0.5)
    shares[at] = direction.length() ** -3
    direction.normalize().toArray(directions, 3 * at)
  }
  return { directions, shares }
}

/** Each colour's light for a cube's texels; grey light has one. */
function look(light: Light, size: number, looks: number): Float32Array[] {
  const planes: Float32Array[] = []
  for (let at = 0; at < 6 * size ** 2; at++)
    for (let i = 0; i < looks ** 2; i++) {
      const [across, down] = [i % looks, Math.floor(i / looks)].map((step) => (step + 0.5) / looks)
      const seen = [light(directionOf(at, size, across, down).normalize())].flat()
      for (const [colour, value] of seen.entries()) {
        planes[colour] ??= new Float32Array(6 * size ** 2)
        planes[colour][at] += value / looks ** 2
      }
    }
  return planes
}

/** From the middle to a place within a texel. The library shows cubes that it hasn't drawn itself mirrored, left to right. */
function directionOf(at: number, size: number, across: number, down: number): Vector3 {
  const x = (2 * ((at % size) + across)) / size - 1
  const y = (2 * ((Math.floor(at / size) % size) + down)) / size - 1
  const face = [
    [-1, -y, -x],
    [1, -y, x],
    [-x, 1, y],
    [-x, -1, -y],
    [-x, -y, 1],
    [x, -y, -1],
  ][Math.floor(at / size ** 2)]
  return new Vector3(...face)
}
