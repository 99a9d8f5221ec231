import type { Object3D, SkinnedMesh } from 'three'
import { Matrix4, type Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { BoneRest, eachRestVertex } from '../../renderer/rig/rest-vertices'
import type { BoneRecord } from '../../skeleton/frames'
import { materialsOf } from '../../skin/materials-of'
import { type BodyPoints, fitCapsules, hipsEnd, percentile } from './fit-capsules'
import { type BodyJoint, PoseBody } from './pose-body'
import { type SeatPoint, seatPoints } from './seat-points'
import { skinAtSpots } from './skin-at-spots'

/** What is on her but not of her volume, by any word in the names of a mesh and its materials. */
const NOT_BODY = /hair|lash|brow|eye|teeth|tongue|tear|cornea|iris|pupil|nail/i
const HAIR = /hair/i

/** The most vertices that are looked at. */
const BUDGET = 160_000

/** Fewer points than this on head or feet say nothing of her height. */
const FEWEST_ENDS = 30

/** Outliers beyond these parts of the points don't make her taller. */
const SOLE = 0.005
const CROWN = 0.995

/** What her hips carry less of is thigh or waist. */
const HIPS_LEAST = 0.3
/** What they carry more of, below them, hangs. */
const HANGS = 0.9

/** So long a frame may have to wait for it (ms): of a phone's frame little more is left over. */
const PIECE = 3

/**
 * The body of the character on screen, measured on what she wears now. It doesn't depend on the pose she
 * is in. Where her meshes tell nothing it has a person's usual proportions; a rig without a whole body
 * gives one that isn't `supported`.
 */
export function bodyOf(avatar: Avatar3D): PoseBody {
  const work = measuring(avatar)
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
  }
}

/** The same in pieces, between which the page draws her. */
export async function bodyInPieces(avatar: Avatar3D): Promise<PoseBody> {
  const work = measuring(avatar)
  let since = performance.now()
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
    if (performance.now() - since < PIECE) continue
    await new Promise((go) => setTimeout(go))
    since = performance.now()
  }
}

function* measuring(avatar: Avatar3D): Generator<void, PoseBody> {
  const joints = jointsOf(avatar)
  const plain = new PoseBody(joints)
  if (!plain.supported) return plain
  try {
    return (yield* measured(avatar, plain)) ?? plain
  } catch {
    console.warn('pose: the body could not be measured; using proportions')
    return plain
  }
}

/** Her bones as a body reads them, in the order of the options library's list. */
export function jointsOf({ model, options }: Avatar3D): BodyJoint[] {
  if (!model || !options) return []
  model.updateWorldMatrix(true, true)
  const toModel = new Matrix4().copy(model.matrixWorld).invert()
  const places = new Map<Object3D | null, number>(options.bones.map(({ node }, i) => [node, i]))
  return options.bones.map(({ node, name, rest }) => {
    const parent = places.get(node.parent) ?? -1
    const joint = { name, parent, rest: rest.m.clone() }
    if (parent >= 0 || !node.parent) return joint
    return { ...joint, base: toModel.clone().multiply(node.parent.matrixWorld) }
  })
}

function* measured(avatar: Avatar3D, plain: PoseBody): Generator<void, PoseBody | null> {
  const { model } = avatar
  const worn = bodyMeshes(model!)
  const layers = yield* samplePoints(avatar, plain, worn)
  const points = together(layers)
  const feet = [...(points.get('foot.l') ?? []), ...(points.get('foot.r') ?? [])]
  const head = points.get('head') ?? []
  if (Math.min(feet.length, head.length) < FEWEST_ENDS) return null
  const { U, byName, joints } = plain
  const heights = (of: readonly Vector3[]) => of.map((point) => point.dot(U))
  const neck = byName.get('head')!.pivot
  const headTop = neck.clone().addScaledVector(U, percentile(heights(head), CROWN) - neck.dot(U))
  const body = new PoseBody(joints, { floor: percentile(heights(feet), SOLE), headTop })
  body.capsules = yield* fitCapsules(body, points)
  body.seat = yield* seatPoints(body, yield* aboutHips(avatar, body, worn))
  const hair = yield* samplePoints(avatar, plain, hairMeshes(model!))
  body.skin = yield* skinAtSpots(body, layers, hair)
  return body
}

