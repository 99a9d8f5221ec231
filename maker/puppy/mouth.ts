import { bell, clamp, mix, pathThrough, smoothstep } from '../forms/curve'
import { gradient } from '../forms/field'
import { add, along, mix3, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { merged } from '../gltf/merge'
import type { Look, Piece } from '../gltf/model'
import { shadedOffsets } from '../gltf/shape-offsets'
import { smoothNormals, vertexCount } from '../mesh/mesh'
import { PALETTE } from './coat'
import { FACE_SHAPES, followFace, jawShare, jawSwing, leftShare } from './face-shapes'
import { NOSE } from './forms'
import { CORNER_ANGLE, lipPoint, muzzleFront, PLAIN_BODY } from './lips'
import { type FacePart, joined, sweep } from './part'
import { carried } from './skin'

const FULL = 2 * Math.PI
const outward = (point: Vec3): Vec3 => normalize(gradient(PLAIN_BODY.field, ...point))

/** Lips, teeth and tongue, and the dark behind them. */
export function mouthPieces(): Piece[] {
  const moist: Look = { name: 'mouth', roughness: 0.38, bothSides: true }
  const dry: Look = { name: 'throat', roughness: 1, bothSides: true }
  const surface = (
    look: Look,
    { mesh, colours, shapes }: FacePart,
    shares: (point: Vec3, vertex: number) => Record<string, number>,
  ) => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    colours,
    weights: carried(vertexCount(mesh), (i) => shares(pointAt(mesh.positions, i), i)),
    // The throat is too dark for its shading to tell.
    shapes: new Map(
      [...shapes].map(([name, positions]) => [
        name,
        look === dry ? { positions } : shadedOffsets(mesh, positions),
      ]),
    ),
  })
  const onHead = () => ({ 'head.x': 1 })
  const onJaw = (share: number) => ({ 'jaw.x': share, 'head.x': 1 - share })
  const moving = [
    surface(moist, joined([lip(1), cleft(), ...teeth(), ...freckles()]), onHead),
    surface(moist, lip(-1), (point) => onJaw(jawShare(point, -1))),
    surface(moist, tongue(), () => ({ 'tongue.x': 1 })),
  ]
  return [
    { name: 'puppy_mouth', surfaces: [merged(moving)] },
    {
      name: 'puppy_throat',
      surfaces: [surface(dry, mouthBag(), (_, vertex) => onJaw(jawShareInBag(vertex)))],
    },
  ]
}

/** One of the two dark tubes along the slit, which hide the cut: 1 the upper lip, -1 the lower. */
function lip(side: 1 | -1): FacePart {
  const middleAt = (v: number) => lipPoint((v * 2 - 1) * CORNER_ANGLE)
  return sweep(
    (u, v) => {
      const middle = middleAt(v)
      const out = outward(middle)
      const up = normalize(along([0, 1, 0], out))
      const radius = 0.0019 * Math.sqrt(clamp(1.04 - (v * 2 - 1) ** 4)) + 0.0002
      const centre = add(add(middle, out, -0.0007), up, side * radius * 0.55)
      return add(add(centre, out, radius * Math.cos(u * FULL)), up, radius * 0.9 * Math.sin(u * FULL))
    },
    { around: 7, along: 48, closed: true },
    (_, v, point) => {
      const middle = middleAt(v)
      const shapes = followFace(middle, side)
      for (const [name, more] of LINE_GROWTH) {
        const half = name.endsWith('Left')
          ? leftShare(middle[0])
          : name.endsWith('Right')
            ? 1 - leftShare(middle[0])
            : 1
        shapes.set(name, add(shapes.get(name)!, sub(point, middle), more * half))
      }
      return { colour: PALETTE.lip, shapes }
    },
  )
}

/** Her closed mouth is a thin line. Where it tells a feeling it grows by this share, to be read from afar. */
const LINE_GROWTH = [
  ['mouthSmileLeft', 0.7],
  ['mouthSmileRight', 0.7],
  ['mouthFrownLeft', 0.7],
  ['mouthFrownRight', 0.7],
  ['mouthPressLeft', 0.3],
  ['mouthPressRight', 0.3],
  ['mouthPucker', 1],
  ['Mth.Op-2', 1],
] as const

/** The line from her lip to her nose. */
function cleft(): FacePart {
  const middleAt = (v: number) => muzzleFront(mix(0.2418, NOSE[1] - 0.008, v))
  return sweep(
    (u, v) => {
      const radius = mix(0.0013, 0.0015, v)
      return add(middleAt(v), [radius * Math.cos(u * FULL), 0, radius * Math.sin(u * FULL) - 0.0006])
    },
    { around: 7, along: 8, closed: true },
    (_, v) => ({ colour: PALETTE.lip, shapes: followFace(middleAt(v), 1) }),
  )
}

const BAG = { around: 28, along: 10 }

