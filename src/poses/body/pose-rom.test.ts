/*
 * Checks how asked angles are brought into the ranges of motion and what is reported about it.
 * Most tests change a zero pose through `clamped`, then look at the resulting angles, at the list
 * of moves, or at both.
 */
import { describe, expect, it } from 'vitest'
import { type JointAngles, zeroAngles } from './joint-angles'
import { clampToROM, maxRaise, romViolations } from './pose-rom'

const clamped = (change: (angles: JointAngles) => void) => {
  const asked = zeroAngles()
  change(asked)
  return clampToROM(asked)
}

describe('the ranges of motion', () => {
  it.each([
    [-180, 60],
    [180, 60],
    [-45, 137.5],
    [112.5, 150],
    [-150, 50],
    [270, 40],
  ])('raise an arm in the plane %i to %d at most', (plane, most) => {
    expect(maxRaise('shoulder', plane)).toBeCloseTo(most, 9)
  })

  it.each([
    [0, 90],
    [30, 105],
    [90, 120],
  ])('fold a hip, with the knee at %i, to %i at most', (knee, most) => {
    const { angles } = clamped(({ l }) => {
      // The knee sets how far the hip may go: 30 degrees of bend add 15 to the hip's 90.
      l.knee.flex = knee
      l.hip.flex = 200
    })
    expect(angles.l.hip.flex).toBe(most)
  })

  it('take an arm lowered forwards as one raised backwards', () => {
    const { angles, moved } = clamped(({ l }) => Object.assign(l.shoulder, { raise: -100, plane: 0 }))
    // Lowering by 100 in plane 0 is raising by 100 in plane 180, where 60 is the most, so 40 are
    // taken off.
    expect(angles.l.shoulder).toMatchObject({ raise: 60, plane: 180 })
    expect(moved).toEqual([{ joint: 'left shoulder elevation', by: 40 }])
  })

  it('say what they moved, but not rounding, and nothing the second time', () => {
    const { angles, moved } = clamped(({ spine, r, body }) => {
      // An excess of 0.005 goes unreported, while 0.02 on the twist is told.
      spine.flex = 80.005
      spine.twist = 45.02
      r.elbow.flex = 160
      body.lean = 170
    })
    expect(moved).toEqual([
      { joint: 'spine twist', by: 0.02 },
      { joint: 'right elbow', by: 10 },
    ])
    expect(angles.body.lean).toBe(170)
    expect(clampToROM(angles).moved).toEqual([])
    expect(romViolations(angles)).toEqual([])
  })

  it('read what is missing or no number as zero', () => {
    const { angles } = clamped(({ l }) => {
      Object.assign(l, { knee: {} })
      // The hip stops at 90, the limit for a straight knee, so the missing knee angle must already
      // count as zero there.
      Object.assign(l.hip, { flex: 110, abd: 'wide' })
    })
    expect(angles.l).toMatchObject({ knee: { flex: 0 }, hip: { flex: 90, abd: 0 } })
  })
})
