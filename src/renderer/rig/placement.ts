import {
  type Bone,
  Box3,
  type BufferGeometry,
  type Mesh,
  type Object3D,
  Quaternion,
  SkinnedMesh,
  Vector3,
} from 'three'
import { nameOf } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import { measured } from '../kept-measures'
import { forEachVisibleMesh } from '../view/framing'
import { herRotation } from './facing'
import { forEachVertex } from './posed-vertices'

/** Shares of her height. */
const HEAD_RADIUS = 0.075
/** Shares of the head's radius: the head bone's origin sits at the base of the skull. */
const HEAD = Object.freeze({ aboveBone: 0.9, belowTop: 1.1, eyesAboveFace: 0.25 })

/** A figure at least this many times as high as wide is a person, whose head follows her height. */
const UPRIGHT = 1.6

const UP = Object.freeze(new Vector3(0, 1, 0))

const point = new Vector3()

/** Stands her on the floor, centred, and measures her height and her head. */
export function normalise(avatar: Avatar3D): void {
  const { root } = avatar
  root.updateMatrixWorld(true)
  const box = measuredBox(avatar.model!, 'bounds', () => modelBounds(avatar))
  if (box.isEmpty()) return
  const centre = box.getCenter(new Vector3())
  const shift = new Vector3(-centre.x, -box.min.y, -centre.z)
  root.position.add(shift)
  root.updateMatrixWorld(true)
  avatar.bounds = box.translate(shift)
  placeHead(avatar, box.getSize(new Vector3()))
}

function placeHead(avatar: Avatar3D, size: Vector3): void {
  const { head } = avatar.bones
  if (head && size.y < UPRIGHT * size.x) {
    const box = measuredBox(avatar.model!, 'head', () => headBox(avatar.model!, head))
    if (!box.isEmpty()) {
      const { x, y } = box.getSize(point)
      avatar.headRadius = Math.max(x, y) / 2
      avatar.headCenter = box.getCenter(new Vector3())
      return
    }
  }
  avatar.headRadius = HEAD_RADIUS * Math.max(1e-4, size.y)
  avatar.headCenter = head
    ? head.getWorldPosition(new Vector3()).addScaledVector(UP, HEAD.aboveBone * avatar.headRadius)
    : new Vector3(0, avatar.bounds.max.y - HEAD.belowTop * avatar.headRadius, 0)
}

/** A box that takes a look at every vertex. */
const measuredBox = (model: Object3D, name: string, measure: () => Box3): Box3 =>
  new Box3().setFromArray(
    measured(model, name, () => {
      const { min, max } = measure()
      return min.x <= max.x ? [...min.toArray(), ...max.toArray()] : []
    }),
  )

/** The box of what moves with the head bone itself: no ears, which have bones of their own. */
function headBox(model: Object3D, head: Object3D): Box3 {
  const box = new Box3()
  forEachVisibleMesh(model, (mesh) => {
    if (!(mesh instanceof SkinnedMesh)) return
    const bone = mesh.skeleton.bones.indexOf(head as Bone)
    const { skinIndex, skinWeight } = mesh.geometry.attributes
    if (bone < 0 || !skinIndex || !skinWeight) return
    forEachVertex(mesh, (at, index) => {
      if (weightOf(bone, index, skinIndex, skinWeight) >= 0.5) box.expandByPoint(at)
    })
  })
  return box
}

type Attribute = BufferGeometry['attributes'][string]

function weightOf(bone: number, vertex: number, indices: Attribute, weights: Attribute): number {
  let sum = 0
  for (let slot = 0; slot < 4; slot++) {
    if (indices.getComponent(vertex, slot) === bone) sum += weights.getComponent(vertex, slot)
  }
  return sum
}

/** The exact box of her vertices as posed. With a library only of what shows: hidden outfits don't count. */
export function modelBounds(avatar: Avatar3D): Box3 {
  const box = new Box3()
  const add = (mesh: Mesh): void => forEachVertex(mesh, (at) => box.expandByPoint(at))
  if (avatar.options) forEachVisibleMesh(avatar.model!, add)
  else avatar.model!.traverse((node) => 'isMesh' in node && add(node as Mesh))
  return box
}

/** Keeps where her head, her face and her front are, in the stance she now stands in. */
export function rememberRest(avatar: Avatar3D): void {
  const { bones, headCenter, headRadius } = avatar
  avatar.restBounds = avatar.bounds.clone()
  avatar.restHeadCenter = headCenter?.clone() ?? null
  const eyes = [bones.eye.l, bones.eye.r].filter((eye) => eye !== null)
  avatar.restFaceCenter = eyes.length
    ? middleOf(eyes).addScaledVector(UP, -HEAD.eyesAboveFace * headRadius)
    : (avatar.restHeadCenter?.clone() ?? null)
}

function middleOf(nodes: readonly Object3D[]): Vector3 {
  const sum = new Vector3()
  for (const node of nodes) sum.add(node.getWorldPosition(point))
  return sum.divideScalar(nodes.length)
}

/** Keeps the head's middle and her front in the spaces of the bones that carry them. */
export function rememberFront(avatar: Avatar3D): void {
  const { bones, headCenter, eyeForward, eyelids } = avatar
  const front = new Vector3(0, 0, 1).applyQuaternion(herRotation(avatar, new Quaternion()))
  const inSpaceOf = (bone: Object3D): Vector3 =>
    front.clone().applyQuaternion(bone.getWorldQuaternion(new Quaternion()).invert())
  if (bones.head) {
    avatar.headForward = inSpaceOf(bones.head)
    if (headCenter) avatar.headReferencePoint = bones.head.worldToLocal(headCenter.clone())
  }
  for (const eye of [bones.eye.l, bones.eye.r]) {
    if (!eye) continue
    eyeForward.set(eye, inSpaceOf(eye))
    const lids = eye.parent?.children.find((node) => nameOf(node) === nameOf(eye).replace('eye', 'eyelid'))
    if (lids && lids !== eye) eyelids.set(eye, lids)
  }
}
