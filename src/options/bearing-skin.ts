import { type Object3D, SkinnedMesh, Vector3 } from 'three'
import { heaviestBone } from '../hands/heaviest-bone'
import { skinNumbers } from '../renderer/rig/posed-vertices'
import { type BoneRecord, nameOf } from '../skeleton/frames'
import { WAYS_OUT } from './bone-boxes'

/** A skinned point is moved by no more bones than this. */
export const SHARES = 4

/** What a body touches the floor with: the outermost points of what each bone moves, of which one is the lowest in any pose. */
export interface BearingSkin {
  /** The bones that move each point, by their places: `SHARES` a point. */
  readonly bones: Uint16Array
  /** For each of those, where the point is in its space, times its weight, and the weight: x, y, z, weight (metres). */
  readonly offsets: Float32Array
  /** By point: 1 in the body's fore part, -1 in its hind part, 0 in neither. */
  readonly ends: Int8Array
  /** From its hind paws to its forepaws at rest, metres; 0 for a body that stands on one point. */
  readonly length: number
}

/** What lies on the floor without bearing a body; and props, which hide inside it until it brings them out. */
const BEARS_NOTHING = /(^|[^a-z])(ear|tail|prop)/

/** Of so many vertices one is looked at: they lie millimetres apart, and the first move waits for this. */
const EVERY = 3

/** What is at rest no higher than this above its lowest point stands on the floor, metres. */
const STANDS = 0.02

/** Without skin, a body bears on its joints. */
export function bearingSkin(bones: readonly BoneRecord[]): BearingSkin {
  const skin = outermost(bones)
  const points = skin.length > 0 ? skin : bones.map(jointOf)
  const floor = Math.min(...points.map(({ rest }) => rest.y))
  const paws = points.flatMap(({ rest }) => (rest.y < floor + STANDS ? rest.z : []))
  const [back, front] = [Math.min(...paws), Math.max(...paws)]
  const length = front - back
  const moved = new Uint16Array(SHARES * points.length)
  const offsets = new Float32Array(4 * moved.length)
  for (const [i, { shares }] of points.entries()) {
    for (const [k, { bone, weight, at }] of shares.entries()) {
      moved[SHARES * i + k] = bone
      offsets.set([...at.toArray().map((v) => v * weight), weight], 4 * (SHARES * i + k))
    }
  }
  const ends = points.map(({ rest: { z } }) => Number(z > front - length / 3) - Number(z < back + length / 3))
  return { bones: moved, offsets, ends: Int8Array.from(ends), length }
}

interface RestingPoint {
  /** In the model's space, metres. */
  readonly rest: Vector3
  /** Where it is in the space of each bone that moves it. */
  readonly shares: readonly { readonly bone: number; readonly weight: number; readonly at: Vector3 }[]
}

const jointOf = ({ world }: BoneRecord, bone: number): RestingPoint => ({
  rest: new Vector3().setFromMatrixPosition(world),
  shares: [{ bone, weight: 1, at: new Vector3() }],
})

function outermost(bones: readonly BoneRecord[]): RestingPoint[] {
  const places = new Map<Object3D, number>(bones.map(({ node }, i) => [node, i]))
  const ways = WAYS_OUT.length
  /** By bone and way out: how far its outermost vertex lies, and which one that is. */
  const reaches = new Float32Array(bones.length * ways).fill(Number.NEGATIVE_INFINITY)
  const found: (() => RestingPoint)[] = []
  const rest = new Vector3()
  let top: Object3D = bones[0].node
  while (top.parent) top = top.parent
  top.traverse((mesh) => {
    if (!(mesh instanceof SkinnedMesh) || BEARS_NOTHING.test(nameOf(mesh))) return
    const { position } = mesh.geometry.attributes
    const carriers = mesh.skeleton.bones.map((node) => places.get(node) ?? -1)
    const bears = carriers.map((bone) => bone >= 0 && !BEARS_NOTHING.test(bones[bone].name))
    const carrierOf = heaviestBone(mesh)
    for (let i = 0; i < position.count; i += EVERY) {
      const joint = carrierOf(i)
      if (!bears[joint]) continue
      rest.fromBufferAttribute(position, i).applyMatrix4(mesh.bindMatrix)
      let point: (() => RestingPoint) | undefined
      for (let k = 0, at = carriers[joint] * ways; k < ways; k++, at++) {
        const reach = rest.dot(WAYS_OUT[k])
        if (reach <= reaches[at]) continue
        reaches[at] = reach
        point ??= () => pointOf(mesh, i, carriers)
        found[at] = point
      }
    }
  })
  return [...new Set(Object.values(found))].map((point) => point())
}

function pointOf(mesh: SkinnedMesh, vertex: number, carriers: readonly number[]): RestingPoint {
  const { indices, weights } = skinNumbers(mesh.geometry)
  const rest = new Vector3().fromBufferAttribute(mesh.geometry.attributes.position, vertex)
  rest.applyMatrix4(mesh.bindMatrix)
  const shares = [0, 1, 2, 3].flatMap((slot) => {
    const [joint, weight] = [indices[4 * vertex + slot], weights[4 * vertex + slot]]
    const bone = carriers[joint]
    if (!(weight > 0) || bone < 0) return []
    return { bone, weight, at: rest.clone().applyMatrix4(mesh.skeleton.boneInverses[joint]) }
  })
  return { rest, shares }
}
