/*
 * Solves poses from the library, lets HeldLife move them for a quarter of a minute, and measures
 * the bones in every frame. The generator yields world matrices one frame at a time, and the test
 * compares them with the first frame and with the one before. One solver and one rig serve all the
 * cases.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { flatRig } from '../../test/fixtures/anatomy'
import { bodyAvatar, boneModel, posedBones } from '../../test/fixtures/body'
import { worldOf } from '../motion/feet/leg-solver'
import type { WalkingRig } from '../motion/feet/measures'
import { mapTorso } from '../motion/torso-rig'
import { PoseBody } from './body/pose-body'
import { HeldLife } from './held-life'
import { holdsOf } from './solve/pose-holds'
import { PoseProblem } from './solve/pose-solve'
import { poseById } from './written/pose-library'

const model = boneModel()
const bones = posedBones(model)
const rig = mapTorso(bones, bodyAvatar(model)) as WalkingRig
const problem = new PoseProblem(new PoseBody(flatRig()))
/**
 * An unknown name gives -1, so the matrix looked up with it is undefined and reading its position
 * throws.
 */
const indexOf = (name: string) => bones.findIndex((bone) => bone.name === name)

/** Where she is in a pose of the library, 60 times a second for a quarter of a minute. */
function* held(id: string): Generator<Matrix4[]> {
  const spec = poseById(id)!.solve
  const pose = problem.body.frames(
    problem.solve(spec).angles,
    bones.map(({ rest }) => rest),
  )
  const life = new HeldLife(rig, pose, holdsOf(spec, problem.volumes), 0)
  // What `at` gives is good only until the next call, so it becomes world matrices before the next
  // frame is asked for.
  for (let frame = 0; frame < 900; frame++) yield worldOf(rig, life.at((frame * 1000) / 60))
}

// In `rests`, null means still in the world; a name means still as seen from that bone, which may
// itself move.
it.each([
  {
    id: 'hands-on-hips',
    moves: 'root.x',
    rests: { 'hand.l': 'root.x', 'hand.r': 'root.x', 'foot.l': null, 'foot.r': null },
  },
  { id: 'tree-pose', moves: 'root.x', rests: { 'foot.r': null, 'foot.l': 'c_thigh_twist.r' } },
  { id: 'arms-crossed', moves: 'hand.l', rests: { 'hand.l': 'spine_05.x', 'hand.r': 'spine_05.x' } },
  { id: 'seiza', moves: 'spine_05.x', rests: { 'hand.l': 'c_thigh_twist.l', 'foot.l': null } },
  { id: 'hug-knees', moves: 'c_leg_stretch.r', rests: { 'hand.r': 'c_leg_stretch.r', 'foot.r': null } },
  { id: 'lie-back', moves: 'c_leg_stretch.l', rests: { 'root.x': null, 'head.x': null, 'foot.l': null } },
])('moves a little in $id, evenly, and what rests stays where it rests', ({ id, moves, rests }) => {
  const place = (world: readonly Matrix4[], name: string, on: string | null = null) => {
    const at = new Vector3().setFromMatrixPosition(world[indexOf(name)]!)
    // In tree-pose the left foot is measured in the space of the right thigh's bone, so moving
    // along with it counts as rest.
    return on ? at.applyMatrix4(new Matrix4().copy(world[indexOf(on)]!).invert()) : at
  }
  let [first, last, farthest, fastest]: [Matrix4[] | null, Matrix4[] | null, number, number] = [
    null,
    null,
    0,
    0,
  ]
  for (const world of held(id)) {
    first ??= world
    for (const [name, on] of Object.entries(rests)) {
      expect(place(world, name, on).distanceTo(place(first, name, on))).toBeLessThan(5e-4)
    }
    farthest = Math.max(farthest, place(world, moves).distanceTo(place(first, moves)))
    // The first frame has none before it, so it adds no speed.
    for (const { name } of last ? bones : []) {
      fastest = Math.max(fastest, place(world, name).distanceTo(place(last!, name)))
    }
    last = world
  }
  expect(farthest).toBeGreaterThan(0.003)
  // Metres in one frame: at 60 frames a second, 0.002 is 0.12 metres a second.
  expect(fastest).toBeLessThan(0.002)
})
