/*
 * Plays poses through a footing frame by frame on a small bone model and checks what comes out:
 * where feet stand, when they step and how fast anything moves. `play` advances the shared clock,
 * asks its source for a pose with options, applies it and reads the result back; `change` runs on
 * top of it and feeds in the blend between two poses. A footing remembers its holds and plans from
 * frame to frame, so successive calls within a test continue one story. Tests that begin in
 * another pose therefore make a new footing and apply that pose first.
 */
import { Vector3 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { bodyAvatar, bodyFrames, boneModel, posedBones } from '../../../test/fixtures/body'
import { wayBetween } from '../../options/way'
import { smoothstep, unit } from '../../skeleton/easing'
import { type Frames, kept, LASTING } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import type { Side } from '../../skeleton/sides'
import { mapTorso } from '../torso-rig'
import { type Footing, type FootingOptions, makeFooting } from './footing'
import { solveLeg, worldOf } from './leg-solver'
import type { WalkingRig } from './measures'
import { PoseDraft } from './pose-draft'

const model = boneModel()
const bones = posedBones(model)
const avatar = bodyAvatar(model)
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const rig = mapTorso(bones, avatar) as WalkingRig
/**
 * The turns down each leg cancel out (-6 + 12 - 6 = 0): the knees are a little bent and the soles
 * stay level.
 */
const natural = bodyFrames(skeleton, rest, {
  'thigh.l': ['x', -6],
  'shin.l': ['x', 12],
  'foot.l': ['x', -6],
  'thigh.r': ['x', -6],
  'shin.r': ['x', 12],
  'foot.r': ['x', -6],
})

/**
 * With `ground` set and no goal, the body is put on Natural's floor in each frame. Tests spread
 * this object and override single options.
 */
const OWN: FootingOptions = {
  mode: 'stand',
  key: 'pose',
  goal: null,
  ground: true,
  swivel: false,
  release: false,
  float: false,
  facing: undefined,
  pivot: null,
  walkIn: null,
}
/**
 * Without `ground`, bodyFloor returns 0 and the heights stay as given. The other key matters too:
 * going from one to the other counts as a change of source.
 */
const CLIP: FootingOptions = { ...OWN, key: 'clip:x:0', ground: false }

/** The natural stance with soft knees and with feet moved from where they are, metres. */
function standing(feet: Partial<Record<Side, readonly [x: number, y: number, z: number]>>): Frames {
  // The hips come down 5 cm first, so that the legs have slack to reach places beside or ahead of
  // her.
  const draft = new PoseDraft(rig).take(natural)
  draft.move(0, -0.05, 0)
  const { world } = draft
  for (const side of ['l', 'r'] as const) {
    const leg = rig.legs[side]
    draft.touch(leg)
    const ankle = new Vector3().setFromMatrixPosition(world[leg.foot[0]])
    // The ankle went down with the body, so 0.05 brings it back to its old height before the
    // foot's own offset counts. A foot given as [0.05, 0.3, 0.1] is solved 0.35 above the lowered
    // ankle, which is 0.3 above the natural one.
    solveLeg(
      world,
      leg,
      ankle.add(new Vector3(...(feet[side] ?? [0, 0, 0])).setY(0.05 + (feet[side]?.[1] ?? 0))),
      new Vector3(0, 0, 1),
    )
  }
  return draft.frames(LASTING)
}

/** The same pose so much higher, and so far ahead, metres. */
function lifted(pose: Frames, by: number, ahead = 0): Frames {
  // Hips and feet move together here, so the pose keeps its shape and only its distance from the
  // floor changes.
  const draft = new PoseDraft(rig).take(pose)
  draft.move(0, by, ahead)
  return draft.frames(LASTING)
}

let footing: Footing
let now: number
beforeEach(() => {
  // One frame of the natural pose goes in before each test, so the first frame that a test plays
  // already has one before it.
  footing = makeFooting(rig, natural)!
  now = 1000
  footing.apply(natural, now, OWN)
})

/**
 * One frame as it went in and as it came out. Pose and state are read straight after its `apply`,
 * before the next frame can change them.
 */
interface Shot {
  readonly ms: number
  readonly given: Frames
  readonly drawn: Frames
  readonly pose: ReturnType<Footing['read']>
  readonly state: ReturnType<Footing['state']>
}

/** Shows what `source` gives for each moment (ms since the start) and reads what was drawn. */
function play(ms: number, source: (ms: number) => [Frames, FootingOptions], fps = 60): Shot[] {
  // `now` is left at the last frame, so another call goes on one frame later, without a gap in
  // time.
  const start = now
  const shots: Shot[] = []
  // The small margin keeps rounding in the repeated sum from adding a frame: 500 ms at 60 frames a
  // second must give 30. The first frame comes one interval after the start, so even a length of
  // 10 ms gives exactly one, at 16.7 ms.
  while (now - start < ms - 0.001) {
    now += 1000 / fps
    const [given, options] = source(now - start)
    const drawn = kept(footing.apply(given, now, options))
    shots.push({
      ms: now - start,
      given: kept(given),
      drawn,
      pose: footing.read(drawn),
      state: footing.state(),
    })
  }
  return shots
}

/** Takes her from one of her own poses to another as her stance changes do, and lets her settle. */
function change(from: Frames, target: Frames, fps = 60, cut = Infinity, options = OWN, drawn = true): Shot[] {
  const { duration, lifts, sample } = wayBetween(bones, [avatar], footing, from, target)
  // Changes are told apart by the identity of this object. It must be the same one in all frames
  // of a change: with a new one each time, isFresh would take each frame for the first of another
  // change.
  const id = {}
  const start = now
  // `cut` ends the play in mid-change, for tests that go on from there with something else.
  // Otherwise 1.5 s are left after the blend for late steps and for the hips to settle.
  return play(
    Math.min(cut, duration + 1500),
    (ms) => {
      // The goal stays for up to one frame past the end, so that some frame shows it complete.
      // With a duration of 554 ms at 60 frames a second, the frame at 566.7 ms still carries the
      // goal with t = 1, and the one at 583.3 ms has the bare target.
      if (ms > duration + 1000 / fps) return [target, options]
      const t = Math.min(1, ms / duration)
      // The goal carries the same `u` that the pose is sampled with. The floor's progress takes it
      // as given instead of working it out from the clock, so floor and blend can't drift apart.
      const u = smoothstep(t)
      return [
        sample(t === 1 ? 1 : u),
        {
          ...options,
          goal: { id, from, target, start, duration, u, lifts, drawn, ground: options.ground },
        },
      ]
    },
    fps,
  )
}

it('shows a still stance as it is, bit by bit', () => {
  for (const { state } of play(500, () => [natural, OWN]))
    expect(state).toMatchObject({ lowering: 0, steps: 0 })
  // Identity, not likeness: once nothing has to be corrected, the very frames that were given come
  // back.
  expect(footing.apply(natural, now + 16, OWN)).toBe(natural)
  expect(footing.busy()).toBe(false)
})

it("sets her own poses on Natural's floor, but not a clip", () => {
  const high = lifted(natural, 0.03)
  expect(footing.read(footing.apply(high, now + 16, OWN)).floor).toBeCloseTo(0, 9)
  expect(footing.apply(high, now + 32, CLIP)).toBe(high)
})

describe('a change of stance', () => {
  // The left foot goes hypot(0.24, 0.1) = 0.26 m. The right one is only 6 mm off, too little for a
  // step of its own, which is why the count at the end is 1.
  const target = standing({ l: [0.24, 0, 0.1], r: [0, 0, 0.006] })

  it.each([15, 60])('takes one step to a foot 26 cm away, at %i frames a second', (fps) => {
    expect(Math.round(footing.stepsTime(natural, target))).toBe(554)
    const shots = change(natural, target, fps)
    const [from, to] = [footing.read(natural).feet.l, footing.read(target).feet.l]
    // The foot holds its spot for about the first tenth of the time and is over its goal by 470 ms
    // (0.85 of 553); what is left then is only the way down.
    for (const { ms, pose } of shots) {
      const foot = pose.feet.l
      if (ms < 55) expect(Math.hypot(foot.x - from.x, foot.z - from.z)).toBeLessThan(1e-6)
      if (ms > 553 * 0.85) expect(Math.hypot(foot.x - to.x, foot.z - to.z)).toBeLessThan(1e-5)
    }
    // The peak has a range because the highest frame may lie beside the true top, by up to 33 ms
    // at 15 frames a second.
    const peak = Math.max(...shots.map(({ pose }) => pose.feet.l.y - from.y))
    expect(peak).toBeGreaterThan(0.031)
    expect(peak).toBeLessThan(0.0351)
    expect(shots.at(-1)!.pose.feet.l.ball!.x).toBeCloseTo(to.ball!.x, 9)
    expect(shots.at(-1)!.state).toMatchObject({ steps: 1, plan: false })
  })

  it('takes her weight over the foot that stands, and brings it back', () => {
    const shots = change(natural, standing({ l: [0.08, 0, 0.1] }))
    const hips = ({ drawn }: Shot) => worldOf(rig, drawn)[rig.hips].elements[12]
    // After `slice(1)`, index k names the frame before `shot`. The limit of 5 mm a frame is 0.3
    // m/s.
    const paces = shots.slice(1).map((shot, k) => Math.abs(hips(shot) - hips(shots[k])))
    // Her left is towards +x. While the left foot steps the right one carries her, so her hips
    // must first go at least 1 cm further to -x than where they end.
    expect(Math.min(...shots.map(hips))).toBeLessThan(hips(shots.at(-1)!) - 0.01)
    expect(Math.max(...paces)).toBeLessThan(0.005)
    expect(footing.busy()).toBe(false)
  })

  it('takes no step that the next change calls back before its foot has left the spot', () => {
    // A cut at 30 ms leaves two frames, at 16.7 and 33.3 ms. The hold is a step by then, but its
    // foot has not yet begun to travel.
    const begun = change(natural, standing({ l: [0.25, 0, 0] }), 60, 30)
    expect(begun.at(-1)!.state.feet.l.mode).toBe('step')
    const shots = change(begun.at(-1)!.drawn, natural)
    const from = footing.read(natural).feet.l
    for (const { pose } of shots) expect(Math.abs(pose.feet.l.x - from.x)).toBeLessThan(0.005)
    expect(shots.at(-1)!.state.steps).toBe(0)
  })

  it('goes to her right with her right foot, though the left one has farther to go', () => {
    const aside = standing({ l: [0.27, 0, 0], r: [0.25, 0, 0] })
    footing = makeFooting(rig, natural)!
    footing.apply(aside, now, OWN)
    // Each frame turns into true while the right foot moves, 'left' while only the left one does,
    // and false otherwise; the first index of each tells who began.
    const moving = change(aside, natural).map(
      ({ state }) => state.feet.r.moving || (state.feet.l.moving && 'left'),
    )
    expect(moving.indexOf(true)).toBeLessThan(moving.indexOf('left'))
  })

  it('lifts a foot that the new stance holds up, and puts it down again, without a jump', () => {
    const onOneLeg = standing({ r: [0.05, 0.3, 0.1] })
    const up = change(natural, onOneLeg)
    const down = change(onOneLeg, natural)
    expect(up.at(-1)!.state).toMatchObject({ steps: 0, feet: { r: { mode: 'follow' } } })
    expect(down.at(-1)!.state.feet.r.mode).toBe('pin')
    // Both changes are joined into one path, so a jump at the seam between them would show as
    // well.
    const path = [...up, ...down].map(({ pose }) => new Vector3(pose.feet.r.x, pose.feet.r.y, pose.feet.r.z))
    const paces = path.slice(1).map((place, k) => place.distanceTo(path[k]))
    expect(Math.max(...paces)).toBeLessThan(0.03)
  })

  it('puts a foot down on its way to a pose, also where the one before had only just held it up', () => {
    const onOneLeg = standing({ l: [0, 0.3, 0] })
    change(natural, onOneLeg)
    // With `drawn` false and the same key, the change starts from the floor measured under `from`,
    // and not from 0 as for a pose that was on show.
    const down = change(onOneLeg, natural, 60, Infinity, OWN, false)
    const { y } = footing.read(natural).feet.l
    expect(down.find(({ ms }) => ms > 500)!.pose.feet.l.y - y).toBeLessThan(0.05)
  })

  it('brings a foot down from a kick in one step, however far it has to go', () => {
    const kick = standing({ r: [0, 0.4, 0.55] })
    play(500, () => [kick, CLIP])
    const shots = change(kick, standing({ r: [0, 0, -0.3] }))
    // Keeps only the frames in which the hold differs from the one before, the first frame
    // included. A way of 0.85 m must come out as one step and one landing, with no second step
    // between.
    const steps = shots.filter(({ state }, i) => state.feet.r.mode !== shots[i - 1]?.state.feet.r.mode)
    expect(steps.map(({ state }) => state.feet.r.mode)).toEqual(['step', 'pin'])
    expect(steps[1].state.plan).toBe(true)
  })

  it.each([
    ['in her own pose', OWN, 0.055],
    ['in a clip', CLIP, 0.025],
  ])(
    'lowers her pelvis slowly for a leg too short %s, and never raises it during a step',
    (_, options, most) => {
      const wide = standing({ l: [0.3, 0, 0], r: [-0.3, 0, 0] })
      const shots = change(natural, wide, 60, Infinity, options)
      expect(Math.max(...shots.map(({ state }) => state.lowering))).toBeGreaterThan(0.003)
      let before = shots[0].state
      for (const { state } of shots) {
        // `most` is a speed in m/s: 0.055 allows about 0.9 mm a frame, 0.025 about 0.4 mm.
        expect(state.lowering - before.lowering).toBeLessThan((most + 1e-4) / 60)
        if (state.feet.l.moving) expect(state.lowering).toBeGreaterThanOrEqual(before.lowering)
        before = state
      }
    },
  )
})

/**
 * Shin and foot together turn by 140 degrees, far beyond LIES (1.2 radians, about 69 degrees), so
 * these feet count as lying on their backs.
 */
const kneeling = bodyFrames(
  skeleton,
  rest,
  { 'shin.l': ['x', 90], 'shin.r': ['x', 90], 'foot.l': ['x', 50], 'foot.r': ['x', 50] },
  'knees',
)

it.each<[string, Frames, Frames]>([
  ['one stance to another', natural, standing({ l: [0.1, 0, -0.1], r: [0.15, 0, 0.1] })],
  ['a turned stance', natural, bodyFrames(skeleton, rest, { pelvis: ['y', 110] })],
  ['standing to kneeling', natural, kneeling],
  ['kneeling to standing', kneeling, natural],
])('never slides a foot that carries her: %s', (_, from, to) => {
  footing = makeFooting(rig, natural)!
  footing.apply(from, now, OWN)
  let before = footing.read(from)
  for (const { ms, pose } of change(from, to)) {
    for (const side of ['l', 'r'] as const) {
      const [a, b] = [before.feet[side], pose.feet[side]]
      const down = (y: number, was: number, floor: number) => Math.max(y, was) < floor + 0.003
      const { y, ball } = footing.natural.feet[side]
      // Heel and ball are judged apart, and each counts only if it was within 3 mm of its standing
      // height in both frames.
      const slid = [
        down(a.y, b.y, y) ? Math.hypot(a.x - b.x, a.z - b.z) : 0,
        down(a.ball!.y, b.ball!.y, ball!.y) ? Math.hypot(a.ball!.x - b.ball!.x, a.ball!.z - b.ball!.z) : 0,
      ].filter((distance) => distance > 0)
      // A foot may turn about the part that stands, so the smaller way counts: a heel that moves 1
      // mm while the ball swings 8 mm passes. With no part on the floor the list is empty and the
      // result is 0.
      expect(Math.min(...slid, 1) === 1 ? 0 : Math.min(...slid), `${side} at ${ms}`).toBeLessThan(0.003)
    }
    before = pose
  }
  expect(before.feet.l.x).toBeCloseTo(footing.read(to).feet.l.x, 3)
})

it('stands on the balls of her feet in a pose on tiptoe, whose toes are straight', () => {
  const tiptoe = bodyFrames(skeleton, rest, { 'foot.l': ['x', 65], 'foot.r': ['x', 65] })
  const drawn = worldOf(rig, makeFooting(rig, natural)!.apply(tiptoe, now, OWN))
  const flat = worldOf(rig, natural)
  // Only the ankles are turned, so the toes point down with the feet and reach lower than the
  // balls. Set down by the toe tips, the balls would end up too high.
  for (const { ball } of Object.values(rig.legs)) {
    const [up, down] = [drawn, flat].map((world) => world[ball!].elements[13])
    expect(up).toBeCloseTo(down, 2)
  }
})

const onHeels = bodyFrames(
  skeleton,
  rest,
  {
    'thigh.l': ['x', -62],
    'thigh.r': ['x', -62],
    'shin.l': ['x', 148],
    'shin.r': ['x', 148],
    'foot.l': ['x', 60],
    'foot.r': ['x', 60],
  },
  'knees',
)

it.each<[string, readonly Frames[]]>([
  ['down to her heels and up', [natural, onHeels, natural]],
  ['from her knees to her heels and back', [kneeling, onHeels, kneeling]],
  ['up, when she was only half-way down', [natural, onHeels, kneeling, natural]],
])('takes neither toes nor knees through the floor, nor throws her knees about: %s', (_, way) => {
  footing = makeFooting(rig, natural)!
  footing.apply(way[0], now, OWN)
  const kneesIn = (frames: Frames) => {
    const world = worldOf(rig, frames)
    return (['l', 'r'] as const).map((side) =>
      new Vector3().setFromMatrixPosition(world[rig.legs[side].shin[0]]),
    )
  }
  let from = way[0]
  let before = kneesIn(from)
  for (const [k, to] of way.slice(1).entries()) {
    // Only the longest way is cut, at 400 ms in its first two changes. Each change starts from
    // what was drawn last, since a cut leaves her between two poses.
    for (const { ms, drawn, pose } of change(from, to, 60, way.length > 3 && k < 2 ? 400 : Infinity)) {
      from = drawn
      const knees = kneesIn(drawn)
      for (const [i, side] of (['l', 'r'] as const).entries()) {
        expect(pose.feet[side].edge, `${side} toes at ${ms}`).toBeGreaterThan(-0.025)
        expect(knees[i].y, `${side} knee at ${ms}`).toBeGreaterThan(0.04)
        expect(knees[i].distanceTo(before[i]), `${side} knee's pace at ${ms}`).toBeLessThan(0.1)
      }
      before = knees
    }
  }
})

it.each([0.1, 0.25, 0.4, 0.6])('goes on from a step that another change cuts short after %f s', (seconds) => {
  const [aside, ahead] = [standing({ l: [0.25, 0, 0], r: [0.2, 0, 0] }), standing({ l: [0, 0, 0.15] })]
  for (const [from, first, next] of [
    [natural, aside, natural],
    [kneeling, natural, ahead],
    [aside, natural, kneeling],
  ]) {
    footing = makeFooting(rig, natural)!
    footing.apply(from, now, OWN)
    const begun = change(from, first, 60, seconds * 1000)
    const shots = change(begun.at(-1)!.drawn, next)
    // Starts with the last frame before the cut, so the first frame of the new change is held to
    // the same 5 cm.
    let before = begun.at(-1)!.pose
    for (const { ms, pose } of shots) {
      for (const side of ['l', 'r'] as const) {
        const [a, b] = [before.feet[side], pose.feet[side]]
        expect(Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z), `${side} at ${ms}`).toBeLessThan(0.05)
      }
      before = pose
    }
    expect(before.feet.l.z).toBeCloseTo(footing.read(next).feet.l.z, 2)
  }
})

