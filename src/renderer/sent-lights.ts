import { Color, Matrix4, Vector3 } from 'three'

/** What the library notes of a scene's lights, for all of its programs: lists of lights, each with its own values. */
type LightState = Readonly<Record<string, unknown>>

interface Seen {
  revision: number
  readonly numbers: number[]
}

const seen = new WeakMap<LightState, Seen>()
let revisions = 0

/**
 * Changes when anything about these lights does, and is never the same for two scenes. By it a program tells that it has
 * them: the library handed every lamp to each program in every draw.
 */
export function lightsRevision(state: LightState): number {
  const last = seen.get(state) ?? { revision: 0, numbers: [] }
  seen.set(state, last)
  count = 0
  isSame = last.revision > 0
  for (const list of LISTS) {
    const lights = state[list] as readonly unknown[]
    note(last.numbers, lights.length)
    for (const light of lights) noteAll(last.numbers, light)
  }
  if (!isSame) last.revision = ++revisions
  return last.revision
}

/** Those that the library sends when it thinks that lights are new, and where their shadows fall. */
const LISTS = [
  'ambient',
  ...[
    'sun',
    'sunShadow',
    'directional',
    'directionalShadow',
    'directionalShadowMatrix',
    'point',
    'pointShadow',
  ],
  ...['spot', 'spotShadow', 'rectArea', 'hemi'],
] as const

/** Of the state that is being looked at: how many numbers it has so far, and whether all are as they were. */
let count = 0
let isSame = true

function noteAll(numbers: number[], value: unknown): void {
  if (typeof value === 'number') note(numbers, value)
  else if (value instanceof Color) noteThree(numbers, value.r, value.g, value.b)
  else if (value instanceof Vector3) noteThree(numbers, value.x, value.y, value.z)
  else if (value instanceof Matrix4) for (const part of value.elements) note(numbers, part)
  else for (const key in value as object) noteAll(numbers, (value as Record<string, unknown>)[key])
}

function noteThree(numbers: number[], a: number, b: number, c: number): void {
  note(numbers, a)
  note(numbers, b)
  note(numbers, c)
}

function note(numbers: number[], value: number): void {
  if (numbers[count] !== value) {
    numbers[count] = value
    isSame = false
  }
  count++
}
