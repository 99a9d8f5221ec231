import { bell, pathThrough } from '../forms/curve'
import type { Capsule, Ellipsoid, FormGroup } from '../forms/field'
import { normalize, type Vec3 } from '../forms/vec3'

/**
 * Her body, sculpted a little smaller than she is: everything under `maker/puppy` is in these sculptor's
 * metres, and `GROWTH` makes her 0.45 m tall when she is written.
 */
export const GROWTH = 1.04

/** Her left eye. The eyeballs are balls of this radius, looking a little outwards. */
export const EYE = {
  centre: [0.055, 0.3024, 0.1357] as Vec3,
  radius: 0.0369,
  outward: (17 * Math.PI) / 180, // how far the socket faces to her side
  down: (1 * Math.PI) / 180,
}

/** The left eye socket's own directions: ahead, to her left, up. */
export const EYE_AHEAD: Vec3 = [
  Math.sin(EYE.outward) * Math.cos(EYE.down),
  -Math.sin(EYE.down),
  Math.cos(EYE.outward) * Math.cos(EYE.down),
]

/** The middle of her nose. */
export const NOSE: Vec3 = [0, 0.2784, 0.2077]

/** How strongly a point is held by a spot of her left half, or by its mirror image: 1 there, 1/e at `reach` metres. */
export const near = ([x, y, z]: Vec3, spot: Vec3, reach: number): number =>
  bell(Math.hypot(Math.abs(x) - spot[0], y - spot[1], z - spot[2]), reach)

/** Her collar's plane: a point inside the neck and the direction her head lies in. */
export const COLLAR = { centre: [0, 0.196, 0.03] as Vec3, up: normalize([0, 0.9, 0.44]) }

const alongEye = (radii: number): Vec3 =>
  EYE.centre.map((v, k) => v + EYE_AHEAD[k] * radii * EYE.radius) as unknown as Vec3

const toes = (
  foot: 'fore' | 'hind',
  rows: readonly (readonly [Vec3, Vec3, number])[],
): readonly Ellipsoid[] =>
  rows.map(([centre, radii, turn], i) => {
    return {
      name: `${foot}_toe_${i + 1}.l`,
      bone: `${foot}_tip.l`,
      centre,
      radii,
      blend: 0.005,
      turn: [0, turn, 0],
    }
  })

/** The middle of her tail from its root to its tip: at each third a joint. */
export const TAIL: readonly Vec3[] = [
  [0, 0.17, -0.143],
  [0.0163, 0.203, -0.18],
  [0.0442, 0.2413, -0.1928],
  [0.0683, 0.2779, -0.1798],
]
/** Its radii, evenly spaced along it: fullest in the middle. */
const TAIL_RADII = [0.021, 0.0205, 0.0205, 0.0195, 0.017, 0.0135, 0.009]

/** Her tail: short pieces of an even curve. */
export function tail(): Capsule[] {
  const pieces = TAIL_RADII.length - 1
  return Array.from({ length: pieces }, (_, i) => ({
    name: `tail_${i + 1}`,
    bone: `c_tail_0${Math.floor((3 * i) / pieces) + 1}.x`,
    from: pathThrough(TAIL, i / pieces),
    to: pathThrough(TAIL, (i + 1) / pieces),
    radii: [TAIL_RADII[i], TAIL_RADII[i + 1]],
    blend: i && 0.004,
  }))
}

