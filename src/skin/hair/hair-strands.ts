import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import { clamp, smoothstep } from '../../options/easing'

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
  /**
   * So much of it hangs down instead of going with her head. Hair holds together: hanging plumb from half way down, it
   * left her nape bare as she lay on her side, and the upper side's tips came out of the lower side's hair like straw.
   * With less for the first joint it stood off her upper cheek; with 0.25 it showed a crease behind her ear.
   */
  loose: [0.2, 0.25, 0.35, 0.55, 0.8, 1],
  /**
   * With her face to the floor so much of the rest hangs as well: it falls past her cheeks, and its upper end still covers
   * her nape. It begins when her face looks down by so much, as a sine: in a lesser bow locks slipped off her shoulders.
   */
  bowed: [0, 0.15, 0.45, 0.8, 1, 0],
  bows: 0.8,
  /**
   * So much of her head's turn on her chest its lower end leaves out: it lies before her shoulder or behind it, and along
   * her neck as she sleeps on her side. Turned on to the shoulder with her head it had no way down, and folded.
   */
  stays: [0.15, 0.35, 0.55, 0.75, 0.9, 0],
  /**
   * What lies along her back goes there by so much from its first joint on. With 0 it came down on her back upright, had no
   * room to bend, and slid off to one side in a tangle.
   */
  lifted: 0.45,
  /** How fast it swings, radians a second. */
  rate: [24, 20, 16, 13, 10, 18],
})
const HOOKED = HANGS.loose.length - 1
/** So much of her head's way it goes along at once: with less it stood up behind her as she sank down. */
const GOES_ALONG = 0.75
/** 1 comes to rest without swinging past. */
const DAMPING = 0.75
/** So much of what bears a piece aside bears the next one down too: a lock lies in a bow. */
const BORNE_ON = 0.4
/**
 * Locks that hang next to each other spread to so much of how far apart they grow, unless they were combed wider. With 1
 * some slid over her shoulder as she squatted, and her nape showed between them and the rest.
 */
const SPREAD = 0.8
/** A lock that slides off her shoulder falls no faster, metres a second: it leapt to her other side within a frame. */
const FASTEST = 1.2
/** A lock turns by at most so much from one piece to the next, as a cosine: tips stood up from her shoulders. */
const BEND = 0.7
/** How far hair keeps off what it lies on, unless it was combed closer; and how high on the floor it lies. Metres. */
const OFF = 0.007
const THICK = 0.014
/**
 * What has sunk into something comes out by the shortest way, in so many rounds and by at most so much in each step: all
 * at once, a lock that a shoulder had run into jumped. Metres.
 */
