/*
 * Runs the hand layer on a bone model through simulated page frames and measures where the bones
 * end up. `layered` builds the avatar with a trunk mesh and returns a `frame` function that keeps
 * the order the steps depend on: restore, preGuards, gesture, apply, inertia, guards. The cases
 * steer it through the shared `motion` object, through hand requests, or through a gesture that
 * writes arm bones in mid-frame, then hold matrices, joint angles or wrist places against limits.
 * A few cases skip `frame` and call a single step directly, such as paceGuards, spreadTwist or the
 * inertia.
 */
import {
  type Bone,
  CylinderGeometry,
  Float32BufferAttribute,
  type Group,
  Quaternion,
  Skeleton,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
} from 'three'
import { describe, expect, it } from 'vitest'
import { bodyAvatar, boneModel, restOf } from '../../test/fixtures/body'
import { Avatar3DOptions } from '../options/avatar3d-options'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Arm } from './arm'
import { AvatarHands } from './avatar3d-hands'
import { measureJoint } from './fingers/joint-angles'
import { paceGuards } from './guards/guard-pace'
import { AvatarInertia } from './inertia/avatar3d-inertia'
import { moveWrist } from './move-wrist'
import { turnGroup } from './turn-group'
import { worldPlace, worldTurn } from './turns'
import { spreadTwist } from './wrists/spread-twist'

/** A clip that plays, which has the layer at work. */
const PLAYING = { id: 'wave', talk: false, clip: { animatesFingers: false } }

/** A tube about her spine, 12 cm thick, as her trunk's skin. */
function trunk(model: Group): SkinnedMesh {
  const bone = model.getObjectByName('spine_03.x') as Bone
  // Radius 0.12 and height 0.5 about y 1.2: the tube reaches from y 0.95 to y 1.45, open at both
  // ends.
  const tube = new CylinderGeometry(0.12, 0.12, 0.5, 48, 60, true).translate(0, 1.2, -0.02)
  const { count } = tube.attributes.position
  tube.setAttribute('skinIndex', new Uint16BufferAttribute(new Uint16Array(count * 4), 4))
  // Every vertex hangs with full weight on bone index 0, the only bone of the skeleton bound
  // below.
  tube.setAttribute('skinWeight', new Float32BufferAttribute(Array(count).fill([1, 0, 0, 0]).flat(), 4))
  const mesh = new SkinnedMesh(tube)
  model.add(mesh)
  // The skeleton takes its inverse bind matrices from the bones' world matrices, so these must be
  // current before the bind.
  model.updateMatrixWorld(true)
  mesh.bind(new Skeleton([bone]))
  return mesh
}

/** Her bones, standing as they rest, with the layer over them. */
function layered(slots: Partial<Avatar3D> = {}) {
  const model = boneModel()
  // The AvatarHands constructor measures the trunk and gathers the skins, so the tube has to be in
  // the model by then.
  trunk(model)
  const motion = { active: null as object | null, pending: null, clips: new Map() }
  const avatar = bodyAvatar(model, { motion: motion as unknown as Avatar3D['motion'], ...slots })
  // Also needed before the layer is built: without options, measureHips returns null.
  avatar.options = new Avatar3DOptions(avatar, { version: 1, rest: restOf(model), poses: [] })
  avatar.options.captureIdle()
  const hands = new AvatarHands(avatar, null)
  avatar.handLayer = hands
  avatar.inertia = new AvatarInertia(avatar, hands)
  const { current, bones } = avatar.options
  let now = 1000
  /** One frame of the page, 60 a second; the body stands still. */
  const frame = (reduce = false, gesture = () => {}) => {
    now += 1000 / 60
    hands.restore()
    hands.preGuards(now)
    gesture()
    hands.apply(now, reduce)
    if (hands.leave) avatar.inertia!.reset()
    else avatar.inertia!.apply(now)
    hands.guards(now)
  }
  // The largest difference in any matrix element of any bone, so places and turns share one
  // number, and 0 means an exact match.
  const farthest = (from = current) =>
    Math.max(
      ...bones.map(({ node }, i) =>
        node.matrix.elements.reduce((most, e, k) => Math.max(most, Math.abs(e - from[i].m.elements[k])), 0),
      ),
    )
  // The matrices are cloned because the nodes' own change in place; `farthest` reads nothing but
  // `m`.
  const snapshot = () => bones.map(({ node }) => ({ m: node.matrix.clone() })) as unknown as typeof current
  /** The page draws nothing for so many ms. */
  const pause = (ms: number) => {
    now += ms
  }
  return { avatar, hands, motion, frame, pause, farthest, snapshot }
}

