/** How far something may turn, in whatever unit its owner counts. */
export type AngleRange = readonly [least: number, most: number]

/** An angle brought within half a turn either way, radians. */
export const wrapAngle = (angle: number): number => Math.atan2(Math.sin(angle), Math.cos(angle))
