import { SkinnedMesh, Vector3 } from 'three'
import type { MeshBVH } from 'three-mesh-bvh'
import { nameOf } from '../src/skeleton/frames'
import { weightOn } from '../src/skin/weight-on'
import type { Doing } from './doings'
import { openPerformer, type Performer } from './performer'
import { type Posed, posable, pose } from './posed'

/** How far her hair has sunk into her chest, metres beyond how it lay there while she stood. */
export interface Sunk {
  readonly depth: number
  /** Of that lock, in the model's space. */
  readonly at: readonly [number, number, number]
  readonly time: number
  /** Where she looks meanwhile, -1..1 to the viewer's right and up. */
  readonly gaze: Gaze
}

type Gaze = readonly [x: number, y: number]

declare global {
  interface Window {
    /** Loads her in swimwear; answers all that she can do. */
    openSalon(): Promise<Doing[]>
    /** Where her hair sinks in deepest at some seconds, as she looks each way. */
    watchHair(doing: Doing, times: readonly number[], gazes: readonly Gaze[]): Promise<Sunk>
  }
}

const BODY = 'Base_Body'
const HAIR = /hair/i
const TORSO = /^(c_)?(root|spine|pelvis)/i
/** Skin whose every corner hangs on her torso by so much. */
const WEIGHT = 0.6
/** Farther from her skin hair is neither on nor in her. Metres. */
const NEAR = 0.08
/** One vertex of so many is looked at: locks are far closer than that to each other. */
const EACH = 5
/** Her shoulders, metres over the floor. Above them is her neck, against which locks press those under them, unseen. */
const SHOULDERS = 1.38
/** Seconds until her head has turned. */
const TURNING = 1.5

let performer: Performer
const hair: Posed[] = []
let skin: Posed
/** How deep each vertex lay in her as she stood; metres, below 0 outside. */
let usual: Float32Array[] = []
const point = new Vector3()
const way = new Vector3()
const nearest = { point: new Vector3(), distance: 0, faceIndex: 0 }

window.openSalon = async () => {
  performer = await openPerformer('/model.gltf', 64, 64)
  performer.wear({ outfit: 'swimwear' })
  const doings = await performer.doings()
  await performer.begin(doings[0]!)
  performer.avatar.model!.traverseVisible((node) => {
    if (!(node instanceof SkinnedMesh)) return
    if (HAIR.test(nameOf(node))) hair.push(posable(node))
    if (nameOf(node) === BODY) skin = posable(node, isTorso(node))
  })
  pose([skin, ...hair], performer.avatar.model!)
  usual = hair.map(({ tree }) => depthsOf(tree))
  return doings
}

window.watchHair = async (doing, times, gazes) => {
  await performer.begin(doing)
  let deepest: Sunk = { depth: 0, at: [0, 0, 0], time: 0, gaze: [0, 0] }
  let passed = 0
  for (const time of times) {
    performer.pass(time - passed)
    passed = time
    for (const gaze of gazes) {
      if (gazes.length > 1) performer.pass(TURNING, { reduce: false, gaze: { x: gaze[0], y: gaze[1] } })
      pose([skin, ...hair], performer.avatar.model!)
      hair.forEach(({ tree }, k) => {
        const depths = depthsOf(tree)
        for (let i = 0; i < depths.length; i += EACH) {
          const depth = depths[i]! - Math.max(0, usual[k]![i]!)
          if (depth <= deepest.depth) continue
          point.fromBufferAttribute(tree.geometry.attributes.position!, i)
          deepest = { depth, at: [point.x, point.y, point.z], time, gaze }
        }
      })
    }
  }
  return deepest
}

function isTorso(body: SkinnedMesh): (vertex: number) => boolean {
  const weight = weightOn(body, (name) => TORSO.test(name))
  const { position } = body.geometry.attributes
  return (vertex) => weight(vertex) >= WEIGHT && position!.getY(vertex) < SHOULDERS
}

function depthsOf(tree: MeshBVH): Float32Array {
  const { position } = tree.geometry.attributes
  const depths = new Float32Array(position!.count).fill(-NEAR)
  for (let i = 0; i < depths.length; i += EACH) depths[i] = depthAt(point.fromBufferAttribute(position!, i))
  return depths
}

/** How deep a point lies in her torso. Beyond the edge of its skin, at her neck and limbs, nothing does. */
function depthAt(at: Vector3): number {
  const hit = skin.tree.closestPointToPoint(at, nearest, 0, NEAR)
  // The tree gives triangles from a little beyond the reach too.
  if (!hit || hit.distance < 1e-5 || hit.distance > NEAR) return -NEAR
  const along = way.subVectors(at, hit.point).dot(normalOf(hit.faceIndex)) / hit.distance
  return Math.abs(along) < 0.8 ? -NEAR : -Math.sign(along) * hit.distance
}

const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]

function normalOf(face: number): Vector3 {
  const { index, attributes } = skin.tree.geometry
  const corner = (to: Vector3, k: number) =>
    to.fromBufferAttribute(attributes.position!, index!.getX(3 * face + k))
  corner(a, 0)
  return corner(b, 1).sub(a).cross(corner(c, 2).sub(a)).normalize()
}
