import { Matrix3, type Mesh, SkinnedMesh, Vector3 } from 'three'
import { nameOf } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { materialsOf } from '../materials-of'
import { weightOn } from '../weight-on'
import { attributeNumbers, bindPlace, easedUp, hasSkin, moveVertices } from './fitted-geometry'

const SHOULDER_BONE = /^(shoulder|c_arm_twist|c_arm_stretch)\./
/** How far the crest comes down, and the skin beneath it goes in besides; metres. */
const DROP = 0.032
const TUCK = 0.008
/** The skin's crest begins lower than the knit's, so that both keep their distance under a posed collar. Metres. */
const SKIN_LEAD = 0.015

interface Shoulder {
  /** Where the shoulder and the arm were bound. */
  readonly inner: Vector3
  readonly outer: Vector3
}

const point = new Vector3()
const inwards = new Vector3()

/** Lowers the crest of his shoulders, knit and skin alike, and leaves his arms and face as they are. */
export function slopeVozaShoulders(mesh: Mesh): void {
  const isBody = nameOf(mesh) === 'Base_Body'
  if (!isBody && nameOf(mesh) !== 'Layered_sweater') return
  if (!(mesh instanceof SkinnedMesh) || !hasSkin(mesh) || mesh.geometry.userData.vozaShoulderSlope) return
  if (materialsOf(mesh).some(({ name }) => name === 'Skin_Head')) return
  const shoulders = SIDES.flatMap((side) => shoulderOf(mesh, side) ?? [])
  if (shoulders.length < SIDES.length) return

  const { geometry, bindMatrix, bindMatrixInverse } = mesh
  const { normal } = geometry.attributes
  const places = attributeNumbers(geometry.attributes.position)
  const shadedBefore = normal && attributeNumbers(normal)
  const toBind = new Matrix3().getNormalMatrix(bindMatrix)
  const weight = weightOn(mesh, (name) => SHOULDER_BONE.test(name))
  const edited = new Set<number>()
  let maxDrop = 0
  for (let i = 0; i * 3 < places.length; i++) {
    point.fromArray(places, i * 3).applyMatrix4(bindMatrix)
    const shoulder = shoulders.find(({ outer }) => outer.x * point.x > 0)
    const gain = shoulder ? crest(point, shoulder, isBody) * easedUp(weight(i), 0.05, 0.25) : 0
    if (gain <= 0) continue
    point.y -= DROP * gain
    if (isBody && normal) {
      inwards.fromBufferAttribute(normal, i).applyMatrix3(toBind).normalize()
      point.addScaledVector(inwards, -TUCK * gain)
    }
    point.applyMatrix4(bindMatrixInverse).toArray(places, i * 3)
    edited.add(i)
    maxDrop = Math.max(maxDrop, DROP * gain)
  }
  if (!edited.size) return
  moveVertices(mesh, places)
  geometry.computeVertexNormals()
  if (shadedBefore) keepShading(mesh, shadedBefore, edited)
  geometry.userData.vozaShoulderSlope = { vertices: edited.size, maxDrop }
}

function shoulderOf(mesh: SkinnedMesh, side: string): Shoulder | null {
  const place = (bone: string) => bindPlace(mesh, (name) => name === `${bone}.${side}`)
  const inner = place('shoulder')
  // The twist bone is the joint: the stretching one of a flattened arm sits at the elbow.
  const outer = place('c_arm_twist') ?? place('c_arm_stretch')
  return inner && outer && { inner, outer }
}

/** How much of the crest a point of the bind pose is, 0 to 1. */
function crest({ x, y }: Vector3, { inner, outer }: Shoulder, isBody: boolean): number {
  const span = Math.abs(outer.x) - Math.abs(inner.x)
  if (span <= 0) return 0
  const height = y - inner.y + (isBody ? SKIN_LEAD : 0)
  const across = easedUp((Math.abs(x) - Math.abs(inner.x)) / span, 0.05, 1.35)
  return across * easedUp(height, 0, 0.03) * (1 - easedUp(height, 0.085, 0.115))
}

/** The artist's shading stays wherever nothing was moved. */
function keepShading({ geometry }: SkinnedMesh, before: Float32Array, edited: ReadonlySet<number>): void {
  const { normal } = geometry.attributes
  for (let i = 0; i < normal.count; i++)
    if (!edited.has(i)) normal.setXYZ(i, before[i * 3], before[i * 3 + 1], before[i * 3 + 2])
}
