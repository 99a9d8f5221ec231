/*
 * Solves poses from start to finish and judges them by the finished report and by where joints,
 * spots and soles end up, seldom by exact angles. Two bodies of different proportions are built
 * once at load and shared by the tests, which works because each solve runs to its end before the
 * next begins. Where a position matters, the solved angles go into a separate PosedBody or through
 * the body's own forward kinematics, and distances are measured there in metres.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { SKELETON } from '../../../maker/sarah/skeleton'
import { flatRig } from '../../../test/fixtures/anatomy'
import { SIDES } from '../../skeleton/sides'
import { findSpot } from '../body/body-spots'
import { angleDistance } from '../body/joint-angles'
import { PoseBody } from '../body/pose-body'
import { POSE_LIBRARY, poseById } from '../written/pose-library'
import { PoseProblem } from './pose-solve'
import { PosedBody } from './posed-body'

/** Hips 3 cm wider on each side, arms a tenth shorter. */
function broad(): PoseBody {
  const joints = SKELETON.map((joint) => {
    const [x, y, z] = joint.at
    const side = Math.sign(x)
    if (/thigh|leg|foot|toes/.test(joint.name)) return { ...joint, at: [x + side * 0.03, y, z] as const }
    // Scaling is about this point, so the arm shortens towards it without shifting: a joint 0.5 m
    // further out ends up 0.45 m out.
    const shoulder = [side * 0.167, 1.384, -0.018]
    const [sx, sy, sz] = shoulder
    if (!/arm|hand|thumb|index|middle|ring|pinky/.test(joint.name)) return joint
    return { ...joint, at: [sx + (x - sx) * 0.9, sy + (y - sy) * 0.9, sz + (z - sz) * 0.9] as const }
  })
  return new PoseBody(flatRig(joints))
}

const bodies = [
  ['Sarah', new PoseProblem(new PoseBody(flatRig()))],
  ['somebody with wider hips and shorter arms', new PoseProblem(broad())],
] as const

describe.each(bodies)('%s', (_, problem) => {
  it.each(POSE_LIBRARY.map(({ id, solve }) => [id, solve] as const))('takes the pose %s', (_, spec) => {
    const { report } = problem.solve(spec)
    // Natural and tries are not compared, so a strained pose or one that took many starts still
    // passes; the empty list means no angle was asked beyond its range.
    expect(report).toMatchObject({ ok: true, reached: true, asked: [] })
  })
})

