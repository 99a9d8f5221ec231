import { bothSides, type Joint } from '../rig/skeleton'

/**
 * The puppy's joints at rest: model space, metres, parents before children.
 * No joint is turned at rest, so every local axis is the model's: +x is her left, +y up, +z ahead
 * (a positive turn about x lowers her nose, lifts her tail's root forward and swings a paw backwards).
 *
 * Her limbs are "fore" and "hind" on purpose: named like a person's they would be given a person's arms and feet.
 */
export const SKELETON: readonly Joint[] = [
  // The hips carry the whole body: moving this joint moves all of her.
  { name: 'root.x', parent: null, at: [0, 0.151, -0.104] },
  { name: 'spine_01.x', parent: 'root.x', at: [0, 0.156, -0.047] },
  { name: 'spine_02.x', parent: 'spine_01.x', at: [0, 0.161, 0.005] },
  { name: 'neck.x', parent: 'spine_02.x', at: [0, 0.203, 0.026] },
  { name: 'head.x', parent: 'neck.x', at: [0, 0.25, 0.047] },

  { name: 'jaw.x', parent: 'head.x', at: [0, 0.2626, 0.1691] },
  { name: 'tongue.x', parent: 'jaw.x', at: [0, 0.252, 0.166] },
  ...bothSides([
    { name: 'c_eye.l', parent: 'head.x', at: [0.0572, 0.3145, 0.1411] },
    { name: 'ear_01.l', parent: 'head.x', at: [0.102, 0.387, 0.054] },
    { name: 'ear_02.l', parent: 'ear_01.l', at: [0.14, 0.355, 0.0655] },
  ]),

  // The front of her collar slides down her throat as she rears up. This joint, how far it turns (`slides`) and the strap's
  // weights were searched for together, for a flat ring that lies on her fur as she stands, sits, begs and dances: moved by
  // itself, any of them makes it stand off like a hoop or sink in. The medal hangs from its ring.
  { name: 'collar.x', parent: 'spine_02.x', at: [0, 0.1315, -0.051] },
  { name: 'medal.x', parent: 'collar.x', at: [0, 0.1711, 0.0982] },

  // Foreleg: shoulder, elbow, wrist, and the ball of the paw that the toes bend at.
  ...bothSides([
    { name: 'fore_01.l', parent: 'spine_02.x', at: [0.049, 0.135, 0.023] },
    { name: 'fore_02.l', parent: 'fore_01.l', at: [0.054, 0.083, 0.021] },
    { name: 'fore_paw.l', parent: 'fore_02.l', at: [0.056, 0.035, 0.027] },
    { name: 'fore_tip.l', parent: 'fore_paw.l', at: [0.0575, 0.011, 0.055] },
  ]),

  // Hind leg: hip, knee, hock, ball of the paw.
  ...bothSides([
    { name: 'hind_01.l', parent: 'root.x', at: [0.052, 0.123, -0.108] },
    { name: 'hind_02.l', parent: 'hind_01.l', at: [0.059, 0.079, -0.098] },
    { name: 'hind_paw.l', parent: 'hind_02.l', at: [0.06, 0.044, -0.127] },
    { name: 'hind_tip.l', parent: 'hind_paw.l', at: [0.0615, 0.0105, -0.087] },
  ]),

  { name: 'c_tail_01.x', parent: 'root.x', at: [0, 0.175, -0.149] },
  { name: 'c_tail_02.x', parent: 'c_tail_01.x', at: [0.017, 0.211, -0.187] },
  { name: 'c_tail_03.x', parent: 'c_tail_02.x', at: [0.046, 0.251, -0.2005] },
]

/** Joints that the page turns itself; clips and poses leave them alone. */
export const EYES: readonly string[] = ['c_eye.l', 'c_eye.r']
