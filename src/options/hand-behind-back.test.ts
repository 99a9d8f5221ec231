/*
 * Checks the geometric rule for a wrist behind the lower back on synthetic bodies, then the pose
 * blocking that is looked up by id. The geometry cases share one builder whose axes and arm length
 * make the expected places readable straight from its arguments.
 */
import { describe, expect, it } from 'vitest'
import {
  behindBackStretches,
  handPlace,
  poseBlocked,
  type RulePoints,
  rightHandBehindBack,
} from './hand-behind-back'

/** A body facing +z with arms one metre long, its right wrist at this place from the pelvis. */
function body(right: readonly [outward: number, up: number, forward: number]): RulePoints {
  // Both arm segments are 0.5 long, so dividing by arm length changes nothing; outward is negated
  // because the body's left is +x.
  const [outward, up, forward] = right
  const wrist = [-outward, 1 + up, forward] as const
  return {
    hips: [0, 1, 0],
    neck: [0, 1.5, 0],
    thighL: [0.1, 1, 0],
    thighR: [-0.1, 1, 0],
    shoulderL: [0.2, 1.4, 0],
    elbowL: [0.2, 0.9, 0],
    wristL: [0.2, 0.4, 0],
    shoulderR: [wrist[0], wrist[1] + 1, wrist[2]],
    elbowR: [wrist[0], wrist[1] + 0.5, wrist[2]],
    wristR: wrist,
  }
}

const AT_SPINE = body([0.05, 0.1, -0.2])

describe('a hand behind her lower back', () => {
  it.each([
    ['at her spine', AT_SPINE, true],
    ['at her hip', body([0.25, 0.1, -0.2]), false],
    ['in front of her', body([0.05, 0.1, 0.2]), false],
    ['behind her shoulders', body([0.05, 0.5, -0.2]), false],
  ])('%s', (_, points, behind) => {
    // Each false row breaks a single limit: 0.25 outward against 0.2, 0.2 forward against -0.1,
    // 0.5 up against 0.45.
    expect(rightHandBehindBack(points)).toBe(behind)
  })

  it('has no place on a body without directions', () => {
    expect(handPlace({ ...AT_SPINE, neck: AT_SPINE.hips })).toBeNull()
    // The thighs differ only along the spine, so removing that part leaves no sideways direction.
    expect(handPlace({ ...AT_SPINE, thighL: [0, 2, 0], thighR: [0, 1, 0] })).toBeNull()
  })

  it('is found in a clip, stretch by stretch', () => {
    const away = body([0.3, 0, 0.2])
    // At 2 fps, frames 1 and 2 give 0.5 to 1; the null frame ends that stretch, and frame 4 alone
    // starts and ends at 2.
    expect(behindBackStretches([away, AT_SPINE, AT_SPINE, null, AT_SPINE], 2)).toEqual([
      [0.5, 1],
      [2, 2],
    ])
  })
})

it.each([
  ['Ps013.stand', undefined, true],
  ['Ps011.stand', undefined, false],
  ['Ps011.stand', 'father', true],
  ['Ps010.stand', 'hugh', false],
  ['Ps007.stand', 'hugh', true],
  ['salute', 'hugh', false],
])('%s for %s: blocked is %s', (id, characterId, blocked) => {
  expect(poseBlocked(id, characterId ? { characterId } : null)).toBe(blocked)
})
