/*
 * Runs `HairStrands` at 60 frames a second with made-up heads, shoulders and necks, and checks
 * where the pieces of one lock come to lie. Each test moves the cones itself and then calls
 * `update`, which measures them afresh. The first update lays the hair anew in the pose it is
 * given, so swinging shows only where the pose changes later. Pieces and their vectors are changed
 * in place, so a position to be compared later has to be cloned.
 */
import { Euler, MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { type Cone, HairStrands } from './hair-strands'

const NAPE = new Vector3(0, 1.5, 0)
const HEAD = {
  from: new Vector3(0, 1.6, 0.03),
  to: new Vector3(0, 1.52, 0.04),
  radii: [0.08, 0.055],
} as const

/** Combed a little aslant beside her left cheek. */
const LOCK = [0, 1, 2, 3, 4].map((i) => ({
  at: new Vector3(0.09 + 0.002 * i, 1.57 - 0.04 * i, 0.03 + 0.002 * i),
  above: i - 1,
  bone: [0.002, -0.04, 0.002] as const,
}))

/** Her head with a lock, which she leans over that way, so many metres over the floor. */
class Leaning {
  /**
   * Cloned because `hold` writes into these vectors. The strands keep this same object, so it must
   * be set up before `hair`.
   */
  private readonly head = {
    from: HEAD.from.clone(),
    to: HEAD.to.clone(),
    radii: HEAD.radii,
  }
  private readonly hair = new HairStrands(LOCK, [this.head])
  /**
   * Runs on from one `hold` to the next; started again at 0, the time passed would be clamped to
   * nothing.
   */
  private now = 0

  /** For so long she holds it so. Answers how the lock lies. */
  hold(seconds: number, pitch: number, roll: number, nape = NAPE.y) {
    const turn = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), MathUtils.degToRad(pitch))
    turn.premultiply(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), MathUtils.degToRad(roll)))
    // Turns about the nape and then sets that at height `nape`: with 0.3, a point at rest height
    // 1.5 on the axis ends 0.3 over the floor.
    const carry = new Matrix4()
      .makeTranslation(0, nape, 0)
      .multiply(new Matrix4().makeRotationFromQuaternion(turn))
      .multiply(new Matrix4().makeTranslation(0, -NAPE.y, 0))
    this.head.from.copy(HEAD.from).applyMatrix4(carry)
    this.head.to.copy(HEAD.to).applyMatrix4(carry)
    // A frame of 16.7 ms is shorter than STEP, 1/58 s, so each update after the first makes at
    // most one step.
    for (const end = this.now + seconds * 1000; this.now < end; this.now += 1000 / 60)
      this.hair.update(this.now, carry, turn)
    const ends = this.hair.pieces.map(({ end }) => end)
    const [middle, last] = ends.slice(-2)
    const ways = this.hair.pieces.map(({ at, end }) => end.clone().sub(at))
    // `sharpest` compares each piece with the one before it. `turned` takes the size of w, since a
    // quaternion and its negative are the same turn, and caps it at 1 against rounding.
    return {
      ends,
      sharpest: MathUtils.radToDeg(Math.max(...ways.slice(1).map((way, i) => way.angleTo(ways[i])))),
      offPlumb: MathUtils.radToDeg(
        last
          .clone()
          .sub(middle)
          .angleTo(new Vector3(0, -1, 0)),
      ),
      turned: MathUtils.radToDeg(2 * Math.acos(Math.min(1, Math.abs(this.hair.pieces.at(-1)!.turn.w)))),
      inHead: Math.max(...ends.map((end) => depthIn(this.head, end))),
    }
  }
}

/**
 * Above 0 inside the cone, below 0 outside: 0.05 from the axis where the radius is 0.06 gives
 * 0.01. The share is clamped, so beyond an end the cone closes with a ball.
 */
function depthIn({ from, to, radii }: Cone, point: Vector3): number {
  const way = to.clone().sub(from)
  const share = MathUtils.clamp(point.clone().sub(from).dot(way) / way.lengthSq(), 0, 1)
  return MathUtils.lerp(...radii, share) - point.distanceTo(from.clone().addScaledVector(way, share))
}

it('lies as it was combed while she holds her head upright, turned or not', () => {
  const { ends, turned } = new Leaning().hold(1, 0, 0)
  LOCK.forEach(({ at, bone }, i) => {
    expect(ends[i].distanceTo(at.clone().add(new Vector3(...bone)))).toBeLessThan(1e-4)
  })
  expect(turned).toBeLessThan(0.1)
})

it.each([
  ['bowing', 60, 0],
  ['looking up', -40, 0],
  ['with her head hanging', 85, 0],
  ['with her head on her shoulder', 0, -45],
])('hangs down beside her face without a fold, %s', (_, pitch, roll) => {
  const { offPlumb, sharpest, inHead } = new Leaning().hold(3, pitch, roll)
  expect(offPlumb).toBeLessThan(25)
  // BEND is 0.35 radians, about 20 degrees, for one piece against the next; being pushed off her
  // head may add to that.
  expect(sharpest).toBeLessThan(30)
  expect(inHead).toBeLessThan(0)
})

