/*
 * Checks her finished face by measuring it: the skin must be closed, and no shape, feeling or
 * sound may tear it or push lashes, teeth or tongue where they don't belong. The head, its mesh
 * and its shapes are built once and shared by the tests. Each test adds weighted offsets to a copy
 * of the resting points and measures distances in millimetres, or casts points straight onto the
 * triangles from the front. Failures are gathered as texts and compared with an empty list, so a
 * failing run names each bad face and by how much.
 */
import { beforeAll, expect, test } from 'vitest'
import { type FaceWeights, setChannel } from '../../src/renderer/face/face-channels'
import { addMood } from '../../src/renderer/face/face-moods'
import { EXPRESSIONS, INDEPENDENT_EYES, resolveExpression } from '../../src/renderer/face/felt-expressions'
import { mix } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'
import { bodyField } from '../person/body-field'
import { lashes, lashRoots } from '../person/eyes'
import { headUvs } from '../person/face-paint'
import { EYE_ROWS, isUpperLid, LID_POINTS, LIP_POINTS, MOUTH_ROWS } from '../person/face-rings'
import { FaceShapes, type Offsets } from '../person/face-shapes'
import { type HeadField, headField } from '../person/head-field'
import { type HeadMesh, headMesh } from '../person/head-mesh'
import type { HeadPart } from '../person/head-part'
import { mouthParts } from '../person/mouth-parts'
import { FACE } from './face'
import { EXPRESSIONS as LOOKS } from './feelings'
import { MOUTH } from './mouth'
import { BODY, HEAD } from './shape'

/** What the skin's picture shows from top to bottom, head millimetres. */
const MAP_HEIGHT = 308

/**
 * Filled once before the tests and then just read; a test that wrote to them would change the
 * results of those after it.
 */
let head: HeadField
let mesh: HeadMesh
let face: FaceShapes
let shapes: Map<string, Offsets>

// The order matters: the mesh needs the head's field, and the shapes need both. Building may take
// up to two minutes.
beforeAll(() => {
  head = headField(HEAD, bodyField(BODY).trunk)
  mesh = headMesh(head)
  face = new FaceShapes(head, mesh, FACE)
  shapes = face.skin()
}, 120_000)

const both = (name: string) => [`${name}Left`, `${name}Right`]
/**
 * Leaves out the parts behind the lids and lips, which may stretch out of sight.
 */
const visible = (v: number) => !['pocket', 'lidEdge'].includes(mesh.marks[v]!.part)

/** The face with all these shapes at full weight. */
const posed = (names: readonly string[]) => shaped(names.map((name) => [name, 1]))

function shaped(
  weights: readonly (readonly [string, number])[],
  rest = mesh.positions,
  moves: HeadPart['shapes'] = shapes,
): Float64Array {
  // A copy, so the resting face stays as it is. A name without a shape adds nothing and raises no
  // error. With other points and moves the same sum also poses her teeth, tongue and lashes.
  const points = rest.slice()
  for (const [name, weight] of weights)
    for (const [i, offset] of moves?.get(name)?.entries() ?? []) points[i]! += offset * weight
  return points
}

/** The page drives a character's own shapes only when one of her looks names them. */
const own = new Set(LOOKS.flatMap((look) => Object.keys(look.weights ?? {})))
/**
 * Names in small letters count as soon as she has such a shape; one that starts with a capital
 * counts only if a look of hers uses it.
 */
const onHer = (name: string) =>
  name === INDEPENDENT_EYES || own.has(name) || (/^[a-z]/.test(name) && shapes.has(name))

