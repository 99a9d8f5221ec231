/*
 * Describes her shirt, trousers and shoe uppers as distance fields in metres, negative inside the
 * cloth, and lofts the soles straight into a mesh. Each field comes with a box to search, a cell
 * size, the edges where it is cut open and hemmed, and a number of triangles. The fields fold x to
 * its absolute value, so one side stands for both; the shirt's folds alone also see the signed x.
 * The shirt takes the trousers' field to lie over it, and the soles trace the same outline as the
 * uppers, so a change to one moves the other.
 */
import { clamp, knots, mix, pathThrough, smoothstep, tabled } from '../forms/curve'
import { type Field, smoothMax, smoothMin } from '../forms/field'
import { capsule, ellipsoid, slice } from '../forms/solids'
import { dot, normalize, sub, type Vec3 } from '../forms/vec3'
import { hem, joinMeshes, turned } from '../mesh/cut'
import { loft } from '../mesh/loft'
import { smoothNormals } from '../mesh/mesh'
import type { BodyField } from '../person/body-field'
import { type Cloth, fold, type Garment, uneven } from '../person/garment'
import { LANDMARKS } from './skeleton'

type Knots = readonly (readonly [number, number])[]

const { shoulder, elbow, hip, knee, ankle } = LANDMARKS
const ARM = normalize(sub(elbow, shoulder))
/**
 * The curves are read for point after point of a field, so they are tabled each millimetre from
 * the ground up to 1.5 m.
 */
const byHeight = (points: Knots) => tabled(knots(points), 0, 1.5, 1e-3)
/**
 * 1 at the middle, 0.61 at one reach and 0.011 at three: it fades out but never quite ends.
 */
const bell = (v: number, reach: number) => Math.exp(-0.5 * (v / reach) ** 2)

/** How far down her upper arm a point lies, metres from the shoulder. Takes both sides. */
const downArm = (x: number, y: number, z: number) => dot(sub([Math.abs(x), y, z], shoulder), ARM)

/**
 * Half the width, and how far front and back lie from the middle, by height. At 1.1 m, the waist,
 * front 0.096 and back -0.097 give a slice centred at -0.0005 and 0.0965 deep to either side.
 */
const SHIRT = {
  width: byHeight([
    [0.93, 0.174],
    [0.96, 0.17],
    [1.02, 0.15],
    [1.1, 0.13],
    [1.18, 0.133],
    [1.26, 0.14],
    [1.32, 0.141],
    [1.36, 0.135],
  ]),
  front: byHeight([
    [0.93, 0.104],
    [0.96, 0.103],
    [1.02, 0.099],
    [1.1, 0.096],
    [1.18, 0.1],
    [1.25, 0.107],
    [1.29, 0.1035],
    [1.33, 0.09],
    [1.36, 0.073],
  ]),
  back: byHeight([
    [0.93, -0.135],
    [0.96, -0.133],
    [1.02, -0.114],
    [1.1, -0.097],
    [1.18, -0.103],
    [1.26, -0.113],
    [1.33, -0.114],
    [1.36, -0.108],
  ]),
}

