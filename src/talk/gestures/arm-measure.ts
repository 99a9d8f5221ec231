import type { PreparedClip } from '../../motion/clip'
import type { TorsoRig } from '../../motion/torso-rig'
import { RULE_BONES, type RulePoint } from '../../options/hand-behind-back'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { MeasureBones } from '../clips/clip-features'
import type { ArmMoment } from '../clips/clip-phrases'

/**
 * Where her arms and feet are, in a clip or now. Bones may hang from one another, so places are
 * read in her armature's space, never from the frames as they stand.
 */
export interface ArmMeasure {
  /** The measured bones as indices into the bone list. */
  readonly bones: readonly number[]
  /** Where each of them stands among `bones`. */
  readonly columns: MeasureBones
  readonly par: readonly number[]
}

type Rig = Pick<Avatar3D, 'bones' | 'options'>

/** Which bones to measure, or null on a rig without a chest or an arm. */
export function armMeasure({ bones: rig, options }: Rig, torso: TorsoRig | null): ArmMeasure | null {
  if (!options || !torso) return null
  const places = new Map<object, number>(options.bones.map(({ node }, i) => [node, i]))
  const named = new Map(options.bones.map(({ name }, i) => [name, i]))
  const bones: number[] = []
  const column = (bone: number | undefined) => (bone === undefined ? -1 : bones.push(bone) - 1)
  const joint = (node: object | null) => column(node ? places.get(node) : undefined)

  const chest = joint(rig.chest)
  const arm = (side: 'l' | 'r') => ({
    u: joint(rig.upperArm[side]),
    f: joint(rig.lowerArm[side]),
    k: joint(rig.hand[side]),
  })
  const [l, r] = [arm('l'), arm('r')]
  if ([chest, ...Object.values(l), ...Object.values(r)].includes(-1)) return null

  const rule = Object.entries(RULE_BONES).map(([point, names]) => [
    point,
    column(names.map((name) => named.get(name)).find((bone) => bone !== undefined)),
  ])
  const feet = { l: column(torso.legs.l?.foot[0]), r: column(torso.legs.r?.foot[0]) }
  const columns: MeasureBones = {
    chest,
    head: joint(rig.head),
    l,
    r,
    rule: rule.some(([, place]) => place === -1)
      ? null
      : (Object.fromEntries(rule) as Record<RulePoint, number>),
    feet: feet.l < 0 || feet.r < 0 ? null : feet,
  }
  return { bones, columns, par: torso.par }
}

/** The measured bones in every keyframe of a clip: 12 numbers a column, of which only the place is filled in. */
export function clipPlaces({ bones, par }: ArmMeasure, { frames, indices }: PreparedClip): Float32Array[] {
  const at = new Float64Array(3)
  return frames.map((frame) => {
    const places = new Float32Array(bones.length * 12)
    bones.forEach((bone, column) => {
      at.fill(0)
      // A keyframe has its rows one after another.
      for (let i = bone; i >= 0; i = par[i]) carry(at, frame, indices[i] * 12, 4, 1)
      for (let axis = 0; axis < 3; axis++) places[column * 12 + 3 + axis * 4] = at[axis]
    })
    return places
  })
}

/** Takes a point out of a bone's own space; `row` and `column` are the steps between its matrix's numbers. */
function carry(point: Float64Array, m: ArrayLike<number>, from: number, row: number, column: number): void {
  const [x, y, z] = point
  for (let axis = 0; axis < 3; axis++) {
    const k = from + axis * row
    point[axis] = m[k] * x + m[k + column] * y + m[k + 2 * column] * z + m[k + 3 * column]
  }
}

/** A gap longer than this says nothing about speed, seconds. */
const LONGEST_GAP = 0.2
/** Two looks closer together than this are one, seconds. */
const SHORTEST_GAP = 0.001

/** Follows her arms from frame to frame in the terms of a clip's phrases, so that one can take over from where they are. */
export class ArmTracker {
  private t = Number.NEGATIVE_INFINITY
  private readonly places = new Float64Array(21)
  private readonly P = new Float64Array(12)
  private readonly V = new Float64Array(12)
  private readonly point = new Float64Array(3)
  private readonly pose: ArmMoment = { P: this.P, V: this.V }

  constructor(
    private readonly measure: ArmMeasure,
    private readonly options: NonNullable<Avatar3D['options']>,
  ) {}

  /** Her arms at `t` (seconds). The same object every time. */
  at(t: number): ArmMoment {
    const { places } = this
    this.read()
    const arm = (this.armLength(3) + this.armLength(12)) / 2 || 1
    const gap = t - this.t
    const moves = gap > SHORTEST_GAP && gap < LONGEST_GAP
    for (let k = 0; k < 12; k++) {
      // Elbow and wrist of each arm follow its shoulder.
      const from = k < 6 ? 6 + k : 9 + k
      const place = (places[from] - places[k % 3]) / arm
      this.V[k] = moves ? (place - this.P[k]) / gap : 0
      this.P[k] = place
    }
    this.t = t
    return this.pose
  }

  /** Chest, then shoulder, elbow and wrist of the left and of the right arm. */
  private read(): void {
    const { bones, columns, par } = this.measure
    const { chest, l, r } = columns
    const { drawn } = this.options
    let at = 0
    for (const column of [chest, l.u, l.f, l.k, r.u, r.f, r.k]) {
      this.point.fill(0)
      for (let i = bones[column]; i >= 0; i = par[i]) carry(this.point, drawn[i].m.elements, 0, 1, 4)
      this.places.set(this.point, at)
      at += 3
    }
  }

  private armLength(shoulder: number): number {
    return this.distance(shoulder, shoulder + 3) + this.distance(shoulder + 3, shoulder + 6)
  }

  private distance(a: number, b: number): number {
    const { places } = this
    return Math.hypot(places[a] - places[b], places[a + 1] - places[b + 1], places[a + 2] - places[b + 2])
  }
}
