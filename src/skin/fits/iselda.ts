import { type BufferGeometry, type Mesh, SkinnedMesh, Vector3 } from 'three'
import type { GarmentFit } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { weightOn } from '../weight-on'
import { easeGarment } from './ease-garment'
import { easedUp, hasSkin } from './fitted-geometry'
import { ISELDA_LEGS, SKIRT } from './iselda-legs'
import { SkinGrid } from './skin-grid'
import { findBody, SkinRider } from './skin-rider'

type Band = readonly [from: number, to: number]

/** Below the first a short top moves with her skin. */
export const TOP: Band = [1.08, 1.14]

const ofSkirt = (y: number): number => easedUp(y, ...SKIRT)
const ofTop = (y: number): number => 1 - easedUp(y, ...TOP)

/** How much of her skin's weights a vertex takes at its height. */
const BANDS: ReadonlyMap<string, (y: number) => number> = new Map([
  ['Short Skirt', ofSkirt],
  ['Long Skirt', ofSkirt],
  ['Top Zip sweater texture', ofTop],
  ['Top cloth texture', ofTop],
])

const ARM = /arm|hand|index|middle|ring|pinky|thumb|shoulder/
/** Cloth this far from her skin begins to hang by itself, and does; metres. */
const LOOSE: Band = [0.03, 0.04]

const point = new Vector3()
/** Her body is the same for all that she wears. */
const grids = new WeakMap<BufferGeometry, SkinGrid>()

export const iseldaFit: GarmentFit = {
  fitGarment(mesh) {
    fitIseldaSkin(mesh)
    if (/^(Short|Long) Skirt$/.test(nameOf(mesh))) easeGarment(mesh, waistband)
  },
  legs: ISELDA_LEGS,
}

const waistband = (_: number, y: number): number => 0.008 * easedUp(y, 0.86, 0.94) * (1 - easedUp(y, 1, 1.04))

/**
 * Has the fitted parts of her skirts and short tops move with the skin beneath them: they hang on her pelvis
 * or her spine alone, and her belly would come out over them. Nothing moves in the pose they were modelled in.
 */
export function fitIseldaSkin(mesh: Mesh): void {
  const band = BANDS.get(nameOf(mesh))
  if (!band || !(mesh instanceof SkinnedMesh) || !hasSkin(mesh) || mesh.geometry.userData.avatarIseldaFit)
    return
  const body = findBody(mesh)
  if (!body) return
  const skin = skinOf(body)
  const rider = new SkinRider(mesh, body)
  const onArm = weightOn(mesh, (name) => ARM.test(name))
  const onAny = weightOn(mesh, () => true)
  const { position } = mesh.geometry.attributes
  let vertices = 0
  for (let i = 0; i < position.count; i++) {
    const { x, y, z } = point.fromBufferAttribute(position, i).applyMatrix4(mesh.bindMatrix)
    // A sleeve keeps what it has of her arm.
    const share = band(y) * (1 - onArm(i) / (onAny(i) || 1))
    const found = share > 0 ? skin.search(x, y, z) : 0
    if (!found) continue
    const near = 1 - easedUp(Math.sqrt(skin.squares[0]), ...LOOSE)
    if (near > 0 && rider.ride(i, skin, found, share * near)) vertices++
  }
  rider.apply()
  mesh.geometry.userData.avatarIseldaFit = { version: 2, vertices }
}

/** All her skin but her arms', which never is what a garment lies on, as it was bound. */
function skinOf(body: SkinnedMesh): SkinGrid {
  const { geometry, bindMatrix } = body
  const known = grids.get(geometry)
  if (known) return known
  const { position } = geometry.attributes
  const places = new Float32Array(position.count * 3)
  for (let i = 0; i < position.count; i++)
    point
      .fromBufferAttribute(position, i)
      .applyMatrix4(bindMatrix)
      .toArray(places, i * 3)
  const onArm = weightOn(body, (name) => ARM.test(name))
  const grid = new SkinGrid(places, (vertex) => onArm(vertex) <= 0)
  grids.set(geometry, grid)
  return grid
}
