import { type BufferGeometry, type Mesh, SkinnedMesh } from 'three'
import type { GarmentFit } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { attributeNumbers, dropTriangles, easedUp, hasSkin, moveVertices } from './fitted-geometry'
import { SkinGrid } from './skin-grid'
import { findBody, SkinRider } from './skin-rider'

export const mingMeiFit: GarmentFit = {
  fitGarment(mesh) {
    if (nameOf(mesh) === 'Dress01') fitMingMeiDress(mesh)
  },
}

/**
 * Has the fitted back of her dress, and its shoulders, move with the skin beneath them and lie a little off it.
 * The loose skirt is left as it is. Heights and widths are metres of the dress as it was modelled.
 */
export function fitMingMeiDress(mesh: Mesh): void {
  const { geometry } = mesh
  dropMingMeiBinding(geometry)
  const { normal } = geometry.attributes
  if (!(mesh instanceof SkinnedMesh) || !hasSkin(mesh) || !normal || geometry.userData.avatarMingMeiFit)
    return
  const body = findBody(mesh)
  if (!body) return
  const skin = attributeNumbers(body.geometry.attributes.position)
  const facing = body.geometry.attributes.normal
  const back = new SkinGrid(skin, (vertex) => {
    const [x, y, z] = skin.subarray(vertex * 3)
    const isBehind = !facing || facing.getZ(vertex) <= 0.2
    return y >= 0.86 && y <= 1.2 && Math.abs(x) <= 0.2 && z <= 0.055 && isBehind
  })
  const upper = new SkinGrid(skin, (vertex) => {
    const [x, y] = skin.subarray(vertex * 3)
    return y > 1.12 && y < 1.32 && Math.abs(x) < 0.16
  })
  const rider = new SkinRider(mesh, body)
  const places = attributeNumbers(geometry.attributes.position)
  let vertices = 0
  let maximumEase = 0
  for (let i = 0; i < normal.count; i++) {
    const [x, y, z] = places.subarray(i * 3)
    const onBack = normal.getZ(i) > 0.3 ? 0 : backShare(x, y, z)
    const onShoulder = shoulderShare(x, y)
    const isBack = onBack >= onShoulder
    const share = isBack ? onBack : onShoulder
    const grid = isBack ? back : upper
    const found = share > 0 ? grid.search(x, y, z) : 0
    if (!found || !rider.ride(i, grid, found, share)) continue
    const ease = (isBack ? 0.009 : 0.0015) * share
    places[i * 3] += ease * normal.getX(i)
    places[i * 3 + 1] += ease * normal.getY(i)
    places[i * 3 + 2] += ease * normal.getZ(i)
    maximumEase = Math.max(maximumEase, ease)
    vertices++
  }
  rider.apply()
  moveVertices(mesh, places)
  geometry.userData.avatarMingMeiFit = { version: 2, vertices, maximumEase }
}

const backShare = (x: number, y: number, z: number): number =>
  easedUp(y, 0.84, 0.9) *
  (1 - easedUp(y, 1.11, 1.15)) *
  (1 - easedUp(Math.abs(x), 0.11, 0.18)) *
  (1 - easedUp(z, 0.015, 0.045))

const shoulderShare = (x: number, y: number): number =>
  easedUp(y, 1.15, 1.17) *
  (1 - easedUp(y, 1.27, 1.3)) *
  easedUp(Math.abs(x), 0.037, 0.045) *
  (1 - easedUp(Math.abs(x), 0.11, 0.12))

/**
 * Takes the binding of her armholes out of the dress: the sheer tulle beside it is too thin to be drawn, and
 * left it as a broken dark line on her bare skin.
 */
export function dropMingMeiBinding(geometry: BufferGeometry): void {
  const { attributes, index, groups, userData } = geometry
  if (!attributes.position || !index || groups.length || userData.avatarMingMeiBinding) return
  const places = attributeNumbers(attributes.position)
  const dropped = dropTriangles(geometry, (a, b, c) => {
    const middle = (part: number) => (places[a * 3 + part] + places[b * 3 + part] + places[c * 3 + part]) / 3
    return inArmhole(middle(0), middle(1), middle(2))
  })
  userData.avatarMingMeiBinding = { dropped }
}

/** An ellipse in her side view about each armhole. Neckline, lace and choker lie outside of it. */
export function inArmhole(x: number, y: number, z: number): boolean {
  const aside = Math.abs(x)
  const isArm = aside > 0.058 && (y < 1.249 || aside > 0.0625)
  return isArm && ((z + 0.038) / 0.044) ** 2 + ((y - 1.209) / 0.051) ** 2 < 1.175 ** 2
}