it('lies along her cheek and falls past her jaw in one bow as she lies on her other side', () => {
  const { ends, inHead } = new Leaning().hold(3, 0, 80, 0.3)
  const ways = ends.slice(1).map((end, i) => end.clone().sub(ends[i]).normalize())
  // Here y is the cosine to straight up: above -0.8 the piece is still more than 37 degrees off
  // plumb, and below -0.7 the last one is within 46.
  expect(ways[0].y).toBeGreaterThan(-0.8)
  expect(ways.at(-1)!.y).toBeLessThan(-0.7)
  // Each piece has to be about as steep as the one before it or steeper, which rules out a wave.
  for (const [i, way] of ways.slice(1).entries()) expect(way.y).toBeLessThan(ways[i].y + 0.01)
  expect(inHead).toBeLessThan(0)
})

it('falls past her crown with her head upside down', () => {
  // Five pieces at 20 degrees each couldn't make up for 155; OVER widens the limit as her head
  // goes over.
  expect(new Leaning().hold(3, 155, 0, 0.7).offPlumb).toBeLessThan(30)
})

it('comes late when she bows', () => {
  const her = new Leaning()
  her.hold(1, 0, 0)
  // Three frames after the bow. The lock's root moves by about 0.064 m, less than LEAP, so the
  // hair swings there instead of being laid anew.
  const late = her.hold(0.05, 50, 0).ends.at(-1)!.clone()
  expect(late.distanceTo(her.hold(3, 50, 0).ends.at(-1)!)).toBeGreaterThan(0.005)
})

it('lies on the floor when she does', () => {
  const { ends } = new Leaning().hold(1, -90, 0, 0.1)
  for (const { y } of ends) expect(y).toBeGreaterThan(0)
  // The floor holds ends up by 0.014 at the root down to 0.0014 at the tip, so lying hair stays
  // well under 0.03.
  expect(Math.min(...ends.map(({ y }) => y))).toBeLessThan(0.03)
})

it('comes to rest on a shoulder that lies under it however she holds her neck and chest', () => {
  // Only the lock sinks, by 0.06; the shoulder stays, with its top at 1.38 + 0.06 = 1.44.
  const shoulder: Cone = {
    from: new Vector3(-0.2, 1.38, 0),
    to: new Vector3(0.2, 1.38, 0),
    radii: [0.06, 0.06],
  }
  const hair = new HairStrands(LOCK, [shoulder])
  const upright = new Quaternion()
  // She sinks her head between her shoulders.
  const carry = new Matrix4().makeTranslation(0, -0.06, 0)
  for (let now = 0; now < 3000; now += 1000 / 60) hair.update(now, carry, upright)
  for (const { end } of hair.pieces) expect(depthIn(shoulder, end)).toBeLessThan(0.001)
})

it('lets no tip stand up as a shoulder passes under it', () => {
  // At y = 1 it is far below the lock when the strands are built, so each piece must keep the full
  // OFF from it. A piece that began inside would be allowed to stay as deep.
  const shoulder = { from: new Vector3(0, 1, 0), to: new Vector3(0.2, 1, 0), radii: [0.05, 0.05] } as const
  const hair = new HairStrands(LOCK, [shoulder])
  const upright = new Quaternion()
  let highest = -1
  for (let now = 0; now < 2000; now += 1000 / 60) {
    // Moves forward by 0.09 m in 0.99 s, then stops at 0.04.
    const forward = Math.min(0.04, now / 11000 - 0.05)
    shoulder.from.set(0, 1.38, forward)
    shoulder.to.set(0.2, 1.38, forward)
    hair.update(now, new Matrix4(), upright)
    const { at, end } = hair.pieces.at(-1)!
    // Kept over all frames, because a tip could stand up for a moment and lie down again by the
    // end.
    highest = Math.max(highest, end.clone().sub(at).normalize().y)
  }
  expect(highest).toBeLessThan(0)
})

it('lies still when a picture of her draws the same moment again', () => {
  const hair = new HairStrands(LOCK, [])
  const bowing = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), MathUtils.degToRad(40))
  const draw = (now: number) => hair.update(now, new Matrix4(), now ? bowing : new Quaternion())
  for (const now of [0, 16, 32]) draw(now)
  const { end } = hair.pieces.at(-1)!
  const before = end.clone()
  // No time has passed and the root hasn't moved, so `update` returns before any step.
  draw(32)
  expect(end).toEqual(before)
  // Shows that the lock was still swinging, without which the check before would prove nothing.
  draw(48)
  expect(end).not.toEqual(before)
})

