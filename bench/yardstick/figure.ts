import {
  AnimationClip,
  Bone,
  BufferAttribute,
  CylinderGeometry,
  Float32BufferAttribute,
  Group,
  MeshStandardMaterial,
  NumberKeyframeTrack,
  Quaternion,
  QuaternionKeyframeTrack,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Deed } from './deeds'

const BONES = 76
const GARMENTS = 9
/** Vertices round a tube and along it: ten of them make a person in one outfit. */
const ROUND = 48
const ALONG = 90
const FACE_SHAPES = 50
const HEIGHT = 1.7 // metres

/**
 * A figure with as many bones, vertices, garments and face shapes as a person has, made the way
 * the rendering library likes it best. It stays as it is while her model changes.
 */
export function makeFigure(): { figure: Group; clips: Record<Deed, AnimationClip> } {
  const bones = Array.from({ length: BONES }, (_, i) => Object.assign(new Bone(), { name: `bone${i}` }))
  bones.slice(1).forEach((bone, i) => {
    bone.position.y = HEIGHT / BONES
    bones[i].add(bone)
  })
  bones[0].updateMatrixWorld(true)
  const skeleton = new Skeleton(bones)
  const figure = new Group().add(bones[0])
  for (let garment = 0; garment <= GARMENTS; garment++) {
    const mesh = new SkinnedMesh(tube(0.1 + 0.01 * garment), new MeshStandardMaterial())
    mesh.frustumCulled = false
    if (garment === 0) addFace(mesh)
    mesh.bind(skeleton)
    figure.add(mesh)
  }
  return { figure, clips: clipsOf(bones) }
}

function tube(radius: number): CylinderGeometry {
  const tube = new CylinderGeometry(radius, radius, HEIGHT, ROUND, ALONG, true).translate(0, HEIGHT / 2, 0)
  const { position } = tube.attributes
  const indices = new Uint16Array(4 * position.count)
  const weights = new Float32Array(4 * position.count)
  for (let i = 0; i < position.count; i++) {
    const at = Math.min((position.getY(i) / HEIGHT) * BONES, BONES - 1.001)
    indices.set([at, at + 1], 4 * i)
    weights.set([1 - (at % 1), at % 1], 4 * i)
  }
  tube.setAttribute('skinIndex', new BufferAttribute(indices, 4))
  tube.setAttribute('skinWeight', new BufferAttribute(weights, 4))
  return tube
}

function addFace(mesh: SkinnedMesh): void {
  const { position } = mesh.geometry.attributes
  mesh.geometry.morphTargetsRelative = true
  mesh.geometry.morphAttributes.position = Array.from(
    { length: FACE_SHAPES },
    () => new Float32BufferAttribute(new Float32Array(3 * position.count), 3),
  )
  mesh.updateMorphTargets()
  mesh.name = 'face'
}

/** Four seconds each: a breath, the breath with a moving mouth, and every bone in motion. */
function clipsOf(bones: readonly Bone[]): Record<Deed, AnimationClip> {
  const times = Array.from({ length: 121 }, (_, i) => i / 30)
  const sway = ({ name }: Bone, angle: number) => {
    const turns = times.flatMap((time) =>
      new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), angle * Math.sin(Math.PI * time)).toArray(),
    )
    return new QuaternionKeyframeTrack(`${name}.quaternion`, times, turns)
  }
  const breath = sway(bones[40], 0.01)
  const mouth = new NumberKeyframeTrack(
    'face.morphTargetInfluences[0]',
    times,
    times.map((time) => Math.sin(9 * time) ** 2),
  )
  return {
    'at rest': new AnimationClip('at rest', -1, [breath]),
    speaking: new AnimationClip('speaking', -1, [breath, mouth]),
    dancing: new AnimationClip(
      'dancing',
      -1,
      bones.map((bone) => sway(bone, 0.02)),
    ),
  }
}
