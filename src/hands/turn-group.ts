import { Matrix4, type Object3D, type Quaternion, type Vector3 } from 'three'

/** The bones of these lists that hang from no other of them: those that a turn of them all has to write. */
export function rootsOf(...lists: readonly (readonly Object3D[])[]): Object3D[] {
  const all = new Set(lists.flat())
  return [...all].filter((bone) => {
    let root = true
    bone.traverseAncestors((above) => {
      if (all.has(above)) root = false
    })
    return root
  })
}

const about = new Matrix4()
const back = new Matrix4()
const local = new Matrix4()

/**
 * Turns bones as one rigid piece about a point of the world, with all that hangs from them. None of them may
 * hang from another one: see `rootsOf`. World matrices must be up to date, and are afterwards.
 */
export function turnGroup(roots: readonly Object3D[], pivot: Vector3, turn: Quaternion): void {
  about.makeRotationFromQuaternion(turn)
  about.setPosition(pivot)
  about.multiply(back.makeTranslation(-pivot.x, -pivot.y, -pivot.z))
  for (const node of roots) {
    local.copy(node.parent!.matrixWorld).invert().multiply(about).multiply(node.matrixWorld)
    node.matrix.copy(local)
    local.decompose(node.position, node.quaternion, node.scale)
    node.matrixAutoUpdate = false
    node.updateMatrixWorld(true)
  }
}
