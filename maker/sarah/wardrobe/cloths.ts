import { clamp, mix, smoothstep } from '../../forms/curve'
import { noise } from '../../forms/noise'
import type { Vec3 } from '../../forms/vec3'
import { srgb } from '../../gltf/png'
import { type ClothPlace, type Pattern, placeOn } from '../../person/cloth-map'
import type { Print, Weave } from '../../person/fabric'
import {
  BODICE_CREASES,
  COAT_CREASES,
  type Crease,
  creased,
  HIP_CREASES,
  LEG_CREASES,
  SHIRT_CREASES,
  SLEEVE_CREASES,
} from './creases'
import { bodiceFolds, coatFolds, coatSleeveFolds, skirtFolds } from './folds'
import { bump, onArm } from './measures'
import { BOTTOM, COAT, DRESS, FORK, SHIRT, WAIST } from './pattern'

/*
 * What her clothes look like: a picture of each garment's whole cloth, with the shade in its folds, its seams and
 * what is worn. Its pictures take the longest to make, so this asks for nothing that changes often.
 */

/** Sizes in which the wardrobe's pictures are made, pixels a side. */
export const SIZES = [512, 1024, 2048] as const

export interface Fabric {
  /** The picture's name in `textures/`. */
  readonly file: string
  readonly weave: Weave
  readonly colour: Vec3
  /** Where a second colour shows. */
  readonly print?: Print
  readonly second?: Vec3
  readonly type: 'image/jpeg' | 'image/ktx2'
  /** How many times steeper than it lies its relief looks, when it has one of its own. */
  readonly relief?: number
  /** The relief's own size, pixels a side, where its folds are so wide that fewer do: it comes with her first picture. */
  readonly reliefSize?: number
  /** How much of the light it mirrors, unless as much as soft cloth does. */
  readonly gloss?: number
}

type ClothPaint = (place: ClothPlace) => ReturnType<Weave>

/** Told in metres, the height of its folds becomes a share of the picture's edge. */
const laidOut =
  (pattern: Pattern, paint: ClothPaint): Weave =>
  (x, y) => {
    const { light, height } = paint(placeOn(pattern, x, y))
    return { light, height: height / pattern.span }
  }

/** A place on the trunk by the angle round it and its height, near enough for shading. */
function onTrunk(turn: number, y: number, wide: number, deep: number): Vec3 {
  const [s, c] = [Math.sin(turn), Math.cos(turn)]
  const reach = 1 / Math.hypot(s / wide, c / deep)
  return [reach * s, y, reach * c - 0.012]
}

/** How much light a fold takes or gives: `height` off the smooth form against its usual height, metres. */
const inFold = (height: number, usual: number, depth: number) => 1 + depth * Math.tanh(height / usual)

/** A seam: a fine dark furrow with a soft swell on both sides. `away` is the distance from it, metres. */
const seam = (away: number) => 1 - 0.13 * bump(away, 0.0008) + 0.035 * bump(Math.abs(away) - 0.0035, 0.0018)

/** Metres round a tube from its side seams, by its radius. */
const fromSide = (turn: number, radius: number) => Math.abs(Math.cos(turn)) * radius

interface Creased {
  readonly height: number
  /** The light on it from above, besides what the page casts: her phone may draw her in plain light. */
  readonly light: number
}

/** Creases on a tube of cloth of this radius. */
function creasesOf(creases: readonly Crease[], turn: number, up: number, radius: number): Creased {
  const at = (y: number) => creased(creases, turn * radius, y, 2 * Math.PI * radius)
  const height = at(up)
  const slope = (at(up + STEP) - at(up - STEP)) / (2 * STEP)
  return { height, light: inFold(height, 0.003, 0.06) * (1 - 0.17 * Math.tanh(4 * slope)) }
}
const STEP = 0.001 // metres

/** Leaves out what nobody sees of a crease's light: spread over the whole cloth, it makes up half of a picture's file. */
const plain = (light: number) => 1 + Math.sign(light - 1) * Math.max(0, Math.abs(light - 1) - FAINT)
const FAINT = 0.02

