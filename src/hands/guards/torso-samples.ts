import { type Object3D, SkinnedMesh, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { forEachVertex, skinNumbers } from '../../renderer/rig/posed-vertices'
import { localName } from '../../skeleton/bone-names'
import { nameOf } from '../../skeleton/frames'
import type { TorsoSample } from './torso-shape'

/** Bones that carry no trunk. Collarbones and a bust's own bones do. */
const LIMBS =
  /arm|elbow|wrist|hand|index|middle|ring|pinky|thumb|finger|thigh|leg|knee|shin|calf|foot|toe|head|neck|eye|jaw|lip|tong|teeth|hair|ear|nose|cheek|brow|lid|tail|chin|mouth/i
const ASIDE = /hair|eye|teeth|tongue|lash|brow|tear|prop|weapon|rifle|pistol|bag/i

/** No more vertices than this are read, however fine the character. */
const MOST = 40000
/** A vertex belongs to a bone that carries at least this much of it. */
const CARRIED = 0.5
/** How far below the hips the trunk reaches, as a share of the way from there to the neck. */
const BELOW = 0.25

/** Points of her trunk's skin and of the clothes over it, as drawn now, in the model's space (metres). */
export function torsoSamples({ model, bones }: Pick<Avatar3D, 'model' | 'bones'>): TorsoSample[] {
  model!.updateWorldMatrix(true, true)
  const toModel = model!.matrixWorld.clone().invert()
  const heightOf = (bone: Object3D) =>
    new Vector3().setFromMatrixPosition(bone.matrixWorld).applyMatrix4(toModel).y
  const top = bones.neck ?? bones.head
  const most = top ? heightOf(top) : Number.POSITIVE_INFINITY
  const hips = top && bones.hips ? heightOf(bones.hips) : Number.NEGATIVE_INFINITY
  const least = Number.isFinite(hips) ? hips - BELOW * (most - hips) : hips

  const meshes: SkinnedMesh[] = []
  model!.traverse((node) => {
    if (!(node instanceof SkinnedMesh) || !node.visible || ASIDE.test(localName(nameOf(node)))) return
    if (node.geometry.attributes.skinIndex && node.geometry.attributes.skinWeight) meshes.push(node)
  })
  const vertices = meshes.reduce((sum, { geometry }) => sum + geometry.attributes.position.count, 0)
  const step = Math.max(1, Math.ceil(vertices / MOST))
  const samples: TorsoSample[] = []
  for (const mesh of meshes) {
    const trunk = mesh.skeleton.bones.map((bone) => (LIMBS.test(localName(nameOf(bone))) ? null : bone))
    const { indices, weights } = skinNumbers(mesh.geometry)
    /** The bone that carries most of a vertex, if that belongs to her trunk. */
    const boneOf = (vertex: number) => {
      for (let slot = 4 * vertex; slot < 4 * vertex + 4; slot++)
        if (weights[slot] >= CARRIED) return trunk[indices[slot]]
      return null
    }
    forEachVertex(
      mesh,
      (place, vertex) => {
        const { y } = place.applyMatrix4(toModel)
        if (y >= least && y <= most) samples.push({ point: place.clone(), bone: boneOf(vertex)! })
      },
      (vertex) => vertex % step === 0 && Boolean(boneOf(vertex)),
    )
  }
  return samples
}
