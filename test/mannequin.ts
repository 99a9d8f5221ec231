/*
 * Builds a character model out of plain capsules and writes its files, with a manifest, into a
 * folder. The surfaces and the pose library both go to modelFiles, the library as an extra inside
 * the model, and the bytes that come back are written one by one. Capsules take their ends from
 * SKELETON, the same list that is passed as the joints, so a vertex can name its bone by its index
 * there. The library refers to the wardrobe by piece name, which ties the two builders together.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Vector3 } from 'three'
import type { Vec3 } from '../maker/forms/vec3'
import { type Look, modelFiles, type Piece, type Surface } from '../maker/gltf/model'
import { loft } from '../maker/mesh/loft'
import { smoothNormals, vertexCount } from '../maker/mesh/mesh'
import { SKELETON } from '../maker/sarah/skeleton'
import type { CharacterLibrary } from '../src/options/character-library'
import { PoseSkeleton } from '../src/options/pose-skeleton'
import { authored, bodyFrames, boneModel, posedBones, restOf, type Turns } from './body'

/** Capsules of the mannequin's body: the bone that carries one, the joint it reaches to, its radius (metres). */
const CAPSULES: readonly [bone: string, to: string, radius: number][] = [
  ['root.x', 'spine_02.x', 0.12],
  ['spine_03.x', 'spine_05.x', 0.1],
  ['spine_05.x', 'neck.x', 0.12],
  ['neck.x', 'head.x', 0.05],
  ...(['l', 'r'] as const).flatMap((side): [string, string, number][] => [
    [`shoulder.${side}`, `c_arm_twist.${side}`, 0.05],
    [`c_arm_stretch.${side}`, `c_arm_twist.${side}`, 0.045],
    [`c_forearm_stretch.${side}`, `hand.${side}`, 0.035],
    [`hand.${side}`, `middle3.${side}`, 0.025],
    [`c_thigh_stretch.${side}`, `c_thigh_twist.${side}`, 0.08],
    [`c_leg_stretch.${side}`, `foot.${side}`, 0.05],
    [`foot.${side}`, `toes_01.${side}`, 0.03],
  ]),
]

/** Stretches a limb's far bone carries, which starts past the joint. */
const JOINT_AT: Readonly<Record<string, string>> = {
  'c_arm_stretch.l': 'c_forearm_stretch.l',
  'c_arm_stretch.r': 'c_forearm_stretch.r',
  'c_thigh_stretch.l': 'c_leg_stretch.l',
  'c_thigh_stretch.r': 'c_leg_stretch.r',
}

/**
 * The arms take opposite signs about z, so that one mirrors the other. Turns about x, as in the
 * seated legs below, have the same sign on both sides.
 */
const HANGING: Turns = { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28] }
const SITTING: Turns = {
  'thigh.l': ['x', -85],
  'thigh.r': ['x', -85],
  'shin.l': ['x', 85],
  'shin.r': ['x', 85],
  'upperArm.l': ['z', -40],
  'upperArm.r': ['z', 40],
  'forearm.l': ['x', -60],
  'forearm.r': ['x', -60],
}
/**
 * The arms come from HANGING. None of the keys added here repeats one of its keys, so the spread
 * changes nothing of the legs.
 */
const KNEELING: Turns = {
  ...HANGING,
  'shin.l': ['x', 90],
  'shin.r': ['x', 90],
  'foot.l': ['x', 50],
  'foot.r': ['x', 50],
}
/**
 * This doesn't build on HANGING because it sets both upper arms itself. The rifle asks for the
 * pose made from it by the id "aim".
 */
const AIMING: Turns = { 'upperArm.l': ['x', -50], 'upperArm.r': ['x', -50], 'forearm.l': ['x', -60] }

/**
 * Writes a character of plain capsules on Sarah's bones, with a small wardrobe and a few poses:
 * enough to see and test a body before, and apart from, any finished character.
 */