test('the skin is closed but for the neck, the backs of the lids and nothing else', () => {
  // Two neighbouring triangles walk their common edge in opposite directions. An edge whose
  // reverse is nowhere to be found is therefore a border, and its two ends tell which part it
  // belongs to.
  const edges = new Set<string>()
  const each = (visit: (a: number, b: number) => void) => {
    // The third corner goes back to the first: corner 2 pairs with 0, corner 5 with 3.
    for (let t = 0; t < mesh.triangles.length; t++)
      visit(mesh.triangles[t]!, mesh.triangles[t % 3 === 2 ? t - 2 : t + 1]!)
  }
  // By places: behind, where its map is parted, the skin's middle line is there twice.
  const edge = (a: number, b: number) => [a, b].map((v) => mesh.positions.subarray(v * 3, v * 3 + 3)).join()
  each((a, b) => edges.add(edge(a, b)))
  const open = new Set<string>()
  each((a, b) => {
    if (!edges.has(edge(b, a))) for (const v of [a, b]) open.add(mesh.marks[v]!.part)
  })
  expect([...open].sort()).toEqual(['lidEdge', 'neck'])
})

test('no shape tears the face, alone or in the usual pairs', () => {
  const faces = [
    ...[...shapes.keys()].map((name) => [name]),
    [...both('mouthSmile'), 'jawOpen'],
    [...both('eyeBlink'), ...both('eyeSquint')],
    [...both('mouthSmile'), ...both('cheekSquint'), ...both('eyeBlink')],
  ]
  const length = (points: Float64Array, a: number, b: number) =>
    Math.hypot(...[0, 1, 2].map((k) => points[a * 3 + k]! - points[b * 3 + k]!))
  const torn: string[] = []
  for (const names of faces) {
    const points = posed(names)
    let worst = 0
    for (let t = 0; t < mesh.triangles.length; t++) {
      const [a, b] = [mesh.triangles[t]!, mesh.triangles[t % 3 === 2 ? t - 2 : t + 1]!]
      if (!visible(a) || !visible(b)) continue
      // An edge may grow to 2.5 times its length and 1.5 mm more: one of 2 mm may reach 6.5 mm
      // before it counts as torn.
      worst = Math.max(worst, length(points, a, b) - 2.5 * length(mesh.positions, a, b))
    }
    if (worst > 1.5) torn.push(`${names.join(' + ')}: ${worst.toFixed(1)} mm`)
  }
  expect(torn).toEqual([])
})

test.each([0.7, 1])('a blink of %d closes the eye from corner to corner', (weight) => {
  const points = shaped(both('eyeBlink').map((name) => [name, weight]))
  // From column to vertex, along the rim of the one eye on side 1.
  const margin = new Map(
    mesh.marks.flatMap((mark, v) =>
      mark.part === 'eye' && mark.row === 0 && mark.side === 1 ? [[mark.column, v] as const] : [],
    ),
  )
  for (const [column, upper] of margin) {
    // At the corners the upper and the lower lid meet, so there is no gap to measure.
    if (!isUpperLid(column) || column % LID_POINTS === 0) continue
    // Columns run round the eye, so the point across from column 3 is the one 3 before the full
    // round.
    const lower = margin.get(2 * LID_POINTS - column)!
    // Millimetres: her lashes hide as much.
    expect(points[upper * 3 + 1]! - points[lower * 3 + 1]!).toBeLessThan(1.2)
  }
})

test.each([0.3, 0.4, 0.5])('an eye that is shut by %d keeps its lashes', (weight) => {
  const fringe = lashes(head, mesh.rings, face)
  const shut = fringe.shapes!.get('eyeBlinkLeft')!
  const positions = fringe.mesh.positions.map((v, i) => v + weight * shut[i]!)
  // The roots are found again for the moved lashes, so the heights are those of the half shut eye.
  const roots = lashRoots({ ...fringe.mesh, positions }).positions
  // Keeps the y of points with a positive x, the side whose blink was applied. The other numbers
  // become 0 and never pass the threshold.
  const heights = Array.from(positions, (v, i) =>
    i % 3 === 1 && positions[i - 1]! > 0 ? Math.abs(v - roots[i]!) : 0,
  )
  // Millimetres: all straight ahead, they would be a hairline.
  expect(heights.filter((height) => height > 0.7).length).toBeGreaterThan(40)
})

