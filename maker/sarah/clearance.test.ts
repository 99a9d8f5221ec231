import { readFile } from 'node:fs/promises'
import { Matrix4, type Object3D, Ray, SkinnedMesh, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { HangingClothes } from '../../src/skin/cloth/hanging-clothes'
import { MovingSarah } from '../../test/fixtures/moving-sarah'
import { trianglesOf } from '../../test/fixtures/worn-meshes'
import { CLEARANCE } from './clearance'

const COAT = 'Fem-A_Top_Ac_ChnCt'

it('keeps her shoes out of her coat as she falls asleep in it', async () => {
  const home = 'http://sarah.test/'
  const read = ({ pathname }: URL) => readFile(`character/sarah/runtime/motions${pathname}`)
  vi.stubGlobal('location', { href: home })
  vi.stubGlobal(
    'fetch',
    async (address: URL | string) => new Response(new Uint8Array(await read(new URL(address)))),
  )
  const sarah = new MovingSarah('tactical')
  await sarah.motion.load(`${home}library.json`)
  const bones = new Map(sarah.options.bones.map(({ name, node }) => [name, node]))
  let model: Object3D = bones.get('root.x')!
  while (model.parent) model = model.parent
  const coat: SkinnedMesh[] = []
  model.traverse((node) => {
    if (node instanceof SkinnedMesh && node.name === COAT) coat.push(node)
  })
  for (const mesh of coat) mesh.visible = true
  // It is measured while she stands as she was loaded.
  coat[0].skeleton.pose()
  model.updateMatrixWorld(true)
  const meshesOf = (garment: string) => (garment === COAT ? coat : [])
  const clothes = new HangingClothes(CLEARANCE.hanging!, meshesOf, bones, new Matrix4(), new Matrix4(), 0)

  await sarah.motion.play('nap', { now: sarah.now })
  for (let frame = 0; frame < 9 * 60; frame++) {
    sarah.now += 1000 / 60
    sarah.options.update(sarah.now)
    model.updateMatrixWorld(true)
    clothes.update(sarah.now)
  }
  const corners = trianglesOf(COAT).map((vertex) => coat[0].getVertexPosition(vertex, new Vector3()))
  for (const side of 'lr') {
    const [heel, ball] = [`foot.${side}`, `toes_01.${side}`].map((name) =>
      new Vector3().setFromMatrixPosition(bones.get(name)!.matrixWorld),
    )
    const foot = new Ray(heel, ball.clone().sub(heel).normalize())
    const holes = corners.filter((corner, i) => {
      if (i % 3) return false
      const hit = foot.intersectTriangle(corner, corners[i + 1], corners[i + 2], false, new Vector3())
      return hit && hit.distanceTo(heel) < ball.distanceTo(heel)
    })
    expect(holes, side).toEqual([])
  }
})
