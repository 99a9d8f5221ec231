import { type Curve, curve, type Key, mod } from './curve'

/**
 * What a pose says about the parts of a body: centimetres and degrees away from rest.
 * `x` is to her left, `y` up, `z` ahead; `pitch` lowers the front, `turn` goes to her left, `tilt` lifts her left side.
 */
export type Pose = Readonly<Record<string, Readonly<Record<string, number>>>>

/** A value, or a value with the speed (units per second) at which it is reached and left. */
export type PoseValue = number | readonly [value: number, arrive: number, leave?: number]

export type KeyPose<Parts extends string = string> = Readonly<
  Partial<Record<Parts, Readonly<Record<string, PoseValue>>>>
>

/** Something that goes on beside the key poses (a wag, a breath, a beat) and is added to them. */
export type Layer = (time: number) => Pose

/** The values of one moment, by "part.channel"; what isn't there is at rest. */
export type Values = ReadonlyMap<string, number>

/**
 * Turns key poses into one curve per channel. A pose speaks only for the channels it names: the others pass it by.
 * Unless it loops, every channel starts and ends at rest unless a key there says otherwise.
 */
export function poseCurves(
  poses: readonly (readonly [time: number, pose: KeyPose])[],
  seconds: number,
  loop: boolean,
): ReadonlyMap<string, Curve> {
  const keys = new Map<string, Key[]>()
  /** A loop's end is its start. */
  const moment = (time: number) => (loop ? mod(time, seconds) : time)
  for (const [time, pose] of poses) {
    for (const [part, channels] of Object.entries(pose)) {
      for (const [channel, value] of Object.entries(channels ?? {})) {
        const name = `${part}.${channel}`
        const key: Key = typeof value === 'number' ? [time, value] : [time, ...value]
        const others = keys.get(name) ?? []
        // Between two keys of one moment a curve has no slope, and she would have no place.
        if (others.some(([at]) => moment(at) === moment(time)))
          throw new Error(`${name} is told twice at ${time} s`)
        keys.set(name, [...others, key])
      }
    }
  }
  const curves = new Map<string, Curve>()
  for (const [name, list] of keys) {
    if (!loop) {
      if (!list.some((key) => key[0] <= 0)) list.push([0, 0])
      if (!list.some((key) => key[0] >= seconds)) list.push([seconds, 0])
    }
    curves.set(name, curve(list, loop ? seconds : undefined))
  }
  return curves
}

/** Every channel at one moment: the curves, and the layers on top. */
export function valuesAt(
  curves: ReadonlyMap<string, Curve>,
  layers: readonly Layer[],
  time: number,
): Map<string, number> {
  const values = new Map<string, number>()
  for (const [name, value] of curves) values.set(name, value(time))
  for (const layer of layers) {
    for (const [part, channels] of Object.entries(layer(time))) {
      for (const [channel, value] of Object.entries(channels)) {
        const name = `${part}.${channel}`
        values.set(name, (values.get(name) ?? 0) + value)
      }
    }
  }
  return values
}

/** Poses laid over each other: a later one wins where both name a channel. */
export function posed<P extends KeyPose>(...poses: readonly P[]): P {
  const result: Record<string, Readonly<Record<string, PoseValue>>> = {}
  for (const pose of poses) {
    for (const [part, channels] of Object.entries(pose)) result[part] = { ...result[part], ...channels }
  }
  return result as P
}

/** The same channels at rest: where a pose that was held is left again. */
export function released<P extends KeyPose>(pose: P): P {
  return Object.fromEntries(
    Object.entries(pose).map(([part, channels]) => [
      part,
      Object.fromEntries(Object.keys(channels ?? {}).map((name) => [name, 0])),
    ]),
  ) as unknown as P
}

const MIRRORED = new Set(['x', 'turn', 'tilt', 'lean', 'swivel'])

/** The same pose on the other side: parts ending in L and R change places. */
export function mirror<P extends KeyPose>(pose: P): P {
  const other = (part: string) => part.replace(/[LR]$/, (side) => (side === 'L' ? 'R' : 'L'))
  const flip = (value: PoseValue): PoseValue => (typeof value === 'number' ? -value : negated(value))
  return Object.fromEntries(
    Object.entries(pose).map(([part, channels]) => [
      other(part),
      Object.fromEntries(
        Object.entries(channels ?? {}).map(([name, value]) => [
          name,
          MIRRORED.has(name) ? flip(value) : value,
        ]),
      ),
    ]),
  ) as unknown as P
}

function negated([value, arrive, leave]: Exclude<PoseValue, number>): PoseValue {
  return leave === undefined ? [-value, -arrive] : [-value, -arrive, -leave]
}
