import {
  Bone,
  BufferAttribute,
  BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  FloatType,
  Group,
  MeshStandardMaterial,
  NearestFilter,
  PerspectiveCamera,
  Quaternion,
  Scene,
  Skeleton,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { Avatar3D } from '../../src/renderer/avatar3d'
import { LAYERS } from '../../src/renderer/layers'
import { noRig } from '../../src/renderer/rig/rig'
import { type MaterialHook, setHook } from '../../src/skin/material-hooks'
import { materialsOf } from '../../src/skin/materials-of'
import { AvatarArmShape } from '../../src/skin/volume/avatar3d-arm-shape'
import { AvatarVolumeSkin } from '../../src/skin/volume/avatar3d-volume'

export interface Agreement {
  /** The farthest that a drawn vertex lies from where the page's own measurements find it, metres. */
  readonly apart: number
  /** Vertices that plain skinning would put more than 2 mm elsewhere. */
  readonly deformed: number
}

export interface Shaders {
  readonly programs: number
  /** Length of each material's cache key. */
  readonly keys: readonly number[]
}

declare global {
  interface Window {
    compareSkin(model: string): Promise<Record<string, Agreement>>
    /** The same of somebody with no layers but her own. */
    compareOwn(model: string): Promise<Record<string, Agreement>>
    /** Changes her lighting to and fro, and tells of her shaders after the first round and after hundreds of frames. */
    relightSkin(model: string): Promise<{ first: Shaders; last: Shaders; skin: Record<string, Agreement> }>
    /** Two skeletons in different poses whose skins share one material. */
    compareRigs(): Record<string, Agreement>
  }
}

/** Pixels along an edge of the picture in which each vertex writes its place. */
const EDGE = 64
const NOTICEABLE = 0.002 // metres

/** Writes a vertex's place into a pixel of its own, in place of all shading. Each vertex comes three times. */
const PROBE: MaterialHook = {
  name: 'Probe',
  key: 'probe',
  vertex: [
    ['void main() {', 'varying highp vec3 probed;\nvoid main() {'],
    [
      '#include <project_vertex>',
      `#include <project_vertex>
probed = transformed;
int probe = gl_VertexID / 3;
int corner = gl_VertexID % 3;
vec2 pixel = vec2( probe % ${EDGE}, probe / ${EDGE} ) + 1.2 * vec2( corner == 1, corner == 2 );
gl_Position = vec4( pixel / ${EDGE / 2}.0 - 1.0, 0.0, 1.0 );`,
    ],
  ],
  fragment: [
    [
      'void main() {',
      'varying highp vec3 probed;\nvoid main() {\ngl_FragColor = vec4( probed, 1.0 );\nreturn;',
    ],
  ],
}

window.compareSkin = async (model) => {
  const avatar = await new Avatar3D(LAYERS, { width: 64, height: 64 }).load(model, { pose: 'rest' })
  return agreementOf(avatar, deformed(avatar))
}

window.compareOwn = async (model) => {
  const avatar = await new Avatar3D(LAYERS, { width: 64, height: 64 }).load(model, { pose: 'rest' })
  return agreementOf(avatar, skinned(avatar))
}

window.relightSkin = async (model) => {
  const avatar = await new Avatar3D(LAYERS, { width: 64, height: 64 }).load(model, { pose: 'rest' })
  const meshes = deformed(avatar)
  let now = 0
  const draw = () => avatar.render(++now)
  const relight = () => {
    for (const lighting of ['studio', 'classic', 'studio'] as const) {
      avatar.appearance!.select({ lighting })
      // Shadows are drawn by the lamps of the frame before.
      for (let frame = 0; frame < 2; frame++) draw()
    }
    return {
      programs: avatar.renderer.info.programs!.length,
      keys: meshes.flatMap((mesh) => shadersOf(mesh).map((one) => one.customProgramCacheKey().length)),
    }
  }
  const first = relight()
  // Shaders are chosen and compiled before a draw call; without a graphics card the call itself takes seconds.
  const context = avatar.renderer.getContext()
  Object.assign(context, { drawElements: () => {}, drawArrays: () => {} })
  for (let round = 1; round < 10; round++) relight()
  for (let frame = 0; frame < 200; frame++) draw()
  const last = relight()
  for (const own of ['drawElements', 'drawArrays']) Reflect.deleteProperty(context, own)
  return { first, last, skin: agreementOf(avatar, meshes) }
}

const shadersOf = (mesh: SkinnedMesh) => [...materialsOf(mesh), mesh.customDepthMaterial ?? []].flat()

window.compareRigs = () => {
  const material = new MeshStandardMaterial()
  const model = new Group()
  const sleeves = ['', 'suit:'].map((scope) => sleeve(scope, material))
  model.add(...sleeves)
  const { bones, boneGroups } = noRig()
  boneGroups.upperArm.l = sleeves.flatMap(({ skeleton }) => skeleton.bones)
  const layer = new AvatarVolumeSkin({ model, bones, boneGroups } as never, ['sleeve', 'suit:sleeve'])
  sleeves.forEach(({ skeleton }, i) => {
    skeleton.bones[1].rotation.y = 1 + i
  })
  model.updateMatrixWorld(true)
  layer.beforeRender()
  const renderer = new WebGLRenderer()
  return Object.fromEntries(sleeves.map((mesh) => [mesh.name, compare(renderer, mesh)]))
}

/** A ring of skin between two bones of its own. */
function sleeve(scope: string, material: MeshStandardMaterial): SkinnedMesh {
  const geometry = new CylinderGeometry(0.05, 0.05, 0, 60, 1, true)
  const { count } = geometry.attributes.position
  const perVertex = (values: readonly number[]) => Array.from({ length: count }, () => values).flat()
  geometry.setAttribute('skinIndex', new Uint16BufferAttribute(perVertex([0, 1, 0, 0]), 4))
  geometry.setAttribute('skinWeight', new Float32BufferAttribute(perVertex([0.5, 0.5, 0, 0]), 4))
  const mesh = new SkinnedMesh(geometry, material)
  mesh.name = `${scope}sleeve`
  const [upper, lower] = [new Bone(), new Bone()]
  mesh.add(upper.add(lower))
  mesh.bind(new Skeleton([upper, lower]))
  return mesh
}

/** Her skinned meshes, in a pose in which every layer has something to move. */
function deformed(avatar: Avatar3D): SkinnedMesh[] {
  const meshes = skinned(avatar)
  pose(avatar, meshes[0])
  avatar.hipCorrective!.register(surfaceHere(avatar, meshes))
  avatar.armShape = new AvatarArmShape(avatar, ['Base_Body'])
  return meshes
}

function skinned(avatar: Avatar3D): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = []
  avatar.model!.traverse((node) => {
    if (node instanceof SkinnedMesh && node.geometry.attributes.position.count) meshes.push(node)
  })
  return meshes
}