it.each(['drawn', 'given'] as const)(
  'keeps her hips where a long step has taken them when something else goes on from what was %s',
  (last) => {
    const begun = change(natural, standing({ l: [0.4, 0, 0], r: [-0.4, 0, 0] }), 60, 900).at(-1)!
    expect(begun.state.lowering).toBeGreaterThan(0.015)
    // Ten milliseconds make a single frame. The drawn frames already have her hips lowered and the
    // given ones don't, yet neither may move them by 2 cm at once.
    const [next] = play(10, () => [begun[last], { ...OWN, key: 'director', ground: false }])
    expect(next.pose.hips.l.distanceTo(begun.pose.hips.l)).toBeLessThan(0.02)
  },
)

it.each<[string, FootingOptions]>([
  ['a clip', CLIP],
  ['one of her own poses', OWN],
])('lets her legs settle into %s that has them far away', (_, options) => {
  const kick = bodyFrames(skeleton, rest, { 'thigh.r': ['x', -80], 'shin.r': ['x', 20] })
  let before = play(900, () => [kick, { ...CLIP, key: 'clip:kick:0' }]).at(-1)!.pose
  // The source jumps from the kick to the natural pose in one frame and without a goal, so the way
  // between has to come from the footing itself.
  const shots = play(1500, () => [natural, options])
  for (const { ms, pose } of shots) {
    const [a, b] = [before.feet.r, pose.feet.r]
    expect(Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z), `at ${ms}`).toBeLessThan(0.08)
    before = pose
  }
  expect(before.feet.r.y).toBeCloseTo(footing.natural.feet.r.y, 3)
  expect(footing.busy()).toBe(false)
})

