/*
 * Checks the library of written poses on two levels. The plain tests compare solver forms, menu
 * entries and ids with expected values and need no body. The others build a MovingSarah, usually
 * once per outfit, and let her director solve an entry. Those about contact hand the resulting
 * angles to a PosedBody and measure gaps between its capsules. A PosedBody shows the angles that
 * were set last, so set has to come before the capsules are read.
 */
import type { Group } from 'three'
import { expect, it } from 'vitest'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'
import { dress } from '../../../test/fixtures/worn-meshes'
import { SIDES } from '../../skeleton/sides'
import { BodyVolumes } from '../body/pose-collide'
import { segmentDistance } from '../body/segment-distance'
import type { HeldAnatomical } from '../held-pose'
import { PoseProblem } from '../solve/pose-solve'
import { PosedBody } from '../solve/posed-body'
import { POSE_GROUPS } from '../studio/pose-menu'
import { POSE_LIBRARY, poseById } from './pose-library'
import { solverForm } from './written-pose'

it('turns a written pose into what the solver takes', () => {
  // The whole object is compared, so a default that solverForm fills in, such as the empty feet
  // and fingers or airborne 0, is part of what is promised.
  expect(poseById('contrapposto')!.solve).toEqual({
    version: 1,
    mode: 'new',
    name: 'Weight on one leg',
    reply: 'Just resting on this leg.',
    support: 'stand',
    angles: {
      body: { tilt: -3 },
      spine: { lat: 4 },
      neck: { lat: 5 },
      l: { hip: { flex: 0, abd: 5 }, knee: { flex: 2 } },
      r: { shoulder: { raise: 12, plane: 70 }, hip: { flex: 12, abd: 3, rot: 10 }, knee: { flex: 20 } },
    },
    contacts: [],
    feet: {},
    fingers: {},
    airborne: 0,
  })
  expect(poseById('star-jump')!.solve).toMatchObject({ airborne: 0.22, feet: { l: 'off', r: 'off' } })
  expect(poseById('tree-pose')!.solve.contacts).toEqual([
    { part: 'foot.l', on: 'innerThigh.r' },
    { part: 'foot.r', on: 'floor' },
  ])
  expect(poseById('scared')!.solve.contacts![1]).toEqual({ part: 'hand.r', on: 'chest', gap: 0.08 })
  expect(poseById('side-propped')!.solve.contacts![0]).toEqual({ part: 'trunk', on: 'floor' })
  // A written part can name a piece of a foot: left_heel has to come out as the part foot.l, with
  // the heel told separately as its style.
  const seated = { mode: 'new', name: '', reply: '', contacts: [{ part: 'left_heel', on: 'floor' }] } as const
  expect(solverForm(seated).contacts).toEqual([{ part: 'foot.l', on: 'floor', style: 'heel' }])
})

it('leaves to the solver that a chair seats her, and lays her on her back', () => {
  expect(poseById('chair')!.spec.contacts).toHaveLength(3)
  expect(poseById('chair')!.solve.contacts).toHaveLength(2)
  expect(poseById('lie-back')!.solve.angles!.body).toMatchObject({ lean: -90 })
})

it.each(['casual', 'dress', 'tactical'])(
  'has her legs on the floor as she leans back on her hands or lies in the outfit "%s"',
  (outfit) => {
    const { director } = new MovingSarah(outfit)
    const { body, problem } = director.anatomy
    const posed = new PosedBody(problem!.volumes)
    // Height of a capsule's underside above the floor at one of its ends. An end 0.06 up with a
    // radius of 0.05, over a floor at 0, gives 0.01 and passes the limit of 0.02.
    const over = (part: string, end: 'a' | 'b') => {
      const rod = posed.capsule(part)
      return posed.height(rod[end]) - rod.r - body.floor
    }
    posed.set(director.solveSpec(poseById('legs-out-lean-back')!.solve).angles)
    for (const side of SIDES) expect(over(`shin.${side}`, 'b')).toBeLessThan(0.02)
    posed.set(director.solveSpec(poseById('lie-back')!.solve).angles)
    expect(over('shin.r', 'b')).toBeLessThan(0.02)
    posed.set(director.solveSpec(poseById('side-propped')!.solve).angles)
    expect(over('thigh.l', 'b')).toBeLessThan(0.02)
    expect(over('shin.l', 'b')).toBeLessThan(0.02)
    // The other leg lies on it.
    expect(over('shin.r', 'b')).toBeLessThan(0.115)
  },
)

