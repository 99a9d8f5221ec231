/*
 * Builds clips from made-up keyframes, measures them with `clipFeatures`, and checks what the
 * phrase cutter makes of the result. `clip` writes ten bones a keyframe in the order that `BONES`
 * numbers them, so the two must change together. Expected times follow from 30 keyframes a second
 * and the 0.3 s that widens a blocked stretch on either side.
 */
import { describe, expect, it } from 'vitest'
import { clipFeatures, findPeaks, joinStretches, type MeasureBones } from './clip-features'
import { clipSegments, clipWindow, freeStretches, segmentClip } from './clip-phrases'

const FPS = 30
const BONES: MeasureBones = {
  chest: 0,
  head: 1,
  l: { u: 2, f: 3, k: 4 },
  r: { u: 5, f: 6, k: 7 },
  feet: { l: 8, r: 9 },
}

type Place = [x: number, y: number, z: number]

/** A clip of a standing figure with arms of 0.6 m, facing +z; `move` gives what differs at a time. */
function clip(seconds: number, move: (t: number) => { left?: Place; right?: Place; feet?: number }) {
  // The extra keyframe makes the duration, (n - 1) / fps, come out at `seconds`. It also gives a
  // clip of 0 s one keyframe, without which `clipFeatures` throws.
  return Array.from({ length: seconds * FPS + 1 }, (_, i) => {
    const { left = [0.2, 1.05, 0.2], right = [-0.2, 1.05, 0.2], feet = 0 } = move(i / FPS)
    const places: Place[] = [
      [0, 1.3, 0],
      [0, 1.6, 0],
      [0.2, 1.4, 0],
      [0.25, 1.1, 0],
      left,
      [-0.2, 1.4, 0],
      [-0.25, 1.1, 0],
      right,
      [0.1, 0.1, feet],
      [-0.1, 0.1, feet],
    ]
    const frame = new Float32Array(120)
    places.forEach(([x, y, z], column) => {
      // Three rows of four with an unturned rotation; the place ends up at 3, 7 and 11, where
      // `clipFeatures` reads it.
      frame.set([1, 0, 0, x, 0, 1, 0, y, 0, 0, 1, z], column * 12)
    })
    return frame
  })
}

const rounded = (values: readonly number[]) => values.map((value) => Math.round(value * 100) / 100)

describe('a talking clip measured', () => {
  it('knows the strokes of either hand', () => {
    // A hand that swings up and down is fastest half-way.
    const swing = (t: number, beat: number) => 1.05 + 0.08 * Math.cos((Math.PI * t) / beat)
    const features = clipFeatures(
      clip(4, (t) => ({ right: [-0.2, swing(t, 0.8), 0.2] })),
      FPS,
      BONES,
    )
    expect(features.arm).toBeCloseTo(0.51, 1)
    expect(rounded(features.peaks)).toEqual([0.4, 1.2, 2, 2.8, 3.6])
    // A level curve has no stroke, because a peak must be higher than the value after it and than
    // the mean.
    expect(findPeaks(new Array(60).fill(0.7), FPS)).toEqual([])
  })

  it.each<[string, Place]>([
    ['above her shoulder', [-0.3, 1.55, 0.2]],
    ['at her head', [-0.08, 1.5, 0.05]],
    ['on her other arm', [0.24, 1.2, 0.03]],
    ['far across her', [0.2, 1.0, 0.3]],
    ['behind her', [-0.2, 1.0, -0.15]],
  ])('leaves out a hand %s', (_, right) => {
    // Keyframes 90 to 105 are marked, 3.0 to 3.5 s, which the padding widens to 2.7 to 3.8.
    const away = clip(6, (t) => (t > 2.999 && t < 3.501 ? { right } : {}))
    const { blocked } = clipFeatures(away, FPS, BONES)
    expect(blocked.map(([a, b]) => [a.toFixed(1), b.toFixed(1)])).toEqual([['2.7', '3.8']])
  })

  it('lets her fold her hands', () => {
    // The wrists are 0.04 m apart, well within 0.22 of her arm, so the rule about a hand on the
    // other arm doesn't apply.
    const folded = clip(2, () => ({ left: [0.02, 1.1, 0.25], right: [-0.02, 1.1, 0.25] }))
    expect(clipFeatures(folded, FPS, BONES).blocked).toEqual([])
  })

  it('is cut into phrases that never lead across a blocked stretch', () => {
    const measured = clipFeatures(
      clip(8, (t) => (t > 3.999 && t < 4.501 ? { right: [-0.3, 1.6, 0.2] } : {})),
      FPS,
      BONES,
    )
    const phrases = clipSegments('chat', measured)
    // The blocked stretch is 3.7 to 4.8 s, leaving keyframes 0 to 110 and 145 to 240. Each part is
    // cut in two, and `next` is null where the following phrase doesn't start on the same
    // keyframe.
    expect(phrases.map(({ next }) => next)).toEqual(['chat#1', null, 'chat#3', null])
    for (const { t0, t1, f0, f1 } of phrases) {
      expect(t1 - t0).toBeGreaterThanOrEqual(1)
      expect(t1 - t0).toBeLessThanOrEqual(2.4)
      expect(t1 <= 3.7 || t0 >= 4.8).toBe(true)
      expect(f1).toBeGreaterThan(f0)
    }
    // A draw this high picks the second run, phrases 2 and 3; playing may start only in the first
    // half of a run but lasts to its end.
    const window = clipWindow(phrases, () => 0.999)!
    expect(window.until).toBe(phrases[3].t1)
    expect([phrases[2].t0, phrases[3].t0]).toContain(window.offset)
  })

  it('tells which phrases walk her about', () => {
    const walking = clipSegments(
      'walk',
      clipFeatures(
        clip(6, (t) => ({ feet: Math.max(0, t - 4) * 0.3 })),
        FPS,
        BONES,
      ),
    )
    expect(walking[0].travels).toBe(false)
    expect(walking.at(-1)!.travels).toBe(true)
    // A phrase that travels is dropped before anything is drawn, so real randomness can't change
    // this result.
    expect(clipWindow([walking.at(-1)!], Math.random)).toBeNull()
  })

  it('has no phrase where there is no room for one', () => {
    // At 10 keyframes a second the margin is 0.1 s, kept beside blocked stretches but not at the
    // clip's own end.
    expect(
      freeStretches(
        [
          [0, 1],
          [1.5, 2],
        ],
        4,
        10,
      ),
    ).toEqual([
      [1.1, 1.4],
      [2.1, 4],
    ])
    expect(
      joinStretches([
        [3, 4],
        [0, 1],
        [1, 2],
      ]),
    ).toEqual([
      [0, 2],
      [3, 4],
    ])
    const short = clipFeatures(
      clip(0, () => ({})),
      FPS,
      BONES,
    )
    expect(segmentClip(short)).toEqual([])
  })
})
