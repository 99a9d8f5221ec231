/** A place on her trunk, told for her left hand. */
export interface TrunkPlace {
  /** Across, in half-widths of her at that height; positive to her left. */
  readonly u: number
  /** 0 at her hips, 1 at her shoulders. */
  readonly v: number
  /** Which way the fingers lie. */
  readonly fingers: readonly [left: number, up: number]
}

type Direction = readonly [left: number, up: number, forward: number]

/**
 * A place elsewhere on her, told for her left hand; on the other arm for her right one. Directions are in the
 * axes of her body, as the segment has them.
 */
export interface BodyPlace {
  /** "same" is the hand's own side, "other" the opposite one. */
  readonly segment: string
  /** 0 at the segment's joint, 1 at its far end. */
  readonly along: number
  /** The side that the hand comes from. */
  readonly from: Direction
  readonly fingers: Direction
  /** How far from the segment's line the palm is, where her skin isn't known (metres). */
  readonly reach: number
}

export const TRUNK_SPOTS: ReadonlyMap<string, TrunkPlace> = new Map([
  ['hips', trunk(1.3, 0.04, [-0.75, -0.45])],
  ['waist', trunk(1.05, 0.42, [-1, -0.1])],
  ['belly', trunk(0.3, 0.3, [-1, 0.05])],
  ['stomach', trunk(0.3, 0.4, [-1, 0.05])],
  ['ribs', trunk(0.95, 0.62, [-1, 0.1])],
  ['chest', trunk(0.25, 0.82, [-0.9, 0.35])],
  ['heart', trunk(0.3, 0.8, [-0.8, 0.5])],
])

export const BODY_SPOTS: ReadonlyMap<string, BodyPlace> = new Map([
  ['headTop', place('head', 0.9, [0, 1, 0], [-1, 0, 0.2], 0.16)],
  ['backOfHead', place('head', 0.55, [0.35, 0, -1], [-1, 0.25, 0], 0.12)],
  ['face', place('head', 0.42, [0.3, -0.05, 1], [-0.15, 1, 0], 0.12)],
  ['eyes', place('head', 0.55, [0.3, 0, 1], [-0.2, 1, 0], 0.12)],
  ['mouth', place('head', 0.22, [0.15, -0.1, 1], [-0.5, 0.8, 0], 0.11)],
  ['forehead', place('head', 0.62, [0, 0.1, 1], [-1, 0.2, 0], 0.11)],
  ['cheek', place('head', 0.4, [1, 0, 0.45], [0, 1, -0.2], 0.09)],
  ['chin', place('head', 0.12, [0.15, -0.35, 1], [-0.2, 1, 0], 0.09)],
  ['neck', place('neck', 0.4, [0.8, 0, 0.6], [-0.5, 0.6, -0.4], 0.07)],
  ['sameThigh', place('thigh.same', 0.45, [0.25, 0, 1], [0, -1, 0], 0.1)],
  ['otherThigh', place('thigh.other', 0.45, [0.25, 0, 1], [0, -1, 0], 0.1)],
  ['sameKnee', place('shin.same', 0.02, [0.1, 0, 1], [0, -1, 0.1], 0.08)],
  ['otherKnee', place('shin.other', 0.02, [0.1, 0, 1], [0, -1, 0.1], 0.08)],
  ['otherUpperArm', place('upperArm.other', 0.55, [-0.2, 0, 1], [-1, 0.15, 0], 0.06)],
  ['otherElbow', place('forearm.other', 0.05, [0, -0.3, 1], [-1, 0, 0], 0.06)],
  ['otherForearm', place('forearm.other', 0.5, [0, 0.2, 1], [-1, 0, 0], 0.05)],
  ['otherShoulder', place('spine5', 0.95, [-0.75, 0.25, 0.7], [-0.8, 0.5, -0.2], 0.13)],
  ['lowerBack', place('spine2', 0.3, [0.35, 0, -1], [-1, -0.1, 0], 0.12)],
])

/**
 * Places on her head that a fingertip can touch, by the same measures: `fingers` is how the index finger comes to them,
 * from below so that her hand hides none of her face.
 */
export const FINGERTIP_SPOTS: ReadonlyMap<string, BodyPlace> = new Map([
  ['nose', place('head', 0.34, [0, 0, 1], [-0.5, 0.7, -0.5], 0.12)],
  ['mouth', place('head', 0.24, [0, 0, 1], [-0.5, 0.7, -0.5], 0.11)],
  ['chin', place('head', 0.12, [0, 0, 1], [-0.5, 0.7, -0.5], 0.09)],
  ['forehead', place('head', 0.66, [0.5, 0, 0.85], [-0.75, 0.55, -0.35], 0.11)],
  ['cheek', place('head', 0.32, [0.6, 0, 0.8], [-0.5, 0.75, -0.45], 0.09)],
  ['ear', place('head', 0.42, [1, 0, 0.45], [-0.25, 0.8, -0.55], 0.09)],
])

/** Both arms across her, each hand on the other side of her ribs. */
export const FOLDED_ARMS = 'foldedArms'

/** Every place that a hand can be put on. */
export const SPOT_NAMES: readonly string[] = Object.freeze([
  ...TRUNK_SPOTS.keys(),
  ...BODY_SPOTS.keys(),
  FOLDED_ARMS,
])

function trunk(u: number, v: number, fingers: TrunkPlace['fingers']): TrunkPlace {
  return { u, v, fingers }
}

function place(
  segment: string,
  along: number,
  from: Direction,
  fingers: Direction,
  reach: number,
): BodyPlace {
  return { segment, along, from, fingers, reach }
}