/** Limbs are the left ones; the groups mirror them. */
export const BODY: readonly FormGroup[] = [
  {
    name: 'torso',
    join: 0.001,
    forms: [
      { name: 'chest', bone: 'spine_02.x', centre: [0, 0.148, 0.012], radii: [0.069, 0.076, 0.07], blend: 0 },
      {
        name: 'belly',
        bone: 'spine_01.x',
        centre: [0, 0.124, -0.056],
        radii: [0.098, 0.077, 0.076],
        blend: 0.045,
      },
      {
        name: 'rump',
        bone: 'root.x',
        centre: [0, 0.136, -0.098],
        radii: [0.086, 0.068, 0.06],
        blend: 0.045,
      },
      {
        name: 'neck',
        bone: 'neck.x',
        from: [0, 0.185, 0.022],
        to: [0, 0.25, 0.048],
        radii: [0.06, 0.064],
        blend: 0.045,
      },
      {
        name: 'scruff',
        bone: 'neck.x',
        centre: [0, 0.222, -0.004],
        radii: [0.05, 0.05, 0.044],
        blend: 0.03,
      },
    ],
  },
  {
    name: 'foreleg',
    join: 0.022,
    mirror: true,
    forms: [
      {
        name: 'shoulder.l',
        bone: 'fore_01.l',
        from: [0.046, 0.135, 0.022],
        to: [0.052, 0.08, 0.02],
        radii: [0.038, 0.031],
        blend: 0,
      },
      {
        name: 'shaft.l',
        bone: 'fore_02.l',
        from: [0.052, 0.08, 0.02],
        to: [0.054, 0.034, 0.024],
        radii: [0.031, 0.0285],
        blend: 0.012,
      },
      {
        name: 'fore_paw.l',
        bone: 'fore_paw.l',
        centre: [0.055, 0.02, 0.036],
        radii: [0.0324, 0.0221, 0.0367],
        blend: 0.014,
      },
      ...toes('fore', [
        [[0.0339, 0.0121, 0.0603], [0.0107, 0.0139, 0.0156], -16],
        [[0.0477, 0.0135, 0.0684], [0.0116, 0.0149, 0.0167], -5],
        [[0.063, 0.0135, 0.0682], [0.0116, 0.0149, 0.0167], 6],
        [[0.0766, 0.0121, 0.0592], [0.0107, 0.0139, 0.0156], 19],
      ]),
    ],
  },
  {
    name: 'hind leg',
    join: 0.034,
    mirror: true,
    forms: [
      {
        name: 'haunch.l',
        bone: 'hind_01.l',
        centre: [0.049, 0.1, -0.098],
        radii: [0.037, 0.05, 0.048],
        blend: 0,
        turn: [-18, 0, 0],
      },
      {
        name: 'stifle.l',
        bone: 'hind_02.l',
        from: [0.058, 0.08, -0.09],
        to: [0.058, 0.05, -0.131],
        radii: [0.034, 0.0205],
        blend: 0.016,
      },
      {
        name: 'hock.l',
        bone: 'hind_paw.l',
        from: [0.058, 0.05, -0.131],
        to: [0.059, 0.022, -0.109],
        radii: [0.0205, 0.0195],
        blend: 0.01,
      },
      {
        name: 'hind_paw.l',
        bone: 'hind_paw.l',
        centre: [0.059, 0.0191, -0.095],
        radii: [0.0309, 0.0211, 0.032],
        blend: 0.012,
      },
      ...toes('hind', [
        [[0.0389, 0.0115, -0.0768], [0.0102, 0.0132, 0.0148], -16],
        [[0.052, 0.0129, -0.0691], [0.011, 0.0142, 0.016], -5],
        [[0.0666, 0.0129, -0.0693], [0.011, 0.0142, 0.016], 6],
        [[0.0796, 0.0115, -0.0779], [0.0102, 0.0132, 0.0148], 19],
      ]),
    ],
  },
  {
    name: 'tail',
    join: 0.02,
    forms: tail(),
  },
  {
    name: 'head',
    join: 0.016,
    forms: [
      {
        name: 'cranium',
        bone: 'head.x',
        centre: [0, 0.3241, 0.062],
        radii: [0.1228, 0.1012, 0.1076],
        blend: 0,
      },
      {
        name: 'cheek.l',
        bone: 'head.x',
        centre: [0.0672, 0.2822, 0.083],
        radii: [0.0592, 0.0478, 0.0598],
        blend: 0.041,
        mirror: true,
      },
      {
        name: 'muzzle',
        bone: 'head.x',
        centre: [0, 0.258, 0.1626],
        radii: [0.0515, 0.0351, 0.0491],
        blend: 0.0351,
      },
      {
        name: 'bridge',
        bone: 'head.x',
        from: [0, 0.2989, 0.1381],
        to: [0, 0.2755, 0.1966],
        radii: [0.0234, 0.0164],
        blend: 0.0257,
      },
      {
        name: 'flew.l',
        bone: 'head.x',
        centre: [0.0222, 0.2509, 0.1837],
        radii: [0.0292, 0.024, 0.0298],
        blend: 0.0164,
        mirror: true,
      },
      {
        name: 'chin',
        bone: 'head.x',
        centre: [0, 0.2264, 0.1696],
        radii: [0.0287, 0.0158, 0.0333],
        blend: 0.0117,
      },
      {
        name: 'brow.l',
        bone: 'head.x',
        centre: [0.0515, 0.3504, 0.1345],
        radii: [0.0304, 0.014, 0.0187],
        blend: 0.0257,
        turn: [0, 20, -8],
        mirror: true,
      },
      {
        name: 'socket.l',
        from: alongEye(0.25),
        to: alongEye(1.7),
        radii: [0.0326, 0.0461],
        blend: 0.007,
        carve: true,
        mirror: true,
      },
    ],
  },
]