test('no feeling lifts her cheeks over the lashes of a shut eye', () => {
  // Gives the place of a point's x among the coordinates; y and z follow it.
  const at = new Map(
    mesh.marks.flatMap(({ part, side, column, row }, v) =>
      part === 'eye' && side === 1 ? [[`${column},${row}`, v * 3] as const] : [],
    ),
  )
  const covered = Object.entries(EXPRESSIONS).flatMap(([name, { mood }]) => {
    // The blink goes in first, then the mood, then the look without its eye channels, or a look
    // could open the lids again.
    const weights: FaceWeights = new Map(both('eyeBlink').map((lid) => [lid, 1]))
    addMood(weights, mood)
    // Her lids' own shapes give way to a blink.
    for (const { channels } of resolveExpression(name, onHer))
      for (const [channel, weight] of Object.entries(channels))
        if (!/^eye/i.test(channel)) setChannel(weights, channel, weight)
    const points = shaped([...weights])
    let depth = 0
    // Six columns at either end are left out, near the corners of the eye.
    for (let column = 6; column <= LID_POINTS - 6; column++) {
      const [, lashY, lashZ] = points.subarray(at.get(`${column},0`)!)
      // Goes down the lower lid row by row to the stretch that lies at the lash's height, and
      // takes the depth there.
      for (let row = 0; row < EYE_ROWS.length - 1; row++) {
        const [a, b] = [row, row + 1].map((r) => at.get(`${2 * LID_POINTS - column},${r}`)!) as [
          number,
          number,
        ]
        // With the rows at -2 and -4 and the lash at -3 the share is 0.5, halfway between them.
        // Outside 0 to 1 the lash isn't level with this stretch.
        const share = (points[a + 1]! - lashY!) / (points[a + 1]! - points[b + 1]!)
        if (share >= 0 && share <= 1)
          depth = Math.max(depth, mix(points[a + 2]!, points[b + 2]!, share) - lashZ!)
      }
    }
    // Her lashes stand out as far.
    return depth > 1.4 ? [`${name}: ${depth.toFixed(1)} mm`] : []
  })
  expect(covered).toEqual([])
})

test('no feeling and no sound brings her teeth through her lips or her chin', () => {
  // Teeth and tongue carry shapes under the same names as the skin, so one list of weights moves
  // both.
  const parts = mouthParts(MOUTH, face)
  // Her tongue may come out.
  const faces = [
    ...Object.keys(EXPRESSIONS).map((name) => ({
      name,
      weights: resolveExpression(name, onHer).flatMap((part) => Object.entries(part.channels)),
    })),
    ...[...shapes.keys()]
      .filter((name) => name.startsWith('viseme'))
      .map((name) => ({ name, weights: [[name, 1]] as [string, number][] })),
  ].filter(({ weights }) => !weights.some(([name]) => /tng|_TH/i.test(name)))
  const through = faces.flatMap(({ name, weights }) => {
    const skin = shaped(weights)
    const inside = shaped(weights, parts.mesh.positions, parts.shapes)
    const out = deepestOutside(inside, skin)
    return out > 0 ? [`${name}: ${out.toFixed(1)} mm`] : []
  })
  expect(through).toEqual([])
})

test('a sound parts her lips before her teeth show, in a slit a dotted line, and shows them at its height', () => {
  // A single point, the lower edge of her upper teeth on the middle line, moved by the same shapes
  // as her teeth.
  const edge = Float64Array.of(0, MOUTH.upper.edge, 0)
  const teeth = face.withTeeth(edge)
  const lip = mesh.marks.findIndex(({ part, row, column }) => part === 'mouth' && row === 0 && column === 0)
  /** How far the teeth come out from under her lip, millimetres. */
  const shown = (name: string, weight: number) => {
    // Lip minus tooth, so positive means the teeth reach below the lip. At a weight of 0.2 their
    // edge must still be at least 1 mm above it; at 1 at least 0.5 mm must show.
    const weights = [[name, weight]] as const
    return shaped(weights)[lip * 3 + 1]! - shaped(weights, edge, teeth)[1]!
  }
  // For a P her lips are shut, for an F her teeth hold one.
  const sounds = [...shapes.keys()].filter((name) => /^viseme_(?!PP|FF)/.test(name))
  // Who looks up at her sees so much more of them.
  expect(sounds.filter((name) => shown(name, 0.2) > -1)).toEqual([])
  expect(sounds.filter((name) => shown(name, 1) < 0.5)).toEqual([])
})

