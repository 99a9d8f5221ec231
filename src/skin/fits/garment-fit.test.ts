/*
 * Dresses tiny meshes and checks where their vertices, bone weights, triangles and colours end up.
 * The fit is fetched by character id, mostly through dress, which runs fitGarment on the meshes in
 * the order given; a mesh that is listed twice shows that a second fit changes nothing. Clothes
 * that follow the skin share a group with a mesh named Body.
 */
import { Group, type MeshBasicMaterial, type SkinnedMesh } from 'three'
import { expect, it } from 'vitest'
import { boundSkeleton, type Point, placeOf, wear, weightOf } from '../../../test/fixtures/garments'
import { garmentFit } from './garment-fit'

/**
 * Moved vertices are stored as 32-bit floats, so most decimals don't come back exactly.
 */
const near = (point: Point) => point.map((part) => expect.closeTo(part, 5))

async function dress(characterId: string, ...meshes: SkinnedMesh[]): Promise<void> {
  const clothes = (await garmentFit(characterId))!
  for (const mesh of meshes) clothes.fitGarment(mesh)
}

// At a height of 0.95 the trousers have their full 0.007, and 0.7 lies below the 0.78 where their
// ease begins. The dress adds 0.006 and 0.022 to 0.028 before her belly; at 1.2 both have faded
// out. ChnCtx shows that the coat's name must end there or go on with a dot or an underscore.
it.each([
  ['Fem-A_Top_Ac_ChnCt.001', [0, 1.2, 0.1], 0.006],
  ['Fem-A_Top_Ac_ChnCtx', [0, 1.2, 0.1], 0],
  ['Fem-A_Bot_Ac_ChnPnts_1', [0, 0.95, 0.1], 0.007],
  ['Fem-A_Bot_Ac_ChnPnts_1', [0, 0.7, 0.1], 0],
  ['Fem-A_Whl_Ac_VDress', [0, 0.95, 0.1], 0.028],
  ['Fem-A_Whl_Ac_VDress', [0, 1.2, 0.1], 0],
] as const)('eases her %s at %j by %s m, once', async (name, at, ease) => {
  const garment = wear(new Group(), name, boundSkeleton({ hips: [0, 1, 0] }), [{ at }])
  await dress('sarah', garment, garment)
  expect(placeOf(garment, 0)).toEqual(near([at[0], at[1], at[2] + ease]))
})

it('gives only a marked brief a material of its own, and that one once', async () => {
  const skeleton = boundSkeleton({ hips: [0, 1, 0] })
  // Neither name makes a brief: only the mark in userData does.
  const [brief, skin] = ['Brief', 'Body'].map((name) =>
    wear(new Group(), name, skeleton, [{ at: [0, 1, 0] }]),
  )
  const materials = [brief.material, skin.material]
  brief.userData.avatarBodyFittedUnderlayer = true
  await dress('sarah', brief, skin)
  expect([brief.material === materials[0], skin.material === materials[1]]).toEqual([false, true])
  const own = brief.material
  // A brief that was made before is recognised by its material; otherwise each fit would clone the
  // last clone.
  await dress('sarah', brief)
  expect(brief.material).toBe(own)
})