const ROUNDS = 4
const OUT = 0.003
/** The longest step, and the shortest: in next to no time hair that something pushed flew off. Seconds. */
const STEP = 1 / 110
const LEAST_STEP = STEP / 5
/** Drawn again at the same moment, with her head no farther than this (metres), it lies still: two cards of her are alike. */
const STILL = 1e-5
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
  /** What hangs next to it on either side, as far down, and how far apart their ends may come. */
  readonly beside: { readonly piece: Piece; readonly apart: number }[]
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
const AHEAD = new Vector3(0, 0, 1)
const downBack = new Vector3()
const moved = new Vector3()
const goal = new Vector3()
const before = new Vector3()
const inside = new Vector3()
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
  /** How each kind is carried along by her head and her chest. */
  private readonly carried = HANGS.loose.map(() => new Quaternion())
  /** How it would hang freely now. */
  private readonly free = HANGS.loose.map(() => new Quaternion())
  /** How the lower end of each kind, and her head, are turned round her neck if she holds her head upright. */
  private readonly uprights = HANGS.loose.map(() => new Quaternion())
  private readonly upright = new Quaternion()
  /** How firmly locks that hang next to each other keep together, 0..1. */
  private together = 1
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
      pieces.push({
        above,
        level: hooked ? HOOKED : Math.min(above ? above.level + 1 : 0, HOOKED - 1),
        rest: at.clone(),
        bone,
        beside: [],
        hanging: bone.clone(),
        at: at.clone(),
        end,
        turn: new Quaternion(),
        speed: new Vector3(),
        room: this.cones.map((measured) => Math.min(OFF, offCone(end, measured))),
      })
    }
    for (const piece of pieces) {
      const { level, rest, end, beside } = piece
      if (level === HOOKED) continue
      const others = pieces.filter((other) => other.level === level && other !== piece)
      const nearest = others.toSorted((a, b) => a.rest.distanceTo(rest) - b.rest.distanceTo(rest)).slice(0, 2)
      for (const other of nearest) {
        const rooted = rootOf(other).rest.distanceTo(rootOf(piece).rest)
        beside.push({ piece: other, apart: Math.max(SPREAD * rooted, other.end.distanceTo(end)) })
      }
    }
    this.pieces = pieces
  }

  /**
   * @param now Milliseconds.
   * @param carry Takes what her head carries from where it is at rest to where it is now.
   * @param head How her head is turned from rest, and `chest` her upper chest.
   */
  update(now: number, carry: Matrix4, head: Quaternion, chest: Quaternion): void {
    this.cones.forEach(measure)
    holdUpright(this.upright, head)
    const { x, y, z } = along.copy(AHEAD).applyQuaternion(head)
    // As she turns her face to the floor her hair falls clear of her shoulders.
    const looksAhead = Math.hypot(x, z)
    const bows = smoothstep((-y - HANGS.bows) / (1 - HANGS.bows))
    // Her head held up on all fours, what falls behind her lies along her back: hanging, it stood on it and folded.
    const lies = Math.max(0, heightOf(head) - heightOf(chest))
    downBack.copy(UP).applyQuaternion(chest).negate()
    // Then it parts over her shoulders, or what hangs before them draws the rest off her back. As she bows it parts at her
    // nape: together it lay on it, with its tips sticking out behind her.
    this.together = Math.max(0, 1 - 2 * lies - bows)
    this.carried.forEach((turn, level) => {
      turn.slerpQuaternions(head, chest, HANGS.stays[level] * looksAhead)
      const loose = MathUtils.lerp(HANGS.loose[level], 1, bows * HANGS.bowed[level])
      this.free[level].slerpQuaternions(turn, holdUpright(this.uprights[level], turn), loose)
    })
    for (const { above, level, rest, bone, hanging } of this.pieces) {
      hanging.copy(bone).applyQuaternion(this.free[level])
      if (rest.z < 0)
        hanging.lerp(along.copy(downBack).multiplyScalar(bone.length()), level ? lies : lies * HANGS.lifted)
      // Its lower end stays farther behind than its upper one, so it hangs aslant.
      hanging
        .add(along.copy(rest).applyQuaternion(this.uprights[level]))
        .sub(along.copy(rest).applyQuaternion(above ? this.uprights[above.level] : this.upright))
        .setLength(bone.length())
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
    else if (seconds > 0 || way > STILL) {
      const steps = Math.max(1, Math.ceil(seconds / STEP))
      for (let i = 0; i < steps; i++) this.step(Math.max(seconds / steps, LEAST_STEP))
    }
    this.last = now
    for (const piece of this.pieces) {
      const carried = this.carried[piece.level]
      from.copy(piece.bone).applyQuaternion(carried).normalize()
      to.subVectors(piece.end, piece.at).normalize()
      piece.turn.setFromUnitVectors(from, to).multiply(carried)
    }
  }

  private layAnew(): void {
    for (const { above, at, end, bone, level, speed } of this.pieces) {
      if (above) at.copy(above.end)
      end.copy(bone).applyQuaternion(this.carried[level]).add(at)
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
      holdTogether(piece, this.together)
      this.keepOff(piece)
      end.sub(at).setLength(bone.length())
      if (above) {
        along.subVectors(above.end, above.at).normalize()
        const missing = BEND * bone.length() - end.dot(along)
        if (missing > 0) end.addScaledVector(along, missing).setLength(bone.length())
      }
      end.add(at)
      speed.subVectors(end, before).divideScalar(seconds)
      if (speed.lengthSq() < FASTEST * FASTEST) continue
      speed.setLength(FASTEST)
      end.copy(before).addScaledVector(speed, seconds).sub(at).setLength(bone.length()).add(at)
    }
  }

  /** Sets `goal` to where the end of a piece would hang, borne aside as what it hangs from is. */
  private aim({ above, at, bone, hanging }: Piece): void {
    goal.copy(hanging)
    if (above) goal.addScaledVector(borneAside(above), (BORNE_ON * bone.length()) / above.bone.length())
    goal.setLength(bone.length()).add(at)
  }

  /** Moves the end of a piece out of all that it has sunk into, by the shortest way and not all at once. */
  private keepOff({ at, end, bone, room }: Piece): void {
    inside.copy(end)
    for (let round = 0; round < ROUNDS; round++) {
      let sunk = false
      for (let i = 0; i < room.length; i++) {
        const missing = room[i] - offCone(end, this.cones[i]) - giving(this.cones[i])
        if (missing <= 0) continue
        end.addScaledVector(off.normalize(), missing)
        sunk = true
      }
      if (end.y < THICK) {
        end.y = THICK
        sunk = true
      }
      if (!sunk) break
      end.sub(at).setLength(bone.length()).add(at)
    }
    off.subVectors(end, inside)
    if (off.lengthSq() > OUT * OUT) end.addVectors(inside, off.setLength(OUT))
  }
}

/** How far from hanging freely a piece is borne aside by what it lies on. */
const borneAside = ({ at, end, hanging }: Piece) => off.subVectors(end, at).sub(hanging)

const rootOf = (piece: Piece): Piece => (piece.above ? rootOf(piece.above) : piece)

/** Draws the end of a piece to what hangs next to it: all of them fall as one mass, or her nape would show between them. */
function holdTogether({ end, beside }: Piece, firmly: number): void {
  for (const { piece, apart } of beside) {
    const distance = off.subVectors(piece.end, end).length()
    if (distance > apart) end.addScaledVector(off, (firmly * (distance - apart)) / distance / 2)
  }
}

/** How upright something turned like this is: 1 upright, 0 lying. */
const heightOf = (turn: Quaternion) => along.copy(UP).applyQuaternion(turn).y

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