test.each(['Mth.Sml.Tng.1', 'viseme_TH'])(
  'however far %s is on its way, no tongue comes out of her lip',
  (out) => {
    const parts = mouthParts(MOUTH, face)
    const smile: [string, number][] = both('mouthSmile').map((name) => [name, 0.25])
    // The tongue's own shape is tried up to 0.6 and the sound up to its full weight; the shares
    // then go through the stages on the way.
    const most = out === 'viseme_TH' ? 1 : 0.6
    // Eight upright lines, each from -44 down to -88 in steps of 0.8.
    const [xs, ys] = [[-11, -8, -5, -2, 1, 4, 7, 10], Array.from({ length: 56 }, (_, i) => -44 - 0.8 * i)]
    // Line after line, so a point's index is its column times the number of rows, plus its row.
    // The zero for z is never read.
    const grid = Float64Array.from(xs.flatMap((x) => ys.flatMap((y) => [x, y, 0])))
    const through = [0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1].flatMap((share) => {
      const weights = [...smile, [out, most * share] as const]
      const skin = frontAt(grid, shaped(weights), mesh.triangles, onFace)
      const inside = frontAt(grid, shaped(weights, parts.mesh.positions, parts.shapes), parts.mesh.triangles)
      // Open means that something inside lies before the skin, or that there is no skin at this
      // place.
      const open = (i: number) => inside[i]! > skin[i]! || skin[i] === Number.NEGATIVE_INFINITY
      // From her nose down, her skin may open once: at her mouth.
      const columns = xs.filter((_, column) => {
        // Counts where a run of open rows begins: rows 3, 4 and 9 make two runs. A second run
        // means that the tongue has come through the skin apart from the mouth.
        const rows = ys.map((_, row) => open(column * ys.length + row))
        return rows.filter((here, row) => here && !rows[row - 1]).length > 1
      })
      return columns.length ? [`${share}: at ${columns.join(', ')} mm`] : []
    })
    expect(through).toEqual([])
  },
)

test('she puts her tongue out over all of her lower lip', () => {
  const parts = mouthParts(MOUTH, face)
  const weights = [['Mth.Sml.Tng.1', 0.6]] as const
  const inside = shaped(weights, parts.mesh.positions, parts.shapes)
  // Only the z of each point, so an index here is a vertex number. The foremost point of all that
  // is in her mouth is taken as the tip of the tongue.
  const depths = inside.filter((_, i) => i % 3 === 2)
  const tip = depths.indexOf(Math.max(...depths))
  const border = mesh.marks.findIndex(
    ({ part, row, column }) => part === 'mouth' && MOUTH_ROWS[row] === 1 && column === 2 * LIP_POINTS,
  )
  expect(inside[tip * 3 + 1]).toBeLessThan(shaped(weights)[border * 3 + 1]!)
})

/** How far the points lie before the front of the face, at most; where it is open, they may be seen. Millimetres. */
function deepestOutside(points: Float64Array, skin: Float64Array): number {
  const front = frontAt(points, skin, mesh.triangles, onFace)
  // Where there is no skin the front is minus infinity and fails the test for z, so points in the
  // open mouth don't count. Starting from 0, points behind the skin give 0.
  return front.reduce((worst, z, i) => (z > 0 ? Math.max(worst, points[i * 3 + 2]! - z) : worst), 0)
}

/**
 * Only the lower front of the face, so the back of the head or the neck can't pass for the skin
 * before her teeth.
 */
const onFace = (v: number, [, y, z]: Vec3) => visible(v) && z > 40 && y < -35

