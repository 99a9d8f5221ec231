import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import { clamp, unit } from '../../skeleton/easing'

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

// By how many joints a piece is from her head; and last what hangs on a hook.
/** How heavily it hangs from what carries it: 1 plumb, 0 on as it was combed. */
const HEAVY = [0.5, 0.9, 1, 1, 1, 1] as const
/** How fast it swings, radians a second. */
const RATES = [24, 20, 16, 13, 10, 18] as const
/** How far it is pressed flat by its own weight: with its tips level they stood off her back. */
const PRESSED = [0, 0.1, 0.35, 0.65, 0.9, 0] as const
const HOOKED = RATES.length - 1
/**
 * The most that it turns against what carries it, radians: hair bends and never folds, as tin does. With more, a lock fell
 * across her mouth as she lay down.
 */
const BEND = 0.35
/** With her head upside down, so many times as much more: what grows at her nape has to turn right round, and stood up in spikes. */
const OVER = 3
/**
 * So much of her head's way to a side it goes along at once. Up and down it goes all the way: it stood up behind her as she
 * sank down.
 */
const GOES_ALONG = 0.75
/** 1 comes to rest without swinging past. */
const DAMPING = 0.75
/** A lock that slides off her shoulder falls no faster, metres a second: it leapt to her other side within a frame. */
const FASTEST = 1.2
/** How far hair keeps off what it lies on, unless it was combed closer; and how high on the floor it lies at its roots. Metres. */
const OFF = 0.007
const THICK = 0.014
/**
 * What has sunk into something comes out by the shortest way, in so many rounds and by at most so much in each step: all
 * at once, a lock that a shoulder had run into jumped. Metres.
 */
const ROUNDS = 4
const OUT = 0.009
/**
 * How hair lies on what bears it: how firmly, and how fast it moves on there as it was combed, metres a second. With less of
 * either the hair on the upper side of her neck slid off as she slept, stood over her ear like a hood and ended as if cut.
 * Her nape lets go of it: in a bow it was stretched from there to her collar.
 */
const LIES = {
  sides: { friction: 1.7, along: 0.09 },
  nape: { friction: 0.5, along: 0 },
} as const
/** What has sunk into her by less than this within a step hardly weighs on her, metres. */
const LIGHT = 4e-4
/** What would move on her more slowly than this (metres a second) stays where it is, or it would creep for ever. */
const CREEPING = 0.05
/**
 * What stays so deep in her (metres) is tucked in, with all that hangs from it: on all fours, tips that had run into her neck
 * came out at her throat. So fast, a second: at once, they would flicker as she dances.
 */
const TUCKED = 0.005
const TUCKS = 12
/** So much smaller is the piece that leads into her: as wide as before, it ended as if cut where it meets her collar. */
const NARROWS = 0.6
/** Locks no farther apart than this at rest (metres) hold together, up to so many times as far apart. */
const BESIDE = 0.08
const APART = 1.5
/**
 * The longest step, no less than a frame of a 60 Hz display; and the shortest: in next to no time hair that something pushed
 * flew off. Seconds.
 */
const STEP = 1 / 58
const LEAST_STEP = 1 / 550
/**
 * Drawn again at once, with her head no farther than this (metres), it lies still: two cards of her are alike, and what lies
 * on her isn't pushed off by a step out of time.
 */
const STILL = 1e-3
/** What a frame takes longer than this is no time in which hair swings, seconds. */
const PAUSE = 0.2
/**
 * Hair sleeps once no end of it has gone faster than this (metres a second) for so long (seconds). It goes along with her
 * head then, until that or something that it lies on is so far from where it was, metres: she breathes by less.
 */
const SLEEP = Object.freeze({ still: 0.01, after: 0.5, way: 0.003 })
/**
 * When her head has gone so far within a frame (metres) her hair is laid on her anew: in so many steps at most, and until no
 * end of it goes faster than this (metres a second): with a ten-thousandth more, two pictures taken at once differed.
 */
const LEAP = 0.3
const SETTLING = 300
const SETTLED = 1e-8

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
  /** How it hangs and swings: its place in the tables. */
  readonly level: number
  readonly lies: (typeof LIES)[keyof typeof LIES]
  /** Where it begins at rest, and how it leads on from there. */
  readonly rest: Vector3
  readonly bone: Vector3
  /** Where it begins and ends now, and how it is turned from rest. */
  readonly at: Vector3
  readonly end: Vector3
  readonly turn: Quaternion
  readonly speed: Vector3
  /** How far its end is in her: 1 hides all that hangs from it. */
  tucked: number
  /** Where it begins and how large it is as it is to be seen. */
  readonly seenAt: Vector3
  seen: number
  /** The same pieces of the locks beside it, and the farthest that their ends may be from its own. */
  readonly beside: { readonly piece: Piece; readonly most: number }[]
  /** How near to each thing it may come. */
  readonly room: readonly number[]
}

