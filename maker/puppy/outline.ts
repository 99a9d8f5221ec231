import type { Flesh } from '../motion/flesh'
import { earRim } from './ears'
import { tail } from './forms'

/** Her tail's fur, and what is left of the wag she was in when the clip began. Metres. */
const WAGGING = 0.013

/** How far down an ear its lower joint takes over. */
const EAR_FOLD = 0.4

const ears = (
  [
    ['l', 1],
    ['r', -1],
  ] as const
).flatMap(([end, side]) =>
  [0.3, 0.5, 0.7, 0.85, 1].flatMap((t) =>
    earRim(side, t).map((at) => ({ joint: `ear_0${t < EAR_FOLD ? 1 : 2}.${end}`, at, radius: 0 })),
  ),
)

/** What flies about her, as wide as it is drawn: it reaches farther out than her bulk. */
export const OUTLINE: readonly Flesh[] = [
  ...ears,
  ...tail().map(({ bone, to, radii }) => ({ joint: bone!, at: to, radius: radii[1] + WAGGING })),
]