/** How far forward a surface reaches at each point's place on the face; where it isn't, minus infinity. Millimetres. */
function frontAt(
  points: Float64Array,
  positions: Float64Array,
  triangles: Uint32Array,
  counts: (vertex: number, at: Vec3) => boolean = () => true,
): Float64Array {
  const at = (v: number): Vec3 => [positions[v * 3]!, positions[v * 3 + 1]!, positions[v * 3 + 2]!]
  // Tries each point against each triangle and keeps the greatest z. A point that no triangle
  // covers stays at minus infinity.
  const front = new Float64Array(points.length / 3).fill(Number.NEGATIVE_INFINITY)
  for (let t = 0; t < triangles.length; t += 3) {
    const corners = triangles.subarray(t, t + 3)
    // One corner that doesn't count drops the whole triangle, which opens a hole there.
    if (!corners.every((v) => counts(v, at(v)))) continue
    const [[ax, ay, az], [bx, by, bz], [cx, cy, cz]] = [0, 1, 2].map((k) => at(corners[k]!)) as [
      Vec3,
      Vec3,
      Vec3,
    ]
    // Twice the area, with a sign. Dividing by it makes the shares come out the same whichever way
    // the triangle winds. Seen edge-on the area is 0, and the comparisons below then fail, so such
    // a triangle covers nothing.
    const area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay)
    for (let i = 0; i < front.length; i++) {
      const [x, y] = [points[i * 3]! - ax, points[i * 3 + 1]! - ay]
      const b = (x * (cy - ay) - y * (cx - ax)) / area
      const c = (y * (bx - ax) - x * (by - ay)) / area
      // The shares of the second and third corner; the first has the rest. With 0.25 and 0.5 the
      // first keeps 0.25, and the depth is mixed from the three in that measure.
      if (b >= 0 && c >= 0 && b + c <= 1) front[i] = Math.max(front[i]!, az + b * (bz - az) + c * (cz - az))
    }
  }
  return front
}

test('the red along her parted lips has its own room in the picture, or it ends in crumbs', () => {
  const uvs = headUvs(mesh, HEAD.mouth.halfWidth)
  const onLip = (row: number) =>
    mesh.marks.flatMap((mark, v) =>
      mark.part === 'mouth' && mark.row === row && Math.abs(mesh.positions[v * 3]!) < 12 ? [v] : [],
    )
  // The two rows are paired by index, so they must hold the same columns in the same order.
  const [inner, outer] = [onLip(0), onLip(3)]
  // How far down the picture each millimetre of lip goes, against the rest of her face.
  const room = inner.map((v, i) => {
    // The step down the picture divided by the step down the face gives the picture's share for a
    // millimetre. Times 308 it is 1 for an even map: 0.002 gives 0.62 and passes.
    const down = (list: ArrayLike<number>, size: number) => list[outer[i]! * size + 1]! - list[v * size + 1]!
    return Math.abs(down(uvs, 2) / down(mesh.positions, 3))
  })
  // Guards the next check, since the minimum of an empty list is infinity and would pass.
  expect(inner.length).toBeGreaterThan(20)
  expect(Math.min(...room) * MAP_HEIGHT).toBeGreaterThan(0.5)
})

test('no two of her feelings share a face', () => {
  // The feelings are compared at full strength and as her own shapes show them, without channels
  // she doesn't have.
  const faces = Object.keys(EXPRESSIONS).map((name) => {
    const channels = resolveExpression(name, onHer).flatMap((part) => Object.entries(part.channels))
    return { name, points: shaped(channels) }
  })
  // The usual way of a point between two faces, millimetres.
  const apart = (a: Float64Array, b: Float64Array) =>
    Math.sqrt(a.reduce((sum, v, i) => sum + (v - b[i]!) ** 2, 0) / mesh.marks.length)
  const alike = faces.flatMap((a, i) =>
    faces.slice(0, i).flatMap((b) => {
      // Each pair is measured once. If half the points move by 1 mm and the rest stay, the
      // distance is 0.71, and the two faces still count as alike.
      const far = apart(a.points, b.points)
      return far < 0.75 ? [`${a.name} and ${b.name}: ${far.toFixed(2)} mm`] : []
    }),
  )
  expect(alike).toEqual([])
})
