import { Matrix4, type Object3D, SkinnedMesh, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { nameOf } from '../../skeleton/frames'
import type { ClearanceCapsule, ClearanceConfig } from '../cloth/clearance-config'
import { withSkinningBatch } from '../skinning-batch'

/** Levels at which her torso is measured, as shares of the way from hips to neck. */
const LEVELS = [0, 0.34, 0.67, 1] as const
/** The shortest way that counts as a torso, metres. */
const SHORTEST = 0.05
/** As shares of that way: how far from her middle skin is torso still, and how near a level it counts for it. */
const TORSO = Object.freeze({ halfWidth: 0.8, near: 0.13 })
/** Hair rests against her, not in her. Metres. */
const AIR = 0.012
/** Every so many vertices tell as much as all of them. */
const STRIDE = 5
const FEWEST = 40

const point = new Vector3()

/**
 * What keeps stiff hair, which swings as one with her head, out of her torso: capsules along her spine, no wider
 * than she is deep, so that strands at her sides are left alone. Null for a character without such hair, or whose
 * torso can't be measured. To be asked while she stands as she was loaded.
 */
export function hairClearance({ model, bones }: Pick<Avatar3D, 'model' | 'bones'>): ClearanceConfig | null {
  const { hips, chest, neck, head } = bones
  if (!model || !hips || !chest || !neck || !head) return null
  const carriers = [hips, chest, neck, head].map(nameOf)
  const { hair, body } = skinnedMeshes(model)
  if (!hair.length || !body.length || new Set(carriers).size < carriers.length) return null

  model.updateWorldMatrix(true, true)
  const toModel = model.matrixWorld.clone().invert()
  const heightOf = (bone: Object3D) => point.setFromMatrixPosition(bone.matrixWorld).applyMatrix4(toModel).y
  const from = heightOf(hips)
  const levels = measureLevels(toModel, body, from, heightOf(neck) - from)
  if (!levels) return null
  const capsules = levels.slice(1).map(
    (to, i): ClearanceCapsule => ({
      boneA: carriers[i],
      boneB: carriers[i + 1],
      a: levels[i].centre,
      b: to.centre,
      radiusA: levels[i].radius,
      radiusB: to.radius,
    }),
  )
  return { garments: [...new Set(hair.map(nameOf))], capsules, blend: 'all' }
}

function skinnedMeshes(model: Object3D): { hair: SkinnedMesh[]; body: SkinnedMesh[] } {
  const [hair, body]: SkinnedMesh[][] = [[], []]
  model.traverse((node) => {
    if (node instanceof SkinnedMesh) (/hair/i.test(nameOf(node)) ? hair : body).push(node)
  })
  return { hair, body }
}

interface Level {
  /** In the scene as it is now, as a clearance takes its points. */
  readonly centre: readonly [x: number, y: number, z: number]
  readonly radius: number
}

/** @param from Height of her hips, and `span` from there to her neck: metres in the model's space. */
function measureLevels(
  toModel: Matrix4,
  body: readonly SkinnedMesh[],
  from: number,
  span: number,
): Level[] | null {
  if (span <= SHORTEST) return null
  const levels = LEVELS.map((share) => ({
    height: from + share * span,
    back: Number.POSITIVE_INFINITY,
    front: Number.NEGATIVE_INFINITY,
    count: 0,
  }))
  const count = ({ x, y, z }: Vector3): void => {
    if (Math.abs(x) > TORSO.halfWidth * span) return
    for (const level of levels) {
      if (Math.abs(y - level.height) >= TORSO.near * span) continue
      level.back = Math.min(level.back, z)
      level.front = Math.max(level.front, z)
      level.count++
    }
  }
  for (const mesh of body) {
    const meshToModel = new Matrix4().multiplyMatrices(toModel, mesh.matrixWorld)
    withSkinningBatch(mesh, () => {
      const vertices = mesh.geometry.attributes.position?.count ?? 0
      for (let i = 0; i < vertices; i += STRIDE)
        count(mesh.getVertexPosition(i, point).applyMatrix4(meshToModel))
    })
  }
  if (levels.some((level) => level.count < FEWEST)) return null
  const toScene = toModel.clone().invert()
  return levels.map(({ height, back, front }) => ({
    centre: point
      .set(0, height, (back + front) / 2)
      .applyMatrix4(toScene)
      .toArray(),
    radius: (front - back) / 2 + AIR,
  }))
}
