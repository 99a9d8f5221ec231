import {
  BufferAttribute,
  DoubleSide,
  Matrix4,
  type Object3D,
  Ray,
  Raycaster,
  SkinnedMesh,
  Vector2,
  Vector3,
} from 'three'
import type { MeshBVH } from 'three-mesh-bvh'
import type { LookSelection } from '../src/options/look-selection'
import { nameOf } from '../src/skeleton/frames'
import { deformMesh } from '../src/skin/deform-mesh'
import type { MaterialHook } from '../src/skin/material-hooks'
import { materialsOf } from '../src/skin/materials-of'
import type { Doing } from './doings'
import { openPerformer, type Performer } from './performer'
import { comesThrough, type Posed, posable, pose } from './posed'
import { CLEARANCE } from './sarah/clearance'

/** What shows in one picture of her. */
export interface Sight {
  readonly time: number
  readonly view: number
  /** Pixels of what her clothes cover while she stands. */
  readonly bare: number
  readonly picture: string | null
}

declare global {
  interface Window {
    /** Loads her; answers all that she can do. */
    openWardrobe(size: readonly [number, number]): Promise<Doing[]>
    wear(look: LookSelection): void
    /** Looks at her from each side, in degrees, at some seconds; keeps the pictures on which more than `least` pixels show. */
    watch(doing: Doing, times: readonly number[], views: readonly number[], least: number): Promise<Sight[]>
  }
}

/** Skin this far beneath cloth is covered, and so is all about it within `HEM`: a hem may slip a little. Metres. */
const DEEP = 0.15
const HEM = 0.025
const WITHIN = 0.01
const ABOUT = [[0, 0, 0], ...[0, 1, 2].flatMap((k) => [-HEM, HEM].map((off) => [0, 0, 0].with(k, off)))].map(
  ([x, y, z]) => new Vector3(x, y, z),
)

/** How much green there is in the magenta of her inside. */
const HOLLOW = 0.25

/** Plain light from ahead, for speed, and magenta where she is covered, but for what the shader's words `isHollow` find. */
const paint = (key: string, isHollow: string): MaterialHook => ({
  name: 'Cover',
  key,
  vertex: [
    [
      'void main() {',
      'attribute float covered;\nvarying float vCovered;\nvoid main() {\nvCovered = covered;',
    ],
  ],
  fragment: [
    ['void main() {', 'varying float vCovered;\nvoid main() {'],
    // What draws the cloth's depth compiles this too: nothing may leave before the end.
    [
      '#include <lights_fragment_begin>',
      'reflectedLight.directDiffuse = diffuseColor.rgb * ( 0.3 + 0.7 * abs( normal.z ) );',
    ],
    ['#include <lights_fragment_maps>', ''],
    ['#include <lights_fragment_end>', ''],
    [
      '#include <dithering_fragment>',
      `#include <dithering_fragment>
if ( ${isHollow} ) gl_FragColor = vec4( 1.0, ${HOLLOW}, 1.0, 1.0 );
else if ( vCovered > 0.99 ) gl_FragColor = vec4( 1.0, 0.0, 1.0, 1.0 );`,
    ],
  ],
})

const CLOTH = paint('cover', 'false')
/** Whoever sees it from within sees that she is hollow. */
const SKIN = paint('cover-skin', '! gl_FrontFacing')

let performer: Performer
/** What she wears, and her skin. */
let surfaces: Posed[] = []
/** Those that swing free of her, a bit for each. */
let hanging = 0
const caster = new Raycaster()
const at = new Vector2()
const toModel = new Matrix4()
const paper = document.createElement('canvas')
const ink = paper.getContext('2d', { willReadFrequently: true })!

window.openWardrobe = async ([width, height]) => {
  Object.assign(paper, { width, height })
  performer = await openPerformer('/model.gltf', width, height)
  performer.avatar.model!.traverse((node) => {
    if (node instanceof SkinnedMesh && HEADS.test(nameOf(node))) deformMesh(node, 'cover', CLOTH)
  })
  return performer.doings()
}

window.wear = (look) => {
  performer.wear(look)
  surfaces = worn().map((mesh) => posable(mesh))
  hanging = surfaces.reduce((bits, { mesh }, i) => bits | (Number(HANGING.includes(nameOf(mesh))) << i), 0)
  surfaces.forEach(markCovered)
}

