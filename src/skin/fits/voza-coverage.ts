import { type Mesh, SkinnedMesh, Vector3 } from 'three'
import { localName } from '../../skeleton/bone-names'
import { nameOf } from '../../skeleton/frames'
import { weightOn } from '../weight-on'
import { dropTriangles, forgetBounds, hasSkin } from './fitted-geometry'

const LOWER_BONE = /pelvis|thigh|leg|knee|foot|toe|^(root|c_spine_0[12]_bend)\.x$/
const COVERED = 0.98

const point = new Vector3()

/** Leaves out the skin under his jeans and in his sneakers: weighted otherwise, it would come through at the hip. */
export function coverVozaSkin(mesh: Mesh): void {
  const { geometry } = mesh
  if (nameOf(mesh) !== 'Base_Body' || !(mesh instanceof SkinnedMesh) || !hasSkin(mesh)) return
  if (geometry.userData.avatarVozaCoverage) return
  const { position } = geometry.attributes
  const weight = weightOn(mesh, (name) => LOWER_BONE.test(localName(name)))
  const covered = Array.from({ length: position.count }, (_, i) => {
    const { y } = point.fromBufferAttribute(position, i).applyMatrix4(mesh.bindMatrix)
    // Between jeans and shoe his ankle shows.
    return weight(i) > COVERED && ((y > 0.13 && y < 1.09) || y < 0.075)
  })
  const removedTriangles = dropTriangles(geometry, (a, b, c) => covered[a] && covered[b] && covered[c])
  geometry.userData.avatarVozaCoverage = { version: 1, removedTriangles }
  forgetBounds(mesh)
}
