/*
 * Checks how far a wrist may turn and an arm may rise before skin loses its shape, on a skinned
 * tube built in code. The width over which the tube passes from bone to bone decides how it
 * deforms, and both suites vary it. The wrist suite cuts rings from the bound skin and scans them
 * for a range; the shoulder suite asks for an elevation, where the mesh's name counts too.
 */
import {
  Bone,
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  Skeleton,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
} from 'three'
import { describe, expect, it } from 'vitest'
import { boundSkins } from '../bound-skin'
import { HAND_RANGES } from '../fingers/joint-angles'
import { shoulderRange } from '../shoulder-skin'
import { forearmRings, safeWristRange } from './wrist-skin'

const AROUND = 12
const RINGS = 56
const unit = (x: number) => Math.min(1, Math.max(0, x))

/**
 * A sleeve of skin along an arm whose shoulder, elbow and wrist are 0.3 m apart on the x axis. It passes from one
 * bone to the next within `soft` metres about each joint.
 */
function sleeve(name: string, soft: number) {
  // Each x is relative to the bone above, so the chain stands at 0, 0, 0.3 and 0.6 in the world.
  const bones = [0, 0, 0.3, 0.3].map((x) => {
    const bone = new Bone()
    bone.position.x = x
    return bone
  })
  bones.reduce((above, bone) => above.add(bone) && bone)
  const [places, joints, weights, triangles]: number[][] = [[], [], [], []]
  for (let ring = 0; ring < RINGS; ring++) {
    const x = (ring - 10) * 0.015
    // Half at the joint, and none or all from `soft` / 2 to either side. At x = 0.57 the hand
    // carries 0.4 with a `soft` of 0.3, and nothing with 0.05.
    const past = (joint: number) => unit((x - joint) / soft + 0.5)
    const [arm, forearm, hand] = [past(0), past(0.3), past(0.6)]
    for (let k = 0; k < AROUND; k++) {
      const angle = (k / AROUND) * 2 * Math.PI
      places.push(x, 0.03 * Math.cos(angle), 0.03 * Math.sin(angle))
      joints.push(0, 1, 2, 3)
      weights.push(1 - arm, arm - forearm, forearm - hand, hand)
      if (!ring) continue
      const [a, b] = [ring * AROUND + k, ring * AROUND + ((k + 1) % AROUND)]
      triangles.push(a, b, b - AROUND, a, b - AROUND, a - AROUND)
    }
  }
  const geometry = new BufferGeometry().setIndex(triangles)
  geometry.setAttribute('position', new Float32BufferAttribute(places, 3))
  geometry.setAttribute('skinIndex', new Uint16BufferAttribute(joints, 4))
  geometry.setAttribute('skinWeight', new Float32BufferAttribute(weights, 4))
  const mesh = new SkinnedMesh(geometry)
  mesh.name = name
  const model = new Group().add(bones[0], mesh)
  // The skeleton takes its inverse bind matrices from the bones' world matrices, so these must be
  // current before it is made.
  model.updateMatrixWorld(true)
  mesh.bind(new Skeleton(bones))
  const [, shoulder, elbow, wrist] = bones
  return { skins: boundSkins(model), shoulder, elbow, wrist }
}

describe('the skin of a wrist', () => {
  const axes = { flexAxis: new Vector3(0, 0, 1), devAxis: new Vector3(0, 1, 0) }
  const range = (soft: number) => {
    const { skins, elbow, wrist } = sleeve('Body', soft)
    const rings = forearmRings(skins, { elbow, wrist, forearm: [elbow], handGroup: [wrist], twists: [] })
    expect(rings).toHaveLength(2)
    return safeWristRange(rings, axes, [], HAND_RANGES.wrist)
  }

  it('takes all that the joint can do when it changes bones at the joint', () => {
    // The outer ring is found at x = 0.57 and the blend begins at 0.575, so no ring moves with the
    // hand.
    expect(range(0.05)).toEqual({ ...HAND_RANGES.wrist, roll: 180 })
  })

  it('holds the hand back where it hangs on both bones far up the arm, but never stiffens it', () => {
    const { flex, dev, roll } = range(0.3)
    expect(flex[1]).toBeLessThan(60)
    expect(flex[1]).toBeGreaterThanOrEqual(25)
    expect(flex[0]).toBeLessThanOrEqual(-25)
    // An end of less than 25 degrees is kept whole, however the skin fares.
    expect(dev[1]).toBe(20)
    expect(roll).toBeGreaterThanOrEqual(60)
    expect(roll).toBeLessThan(180)
  })
})

describe('what she wears over a shoulder', () => {
  const highest = (name: string, soft: number) => {
    const { skins, shoulder, elbow, wrist } = sleeve(name, soft)
    return shoulderRange(skins, { shoulder, elbow, moving: [shoulder, elbow, wrist] }).elevation
  }

  it('lets an arm rise until it is drawn out of shape', () => {
    const tight = highest('Shirt', 0.04)
    expect(tight).toBeGreaterThan(90)
    expect(tight).toBeLessThan(150)
    expect(highest('Shirt', 0.3)).toBeGreaterThan(tight)
  })

  it('doesn’t count her own skin', () => {
    // Shape and blend are those of the tight shirt, so only the name can make the difference.
    expect(highest('Base_Body', 0.04)).toBe(180)
  })
})
