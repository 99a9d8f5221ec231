/*
 * Drives one character's pose, wardrobe and stance controller on a small bone model whose garments
 * and props are empty named nodes. Before each test a new avatar and controller replace the shared
 * `avatar` and `options`; a test that needs another library or a fake motion calls `create` again
 * and works on with the newer pair. Time is just the number handed to `select`, `update` and
 * `show`, so a loop can play half a minute of idling at once. Poses are judged by comparing frames
 * or world positions of bones, clothes by the `visible` flags.
 */
import { type Group, Matrix4, Object3D, Vector3 } from 'three'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  authored,
  bodyAvatar,
  bodyFrames,
  boneModel,
  posedBones,
  restOf,
  type Turns,
} from '../../test/fixtures/body'
import { feetInPlace } from '../../test/fixtures/feet'
import type { FootingOptions } from '../motion/feet/footing'
import type { Avatar3D } from '../renderer/avatar3d'
import { parts, sameFrames } from '../skeleton/frames'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import { ArtistWatch, authoredShowing } from './artist-gate'
import { Avatar3DOptions } from './avatar3d-options'
import type { AuthoredPose, CharacterLibrary } from './character-library'
import { stanceFrames } from './stance'

/**
 * Laid under the turns of each library pose. A pose that turns an upper arm itself replaces the
 * entry as a whole: `'upperArm.r': ['x', -70]` leaves nothing of the 28 about z.
 */
const HANGING: Turns = { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28] }
/**
 * `shown` filters this list, so expected names stand in this order and not in an outfit's:
 * `tactical` lists coat before trousers, yet reads back as trousers, coat.
 */
const NODES = ['shirt', 'trousers', 'dress', 'coat', 'rifle', 'bag', 'earrings']

/**
 * Built once from a model of their own and shared by all tests. Indices from `skeleton.index` are
 * also used on `options.bones` and on frames of the controller, so both must list the bones in the
 * same order.
 */
const bones = posedBones(boneModel())
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const pose = (id: string, turns: Turns, label?: string, group: AuthoredPose['group'] = 'body') =>
  authored(bones, bodyFrames(skeleton, rest, { ...HANGING, ...turns }), { id, group, label })

/**
 * The tests lean on particular entries: `Ps013.stand` counts as blocked, `Ps001.heart` as
 * affectionate and `bag` as retired, while `rifle` brings a pose of its own. Casual and tactical
 * share the trousers, so changing between them must not hide a node that both wear.
 */
const LIBRARY: CharacterLibrary = {
  version: 1,
  characterId: 'sarah',
  rest: restOf(boneModel()),
  poses: [
    pose('Ps007.stand', { spine3: ['y', 12] }, 'Standing 1'),
    pose('Ps010.stand', { head: ['y', 20] }, 'Standing 4'),
    pose('Ps013.stand', { 'forearm.r': ['x', 40] }, 'Standing 7'),
    pose('Ps001.heart', { 'forearm.l': ['x', -90] }, 'Standing heart'),
    pose('aim', { 'forearm.l': ['x', -80], 'forearm.r': ['x', -80] }, 'Aiming'),
    pose('fist', { 'forearm.l': ['x', -90] }, 'Fist', 'leftHand'),
  ],
  outfits: [
    { id: 'casual', nodes: ['shirt', 'trousers'] },
    { id: 'dress', nodes: ['dress'] },
    { id: 'tactical', nodes: ['coat', 'trousers'] },
  ],
  props: [
    { id: 'rifle', nodes: ['rifle'], pose: 'aim' },
    { id: 'bag', nodes: ['bag'] },
  ],
  accessories: [{ id: 'earrings', nodes: ['earrings'] }],
  defaultOutfit: 'casual',
  defaultAccessory: 'earrings',
}

let avatar: Avatar3D
let options: Avatar3DOptions

function dressedModel(): Group {
  const model = boneModel()
  for (const name of NODES) model.add(Object.assign(new Object3D(), { name }))
  return model
}

/**
 * `slots` go in last and so override what the avatar would have by default. `random` at 0 makes
 * the idle cycle's choice repeatable. The composer ignores what it is asked and answers with one
 * fixed combination.
 */