it('presses the hair round her neck flat under a lock that lies on top of it, and only there', () => {
  const lying = new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), MathUtils.degToRad(90))
  const carry = new Matrix4()
    .makeRotationFromQuaternion(lying)
    .premultiply(new Matrix4().makeTranslation(2, 0.3, 0))
  // Answers the gap between the last end and the neck. Side 1 is turned to lie above the neck, -1
  // below it.
  const least = (soft: number, side: number) => {
    const neck = {
      from: new Vector3(0, 1.56, 0).applyMatrix4(carry),
      to: new Vector3(0, 1.3, 0).applyMatrix4(carry),
      radii: [0.07, 0.07],
      soft,
    } as const
    const lock = LOCK.map(({ above }) => ({
      at: new Vector3(side * 0.1, 1.57 - 0.04 * (above + 1), 0),
      above,
      bone: [0, -0.04, 0] as const,
    }))
    const hair = new HairStrands(lock, [neck])
    for (let now = 0; now < 3000; now += 1000 / 60) hair.update(now, carry, lying)
    return -depthIn(neck, hair.pieces.at(-1)!.end)
  }
  // The fifth piece is pressed by 0.9 of `soft`, so straight on top it may come 0.018 closer;
  // below the neck nothing gives way.
  expect(least(0.02, 1)).toBeLessThan(least(0, 1) - 0.01)
  expect(least(0.02, -1)).toBeCloseTo(least(0, -1), 4)
})

it('lies along her neck as she sleeps on her other side, wherever it fell as she lay down', () => {
  const neck = { from: new Vector3(0, 1.56, 0), to: new Vector3(0, 1.3, 0), radii: [0.07, 0.07] } as const
  const lock = LOCK.map(({ above }) => ({
    at: new Vector3(0.1, 1.57 - 0.04 * (above + 1), 0),
    above,
    bone: [0, -0.04, 0] as const,
  }))
  const hair = new HairStrands(lock, [neck])
  const turn = new Quaternion()
  for (let now = 0; now < 5000; now += 1000 / 60) {
    // She looks down at first, so that it falls past her throat.
    const down = MathUtils.degToRad(70 * MathUtils.clamp(2 - now / 1000, 0, 1))
    // She rolls over during the first second while still bowed by 70 degrees, and lifts her chin
    // during the next.
    const over = MathUtils.degToRad(90 * MathUtils.clamp(now / 1000, 0, 1))
    turn.setFromEuler(new Euler(down, 0, over, 'ZXY'))
    const carry = new Matrix4().makeRotationFromQuaternion(turn).setPosition(2, 0.3, 0)
    // Set from the rest position in each frame, or the turns would pile up.
    neck.from.set(0, 1.56, 0).applyMatrix4(carry)
    neck.to.set(0, 1.3, 0).applyMatrix4(carry)
    hair.update(now, carry, turn)
  }
  const { end } = hair.pieces.at(-1)!
  // The neck's axis lies at 0.3 and its top at 0.37, so the tip must have stayed on the upper
  // side.
  expect(end.y).toBeGreaterThan(0.35)
})

it('hides the tip of a lock that runs into her, and shows it again', () => {
  const back = {
    from: new Vector3(-0.3, 1, 0.036),
    to: new Vector3(0.3, 1, 0.036),
    radii: [0.2, 0.2],
  } as const
  const hair = new HairStrands(LOCK, [back])
  const upright = new Quaternion()
  const tip = hair.pieces.at(-1)!
  let now = 0
  // The clock runs on between calls, so the second one goes on from hair that is already tucked
  // in.
  const lie = (height: number) => {
    back.from.setY(height)
    back.to.setY(height)
    for (const end = now + 2000; now < end; now += 1000 / 60) hair.update(now, new Matrix4(), upright)
  }
  lie(1.32)
  expect(tip.seen).toBeLessThan(0.05)
  // The point to which the tip shrinks must itself be inside her, or a remnant would show outside.
  expect(depthIn(back, tip.seenAt)).toBeGreaterThan(0)
  lie(1)
  expect(tip.seen).toBeGreaterThan(0.99)
  expect(tip.seenAt.distanceTo(tip.at)).toBeLessThan(1e-3)
})

it('lets an earring hang plumb from its hook, whatever her head does', () => {
  const hook = new Vector3(0.073, 1.53, 0)
  // With `above` -1 it hangs from her head itself, and `hooked` lets it turn by up to half a
  // circle, where BEND would stop it far short of the 80 degrees needed here.
  const earring = new HairStrands([{ at: hook, above: -1, bone: [0, -0.022, 0], hooked: true }], [])
  const lying = new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), MathUtils.degToRad(80))
  const carry = new Matrix4().makeRotationFromQuaternion(lying)
  for (let now = 0; now < 2000; now += 1000 / 60) earring.update(now, carry, lying)
  const [{ at, end }] = earring.pieces
  expect(
    end
      .clone()
      .sub(at)
      .angleTo(new Vector3(0, -1, 0)),
  ).toBeLessThan(0.02)
})
