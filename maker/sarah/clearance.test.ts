/*
 * Lets her nap in simulated time, then casts straight lines through the garment to see what it
 * covers. The motion files are read from disk through a stubbed fetch, and each frame moves the
 * skeleton before the cloth. The garment's triangles and the places on her body are taken after
 * the last frame. An empty list of crossings means the way is free, a filled one that cloth lies
 * across it.
 */
import { readFile } from 'node:fs/promises'
import { Matrix4, type Object3D, Ray, SkinnedMesh, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { HangingClothes } from '../../src/skin/cloth/hanging-clothes'
import { MovingSarah } from '../../test/fixtures/moving-sarah'
import { trianglesOf } from '../../test/fixtures/worn-meshes'
import { CLEARANCE } from './clearance'

/** Between her lips as she is loaded, metres. */
const MOUTH = [0, 1.5, 0.09] as const
/** Where a phone shows her from, metres. */
const VIEWER = new Vector3(0, 0.85, 5)

/** Has her nap in an outfit for so long: the corners of a garment's triangles then, her mouth, and where each bone begins. */
async function fallAsleep(outfit: string, garment: string, seconds: number) {
  const home = 'http://sarah.test/'
  const read = ({ pathname }: URL) => readFile(`character/sarah/runtime/motions${pathname}`)
  vi.stubGlobal('location', { href: home })
  vi.stubGlobal(
    'fetch',
    async (address: URL | string) => new Response(new Uint8Array(await read(new URL(address)))),
  )
  const sarah = new MovingSarah(outfit)
  await sarah.motion.load(`${home}library.json`)
  const bones = new Map(sarah.options.bones.map(({ name, node }) => [name, node]))
  // Climbs from a bone to the topmost parent, since the garment's meshes need not hang below that
  // bone.
  let model: Object3D = bones.get('root.x')!
  while (model.parent) model = model.parent
  const worn: SkinnedMesh[] = []
  model.traverse((node) => {
    if (node instanceof SkinnedMesh && node.name === garment) worn.push(node)
  })
  for (const mesh of worn) mesh.visible = true
  // It is measured while she stands as she was loaded.
  worn[0].skeleton.pose()
  model.updateMatrixWorld(true)
  const head = bones.get('head.x')!
  // Held in the head's own space, so that the same spot can be found again wherever the nap leaves
  // her head.
  const mouth = head.worldToLocal(new Vector3(...MOUTH))
  const meshesOf = (name: string) => (name === garment ? worn : [])
  const clothes = new HangingClothes(CLEARANCE.hanging!, meshesOf, bones, new Matrix4(), new Matrix4(), 0)

  await sarah.motion.play('nap', { now: sarah.now })
  // Nine seconds make 540 steps; the clock itself counts milliseconds.
  for (let frame = 0; frame < seconds * 60; frame++) {
    sarah.now += 1000 / 60
    sarah.options.update(sarah.now)
    // Nothing is rendered here, so the world matrices have to be brought up to date by hand before
    // the cloth moves.
    model.updateMatrixWorld(true)
    clothes.update(sarah.now)
  }
  const corners = trianglesOf(garment).map((vertex) => worn[0].getVertexPosition(vertex, new Vector3()))
  const placeOf = (bone: string) => new Vector3().setFromMatrixPosition(bones.get(bone)!.matrixWorld)
  return { corners, mouth: head.localToWorld(mouth), placeOf }
}

/** Where cloth crosses the way from one place to another. */
function between(from: Vector3, to: Vector3, corners: readonly Vector3[]): Vector3[] {
  const way = new Ray(from, to.clone().sub(from).normalize())
  // Three corners in a row make a triangle, and the first stands for it in the result: at index 3,
  // corners 3, 4 and 5 are tested.
  return corners.filter((corner, i) => {
    if (i % 3) return false
    // Without culling, cloth counts from either side.
    const hit = way.intersectTriangle(corner, corners[i + 1], corners[i + 2], false, new Vector3())
    // A ray has no end, so hits beyond the target are dropped.
    return hit && hit.distanceTo(from) < to.distanceTo(from)
  })
}

it('keeps her shoes out of her coat as she falls asleep in it', async () => {
  const { corners, placeOf } = await fallAsleep('tactical', 'Fem-A_Top_Ac_ChnCt', 9)
  for (const side of 'lr')
    expect(between(placeOf(`foot.${side}`), placeOf(`toes_01.${side}`), corners), side).toEqual([])
})

it('keeps her mouth free of her skirt as she falls asleep in it', async () => {
  const { corners, mouth } = await fallAsleep('dress', 'Fem-A_Whl_Ac_VDress', 9)
  expect(between(mouth, VIEWER, corners)).toEqual([])
})

it('keeps her feet under her skirt for as long as she sleeps', async () => {
  const { corners, placeOf } = await fallAsleep('dress', 'Fem-A_Whl_Ac_VDress', 12)
  for (const side of 'lr') expect(between(placeOf(`toes_01.${side}`), VIEWER, corners), side).not.toEqual([])
})