describe('the hand layer', () => {
  it('leaves a stance as the artist made it, and leaves it again after it had her', () => {
    const { hands, motion, frame, farthest } = layered()
    frame()
    expect(hands.leave).toBe(true)
    expect(farthest()).toBe(0)
    motion.active = PLAYING
    for (let i = 0; i < 60; i++) frame()
    expect(farthest()).toBeGreaterThan(0.05)
    motion.active = null
    // 22 frames are about 367 ms, within which the fade has to end exactly on the stance.
    const left = Array.from({ length: 22 }, () => {
      frame()
      return farthest()
    })
    expect(left[0]).toBeGreaterThan(0.05)
    // All the way there, and never by leaps.
    const steps = left.slice(1).map((off, i) => left[i] - off)
    // `left[i]` is the frame before `off`, so a positive step means she came nearer: from 0.10 to
    // 0.08 gives 0.02, just the fifth of the start that the next limit excludes.
    expect(Math.min(...steps)).toBeGreaterThanOrEqual(0)
    expect(Math.max(...steps)).toBeLessThan(left[0] / 5)
    expect(left[21]).toBe(0)
  })

  it.each(['a pause', 'a picture'])('brings no arms from before %s into a stance', (between) => {
    const { hands, motion, frame, pause, farthest } = layered()
    motion.active = PLAYING
    for (let i = 0; i < 60; i++) frame()
    motion.active = null
    // The pause only moves the clock on, so the layer must notice the gap itself; `arrive` clears
    // the fade's times and resets the inertia. Either way the very next frame must match exactly.
    if (between === 'a pause') pause(1000)
    else hands.arrive()
    frame()
    expect(farthest()).toBe(0)
  })

  it('adds nothing to what it wrote before', () => {
    const { motion, frame, farthest, snapshot } = layered()
    motion.active = PLAYING
    // 200 frames let everything settle. Were a bone written but not restored, the 1000 frames
    // after would pile its change up far beyond rounding error.
    for (let i = 0; i < 200; i++) frame(true)
    const then = snapshot()
    for (let i = 0; i < 1000; i++) frame(true)
    expect(farthest(then)).toBeLessThan(1e-9)
  })

  it('takes a hand to the shape that is asked for, and lets it go again', () => {
    const { hands, frame } = layered()
    // Index 0 is taken to be the left hand, the one that the requests below shape.
    const bend = () => hands.hands.map(({ fingers }) => measureJoint(fingers.ring![0], {}).flex!)
    const rested = bend()
    hands.request('l', { shape: 'count2', weight: 1, still: true, straight: true })
    for (let i = 0; i < 40; i++) frame()
    expect(bend()[0]).toBeGreaterThan(80)
    expect(bend()[1]).toBeLessThan(45)
    // `request` stores a weight of 0 as null, so this lets the hand go.
    hands.request('l', { shape: 'count2', weight: 0 })
    for (let i = 0; i < 30; i++) frame()
    expect(bend()[0]).toBeCloseTo(rested[0], 6)
  })

  it('never throws her fingers when a clip begins just after her hands were let go', () => {
    const { hands, motion, frame } = layered()
    const fingers = hands.hands.flatMap(({ joints }) => joints.map(({ node }) => node))
    hands.request('l', { shape: 'count2', weight: 1, still: true, straight: true })
    for (let i = 0; i < 60; i++) frame()
    hands.request('l', null)
    let fastest = 0
    for (let i = 0; i < 40; i++) {
      // Nine frames, 150 ms, after the release, so the clip can catch the fingers still on their
      // way back.
      if (i === 9) motion.active = PLAYING
      const before = fingers.map(({ quaternion }) => quaternion.clone())
      frame()
      // These are turns relative to the parent bone, so the arm's own movement doesn't count. The
      // limit of 12° a frame is 720° a second.
      fastest = Math.max(fastest, ...fingers.map(({ quaternion }, k) => quaternion.angleTo(before[k])))
    }
    expect((fastest * 180) / Math.PI).toBeLessThan(12)
  })

  it('knows her own fingers as her rest, in a clip without any and after it', () => {
    const { hands, motion, frame } = layered({ traits: { ownRestingFingers: true } as Avatar3D['traits'] })
    const bend = () => measureJoint(hands.hands[0].fingers.ring![1], {}).flex!
    const rest = bend()
    const off: number[] = []
    for (let i = 0; i < 120; i++) {
      motion.active = i < 60 ? PLAYING : null
      frame()
      off.push(Math.abs(bend() - rest))
    }
    expect(Math.max(...off)).toBeLessThan(4)
  })

  it('leaves a hand that she leans on as the body has it', () => {
    const { avatar, hands, motion, frame, farthest } = layered()
    motion.active = PLAYING
    const [{ hand }] = hands.primary
    // Sinks her until the hand's origin is 6 cm above y 0: a hand at 0.86 lowers the root by 0.80.
    avatar.root.position.y -= hand.matrixWorld.elements[13] - 0.06
    avatar.root.updateMatrixWorld(true)
    for (let i = 0; i < 60; i++) frame()
    expect(farthest()).toBeLessThan(0.001)
  })
})

