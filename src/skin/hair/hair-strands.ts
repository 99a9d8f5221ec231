import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import { clamp } from '../../options/easing'

type Place = readonly [x: number, y: number, z: number]
/** A ball: its middle and its radius. */
type Ball = readonly [x: number, y: number, z: number, radius: number]

/** What the model says on a joint that hair hangs from. */
export interface HairJoint {
  /** From the joint to the next one or to the hair's end, at rest. Model space, metres. */
  readonly bone: Place
  /** It swings on a hook, as an earring does: her head carries nothing of it but the hook. */
  readonly hooked?: boolean
}

/**
 * What the model says of something that hair lies on, on the joint that carries it: all between two balls. Model space at
 * rest, metres.
 */
export interface HairRest {
  readonly from: Ball
  readonly to: Ball
  /** So much of its thickness is hair, which gives way under hair that lies on top of it. Metres. */
  readonly soft?: number
}

/** The same where her body has it now. */
export interface Cone {
  readonly from: Vector3
  readonly to: Vector3
  readonly radii: readonly [from: number, to: number]
  readonly soft?: number
}

/** How her hair hangs, by how many joints from her head; and last what hangs on a hook. */
const HANGS = Object.freeze({
  /** So much of it hangs down instead of going with her head. */
  loose: [0.6, 1, 1, 1],
  /**
   * So much of her head's turn on her chest its lower end leaves out: it lies before her shoulder or behind it. Turned on
   * to the shoulder with her head it had no way down, and folded.
   */
  stays: [0.25, 0.6, 0.9, 0],
  /** How fast it swings, radians a second. */
  rate: [22, 15, 10, 18],
})
const HOOKED = HANGS.loose.length - 1
/** So much of her head's way it goes along at once: with less it stood up behind her as she sank down. */
const GOES_ALONG = 0.75
/**
 * Lying on her side she has the hair on top swept back from her face: straight down it came to lie across her mouth and
 * stuck out of her chin. `back` is how far behind her it hangs for each metre down; it begins and ends to be so with her
 * upper ear that high over the middle of her head, as a sine. From 2 on it stood out level behind her. Hair over
 * her nape stays there; from `nape` to `face` (metres ahead) more and more of it is swept.
 */
const SWEPT = Object.freeze({ back: 1.4, begins: 0.4, ends: 0.8, nape: -0.1, face: -0.02 })
/** 1 comes to rest without swinging past. */
const DAMPING = 0.75
/** A lock lies in a bow: so much of what bears a piece of it aside bears the next one too. */
const STIFF = 0.5
/**
 * A lock turns by at most so much from one piece to the next, as a cosine: tips stood up from her shoulders. At 0.4 it no
 * longer came to lie on the floor, and went through it.
 */
const BEND = 0.3
/** How far hair keeps off what it lies on, unless it was combed closer; and how high on the floor it lies. Metres. */
const OFF = 0.014
const THICK = 0.014
/** What can only lie on her back is pressed so much nearer to her: else it stood up from there. Metres. */
const PRESSED = 0.005
/**
 * What has swung into something goes so much of its way to where it would rest in each step. Out by the shortest way it
 * came to hang before her throat, and never found back; at 0.3 it jumped.
 */
const GETS_OUT = 0.08
/** In so many halvings is found how far from hanging hair comes to lie. */
const HALVINGS = 4
/**
 * Hair that would sink in by less than this slides off by the shortest way, in so many rounds and to within so much;
 * less the more she leans, for as she slept it came out across her mouth. Metres.
 */
const SHALLOW = 0.025
const SLIDES = 4
const SLID = 0.001
/** The longest step, seconds. */
const STEP = 1 / 110
/** What a frame takes longer than this is no time in which hair swings, seconds. */
const PAUSE = 0.2
/** When her head has gone so far within a frame (metres) her hair is laid on her anew, in so many steps. */
const LEAP = 0.3
const SETTLING = 300