function create(library = LIBRARY, slots: Partial<Avatar3D> = {}): void {
  avatar = bodyAvatar(dressedModel(), { characterId: library.characterId, ...slots })
  options = new Avatar3DOptions(avatar, library, {
    random: () => 0,
    composeOutfit: () => ({ id: 'dress', nodes: ['shirt', 'coat'], composed: 'coat+shirt' }),
  })
  // The constructor doesn't enter itself on the avatar. Whatever is handed only the avatar finds
  // its controller through this slot.
  avatar.options = options
}

const shown = (from = avatar) => NODES.filter((name) => from.model!.getObjectByName(name)!.visible)
/**
 * Reads the world matrix as it stands, without updating it. That is enough after `write`, which
 * brings the world matrices up to date. The vector is new each time, so an earlier place can be
 * kept and compared.
 */
const place = (name: string) => {
  const bone = avatar.model!.getObjectByName(name)!
  return new Vector3().setFromMatrixPosition(bone.matrixWorld)
}

beforeEach(() => create())

describe('a character library that does not fit', () => {
  const many = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, i) => [`bone${i}`, []]))
  // Each row replaces one part of a library that is otherwise good, so the message can come only
  // from that part. The constructor lists the bones before it checks the library, so with `rest:
  // null` that step has to get through for the expected message to appear.
  it.each<[string, object]>([
    ['Unsupported 3D options library', { version: 2 }],
    ['Unsupported 3D options library', { rest: null }],
    ['3D options library is too large', { poses: Array(257).fill(LIBRARY.poses[0]) }],
    ['3D options library is too large', { rest: many(513) }],
    ['3D pose library does not match the rig', { rest: { ...LIBRARY.rest, 'tail.x': [] } }],
    ['Invalid authored pose', { poses: [{ id: 'x', group: 'feet', deltas: {} }] }],
    ['Invalid authored pose', { poses: [{ id: 'x', group: 'body', deltas: { 'hand.l': [[1, 0, 0]] } }] }],
    ['Invalid prop attachment', { propRestOffsets: { bag: [0, 2, 0] } }],
    ['Invalid prop swing', { propRestSwings: { bag: { bone: 'hand.l', x: 0, z: 45.5 } } }],
  ])('%s', (message, wrong) => {
    const bare = bodyAvatar(dressedModel())
    expect(() => new Avatar3DOptions(bare, { ...LIBRARY, ...wrong })).toThrow(message)
    // A refused library still dresses her: the constructor applies the default look before it
    // throws the error on. Otherwise all seven nodes would stay visible at once.
    expect(shown(bare)).toEqual(['shirt', 'trousers', 'earrings'])
  })
})

describe('poses on her bones', () => {
  it('keeps the exact matrix of a sheared bone, and lets her head still turn', () => {
    // Position, rotation and scale can't express a shear. The bone keeps it only if the matrix
    // itself is written, which is why all sixteen elements are compared.
    const shear = new Matrix4().makeShear(0.05, 0, 0, 0, 0, 0)
    const frames = options.current.map((frame) => parts(frame.m.clone().multiply(shear)))
    options.write(frames)
    const i = skeleton.index.get('c_arm_stretch.l')!
    options.bones[i].node.matrix.elements.forEach((value, at) => {
      expect(value).toBeCloseTo(frames[i].m.elements[at], 6)
    })
    // The head has to go on composing its matrix from its rotation. If its matrix were fixed like
    // that of the sheared bone, the added 0.3 radians would never reach it.
    const head = avatar.bones.head!
    head.rotation.y += 0.3
    avatar.root.updateMatrixWorld()
    expect(parts(head.matrix).q.angleTo(avatar.baseQuaternions.get(head)!)).toBeGreaterThan(0.2)
  })

  it('stays in the last good frame when a pose or her feet come out as no numbers', () => {
    const good = options.show(options.current, 0)
    const lost = good.map(() => parts(new Matrix4().makeTranslation(Number.NaN, 0, 0)))
    options.show(lost, 16)
    expect(options.drawn).toBe(good)
    options.footing = feetInPlace({ apply: () => lost })
    expect(sameFrames(options.show(good, 32), good)).toBe(true)
    // Also fails for a position that is no number, since NaN is not greater than 0.
    expect(place('hand.l').length()).toBeGreaterThan(0)
  })

  it('leaves bones that a pose does not name where they rest', () => {
    // three.js stores matrices column by column, while the deltas are lists of rows. Transposing
    // first makes each slice of four a row; the second one becomes 0, 1, 0, 0.1, with the lift at
    // its end.
    const raised = new Matrix4().makeTranslation(0, 0.1, 0).transpose().toArray()
    const deltas = { 'hand.l': [0, 4, 8, 12].map((row) => raised.slice(row, row + 4)) }
    const frames = options.targetFor({ id: 'lift', group: 'body', deltas })
    const before = [place('hand.l'), place('index1.l')]
    // The cache goes by id alone: a second pose object with the same id gets the very same list,
    // and its deltas aren't read again.
    expect(options.targetFor({ id: 'lift', group: 'body', deltas })).toBe(frames)
    expect(place('hand.l')).toEqual(before[0])
    options.write(frames)
    expect(place('hand.l').y - before[0].y).toBeCloseTo(0.1, 6)
    expect(place('index1.l').distanceTo(before[1])).toBeLessThan(1e-6)
  })

  it('tells when something wrote over authored data, once', () => {
    const log = vi.fn()
    options.artistWatch = new ArtistWatch(options, log)
    const watch = options.artistWatch as ArtistWatch
    // The watch has to be in place by now: `targetFor` reports frames only when it first computes
    // them, not when it finds them in the cache.
    const frames = options.targetFor(options.poses.get('Ps007.stand')!)
    expect(watch.check()).toEqual([])
    // Freezing the list doesn't freeze the matrices within it, so this write succeeds and only the
    // watch can notice it. Element 12 is the shift along x.
    frames[0].m.elements[12] += 0.01
    expect(watch.check()).toEqual(['the authored pose Ps007.stand'])
    watch.check()
    expect(log).toHaveBeenCalledTimes(1)
  })
})