/** A T-shirt that hangs from the shoulders and the bust, over the trousers. */
export function shirt(body: BodyField, trousers: Field): Garment {
  const field: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    // Cloth spans the hollow between the breasts.
    let d =
      smoothMin(body.trunk(x, y, z), ellipsoid(x, y - 1.262, z - 0.05, 0.088, 0.052, 0.046), 0.03) - 0.005
    // At 1.42 m the drape's upper limit already reads (1.42 - 1.338) * 0.6 = 0.049, farther off
    // than the 0.034 of the blend, so leaving it out above makes no step in the cloth.
    if (y < 1.42) {
      const [front, back] = [SHIRT.front(y), SHIRT.back(y)]
      const drape = slice(x, z - (front + back) / 2, SHIRT.width(y), (front - back) / 2, 2.2)
      d = smoothMin(d, smoothMax(drape, (y - 1.338) * 0.6, 0.04), 0.034)
    }
    // The shirt passes 5 mm outside the trousers. They reach up to 1.05 m and its hem hangs near
    // 0.958 m, so the two overlap by some 9 cm and the waistband stays covered.
    if (y < 1.11) d = smoothMin(d, trousers(x, y, z) - 0.005, 0.01)
    const down = downArm(x, y, z)
    // The sleeve is a tube round a piece of the arm's line, its middle 2 mm below it. It widens
    // from 40.5 mm at the shoulder to 48 mm from 0.15 m on, and runs on to 0.23 m, so the cut at
    // 0.142 m goes through open tube and not through its round end.
    const along = clamp(down, -0.01, 0.23)
    const arm = Math.hypot(
      x - shoulder[0] - ARM[0] * along,
      y - shoulder[1] - ARM[1] * along + 0.002,
      z - shoulder[2] - ARM[2] * along,
    )
    d = smoothMin(d, arm - mix(0.0405, 0.048, clamp(down / 0.15)), 0.02)
    // Taking the height away moves the surface outwards. The signed x goes in here, or both sides
    // would crease alike.
    return d - shirtFolds(x0, y, z, down)
  }
  return {
    field,
    box: [
      [-0.42, 0.9, -0.2],
      [0.42, 1.5, 0.2],
    ],
    cell: 0.0115,
    edges: [
      {
        // An edge cuts away where its function is positive; the minus makes that the inside of the
        // ellipsoid, which leaves the neck hole.
        away: (x, y, z) => -ellipsoid(x, y - 1.446, z + 0.004, 0.08, 0.074, 0.086),
        finish: hem(0.014, 0.0021),
      },
      {
        // Nearer her middle than 0.19 m the fixed negative value keeps the trunk out of the
        // sleeve's cut.
        away: (x, y, z) => (Math.abs(x) > 0.19 ? downArm(x, y, z) - 0.142 : -0.05),
        finish: hem(0.016, 0.0008),
      },
      { away: (x, y, z) => 0.958 + 0.005 * Math.cos(2 * Math.atan2(x, z)) - y, finish: hem(0.017, 0.0008) },
    ],
    triangles: 6200,
  }
}

/** They hang from the bust, gather at the waist, pull from the armpit and crease the sleeve; metres. */
function shirtFolds(x0: number, y: number, z: number, down: number): number {
  const x = Math.abs(x0)
  // Zero in front and half a turn, plus or minus, behind, where it jumps from one sign to the
  // other.
  const turn = Math.atan2(x0, z + 0.012)
  // Places on a circle, so that what differs from fold to fold closes behind her.
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  // Seven has to stay a whole number: the phase then gains seven full periods on the way round,
  // and the folds meet behind her.
  const hanging = fold(turn * 7 + 0.5 + 1.3 * uneven(c * 1.2, y * 6, s * 1.2))
  let height =
    0.0026 * smoothstep(1.25, 1.08, y) * hanging * (0.45 + 0.55 * uneven(c * 1.6, y * 5, s * 1.6 + 9))
  // Without its sign the angle serves both sides. The gathers start at 0.35 radians from the
  // front, are full from 1.1 to 2.2 and end at 2.9, so they keep to her flanks.
  const round = Math.abs(turn)
  const gathered = fold(
    (y + 0.042 * Math.cos(round * 1.5 + 0.6)) * 85 + 2.4 * uneven(c * 1.4, s * 1.4, y * 4),
  )
  height +=
    0.0021 * bell(y - 1.075, 0.052) * gathered * smoothstep(0.35, 1.1, round) * smoothstep(2.9, 2.2, round)
  const [ax, ay] = [x - 0.14, y - 1.322]
  // Zero points from the armpit towards her middle. The pulls fan out round -0.38, a little below
  // level, and are gone 0.75 radians to either side.
  const from = Math.atan2(ay, -ax)
  const fromArmpit = Math.exp(-(((Math.hypot(ax, ay) - 0.066) / 0.036) ** 2)) * smoothstep(0.028, -0.005, ax)
  height += 0.0014 * Math.sin(from * 6 + 1.2) * fromArmpit * smoothstep(0.75, 0.15, Math.abs(from + 0.38))
  if (x > 0.15) {
    // The angle round the arm's own line, from the offsets square to it, so the creases tilt round
    // the sleeve. At the cut, 0.142 m down, they still have about 0.65 of their height.
    const roundArm = Math.atan2(z + 0.018, (y - shoulder[1]) * ARM[0] - (x - shoulder[0]) * ARM[1])
    const crease = fold(down * 75 + 1.4 * Math.sin(roundArm + 1) + 1)
    height += 0.0015 * smoothstep(0.02, 0.07, down) * smoothstep(0.175, 0.12, down) * crease
  }
  return height
}

