/*
 * Checks the numbers behind a turning forearm and a bending wrist: soft limits, the forearm's turn
 * read from a posed arm, and the correction that keeps a wrist within its range. Both hands come
 * from one bone model, and poses are built from directions or angles known beforehand, so the
 * angles read back can be compared with what was put in.
 */
import { Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { SKELETON } from '../../../maker/sarah/skeleton'
import { boneModel } from '../../../test/fixtures/body'
import { type HandModel, handsOf } from '../fingers/hand-anatomy'
import { HAND_RANGES } from '../fingers/joint-angles'
import { softLimit } from '../soft-limit'
import { followTurn, forearmShown, forearmTurn, newReading } from './forearm-turn'
import { wristAngles, wristCorrection, wristFrame, wristRest } from './wrist'

const model = boneModel(SKELETON)
model.updateMatrixWorld(true)
const [left, right] = handsOf({ model, options: null })

/** The hand's rotation with its thumb and palm facing these ways, when it goes on along `along`. */
function holding({ knuckles, palmNormal }: HandModel, thumb: Vector3, palm: Vector3): Quaternion {
  // Laying the knuckle line along `thumb` leaves the roll about it open. The signed angle from
  // where the palm now faces to `palm` settles that, and is premultiplied because its axis is
  // given in the world, not in the hand.
  const own = new Quaternion()
  const across = knuckles.index.clone().sub(knuckles.pinky).normalize()
  own.setFromUnitVectors(across, thumb)
  const out = palmNormal.clone().applyQuaternion(own)
  const angle = Math.atan2(out.clone().cross(palm).dot(thumb), out.dot(palm))
  return own.premultiply(new Quaternion().setFromAxisAngle(thumb, angle))
}

describe('soft limits', () => {
  // With a knee of 12 the middle ends at 80 - 12 = 68, which is still unchanged. 100 gives 80 - 12
  // · exp(-32 / 12), about 79.17, and -90 mirrors that at the lower end.
  it.each([
    [68, 68],
    [100, 79.17],
    [-90, -69.17],
  ])('hold %d° at %d°', (given, kept) => {
    expect(softLimit(given, -70, 80, 12)).toBeCloseTo(kept, 1)
  })

  // What is shown nears 85° and then falls again, to about half at 155° and 0 at 180°. The two
  // sides thus meet at half a turn without a jump, and 200° comes out negative.
  it.each([
    [70, 70],
    [90, 81.05],
    [130, 84.73],
    [155, 42.47],
    [180, 0],
    [200, -29.91],
    [-90, -81.05],
  ])('show a forearm read at %d° at %d°', (read, shown) => {
    expect(forearmShown(read)).toBeCloseTo(shown, 1)
  })
})

describe('a forearm’s turn', () => {
  const up = new Vector3(0, 1, 0)
  /** The upper arm hangs, the forearm points forwards, its elbow bent by `bend` degrees. */
  const arm = (hand: Quaternion, bend = 90) => {
    const angle = (bend * Math.PI) / 180
    // Bend 0 puts the wrist straight below the elbow at a height of 0.82; 90 puts it 0.28 in front
    // at the elbow's height.
    const wrist = new Vector3(0, 1.1 - 0.28 * Math.cos(angle), 0.28 * Math.sin(angle))
    return { shoulder: new Vector3(0, 1.4, 0), elbow: new Vector3(0, 1.1, 0), wrist, hand }
  }

  it('is 0 with the thumb up and 90° with the palm up, on both sides', () => {
    // Outwards is +x for the left hand and -x for the right, yet palm up must read as +90° for
    // both.
    for (const [hand, outwards] of [
      [left, new Vector3(1, 0, 0)],
      [right, new Vector3(-1, 0, 0)],
    ] as const) {
      const inwards = outwards.clone().negate()
      expect(forearmTurn(hand, arm(holding(hand, up, inwards)), newReading()).deg).toBeCloseTo(0, 0)
      const supine = forearmTurn(hand, arm(holding(hand, outwards, up)), newReading())
      expect(supine.deg).toBeCloseTo(90, 0)
      expect(supine.weight).toBeCloseTo(1, 3)
    }
  })

  it('can’t be told from a straight arm, and half from a little bend', () => {
    // The hand is the same in both readings, so the weight can differ through the elbow's bend
    // alone.
    const hand = holding(left, new Vector3(1, 0, 0), new Vector3(0, 0, 1))
    expect(forearmTurn(left, arm(hand, 15), newReading()).weight).toBe(0)
    expect(forearmTurn(left, arm(hand, 30), newReading()).weight).toBeCloseTo(0.5, 2)
  })

  it('goes on where a half-counting reading passes half a turn', () => {
    const before = { raw: 179, weight: 0.5, off: 0 }
    // Blends the raw reading with the shown one by the weight of 0.5, then adds the offset.
    const shownAt = (deg: number, off: number) => deg + (forearmShown(deg) - deg) * 0.5 + off
    // From 179° to -179° the arm has moved on by 2°, but at half weight the blend would leap from
    // 89.55° to -89.55°. The offset has to make up for that half turn.
    const off = followTurn({ deg: -179, weight: 0.5 }, forearmShown(-179), before)
    expect(shownAt(179, 0)).toBeCloseTo(89.55, 1)
    // Taken modulo 360, as an offset that differs by whole turns shows the same arm.
    expect((shownAt(-179, off) + 360) % 360).toBeCloseTo(90.45, 1)
    // Without an earlier reading there is nothing to carry on from, so no offset.
    expect(followTurn({ deg: -179, weight: 0.5 }, 0, null)).toBe(0)
  })
})

describe('a wrist', () => {
  const elbow = new Vector3(0, 0, 0)
  const wrist = new Vector3(0, 0, 0.28)
  const at = new Quaternion().setFromUnitVectors(
    left.knuckles.middle.clone().normalize(),
    new Vector3(0, 0, 1),
  )
  const rest = wristRest(left, elbow, wrist, at)
  const { flexAxis, devAxis } = wristFrame(left)
  const bent = (flex: number, dev: number) => {
    const turn = flexAxis.clone().multiplyScalar(flex).addScaledVector(devAxis, dev)
    // The angle has to be taken before `normalize` below, which shortens `turn` in place.
    const angle = (turn.length() * Math.PI) / 180
    // Multiplied on the right because both axes belong to the hand's own space.
    return at.clone().multiply(new Quaternion().setFromAxisAngle(turn.normalize(), angle))
  }

  it.each([
    ['stays in the middle of its range', 30, 5, 1, 30, 5],
    ['slows into its end', 75, 0, 1, 73.3, 0],
    ['is calmed by scaling', 50, 10, 0.6, 30, 6],
  ])('%s', (_, flex, dev, scale, toFlex, toDev) => {
    const hand = bent(flex, dev)
    // Starts as no turn, so where the correction reports no move, the angles below are those of
    // the hand as given.
    const turn = new Quaternion()
    const moved = wristCorrection(rest, elbow, wrist, hand, HAND_RANGES.wrist, turn, scale)
    expect(moved).toBe(flex !== toFlex)
    const after = wristAngles(rest, elbow, wrist, turn.multiply(hand), { flex: 0, dev: 0 })
    expect(after.flex).toBeCloseTo(toFlex, 0)
    expect(after.dev).toBeCloseTo(toDev, 0)
  })

  it('bends towards the palm and the thumb', () => {
    // Here the angle is in radians, unlike in `bent`. A positive flex must carry the middle
    // knuckle to the palm's side, or the signs of the range would be swapped.
    const palmwards = left.knuckles.middle.clone().applyAxisAngle(flexAxis, 0.5)
    expect(palmwards.dot(left.palmNormal)).toBeGreaterThan(0.01)
    const thumb = left.knuckles.index.clone().sub(left.knuckles.pinky)
    expect(left.knuckles.middle.clone().applyAxisAngle(devAxis, 0.5).dot(thumb)).toBeGreaterThan(
      left.knuckles.middle.dot(thumb),
    )
  })
})