/** A cone and what stays the same for every question about it within a frame. */
interface MeasuredCone {
  readonly cone: Cone
  /** From its one end to the other, and the square of how far that is. */
  readonly way: Vector3
  square: number
}

/** A piece of a lock between two joints. Model space, metres. */
interface Piece {
  /** What it hangs from; null for her head. */
  readonly above: Piece | null
  /** How it hangs: its place in the table. */
  readonly level: number
  /** Where it begins at rest, and how it leads on from there. */
  readonly rest: Vector3
  readonly bone: Vector3
  /** How far behind her it hangs when it is swept back from her face, metres. */
  readonly swept: number
  /** How it would lead on if it hung freely now. */
  readonly hanging: Vector3
  /** Where it begins and ends now, and how it is turned from rest. */
  readonly at: Vector3
  readonly end: Vector3
  readonly turn: Quaternion
  readonly speed: Vector3
  /** How near to each thing it may come. */
  readonly room: readonly number[]
}

const UP = new Vector3(0, 1, 0)
const LEFT = new Vector3(1, 0, 0)
const BACK = new Vector3(0, 0, -1)
const back = new Vector3()
const moved = new Vector3()
const goal = new Vector3()
/** The ways that a piece might take, from the one it would rather to the one it always can. */
const ways = [new Vector3(), new Vector3(), new Vector3(), new Vector3()] as const
const before = new Vector3()
const along = new Vector3()
const off = new Vector3()
const from = new Vector3()
const to = new Vector3()

/**
 * Hair that hangs from her head as if she held it upright, wherever that leads: while she does, it lies as it was combed.
 * It swings, and lies on her and on the floor (y = 0).
 */
export class HairStrands {
  /** In the order of their joints. */
  readonly pieces: readonly Piece[]
  private readonly cones: readonly MeasuredCone[]
  /** How each kind would hang freely now. */
  private readonly turns = HANGS.loose.map(() => new Quaternion())
  /** How the lower end of each kind, and her head, are turned round her neck if she holds her head upright. */
  private readonly uprights = HANGS.loose.map(() => new Quaternion())
  private readonly upright = new Quaternion()
  /** How the lower end of her neck is turned from rest, and her upper chest. */
  private readonly neck = new Quaternion()
  private readonly chest = new Quaternion()
  /** How upright she holds her head, 0..1. As she lies down her hair falls clear of her shoulders. */
  private stands = 1
  private last = Number.NaN

  /**
   * @param joints Those above come before those that hang from them.
   * @param cones What it lies on, at rest. Whoever moves her keeps them up to date.
   */
  constructor(
    joints: readonly (HairJoint & { readonly at: Vector3; readonly above: number })[],
    cones: readonly Cone[],
  ) {
    this.cones = cones.map((cone) => ({ cone, way: new Vector3(), square: 0 }))
    this.cones.forEach(measure)
    const pieces: Piece[] = []
    for (const { at, above: i, bone: way, hooked } of joints) {
      const above = pieces[i] ?? null
      const bone = new Vector3(...way)
      const end = at.clone().add(bone)
      const atFace = MathUtils.smoothstep(at.z, SWEPT.nape, SWEPT.face)
      pieces.push({
        above,
        level: hooked ? HOOKED : Math.min(above ? above.level + 1 : 0, HOOKED - 1),
        rest: at.clone(),
        bone,
        swept: hooked ? 0 : SWEPT.back * atFace * bone.length(),
        hanging: bone.clone(),
        at: at.clone(),
        end,
        turn: new Quaternion(),
        speed: new Vector3(),
        room: this.cones.map((measured) => Math.min(OFF, offCone(end, measured))),
      })
    }
    this.pieces = pieces
  }