export async function makeMannequin(folder: string): Promise<void> {
  const files = await modelFiles({
    joints: SKELETON,
    pieces: pieces(),
    extras: { pellitonAvatar: library() },
  })
  // The model is found by this name, so it has to agree with a path among the files that
  // modelFiles gives.
  const manifest = JSON.stringify({ name: 'Mannequin', renderer: '3d', model: 'model.gltf', pose: 'relaxed' })
  for (const { path, bytes } of [
    ...files,
    { path: 'manifest.json', bytes: new TextEncoder().encode(manifest) },
  ]) {
    // A path may lie in a subfolder. With the recursive option a folder that already exists is no
    // error, so this can run before each file.
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), bytes)
  }
}

/**
 * One set of bones, one list of rests in the same order and one PoseSkeleton serve all the poses.
 * Each pose is a few turns that bodyFrames works out on that skeleton and authored puts into an
 * entry.
 */
function library(): CharacterLibrary {
  const bones = posedBones(boneModel())
  const rest = bones.map((bone) => bone.rest)
  const skeleton = new PoseSkeleton(bones, rest)
  const pose = (id: string, label: string, turns: Turns, support?: 'seat' | 'knees') =>
    authored(bones, bodyFrames(skeleton, rest, turns, support), { id, label, group: 'body' })
  // The links in here are plain strings: naturalPose and the rifle's pose name ids from the list
  // of poses, the defaults name ids of an outfit and an accessory, and nodes name what pieces()
  // builds. A rename has to be made on both sides.
  return {
    version: 1,
    characterId: 'mannequin',
    rest: restOf(boneModel()),
    naturalPose: 'natural',
    poses: [
      pose('natural', 'Natural', HANGING),
      pose('Ps007.stand', 'Standing 1', { ...HANGING, spine3: ['y', 15], 'forearm.l': ['x', -60] }),
      pose('Ps010.stand', 'Standing 4', { ...HANGING, 'thigh.r': ['z', -12], head: ['y', 25] }),
      pose('Ps013.stand', 'Standing 7', { ...HANGING, 'forearm.r': ['x', 40] }),
      pose('Ps004.sit', 'Sitting 1', SITTING),
      pose('kneel', 'Kneeling', KNEELING, 'knees'),
      pose('aim', 'Aiming', AIMING),
    ],
    outfits: [
      { id: 'skirt', label: 'Skirt', nodes: ['Skirt'] },
      { id: 'belt', label: 'Belt', nodes: ['Belt'] },
    ],
    props: [{ id: 'rifle', label: 'Rifle', nodes: ['Rifle'], pose: 'aim' }],
    accessories: [
      { id: 'hat', label: 'Hat', nodes: ['Hat'] },
      { id: 'none', label: 'None', nodes: [] },
    ],
    defaultOutfit: 'skirt',
    defaultAccessory: 'none',
  }
}

/**
 * The body is one piece with many surfaces, while each garment and prop is a piece of its own, so
 * that the library can name it alone. JOINT_AT moves the start of a stretch capsule to the next
 * joint, and other capsules start at their own bone.
 */
function pieces(): Piece[] {
  const body = look('body', [0.75, 0.6, 0.5])
  const [hand, head, hips] = [jointAt('hand.r'), jointAt('head.x'), jointAt('root.x')]
  // The rounded ends add the radius to these offsets. The hat runs from 0.2 to 0.26 above the head
  // joint with radius 0.08, so it covers 0.12 to 0.34; the head ends at 0.13 + 0.09 = 0.22, well
  // inside it.
  const at = ([x, y, z]: Vec3, dx: number, dy: number, dz: number): Vec3 => [x + dx, y + dy, z + dz]
  return [
    {
      name: 'Body',
      surfaces: [
        ...CAPSULES.map(([bone, to, radius]) =>
          capsule(bone, jointAt(JOINT_AT[bone] ?? bone), jointAt(to), radius, body),
        ),
        capsule('head.x', at(head, 0, 0.08, 0.02), at(head, 0, 0.13, 0.02), 0.09, body),
        capsule('head.x', at(head, 0, 0.08, 0.1), at(head, 0, 0.08, 0.13), 0.015, body),
      ],
    },
    piece('Skirt', 'root.x', at(hips, 0, -0.08, 0), at(hips, 0, 0.04, 0), 0.17, [0.7, 0.05, 0.1]),
    piece('Belt', 'root.x', at(hips, 0, 0.03, 0), at(hips, 0, 0.05, 0), 0.14, [0.05, 0.1, 0.7]),
    piece('Rifle', 'hand.r', at(hand, 0, 0, -0.2), at(hand, 0, 0, 0.5), 0.02, [0.02, 0.02, 0.02]),
    piece('Hat', 'head.x', at(head, 0, 0.2, 0.02), at(head, 0, 0.26, 0.02), 0.08, [0.05, 0.5, 0.1]),
  ]
}

