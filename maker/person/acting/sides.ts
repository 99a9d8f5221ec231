/**
 * Spells her two sides as joint names end.
 */
export type Side = 'l' | 'r'
/**
 * Left stays first: callers unpack results by position.
 */
export const SIDES: readonly Side[] = ['l', 'r']
