/*
 * Runs her talking body through stretches of speech and silence and looks at what comes out: the
 * active clip with its weight and rate, the planned strokes, the turn of her chest and the pitch
 * of her head. Clips have to follow her voice, give way to other motion and stop when she is
 * interrupted or should keep still. The second group asks when a held pose should be left for her
 * words. Voice and stroke times are in seconds, while `now`, `cutOff` and `poseToLeave` count in
 * milliseconds.
 */
import { Quaternion } from 'three'
import { describe, expect, it } from 'vitest'
import { TALKING, talker } from '../../test/fixtures/talker'

/**
 * Overwritten at each step to spare an allocation, so a value that must last has to be copied out
 * of it.
 */
const turn = new Quaternion()

describe('her body while she talks', () => {
  it('takes up a clip with her words, holds it between turns and lets it go', async () => {
    const { talk, motion, run } = talker()
    talk.preload()
    await run(1)
    await run(0.2, { speaking: true })
    expect(motion.active).toBeNull()
    await run(2, { speaking: true })
    const clip = motion.active!
    expect(clip.talk).toBe(true)
    expect(clip.weight).toBeGreaterThan(0.9)

    // After 2.9 s without speech the clip is still the active one, stopped at rate 0 and almost
    // without weight, so new words can take it up again. The 3.5 s further down are long enough to
    // let it go.
    await run(2.9)
    expect(motion.active?.rate).toBe(0)
    expect(motion.active?.weight).toBeLessThan(0.02)
    expect(talk.animating(0)).toBe(true)
    await run(0.5, { speaking: true })
    expect(motion.active?.rate).toBe(1)
    await run(3.5)
    expect(motion.active).toBeNull()
    await run(1)
    expect(talk.quiet(1e6)).toBe(true)
  })

  it('sets out with her first word where more is known to come, with all of the clip', async () => {
    const { talk, motion, now, run } = talker()
    talk.preload()
    await run(1)
    // With the second argument true, 0.05 s is enough for nearly full weight; in the case before,
    // 0.2 s of speech had not yet started a clip.
    talk.voice(now() / 1000, true)
    await run(0.05)
    expect(motion.active?.talk).toBe(true)
    expect(motion.active?.weight).toBeGreaterThan(0.9)
  })

  it('takes her trunk along in the middle of a turn of her head, without a jolt', async () => {
    const { avatar, talk, run } = talker()
    talk.preload()
    await run(1)
    talk.answers('Well, let me see')
    await run(0.5)
    const chest = avatar.bones.chest!
    const before = new Quaternion()
    let fastest = 0
    let farthest = 0
    const rest = chest.getWorldQuaternion(new Quaternion())
    await run(2.5, { speaking: true }, () => {
      chest.getWorldQuaternion(turn)
      // A fresh quaternion has w = 1, so the first step is left out: there is no earlier turn to
      // compare it with. The later ones give the angle from step to step, which must stay under
      // 0.6 degrees.
      if (before.w !== 1) fastest = Math.max(fastest, turn.angleTo(before))
      farthest = Math.max(farthest, turn.angleTo(rest))
      before.copy(turn)
    })
    expect((farthest * 180) / Math.PI).toBeGreaterThan(1)
    expect((fastest * 180) / Math.PI).toBeLessThan(0.6)
  })

  it('talks in ever new phrases, joined smoothly', async () => {
    const { talk, motion, run } = talker()
    talk.preload()
    await run(1)
    const phrases: string[] = []
    const clips = new Set<string>()
    await run(25, { speaking: true }, () => {
      // Counts a phrase when its key differs from the last one, so a phrase that goes on over many
      // steps is counted once. The same key may come back later.
      const key = talk.phrase?.key
      if (!key || key === phrases.at(-1)) return
      phrases.push(key)
      clips.add(motion.active!.id)
      // Blends of 0.8 are left out of the range; the other joins must take between 0.22 and 0.38.
      if (talk.clip!.blend !== 0.8) {
        expect(talk.clip!.blend).toBeGreaterThanOrEqual(0.22)
        expect(talk.clip!.blend).toBeLessThanOrEqual(0.38)
      }
    })
    expect(clips.size).toBe(Object.keys(TALKING).length)
    expect(phrases.length).toBeGreaterThan(12)
  })

  it('only nods while something else has her body', async () => {
    const { talk, motion, options, run } = talker()
    talk.preload()
    await run(1)
    await run(2, { speaking: true })
    motion.play('dance')
    await run(0.1, { speaking: true })
    expect(motion.active?.id).toBe('dance')
    expect(talk.busy()).toBe(true)
    // The forced nod lies 0.5 s after her last voice, inside the 1 s run that follows. The pitch
    // of her head must move although the dance keeps her body.
    talk.planner.add(talk.lastVoice + 0.5, 1, { forceVariant: 'nod' })
    const pitches: number[] = []
    await run(1, { speaking: true }, (output) => pitches.push(output!.head.pitch))
    expect(Math.max(...pitches) - Math.min(...pitches)).toBeGreaterThan(0.01)
    expect(motion.active?.id).toBe('dance')
    motion.stop()
    await run(1, { speaking: true })
    expect(options.transition).toBeNull()
    expect(motion.active?.talk).toBe(true)
  })

  it('stops what she would have said when she is interrupted, and beats with her next words', async () => {
    const { talk, run } = talker()
    await run(1, { speaking: true })
    const t = talk.lastVoice
    // Both lie after the cut at `t`, the stroke by 4 s and the gesture by 1 s, so both must go.
    // The planner must then accept a stroke at t + 1: nothing dropped may block her next words.
    talk.planner.add(t + 4, 1, {})
    talk.gestures([{ gesture: 'count', count: 1, t0: t + 1, apex: t + 1.2, t1: t + 2, text: 'first' }])
    talk.cutOff(t * 1000)
    expect(talk.meaning).toEqual([])
    expect(talk.planner.strokes).toEqual([])
    expect(talk.planner.add(t + 1, 1, {})).not.toBeNull()
  })

  it('keeps still when the user wants less motion, and when it is switched off', async () => {
    const { talk, motion, run } = talker()
    talk.preload()
    await run(1)
    await run(2, { speaking: true })
    await run(0.1, { speaking: true, reduce: true }, (output) => expect(output).toBeNull())
    expect(motion.active).toBeNull()
    await run(2, { speaking: true })
    expect(motion.active).not.toBeNull()
    // Switching off must clear the clip at once, before any further run.
    talk.setMode('off')
    expect(motion.active).toBeNull()
    await run(2, { speaking: true }, (output) => expect(output).toBeNull())
    expect(motion.active).toBeNull()
    // A mode that isn't known becomes 'expressive', even when the mode before it was 'off'.
    talk.setMode('loud')
    expect(talk.mode).toBe('expressive')
  })
})