function piece(name: string, bone: string, from: Vec3, to: Vec3, radius: number, colour: Vec3): Piece {
  return { name, surfaces: [capsule(bone, from, to, radius, look(name, colour))] }
}

function look(name: string, colour: Vec3): Look {
  return { name: `${name} material`, colour, roughness: 0.8 }
}

/**
 * Lofts one closed skin from pole to pole around the line between the two points, and binds all of
 * it to a single bone. The points have to differ: without a direction between them there is no
 * ring to draw.
 */
function capsule(bone: string, from: Vec3, to: Vec3, radius: number, surfaceLook: Look): Surface {
  const start = new Vector3(...from)
  const axis = new Vector3(...to).sub(start)
  const along = axis.clone().normalize()
  // The helper must not lie along the capsule, or the cross product below would vanish. An upright
  // limb (0, 1, 0) takes x and gets right = (0, 0, 1) and front = (1, 0, 0); a limb that runs
  // mostly along x takes y instead.
  const side = new Vector3(Math.abs(along.x) > 0.7 ? 0 : 1, Math.abs(along.x) > 0.7 ? 1 : 0, 0)
  // In three.js cross and normalize change the vector they are called on, so side is used up here.
  // The next line clones along because the loft still needs it.
  const right = side.cross(along).normalize()
  const front = along.clone().cross(right)
  const { mesh } = loft(
    (u, v) => {
      // As v goes from 0 to 1 the latitude goes from -90 to 90 degrees: the lower half of a ball,
      // then the upper half.
      const latitude = (v - 0.5) * Math.PI
      const out = new Vector3()
        .addScaledVector(right, Math.cos(u * 2 * Math.PI))
        .addScaledVector(front, Math.sin(u * 2 * Math.PI))
      // The lower half sits at the start and the upper half at the end. The step between them at v
      // = 0.5 draws the straight wall of the capsule.
      const point = start.clone().addScaledVector(axis, v < 0.5 ? 0 : 1)
      // At the poles the cosine is all but zero. The tiny addition keeps the ring there from
      // shrinking to one point.
      point.addScaledVector(out, radius * Math.cos(latitude) + 1e-6)
      return point.addScaledVector(along, radius * Math.sin(latitude)).toArray()
    },
    { around: 16, along: 11, closed: true },
  )
  // Each vertex has four places for bones. Only the first is filled, with the full share of 1, so
  // the capsule moves stiffly with its bone; the others stay at zero.
  const joints = new Uint16Array(vertexCount(mesh) * 4)
  const shares = new Float32Array(vertexCount(mesh) * 4)
  for (let i = 0; i < joints.length; i += 4) {
    // The bone has to be in SKELETON: a name that isn't found gives -1, which a Uint16Array keeps
    // as 65535.
    joints[i] = SKELETON.findIndex(({ name }) => name === bone)
    shares[i] = 1
  }
  return { look: surfaceLook, mesh, normals: smoothNormals(mesh), weights: { joints, shares } }
}

/**
 * Throws for a name that isn't in SKELETON. It hands out the skeleton's own array, so callers make
 * new points from it and leave it as it is.
 */
function jointAt(name: string): Vec3 {
  return SKELETON.find((joint) => joint.name === name)!.at
}
