/*
 * Turns a rig's bones into linked body segments, each with its resting shape, joint axes and share
 * of a turn. `layout` lists the possible segments from the pelvis outwards, and `buildSegments`
 * walks that list once, skipping what the rig lacks. A segment links to objects built earlier in
 * the same walk, so the order of the list is what makes the links resolve.
 */
import { type Matrix4, Vector3 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BodyRest } from './body-rest'
import type { BodySegment, SegmentKind } from './body-segment'
import type { BoneMap } from './bone-map'
import type { JointAxes } from './joint-turns'
import { restShape } from './segment-shape'

interface LayoutEntry {
  readonly name: string
  readonly kind: SegmentKind
  readonly side: Side | null
  /** Whose frame its angles are measured in, and what carries it. Of several, the first that the rig has. */
  readonly orient: readonly string[]
  readonly place: readonly string[]
}

/** How the neck's turn is spread over neck and head; a head without a neck does it all. */
const NECK_PART = 0.45

/** The segments of a supported rig, each after those it hangs from. */
export function buildSegments(bones: BoneMap, restModel: readonly Matrix4[], body: BodyRest): BodySegment[] {
  // Undefined for a segment that the rig lacks, and a new vector on each call otherwise.
  const pivotOf = (name: string) => {
    const own = bones.segments.get(name)
    return own && new Vector3().setFromMatrixPosition(restModel[own.pivot])
  }
  const hasNeck = bones.segments.has('neck')
  const built = new Map<string, BodySegment>()
  // Sees only what is built so far: a parent listed after its child would give null. Without a
  // collarbone, `upperArm.l` is placed by the chest, the next name in its list.
  const first = (names: readonly string[]) =>
    names.map((name) => built.get(name)).find((segment) => segment !== undefined) ?? null
  for (const { name, kind, side, orient, place } of layout(bones.spineNames)) {
    const own = bones.segments.get(name)
    if (!own) continue
    const sgn = side === 'r' ? -1 : 1
    const pivot = pivotOf(name)!
    const shape = restShape({ name, kind, side, sgn, pivot }, body, pivotOf)
    built.set(name, {
      name,
      kind,
      side,
      sgn,
      orient: first(orient),
      place: first(place),
      primary: own.primary,
      members: own.members,
      pivot,
      ...shape,
      Z: shape.F0.clone().multiply(shape.Frest.clone().invert()),
      restAxis: new Vector3(0, 1, 0).applyQuaternion(shape.Frest),
      axes: jointAxes(kind, sgn, body),
      part: partOf(kind, bones.spineNames.length, hasNeck),
    })
  }
  return [...built.values()]
}

function layout(spine: readonly string[]): LayoutEntry[] {
  // The names run from the pelvis up, so the last is the chest; this needs at least one spine
  // segment.
  const chest = spine.at(-1)!
  const middle = (name: string, kind: SegmentKind, below: string[]): LayoutEntry => ({
    name,
    kind,
    side: null,
    orient: below,
    place: below,
  })
  const limbs = SIDES.flatMap((side) => {
    const limb = (kind: SegmentKind, orient: string, place = [orient]): LayoutEntry => ({
      name: `${kind}.${side}`,
      kind,
      side,
      orient: [orient],
      place,
    })
    return [
      limb('clavicle', chest),
      limb('upperArm', chest, [`clavicle.${side}`, chest]),
      limb('forearm', `upperArm.${side}`),
      limb('hand', `forearm.${side}`),
      limb('thigh', 'pelvis'),
      limb('shin', `thigh.${side}`),
      limb('foot', `shin.${side}`),
    ]
  })
  // With three spine segments, `spine1` hangs from the pelvis, `spine2` from `spine1`, and neck
  // and arms from `spine3`.
  return [
    middle('pelvis', 'pelvis', []),
    ...spine.map((name, i) => middle(name, 'spine', [spine[i - 1] ?? 'pelvis'])),
    middle('neck', 'neck', [chest]),
    middle('head', 'head', ['neck', chest]),
    ...limbs,
  ]
}

/** What a joint's angles turn about, as she stands upright. Signs make an angle mean the same on both sides. */
function jointAxes(kind: SegmentKind, sgn: number, { L, U, F }: BodyRest): JointAxes {
  const out = L.clone().multiplyScalar(sgn)
  const down = U.clone().negate()
  const right = L.clone().negate()
  // Some axes are the body's own L, U and F, not copies, so changing a returned vector in place
  // would change the body and other segments.
  switch (kind) {
    case 'clavicle':
      return [out.clone().cross(U).normalize(), out.clone().cross(F).normalize(), out]
    case 'upperArm':
      return [down, F, out]
    case 'forearm':
      return [right, U, F]
    case 'hand':
      return [down.multiplyScalar(sgn), U.clone().cross(out), right]
    case 'thigh':
      // A right-handed turn about the second axis swings either thigh outwards: about F on the
      // left, about -F on the right.
      return [right, F.clone().multiplyScalar(sgn), down.multiplyScalar(-sgn)]
    case 'shin':
      return [L, U, F]
    case 'foot':
      return [U.clone().multiplyScalar(sgn), right, F.clone().multiplyScalar(-sgn)]
    default:
      return [U, L, F.clone().negate()]
  }
}

/**
 * The parts of a chain add up to one whole turn: five spine segments take 0.2 each, neck and head
 * 0.45 and 0.55.
 */
function partOf(kind: SegmentKind, spineSegments: number, hasNeck: boolean): number {
  if (kind === 'spine') return 1 / spineSegments
  if (kind === 'neck') return NECK_PART
  return kind === 'head' && hasNeck ? 1 - NECK_PART : 1
}
