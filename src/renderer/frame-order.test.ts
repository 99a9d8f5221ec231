/*
 * Runs `prepareMotionFrame` and `render` against an avatar put together from recording proxies,
 * and checks the order of the layers, how often the body is stepped, and what reaches the face and
 * the renderer. `crowded` builds that avatar around one shared call log. The mocked `faceStage` is
 * the main window into a frame: it is called after the body is shaped and the aim is settled, so
 * it can tell both the final state and where a bone stands at that moment.
 */
import { Bone, Group, Scene } from 'three'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { Avatar3D } from './avatar3d'
import { BodyPace } from './body-pace'
import { faceStage } from './face/face-stage'
import { prepareMotionFrame, render } from './frame-order'
import type { FrameState } from './frame-state'

// Vitest hoists this above the imports, so `frame-order` gets the mock too. Its third argument is
// the aimed state, which `faced` reads back.
vi.mock('./face/face-stage', () => ({ faceStage: vi.fn() }))

/**
 * `reduce` is false, as is the default of `prepareMotionFrame`: a step prepared without a setting
 * fits a render with this state at the same time.
 */
const STATE: FrameState = { reduce: false, gaze: { x: 0.5, y: 0 }, audienceContact: true }
const TALK = {
  head: { yaw: 0.1, pitch: 0.2, roll: 0 },
  torso: { lean: 0.03, sway: 0 },
  look: { x: 0, y: 0 },
  brow: 0,
}

/** Every layer, each writing down what it is asked; `parts` replaces some. */
function crowded(parts: object = {}): { avatar: Avatar3D; calls: string[] } {
  // One log for all layers, so that the order between them shows and not only the order within
  // each.
  const calls: string[] = []
  const layer = <T extends object>(name: string, answers: T): T =>
    new Proxy(answers, {
      get: (known, member) => {
        const answer = Reflect.get(known, member)
        // `in` rather than a check for undefined: the hands' `debug: undefined` has to stay
        // undefined. Turned into a function it would be truthy, and `noteHands` would go on to
        // walk through `handLayer.primary`.
        if (member in known && typeof answer !== 'function') return answer
        // Noted when it is called, not when it is read. A member without an answer gives
        // undefined, so `render` can call a layer's method that isn't listed here.
        return (...args: unknown[]) => {
          calls.push(`${name}.${String(member)}`)
          return (answer as ((...args: unknown[]) => unknown) | undefined)?.(...args)
        }
      },
    })
  const avatar = {
    model: new Group(),
    root: new Group(),
    scene: new Scene(),
    pace: new BodyPace({ model: null, baseQuaternions: new Map() }),
    canvas: {},
    width: 100,
    height: 200,
    disposed: false,
    renderProfile: {},
    resources: layer('resources', { ready: true, update: async () => {} }),
    headAttachments: layer('attachments', {}),
    options: layer('options', { bones: [], selection: {}, heldProp: () => undefined, enabled: () => false }),
    poseDirector: layer('director', { renderState: (state: FrameState) => state }),
    handLayer: layer('hands', { enabled: true, leave: false, debug: undefined }),
    clearance: layer('clearance', {}),
    hairContact: layer('hair', {}),
    talkLayer: layer('talk', { untouched: () => false, apply: () => TALK }),
    inertia: layer('inertia', {}),
    volumeSkin: layer('volume', {}),
    hipCorrective: layer('hips', {}),
    armShape: layer('arms', {}),
    clothOcclusion: layer('cloth', {}),
    renderer: layer('gpu', {}),
    applyView: () => calls.push('view'),
    ...parts,
  } as unknown as Avatar3D
  // A test that wants its own `faceStage` has to set it after calling `crowded`, or this one
  // replaces it.
  vi.mocked(faceStage).mockImplementation(() => {
    calls.push('face')
  })
  return { avatar, calls }
}

/** The state that reached the face. */
const faced = (): FrameState => vi.mocked(faceStage).mock.lastCall![2]