it('moves a leg no faster than a person does, wherever it is told to be', () => {
  const kick = bodyFrames(skeleton, rest, { 'thigh.r': ['x', -80], 'shin.r': ['x', 20] })
  const right = ({ drawn }: Shot) => worldOf(rig, drawn)[rig.legs.r.foot[0]].elements.slice(12, 15)
  const shots = play(600, (ms) => [ms < 300 ? natural : kick, { ...OWN, mode: 'walk' }])
  for (const [i, shot] of shots.slice(1).entries()) {
    const [a, b] = [right(shots[i]), right(shot)]
    expect(Math.hypot(...a.map((x, k) => x - b[k])), `at ${shot.ms}`).toBeLessThan(0.08)
  }
  // Once the leg has caught up with its source, walking frames pass through untouched.
  expect(shots.at(-1)!.drawn).toBe(kick)
})

it('lays a hand and a foot on the floor that a blend has in it', () => {
  const sunk = lifted(bodyFrames(skeleton, rest, { 'thigh.l': ['x', -90] }, 'seat'), -0.06)
  const lowest = (frames: Frames) => Math.min(...worldOf(rig, frames).map(({ elements }) => elements[13]))
  const drawn = footing.apply(sunk, now + 16, CLIP)
  expect(lowest(sunk)).toBeLessThan(-0.02)
  expect(lowest(drawn)).toBeGreaterThan(0)
})

