import { MathUtils, type Object3D, Quaternion, Vector3 } from 'three'
import type { BoundSkin } from './bound-skin'

/** How high an arm can be raised before the clothes over its shoulder stretch visibly more than the skin. */
export interface ShoulderSkinRange {
  /** Degrees from hanging straight down; 180 when nothing stretches too far. */
  readonly elevation: number
}

const LIMITS = Object.freeze({
  /** How much longer a garment's edges may get, and how much more than the skin's. */
  stretch: 1.25,
  over: 0.1,
  /** The shoulder's region: this much of the upper arm around the joint. */
  reach: 0.6,
  /** A mesh with fewer edges there says nothing. */
  edges: 20,
  /** Nearly all edges must bear it; the few worst are a matter of the mesh. */
  worst: 0.99,
  step: 5,
})
/** Meshes that are her own skin; every other one is worn over it. */
const SKIN = /(^|_)body$|whl|eponine|skin/i
const UP = new Vector3(0, 1, 0)

/** The edges of one mesh about a shoulder, as they were bound. */
interface Patch {
  readonly skin: boolean
  readonly places: readonly Vector3[]
  /** How much of each place the arm carries. */
  readonly shares: readonly number[]
  /** Pairs of places, and how far they are apart (metres). */
  readonly edges: readonly (readonly [a: number, b: number, length: number])[]
}

/** Raises an arm on paper until something tears. `moving` are all bones that go with it. */
export function shoulderRange(
  skins: readonly BoundSkin[],
  { shoulder, elbow, moving }: { shoulder: Object3D; elbow: Object3D; moving: readonly Object3D[] },
): ShoulderSkinRange {
  const free = { elevation: 180 }
  const own = skins.filter((skin) => skin.triangles && skin.boneAt(shoulder) && skin.boneAt(elbow))
  if (!own.length) return free
  const placeOf = (bone: Object3D) => new Vector3().setFromMatrixPosition(own[0].boneAt(bone)!)
  const joint = placeOf(shoulder)
  const arm = placeOf(elbow).sub(joint)
  const radius = arm.length() * LIMITS.reach
  const patches = own.flatMap((skin) => patchOf(skin, joint, radius, moving) ?? [])
  const axis = arm.normalize().clone().cross(UP)
  if (!patches.length || axis.lengthSq() < 1e-8) return free
  axis.normalize()

  const hanging = 180 - arm.angleTo(UP) * MathUtils.RAD2DEG
  const turn = new Quaternion()
  const first = Math.ceil(hanging / LIMITS.step) * LIMITS.step
  for (let elevation = first; elevation < 180; elevation += LIMITS.step) {
    turn.setFromAxisAngle(axis, (elevation - hanging) * MathUtils.DEG2RAD)
    let [skin, garment] = [1, 1]
    for (const patch of patches) {
      const most = stretchOf(patch, joint, turn)
      if (patch.skin) skin = Math.max(skin, most)
      else garment = Math.max(garment, most)
    }
    if (garment > Math.max(LIMITS.stretch, skin + LIMITS.over)) return { elevation: elevation - LIMITS.step }
  }
  return free
}

/** The part of a mesh that lies over the shoulder, or null when the arm doesn't pull at it. */
function patchOf(skin: BoundSkin, joint: Vector3, radius: number, moving: readonly Object3D[]): Patch | null {
  const onArm = skin.weightOn(moving)
  /** Each vertex's number in the patch; 0 outside, so they count from 1. */
  const numbers = new Uint32Array(skin.vertices)
  const places: Vector3[] = []
  const shares: number[] = []
  for (let vertex = 0; vertex < skin.vertices; vertex++) {
    const place = skin.placeOf(vertex, at)
    if (place.distanceToSquared(joint) > radius * radius) continue
    places.push(place.clone())
    numbers[vertex] = places.length
    shares.push(onArm(vertex))
  }
  const edges = edgesOf(skin.triangles!, numbers, places)
  const pulled = shares.some((share) => share > 0.05) && shares.some((share) => share < 0.95)
  if (edges.length < LIMITS.edges || !pulled) return null
  return { skin: SKIN.test(skin.name), places, shares, edges }
}

const at = new Vector3()

function edgesOf(
  triangles: ArrayLike<number>,
  numbers: Uint32Array,
  places: readonly Vector3[],
): Patch['edges'] {
  const seen = new Set<number>()
  const edges: [number, number, number][] = []
  for (let i = 0; i < triangles.length; i += 3) {
    const corners = [numbers[triangles[i]], numbers[triangles[i + 1]], numbers[triangles[i + 2]]]
    if (!corners[0] || !corners[1] || !corners[2]) continue
    corners.forEach((corner, k) => {
      const [a, b] = [corner - 1, corners[(k + 1) % 3] - 1]
      const key = Math.min(a, b) * places.length + Math.max(a, b)
      const length = places[a].distanceTo(places[b])
      if (seen.has(key) || length <= 1e-5) return
      seen.add(key)
      edges.push([a, b, length])
    })
  }
  return edges
}

/** How much longer a patch's edges get, all but the few worst of them. */
function stretchOf({ places, shares, edges }: Patch, joint: Vector3, turn: Quaternion): number {
  const moved = places.map((place, i) => {
    const turned = place.clone().sub(joint).applyQuaternion(turn).add(joint)
    return turned.lerpVectors(place, turned, shares[i])
  })
  const ratios = Float64Array.from(edges, ([a, b, length]) => moved[a].distanceTo(moved[b]) / length).sort()
  return ratios[Math.floor(LIMITS.worst * ratios.length)]
}