/** Straight trousers to the ankle. */
export function trousers(body: BodyField): Garment {
  const field: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    const [thigh, shin] = [
      clamp((hip[1] - y) / (hip[1] - knee[1])),
      clamp((knee[1] - y) / (knee[1] - ankle[1])),
    ]
    // Both halves give the same middle and the same radius, 0.058, at the knee. Change one alone
    // and the leg gets a step there.
    const upper = y > knee[1]
    const cx = upper ? mix(hip[0] - 0.001, knee[0], thigh) : mix(knee[0], ankle[0] + 0.001, shin)
    const cz = upper ? mix(0.004, knee[2] + 0.001, thigh) : mix(knee[2] + 0.001, ankle[2] + 0.006, shin)
    const radius = upper ? mix(0.08, 0.058, thigh ** 0.85) : mix(0.058, 0.046, shin ** 0.8)
    let leg = Math.hypot(x - cx, z - cz) - radius
    leg = smoothMin(leg, body.leg(x, y, z) - 0.004, 0.012)
    // The second limit stops each leg 3 mm short of the middle, or the mirrored legs would run
    // into one another. Above 0.76 m the trunk joins them.
    leg = smoothMax(smoothMax(leg, y - 0.985, 0.06), (0.003 - x) * 0.9, 0.009)
    const d = y > 0.76 ? smoothMin(body.trunk(x, y, z) - 0.005, leg, 0.04) : leg

    // The angle round the leg bends the creases, so they don't lie as level rings. They come about
    // every 55 mm at the knee and 42 mm at the hem; those at the hip fade out towards the back.
    const round = Math.atan2(z - cz, x - cx)
    const atKnee = Math.sin(y * 115 + 2.2 * Math.sin(round + 0.6) + 1.5 * uneven(round * 1.5, y * 10, 2))
    const atHem = Math.sin(y * 150 + 1.7 * Math.sin(round + 0.3) + 1.6 * uneven(round * 1.2, y * 12, 5))
    const atHip = Math.sin((y - x * 0.55) * 130 + uneven(x * 20, y * 20, 3))
    return (
      d -
      0.0019 * bell(y - 0.505, 0.046) * atKnee * (0.6 + 0.4 * Math.sin(round + 2.4)) -
      0.002 * bell(y - 0.14, 0.052) * atHem -
      0.0017 * bell(y - 0.878, 0.034) * atHip * smoothstep(0.01, 0.04, z) * smoothstep(0.02, 0.06, x)
    )
  }
  // The box reaches beyond both cuts, at 1.05 and 0.085 m, so the cuts and not the box end the
  // cloth.
  return {
    field,
    box: [
      [-0.25, 0.04, -0.2],
      [0.25, 1.14, 0.18],
    ],
    cell: 0.013,
    edges: [
      { away: (_x, y) => y - 1.05, finish: hem(0.03, 0.0016) },
      { away: (_x, y) => 0.085 - y, finish: hem(0.018, 0.0012) },
    ],
    triangles: 5800,
  }
}

const TOE_OUT = 0.06 // radians

/** A shoe's own frame: x across, z along the foot, from the ankle. */
function inShoe(x: number, z: number): readonly [number, number] {
  // Both feet fall on one shape here. The soles turn their points back by the inverse of this
  // rotation, so the two must change together.
  const across = Math.abs(x) - ankle[0]
  return [
    across * Math.cos(TOE_OUT) - z * Math.sin(TOE_OUT),
    across * Math.sin(TOE_OUT) + z * Math.cos(TOE_OUT),
  ]
}

/**
 * Two tapering capsules that share their widest end, 43.5 mm at 0.09. The shoe thus runs from
 * -0.078 at the heel to 0.166 at the toes, about 24 cm.
 */
