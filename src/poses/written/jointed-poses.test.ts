/*
 * Checks how poses made of joint turns are edited in words, brought back to what human joints can
 * do, cleared of her own body and held. One skeleton from the test fixtures, a surface of computed
 * tubes and a standing pose with lowered arms are built once and shared. In the usual path words
 * go through applyEdits, settleJointed clears the result, and solved joint positions are compared
 * with those of an earlier pose, within tolerances in metres. The class that holds poses runs
 * against a fake avatar and director, so that no renderer is needed.
 */
import { Vector3 } from 'three'
import { describe, expect, it, vi } from 'vitest'
import { boneModel, posedBones, rotations, type Turns } from '../../../test/fixtures/body'
import type { Avatar3D } from '../../renderer/avatar3d'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES } from '../../skeleton/sides'
import type { AvatarPoseDirector } from '../avatar-pose-director'
import { placeBody } from '../body/body-numbers'
import { BodySurface, SOLID } from '../body/body-surface'
import { humanJoints } from '../body/human-joints'
import { FINGER_SHAPES } from '../body/pose-edit'
import { SkinProfile } from '../body/skin-profile'
import { type EditablePose, squarePart } from '../body/turned-pose'
import { standingFeet } from '../solve/standing-feet'
import { BODY_STANCES, stanceNumbers } from './body-stances'
import { generationState } from './fit-numbers'
import { JointedPoses } from './jointed-poses'
import { NATURAL } from './pose-in-words'
import { settleJointed } from './settle-jointed'
import { applyEdits, describeJointed, type PoseEdit, withoutTouch } from './word-edits'

const bones = posedBones(boneModel())
const skeleton = new PoseSkeleton(
  bones,
  bones.map((bone) => bone.rest),
)
const posed = (turns: Turns): EditablePose => ({ root: [0, 0, 0], rotations: rotations(turns) })
/**
 * The arms are turned 30 degrees in opposite directions about z, and this pose is what later tests
 * start from and measure against.
 */
const still = skeleton.grounded(posed({ 'upperArm.l': ['z', -30], 'upperArm.r': ['z', 30] }))

/** A body of plain tubes: so thick by the first letters of a segment's name (metres). */
const THICK = [
  ['spine', 0.12],
  ['pelvis', 0.14],
  ['thigh', 0.07],
  ['head', 0.09],
] as const
/**
 * Only segments named in SOLID get a tube, so the others can’t be bumped into here.
 */
const surface = new BodySurface(
  skeleton,
  new Map(
    skeleton.segments
      .filter(({ name }) => SOLID.has(name))
      .map(({ name, axis, pivot }) => {
        const along = axis ?? skeleton.up
        // A tube runs to the pivot of the first segment found that hangs on this one. A segment
        // with nothing after it, such as an end of a limb, gets 20 cm.
        const next = skeleton.segments.find(({ parent }) => parent?.name === name)
        const length = next ? next.pivot.distanceTo(pivot) : 0.2
        const side = squarePart(skeleton.forward, along).normalize()
        // The first matching start of a name wins, and whatever matches none, such as an arm, is
        // 3.5 cm thick from its axis.
        const r = THICK.find(([start]) => name.startsWith(start))?.[1] ?? 0.035
        // 28 points along the axis on each of 36 lines around it, 10 degrees apart. For i = 29
        // that is 1/27 of the length along and one step of 10 degrees round; the last of the 28
        // reaches the full length.
        const points = Array.from({ length: 28 * 36 }, (_, i) =>
          along
            .clone()
            .multiplyScalar((length * (i % 28)) / 27)
            .addScaledVector(side.clone().applyAxisAngle(along, (Math.floor(i / 28) * Math.PI) / 18), r),
        )
        return [name, new SkinProfile(along, side, points)]
      }),
  ),
)

/**
 * Edits start from the standing pose unless a test hands in another, which is how changes are
 * chained.
 */
const edited = (edits: PoseEdit[], pose = still) => applyEdits(skeleton, pose, edits, { surface })
/**
 * Solves the whole pose at each call. A name that the skeleton doesn’t have fails right here, not
 * in a later comparison.
 */
const joint = (pose: EditablePose, name: string) => skeleton.solve(pose).get(name)!.pivot
const moved = (pose: EditablePose, name: string) => joint(pose, name).sub(joint(still, name)).toArray()

