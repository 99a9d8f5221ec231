/*
 * Dresses a rig in trousers or a skirt and checks how far its arms open in the stance that
 * results. Every test gets its own rig from dressed(), and wear gives back a report for either arm
 * and the frames. Openings, in degrees, are compared between garments or between states of one
 * garment; the last test runs the frame loop instead and follows a hand through a change.
 */
import { BufferGeometry, Float32BufferAttribute, Matrix4, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { cloth, dressed } from '../../../test/fixtures/clothes'
import { AvatarPoseDirector } from '../../poses/avatar-pose-director'
import { sameFrames } from '../../skeleton/frames'

it('hangs her arms as close as her clothes let them', () => {
  const { options, trousers, skirt, wear } = dressed()
  const first = wear(trousers)
  const wide = wear(skirt)
  for (const { left, right } of [first, wide]) {
    expect(left).toMatchObject({ cleared: true })
    expect(right.open).toBeCloseTo(left.open, 1)
    // Held out by her rig's rest, they come in until they are just clear.
    expect(left.open).toBeLessThan(left.was)
    expect(left.clearance).toBeGreaterThanOrEqual(0)
    // The search halves its last half degree six times, which ends within 0.5 / 64, about 0.008
    // degrees, of where clearance begins.
    expect(left.clearance).toBeLessThan(0.001)
  }
  expect(wide.left.open).toBeGreaterThan(first.left.open + 3)
  const again = wear(trousers)
  expect(again.left.open).toBe(first.left.open)
  // Another garment in between makes a new joined hull, so the stance is worked out again and must
  // come to exactly the same numbers.
  expect(again.frames.map(({ m }) => m.elements)).toEqual(first.frames.map(({ m }) => m.elements))
  expect(options.natural()).toBe(again.frames)
})

it('lets her hands lie on a skirt that gives way, as far as her own hips', () => {
  // Each case needs a fresh rig: a hull is kept by geometry once measured, so a later answer from
  // hangs would change nothing.
  const openings = [false, true].map((hangs) => {
    const { avatar, trousers, skirt, wear } = dressed()
    avatar.clearance = {
      hipEnvelope: null,
      hangs: (mesh: unknown) => hangs && mesh === skirt,
      stand() {},
    } as never
    return [wear(trousers).left.open, wear(skirt).left.open]
  })
  expect(openings[1][0]).toBe(openings[0][0])
  // A hanging mesh has its hull narrowed by 3 cm before the hulls are joined.
  expect(openings[1][1]).toBeLessThan(openings[0][1] - 2)
  expect(openings[1][1]).toBeGreaterThan(openings[1][0])
})

it('hangs her arms alike, whatever her breath and her weight do while she changes', () => {
  const [still, leaning] = [0, 1].map((weight) => {
    const { trousers, wear } = dressed()
    const { position } = trousers.geometry.attributes
    // At weight 1 this moves every vertex 3 cm along each axis, which would shift the hull if
    // shapes counted.
    const aside = new Float32BufferAttribute(new Float32Array(position.count * 3).fill(0.03), 3)
    trousers.geometry.morphAttributes.position = [aside]
    trousers.geometry.morphTargetsRelative = true
    trousers.morphTargetInfluences = [weight]
    const { left, right } = wear(trousers)
    expect(trousers.morphTargetInfluences).toEqual([weight])
    return [left.open, right.open]
  })
  expect(leaning).toEqual(still)
})

it('makes room for a skirt whose geometry arrives after it was put on', () => {
  const { skirt, wear } = dressed()
  const { geometry } = skirt
  const { left } = wear(skirt)
  // An empty geometry has no position or skin attributes, so the mesh counts as not shown.
  skirt.geometry = new BufferGeometry()
  const bare = wear(skirt)
  expect(bare.left.open).toBeLessThan(left.open)
  skirt.geometry = geometry
  // Its hull is still known by geometry, hence exact equality.
  expect(wear(skirt).left.open).toBe(left.open)
})

it('finds the cloth between the few vertices of a light garment', () => {
  const { skirt, wear } = dressed()
  const { left } = wear(skirt)
  skirt.geometry = cloth(0.15, 0.26, 8)
  expect(Math.abs(wear(skirt).left.open - left.open)).toBeLessThan(1)
})

it('leaves room for what her hands are led round, however she was turned when she was loaded', () => {
  const { avatar, options, trousers, wear } = dressed()
  // This first wear also measures the trousers. Measuring calls stand and hangs, which the
  // clearance object set below doesn't have.
  const { left } = wear(trousers)
  const { matrixWorld } = options.nodes.get('root.x')![0]
  const opened = [0, Math.PI / 2].map((turn) => {
    // The radii swap along with the quarter turn of restWorld, so both cases describe the same
    // envelope about her.
    const across: [number, number] = turn ? [0.14, 0.24] : [0.24, 0.14]
    const envelope = { bone: 'root.x', bottom: 0.6, top: 1, radiusBottom: across, radiusTop: across }
    const restWorld = matrixWorld.clone().premultiply(new Matrix4().makeRotationY(turn))
    const hipEnvelope = { envelope: { ...envelope, centerXZ: [0, 0] }, restWorld }
    avatar.clearance = { hipEnvelope, update() {} } as never
    return wear(trousers).left.open
  })
  expect(opened[0]).toBeGreaterThan(left.open + 2)
  expect(opened[1]).toBeCloseTo(opened[0], 6)
})

it('opens them no farther than a person would for the widest of skirts', () => {
  const { skirt, wear } = dressed()
  skirt.geometry = cloth(0.2, 0.6)
  const { left } = wear(skirt)
  // No three openings in a row are clear, so the search falls back to its upper limit of 30
  // degrees.
  expect(left).toMatchObject({ open: 30, cleared: false })
})

it('takes her hands to their new place without a jump when she changes her clothes', () => {
  const { avatar, options, trousers, skirt, wear } = dressed()
  const director = new AvatarPoseDirector(avatar)
  const hand = new Vector3()
  let now = 0
  const live = (seconds: number) => {
    let fastest = 0
    for (const end = now + seconds * 1000; now < end; now += 1000 / 60) {
      options.update(now)
      director.enforceClearance(now)
      const before = hand.clone()
      hand.setFromMatrixPosition(options.nodes.get('hand.l')![0].matrixWorld)
      fastest = Math.max(fastest, hand.distanceTo(before))
    }
    return fastest
  }
  wear(trousers)
  // The result is ignored: hand starts at the origin, so the first frame counts as a leap.
  live(1)
  for (const garment of [skirt, trousers]) {
    const { frames } = wear(garment)
    const before = hand.clone()
    // 6 mm a frame at 60 frames a second is 0.36 m/s.
    expect(live(1)).toBeLessThan(0.006)
    // Shows that the hand did travel, since one that stayed put would pass the speed check too.
    expect(hand.distanceTo(before)).toBeGreaterThan(0.04)
    expect(sameFrames(options.current, frames)).toBe(true)
  }
})
