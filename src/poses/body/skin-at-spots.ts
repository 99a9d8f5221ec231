import { Vector3 } from 'three'
import { parts } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { findSpot, findTouching } from './body-spots'
import { type BodyPoints, percentile } from './fit-capsules'
import type { PoseBody } from './pose-body'
import { BodyVolumes, isTrunk } from './pose-collide'

/** Where hands come to rest. */
const MIDDLE = ['belly', 'chest', 'heart', 'nose', 'chin', 'backOfHead']
const SIDED = ['hip', 'waist', 'cheek', 'ear', 'brow', 'shoulder', 'thigh', 'knee', 'shin']

/** Points this near to the line out of her count (metres), farther ones where there are too few: trousers are coarse. */
const NEAR = [0.015, 0.025, 0.035, 0.05, 0.07]
/** The hollow of a hand touches nothing: its heel and its knuckles do. */
const NEAR_PALM = [0.035]
/** Trousers and hair stand off the rod by up to this much; what is farther away is none of hers (metres). */
const LOOSE = 0.05
/** The part of them that lies under her skin or clothes. */
const UNDER = 0.9
/** Hands lie beside the middle of her head, where it is round: this much nearer their heels would sink into her hair (metres). */
const HEELS = 0.028
const FEWEST = 4

/**
 * How far out her skin or clothes are where a hand is to lie. A rod is as thick as she is on the whole, but a
 * hand is flat and hips are no cylinder: by the rods alone a hand on her hip stays 4 cm off it. Pauses after each spot.
 * @param layers Her skin and each of her clothes by itself: the outermost one counts, however few points it has.
 * @param hair What lies over the back of her head. Beside her face it hangs loose, and a hand goes under it.
 */
export function* skinAtSpots(
  body: PoseBody,
  layers: readonly BodyPoints[],
  hair: readonly BodyPoints[],
): Generator<void, ReadonlyMap<string, number>> {
  const volumes = new BodyVolumes(body)
  const rest = body.fk(body.read(body.joints.map((joint) => parts(joint.rest))))
  const trunk = body.segments.flatMap((segment) =>
    isTrunk(segment) && segment.kind !== 'head' ? segment.name : [],
  )
  const names = [...MIDDLE, ...SIDES.flatMap((side) => [...SIDED, 'hand'].map((word) => `${word}.${side}`))]
  const skin = new Map<string, number>()
  for (const name of names) {
    const spot = findSpot(volumes, name) ?? findTouching(volumes, name)
    if (!spot) continue
    yield
    const { a, b, r } = volumes.capsules[spot.capsule]
    const from = a.clone().lerp(b, spot.t)
    const way = body.turned(rest, spot.segment, spot.normal)
    // A collar that stands up by her face is none of it: her hands would stop there.
    const carriers = trunk.includes(spot.segment.name) ? trunk : [spot.segment.name]
    const widths = spot.segment.kind === 'hand' ? NEAR_PALM : NEAR
    const isHair = name === 'backOfHead'
    const over = isHair ? [...layers, ...hair] : layers
    const depths = over.map((points) => {
      const own = carriers.flatMap((carrier) => points.get(carrier) ?? [])
      for (const near of widths) {
        const within = own.flatMap((point) => {
          const depth = across.subVectors(point, from).dot(way)
          const isNear = depth > 0 && depth < r + LOOSE && across.addScaledVector(way, -depth).length() < near
          return isNear ? [depth] : []
        })
        if (within.length >= FEWEST) return percentile(within, UNDER)
      }
      return 0
    })
    const outermost = Math.max(...depths)
    if (outermost > 0) skin.set(name, outermost + (isHair ? HEELS : 0))
  }
  return skin
}

const across = new Vector3()