/** The bag hangs from the upper lip (its first row) and from the jaw (its last). */
function jawShareInBag(vertex: number): number {
  const row = Math.floor(vertex / (BAG.around + 1)) / BAG.along
  const column = (vertex % (BAG.around + 1)) / BAG.around
  return row < 0.5 ? 0 : jawShare(lipPoint((column * 2 - 1) * CORNER_ANGLE), -1) * (row * 2 - 1) ** 0.8
}

/** The dark inside: a bag from the upper lip to the back of the mouth and out again to the lower lip. */
function mouthBag(): FacePart {
  const back: Vec3 = [0, 0.246, 0.15]
  const rim = (u: number) => lipPoint((u * 2 - 1) * CORNER_ANGLE)
  const depth = (v: number) => (v < 0.5 ? v * 2 : (1 - v) * 2)
  return sweep(
    (u, v) => {
      const [upper, t] = [v < 0.5, depth(v)]
      const edge = add(rim(u), outward(rim(u)), -0.001)
      const point = mix3(edge, mix3(edge, back, 0.72), t)
      const room = Math.cos((u - 0.5) * Math.PI) ** 0.7
      const roof = 0.01 * Math.sin((Math.min(1, t * 1.5) * Math.PI) / 2) * room
      return add(point, [0, upper ? roof : 0.01 * room * t * t, 0])
    },
    { ...BAG, behind: [0, 0.246, 0.26] },
    (u, v) => {
      const t = depth(v)
      const edge = followFace(rim(u), v < 0.5 ? 1 : -1)
      const shapes = new Map([...edge].map(([name, offset]) => [name, scale(offset, (1 - t) ** 0.8)]))
      const colour = mix3(PALETTE.lip, PALETTE.mouth, smoothstep(0, 0.18, t))
      return { colour: scale(colour, mix(0.8, 0.12, smoothstep(0, 0.8, t))), shapes }
    },
  )
}

/** A pose of the tongue: its middle line from root to tip, its half width and half height. */
interface TonguePose {
  readonly path: readonly Vec3[]
  readonly width: number
  readonly height: number
  /** Between which shares of its length it narrows to nothing. */
  readonly narrows: readonly [from: number, to: number]
}

const lipFront = lipPoint(0)
const openLip = add(lipFront, jawSwing(lipFront))
const from = (point: Vec3, up: number, ahead: number): Vec3 => [0, point[1] + up, point[2] + ahead]

/**
 * What she can put out waits as a speck between her lips: from there it grows over the lower one, however little of it
 * she shows. Waiting behind them, it would come out through her chin.
 */
const RESTING: TonguePose = {
  path: [
    [0, 0.244, 0.158],
    [0, 0.2425, 0.172],
    [0, 0.2415, 0.185],
    from(lipFront, 0, -0.0009),
    from(lipFront, 0, -0.0006),
    from(lipFront, 0, -0.0003),
    lipFront,
  ],
  width: 0.016,
  height: 0.003,
  narrows: [0.3, 0.5],
}
/** In here it ends where she could put it out: the rest lies in its tip. */
const MOUTH_OPEN: TonguePose = {
  path: [
    [0, 0.238, 0.15],
    from(openLip, 0.019, -0.032),
    from(openLip, 0.0125, -0.017),
    from(openLip, 0.008, -0.005),
    from(openLip, 0.008, -0.007),
    from(openLip, 0.008, -0.008),
    from(openLip, 0.008, -0.009),
  ],
  width: 0.025,
  height: 0.0085,
  narrows: [0.28, 0.5],
}
/** Over the lower lip of a mouth that is closed or a little open: that is when she shows her tongue. */
const HANGING_OUT: TonguePose = {
  path: [
    [0, 0.2425, 0.16],
    [0, 0.2435, 0.174],
    from(lipFront, 0.0025, -0.016),
    from(lipFront, 0.0015, 0),
    from(lipFront, -0.0045, 0.007),
    from(lipFront, -0.021, 0.009),
    from(lipFront, -0.039, 0.0085),
  ],
  width: 0.0185,
  height: 0.0048,
  narrows: [0.55, 1],
}

/** In them her tongue is narrower, or it would come out at the corners. */
const ROUND_MOUTHS = ['mouthPucker', 'mouthFunnel']

function tongue(): FacePart {
  // Closer together towards both its tips: the one in her mouth, half-way, and the one outside.
  const far = (v: number) => v - 0.05 * Math.sin(4 * Math.PI * v)
  const onLip = followFace(lipFront, -1)
  return sweep(
    (u, v) => tonguePoint(RESTING, u, far(v)),
    { around: 18, along: 18, closed: true },
    (u, v, point) => {
      const t = far(v)
      const groove =
        Math.sin(u * FULL) > 0 ? bell(Math.cos(u * FULL), 0.15) * (1 - smoothstep(0.5, 0.92, t)) : 0
      const deep = clamp(0.45 * groove + 0.5 * (1 - smoothstep(0, 0.5, t)))
      return {
        colour: mix3(PALETTE.tongue, PALETTE.tongueDeep, deep),
        shapes: new Map([
          // A frown lifts the lower lip in its middle, through a tongue that stayed where it was.
          ...['mouthFrownLeft', 'mouthFrownRight'].map(
            (name) => [name, scale(onLip.get(name)!, smoothstep(0, 0.3, t))] as const,
          ),
          ...ROUND_MOUTHS.map((name) => [name, [-0.3 * tonguePoint(MOUTH_OPEN, u, t)[0], 0, 0]] as const),
          ['jawOpen', sub(tonguePoint(MOUTH_OPEN, u, t), point)],
          ['tongueOut', sub(tonguePoint(HANGING_OUT, u, t), point)],
        ]),
      }
    },
  )
}