describe('a look', () => {
  it('keeps only what she has and may show', () => {
    const proposed = {
      body: 'Ps013.stand',
      hands: 'fist',
      leftHand: 'fist',
      outfit: 'armour',
      prop: 'bag',
      accessory: 'earrings',
      followCursor: true,
      playTransitions: 'true',
      walkStyle: 'stage-walk',
      lighting: 'soft',
      expressionStrength: 1.7,
      toString: 'x',
    }
    // Switches are kept only where they differ from their default. `followCursor` is off unless
    // 'true', so it stays; `playTransitions` is on unless 'false', so it goes. A strength of 1.7
    // is cut to 1 and kept as text.
    expect(options.clean(proposed)).toEqual({
      leftHand: 'fist',
      accessory: 'earrings',
      followCursor: 'true',
      lighting: 'soft',
      expressionStrength: '1',
    })
    // Plain number conversion would turn the empty string and null into 0 and true into 1, so
    // these must be refused before converting.
    for (const expressionStrength of ['', null, 'much', true])
      expect(options.clean({ expressionStrength })).toEqual({})
  })

  it('gives each hand its own shape, also where a pose for one was authored with the other at rest', () => {
    const still = new Matrix4().toArray()
    const bent = new Matrix4().makeRotationZ(1).transpose().toArray()
    const rows = (flat: number[]) => [0, 4, 8, 12].map((row) => flat.slice(row, row + 4))
    const fist = (group: 'leftHand' | 'rightHand'): AuthoredPose => ({
      id: group,
      group,
      deltas: {
        'index1.l': rows(group === 'leftHand' ? bent : still),
        'index1.r': rows(group === 'rightHand' ? bent : still),
      },
    })
    // Each of the two poses names both index fingers, with an identity for the hand it isn't meant
    // for. Laid over whole, the second would straighten the finger that the first has bent by 1
    // radian.
    create({ ...LIBRARY, poses: [...LIBRARY.poses, fist('leftHand'), fist('rightHand')] })
    const frames = stanceFrames(options, { leftHand: 'leftHand', rightHand: 'rightHand' })
    for (const name of ['index1.l', 'index1.r']) {
      const i = skeleton.index.get(name)!
      expect(frames[i].q.angleTo(rest[i].q), name).toBeGreaterThan(0.9)
    }
  })

  it('offers neither blocked poses nor retired props, nor colours for these', () => {
    const assets = ['rifle', 'bag', undefined].map((slot) => ({ id: `${slot}-1`, kind: 'texture', slot }))
    avatar.appearance = { catalogue: () => ({ packs: [], assets }), choices: () => [], items: [] } as never
    const { poses, props, outfits, ...offered } = options.catalogue()
    expect(offered.assets.map(({ id }) => id)).toEqual(['rifle-1', 'undefined-1'])
    expect(poses.map(({ id }) => id)).not.toContain('Ps013.stand')
    expect(props).toEqual([{ id: 'rifle', label: 'rifle', pose: 'aim' }])
    expect(outfits).toHaveLength(3)
  })

  it('shows what it wears and hides the rest', () => {
    expect(shown()).toEqual(['shirt', 'trousers', 'earrings'])
    options.select({ outfit: 'tactical', prop: 'rifle' }, 0)
    expect(shown()).toEqual(['trousers', 'coat', 'rifle', 'earrings'])
    options.select({ garments: 'shirt+coat' }, 0)
    // `shirt+coat` comes back in the composer's own spelling, so one combination has one name. The
    // rifle is gone because `select` takes a whole look and not a change to the last one.
    expect(options.selection).toEqual({ outfit: 'dress', garments: 'coat+shirt' })
    expect(shown()).toEqual(['shirt', 'coat', 'earrings'])
  })

  it('starts no blend when only what she wears changed, even where her feet shifted what is drawn', () => {
    const moved = new Matrix4().makeTranslation(0.01, 0, 0)
    options.footing = feetInPlace({
      apply: (frames) => frames.map(({ m }) => parts(m.clone().premultiply(moved))),
    })
    options.show(options.idle, 0)
    options.select({ outfit: 'dress' }, 100)
    expect(options.transition).toBeNull()
    // New clothes do go through `applyPose`, which restarts the idle pause: 100 + 4000 = 4100. The
    // lighting change at 2000 leaves the stance alone, or the time would become 6000.
    expect(options.nextPlaybackAt).toBe(4100)
    options.select({ outfit: 'dress', lighting: 'soft' }, 2000)
    expect(options.nextPlaybackAt).toBe(4100)
  })

  it('changes only what is visible while a made pose has her body', () => {
    create(LIBRARY, { poseDirector: { held: {}, transition: null, update: () => true } as never })
    options.select({ outfit: 'dress', body: 'Ps007.stand' }, 0)
    expect(shown()).toContain('dress')
    expect(options.restPose().body).toBe('Ps007.stand')
    // As after a clip that ended over the held pose.
    options.applyPose({}, 0)
    expect(options.transition).toBeNull()
  })
})