  /**
   * @param now Milliseconds.
   * @param carry Takes what her head carries from where it is at rest to where it is now.
   * @param head How her head is turned from rest, `neck` the lower end of her neck, and `chest` her upper chest.
   */
  update(now: number, carry: Matrix4, head: Quaternion, neck: Quaternion, chest: Quaternion): void {
    this.cones.forEach(measure)
    this.neck.copy(neck)
    this.chest.copy(chest)
    holdUpright(this.upright, head)
    this.stands = Math.max(0, along.copy(UP).applyQuaternion(head).y)
    this.turns.forEach((turn, level) => {
      turn.slerpQuaternions(head, chest, HANGS.stays[level] * this.stands)
      turn.slerp(holdUpright(this.uprights[level], turn), HANGS.loose[level])
    })
    const leftUp = along.copy(LEFT).applyQuaternion(head).y
    back.copy(BACK).applyQuaternion(head)
    for (const { above, level, rest, bone, swept, hanging } of this.pieces) {
      hanging.copy(bone).applyQuaternion(this.turns[level])
      // Its lower end stays farther behind than its upper one, so it hangs aslant.
      hanging
        .add(along.copy(rest).applyQuaternion(this.uprights[level]))
        .sub(along.copy(rest).applyQuaternion(above ? this.uprights[above.level] : this.upright))
      const onTop = MathUtils.smoothstep(leftUp * Math.sign(rest.x), SWEPT.begins, SWEPT.ends)
      hanging.addScaledVector(back, swept * onTop).setLength(bone.length())
    }
    let way = 0
    for (const { above, at, end, rest } of this.pieces) {
      // What hangs from a piece comes right after it.
      if (!above) {
        moved.copy(at)
        moved.subVectors(at.copy(rest).applyMatrix4(carry), moved)
        way = Math.max(way, moved.length())
      }
      end.addScaledVector(moved, GOES_ALONG)
    }
    const seconds = clamp((now - this.last) / 1000, 0, PAUSE)
    if (way > LEAP || Number.isNaN(seconds)) this.layAnew()
    else {
      const steps = Math.max(1, Math.ceil(seconds / STEP))
      for (let i = 0; i < steps; i++) this.step(Math.max(seconds / steps, 1e-4))
    }
    this.last = now
    for (const piece of this.pieces) {
      const free = this.turns[piece.level]
      from.copy(piece.bone).applyQuaternion(free).normalize()
      to.subVectors(piece.end, piece.at).normalize()
      piece.turn.setFromUnitVectors(from, to).multiply(free)
    }
  }

  private layAnew(): void {
    for (const { above, at, end, hanging, speed } of this.pieces) {
      if (above) at.copy(above.end)
      end.addVectors(at, hanging)
      speed.set(0, 0, 0)
    }
    for (let i = 0; i < SETTLING; i++) this.step(STEP)
  }

  private step(seconds: number): void {
    for (const piece of this.pieces) {
      const { above, at, end, bone, level, speed } = piece
      if (above) at.copy(above.end)
      this.aim(piece)
      const rate = HANGS.rate[level]
      speed
        .addScaledVector(along.subVectors(goal, end), rate * rate * seconds)
        .divideScalar(1 + 2 * DAMPING * rate * seconds)
      before.copy(end)
      end.addScaledVector(speed, seconds)
      if (!this.isFree(piece, end)) end.lerp(goal, GETS_OUT)
      end.sub(at).setLength(bone.length())
      if (above) {
        along.subVectors(above.end, above.at).normalize()
        const missing = BEND * bone.length() - end.dot(along)
        if (missing > 0) end.addScaledVector(along, missing).setLength(bone.length())
      }
      end.add(at)
      speed.subVectors(end, before).divideScalar(seconds)
    }
  }

