import { mix, smoothstep } from '../forms/curve'
import { type Form, type FormGroup, rayToSurface, sculpt } from '../forms/field'
import { add, cross, pointAt, scale, type Vec3 } from '../forms/vec3'
import { merged } from '../gltf/merge'
import type { Look, Piece, Surface } from '../gltf/model'
import { type Loft, loft } from '../mesh/loft'
import { eachPoint, fieldNormals, type Mesh, smoothNormals, vertexCount } from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { gridLines, meshField } from '../mesh/surface-nets'
import { type SkinWeights, strongestFour } from '../rig/weights'
import { PALETTE } from './coat'
import { FACE_SHAPES } from './face-shapes'
import { COLLAR, NOSE } from './forms'
import { PLAIN_BODY } from './lips'
import { LOOK, props } from './props'
import { BONES, carried, nearestTo, type Skin } from './skin'

/** Nose and medal; and in one piece pads, collar and whatever she can bring out. */
export async function trimmingPieces(skin: Skin): Promise<Piece[]> {
  const skinPoints = Array.from({ length: vertexCount(skin.mesh) }, (_, i) => pointAt(skin.mesh.positions, i))
  const rowsAt = (points: readonly Vec3[]): Float32Array => {
    const rows = new Float32Array(points.length * BONES.length)
    points.forEach((point, i) => {
      const from = nearestTo(point, skinPoints) * BONES.length
      rows.set(skin.weights.subarray(from, from + BONES.length), i * BONES.length)
    })
    return rows
  }
  // White, where the look has the colour: with it all are drawn by one program, and a phone has one less to compile.
  const solidSurface = (look: Look, mesh: Mesh, weights: SkinWeights, colour: Vec3 = [1, 1, 1]): Surface => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    colours: mesh.positions.map((_, i) => colour[i % 3]),
    weights,
  })
  const { band, skin: under } = collar()
  const [gold, leather]: [Look, Look] = [
    { name: 'medal', colour: PALETTE.medal, roughness: 0.3, metalness: 0.35 },
    { name: 'nose', colour: PALETTE.nose, roughness: 0.28 },
  ]
  const button = await nose()
  const noseShapes = new Map(
    [...FACE_SHAPES].flatMap(([name, shape]) => {
      const offsets = new Float64Array(button.positions.length)
      eachPoint(button, (point, i) => offsets.set(shape(point, 1), i * 3))
      return offsets.some((v) => Math.abs(v) > 1e-5) ? [[name, { positions: offsets }] as const] : []
    }),
  )
  const onHead = carried(vertexCount(button), () => ({ 'head.x': 1 }))
  const cushions = pads().map(({ centre, mesh }) => {
    const row = rowsAt([centre])
    const rows = Float32Array.from({ length: vertexCount(mesh) * row.length }, (_, i) => row[i % row.length])
    return solidSurface(LOOK, mesh, strongestFour(rows, BONES.length), PALETTE.pad)
  })
  const pendant = (await medal()).map((mesh) => {
    return solidSurface(
      gold,
      mesh,
      carried(vertexCount(mesh), () => ({ 'medal.x': LOOSE['collar.x'], 'neck.x': LOOSE['neck.x'] })),
    )
  })
  const strap = solidSurface(LOOK, band.mesh, strapWeights(rowsAt(under)), PALETTE.collar)
  return [
    { name: 'nose', surfaces: [{ ...solidSurface(leather, button, onHead), shapes: noseShapes }] },
    { name: 'trimmings', surfaces: [merged([...cushions, strap, ...props()])] },
    { name: 'medal', surfaces: [merged(pendant)] },
  ]
}

/** What carries the strap where it is loose: the medal's ring stays on it only if it hangs from the same joints. */
const LOOSE: Readonly<Record<string, number>> = { 'collar.x': 0.64, 'neck.x': 0.36 }

/** Weights for the strap from the neck under each of its vertices: evened out along it, the same all through it. */
function strapWeights(rows: Float32Array): SkinWeights {
  const size = BONES.length
  const even = rows.map((_, i) => {
    const [column, bone] = [Math.floor(i / size) % STRAP.around, i % size]
    const beside = [-2, -1, 0, 1, 2].map((k) => (column + k + STRAP.around) % STRAP.around)
    const neck = beside.reduce((sum, other) => sum + rows[other * size + bone], 0) / beside.length
    return mix(neck, LOOSE[BONES[bone]] ?? 0, looseness((column / STRAP.around) * 2 * Math.PI))
  })
  return strongestFour(even, size)
}

