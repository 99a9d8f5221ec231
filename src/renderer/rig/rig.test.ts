/*
 * Builds small bone trees in memory and checks two steps that follow each other: finding a rig by
 * bone names, then lowering its arms. The first half feeds findRigs lists of names in several
 * naming styles and reads back the chosen bones by name. The second half places the joints of two
 * straight arms at a given angle, lets collectBones fill in the avatar, and measures angles and
 * distances before and after relaxArms.
 */
import { Bone, Group, MathUtils, type Object3D, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import type { Side } from '../../skeleton/sides'
import type { Avatar3D } from '../avatar3d'
import { relaxArms } from './relaxed-arms'
import { collectBones, findRigs, type RigBones } from './rig'

/**
 * A leaf is an empty object. Names are keys, so two bones under one parent cannot have the same
 * name.
 */
type Tree = { [name: string]: Tree }

/** Bones under a model, each a step from its parent; names as a glTF document spells them. */
function modelOf(tree: Tree): Group {
  const add = (parent: Object3D, children: Tree): void => {
    for (const [name, below] of Object.entries(children)) {
      const bone = new Bone()
      // The name goes here and not into `bone.name`; `named` below reads it back from the same
      // place.
      bone.userData.sourceName = name
      bone.position.set(0, 0.1, 0)
      parent.add(bone)
      add(bone, below)
    }
  }
  const model = new Group()
  add(model, tree)
  return model
}

const named = (bone: Object3D | null): string | null => bone?.userData.sourceName ?? null
/**
 * Left first, then right: the expected pairs below rely on this order.
 */
const sides = ({ l, r }: { l: Object3D | null; r: Object3D | null }) => [named(l), named(r)]
const names = (bones: RigBones) => ({
  trunk: [bones.hips, bones.chest, bones.neck, bones.head].map(named),
  upperArm: sides(bones.upperArm),
  lowerArm: sides(bones.lowerArm),
  hand: sides(bones.hand),
  eye: sides(bones.eye),
})

/**
 * All bones become siblings right under the model, so the hierarchy gives no hint of which bone is
 * which.
 */
const flat = (...list: string[]): Tree => Object.fromEntries(list.map((name) => [name, {}]))
const both = (...list: string[]): string[] => list.flatMap((name) => [`${name}.l`, `${name}.r`])

describe('finding a rig by names', () => {
  it.each([
    [
      'Auto-Rig Pro, flattened',
      flat(
        ...['c_head.x', 'head.x', 'neck.x', 'root.x', 'c_spine_02_bend.x', 'spine_02.x'],
        ...both('c_arm_stretch', 'c_arm_twist', 'c_forearm_twist', 'c_forearm_stretch', 'hand', 'c_eye'),
      ),
      {
        trunk: ['root.x', 'spine_02.x', 'neck.x', 'head.x'],
        upperArm: ['c_arm_twist.l', 'c_arm_twist.r'],
        lowerArm: ['c_forearm_stretch.l', 'c_forearm_stretch.r'],
        hand: ['hand.l', 'hand.r'],
        eye: ['c_eye.l', 'c_eye.r'],
      },
    ],
    [
      'Mixamo, prefix joined to the name',
      flat(
        ...['mixamorigHips', 'mixamorigSpine1', 'mixamorigNeck', 'mixamorigHead'],
        ...['LeftArm', 'RightArm', 'LeftForeArm', 'RightForeArm'].map((name) => `mixamorig${name}`),
        ...['LeftHand', 'RightHand', 'LeftEye', 'RightEye'].map((name) => `mixamorig${name}`),
      ),
      {
        trunk: ['mixamorigHips', 'mixamorigSpine1', 'mixamorigNeck', 'mixamorigHead'],
        upperArm: ['mixamorigLeftArm', 'mixamorigRightArm'],
        lowerArm: ['mixamorigLeftForeArm', 'mixamorigRightForeArm'],
        hand: ['mixamorigLeftHand', 'mixamorigRightHand'],
        eye: ['mixamorigLeftEye', 'mixamorigRightEye'],
      },
    ],
    [
      'VRM',
      flat(
        ...['J_Bip_C_Hips', 'J_Bip_C_Chest', 'J_Bip_C_Neck', 'J_Bip_C_Head'],
        ...['L', 'R'].flatMap((side) =>
          ['UpperArm', 'LowerArm', 'Hand', 'FaceEye'].map((name) => `J_Bip_${side}_${name}`),
        ),
      ),
      {
        trunk: ['J_Bip_C_Hips', 'J_Bip_C_Chest', 'J_Bip_C_Neck', 'J_Bip_C_Head'],
        upperArm: ['J_Bip_L_UpperArm', 'J_Bip_R_UpperArm'],
        lowerArm: ['J_Bip_L_LowerArm', 'J_Bip_R_LowerArm'],
        hand: ['J_Bip_L_Hand', 'J_Bip_R_Hand'],
        eye: ['J_Bip_L_FaceEye', 'J_Bip_R_FaceEye'],
      },
    ],
  ])('%s', (_, tree, expected) => {
    // Where several bones fit a role, the lowest score wins: `head.x` gets 0.06 and `c_head.x`
    // 5.08. `c_arm_twist.l` would lose as a helper, but its entry among the joint names gives it
    // -20 against 15.15 for `c_arm_stretch.l`.
    const { primary, secondary } = findRigs(modelOf(tree))
    expect(names(primary.bones)).toEqual(expected)
    expect(secondary).toEqual([])
  })

  it('keeps the arms of a second rig apart from hers', () => {
    const armour = ['hips', 'head', 'upperarm.l', 'upperarm.r', 'forearm.l', 'forearm.r']
    // The armour comes first and is the more complete rig, yet the head without a prefix decides
    // which one is hers.
    const model = modelOf(
      flat(...armour.map((name) => `mech:${name}`), 'head', 'hips', 'upperarm.l', 'upperarm.r', 'mask:hips'),
    )
    const { primary, secondary } = findRigs(model)
    // Her own rig has no forearms here. They stay null and are not borrowed from the armour.
    expect(names(primary.bones)).toMatchObject({
      trunk: ['hips', null, null, 'head'],
      lowerArm: [null, null],
    })
    // `mask:` has hips but no upper arms, so it does not count as a rig.
    expect(secondary.map(({ namespace }) => namespace)).toEqual(['mech:'])
    expect(names(secondary[0]!.bones).lowerArm).toEqual(['mech:forearm.l', 'mech:forearm.r'])
  })

  it('takes a rig whose every bone has a prefix as hers, and no toe for a finger', () => {
    // A prefix adds 100 to a head's score, which does not matter when no plainer head competes.
    const { primary } = findRigs(modelOf(flat('mixamorig:Head', 'mixamorig:Hips', 'mixamorig:LeftArm')))
    expect(primary.namespace).toBe('mixamorig:')
    expect(named(primary.bones.upperArm.l)).toBe('mixamorig:LeftArm')
    // `toe_index.l` fits the finger pattern through `index`, so it has to be left out by its
    // `toe`.
    const feet = findRigs(modelOf(flat('toe_index.l', 'index1.l'))).primary
    expect(feet.boneGroups.finger.l.map(named)).toEqual(['index1.l'])
  })
})

/** Both arms of an Auto-Rig Pro export: helpers and joints side by side, fingers under the hand. */
function standing(armAngle: number, yaw = 0): Avatar3D {
  // The angle is in radians from straight down: 0 hangs, and a quarter turn makes a T. The yaw
  // turns the whole model, so the bones' own positions stay the same.
  const model = new Group()
  model.rotation.y = yaw
  const at = (name: string, x: number, y: number, parent: Object3D = model): Bone => {
    const bone = new Bone()
    bone.userData.sourceName = name
    bone.position.set(x, y, 0)
    parent.add(bone)
    return bone
  }
  at('root.x', 0, 0.94)
  for (const [side, out] of [
    ['l', 1],
    ['r', -1],
  ] as const) {
    const along = (name: string, length: number): Bone => {
      // `length` is the distance from the shoulder along a straight arm. In a T-pose the left
      // elbow, at 0.29, lies at x = 0.457 and at shoulder height.
      const x = out * (0.167 + length * Math.sin(armAngle))
      return at(`${name}.${side}`, x, 1.384 - length * Math.cos(armAngle))
    }
    // The order matters: groups list bones as they are traversed, and segmentLengths takes the
    // first of each group as its joint. So the shoulder comes before its stretch bone, and the
    // elbow before the forearm's twist bone.
    along('c_arm_twist', 0)
    along('c_arm_stretch', 0.15)
    along('c_forearm_stretch', 0.29)
    along('c_forearm_twist', 0.43)
    at(`index1.${side}`, 0.1 * out, 0, along('hand', 0.57))
  }
  // Only what collectBones needs to begin with; it adds the bones, their groups and the list of
  // other rigs, which relaxArms reads.
  const avatar = { model, baseQuaternions: new Map() } as unknown as Avatar3D
  collectBones(avatar)
  return avatar
}

const worldOf = (bone: Object3D | null): Vector3 => bone!.getWorldPosition(new Vector3())

function anglesFromDown({ bones }: Avatar3D, side: Side): number[] {
  const [shoulder, elbow, wrist] = [bones.upperArm, bones.lowerArm, bones.hand].map((pair) =>
    worldOf(pair[side]),
  )
  const down = new Vector3(0, -1, 0)
  // The angle to straight down says nothing about the side an arm leans to, so a test of direction
  // has to look at positions too.
  return [elbow!.clone().sub(shoulder!), wrist!.clone().sub(elbow!)].map(
    (segment) => segment.angleTo(down) * MathUtils.RAD2DEG,
  )
}

/** From each segment's joint to its other bones, where a torn or stretched arm would show. */
const segmentLengths = ({ boneGroups: { upperArm, lowerArm, hand, finger } }: Avatar3D): number[] =>
  [
    [...upperArm.l, lowerArm.l[0]!],
    [...lowerArm.l, ...hand.l, ...finger.l],
  ].flatMap(([joint, ...others]) => others.map((bone) => worldOf(bone).distanceTo(worldOf(joint!))))

describe('relaxing arms', () => {
  it.each([0, Math.PI / 2])('lets the arms of a T-pose hang, also when she is turned by %f', (yaw) => {
    const avatar = standing(Math.PI / 2, yaw)
    // Taken first, because relaxArms moves the bones in place.
    const before = segmentLengths(avatar)
    relaxArms(avatar)
    for (const side of ['l', 'r'] as const) {
      const [upper, fore] = anglesFromDown(avatar, side)
      // From the hanging direction: 0.16 outwards and 0.04 forwards per 1 down lean by
      // atan(0.165), about 9.4 degrees. The forearm's 0.05 and 0.12 give atan(0.13), about 7.4.
      expect(upper).toBeCloseTo(9.4, 1)
      expect(fore).toBeCloseTo(7.4, 1)
    }
    segmentLengths(avatar).forEach((length, index) => {
      expect(length).toBeCloseTo(before[index]!, 6)
    })
    // Back in the model's space, so that the yaw drops out. The hand should come to about x =
    // 0.227 and z = 0.045; an arm leaning inwards or backwards would have the same angles but fail
    // here.
    const hand = avatar.model!.worldToLocal(worldOf(avatar.bones.hand.l))
    expect(hand.x).toBeGreaterThan(0.2)
    expect(hand.z).toBeGreaterThan(0.03)
  })

  it('leaves arms that hang already', () => {
    // Just under the limit of 22 degrees. The upper arm is left alone, and that also skips the
    // forearm, which would otherwise be turned to 7.4 degrees.
    const avatar = standing(20 * MathUtils.DEG2RAD)
    relaxArms(avatar)
    expect(anglesFromDown(avatar, 'l').map(Math.round)).toEqual([20, 20])
  })
})
