import { Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { wrapAngle } from '../skeleton/angles'
import { clamp, lerp } from '../skeleton/easing'
import { type BoneRecord, type Frame, type Frames, OwnFrame, parentSpace, parts } from '../skeleton/frames'
import { modelMatrices } from './authored-pose'
import { type BearingSkin, bearingSkin, SHARES } from './bearing-skin'
import { foldLegs, legsOf } from './folding-legs'

/** A body pitched up or down by more than this (radians) is upright: its roll can't be told from where it heads. */
const UPRIGHT = 1.3

/**
 * How far its legs fold while it rolls over half a turn (radians): on straight ones it would be swung through the air. They
 * do it early: 1 would be half-way.
 */
const FOLD = { angle: 1.4, early: 0.75 } as const
/** A body that rolls is pitched by no more than this (radians) to bring an end to the floor: it would rear up. */
const LEVELS = 0.3

/** Hips below this share of their height at rest are on the floor, or near it. */
const LOW = 0.8

/** Skin that is higher than this has left the floor, metres. */
const OFF = 0.02

const AHEAD = Object.freeze(new Vector3(0, 0, 1))

/** How a body is over the floor, metres. */
interface Height {
  /** Of its lowest skin. */
  readonly least: number
  /** How much higher its fore part is than its hind part. */
  readonly rears: number
}

/** How its hips are in the model's space. */
interface Hips extends Pick<Frame, 'p' | 's'> {
  /** About its own length, radians. */
  readonly roll: number
  /** The rest of its turn. */
  readonly level: Quaternion
}

/**
 * The pose at a progress from 0 to 1 between two others.
 * @param at Blends the two joint by joint.
 */
export type WayOnFloor = (t: number, at: (t: number) => Frames) => Frames

/**
 * How a body on all fours gets from one pose to another. It rolls about its own length as it turns on the spot, and its
 * legs follow: the shortest turn from its back to its feet would rear it up onto its tail, paws in the air. Meanwhile
 * its ends, fore and hind, each come to the floor or leave it as the two poses have them.
 */
export class AllFours {
  private readonly space: Matrix4
  private readonly toHips: Matrix4
  private readonly rest: Quaternion
  private readonly places: Matrix4[]
  private readonly legs: ReturnType<typeof legsOf>
  private skin: BearingSkin | undefined

  /** @param hips The place in `bones` of the one that carries all others. */
  constructor(
    private readonly bones: readonly BoneRecord[],
    private readonly hips: number,
  ) {
    this.space = parentSpace(bones[hips])
    this.toHips = this.space.clone().invert()
    this.rest = parts(bones[hips].world).q
    this.places = bones.map(() => new Matrix4())
    this.legs = legsOf(bones)
  }

  /** What `FloorKeeper.between` tells. */
  between(from: Frames, to: Frames): WayOnFloor {
    const [a, b] = [from, to].map((frames) => ({ ...this.read(frames), ...this.heightOf(frames) }))
    const rolls = wrapAngle(b.roll - a.roll)
    // The farther it rolls, the longer its legs wait.
    const lead = Math.abs(rolls) / Math.PI
    return (t, at) => {
      const ahead = 1 - (1 - t) ** (1 + lead)
      const place = a.p.clone().lerp(b.p, ahead)
      // Its breath swells it.
      const size = a.s.clone().lerp(b.s, ahead)
      const turn = a.level
        .clone()
        .slerp(b.level, ahead)
        .multiply(rolled(a.roll + rolls * ahead))
      const pose = [...at(t ** (1 + lead))]
      foldLegs(this.legs, pose, FOLD.angle * lead * Math.sin(Math.PI * t ** FOLD.early) ** 2)
      const put = () => {
        const matrix = new Matrix4().compose(place, turn.clone().multiply(this.rest), size)
        pose[this.hips] = new OwnFrame().set(matrix.premultiply(this.toHips))
      }
      put()
      // An end that hovers comes down, as far as legs in the way allow: all the way, it would throw up the other end.
      const hovers = this.heightOf(pose).rears - lerp(a.rears, b.rears, t)
      const heading = AHEAD.clone().applyQuaternion(turn).setY(0).normalize()
      const { length } = this.skin!
      // A body that stands on one point has no ends.
      const most = LEVELS / lead
      const angle = clamp(length > 0 ? hovers / length : 0, -most, most)
      pitch.setFromAxisAngle(left.set(heading.z, 0, -heading.x), angle)
      turn.premultiply(pitch).normalize()
      put()
      place.y += lerp(a.least, b.least, t) - this.heightOf(pose).least
      put()
      return pose
    }
  }

  /** How far it rolls from one pose to another, as a part of half a turn. */
  rolls(from: Frames, to: Frames): number {
    return Math.abs(wrapAngle(this.read(to).roll - this.read(from).roll)) / Math.PI
  }

  /** Whether nothing of it touches the floor. */
  leaps(frames: Frames): boolean {
    return this.heightOf(frames).least > OFF
  }

  /** Whether it sits or lies. */
  sits(frames: Frames): boolean {
    return this.read(frames).p.y < LOW * parts(this.bones[this.hips].world).p.y
  }

  private heightOf(frames: Frames): Height {
    this.skin ??= bearingSkin(this.bones)
    modelMatrices(this.bones, frames, this.places)
    const { bones, offsets, ends } = this.skin
    let [fore, hind, least] = [Infinity, Infinity, Infinity]
    for (let i = 0, share = 0; i < ends.length; i++) {
      let height = 0
      for (const next = share + SHARES; share < next; share++) {
        const { elements: e } = this.places[bones[share]]
        const at = 4 * share
        height +=
          e[1] * offsets[at] + e[5] * offsets[at + 1] + e[9] * offsets[at + 2] + e[13] * offsets[at + 3]
      }
      if (height < least) least = height
      if (ends[i] > 0 && height < fore) fore = height
      if (ends[i] < 0 && height < hind) hind = height
    }
    return { least, rears: fore - hind }
  }

  private read(frames: Frames): Hips {
    const { p, q, s } = parts(this.space.clone().multiply(frames[this.hips].m))
    const level = q.clone().multiply(unrest.copy(this.rest).invert())
    const { x, z } = euler.setFromQuaternion(level, 'YXZ')
    if (Math.abs(x) > UPRIGHT) return { p, s, roll: 0, level }
    return { p, s, roll: z, level: level.multiply(rolled(-z)) }
  }
}

const left = new Vector3()
const pitch = new Quaternion()
const unrest = new Quaternion()
const euler = new Euler()
const roll = new Quaternion()

const rolled = (angle: number): Quaternion => roll.setFromAxisAngle(AHEAD, angle)
