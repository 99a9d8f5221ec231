/*
 * Checks that hands read from a rig's rest pose bend alike whatever the axes of its bones, and
 * that joint limits hold. Joint lists, plain or altered, become a bone model from which `handsOf`
 * reads the hands. Angles in degrees go through `compose` into a rotation, which is measured back
 * or written to the bones to see where a fingertip goes. `q` is shared scratch, so a composed
 * rotation has to be used before the next.
 */
import { type Object3D, Quaternion, Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import type { Joint } from '../../../maker/rig/skeleton'
import { SKELETON } from '../../../maker/sarah/skeleton'
import { boneModel } from '../../../test/fixtures/body'
import { setLocal } from '../turns'
import { type HandModel, handsOf, type MovingJoint } from './hand-anatomy'
import { compose, constrain, constrainAll, measureJoint } from './joint-angles'

/** Sarah's bones, each finger bone rolled about its length by a chance of its own. */
function rolled(seed: number): Joint[] {
  // The same seed gives the same rolls: 3 leads first to 3 × 16807 = 50421, a turn of about
  // 0.00015 radians.
  let state = seed
  return SKELETON.map((joint) => {
    state = (state * 16807) % 2147483647
    const roll = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), (state / 2147483647) * 2 * Math.PI)
    // Multiplied on the right, the roll turns about the bone's own Y axis: Y still points where it
    // did, while X and Z change.
    const turn = new Quaternion(...joint.turn!).multiply(roll)
    return { ...joint, turn: turn.toArray() as [number, number, number, number] }
  })
}

const handsFrom = (joints: readonly Joint[]) => {
  const model = boneModel(joints)
  // Without options there are no stored rests, so `handsOf` takes `bone.matrix` as the rest, which
  // has to be composed first.
  model.updateMatrixWorld(true)
  return handsOf({ model, options: null })
}

/** How far a fingertip stands out of the palm, metres. */
function height({ hand, palmNormal }: HandModel, { node, dir, length }: MovingJoint): number {
  const tip = dir.clone().multiplyScalar(length)
  // Stops short of the hand's own matrix, because `palmNormal` is in the hand's space.
  for (let at: Object3D = node; at !== hand; at = at.parent!) {
    at.updateMatrix()
    tip.applyMatrix4(at.matrix)
  }
  return tip.dot(palmNormal)
}

const q = new Quaternion()

