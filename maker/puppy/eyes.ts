import type { Document, Material } from '@gltf-transform/core'
import { KHRMaterialsSpecular } from '@gltf-transform/extensions'
import { bell, clamp, mix, smoothstep } from '../forms/curve'
import { noise } from '../forms/noise'
import { add, dot, mix3, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { jpeg } from '../gltf/jpeg'
import { merged } from '../gltf/merge'
import type { Look, Piece, Surface } from '../gltf/model'
import { linear, type Picture, toSrgb } from '../gltf/png'
import { type Loft, loft } from '../mesh/loft'
import { eachPoint, smoothNormals, vertexCount } from '../mesh/mesh'
import { bodyIn, SHAPES } from './body-shapes'
import { ingredients } from './feelings'
import { EYE } from './forms'
import { cutsIn, flattening, LID_POSES, seenFromEye } from './lids'
import { carried } from './skin'

/** How far the eyes themselves look outwards: a little less than their sockets, so that she doesn't squint. */
const LOOKING_OUT = EYE.outward * 0.75
/** How much smaller the iris gets in wide eyes. */
const IRIS_SHRINKS = 0.25
/** How far she turns her eyes to somebody who isn't before her: her lids stay, and so must the dents they make. Radians. */
const GLANCES = { aside: [-0.6, -0.3, 0.3, 0.6], up: [-0.4, -0.2, 0.2, 0.4] }
/** How far the eyes turn in the look shapes, at full weight. */
const TURN = { side: 0.36, up: 0.3 } // radians

/**
 * How far the front of a ball draws back in a blink, eye radii: raised brows would keep their lids up, and lids that
 * are pulled up and down at once come nearer to the ball.
 */
const DRAWS_BACK = 0.15

/** How much of what her lids' straight way cuts into a ball it gives way, in a head that turns. */
const ROOM = 1.5

interface EyePart {
  readonly loft: Loft
  readonly uvs?: Float32Array
  readonly colours?: Float32Array
  readonly shapes: ReadonlyMap<string, Float64Array>
}

/** Her eyeballs and the lights in them. */
export async function eyePieces(): Promise<Piece[]> {
  const picture = { path: 'eye.jpg', type: 'image/jpeg' as const, bytes: await jpeg(eyePicture(256)) }
  // Faint and soft: the catchlights lead, and sharp reflections of the room's lamps look like dust.
  const faint = (material: Material, document: Document) =>
    material.setExtension(
      'KHR_materials_specular',
      document.createExtension(KHRMaterialsSpecular).createSpecular().setSpecularFactor(0.2),
    )
  const wet: Look = { name: 'eye', picture, roughness: 0.42, finish: faint }
  const part = ({ loft: { mesh }, uvs, colours, shapes }: EyePart, look: Look, carrier: string): Surface => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    uvs,
    colours,
    weights: carried(vertexCount(mesh), () => ({ [carrier]: 1 })),
    shapes: new Map([...shapes].map(([name, positions]) => [name, { positions }])),
  })
  const shine: Look = {
    name: 'catchlight',
    colour: [0, 0, 0],
    glow: [1, 0.97, 0.93],
    finish: (material) => material.setAlphaMode('BLEND'),
  }
  const sides = [1, -1] as const
  const balls = sides.map((side) => part(eyeball(side), wet, side > 0 ? 'c_eye.l' : 'c_eye.r'))
  const lights = sides.flatMap((side) => catchlights(side).map((light) => part(light, shine, 'head.x')))
  return [
    { name: 'eyeballs', surfaces: [merged(balls)] },
    { name: 'catchlights', surfaces: [merged(lights)] },
  ]
}

const centre = (side: number): Vec3 => [EYE.centre[0] * side, EYE.centre[1], EYE.centre[2]]

/** One eyeball, its picture laid around the pupil. */
export function eyeball(side: 1 | -1): EyePart {
  const yaw = LOOKING_OUT * side
  const ahead: Vec3 = [Math.sin(yaw), 0, Math.cos(yaw)]
  const across: Vec3 = [Math.cos(yaw), 0, -Math.sin(yaw)]
  const reach = 0.62 * Math.PI // from the pupil's middle back to where the socket hides it
  const ball = loft(
    (u, v) => {
      const [turn, away] = [u * 2 * Math.PI, v * reach]
      const rim = Math.sin(away)
      const out = add(scale(across, Math.cos(turn) * rim), [0, Math.sin(turn) * rim, 0])
      return add(centre(side), add(out, ahead, Math.cos(away)), EYE.radius)
    },
    { around: 32, along: 14, closed: true },
  )
  const uvs = Float32Array.from(
    ball.places.flatMap(([u, v]) => {
      const [turn, far] = [u * 2 * Math.PI, Math.min(0.5, v * 0.62)]
      return [0.5 + side * Math.cos(turn) * far, 0.5 - Math.sin(turn) * far]
    }),
  )
  const shapes = shapesOf(ball, (name) => {
    const { pitch, yaw, startled } = eyeMove(side, name)
    const body = bodyIn(name)
    const back = -DRAWS_BACK * EYE.radius * (ingredients(name)[`eyeBlink${side > 0 ? 'Left' : 'Right'}`] ?? 0)
    return (p) => {
      const from = shrunk(sub(p, centre(side)), ahead, startled)
      const at = add(centre(side), pitched(yawed(from, yaw), pitch))
      const round = givenWay(side, name, at, [p, ...glances(side, at)])
      const there = add(round, ahead, back * clamp(dot(from, ahead) / EYE.radius))
      return add(there, sub(centre(side), there), ROOM * cutsIn(sub(body(at), body(centre(side)))))
    }
  })
  return { loft: ball, uvs, shapes }
}

