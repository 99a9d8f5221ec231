import { add, cross, mix3, normalize, type Vec3 } from '../forms/vec3'
import type { Look, Surface } from '../gltf/model'
import { type Loft, loft } from '../mesh/loft'
import { smoothNormals } from '../mesh/mesh'
import { PALETTE } from './coat'
import { EYE, EYE_AHEAD } from './forms'
import { carried } from './skin'

/** Face channels that bring out what a clip needs: at 0 it has no size, at 1 it is where she holds or wears it. */
export const PROPS = {
  gift: 'giftShown',
  shades: 'shadesShown',
  hat: 'hatShown',
  pompom: 'pompomShown',
} as const

/** Whatever she can bring out. */
export const props = (): Surface[] => [gift(), ...shades(), hat(), pompom()]

/** Of all that is neither fur nor gold, each in colours of its own: each look more is drawn by itself in every frame. */
export const LOOK: Look = { name: 'trimmings', roughness: 0.48 }

type Colour = (u: number, v: number) => Vec3

/** A toy on `carrier` that grows out of one point of its own, `from`: out of her body, or back into it, it would cut through. */
function broughtOut(
  { mesh, places }: Loft,
  channel: string,
  carrier: string,
  from: Vec3,
  colour: Colour,
): Surface {
  return {
    look: LOOK,
    mesh: { positions: mesh.positions.map((_, i) => from[i % 3]), triangles: mesh.triangles },
    normals: smoothNormals(mesh),
    colours: places.flatMap(([u, v]) => [...colour(u, v)]),
    weights: carried(places.length, () => ({ [carrier]: 1 })),
    shapes: new Map([[channel, { positions: mesh.positions.map((v, i) => v - from[i % 3]) }]]),
  }
}

/** Metres at rest, where up and ahead of her reared body are ahead and down. */
const GIFT = { middle: [0, 0.031, 0.032], width: 0.074, height: 0.068, depth: 0.022 } as const

/** A plump heart that she can give away. No pose of a dog's short forelegs is read as one. */
function gift(): Surface {
  /** Round the outline and from its front to its back. */
  const heart = (u: number, v: number): Vec3 => {
    const [round, over] = [2 * Math.PI * u, Math.PI * v]
    const across = Math.sin(round) ** 3
    const up =
      (13 * Math.cos(round) - 5 * Math.cos(2 * round) - 2 * Math.cos(3 * round) - Math.cos(4 * round)) / 15
    const wide = Math.sin(over) ** 0.8
    const [x, y, z] = GIFT.middle
    return [x + GIFT.width * across * wide, y - GIFT.depth * Math.cos(over), z + GIFT.height * up * wide]
  }
  const mesh = loft(heart, { around: 44, along: 6, closed: true })
  return broughtOut(mesh, PROPS.gift, 'spine_02.x', GIFT.middle, () => PALETTE.gift)
}

/** Metres; `off` is from the eye's middle to the lens. */
const SHADES = {
  width: 0.043,
  height: 0.034,
  thick: 0.003,
  off: 0.046,
  bent: 5,
  drop: 0.003,
  bridge: 0.0035,
} as const

/**
 * They come out of her head, which hides them until they are nearly in place: from outside one would see them grow. They
 * have a long way there, from the back of her crown, so that they pass her eyes fast: her pupils come through meanwhile.
 */
const SHADES_FROM: Vec3 = [0, 0.4, 0]

/** Sunglasses, wide enough for her eyes. They sit on her nose: temples would run through the fur of her cheeks. */
function shades(): Surface[] {
  const [x, y, z] = EYE.centre.map((v, k) => v + SHADES.off * EYE_AHEAD[k]) as unknown as Vec3
  const { sin, cos, sign, abs, PI } = Math
  const [out, ahead] = [cos(EYE.outward), sin(EYE.outward)]
  const lens =
    (side: 1 | -1) =>
    (u: number, v: number): Vec3 => {
      const [round, over] = [2 * PI * u, PI * v]
      const rim = sin(over) ** 0.4
      // A flat brow and a round cheek.
      const up = SHADES.height * rim * sin(round) * (sin(round) > 0 ? 0.8 : 1)
      const across = SHADES.width * rim * sign(cos(round)) * abs(cos(round)) ** 0.8
      const deep = SHADES.thick * cos(over) - SHADES.bent * (across ** 2 + up ** 2)
      return [side * (x + out * across + ahead * deep), y - SHADES.drop + up, z - ahead * across + out * deep]
    }
  const half = x - out * SHADES.width * 0.8
  const bridge = (u: number, v: number): Vec3 => {
    const [round, r] = [2 * PI * u, SHADES.bridge * sin(PI * v) ** 0.3]
    return [
      half * (2 * v - 1),
      y + SHADES.height * 0.28 + r * cos(round),
      z + ahead * SHADES.width - 0.007 + r * sin(round),
    ]
  }
  const worn = (part: Loft, colour: Colour) => broughtOut(part, PROPS.shades, 'head.x', SHADES_FROM, colour)
  return [
    ...([1, -1] as const).map((side) =>
      // Lighter towards her cheeks, inside a dark rim.
      worn(loft(lens(side), { around: 28, along: 4, closed: true }), (u, v) =>
        mix3(PALETTE.shades, PALETTE.tint, v < 0.3 ? 0.5 - 0.5 * sin(2 * PI * u) * sin(PI * v) ** 0.4 : 0),
      ),
    ),
    worn(loft(bridge, { around: 5, along: 3, closed: true }), () => PALETTE.shades),
  ]
}

