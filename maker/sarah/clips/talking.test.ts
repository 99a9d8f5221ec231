/*
 * Poses the talking clips, packs them into frames and checks that the result reads as speech. The
 * clips in MOTION_IDS are measured while the file loads, so an id without a clip fails before a
 * test runs. The tests then share those measurements, except the one on looping, which packs its
 * two clips itself.
 */
import { describe, expect, it } from 'vitest'
import { type ClipFeatures, clipFeatures } from '../../../src/talk/clips/clip-features'
import { clipSegments } from '../../../src/talk/clips/clip-phrases'
import { DEFAULT_MOTIONS, MOTION_IDS } from '../../../src/talk/talk-motions'
import { clipFile } from '../../motion/pack'
import { perform } from '../../person/acting/act'
import { ACTOR, FLESH } from '../actor'
import { POSED_BONES } from '../posed-joints'
import { CLIPS } from './index'

/**
 * indexOf gives -1 for an unknown bone and doesn't throw, so these names have to match POSED_BONES
 * exactly.
 */
const column = (name: string) => POSED_BONES.indexOf(name)
const arm = (side: string) => ({
  u: column(`c_arm_twist.${side}`),
  f: column(`c_forearm_stretch.${side}`),
  k: column(`hand.${side}`),
})
const BONES = {
  chest: column('spine_02.x'),
  head: column('head.x'),
  l: arm('l'),
  r: arm('r'),
  feet: { l: column('foot.l'), r: column('foot.r') },
}

/** Each talking clip as the page measures it. */
const measured = new Map<string, ClipFeatures>(
  MOTION_IDS.map((id) => {
    const { motion } = CLIPS.find((clip) => clip.id === id)!
    const pack = clipFile(id, ACTOR, motion, perform(ACTOR, motion), POSED_BONES, FLESH)
    const frames = pack.frames.map((frame) => Float32Array.from(frame))
    return [id, clipFeatures(frames, pack.fps, BONES)]
  }),
)

it.each([
  ['turn-around', 0],
  ['finger-wag-no', undefined],
])('%s tells how it is repeated', (id, seam) => {
  const { motion } = CLIPS.find((clip) => clip.id === id)!
  const pack = clipFile(id, ACTOR, motion, perform(ACTOR, motion), POSED_BONES, FLESH)
  // One that doesn't end as it began has to be led back.
  expect(pack.retargeting?.loopBlendSeconds).toBe(seam)
})

describe('her talking clips', () => {
  it.each(DEFAULT_MOTIONS)('%s is talking from end to end, with a stroke for every stressed word', (id) => {
    const features = measured.get(id)!
    expect(features.blocked).toEqual([])
    const phrases = clipSegments(id, features)
    // One phrase for every two whole seconds: a clip of 9 seconds needs at least 4.
    expect(phrases.length).toBeGreaterThanOrEqual(Math.floor(features.duration / 2))
    expect(phrases.filter(({ travels }) => travels)).toEqual([])
    const gaps = features.peaks.slice(1).map((time, i) => time - features.peaks[i]!)
    // The median, so one long pause doesn't count against her. With an even number of gaps it is
    // the upper of the middle two: 0.6, 0.7, 0.8, 0.9 gives 0.8.
    const middle = gaps.sort((a, b) => a - b)[gaps.length >> 1]
    expect(middle).toBeGreaterThanOrEqual(0.5)
    expect(middle).toBeLessThanOrEqual(0.9)
  })

  it('tells small talk from a rave', () => {
    const energy = (id: string) => {
      const { speed } = measured.get(id)!
      // A mean per sample, so that a longer clip doesn't pass for a livelier one.
      return speed.reduce((sum, value) => sum + value, 0) / speed.length
    }
    expect(energy('talk-passionately')).toBeGreaterThan(2 * energy('stand-and-chat'))
  })
})