function tonguePoint(pose: TonguePose, u: number, t: number): Vec3 {
  const middle = pathThrough(pose.path, t)
  const ahead = normalize(sub(pathThrough(pose.path, t + 0.02), pathThrough(pose.path, t - 0.02)))
  const above: Vec3 = [0, ahead[2], -ahead[1]]
  const [whole, gone] = pose.narrows
  const tip = Math.sqrt(clamp(1 - clamp((t - whole) / (gone - whole)) ** 2.3, 1e-4))
  const [x, y] = [Math.cos(u * FULL), Math.sin(u * FULL)]
  const width = pose.width * mix(0.8, 1, smoothstep(0, 0.5, t)) * tip
  const groove = y > 0 ? -0.3 * pose.height * Math.exp(-(x * x) / 0.03) * (1 - smoothstep(0.45, 0.9, t)) : 0
  const lift = pose.height * tip ** 0.6 * y + groove + 0.1 * width * x * x
  return add(add(middle, [width * x, 0, 0]), above, lift)
}

/** Angle along the lip in degrees, radius and length of each of her left upper teeth. Lower ones only look like crumbs. */
const TEETH = [
  [31, 0.0034, 0.0125],
  [19, 0.0025, 0.006],
  [11, 0.0025, 0.0057],
  [3.6, 0.0025, 0.0057],
] as const

/** Those that move her upper lip where its teeth are. */
const LIP_SHAPES = [
  'mouthSmileLeft',
  'mouthSmileRight',
  'mouthFrownLeft',
  'mouthFrownRight',
  'mouthPucker',
  'mouthFunnel',
  'Mth.Op-2',
]

/** How much of a tooth's length a full sneer shows. */
const BARED = 1.4

/** Teeth wait flat behind the lip and grow as the mouth opens, so that none shows through a closed one. */
const teeth = (): FacePart[] =>
  TEETH.flatMap(([degrees, radius, size]) =>
    [1, -1].map((half) => tooth((half * degrees * Math.PI) / 180, radius, size)),
  )

function tooth(angle: number, radius: number, size: number): FacePart {
  const lip = lipPoint(angle)
  const out = outward(lip)
  const root = add(add(lip, out, -0.0052), [0, 0.0008, 0])
  const grown = (u: number, v: number): Vec3 => {
    const r = radius * Math.sqrt(clamp(1 - v ** 2.2))
    return add(root, [r * Math.cos(u * FULL), 0.0015 - size * v, r * 0.8 * Math.sin(u * FULL)])
  }
  const hidden = add(root, out, -0.002)
  return sweep(
    (u, v) => mix3(hidden, grown(u, v), 0.05),
    { around: 8, along: 5, closed: true },
    (u, v, point) => {
      const whole = sub(grown(u, v), point)
      // A sneer bares them: they hang from the raised lip.
      const bared = (name: string, share: number) =>
        [name, add(scale(whole, BARED * share), FACE_SHAPES.get(name)!(lip, 1))] as const
      return {
        colour: PALETTE.tooth,
        shapes: new Map([
          ['jawOpen', whole],
          // They hang from the lip: left behind, they would come through it.
          ...LIP_SHAPES.map((name) => [name, FACE_SHAPES.get(name)!(lip, 1)] as const),
          bared('noseSneerLeft', leftShare(angle)),
          bared('noseSneerRight', leftShare(-angle)),
        ]),
      }
    },
  )
}

/** Whisker spots on her left cheek: angle in degrees and height above the lip line. */
const FRECKLES = [
  [30, 0.0125],
  [43, 0.0165],
  [43, 0.0085],
  [56, 0.013],
] as const

function freckles(): FacePart[] {
  const radius = 0.00125
  return FRECKLES.flatMap(([degrees, raise]) =>
    [1, -1].map((half) => {
      const skin = lipPoint((half * degrees * Math.PI) / 180, raise)
      const centre = add(skin, outward(skin), 0.0008)
      return sweep(
        (u, v) => {
          const tilt = (v - 0.5) * Math.PI
          const flat = Math.cos(tilt) * radius
          return add(centre, [flat * Math.cos(u * FULL), radius * Math.sin(tilt), flat * Math.sin(u * FULL)])
        },
        { around: 7, along: 4, closed: true },
        () => ({ colour: PALETTE.freckle, shapes: followFace(centre, 1) }),
      )
    }),
  )
}
