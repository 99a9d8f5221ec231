/*
 * Turns her skin as drawn into one profile for each body segment that has enough points. The
 * current pose is read back and solved first. Each sampled vertex then goes from its mesh into the
 * skeleton's space and on into the frame of the segment whose bone pulls it most, with that
 * segment's turn undone. Points taken in a bent pose thus line up as if the segment had never
 * turned.
 */
import { Matrix4, type Object3D, type SkinnedMesh, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { PoseSkeleton, Segment } from '../../skeleton/pose-skeleton'
import { BodySurface, SOLID } from './body-surface'
import { bodyMeshes } from './measured-body'
import { SkinProfile } from './skin-profile'
import { squarePart } from './turned-pose'

/** The most vertices that are looked at. */
const BUDGET = 90_000
/** A segment with fewer points than this is not measured. */
const FEWEST = 40

/** Measures her skin and clothes as they are drawn now, whatever pose she is in. */
export function measureSurface({ model, options }: Avatar3D, skeleton: PoseSkeleton): BodySurface {
  const { bones, current } = options!
  // Both the inverse below and the skinning of vertices read world matrices, so these must be
  // fresh first, parents included.
  model!.updateWorldMatrix(true, true)
  const space = skeleton.nestedBody ? model! : bones[skeleton.segments[0].primary].node.parent!
  const toSkeleton = new Matrix4().copy(space.matrixWorld).invert()
  const solved = skeleton.solve(skeleton.read(current))
  const segmentOf = segmentFinder(skeleton)
  const points = new Map<Segment, Vector3[]>()
  const meshes = bodyMeshes(model!)
  const vertices = meshes.reduce((sum, mesh) => sum + mesh.geometry.getAttribute('position').count, 0)
  // With 200,000 vertices the stride is 3, so about 66,700 are looked at; up to the budget it
  // stays 1.
  const stride = Math.max(1, Math.ceil(vertices / BUDGET))
  for (const mesh of meshes) {
    const segments = mesh.skeleton.bones.map(segmentOf)
    const toSpace = toSkeleton.clone().multiply(mesh.matrixWorld)
    for (let i = 0; i < mesh.geometry.getAttribute('position').count; i += stride) {
      const segment = segments[heaviest(mesh, i)]
      if (!segment || !SOLID.has(segment.name)) continue
      const { q, pivot } = solved.get(segment.name)!
      const at = mesh.getVertexPosition(i, new Vector3()).applyMatrix4(toSpace).sub(pivot)
      const own = points.get(segment)
      // The clone is needed because invert works in place, and the same q serves the segment's
      // other vertices.
      if (own) own.push(at.applyQuaternion(q.clone().invert()))
      else points.set(segment, [at.applyQuaternion(q.clone().invert())])
    }
  }
  const profiles = [...points]
    .filter(([, own]) => own.length >= FEWEST)
    .map(([segment, own]) => [segment.name, profileOf(skeleton, segment, own)] as const)
  return new BodySurface(skeleton, new Map(profiles))
}

function profileOf({ up, forward, left }: PoseSkeleton, { axis, toes }: Segment, points: readonly Vector3[]) {
  const along = (axis ?? (toes && toes.length() > 1e-3 ? toes : up)).clone().normalize()
  // Within about 26° of forward (cosine over 0.9) too little of forward would be left once squared
  // to the axis, so left takes its place.
  const side = squarePart(Math.abs(along.dot(forward)) > 0.9 ? left : forward, along).normalize()
  return new SkinProfile(along, side, points)
}

function heaviest({ geometry: { attributes } }: SkinnedMesh, vertex: number): number {
  const { skinIndex, skinWeight } = attributes
  let slot = 0
  // On equal weights the earlier slot stays: 0.4, 0.4, 0.2, 0 gives slot 0.
  for (let i = 1; i < 4; i++)
    if (skinWeight.getComponent(vertex, i) > skinWeight.getComponent(vertex, slot)) slot = i
  return skinIndex.getComponent(vertex, slot)
}

/** A bone that is no member of a segment, such as a toe or a skirt's, counts with the one it hangs from. */
function segmentFinder({ bones, segments }: PoseSkeleton): (bone: Object3D) => Segment | null {
  const members = new Map<Object3D, Segment>(
    segments.flatMap((segment) => segment.members.map(({ i }) => [bones[i].node, segment] as const)),
  )
  return (bone) => {
    for (let node: Object3D | null = bone; node; node = node.parent) {
      const segment = members.get(node)
      if (segment) return segment
    }
    return null
  }
}