it('has skirts and short tops move with the skin beneath them', async () => {
  const model = new Group()
  const skeleton = boundSkeleton({ 'root.x': [0, 1, 0], 'spine.x': [0, 1.2, 0], 'hand.l': [0.2, 0.9, 0] })
  const skin = (at: Point, bone = 'spine.x') => ({ at, on: { [bone]: 1 } })
  wear(model, 'Body', skeleton, [
    skin([0, 0.85, 0.1]),
    skin([0, 0.9, 0.1]),
    skin([0, 1, 0.1]),
    // Her hand hangs closer to the skirt than her hip does.
    skin([0, 0.9, 0.119], 'hand.l'),
  ])
  // The first vertex is halfway up the band from 0.82 to 0.88, so it takes half of the skin's
  // weights. The second is above the band and takes all, from her hip, as arm skin isn't searched.
  // The third is 0.035 off the skin, halfway from 0.03 to 0.04 where cloth comes loose, and takes
  // half. The last is 0.045 off, out of reach.
  const skirt = wear(model, 'Short Skirt', skeleton, [
    { at: [0, 0.85, 0.11] },
    { at: [0, 0.9, 0.12] },
    { at: [0, 1, 0.135] },
    { at: [0, 1, 0.145] },
  ])
  // Both lie below 1.08, where a top follows her skin fully, but what hangs on the arm is kept:
  // half of the first vertex, the whole of the second.
  const top = wear(model, 'Top cloth texture', skeleton, [
    { at: [0, 1, 0.11], on: { 'root.x': 0.5, 'hand.l': 0.5 } },
    { at: [0, 1, 0.11], on: { 'hand.l': 1 } },
  ])
  await dress('iselda', skirt, top)
  const shares = (mesh: SkinnedMesh) =>
    Array.from({ length: mesh.geometry.attributes.position.count }, (_, i) => weightOf(mesh, i, 'spine.x'))
  expect(shares(skirt)).toEqual([0.5, 1, 0.5, 0].map((share) => expect.closeTo(share, 5)))
  expect(shares(top)).toEqual([0.5, 0].map((share) => expect.closeTo(share, 5)))
})

it('fits the back of a dress to her skin and takes its armhole binding out', async () => {
  const model = new Group()
  const skeleton = boundSkeleton({ 'root.x': [0, 1, 0], 'spine.x': [0, 1.2, 0] })
  wear(model, 'Body', skeleton, [{ at: [0, 1, -0.1], normal: [0, 0, -1], on: { 'spine.x': 1 } }])
  const at = (...points: Point[]) => points.map((place) => ({ at: place, normal: [0, 0, -1] as const }))
  const gown = wear(
    model,
    'Dress01',
    skeleton,
    // biome-ignore format: a triangle a row
    at(
      [0, 1, -0.11], [0, 1, -0.2], [0, 0.7, -0.11],
      [0.07, 1.209, -0.038], [0.07, 1.219, -0.038], [0.07, 1.209, -0.03],
      [0.06, 1.26, -0.038], [0.06, 1.261, -0.038], [0.06, 1.26, -0.037],
    ),
    [0, 1, 2, 3, 4, 5, 6, 7, 8],
  )
  await dress('ming-mei', gown)
  // The second triangle's middle lies in the armhole and is dropped. The third is within the
  // ellipse too, but above 1.249 only what is farther out than 0.0625 counts as arm, and it is at
  // 0.06. The vertices stay; only the index shrinks.
  expect([...gown.geometry.index!.array]).toEqual([0, 1, 2, 6, 7, 8])
  // The first is 0.01 behind the skin and follows it fully, so it also moves out by the whole
  // 0.009. The second is 0.09 farther back and finds no skin; the third is in the loose skirt,
  // below 0.84.
  expect([0, 1, 2].map((vertex) => weightOf(gown, vertex, 'spine.x'))).toEqual([1, 0, 0])
  expect(placeOf(gown, 0)).toEqual(near([0, 1, -0.119]))
  expect(placeOf(gown, 1)).toEqual(near([0, 1, -0.2]))
})

const HIS_BONES: Readonly<Record<string, Point>> = {
  'root.x': [0, 1, 0],
  'shoulder.l': [0.05, 1.4, 0],
  'shoulder.r': [-0.05, 1.4, 0],
  'c_arm_twist.l': [0.15, 1.4, 0],
  'c_arm_stretch.r': [-0.15, 1.4, 0],
  'foot.l': [0.1, 0.1, 0],
  'foot.r': [-0.1, 0.1, 0],
  'toes_01.l': [0.1, 0, 0.1],
  'toes_01.r': [-0.1, 0, 0.1],
}

