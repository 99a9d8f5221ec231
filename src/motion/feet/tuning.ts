/**
 * How her feet stand and step. Lengths and speeds marked "scaled" are for legs of `LEG` and are
 * multiplied by the footing's `unit` wherever they are used.
 */
export const FOOTING = Object.freeze({
  /** Under this height over its floor a source foot stands on it; it comes back on under half of it. Metres, scaled. */
  CONTACT: 0.025,
  /** The largest move to a target's mark that is left to the blend instead of a step. Metres, scaled. */
  SETTLE: 0.01,
  /** A pinned foot's source may drift so far before she steps after it. Metres, scaled. */
  SLACK: 0.035,
  /** How long that drift must last. Seconds. */
  HOLD: 0.15,
  /** A pinned foot's source may turn so far before she steps after it. Degrees. */
  TURN: 25,
  /** The peak of a step of 8 cm or more; shorter ones are lower. Metres, scaled. */
  LIFT: 0.035,
  /** The lowest peak of any step. Metres, scaled. */
  MIN_LIFT: 0.012,
  /** A longer move is split into equal steps. Metres, scaled. */
  MAX_STEP: 0.45,
  /** The share of its length a leg may use before her pelvis comes down. */
  REACH: 0.998,
  /** Angular frequency of the spring that lowers her pelvis, 1/s. */
  PELVIS_W: 14,
  /** The pelvis's top speed, m/s, scaled. Slow enough that nobody sees her sink. */
  RATE: 0.025,
  /** The same while she changes between her own standing poses. */
  RATE_CHANGE: 0.055,
  /** Metres, scaled. */
  MAX_LOWER: 0.15,
  /** A source foot that rises faster is being lifted. m/s, scaled. */
  RISE: 0.08,
  /** Over this time a lifted foot joins its source. Seconds. */
  FOLLOW: 0.3,
  /** Steps taken while she turns on the spot last this share of their time. */
  TURN_STEP: 0.7,
  /** Her top speed when she turns on the spot, rad/s. */
  SPIN: 1.6,
  /** A stance wider than this, from her middle to an ankle, turns more slowly. Metres, scaled. */
  WIDE: 0.196,
  /** Hips lower than this share of Natural's height over her ankles: she isn't standing. */
  SIT: 0.75,
  /** On the way through a clip she may get down to this share and still be on her feet. */
  CROUCH: 0.6,
  /** The leg that all lengths were tuned on, hip to ankle. Metres. */
  LEG: 0.87,
  /** A foot this near to where a releasing source has it is eased there without a step. Metres, scaled. */
  HAND: 0.005,
  /** The same for its heading. Degrees. */
  HAND_TURN: 3,
  /** How long that easing takes. Seconds. */
  HAND_EASE: 0.2,
  /** How fast she gets down to the floor or up from it, on average. m/s, scaled. */
  DOWN: 0.5,
  /** Under this height a falling source foot lets its planned step land. Metres, scaled. */
  LAND: 0.002,
  /** The least clearance of a walk's first lifted foot while the walk fades in. Metres, scaled. */
  WALK_LIFT: 0.02,
  /** Seconds until that clearance is reached, and over which it is given up again. */
  WALK_RISE: 0.1,
  WALK_FALL: 0.1,
  /** The length of that fade: how long the clip player blends into a clip. Seconds. */
  WALK_IN: 0.35,
})

/** Below this a difference is rounding: metres or radians. */
export const SAME = 1e-9

/**
 * The longest time that one frame moves her feet by, seconds. Her slowest idle rates stay in real
 * time; after a hidden page her feet go on from where they were.
 */
export const FOOTING_MAX_DT = 0.3
