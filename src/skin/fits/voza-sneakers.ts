import { type Mesh, SkinnedMesh, Vector3 } from 'three'
import { localName } from '../../skeleton/bone-names'
import { nameOf } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { weightOn } from '../weight-on'
import { attributeNumbers, bindPlace, easedUp, hasSkin, moveVertices } from './fitted-geometry'

/** Skin that the foot carries at least this much, up to this height (metres), is inside the shoe. */
const INSIDE = Object.freeze({ weight: 0.8, height: 0.13 })

/** A foot as it was bound; the directions are level unit vectors. */
export interface ShoeFrame {
  readonly ankle: Vector3
  readonly forward: Vector3
  readonly right: Vector3
}

const fromAnkle = new Vector3()
const point = new Vector3()

/** Shortens his sneakers and brings their toes down, and the feet in them alike. */
export function fitVozaSneakers(mesh: Mesh): void {
  const { geometry } = mesh
  if (!(mesh instanceof SkinnedMesh) || !hasSkin(mesh) || geometry.userData.avatarShoeFit) return
  const frames = SIDES.flatMap((side) => footOf(mesh, side) ?? [])
  if (frames.length < SIDES.length) return
  const [left, right] = frames
  const isBody = nameOf(mesh) === 'Base_Body'
  const weight = weightOn(mesh, (name) => /foot|toe/.test(name))
  const places = attributeNumbers(geometry.attributes.position)
  for (let i = 0; i * 3 < places.length; i++) {
    point.fromArray(places, i * 3).applyMatrix4(mesh.bindMatrix)
    if (isBody && (weight(i) < INSIDE.weight || point.y > INSIDE.height)) continue
    const isLeft = point.distanceToSquared(left.ankle) < point.distanceToSquared(right.ankle)
    fitShoePoint(point, isLeft ? left : right)
      .applyMatrix4(mesh.bindMatrixInverse)
      .toArray(places, i * 3)
  }
  moveVertices(mesh, places)
  if (!isBody) geometry.computeVertexNormals()
  geometry.userData.avatarShoeFit = true
}

/** Moves a point of the bind pose with the shoe that it belongs to. The opening at the ankle stays. */
export function fitShoePoint(at: Vector3, { ankle, forward, right }: ShoeFrame): Vector3 {
  fromAnkle.subVectors(at, ankle)
  const along = fromAnkle.dot(forward)
  const across = fromAnkle.dot(right)
  at.addScaledVector(forward, -0.12 * Math.max(0, along) * easedUp(along, 0.035, 0.11))
  const low = 1 - easedUp(at.y, 0.06, 0.095)
  at.addScaledVector(right, -0.05 * across * low)
  at.y -= 0.007 * easedUp(along, 0.12, 0.22) * low
  return at
}

function footOf(mesh: SkinnedMesh, side: string): ShoeFrame | null {
  const place = (bone: string) => bindPlace(mesh, (name) => localName(name) === `${bone}.${side}`)
  const ankle = place('foot')
  const ball = place('toes_01')
  if (!ankle || !ball) return null
  const forward = ball.sub(ankle).setY(0).normalize()
  return { ankle, forward, right: new Vector3(0, 1, 0).cross(forward) }
}
