import { localName } from './bone-names'

export type Side = 'l' | 'r'
export const SIDES: readonly Side[] = Object.freeze(['l', 'r'])

export interface Sides<T> {
  l: T
  r: T
}

export const otherSide = (side: Side): Side => (side === 'l' ? 'r' : 'l')

/** The sign of x on a side of her: her left is where x grows. */
export const outwards = (side: Side): 1 | -1 => (side === 'l' ? 1 : -1)

export const perSide = <T>(of: (side: Side) => T): Sides<T> => ({ l: of('l'), r: of('r') })

// A letter counts only by itself: digits, "_", "." and the ends of a name separate.
const LEFT = /left|(^|[^a-z])l([^a-z]|$)/
const RIGHT = /right|(^|[^a-z])r([^a-z]|$)/

/** The side that a bone's name tells. */
export function sideOf(name: string): Side | null {
  const own = localName(name).toLowerCase()
  if (LEFT.test(own)) return 'l'
  return RIGHT.test(own) ? 'r' : null
}
