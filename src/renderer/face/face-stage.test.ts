import {
  type Bone,
  BufferGeometry,
  Float32BufferAttribute,
  type Group,
  Matrix4,
  type Mesh,
  PerspectiveCamera,
  Quaternion,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { describe, expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../../test/fixtures/body'
import { readBones, writeBones } from '../../options/bone-list'
import type { Avatar3D } from '../avatar3d'
import type { FrameState } from '../frame-state'
import { rememberFront } from '../rig/placement'
import { applyWorldRotation } from '../rig/world-turn'
import { NaturalAttention } from './attention'
import { resolveChannels } from './bind-face'
import { VISEMES } from './face-channels'
import { faceStage } from './face-stage'
import { headAhead } from './pose-head'
import { carriedHead } from './seat-eyes'

const ARKIT = [
  'eyeBlinkLeft',
  'eyeBlinkRight',
  'eyeLookUpLeft',
  'eyeLookDownLeft',
  'eyeLookOutLeft',
  'eyeLookInLeft',
  'mouthSmileLeft',
  'mouthSmileRight',
  'mouthFrownLeft',
  'mouthClose',
  'mouthFunnel',
  'mouthPucker',
  'browInnerUp',
  'jawOpen',
]

/** Sarah's bones with a face of the given morphs, before a camera at the height of her chest. */
function faced(morphs: readonly string[] = ARKIT, parts: Partial<Avatar3D> = {}) {
  const head = {
    morphTargetDictionary: Object.fromEntries(morphs.map((name, i) => [name, i])),
    morphTargetInfluences: morphs.map(() => 0),
    userData: {},
  } as unknown as Mesh
  const avatar = bodyAvatar(boneModel(), {
    morphMeshes: [head],
    channels: new Map(),
    drivenMorphs: new Map([[head, new Set(morphs.keys())]]),
    authoredChannels: {},
    authoredExpressions: [],
    coverage: { direct: [], recipe: [], missing: [], blink: false, gaze: false, head: false },
    visemeWeights: Object.fromEntries(VISEMES.map((name) => [name, 0])) as Avatar3D['visemeWeights'],
    smooth: { gazeYaw: 0, gazePitch: 0, headYaw: 0, headPitch: 0, headRoll: 0, intensity: 0 },
    lastFrameAt: 0,
    attention: new NaturalAttention(() => 0.5),
    headCenter: new Vector3(0, 1.6, 0.02),
    eyeForward: new Map(),
    eyelids: new Map(),
    camera: new PerspectiveCamera(),
    ...parts,
  })
  avatar.applyWorldRotation = (bone, rotation) => applyWorldRotation(avatar, bone, rotation)
  avatar.model!.updateMatrixWorld(true)
  rememberFront(avatar)
  resolveChannels(avatar)
  stand(avatar, 0)
  return {
    avatar,
    weight: (morph: string): number => head.morphTargetInfluences![morphs.indexOf(morph)]!,
    /** Runs frames up to `until` (ms). */
    run(state: Partial<FrameState>, until: number, fps = 60): void {
      const start = avatar.lastFrameAt || 1000
      for (let now = start; now < start + until; now += 1000 / fps) {
        faceStage(avatar, now, { reduce: false, gaze: { x: 0, y: 0 }, ...state }, null)
      }
    },
  }
}

/** Moves the viewer round her, radians towards her left. */
function stand({ camera }: Avatar3D, yaw: number): void {
  camera.position.set(4 * Math.sin(yaw), 1.1, 4 * Math.cos(yaw))
  camera.lookAt(0, 1.1, 0)
  camera.updateMatrixWorld(true)
}

/** How far to her left a bone faces, radians. */
function facing(avatar: Avatar3D, part: 'head' | 'eye'): number {
  const bone = part === 'head' ? avatar.bones.head! : avatar.bones.eye.l!
  const forward = part === 'head' ? avatar.headForward! : avatar.eyeForward.get(bone)!
  const { x, z } = forward.clone().applyQuaternion(bone.getWorldQuaternion(new Quaternion()))
  return Math.atan2(x, z)
}

describe('eye contact', () => {
  it.each([4, 20, 60])('finds a viewer at her side and stays, at %i frames a second', (fps) => {
    const { avatar, run } = faced()
    stand(avatar, 0.5)
    run({ audienceContact: true }, 3000, fps)
    for (let i = 0; i < 20; i++) {
      expect(Math.abs(facing(avatar, 'head') - 0.5)).toBeLessThan(0.03)
      run({ audienceContact: true }, 1000, fps)
    }
  })

  it.each([
    ['asleep', 0.5, { eyeBlinkLeft: 1, eyeBlinkRight: 1 }],
    ['with the viewer behind her', 2.5, {}],
  ])('lets her head lie as it is on the floor, %s', (_, yaw, channels) => {
    const { avatar, run } = faced(ARKIT, { restHeadCenter: new Vector3(0, 4, 0) })
    stand(avatar, yaw)
    run(
      {
        audienceContact: true,
        expression: { smile: 0, sad: 0, surprise: 0, anger: 0, presence: 0, channels },
      },
      3000,
    )
    expect(Math.abs(facing(avatar, 'head'))).toBeLessThan(0.03)
    stand(avatar, 0.5)
    run({ audienceContact: true }, 3000)
    expect(Math.abs(facing(avatar, 'head') - 0.5)).toBeLessThan(0.03)
  })

  it('can be told ahead for a pose that she will be in', () => {
    const { avatar, run } = faced()
    const bones = posedBones(avatar.model as Group)
    avatar.headReferencePoint = new Vector3()
    avatar.bones.head!.rotateY(0.4)
    const pose = readBones(avatar, bones)
    writeBones(avatar, bones, pose)
    stand(avatar, -0.1)
    run({ audienceContact: true }, 20)
    const { gazeYaw: yaw, gazePitch: pitch } = avatar.smooth
    const { aim: told } = headAhead(
      { ...avatar, options: { bones } } as unknown as Avatar3D,
      pose,
      { yaw, pitch },
      200,
    )
    run({ audienceContact: true }, 200)
    expect(told.yaw).toBeLessThan(yaw - 0.2)
    expect(avatar.smooth.gazeYaw).toBeCloseTo(told.yaw, 1)
  })

  it('comes from the eyes first', () => {
    const { avatar, run } = faced()
    stand(avatar, 0.5)
    run({ audienceContact: true }, 50)
    expect(facing(avatar, 'eye')).toBeGreaterThan(0.4)
    expect(facing(avatar, 'head')).toBeLessThan(0.2)
  })

  it('takes her lids up and down with her eyes, and never aside', () => {
    const { avatar, run } = faced()
    const eye = avatar.bones.eye.l!
    const lids = avatar.eyelids.get(eye)!
    const turned = () => lids.quaternion.angleTo(avatar.baseQuaternions.get(eye)!)
    stand(avatar, 0.9)
    run({ audienceContact: true }, 50)
    expect(turned()).toBeLessThan(0.05)
    run({ lookTarget: { x: 0, y: 0.6, z: 1.5 } }, 50)
    expect(turned()).toBeGreaterThan(0.25)
  })

  it('stays in its socket where a shape tilts her head', () => {
    const { avatar, run } = faced()
    const eye = avatar.bones.eye.l!
    const place = eye.getWorldPosition(new Vector3())
    const list = (size: number, ...numbers: number[]) => new Float32BufferAttribute(numbers, size)
    const ball = new SkinnedMesh(new BufferGeometry())
    // Its pupil, which the shape dents as well, and its side.
    const [pupil, side] = [place.clone().setZ(place.z + 0.02), place.clone().setX(place.x + 0.02)]
    ball.geometry.setAttribute('position', list(3, ...pupil.toArray(), ...side.toArray(), ...place.toArray()))
    ball.geometry.setAttribute('skinIndex', list(4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0))
    ball.geometry.setAttribute('skinWeight', list(4, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0))
    ball.geometry.morphAttributes.position = [list(3, 0.013, 0, -0.01, 0.013, 0, 0, 0.013, 0, 0)]
    ball.geometry.morphTargetsRelative = true
    ball.updateMorphTargets()
    ball.morphTargetInfluences = [1]
    ball.bind(new Skeleton([eye as Bone]), new Matrix4())
    avatar.morphMeshes.push(ball)
    stand(avatar, 0.6)
    run({ audienceContact: true }, 20)
    avatar.model!.updateMatrixWorld(true)
    const socket = avatar.bones.head!.localToWorld(
      place
        .clone()
        .setX(place.x + 0.013)
        .sub(avatar.bones.head!.getWorldPosition(new Vector3())),
    )
    expect(ball.getVertexPosition(2, new Vector3()).distanceTo(socket)).toBeLessThan(0.001)
    // Whoever frames her face finds it there, too.
    expect(carriedHead(avatar.bones).distanceTo(new Vector3(0.013, 0, 0))).toBeLessThan(0.001)
  })

  it('never twists her neck or eyes for someone behind her', () => {
    const { avatar, run } = faced()
    stand(avatar, 3)
    run({ audienceContact: true }, 3000)
    expect(facing(avatar, 'head')).toBeLessThan(0.6)
    expect(facing(avatar, 'eye') - facing(avatar, 'head')).toBeLessThan(0.7)
  })

  it('ends with the eyes straight in her head', () => {
    const { avatar, run } = faced()
    stand(avatar, 0.5)
    run({ audienceContact: true }, 50)
    run({ reduce: true }, 50)
    expect(facing(avatar, 'eye')).toBeCloseTo(0)
  })

  it('is made by face shapes where there are no eye bones, with what the head has still to turn', () => {
    const { avatar, run, weight } = faced()
    avatar.bones.eye = { l: null, r: null }
    stand(avatar, 0.5)
    run({ audienceContact: true }, 50)
    expect(weight('eyeLookOutLeft')).toBeGreaterThan(0.6)
    run({ audienceContact: true }, 3000)
    expect(weight('eyeLookOutLeft')).toBeLessThan(0.05)
    expect(weight('eyeLookInLeft')).toBeLessThan(0.05)
  })
})

it('looks up and to the side on the picture, head and eyes alike', () => {
  const { avatar, run, weight } = faced()
  run({ gaze: { x: 1, y: 1 }, reduce: true }, 100)
  expect(facing(avatar, 'head')).toBeCloseTo(0.46, 1)
  expect(
    avatar.headForward!.clone().applyQuaternion(avatar.bones.head!.getWorldQuaternion(new Quaternion())).y,
  ).toBeGreaterThan(0.2)
  expect(weight('eyeLookUpLeft')).toBeCloseTo(0.4)
  expect(weight('eyeLookOutLeft')).toBeCloseTo(0.4)
  expect(weight('eyeLookDownLeft')).toBe(0)
})

it('does not nod when a target comes or goes', () => {
  const { avatar, run } = faced()
  run({ gaze: { x: 0, y: 1 } }, 2000)
  const nod = () =>
    avatar.headForward!.clone().applyQuaternion(avatar.bones.head!.getWorldQuaternion(new Quaternion())).y
  const before = nod()
  run({ audienceContact: true }, 20)
  expect(Math.abs(nod() - before)).toBeLessThan(0.06)
})

describe('the mouth', () => {
  const saying = (viseme: FrameState['viseme'], more: Partial<FrameState> = {}) =>
    ({ viseme, intensity: 1, speaking: true, reduce: true, lipSyncSource: 'audio-model', ...more }) as const

  it('is built from face shapes where the rig has no visemes', () => {
    const { avatar, run, weight } = faced()
    expect(avatar.coverage.recipe).toHaveLength(15)
    run(saying('aa'), 300)
    expect(weight('jawOpen')).toBeCloseTo(0.72, 1)
    run(saying('PP'), 300)
    expect(weight('jawOpen')).toBeLessThan(0.06)
    expect(weight('mouthClose')).toBeGreaterThan(0.5)
    run({ viseme: 'sil', reduce: true }, 300)
    expect(weight('mouthClose')).toBeLessThan(0.01)
  })

  it('uses the visemes of a rig, in any spelling, and opens the jaw a little with vowels', () => {
    const { avatar, run, weight } = faced(['V_AA', 'viseme_PP', 'jawOpen'])
    expect(avatar.coverage.direct).toEqual(['PP', 'aa'])
    run(saying('aa'), 300)
    expect(weight('V_AA')).toBeCloseTo(1, 2)
    expect(weight('jawOpen')).toBeCloseTo(0.065, 2)
  })

  it('speaks through a smile', () => {
    const { run, weight } = faced()
    const expression = { smile: 0.8, sad: 0, surprise: 0, anger: 0, channels: { jawOpen: 0.2 }, presence: 1 }
    run(saying('ou', { expression }), 300)
    expect(weight('mouthSmileLeft')).toBeCloseTo(0.4)
    expect(weight('mouthPucker')).toBeGreaterThan(0.7)
    expect(weight('jawOpen')).toBeCloseTo(0.44, 1)
  })

  it('closes the lips of a laughing mouth on a "p"', () => {
    const { run, weight } = faced()
    const expression = { smile: 0, sad: 0, surprise: 0, anger: 0, channels: { jawOpen: 0.4 }, presence: 1 }
    run(saying('aa', { expression }), 300)
    expect(weight('jawOpen')).toBeGreaterThan(0.5)
    run(saying('PP', { expression }), 300)
    expect(weight('jawOpen')).toBeLessThan(0.06)
  })
})

it('smiles a little at rest and lets go of it in grief', () => {
  const { run, weight } = faced()
  const feel = (sad: number) =>
    ({
      reduce: true,
      expression: { smile: 0, sad, surprise: 0, anger: 0, channels: {}, presence: 0 },
    }) as const
  run(feel(0), 20)
  expect(weight('mouthSmileLeft')).toBeCloseTo(0.175)
  run(feel(0.35), 20)
  expect(weight('mouthSmileLeft')).toBe(0)
  expect(weight('mouthFrownLeft')).toBeGreaterThan(0.1)
})

it('blinks with both eyes on a rig that has one blink', () => {
  const { run, weight } = faced(['blink'])
  run({ blink: { l: 1, r: 0 } }, 20)
  expect(weight('blink')).toBe(1)
})

it('shuts the eyes in a blink however she holds her lids', () => {
  const { run, weight } = faced(['eyeBlinkLeft', 'eyeBlinkRight', 'Eye.low.lid', 'Brow.up'], {
    authoredExpressions: [{ id: 'own', weights: { 'Eye.low.lid': 1, 'Brow.up': 1 } }],
  })
  const feel = (blink: number) => {
    const channels = { 'Eye.low.lid': 0.5, 'Brow.up': 0.5 }
    const expression = { smile: 0, sad: 0, surprise: 0, anger: 0, channels, presence: 1 }
    run({ blink: { l: blink, r: blink }, expression }, 20)
    return [weight('eyeBlinkLeft'), weight('Eye.low.lid'), weight('Brow.up')]
  }
  expect(feel(0)).toEqual([0, 0.5, 0.5])
  expect(feel(1)).toEqual([1, 0, 0.5])
})

it('keeps a smile out of shut lids that are a mesh of their own, but not the tilt of her head', () => {
  const { avatar, run, weight } = faced(['eyeBlinkLeft', 'mouthSmileLeft', 'headTiltLeft'], {
    authoredExpressions: [{ id: 'own', weights: { headTiltLeft: 1 } }],
  })
  avatar.morphMeshes[0]!.name = 'eyelids'
  const expression = { smile: 1, sad: 0, surprise: 0, anger: 0, channels: { headTiltLeft: 0.5 }, presence: 1 }
  run({ blink: { l: 0, r: 0 }, expression }, 20)
  expect(weight('mouthSmileLeft')).toBe(0.5)
  run({ blink: { l: 1, r: 1 }, expression }, 20)
  expect([weight('mouthSmileLeft'), weight('headTiltLeft')]).toEqual([0, 0.5])
})

it("ignores an unusable list of a character's own spellings", () => {
  const { avatar } = faced(['JAWOPEN', 'mund'], { authoredChannels: { jawOpen: Array(17).fill('mund') } })
  expect(avatar.channels.get('jawOpen')?.[0]?.index).toBe(0)
  const own = faced(['JAWOPEN', 'mund'], { authoredChannels: { jawOpen: ['Mund'] } })
  expect(own.avatar.channels.get('jawOpen')?.[0]?.index).toBe(1)
})
