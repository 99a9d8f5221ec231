/*
 * Plays short acts on `ACTOR` and measures where the joints end up, in metres. Each case writes
 * timed beats, has `perform` turn them into frames, and checks distances or coordinates of a few
 * joints; the last passes the whole motion to `touchFaults`. No act sets `fps`, so the default of
 * 30 holds and frame n shows the moment n / 30 s.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { ACTOR } from '../../sarah/actor'
import { BODY } from '../../sarah/shape'
import { bodyField } from '../body-field'
import { type Act, type HandTo, perform } from './act'
import { touchFaults } from './touch'

/**
 * Performs the whole act anew on each call, so two joints of one act come from separate but equal
 * runs and their frames match by index.
 */
const path = (act: Act, joint: string): Vector3[] =>
  perform(ACTOR, act).frames.map(({ at }) => at[ACTOR.find(joint)]!)

const farthest = (places: readonly Vector3[], from: Vector3) =>
  Math.max(...places.map((place) => place.distanceTo(from)))

describe('a person who acts', () => {
  it('keeps her feet where they stand and her legs as long as they are, however her body moves', () => {
    const act: Act = {
      seconds: 1,
      beats: [
        [0.3, { body: { x: 8, y: -12, turn: 20, tilt: 6 } }],
        [0.6, { body: { x: -8, y: 6, z: 5, pitch: 15 } }],
      ],
    }
    for (const side of ['l', 'r']) {
      const ankle = path(act, `foot.${side}`)
      const knee = path(act, `c_leg_stretch.${side}`)
      const shin = knee.map((at, i) => at.distanceTo(ankle[i]!))
      expect(farthest(ankle, ankle[0]!)).toBeLessThan(0.002)
      expect(Math.max(...shin) - Math.min(...shin)).toBeLessThan(1e-4)
    }
  })

  it('leans over the foot that stays before the other leaves the floor', () => {
    const act: Act = {
      seconds: 3,
      beats: [
        [1, { footL: { y: 0 } }],
        [1.2, { footL: { y: 12 } }],
        [1.8, { footL: { y: 12 } }],
        [2, { footL: { y: 0 } }],
      ],
    }
    const [hips, foot] = [path(act, 'root.x'), path(act, 'foot.r')]
    // Positive while her hips are to the left of her right foot, as x grows to her left. The index
    // must be whole: 1.5 s gives frame 45.
    const beside = (seconds: number) => hips[30 * seconds]!.x - foot[30 * seconds]!.x
    expect(beside(0)).toBeGreaterThan(0.11)
    // The left foot still stands at 1 s, so her weight must have shifted by then.
    expect(beside(1)).toBeLessThan(0.1)
    expect(beside(1.5)).toBeLessThan(0.07)
    expect(beside(3)).toBeCloseTo(beside(0), 3)
  })

  it('opens her arms to the viewer where they would leave the picture of a phone at its sides', () => {
    // Without `on` the place goes along with her chest and no grip forms, which leaves the arm
    // free to be moved into the picture.
    const wide: HandTo = { at: [0.65, 1.25, 0.1], bend: [0.1, -0.7, -1] }
    const tip = path(
      {
        seconds: 1.4,
        beats: [
          [0.5, { handL: wide }],
          [1, { handL: wide }],
        ],
      },
      'middle3.l',
    )
    expect(Math.max(...tip.map(({ x }) => x))).toBeLessThan(0.48)
    expect(tip[22]!.z).toBeGreaterThan(0.3)
  })

  it('holds on to a place on the stage while her body moves, and lets go of it', () => {
    const place: HandTo = { on: 'stage', at: [0.25, 1.05, 0.25], bend: [0.6, -0.4, -1] }
    const act: Act = {
      seconds: 2,
      beats: [
        [0.5, { handL: place }],
        [1, { body: { x: 6, turn: 15 } }],
        [1.4, { handL: place }],
        [1.9, { handL: null }],
      ],
    }
    const hand = path(act, 'hand.l')
    // Frames 15 to 42 run from 0.5 s to 1.4 s, between the two beats that name the place. The body
    // beat at 1 s says nothing of the hand, so it doesn't break the hold.
    expect(farthest(hand.slice(15, 43), new Vector3(...place.at))).toBeLessThan(0.002)
    expect(hand.at(-1)!.distanceTo(hand[0]!)).toBeLessThan(0.01)
  })

  it('keeps a hand on her hip while her hips swing', () => {
    const hip: HandTo = { on: 'hips', at: [0.25, 1.02, 0], bend: [1, 0.1, -0.75] }
    const act: Act = {
      seconds: 1.6,
      beats: [
        [0.4, { handL: hip }],
        [0.8, { body: { x: 6, turn: 20, tilt: 5 }, spine: { turn: -25, tilt: -8 } }],
        [1.5, { handL: hip }],
      ],
    }
    const [hand, thigh] = [path(act, 'hand.l'), path(act, 'c_thigh_twist.l')]
    // The slice starts at frame 12 (0.4 s), hence `i + 12` to compare both joints at the same
    // moment.
    const away = hand.slice(12, 45).map((at, i) => at.distanceTo(thigh[i + 12]!))
    expect(Math.max(...away) - Math.min(...away)).toBeLessThan(0.003)
  })

  it('is told when a hand goes through her', () => {
    const reach = (z: number): Act => ({
      seconds: 1,
      beats: [[0.5, { handR: { at: [-0.06, 1.15, z], bend: [-1, -0.4, 0] } }]],
    })
    const found = (z: number) => touchFaults('reach', ACTOR, perform(ACTOR, reach(z)), bodyField(BODY))
    expect(found(0.26)).toEqual([])
    expect(found(0.05)).toEqual([expect.stringMatching(/^reach: .*\.r in her trunk, .* cm deep/)])
  })
})
