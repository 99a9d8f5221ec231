import { bell, clamp, mix, smoothstep } from '../forms/curve'
import { add, distance, dot, scale, sub, type Vec3 } from '../forms/vec3'
import type { ShapeOffsets, Surface } from '../gltf/model'
import { eachPoint } from '../mesh/mesh'
import { CHANNELS, ingredients } from './feelings'
import { COLLAR, EYE } from './forms'

/** How far a point of her resting body moves at full weight, metres. */
type BodyShape = (point: Vec3) => Vec3

const RIBS: Vec3 = [0, 0.15, -0.01]

/**
 * Her ribs widen, her chest comes forward, and her head rises on it; her legs stay where they stand. Her shoulders don't
 * widen: her collar slides down onto them as she rears up, and they would come out through it.
 */
const breath: BodyShape = (point) => {
  const [x, y, z] = point
  const share = bell(distance(point, RIBS), 0.1) * smoothstep(0.07, 0.125, y) * smoothstep(0.185, 0.155, y)
  const lift = 0.0045 * smoothstep(0.09, 0.2, y)
  const aside = 0.022 * share * clamp(x / 0.05, -1, 1) * smoothstep(0.05, 0.01, z)
  return [aside, lift, 0.01 * share * smoothstep(0, 0.07, z)]
}

/** Her trunk goes over to the paws of her left side. Her head stays: its eyes turn by themselves, and would leave it. */
const weight: BodyShape = ([, y]) => {
  const share = smoothstep(0.025, 0.12, y) * smoothstep(0.2, 0.15, y)
  return [0.02 * share, -0.003 * share, 0]
}

/** How much of the way her nape goes with her head: held back, it would stand out as a roll. */
const NAPE = 0.4

/** How much of a point her head takes along. Her collar tilts as a whole: its front stays, and evenly more goes along. */
const onHead = ([x, y, z]: Vec3): number => {
  const above = dot(sub([x, y, z], COLLAR.centre), COLLAR.up)
  const tilted = NAPE * clamp((0.088 - z) / 0.135) * smoothstep(-0.12, -0.08, z)
  return mix(tilted * smoothstep(-0.03, -0.008, above), 1, smoothstep(0.008, 0.1, above))
}

/** What her head turns about, between her eyes: shifted, they would leave their sockets when she looks aside. */
const BETWEEN_EYES: Vec3 = [0, EYE.centre[1], EYE.centre[2]]
/** How far her head goes over as she cocks it, radians. */
const COCKED = { tilt: 0.19, turn: 0.03 } as const

/**
 * Her head goes over to her left (side 1) or right and looks round a little. Its eyes go along, but a shape is turned
 * with the eye that it moves: a glance aside would carry them out of their lids if it took them aside or ahead.
 */
const cocked =
  (side: 1 | -1): BodyShape =>
  (point) => {
    const share = side * onHead(point)
    const [aside, up, ahead] = sub(point, BETWEEN_EYES)
    const [s, c] = [Math.sin(COCKED.tilt * share), Math.cos(COCKED.tilt * share)]
    return [
      aside * (c - 1) + up * s + share * COCKED.turn * ahead,
      up * (c - 1) - aside * s,
      share * -COCKED.turn * aside,
    ]
  }

/** How far her chin goes up in pride, and down in sorrow and in earnest, radians. */
const CHIN = { up: 0.62, down: 0.35 } as const
/**
 * How strongly a shape is played when her chin is as far up as that. It moves points along straight lines: aimed at full
 * weight, it would flatten her head where pride is mostly played, and aimed at that, swell her eyes at full weight.
 */
const PRIDE = 0.55

/** Her chin goes up by so many radians. */
const nodding =
  (angle: number): BodyShape =>
  (point) => {
    const [, up, ahead] = sub(point, BETWEEN_EYES)
    const share = angle * onHead(point)
    const [s, c] = [Math.sin(share), Math.cos(share)]
    return [0, up * (c - 1) + ahead * s, ahead * (c - 1) - up * s]
  }
const raised = nodding(CHIN.up)
const lowered = nodding(-CHIN.down)