describe('a clip', () => {
  it.each([
    ['steps after a foot that it moved 4 cm over the floor', 0.04, 1],
    ['leaves a foot that it moved 3 cm', 0.03, 0],
  ])('%s', (_, away, steps) => {
    const moved = standing({ l: [away, 0, 0] })
    const shots = play(1200, () => [moved, CLIP])
    // A foot that is away from its pin is not followed at once: at 150 ms it still stands, even
    // where a step comes later.
    expect(shots.find(({ ms }) => ms > 140)!.state.feet.l.mode).toBe('pin')
    expect(shots.at(-1)!.state.steps).toBe(steps)
  })

  it('takes along a foot that it lifts, and plants it where it comes down', () => {
    const path = (ms: number) => Math.min(1, ms / 600)
    // The foot rises 10 cm and goes 20 cm ahead within 600 ms. In the first frame it is only about
    // 9 mm up and 6 mm on, which still leaves it pinned.
    const shots = play(900, (ms) => [
      standing({ r: [0, 0.1 * Math.sin(Math.PI * path(ms)), 0.2 * path(ms)] }),
      CLIP,
    ])
    expect(shots[0].state.feet.r.mode).toBe('pin')
    expect(shots.some(({ state }) => state.feet.r.mode === 'follow')).toBe(true)
    const { state, pose } = shots.at(-1)!
    expect(state.feet).toMatchObject({ l: { mode: 'pin' }, r: { mode: 'pin' } })
    expect(footing.read(standing({ r: [0, 0, 0.2] })).feet.r.z - pose.feet.r.z).toBeLessThan(0.0125)
  })

  it('jumps with both feet', () => {
    const shots = play(700, (ms) => [lifted(natural, 0.2 * Math.sin((Math.PI * ms) / 700)), CLIP])
    // Frame 20 is at 350 ms, the top of the jump, 20 cm up; the last one is back on the floor.
    expect(shots[20].state.free).toBe(true)
    expect(shots.at(-1)!.state.free).toBe(false)
  })

  it('takes a foot along that was stepping when she jumped', () => {
    const aside = standing({ l: [0.2, 0, 0] })
    // `unit` clamps, so she stands still until 250 ms, then rises 60 cm in 300 ms while drifting
    // back by 1 m a second.
    const leap = (ms: number) => lifted(aside, 0.6 * unit(ms / 300), -unit(ms / 1000))
    const shots = play(1000, (ms) => [leap(ms - 250), CLIP])
    expect(shots.find(({ ms }) => ms > 250)!.state.feet.l.mode).toBe('step')
    const off = shots.map(({ ms, pose }) => {
      const { l } = footing.read(leap(ms - 250)).feet
      return Math.hypot(l.x - pose.feet.l.x, l.z - pose.feet.l.z)
    })
    // Index 36 is at about 617 ms, some 370 ms after she takes off: by then the foot must have
    // joined its source.
    expect(Math.max(...off.slice(36))).toBeLessThan(0.02)
  })

  it('forgets the foot she stood on when a walk is cut short', () => {
    const walkIn = { swing: 'l', ms: 50, pace: 1 } as const
    play(50, () => [natural, { ...CLIP, mode: 'walk', walkIn }])
    const elsewhere = standing({ l: [0.3, 0, 0], r: [0.3, 0, 0] })
    const next = { ...CLIP, key: 'clip:y:0' }
    play(3000, () => [elsewhere, next])
    expect(footing.apply(elsewhere, now + 16, { ...next, mode: 'walk' })).toBe(elsewhere)
  })

  it('gets her legs back once her feet have stepped to it', () => {
    // The left foot is 12 cm off and has to step; the right one is 3 mm off and is let go without
    // one.
    const elsewhere = standing({ l: [0.12, 0, 0], r: [0.003, 0, 0] })
    const shots = play(2000, () => [elsewhere, { ...CLIP, release: true }])
    expect(shots.at(-1)!.state).toMatchObject({ free: true, steps: 1 })
    expect(footing.apply(elsewhere, now + 16, { ...CLIP, release: true })).toBe(elsewhere)
  })
})