describe('a change in words', () => {
  it('moves the hand it names, and nothing else', () => {
    const { pose } = edited([{ part: 'leftHand', action: 'move', direction: 'up', amount: 'little' }])
    // Index 1 is the height: a little way up is 4.5 cm, met to within half a millimetre.
    expect(moved(pose, 'hand.l')[1]).toBeCloseTo(0.045, 3)
    for (const name of ['hand.r', 'head', 'foot.l'])
      expect(new Vector3(...moved(pose, name)).length()).toBeLessThan(1e-6)
  })

  it('brings the tip of a stretched finger to her face, and folds it back when the hand goes elsewhere', () => {
    const { pose } = edited([{ part: 'rightHand', action: 'touch', spot: 'nose' }])
    const settled = settleJointed(surface, pose, still)
    const { q, pivot } = skeleton.solve(settled).get('hand.r')!
    const rest = (name: string) => skeleton.worldRest(`${name}.r`)!
    const { fingers, pivot: wrist } = skeleton.byName.get('hand.r')!
    // The last joint of the finger has no bone after it to measure to, so 2.2 cm stand for the
    // rest of it up to the tip.
    const length =
      rest('index1').distanceTo(rest('index2')) + rest('index2').distanceTo(rest('index3')) + 0.022
    // The knuckle is taken relative to the wrist at rest, the stretched finger is added along the
    // hand’s finger direction, and only then is the whole turned and moved with the solved hand.
    const tip = rest('index1').sub(wrist).addScaledVector(fingers!, length).applyQuaternion(q).add(pivot)
    // Her face is a tube of 9 cm here.
    const { x, z } = tip.sub(joint(settled, 'head'))
    expect(Math.abs(x)).toBeLessThan(0.01)
    // With a radius of 9 cm the tip has to be in front of the skin, but by no more than 2 cm:
    // neither in her face nor pointing at it from afar.
    expect(z).toBeGreaterThan(0.09)
    expect(z).toBeLessThan(0.11)

    const { pose: away } = edited([{ part: 'rightHand', action: 'move', direction: 'down' }], settled)
    // Once the hand has left, the fingers relax. Compared with itself a pose comes back as the
    // very same object, so a touch that still holds isn’t undone.
    expect(withoutTouch(away, settled).fingers?.r).toEqual(FINGER_SHAPES.relaxed)
    expect(withoutTouch(settled, settled)).toBe(settled)
  })

  it('has her over the other foot before one goes up, and on both when it comes down', () => {
    const move = (part: string, direction: string) => ({ part, action: 'move', direction })
    const { pose } = edited([move('leftFoot', 'up'), move('rightFoot', 'up')])
    // The second edit needs the left foot as support, so that one is down again although the first
    // edit raised it.
    expect(standingFeet(skeleton, pose)).toEqual(['l'])
    // The foot is given the height of the pelvis, so that only the distance across the floor
    // counts.
    expect(
      joint(pose, 'pelvis').distanceTo(joint(pose, 'foot.l').setY(joint(pose, 'pelvis').y)),
    ).toBeLessThan(0.03)
    expect(standingFeet(skeleton, edited([{ part: 'rightFoot', action: 'flat' }], pose).pose)).toEqual([
      'l',
      'r',
    ])
  })

  it('lays both hands on her hips, where they stay as she turns and crouches', () => {
    const hips = { part: 'bothHands', action: 'place', spot: 'hips' }
    const { pose } = edited([
      hips,
      { part: 'torso', action: 'turn', direction: 'left' },
      { part: 'body', action: 'lower' },
    ])
    expect(describeJointed(skeleton, pose).leftHand).toMatchObject({ restingOn: 'trunk', height: 0.04 })
    const solved = skeleton.solve(pose)
    for (const side of SIDES) {
      const wrist = joint(pose, `hand.${side}`)
      const own = new Set([`forearm.${side}`, `upperArm.${side}`])
      // Her own arm is left out, as the wrist would otherwise be found inside it. Without a margin
      // the wrist is outside her body, and with one of 5 cm it counts as inside: it lies close to
      // her without sinking in.
      expect(surface.depth(solved, wrist, own)).toBeNull()
      expect(surface.depth(solved, wrist, own, 0.05)).not.toBeNull()
      expect(joint(pose, `foot.${side}`).distanceTo(joint(still, `foot.${side}`))).toBeLessThan(0.005)
    }
  })

  it('tells what it can’t do', () => {
    const { pose, notes } = edited([
      { part: 'head', action: 'turn', direction: 'sideways' },
      { part: 'leftHand', action: 'fingers', spot: 'Fist' },
      {},
    ])
    // Each edit that can’t be carried out leaves one note, in the order of the edits. A missing
    // part or action is written as a question mark, and case counts, as "Fist" shows.
    expect(notes).toEqual(['direction sideways', 'fingers Fist', '? ?'])
    expect(joint(pose, 'hand.l').distanceTo(joint(still, 'hand.l'))).toBeLessThan(1e-6)
  })
})

