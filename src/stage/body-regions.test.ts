/*
 * Checks how a touch on the character is understood: the kind and side read from a bone's name,
 * the body region of a point of skin, and what a double tap does. The region tests share landmarks
 * measured from one small skeleton, and pass bone influences along with each point to exercise
 * both ways of deciding.
 */
import { describe, expect, it } from 'vitest'
import { sideOf } from '../skeleton/sides'
import { regionFor } from './body-regions'
import { boneKind } from './bone-kinds'
import { type BonePosition, landmarks, type Point } from './landmarks'
import { funMotion, nextOpacity } from './touch'

/** Half a person, enough to be measured by; she faces +z. */
const BODY: BonePosition[] = (
  [
    ['root.x', [0, 1, 0]],
    ['spine_02.x', [0, 1.2, 0]],
    ['neck.x', [0, 1.5, 0]],
    ['head.x', [0, 1.6, 0]],
    ['c_thigh_twist.l', [0.1, 0.95, 0]],
    ['c_leg_stretch.l', [0.1, 0.5, 0]],
    ['foot.l', [0.1, 0.08, 0]],
    ['toes_01.l', [0.1, 0.02, 0.14]],
  ] as const
).map(([name, position]) => ({ name, position }))

const moved = (name: string, weight = 1) => ({ name, weight })

// Kind and side are read independently, so a helper such as foot_ik.l has a side but no kind. A
// single hip with a side means the thigh, while Hips means the pelvis.
it.each([
  ['c_thigh_twist.l', 'thigh', 'l'],
  ['mixamorig:LeftUpLeg', 'thigh', 'l'],
  ['Hip.L', 'thigh', 'l'],
  ['l_hip', 'thigh', 'l'],
  ['mixamorig:LeftLeg', 'calf', 'l'],
  ['Knee_L', 'calf', 'l'],
  ['c_leg_stretch.r', 'calf', 'r'],
  ['toes_01.l', 'toe', 'l'],
  ['root.x', 'pelvis', null],
  ['J_Bip_C_Hips', 'pelvis', null],
  ['c_spine_01_bend.x', 'spine', null],
  ['index_02.l', 'hand', 'l'],
  ['c_thumb1.r', 'hand', 'r'],
  ['forearm_stretch.l', 'forearm', 'l'],
  ['c_arm_twist_2.r', 'upperArm', 'r'],
  ['J_Bip_L_UpperArm', 'upperArm', 'l'],
  ['foot_ik.l', null, 'l'],
  ['hair_01', null, null],
  ['eyelid_l', null, 'l'],
  ['skirt_back', null, null],
])('the bone %s', (name, kind, side) => {
  expect([boneKind(name), sideOf(name)]).toEqual([kind, side])
})

describe('a point of her skin', () => {
  // From root.x at height 1 to neck.x at 1.5, height 1.2 is 0.4 of the way and 1.3 is 0.6. The
  // chest begins above 0.55, and only below that does front or behind matter.
  const body = landmarks(BODY)

  it.each<[string, Point, string]>([
    ['in front, low', [0, 1.2, 0.12], 'belly'],
    ['behind, low', [0, 1.2, -0.12], 'back'],
    ['in front, high', [0, 1.3, 0.12], 'chest'],
    ['behind, high', [0, 1.3, -0.12], 'chest'],
  ])('on her trunk, %s', (_, point, region) => {
    expect(regionFor({ point, influences: [moved('spine_02.x')] }, body)?.region).toBe(region)
  })

  it('belongs to the nearest limb where a garment moves it', () => {
    // The skirt names no body part, so only 0.4 of the weight is named. That is under the required
    // half, and the nearest segment decides instead of the pelvis.
    const influences = [moved('skirt_front.l', 0.6), moved('root.x', 0.4)]
    expect(regionFor({ point: [0.15, 0.7, 0.05], influences }, body)).toEqual({
      region: 'thigh',
      side: 'l',
      via: 'nearest',
    })
  })

  it("is measured by the body's own rig, whatever armour brings along", () => {
    // The copy stands nine metres aside and comes first in the list, so measuring by it, or by a
    // mixture of both, would change the result.
    const armour = BODY.map(({ name, position: [x, y, z] }) => ({
      name: `plate:${name}`,
      position: [x + 9, y, z] as const,
    }))
    expect(landmarks([...armour, ...BODY])).toEqual(body)
  })

  it('is told by its bones alone, or not at all, on a rig without a pelvis', () => {
    const point: Point = [0, 1, 0]
    // A head bone still names its region without landmarks, but a lamp names none and there is no
    // body to measure against.
    const nobody = landmarks([{ name: 'head.x', position: point }])
    expect(regionFor({ point, influences: [moved('head.x')] }, nobody)?.region).toBe('head')
    expect(regionFor({ point, influences: [moved('lamp')] }, nobody)).toBeNull()
  })
})

describe('a double tap', () => {
  const clip = (id: string, category = 'Moves', label = id) => ({ id, category, label })

  it('plays another clip than the last, unless there is just one', () => {
    const clips = [clip('a', 'dances'), clip('b', 'Playful'), clip('walk')]
    // The two chances try both ends of the random pick. With 'a' just played and 'walk' not
    // counted as fun, only 'b' remains.
    expect([0, 0.99].map((chance) => funMotion(clips, 'a', () => chance))).toEqual(['b', 'b'])
    expect(funMotion([clip('x', 'Moves', 'Hip-Hop'), clip('walk')], 'x', () => 0.5)).toBe('x')
    expect(funMotion([clip('walk')], null, () => 0)).toBeNull()
  })

  it('steps her opacity down and around', () => {
    // Values between the steps go to the next lower step, so 0.8 gives 0.75; from 0.5 down it
    // returns to 1.
    expect([1, 0.8, 0.75, 0.5, 0.3].map(nextOpacity)).toEqual([0.75, 0.75, 0.5, 1, 1])
  })
})