describe('a gesture that would go wrong', () => {
  /** Swings an arm about its shoulder, over what the body wrote. */
  const swing = (hands: AvatarHands, arm: Arm, axis: Vector3, degrees: number) => {
    // `restore` returns early unless this is set; the next frame could then start from the swung
    // arm, and the turns would add up.
    hands.dirty = true
    const turn = new Quaternion().setFromAxisAngle(axis, (degrees * Math.PI) / 180)
    turnGroup(arm.fromShoulder, worldPlace(arm.shoulder, new Vector3()), turn)
  }

  it('ends outside her trunk, without a jolt on the way', () => {
    const { hands, motion, frame } = layered()
    motion.active = PLAYING
    const [arm] = hands.arms
    let fastest = 0
    let inside = 0
    // The swing grows by 1° a frame up to 75°, then holds for the last 45 frames.
    for (let i = 0; i < 120; i++) {
      const before = worldPlace(arm.wrist, new Vector3())
      // From 40° out to a hand that would hang within her hip.
      frame(true, () => swing(hands, arm, new Vector3(0, 0, 1), -Math.min(75, i)))
      // The first frame is left out, since it goes from the resting arm to the layer's first
      // result. 2 cm a frame is 1.2 m a second.
      if (i) fastest = Math.max(fastest, before.distanceTo(worldPlace(arm.wrist, new Vector3())))
      for (const { at, margin } of arm.handPoints.update())
        inside = Math.max(inside, hands.torso!.depth(at, margin))
    }
    expect(inside).toBeLessThan(0.0035)
    expect(fastest).toBeLessThan(0.02)
  })

  it('is no gesture where a pose was fitted to her: a hand on her hip stays there', () => {
    const poseDirector = { held: {} } as Avatar3D['poseDirector']
    const { hands, frame } = layered({ poseDirector })
    const [arm] = hands.arms
    // About 12.2 cm from the tube's axis, so the wrist lies just outside its 12 cm radius while
    // points of the hand can reach in.
    const hip = new Vector3(0.12, 1.05, 0)
    const lay = () => {
      hands.dirty = true
      moveWrist(arm, hip)
    }
    for (let i = 0; i < 60; i++) frame(true, lay)
    const depths = arm.handPoints.update().map(({ at, margin }) => hands.torso!.depth(at, margin))
    // Deeper than the 3.5 mm that the swinging arm was allowed, which shows that the trunk guard
    // stayed out of it.
    expect(Math.max(...depths)).toBeGreaterThan(0.005)
    expect(worldPlace(arm.wrist, new Vector3()).distanceTo(hip)).toBeLessThan(1e-6)
  })

  it('is taken out of her trunk no faster than a hand moves, wherever the nearest way out lies', () => {
    const [arm] = layered().hands.arms
    const body = worldPlace(arm.wrist, new Vector3())
    // This way out is about 25 cm long, so at under 4 cm a frame it takes at least seven of the
    // twelve frames.
    const out = new Vector3(0.02, 0.15, 0.2).add(body)
    const shown = [body]
    for (let i = 0; i < 12; i++) {
      // In every frame the body has the arm where it was, and the guards move it at once.
      moveWrist(arm, out)
      paceGuards(arm, body, worldPlace(arm.wrist, new Vector3()), 1 / 60)
      shown.push(worldPlace(arm.wrist, new Vector3()))
      expect(shown[i + 1].distanceTo(shown[i])).toBeLessThan(0.04)
      moveWrist(arm, body)
    }
    expect(shown.at(-1)!.distanceTo(out)).toBeLessThan(0.01)
  })

  it('of Voza’s talking clips never goes behind his shoulders', () => {
    const body = {
      up: new Vector3(0, 1, 0),
      fwd: new Vector3(0, 0, 1),
      mid: new Vector3(0, 1.384, -0.018),
      arm: 0.57,
    }
    // `meaning` and `shapes` can be absent: PLAYING has no `untouched`, so fingerFallback is false
    // and spokenShapes isn't called.
    const talkLayer = { busy: () => false, quiet: () => false, untouched: () => false, bodyFrame: () => body }
    const { hands, motion, frame } = layered({
      characterId: 'tim',
      talkLayer: talkLayer as unknown as Avatar3D['talkLayer'],
    })
    const [arm] = hands.arms
    const back = () => frame(true, () => swing(hands, arm, new Vector3(1, 0, 0), 30))
    // In arm lengths, as talkClearance counts. Its limit of 0.04 behind is 2.3 cm here, a wrist at
    // z -0.041, and the check below allows 0.05.
    const behind = () => (body.mid.z - worldPlace(arm.wrist, new Vector3()).z) / body.arm
    motion.active = PLAYING
    // First without talk, to prove that this swing really carries the hand behind him; afterwards
    // only `talk` differs.
    for (let i = 0; i < 60; i++) back()
    expect(behind()).toBeGreaterThan(0.15)
    motion.active = { ...PLAYING, talk: true }
    for (let i = 0; i < 60; i++) back()
    expect(behind()).toBeLessThan(0.05)
  })
})

