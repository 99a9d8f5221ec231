import { type Object3D, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'
import { fullLens, type ImagePoint } from '../view/camera'

/** How far her arms can come on the picture, whatever they do. Logical pixels. */
export interface ArmReach {
  readonly shoulders: readonly ImagePoint[]
  readonly radius: number
}

/** Shares: flesh past the last joint, and a hand that comes towards the camera and looks larger. */
const FLESH = 1.2
const NEARER = 1.3

/** The rectangle of her posed joints and the top of her head. */
export function jointBounds(
  avatar: Avatar3D,
): { x: number; y: number; width: number; height: number } | null {
  const bones = avatar.options?.bones
  if (!bones?.length) return null
  const points = bones.map(({ node }) => avatar.project(node.getWorldPosition(new Vector3())))
  const crown = avatar.crownProjection()
  if (crown) points.push(crown)
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  if (![...xs, ...ys].every(Number.isFinite)) return null
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

export function armReach(avatar: Avatar3D): ArmReach | null {
  const { upperArm, lowerArm, hand } = avatar.bones
  const shoulders: Vector3[] = []
  let length = 0
  for (const side of ['l', 'r'] as const) {
    const joints = [upperArm[side], lowerArm[side], hand[side]].filter((joint) => joint !== null)
    if (joints.length < 3) continue
    const [shoulder, elbow, wrist] = joints.map((joint) => joint.getWorldPosition(new Vector3()))
    shoulders.push(shoulder)
    const arm = shoulder.distanceTo(elbow) + elbow.distanceTo(wrist)
    length = Math.max(length, arm + handReach(avatar, joints[2]))
  }
  const [origin] = shoulders
  if (!origin || !(length > 0)) return null
  const sideways = new Vector3().setFromMatrixColumn(fullLens(avatar).matrixWorld, 0)
  const from = avatar.project(origin)
  const to = avatar.project(origin.clone().addScaledVector(sideways, length))
  const reach = {
    shoulders: shoulders.map((at) => avatar.project(at)),
    radius: NEARER * Math.hypot(to.x - from.x, to.y - from.y),
  }
  const finite = reach.shoulders.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))
  return finite && Number.isFinite(reach.radius) ? reach : null
}

/** In metres with all fingers straight, however curled they are now. */
function handReach({ handReach: known }: Avatar3D, hand: Object3D): number {
  let reach = known.get(hand)
  if (reach === undefined) {
    reach = longestChain(hand) * hand.getWorldScale(new Vector3()).x * FLESH
    known.set(hand, reach)
  }
  return reach
}

const longestChain = (bone: Object3D): number =>
  Math.max(0, ...bone.children.map((child) => child.position.length() + longestChain(child)))
