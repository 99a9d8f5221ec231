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

const SHIRT_SIDE: readonly Crease[] = [
  // From the armpit to the bust, before and behind.
  ...pulled(0.212, 1.33, [-160, -140, -118], 0.052, 0.0034),
  ...pulled(0.262, 1.32, [-20, -40, -64], 0.05, 0.003),
  // Off the bust the cloth hangs.
  [0.098, 1.17, 74, 0.07, 0.0034, 0.016],
  [0.05, 1.12, 100, 0.062, 0.0028, 0.015],
  // It gathers in the waist.
  ...pulled(0.245, 1.092, [156, 177, 199], 0.058, 0.0042),
  ...pulled(0.235, 1.078, [26, 4, -20], 0.058, 0.004),
  // And is drawn over the hips.
  [0.15, 1.0, 122, 0.046, 0.0036, 0.015],
  [0.07, 0.985, 80, 0.04, 0.003, 0.014],
  [0.36, 1.0, 66, 0.046, 0.0036, 0.015],
]
export const SHIRT_CREASES: readonly Crease[] = [
  ...SHIRT_SIDE,
  ...otherSide(SHIRT_SIDE),
  // Across the small of her back.
  [0.425, 1.112, 16, 0.075, 0.0036, 0.015],
  [0.515, 1.062, -13, 0.08, 0.0038, 0.016],
]

/** From the armpit up over the sleeve. */
export const SLEEVE_CREASES: readonly Crease[] = [
  ...pulled(-0.06, -0.09, [28, 52], 0.032, 0.0028),
  ...pulled(0.2, -0.085, [152, 128], 0.032, 0.0028),
  [0.02, -0.108, 12, 0.036, 0.0022],
  [0.1, -0.05, -16, 0.036, 0.0024],
  [0.13, -0.1, 14, 0.034, 0.0022],
]

/** From the fork over the hips, and under the seat. */
export const HIP_CREASES: readonly Crease[] = [
  ...pulled(0.03, 0.895, [4, 20, 40], 0.045, 0.0028),
  ...pulled(-0.03, 0.897, [175, 158, 142], 0.045, 0.0028),
  ...pulled(0.455, 0.892, [168, 150], 0.045, 0.003),
  ...pulled(0.51, 0.892, [12, 32], 0.045, 0.003),
  [0, 0.93, 88, 0.03, 0.002],
]

/** On a leg: from the fork, down the thigh, over the knee, behind it, and where it meets the shoe. */
export const LEG_CREASES: readonly Crease[] = [
  ...pulled(-0.07, 0.825, [-6, -24, -46], 0.045, 0.0034),
  [0.02, 0.72, -66, 0.07, 0.0024, 0.015],
  [-0.035, 0.64, -74, 0.06, 0.0022, 0.014],
  [0.09, 0.66, 80, 0.07, 0.0022, 0.015],
  ...pulled(-0.075, 0.52, [32, 8, -16], 0.032, 0.003),
  ...pulled(0.085, 0.515, [150, 176, 200], 0.032, 0.003),
  [0.19, 0.545, 10, 0.05, 0.0036],
  [0.2, 0.508, -9, 0.055, 0.004],
  [0.185, 0.47, 8, 0.045, 0.0032],
  [0.02, 0.36, 76, 0.05, 0.002, 0.014],
  [0.1, 0.3, 102, 0.05, 0.002, 0.014],
  [-0.02, 0.215, 14, 0.048, 0.003],
  [0.03, 0.175, -12, 0.05, 0.0036],
  [-0.02, 0.135, 8, 0.055, 0.0036],
  [0.19, 0.19, -16, 0.05, 0.003],
  [0.17, 0.145, 10, 0.055, 0.0034],
  [0.1, 0.235, 24, 0.04, 0.0024],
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
]
/** On the body of a coat. */
export const COAT_CREASES: readonly Crease[] = [...COAT_SIDE, ...otherSide(COAT_SIDE)]
