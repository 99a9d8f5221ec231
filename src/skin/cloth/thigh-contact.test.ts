/*
 * Checks the leg profile and ThighContact on two plain tubes skinned to a skeleton of five bones.
 * The helper builds the body at rest, measures it once and returns a function that measures a
 * skirt point at rest, brings the contact to the current pose and gives the point's new place.
 * Tests turn the hip bones before they call it, so one profile serves different poses.
 */
import {
  Bone,
  BufferAttribute,
  CylinderGeometry,
  Group,
  Matrix4,
  Skeleton,
  SkinnedMesh,
  Vector3,
  Vector4,
} from 'three'
import { expect, it } from 'vitest'
import type { LegSpec } from './clearance-config'
import { measureLegs } from './leg-profile'
import { ThighContact } from './thigh-contact'

/**
 * No drag is given, so ThighContact falls back to its own 0.04. Points at heights 0.6 and 0.7 lie
 * below the blend, where none of the correction is held back.
 */
const SPEC: LegSpec = {
  body: 'body',
  pelvis: 'pelvis',
  hip: { l: 'hip.l', r: 'hip.r' },
  knee: { l: 'knee.l', r: 'knee.r' },
  bones: { l: ['hip.l'], r: ['hip.r'] },
  range: [-0.15, 1],
  rows: 32,
  columns: 48,
  margin: [0.004, 0.008],
  blend: [0.9, 0.95],
}
const THICK = 0.08
const HIP = 0.94
const LENGTH = 0.44

/** Round thighs, 8 cm thick all the way down, under a skirt that hangs from her pelvis. */
function legs(spec: LegSpec = SPEC) {
  const model = new Group()
  const bone = (name: string, parent: Bone | Group, x: number, y: number) => {
    const made = Object.assign(new Bone(), { name })
    made.position.set(x, y, 0)
    parent.add(made)
    return made
  }
  const pelvis = bone('pelvis', model, 0, HIP)
  const bones = new Map([['pelvis', pelvis]])
  for (const [side, x] of [
    ['l', 0.1],
    ['r', -0.1],
  ] as const) {
    const hip = bone(`hip.${side}`, pelvis, x, 0)
    bones.set(hip.name, hip).set(`knee.${side}`, bone(`knee.${side}`, hip, 0, -LENGTH))
  }
  model.updateMatrixWorld(true)
  // Each open tube runs from 0.22 to 1.22 in height, well past the knee at 0.5 and the hip at
  // 0.94, so its ends stay away from the thigh itself.
  const thighs = [0.1, -0.1].map((x) =>
    new CylinderGeometry(THICK, THICK, 1, 64, 1, true).translate(x, 0.72, 0),
  )
  const [one, other] = thighs
  const { count } = one.attributes.position
  const body = one.clone()
  body.setAttribute(
    'position',
    new BufferAttribute(
      new Float32Array([...one.attributes.position.array, ...other.attributes.position.array]),
      3,
    ),
  )
  body.setIndex([...one.index!.array, ...Array.from(other.index!.array, (i) => i + count)])
  // The order of the map gives the bone numbers: pelvis 0, hip.l 1, knee.l 2, hip.r 3, knee.r 4.
  // Another order there would tie the tubes to the wrong bones.
  body.setAttribute(
    'skinIndex',
    new BufferAttribute(
      Uint8Array.from({ length: count * 8 }, (_, i) => (i < count * 4 ? 1 : 3)),
      4,
    ),
  )
  body.setAttribute(
    'skinWeight',
    new BufferAttribute(
      Float32Array.from({ length: count * 8 }, (_, i) => Number(i % 4 === 0)),
      4,
    ),
  )
  const mesh = Object.assign(new SkinnedMesh(body), { name: 'body' })
  model.add(mesh)
  mesh.bind(new Skeleton([...bones.values()]))
  const profile = measureLegs(model, bones, spec)!
  const contact = new ThighContact(profile, spec, pelvis, model.matrixWorld)
  const [allowance, way] = [new Vector4(), new Vector4()]
  /** Where a point of the skirt goes that her pelvis alone carries. */
  const lay = (x: number, y: number, z: number): Vector3 => {
    const point = new Vector3(x, y, z)
    // This needs the resting point, so it comes before the point is carried below. The normal may
    // have any length, as only the sign of its facing counts.
    contact.measure(point, new Vector3(x, 0, z), allowance, way)
    model.updateMatrixWorld(true)
    contact.update(new Matrix4())
    const carried = pelvis.matrixWorld.clone().multiply(new Matrix4().makeTranslation(0, -HIP, 0))
    return contact.touch(point.applyMatrix4(carried), allowance, way)
  }
  return { bones, profile, pelvis, lay }
}

it('measures how thick her thighs are, but for their ends', () => {
  const { profile } = legs()
  for (const angle of [0, 1, 3, -2]) expect(profile.legRadius(1, 0.5, angle)).toBeCloseTo(THICK, 3)
  expect(profile.legRadius(0, 1, 0)).toBe(0)
})

it('leaves a skirt alone at rest, and lays it over thighs that she lifts', () => {
  const { bones, lay } = legs()
  // It is 0.12 from the left thigh's line, and the side point 0.14: both are outside the skin at
  // 0.08 plus the margin of 0.008.
  const front = [0.1, 0.7, 0.12] as const
  const side = [0.24, 0.7, 0] as const
  for (const [x, y, z] of [front, side])
    expect(lay(x, y, z).distanceTo(new Vector3(x, y, z))).toBeLessThan(1e-4)

  for (const name of ['hip.l', 'hip.r']) bones.get(name)!.rotation.x = -Math.PI / 2
  const laid = lay(...front)
  expect(laid.z).toBeGreaterThan(0.2)
  // The lifted thigh lies level at hip height, so this is the distance from its line: 0.08 of skin
  // and 0.008 of margin, less 1 mm of tolerance.
  expect(Math.hypot(laid.x - 0.1, laid.y - HIP)).toBeGreaterThan(THICK + 0.007)
  expect(lay(...side).y).toBeLessThan(HIP)
})

it('varies smoothly round the skirt, so that no column tears', () => {
  const { bones, lay } = legs()
  bones.get('hip.l')!.rotation.x = -1.2
  const steps = 360
  // The last point repeats the first, so the seam of the ring is checked too. At rest, neighbours
  // are less than 0.004 apart.
  const ring = Array.from({ length: steps + 1 }, (_, i) => {
    const turn = (2 * Math.PI * i) / steps
    return lay(0.22 * Math.sin(turn), 0.6, 0.17 * Math.cos(turn))
  })
  const widest = Math.max(...ring.slice(1).map((point, i) => point.distanceTo(ring[i])))
  // Steepest where it falls beside a thigh; a torn column would lie as far off as her thigh is long.
  expect(widest).toBeLessThan(0.05)
})

it('measures nothing on a body without these bones', () => {
  const { bones } = legs()
  bones.delete('knee.r')
  expect(measureLegs(new Group(), bones, SPEC)).toBeNull()
})
