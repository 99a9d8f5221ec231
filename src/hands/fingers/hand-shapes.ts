import { deepFreeze } from '../../options/artist-gate'

export const FINGERS = Object.freeze(['thumb', 'index', 'middle', 'ring', 'pinky'] as const)
export type Finger = (typeof FINGERS)[number]

/** The joints that a shape speaks of, from the wrist outwards: of a finger, and of the thumb. */
export type ShapeJoint = 'mcp' | 'pip' | 'dip' | 'cmc' | 'ip'

/**
 * One joint's angles in degrees. An absent one isn't asked for: the joint then keeps its rest bend,
 * or isn't turned.
 */
export interface DigitJoint {
  /** Bend towards the palm: 0 in line with the bone before. Of the thumb's "cmc": across the palm, from rest. */
  flex?: number
  /** Away from the middle finger, from rest; of the middle finger towards the index. */
  spread?: number
  /** Of the thumb's "cmc" alone: out of the palm's plane, from rest. */
  abd?: number
  /** About the bone's own length, from rest; a thumb's pad towards the fingers. */
  twist?: number
}

/** A hand's shape as joint angles, which fits any rig. An entry without `flex` counts as absent. */
export type ShapeAngles = { [F in Finger]?: { [J in ShapeJoint]?: DigitJoint } }

/** What another layer asks of one hand. Give `angles`, or the name of a shape. */
export interface HandRequest {
  readonly shape?: string
  readonly angles?: Readonly<ShapeAngles>
  /** 0 to 1: how much of it is laid over the hand's own shape. At 0 the hand goes back to its own. */
  readonly weight: number
  /** The hand shows a number: it gets there faster and breathes less. */
  readonly still?: boolean
  /** Fingers that are all straight are meant to be. */
  readonly straight?: boolean
}

const THUMB_JOINTS = ['cmc', 'mcp', 'ip'] as const
const FINGER_JOINTS = ['mcp', 'pip', 'dip'] as const
const jointsOf = (finger: Finger) => (finger === 'thumb' ? THUMB_JOINTS : FINGER_JOINTS)
const COMPONENTS = ['flex', 'spread', 'abd', 'twist'] as const
/** The four that a hand counts with. */
const LONG_FINGERS = ['index', 'middle', 'ring', 'pinky'] as const

/** A finger's last joint follows the one before it, unless a shape says otherwise. */
const DIP_SHARE = 2 / 3

const finger = (mcp: number, pip: number, spread = 0, dip = pip * DIP_SHARE) => ({
  mcp: { flex: mcp, spread },
  pip: { flex: pip },
  dip: { flex: dip },
})
const thumb = (cmc: number, abd: number, mcp: number, ip: number) => ({
  cmc: { flex: cmc, abd, twist: 0 },
  mcp: { flex: mcp },
  ip: { flex: ip },
})
type FingerAngles = ReturnType<typeof finger>
const hand = (
  thumbAngles: ReturnType<typeof thumb>,
  index: FingerAngles,
  middle: FingerAngles,
  ring: FingerAngles,
  pinky: FingerAngles,
) => ({ thumb: thumbAngles, index, middle, ring, pinky })