const jersey: ClothPaint = ({ tube, turn, up }) => {
  const sleeve = tube === 'sleeve'
  const { height, light } = sleeve
    ? creasesOf(SLEEVE_CREASES, turn, up, 0.046)
    : creasesOf(SHIRT_CREASES, turn, up, 0.155)
  const sewn = seam(sleeve ? -up - 0.1275 : fromSide(turn, 0.15))
  return { light: light * sewn, height }
}

const crepe: ClothPaint = ({ tube, turn, up }) => {
  if (tube === 'sleeve')
    return {
      light: inFold(bodiceFolds(...onArm(-up, turn, 0.045)), 0.002, 0.07),
      height: 0,
    }
  if (up < WAIST) {
    const folds = skirtFolds(...onTrunk(turn, up, 0.2, 0.15))
    return { light: inFold(folds, 0.01, 0.15) * gathers(turn, up), height: 0 }
  }
  const folds = bodiceFolds(...onTrunk(turn, up, 0.13, 0.09))
  const { light } = creasesOf(BODICE_CREASES, turn, up, 0.125)
  return { light: inFold(folds, 0.002, 0.07) * plain(light), height: 0 }
}

/** Small pleats run down from the belt, some farther than others. */
function gathers(turn: number, up: number): number {
  const pleats = Math.sin(turn * 31 + 2.5 * Math.sin(turn * 4 + 1) + 12 * (WAIST - up) * Math.sin(turn * 7))
  const length = 0.06 + 0.035 * Math.sin(turn * 9 + 0.6)
  return 1 + 0.085 * pleats * smoothstep(WAIST - length, WAIST, up)
}

const melton: ClothPaint = ({ tube, turn, up }) => {
  if (tube === 'sleeve')
    return { light: inFold(coatSleeveFolds(...onArm(-up, turn, 0.05)), 0.002, 0.09), height: 0 }
  const folds = coatFolds(...onTrunk(turn, up, 0.2, 0.15))
  const back = Math.abs(Math.sin(turn)) * 0.2 + (Math.cos(turn) > 0 ? 1 : 0)
  const seams = seam(fromSide(turn, 0.2)) * seam(back) * seam(welt(turn, up))
  const { light, height } = creasesOf(COAT_CREASES, turn, up, 0.17)
  return { light: inFold(folds, 0.005, 0.14) * seams * plain(light), height: height + SEWN * (seams - 1) }
}

/** How deep a coat's seams would lie if they took all light, metres. */
const SEWN = 0.003

/** How far the nearest edge of a coat's slanting pocket is, metres. */
function welt(turn: number, up: number): number {
  if (Math.abs(turn) > Math.PI / 2) return 1
  const [x, y] = [0.155 * Math.abs(turn) - 0.135, up - 0.925]
  const [across, along] = [x * 0.95 + y * 0.31, y * 0.95 - x * 0.31]
  return Math.abs(Math.max(Math.abs(across) - 0.014, Math.abs(along) - 0.072))
}

/** Worn a little paler on thighs, knees and seat. With deep blue sides besides, each leg shone like satin. */
const denim: ClothPaint = ({ tube, turn, up }) => {
  const leg = tube === 'leg'
  // Across the leg from its middle outwards and ahead of it, the same on both sides of the fork.
  const [x, , z] = onTrunk(turn, up, mix(0.165, 0.15, smoothstep(0, -0.5, Math.cos(turn))), 0.12)
  const out = leg ? Math.sin(turn) : clamp((Math.abs(x) - 0.078) / 0.08, -1, 1)
  const ahead = leg ? Math.cos(turn) : clamp((z + 0.012) / 0.1, -1, 1)
  const middle = bump(out - 0.08, 0.45)
  const worn =
    smoothstep(0, 0.95, ahead) * middle * (0.7 * bump(up - 0.72, 0.12) + 0.34 * bump(up - 0.49, 0.05)) +
    smoothstep(0, 0.95, -ahead) * middle * (0.45 * bump(up - 0.88, 0.05) + 0.2 * bump(up - 0.58, 0.14))
  const { height, light } = leg
    ? creasesOf(LEG_CREASES, turn, up, 0.064)
    : creasesOf(HIP_CREASES, turn, up, 0.155)
  const seams = leg
    ? seam(0.064 * (turn - Math.PI / 2)) * seam(0.064 * Math.min(turn + Math.PI / 2, 1.5 * Math.PI - turn))
    : seam(fromSide(turn, 0.155)) * seam(Math.abs(x))
  const sewn = 1 - 0.22 * bump(pocket(turn, up, leg), 0.0016)
  // Yarn of uneven thickness runs down the cloth: evenly blue, it would look like plastic.
  const yarn = noise(x * 330 + (leg ? turn * 33 : 0), up * 34, ahead * 4) - 0.5
  // Broader streaks are what is left of it in a small picture. They fade where hips and legs don't match.
  const streak = (noise(out * 8, up * 14, ahead * 8 + 9) - 0.5) * smoothstep(0, 0.05, Math.abs(up - FORK))
  const blue = mix(0.9, 0.98, clamp(worn)) * (1 + 0.045 * yarn + 0.13 * streak)
  // Stiff cloth breaks the light: with all of a crease's own light and shade it shone like satin.
  return { light: blue * mix(1, light, 0.5) * inFold(height, 0.003, 0.03) * seams * sewn, height }
}

