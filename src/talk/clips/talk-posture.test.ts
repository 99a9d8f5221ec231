/*
 * Checks that a stooped talking clip is brought into her own stance while its feet and nods stay.
 * One bone model gives the torso map and the skeleton that turns named joint angles into poses,
 * and the tests share both. Poses are packed as clip keyframes, uprightOf measures them once
 * against the stance, and upright then corrects single poses, which are compared by world
 * positions and forward leans.
 */
import { Matrix4, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { bodyAvatar, bodyFrames, boneModel, posedBones, type Turns } from '../../../test/fixtures/body'
import { worldOf } from '../../motion/feet/leg-solver'
import { mapTorso } from '../../motion/torso-rig'
import type { Frames } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { postureRig, upright, uprightClip, uprightOf } from './talk-posture'

const model = boneModel()
const bones = posedBones(model)
const torso = mapTorso(bones, bodyAvatar(model))
const skeleton = new PoseSkeleton(
  bones,
  bones.map((bone) => bone.rest),
)
const pose = (turns: Turns) =>
  bodyFrames(
    skeleton,
    bones.map((bone) => bone.rest),
    turns,
  )
const HANGING: Turns = { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28] }
const stance = pose(HANGING)

/** Another figure's way to stand: stooped, with bent knees. */
const STOOPED: Turns = {
  ...HANGING,
  spine2: ['x', 12],
  neck: ['x', 15],
  'thigh.l': ['x', -20],
  'thigh.r': ['x', -22],
  'shin.l': ['x', 40],
  'shin.r': ['x', 40],
  'foot.l': ['x', -20],
  'foot.r': ['x', -18],
}

/**
 * Matrix4 stores columns, so the transpose puts rows first and the slice keeps the top three:
 * twelve numbers per bone, found at index times 12.
 */
const clipOf = (poses: readonly Frames[]) => ({
  fps: 30,
  indices: bones.map((_, i) => i),
  frames: poses.map((frames) =>
    Float32Array.from(frames.flatMap(({ m }) => new Matrix4().copy(m).transpose().elements.slice(0, 12))),
  ),
})
const at = (frames: Frames, name: string) =>
  new Vector3().setFromMatrixPosition(worldOf(torso, frames)[bones.findIndex((bone) => bone.name === name)])
/**
 * Degrees from vertical in the y-z plane, positive towards +z; a sideways tilt is ignored.
 */
const leanOf = (frames: Frames, from: string, to: string) => {
  const way = at(frames, to).sub(at(frames, from))
  return (Math.atan2(way.z, way.y) * 180) / Math.PI
}

describe('a talking clip played whole', () => {
  const rig = postureRig(torso, bones)!

  it('stands as she does, on the feet of the clip', () => {
    const clip = Array.from({ length: 60 }, () => pose(STOOPED))
    const correction = uprightOf(rig, stance, clipOf(clip))
    const shown = upright(rig, correction, clip[0], 0)
    for (const foot of ['foot.l', 'foot.r', 'toes_01.l']) {
      expect(at(shown, foot).distanceTo(at(clip[0], foot))).toBeLessThan(1e-4)
    }
    expect(at(shown, 'root.x').y).toBeGreaterThan(at(clip[0], 'root.x').y + 0.02)
    const [hers, before, after] = [stance, clip[0], shown].map((frames) => leanOf(frames, 'neck.x', 'head.x'))
    expect(before - hers).toBeGreaterThan(10)
    // The correction leaves a band of 2 degrees: a segment 27 degrees ahead of hers is turned back
    // by 25. The extra 0.1 is tolerance.
    expect(Math.abs(after - hers)).toBeLessThan(2.1)
  })

  it('keeps the movement of the clip, and rises slowly', () => {
    const clip = Array.from({ length: 90 }, (_, k) =>
      pose({ ...STOOPED, neck: ['x', 15 + 10 * Math.sin(k / 5)], ...(k > 45 && HANGING) }),
    )
    const correction = uprightOf(rig, stance, clipOf(clip))!
    // Keyframes 8 and 24 lie near the sine's top and bottom, neck turns of about 25 and 5 degrees.
    // One fixed turn per segment shifts both alike, so their difference must survive.
    const nods = [8, 24].map((k) => leanOf(upright(rig, correction, clip[k], k), 'neck.x', 'head.x'))
    const own = [8, 24].map((k) => leanOf(clip[k], 'neck.x', 'head.x'))
    expect(nods[0] - nods[1]).toBeCloseTo(own[0] - own[1], 0)
    for (let k = 1; k < 90; k++) {
      // At 30 keyframes a second, 0.05 m/s allows about 1.7 mm a step.
      expect(Math.abs(correction.lift[k] - correction.lift[k - 1])).toBeLessThanOrEqual(0.05 / 30 + 1e-6)
    }
  })

  it('is left alone when it was made for her, or when she has a tail', () => {
    expect(uprightClip('shrug', { wristReference: 'donor-palm-thumb-and-normal' })).toBe(true)
    expect(uprightClip('shrug', {})).toBe(false)
    expect(uprightClip('hip-hop-dance', { wristReference: 'palm' })).toBe(false)
    expect(postureRig(torso, [{ ...bones[0], name: 'c_tail_01.x' }, ...bones.slice(1)])).toBeNull()
    // Measured against itself, the stance leans within the band and needs no lift, so the pose
    // must come back nearly unchanged.
    const same = uprightOf(rig, stance, clipOf([stance, stance]))
    const shown = upright(rig, same, stance, 0)
    for (const bone of ['head.x', 'hand.l', 'root.x']) {
      expect(at(shown, bone).distanceTo(at(stance, bone))).toBeLessThan(2e-4)
    }
  })
})
