/*
 * Drives the director against a body built from bones alone, with page times passed in by hand,
 * and checks what is drawn as well as what the director says it holds. Most cases set a pose, run
 * frames for longer than the way takes, and then let go, break off or restore. Each test gets a
 * new avatar, options and director, while the bones, the rest frames and the bow are shared and
 * only read.
 */
import { Matrix4 } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { authored, bodyAvatar, bodyFrames, boneModel, posedBones, restOf } from '../../test/fixtures/body'
import { Avatar3DOptions } from '../options/avatar3d-options'
import type { Avatar3D } from '../renderer/avatar3d'
import type { FrameState } from '../renderer/frame-state'
import { type Frames, parts, sameFrames } from '../skeleton/frames'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import { AvatarPoseDirector } from './avatar-pose-director'
import { angleDistance, type JointAngles, zeroAngles } from './body/joint-angles'
import { FINGER_SHAPES } from './body/pose-edit'
import { generationState } from './written/fit-numbers'
import { JointedPoses } from './written/jointed-poses'
import { AS_SHE_IS } from './written/pose-in-words'
import { ToldPoses } from './written/told-poses'

const bones = posedBones(boneModel())
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const bow = authored(bones, bodyFrames(skeleton, rest, { spine3: ['x', 30] }), { id: 'bow', group: 'body' })
/**
 * Looks aside and has contact with the audience, so that a pose taking over her head shows. Tests
 * compare it by identity: untouched means this very object.
 */
const STATE: FrameState = { reduce: false, gaze: { x: 0.4, y: 0 }, audienceContact: true }

let avatar: Avatar3D
let options: Avatar3DOptions
let director: AvatarPoseDirector

function create(model = boneModel(), poses = [bow]): void {
  avatar = bodyAvatar(model)
  const things = { outfits: [], props: [], accessories: [] }
  options = new Avatar3DOptions(avatar, { version: 1, rest: restOf(model), poses, ...things })
  avatar.options = options
  // The director's constructor throws for an avatar without options, so they have to be assigned
  // first.
  director = new AvatarPoseDirector(avatar)
  avatar.poseDirector = director
}

beforeEach(() => create())

function raised(side: 'l' | 'r', raise = 100): JointAngles {
  const angles = zeroAngles()
  angles[side].shoulder = { raise, plane: 90, rot: 0 }
  return angles
}

/** Runs her body's frames, 60 a second. */
function live(from: number, ms: number, reduce = false): void {
  for (let now = from; now <= from + ms; now += 1000 / 60) options.update(now, reduce)
}

/**
 * Read back from the frames that her body shows, not from the angles that were asked for.
 */
const shownAngles = () => director.anatomy.body.read(options.current)
const isAt = (frames: Frames) => sameFrames(options.current, frames)