/** What an eyeball does in a face shape: its turn down and to her left (radians), and how far its iris draws together. */
interface EyeMove {
  readonly pitch: number
  readonly yaw: number
  readonly startled: number
}

/** Angles are mixed in a feeling, not offsets: those run straight, and would swell the ball. */
function eyeMove(side: 1 | -1, name: string): EyeMove {
  const parts = ingredients(name)
  const share = (part: string) => parts[part + (side > 0 ? 'Left' : 'Right')] ?? 0
  return {
    pitch: TURN.up * (share('eyeLookDown') - share('eyeLookUp')),
    yaw: TURN.side * side * (share('eyeLookOut') - share('eyeLookIn')),
    startled: share('eyeWide') + (parts['Eye.shock'] ?? 0),
  }
}

/** Where a point on the ball lies when the iris draws together around the direction it looks in. */
function shrunk(point: Vec3, ahead: Vec3, share: number): Vec3 {
  const radius = Math.hypot(...point)
  const away = Math.acos(clamp(dot(point, ahead) / radius, -1, 1))
  const nearer = away * (1 - IRIS_SHRINKS * share * (1 - smoothstep(1.15, 1.45, away)))
  const rim = sub(point, scale(ahead, Math.cos(away) * radius))
  const size = Math.hypot(...rim)
  if (size < 1e-9) return point
  return add(scale(ahead, Math.cos(nearer) * radius), rim, (Math.sin(nearer) * radius) / size)
}

const pitched = ([x, y, z]: Vec3, angle: number): Vec3 => [
  x,
  y * Math.cos(angle) - z * Math.sin(angle),
  y * Math.sin(angle) + z * Math.cos(angle),
]
const yawed = ([x, y, z]: Vec3, angle: number): Vec3 => [
  x * Math.cos(angle) + z * Math.sin(angle),
  y,
  z * Math.cos(angle) - x * Math.sin(angle),
]

interface Light {
  /** From the eye's centre, the same for both eyes. */
  readonly towards: Vec3
  /** How far it goes round the eye on whose outer side it lies, radians. */
  readonly round: number
  /** Radius on the ball, radians. */
  readonly size: number
  readonly strength: number
}

/** They follow the socket's own direction part of the way, so that neither eye loses them behind a lid. */
const LIGHTS_OUT = EYE.outward * 0.4

/** Seen from the side, one eye keeps the first, the other one the second. */
const LIGHTS: readonly Light[] = [
  { towards: normalize([-0.3, 0.37, 0.88]), round: LIGHTS_OUT, size: 0.235, strength: 1 },
  { towards: normalize([0.27, -0.33, 0.9]), round: 0.5, size: 0.135, strength: 0.82 },
]
/** How far out a light's rings lie, as a share of its radius, and how much of it shows there: its edge is soft. */
const GLEAM = [
  [0, 1],
  [0.72, 1],
  [0.9, 0.6],
  [1.08, 0],
] as const

/**
 * The catchlights: small caps that float just over the eyeball and stay where they are when the eye turns, as a
 * reflection does. Real reflections come and go with the light; these never leave her.
 */
function catchlights(side: 1 | -1): EyePart[] {
  return LIGHTS.map(({ towards: from, round, size, strength }) => {
    const towards = yawed(from, side * (from[0] * side > 0 ? round : LIGHTS_OUT))
    const right = normalize([towards[2], 0, -towards[0]])
    const above: Vec3 = [
      towards[1] * right[2] - towards[2] * right[1],
      towards[2] * right[0] - towards[0] * right[2],
      towards[0] * right[1] - towards[1] * right[0],
    ]
    const cap = loft(
      (u, v) => {
        const [turn, away] = [u * 2 * Math.PI, GLEAM[Math.round(v * 3)][0] * size]
        const out = add(scale(right, Math.cos(turn) * Math.sin(away)), above, Math.sin(turn) * Math.sin(away))
        return add(centre(side), add(out, towards, Math.cos(away)), EYE.radius * 1.012)
      },
      { around: 20, along: 3, closed: true },
    )
    const colours = Float32Array.from(
      cap.places.flatMap(([, v]) => [1, 1, 1, strength * GLEAM[Math.round(v * 3)][1]]),
    )
    const shapes = shapesOf(cap, () => (p) => p, centre(side))
    return { loft: cap, colours, shapes }
  })
}

