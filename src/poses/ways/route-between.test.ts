/*
 * Checks the ways that routeBetween lays between solved poses, by measuring one shared body along
 * them. A test solves its poses, asks for a route, and poses the body either from a station's own
 * angles or from route.at, which in several tests goes through route.settle first. Settle changes
 * the angles it is given, so it has to come before posed.set. The body holds just the pose set
 * last, so heights, contacts and weight belong to whichever set ran before them. Solved poses are
 * cached and shared between tests.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { flatRig } from '../../../test/fixtures/anatomy'
import { SIDES } from '../../skeleton/sides'
import { type JointAngles, zeroAngles } from '../body/joint-angles'
import { PoseBody } from '../body/pose-body'
import { bearingOf } from '../solve/bearing'
import { BodySupport } from '../solve/body-support'
import { PoseProblem } from '../solve/pose-solve'
import { PosedBody } from '../solve/posed-body'
import { poseById } from '../written/pose-library'
import { clearWay } from './clear-way'
import { routeBetween } from './route-between'
import { whereSheIs } from './where-she-is'

const problem = new PoseProblem(new PoseBody(flatRig()))
const { body, volumes, scale } = problem
/**
 * Each set replaces the pose before it, so a point that must outlive the next set is cloned first.
 */
const posed = new PosedBody(volumes)
const support = new BodySupport(posed, body.floor, scale)
/** Fitting a pose to her takes seconds. */
const solved = new Map<string, JointAngles>()

/**
 * Gives the same object on every call for an id. Changing it in one test would change the pose for
 * the tests after it, so a test that needs another root makes a copy.
 */
function solve(id: string): JointAngles {
  const angles = solved.get(id) ?? problem.solve(poseById(id)!.solve).angles
  solved.set(id, angles)
  return angles
}

/**
 * A foot counts as standing while its lowest point is less than this over the floor.
 */
const FOOT_DOWN = 0.04 // metres
/** From this height of her hips on she has no hand on the floor. Metres over it. */
const OFF_THE_FLOOR = 0.4

/** How far outside her feet her weight lies while her hips are up, and where she stands up (metres). */
function worst(from: string, to: string): number {
  const route = routeBetween(posed, solve(from), solve(to), () => 1000)
  let most = Number.NEGATIVE_INFINITY
  for (let e = 0; e <= 1; e += 0.01) {
    const angles = route.at(e)
    route.settle(angles, e)
    posed.set(angles)
    // Below that height a hand or her seat may bear her too, and the contacts built here are feet
    // alone, so those moments are left out.
    if (posed.pose.at.get('thigh.l')!.dot(body.U) - body.floor < OFF_THE_FLOOR) continue
    const feet = SIDES.filter(
      (side) => posed.lowestOf(posed.capsule(`foot.${side}`)) < body.floor + FOOT_DOWN,
    )
    // Just the kind, part and side are filled in; the cast lets such a bare contact through the
    // type check.
    const touches = feet.map((side) => ({ kind: 'ground', part: 'foot', side, contact: {} }) as never)
    most = Math.max(most, support.judged(touches))
  }
  return most
}

it.each(['cross-legged', 'hug-knees', 'legs-out-lean-back', 'lie-back', 'side-propped', 'deep-squat'])(
  'has her feet under her weight when she gets up from "%s", and until she is down again',
  (low) => {
    expect(worst(low, 'arms-crossed')).toBeLessThan(0.06)
    expect(worst('wave', low)).toBeLessThan(0.06)
  },
)

it('keeps the foot before her on the floor while she straightens up off her hand', () => {
  const route = routeBetween(posed, solve('superhero-landing'), solve('wave'), () => 1000)
  // These are the stations' own angles, neither blended by at nor settled.
  const heights = route.stations.slice(0, 3).map(({ angles }) => {
    posed.set(angles)
    return posed.lowestOf(posed.capsule('foot.l')) - body.floor
  })
  expect(Math.max(...heights)).toBeLessThan(0.01)
})

it.each(['cross-legged', 'lie-back', 'side-propped'])(
  'keeps her seat or a knee on the floor between "%s" and kneeling, and her feet out of it',
  (low) => {
    for (const [from, to] of [
      [low, 'kneel'],
      ['kneel', low],
    ]) {
      const before = solve(from)
      // The second pose is placed in relation to the first, so that the way doesn't have to cover
      // a distance between two unrelated places.
      const after = whereSheIs(posed, solve(to), before)
      const way = clearWay(
        volumes,
        routeBetween(posed, before, after, () => 1000),
      )
      for (let e = 0; e <= 1; e += 0.02) {
        posed.set(way.at(e))
        // The thighs' lowest point has to stay within 2 cm of the floor, and the legs may dip no
        // more than 3 cm into it.
        expect(posed.lowestBearing('thighs') - body.floor).toBeLessThan(0.02)
        expect(posed.lowestBearing('legs') - body.floor).toBeGreaterThan(-0.03)
      }
    }
  },
)