it.each(['casual', 'dress', 'tactical'])(
  'lays both hands on her cheeks, beside her eyes, as she is surprised in the outfit "%s"',
  (outfit) => {
    const { director } = new MovingSarah(outfit)
    const { body, problem } = director.anatomy
    const posed = new PosedBody(problem!.volumes)
    posed.set(director.solveSpec(poseById('surprised')!.solve).angles)
    const head = posed.capsule('head')
    const ahead = body.turned(posed.pose, 'head', body.F)
    for (const side of SIDES) {
      const hand = posed.capsule(`hand.${side}`)
      // The distance between the two axes less both radii is the gap between the surfaces; it is
      // negative where the capsules overlap.
      const gap = segmentDistance(head.a, head.b, hand.a, hand.b).d - head.r - hand.r
      expect(gap).toBeLessThan(0.01)
      // Projected on the way her head faces, the hand's end may be at most 0.01 further forward
      // than the head's first end. That keeps a hand that touches the head from lying before her
      // face.
      expect(hand.b.clone().sub(head.a).dot(ahead)).toBeLessThan(0.01)
    }
  },
)

it.each(['casual', 'dress', 'tactical'])(
  'brings her hands together before her shins as she hugs her knees in the outfit "%s"',
  (outfit) => {
    const { director } = new MovingSarah(outfit)
    const posed = new PosedBody(director.anatomy.problem!.volumes)
    posed.set(director.solveSpec(poseById('hug-knees')!.solve).angles)
    const [l, r] = SIDES.map((side) => posed.capsule(`hand.${side}`))
    expect(segmentDistance(l.a, l.b, r.a, r.b).d - l.r - r.r).toBeLessThan(0.01)
  },
)

it.each(['casual', 'dress', 'tactical'])(
  'soon knows how to sit, squat and look surprised in the outfit "%s"',
  (outfit) => {
    const { director } = new MovingSarah(outfit)
    // Tries are counted rather than time, so the limit doesn't depend on how fast the machine is.
    for (const id of ['cross-legged', 'deep-squat', 'surprised'])
      expect(director.solveSpec(poseById(id)!.solve).report.tries).toBeLessThan(3)
  },
)

it('soon knows how to sit cross-legged in broader shoes, which lie on their edges', () => {
  const { body } = new MovingSarah().director.anatomy
  // Widens each sole by 0.005 in its half, so 0.04 would become 0.045, and leaves other capsules
  // at their size. These are copies: the body keeps its own, and just the volumes get the broader
  // ones.
  const broader = body.capsules.map(({ sole, ...rod }) =>
    sole ? { ...rod, sole: { ...sole, half: sole.half + 0.005 } } : rod,
  )
  const { report } = new PoseProblem(body, new BodyVolumes(body, broader)).solve(
    poseById('cross-legged')!.solve,
  )
  expect(report.tries).toBeLessThan(3)
})

it('has her hand on her shin, not in the jeans that she has put on since', async () => {
  const { director, options } = new MovingSarah('swimwear')
  const spec = poseById('hug-knees')!.solve
  director.setAnatomical(director.solveSpec(spec).angles, { spec, now: 0 })
  dress(options.avatar.model as Group, 'casual')
  await director.refit()
  // The problem and the held angles are both read after the refit has finished, so whatever it
  // replaced is measured in its new state.
  const posed = new PosedBody(director.anatomy.problem!.volumes)
  posed.set((director.held as HeldAnatomical).angles)
  const [hand, shin] = [posed.capsule('hand.l'), posed.capsule('shin.l')]
  // The hand may sink in by less than 0.01: with radii of 0.04 and 0.06 the axes have to be more
  // than 0.09 apart.
  expect(segmentDistance(hand.a, hand.b, shin.a, shin.b).d).toBeGreaterThan(hand.r + shin.r - 0.01)
})

it('has a place in the menu for every pose, and a short name', () => {
  const grouped = POSE_GROUPS.flatMap(({ ids }) => ids)
  // Comparing sorted lists catches a pose without a place, a place without a pose and an id that
  // stands in two groups.
  expect(POSE_LIBRARY.map(({ id }) => id).sort()).toEqual([...grouped].sort())
  for (const { spec } of POSE_LIBRARY) expect(spec.name.length).toBeLessThanOrEqual(22)
})

it('finds a pose by its exact id, and lets nobody change it', () => {
  expect(poseById('Wave')).toBeNull()
  // This pins the place in the list too: a pose put in before this one shifts the index.
  expect(poseById('wave')).toBe(POSE_LIBRARY[9])
  expect(Object.isFrozen(poseById('wave')!.solve.angles!.r)).toBe(true)
})