/**
 * A top hat's outline from its middle below to its middle above: radius and height, metres. Its brim slopes down like
 * the head below it, or her fur would come through beside the crown.
 */
const HAT_OUTLINE = [
  [0, 0],
  [0.058, 0.001],
  [0.061, 0.004],
  [0.057, 0.0065],
  [0.0365, 0.0115],
  [0.036, 0.0117],
  [0.035, 0.0225],
  [0.035, 0.023],
  [0.038, 0.059],
  [0.036, 0.062],
  [0, 0.062],
] as const
/** Where it sits, and how far it is tipped over her brow and to her left. Metres, radians. */
const HAT = { at: [0.022, 0.4125, 0.066], over: 0.1, aside: 0.18 } as const
/**
 * It comes flying over the back of her head, and goes the same way: straight from behind her head, half of it went through her
 * skull, and out of her head it would be a stub on her crown. It waits no higher than her crown and no farther back than her
 * body: unseen as it is there, it is measured with her.
 */
const HAT_FROM: Vec3 = [0, 0.415, -0.21]

function hat(): Surface {
  const rings = HAT_OUTLINE.length - 1
  const felt = (u: number, v: number): Vec3 => {
    const [radius, height] = HAT_OUTLINE[Math.round(v * rings)]
    const [x, z] = [radius * Math.cos(2 * Math.PI * u), radius * Math.sin(2 * Math.PI * u)]
    return [
      HAT.at[0] + x + HAT.aside * height,
      HAT.at[1] + height - HAT.aside * x - HAT.over * z,
      HAT.at[2] + z + HAT.over * height,
    ]
  }
  const band = (_: number, v: number) =>
    [5, 6].includes(Math.round(v * rings)) ? PALETTE.collar : PALETTE.shades
  return broughtOut(
    loft(felt, { around: 18, along: rings, closed: true }),
    PROPS.hat,
    'head.x',
    HAT_FROM,
    band,
  )
}

/** Metres at rest; it covers her toes. */
const POMPOM = { middle: [-0.057, 0.02, 0.082], reach: 0.07, thick: 0.01, strands: 54 } as const

/** What she cheers with: a bare paw thrown up asks for a high five. */
function pompom(): Surface {
  const { strands, middle, reach, thick } = POMPOM
  const positions: number[] = []
  const triangles: number[] = []
  const places: [number, number][] = []
  for (let i = 0; i < strands; i++) {
    // Evenly all round, each a little longer or shorter than the next.
    const [up, round] = [1 - (2 * i + 1) / strands, i * Math.PI * (3 - Math.sqrt(5))]
    const level = Math.sqrt(1 - up * up)
    const out: Vec3 = [level * Math.cos(round), level * Math.sin(round), up]
    const aside = normalize(cross(out, [0.3, 1, 0.2]))
    const across = cross(out, aside)
    const root = add(middle, out, reach * 0.3)
    for (const turn of [0, 2.1, 4.2])
      positions.push(...add(add(root, aside, thick * Math.cos(turn)), across, thick * Math.sin(turn)))
    positions.push(...add(middle, out, reach * (1 - 0.1 * (i % 3))))
    const base = i * 4
    triangles.push(base, base + 1, base + 3, base + 1, base + 2, base + 3, base + 2, base, base + 3)
    places.push([i, 0], [i, 0], [i, 0], [i, 1])
  }
  const mesh = { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) }
  return broughtOut({ mesh, places }, PROPS.pompom, 'fore_paw.r', middle, (strand) =>
    strand % 2 ? PALETTE.medal : PALETTE.collar,
  )
}
