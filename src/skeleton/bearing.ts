import { SIDES, type Sides } from './sides'

/** What has her weight in a pose. On a chair and in a squat her feet are under her. */
export type Bearing = 'stance' | 'chair' | 'squat' | 'knees' | 'knee' | 'seat'

/** How high the skin of her parts is over the floor, in heights of her body. */
export interface Lows {
  /** Her hips, by how high they are when she stands. */
  readonly hips: number
  readonly seat: number
  readonly knees: Sides<number>
  readonly feet: Sides<number>
}

/** Lower hips don't stand, and are on no chair. */
const HIPS = Object.freeze({ stance: 0.65, chair: 0.5 })

/** A part this near to the floor bears her. */
export const DOWN = 0.047

/** And this near it is there: a foot on its way hangs as low for a while. */
export const LANDED = 0.012

/**
 * The one reading of it, whoever measured her: both planners of her ways go by it, and so does who chooses between them.
 * Her footing's `sits` and `stands` tell less, and earlier: whether her hips are too low to stand.
 */
export function bearingOn({ hips, seat, knees, feet }: Lows): Bearing {
  if (hips > HIPS.stance) return 'stance'
  // On her heels her thighs are nearly down, but she has her knees under her.
  if (seat < DOWN) return 'seat'
  const up = SIDES.filter((side) => knees[side] >= DOWN)
  // With that foot in the air she is between both knees and one.
  if (up.length < 2) return up.some((side) => feet[side] < LANDED) ? 'knee' : 'knees'
  return hips > HIPS.chair ? 'chair' : 'squat'
}