describe('a solve', () => {
  const [[, sarah], [, other]] = bodies

  it('puts both palms on the hips that a body has, with other angles for other hips', () => {
    const { solve } = poseById('hands-on-hips')!
    const [mine, theirs] = [sarah.solve(solve), other.solve(solve)]
    for (const { report } of [mine, theirs])
      for (const { errorCm } of report.contacts) expect(errorCm).toBeLessThan(3)
    // Without this, one set of angles that happened to suit both bodies would pass.
    expect(angleDistance(mine.angles, theirs.angles)).toBeGreaterThan(2)
  })

  it('keeps to what a person can do, and says how much more was asked', () => {
    const { angles, report } = sarah.solve({ angles: { l: { knee: { flex: 170 } } }, feet: { l: 'off' } })
    expect(angles.l.knee.flex).toBeLessThanOrEqual(150)
    // The knee stops at 150, so 170 leaves 20 over, and the exact match also rules out a complaint
    // about any other joint.
    expect(report.asked).toEqual([{ joint: 'left knee', by: 20 }])
  })

  it('has a fingertip touch her nose, not her palm', () => {
    const posed = new PosedBody(sarah.volumes)
    const { angles, report } = sarah.solve({ contacts: [{ part: 'finger.r', on: 'nose' }] })
    posed.set(angles)
    const nose = new Vector3()
    posed.spot(findSpot(sarah.volumes, 'nose')!, nose, new Vector3())
    const wrist = posed.pose.at.get('hand.r')!.distanceTo(nose)
    expect(report.reached).toBe(true)
    // The lower bound is what tells a fingertip from a palm, since a palm on the nose would bring
    // this joint closer.
    expect(wrist).toBeGreaterThan(0.14)
    expect(wrist).toBeLessThan(0.21)
  })

  it('says that a place is out of reach', () => {
    // The hand hangs from that very elbow, so no pose can join them; as the solve is never done
    // early, it goes through all its starts.
    const { report } = sarah.solve({ contacts: [{ part: 'hand.r', on: 'elbow.r' }] })
    expect(report.reached).toBe(false)
    expect(report.contacts[0].errorCm).toBeGreaterThan(3)
  })

  it('lifts a jump off the floor, and turns her where she stands', () => {
    const posed = new PosedBody(sarah.volumes)
    const { body, scale } = sarah
    posed.set(sarah.solve({ support: 'air', airborne: 0.22 }).angles)
    // The jump is given for a 1.7 m body, hence the scale; three digits means within half a
    // millimetre.
    expect(posed.lowest() - body.floor).toBeCloseTo(0.22 * scale, 3)
    posed.set(sarah.solve({ angles: { body: { turn: 90 } } }).angles)
    const ankles = SIDES.map((side) => posed.pose.at.get(`foot.${side}`)!)
    const middle = ankles[0].clone().lerp(ankles[1], 0.5)
    // Placing averages the shift over both feet, so the midpoint of the ankles returns to its
    // place at rest however far she is turned, though neither ankle need do so.
    expect(middle.x).toBeCloseTo((body.rest.l.ankle.x + body.rest.r.ankle.x) / 2, 6)
  })

  it.each(['cross-legged', 'hug-knees'])('seats her on both hips: %s', (id) => {
    for (const [, problem] of bodies)
      expect(Math.abs(problem.solve(poseById(id)!.solve).angles.body.tilt)).toBeLessThan(1.8)
  })

  it('seats her on a chair with her thighs level and her feet down', () => {
    const posed = new PosedBody(sarah.volumes)
    posed.set(sarah.solve(poseById('chair')!.solve).angles)
    for (const side of SIDES) {
      const [hip, knee] = ['thigh', 'shin'].map((part) => posed.pose.at.get(`${part}.${side}`)!)
      expect(Math.abs(hip.y - knee.y)).toBeLessThan(0.08)
      expect(posed.sole(side).heel - sarah.body.floor).toBeCloseTo(0, 2)
    }
  })

  it('keeps her on her chair with both feet in the air', () => {
    const posed = new PosedBody(sarah.volumes)
    const hip = { flex: 92 }
    const leg = { hip, knee: { flex: 60 } }
    const feet = { l: 'off', r: 'off' }
    posed.set(sarah.solve({ support: 'sit_chair', feet, angles: { l: leg, r: leg } }).angles)
    // With no foot on the floor, her height comes from the seat that bears her; this fails if her
    // lowest point is set on the floor and the seat sinks with it.
    expect(posed.seatHeight() - sarah.body.floor).toBeGreaterThan(0.3)
  })

  it('lays a hand on her other shoulder without moving that arm', () => {
    const l = { shoulder: { raise: 9, plane: 75 } }
    const r = { shoulder: { raise: 50, plane: -30, rot: -50 }, elbow: { flex: 110 } }
    const contacts = [{ part: 'hand.r', on: 'shoulder.l' }]
    const { angles, report } = sarah.solve({ contacts, angles: { l, r } })
    expect(report.reached).toBe(true)
    // The left arm was asked for 9 degrees; the bound lets it give a little but not rise to meet
    // the hand.
    expect(angles.l.shoulder.raise).toBeLessThan(30)
  })

  it('rests a fist on its knuckles, not on the fingertips of an open hand', () => {
    const { body } = sarah
    const pose = body.fk(sarah.solve(poseById('superhero-landing')!.solve).angles)
    const knuckle = body.worldRestOf(body.joints.findIndex(({ name }) => name === 'middle1.r'))
    // The knuckle's rest position is carried by the hand alone, so curled fingers don't affect it.
    expect(body.carried(pose, 'hand.r', knuckle).y - body.floor).toBeLessThan(0.03)
  })

  it('props her on whole palms, not on her fingertips', () => {
    const { body } = sarah
    const pose = body.fk(sarah.solve(poseById('legs-out-lean-back')!.solve).angles)
    for (const side of SIDES) {
      const knuckle = body.worldRestOf(body.joints.findIndex(({ name }) => name === `middle1.${side}`))
      const rise = body.carried(pose, `hand.${side}`, knuckle).y - pose.at.get(`hand.${side}`)!.y
      // Knuckle and wrist are compared with each other, not with the floor: a hand propped on its
      // fingertips would slope.
      expect(Math.abs(rise)).toBeLessThan(0.01)
    }
  })

  it('lets her squat down until her hips are far below her knees, on flat feet', () => {
    const posed = new PosedBody(sarah.volumes)
    posed.set(sarah.solve(poseById('deep-squat')!.solve).angles)
    for (const side of SIDES) {
      const [hip, knee] = ['thigh', 'shin'].map((part) => posed.pose.at.get(`${part}.${side}`)!)
      expect(knee.y - hip.y).toBeGreaterThan(0.18)
      expect(posed.sole(side).heel - sarah.body.floor).toBeCloseTo(0, 2)
    }
  })

  it('folds her knees under her weight as she sits on her heels', () => {
    // Close to the knee's limit of 150 degrees.
    expect(sarah.solve(poseById('seiza')!.solve).angles.l.knee.flex).toBeGreaterThan(146)
  })

  it('leaves a relaxed body as it hangs: knees straight, arms at her sides', () => {
    const { l } = sarah.solve({}).angles
    expect(l.knee.flex).toBeLessThan(3)
    // Raise is measured away from hanging whatever the direction, so one upper bound covers
    // forwards, backwards and sideways.
    expect(l.shoulder.raise).toBeLessThan(15)
  })

  it('refuses a part on the floor that could be either side', () => {
    // The error must name the part at fault; it surfaces here because solve drives the generator,
    // whose body doesn't start until its first step.
    expect(() => sarah.solve({ contacts: [{ part: 'hand', on: 'floor' }] })).toThrow('hand')
  })
})
