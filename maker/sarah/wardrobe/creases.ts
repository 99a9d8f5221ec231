/*
 * Creases on cloth laid flat, too fine for the cloth's own shape: they are seen in how it catches the light. Places
 * are metres round a tube of cloth from its front, towards her left or a limb's outer side, and up it.
 */

/** Where a crease's middle is, how it leans (degrees), half its length, how high it stands, and how wide it is. */
export type Crease = readonly [
  across: number,
  up: number,
  lean: number,
  reach: number,
  height: number,
  width?: number,
]

const WIDTH = 0.013 // metres
/** How far a crease bends aside at its ends, as a share of half its length. */
const BOW = 0.16

/** All the creases' height at a place: soft ridges with a furrow below. `round` is how far it is once round the cloth. */
export function creased(creases: readonly Crease[], across: number, up: number, round: number): number {
  let height = 0
  for (const [x, y, lean, reach, high, width = WIDTH] of creases) {
    const dx = across - x - round * Math.round((across - x) / round)
    const dy = up - y
    if (Math.abs(dx) + Math.abs(dy) > reach * 3 + 0.05) continue
    const [c, s] = [Math.cos((lean * Math.PI) / 180), Math.sin((lean * Math.PI) / 180)]
    const along = (dx * c + dy * s) / reach
    const off = (dy * c - dx * s + BOW * reach * along * along) / width
    height += high * (off + 0.35) * Math.exp(-0.5 * off * off - 1.3 * along * along)
  }
  return height
}

/** Creases that a place pulls at: they run away from it. */
const pulled = (
  across: number,
  up: number,
  leans: readonly number[],
  reach: number,
  height: number,
): Crease[] =>
  leans.map((lean, i) => {
    const turn = (lean * Math.PI) / 180
    // No two alike.
    const long = reach * (1 + 0.25 * Math.sin(5 * i + 40 * across))
    return [across + 1.15 * long * Math.cos(turn), up + 1.15 * long * Math.sin(turn), lean, long, height]
  })

const otherSide = (creases: readonly Crease[]): Crease[] =>
  creases.map(([across, up, lean, reach, height, width]) => [
    -across + 0.004,
    up + 0.006,
    180 - lean + 5,
    reach * 0.92,
    -height,
    width,
  ])

/**
 * Few and long, each with a cause: arms draw them from the armpits, and the cloth folds over the hip she stands on. On
 * her chest they are soft, for they stay the same whatever her arms do.
 */
export const SHIRT_CREASES: readonly Crease[] = [
  // From the left armpit under the bust, and over the shoulder blade.
  [0.16, 1.27, -126, 0.05, 0.002, 0.014],
  [0.168, 1.318, -156, 0.03, 0.0014, 0.012],
  [0.315, 1.268, -54, 0.056, 0.003, 0.013],
  // From the right one.
  [-0.158, 1.262, -58, 0.052, -0.002, 0.015],
  [-0.322, 1.275, -128, 0.05, -0.0028, 0.013],
  // Over her left hip it is pushed together.
  [0.188, 1.094, 166, 0.056, 0.0048, 0.0105],
  [0.2, 1.062, 184, 0.042, 0.004, 0.0095],
  [0.292, 1.088, 14, 0.05, 0.003, 0.012],
  [0.285, 1.054, -4, 0.038, 0.0024, 0.011],
  // From there it is drawn across her.
  [0.06, 1.045, 152, 0.072, 0.003, 0.013],
  // On the other side it hangs, with one fold at the waist.
  [-0.19, 1.082, 18, 0.05, -0.004, 0.011],
  [-0.118, 1.14, 96, 0.062, -0.0028, 0.014],
  // Its front is gathered where it is tied.
  ...pulled(-0.032, 0.975, [12, 34, 58, 84, 112, 138, 164], 0.04, 0.0042),
  // Across the small of her back, and soft: as she crouches it is stretched there.
  [0.425, 1.108, 16, 0.07, 0.0022, 0.015],
  [0.525, 1.066, -13, 0.074, 0.002, 0.016],
]

/** From the armpit over the sleeve, and where it lies on the arm. */
export const SLEEVE_CREASES: readonly Crease[] = [
  [-0.035, -0.075, 34, 0.036, 0.003, 0.009],
  [0.175, -0.072, 148, 0.036, 0.003, 0.009],
  [0.07, -0.1, 10, 0.04, 0.0018, 0.011],
]