function pose({ scene }: Avatar3D, { skeleton }: SkinnedMesh): void {
  skeleton.bones.forEach((bone, i) => {
    bone.matrixAutoUpdate = true
    bone.rotation.set(0.7 * Math.cos(i), Math.sin(i), 0)
  })
  // One that stretches, whose skin has to follow it.
  skeleton.bones.find(({ userData }) => userData.sourceName === 'c_forearm_twist.r')?.scale.setScalar(1.1)
  scene.updateMatrixWorld(true)
}

function agreementOf(avatar: Avatar3D, meshes: readonly SkinnedMesh[]): Record<string, Agreement> {
  pose(avatar, meshes[0])
  avatar.clearance?.update(performance.now())
  for (const layer of [avatar.volumeSkin, avatar.hipCorrective, avatar.armShape]) layer?.beforeRender()
  avatar.hairContact?.update(performance.now())
  return Object.fromEntries(meshes.map((mesh) => [mesh.name, compare(avatar.renderer, mesh)]))
}

/** Hips two centimetres fuller in the pose that she is in now. */
function surfaceHere({ options }: Avatar3D, meshes: readonly SkinnedMesh[]): unknown {
  const [root, left, right] = ['root.x', 'c_thigh_twist.l', 'c_thigh_twist.r'].map(
    (name) => options!.bones.find((bone) => bone.name === name)!.node,
  )
  const toRoot = root.getWorldQuaternion(new Quaternion()).invert()
  const samples: number[][] = []
  const { position } = meshes.find(({ name }) => name === 'Base_Body')!.geometry.attributes
  for (let i = 0; i < position.count; i++) {
    const [x, y, z] = [position.getX(i), position.getY(i), position.getZ(i)]
    if (Math.abs(x) < 0.2 && y > 0.7 && y < 1.1) samples.push([x, y, z, 0.02, 0, 0.005, 0, 0, 0, 1])
  }
  return {
    version: 1,
    kind: 'hip-surface-v1',
    root: root.matrixWorld.toArray(),
    hips: [left, right].map((thigh) =>
      toRoot.clone().multiply(thigh.getWorldQuaternion(new Quaternion())).toArray(),
    ),
    samples,
    radius: 0.035,
  }
}

