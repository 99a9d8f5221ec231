import {
  type Color,
  type DirectionalLight,
  type Group,
  type HemisphereLight,
  type Light,
  Vector3,
} from 'three'

/** What a lamp throws on surfaces that face it, on average over all that there are, and how far that leans its way. */
const LAMP = Object.freeze({ even: 0.25, leaning: 0.5 })

const direction = new Vector3()
const target = new Vector3()
const even = new Vector3()
/** For red, green and blue: where that light comes from, as far as it comes from anywhere. */
const leaning = [new Vector3(), new Vector3(), new Vector3()] as const

/** The lamps and the sky that are there besides the key, which comes first, and `soft`. */
export function fillsOf(lights: Group, soft: HemisphereLight | null): Light[] {
  return lights.children
    .slice(1)
    .filter((light): light is Light => light !== soft && (isLamp(light) || isSky(light)))
}

/** Makes `soft` shine as all the fills do together, which costs the phone no more than the sky alone. */
export function foldFills(lights: Group, soft: HemisphereLight): void {
  even.set(0, 0, 0)
  for (const channel of leaning) channel.set(0, 0, 0)
  lights.updateMatrixWorld(true)
  for (const light of fillsOf(lights, soft)) {
    if (isLamp(light)) addLamp(light)
    else addSky(light as HemisphereLight)
  }
  const from = soft.position.set(0, 0, 0)
  for (const channel of leaning) from.add(channel)
  from.normalize()
  const lean = leaning.map((channel) => channel.dot(from)) as [number, number, number]
  soft.color.setRGB(even.x + lean[0], even.y + lean[1], even.z + lean[2])
  const below = lean.map((share, k) => Math.max(0, even.getComponent(k) - share)) as [number, number, number]
  soft.groundColor.setRGB(...below)
}

const isLamp = (light: object): light is DirectionalLight => 'isDirectionalLight' in light
const isSky = (light: object): boolean => 'isHemisphereLight' in light

function addLamp({ matrixWorld, target: aim, color, intensity }: DirectionalLight): void {
  aim.updateMatrixWorld()
  direction.setFromMatrixPosition(matrixWorld).sub(target.setFromMatrixPosition(aim.matrixWorld)).normalize()
  channelsOf(color).forEach((share, k) => {
    even.setComponent(k, even.getComponent(k) + LAMP.even * share * intensity)
    leaning[k].addScaledVector(direction, LAMP.leaning * share * intensity)
  })
}

function addSky({ matrixWorld, color, groundColor, intensity }: HemisphereLight): void {
  direction.setFromMatrixPosition(matrixWorld).normalize()
  const ground = channelsOf(groundColor)
  channelsOf(color).forEach((share, k) => {
    even.setComponent(k, even.getComponent(k) + 0.5 * (share + ground[k]) * intensity)
    leaning[k].addScaledVector(direction, 0.5 * (share - ground[k]) * intensity)
  })
}

const channelsOf = ({ r, g, b }: Color): readonly [number, number, number] => [r, g, b]