/** Her hands' shapes by name. The counts begin with the index finger. */
export const SHAPES = deepFreeze({
  relaxed: hand(
    thumb(10, -4, 16, 14),
    finger(22, 30, 1),
    finger(28, 36),
    finger(34, 42, 1),
    finger(40, 46, 3),
  ),
  openPalm: hand(
    thumb(0, 10, 10, 10),
    finger(10, 15, 5),
    finger(14, 21),
    finger(19, 28, 4),
    finger(24, 34, 8),
  ),
  softPoint: hand(
    thumb(24, 4, 26, 22),
    finger(8, 10, 1),
    finger(55, 80),
    finger(64, 88, 1),
    finger(72, 92, 2),
  ),
  pinch: hand(
    thumb(24, 22, 20, 24),
    finger(38, 46, 1, 30),
    finger(30, 42),
    finger(38, 50, 1),
    finger(46, 56, 3),
  ),
  looseFist: hand(
    thumb(30, 4, 32, 24),
    finger(66, 88, 0, 56),
    finger(72, 94, 0, 60),
    finger(78, 98, 0, 62),
    finger(82, 100, 0, 64),
  ),
  count1: hand(
    thumb(40, 4, 42, 32),
    finger(2, 3, 2),
    finger(82, 102, 0, 64),
    finger(84, 104, 0, 66),
    finger(84, 104, 0, 66),
  ),
  count2: hand(
    thumb(40, 4, 42, 32),
    finger(2, 3, 8),
    finger(2, 3, -6),
    finger(84, 104, 0, 66),
    finger(84, 104, 0, 66),
  ),
  count3: hand(thumb(44, 6, 44, 34), finger(2, 3, 8), finger(2, 3), finger(3, 4, 7), finger(84, 104, 0, 66)),
  count4: hand(thumb(42, -2, 46, 36), finger(3, 4, 8), finger(3, 4, 1), finger(4, 5, 7), finger(5, 6, 12)),
  count5: hand(thumb(-25, -8, 0, 0), finger(3, 4, 14), finger(3, 4), finger(4, 5, 10), finger(5, 6, 18)),
  handOnChest: hand(
    thumb(6, 6, 10, 10),
    finger(12, 12, 2),
    finger(14, 14),
    finger(17, 16, 2),
    finger(20, 20, 4),
  ),
  palmUp: hand(thumb(2, 12, 10, 10), finger(12, 18, 4), finger(16, 24), finger(20, 30, 3), finger(25, 35, 6)),
  openRelaxed: hand(
    thumb(4, 8, 12, 12),
    finger(14, 20, 3),
    finger(19, 26),
    finger(24, 32, 3),
    finger(29, 38, 6),
  ),
  holdIdea: hand(thumb(22, 10, 24, 20), finger(38, 45), finger(42, 50), finger(46, 54), finger(50, 58, 1)),
})
export type ShapeName = keyof typeof SHAPES

/** Shapes that only a clip's own hand names ask for. */
const CLIP_SHAPES = deepFreeze({
  fist: hand(
    thumb(34, 6, 38, 28),
    finger(84, 100, 0, 62),
    finger(86, 102, 0, 64),
    finger(86, 102, 0, 64),
    finger(88, 100, 0, 62),
  ),
  thumbsUp: hand(
    thumb(-8, 18, 2, 0),
    finger(80, 98, 0, 60),
    finger(84, 100, 0, 62),
    finger(86, 100, 0, 62),
    finger(88, 98, 0, 60),
  ),
})

const BY_NAME = new Map<string, Readonly<ShapeAngles>>(Object.entries({ ...CLIP_SHAPES, ...SHAPES }))

/** The shape of that name, or her relaxed hand. Frozen: blend it into one of your own to change it. */
export function shapeAngles(name: string | undefined): Readonly<ShapeAngles> {
  return BY_NAME.get(name ?? '') ?? SHAPES.relaxed
}

/** A shape with a place for every angle and none given, to be written into frame after frame. */
export function emptyShape(): ShapeAngles {
  const blank = (): DigitJoint => ({ flex: undefined, spread: undefined, abd: undefined, twist: undefined })
  return Object.fromEntries(
    FINGERS.map((name) => [name, Object.fromEntries(jointsOf(name).map((joint) => [joint, blank()]))]),
  )
}

/**
 * The shape `t` of the way from `a` to `b` (0 to 1), angle by angle: between two hands that a person can
 * make lie only such hands. A joint that one side lacks is taken whole from the other. `out` may be `a`.
 */
export function blendShapes(
  a: Readonly<ShapeAngles>,
  b: Readonly<ShapeAngles>,
  t: number,
  out: ShapeAngles = emptyShape(),
): ShapeAngles {
  for (const name of FINGERS) {
    for (const joint of jointsOf(name)) {
      const own = given(a[name]?.[joint])
      const other = given(b[name]?.[joint])
      const into = entry(out, name, joint)
      for (const part of COMPONENTS) into[part] = between((own ?? other)?.[part], (other ?? own)?.[part], t)
    }
  }
  return out
}