describe('her stance', () => {
  const target = (id: string) => options.targetFor(options.poses.get(id)!)

  it('blends to a chosen pose and then stands in it', () => {
    options.select({ body: 'Ps007.stand' }, 0)
    options.update(325)
    expect(sameFrames(options.current, target('Ps007.stand'))).toBe(false)
    expect(authoredShowing(avatar)).toBe(false)
    options.update(650)
    expect(sameFrames(options.current, target('Ps007.stand'))).toBe(true)
    expect(options.transition).toBeNull()
    expect(authoredShowing(avatar)).toBe(true)
  })

  it('arrives at once under reduced motion, and does not idle then', () => {
    options.select({ body: 'Ps007.stand' }, 0)
    options.update(16, true)
    expect(options.transition).toBeNull()
    // The idle pause from `select` ends at 4000, so without reduced motion this minute would bring
    // other poses.
    for (let now = 1000; now < 60_000; now += 1000) options.update(now, true)
    expect(sameFrames(options.current, target('Ps007.stand'))).toBe(true)
  })

  it('goes from one standing pose to another by itself, never to a blocked or an affectionate one', () => {
    const seen: (string | undefined)[] = []
    for (let now = 0; now < 30_000; now += 100) {
      options.update(now)
      // `at(-1)` of the empty list is undefined, just like the body of Natural, so the start isn't
      // recorded and the first entry is the first pose she goes to.
      if (options.standing && options.standing.body !== seen.at(-1)) seen.push(options.standing.body)
    }
    expect(seen.slice(0, 3)).toEqual(['Ps007.stand', 'Ps010.stand', 'Ps007.stand'])
    expect(new Set(seen).size).toBe(2)
    expect(options.selection).toEqual({})
    expect(options.enterNatural(30_000)).toBe(true)
    expect(options.enterNatural(30_000)).toBe(false)
  })

  it.each<[string, () => void]>([
    ['she holds a prop', () => options.select({ prop: 'rifle' }, 0)],
    ['her look says so', () => options.select({ playTransitions: false }, 0)],
    ['the page holds her', () => options.hold('playTransitions', true)],
  ])('stays while %s', (_, arrange) => {
    arrange()
    for (let now = 0; now < 20_000; now += 500) options.update(now)
    expect(options.standing?.body).toBeUndefined()
    // The pause is renewed in each frame that keeps her still. After the last one, at 19500, it
    // ends at 23500, so she waits a full pause once the reason is gone.
    expect(options.nextPlaybackAt).toBe(19_500 + 4000)
  })

  it('gives her feet the time they need, and the walk its own legs', () => {
    const modes: FootingOptions['mode'][] = []
    const motion = { active: null, pending: null, clips: new Map(), isMidway: () => false, stop() {} }
    create(LIBRARY, { motion: motion as never })
    options.footing = feetInPlace({
      stepsTime: () => 1000,
      apply(frames, _now, { mode }) {
        modes.push(mode)
        return frames
      },
    })
    options.applyPose({ body: 'Ps007.stand' }, 0)
    expect(options.transition!.duration).toBeCloseTo(1100)
    options.show(options.idle, 0, { key: 'clip:walk:0', travels: true })
    options.show(options.idle, 0, { key: 'pose' })
    options.show(options.idle, 0, { key: 'director', place: true })
    options.feet = { mode: 'free' }
    options.show(options.idle, 0, { key: 'clip:walk:0', travels: true })
    // In order: a travelling clip walks, a plain pose stands, a placed one is free, and the `feet`
    // setting then wins over the same travelling clip.
    expect(modes).toEqual(['walk', 'stand', 'free', 'free'])
  })
})