function outline(x: number, z: number): number {
  const heel: [Vec3, Vec3] = [
    [0, 0, -0.046],
    [0.003, 0, 0.09],
  ]
  const toes: [Vec3, Vec3] = [
    [0.003, 0, 0.09],
    [-0.002, 0, 0.134],
  ]
  return smoothMin(capsule(x, 0, z, ...heel, 0.032, 0.0435), capsule(x, 0, z, ...toes, 0.0435, 0.032), 0.012)
}

const INSTEP = tabled(
  knots([
    [-0.082, 0.08],
    [-0.04, 0.088],
    [0, 0.09],
    [0.028, 0.086],
    [0.062, 0.074],
    [0.1, 0.058],
    [0.135, 0.048],
    [0.17, 0.04],
  ]),
  -0.1,
  0.2,
  1e-3,
)

/** The upper of a plain canvas shoe. */
export function shoes(): Garment {
  const field: Field = (x0, y, z0) => {
    const [x, z] = inShoe(x0, z0)
    // Above 26 mm the side leans in by a tenth of the height, and it bulges by 2 mm round 44 mm.
    // The upper ends 12 mm above the ground, hidden by the sole, whose wall rises to 23.5 mm.
    const side = outline(x, z) + 0.001 + Math.max(0, y - 0.026) * 0.1 - 0.002 * bell(y - 0.044, 0.018)
    return smoothMax(smoothMax(side, (y - INSTEP(z) - 0.003) * 0.9, 0.052), 0.012 - y, 0.004)
  }
  return {
    field,
    box: [
      [-0.15, -0.01, -0.12],
      [0.15, 0.13, 0.21],
    ],
    cell: 0.006,
    edges: [
      {
        // Ahead of 0.048 nothing is cut. Behind it the opening's rim lies at 0.07 m and climbs to
        // 0.079 at the heel and 0.075 towards the instep.
        away: (x, y, z0) => {
          const [, z] = inShoe(x, z0)
          return z > 0.048
            ? -0.03
            : y - 0.07 - 0.009 * smoothstep(0.01, -0.07, z) - 0.005 * smoothstep(0, 0.046, z)
        },
        finish: hem(0.008, 0.0016),
      },
    ],
    triangles: 1700,
  }
}

/** From the ground up: how far the sole stands out beyond the shoe, and its height. */
const SOLE_PROFILE: readonly Vec3[] = [
  [-0.02, 0.001, 0],
  [-0.003, 0.001, 0],
  [0.002, 0.004, 0],
  [0.0032, 0.011, 0],
  [0.0026, 0.018, 0],
  [0.0005, 0.0225, 0],
  [-0.006, 0.0235, 0],
]

/** Both soles, turned up a little at the toes. */
export function soles(): Cloth {
  const middle = 0.04
  const left = loft(
    (u, v) => {
      const turn = u * 2 * Math.PI
      const [x, z] = [Math.sin(turn), Math.cos(turn)]
      let [near, far] = [0, 0.2]
      // Halves the way to the outline until it is exact far below a micrometre. This needs the
      // middle to lie inside, and each ray to cross the outline once within 0.2 m.
      for (let i = 0; i < 24; i++) {
        const reach = (near + far) / 2
        if (outline(x * reach, middle + z * reach) < 0) near = reach
        else far = reach
      }
      const [out, height] = pathThrough(SOLE_PROFILE, v)
      const [across, along] = [x * (near + out), middle + z * (near + out)]
      // The toes rise by up to 9 mm, but the last factor falls from 1 at the ground to 0.72 at the
      // top of the wall, so the sole also gets thinner there.
      const rise = 0.009 * smoothstep(0.095, 0.175, along) ** 1.5
      const [c, s] = [Math.cos(TOE_OUT), Math.sin(TOE_OUT)]
      return [ankle[0] + across * c + along * s, height + rise * (1 - 12 * height), along * c - across * s]
    },
    { around: 44, along: 9, closed: true },
  ).mesh
  // Negating x mirrors the left sole but also reverses the way its triangles wind, hence the
  // turning.
  const right = turned({
    positions: left.positions.map((v, i) => (i % 3 ? v : -v)),
    triangles: left.triangles,
  })
  const mesh = joinMeshes([left, right])
  return { mesh, normals: smoothNormals(mesh) }
}