it.each([
  ['seiza', 'cross-legged'],
  ['lie-back', 'kneel'],
  ['legs-out-lean-back', 'lie-back'],
])('leans on a hand that stays where it is between "%s" and "%s"', (from, to) => {
  const route = routeBetween(posed, solve(from), solve(to), () => 1000)
  const { stations, duration } = route
  let begins = 0
  let leant = 0
  stations.slice(0, -1).forEach(({ hands, lasts }, i) => {
    const hold = hands?.l
    // Compared by identity: a hand stays where two neighbouring stations share the same hold
    // object, not merely an equal one.
    const stays = hold && hold === stations[i + 1].hands?.l
    for (let part = 0; stays && part <= 1; part += 0.1) {
      // Stations last for a time, while the route takes a share of the whole. With 600 gone by, a
      // station of 400 and a duration of 2000, its middle is (600 + 0.5 * 400) / 2000 = 0.4.
      const e = (begins + part * lasts) / duration
      const angles = route.at(e)
      route.settle(angles, e)
      posed.set(angles)
      const wrist = posed.pose.at.get('hand.l')!
      expect(wrist.distanceTo(new Vector3(...hold.wrist))).toBeLessThan(0.04)
      expect(posed.height(wrist) - body.floor).toBeLessThan(0.08)
      leant++
    }
    // Added for stations without a held hand as well, or the shares of all later ones would be
    // off.
    begins += lasts
  })
  // Without a single shared hold the checks above would never run, and the test would pass for
  // nothing.
  expect(leant).toBeGreaterThan(0)
})

it('leans on both hands until her feet are drawn up to her seat', () => {
  const { stations } = routeBetween(
    posed,
    solve('legs-out-lean-back'),
    solve('superhero-landing'),
    () => 1000,
  )
  const [sits, drawnUp] = stations.map(({ hands }) => hands)
  for (const side of SIDES) {
    expect(sits?.[side]).toBeDefined()
    expect(drawnUp?.[side]).toBe(sits?.[side])
  }
})

it.each([
  ['arms-crossed', 'cross-legged'],
  ['arms-crossed', 'seiza'],
  ['chair', 'kneel'],
  ['deep-squat', 'proposal'],
  ['legs-out-lean-back', 'star-jump'],
])('is as quick as a person between "%s" and "%s"', (a, b) => {
  const before = solve(a)
  const after = whereSheIs(posed, solve(b), before)
  for (const [from, to] of [
    [before, after],
    [after, before],
  ])
    expect(routeBetween(posed, from, to, () => 1000).duration).toBeLessThan(3500)
})

/**
 * Where her pelvis is on the floor plane, its height left out. It poses the shared body; the clone
 * keeps the projection from changing the capsule itself.
 */
const seat = (angles: JointAngles) => {
  posed.set(angles)
  return posed.capsule('pelvis').a.clone().projectOnPlane(body.U)
}

it.each([
  ['kneel', 'side-propped', 0],
  ['cross-legged', 'seiza', 0],
  // Her own stances have their places.
  ['cross-legged', 'hug-knees', 0.5],
])('never skates on her seat between "%s" and "%s", %f m farther on', (a, b, off) => {
  const from = solve(a)
  const to = whereSheIs(posed, solve(b), from)
  to.root[0] += off
  const { stations } = routeBetween(posed, from, to, () => 1000)
  // Measures from each station borne by her seat to the one after it; the empty array drops the
  // others. Each slide is held to the limit by itself, not their sum.
  const slides = stations.flatMap(({ bears, angles }, i) =>
    bears === 'seat' ? seat(angles).distanceTo(seat(stations[i + 1].angles)) : [],
  )
  // The largest of no slides is minus infinity, which would pass the next check.
  expect(slides.length).toBeGreaterThan(0)
  expect(Math.max(...slides)).toBeLessThan(0.15)
})

it('stays where she sits when she takes another pose there', () => {
  const sits = whereSheIs(posed, solve('cross-legged'), solve('wave'))
  const next = whereSheIs(posed, solve('hug-knees'), sits)
  expect(seat(next).distanceTo(seat(sits))).toBeLessThan(0.01)
})

it('gets up from one knee over the foot before her, which stays where it is', () => {
  const proposal = solve('proposal')
  const [{ stop }] = routeBetween(posed, proposal, solve('shy'), () => 1000).parts
  const [before, after] = [proposal, stop].map((angles) => {
    posed.set(angles)
    return posed.capsule('foot.l').b.clone().projectOnPlane(body.U)
  })
  expect(after.distanceTo(before)).toBeLessThan(0.01)
  // The body still has the stop pose here, as the map above set it last. Another set in between
  // would weigh the wrong pose.
  const weight = volumes.centerOfMass(posed.capsules).projectOnPlane(body.U)
  expect(weight.distanceTo(after)).toBeLessThan(0.25)
  expect(posed.kneeHeight('r') - body.floor).toBeGreaterThan(0.1)
  expect(posed.lowestOf(posed.capsule('foot.r')) - body.floor).toBeLessThan(0.02)
})

