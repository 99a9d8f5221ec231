import { type Side, sideOf } from '../skeleton/sides'
import { boneKind, PART } from './bone-kinds'
import { along, distance, dot, isPoint, type Landmarks, type Point, subtract } from './landmarks'

export type BodyRegion =
  'belly' | 'back' | 'chest' | 'head' | 'thigh' | 'calf' | 'foot' | 'upperArm' | 'forearm' | 'hand'

/** A point of her skin, and the bones that move it there. */
export interface SkinPoint {
  readonly point: Point
  readonly influences: readonly { readonly name: string; readonly weight: number }[]
}

export interface Region {
  readonly region: BodyRegion
  readonly side: Side | null
  /** Decided by the bones that move the skin, or by the nearest part of the body. */
  readonly via: 'skin' | 'nearest'
}

/** A limb or a part of the trunk, as thick at either end as there, in metres. */
interface Segment {
  readonly region: BodyRegion
  readonly side: Side | null
  readonly from: Point
  readonly to: Point
  readonly thick: readonly [from: number, to: number]
}

/** From this much of the way from pelvis to neck up it is her chest, in front and behind. */
const CHEST = 0.55
/** How much of the way from her spine to the skin must lead backwards for her back. */
const BEHIND = 0.25
/** Bones of the body must move at least this much of the skin to name it. */
const NAMED = 0.5

/** Which part of her that skin is; null when neither its bones nor her joints tell. */
export function regionFor({ point, influences }: SkinPoint, body: Landmarks | null): Region | null {
  if (!isPoint(point)) return null
  const found = byBones(influences) ?? regionAt(point, body)
  if (!found || !body || (found.region !== 'belly' && found.region !== 'chest')) return found
  return { ...found, region: trunkRegion(point, body) }
}

function byBones(influences: SkinPoint['influences']): Region | null {
  const votes = new Map<string, { weight: number; readonly region: BodyRegion; readonly side: Side | null }>()
  let all = 0
  let named = 0
  for (const { name, weight } of influences) {
    if (!(weight > 0)) continue
    all += weight
    const kind = boneKind(name)
    if (!kind) continue
    named += weight
    const side = sideOf(name)
    const key = `${kind} ${side}`
    const vote = votes.get(key) ?? { weight: 0, region: PART[kind], side }
    vote.weight += weight
    votes.set(key, vote)
  }
  if (named === 0 || named < NAMED * all) return null
  const { region, side } = [...votes.values()].reduce((most, vote) =>
    vote.weight > most.weight ? vote : most,
  )
  return { region, side, via: 'skin' }
}

function regionAt(point: Point, body: Landmarks | null): Region | null {
  let best: Region | null = null
  let least = Number.POSITIVE_INFINITY
  for (const { region, side, from, to, thick } of body ? segments(body) : []) {
    const share = shareAlong(point, from, to)
    const radius = thick[0] + (thick[1] - thick[0]) * share
    const score = distance(point, along(from, to, share)) / Math.max(radius, 1e-6)
    if (score >= least) continue
    least = score
    best = { region, side, via: 'nearest' }
  }
  return best
}

/** How far along from one end to the other a point lies, 0 to 1. */
function shareAlong(point: Point, from: Point, to: Point): number {
  const way = subtract(to, from)
  const length = dot(way, way)
  return length > 0 ? Math.min(1, Math.max(0, dot(subtract(point, from), way) / length)) : 0
}

function trunkRegion(point: Point, { pelvis, neck, forward }: Landmarks): BodyRegion {
  const share = shareAlong(point, pelvis, neck)
  if (share > CHEST) return 'chest'
  if (!forward) return 'belly'
  const off = subtract(point, along(pelvis, neck, share))
  return dot(off, forward) < -BEHIND * Math.hypot(...off) ? 'back' : 'belly'
}

/** Thicknesses of the trunk and the head follow their own length: a stout figure is measured as it is. */
function segments({ pelvis, neck, head, l, r, unit: u, torso }: Landmarks): Segment[] {
  const found: Segment[] = []
  const add = (
    region: BodyRegion,
    side: Side | null,
    from: Point | null,
    to: Point | null,
    ...thick: [number, number]
  ) => {
    if (from && to) found.push({ region, side, from, to, thick })
  }
  const middle = along(pelvis, neck, 0.5)
  const top = head ? along(neck, head, 1.8) : along(pelvis, neck, 1.35)
  const trunk = Math.max(0.2 * u, 0.36 * torso)
  const skull = Math.max(0.14 * u, 0.42 * distance(neck, top))
  add('belly', null, pelvis, middle, trunk, trunk)
  add('chest', null, middle, neck, trunk, 0.9 * trunk)
  add('head', null, neck, top, skull, skull)
  for (const [side, limb] of [
    ['l', l],
    ['r', r],
  ] as const) {
    const { hip, knee, ankle, toe, shoulder, elbow, wrist } = limb
    const toes = toe ?? (knee && ankle && along(knee, ankle, 1.15))
    const fingers = elbow && wrist && along(elbow, wrist, 1.45)
    add('thigh', side, hip, knee, 0.11 * u, 0.075 * u)
    add('calf', side, knee, ankle, 0.075 * u, 0.05 * u)
    add('foot', side, ankle, toes, 0.06 * u, 0.06 * u)
    add('upperArm', side, shoulder, elbow, 0.065 * u, 0.05 * u)
    add('forearm', side, elbow, wrist, 0.05 * u, 0.04 * u)
    add('hand', side, wrist, fingers, 0.06 * u, 0.06 * u)
  }
  return found
}