it('lowers the crest of his shoulders, the skin a little inwards too', async () => {
  const onShoulder = (at: Point) => ({ at, normal: [0, 1, 0] as const, on: { 'shoulder.l': 1 } })
  const crests = [onShoulder([0.12, 1.45, 0]), onShoulder([0.12, 1.4, 0]), onShoulder([-0.12, 1.45, 0])]
  const [knit, skin] = ['Layered_sweater', 'Base_Body'].map((name) =>
    wear(new Group(), name, boundSkeleton(HIS_BONES), crests),
  )
  await dress('father', knit, skin, knit)
  const u = 0.5
  const drop = 0.032 * u
  // The crests at 1.45 come down by 0.016 to 1.434, alike on both sides and only once, though the
  // knit is fitted twice. The point at 1.4 stays.
  expect([0, 1, 2].map((i) => placeOf(knit, i)[1])).toEqual(near([1.45 - drop, 1.4, 1.45 - drop]))
  const tuck = 0.008 * u
  // The skin's crest goes 0.004 lower than the knit's, to 1.43, and its point at 1.4 gives way by
  // half of that whole 0.02, to 1.39.
  expect([0, 1].map((i) => placeOf(skin, i)[1])).toEqual(
    [1.45 - drop - tuck, 1.4 - (drop + tuck) / 2].map((y) => expect.closeTo(y, 5)),
  )
})

it('shortens his sneakers with the feet in them, and leaves out the skin under his jeans', async () => {
  const skeleton = boundSkeleton(HIS_BONES)
  const toe: Point = [0.1, 0.1, 0.2]
  const shoes = wear(new Group(), 'Canvas_shoes', skeleton, [{ at: toe }, { at: [0.1, 0.1, -0.05] }])
  const foot = (weight: number) => ({ at: toe, on: { 'foot.l': weight, 'shoulder.l': 1 - weight } })
  const hip = { at: [0.1, 1, 0] as const }
  const skin = wear(new Group(), 'Base_Body', skeleton, [foot(1), foot(0.79), hip, hip], [2, 3, 2, 0, 2, 3])
  await dress('father', shoes, skin)
  // The toe comes back from 0.2 to 0.176, while the heel at -0.05 stays.
  const shorter = 0.2 - 0.12 * 0.2
  expect([0, 1].map((i) => placeOf(shoes, i)[2])).toEqual([shorter, -0.05].map((z) => expect.closeTo(z, 5)))
  // The skin's toe must match the shoe's, or it would show through; a vertex with only 0.79 of its
  // weight on the foot stays at 0.2.
  expect([0, 1].map((i) => placeOf(skin, i)[2])).toEqual([shorter, 0.2].map((z) => expect.closeTo(z, 5)))
  // The triangle with hip corners alone is gone; one that has a corner on the foot stays.
  expect([...skin.geometry.index!.array]).toEqual([0, 2, 3])
})

it('colours his knit and the shirt under it apart, also when the geometry is replaced, and back', async () => {
  const his = (await garmentFit('father'))!
  // The first two triangles share an edge by place, not by vertex, and are coloured as one piece;
  // the third lies apart. Black and white read as 0 and 1 in the red channel.
  const corners: Point[] = [[0, 0, 0], [1, 0, 0], [0, 1, 0], [1, 0, 0], [0, 1, 0], [1, 1, 0], [5, 0, 0], [6, 0, 0], [5, 1, 0]] // biome-ignore format: three triangles
  const knit = wear(new Group(), 'Layered_sweater', boundSkeleton(HIS_BONES), corners.map((at) => ({ at }))) // biome-ignore format: a line
  const reds = () => Array.from({ length: 9 }, (_, i) => knit.geometry.attributes.color?.getX(i))
  his.paintSweater!(knit, '#000000', '#ffffff')
  expect(reds()).toEqual([0, 0, 0, 0, 0, 0, 1, 1, 1])
  // A new geometry comes without colours, so fitting must paint it again with the ones chosen
  // before.
  knit.geometry = knit.geometry.clone().deleteAttribute('color')
  his.fitGarment(knit)
  expect(reds()).toEqual([0, 0, 0, 0, 0, 0, 1, 1, 1])
  expect((knit.material as MeshBasicMaterial).vertexColors).toBe(true)
  his.paintSweater!(knit)
  expect(knit.geometry.attributes.color).toBeUndefined()
  expect((knit.material as MeshBasicMaterial).vertexColors).toBe(false)
})
