import { add, type Vec3 } from '../forms/vec3'
import { linear } from '../gltf/png'
import type { ScalpLines } from '../person/face-paint'
import type { HairStyle } from '../person/hair'
import { HEAD_PLACE } from './head-place'
import { chainAlong } from './strands'

/** From her forehead back to the nape, each from the parting down; head millimetres. Over the crown both sides begin beyond it, under the other one's hair. */
const RIGHT: Vec3[][] = [
  [
    [22, 79, 73],
    [1.5, 80, 78],
    [-17.5, 71, 83],
    [-40.5, 55, 81.5],
    [-60.5, 32, 68],
    [-73, 4, 52],
    [-81, -30, 44],
    [-80, -66, 41],
    [-75, -102, 45],
    [-77, -142, 55],
    [-66, -180, 66],
  ],
  [
    [19.2, 103.5, 55.5],
    [-7.5, 108, 59.5],
    [-33.5, 100.5, 59],
    [-61.5, 76.5, 51.5],
    [-81, 40, 36],
    [-90, 0, 25],
    [-95, -40, 20],
    [-94, -80, 18],
    [-92, -118, 22],
    [-95, -155, 33],
    [-83, -190, 46],
  ],
  [
    [14.4, 122, 26],
    [-13.5, 123.8, 26.5],
    [-45.5, 114.5, 22.5],
    [-75, 84, 14],
    [-91, 40, 4],
    [-97, -6, -4],
    [-100, -46, -8],
    [-97, -84, -34],
    [-94, -118, -49],
    [-90, -156, -72],
    [-82, -198, -86],
  ],
  [
    [9.2, 125.5, -14],
    [-13, 124.6, -22],
    [-44, 116, -37],
    [-68, 84, -52],
    [-83, 40, -63],
    [-88, -4, -66],
    [-85, -46, -70],
    [-76, -88, -76],
    [-66, -128, -83],
    [-58, -168, -94],
    [-52, -202, -100],
  ],
  [
    [8, 121, -36],
    [-8, 119, -62],
    [-23, 101, -87],
    [-36, 67, -105],
    [-43, 24, -113],
    [-47, -18, -110],
    [-42, -60, -104],
    [-34, -100, -92],
    [-29, -140, -92],
    [-27, -178, -100],
    [-24, -208, -103],
  ],
  [
    [9.5, 119, -42],
    [2, 115, -67],
    [2, 97, -93],
    [2, 62, -112],
    [0, 20, -120],
    [0, -22, -116],
    [0, -64, -107],
    [0, -104, -94],
    [0, -144, -93],
    [0, -182, -102],
    [0, -212, -104],
  ],
]

/** Her left side goes behind the ear. */
const LEFT: Vec3[][] = [
  [
    [20, 79, 74],
    [30, 74.5, 75],
    [48, 62, 70],
    [65.5, 38, 56],
    [76, 19, 38],
    [83, 8, 15],
    [90, 7, -11],
    [90, -11, -34],
    [85, -44, -41],
    [84, -80, -42],
    [86, -112, -58],
    [90, -146, -65],
    [84, -188, -78],
  ],
  [
    [16.8, 104, 55.5],
    [35, 101, 54.5],
    [59.5, 85.5, 47],
    [79, 60.5, 31.5],
    [90, 44, 9],
    [95, 25, -20],
    [92, -10, -45],
    [88, -50, -51],
    [84, -88, -55],
    [79, -130, -77],
    [72, -185, -93],
  ],
  [
    [11.8, 122, 26],
    [35.5, 118.8, 22],
    [60.5, 105.5, 13.5],
    [82, 77, -2],
    [92, 46, -24],
    [94, 8, -50],
    [89, -32, -64],
    [80, -74, -74],
    [70, -112, -82],
    [60, -150, -92],
    [54, -196, -99],
  ],
  [
    [5.2, 125.5, -14],
    [28, 123.4, -22],
    [49, 112, -38],
    [68, 82, -55],
    [79, 40, -69],
    [81, -2, -76],
    [72, -44, -84],
    [60, -86, -87],
    [48, -126, -89],
    [42, -166, -96],
    [38, -202, -101],
  ],
  [
    [2, 121, -36],
    [14, 119, -62],
    [26, 101, -87],
    [37, 67, -105],
    [43, 24, -113],
    [46, -18, -110],
    [40, -60, -104],
    [31, -100, -92],
    [24, -140, -92],
    [21, -178, -100],
    [19, -208, -103],
  ],
  [
    [0.5, 119, -42],
    [2, 115, -67],
    [2, 97, -93],
    [2, 62, -112],
    [0, 20, -120],
    [0, -22, -116],
    [0, -64, -107],
    [0, -104, -94],
    [0, -144, -93],
    [0, -182, -102],
    [0, -212, -104],
  ],
]

