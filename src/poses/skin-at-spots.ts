import { Vector3 } from 'three'
import { parts } from '../options/frames'
import { SIDES } from '../renderer/rig/sides'
import { findSpot, findTouching } from './body-spots'
import { type BodyPoints, percentile } from './fit-capsules'
import type { PoseBody } from './pose-body'
import { BodyVolumes, isTrunk } from './pose-collide'

/** Where hands come to rest. */
const MIDDLE = ['belly', 'chest', 'heart', 'chin', 'backOfHead']
const SIDED = ['hip', 'waist', 'cheek', 'ear', 'shoulder', 'thigh', 'knee', 'shin']

/** Points this near to the line out of her count (metres), and no more than so many radii of the rod away. */
const NEAR = 0.015
/** The hollow of a hand touches nothing: its heel and its knuckles do. */
const NEAR_PALM = 0.035
const FAR = 1.5
/** The part of them that lies under her skin or clothes. */
const UNDER = 0.9
const FEWEST = 4

/**
 * How far out her skin or clothes are where a hand is to lie. A rod is as thick as she is on the whole, but a
 * hand is flat and hips are no cylinder: by the rods alone a hand on her hip stays 4 cm off it. Pauses after each spot.
 */
export function* skinAtSpots(
  body: PoseBody,
  points: BodyPoints,
): Generator<void, ReadonlyMap<string, number>> {
  const volumes = new BodyVolumes(body)
  const rest = body.fk(body.read(body.joints.map((joint) => parts(joint.rest))))
  const trunk = body.segments.filter(isTrunk).flatMap(({ name }) => points.get(name) ?? [])
  const names = [...MIDDLE, ...SIDES.flatMap((side) => [...SIDED, 'hand'].map((word) => `${word}.${side}`))]
  const skin = new Map<string, number>()
  for (const name of names) {
    const spot = findSpot(volumes, name) ?? findTouching(volumes, name)
    if (!spot) continue
    yield
    const { a, b, r } = volumes.capsules[spot.capsule]
    const from = a.clone().lerp(b, spot.t)
    const way = body.turned(rest, spot.segment, spot.normal)
    const near = spot.segment.kind === 'hand' ? NEAR_PALM : NEAR
    const own = isTrunk(spot.segment) ? trunk : (points.get(spot.segment.name) ?? [])
    const depths = own.flatMap((point) => {
      const depth = across.subVectors(point, from).dot(way)
      const isNear = depth > 0 && depth < FAR * r && across.addScaledVector(way, -depth).length() < near
      return isNear ? [depth] : []
    })
    if (depths.length >= FEWEST) skin.set(name, percentile(depths, UNDER))
  }
  return skin
}

const across = new Vector3()