/** How loosely the strap lies at an angle around it: 0 from her nape to her sides, 1 in front, where it slides. */
const looseness = (angle: number): number => smoothstep(0.16, 0.83, neckAt(angle, 0).out[2])

/** A small solid thing made of forms, meshed inside a box and thinned to about `triangles`. */
async function solid(forms: readonly Form[], triangles: number, low: Vec3, high: Vec3): Promise<Mesh> {
  const group: FormGroup = { name: 'solid', join: 0, forms }
  const lines = (k: 0 | 1 | 2) => gridLines(low[k], high[k], 0.0011)
  const field = sculpt([group]).field
  const fine = meshField(field, [lines(0), lines(1), lines(2)])
  const normals = fieldNormals(field, fine.positions).map((v) => v * 0.5)
  const thin = await simplify(fine, { triangles, details: { values: Float32Array.from(normals), size: 3 } })
  return thin.mesh
}

/** A broad button with comma-shaped nostrils. */
function nose(): Promise<Mesh> {
  const [x, y, z] = NOSE
  const at = (dx: number, dy: number, dz: number): Vec3 => [x + dx, y + dy, z + dz]
  return solid(
    [
      { name: 'top', centre: at(0, 0.0025, 0.001), radii: [0.0215, 0.0125, 0.013], blend: 0 },
      { name: 'tip', centre: at(0, -0.006, 0.0025), radii: [0.012, 0.009, 0.011], blend: 0.01 },
      {
        name: 'wing',
        centre: at(0.0135, -0.001, 0.002),
        radii: [0.008, 0.008, 0.01],
        blend: 0.006,
        mirror: true,
      },
      {
        name: 'hole',
        centre: at(0.0094, -0.002, 0.0145),
        radii: [0.004, 0.0032, 0.006],
        blend: 0.003,
        mirror: true,
        carve: true,
        turn: [0, 0, 20],
      },
      {
        name: 'slit',
        centre: at(0.015, -0.0042, 0.0115),
        radii: [0.005, 0.0014, 0.006],
        blend: 0.0035,
        mirror: true,
        carve: true,
        turn: [0, 40, -28],
      },
      {
        name: 'cleft',
        centre: at(0, -0.0085, 0.015),
        radii: [0.0009, 0.008, 0.004],
        blend: 0.002,
        carve: true,
      },
    ],
    1300,
    at(-0.027, -0.02, -0.016),
    at(0.027, 0.02, 0.022),
  )
}

const PADS = [
  { paw: [0.055, 0.036], size: 1.08 },
  { paw: [0.059, -0.1], size: 1.03 },
] as const
const TOE_PADS = [
  [-0.0168, 0.0155],
  [-0.0062, 0.024],
  [0.0066, 0.024],
  [0.0168, 0.015],
] as const

/** One pad of a left paw: where it sits under the sole, and its mesh. */
interface Pad {
  readonly centre: Vec3
  readonly mesh: Mesh
}

/** Soft cushions under all four paws; they show when she lifts one, and lie flat enough not to show when she stands. */
function pads(): Pad[] {
  const left = PADS.flatMap(({ paw: [x, z], size }) => [
    { centre: [x, 0.0027, z - 0.002 * size] as Vec3, radii: [0.0135 * size, 0.0018, 0.0115 * size] as Vec3 },
    ...TOE_PADS.map(([dx, dz]) => ({
      centre: [x + dx * size, 0.0027, z + dz * size] as Vec3,
      radii: [0.0057 * size, 0.0018, 0.007 * size] as Vec3,
    })),
  ])
  return left.flatMap(({ centre, radii }) =>
    [1, -1].map((side) => {
      const middle: Vec3 = [centre[0] * side, centre[1], centre[2]]
      const ball = loft(
        (u, v) => {
          const [turn, tilt] = [u * 2 * Math.PI, (v - 1) * 0.5 * Math.PI]
          const flat = Math.cos(tilt)
          return add(middle, [
            radii[0] * flat * Math.cos(turn),
            radii[1] * Math.sin(tilt),
            radii[2] * flat * Math.sin(turn),
          ])
        },
        { around: 10, along: 3, closed: true },
      )
      return { centre: middle, mesh: ball.mesh }
    }),
  )
}

