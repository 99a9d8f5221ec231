/**
 * How fast she goes from pose to pose, whoever plans her way: a change may be handed from one planner to the other, and
 * she must not hurry or dawdle for it. Times in ms.
 */
export const PACES = Object.freeze({
  /**
   * Her whole body blended from one pose to another: at least, for half a turn of it or of a limb on it, and for each metre
   * that it goes up or down.
   */
  blend: { least: 650, halfTurn: 1400, limbHalfTurn: 700, rise: 2000 },
  /** How much longer than her steps a change of pose lasts. */
  stepRoom: 1.1,

  /** Off her knees and onto them, with her feet in the lead. */
  knees: {
    /** Up onto both: at least, and for each metre that her hips rise. */
    up: 400,
    rise: 1300,
    /** From there until a foot has come through under her, until it stands before her, and from that onto her feet. */
    through: 650,
    onOneKnee: 900,
    stand: 1200,
    /** From one way of kneeling to another. */
    shuffle: 900,
    /** To the floor beside her heels, and on into a seat. */
    aside: 1400,
    seat: 1600,
  },

  /**
   * From one passing pose to the next, with her joints in the lead: ms, and ms for each degree of the joint that turns
   * farthest. Over the floor she takes her time, and gets up with a swing.
   */
  joints: {
    /** From one pose straight to the next. */
    straight: { base: 500, perDegree: 9 },
    /** On her seat or on a hand, and at the beginning and the end of a way. */
    onSeat: { base: 300, perDegree: 5 },
    onFeet: { base: 260, perDegree: 3.6 },
    onKnee: { base: 170, perDegree: 3 },
    /** At least, for each of her heights that her hips go up or down. */
    perRise: 2500,
    /** The same for the hand that goes farthest: one that she leant on flew from behind her onto her knee. */
    perReach: 1500,
    /** At most for her steps, where she goes on: each foot takes only one. */
    steps: 1000,
  },
  /** A jump: until her legs are straight, and from there on; down again until her feet are on the floor, and until her knees have given. */
  jump: { push: 400, flight: 560, fall: 330, give: 280 },

  /** Her arms, where only they are led: and one that goes round her head. */
  arms: { usual: 1100, round: 2100 },

  /** A whole way that her joints lead. */
  way: {
    least: 700,
    /** Nobody waits longer for a pose, */
    most: 3400,
    /**
     * unless that took less than this share of the way's own time: up, round and down again in the middle of another
     * way, her hands flew.
     */
    hurried: 0.6,
    /** She gets up to dance or to jump with a swing, in this share of her time. */
    toClip: 0.72,
    /** To set out on one over other poses, and to come to rest. */
    ramp: 650,
  },
  /** She goes no faster, but in a jump: a calm person's speeds, in heights of the body a second. */
  calm: {
    head: 0.6,
    pelvis: 0.5,
    /** A foot that bears nothing while she sits, kneels or lies. Steps have a pace of their own. */
    foot: 1,
    /** A knee while she sits: faster, it throws up her skirt. */
    knee: 0.4,
    /** From over her head down to her side, or from the floor behind her up, it was flung. */
    hand: 1.7,
  },
})