const DOWN = new Vector3(0, -1, 0)
const bent = new Quaternion()
const combed = new Vector3()
const weight = new Vector3()
const moved = new Vector3()
const goal = new Vector3()
const before = new Vector3()
const inside = new Vector3()
const slid = new Vector3()
const along = new Vector3()
const off = new Vector3()

/**
 * Hair that hangs from her head. While she holds her head upright, it lies as it was combed; as it leans, its weight draws it
 * down from there, all the more the farther it is from her head. It swings, and lies on her and on the floor (y = 0).
 */
export class HairStrands {
  /** In the order of their joints. */
  readonly pieces: readonly Piece[]
  private readonly cones: readonly MeasuredCone[]
  private readonly head = new Quaternion()
  private last = Number.NaN
  /** How long it has hung still, seconds. */
  private still = 0
  /** Where her locks begin and what they lie on, now and when they fell asleep. */
  private readonly marks: readonly Vector3[]
  private readonly slept: readonly Vector3[]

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
        lies: above?.lies ?? (Math.abs(at.x) < -at.z / 2 ? LIES.nape : LIES.sides),
        rest: at.clone(),
        bone,
        at: at.clone(),
        end,
        turn: new Quaternion(),
        speed: new Vector3(),
        tucked: 0,
        seenAt: at.clone(),
        seen: 1,
        beside: [],
        // An earring hangs under hair: that doesn't hold it off her neck.
        room: this.cones.map(
          (measured) => Math.min(OFF, offCone(end, measured)) - ((hooked && measured.cone.soft) || 0),
        ),
      })
    }
    this.pieces = pieces
    this.marks = [
      ...pieces.flatMap(({ above, at }) => (above ? [] : at)),
      ...cones.flatMap(({ from, to }) => [from, to]),
    ]
    this.slept = this.marks.map((mark) => mark.clone())
    for (const one of pieces) {
      if (one.level === HOOKED) continue
      for (const piece of pieces) {
        const apart = one.end.distanceTo(piece.end)
        if (piece !== one && piece.level === one.level && apart < BESIDE)
          one.beside.push({ piece, most: APART * apart })
      }
    }
  }

  /**
   * @param now Milliseconds.
   * @param carry Takes what her head carries from where it is at rest to where it is now.
   * @param head How her head is turned from rest.
   */
  update(now: number, carry: Matrix4, head: Quaternion): void {
    this.cones.forEach(measure)
    this.head.copy(head)
    let way = 0
    for (const { above, at, end, rest } of this.pieces) {
      // What hangs from a piece comes right after it.
      if (!above) {
        moved.copy(at)
        moved.subVectors(at.copy(rest).applyMatrix4(carry), moved)
        way = Math.max(way, moved.length())
        moved.x *= GOES_ALONG
        moved.z *= GOES_ALONG
      }
      end.add(moved)
    }
    const seconds = clamp((now - this.last) / 1000, 0, PAUSE)
    if (way > LEAP || Number.isNaN(seconds)) this.layAnew()
    else if (this.sleeps(seconds)) for (const { above, at } of this.pieces) above && at.copy(above.end)
    else if (seconds > LEAST_STEP || way > STILL) {
      const steps = Math.max(1, Math.ceil(seconds / STEP))
      for (let i = 0; i < steps; i++) this.step(Math.max(seconds / steps, LEAST_STEP))
    } else return
    this.last = now
    for (const piece of this.pieces) {
      const { above, at, seenAt } = piece
      seenAt.copy(at)
      if (!above) continue
      seenAt.sub(above.at).multiplyScalar(above.seen).add(above.seenAt)
      piece.seen = above.seen * (1 - above.tucked) * (1 - NARROWS * piece.tucked)
    }
  }

  private sleeps(seconds: number): boolean {
    const { marks, slept } = this
    const isStill = this.pieces.every(({ speed }) => speed.lengthSq() < SLEEP.still * SLEEP.still)
    this.still = isStill ? this.still + seconds : 0
    if (this.still > SLEEP.after && marks.every((mark, i) => mark.distanceTo(slept[i]) < SLEEP.way))
      return true
    if (this.still > SLEEP.after) this.still = 0
    for (let i = 0; i < marks.length; i++) slept[i].copy(marks[i])
    return false
  }

  private layAnew(): void {
    for (const { above, at, end, bone, speed } of this.pieces) {
      if (above) at.copy(above.end)
      end.copy(bone).applyQuaternion(this.head).add(at)
      speed.set(0, 0, 0)
    }
    for (let i = 0; i < SETTLING; i++) {
      this.step(STEP)
      if (this.pieces.every(({ speed }) => speed.lengthSq() < SETTLED * SETTLED)) return
    }
  }

  private step(seconds: number): void {
    const bend = BEND * (1 + OVER * unit(along.copy(DOWN).applyQuaternion(this.head).y))
    for (const piece of this.pieces) {
      const { above, at, end, bone, level, speed, turn, beside } = piece
      if (above) at.copy(above.end)
      const carried = above ? above.turn : this.head
      const length = bone.length()
      combed.copy(bone).applyQuaternion(carried)
      // Its weight draws at it as far as that has turned since it was combed.
      weight.copy(DOWN).sub(along.copy(DOWN).applyQuaternion(carried))
      goal
        .copy(combed)
        .addScaledVector(weight, HEAVY[level] * length)
        .setLength(length)
        .add(at)
      const rate = RATES[level]
      speed
        .addScaledVector(goal.sub(end), rate * rate * seconds)
        .divideScalar(1 + 2 * DAMPING * rate * seconds)
      if (speed.lengthSq() > FASTEST * FASTEST) speed.setLength(FASTEST)
      before.copy(end)
      end.addScaledVector(speed, seconds)
      for (const { piece: other, most } of beside) {
        const apart = end.distanceTo(other.end)
        if (apart > most) end.lerp(other.end, 1 - most / apart)
      }
      combed.normalize()
      bent.setFromUnitVectors(combed, along.subVectors(end, at).normalize())
      turn.identity().rotateTowards(bent, level === HOOKED ? Math.PI : bend)
      end.copy(combed).applyQuaternion(turn).multiplyScalar(length).add(at)
      // What is tucked in lies on nothing: it would stay bent round her neck.
      const deep = above && above.tucked > 0.9 ? TUCKED : this.keepOff(piece, seconds)
      piece.tucked += (unit(deep / TUCKED) - piece.tucked) * Math.min(1, TUCKS * seconds)
      end.sub(at).setLength(length)
      keepAbove(end, lowest(piece) - at.y)
      turn.setFromUnitVectors(combed, along.copy(end).normalize()).multiply(carried)
      end.add(at)
      speed.subVectors(end, before).divideScalar(seconds)
    }
  }

  /**
   * Moves the end of a piece out of all that it has sunk into, by the shortest way and not all at once. What bears it holds
   * it back from sliding. Answers how deep it is in there still.
   */
  private keepOff(piece: Piece, seconds: number): number {
    const { at, end, bone, room, level, lies } = piece
    inside.copy(end)
    const floor = lowest(piece)
    for (let round = 0; round < ROUNDS; round++) {
      let sunk = false
      for (let i = 0; i < room.length; i++) {
        const missing = room[i] - offCone(end, this.cones[i]) - PRESSED[level] * giving(this.cones[i])
        if (missing <= 0) continue
        end.addScaledVector(off.normalize(), missing)
        sunk = true
      }
      if (end.y < floor) {
        end.y = floor
        sunk = true
      }
      if (!sunk) break
      end.sub(at).setLength(bone.length()).add(at)
    }
    const out = off.subVectors(end, inside).length()
    if (out === 0) return 0
    off.divideScalar(out)
    end.copy(inside).addScaledVector(off, Math.min(out, OUT))
    slid.subVectors(end, before).projectOnPlane(off)
    end.addScaledVector(slid, -Math.min(1, (lies.friction * out) / slid.length()))
    if (out > LIGHT && off.y > 0)
      end.addScaledVector(slid.copy(combed).projectOnPlane(off), lies.along * seconds * off.y)
    if (end.distanceTo(before) < CREEPING * seconds) end.copy(before)
    // Let go by her collar, it leapt.
    else end.sub(before).clampLength(0, OUT).add(before)
    return Math.max(0, out - OUT)
  }
}

/** How high a piece of hair lies on the floor. */
const lowest = ({ level }: Piece) => THICK * (1 - PRESSED[level])

/** Lifts the end of a piece to a height over its beginning, and leaves it as long as it is. */
function keepAbove(way: Vector3, height: number): void {
  if (way.y >= height) return
  const up = Math.min(height, way.length())
  const level = Math.sqrt(way.lengthSq() - up * up) / Math.max(1e-6, Math.hypot(way.x, way.z))
  way.set(way.x * level, up, way.z * level)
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
