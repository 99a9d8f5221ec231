/*
 * Builds a model from the body's skeleton plus a few worn joints, maps it with `mapTorso`, and
 * checks the roles the bones end up in. The map holds only indices, so the tests turn them back
 * into names before comparing.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Joint } from '../../maker/rig/skeleton'
import { SKELETON } from '../../maker/sarah/skeleton'
import { bodyAvatar, boneModel, posedBones } from '../../test/fixtures/body'
import { mapTorso, type TorsoRig } from './torso-rig'

/** Armour on a rig of its own, hair that hangs beside the head, and a plate that is no arm. */
const WORN: readonly Joint[] = [
  ...SKELETON.filter(({ name }) => /^(c_(thigh_twist|leg_stretch)|hand)\.l$/.test(name)).map((joint) => ({
    ...joint,
    name: `suit:${joint.name}`,
  })),
  { name: 'braid_01.x', parent: null, at: [0, 1.6, -0.1] },
  { name: 'shoulder_armor.l', parent: null, at: [0.2, 1.4, 0] },
]

let rig: TorsoRig
let names: string[]
const named = (indices: Iterable<number>) => [...indices].map((i) => names[i])

beforeEach(() => {
  const model = boneModel([...SKELETON, ...WORN])
  // List and avatar must come from one model: `mapTorso` finds chest and hips by node identity.
  const bones = posedBones(model)
  names = bones.map(({ name }) => name)
  rig = mapTorso(bones, bodyAvatar(model))
})

it('finds her trunk, with what hangs beside it', () => {
  expect(named(rig.chain)).toEqual(['spine_01.x', 'spine_02.x', 'neck.x', 'subneck_twist_1.x', 'head.x'])
  // A bone that nothing carries gives -1, which reads as undefined.
  const carrier = (name: string) => names[rig.anchor.get(names.indexOf(name)) ?? -1]
  // Matched by the digits in its name, not by height; the braid goes to the highest chain joint
  // not above it.
  expect(carrier('c_spine_02_bend.x')).toBe('spine_02.x')
  expect(carrier('braid_01.x')).toBe('head.x')
  expect(carrier('c_thigh_twist.l')).toBeUndefined()
})

it('finds limbs from the top down, and armour that follows them', () => {
  const { thigh, shin, foot, ball } = rig.legs.l!
  // The toe root shows twice, last in `foot` and again as `ball`.
  expect(named([thigh[0], shin[0], ...foot, ball!])).toEqual([
    'c_thigh_twist.l',
    'c_leg_stretch.l',
    'foot.l',
    'toes_01.l',
    'toes_01.l',
  ])
  expect([...rig.mirror].map(([own, copies]) => [names[own], ...named(copies)])).toEqual([
    ['c_thigh_twist.l', 'suit:c_thigh_twist.l'],
    ['c_leg_stretch.l', 'suit:c_leg_stretch.l'],
    ['hand.l', 'suit:hand.l'],
  ])
  expect(named([rig.clav.l!, rig.clav.r!])).toEqual(['shoulder.l', 'shoulder.r'])
  expect(named(rig.arms.l)).toEqual(
    expect.arrayContaining(['c_arm_twist.l', 'hand.l', 'pinky3.l', 'suit:hand.l']),
  )
  // "armor" contains "arm", so only the armour pattern keeps this plate out.
  expect(named(rig.arms.l)).not.toContain('shoulder_armor.l')
})

it('says what is missing in a rig without a trunk', () => {
  const model = boneModel(SKELETON.filter(({ name }) => !/spine|strand/.test(name)))
  // The chest is looked up first, so this error comes before 'no spine'.
  expect(() => mapTorso(posedBones(model), bodyAvatar(model))).toThrow('no chest bone')
})