describe('a pose held for her', () => {
  const hold = (held: object) => ({ held, transition: null }) as never

  // The columns are the held pose, the turn of the later questions, whether that turn is about her
  // body, and the expected answer. The pose is first seen in turn 9, so 10 is a later turn and 9
  // the one that asked for it.
  it.each([
    ['an automatic one at once', { automatic: true }, 9, false, 'automatic'],
    ['one she made in an earlier turn', { body: 'anatomical' }, 10, false, 'made'],
    ['not in the turn that asked for it', { body: 'anatomical' }, 9, false, null],
    ['not while the turn is about her body', { body: 'anatomical' }, 10, true, null],
    ['not when she sits', { body: 'jointed', support: 'sit_floor' }, 10, false, null],
  ])('gives way to her words: %s', (_, held, turn, body, left) => {
    const { talk, avatar } = talker({})
    avatar.poseDirector = hold(held)
    talk.poseToLeave(1000, { turn: 9 })
    // One voice at 2 s is not enough to leave the pose at 2100 ms. After a second one at 2.3 s the
    // answer comes at 2400, and at 2700 it is null again.
    talk.voice(2)
    expect(talk.poseToLeave(2100, { turn, body })).toBeNull()
    talk.voice(2.3)
    expect(talk.poseToLeave(2400, { turn, body })).toBe(left)
    expect(talk.poseToLeave(2700, { turn, body })).toBeNull()
  })

  it.each([
    ['a seat of her own', true, 'made'],
    ['a stool that came with it', false, null],
  ])('takes her arms down over %s', (_, sits, left) => {
    const { talk, avatar } = talker({})
    avatar.poseDirector = hold({ body: 'anatomical', spec: { support: 'kneel', ofArms: true } })
    // Replaces the footing so that only `sits` differs between the two cases: the same kneeling
    // pose of her arms is left when it is true and kept when it is false.
    Object.assign(talk.options, { stance: () => [], footingFor: () => ({ sits: () => sits }) })
    talk.poseToLeave(1000, { turn: 9 })
    for (const heard of [2, 2.3]) talk.voice(heard)
    expect(talk.poseToLeave(2400, { turn: 10 })).toBe(left)
  })
})