describe('a frame', () => {
  beforeEach(() => {
    // Drops the calls and the implementation of the test before, which would otherwise go on
    // writing into that test's arrays.
    vi.mocked(faceStage).mockReset()
  })

  it('runs every layer in its order', () => {
    const { avatar, calls } = crowded()
    render(avatar, 1000, STATE)
    // Questions that change nothing are left out. The pattern minds upper and lower case, so
    // `options.applyHeldProp` stays in the list.
    expect(calls.filter((call) => !/heldProp|enabled/.test(call))).toEqual([
      ...['resources.update', 'attachments.restore', 'options.update', 'options.applyHeldProp'],
      ...['director.renderState', 'hands.restore', 'talk.untouched', 'clearance.hands'],
      ...['director.enforceClearance', 'hands.preGuards', 'talk.apply', 'hands.apply', 'inertia.apply'],
      ...['hands.guards', 'view', 'face', 'clearance.update', 'hair.update', 'volume.beforeRender'],
      ...['hips.beforeRender', 'arms.beforeRender', 'cloth.beforeRender', 'gpu.render'],
    ])
  })

  it('draws without any layer, and nothing before she is there', () => {
    const calls: string[] = []
    const bare = {
      model: null,
      scene: new Scene(),
      pace: new BodyPace({ model: null, baseQuaternions: new Map() }),
      canvas: {},
      renderer: { render: () => calls.push('drawn') },
      applyView() {},
    }
    const avatar = bare as unknown as Avatar3D
    render(avatar, 1000)
    expect(calls).toEqual([])
    avatar.model = new Group()
    // Without `resources` there is nothing to wait for, and `?.` skips the absent layers, so the
    // draw is the one call that remains.
    render(avatar, 1000)
    expect(calls).toEqual(['drawn'])
  })

  it('steps the body once for a time and a motion setting', () => {
    const { avatar, calls } = crowded()
    const steps = () => calls.filter((call) => call === 'options.update').length
    prepareMotionFrame(avatar, 1000)
    render(avatar, 1000, STATE)
    expect(steps()).toBe(1)
    prepareMotionFrame(avatar, 2000)
    // The time fits but the setting doesn't, so the prepared step is not used and `render` steps
    // again: one for 1000 and two for 2000 make 3.
    render(avatar, 2000, { ...STATE, reduce: true })
    expect(steps()).toBe(3)
  })

  // Frames per second, the body steps expected, and whether the movement is slow. The loop starts
  // with an interval of 0, so twelve rates make thirteen frames: a step on the first and on every
  // second one after it makes 7.
  it.each([
    ['every second frame of a fast display', Array(12).fill(60), 7],
    ['every third one of a slow movement', Array(12).fill(60), 6, true],
    ['every frame of a slow one', Array(12).fill(30), 13],
    ['every second picture of a slow movement', Array(12).fill(30), 7, true],
    ['some frames as she hurries and lingers', [60, 60, 60, 60, 60, 30, 30, 60, 60, 30, 60, 60], 6, true],
    ['every frame of one that is hardly drawn', Array(12).fill(20), 13],
  ])('works her body out for %s, and shows her moving evenly', (_, rates, steps, isSlow = false) => {
    const bone = new Bone()
    // The step writes the matrix itself. With automatic updates three.js would compose it anew
    // from the bone's untouched position and lose the translation.
    bone.matrixAutoUpdate = false
    const model = new Group().add(bone)
    // The bone's x is the time of the step, so a place read later tells which moment of the
    // movement is on show, in milliseconds.
    const update = vi.fn((now: number) => bone.matrix.makeTranslation(now, 0, 0))
    const options = { bones: [], selection: {}, update, applyHeldProp() {}, heldProp() {}, enabled() {} }
    const pace = new BodyPace({ model, baseQuaternions: new Map() })
    pace.isSlow = isSlow
    const { avatar } = crowded({ model, pace, options })
    const places: number[] = []
    // Element 12 is the x translation. It is read while the frame runs, before `render` ends with
    // `pace.putBack`.
    vi.mocked(faceStage).mockImplementation(() => places.push(bone.matrix.elements[12]))
    const intervals = rates.map((rate) => 1000 / rate)
    let now = 1000
    for (const interval of [0, ...intervals]) {
      now += interval
      // `isPaced` lets the body rest on this frame. `render` must get the same time and setting,
      // or it forgets the pace and steps by itself.
      prepareMotionFrame(avatar, now, false, true)
      render(avatar, now, STATE)
    }
    expect(update).toHaveBeenCalledTimes(steps)
    // First she falls behind: never back, and never still.
    const moves = places.slice(1).map((place, i) => place - places[i])
    // At 60 frames a second the interval is 16.7 ms: each of the first four moves must exceed 5
    // ms, and from the fifth on each must match its own interval, also where the rates change.
    for (const [i, move] of moves.entries())
      if (i < 4) expect(move).toBeGreaterThan(0.3 * intervals[i])
      else expect(move).toBeCloseTo(intervals[i])
    // A picture asked for in between shows her as she is.
    now += 8
    // Not paced, so the body is stepped for this very time and the bone's x has to equal `now`,
    // without the delay of the frames before.
    prepareMotionFrame(avatar, now)
    render(avatar, now, STATE)
    expect(places.at(-1)).toBeCloseTo(now)
  })

  it('catches up little by little when a quick movement follows a slow one: her hand would leap', () => {
    const bone = new Bone()
    bone.matrixAutoUpdate = false
    const model = new Group().add(bone)
    const update = (now: number) => bone.matrix.makeTranslation(now, 0, 0)
    const options = { bones: [], selection: {}, update, applyHeldProp() {}, heldProp() {}, enabled() {} }
    const pace = new BodyPace({ model, baseQuaternions: new Map() })
    const { avatar } = crowded({ model, pace, options })
    const places: number[] = []
    vi.mocked(faceStage).mockImplementation(() => places.push(bone.matrix.elements[12]))
    const frame = 1000 / 60
    for (let i = 0; i < 24; i++) {
      // Set before the frame is prepared, since `prepareMotionFrame` already asks the pace whether
      // to rest. Frames 0 to 12 are slow, 13 to 23 quick.
      pace.isSlow = i < 13
      prepareMotionFrame(avatar, 1000 + i * frame, false, true)
      render(avatar, 1000 + i * frame, STATE)
    }
    const moves = places.slice(1).map((place, i) => place - places[i])
    // No picture may move on by more than about one and a half frames, some 25 ms, while the delay
    // shrinks.
    expect(Math.max(...moves)).toBeLessThan(1.51 * frame)
    expect(moves.at(-1)).toBeCloseTo(frame)
    // The last frame is number 23, so she ends one frame behind the clock.
    expect(places.at(-1)).toBeCloseTo(1000 + 22 * frame)
  })

  it('shows her as she was worked out while something else writes her bones between two steps', () => {
    const bone = new Bone()
    bone.matrixAutoUpdate = false
    const model = new Group().add(bone)
    const update = () => bone.matrix.makeTranslation(1, 0, 0)
    const options = { bones: [], selection: {}, update, applyHeldProp() {}, heldProp() {}, enabled() {} }
    const { avatar } = crowded({ model, pace: new BodyPace({ model, baseQuaternions: new Map() }), options })
    const places: number[] = []
    vi.mocked(faceStage).mockImplementation(() => places.push(bone.matrix.elements[12]))
    for (const now of [1000, 1040, 1056]) {
      prepareMotionFrame(avatar, now, false, true)
      render(avatar, now, STATE)
      // Plays the other writer. On a frame that rests `update` isn't called, so this 5 would reach
      // the face unless the pace puts the worked-out pose back.
      bone.matrix.makeTranslation(5, 0, 0)
    }
    expect(places).toEqual([1, 1, 1])
  })

  it('keeps the last picture and the prepared step while her clothes come', () => {
    // `render` doesn't wait for this promise but must catch its rejection, or Vitest reports an
    // unhandled error.
    const update = vi.fn(async () => Promise.reject(new Error('offline')))
    const { avatar, calls } = crowded({ resources: { ready: false, update } })
    prepareMotionFrame(avatar, 1000)
    render(avatar, 1000, STATE, { x: 0, y: 0, w: 1, h: 1, projectedHeight: 640 })
    expect(calls).not.toContain('gpu.render')
    // The prepared step is cleared only after the check for resources, so a frame that isn't drawn
    // leaves it in place.
    expect(avatar.preparedMotionFrame).toMatchObject({ now: 1000, reduce: false })
    render(avatar, 1016, STATE)
    // This render brings no view and no height, so the 640 comes from the avatar, which remembered
    // it from the view before. The empty `selection` leads to `balanced`.
    expect(update).toHaveBeenLastCalledWith('balanced', 640)
  })

  it.each<[string, object, Partial<FrameState>, object]>([
    ['nods down at the viewer', {}, {}, { head: { yaw: 0.1, pitch: 0.2, roll: 0 }, torso: TALK.torso }],
    ['nods against the raised aim of a bare gaze', {}, { audienceContact: false }, { head: { pitch: -0.2 } }],
    [
      'looks ahead while nothing asks her to follow',
      {},
      { audienceContact: false, lookTarget: { x: 1, y: 1, z: 1 } },
      { gaze: { x: 0, y: 0 }, lookTarget: undefined },
    ],
    [
      'keeps her head with a prop she holds',
      { bones: [], selection: {}, update() {}, applyHeldProp() {}, heldProp: () => ({ id: 'rifle' }) },
      {},
      { head: undefined, audienceContact: false, gaze: { x: 0, y: 0 } },
    ],
  ])('%s', (_, options, asked, expected) => {
    // An empty entry keeps the recording layer. Passed on as it is, it would replace the options
    // with an object that has no `update`, and the step would throw.
    const { avatar } = crowded(Object.keys(options).length ? { options } : {})
    // Frozen, so that an aim which wrote into the page's state instead of making its own would
    // throw.
    const state = Object.freeze({ ...STATE, ...asked })
    render(avatar, 1000, state)
    expect(faced()).toMatchObject(expected)
  })

  // The second and the last row differ only in the portrait's `profile`, and so does the outcome:
  // it decides about the skin pass, not the avatar's performance level.
  it.each<[string, string, string | undefined, string, unknown[]]>([
    [
      'a cheap portrait in one tone-mapped pass',
      'minimal',
      'minimal',
      'direct',
      ['released', 'plain custom'],
    ],
    ['the usual one through its passes', 'balanced', 'balanced', 'composite', ['chain false']],
    ['the best with skin diffusion', 'quality', 'quality', 'full', ['chain true']],
    [
      'a portrait at a profile of its own as that level would',
      'quality',
      'balanced',
      'composite',
      ['chain true'],
    ],
  ])('draws %s', (_, profile, performance, post, expected) => {
    const drawn: string[] = []
    const diffusion = {
      ready: true,
      filmic: {},
      prepare: () => {},
      beauty: {},
      release: () => drawn.push('released'),
      render: (skin: boolean) => drawn.push(`chain ${skin}`),
    }
    const renderer = {
      toneMapping: 1,
      // Reads the tone mapping at the moment of drawing, so a switch that lasts for just this pass
      // is still seen.
      render: () => drawn.push(`plain ${renderer.toneMapping === 5 ? 'custom' : ''}`),
    }
    const appearance = { portrait: { active: true, profile, diffusion, beforeRender() {} } }
    const { avatar } = crowded({ appearance, renderer, renderProfile: { performance, post } })
    render(avatar, 1000, STATE)
    expect(drawn).toEqual(expected)
    // The switch has to be undone after the draw, since the renderer is shared between frames.
    expect(renderer.toneMapping).toBe(1)
  })
})
