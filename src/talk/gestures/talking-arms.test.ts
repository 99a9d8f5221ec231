/*
 * Runs a whole talker frame by frame and checks what can be seen of the arms: where the wrists
 * are, which way the palms face and how far a wrist moves from one frame to the next. Gestures are
 * queued ahead on the talker's own clock and the run is then carried up to their apex or past it,
 * so the queued times and the lengths of the runs depend on each other. Some checks also read the
 * talk's own state, such as hand shape, waiting gestures and played clips.
 */
import { Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { TALKING, type Talker, talker } from '../../../test/fixtures/talker'
import { worldPlace } from '../../hands/turns'
import type { Side } from '../../skeleton/sides'
import { turnPalm } from './beat-arm'
import type { GestureEntry } from './gesture-entry'

/**
 * A new vector for each call, so a caller may keep it or subtract from it.
 */
const wristOf = ({ avatar }: Talker, side: Side) => worldPlace(avatar.bones.hand[side]!, new Vector3())

/**
 * The normal is in the hand's own axes; the clone keeps the model's vector as it was while the
 * world rotation is applied.
 */
function palmOf({ avatar }: Talker, side: Side): Vector3 {
  const { palmNormal, hand } = avatar.handLayer!.primary.find((model) => model.side === side)!
  return palmNormal.clone().applyQuaternion(hand.getWorldQuaternion(new Quaternion()))
}

/** Queues a gesture that peaks in so many seconds. */
function gesture(her: Talker, wish: Partial<GestureEntry>, ahead = 1): number {
  // `now` counts milliseconds, a gesture's times are seconds.
  const apex = her.now() / 1000 + ahead
  her.talk.gestures([{ gesture: 'open', t0: apex - 0.3, t1: apex + 1, apex, text: '', side: 'r', ...wish }])
  return apex
}

/** Speaking, and how far her right wrist moves between two frames at the most, metres. */
async function farthestMove(her: Talker, seconds: number, each = () => {}): Promise<number> {
  let farthest = 0
  // Read before the first frame, so that a leap into that frame counts too.
  let last = wristOf(her, 'r')
  await her.run(seconds, { speaking: true }, () => {
    each()
    const now = wristOf(her, 'r')
    farthest = Math.max(farthest, now.distanceTo(last))
    last = now
  })
  return farthest
}

describe('her arms while she talks', () => {
  it('show a number to the viewer on the word, and hold it up to the next one', async () => {
    const her = talker()
    her.talk.preload()
    await her.run(1)
    await her.run(2, { speaking: true })
    // With n as the time now, this one peaks at n + 1 and lasts to n + 3, just where the next one
    // peaks after its start at n + 2.7.
    const one = gesture(her, { gesture: 'count', count: 1, hold: 2, t1: her.now() / 1000 + 3 })
    gesture(her, { gesture: 'count', count: 2 }, 3)
    await farthestMove(her, 1)
    expect(her.now() / 1000).toBeCloseTo(one, 1)
    const shoulder = her.talk.bodyFrame()!.shoulder.r
    // For a unit normal z is a cosine: above 0.7 the palm is within about 46 degrees of facing the
    // viewer.
    expect(palmOf(her, 'r').z).toBeGreaterThan(0.7)
    let lowest = 1
    let readable = 1
    // Ends at n + 2.9, past the start of the second count but short of its apex: the fingers must
    // show two by then, and the hand may not have dropped on the way.
    await farthestMove(her, 1.9, () => {
      lowest = Math.min(lowest, wristOf(her, 'r').y - shoulder.y)
      readable = Math.min(readable, palmOf(her, 'r').z)
    })
    expect(readable).toBeGreaterThan(0.7)
    expect(lowest).toBeGreaterThan(-0.15)
    expect(her.talk.hands.r.shape).toBe('count2')
  })

  it('reach for what a clause means, and come back without a jump', async () => {
    const her = talker()
    her.talk.setStyle('procedural')
    her.talk.preload()
    await her.run(1)
    await her.run(1.5, { speaking: true })
    gesture(her, { gesture: 'open' })
    const farthest = await farthestMove(her, 1.2)
    const { fwd, mid } = her.talk.bodyFrame()!
    for (const side of ['l', 'r'] as const) {
      // The distance in front of her middle, measured along `fwd`. Both arms must reach, though
      // the gesture was queued with side "r".
      expect(wristOf(her, side).sub(mid).dot(fwd)).toBeGreaterThan(0.2)
      expect(palmOf(her, side).y).toBeGreaterThan(0.4)
    }
    // The first stretch holds the way out, these 3 s the way back; one limit covers both.
    expect(Math.max(farthest, await farthestMove(her, 3))).toBeLessThan(0.06)
    await her.run(3.1)
    expect(her.talk.meaning).toEqual([])
    expect(her.talk.quiet(her.now())).toBe(true)
  })

  it('turn both palms up for a positive turn, wherever the arm is', () => {
    const her = talker({})
    for (const bend of [-90, 0]) {
      her.options.write(her.frames({ 'forearm.l': ['x', bend], 'forearm.r': ['x', bend] }))
      for (const arm of her.avatar.handLayer!.arms) {
        const { side } = arm.hand
        const before = palmOf(her, side)
        // From the little finger to the index finger, turned into world axes before the turn moves
        // the wrist. The palm has to swing to this side, which holds for a bent and a straight
        // elbow alike.
        const thumb = arm.hand.knuckles.index.clone().sub(arm.hand.knuckles.pinky)
        thumb.applyQuaternion(arm.wrist.getWorldQuaternion(new Quaternion()))
        turnPalm(arm, 10)
        expect(palmOf(her, side).sub(before).dot(thumb)).toBeGreaterThan(0)
      }
    }
  })

  it('are given up in the same frame to a pose or to another clip, and nothing leaps', async () => {
    const her = talker(TALKING)
    her.talk.preload()
    await her.run(1)
    await her.run(2, { speaking: true })
    gesture(her, { gesture: 'chest' }, 0.8)
    expect(await farthestMove(her, 1)).toBeLessThan(0.1)
    her.avatar.poseDirector = { held: {}, transition: null, update: () => false } as never
    // A single frame: the hands must be handed over at once, though the gesture still had most of
    // a second to go.
    expect(await farthestMove(her, 1 / 60)).toBeLessThan(0.1)
    expect(her.talk.busy()).toBe(true)
    expect(her.avatar.handLayer!.gestures).toEqual({ l: null, r: null })
    // While something else has her body the trunk's torso channels go to zero, but the head still
    // follows the beats. Forcing "nod" gives a full nod, which other variants make only by chance.
    her.talk.planner.add(her.now() / 1000 + 0.4, 1, { forceVariant: 'nod' })
    let nod = 0
    await her.run(0.8, { speaking: true }, (output) => {
      nod = Math.max(nod, output!.head.pitch)
    })
    expect(nod).toBeGreaterThan(0.01)
    her.avatar.poseDirector = null
    her.motion.play('dance')
    expect(await farthestMove(her, 2)).toBeLessThan(0.1)
  })
})

describe('whole clips', () => {
  it('follow each other, show as authored, and never the same three times', async () => {
    const her = talker(TALKING)
    her.talk.preload()
    her.talk.setStyle('clips')
    expect(her.talk.motionChoices()).toHaveLength(3)
    await her.run(1)
    const now = her.now() / 1000
    // The 60 s span outlasts the 26 s run, so the ranking holds throughout.
    her.talk.rankMotions(['agree-gesture', 'stand-and-chat', 'dance'], { t0: now, t1: now + 60 })
    await her.run(26, { speaking: true }, () => {
      if (her.motion.active) expect(her.talk.untouched(her.now())).toBe(true)
    })
    // The best ranked clip may come twice running; then the second must step in before the first
    // returns.
    expect(her.talk.played).toEqual(['agree-gesture', 'agree-gesture', 'stand-and-chat', 'agree-gesture'])
    await her.run(1.6)
    expect(her.motion.active).toBeNull()
  })
})