/** Loose locks in front of her left ear. They follow her cheek: from her other side, ones that hang off it show as a thread. */
const FRONT: Vec3[][] = [
  [
    [22.5, 80, 78],
    [41, 68, 76],
    [60, 46, 65],
    [71.5, 20, 46.5],
    [74, -8, 34],
    [69, -38, 30],
    [59, -68, 33],
    [48, -96, 40],
  ],
  [
    [24, 90, 68],
    [46.5, 78.5, 68.5],
    [66.5, 54, 55.5],
    [76, 24, 39.5],
    [77.5, -8, 28],
    [72, -38, 25],
    [61.5, -68, 29],
    [50, -97, 37],
  ],
]

/** Short hair at her nape, which shows when what hangs over it falls aside. */
const NAPE: Vec3[][] = [-1, 0, 1].map((side) => {
  const ahead = 22 * side * side
  return [
    [58 * side, 84, ahead - 88],
    [58 * side, 52, ahead - 90],
    [54 * side, 22, ahead - 76],
    [50 * side, 4, ahead - 62],
    [42 * side, -14, ahead - 46],
    [32 * side, -34, ahead - 43],
    [24 * side, -56, ahead - 46],
  ]
})

/** How far along the foremost guides her forehead goes. */
const FOREHEAD = 6
const [ahead, behind] = [RIGHT[0]!.slice(0, FOREHEAD), LEFT[0]!.slice(0, FOREHEAD)]

/** How near to her head's middle hair comes out of her skin, as a share of how far off its guides begin above it. */
const ROOTED = 0.925

/** Where her skin shows its roots. */
export const SCALP_LINES: ScalpLines = {
  forehead: [...ahead.toReversed(), ...behind].map(([x, y]) => [x, y]),
  parting: RIGHT.slice(0, 2)
    .map(([[x, , z]], i) => [z, (ROOTED * (x + LEFT[i]![0]![0])) / 2] as const)
    .toReversed(),
}

const inModel = (guide: readonly Vec3[]): Vec3[] =>
  guide.map((point) => add(HEAD_PLACE.origin, point, HEAD_PLACE.scale / 1000))

export const HAIR_STYLE: HairStyle = {
  colours: [linear('#5c3a2b'), linear('#85573f'), linear('#b4855f')],
  wave: 13,
  waves: 1.9,
  chains: [
    ...RIGHT.slice(0, -1).map((guide, i) =>
      chainAlong('r', i + 1, inModel(guide), i < 2 ? 'temple' : 'back'),
    ),
    // None at her nape itself, where her hair parts as she bows.
    ...[LEFT[4]!, LEFT[2]!, LEFT[1]!, FRONT[0]!].map((guide, i) =>
      chainAlong('l', i + 1, inModel(guide), 'ear'),
    ),
  ],
  sheets: [
    {
      guides: RIGHT,
      side: -1,
      lengths: [0.99, 0.95, 0.79, 0.9, 0.94, 0.92, 0.86],
      locks: 17,
      hairline: 0.46,
      strands: 17,
      width: 5.5,
    },
    {
      guides: LEFT,
      side: 1,
      lengths: [0.93, 0.94, 0.94, 0.94, 0.92, 0.86],
      locks: 16,
      // Over her ear fine hairs would end in the air, as if cut off.
      hairline: 0.36,
      strands: 17,
      width: 5.5,
    },
  ],
  onSkin: [
    { guides: FRONT, lengths: [0.78, 0.84, 0.86], strands: 9, width: 5.5 },
    { guides: NAPE, lengths: [0.75, 0.98, 0.8, 0.98, 0.75], strands: 32, width: 14 },
  ],
}
