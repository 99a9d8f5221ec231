/*
 * Checks the measured body on made-up meshes whose sizes are known. Covers, each a cylinder of
 * points carried by one bone, become skinned meshes on a plain bone model, and the body measured
 * from them is compared with the numbers put in: height, capsule radii, the lowest point of the
 * hips and how far out the skin lies. The last test skips the meshes and hands point layers
 * straight to the spot finder.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Matrix4,
  MeshBasicMaterial,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../../test/fixtures/body'
import type { Avatar3DOptions } from '../../options/avatar3d-options'
import { PoseProblem } from '../solve/pose-solve'
import { PosedBody } from '../solve/posed-body'
import { poseById } from '../written/pose-library'
import { carried } from './body-kinematics'
import { zeroAngles } from './joint-angles'
import { bodyOf } from './measured-body'
import type { PoseBody } from './pose-body'
import { BodyVolumes } from './pose-collide'
import { skinAtSpots } from './skin-at-spots'

/** What a mesh covers: the bone that carries it, the place it stands around, how thick and how tall it is (metres). */
type Cover = readonly [bone: string, at: readonly [x: number, y: number, z: number], r: number, tall: number]

/**
 * The head spans 1.5 to 1.7 m and the feet 0 to 0.08 m, which fixes crown and floor. Only the left
 * thigh is covered, so the right one shows what happens without points.
 */
const SKIN: readonly Cover[] = [
  ['head.x', [0, 1.6, 0.01], 0.09, 0.2],
  ['foot.l', [0.07, 0.04, 0.06], 0.12, 0.08],
  ['foot.r', [-0.07, 0.04, 0.06], 0.12, 0.08],
  ['c_thigh_stretch.l', [0.0825, 0.724, 0.005], 0.08, 0.4],
]

/** Her body in skin alone. Its file may keep positions in a unit of its own (metres), which the skin undoes. */
function dressed(
  covers: readonly Cover[],
  { unit = 1, material = 'skin', visible = true, over = [] as readonly Cover[] } = {},
): PoseBody {
  const model = boneModel()
  const bones = posedBones(model)
  const add = (worn: readonly Cover[], name: string) => {
    const points: number[] = []
    const joints: number[] = []
    // Each cover gives 200 points winding up a cylinder's wall, from half its height below the
    // centre to half above.
    for (const [bone, [x, y, z], r, tall] of worn)
      for (let i = 0; i < 200; i++) {
        const turn = i * 2.4 // spreads the points evenly
        const at = [x + r * Math.cos(turn), y + tall * (i / 199 - 0.5), z + r * Math.sin(turn)]
        points.push(...at.map((step) => step / unit))
        joints.push(
          bones.findIndex((own) => own.name === bone),
          0,
          0,
          0,
        )
      }
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3))
    geometry.setAttribute('skinIndex', new BufferAttribute(new Uint16Array(joints), 4))
    // The first of a vertex's four slots has the whole weight, so its cover's bone alone carries
    // it.
    const weights = joints.map((_, i) => (i % 4 === 0 ? 1 : 0))
    geometry.setAttribute('skinWeight', new BufferAttribute(new Float32Array(weights), 4))
    const mesh = new SkinnedMesh(geometry, new MeshBasicMaterial({ name }))
    const toMetres = new Matrix4().makeScale(unit, unit, unit)
    // Positions were divided by the unit, so each inverse scales them back before it takes them
    // into its bone's space. At 1/4096 a height of 1.6 m is kept as 6553.6.
    const inverses = bones.map(({ world }) => world.clone().invert().multiply(toMetres))
    mesh.bind(
      new Skeleton(
        bones.map(({ node }) => node),
        inverses,
      ),
      new Matrix4(),
    )
    model.add(mesh)
    return mesh
  }
  add(SKIN, 'skin')
  if (covers.length) add(covers, material).visible = visible
  if (over.length) add(over, 'cloth')
  bones[0].node.rotation.x = 1 // The pose she is in doesn't matter.
  return bodyOf(bodyAvatar(model, { options: { bones } as unknown as Avatar3DOptions }))
}

const radius = (body: PoseBody, segment: string) => body.capsules.find(({ seg }) => seg === segment)!.r

it('measures her height and her volume on her meshes, whatever unit they are kept in', () => {
  const body = dressed([])
  expect(body.floor).toBeCloseTo(0, 2)
  expect(body.headTop.distanceTo(new Vector3(0, 1.7, 0))).toBeLessThan(0.02)
  expect(radius(body, 'thigh.l')).toBeCloseTo(0.08, 2)
  // No mesh covers this thigh, so its radius must not come out as the left one's 0.08.
  expect(radius(body, 'thigh.r')).not.toBeCloseTo(0.08, 3)
  // Her shoe goes on to 0.18, but from the ball on it bends.
  const { b, r } = body.capsules.find(({ seg }) => seg === 'foot.l')!
  expect(b.z + r).toBeLessThan(0.12)
  const packed = dressed([], { unit: 1 / 4096 })
  for (const [i, { a, b, r }] of packed.capsules.entries()) {
    // Capsules are paired by index, and the unit may shift an end by less than a tenth of a
    // millimetre.
    expect(a.distanceTo(body.capsules[i].a)).toBeLessThan(1e-4)
    expect(b.distanceTo(body.capsules[i].b)).toBeLessThan(1e-4)
    expect(r).toBeCloseTo(body.capsules[i].r, 4)
  }
})