window.watch = async (doing, times, views, least) => {
  await performer.begin(doing)
  let passed = 0
  return times.flatMap((time) => {
    performer.pass(time - passed)
    passed = time
    pose(surfaces, performer.avatar.model!)
    return views.map((view) => look(time, view, least))
  })
}

function look(time: number, view: number, least: number): Sight {
  const { avatar } = performer
  avatar.setOrbit({ yaw: (view * Math.PI) / 180 })
  avatar.render(performer.now)
  ink.fillStyle = '#dfe6e9'
  ink.fillRect(0, 0, paper.width, paper.height)
  ink.drawImage(avatar.canvas, 0, 0)
  const picture = ink.getImageData(0, 0, paper.width, paper.height)
  const { data, width } = picture
  toModel.copy(avatar.model!.matrixWorld).invert()
  let bare = 0
  for (let i = 0; i < data.length - 4 * width; i += 4) {
    // A single pixel is her outline, where front and back of a surface meet.
    if (!isPainted(data, i) || !isPainted(data, i + 4) || !isPainted(data, i + 4 * width)) continue
    if (data[i + 1]! > GREEN || comesThrough(surfaces, sightOf(i / 4), hanging)) bare++
    else data[i] = data[i + 2] = 128
  }
  if (bare >= least) ink.putImageData(picture, 0, 0)
  return { time, view, bare, picture: bare >= least ? paper.toDataURL('image/png') : null }
}

/** What is seen at a pixel, in the model's space. */
function sightOf(pixel: number): Ray {
  const { width, height } = paper
  at.set(((pixel % width) + 0.5) / width, (Math.floor(pixel / width) + 0.5) / height)
  caster.setFromCamera(at.set(2 * at.x - 1, 1 - 2 * at.y), performer.avatar.camera)
  return caster.ray.applyMatrix4(toModel)
}

/** With half of the green of her inside a pixel is taken for that. */
const GREEN = HOLLOW * 128
const isPainted = (data: Uint8ClampedArray, i: number): boolean =>
  data[i]! > 240 && data[i + 1]! < 1.2 * HOLLOW * 255 && data[i + 2]! > 240

const HEADS = /^(Hed|Ac)_/
/** Skirts and coats. */
const HANGING = CLEARANCE.hanging!.sheets.map(({ garment }) => garment)

/** All of her that shows, but for her head. */
function worn(): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = []
  performer.avatar.model!.traverseVisible((node: Object3D) => {
    if (node instanceof SkinnedMesh && !HEADS.test(nameOf(node))) meshes.push(node)
  })
  return meshes
}

/** Paints what of a surface lies under the others as she was bound. */
function markCovered({ mesh, covers }: Posed): void {
  const over = surfaces.map((other) =>
    other.mesh === mesh || /^Base_/.test(nameOf(other.mesh)) ? null : other.tree,
  )
  const { position, normal } = mesh.geometry.attributes
  const covered = new Float32Array(position!.count)
  const isSkin = nameOf(mesh) === 'Base_Body'
  const ray = new Ray()
  const place = new Vector3()
  for (let i = 0; i < covered.length; i++) {
    place.fromBufferAttribute(position!, i)
    ray.direction.fromBufferAttribute(normal!, i)
    // Along the skin, and from a little within it: close cloth lies nearer than a hem may slip.
    const isCovered = ABOUT.every((off) => {
      ray.origin.copy(place).add(off)
      ray.origin.addScaledVector(ray.direction, -off.dot(ray.direction) - WITHIN)
      return over.some((tree) => tree && isUnder(tree, ray))
    })
    if (!isCovered) continue
    // What a belt lies on is under it.
    ray.origin.copy(place).addScaledVector(ray.direction, isSkin ? -WITHIN : 0)
    over.forEach((tree, k) => {
      if (tree && isUnder(tree, ray)) covers[i]! |= 1 << k
    })
    covered[i] = Number(covers[i] !== 0)
  }
  mesh.geometry.setAttribute('covered', new BufferAttribute(covered, 1))
  deformMesh(mesh, 'cover', isSkin ? SKIN : CLOTH)
  if (isSkin) for (const material of materialsOf(mesh)) material.side = DoubleSide
}

/** Whether the ray leaves a garment from within. */
function isUnder(tree: MeshBVH, ray: Ray): boolean {
  const hit = tree.raycastFirst(ray, DoubleSide, 0, DEEP)
  return Boolean(hit?.face && hit.face.normal.dot(ray.direction) > 0)
}
