/*
 * Binds the general Actor to one skeleton, its natural stance and its hand shapes, and lists balls
 * of flesh pinned to joints. Both are built once, on import. Two of the balls take their centre
 * from POSED_JOINTS, so renaming those joints there makes the import throw.
 */
import type { Vec3 } from '../forms/vec3'
import type { Flesh } from '../motion/flesh'
import { Actor } from '../person/acting/actor'
import { FACING, fingers, type HandShape, SHAPES } from './hands'
import { POSED_JOINTS } from './posed-joints'
import { ready } from './poses'

/** Sarah as her clips move her. */
export const ACTOR = new Actor({
  joints: POSED_JOINTS,
  facing: FACING,
  natural: ready(),
  relaxed: { under: [0, 0, 0], away: [0, 0, 0], ...SHAPES.relaxed },
  // The double cast switches off type checking: whatever shape comes in must already have the form
  // of a HandShape.
  fingers: (side, shape) => fingers(side, shape as unknown as HandShape),
})

/**
 * Takes the joint's name without its side and the left point, x positive: 'foot' at x 0.066 gives
 * foot.l at 0.066 and foot.r at -0.066.
 */
const onBothSides = (joint: string, [x, y, z]: Vec3, radius: number): Flesh[] => [
  { joint: `${joint}.l`, at: [x, y, z], radius },
  { joint: `${joint}.r`, at: [-x, y, z], radius },
]

/** Her bulk, for the floor she must stay above and the space a clip sweeps. */
export const FLESH: readonly Flesh[] = [
  { joint: 'head.x', at: [0, 1.59, -0.01], radius: 0.125 },
  { joint: 'spine_05.x', at: [0, 1.3, -0.03], radius: 0.11 },
  { joint: 'root.x', at: [0, 0.9, -0.03], radius: 0.115 },
  ...onBothSides('c_leg_stretch', [0.075, 0.508, 0.01], 0.045),
  ...onBothSides('foot', [0.066, 0.04, -0.035], 0.036),
  ...onBothSides('foot', [0.068, 0.032, 0.09], 0.032),
  ...onBothSides('toes_01', [0.07, 0.021, 0.163], 0.021),
  ...onBothSides(
    'c_forearm_stretch',
    POSED_JOINTS.find(({ name }) => name === 'c_forearm_stretch.l')!.at,
    0.035,
  ),
  ...onBothSides('middle2', POSED_JOINTS.find(({ name }) => name === 'middle2.l')!.at, 0.012),
]