it('keeps the tip of her shoe out of the floor where she kneels on its back', () => {
  const body = dressed([])
  const problem = new PoseProblem(body)
  const posed = new PosedBody(problem.volumes)
  posed.set(problem.solve(poseById('kneel')!.solve).angles)
  // The point lies in the front of the shoe, 1 cm short of its tip at 0.18 and 2 cm above the
  // sole. It may sink at most 1 cm into the floor.
  const tip = carried(posed.pose, body.byName.get('foot.l')!, new Vector3(0.07, 0.02, 0.17))
  expect(posed.height(tip) - body.floor).toBeGreaterThan(-0.01)
})

it('counts what she wears, but neither hair nor what is hidden', () => {
  // Three equal covers give 600 points at 0.12 against the skin's 200 at 0.08, so the clothes
  // decide the radius if they count.
  const wide: Cover[] = Array(3).fill(['c_thigh_stretch.l', [0.0825, 0.724, 0.005], 0.12, 0.4])
  expect(radius(dressed(wide), 'thigh.l')).toBeCloseTo(0.12, 2)
  expect(radius(dressed(wide, { material: 'Long Hair' }), 'thigh.l')).toBeCloseTo(0.08, 2)
  expect(radius(dressed(wide, { visible: false }), 'thigh.l')).toBeCloseTo(0.08, 2)
})

it('takes a skirt for no part of her hips, and finds the cloth that a hand on them touches', () => {
  const hips = Array.from({ length: 20 }, (_, i): Cover => ['root.x', [0, 0.94 + i / 1000, 0], 0.13, 0.14])
  const skirt: Cover[] = [['root.x', [0, 0.6, 0], 0.25, 0.4]]
  // Here the skirt shares one mesh and one bone with the hips, 200 points beside their 4000, so
  // only the shape of the points can tell them apart.
  const [plain, skirted] = [hips, [...hips, ...skirt]].map((covers) => dressed(covers))
  const pelvis = (body: PoseBody) => body.capsules.find(({ seg }) => seg === 'pelvis')!
  expect(pelvis(skirted).a.distanceTo(pelvis(plain).a)).toBeLessThan(0.001)
  const { a, b } = pelvis(plain)
  // A hand comes to a hip slightly from above.
  const out = Math.max(a.x, b.x) + plain.skin.get('hip.l')! / Math.hypot(1, 0.35)
  expect(out).toBeCloseTo(0.13, 2)
})

it('sits and lies on the skin of her hips, however deep the rod across them is and wide her skirt', () => {
  const hips = Array.from({ length: 20 }, (): Cover => ['root.x', [0, 0.92, 0], 0.13, 0.1])
  // The skirt is a mesh of its own because seat points are kept or dropped a whole mesh at a time.
  // It reaches down to 0.45 and is carried by the hips alone, so it counts as hanging.
  const over: Cover[] = [['root.x', [0, 0.7, 0], 0.25, 0.5]]
  const posed = new PosedBody(new BodyVolumes(dressed(hips, { over })))
  const angles = zeroAngles()
  const { pivot } = posed.volumes.body.byName.get('pelvis')!
  // How far the hips reach below their own pivot, which doesn't depend on how high she is placed.
  const lowest = () => posed.height(posed.pose.at.get('pelvis')!) - posed.lowestOf(posed.capsule('pelvis'))
  posed.set(angles)
  // The hips are centred at 0.92 and 0.1 tall, so upright their underside is at 0.87.
  expect(lowest()).toBeCloseTo(pivot.y - 0.87, 2)
  angles.body.lean = -90
  posed.set(angles)
  // Leaning back by 90 lays her on her back, where the skin at z = -0.13 is lowest; its depth
  // below the pivot is 0.13 plus the pivot's own z.
  expect(lowest()).toBeCloseTo(0.13 + pivot.z, 2)
})

it('lays a hand on what covers her there: trousers, which have few points, and her hair', () => {
  const body = dressed([])
  /** Points about the rod of a segment. */
  const tube = (segment: string, r: number, count: number): [string, Vector3[]] => {
    const { a, b } = body.capsules.find(({ seg }) => seg === segment)!
    const points = Array.from({ length: count }, (_, i) => {
      const turn = i * 2.4
      // The factor runs from -0.2 to nearly 1.2, so the points go on past both ends of the rod by
      // a fifth of its length.
      return a
        .clone()
        .lerp(b, (1.4 * i) / count - 0.2)
        .add(new Vector3(r * Math.cos(turn), 0, r * Math.sin(turn)))
    })
    return [segment, points]
  }
  const skin = new Map([tube('thigh.l', 0.08, 9000), tube('shin.l', 0.04, 9000), tube('head', 0.09, 2000)])
  // The trousers have far fewer points than the skin, 100 against 9000 on the shin, yet the outer
  // layer must win there.
  const trousers = new Map([tube('thigh.l', 0.1, 500), tube('shin.l', 0.068, 100)])
  const spots = skinAtSpots(body, [skin, trousers], [new Map([tube('head', 0.12, 2000)])])
  let found = spots.next()
  // The finder works in steps, and only the result that ends it holds the map of spots.
  while (!found.done) found = spots.next()
  const far = ['thigh.l', 'shin.l', 'backOfHead', 'ear.l'].map((spot) => found.value!.get(spot)!.toFixed(2))
  // The shin's 0.068 rounds to 0.07. The ear stays on the head's skin at 0.09 although the hair
  // lies at 0.12, while the back of the head comes out farther than the skin.
  expect(far).toEqual(['0.10', '0.07', '0.15', '0.09'])
})