/** From the fork over the hips, and under the seat. */
export const HIP_CREASES: readonly Crease[] = [
  ...pulled(0.03, 0.895, [4, 20, 40], 0.045, 0.0028),
  ...pulled(-0.03, 0.897, [175, 158, 142], 0.045, 0.0028),
  ...pulled(0.455, 0.892, [168, 150], 0.045, 0.003),
  ...pulled(0.51, 0.892, [12, 32], 0.045, 0.003),
  [0, 0.93, 88, 0.03, 0.002],
]

/** So deep that the trousers are shaped by them: behind the knee, and where the cloth breaks over the shoe. */
export const LEG_BREAKS: readonly Crease[] = [
  [0.185, 0.535, 12, 0.05, 0.006, 0.013],
  [0.205, 0.494, -10, 0.052, 0.0066, 0.013],
  [0.18, 0.452, 8, 0.046, 0.0048, 0.013],
  [-0.072, 0.515, 14, 0.036, 0.0036, 0.012],
  [0.088, 0.498, 168, 0.034, -0.0034, 0.012],
  [0.012, 0.178, 15, 0.058, 0.0058, 0.014],
  [-0.012, 0.132, -11, 0.06, 0.0064, 0.014],
  [0.2, 0.152, 12, 0.05, 0.005, 0.014],
]

/** On a leg besides: from the fork, and down the thigh and the shin. */
export const LEG_CREASES: readonly Crease[] = [
  ...LEG_BREAKS,
  ...pulled(-0.07, 0.815, [-12, -32], 0.045, 0.0046),
  [0.02, 0.72, -66, 0.07, 0.0038, 0.013],
  [-0.045, 0.66, -58, 0.055, 0.0034, 0.012],
  [0.09, 0.64, 80, 0.07, 0.003, 0.014],
  // From behind the knee past both sides of the kneecap: sitting, she shows little else of them.
  [0.105, 0.548, 146, 0.05, 0.0052, 0.011],
  [0.1, 0.468, 30, 0.052, 0.0056, 0.011],
  [-0.105, 0.54, 32, 0.046, 0.005, 0.011],
  [-0.1, 0.462, 150, 0.05, 0.0054, 0.011],
  // The shin's cloth hangs from the knee, and is drawn to one side and the other.
  [0.035, 0.385, -56, 0.055, 0.0044, 0.012],
  [-0.03, 0.31, 58, 0.06, 0.004, 0.013],
  [0.06, 0.25, -50, 0.046, 0.0038, 0.012],
  [0.1, 0.225, 30, 0.036, 0.0034, 0.011],
]

const BODICE_SIDE: readonly Crease[] = [
  // From the armpit to the bust, before and behind.
  ...pulled(0.165, 1.325, [-165, -142], 0.04, 0.0024),
  ...pulled(0.215, 1.32, [-25, -48], 0.042, 0.0024),
  // Under the bust, and drawn in by the belt.
  [0.05, 1.185, 62, 0.036, 0.0022, 0.009],
  [0.085, 1.165, 78, 0.04, 0.0026, 0.009],
  [0.135, 1.15, 112, 0.036, 0.0026, 0.009],
  [0.2, 1.15, 70, 0.036, 0.0024, 0.009],
  [0.26, 1.16, 100, 0.04, 0.0026, 0.009],
  [0.33, 1.155, 82, 0.038, 0.0024, 0.009],
]
/** On the close top of a dress. */
export const BODICE_CREASES: readonly Crease[] = [...BODICE_SIDE, ...otherSide(BODICE_SIDE)]

const COAT_SIDE: readonly Crease[] = [
  // From the armpit over the chest and the shoulder blade.
  ...pulled(0.225, 1.3, [-168, -146, -122], 0.055, 0.003),
  ...pulled(0.3, 1.3, [-20, -44], 0.055, 0.003),
  // The waist takes it in.
  [0.13, 1.09, 12, 0.06, 0.0032, 0.016],
  [0.235, 1.065, -10, 0.065, 0.0036, 0.016],
  [0.36, 1.085, 9, 0.07, 0.0032, 0.016],
  // Below it the wool falls in soft folds, none as long as the next.
  [0.12, 0.8, 93, 0.13, 0.0042, 0.02],
  [0.205, 0.76, 87, 0.16, 0.0052, 0.022],
  [0.3, 0.84, 92, 0.15, 0.0046, 0.021],
  [0.385, 0.75, 88, 0.15, 0.0054, 0.023],
  [0.475, 0.82, 91, 0.17, 0.0048, 0.022],
]
/** On the body of a coat. */
export const COAT_CREASES: readonly Crease[] = [...COAT_SIDE, ...otherSide(COAT_SIDE)]
