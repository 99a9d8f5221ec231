import { Bone, Box3, Group, Matrix4, Quaternion, Vector3 } from 'three'
import type { Joint } from '../maker/rig/skeleton'
import { SKELETON } from '../maker/sarah/skeleton'
import { modelMatrices } from '../src/options/authored-pose'
import { listBones } from '../src/options/bone-list'
import type { AuthoredPose, CharacterLibrary } from '../src/options/character-library'
import type { BoneRecord, Frames } from '../src/options/frames'
import type { PoseSkeleton, Rotation } from '../src/options/pose-skeleton'
import type { Avatar3D } from '../src/renderer/avatar3d'
import { collectBones } from '../src/renderer/rig'

/** A model of bones alone, under an armature that is turned and moved as an exporter may leave it. */
export function boneModel(joints: readonly Joint[] = SKELETON): Group {
  const model = new Group()
  const armature = new Group()
  armature.name = 'armature'
  model.add(armature)
  const world = new Map<string | null, { node: Bone | Group; matrix: Matrix4 }>([
    [null, { node: armature, matrix: new Matrix4() }],
  ])
  for (const { name, parent, at, turn } of joints) {
    const matrix = new Matrix4().compose(new Vector3(...at), new Quaternion(...(turn ?? [0, 0, 0, 1])), ONE)
    const above = world.get(parent)!
    const bone = new Bone()
    bone.name = name
    above.node.add(bone)
    above.matrix.clone().invert().multiply(matrix).decompose(bone.position, bone.quaternion, bone.scale)
    world.set(name, { node: bone, matrix })
  }
  return model
}

const ONE = new Vector3(1, 1, 1)

/** What the body's layers read of a renderer, without a canvas. */
export function bodyAvatar(model: Group, slots: Partial<Avatar3D> = {}): Avatar3D {
  const root = new Group()
  root.add(model)
  const avatar = {
    model,
    root,
    characterId: null,
    baseQuaternions: new Map(),
    secondaryBoneRigs: [],
    bounds: new Box3(new Vector3(-0.5, 0, -0.2), new Vector3(0.5, 1.7, 0.2)),
    renderProfile: { clothPass: 1 },
    ...slots,
  } as unknown as Avatar3D
  collectBones(avatar)
  return avatar
}

/** The bones of a model that poses control, all but the eyes. */
export function posedBones(model: Group): BoneRecord[] {
  return listBones(model, restOf(model))
}

export function restOf(model: Group): CharacterLibrary['rest'] {
  const rest: Record<string, unknown> = {}
  model.traverse((node) => {
    if (node instanceof Bone && !node.name.startsWith('c_eye')) rest[node.name] = []
  })
  return rest
}

/** Segment turns written as an axis of the model and degrees. */
export type Turns = Readonly<Record<string, readonly [axis: 'x' | 'y' | 'z', degrees: number]>>

export function rotations(turns: Turns): Record<string, Rotation> {
  return Object.fromEntries(
    Object.entries(turns).map(([name, [axis, degrees]]) => {
      const along = new Vector3(axis === 'x' ? 1 : 0, axis === 'y' ? 1 : 0, axis === 'z' ? 1 : 0)
      return [name, new Quaternion().setFromAxisAngle(along, (degrees * Math.PI) / 180).toArray() as Rotation]
    }),
  )
}

/** Frames as a library would hold them. */
export function authored(
  bones: readonly BoneRecord[],
  frames: Frames,
  entry: Pick<AuthoredPose, 'id' | 'group'> & { label?: string },
): AuthoredPose {
  const matrices = modelMatrices(bones, frames)
  const deltas = bones.map(({ name, world }, i) => {
    const delta = matrices[i]!.clone().multiply(world.clone().invert()).transpose()
    const e = delta.elements
    return [name, [0, 4, 8, 12].map((row) => e.slice(row, row + 4))]
  })
  return { ...entry, deltas: Object.fromEntries(deltas) }
}

/** A pose of Sarah's body, standing, sitting or kneeling on the floor. */
export function bodyFrames(
  skeleton: PoseSkeleton,
  rest: Frames,
  turns: Turns,
  support?: 'seat' | 'knees',
): Frames {
  return skeleton.frames(skeleton.grounded({ root: [0, 0, 0], rotations: rotations(turns), support }), rest)
}