it('turns her on the spot by steps, each foot keeping its place meanwhile', () => {
  const facing = (ms: number) => Math.min(ms / 1000, 1.2)
  // Gives the footing a facing to start from, so that the turn is measured from 0.
  footing.apply(natural, now, { ...OWN, facing: 0 })
  const shots = play(3000, (ms) => [natural, { ...OWN, facing: facing(ms), pivot: { x: 0, z: 0 } }])
  expect(shots.at(-1)!.state.steps).toBeGreaterThan(2)
  // The stage goes round her: what lies still on it turns with her facing in her own space.
  const onStage = ({ ms, pose }: Shot, side: Side) => {
    const { x, y, z } = pose.feet[side]
    return new Vector3(x, y, z).applyAxisAngle(new Vector3(0, 1, 0), -facing(ms))
  }
  for (const [k, shot] of shots.entries()) {
    for (const side of ['l', 'r'] as const) {
      // Only pairs of frames that both have the foot pinned count. The first frame has none before
      // it, and the optional access makes that pair fail the check.
      const planted = [shots[k - 1], shot].every((at) => at?.state.feet[side].mode === 'pin')
      if (planted) expect(onStage(shot, side).distanceTo(onStage(shots[k - 1], side))).toBeLessThan(0.001)
    }
  }
  expect(footing.busy()).toBe(false)
})