it('puts her foot down before she rises when she is called back with it in the air', () => {
  const [, , { angles }] = routeBetween(posed, solve('kneel'), solve('shy'), () => 1000).stations
  // Reads whatever pose is set at the time of the call, so a set goes before each use.
  const foot = () => posed.lowestOf(posed.capsule('foot.l')) - body.floor
  posed.set(angles)
  // Makes sure that the third station does have the foot in the air, as the rest of the test
  // relies on it.
  expect(foot()).toBeGreaterThan(FOOT_DOWN)
  const [{ start }] = routeBetween(posed, angles, solve('shy'), () => 1000).parts
  posed.set(start)
  expect(foot()).toBeLessThan(0.02)
})

it('leaves the ends of a way where they are, whatever bears her there', () => {
  const seat = solve('cross-legged')
  const above = {
    ...seat,
    root: body.U.clone()
      .multiplyScalar(0.1)
      .add(new Vector3(...seat.root))
      .toArray(),
  }
  const route = routeBetween(posed, above, solve('wave'), () => 1000)
  const start = route.at(0)
  route.settle(start, 0)
  start.root.forEach((metres, axis) => {
    expect(metres).toBeCloseTo(above.root[axis], 6)
  })
})

it('gets up over a knee when she sits on her heels', () => {
  const heels = zeroAngles()
  for (const side of SIDES)
    Object.assign(heels[side], {
      hip: { flex: 66, abd: 0, rot: 0 },
      knee: { flex: 155 },
      ankle: { abd: 0, dorsi: -50, inv: 0 },
    })
  posed.set(heels)
  // Lifts or lowers her by the gap between the floor and the lowest point of her legs: with the
  // floor at 0 and that point at -0.4, she goes up by 0.4.
  heels.root = body.U.clone()
    .multiplyScalar(body.floor - posed.lowestBearing('legs'))
    .toArray()
  expect(bearingOf(posed, heels)).toBe('knees')
})

it.each(['arms-crossed', 'cross-legged'])(
  'crouches and springs off both feet from "%s" into the air',
  (id) => {
    const jump = solve('star-jump')
    const route = routeBetween(posed, solve(id), jump, () => 1000)
    let [takeOff, crouched] = [0, Number.POSITIVE_INFINITY]
    // Goes backwards from the end. While a foot is in the air, takeOff is overwritten, so it ends
    // as the hip height at the earliest such moment. Then crouched follows her hips down until
    // they rise again, which ends the loop. Hips at 0.95 and 0.90 in the air, then 0.85, 0.74 and
    // 0.76 on the floor, give 0.90 - 0.74 = 0.16.
    for (let e = 1; e >= 0.5; e -= 0.01) {
      const angles = route.at(e)
      route.settle(angles, e)
      posed.set(angles)
      const feet = SIDES.map((side) => posed.lowestOf(posed.capsule(`foot.${side}`)) - body.floor)
      expect(Math.abs(feet[0] - feet[1])).toBeLessThan(FOOT_DOWN)
      const hips = posed.pose.at.get('thigh.l')!.dot(body.U) - body.floor
      if (Math.max(...feet) > FOOT_DOWN) takeOff = hips
      else if (hips < crouched) crouched = hips
      else break
    }
    expect(takeOff - crouched).toBeGreaterThan(0.08)
  },
)

it('lands out of the air with knees that give, and stands up from there', () => {
  const route = routeBetween(posed, solve('star-jump'), solve('arms-crossed'), () => 1000)
  const hips = Array.from({ length: 101 }, (_, i) => {
    const angles = route.at(i / 100)
    route.settle(angles, i / 100)
    posed.set(angles)
    return posed.pose.at.get('thigh.l')!.dot(body.U)
  })
  // Her hips must have been over 8 cm lower than where they end. The floor's height would cancel
  // out, so it isn't subtracted.
  expect(hips.at(-1)! - Math.min(...hips)).toBeGreaterThan(0.08)
})

it.each([
  ['arms-crossed', 'arms-overhead'],
  ['tree-pose', 'hands-on-hips'],
  ['hands-on-hips', 'victory'],
])('lifts her hands before her, no wider than both poses have them, from "%s" to "%s"', (from, to) => {
  const route = routeBetween(posed, solve(from), solve(to), () => 1000)
  const widths = Array.from({ length: 51 }, (_, k) => {
    const angles = route.at(k / 50)
    posed.set({ ...angles, body: zeroAngles().body })
    return posed.capsule('hand.l').b.distanceTo(posed.capsule('hand.r').b)
  })
  // The first and last samples are the two poses themselves: with hands 0.5 and 0.9 m apart there,
  // no moment may reach 1 m.
  expect(Math.max(...widths)).toBeLessThan(Math.max(widths[0], widths[50]) + 0.1)
})