describe('human joints', () => {
  it('leave a human pose alone', () => {
    expect(humanJoints(skeleton, still).fixed).toEqual([])
  })

  it.each<[Turns, string]>([
    [{ 'forearm.l': ['x', 40] }, 'forearm.l (bent backwards)'],
    [{ spine3: ['x', 85] }, 'spine'],
    [{ head: ['x', -60] }, 'head (looking up)'],
    [{ 'thigh.r': ['x', 60] }, 'thigh.r'],
    [{ 'foot.l': ['x', 25] }, 'foot.l (flat on the floor)'],
  ])('put right %o', (turns, what) => {
    const { pose, fixed } = humanJoints(skeleton, {
      ...still,
      rotations: { ...still.rotations, ...rotations(turns) },
    })
    expect(fixed.map((fix) => fix.what)).toContain(what)
    // A corrected pose has to pass unchanged the second time, or a pose would drift each time it
    // is corrected.
    expect(humanJoints(skeleton, pose).fixed).toEqual([])
  })

  it('raise a shoulder with its arm, and leave the hand where it rests', () => {
    const { pose } = edited([{ part: 'leftHand', action: 'place', spot: 'headTop' }])
    const raised = humanJoints(skeleton, pose).pose
    // The shoulder rises by more than 3 cm while the hand moves less than 5 mm, so the rest of the
    // arm has to make up for it.
    expect(joint(raised, 'upperArm.l').y - joint(pose, 'upperArm.l').y).toBeGreaterThan(0.03)
    expect(joint(raised, 'hand.l').distanceTo(joint(pose, 'hand.l'))).toBeLessThan(0.005)
  })

  it('hold a back that bends too far, not the way she looks', () => {
    const bowed = { ...still, rotations: { ...still.rotations, ...rotations({ spine3: ['x', 80] }) } }
    const [before, after] = [bowed, humanJoints(skeleton, bowed).pose].map((pose) => skeleton.solve(pose))
    expect(after.get('head')!.q.angleTo(before.get('head')!.q)).toBeLessThan(1e-6)
    // The back was bent by 80 degrees and gives back 15 (a twelfth of pi), which leaves 65. The
    // head keeps its direction in space, so the neck takes up the difference.
    expect(after.get('spine5')!.q.angleTo(before.get('spine5')!.q)).toBeCloseTo(Math.PI / 12, 3)
  })
})

it('takes a hand out of her belly and a foot out of the floor', () => {
  const { pose } = edited([{ part: 'bothHands', action: 'place', spot: 'belly' }])
  const inside = { ...pose, rotations: { ...pose.rotations, ...rotations({ 'forearm.l': ['y', 0] }) } }
  const pressed = applyEdits(skeleton, inside, [
    { part: 'rightHand', action: 'move', direction: 'back', amount: 'lot' },
  ])
  // Makes sure that the right hand really is inside her first; otherwise the checks after settling
  // would prove nothing.
  expect(surface.worst(pressed.pose, 'r', 0)).not.toBeNull()
  const settled = settleJointed(surface, pressed.pose, null)
  for (const side of SIDES) expect(surface.worst(settled, side, 0)).toBeNull()
  expect(skeleton.sunk(settled)).toEqual([])
})

it('leads an arm round her to her other elbow', () => {
  const { pose } = edited([{ part: 'leftHand', action: 'place', spot: 'otherElbow' }])
  const across = settleJointed(surface, pose, still)
  const [shoulder, elbow] = ['upperArm.l', 'forearm.l'].map((name) => joint(across, name))
  const arms = new Set(SIDES.flatMap((side) => [`upperArm.${side}`, `forearm.${side}`]))
  // Points from the middle of the upper arm to near the elbow. Closer to the shoulder the arm
  // joins the trunk, so that part isn’t checked.
  for (const t of [0.5, 0.7, 0.9]) {
    expect(surface.depth(skeleton.solve(across), shoulder.clone().lerp(elbow, t), arms, -0.015)).toBeNull()
  }
})

it('refuses a place that her hand doesn’t get to, and moves nothing', () => {
  const frames = bones.map((bone) => bone.rest)
  // With nothing held and no transition, the pose that she is in is read from stance().
  const options = { bones, idle: frames, current: frames, stance: () => frames }
  const hold = vi.fn()
  const director = { held: null, transition: null, anatomy: { id: 'worn' }, hold }
  const poses = new JointedPoses(
    { options } as unknown as Avatar3D,
    director as unknown as AvatarPoseDirector,
  )
  // Filled in under the same id as the director’s anatomy, so the surface getter takes these tubes
  // and doesn’t measure the fake avatar.
  Object.assign(poses, { measured: { id: 'worn', surface } })
  const place = (spot: string) => poses.edit([{ part: 'rightHand', action: 'place', spot }], spot)
  // The error comes from the finish step, which runs before director.hold, so a refused edit
  // leaves her as she was. This has to be checked before the belly, which does call hold.
  expect(() => place('otherForearm')).toThrow(/doesn’t reach/)
  expect(hold).not.toHaveBeenCalled()
  expect(place('belly')).toEqual([])
  expect(hold).toHaveBeenCalledOnce()
})

