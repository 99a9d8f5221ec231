import { mirror, posed, released } from '../../motion/pose'
import type { PuppetPose } from '../../motion/puppet'
import type { Part } from '../puppet'

export type PuppyPose = PuppetPose<Part>

/** What brings her tail to the middle, where it has room to wag, degrees: at rest she carries it to her left. */
export const STRAIGHT_TAIL = 46

/** Her weight on her left side, the other hip loose. */
export const AT_EASE: PuppyPose = {
  body: { x: 1.5, y: -0.5, tilt: -5, turn: 3 },
  spine: { tilt: 4, turn: -6 },
  head: { tilt: -6, turn: 4, pitch: 2 },
  hindR: { z: 1.6, x: -0.4, turn: -6 },
  tail: { tilt: -10, pitch: 8 },
}

/** Somebody is coming: up on her toes, ears and tail high. */
export const ALERT: PuppyPose = {
  body: { y: 0.5, z: 0.8, pitch: -5 },
  neck: { pitch: -10 },
  head: { pitch: -5 },
  foreL: { z: 1.4 },
  ears: { tilt: 22 },
  tail: { pitch: -14, tilt: 8 },
}

export const CURIOUS: PuppyPose = {
  body: { x: -0.9, y: -0.8, z: 0.5, pitch: 3 },
  spine: { tilt: -3, turn: 5 },
  neck: { pitch: 8 },
  head: { tilt: 15, pitch: 2 },
  earL: { tilt: 34 },
  tail: { tilt: -4, pitch: -6 },
}

/** On her haunches, forepaws where they stood, knees out. */
export const SIT: PuppyPose = {
  body: { pitch: -38, y: -6.8, z: 2.2 },
  spine: { pitch: -4 },
  hindL: { x: 1.5, z: 2.5, turn: 18, swivel: 35 },
  hindR: { x: -1.5, z: 2.5, turn: -18, swivel: -35 },
  tail: { pitch: 30, tilt: STRAIGHT_TAIL },
  medal: { pitch: 42 },
}

/** Nothing to be glad of: seated, all that can hang hangs. Her eyes still find the viewer from there. */
export const DOWNCAST: PuppyPose = posed(SIT, {
  body: { pitch: -33 },
  neck: { pitch: 30 },
  head: { pitch: 18, tilt: -5, turn: 20 },
  ears: { tilt: -14 },
  tail: { turn: -40, pitch: -60, tilt: -90 },
  medal: { pitch: 50 },
})

/** On her belly, forepaws stretched ahead. */
export const LIE: PuppyPose = {
  body: { pitch: 1, y: -6.8 },
  foreL: { x: 0.5, z: 6 },
  foreR: { x: -0.5, z: 6 },
  hindL: { x: 1.5, z: 4, turn: 10, swivel: 30 },
  hindR: { x: -1.5, z: 4, turn: -10, swivel: -30 },
}

/** Elbows on the floor, her bottom as high as it goes. Her forepaws are as far ahead as they reach: any farther, they would hover. */
export const STRETCHED: PuppyPose = {
  body: { pitch: 40, y: 2.6, z: 0 },
  spine: { pitch: 10 },
  foreL: { x: 1, z: 6.5 },
  foreR: { x: -1, z: 6.5 },
  head: { pitch: -14 },
  tail: { pitch: -22, tilt: STRAIGHT_TAIL },
}

/**
 * A forepaw while she is upright. It is carried by her chest, which then faces the viewer: `z` lifts the paw, `y` draws
 * it to her chest, `x` is her left. At rest it reaches out straight ahead with its pads down.
 */
export const paw = (x: number, y: number, z: number, pitch = 0, tilt = 0) => ({
  carry: 1,
  x,
  y,
  z,
  pitch,
  tilt,
})

/** Both forepaws alike: given for her left. */
export const bothPaws = (left: PuppyPose['foreL'] & object): PuppyPose =>
  posed<PuppyPose>({ foreL: left }, mirror<PuppyPose>({ foreL: left }))

/**
 * On her hind legs, forepaws hanging. Her back bends up over her hips, which stay behind her: reared up as far as her chest,
 * her rump would hang between her hind legs.
 */
export const UPRIGHT: PuppyPose = {
  body: { pitch: -50, y: -1.5, z: 2 },
  spine: { pitch: -21 },
  neck: { pitch: 20 },
  medal: { pitch: 22 },
  foreL: paw(0, 2, -1, 48),
  foreR: paw(0, 2, -1, 48),
  hindL: { x: -0.6, turn: 8 },
  hindR: { x: 0.6, turn: -8 },
  // Up along her back: it would hang between her hind legs.
  tail: { pitch: 100, tilt: STRAIGHT_TAIL },
}

/** Low on all fours before she rears up: forepaws that were on their way already would hover. */
export const GATHERS: PuppyPose = posed(bothPaws({ ...paw(0, 0, 0), carry: 0, turn: 0 }), {
  body: { y: -3, pitch: 4, z: 0 },
  head: { pitch: 7 },
})

/** Upright on her haunches, forepaws hanging. Her hind paws are out ahead, or her thighs would lie round her like a tyre. */
export const BEG: PuppyPose = posed(SIT, UPRIGHT, {
  body: { pitch: -60, y: -7.4, z: 1.4 },
  spine: { pitch: -3 },
  hindL: { x: 3.4, z: 6.5, turn: 20, swivel: 8 },
  hindR: { x: -3.4, z: 6.5, turn: -20, swivel: -8 },
})

/** The way up to it and down again: her rump finds the floor before her forepaws leave it, or she would hop. */
export const HAUNCHES: PuppyPose = posed(released(BEG), SIT, {
  hindL: BEG.hindL,
  hindR: BEG.hindR,
  head: { pitch: 6, tilt: 0, turn: 0 },
  ears: { tilt: 0 },
})