/** How far the nearest edge of a pocket is, metres: two sewn on behind, two cut into the hips in front. */
function pocket(turn: number, up: number, leg: boolean): number {
  if (leg) return 1
  if (Math.cos(turn) > 0)
    return Math.abs(Math.hypot(0.262 - 0.155 * Math.abs(turn), (up - 1.045) * 0.86) - 0.124)
  const across = 0.155 * Math.abs(Math.abs(turn) - Math.PI)
  const [x, y] = [Math.abs(across - 0.078), up - 0.92]
  const inside = Math.max(x - 0.052 - 0.08 * y, y - 0.045, -y - 0.046 + 0.22 * x)
  return Math.abs(inside)
}

/** How far the seam that holds the fly is, metres: down beside the middle, and round to it. */
function fly(turn: number, up: number, leg: boolean): number {
  const across = 0.155 * turn
  if (leg || Math.abs(across) > 0.06) return 1
  const [x, y] = [across, 0.912 - up]
  return y < 0 ? Math.abs(x - 0.03) : x < 0 ? 1 : Math.abs(Math.hypot(x, y) - 0.03)
}

/** Rows of stitches along side seams, pockets, fly and hems. */
const stitches: Print = (x, y) => {
  const { tube, turn, up } = placeOn(BOTTOM, x, y)
  const leg = tube === 'leg'
  const row = Math.min(
    Math.abs(pocket(turn, up, leg) - 0.0032),
    Math.abs(fly(turn, up, leg) - 0.002),
    leg ? Math.abs(0.064 * Math.abs(turn - Math.PI / 2) - 0.003) : 1,
    leg ? Math.abs(up - 0.101) : 1,
  )
  return 0.6 * smoothstep(0.0011, 0.0005, row)
}

export const FABRICS = {
  top: {
    file: 'jersey',
    weave: laidOut(SHIRT, jersey),
    colour: srgb('#76a9a1'),
    type: 'image/ktx2',
    relief: 4.5,
  },
  pants: {
    file: 'denim',
    weave: laidOut(BOTTOM, denim),
    colour: srgb('#7388ae'),
    print: stitches,
    second: srgb('#c08a4a'),
    type: 'image/ktx2',
    relief: 1.8,
    gloss: 0.08,
  },
  coat: {
    file: 'wool',
    weave: laidOut(COAT, melton),
    colour: srgb('#c0a078'),
    type: 'image/ktx2',
    relief: 2.6,
    reliefSize: 256,
  },
  dress: { file: 'crepe', weave: laidOut(DRESS, crepe), colour: srgb('#a94c43'), type: 'image/jpeg' },
} as const satisfies Record<string, Fabric>

/** Folds are wide: a relief needs no other size, pixels a side. Half of it shows a T-shirt without its finer ones. */
export const RELIEF_SIZE = 512
export const reliefOf = ({ file }: Fabric): string => `textures/${file}-relief.ktx2`

/** The files that a fabric's pictures go by, one a size. */
export const fileOf = (name: string, size: number, type: Fabric['type']) =>
  `textures/${name}-${size}.${type === 'image/jpeg' ? 'jpg' : 'ktx2'}`

/**
 * The plain picture beside a compressed one. She comes in those: they are a fifth of the bytes, and wait for no decoder.
 */
export const plainOf = (compressed: string): string => compressed.replace(/ktx2$/, 'jpg')