const given = (angles: DigitJoint | undefined) => (angles?.flex === undefined ? undefined : angles)

function between(x: number | undefined, y: number | undefined, t: number): number | undefined {
  if (x === undefined && y === undefined) return undefined
  return (x ?? 0) + ((y ?? 0) - (x ?? 0)) * t
}

/** The joint's own record in a shape, made where there is none. */
function entry(shape: ShapeAngles, name: Finger, joint: ShapeJoint): DigitJoint {
  shape[name] ??= {}
  shape[name][joint] ??= {}
  return shape[name][joint]
}

/** The least [mcp, pip] bend of each finger of a hand that would otherwise be all straight, degrees. */
const MIN_CURL = Object.freeze({
  index: [8, 12],
  middle: [11, 16],
  ring: [14, 20],
  pinky: [18, 24],
} as const)
/** A finger bent by less than this in its first two joints together is straight, degrees. */
const STRAIGHT = 18

/** Gives a hand whose fingers are all straight its least curl, in place. Any other hand stays as it is. */
export function ensureCurl(angles: ShapeAngles): ShapeAngles {
  if (!allStraight(angles)) return angles
  for (const name of LONG_FINGERS) {
    const [mcp, pip] = MIN_CURL[name]
    raise(entry(angles, name, 'mcp'), mcp)
    raise(entry(angles, name, 'pip'), pip)
    raise(entry(angles, name, 'dip'), pip * DIP_SHARE)
  }
  return angles
}

export function allStraight(angles: Readonly<ShapeAngles>): boolean {
  for (const name of LONG_FINGERS) {
    if ((angles[name]?.mcp?.flex ?? 0) + (angles[name]?.pip?.flex ?? 0) >= STRAIGHT) return false
  }
  return true
}

function raise(joint: DigitJoint, least: number): void {
  joint.flex = Math.max(joint.flex ?? 0, least)
}

/** How much of a finger's extra curl each of its joints takes. */
type CurlShares = Partial<Record<ShapeJoint, number>>
const DRIFT_SHARES: CurlShares = Object.freeze({ mcp: 1, pip: 0.8, dip: 0.55, ip: 1 })

/** Curls fingers by this many degrees more, in place. Ranges are the hand layer's to keep. */
export function addCurl(angles: ShapeAngles, drift: Readonly<Partial<Record<Finger, number>>>): ShapeAngles {
  for (const name of FINGERS) curl(angles, name, drift[name] ?? 0, DRIFT_SHARES)
  return angles
}

function curl(angles: ShapeAngles, name: Finger, degrees: number, shares: CurlShares): void {
  for (const joint of jointsOf(name)) {
    const found = given(angles[name]?.[joint])
    if (found) found.flex = found.flex! + degrees * (shares[joint] ?? 0)
  }
}

/** The most that breathing curls a finger's first joint, degrees. */
const BREATH = 2.2
const BREATH_SHARES: CurlShares = Object.freeze({ mcp: 1, pip: 1.2, dip: 0.8 })
const THUMB_BREATH_SHARES: CurlShares = Object.freeze({ mcp: 0.6, ip: 0.6 })

/**
 * The shape with the faint movement of a hand that is held still; each finger has its own slow rhythm.
 * `t` in seconds, `seed` sets one hand off from another. `out` may be the shape itself.
 */
export function breathe(
  shape: Readonly<ShapeAngles>,
  t: number,
  seed = 0,
  amount = 1,
  out: ShapeAngles = emptyShape(),
): ShapeAngles {
  blendShapes(shape, shape, 0, out)
  FINGERS.forEach((name, i) => {
    const wave =
      0.6 * Math.sin(t * (0.31 + 0.07 * i) + seed + 1.7 * i) +
      0.4 * Math.sin(t * (0.13 + 0.03 * i) + 2.3 * seed + i)
    curl(out, name, BREATH * wave * amount, name === 'thumb' ? THUMB_BREATH_SHARES : BREATH_SHARES)
  })
  return out
}
