import { type Object3D, type SkinnedMesh, Vector3 } from 'three'
import { forEachVertex, withoutShapes } from '../../renderer/rig/posed-vertices'
import { heaviestBone } from '../heaviest-bone'
import { makeUnit, worldPlace } from '../turns'
import type { HandJoint, HandModel } from './hand-anatomy'
import { fingertip } from './hand-points'

/** Fewer points than this say nothing of a bone's skin. */
const FEWEST = 12
/** The share of its points that a bone's skin encloses: single ones may stand out. */
const ENCLOSED = 0.9

/**
 * How far her skin lies from each bone of her hands as she stands now, in the model's metres: from a finger bone's own line, and
 * for the palm, which goes by the hand bone, from the plane of wrist and knuckles.
 */
export function handThickness(
  model: Object3D,
  meshes: readonly SkinnedMesh[],
  hands: readonly HandModel[],
): ReadonlyMap<Object3D, number> {
  model.updateWorldMatrix(true, true)
  const scale = new Vector3().setFromMatrixScale(model.matrixWorld).x
  const measures = new Map<Object3D, (point: Vector3) => number>()
  for (const hand of hands) {
    measures.set(hand.hand, fromPalm(hand))
    for (const joint of Object.values(hand.fingers).flat()) measures.set(joint.node, fromBone(joint))
  }
  const found = new Map<Object3D, number[]>()
  for (const mesh of meshes) {
    const { bones } = mesh.skeleton
    if (!bones.some((bone) => measures.has(bone))) continue
    const carrierOf = heaviestBone(mesh)
    const boneOf = (vertex: number) => bones[carrierOf(vertex)]
    const measure = (at: Vector3, vertex: number) => {
      const bone = boneOf(vertex)
      const distance = measures.get(bone)!(at)
      const known = found.get(bone)
      if (known) known.push(distance)
      else found.set(bone, [distance])
    }
    withoutShapes(mesh, () => forEachVertex(mesh, measure, (vertex) => measures.has(boneOf(vertex))))
  }
  const thick = [...found].filter(([, distances]) => distances.length >= FEWEST)
  return new Map(thick.map(([bone, distances]) => [bone, enclosing(distances) / scale]))
}

function enclosing(distances: number[]): number {
  return distances.sort((a, b) => a - b)[Math.floor(ENCLOSED * (distances.length - 1))]
}

function fromPalm({ hand, knuckles }: HandModel): (point: Vector3) => number {
  const wrist = worldPlace(hand, new Vector3())
  const [index, middle, pinky] = [knuckles.index, knuckles.middle, knuckles.pinky].map((knuckle) =>
    knuckle.clone().applyMatrix4(hand.matrixWorld),
  )
  const normal = makeUnit(index.sub(pinky).cross(middle.sub(wrist)))
  const off = wrist.dot(normal)
  return (point) => Math.abs(point.dot(normal) - off)
}

function fromBone(joint: HandJoint): (point: Vector3) => number {
  const start = worldPlace(joint.node, new Vector3())
  const along = fingertip(joint, new Vector3()).sub(start)
  const length = along.lengthSq()
  const at = new Vector3()
  return (point) => {
    const t = Math.min(1, Math.max(0, at.subVectors(point, start).dot(along) / length))
    return at.addScaledVector(along, -t).length()
  }
}
