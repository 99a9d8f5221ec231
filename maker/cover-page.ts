import { BufferAttribute, DoubleSide, type Object3D, Ray, SkinnedMesh, Vector3 } from 'three'
import { MeshBVH } from 'three-mesh-bvh'
import { nameOf } from '../src/options/frames'
import type { LookSelection } from '../src/options/look-selection'
import { AvatarPoseDirector } from '../src/poses/avatar-pose-director'
import { curlsOf } from '../src/poses/pose-edit'
import { POSE_LIBRARY, poseById } from '../src/poses/pose-library'
import { Avatar3D } from '../src/renderer/avatar3d'
import { LAYERS } from '../src/renderer/layers'
import { CLOTH_COVERS } from '../src/skin/cloth-covers'
import { deformMesh } from '../src/skin/deform-mesh'
import type { MaterialHook } from '../src/skin/material-hooks'
import { materialsOf } from '../src/skin/materials-of'
import { GESTURE_IDS, type GestureId } from '../src/talk/meaning-gestures'

/** Something she does, and how long it takes, seconds: a stance, a pose that is solved on her body, a clip, or a gesture while she speaks. */
export interface Doing {
  readonly kind: 'stance' | 'pose' | 'clip' | 'gesture'
  readonly id: string
  readonly seconds: number
}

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

/** Materials that skirts and coats hide on the page; their shader knows where cloth is. */
const UNDER = CLOTH_COVERS.get('sarah')!.hidden

/** Skin this far beneath cloth is covered, and so is all about it within `HEM`: a hem may slip a little. Metres. */
const DEEP = 0.15
const HEM = 0.025
const WITHIN = 0.01
const ABOUT = [[0, 0, 0], ...[0, 1, 2].flatMap((k) => [-HEM, HEM].map((off) => [0, 0, 0].with(k, off)))].map(
  ([x, y, z]) => new Vector3(x, y, z),
)

/** Plain light from ahead, for speed, and magenta where the shader's words `where` hold. */
const paint = (key: string, where: string): MaterialHook => ({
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
      `#include <dithering_fragment>\nif ( ${where} ) gl_FragColor = vec4( 1.0, 0.0, 1.0, 1.0 );`,
    ],
  ],
})

/** What is farther before a skirt's cloth, or before its lining, is seen from under it and belongs there. Metres. */
const POKES = 0.15
const COVERED = 'vCovered > 0.99'
const BEFORE_CLOTH = `${COVERED} && ( ! avatarClothMaskOn
  || abs( texture2D( avatarClothMask, 0.5 + 0.5 * avatarHideAt.xy / avatarHideAt.w ).r - avatarHideAt.z ) < ${POKES} )`
const HEAD = paint('cover-head', 'false')
const CLOTH = paint('cover', COVERED)
const UNDER_SKIRTS = paint('cover-under-skirts', BEFORE_CLOTH)
/** Whoever sees it from within sees that she is hollow. */
const SKIN = paint('cover-skin', `! gl_FrontFacing || ${BEFORE_CLOTH}`)

/** She is let come to rest for so long, seconds, in steps of so many milliseconds. */
const SETTLING = 4
const STEP = 50
/** How long she speaks with a gesture, seconds. */
const SAYING = 4

let avatar: Avatar3D
let director: AvatarPoseDirector
/** The page's clock, ms. */
let now = 0
const paper = document.createElement('canvas')
const ink = paper.getContext('2d', { willReadFrequently: true })!

window.openWardrobe = async ([width, height]) => {
  avatar = new Avatar3D(LAYERS, { width, height })
  Object.assign(paper, { width, height })
  await avatar.load('/model.gltf', { pose: 'relaxed', motionLibrary: '/runtime/motions/library.json' })
  avatar.model!.traverse((node) => {
    if (node instanceof SkinnedMesh && HEADS.test(nameOf(node))) deformMesh(node, 'cover', HEAD)
  })
  now = performance.now()
  performance.now = () => now
  director = avatar.poseDirector = new AvatarPoseDirector(avatar)
  const { options, motion } = avatar
  const stances = [...options!.poses.values()].filter(({ group }) => group === 'body')
  const clips: Doing[] = []
  for (const id of motion!.clips.keys()) {
    const { frames, fps } = await motion!.prepare(id)
    clips.push({ kind: 'clip', id, seconds: (frames.length - 1) / fps })
  }
  const gestures = GESTURE_IDS.filter((id) => id !== 'none')
  return [
    ...stances.map(({ id }) => ({ kind: 'stance', id, seconds: 0 }) as const),
    ...POSE_LIBRARY.map(({ id }) => ({ kind: 'pose', id, seconds: 0 }) as const),
    ...clips,
    ...gestures.map((id) => ({ kind: 'gesture', id, seconds: SAYING }) as const),
  ]
}