describe('a hand read from its rig', () => {
  it.each([3, 77, 2024])('bends alike however its bones are rolled (%i)', (seed) => {
    const hands = handsFrom(rolled(seed))
    expect(hands.map(({ side }) => side)).toEqual(['l', 'r'])
    for (const hand of hands) {
      expect(hand.joints).toHaveLength(15)
      for (const joint of hand.joints) {
        const side = joint.kind === 'cmc' ? 'abd' : 'spread'
        const wanted = { flex: 60, [side]: 5, twist: -4 }
        const measured = measureJoint(joint, {}, compose(joint, wanted, q))
        expect(measured.flex).toBeCloseTo(60, 6)
        expect(measured[side]).toBeCloseTo(5, 6)
        expect(measured.twist).toBeCloseTo(-4, 6)
      }
      for (const finger of ['index', 'middle', 'ring', 'pinky'] as const) {
        const [mcp, , dip] = hand.fingers[finger] as MovingJoint[]
        const open = height(hand, dip)
        setLocal(mcp.node, compose(mcp, { flex: 60, spread: 5 }, q))
        // Measuring back what was composed would also succeed with a flex axis that points the
        // wrong way. The tip rising more than 3 cm out of the palm settles the direction.
        expect(height(hand, dip) - open).toBeGreaterThan(0.03)
      }
    }
  })

  it('makes mirror images of one shape', () => {
    const tips = handsFrom(SKELETON).map((hand) => {
      const thumb = hand.fingers.thumb as MovingJoint[]
      const angles = { cmc: { flex: 22, abd: 36, twist: 20 }, mcp: { flex: 25, twist: 9 }, ip: { flex: 45 } }
      for (const joint of thumb) setLocal(joint.node, compose(joint, angles[joint.kind as 'ip'], q))
      const { node, dir, length } = thumb[2]
      node.updateWorldMatrix(true, false)
      return dir.clone().multiplyScalar(length).applyMatrix4(node.matrixWorld)
    })
    // Both hands get the same angles, so the mirroring across x = 0 rests on each hand's own axes
    // and `twist` sign.
    expect(tips[1].distanceTo(new Vector3(-tips[0].x, tips[0].y, tips[0].z))).toBeLessThan(1e-6)
  })

  it('parts its fingers from the middle one, on both hands', () => {
    for (const { hand, knuckles, fingers } of handsFrom(SKELETON)) {
      const across = knuckles.index.clone().sub(knuckles.pinky).normalize()
      const sideways = (finger: 'index' | 'middle' | 'ring' | 'pinky') => {
        const [joint] = fingers[finger]!
        const along = (spread: number) =>
          joint.dir
            .clone()
            .applyQuaternion(compose(joint, { spread }, q))
            .dot(across)
        // The composed rotation takes `dir` into the parent's space, so it can be set against
        // `across` only if that parent is the hand.
        expect(joint.node.parent).toBe(hand)
        return Math.sign(along(15) - along(0))
      }
      expect([sideways('index'), sideways('middle'), sideways('ring'), sideways('pinky')]).toEqual([
        1, 1, -1, -1,
      ])
    }
  })

  it('knows metacarpal bones, and takes no second child for a joint', () => {
    const joints: Joint[] = SKELETON.flatMap((joint) => {
      const [, finger, side] = /^(index|middle|ring|pinky)1\.(.)$/.exec(joint.name) ?? []
      if (!finger) return [joint]
      // An extra bone between hand and knuckle, its second coordinate 0.03 higher. Each long
      // finger then has four bones, so the first counts as `meta`.
      const base = {
        ...joint,
        name: `c_${finger}0.${side}`,
        at: joint.at.map((v, i) => v - 0.03 * (i === 1 ? -1 : 0)),
      }
      return [base as unknown as Joint, { ...joint, parent: base.name }]
    })
    // Both nail names contain `index`, so `index3.l` has two children of that finger and the chain
    // ends there. A single one would be followed as a further joint.
    joints.push({
      ...joints.find(({ name }) => name === 'index3.l')!,
      name: 'index_nail_a.l',
      parent: 'index3.l',
    })
    joints.push({
      ...joints.find(({ name }) => name === 'index3.l')!,
      name: 'index_nail_b.l',
      parent: 'index3.l',
    })
    const [left, plain] = [handsFrom(joints)[0], handsFrom(SKELETON)[0]]
    expect(left.fingers.index!.map(({ kind }) => kind)).toEqual(['meta', 'mcp', 'pip', 'dip'])
    expect(left.joints).toHaveLength(15)
    expect(left.knuckles.index.distanceTo(plain.knuckles.index)).toBeLessThan(1e-6)
  })

  it('is left out, with one word about it, when a finger goes by another name', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Index and middle fingers still mark the bones as hands, so `readHand` runs and gives null
    // for each, and both names go into one warning.
    const little = (name: string | null) => name?.replace('pinky', 'little') ?? null
    const joints = SKELETON.map((joint) => ({
      ...joint,
      name: little(joint.name)!,
      parent: little(joint.parent),
    }))
    expect(handsFrom(joints)).toEqual([])
    expect(warn.mock.calls).toEqual([['3D hands:', 'no index, middle and pinky fingers on hand.l, hand.r']])
    warn.mockRestore()
  })
})

describe('a finger’s range', () => {
  const [hand] = handsFrom(SKELETON)
  const joint = (finger: 'index' | 'thumb', kind: string) =>
    hand.fingers[finger]!.find((each) => each.kind === kind) as MovingJoint

  // Each row has a joint, the bend of the joint that a fingertip follows, the angles given and
  // those expected. With 60 to follow, a `dip` at 60 is cut to 53.6 while one at 45 stays.
  it.each<[string, MovingJoint, number | null, object, object]>([
    ['never bends back', joint('index', 'pip'), null, { flex: -30 }, { flex: 0 }],
    [
      'keeps the overstretch it rests with',
      { ...joint('index', 'mcp'), restFlex: -4 },
      null,
      { flex: -9 },
      { flex: -4 },
    ],
    ['lets a fingertip follow its joint', joint('index', 'dip'), 60, { flex: 60 }, { flex: 53.6 }],
    ['leaves a fingertip some freedom', joint('index', 'dip'), 60, { flex: 45 }, { flex: 45 }],
    ['holds a finger’s twist', joint('index', 'pip'), null, { flex: 20, twist: 10 }, { flex: 20, twist: 6 }],
    [
      'lets a thumb twist more',
      joint('thumb', 'mcp'),
      null,
      { flex: 20, twist: 10 },
      { flex: 20, twist: 10 },
    ],
  ])('%s', (_, of, couple, given, kept) => {
    const angles = { flex: 0, spread: 0, twist: 0, ...given }
    constrain(of, angles, couple)
    for (const [part, value] of Object.entries(kept)) expect(angles[part as 'flex']).toBeCloseTo(value, 6)
  })

  it('is kept by the whole hand', () => {
    // The axis has length 1, as `setFromAxisAngle` needs, and 2 radians is about 115 degrees.
    const wild = new Quaternion().setFromAxisAngle(new Vector3(0.6, 0, 0.8), 2)
    for (const { node } of hand.joints) setLocal(node, wild)
    expect(constrainAll(hand)).toBeGreaterThan(20)
    for (const joint of hand.joints) {
      const { flex, twist } = measureJoint(joint, {})
      expect(flex).toBeGreaterThan(-31)
      expect(flex).toBeLessThan(111)
      expect(Math.abs(twist!)).toBeLessThan(31)
    }
  })
})
