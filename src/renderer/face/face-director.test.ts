/*
 * Plays expressions through FaceDirector on a made-up clock and checks which one leads, how
 * strongly it shows and which channels it moves. `show` asks for an expression, `frame` advances
 * the face and returns its channels, mood and presence, and `showing` tells which expression leads
 * at a time. The rig is only a function that says whether a name exists, so no mesh is needed.
 * Each director keeps state from call to call, so comparisons between faces use a new one for
 * each.
 */
import { describe, expect, it } from 'vitest'
import { CHANNEL_ALIASES } from './face-channels'
import { FaceDirector } from './face-director'
import { EXPRESSIONS, expressionNames, INDEPENDENT_EYES, resolveExpression } from './felt-expressions'

/**
 * The slice depends on the order of the keys: the first 38 end at `tongueOut` and leave out the
 * plain `smile`, `sorrow` and `angry`. A channel inserted before them would shift the cut.
 */
const arkit = new Set([...Object.keys(CHANNEL_ALIASES).slice(0, 38), INDEPENDENT_EYES])
// Without the shared lid shape, only the separate left and right lids remain for closing the eyes.
arkit.delete('blink')
const has = (name: string): boolean => arkit.has(name)

/** Plays frames every 16 ms and gives the last. */
function play(director: FaceDirector, from: number, to: number, speaking = false) {
  let face = director.frame(from, speaking)
  // The last frame may fall short of `to`: from 5016 to 6496 it is at 6488. To go on without a
  // repeated frame, a later call has to start 16 ms after the last one.
  for (let now = from + 16; now <= to; now += 16) face = director.frame(now, speaking)
  return face
}

const average = () => 0.5 // a showing of the usual size

