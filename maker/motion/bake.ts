import { MathUtils, Vector3 } from 'three'
import { type Curve, ramp } from './curve'
import { bulkOf, deepest, type Flesh } from './flesh'
import { type Layer, poseCurves, valuesAt } from './pose'
import type { Footings, Posture, PuppetPose, PuppetRig } from './puppet'
import { type Gait, type Path, strides } from './strides'
import { Trailing } from './sway'

/** A motion as its author writes it. */
export interface Motion<Parts extends string = string> {
  readonly seconds: number
  /** Repeats without a seam; every layer has to come round in `seconds`. */
  readonly loop?: boolean
  /** Keyframes per second; 30 unless told. Slow motions need fewer. */
  readonly fps?: number
  readonly poses?: readonly (readonly [time: number, pose: PuppetPose<Parts>])[]
  readonly layers?: readonly Layer[]
  /** How the limbs step, and the path they follow. Without a path she marks time. */
  readonly gait?: Gait
  readonly path?: Path
  /** Her body rests on the floor wherever it comes to lie: where key poses would sink it, it is held up. */
  readonly lies?: boolean
  /** Metres per second that the steps carry her. She stays on her spot and the floor passes below her. */
  readonly speed?: number
  /** Which way they carry her, and she faces, degrees to her left. */
  readonly heading?: number
}

export interface Baked {
  readonly fps: number
  readonly frames: readonly Posture[]
}

const FPS = 30
/** How finely trailing parts are worked out, steps per second. */
const STEPS = 240
/** A loop is run until ears and tail swing the same in every lap, seconds. */
const WARM_UP = 10
/** The last of a motion that ends: trailing parts come to rest in it, seconds. */
const SETTLE = 0.45

/** How an end is picked up: at most this high (cm), most of it at this pace (cm/s). */
const PICK_UP = { height: 2, pace: 12 }
/** As high as both ends of a pair are still picked up at once, cm: any higher, that half of her would be in the air. */
const SKIM = 0.2
const INSTANT = 1 / 240

const STANDING: Path = () => ({ x: 0, z: 0, turn: 0 })

/** Plays a motion on a puppet and takes a keyframe every 1/fps seconds, the last one at its very end. */
export function bake(rig: PuppetRig, motion: Motion, flesh: readonly Flesh[]): Baked {
  const { seconds, loop = false, speed = 0, heading = 0 } = motion
  const fps = motion.fps ?? FPS
  const count = Math.round(seconds * fps)
  if (Math.abs(count / fps - seconds) > 1e-6)
    throw new Error(`${seconds} s aren't whole keyframes at ${fps}/s`)
  const curves = poseCurves(motion.poses ?? [], seconds, loop)
  const path: Path = (time) => {
    const { x, z, turn } = (motion.path ?? STANDING)(time)
    const gone = travelled(motion, time).multiplyScalar(100)
    return { x: x + gone.x, z: z + gone.z, turn: turn + heading }
  }
  const layers: Layer[] = [(time) => ({ place: path(time) }), ...(motion.layers ?? [])]

  const pose = (time: number): Posture => {
    const footings: Footings = motion.gait ? strides(rig, motion.gait, path, time) : new Map()
    const values = valuesAt(curves, layers, time)
    const lifts = new Map(rig.limbs.map(({ name }) => [name, pickUp(values, curves, name, time)]))
    let posture = rig.pose(values, footings)
    for (const { names, ends } of pairs) {
      const air = -deepest(ends, posture).depth * 100 - SKIM
      for (const name of names) raise(values, name, -Math.max(0, Math.min(air, lifts.get(name)! - SKIM)))
    }
    posture = rig.pose(values, footings)
    // Paws that are half on the floor don't rise with her all the way, so once isn't always enough.
    for (let pass = 0; motion.lies && pass < 12; pass++) {
      const sunk = deepest(bulk, posture).depth
      if (sunk <= 0) break
      values.set('body.y', (values.get('body.y') ?? 0) + sunk * 100)
      posture = rig.pose(values, footings)
    }
    return posture
  }

  const bulk = bulkOf(rig, flesh)
  const pairs = [...new Set(rig.limbs.map(({ carrier }) => carrier))].map((carrier) => {
    const limbs = rig.limbs.filter((limb) => limb.carrier === carrier)
    const ends = bulk.filter(({ index }) => limbs.some(({ joints }) => joints.indexOf(index) > 1))
    return { names: limbs.map(({ name }) => name), ends }
  })
  const trailing = new Trailing(rig)
  const perFrame = Math.max(1, Math.round(STEPS / fps))
  const dt = 1 / (fps * perFrame)
  const lead = loop ? Math.ceil(WARM_UP / seconds) * count : 0
  const frames: Posture[] = []
  for (let step = 0; step <= (lead + count) * perFrame; step++) {
    const time = step * dt
    const posture = pose(time)
    const left = seconds - time
    trailing.follow(posture, dt, loop ? 0 : 1 - ramp(left, 0, SETTLE))
    if (step % perFrame === 0 && step >= lead * perFrame)
      frames.push(speed ? moved(posture, travelled(motion, -time)) : posture)
  }
  return { fps, frames }
}

/** An end that key poses move over the floor is picked up for it, the higher the faster it goes. Tells how high, cm. */
function pickUp(
  values: Map<string, number>,
  curves: ReadonlyMap<string, Curve>,
  limb: string,
  time: number,
): number {
  const speed = (channel: string) => {
    const value = curves.get(`${limb}.${channel}`)
    return value ? (value(time + INSTANT) - value(time - INSTANT)) / (2 * INSTANT) : 0
  }
  const pace = Math.hypot(speed('x'), speed('z'))
  const carried = values.get(`${limb}.carry`) ?? 0
  const lift = Math.max(0, PICK_UP.height * (1 - Math.exp(-pace / PICK_UP.pace)) * (1 - carried))
  raise(values, limb, lift)
  return lift
}

function raise(values: Map<string, number>, limb: string, by: number): void {
  values.set(`${limb}.y`, (values.get(`${limb}.y`) ?? 0) + by)
}

/** How far steps have carried her by a time, metres. */
export function travelled(
  { speed = 0, heading = 0 }: Pick<Motion, 'speed' | 'heading'>,
  seconds: number,
): Vector3 {
  const angle = MathUtils.degToRad(heading)
  return new Vector3(Math.sin(angle), 0, Math.cos(angle)).multiplyScalar(speed * seconds)
}

function moved(posture: Posture, by: Vector3): Posture {
  for (const at of posture.at) at.add(by)
  for (const place of Object.values(posture.standing)) place?.add(by)
  return posture
}

/** How far two postures are apart: the farthest joint (metres) and the largest turn (degrees), with their joints. */
export function apart(a: Posture, b: Posture) {
  const far = { metres: 0, degrees: 0, movedJoint: 0, turnedJoint: 0 }
  a.at.forEach((at, i) => {
    const metres = at.distanceTo(b.at[i])
    const degrees = MathUtils.radToDeg(a.turn[i].angleTo(b.turn[i]))
    if (metres > far.metres) Object.assign(far, { metres, movedJoint: i })
    if (degrees > far.degrees) Object.assign(far, { degrees, turnedJoint: i })
  })
  return far
}