it('counts in numbers from her natural stance while she idles in another one', () => {
  const idling = edited([{ part: 'bothHands', action: 'place', spot: 'belly' }]).pose
  const poses = { skeleton, surface, natural: still, avatar: {}, current: () => idling }
  // Only whether something is held differs between the two calls. The wrist is in arm lengths from
  // the shoulder: below -0.9 it hangs as in the natural stance, above -0.8 it is the hand on her
  // belly.
  const stateOf = (held: object | null) =>
    generationState({ ...poses, director: { held } } as unknown as JointedPoses, NATURAL).current.leftArm
      .wrist
  expect(stateOf(null)[1]).toBeLessThan(-0.9)
  expect(stateOf({})[1]).toBeGreaterThan(-0.8)
})

it('leaves an arm alone that nobody asked to move, however her artist turned and pressed it', () => {
  const { pose: onBelly } = edited([{ part: 'leftHand', action: 'place', spot: 'belly' }])
  const elbow = rotations({ 'forearm.l': ['x', 25] })
  const authored = { ...onBelly, contacts: {}, rotations: { ...onBelly.rotations, ...elbow } }
  // Settled without an earlier pose, the elbow does get corrected. That shows the arm would change
  // if the authored pose weren’t handed in below as the one before.
  expect(settleJointed(surface, authored, null).rotations['forearm.l']).not.toEqual(elbow['forearm.l'])
  const { pose } = edited([{ part: 'rightHand', action: 'move', direction: 'up' }], authored)
  const settled = settleJointed(surface, pose, authored)
  expect(joint(settled, 'hand.l').distanceTo(joint(authored, 'hand.l'))).toBeLessThan(0.01)
})

const CROUCHED_ON_TOES = [
  { part: 'body', action: 'lower', amount: 'lot' },
  { part: 'bothFeet', action: 'tiptoe' },
]

it('stays as high on her toes as she rose, whatever is changed after that', () => {
  // Settles the pose once and then three times more, each time from the last result, so that even
  // a small rise per round would add up and show.
  const heights = [1, 2, 3].reduce(
    (poses) => [...poses, settleJointed(surface, poses[poses.length - 1], null)],
    [settleJointed(surface, edited(CROUCHED_ON_TOES).pose, null)],
  )
  const [first, ...others] = heights.map((pose) => joint(pose, 'thigh.l').y)
  for (const height of others) expect(height).toBeCloseTo(first, 2)
})

it('lifts no foot higher for the other one, whose heel doesn’t get down', () => {
  const up = { part: 'leftFoot', action: 'move', direction: 'up' }
  const { pose } = edited([up, { part: 'rightFoot', action: 'tiptoe' }])
  const settled = settleJointed(surface, { ...pose, feet: { l: 'lifted' } }, null)
  expect(joint(settled, 'foot.l').y).toBeLessThan(joint(pose, 'foot.l').y + 0.01)
})

it('keeps her on a chair while her feet go up, and puts them back on the floor', () => {
  // Seated by the numbers of the stance and settled first, so that later differences come from the
  // feet alone.
  const seated = settleJointed(surface, placeBody(skeleton, still, stanceNumbers('seated')), null)
  const told = (action: string, pose: EditablePose) =>
    settleJointed(surface, edited([{ part: 'bothFeet', action, direction: 'up' }], pose).pose, null)
  const raised = told('move', seated)
  const down = told('flat', raised)
  for (const pose of [raised, down])
    expect(joint(pose, 'pelvis').distanceTo(joint(seated, 'pelvis'))).toBeLessThan(1e-6)
  for (const foot of ['foot.l', 'foot.r']) {
    // Both feet rise by more than 10 cm and come back to within 1 cm, while the pelvis stays put
    // through both changes.
    expect(joint(raised, foot).y - joint(seated, foot).y).toBeGreaterThan(0.1)
    expect(joint(down, foot).distanceTo(joint(seated, foot))).toBeLessThan(0.01)
  }
})

it.each([...BODY_STANCES.keys()])('stands or sits "%s" as a person can', (id) => {
  const stance = skeleton.grounded(placeBody(skeleton, still, stanceNumbers(id)))
  expect(humanJoints(skeleton, stance).fixed).toEqual([])
  const [left, right] = SIDES.map((side) => joint(stance, `foot.${side}`).x)
  // Her left is towards greater x. The id decides what is expected: a stance whose feet change
  // sides needs "cross" in its id, and one without it must keep them apart.
  expect(left > right).toBe(!id.includes('cross'))
})