/** Points at rest, by the segment that carries them, of each of her meshes. */
function* samplePoints(
  { model, options }: Avatar3D,
  body: PoseBody,
  meshes: readonly SkinnedMesh[],
): Generator<void, BodyPoints[]> {
  const vertices = meshes.reduce((sum, mesh) => sum + mesh.geometry.getAttribute('position').count, 0)
  const stride = Math.max(1, Math.ceil(vertices / BUDGET))
  const rest = new BoneRest(model!, options!.bones)
  const segmentOf = segmentFinder(body, options!.bones)
  const layers: BodyPoints[] = []
  for (const mesh of meshes) {
    const points = new Map<string, Vector3[]>()
    layers.push(points)
    const segments = mesh.skeleton.bones.map(segmentOf)
    const { skinIndex, skinWeight } = mesh.geometry.attributes
    yield* eachRestVertex(mesh, rest, stride, (at, i) => {
      let heaviest = 0
      for (let slot = 1; slot < 4; slot++)
        if (skinWeight.getComponent(i, slot) > skinWeight.getComponent(i, heaviest)) heaviest = slot
      const segment = segments[skinIndex.getComponent(i, heaviest)]
      if (segment)
        points
          .set(segment, points.get(segment) ?? [])
          .get(segment)!
          .push(at.clone())
    })
  }
  return layers
}

/**
 * What her hips and her thighs carry between them, without clothes that hang from her hips or end there, as a shirt does:
 * those lie flat under her. By its hem she hovered 2 cm over the floor.
 */
function* aboutHips(
  { model, options }: Avatar3D,
  body: PoseBody,
  meshes: readonly SkinnedMesh[],
): Generator<void, SeatPoint[]> {
  const rest = new BoneRest(model!, options!.bones)
  const segmentOf = segmentFinder(body, options!.bones)
  const lowest = hipsEnd(body)
  const chest = body.byName.get(body.spineNames.at(-1)!)!.pivot.dot(body.U)
  const points: SeatPoint[] = []
  for (const mesh of meshes) {
    const segments = mesh.skeleton.bones.map(segmentOf)
    const { skinIndex, skinWeight } = mesh.geometry.attributes
    const share = (i: number, name: string) => {
      let sum = 0
      for (let slot = 0; slot < 4; slot++)
        if (segments[skinIndex.getComponent(i, slot)] === name) sum += skinWeight.getComponent(i, slot)
      return sum
    }
    const own: SeatPoint[] = []
    let hangs = false
    let isTop = false
    let reachesDown = false
    yield* eachRestVertex(mesh, rest, 1, (at, i) => {
      const ofHips = share(i, 'pelvis')
      const height = at.dot(body.U)
      isTop ||= height > chest
      if (height < lowest) {
        reachesDown = true
        hangs ||= ofHips > HANGS
      } else if (ofHips >= HIPS_LEAST)
        own.push({ at: at.clone(), thighs: { l: share(i, 'thigh.l'), r: share(i, 'thigh.r') } })
    })
    if (!hangs && (reachesDown || !isTop)) points.push(...own)
  }
  return points
}

function together(layers: readonly BodyPoints[]): BodyPoints {
  const segments = new Set(layers.flatMap((points) => [...points.keys()]))
  return new Map([...segments].map((name) => [name, layers.flatMap((points) => points.get(name) ?? [])]))
}

/** The visible meshes that are of her volume. */
export const bodyMeshes = (model: Object3D): SkinnedMesh[] =>
  skinnedMeshes(model, (names) => !NOT_BODY.test(names))

const hairMeshes = (model: Object3D): SkinnedMesh[] => skinnedMeshes(model, (names) => HAIR.test(names))

/** @param counts Is told the names of a mesh and its materials. */
function skinnedMeshes(model: Object3D, counts: (names: string) => boolean): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = []
  model.traverseVisible((node) => {
    if (!isSkinned(node) || node.userData.poseSupport) return
    const names = [node.name, ...materialsOf(node).map(({ name }) => name)].join(' ')
    const { position, skinIndex, skinWeight } = node.geometry.attributes
    if (position && skinIndex && skinWeight && counts(names)) meshes.push(node)
  })
  return meshes
}

const isSkinned = (node: Object3D): node is SkinnedMesh =>
  (node as Partial<SkinnedMesh>).isSkinnedMesh === true

/** Fingers count with the hand and the face with the head; cloth that hangs from no part of her with nothing. */
function segmentFinder(body: PoseBody, bones: readonly BoneRecord[]): (bone: Object3D) => string | null {
  const places = new Map<Object3D, number>(bones.map(({ node }, i) => [node, i]))
  return (bone) => {
    for (let node: Object3D | null = bone; node; node = node.parent) {
      const place = places.get(node)
      if (place === undefined) continue
      const member = body.memberOf.get(place)
      if (member) return member.segment.name
      if (body.follow.has(place)) return null
    }
    return null
  }
}
