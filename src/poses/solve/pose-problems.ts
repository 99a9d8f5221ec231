import type { SolveReport } from './solve-report'

/** Smaller faults than these are not worth a word. */
const TOLD = Object.freeze({
  inside: 0.05, // cm: it would read "0.0 cm"
  underFloor: 1, // cm
  miss: 3, // cm
  fall: 1, // cm
  beyond: 8, // degrees
})

const GROUND = ['floor', 'seat', 'wall']

/** What is wrong with a pose, in words for the user; empty when nothing is. Lengths as the report has them. */
export function problems(report: SolveReport | null): string {
  if (!report) return ''
  const { penetrations, belowFloorCm, contacts, balanceCm, asked } = report
  const found = penetrations
    .filter(({ depth }) => depth >= TOLD.inside)
    .map(({ a, b, depth }) => `the ${partWord(a)} goes ${depth.toFixed(1)} cm into the ${partWord(b)}`)
  if (belowFloorCm > TOLD.underFloor) found.push(`part of her is ${belowFloorCm} cm under the floor`)
  for (const { part, on, errorCm } of contacts) {
    if (errorCm <= TOLD.miss) continue
    const place = GROUND.includes(on) ? on : partWord(on)
    found.push(`the ${partWord(part)} could not reach the ${place} (off by ${errorCm} cm)`)
  }
  if (balanceCm !== null && balanceCm < -TOLD.fall)
    found.push(`she would fall over: her weight is ${-balanceCm} cm outside her feet`)
  for (const { joint, by } of asked) {
    const excess = Math.round(by)
    if (by > TOLD.beyond) found.push(`${joint} was asked ${excess} degrees past what a person can do`)
  }
  return found.join('; ')
}

/** The verdict on a pose in one line. */
export function summary(report: SolveReport | null): string {
  if (!report) return ''
  const found = problems(report)
  if (!found || (report.ok && report.reached))
    return 'Every joint in range · nothing passes through her · balanced'
  return report.ok ? `Human and balanced; ${found}` : found
}

const REGIONS: readonly (readonly [RegExp, string])[] = [
  [/^pelvis$/, 'hips'],
  [/^spine[12]$/, 'waist'],
  [/^spine\d$/, 'chest'],
]

/** "upperArm.l" as "left upper arm". */
function partWord(part: string): string {
  const region = REGIONS.find(([pattern]) => pattern.test(part))
  if (region) return region[1]
  const [name, side] = part.split('.')
  const words = name === 'trunk' ? 'body' : name.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)
  return side ? `${side === 'l' ? 'left' : 'right'} ${words}` : words
}