const STRAP = { around: 40, along: 8, closed: true }

/** The neck's surface seen from inside the collar, at an angle around it and so far above its middle (metres). */
function neckAt(angle: number, above: number): { out: Vec3; reach: number } {
  const across: Vec3 = [1, 0, 0]
  const out = add(scale(across, Math.cos(angle)), cross(across, COLLAR.up), Math.sin(angle))
  return { out, reach: rayToSurface(PLAIN_BODY.field, add(COLLAR.centre, COLLAR.up, above), out, 0.12) }
}

/** A soft band around the neck, and for each of its vertices the neck's point under it. */
function collar(): { band: Loft; skin: Vec3[] } {
  const evenReach = (angle: number, above: number) => {
    const around = [-4, -3, -2, -1, 0, 1, 2, 3, 4].map((k) => neckAt(angle + k * 0.07, above).reach)
    return around.reduce((a, b) => a + b) / around.length
  }
  const band = loft((u, v) => {
    const [angle, turn] = [u * 2 * Math.PI, v * 2 * Math.PI]
    const [c, s] = [Math.cos(turn), Math.sin(turn)]
    const thick = Math.sign(c) * Math.abs(c) ** 0.6
    const above = 0.0075 * Math.sign(s) * Math.abs(s) ** 0.7
    // Flat on her throat, which leans another way than the strap, and deeper in the fur of her nape: there it would stand off.
    const reach = evenReach(angle, above) + mix(0.0015, 0.003, looseness(angle)) + 0.0036 * thick
    return add(add(COLLAR.centre, COLLAR.up, above), neckAt(angle, above).out, reach)
  }, STRAP)
  const skin = band.places.map(([u]) => {
    const { out, reach } = neckAt(u * 2 * Math.PI, 0)
    return add(COLLAR.centre, out, reach)
  })
  return { band, skin }
}

/** Where the medal's ring meets the collar: in front of her chest. */
function collarFront(): Vec3 {
  const front = [Math.PI / 2, -Math.PI / 2].map((angle) => neckAt(angle, 0)).find(({ out }) => out[2] > 0)!
  return add(COLLAR.centre, front.out, front.reach + 0.006)
}

/** The ring and the medal on it, shaped like a speech bubble with three dots. */
async function medal(): Promise<Mesh[]> {
  const ring = add(collarFront(), [0, -0.0075, 0.002])
  const hoop = loft(
    (u, v) => {
      const [turn, tube] = [u * 2 * Math.PI, v * 2 * Math.PI]
      const radius = 0.005 + 0.0011 * Math.cos(tube)
      return add(ring, [0.0011 * Math.sin(tube), radius * Math.sin(turn), radius * Math.cos(turn)])
    },
    { around: 16, along: 6, closed: true },
  )
  // It leans on her chest: its lower end stands out a little.
  const lean = 16
  const [down, out] = [Math.cos((lean * Math.PI) / 180), Math.sin((lean * Math.PI) / 180)]
  const at = (x: number, y: number, z: number) =>
    add(ring, [x, y * down + z * out, 0.0015 + z * down - y * out])
  const bubble = await solid(
    [
      {
        name: 'disc',
        centre: at(0, -0.0165, 0),
        radii: [0.015, 0.0125, 0.003],
        blend: 0,
        turn: [-lean, 0, 0],
      },
      {
        name: 'tail',
        centre: at(-0.0085, -0.027, 0),
        radii: [0.004, 0.006, 0.0022],
        blend: 0.004,
        turn: [-lean, 0, -35],
      },
      ...[-0.0058, 0, 0.0058].map((x) => ({
        name: 'dot',
        centre: at(x, -0.0165, 0.0034),
        radii: [0.0018, 0.0018, 0.0016] as Vec3,
        blend: 0.0006,
        carve: true,
      })),
    ],
    750,
    add(ring, [-0.02, -0.038, -0.006]),
    add(ring, [0.02, 0.002, 0.02]),
  )
  return [hoop.mesh, bubble]
}