describe('a held pose', () => {
  it('is reached evenly, held, and left for where she was before the first of several', () => {
    const before = options.current
    director.setAnatomical(raised('l'), { now: 0 })
    let last = shownAngles()
    for (let now = 0; now <= 2400; now += 1000 / 60) {
      options.update(now, false)
      const next = shownAngles()
      // A bound for each single frame: the arm has a raise of 100 to cover, and must not do it in
      // a leap.
      expect(angleDistance(last, next)).toBeLessThan(4)
      last = next
    }
    expect(director.transition).toBeNull()
    expect(shownAngles().l.shoulder.raise).toBeCloseTo(100, 3)
    // Set while the first pose is still held, so the director keeps the place from before that
    // one. Clearing half-way to the second must lead back there, not to the first.
    director.setAnatomical(raised('r'), { now: 3000 })
    live(3000, 1000)
    expect(director.transition).not.toBeNull()
    director.clear(4000)
    live(4000, 2400)
    expect(director.held).toBeNull()
    expect(isAt(before)).toBe(true)
    // With nothing held and no way left, the director reports that it drew nothing.
    expect(director.update(7000)).toBe(false)
  })

  it('is there at once for whoever wants less motion', () => {
    director.setAnatomical(raised('l'), { now: 0 })
    // Less motion puts the way at its end in the first frame, so a single update is enough.
    options.update(0, true)
    expect(director.transition).toBeNull()
    expect(shownAngles().l.shoulder.raise).toBeCloseTo(100, 3)
  })

  it('doesn’t keep the fist of the one before', () => {
    const closed = bones.map(({ name, rest }) =>
      name === 'index2.l' ? parts(rest.m.clone().multiply(new Matrix4().makeRotationX(1.2))) : rest,
    )
    const hands = [closed, rest].map((frames, i) =>
      authored(bones, frames, { id: `hand${i}`, label: ['Fist', 'Flat'][i], group: 'leftHand' }),
    )
    create(boneModel(), hands)
    const index = bones.findIndex(({ name }) => name === 'index2.l')
    // The second pose names no fingers, yet the left hand was curled by the first, so the director
    // adds the relaxed shape for it. The joint opens from 1.2 to 0.24 radians: loosely bent, not
    // flat like the rest frame.
    const bends = [{ l: FINGER_SHAPES.fist }, {}].map((fingers) => {
      director.setAnatomical(zeroAngles(), { now: 0, fingers })
      options.update(0, true)
      return options.current[index].q.angleTo(rest[index].q)
    })
    expect(bends[0]).toBeCloseTo(1.2, 3)
    expect(bends[1]).toBeCloseTo(0.24, 3)
  })

  it('gives way at once to whatever takes her over, which finds her on the way to her own stance', () => {
    director.setAnatomical(raised('l'), { now: 0 })
    live(0, 500)
    // Unlike `clear`, this starts no way of the director's own. It drops everything and has the
    // options begin their own change of stance, whose target is checked below.
    director.release()
    expect([director.held, director.transition, director.base]).toEqual([null, null, null])
    expect(options.transition?.target).toSatisfy((frames: Frames) => sameFrames(frames, options.idle))
  })

  it('goes back to her stance, not to the middle of a clip that was cut short for it', () => {
    options.select({ body: 'bow' }, 0)
    live(0, 2000)
    // Stands in for a frame of a clip. The director notes her chosen stance as the place to return
    // to, not the frame shown, so this bent forearm must not come back.
    options.show(bodyFrames(skeleton, rest, { 'forearm.l': ['x', -90] }), 2000, { key: 'clip:wave:0' })
    director.setAnatomical(raised('l'), { now: 2000 })
    live(2000, 3000)
    director.clear(5000)
    live(5000, 3000)
    expect(isAt(options.targetFor(bow))).toBe(true)
  })

  // The rows hold functions because the table is built before `beforeEach` has made an avatar and
  // a director; they run only inside the test.
  it.each([
    ['made', () => director.setAnatomical(raised('l'), { now: 0 })],
    [
      'told in words',
      () => new JointedPoses(avatar, director).setJointed(skeleton.read(rest), 'Straight', { now: 0 }),
    ],
  ])('straightens toes that a clip had bent when it is %s', (_, hold) => {
    const toes = bones.findIndex(({ name }) => name === 'toes_01.l')
    const bent = parts(rest[toes].m.clone().multiply(new Matrix4().makeRotationX(-1.3)))
    options.show(rest.with(toes, bent), 0, { key: 'clip:sit:0' })
    hold()
    live(0, 3000)
    expect(options.current[toes].q.angleTo(rest[toes].q)).toBeLessThan(0.01)
  })

  it('comes back after a preview over it is dropped', () => {
    director.setAnatomical(raised('l'), { now: 0, description: 'Up' })
    live(0, 3000)
    // Holds the pose along with the place from before it. Without that place, the `clear` at 7000
    // would have nowhere to lead her back to.
    const snapshot = director.snapshot()
    director.setAnatomical(raised('r'), { now: 3000 })
    live(3000, 400)
    director.restore(snapshot, 3400)
    live(3400, 3000)
    expect(director.held).toMatchObject({ description: 'Up' })
    expect(shownAngles().l.shoulder.raise).toBeCloseTo(100, 3)
    director.clear(7000)
    live(7000, 3000)
    expect(isAt(options.idle)).toBe(true)
  })

  it('is left all the way, also when she is let go once more on it', () => {
    director.setAnatomical(raised('l'), { now: 0 })
    live(0, 3000)
    director.clear(3000)
    live(3000, 500)
    // The first `clear` has already given up the place to return to, but its way is still running.
    // The second must leave that way alone, or she would stop in between.
    director.clear(3500)
    live(3500, 3000)
    expect(isAt(options.idle)).toBe(true)
  })

  it('stays as far as she came when its way breaks off, and nothing is worked out from there', () => {
    const poses = new JointedPoses(avatar, director)
    director.setAnatomical(raised('l'), { now: 0 })
    live(0, 400)
    const reached = director.frames!
    const broken = () => {
      throw new Error('No way on.')
    }
    // Only the sampling is replaced, so the way fails on its next frame before its end. The
    // director then drops the way, keeps the last frame reached, and still counts the pose as
    // held.
    director.transition = { ...director.transition!, sample: broken }
    live(400, 1000)
    expect([director.held?.body, director.transition]).toEqual(['anatomical', null])
    expect(isAt(reached)).toBe(true)
    expect(() => generationState(poses, AS_SHE_IS)).toThrow('stopped before completion')
    // The way back that starts here wipes the error of the broken one, so a pose can be worked out
    // again.
    director.clear(2000)
    expect(() => generationState(poses, AS_SHE_IS)).not.toThrow()
  })

  it('that she takes by herself leaves her the one that was chosen for her, also on the way there', () => {
    // The bow's target goes through the same reading and solving as the final frames below, so
    // that both sides carry the same rounding.
    const bent = skeleton.solve(skeleton.read(options.targetFor(bow))).get('spine5')!.q
    options.select({ body: 'bow' }, 0)
    // Stops on the way to the bow: the reaction has to build on the stance she was going to, not
    // on the half-bent one she shows.
    live(0, 200)
    expect(new ToldPoses(new JointedPoses(avatar, director)).react('attentive', 200)).toBe(true)
    live(200, 3000)
    const spine = skeleton.solve(skeleton.read(options.current)).get('spine5')!.q
    expect(spine.angleTo(bent)).toBeLessThan(0.02)
    expect(director.head.roll).toBeCloseTo(-0.065)
  })

  it('has her head, unless a clip is on its way', () => {
    expect(director.renderState(STATE, 0)).toBe(STATE)
    director.setAnatomical(raised('l'), { now: 0 })
    expect(director.renderState(STATE, 0)).toMatchObject({ audienceContact: false, bodyMotion: false })
    // A clip that is merely pending already counts as having her, although the pose is still on
    // its way.
    avatar.motion = { active: null, pending: {} } as unknown as Avatar3D['motion']
    expect(director.renderState(STATE, 0)).toBe(STATE)
  })
})

it('refuses a body without feet, and leaves her as she is', () => {
  const model = boneModel()
  for (const side of ['l', 'r']) model.getObjectByName(`foot.${side}`)!.name = `stump.${side}`
  create(model, [])
  // The way is worked out before any field is written, so the error leaves no half-set pose
  // behind.
  expect(() => director.setAnatomical(raised('l'))).toThrow('does not have a body that can be posed')
  expect([director.held, director.transition, director.base]).toEqual([null, null, null])
})
