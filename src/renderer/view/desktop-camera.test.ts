/*
 * Checks the approach camera, the studio lens and the arm measure on a hand-built figure, without
 * a renderer or a model. Tests start from a fresh figure framed by the real `frameCamera` and
 * compare results with its camera or with points sent through the real `project`. Time is a number
 * passed in, so nothing waits.
 */
import { Bone, Box3, Group, PerspectiveCamera, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import type { Avatar3D } from '../avatar3d'
import { armReach } from '../rig/reach'
import { frameCamera, project } from './camera'
import {
  approachCamera,
  approachFrame,
  approachLayout,
  resetCameraApproach,
  stopCameraApproach,
} from './camera-approach'
import { layout } from './framing'
import { gazePoint, lockStudioLens, studioProjection } from './studio-lens'

const VIEW = { x: 0, y: 0, w: 800, h: 1200 }

/**
 * The box's near corners decide the distance here: 0.225 + 0.86 * 1.08 / tan 11° is about 5.0,
 * which puts the camera at z 5.03.
 */
function standing(): Avatar3D {
  const avatar = {
    width: 800,
    height: 1200,
    camera: new PerspectiveCamera(22, 800 / 1200, 0.05, 100),
    orbit: { yaw: 0, pitch: 0 },
    studioDistance: 0,
    restBounds: new Box3(new Vector3(-0.35, 0, -0.2), new Vector3(0.35, 1.72, 0.25)),
    bounds: new Box3(new Vector3(-0.35, 0, -0.2), new Vector3(0.35, 1.72, 0.25)),
    headCenter: new Vector3(0, 1.6, 0),
    headRadius: 0.13,
    handReach: new Map(),
    cameraApproach: null,
    project: (point: Vector3) => project(avatar as unknown as Avatar3D, point),
    layout: () => layout(avatar as unknown as Avatar3D),
    frame: () => frameCamera(avatar as unknown as Avatar3D),
  }
  // Until this runs the camera stands at the origin, inside her box.
  avatar.frame()
  return avatar as unknown as Avatar3D
}

/** How high her head shows, in logical pixels, once the step under way is over. */
function headHeight(avatar: Avatar3D, now: number): number {
  approachFrame(avatar, now)
  return approachLayout(avatar).faceBounds![3]
}

describe('a camera that comes to her', () => {
  it('comes nearer level by level, steps back, and goes home', () => {
    const avatar = standing()
    const home = avatar.camera.position.clone()
    const heights = [headHeight(avatar, 0)]
    let now = 0
    for (let step = 0; step < 4; step++) {
      expect(approachCamera(avatar, 'closer', now, VIEW)).toBe(true)
      now += 10_000
      heights.push(headHeight(avatar, now))
    }
    // A sorted copy equals the list only if no level shows her head smaller than the one before.
    expect(heights).toEqual([...heights].sort((a, b) => a - b))
    expect(approachCamera(avatar, 'closer', now, VIEW)).toBe(false)
    // Seven steps back against four closer take the camera beyond where it began, to the end where
    // another is refused.
    for (let step = 0; step < 7; step++) {
      approachCamera(avatar, 'back', now, VIEW)
      now += 10_000
      approachFrame(avatar, now)
    }
    expect(headHeight(avatar, now)).toBeLessThan(heights[0]!)
    expect(approachCamera(avatar, 'back', now, VIEW)).toBe(false)
    resetCameraApproach(avatar)
    expect(avatar.camera.position.distanceTo(home)).toBeLessThan(1e-6)
  })

  it('stays where it is stopped, and rises when the view is tilted up', () => {
    const avatar = standing()
    approachCamera(avatar, 'closer', 0, VIEW)
    stopCameraApproach(avatar, 700)
    const { y, z } = approachFrame(avatar, 60_000)!.camera.position
    expect(z).toBeGreaterThan(1)
    expect(z).toBeLessThan(standing().camera.position.z)
    // The orbit is set without `setOrbit`, which would reframe, so `approachFrame` has to read it
    // by itself.
    avatar.orbit = { yaw: 0, pitch: 0.3 }
    expect(approachFrame(avatar, 60_000)!.camera.position.y).toBeGreaterThan(y)
  })
})

describe('a stage on a desktop', () => {
  it('finds the floor under her, and keeps its lens', () => {
    const avatar = standing()
    lockStudioLens(avatar)
    const { ground, pixelsPerUnit } = studioProjection(avatar)
    // The middle of the box's floor: z lies halfway between -0.2 and 0.25.
    const seen = avatar.project(new Vector3(0, 0, 0.025))
    expect(ground.y).toBeCloseTo(seen.y, 3)
    expect(avatar.project(new Vector3(1, 0, 0.025)).x - seen.x).toBeCloseTo(pixelsPerUnit, 3)
    const { z } = avatar.camera.position
    // Fitted afresh, a box 3 high would need a distance of about 8.6, so an unchanged z shows that
    // the lens is kept.
    avatar.restBounds!.max.y = 3
    frameCamera(avatar)
    expect(avatar.camera.position.z).toBeCloseTo(z, 6)
  })

  it('looks at the point under the cursor, before her face', () => {
    const avatar = standing()
    const cursor = { x: 300, y: 500 }
    const point = gazePoint(avatar, cursor)!
    expect(point.z).toBeGreaterThan(avatar.headCenter!.z + 0.1)
    expect(avatar.project(point).x).toBeCloseTo(cursor.x, 3)
    expect(avatar.project(point).y).toBeCloseTo(cursor.y, 3)
    expect(gazePoint(avatar, { x: Number.NaN, y: 0 })).toBeNull()
  })

  it('measures how far her arm comes with her fingers straight, however they are bent', () => {
    const avatar = standing()
    const [shoulder, elbow, wrist, knuckle, tip] = Array.from({ length: 5 }, () => new Bone())
    shoulder!.position.set(0.17, 1.4, 0)
    elbow!.position.set(0, -0.3, 0)
    wrist!.position.set(0, -0.3, 0)
    knuckle!.position.set(0, -0.1, 0)
    // The finger folds back: wrist to tip is 0.05 in this pose, but 0.15 along the bones.
    tip!.position.set(0, 0.05, 0)
    new Group().add(shoulder!.add(elbow!.add(wrist!.add(knuckle!.add(tip!)))))
    const none = { l: null, r: null }
    const arm = {
      upperArm: { ...none, l: shoulder! },
      lowerArm: { ...none, l: elbow! },
      hand: { ...none, l: wrist! },
    }
    avatar.bones = { head: null, neck: null, chest: null, hips: null, eye: none, ...arm }
    const { radius } = armReach(avatar)!
    // Both arm bones give 0.6, and the straightened hand 0.15 with a fifth added: 0.78 in all.
    const length = 0.6 + 0.15 * 1.2
    const pixels =
      avatar.project(new Vector3(0.17 + length, 1.4, 0)).x - avatar.project(new Vector3(0.17, 1.4, 0)).x
    expect(radius).toBeCloseTo(1.3 * pixels, 3)
    // The right arm is null already, so no whole arm is left to measure.
    avatar.bones.hand.l = null
    expect(armReach(avatar)).toBeNull()
  })
})
