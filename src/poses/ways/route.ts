import { Vector3 } from 'three'
import { clamp, lerp, smoothstep, unit } from '../../skeleton/easing'
import { PACES } from '../../skeleton/paces'
import { perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import { turnBetween } from '../body/body-turn'
import { type JointAngles, lerpAngles } from '../body/joint-angles'
import type { PosedBody } from '../solve/posed-body'
import { liftFeet } from './free-foot'
import { type HandHold, hold } from './hand-hold'
import { foldArms } from './raised-arms'

/** A pose on the way to another one. */
export interface Station {
  readonly angles: JointAngles
  /** How long it takes to the next one (ms). */
  readonly lasts: number
  /**
   * What bears her meanwhile. Her feet then stay where they are: on her toes, while she comes off her heels, they take
   * no step either. Null: she stands, and may step.
   */
  readonly bears: 'feet' | 'toes' | 'knee' | 'thighs' | 'seat' | 'air' | null
  /** Her hands that are on the floor in this pose. */
  readonly hands?: Partial<Sides<HandHold>>
}

/** From one station to the next, in parts of the whole way (0 to 1). */
export interface RoutePart {
  readonly from: number
  readonly to: number
  /** Where it begins and ends. */
  readonly start: JointAngles
  readonly stop: JointAngles
  /** She stands, and her feet see to their steps themselves; else each takes one. */
  readonly stands: boolean
}

/** So near to a station her weight goes over to what bears her after it (parts of the shorter leg next to it). */
const CORNER = 0.45

/** How fast she passes a station, of what a line without tension would have: then she would swing far past it. */
const TENSE = 0.75

/** How a hand comes down to the floor before a pose that has it there, and leaves after one. */
const LED = Object.freeze({
  /** The part of the time between two poses that it takes. */
  share: 0.9,
  /** It takes no less (ms), also past the next pose: where that is near, a hand leapt out from behind her. */
  least: 800,
})

/** A hand that bears her for a while. Times on the way are ms: it comes, is down, leaves and is free again. */
interface Lean {
  readonly hand: HandHold
  readonly comes: number
  readonly down: number
  readonly leaves: number
  readonly free: number
}

/** While she sits a foot goes over the floor so high (metres), once it is so fast (m/s): slower it may stay down. */
const PASSES = Object.freeze({ high: 0.045, fast: 0.5 })

/** At so many places of a way it is told how fast she is, and from either end on it takes so many until her feet are up. */
const TOLD = Object.freeze({ places: 40, rising: 3 })

/** Parts of her at a place of the way (metres). */
interface Told {
  readonly head: Vector3
  readonly pelvis: Vector3
  readonly feet: Sides<Vector3>
  readonly knees: Sides<Vector3>
  readonly hands: Sides<Vector3>
}

/** A way through several poses that stops at none but the last. Its parts are told from 0 to 1. */
export class Route {
  /** ms */
  readonly duration: number
  /** When she would be at each station (ms). */
  private readonly times: readonly number[]
  private readonly feet: readonly Vector3[]
  /** How high her feet are over the floor at each station: in a jump she is in the air. */
  private readonly heights: readonly number[]
  private readonly leaning: Sides<readonly Lean[]>
  /** From what would bear her at either end to where she is there. */
  private readonly off: readonly [Vector3, Vector3]
  /** How high each foot has to be over the floor, place by place (metres). */
  private readonly lifts: Sides<readonly number[]>
  /** How long she takes at least from each of its places to the next one (ms). */
  readonly least: readonly number[]

  constructor(
    readonly stations: readonly Station[],
    private readonly posed: PosedBody,
  ) {
    let time = 0
    this.times = stations.map(({ lasts }) => {
      time += lasts
      return time - lasts
    })
    this.duration = this.times[stations.length - 1]
    this.feet = stations.map(({ angles }) => this.feetIn(angles, new Vector3()))
    this.heights = stations.map(({ angles }) => {
      posed.set(angles)
      return posed.lowestBearing('legs') - posed.volumes.body.floor
    })
    this.leaning = { l: this.leansOf('l'), r: this.leansOf('r') }
    this.off = [this.offAt(0), this.offAt(1)]
    const told = Array.from({ length: TOLD.places + 1 }, (_, i) => this.tell(i / TOLD.places))
    this.lifts = perSide((side) => this.liftsOf(told.map(({ feet }) => feet[side])))
    this.least = told.slice(1).map((next, i) => this.leastBetween(told[i], next, (i + 0.5) / TOLD.places))
  }

  /** Where she is at a part of the way: her feet over the floor. */
  private tell(e: number): Told {
    const { posed } = this
    const angles = this.at(e)
    this.put(angles, e)
    this.lean(angles, e)
    posed.set(angles)
    return {
      head: posed.capsule('head').a.clone(),
      pelvis: posed.capsule('pelvis').a.clone(),
      feet: perSide((side) => posed.capsule(`foot.${side}`).b.clone().projectOnPlane(posed.volumes.body.U)),
      knees: perSide((side) => posed.knee(side).clone()),
      hands: perSide((side) => posed.capsule(`hand.${side}`).b.clone()),
    }
  }

  /** How long she takes at least from one place to the next (ms), around a part of the way. */
  private leastBetween(a: Told, b: Told, e: number): number {
    if (this.jumps(e)) return 0
    const sits = this.share(e, 'seat')
    const free = this.share(e, 'knee') + this.share(e, 'thighs') + sits
    const limbs = SIDES.flatMap((side) => [
      a.hands[side].distanceTo(b.hands[side]) / PACES.calm.hand,
      (free * a.feet[side].distanceTo(b.feet[side])) / PACES.calm.foot,
      (sits * a.knees[side].distanceTo(b.knees[side])) / PACES.calm.knee,
    ])
    const head = a.head.distanceTo(b.head) / PACES.calm.head
    const pelvis = a.pelvis.distanceTo(b.pelvis) / PACES.calm.pelvis
    return (1000 * Math.max(head, pelvis, ...limbs)) / this.posed.volumes.body.height
  }

  /** Whether she is in the air, or next to it: there she is as fast as she has to be. */
  private jumps(e: number): boolean {
    const time = e * this.duration
    const leg = this.times.findLastIndex((begins) => begins <= time)
    return this.stations.slice(Math.max(0, leg - 1), leg + 2).some(({ bears }) => bears === 'air')
  }

  /** The parts of the way, each with the pose at its end. */
  get parts(): RoutePart[] {
    const { stations, times, duration } = this
    return stations.slice(0, -1).flatMap(({ bears, angles: start }, i) => {
      if (areFree(bears)) return []
      const { angles: stop, bears: next } = stations[i + 1]
      // Feet that come down or leave by themselves are in their places only once they have her weight, or none of it.
      const [comesDown, leaves] = [i > 0 && rests(stations[i - 1].bears), rests(next)]
      const from = (times[i] + (comesDown ? this.radius(i) : 0)) / duration
      const to = (times[i + 1] - (leaves ? this.radius(i + 1) : 0)) / duration
      return {
        from,
        to,
        start: comesDown ? this.shown(from) : start,
        stop: leaves ? this.shown(to) : stop,
        stands: !bears,
      }
    })
  }

  /** Where she is on the straight way. */
  private shown(e: number): JointAngles {
    const angles = this.at(e)
    this.settle(angles, e)
    return angles
  }

  /** How long before and after a station her weight goes over (ms). */
  private radius(station: number): number {
    const { times } = this
    return CORNER * Math.min(times[station] - times[station - 1], times[station + 1] - times[station])
  }

  /** Her joints on the way. */
  at(e: number): JointAngles {
    const { stations, times } = this
    const angles = this.between(e, (i) => stations[i].angles, this.mixed)
    const leg = this.legAt(e)
    const [here, next] = [stations[leg], stations[leg + 1]]
    // Down on the floor and in a jump they keep her balance.
    if (here.bears) return angles
    return foldArms(angles, here.angles, next.angles, (e * this.duration - times[leg]) / here.lasts)
  }

  /** The pose between two: she turns as a whole the shortest way, also from her back onto her side. */
  private readonly mixed = (a: JointAngles, b: JointAngles, t: number): JointAngles => ({
    ...lerpAngles(a, b, t),
    body: turnBetween(this.posed.volumes.body, a.body, b.body, t),
  })

  /** Puts a pose from a part of the way onto what bears her there, leaving both ends as they are. In place. */
  settle(angles: JointAngles, e: number): void {
    this.put(angles, e)
    const place = Math.min(e * TOLD.places, TOLD.places - 1)
    const i = Math.floor(place)
    liftFeet(
      this.posed,
      angles,
      perSide((side) => lerp(this.lifts[side][i], this.lifts[side][i + 1], place - i)),
    )
    this.lean(angles, e)
  }

  private put(angles: JointAngles, e: number): void {
    this.land(angles, e)
    const [from, to] = this.off
    const { times, duration } = this
    const time = e * duration
    const last = times[times.length - 2]
    // Only next to either end: all along, she would hang over the floor for as long.
    now.copy(from).multiplyScalar(unit(1 - time / times[1]))
    now.addScaledVector(to, unit((time - last) / (duration - last)))
    const { posed } = this
    const { U, floor } = posed.volumes.body
    posed.set(angles)
    const shins = SIDES.map((side) => posed.lowestOf(posed.capsule(`shin.${side}`)))
    // Over crossed legs she sits higher, but only while they are under her.
    const over = now.dot(U) - Math.max(0, floor - Math.min(posed.lowestBearing('thighs'), ...shins))
    if (over > 0) now.addScaledVector(U, -over * this.share(e, 'seat'))
    angles.root = now.add(root.fromArray(angles.root)).toArray()
  }

  /** @param spots Where the foot is over the floor, place by place */
  private liftsOf(spots: readonly Vector3[]): number[] {
    const { places, rising } = TOLD
    const seconds = (2 * this.duration) / places / 1000
    return spots.map((_, i) => {
      const end = Math.min(i, places - i)
      const speed = end && spots[i + 1].distanceTo(spots[i - 1]) / seconds
      const free = this.share(i / places, 'seat') * smoothstep(end / rising)
      return PASSES.high * free * smoothstep(speed / PASSES.fast)
    })
  }

  /** How far a hand has come that is led to the floor: 1 on it, 0 when it is free. */
  leans(e: number, side: Side): number {
    let most = 0
    for (const lean of this.leaning[side]) most = Math.max(most, shareOf(lean, e * this.duration))
    return most
  }

  private leansOf(side: Side): Lean[] {
    const { stations, times, duration } = this
    const last = stations.length - 1
    const handIn = (i: number) => stations[i]?.hands?.[side]
    const led = (i: number) => {
      const between = times[i + 1] - times[i]
      return { lasts: Math.max(LED.least, LED.share * between), stays: (1 - LED.share) * between }
    }
    const leans: Lean[] = []
    for (let first = 0; first <= last; first++) {
      const hand = handIn(first)
      if (!hand) continue
      let end = first
      while (handIn(end + 1) === hand) end++
      const [to, from] = [first > 0 ? led(first - 1) : null, end < last ? led(end) : null]
      const down = to ? times[first] - to.stays : Number.NEGATIVE_INFINITY
      const leaves = from ? times[end] + from.stays : Number.POSITIVE_INFINITY
      leans.push({
        hand,
        comes: to ? Math.max(0, down - to.lasts) : down,
        down,
        leaves,
        free: from ? Math.min(duration, leaves + from.lasts) : leaves,
      })
      first = end
    }
    return leans
  }

  /** Keeps the hands on the floor that she leans on. */
  private lean(angles: JointAngles, e: number): void {
    const now = e * this.duration
    for (const side of SIDES) {
      for (const lean of this.leaning[side]) hold(this.posed, angles, side, lean.hand, shareOf(lean, now))
    }
  }

  private offAt(e: 0 | 1): Vector3 {
    const angles = this.at(e)
    const place = new Vector3(...angles.root)
    this.land(angles, e)
    return place.sub(root.fromArray(angles.root))
  }

  private land(angles: JointAngles, e: number): void {
    const onFeet = this.share(e, 'feet') + this.share(e, 'toes')
    const onKnee = this.share(e, 'knee')
    const [onThighs, onSeat] = [this.share(e, 'thighs'), this.share(e, 'seat')]
    // On a way that she may step on all along her feet see to it themselves.
    if (this.stations.every(({ bears }) => !bears)) return
    const standing = this.share(e, null) + this.share(e, 'air')
    const { posed } = this
    const { U, floor } = posed.volumes.body
    const off = this.between(e, (i) => this.feet[i], mix)
      .sub(this.feetIn(angles, now))
      .multiplyScalar(onFeet)
    const height = standing && this.between(e, (i) => this.heights[i], lerp)
    const rise =
      standing * (floor + Math.max(0, height) - posed.lowestBearing('legs')) +
      (onFeet + onKnee) * (floor - posed.lowestBearing('legs')) +
      onThighs * (floor - posed.lowestBearing('thighs')) +
      onSeat * (floor - posed.lowestBearing('seat'))
    off.addScaledVector(U, rise - off.dot(U))
    angles.root = off.add(now.fromArray(angles.root)).toArray()
  }

  /** The middle between the balls of her feet. */
  private feetIn(angles: JointAngles, out: Vector3): Vector3 {
    this.posed.set(angles)
    out.set(0, 0, 0)
    for (const side of SIDES) out.addScaledVector(this.posed.capsule(`foot.${side}`).b, 1 / SIDES.length)
    return out
  }

  /** How far one thing bears her, 0 to 1. */
  share(e: number, on: Station['bears']): number {
    const { leg, turn } = this.place(e)
    const [here, next] = [leg, leg + 1].map((i) => Number(this.stations[i].bears === on))
    return here + (next - here) * turn
  }

  /** The station that she has passed last. */
  private legAt(e: number): number {
    const { times } = this
    let leg = 0
    while (leg < times.length - 2 && times[leg + 1] <= e * this.duration) leg++
    return leg
  }

  /** On a smooth line through all stations. At each she goes as from the one before it to the one after. */
  private between<T>(e: number, of: (station: number) => T, mixed: (a: T, b: T, t: number) => T): T {
    const { times } = this
    const time = e * this.duration
    const leg = this.legAt(e)
    const [start, end] = [of(leg), of(leg + 1)]
    const lasts = times[leg + 1] - times[leg]
    /** Where she would be a third of the leg from one of its ends. */
    const near = (here: T, there: T, beyond: number, since: number) => {
      const straight = mixed(here, there, 1 / 3)
      if (!since) return straight
      const past = mixed(of(beyond), here, 1 + lasts / (3 * since))
      return mixed(here, mixed(past, straight, lasts / (lasts + since)), TENSE)
    }
    const first = near(start, end, leg - 1, leg && times[leg] - times[leg - 1])
    const last = near(end, start, leg + 2, (times[leg + 2] ?? times[leg + 1]) - times[leg + 1])
    const t = clamp((time - times[leg]) / lasts, 0, 1)
    const middle = mixed(first, last, t)
    return mixed(mixed(mixed(start, first, t), middle, t), mixed(middle, mixed(last, end, t), t), t)
  }

  /** What bears her: what does on a leg, and how far what does on the next one, 0 to 1. */
  private place(e: number): { leg: number; turn: number } {
    const { times } = this
    const time = e * this.duration
    for (let leg = 0; leg < times.length - 2; leg++) {
      const end = times[leg + 1]
      const radius = this.radius(leg + 1)
      if (time < end + radius) return { leg, turn: Math.max(0, (time - end + radius) / (2 * radius)) }
    }
    return { leg: times.length - 2, turn: 0 }
  }
}

/** How far a hand is on its way to the floor at a moment (ms). */
function shareOf({ comes, down, leaves, free }: Lean, now: number): number {
  if (now < comes || now > free) return 0
  if (now < down) return smoothstep((now - comes) / (down - comes))
  return now > leaves ? smoothstep((free - now) / (free - leaves)) : 1
}

/** She is off both legs. */
const rests = (bears: Station['bears']): boolean => areFree(bears) && bears !== 'knee' && bears !== 'toes'

/** Legs that bear nothing move as the way has them: told to step, they flew. */
const areFree = (bears: Station['bears']): boolean => bears !== null && bears !== 'feet'

const now = new Vector3()
const root = new Vector3()
const mix = (a: Vector3, b: Vector3, t: number): Vector3 => a.clone().lerp(b, t)
