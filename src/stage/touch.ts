import type { BodyRegion } from './body-regions'

export type TouchAction = 'motion' | 'look' | 'opacity'

/** What a double tap on a part of her does. Other parts leave it to the app. */
const ACTIONS: ReadonlyMap<BodyRegion | null, TouchAction> = new Map([
  ['belly', 'motion'],
  ['upperArm', 'look'],
  ['forearm', 'look'],
  ['hand', 'look'],
  ['thigh', 'opacity'],
  ['calf', 'opacity'],
  ['foot', 'opacity'],
])

export const OPACITY_STEPS: readonly number[] = [1, 0.75, 0.5]

const FUN_CATEGORIES = new Set(['acrobatics', 'dances', 'gestures', 'playful'])
/** For a library without such categories. */
const FUN_NAMES =
  /flip|spin|jump|danc|sway|groove|shuffle|swing|wave|cheer|clap|heart|bow|jacks|jazz|hip-hop|salsa|twist/i

/** The empty text leaves the tap to the app. */
export const actionFor = (region: BodyRegion | null): TouchAction | '' => ACTIONS.get(region) ?? ''

interface FunClip {
  readonly id: string
  readonly category?: string
  readonly label?: string
}

/** A clip to have fun with, another one than the last if she has another. Null when she has none. */
export function funMotion(
  clips: Iterable<FunClip>,
  last: string | null,
  random: () => number,
): string | null {
  const all = [...clips]
  const listed = all.filter(({ category = '' }) => FUN_CATEGORIES.has(category.toLowerCase()))
  const fun =
    listed.length > 0 ? listed : all.filter(({ id, label = '' }) => FUN_NAMES.test(`${id} ${label}`))
  const pool = fun.length > 1 ? fun.filter(({ id }) => id !== last) : fun
  return pool[Math.min(pool.length - 1, Math.floor(random() * pool.length))]?.id ?? null
}

/** One step more transparent; from the last one back to opaque. */
export const nextOpacity = (opacity: number): number =>
  OPACITY_STEPS.find((step) => step < opacity - 0.01) ?? 1