describe('FaceDirector', () => {
  it('shows every expression on a plain ARKit face, each with shapes of its own', () => {
    const faces = expressionNames.map((name) => {
      const director = new FaceDirector(average)
      expect(director.show(name, 0, has)).toBe(true)
      // As text, because a Set compares objects by identity and would count equal faces as
      // different.
      return JSON.stringify(play(director, 0, 800).channels)
    })
    expect(new Set(faces).size).toBe(21)
  })

  it('refuses what it does not know or the rig cannot show, and forgets nothing over it', () => {
    const director = new FaceDirector(average)
    director.show('smile', 0, has)
    director.show('sad', 500, has)
    // Every plain object inherits `constructor`, so a lookup that did not ask for an own key would
    // take it for an expression.
    expect(director.show('constructor', 600, has)).toBe(false)
    expect(director.show('beam', 600, () => false)).toBe(false)
    director.frame(1100)
    // The waiting `sad` still takes its turn, so neither refusal cleared the queue.
    expect(director.showing(1100)).toBe('sad')
  })

  it('holds what would flash by in one that is made: a tongue for as long as it lasts, a wink until it was seen', () => {
    const shownAt = (name: string, channel: string, at: number) => {
      const director = new FaceDirector(average)
      director.show(name, 0, has, { madeFor: 30_000 })
      // A channel that the face does not move is absent from the result, so it counts as 0.
      return play(director, 0, at).channels[channel] ?? 0
    }
    expect(shownAt('silly', 'tongueOut', 20_000)).toBeGreaterThan(0.4)
    expect(shownAt('playful', 'eyeBlinkLeft', 2000)).toBeGreaterThan(0.8)
    expect(shownAt('playful', 'eyeBlinkLeft', 4000)).toBe(0)
  })

  it('makes a face for as long as it is wanted, and makes more of it when asked again, without a jump', () => {
    const director = new FaceDirector(average)
    const browAt = (from: number, to: number) => play(director, from, to).channels.browDownLeft ?? 0
    director.show('angry', 0, has, { madeFor: 8000, intensity: 1 })
    const before = browAt(0, 4000)
    // The new 8 seconds count from 4000, so the face lasts until about 12,000 instead of 8000. The
    // greater intensity has to grow in: under a tenth more after the first 16 ms, over three
    // tenths more later.
    director.show('angry', 4000, has, { madeFor: 8000, intensity: 1.5 })
    expect(browAt(4000, 4016)).toBeLessThan(1.1 * before)
    expect(browAt(4016, 11_900)).toBeGreaterThan(1.3 * before)
    expect(browAt(11_900, 15_000)).toBe(0)
  })

  it('keeps a face that she makes through a joke, and drops it for bad news', () => {
    const director = new FaceDirector(average)
    // It has no end of its own, so only another expression can take its place here.
    director.show('beam', 0, has, { madeFor: Number.POSITIVE_INFINITY })
    for (const felt of ['laugh', 'beam']) director.show(felt, 60_000, has)
    expect(director.showing(90_000)).toBe('beam')
    director.show('sad', 90_000, has)
    expect(director.showing(90_000)).toBe('sad')
  })

  it('shows a feeling whole that was on before her face could do it', () => {
    const director = new FaceDirector(average)
    director.show('sad', 0, has)
    play(director, 0, 6000)
    // Starts the feeling from low again at 6000, so its rise can be seen although most of its time
    // has passed.
    director.beginAgain(6000)
    expect(play(director, 6000, 6016).mood.sad).toBeLessThan(0.2)
    expect(play(director, 6016, 11_000).mood.sad).toBeGreaterThan(0.7)
    // By now the feeling is long over, and beginning again must not bring it back.
    director.beginAgain(20_000)
    expect(play(director, 19_000, 21_000).mood.sad).toBe(0)
  })

  it('makes a new feeling wait until the one before has been seen', () => {
    const director = new FaceDirector(average)
    director.show('smile', 0, has)
    director.show('sad', 500, has)
    // The smile leads for at least 1100 ms. `sad`, asked for at 500, waits for the rest of that
    // time and not for the smile's natural end.
    director.frame(1099)
    expect(director.showing(1099)).toBe('smile')
    director.frame(1100)
    expect(director.showing(1100)).toBe('sad')
  })

  it('renews the leading one up to its longest time, without starting it again', () => {
    const director = new FaceDirector(average)
    director.show('smile', 0, has)
    director.show('smile', 2000, has)
    // Renewed at 2000, the smile lasts 2100 ms from there, not from its start.
    expect(director.showing(4099)).toBe('smile')
    expect(director.showing(4100)).toBeUndefined()
    // The clock goes back to 2500 here, so the questions about 4100 must not have ended the smile.
    // The last renewal, at 6000, would reach 8100, but the limit of 6300 counts from the first
    // showing.
    for (let now = 2500; now < 6300; now += 500) director.show('smile', now, has)
    expect(director.showing(6299)).toBe('smile')
    expect(director.showing(6300)).toBeUndefined()
  })

  it('swallows an expression that was only just over', () => {
    const director = new FaceDirector(average)
    director.show('surprise', 0, has)
    // True means that the expression is known and the rig can show it, not that it starts.
    expect(director.show('surprise', 3000, has)).toBe(true)
    expect(director.showing(3000)).toBeUndefined()
  })

  it('comes quickly, settles, goes slowly, and does not jump after a pause', () => {
    const director = new FaceDirector(average)
    director.show('sad', 0, has)
    const apex = play(director, 0, 880).presence
    expect(apex).toBeGreaterThan(0.98)
    expect(play(director, 896, 5000).presence).toBeCloseTo(EXPRESSIONS.sad.sustain, 2)
    const before = play(director, 5016, 6496).presence
    // The frame after a pause of over 53 seconds may take away less than a quarter of what is
    // left, so the fade cannot advance by the whole pause at once.
    expect(before - director.frame(60_000).presence).toBeLessThan(0.25 * before)
    play(director, 60_016, 63_000)
    expect(director.active).toBe(false)
  })

  it('leaves the mouth to her speech but not her brows', () => {
    const face = (speaking: boolean) => {
      const director = new FaceDirector(average)
      director.show('pout', 0, has)
      return play(director, 0, 800, speaking).channels
    }
    // Speech leaves the pout three tenths of its mouth shape, so the lips stay free for the
    // visemes.
    expect(face(true).mouthPucker).toBeCloseTo(0.3 * face(false).mouthPucker!)
    expect(face(true).browInnerUp).toBeCloseTo(face(false).browInnerUp!)
  })

  it('winks with one eye, and not at all where both lids are one shape', () => {
    const wink = (rig: (name: string) => boolean) => {
      const director = new FaceDirector(average)
      director.show('playful', 0, rig)
      return play(director, 0, 528).channels
    }
    expect(wink(has).eyeBlinkLeft).toBeGreaterThan(0.9)
    expect(wink(has).eyeBlinkRight).toBeUndefined()
    // The rig still has the name `eyeBlinkLeft` here. Without `INDEPENDENT_EYES` the channel must
    // be left out altogether, since moving it would shut both eyes.
    expect(wink((name) => name !== INDEPENDENT_EYES && has(name)).eyeBlinkLeft).toBeUndefined()
  })

  it('lets go early when relaxed, but not of what has just begun', () => {
    const director = new FaceDirector(average)
    director.show('sad', 0, has)
    // Too early to count: `sad` still leads at 2000. The second call does count, and lets it go
    // 500 ms later.
    director.relax(800)
    expect(director.showing(2000)).toBe('sad')
    director.relax(2000)
    expect(director.showing(2499)).toBe('sad')
    expect(director.showing(2500)).toBeUndefined()
  })
})

it('takes the best shape a rig has, and the recipes made for a character', () => {
  const dotted = (name: string) => name === 'Brow.sad.up' || has(name)
  // `toEqual` also proves that the rig's own shape replaces the ARKit ones in this layer instead
  // of joining them.
  expect(resolveExpression('sad', dotted)[0]?.channels).toEqual({ 'Brow.sad.up': 0.8 })
  // The same rig without the dotted name falls back to ARKit shapes, here with the weights made
  // for this character.
  const [brows] = resolveExpression('sad', has, { character: 'father' })
  expect(brows).toMatchObject({ channels: { browInnerUp: 1, browDownLeft: 0.22 }, speechGain: 0.45 })
})