  /**
   * Sets `goal` to where the end of a piece would come to rest: straight down, or beside what it would just sink into.
   * Where she is altogether in the way it leads as far towards lying along her neck or her chest as it takes, whichever
   * is lower: on her side, along her neck alone, it stood up at her collar. Where that leads into her it lies between the
   * two, as on her back on all fours, and at last straight off her.
   */
  private aim(piece: Piece): void {
    const { above, at, bone } = piece
    const [hanging, low, high, away] = ways
    hanging.copy(piece.hanging)
    if (above) {
      off.subVectors(above.end, above.at).sub(above.hanging)
      hanging.addScaledVector(off, (STIFF * bone.length()) / above.bone.length()).setLength(bone.length())
    }
    if (this.isFree(piece, goal.addVectors(at, hanging)) || this.slideOff(piece, goal)) return
    low.copy(bone).applyQuaternion(this.neck)
    high.copy(bone).applyQuaternion(this.chest)
    if (high.y < low.y) {
      along.copy(low)
      low.copy(high)
      high.copy(along)
    }
    const next = this.isFree(piece, goal.addVectors(at, low))
      ? 1
      : this.isFree(piece, goal.addVectors(at, high), PRESSED)
        ? 2
        : 3
    if (next === 3) this.leadOff(piece, goal, away)
    const pressed = next > 1 ? PRESSED : 0
    let least = 0
    let share = 1
    for (let i = 0; i < HALVINGS; i++) {
      const half = (least + share) / 2
      this.lean(piece, next, half)
      if (this.isFree(piece, goal, pressed)) share = half
      else least = half
    }
    this.lean(piece, next, share)
  }

  /** Moves the end of a piece off all that it has sunk into, by as much as it is deep. False when that is too far. */
  private slideOff(piece: Piece, end: Vector3): boolean {
    const { at, bone, room } = piece
    before.copy(end)
    for (let slides = 0; slides < SLIDES; slides++) {
      for (let i = 0; i < room.length; i++) {
        const missing = room[i] - offCone(end, this.cones[i]) - giving(this.cones[i])
        if (missing > 0) end.addScaledVector(off.normalize(), missing)
      }
      end.sub(at).setLength(bone.length()).add(at)
    }
    return end.distanceTo(before) < SHALLOW * this.stands && this.isFree(piece, end, SLID)
  }

  /** Sets `goal` to where a piece ends that has turned so far from the way before this one to this one, 0..1. */
  private lean({ at, bone }: Piece, way: number, share: number): void {
    goal
      .lerpVectors(ways[way - 1], ways[way], share)
      .setLength(bone.length())
      .add(at)
  }

  /** Sets `way` to lead from where a piece begins straight off all that its end has sunk into. */
  private leadOff({ at, bone, room }: Piece, end: Vector3, way: Vector3): void {
    way.set(0, end.y < THICK ? 1 : 0, 0)
    this.cones.forEach((measured, i) => {
      if (offCone(end, measured) >= room[i] - giving(measured)) return
      offCone(at, measured)
      way.add(off.normalize())
    })
    way.setLength(bone.length())
  }

  /** @param pressed So much nearer to her than usual it may come, metres. */
  private isFree({ room }: Piece, end: Vector3, pressed = 0): boolean {
    if (end.y < THICK) return false
    for (let i = 0; i < room.length; i++)
      if (offCone(end, this.cones[i]) < room[i] - pressed - giving(this.cones[i])) return false
    return true
  }
}

/** Sets a turn to another without its lean. */
function holdUpright(upright: Quaternion, turn: Quaternion): Quaternion {
  return upright.setFromUnitVectors(along.copy(UP).applyQuaternion(turn), UP).multiply(turn)
}

function measure(measured: MeasuredCone): void {
  measured.square = measured.way.subVectors(measured.cone.to, measured.cone.from).lengthSq()
}

/** How far a point lies off a cone; below 0 in it. Its radii aren't unpacked: that leaves a list behind at each call. */
function offCone(point: Vector3, { cone: { from, radii }, way, square }: MeasuredCone): number {
  const share = clamp(off.subVectors(point, from).dot(way) / square, 0, 1)
  return off.addScaledVector(way, -share).length() - MathUtils.lerp(radii[0], radii[1], share)
}

/** How far a cone gives way under the point that was just measured against it: as much as that lies on top of it. */
const giving = ({ cone: { soft } }: MeasuredCone) => (soft ? (soft * Math.max(0, off.y)) / off.length() : 0)
