import type { Bone, Object3D } from 'three'

/**
 * Hides the bones that nothing hangs from which is drawn or gives light. They are two thirds of her nodes, and each
 * pass of each frame looked through all of them. Gives whether there is any such thing from this node down.
 */
export function hideBareBones(node: Object3D): boolean {
  const isSeen = 'material' in node || 'isLight' in node || node.children.map(hideBareBones).includes(true)
  if ((node as Bone).isBone) node.visible &&= isSeen
  return isSeen
}