/** Where else a point of the ball comes while she looks aside, up and down. */
const glances = (side: 1 | -1, point: Vec3): Vec3[] => {
  const from = sub(point, centre(side))
  return [
    ...GLANCES.aside.map((angle) => yawed(from, angle)),
    ...GLANCES.up.map((angle) => pitched(from, angle)),
  ].map((to) => add(centre(side), to))
}

/** A point of the eye gives way under the lids: as much as it must where it lies and wherever else it comes. */
function givenWay(side: 1 | -1, shape: string, point: Vec3, elsewhere: readonly Vec3[] = []): Vec3 {
  const pose = LID_POSES[side].get(shape)
  if (!pose) return point
  const depths = [point, ...elsewhere].map((at) => {
    const { across, up } = seenFromEye(side, at)
    return flattening(pose, across * side, up)
  })
  return add(point, sub(centre(side), point), Math.max(...depths))
}

/**
 * A part's offsets in every shape: each point goes where `move` takes it, and from there along with her body; or along
 * with one point `of` the body, which turns it no further.
 */
function shapesOf(
  { mesh }: Loft,
  move: (shape: string) => (point: Vec3) => Vec3,
  of?: Vec3,
): Map<string, Float64Array> {
  return new Map(
    SHAPES.map((name) => {
      const [moved, body] = [move(name), bodyIn(name)]
      const offsets = new Float64Array(mesh.positions.length)
      eachPoint(mesh, (point, i) => {
        const at = moved(point)
        offsets.set(add(sub(at, point), body(of ?? at)), i * 3)
      })
      return [name, offsets]
    }),
  )
}

const EYE_COLOURS = {
  top: linear('#3A1E12'),
  bottom: linear('#84502C'),
  glow: linear('#D09A62'),
  ring: linear('#1D0D08'),
  pupil: linear('#0B0403'),
  white: linear('#FBF3EA'),
  whiteFar: linear('#C79A84'),
}
/** Radii in the picture, as shares of its width. */
const IRIS = 0.365
const PUPIL = 0.214
/**
 * Where the white begins: just behind the lids, so that it only shows when she looks aside; and in the outer corner,
 * where it tells from the side which way she looks.
 */
const WHITE = { far: 0.4, corner: 0.318 } as const

/** Dark amber that lights up below, as light falls through a wet eye; the white only shows at its far rim. */
function eyePicture(size: number): Picture {
  const pixels = new Uint8Array(size * size * 4)
  for (let j = 0; j < size; j++)
    for (let i = 0; i < size; i++) {
      const [x, y] = [(i + 0.5) / size - 0.5, (j + 0.5) / size - 0.5]
      pixels.set([...eyeColour(x, y).map(toSrgb), 255], (j * size + i) * 4)
    }
  return { width: size, height: size, pixels }
}

/** The eye's paint at a place from its middle: x to her own side, y down. */
function eyeColour(x: number, y: number): Vec3 {
  const { top, bottom, glow, ring, pupil, white, whiteFar } = EYE_COLOURS
  const far = Math.hypot(x, y)
  const turn = Math.atan2(x, y) // 0 straight down
  const rays = noise(turn * 9 + 40, far * 6, 3) * 0.6 + noise(turn * 26 + 90, far * 9, 5) * 0.4
  const crescent = Math.max(bell(turn, 0.95), 0.8 * bell(turn - Math.PI / 2, 0.7)) * bell(far - 0.27, 0.06)
  const rim = mix(WHITE.far, WHITE.corner, bell(turn - Math.PI / 2, 0.35))
  let colour = mix3(top, bottom, smoothstep(-0.3, 0.3, y))
  colour = mix3(colour, glow, 0.85 * crescent * (0.55 + 0.9 * (rays - 0.3)))
  colour = scale(colour, 0.5 + 1 * rays)
  colour = mix3(colour, ring, smoothstep(IRIS * 0.84, IRIS * 0.95, far))
  colour = mix3(
    colour,
    mix3(white, whiteFar, smoothstep(0.38, 0.5, far)),
    smoothstep(rim * 0.98, rim * 1.02, far),
  )
  return mix3(pupil, colour, smoothstep(PUPIL * 0.93, PUPIL * 1.1, far))
}