it('carries a held prop with her chest', () => {
  options.select({ prop: 'rifle' }, 0)
  options.update(1000)
  options.write(options.targetFor(options.poses.get('aim')!))
  // The finger as seen from the chest. It stays equal only while the arm moves rigidly with the
  // chest, wherever the chest goes.
  const relative = () => {
    const chest = avatar.model!.getObjectByName('spine_05.x')!
    return chest.matrixWorld.clone().invert().multiply(avatar.model!.getObjectByName('index3.r')!.matrixWorld)
  }
  const held = relative()
  const leaning = bodyFrames(skeleton, rest, { ...HANGING, spine3: ['x', 25], 'upperArm.r': ['x', -70] })
  options.write(leaning)
  options.applyHeldProp()
  relative().elements.forEach((value, i) => {
    expect(value).toBeCloseTo(held.elements[i], 5)
  })
})

it('keeps hold of a prop when a clip ends, and when another follows at once', () => {
  options.select({ prop: 'rifle' }, 0)
  const frame = (now: number) => {
    options.update(now)
    options.applyHeldProp()
    return place('hand.r')
  }
  const held = frame(1000)
  // The clip's last frame moves her arms freely, until they are carried again.
  options.show(options.idle, 1016)
  options.applyPose(options.restPose(), 1016)
  expect(frame(1016).distanceTo(held)).toBeLessThan(1e-3)
  // The next clip comes while she is still on her way back.
  options.transition = null
  Object.assign(avatar, { motion: { active: {}, update: () => options.show(options.idle, 1032) } })
  expect(frame(1032).distanceTo(held)).toBeLessThan(1e-3)
})

it('takes a prop up and lets it go without a jump of her arms', () => {
  const frame = (now: number) => {
    options.update(now)
    options.applyHeldProp()
    return place('hand.r')
  }
  // The looks at 100 and 1100 arrive while the change before them is still blending, so a grip is
  // interrupted both while it is taken up and while it is let go. The times must be multiples of
  // the loop's 10 ms step, or a look would be skipped.
  const looks = new Map([
    [0, { prop: 'rifle', body: 'aim' }],
    [100, { prop: 'rifle', body: 'Ps007.stand' }],
    [1000, { body: 'Ps007.stand' }],
    [1100, { prop: 'rifle' }],
    [2000, {}],
  ])
  let before = frame(0)
  for (let now = 0; now < 2900; now += 10) {
    const look = looks.get(now)
    if (look) options.select(look, now)
    const hand = frame(now)
    expect(hand.distanceTo(before), `${now} ms`).toBeLessThan(0.05)
    before = hand
  }
  // The last change came at 2000. Its blend is over and its idle pause runs until 6000, so the
  // hand must not move at all.
  expect(before.distanceTo(frame(3000))).toBe(0)
})