window.wear = (look) => {
  // Left to herself she would take other stances meanwhile, in which she doesn't gesture.
  avatar.options!.select({ lighting: 'classic', playTransitions: 'false', ...look })
  const shown = worn()
  for (const mesh of shown) markCovered(mesh, shown)
}

window.watch = async (doing, times, views, least) => {
  const { motion, options } = avatar
  motion!.stop({ now })
  director.clear(now)
  pass(SETTLING)
  options!.select({ ...options!.selection, body: doing.kind === 'stance' ? doing.id : '' }, now)
  pass(SETTLING)
  await begin(doing)
  const started = now
  return times.flatMap((time) => {
    pass(started / 1000 + time - now / 1000)
    return views.map((view) => look(time, view, least))
  })
}

async function begin({ kind, id }: Doing): Promise<void> {
  if (kind === 'clip') await avatar.motion!.play(id, { now, loop: false, blend: 0 })
  if (kind === 'gesture') say(id as GestureId)
  if (kind !== 'pose') return
  const { solve } = poseById(id)!
  director.setAnatomical(director.solveSpec(solve).angles, { now, spec: solve, fingers: curlsOf(solve) })
  pass(SETTLING)
}

/** She speaks one clause, with the gesture at its middle. */
function say(gesture: GestureId): void {
  const talk = avatar.talkLayer!
  const t0 = now / 1000
  const t1 = t0 + SAYING
  // Else a talking clip has her arms.
  talk.setStyle('procedural')
  talk.gestures([{ gesture, t0, t1, apex: (t0 + t1) / 2, text: '' }])
  talk.voice(t1)
}

/** Lets her move on in steps that her springs can follow. Whole frames, but for the drawing. */
function pass(seconds: number): void {
  const end = now + seconds * 1000
  const { renderer } = avatar
  const draw = renderer.render
  renderer.render = () => {}
  while (now < end) {
    now = Math.min(end, now + STEP)
    avatar.render(now)
  }
  renderer.render = draw
}

function look(time: number, view: number, least: number): Sight {
  avatar.setOrbit({ yaw: (view * Math.PI) / 180 })
  avatar.render(now)
  ink.fillStyle = '#dfe6e9'
  ink.fillRect(0, 0, paper.width, paper.height)
  ink.drawImage(avatar.canvas, 0, 0)
  const { data } = ink.getImageData(0, 0, paper.width, paper.height)
  let bare = 0
  // A single pixel is her outline, where front and back of a surface meet.
  for (let i = 0; i < data.length - 4 * paper.width; i += 4)
    if (isPainted(data, i) && isPainted(data, i + 4) && isPainted(data, i + 4 * paper.width)) bare++
  return { time, view, bare, picture: bare >= least ? paper.toDataURL('image/png') : null }
}

const isPainted = (data: Uint8ClampedArray, i: number): boolean =>
  data[i]! > 240 && data[i + 1]! < 15 && data[i + 2]! > 240

const HEADS = /^(Hed|Ac)_/

/** All of her that shows, but for her head. */
function worn(): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = []
  avatar.model!.traverseVisible((node: Object3D) => {
    if (node instanceof SkinnedMesh && !HEADS.test(nameOf(node))) meshes.push(node)
  })
  return meshes
}

/** Paints what of a mesh lies under the others as she was bound. */
function markCovered(mesh: SkinnedMesh, shown: readonly SkinnedMesh[]): void {
  const over = shown.filter((other) => other !== mesh && !/^Base_/.test(nameOf(other)))
  const trees = over.map(({ geometry }) => new MeshBVH(geometry.clone()))
  const { position, normal } = mesh.geometry.attributes
  const covered = new Float32Array(position!.count)
  const ray = new Ray()
  const place = new Vector3()
  for (let i = 0; i < covered.length; i++) {
    place.fromBufferAttribute(position!, i)
    ray.direction.fromBufferAttribute(normal!, i)
    covered[i] = Number(
      ABOUT.every((off) => {
        // Along the skin, and from a little within it: close cloth lies nearer than a hem may slip.
        ray.origin.copy(place).add(off)
        ray.origin.addScaledVector(ray.direction, -off.dot(ray.direction) - WITHIN)
        return trees.some((tree) => isUnder(tree, ray))
      }),
    )
  }
  mesh.geometry.setAttribute('covered', new BufferAttribute(covered, 1))
  const isSkin = nameOf(mesh) === 'Base_Body'
  const isUnderSkirts = materialsOf(mesh).some(({ name }) => UNDER.includes(name))
  deformMesh(mesh, 'cover', isSkin ? SKIN : isUnderSkirts ? UNDER_SKIRTS : CLOTH)
  if (isSkin) for (const material of materialsOf(mesh)) material.side = DoubleSide
}

/** Whether the ray leaves a garment from within. */
function isUnder(tree: MeshBVH, ray: Ray): boolean {
  const hit = tree.raycastFirst(ray, DoubleSide, 0, DEEP)
  return Boolean(hit?.face && hit.face.normal.dot(ray.direction) > 0)
}
