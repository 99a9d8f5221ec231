import { type Bone, Group, Matrix4, type Object3D, type Skeleton, SkinnedMesh, Vector3 } from 'three'

/** Far below anything that shows. */
const SAME = 1e-4

/** Not frozen: that of one matrix has the engine keep the numbers of all others as objects, too. */
const UNMOVED = new Matrix4()

/**
 * Brings a figure into metres, y up, in which all that moves and measures her takes her to be: many files have their
 * bones or their skin in centimetres, lying on their back, or packed into whole numbers. What is drawn stays where it is.
 * Gives the way there from the space that the file has its topmost bones in, as its clips do; null for one that needs none.
 * World matrices are the caller's to refresh before.
 */
export function bringIntoMetres(model: Object3D): Matrix4 | null {
  const toModel = model.matrixWorld.clone().invert()
  const skeletons = new Map<Skeleton, SkinnedMesh[]>()
  const tops: Bone[] = []
  model.traverse((node) => {
    if (isBone(node) && isTop(node)) tops.push(node)
    if (node instanceof SkinnedMesh)
      skeletons.set(node.skeleton, [...(skeletons.get(node.skeleton) ?? []), node])
  })
  const [top] = tops
  const space = top ? toModel.clone().multiply(top.parent!.matrixWorld) : null
  const moves = space && !isUnmoved(space)
  if (moves) {
    const unit = unitOf(space)
    for (const bone of tops) stand(bone, space, unit)
    const shrink = new Matrix4().makeScale(unit, unit, unit)
    for (const { boneInverses } of skeletons.keys())
      for (const inverse of boneInverses) inverse.premultiply(shrink)
    model.updateMatrixWorld(true)
  }
  for (const [skeleton, meshes] of skeletons) {
    const toMetres = rebind(skeleton, toModel)
    if (toMetres) for (const { bindMatrix } of meshes) bindMatrix.premultiply(toMetres)
  }
  return moves ? space : null
}

/** Metres in a unit of a space. */
export const unitOf = (space: Matrix4): number => new Vector3().setFromMatrixScale(space).y

/** Whether a bone hangs from no other. */
export function isTop({ parent }: Object3D): boolean {
  for (let above = parent; above; above = above.parent) if (isBone(above)) return false
  return true
}

const isBone = (node: Object3D): node is Bone => 'isBone' in node
/** Some files have plain nodes between their bones. */
const carriesBones = (node: Object3D): boolean => isBone(node) || node.children.some(carriesBones)
const isUnmoved = ({ elements }: Matrix4): boolean =>
  elements.every((value, i) => Math.abs(value - UNMOVED.elements[i]) < SAME)

/** Has a topmost bone stand in the model's own space, and all below it in metres. What hangs on them keeps its size. */
function stand(top: Bone, space: Matrix4, unit: number): void {
  const stage = new Group()
  space.clone().invert().decompose(stage.position, stage.quaternion, stage.scale)
  top.parent!.add(stage.add(top))
  const { x, y, z } = top.position
  const visit = (node: Object3D) => {
    node.position.multiplyScalar(unit)
    if (carriesBones(node)) node.children.forEach(visit)
    else node.scale.multiplyScalar(unit)
  }
  visit(top)
  top.position.set(x, y, z).applyMatrix4(space)
  top.quaternion.premultiply(stage.quaternion.clone().invert())
}

/** Binds a skeleton's bones in the model's own space, and gives the way there; null where they are in it already. */
function rebind({ bones, boneInverses }: Skeleton, toModel: Matrix4): Matrix4 | null {
  const bound = toModel.clone().multiply(bones[0].matrixWorld).multiply(boneInverses[0])
  if (isUnmoved(bound)) return null
  const back = bound.clone().invert()
  for (const inverse of boneInverses) inverse.multiply(back)
  return bound
}