/** Chin up and chest out: from afar her eyes and her smile alone would be any smile. */
const high: BodyShape = (point) => add(scale(raised(point), 1 / PRIDE), breath(point), 5)

/** Where her tail leaves her rump, seen from behind, the way it points from there, and its length: metres. */
const TAIL = { root: [0.012, 0.188], ahead: [0.52, 0.854], long: 0.125, behind: [-0.125, -0.15] } as const

/**
 * Her tail bends to her left, where her body doesn't hide it: as a whole round a point beside it, by so many radians at
 * its tip. Turned about its root it would get thin.
 */
const tailBent =
  (radians: number): BodyShape =>
  ([x, y, z]) => {
    const [dx, dy] = [x - TAIL.root[0], y - TAIL.root[1]]
    const [along, aside] = [dx * TAIL.ahead[0] + dy * TAIL.ahead[1], dx * TAIL.ahead[1] - dy * TAIL.ahead[0]]
    const bent = Math.max(0, along)
    const angle = (radians * bent) / TAIL.long
    const toMiddle = TAIL.long / radians - aside
    const share = smoothstep(TAIL.behind[0], TAIL.behind[1], z)
    const [on, over] = [share * (toMiddle * Math.sin(angle) - bent), share * toMiddle * (1 - Math.cos(angle))]
    return [on * TAIL.ahead[0] + over * TAIL.ahead[1], on * TAIL.ahead[1] - over * TAIL.ahead[0], 0]
  }

/**
 * How far her tail hangs in sorrow, radians, and how strongly that is played at most: a shape moves points along straight
 * lines, so past that strength her tail would swell.
 */
const SORROW = { tail: 1.6, played: 1.06 } as const

const hanging = tailBent(SORROW.tail)

/** How much of its way aside a hanging tail goes: all the way, its tip would leave the picture. */
const ASIDE = 0.5

/**
 * From afar her tail tells more than her mouth. Her head stays where it is: lids give way to a blink, and would stay behind
 * where it was.
 */
const dejected: BodyShape = (point) => {
  const [aside, up] = hanging(point)
  return scale([ASIDE * aside, up, 0], 1 / SORROW.played)
}

/**
 * Shapes that keep her body alive where no clip moves it, played like those of her face. Whatever she is made of or
 * wears goes along.
 */
export const BODY_SHAPES: ReadonlyMap<string, BodyShape> = new Map([
  ['bodyBreath', breath],
  ['bodyWeight', weight],
  ['tailWag', tailBent(1)],
  ['headTiltLeft', cocked(1)],
  ['headTiltRight', cocked(-1)],
  ['Brow.up', high],
  ['Brow.low', lowered],
  ['Brow.sad.up', lowered],
  ['mouthFrownLeft', dejected],
])

/** Every shape she is played by. */
export const SHAPES: readonly string[] = [...new Set([...CHANNELS, ...BODY_SHAPES.keys()])]

/** What moves all of her in any of her shapes: a feeling may turn her head. */
export function bodyIn(shape: string): BodyShape {
  const parts = Object.entries(ingredients(shape)).flatMap(([part, weight]) => {
    const move = BODY_SHAPES.get(part)
    return move ? [{ move, weight }] : []
  })
  return (point) => parts.reduce<Vec3>((sum, { move, weight }) => add(sum, move(point), weight), [0, 0, 0])
}

/** A surface's shapes, with its share in those of her body on top of what it has of them. Their shading stays: they hardly turn her skin. */
export function withBody({ mesh, shapes = new Map() }: Surface): Map<string, ShapeOffsets> {
  const shaded = [...shapes.values()].some(({ normals }) => normals)
  const all = new Map(shapes)
  for (const [name, shape] of BODY_SHAPES) {
    const positions = new Float64Array(mesh.positions.length)
    const own = shapes.get(name)?.positions
    eachPoint(mesh, (point, i) =>
      positions.set(
        shape(point).map((v, axis) => v + (own?.[i * 3 + axis] ?? 0)),
        i * 3,
      ),
    )
    all.set(name, { positions, normals: shaded ? new Float64Array(positions.length) : undefined })
  }
  return all
}