describe('an arm’s roll', () => {
  it('is spread along its twist bones, and moves no joint', () => {
    const { hands, avatar } = layered()
    const [arm] = hands.arms
    const [elbow, wrist] = [arm.elbow, arm.wrist].map((node) => worldPlace(node, new Vector3()))
    // Spreads the resting roll first, so that the turns measured below come from the added 30°
    // alone.
    spreadTwist(arm)
    const nodes = ['c_forearm_twist_2.l', 'c_forearm_twist.l', 'hand.l'].map(
      (name) => avatar.options!.bones.find((bone) => bone.name === name)!.node,
    )
    const turns = () => nodes.map((node) => worldTurn(node, new Quaternion()))
    const before = turns()
    const axis = wrist.clone().sub(elbow).normalize()
    turnGroup(arm.fromWrist, wrist, new Quaternion().setFromAxisAngle(axis, Math.PI / 6))
    // As with a bent elbow: a straight one shares its roll with the shoulder.
    spreadTwist({ ...arm, chains: { ...arm.chains!, acrossElbow: false } })
    const rolled = turns().map((turn, i) => (turn.angleTo(before[i]) * 180) / Math.PI)
    // A third of the 30° at the first twist bone, two thirds at the next, all of it at the hand.
    // The axis runs through elbow and wrist, so neither may change place.
    expect(rolled.map(Math.round)).toEqual([10, 20, 30])
    expect(worldPlace(arm.elbow, new Vector3()).distanceTo(elbow)).toBeLessThan(1e-9)
    expect(worldPlace(arm.wrist, new Vector3()).distanceTo(wrist)).toBeLessThan(1e-9)
  })
})

it('stops a hand at the floor that swings on when its arm is switched', () => {
  const { avatar, hands } = layered()
  const [arm] = hands.arms
  const lowest = () => Math.min(...arm.hand.joints.map(({ node }) => node.matrixWorld.elements[13]))
  /** Her arm, lowered so far from how it rests (radians). */
  const lower = (angle: number) => {
    // Set before `restore`, which would otherwise do nothing; each angle thus counts from the rest
    // and not from the last frame.
    hands.dirty = true
    hands.restore()
    const place = worldPlace(arm.shoulder, new Vector3())
    turnGroup(arm.fromShoulder, place, new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), angle))
  }
  lower(0)
  // Puts the lowest joint of the resting hand 2 cm above y 0; the next `lower` updates the world
  // matrices.
  avatar.root.position.y = 0.02 - lowest()
  let deepest = 1
  for (let i = 0; i < 40; i++) {
    // Falls from 0.6 by 0.05 a frame and reaches 0 at i = 12. The switch comes one frame later, so
    // any swing after it is the inertia's.
    lower(Math.max(0, 0.05 * (12 - i)))
    if (i === 13) avatar.inertia!.mark('synchronized')
    avatar.inertia!.apply(1000 + i * (1000 / 60))
    deepest = Math.min(deepest, lowest())
  }
  expect(deepest).toBeGreaterThan(0)
})
