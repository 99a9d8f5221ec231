import { clamp } from '../../forms/curve'
import { mod } from '../../motion/curve'

/** Numbers that were worked out for each keyframe, as a curve over time; a loop's last keyframe is its first. */
export function curveOf(values: readonly number[], fps: number, loop: boolean): (time: number) => number {
  const last = values.length - 1
  return (time) => {
    const place = loop ? mod(time * fps, last) : clamp(time * fps, 0, last)
    const i = Math.min(last - 1, Math.floor(place))
    return values[i]! + (values[i + 1]! - values[i]!) * (place - i)
  }
}