function compare(renderer: WebGLRenderer, mesh: SkinnedMesh): Agreement {
  mesh.morphTargetInfluences?.fill(0)
  const { count } = mesh.geometry.attributes.position
  const step = Math.ceil(count / EDGE ** 2)
  const vertices = Array.from({ length: Math.floor(count / step) }, (_, i) => i * step)
  const drawn = draw(renderer, mesh, vertices)
  const [seen, measured, plain] = [new Vector3(), new Vector3(), new Vector3()]
  let apart = 0
  let deformed = 0
  vertices.forEach((vertex, i) => {
    mesh.getVertexPosition(vertex, measured)
    apart = Math.max(apart, seen.fromArray(drawn, i * 4).distanceTo(measured))
    plain.fromBufferAttribute(mesh.geometry.attributes.position, vertex)
    SkinnedMesh.prototype.applyBoneTransform.call(mesh, vertex, plain)
    if (plain.distanceTo(measured) > NOTICEABLE) deformed++
  })
  return { apart, deformed }
}

/** Where the graphics card puts these vertices, in the mesh's space: x, y, z and 1 for each. */
function draw(renderer: WebGLRenderer, mesh: SkinnedMesh, vertices: readonly number[]): Float32Array {
  const [material] = materialsOf(mesh)
  material.side = DoubleSide
  setHook(material, 'probe', PROBE)
  const probe = new SkinnedMesh(tripled(mesh.geometry, vertices), material)
  probe.frustumCulled = false
  probe.bind(mesh.skeleton, mesh.bindMatrix)
  probe.matrixWorld.copy(mesh.matrixWorld)
  probe.bindMatrixInverse.copy(mesh.bindMatrixInverse)
  const scene = new Scene().add(probe)
  scene.matrixWorldAutoUpdate = false
  const target = new WebGLRenderTarget(EDGE, EDGE, {
    type: FloatType,
    minFilter: NearestFilter,
    magFilter: NearestFilter,
  })
  renderer.setRenderTarget(target)
  renderer.clear()
  renderer.render(scene, new PerspectiveCamera())
  const pixels = new Float32Array(EDGE * EDGE * 4)
  renderer.readRenderTargetPixels(target, 0, 0, EDGE, EDGE, pixels)
  renderer.setRenderTarget(null)
  return pixels
}

function tripled({ attributes }: BufferGeometry, vertices: readonly number[]): BufferGeometry {
  const geometry = new BufferGeometry()
  for (const [name, attribute] of Object.entries(attributes)) {
    const { itemSize } = attribute
    const values = vertices.flatMap((vertex) => {
      const one = Array.from({ length: itemSize }, (_, part) => attribute.getComponent(vertex, part))
      return [...one, ...one, ...one]
    })
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(values), itemSize))
  }
  return geometry
}
